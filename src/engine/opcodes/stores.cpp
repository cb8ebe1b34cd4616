// Opcodes that store: assignments, compound assignments, increments and decrements; and the end of an object.
//
// The target lies below the value. Compiled code says what it is: the address of a cell, or a reference packet. Stores
// through a packet go by way of the object when the place is one of its fields. Only what is read for a compound
// assignment comes from the cell itself.

#include <cmath>

#include "engine/embedded_sql.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/operators.h"
#include "objmgr/values/references.h"

using namespace interpreter;

namespace {

// Where an instruction stores. A packet of its own is released in the end.
class Target {
public:
    Target(obThis* session, const uint16_t* instruction, const EXPR_STACK_NODE& entry)
        : session_(session), mode_(instruction[1]), entry_(entry) {}
    ~Target() {
        if (mode_ == opcode::target_own_packet && packet()) references::release(session_, packet());
    }
    Target& operator=(Target&&) = delete;

    bool isCell() const { return mode_ == opcode::target_cell; }
    // A finally block goes on after an error, which has left no place to store in.
    bool isNowhere() const { return !entry_.value.value; }
    // The value's script has ended the object in which the place was.
    bool isGone() const { return packet() && packet()->kind != reference_cell && !packet()->instance; }
    OB_DATA_NODE* cell() const { return entry_.value.variable; }
    OT_REFPAK* packet() const { return mode_ == opcode::target_cell ? nullptr : entry_.value.reference.get(); }
    uint16_t group() const { return entry_.group; }
    // Of an array.
    ob_group_class_id itemType() const {
        if (const OT_REFPAK* to = packet()) return {to->group, to->type};
        return {entry_.group, cell()->type};
    }
    // The cell to read from; null when the place is gone.
    OB_DATA_NODE* present() const {
        if (isCell()) return cell();
        return packet() ? references::target(session_, packet()) : nullptr;
    }

private:
    obThis* session_;
    uint16_t mode_;
    const EXPR_STACK_NODE entry_;
};

// What a store needs to know of each type that is held in the cell's word.
template <class Type, auto storeThrough>
struct Stored : Type {
    using Value = typename Type::Value;
    static Value of(const OB_DATA_NODE& cell) {
        EXPR_STACK_NODE entry;
        entry.value = cell;
        return Type::of(entry);
    }
    static void write(obThis* session, const Target& target, Value value, bool null) {
        if (target.packet()) {
            storeThrough(session, target.packet(), value, null);
            return;
        }
        target.cell()->setNull(null);
        if constexpr (sizeof(Value) == 2)
            target.cell()->unsignedInteger = static_cast<uint16_t>(value);
        else
            target.cell()->value = __builtin_bit_cast(uint32_t, value);
    }
};
using StoredInt = Stored<Int, ot_assign_ref_int>;
using StoredUint = Stored<Uint, ot_assign_ref_uint>;
using StoredLong = Stored<Long, ot_assign_ref_long>;
using StoredUlong = Stored<Ulong, ot_assign_ref_ulong>;
using StoredFloat = Stored<Float, ot_assign_ref_float>;

void write(obThis* session, const Target& target, double value, bool null) {
    if (target.packet())
        ot_assign_ref_double(session, target.packet(), value, null);
    else
        ot_assign_lvalue_double(session, target.cell(), value, null);
}

// The packet's target takes a new block over, and copies what lies elsewhere.
void write(obThis* session, const Target& target, SH_DEC value, bool null) {
    if (!target.packet()) {
        ot_assign_lvalue_dec(session, target.cell(), null ? nullptr : &value, null);
    } else if (SH_DEC* block = null ? nullptr : ob_dup_dec(session, &value); block || null) {
        ot_assign_ref_dec(session, target.packet(), block, null);
    }
}

double doubleOf(obThis* session, OB_DATA_NODE* cell) {
    double value = 0;
    const void* data = cell->isNull() ? nullptr : ot_get_valptr(session, cell);
    if (data) memcpy(&value, data, sizeof value);
    return value;
}
SH_DEC decimalOf(obThis* session, OB_DATA_NODE* cell) {
    SH_DEC value = zeroDecimal();
    const void* data = cell->isNull() ? nullptr : ot_get_valptr(session, cell);
    if (data) memcpy(&value, data, sizeof value);
    return value;
}

// ---- assignments

// Takes the operands off the stack, and stores the value unless there is no place for it.
template <class Store>
int32_t assign(obThis* session, const uint16_t* instruction, Store store) {
    OB_DATA_NODE value = expression::pop(session).value;
    const Target target(session, instruction, expression::pop(session));
    const bool isGone = target.isGone();
    if (!target.isNowhere() && !isGone) return store(target, value);
    freeEntryValue(session, value);
    return isGone ? rt_error(session, error_null_object) : 1;
}

template <class Type>
int32_t assignWord(obThis* session, const uint16_t* instruction) {
    return assign(session, instruction, [session](const Target& target, const OB_DATA_NODE& value) {
        Type::write(session, target, Type::of(value), value.isNull());
        return 1;
    });
}

// A variable takes the value's data over; compiled code has copied what was not the value's own.
int32_t assignData(obThis* session, const uint16_t* instruction,
                   void (*storeThrough)(obThis*, OT_REFPAK*, void*, bool)) {
    return assign(session, instruction, [=](const Target& target, const OB_DATA_NODE& value) {
        if (target.packet()) {
            storeThrough(session, target.packet(), value.data, value.isNull());
            return 1;
        }
        OB_DATA_NODE* cell = target.cell();
        ot_free_val_ptr(session, cell);
        cell->setNull(value.isNull());
        cell->setStyle(ptr_style);
        cell->value = value.value;
        return 1;
    });
}

// ---- compound assignments

struct Plus {
    template <class Value>
    static Value of(Value a, Value b) {
        return a + b;
    }
    static constexpr auto decimal = AddDecimal;
};
struct Minus {
    template <class Value>
    static Value of(Value a, Value b) {
        return a - b;
    }
    static constexpr auto decimal = SubtractDecimal;
};
struct Times {
    template <class Value>
    static Value of(Value a, Value b) {
        return a * b;
    }
    static constexpr auto decimal = MultiplyDecimal;
};

template <class Type, class Operation>
int32_t change(obThis* session, const uint16_t* instruction) {
    const EXPR_STACK_NODE& value = expression::pop(session);
    const Target target(session, instruction, expression::pop(session));
    const OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    const uint32_t result =
        Operation::of(static_cast<uint32_t>(Type::of(*present)), static_cast<uint32_t>(Type::of(value.value)));
    Type::write(session, target, static_cast<typename Type::Value>(result), present->isNull() || value.value.isNull());
    return 1;
}

template <class Operation>
int32_t changeDec(obThis* session, const uint16_t* instruction) {
    const EXPR_STACK_NODE value = expression::pop(session);
    const Target target(session, instruction, expression::pop(session));
    OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    bool null = present->isNull() || value.value.isNull();
    SH_DEC result = decimalOf(session, present);
    if (!null) null = !Operation::decimal(&result, &result, &value.decimal);
    write(session, target, result, null);   // rounds to the places of the variable
    return 1;
}

template <class Operation>
int32_t changeFloat(obThis* session, const uint16_t* instruction) {
    const EXPR_STACK_NODE& value = expression::pop(session);
    const Target target(session, instruction, expression::pop(session));
    const OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    const bool null = present->isNull() || value.value.isNull();
    const double result = null ? 0 : Operation::of(double{present->real}, double{value.value.real});
    if (std::fabs(result) > largest_real && !rt_error(session, error_overflow)) return 0;
    StoredFloat::write(session, target, static_cast<float>(result), null);
    return 1;
}

template <class Operation>
int32_t changeDouble(obThis* session, const uint16_t* instruction) {
    const EXPR_STACK_NODE value = expression::pop(session);
    const Target target(session, instruction, expression::pop(session));
    OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    const bool null = present->isNull() || value.value.isNull();
    const double old = doubleOf(session, present);
    const double result = null ? 0 : Operation::of(old, value.number);
    const bool overflows = std::isinf(result) && std::isfinite(old) && std::isfinite(value.number);
    if (overflows && !rt_error(session, error_overflow)) return 0;
    write(session, target, result, null);
    return 1;
}

// ---- increments and decrements. A null variable changes its hidden value and stays null

template <class Type>
int32_t step(obThis* session, const uint16_t* instruction, int32_t by) {
    const Target target(session, instruction, expression::pop(session));
    const OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    const auto result = static_cast<uint32_t>(Type::of(*present)) + static_cast<uint32_t>(by);
    Type::write(session, target, static_cast<typename Type::Value>(result), present->isNull());
    return 1;
}

int32_t stepFloat(obThis* session, const uint16_t* instruction, float by) {
    const Target target(session, instruction, expression::pop(session));
    const OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    StoredFloat::write(session, target, present->real + by, present->isNull());
    return 1;
}

// The variable's data is changed in place, so one that still uses a constant gets a copy first.
void* ownData(obThis* session, const Target& target) {
    OB_DATA_NODE* cell = target.cell();
    if (cell->style() == const_style) {
        OB_GROUP* group = target.group() == no_group ? session->current_group : groupOf(session, target.group());
        return ot_copy_const_to_owned(session, group, cell);
    }
    return cell->data;
}

int32_t stepDouble(obThis* session, const uint16_t* instruction, double by) {
    const Target target(session, instruction, expression::pop(session));
    OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    if (present->isNull()) return 1;
    if (target.packet()) {
        write(session, target, doubleOf(session, present) + by, false);
    } else if (auto* data = static_cast<double*>(ownData(session, target))) {
        *data += by;
    }
    return 1;
}

int32_t stepDec(obThis* session, const uint16_t* instruction, int16_t by) {
    const Target target(session, instruction, expression::pop(session));
    OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    if (present->isNull()) return 1;
    SH_DEC one;
    ConvIntToDecimal(&one, by);
    if (target.packet()) {
        SH_DEC result = decimalOf(session, present);
        const bool failed = !AddDecimal(&result, &result, &one);
        write(session, target, result, failed);
    } else if (auto* data = static_cast<SH_DEC*>(ownData(session, target))) {
        present->setNull(!AddDecimal(data, data, &one));
    }
    return 1;
}

int32_t stepAny(obThis* session, const uint16_t* instruction, int32_t (*operation)(obThis*, OB_DATA_NODE*)) {
    const Target target(session, instruction, expression::pop(session));
    if (target.isNowhere()) return 1;
    if (target.isCell()) {
        OB_DATA_NODE old = *target.cell();
        const int32_t result = operation(session, target.cell());
        if (target.cell()->value != old.value) ot_free_val_ptr(session, &old);   // a new block has taken its place
        return result;
    }
    const OB_DATA_NODE* present = target.present();
    if (!present) return 1;
    OB_DATA_NODE copy = *present;
    const int32_t result = operation(session, &copy);
    // After an error it still has the variable's own data, as a null does.
    const bool isChanged = copy.value != present->value || copy.flags != present->flags;
    if (result == 1 && isChanged) ot_assign_ref_any(session, target.packet(), &copy, copy.type);
    return result;
}

}   // namespace

OPERATION(assignInt, assignWord<StoredInt>(session, instruction));
OPERATION(assignUint, assignWord<StoredUint>(session, instruction));
OPERATION(assignLong, assignWord<StoredLong>(session, instruction));
OPERATION(assignUlong, assignWord<StoredUlong>(session, instruction));
OPERATION(assignFloat, assignWord<StoredFloat>(session, instruction));

HANDLER(assignEnum) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        if (target.packet())
            ot_assign_ref_enum(session, target.packet(), value.unsignedInteger, value.isNull(), value.type);
        else
            StoredUint::write(session, target, value.unsignedInteger, value.isNull());
        return 1;
    });
}

HANDLER(assignDouble) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        write(session, target, doubleOf(session, &value), value.isNull());
        return 1;
    });
}

HANDLER(assignDec) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        write(session, target, decimalOf(session, &value), value.isNull());
        return 1;
    });
}

HANDLER(assignBlob) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        if (target.packet())
            ot_assign_ref_blob(session, target.packet(), value.blob, value.isNull());
        else
            ot_assign_lvalue_blob(session, target.cell(), value.blob, value.isNull());
        return 1;
    });
}

OPERATION(assignString, assignData(session, instruction, [](obThis* session, OT_REFPAK* packet, void* data, bool null) {
              ot_assign_ref_string(session, packet, static_cast<char*>(data), null);
          }));
OPERATION(assignTime, assignData(session, instruction, [](obThis* session, OT_REFPAK* packet, void* data, bool null) {
              ot_assign_ref_time(session, packet, static_cast<SH_TIME*>(data), null);
          }));

HANDLER(assignObject) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        if (target.packet())
            ot_assign_ref_obinst(session, target.packet(), value.instance, value.isNull(), value.type);
        else
            ot_assign_lvalue_obinst(session, target.cell(), value.instance, value.isNull());
        return 1;
    });
}

HANDLER(assignAncestor) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        if (target.packet())
            return ot_assign_ref_obinst(session, target.packet(), value.instance, value.isNull(), value.type);
        return ot_assign_obinst_checked(session, target.cell(), value.instance, value.isNull(), target.group());
    });
}

HANDLER(assignArray) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        const ob_group_class_id type = target.itemType();
        if (value.array && !value.isNull() && type.group != no_group && !values::settle(session, value.array, type)) {
            freeEntryValue(session, value);
            return 0;
        }
        if (target.packet())
            ot_assign_ref_array(session, target.packet(), value.array, value.isNull(), value.type);
        else
            ot_assign_lvalue_array(session, target.cell(), value.array, 0);
        return 1;
    });
}

HANDLER(assignAny) {
    return assign(session, instruction, [=](const Target& target, OB_DATA_NODE& value) {
        if (!target.packet()) {
            ot_assign_lvalue_any(session, target.cell(), &value, instruction[2]);
            return 1;
        }
        ot_assign_ref_any(session, target.packet(), &value, instruction[2]);
        // A field that has this very block already doesn't take it over.
        if (value.type == type_string && !value.isArray()) ot_free_val_ptr(session, &value);
        return 1;
    });
}

OPERATION(addAssignInt, change<StoredInt, Plus>(session, instruction));
OPERATION(addAssignUint, change<StoredUint, Plus>(session, instruction));
OPERATION(addAssignLong, change<StoredLong, Plus>(session, instruction));
OPERATION(addAssignUlong, change<StoredUlong, Plus>(session, instruction));
OPERATION(addAssignDec, changeDec<Plus>(session, instruction));
OPERATION(addAssignFloat, changeFloat<Plus>(session, instruction));
OPERATION(addAssignDouble, changeDouble<Plus>(session, instruction));
OPERATION(subtractAssignInt, change<StoredInt, Minus>(session, instruction));
OPERATION(subtractAssignUint, change<StoredUint, Minus>(session, instruction));
OPERATION(subtractAssignLong, change<StoredLong, Minus>(session, instruction));
OPERATION(subtractAssignUlong, change<StoredUlong, Minus>(session, instruction));
OPERATION(subtractAssignDec, changeDec<Minus>(session, instruction));
OPERATION(subtractAssignFloat, changeFloat<Minus>(session, instruction));
OPERATION(subtractAssignDouble, changeDouble<Minus>(session, instruction));
OPERATION(multiplyAssignInt, change<StoredInt, Times>(session, instruction));
OPERATION(multiplyAssignUint, change<StoredUint, Times>(session, instruction));
OPERATION(multiplyAssignLong, change<StoredLong, Times>(session, instruction));
OPERATION(multiplyAssignUlong, change<StoredUlong, Times>(session, instruction));
OPERATION(multiplyAssignDec, changeDec<Times>(session, instruction));
OPERATION(multiplyAssignFloat, changeFloat<Times>(session, instruction));
OPERATION(multiplyAssignDouble, changeDouble<Times>(session, instruction));

OPERATION(incrementInt, step<StoredInt>(session, instruction, 1));
OPERATION(incrementUint, step<StoredUint>(session, instruction, 1));
OPERATION(incrementLong, step<StoredLong>(session, instruction, 1));
OPERATION(incrementUlong, step<StoredUlong>(session, instruction, 1));
OPERATION(incrementDec, stepDec(session, instruction, 1));
OPERATION(incrementFloat, stepFloat(session, instruction, 1));
OPERATION(incrementDouble, stepDouble(session, instruction, 1));
OPERATION(incrementAny, stepAny(session, instruction, ot_incr_any));
OPERATION(decrementInt, step<StoredInt>(session, instruction, -1));
OPERATION(decrementUint, step<StoredUint>(session, instruction, -1));
OPERATION(decrementLong, step<StoredLong>(session, instruction, -1));
OPERATION(decrementUlong, step<StoredUlong>(session, instruction, -1));
OPERATION(decrementDec, stepDec(session, instruction, -1));
OPERATION(decrementFloat, stepFloat(session, instruction, -1));
OPERATION(decrementDouble, stepDouble(session, instruction, -1));
OPERATION(decrementAny, stepAny(session, instruction, ot_decr_any));

HANDLER(destroyObject) {
    ob_obinst* instance = popObject(session);
    if (!instance || (session->window_data && upper_layers::closeWindowOf(session, instance))) return 1;
    const int32_t done = ob_destroy_rtinst(session, instance);
    rtdb_end_forgotten(session);
    return done;
}
