// Arrays from declarations, and arrays as constants (arrays.h).
//
// An array variable with an initial value is stored as a constant: the array's header, its bounds and its items as cells,
// whose data are constants too. A variable that is unbounded keeps that kind there, and gets a growing array again.

#include <algorithm>
#include <cstring>
#include <exception>
#include <string>
#include <vector>

#include "foundation/text/storage_text.h"
#include "objmgr/classes/array_constants.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/groups.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

constexpr uint16_t cell_size = sizeof(OB_DATA_NODE);

ob_group_class_id typeIn(uint16_t groupId, uint16_t type) {
    return {isClass(type) ? groupId : no_group, type};
}

uint64_t storedSize(const ob_narray* array) {
    return sizeof(ob_narray) + uint64_t{array->dimensions} * sizeof(OB_ARRAY_DIM) + uint64_t{array->count} * cell_size;
}

// Null when the array isn't there whole: a position in a damaged library may lead anywhere.
ob_narray* constantArray(obThis* session, OB_GROUP* group, uint32_t reference) {
    auto* array = static_cast<ob_narray*>(ob_get_const(session, group, reference));
    if (!array) return nullptr;
    const OB_CONPOOL* constants =
        reference & position_in_group ? group->constants : session->current_routine->constants;
    const uint32_t left = constants->dataUsed - (reference & position_bits);
    const bool isWhole = left >= sizeof(ob_narray) && array->itemSize == cell_size && left >= storedSize(array);
    return isWhole ? array : nullptr;
}

// Moves the data of a cell to the pool. An object can't be stored: its variable is empty there.
bool makeConstant(obThis* session, OB_DATA_NODE* cell) {
    if (cell->style() != ptr_style || !cell->value) return true;
    if (cell->isClassType() && !cell->isArray()) {
        ot_free_out_node(session, cell);
        cell->value = 0;
        return true;
    }
    int32_t ok = 0;
    ot_move_value_to_const_pool(session, cell, &ok);
    return ok;
}

}   // namespace

int32_t ob_array_item_init_callback(obThis* session, ob_narray* array, void* item) {
    auto* cell = static_cast<OB_DATA_NODE*>(item);
    *cell = {{0}, array->flags, array->type.handle};
    ot_localize_var_value(session, groupOf(session, array->type.group), cell);
    cell->flags &= static_cast<uint16_t>(~cell_produced);
    return 1;
}

void ob_set_arraydef(obThis*, OB_ARRAY_DEF* out, uint16_t dimensions, uint16_t kind, const OB_ARRAY_DIM* bounds) {
    out->header = static_cast<uint16_t>((dimensions & 0x3FFF) | kind << 14);
    if (out->dimensions()) std::memcpy(out->bounds(), bounds, out->dimensions() * sizeof(OB_ARRAY_DIM));
}

ob_narray* ob_init_array(obThis* session, const OB_ARRAY_DEF* definition, OB_GROUP* group, uint16_t itemType,
                         int32_t fill) {
    const ob_group_class_id type = typeIn(group ? group->id : no_group, itemType);
    if (!definition->isBounded())
        return ob_narray_create_dynamic(session, session->lvalue_pool, type, cell_size, definition->flags, 0, 1,
                                        ob_array_item_init_callback);
    const uint32_t count = fill ? ob_get_array_len(session, definition) : 0;
    const bool hasPieces = count && (itemType == type_double || itemType == type_decimal);
    ob_narray* array =
        ob_narray_create_static(session, session->lvalue_pool, count, type, cell_size, definition->dimensions(),
                                const_cast<OB_ARRAY_DEF*>(definition)->bounds(), definition->flags, 0, 1,
                                hasPieces ? ob_array_item_init_callback : nullptr);
    if (hasPieces) return array;
    for (uint32_t i = 0; array && i < count; ++i) {
        OB_DATA_NODE* item = array->cells() + i;
        ot_init_data_node(session, item, itemType, definition->flags);
        if (ob_init_var_data(session, item, group) == 1) continue;
        std::fill(item + 1, array->cells() + count, *item);   // none has data of its own
        break;
    }
    return array;
}

void ob_init_array_var(obThis* session, OB_DATA_NODE* cell, ob_group_class_id type) {
    if (cell->style() != const_style) return;
    OB_GROUP* group = type.group == no_group ? session->current_group : groupOf(session, type.group);
    ob_narray* constant = constantArray(session, group, cell->value);
    cell->value = 0;
    cell->setStyle(ptr_style);
    if (!constant) return;

    const ob_group_class_id itemType = typeIn(group ? group->id : no_group, constant->type.handle);
    const uint32_t count = constant->count;
    ob_narray* array;
    if (constant->kind == array_unbounded) {
        array = ob_narray_create_dynamic(session, session->lvalue_pool, itemType, cell_size, constant->flags, 0, 1,
                                         ob_array_item_init_callback);
        if (array) ob_dynarray_grow(session, array->growing(), count, 0);
    } else {
        array = ob_narray_create_static(session, session->lvalue_pool,
                                        count ? count : ob_narray_element_count(session, constant), itemType, cell_size,
                                        constant->dimensions, constant->bounds(), constant->flags, 0, 1,
                                        count ? nullptr : ob_array_item_init_callback);
        if (array) array->init = ob_array_item_init_callback;
    }
    cell->array = array;
    for (uint32_t i = 0; array && i < count; ++i) {
        void* place = array->isBounded() ? array->cells() + i : ob_dynarray_index(session, array->growing(), i, 0);
        if (!place) return;
        auto* item = static_cast<OB_DATA_NODE*>(place);
        // The constant's cells follow its bounds; its own address of them was not stored.
        *item = reinterpret_cast<const OB_DATA_NODE*>(constant->bounds() + constant->dimensions)[i];
        ot_localize_var_value(session, group, item);
    }
}

int32_t array_constants::toConstant(obThis* session, OB_GROUP* group, OB_DATA_NODE* cell) try {
    ob_narray* array = cell->array;
    if (cell->style() != ptr_style || !array) return 1;
    const uint32_t count = array->isBounded() ? array->count : array->growing()->used;
    const OB_ARRAY_DIM growing = {1, static_cast<int32_t>(count)};

    ob_narray header = *array;
    header.type.group = no_group;   // that of the constant; its id is the session's
    header.count = count;
    header.init = nullptr;
    header.items = header.extra = nullptr;
    header.pieceSize = 0;
    const uint64_t length = storedSize(&header);
    if (length > INT32_MAX) return 0;
    std::vector<char> stored(length);
    std::memcpy(stored.data(), &header, sizeof header);
    char* place = stored.data() + sizeof header;
    const size_t boundsSize = header.dimensions * sizeof(OB_ARRAY_DIM);
    std::memcpy(place, array->isBounded() ? array->bounds() : &growing, boundsSize);
    place += boundsSize;
    for (uint32_t i = 0; i < count; ++i, place += cell_size) {
        auto* item = array->isBounded()
                         ? array->cells() + i
                         : static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, array->growing(), i, 0));
        if (!makeConstant(session, item)) return 0;
        std::memcpy(place, item, cell_size);
    }
    const uint32_t position =
        ob_set_const(session, group, stored.data(), constant_array, 1, static_cast<uint32_t>(length));
    if (position == no_position) return 0;
    ob_narray_free(session, array);
    cell->value = position;
    cell->setStyle(const_style);
    return 1;
} catch (const std::exception&) {
    return 0;
}

int32_t array_constants::toConstant(obThis* session, OB_DATA_NODE* cell) {
    return makeConstant(session, cell);
}

char* ob_get_array_bounds_text(obThis* session, uint16_t dimensions, const OB_ARRAY_DIM* bounds,
                               int32_t unbounded) try {
    std::string text = "[";
    for (uint16_t i = 0; !unbounded && i < dimensions; ++i) {
        if (i) text += ", ";
        if (bounds[i].lower != 1) text += std::to_string(bounds[i].lower) + " TO ";
        text += std::to_string(bounds[i].upper);
    }
    return kzstg_strdup(session->heap, (text + "]").c_str(), session->result_pool);
} catch (const std::exception&) {
    return nullptr;
}
