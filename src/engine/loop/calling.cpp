// Calls of the loop (instructions.h): which routine they mean, those that leave the loop, and what goes on after an
// instruction that failed.
//
// A script calls a script within the loop. All other calls, and those that somebody watches, go through the class like a
// call from C++ (objmgr/calls/calls.h), with the arguments as they lie in front of the routine.

#include <algorithm>
#include <utility>

#include "engine/calls/outside_functions.h"
#include "engine/calls/script_calls.h"
#include "engine/loop/array_arguments.h"
#include "engine/loop/debugging.h"
#include "engine/loop/exceptions.h"
#include "engine/loop/handlers.h"
#include "engine/loop/instructions.h"
#include "engine/loop/interpreter.h"
#include "engine/loop/structures.h"
#include "engine/loop/text_registers.h"
#include "engine/loop/translator.h"
#include "engine/values/arguments.h"
#include "engine/values/references.h"
#include "objmgr/calls/argument_binding.h"
#include "objmgr/calls/call_stack.h"
#include "objmgr/calls/calls.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"

using namespace interpreter;

namespace {

constexpr uint16_t system_functions = 16565;   // a class of the system classes

EXPR_STACK_NODE* entryAt(OB_DATA_NODE* registers, uint32_t index) {
    return reinterpret_cast<EXPR_STACK_NODE*>(registers + index);
}

// The newest frame for all who may ask, and its program counter after the instruction.
void standAt(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, EXPR_STACK_NODE* top) {
    frames::enter(session, registers, top);
    programCounter(session) = offsetBehind(*frames::headOf(registers).code, instruction);
}

// Hides the entries below the newest ones, which may not be in their place.
class Hidden {
public:
    explicit Hidden(obThis* session, const EXPR_STACK_NODE* first)
        : session_(session), count_(static_cast<int32_t>(first - session->expr_stack)) {
        session->expr_stack += count_;
        session->expr_capacity -= count_;
    }
    ~Hidden() {
        session_->expr_stack -= count_;
        session_->expr_capacity += count_;
    }
    Hidden(const Hidden&) = delete;
    Hidden& operator=(const Hidden&) = delete;

private:
    obThis* session_;
    int32_t count_;
};

}   // namespace

// ---- items by reference

namespace {

// Of an argument whose entry the call has left.
ob_narray* arrayOfArgument(OB_DATA_NODE* caller, const Instruction* call, uint32_t argument) {
    const uint32_t count = nearPointer<CallSite>(static_cast<uint32_t>(call->c))->count;
    return nearPointer<ob_narray>(caller[call->b - (count - argument) * frames::cells_of_entry + 1].value);
}

// Keeps the arrays during a call.
class ItemsOfCall {
public:
    ItemsOfCall(obThis* session, OB_DATA_NODE* registers, const Instruction* call)
        : session_(session), registers_(registers), call_(call) {}
    ~ItemsOfCall() {
        while (count_) ob_narray_give_back(session_, arrays_[--count_]);
    }
    ItemsOfCall(const ItemsOfCall&) = delete;
    ItemsOfCall& operator=(const ItemsOfCall&) = delete;

    bool keep(uint32_t argument) {
        ob_narray* array = arrayOfArgument(registers_, call_, argument);
        if (!ob_narray_keep(array)) return false;
        arrays_[count_++] = array;
        return true;
    }

private:
    obThis* session_;
    OB_DATA_NODE* registers_;
    const Instruction* call_;
    ob_narray* arrays_[frames::most_shaped];
    uint32_t count_ = 0;
};

}   // namespace

ob_narray* interpreter::arrayOfItem(obThis* session, OB_DATA_NODE* registers, uint32_t variable) {
    const OB_DATA_NODE* cell = &registers[variable];
    if (cell->isReference()) cell = cell->reference ? references::target(session, cell->reference) : nullptr;
    return cell && !cell->isNull() ? cell->array.get() : nullptr;
}

int32_t interpreter::makeItemPacket(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    EXPR_STACK_NODE* entry = entryAt(registers, instruction->a);
    frames::enter(session, registers, entry);
    programCounter(session) = static_cast<uint32_t>(instruction->c);
    ob_narray* array = arrayOfItem(session, registers, static_cast<uint32_t>(instruction->d));
    if (!array) return rt_error(session, error_bad_subscript);
    OT_REFPAK* packet = ot_build_simple_refpak(session, entry->value.variable, array->type.group);
    if (packet && references::keepArray(packet, array)) return pushNewReference(session, packet);
    references::release(session, packet);
    return rt_error(session, error_no_memory);
}

bool interpreter::keepItem(obThis* session, OB_DATA_NODE* registers, uint32_t argument) {
    const frames::Head& head = frames::headOf(registers);
    OB_DATA_NODE& variable = registers[head.code->registers[argument]];
    ob_narray* array = arrayOfArgument(head.caller, head.resume, argument);
    OT_REFPAK* packet = ot_build_simple_refpak(session, variable.reference->cell, array->type.group);
    if (!packet || !references::keepArray(packet, array)) {
        references::release(session, packet);
        return false;
    }
    references::noteFrame(session, packet, references::argumentsOf(registers));
    variable.reference = packet;
    return true;
}

// ---- calls that leave the loop

int32_t interpreter::callOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call,
                                 ob_obinst* instance) {
    const auto& site = *nearPointer<CallSite>(static_cast<uint32_t>(call->c));
    const uint16_t* words = site.words;
    standAt(session, registers, call, entryAt(registers, std::min(call->a, call->b)));
    ItemsOfCall items(session, registers, call);
    // The cells lie one after the other, each with its data. The next frame may cover them.
    OB_DATA_NODE arguments[frames::most_shaped];
    SH_DEC data[frames::most_shaped];
    OB_DATA_NODE* from = registers + call->b + frames::cells_of_head;
    for (uint32_t i = 0; i < site.count; ++i, from += frames::cells_of_argument) {
        const uint32_t form = site.shape >> 2 * i & 3;
        if (!from->isReference() && !keepInBlock(session, *from)) return rt_error(session, error_no_memory);
        arguments[i] = *from;
        if (from->isReference() && from->data == from + 1) {
            if (from->reference->isBrief == brief_item && !items.keep(i)) return rt_error(session, error_no_memory);
            static_assert(size_of_brief == sizeof *data);
            arguments[i].data = memcpy(&data[i], from + 1, size_of_brief);
        }
        if (form != frames::form_cell) {
            memcpy(&data[i], from + 1, (form - 1) * sizeof *from);
            arguments[i].data = &data[i];
            arguments[i].setStyle(stack_style);
        }
    }
    copyLent(session, site, arguments);
    for (uint32_t i = 0; i < site.count; ++i) array_arguments::copy(session, site, i, arguments[i]);
    const int32_t done =
        callWithCells(session, words, site.type, site.selector, instance, arguments, entryAt(registers, call->a));
    return done;
}

void interpreter::endUnheld(obThis* session, ob_obinst* instance, OB_DATA_NODE* registers, const Instruction* call) {
    const uint32_t count = nearPointer<CallSite>(static_cast<uint32_t>(call->c))->count;
    if (!count) return;   // its entry keeps it until objects are collected
    // An entry below the arguments doesn't keep it, but the result does.
    const bool hasArguments = call->b < call->a;
    standAt(session, registers, call, entryAt(registers, hasArguments ? call->b : call->a + frames::cells_of_entry));
    const int32_t skipped = session->root_skip;
    session->root_skip = hasArguments ? static_cast<int32_t>(count) + 1 : 0;
    Near<ob_obinst> object = instance;
    ob_insert_instance_ref(session, instance, &object);
    ob_clear_instance_ref(session, &object);
    session->root_skip = skipped;
}

const Instruction* interpreter::endFrame(obThis* session, OB_DATA_NODE* registers) {
    const Instruction* call = frames::headOf(registers).resume;
    frames::enter(session, registers, entryAt(registers, frames::headOf(registers).code->variableCells));
    frames::close(session);
    programCounter(session) = offsetBehind(*frames::headOf(session->interpreter->registers).code, call);
    return call;
}

void interpreter::giveResult(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
    returnFlag(session) = 1;
    const Operation operation = operationOf(*frames::headOf(registers).code, instruction);
    if (operation == do_returnNothing) {
        ot_no_return_val(session);
        return;
    }
    const OB_DATA_NODE* from = registers + instruction->a;
    EXPR_STACK_NODE entry{.value = *from, .bytes = {}, .group = static_cast<uint16_t>(instruction->c), .lvalue = 0};
    if (operation == do_returnEntry) {
        expression::copy(entry, *reinterpret_cast<const EXPR_STACK_NODE*>(from));
    } else if (operation != do_returnCell && operation != do_returnText) {
        memcpy(entry.bytes, from + 1, sizeof entry.bytes);
        entry.value.data = &entry.bytes;
    }
    ot_set_return_from_entry(session, &entry, entry.group);
}

// ---- fields and items, the long way: the handlers of their opcodes, on entries that are free

namespace {

// Runs opcodes one after the other, until one fails or leaves an exception. A finally block goes on after those.
class LongWay {
public:
    LongWay(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, uint32_t base)
        : session_(standingAt(session, registers, instruction, entryAt(registers, base))),
          hidden_(session, session->expr_top) {}

    void push(const OB_DATA_NODE& cell, uint32_t tag) {
        expression::push(session_, cell, static_cast<uint16_t>(tag)).lvalue = static_cast<uint16_t>(tag >> 16);
    }
    // Of a register. The data of a number or decimal follows its cell there, and has to lie in the entry.
    void pushRegister(const OB_DATA_NODE& value) {
        uint8_t data[sizeof(SH_DEC)];
        const bool isBeside =
            (value.type == type_double || value.type == type_decimal) && !value.isArray() && value.data == &value + 1;
        if (isBeside) memcpy(data, &value + 1, sizeof data);
        EXPR_STACK_NODE& entry = expression::push(session_, value);
        if (!isBeside) return;
        memcpy(entry.bytes, data, sizeof data);
        entry.value.data = &entry.bytes;
    }
    bool run(const uint16_t* words) {
        EXPR_STACK_NODE* callResult = session_->expr_stack + session_->expr_capacity - 1;
        result_ = opcode::handlers[*words](session_, words, session_, callResult, 0);
        if (result_ != 1 || !session_->exception) return result_ == 1;
        const RT_TRY_RECORD* record = rt_top_try_record(session_);
        return record && record->state >= in_finally && rt_handle_pending_exception(session_);
    }
    int32_t result() const { return result_; }

private:
    static obThis* standingAt(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction,
                              EXPR_STACK_NODE* top) {
        standAt(session, registers, instruction, top);
        return session;
    }

    obThis* session_;
    Hidden hidden_;
    int32_t result_ = 1;
};

// The value that is stored: a constant of the site, or what is in the register.
void pushStored(obThis* session, LongWay& way, const AccessSite& site, OB_DATA_NODE* registers,
                const Instruction* instruction) {
    const OB_DATA_NODE& value = registers[instruction->a];
    if (operationOf(*frames::headOf(registers).code, instruction) == do_setFieldText)
        return way.push(textForHandler(session, value, instruction->d), no_group);
    if (!site.hasConstant) return way.pushRegister(value);
    way.push({{site.value}, static_cast<uint16_t>(site.head), static_cast<uint16_t>(site.head >> 16)}, no_group);
}
constexpr Operation checked_stores[] = {do_setFieldNumber,     do_changeFieldNumber, do_setFieldDecimal,
                                        do_changeFieldDecimal, do_setFieldText,      do_setFieldObject,
                                        do_setFieldStructure};
constexpr uint32_t cells_of_free_entries = 2 * frames::cells_of_entry;   // after a place and a value

bool takesValue(uint16_t store) {
    return store < SM_INCR_INT || store > SM_DECR_DOUBLE;
}

// Whether the instruction looks itself at what the field holds.
bool checksField(Operation operation) {
    return std::find(std::begin(checked_stores), std::end(checked_stores), operation) != std::end(checked_stores);
}

// Keeps an object that nobody holds, such as a structure that a function has returned: what follows may use the data of
// its field. It is found by the next collection.
class KeptObject {
public:
    KeptObject(obThis* session, const OB_DATA_NODE& cell) : session_(session) {
        OB_OBJECT* base = cell.isNull() || !cell.instance ? nullptr : baseOf(cell.instance);
        if (!base || base->holders.count()) return;
        object_ = cell.instance;
        ob_insert_instance_ref(session, object_, &object_);
    }
    ~KeptObject() {
        if (object_) ob_clear_instance_ref_no_del(session_, &object_);
    }
    KeptObject(const KeptObject&) = delete;
    KeptObject& operator=(const KeptObject&) = delete;

private:
    obThis* session_;
    Near<ob_obinst> object_ = nullptr;
};

}   // namespace

int32_t interpreter::runAlone(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    EXPR_STACK_NODE* top = entryAt(registers, instruction->a);
    if (session->interpreter->registers == registers)
        session->expr_top = top;
    else
        frames::enter(session, registers, top);
    programCounter(session) = static_cast<uint32_t>(instruction->d);
    const Hidden below(session, entryAt(registers, instruction->b));
    const auto* words = nearPointer<const uint16_t>(static_cast<uint32_t>(instruction->c));
    return opcode::handlers[*words](session, words, session, session->expr_stack + session->expr_capacity - 1, 0);
}

int32_t interpreter::accessField(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    auto& site = *nearPointer<AccessSite>(static_cast<uint32_t>(instruction->c));
    const frames::Head& head = frames::headOf(registers);
    // The field's descriptor is what the opcode before has pushed.
    const OB_DATA_NODE descriptor{{opcode::wideOperand(site.place - 3, 1)}, 0, type_void};
    const uint16_t group = head.code->group->id;
    OB_DATA_NODE object{{nearAddress(head.instance.get())}, pointer_flags, head.code->type.handle};
    if (instruction->b != no_register) object = registers[instruction->b];
    const KeptObject kept(session, object);

    LongWay way(session, registers, instruction, site.base);
    way.push(object, group);
    way.push(descriptor, group);
    if (!way.run(site.place)) {
        const bool isText = site.store && operationOf(*head.code, instruction) == do_setFieldText;
        if (isText && instruction->d == text_registers::of_entry)
            text_registers::makeNull(session, registers[instruction->a]);   // which was for the field
        return way.result();
    }
    if (site.store) {
        if (takesValue(*site.store)) pushStored(session, way, site, registers, instruction);
        if (!way.run(site.store)) return way.result();
    } else if (instruction->a != site.base) {
        *entryAt(registers, instruction->a) = *entryAt(registers, site.base);
        return 1;
    }

    // From now on it is a plain access, when the field is one that the instruction knows.
    const auto* id = static_cast<const OB_FIELD_ID*>(constantAt(session, descriptor.value));
    OB_OBJECT* base = object.isNull() || !object.instance ? nullptr : baseOf(object.instance);
    if (!id || !base || id->index >= base->cellCount || (session->design_time && id->name != 0xFFFF)) return 1;
    const OB_DATA_NODE& cell = base->cells[id->index];
    const OB_STORAGE_STYLE style = cell.style();
    const bool isWord = !cell.isArray() && (style == short_style || style == long_style || style == float_style);
    if (!site.store || isWord || checksField(operationOf(*frames::headOf(registers).code, instruction)))
        site.index = id->index;
    return 1;
}

int32_t interpreter::accessItem(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = *nearPointer<AccessSite>(static_cast<uint32_t>(instruction->c));
    const OB_DATA_NODE array = registers[instruction->b], subscript = registers[instruction->d];
    LongWay way(session, registers, instruction, site.base);
    if (!site.argument)
        way.push(array, site.tag == AccessSite::tag_of_entry ? entryAt(registers, instruction->b)->group : site.tag);
    else if (!way.run(site.argument))
        return way.result();
    if (site.subscript) {
        way.push(subscript, no_group);
        if (!way.run(site.subscript)) return way.result();
    } else {
        const uint32_t flags = long_flags | (subscript.flags & cell_null);
        way.push({{subscript.value - 1}, static_cast<uint16_t>(flags), type_unsignedlong}, no_group);
    }
    // A reference to an item begins with its address. A missing array has none, which is an error.
    static constexpr uint16_t address_of_item[] = {SM_INDEX_LV};
    const OB_DATA_NODE& items = entryAt(registers, site.base)->value;
    const bool wantsAddress = *site.place == SM_INDEX_RP && !items.isNull() && items.array;
    if (!way.run(wantsAddress ? address_of_item : site.place.get()) || !site.store) return way.result();
    pushStored(session, way, site, registers, instruction);
    way.run(site.store);
    return way.result();
}

OB_DATA_NODE* interpreter::extendArray(obThis* session, ob_narray& array, uint32_t index) {
    const bool isSubscript = index < INT32_MAX;
    if (!isSubscript || array.flags & cell_autoinstantiate) return nullptr;   // a constructor may be a script
    return static_cast<OB_DATA_NODE*>(ob_dynarray_index(session, array.growing(), index, 1));
}

int32_t interpreter::accessBound(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    static constexpr uint16_t upper_bound[] = {SM_UPPERBOUND, 1};
    LongWay way(session, registers, instruction, instruction->a);
    if (way.run(nearPointer<const uint16_t>(static_cast<uint32_t>(instruction->c)))) way.run(upper_bound);
    return way.result();
}

int32_t interpreter::accessThrough(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    LongWay way(session, registers, instruction, instruction->a + cells_of_free_entries);
    const EXPR_STACK_NODE& place = *entryAt(registers, instruction->a);
    const auto* store = nearPointer<const uint16_t>(static_cast<uint32_t>(instruction->d));
    OB_DATA_NODE to = place.value;
    OT_REFPAK packet{};
    if (store[1] && !to.isReference()) {   // the opcode wants a packet again
        packet.group = place.group;
        packet.type = to.type;
        packet.flags = to.flags;
        packet.cell = to.variable;
        to.reference = &packet;
        to.flags |= cell_by_reference;
    }
    way.push(to, place.group | static_cast<uint32_t>(place.lvalue) << 16);
    const OB_DATA_NODE& value = registers[instruction->b];
    if (operationOf(*frames::headOf(registers).code, instruction) == do_setThroughText)
        way.push(textForHandler(session, value, instruction->c), no_group);
    else if (takesValue(*store))
        way.pushRegister(value);
    way.run(store);
    return way.result();
}

int32_t interpreter::accessArgument(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    LongWay way(session, registers, instruction, instruction->a);
    way.run(nearPointer<const uint16_t>(static_cast<uint32_t>(instruction->c)));
    return way.result();
}

// The handler that pushes the address tells where the variable lies.
int32_t interpreter::accessVariable(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    auto& site = *nearPointer<VariableSite>(static_cast<uint32_t>(instruction->c));
    const uint32_t generation = frames::codeGeneration;
    const uint16_t opcode = *site.words;
    const bool isShared = opcode == SM_PUSH_SHARED_VAR || opcode == SM_PUSH_SHARED_VAR_LV ||
                          opcode == SM_PUSH_SHARED_VAR_DOUBLE || opcode == SM_PUSH_SHARED_VAR_DEC;
    const uint16_t address[] = {isShared ? uint16_t{SM_PUSH_SHARED_VAR_LV} : uint16_t{SM_PUSH_SHARED_GLOBREF_LV},
                                site.words[1]};
    LongWay way(session, registers, instruction, instruction->a);
    if (!way.run(address)) return way.result();
    const EXPR_STACK_NODE place = expression::pop(session);
    writeShared(site.group, place.group);
    writeShared(site.found, nearAddress(session->interpreter) | static_cast<uint64_t>(place.value.value) << 32);
    writeShared(site.generation, session->mode == mode_compiling ? 0 : generation);
    way.run(site.words);
    return way.result();
}

// ---- after a failure

namespace {

// A finally block goes on after an error in it, but only when the instruction has left what the next one expects. Else
// the block is given up: the search for a try block begins further out.
void leaveBrokenFinally(obThis* session) {
    for (const RT_TRY_RECORD* record; (record = rt_top_try_record(session)) && record->state >= in_finally;) {
        ob_pop_exception(session);
        if (rt_top_gosub_record(session)) ob_pop_gosub(session);
    }
}

// The result of a call that an exception has ended.
void giveNull(EXPR_STACK_NODE& entry, uint16_t opcode) {
    const translation::Form form = translation::formOfCall(opcode);
    if (form == translation::number)
        putOwned(entry, 0.0, true);
    else if (form == translation::decimal)
        putOwned(entry, zeroDecimal(), true);
    else
        expression::set(entry, 0, null_any.flags, null_any.type, true);
}

// Whether everything on the stack lies in its entries while the instruction runs.
bool hasEntries(Operation operation) {
    switch (operation) {
    case do_handler:
    case do_call:
    case do_callMethod:
    case do_callAncestor:
    case do_create:
    case do_system:
    case do_callNamed: return true;
    default: return false;
    }
}

}   // namespace

bool interpreter::goesOn(obThis* session, int32_t result, Outcome* outcome) {
    if (result != 1) [[unlikely]]
        leaveBrokenFinally(session);
    if (session->exception) [[unlikely]] {
        if (!rt_handle_pending_exception(session)) {
            *outcome = session->halt ? failed : uncaught;
            return false;
        }
        result = 1;
    }
    if (result == 1 && !session->halt) [[likely]]
        return true;
    *outcome = failed;
    return false;
}

const Instruction* interpreter::recover(obThis* session, const Instruction* instruction, int32_t result,
                                        Outcome* outcome) {
    InterpreterState& state = *session->interpreter;
    const bool isScattered = !hasEntries(operationOf(*frames::headOf(state.registers).code, instruction));
    const int32_t outer = std::exchange(state.isScattered, isScattered);   // a destructor may run
    for (;;) {
        OB_DATA_NODE* registers = session->interpreter->registers;
        const frames::RoutineCode& code = *frames::headOf(registers).code;
        const uint32_t position = programCounter(session);
        const bool isWell = goesOn(session, result, outcome);
        state.isScattered = outer;
        if (isWell)
            return programCounter(session) == position ? instruction + 1 : instructionAt(code, programCounter(session));
        const Instruction* call = frames::headOf(registers).resume;
        if (!call) return nullptr;
        // The frame ends. For its caller an exception is no failure of the call.
        frames::close(session);
        programCounter(session) = offsetBehind(*frames::headOf(session->interpreter->registers).code, call);
        instruction = call;
        result = *outcome == uncaught;
        registers = session->interpreter->registers;
        const bool creates = operationOf(*frames::headOf(registers).code, call) == do_create;
        if (creates) endCreation(registers, call, !result);
        // A finally block of the caller goes on, and finds a null there.
        if (!creates && result)
            giveNull(*entryAt(registers, call->a), *nearPointer<CallSite>(static_cast<uint32_t>(call->c))->words);
    }
}

int32_t interpreter::raise(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, int32_t error) {
    standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
    InterpreterState& state = *session->interpreter;
    const int32_t inReserve = state.inReserve;
    state.inReserve |= error == error_recursion;   // the report may use the last part of the stretch
    const int32_t result = rt_error(session, error);
    state.inReserve = inReserve;
    return result;
}

const Instruction* interpreter::fail(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction,
                                     int32_t error, Outcome* outcome) {
    return recover(session, instruction, raise(session, registers, instruction, error), outcome);
}
