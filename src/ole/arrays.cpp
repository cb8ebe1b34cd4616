#include "ole/arrays.h"

#include <vector>

#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/value_data.h"
#include "ole/status.h"
#include "ole/system_classes.h"
#include "ole/values.h"

using namespace ole;

namespace {

using Bounds = std::vector<OB_ARRAY_DIM>;

// Bounds of the other form, for each dimension.
bool boundsOf(const SAFEARRAY* array, Bounds* out) {
    out->resize(SafeArrayGetDim(array));
    for (uint32_t i = 0; i < out->size(); ++i)
        if (SafeArrayGetLBound(array, i + 1, &(*out)[i].lower) < 0 ||
            SafeArrayGetUBound(array, i + 1, &(*out)[i].upper) < 0)
            return false;
    return !out->empty();
}

uint32_t countOf(const Bounds& bounds) {
    uint64_t count = 1;
    for (const OB_ARRAY_DIM& bound : bounds) count *= static_cast<uint64_t>(int64_t{bound.upper} - bound.lower + 1);
    return static_cast<uint32_t>(count);   // an array has no more than 2 GB
}

// An item as a VARIANT that owns nothing.
VARIANT itemAt(void* items, uint32_t size, VARTYPE type, uint32_t index) {
    VARIANT item = {};
    const uint8_t* place = static_cast<const uint8_t*>(items) + size_t{index} * size;
    if (type == VT_VARIANT || type == VT_DECIMAL) {
        std::memcpy(&item, place, sizeof item);
        if (type == VT_VARIANT) return item;
    } else {
        std::memcpy(&item.reference, place, size);
    }
    item.type = type;
    return item;
}

// One item, in the type that the array has.
int32_t convertItem(obThis* session, const VARIANT& given, uint16_t itemType, OB_DATA_NODE* cell) {
    if (given.type & VT_BYREF) return item_not_read;
    const bool isNothing = given.type == VT_EMPTY || given.type == VT_NULL;
    if (isNothing && itemType != type_any && !isClass(itemType)) {
        cell->set(0, pointer_flags | cell_null, itemType);
        return done;
    }
    *cell = {};
    cell->type = itemType;   // numbers become decimals for one
    const VARTYPE wanted = variantTypeOf(itemType);
    if (isNothing || wanted == VT_VARIANT || wanted == given.type || itemType == type_decimal)
        return KZOLE_VariantToObData(session, &given, cell, 0);
    VARIANT converted = {};
    if (VariantChangeType(&converted, &given, wanted) < 0) return not_converted_back;
    const int32_t result = KZOLE_VariantToObData(session, &converted, cell, 0);
    VariantClear(&converted);
    return result;
}

int32_t fill(obThis* session, const VARIANT& value, ob_narray* array, uint32_t count, uint16_t itemType) {
    VARTYPE type = VT_EMPTY;
    void* items = nullptr;
    if (SafeArrayGetVartype(value.array, &type) < 0 || SafeArrayAccessData(value.array, &items) < 0)
        return item_not_read;
    const uint32_t size = SafeArrayGetElemsize(value.array);
    for (uint32_t i = 0; i < count; ++i) {
        OB_DATA_NODE cell;
        OB_DATA_NODE* item = ot_array_index(session, array, i);
        if (!item) return out_of_memory;
        if (const int32_t result = convertItem(session, itemAt(items, size, type, i), itemType, &cell)) return result;
        ot_free_out_node(session, item);
        *item = cell;
        values::hold(item);
    }
    return done;
}

}   // namespace

int32_t ole::arrayToVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, bool wrapObjects) {
    *out = {};
    uint32_t count = 0;
    ob_narray* array = ot_get_array_values(session, cell, &count);
    if (!array) return no_array;
    std::vector<SAFEARRAYBOUND> bounds(1, {count, 0});
    if (array->isBounded()) {
        bounds.clear();
        for (uint16_t i = 0; i < array->dimensions; ++i) {
            const OB_ARRAY_DIM& bound = array->bounds()[i];
            bounds.push_back({static_cast<uint32_t>(int64_t{bound.upper} - bound.lower + 1), 0});
        }
    }
    VARTYPE type = variantTypeOf(array->type.handle);
    if (array->type.handle == type_blob || type == VT_NULL) type = VT_VARIANT;
    SAFEARRAY* made = SafeArrayCreate(type, static_cast<uint32_t>(bounds.size()), bounds.data());
    uint8_t* items = nullptr;
    if (SafeArrayAccessData(made, reinterpret_cast<void**>(&items)) < 0) return safe_array_not_made;
    const uint32_t size = SafeArrayGetElemsize(made);
    for (uint32_t i = 0; i < count; ++i) {
        VARIANT item = {};
        OB_DATA_NODE* from = ot_array_index(session, array, i);
        int32_t result = from ? KZOLE_ObDataToVariant(session, from, &item, wrapObjects) : int32_t{item_not_written};
        const bool isNull = item.type == VT_NULL;   // an item of another type than VARIANT is empty then
        if (!result && type != VT_VARIANT && type != item.type && !isNull && VariantChangeType(&item, &item, type) < 0)
            result = item_not_written;
        if (result) {
            VariantClear(&item);
            SafeArrayDestroy(made);
            return result;
        }
        // The item takes over what the value owns.
        if (type == VT_VARIANT)
            std::memcpy(items + size_t{i} * size, &item, size);
        else if (!isNull)
            std::memcpy(items + size_t{i} * size, &item.reference, size);
    }
    out->type = static_cast<VARTYPE>(VT_ARRAY | type);
    out->array = made;
    return done;
}

int32_t ole::variantToArray(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    VARTYPE type = VT_EMPTY;
    Bounds bounds;
    if (SafeArrayGetVartype(value.array, &type) < 0 || !boundsOf(value.array, &bounds)) return item_not_read;
    uint16_t itemType = valueTypeOf(type);
    if (type == VT_VARIANT) itemType = type_any;
    if (itemType == type_void) return unsupported_value;
    const uint32_t count = countOf(bounds);
    ob_narray* array = ot_array_create_bounded(session, count, {no_group, itemType}, 0,
                                               static_cast<uint16_t>(bounds.size()), bounds.data());
    if (!array) return array_not_made;
    const int32_t result = fill(session, value, array, count, itemType);
    cell->set(nearAddress(array), array_flags, itemType);
    if (result) {
        ot_free_array(session, cell);
        cell->value = 0;
    }
    return result;
}

int32_t ole::variantIntoArray(obThis* session, const VARIANT& value, OB_DATA_NODE* variable) {
    Bounds bounds;
    if (!values::holdsArray(*variable) || !boundsOf(value.array, &bounds)) return no_array;
    ob_narray* array = variable->array;
    uint32_t count = countOf(bounds);
    if (array->isBounded()) {
        if (count > array->count) count = array->count;
    } else {
        ot_array_reset_values(session, array, 1);
    }
    return fill(session, value, array, count, array->type.handle);
}
