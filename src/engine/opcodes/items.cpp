// Opcodes of arrays: from subscripts to an index, from an index to an item, lists of values, and other kinds of arrays.
//
// Subscripts become one index from 0, which is -1 or null when a subscript was out of bounds. An item fetched with such
// an index is null; a place with such an index is one that no array has, so a store changes nothing that anybody sees.
// The unchecked forms look at the bounds of a bounded array too, since its items end there; an unbounded one grows.

#include <utility>

#include "engine/loop/frames.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/variables.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"

using namespace interpreter;

namespace {

constexpr uint32_t names_no_item = UINT32_MAX;

// ---- from subscripts to an index

int32_t pushIndex(obThis* session, uint32_t index, bool null = false) {
    expression::setUlong(*session->expr_top++, index, null);
    return 1;
}

// After an error the routine may go on, with an index that names no item.
int32_t refuse(obThis* session, int32_t error, bool null) {
    pushIndex(session, names_no_item, null);
    return rt_error(session, error);
}

int32_t toIndex(obThis* session, uint32_t upper) {
    const OB_DATA_NODE subscript = expression::pop(session).value;
    if (subscript.isNull()) return refuse(session, error_null_subscript, true);
    if (subscript.longValue <= 0 || subscript.value > upper) return refuse(session, error_array_boundary, false);
    return pushIndex(session, subscript.value - 1);
}

// ---- from an index to an item

// The array and the item that are named by the top two entries, which are gone then. The array's entry stays readable.
struct Item {
    EXPR_STACK_NODE* array;
    OB_DATA_NODE* cell;   // null when there is none
    int32_t result = 1;   // of the handler

    Item(obThis* session, bool checked) {
        const OB_DATA_NODE index = expression::pop(session).value;
        array = &expression::pop(session);
        ob_narray* items = array->value.isNull() || !array->value.isArray() ? nullptr : array->value.array.get();
        cell = nullptr;
        if (!items || index.isNull() || index.value == names_no_item) return;
        if ((checked || items->isBounded()) && index.value >= ot_array_num_items(session, items)) {
            if (checked) result = rt_error(session, error_array_boundary);
            return;
        }
        cell = ot_array_index(session, items, index.value);
        if (!cell) result = rt_error(session, error_no_memory);
    }

    // In place of an item: a null of the array's type.
    void makeNull() const {
        array->value.value = 0;
        array->value.flags = static_cast<uint16_t>((array->value.flags & ~cell_array) | cell_null);
        array->lvalue = 0;
    }
};

// A place that nobody reads, for a store that changes no array. It is good until its entry is used for another one; an
// object that comes to lie there knows its address.
OB_DATA_NODE* newLostPlace(obThis* session, const EXPR_STACK_NODE* entry) {
    LostPlace*& newest = session->interpreter->lostPlaces;
    while (newest && newest->entry >= entry) {
        LostPlace* old = std::exchange(newest, newest->older);
        ot_free_out_node(session, &old->cell);   // may run a destructor
        kzstg_fee(session->heap, old);
    }
    auto* place = newRecord<LostPlace>(session->heap, session->lvalue_pool);
    if (!place) return nullptr;
    *place = {{}, entry, newest};
    newest = place;
    return &place->cell;
}

int32_t pushItem(obThis* session, bool checked) {
    const Item item(session, checked);
    if (item.cell)
        item.array->value = *item.cell;
    else
        item.makeNull();
    item.array->lvalue = 0;
    ++session->expr_top;
    return item.result;
}

void pushDouble(obThis* session, const OB_DATA_NODE* cell) {
    const bool null = !cell || cell->isNull() || !cell->value;
    expression::setDouble(*session->expr_top++, null ? 0 : *cell->number, null);
}
void pushDec(obThis* session, const OB_DATA_NODE* cell) {
    const bool null = !cell || cell->isNull() || !cell->value;
    expression::setDec(*session->expr_top++, null ? zeroDecimal() : SH_DEC(*cell->decimal), null);
}

int32_t pushItemDouble(obThis* session, bool checked) {
    const Item item(session, checked);
    pushDouble(session, item.cell);
    return item.result;
}
int32_t pushItemDec(obThis* session, bool checked) {
    const Item item(session, checked);
    pushDec(session, item.cell);
    return item.result;
}

int32_t pushItemAny(obThis* session, bool checked) {
    const Item item(session, checked);
    const OB_DATA_NODE& shown = item.cell ? *item.cell : item.array->value;
    const bool isSingle = !item.cell || !shown.isArray();
    if (shown.type == type_double && isSingle) {
        pushDouble(session, item.cell);
    } else if (shown.type == type_decimal && isSingle) {
        pushDec(session, item.cell);
    } else if (item.cell) {
        expression::push(session, *item.cell, item.array->group);
        ot_detach_stack_value(session, 1);
    } else {
        item.makeNull();
        ++session->expr_top;
    }
    return item.result;
}

// ---- other kinds of arrays

// Bounds that the code has pushed: the first dimension last, and of each the lower bound. Without any there is one
// dimension, which begins with 1. An array has as many items as they say: others, as only forged code has them, are an error, after which
// there are none here.
class Bounds {
public:
    Bounds(obThis* session, uint16_t pairs, uint32_t items) : session_(session) {
        dimensions = pairs ? pairs : uint16_t{1};
        bounds = newRecords<OB_ARRAY_DIM>(session, dimensions, nullptr);
        if (bounds && !pairs) bounds[0] = {1, static_cast<int32_t>(items)};
        for (uint16_t i = 0; i < pairs; ++i) {
            const int32_t lower = expression::pop(session).value.longValue;
            const int32_t upper = expression::pop(session).value.longValue;
            if (bounds) bounds[i] = {lower, upper};
        }
        if (!bounds || elementCount(dimensions, bounds) == items) return;
        kzstg_fee(session->heap, std::exchange(bounds, nullptr));
        rt_error(session, error_array_boundary);
    }
    ~Bounds() { kzstg_fee(session_->heap, bounds); }
    Bounds& operator=(Bounds&&) = delete;

    OB_ARRAY_DIM* bounds;
    uint16_t dimensions;

private:
    obThis* session_;
};

// Null when the cell has none.
ob_narray* arrayIn(const OB_DATA_NODE& cell) {
    return cell.isNull() || !cell.isArray() ? nullptr : cell.array.get();
}

int32_t replaceArray(obThis* session, ob_narray* array) {
    EXPR_STACK_NODE& entry = expression::top(session);
    entry.value.array = array;
    entry.value.flags &= static_cast<uint16_t>(~cell_passing);   // it belongs to whoever gets it
    if (!array) entry.value.setNull(true);
    entry.lvalue = 0;
    return 1;
}
// What an any value holds may be no array, or have items that don't fit. That error has been raised.
int32_t replaceAny(obThis* session, ob_narray* array) {
    if (!array) freeEntryValue(session, expression::top(session).value);
    replaceArray(session, array);
    return array || session->exception;
}

// ---- lists of values

ob_group_class_id itemClass(const obThis* session, uint16_t type) {
    return {isClass(type) ? currentGroup(session) : no_group, type};
}

// The popped value becomes the item.
void fill(obThis* session, ob_narray* array, uint32_t index, uint16_t type, uint16_t flags) {
    OB_DATA_NODE value = expression::pop(session).value;
    OB_DATA_NODE* item = ot_array_index(session, array, index);
    if (!item) return;
    ot_init_data_node(session, item, type, flags);
    ot_set_lvalue(session, currentGroup(session), item, &value, 0);
}

int32_t pushList(obThis* session, ob_narray* array, uint16_t type, uint16_t flags) {
    OB_DATA_NODE cell{{0}, flags, type};
    cell.array = array;
    cell.setStyle(ptr_style);
    cell.flags |= cell_array;
    expression::push(session, cell, currentGroup(session));
    return 1;
}

// ---- bounds

int32_t pushBound(obThis* session, uint16_t operand, bool upper) {
    constexpr uint16_t takes_dimension = 2, frees_array = 3;
    const OB_DATA_NODE dimension =
        operand == takes_dimension ? expression::pop(session).value : OB_DATA_NODE{{1}, short_flags, type_integer};
    EXPR_STACK_NODE& entry = expression::top(session);
    const OB_DATA_NODE& cell = entry.value;
    int32_t result = 1, bound = -1;
    bool null = dimension.isNull() || cell.isNull();
    if (!cell.isArray()) {
        if (!upper) {
            result = _rt_formatted_error(session, error_not_an_array, "lowerbound");
            null = true;
        }
    } else if (!cell.array) {
        null = true;
    } else if (!null) {
        ob_narray* array = cell.array;
        const int32_t number = dimension.integer;
        if (!array->isBounded()) {
            if (!upper)
                bound = number == 1 ? 1 : -1;
            else if (number == 1)
                bound = static_cast<int32_t>(ot_array_num_items(session, array));
        } else if (number >= 1 && number <= array->dimensions) {
            const OB_ARRAY_DIM& bounds = array->bounds()[number - 1];
            bound = upper ? bounds.upper : bounds.lower;
        }
    }
    if (operand == frees_array) freeEntryValue(session, entry.value);
    expression::setLong(entry, bound, null);
    return result;
}

}   // namespace

OPERATION(unboundedIndex, toIndex(session, INT32_MAX));
OPERATION(boundedIndex, toIndex(session, opcode::wideOperand(instruction, 1)));

HANDLER(pushBounds) {
    expression::setLong(*session->expr_top++, static_cast<int32_t>(opcode::wideOperand(instruction, 3)), false);
    expression::setLong(*session->expr_top++, static_cast<int32_t>(opcode::wideOperand(instruction, 1)), false);
    return 1;
}

// One dimension of several: adds its part to the index of those before it.
HANDLER(dimensionIndex) {
    const int32_t upper = expression::pop(session).value.longValue;
    const int32_t lower = expression::pop(session).value.longValue;
    const OB_DATA_NODE subscript = expression::pop(session).value;
    OB_DATA_NODE partial{{0}, long_flags, type_unsignedlong};
    if (instruction[3]) partial = expression::pop(session).value;
    if (partial.isNull() || partial.value == names_no_item) return pushIndex(session, partial.value, partial.isNull());
    if (subscript.isNull()) return refuse(session, error_null_subscript, true);
    if (subscript.longValue < lower || subscript.longValue > upper) return refuse(session, error_array_boundary, false);
    const uint32_t distance = subscript.value - static_cast<uint32_t>(lower);
    return pushIndex(session, partial.value + opcode::wideOperand(instruction, 1) * distance);
}

OPERATION(item, pushItem(session, false));
OPERATION(checkedItem, pushItem(session, true));
OPERATION(itemDouble, pushItemDouble(session, false));
OPERATION(checkedItemDouble, pushItemDouble(session, true));
OPERATION(itemDec, pushItemDec(session, false));
OPERATION(checkedItemDec, pushItemDec(session, true));
OPERATION(itemAny, pushItemAny(session, false));
OPERATION(checkedItemAny, pushItemAny(session, true));

HANDLER(itemLvalue) {
    const Item item(session, false);
    EXPR_STACK_NODE& entry = *item.array;
    if (item.cell) {
        entry.value.array->isMixed = 1;
        entry.value = *item.cell;
        entry.value.variable = item.cell;
    } else {
        item.makeNull();
        const uint16_t type = entry.value.type;
        if (type == type_void) return 0;   // what is stored there could not be freed
        OB_DATA_NODE* place = newLostPlace(session, &entry);
        if (!place) return 0;
        *place = {{0}, static_cast<uint16_t>(ot_default_node_flags(session, {entry.group, type}) | cell_null), type};
        entry.value.variable = place;
    }
    entry.lvalue = 1;
    ++session->expr_top;
    return item.result;
}

HANDLER(itemReference) {
    const Item item(session, false);
    if (!item.cell) {
        rt_error(session, error_bad_subscript);
        return 0;
    }
    item.array->value.array->isMixed = 1;
    const uint16_t group = item.array->value.array->type.group;
    OT_REFPAK* packet = ot_build_simple_refpak(session, item.cell, group);
    if (!packet) return 0;
    if (!references::keepArray(packet, item.array->value.array)) {
        references::release(session, packet);
        rt_error(session, error_no_memory);
        return 0;
    }
    return pushNewReference(session, packet);
}

HANDLER(transformBoundedToBounded) {
    const uint32_t items = opcode::wideOperand(instruction, 3);
    const Bounds to(session, instruction[2], items);
    if (!to.bounds) return 0;
    ob_narray* array = ot_convert_bounded_to_bounded(session, arrayIn(expression::top(session).value), instruction[1],
                                                     items, to.dimensions, to.bounds, instruction[5]);
    values::setBounds(array, items, to.dimensions, to.bounds);
    return replaceArray(session, array);
}

HANDLER(transformUnboundedToBounded) {
    const uint32_t items = opcode::wideOperand(instruction, 3);
    const Bounds to(session, instruction[2], items);
    return to.bounds &&
           replaceArray(session, ot_convert_unbounded_to_bounded(session, arrayIn(expression::top(session).value),
                                                                 instruction[1], items, to.dimensions, to.bounds));
}

HANDLER(transformAnyToBounded) {
    const uint32_t items = opcode::wideOperand(instruction, 3);
    const Bounds to(session, instruction[2], items);
    if (!to.bounds) return 0;
    ob_narray* array = ot_convert_any_to_bounded(session, &expression::top(session).value, instruction[1], items,
                                                 to.dimensions, to.bounds);
    values::setBounds(array, items, to.dimensions, to.bounds);
    return replaceAny(session, array);
}

OPERATION(transformBoundedToUnbounded,
          replaceArray(session, ot_convert_bounded_to_unbounded(session, arrayIn(expression::top(session).value),
                                                                instruction[1])));
OPERATION(transformUnboundedToUnbounded,
          replaceArray(session, ot_convert_unbounded_to_unbounded(session, arrayIn(expression::top(session).value),
                                                                  instruction[1])));
OPERATION(transformAnyToUnbounded,
          replaceAny(session, ot_convert_any_to_unbounded(session, &expression::top(session).value, instruction[1])));

HANDLER(buildUnboundedArrayList) {
    const uint16_t type = instruction[1], flags = instruction[2];
    ob_narray* array = ot_array_create_unbounded(session, itemClass(session, type), flags);
    if (!array) return 0;
    // Without initial values, which nobody would free.
    ob_dynarray_grow(session, array->growing(), instruction[3], 0);
    for (uint32_t index = instruction[3]; index-- > 0;) fill(session, array, index, type, flags);
    return pushList(session, array, type, flags);
}

HANDLER(buildBoundedArrayList) {
    const uint16_t type = instruction[1], flags = instruction[2];
    const uint32_t items = opcode::wideOperand(instruction, 4);
    const OB_ARRAY_DIM bounds{1, static_cast<int32_t>(items)};
    ob_narray* array = ot_array_create_bounded(session, items, itemClass(session, type), flags, 1, &bounds);
    if (!array) return 0;
    uint32_t values = instruction[3];
    for (; values > items; --values) --session->expr_top;
    for (uint32_t index = values; index < items; ++index) {
        OB_DATA_NODE* item = ot_array_index(session, array, index);
        ot_init_data_node(session, item, type, flags);
        ob_init_var_data(session, item, session->current_group);
    }
    while (values-- > 0) fill(session, array, values, type, flags);
    return pushList(session, array, type, flags);
}

OPERATION(lowerBound, pushBound(session, instruction[1], false));
OPERATION(upperBound, pushBound(session, instruction[1], true));
