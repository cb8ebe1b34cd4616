#include "ole/arrays.h"

#include <vector>

#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/value_data.h"
#include "ole/status.h"
#include "ole/value_types.h"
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

constexpr int32_t is_mixed = 1;   // an item is null, or doesn't fit the type

// One item, in the type that the array has.
int32_t convertItem(obThis* session, const VARIANT& given, uint16_t itemType, OB_DATA_NODE* cell) {
    if (given.type & VT_BYREF) return item_not_read;
    const bool isNothing = given.type == VT_EMPTY || given.type == VT_NULL;
    if (isNothing && itemType != type_any && !isClass(itemType)) {
        cell->set(0, pointer_flags | cell_null, itemType);
        return done;
    }
    *cell = {};
    if (isNothing || itemType == type_any) return KZOLE_VariantToObData(session, &given, cell, 0);
    return convertFor(session, given, itemType, cell);
}

// With `asSingle` each item becomes what it would be alone, and must have the array's type then.
int32_t fill(obThis* session, const VARIANT& value, ob_narray* array, uint32_t count, uint16_t itemType,
             bool asSingle) {
    VARTYPE type = VT_EMPTY;
    void* items = nullptr;
    if (SafeArrayGetVartype(value.array, &type) < 0 || SafeArrayAccessData(value.array, &items) < 0)
        return item_not_read;
    const uint32_t size = SafeArrayGetElemsize(value.array);
    for (uint32_t i = 0; i < count; ++i) {
        OB_DATA_NODE cell;
        OB_DATA_NODE* item = ot_array_index(session, array, i);
        if (!item) return out_of_memory;
        const VARIANT given = itemAt(items, size, type, i);
        if (const int32_t result = asSingle ? incomingType(type).take(session, given, &(cell = {}))
                                            : convertItem(session, given, itemType, &cell))
            return result;
        if (asSingle && cell.type != itemType && !isClass(itemType)) {
            ot_free_out_node(session, &cell);
            return is_mixed;
        }
        ot_free_out_node(session, item);
        *item = cell;
        values::hold(item);
    }
    return done;
}

int32_t giveItems(obThis* session, ob_narray* array, uint32_t count, bool wrapObjects, VARTYPE type,
                  const std::vector<SAFEARRAYBOUND>& bounds, VARIANT* out) {
    SAFEARRAY* made = SafeArrayCreate(type, static_cast<uint32_t>(bounds.size()), bounds.data());
    uint8_t* items = nullptr;
    if (SafeArrayAccessData(made, reinterpret_cast<void**>(&items)) < 0) return safe_array_not_made;
    const uint32_t size = SafeArrayGetElemsize(made);
    for (uint32_t i = 0; i < count; ++i) {
        VARIANT item = {};
        OB_DATA_NODE* from = ot_array_index(session, array, i);
        int32_t result = convertOut(session, from, &item, wrapObjects, type != VT_VARIANT);
        const bool fits = type == VT_VARIANT || type == item.type || (type == VT_DISPATCH && item.type == VT_NULL);
        if (!result && !fits) result = is_mixed;
        if (result) {
            VariantClear(&item);
            SafeArrayDestroy(made);
            return result;
        }
        // The item takes over what the value owns.
        std::memcpy(items + size_t{i} * size, type == VT_VARIANT ? static_cast<void*>(&item) : &item.reference, size);
    }
    out->type = static_cast<VARTYPE>(VT_ARRAY | type);
    out->array = made;
    return done;
}

}   // namespace

uint32_t ole::itemCount(const SAFEARRAY* array) {
    uint64_t count = SafeArrayGetDim(array) != 0;
    for (uint32_t i = SafeArrayGetDim(array); i > 0; --i) {
        int32_t lower = 0, upper = -1;
        SafeArrayGetLBound(array, i, &lower);
        SafeArrayGetUBound(array, i, &upper);
        count *= static_cast<uint64_t>(int64_t{upper} - lower + 1);
    }
    return static_cast<uint32_t>(count);   // an array has no more than 2 GB
}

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
    VARTYPE type = outgoingType(array->type.handle).type;
    if (array->type.handle == type_blob || type == VT_NULL) type = VT_VARIANT;
    int32_t result = giveItems(session, array, count, wrapObjects, type, bounds, out);
    if (result == is_mixed) result = giveItems(session, array, count, wrapObjects, VT_VARIANT, bounds, out);
    return result;
}

int32_t ole::variantToArray(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    VARTYPE type = VT_EMPTY;
    Bounds bounds;
    if (SafeArrayGetVartype(value.array, &type) < 0 || !boundsOf(value.array, &bounds)) return item_not_read;
    const IncomingType incoming = incomingType(type);
    if (!incoming.take && type != VT_VARIANT) return unsupported_value;
    const uint32_t count = itemCount(value.array);
    const auto make = [&](uint16_t itemType, bool asSingle) -> int32_t {
        ob_narray* array = ot_array_create_bounded(session, count, {no_group, itemType}, 0,
                                                   static_cast<uint16_t>(bounds.size()), bounds.data());
        if (!array) return array_not_made;
        const int32_t result = fill(session, value, array, count, itemType, asSingle);
        cell->set(nearAddress(array), array_flags, itemType);
        if (result) {
            ot_free_array(session, cell);
            cell->value = 0;
        }
        return result;
    };
    const int32_t result = make(incoming.type, type != VT_VARIANT);
    return result == is_mixed ? make(type_decimal, false) : result;   // a number with more digits than the others
}

int32_t ole::variantIntoArray(obThis* session, const VARIANT& value, OB_DATA_NODE* variable) {
    Bounds bounds;
    if (!values::holdsArray(*variable) || !boundsOf(value.array, &bounds)) return no_array;
    ob_narray* array = variable->array;
    uint32_t count = itemCount(value.array);
    if (array->isBounded() && count > array->count) count = array->count;
    ot_array_reset_values(session, array, 1);
    return fill(session, value, array, count, array->type.handle, false);
}
