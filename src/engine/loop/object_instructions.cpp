// Objects in translated code (instructions.h): creating them, and places that get another object.
//
// An object is created at once when its class needs nothing but memory. Its constructor is then called like a method,
// within the loop. All else goes through the handler of the opcode, also what somebody watches.

#include <utility>

#include "engine/loop/field_access.h"
#include "engine/loop/instructions.h"
#include "engine/loop/interpreter.h"
#include "engine/loop/registers.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/values/assignment.h"

using namespace interpreter;
using namespace interpreter::registers;

namespace {

constexpr ob_vtable_id constructor_row{0};

CallSite& siteOf(const Instruction* create) {
    return create->record<CallSite>();
}

// The object lies in the entry below that of the constructor's result.
EXPR_STACK_NODE& entryOf(OB_DATA_NODE* registers, const Instruction* create) {
    return entryAt(registers, create->a)[-1];
}

// The site remembers the class, and its constructor when that is a script. Other sessions go by that without loading the class.
void learn(obThis* session, const OB_GROUP* creator, CallSite& site, const ob_obinst* made) {
    OB_RUNTIME_CLASS* type = static_cast<const OB_OBJECT*>(made)->type;
    const frames::RoutineCode* constructor = nullptr;
    if (!type->has(class_no_constructor)) {
        constructor = scriptOf(session, type->group, type->handle, constructor_row);
        if (!constructor || constructor->argumentCount) return;
    }
    if (!keepCalledGroup(session, creator, type->group)) return;
    writeShared(site.found[0], nearAddress(type) | static_cast<uint64_t>(nearAddress(constructor)) << 32);
    site.setCurrent(codeGeneration);
}

}   // namespace

ob_obinst* interpreter::createObject(obThis* session, OB_DATA_NODE* registers, const Instruction* create) {
    const CallSite& site = siteOf(create);
    if (!site.isCurrent() || frames::headOf(registers).code->recording) return nullptr;
    const uint64_t found = readShared(site.found[0]);
    auto* type = nearPointer<OB_RUNTIME_CLASS>(static_cast<uint32_t>(found));
    if (const auto* constructor = CallSite::codeIn(found)) {
        const OB_DATA_NODE* callee = registers + create->b + frames::cells_of_head;
        if (callee + constructor->cells > session->interpreter->callLimit) return nullptr;
    } else if (!type->has(class_no_constructor)) {
        return nullptr;
    }
    OB_OBJECT_LOCAL* object = OB_OBJECT_LOCAL::createBare(session, type);
    if (!object) return nullptr;
    EXPR_STACK_NODE& entry = entryOf(registers, create);
    entry.value.set(nearAddress(object), pointer_flags, type->handle);
    entry.group = type->group->id;
    entry.lvalue = 0;
    return object;
}

int32_t interpreter::createByHandler(obThis* session, OB_DATA_NODE* registers, const Instruction* create) {
    CallSite& site = siteOf(create);
    EXPR_STACK_NODE& entry = entryOf(registers, create);
    frames::enter(session, registers, &entry);
    programCounter(session) = static_cast<uint32_t>(create->d);
    const uint16_t* words = site.words;
    const int32_t result = runOpcode(session, words);
    if (result == 1 && !session->exception && !entry.value.isNull() && entry.value.value)
        learn(session, frames::headOf(registers).code->group, site, entry.value.instance);
    return result;
}

void interpreter::endCreation(OB_DATA_NODE* registers, const Instruction* create, bool force) {
    OB_DATA_NODE& object = entryOf(registers, create).value;
    if (!object.value || (!force && baseOf(object.instance)->holders.count())) return;
    std::exchange(object.instance, nullptr)->destroy(0, 1);
}

namespace {

HolderSet& holdersOf(uint32_t object) {
    return baseOf(nearPointer<ob_obinst>(object))->holders;
}

[[gnu::noinline]] ob_obinst* exchangeAmongMany(OB_DATA_NODE& place, uint32_t next) {
    ob_obinst* old = place.instance;
    place.value = next;
    if (next) holdersOf(next).add(&place.instance, false);
    if (old) baseOf(old)->holders.remove(&place.instance);
    return old && !baseOf(old)->holders.count() ? old : nullptr;
}

}   // namespace

// Programs do this all the time: the usual case calls nothing.
ob_obinst* interpreter::exchangeObject(OB_DATA_NODE& place, const OB_DATA_NODE& value) {
    const uint64_t before = load(place), given = load(value), null = given & null_bit;
    const uint32_t old = low(before), next = null ? 0 : low(given);
    const uint64_t head = (before & ~(null_bit | UINT32_MAX)) | null;
    if ((next && !holdersOf(next).isSmall()) || (old && !holdersOf(old).isSmall())) [[unlikely]] {
        store(place, head | old);
        return old == next ? nullptr : exchangeAmongMany(place, next);
    }
    store(place, head | next);
    if (old == next) return nullptr;
    const auto address = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(&place));
    if (next) holdersOf(next).addToFew(address);
    if (!old) return nullptr;
    holdersOf(old).removeFromFew(address);
    return holdersOf(old).count() ? nullptr : nearPointer<ob_obinst>(old);
}

int32_t interpreter::endReplaced(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction,
                                 ob_obinst* object) {
    const frames::RoutineCode& code = *frames::headOf(registers).code;
    const bool isField = operationOf(code, instruction) != do_assignObject, isVariable = !isField && !instruction->c;
    const auto place = static_cast<uint32_t>(instruction->d);
    const uint32_t top = isField      ? code.variableCells
                         : isVariable ? place >> 16
                                      : instruction->b + frames::cells_of_entry;
    frames::enter(session, registers, entryAt(registers, top));
    programCounter(session) = isVariable ? place & 0xFFFF : place;
    endIfUnused(session, object);
    return 1;
}

int32_t interpreter::checkClass(obThis* session, OB_DATA_NODE* registers, const Instruction* check) {
    auto& site = check->record<ClassSite>();
    const uint32_t generation = codeGeneration;
    ob_obinst* instance = registers[check->b].instance;
    const frames::RoutineCode& code = *frames::headOf(registers).code;
    standAt(session, registers, check, entryAt(registers, code.variableCells));
    if (!ot_check_obinst_assignable(session, instance, code.group->id, site.type)) return 0;
    // Proxies have no such class, so each is asked anew.
    if (const uint32_t type = baseOf(instance)->type.address())
        writeShared(site.passed, uint64_t{generation} << 32 | type);
    return 1;
}

int32_t interpreter::assignObject(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    OB_DATA_NODE& place = instruction->c ? *registers[instruction->a].variable : registers[instruction->a];
    if (!place.holdsObject()) {   // an item of another kind
        const auto top = static_cast<uint16_t>(instruction->b + frames::cells_of_entry);
        const Instruction store{0, top, instruction->a, instruction->c, instruction->d};
        return runAlone(session, registers, &store);
    }
    ob_obinst* old = exchangeObject(place, registers[instruction->b]);
    return old ? endReplaced(session, registers, instruction, old) : 1;
}

int32_t interpreter::assignFieldObject(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    OB_DATA_NODE* field = fieldOf(registers, *instruction);
    if (!field || !field->holdsObject()) return accessField(session, registers, instruction);
    ob_obinst* old = exchangeObject(*field, registers[instruction->a]);
    return old ? endReplaced(session, registers, instruction, old) : 1;
}
