// Opcodes that push constants, nulls, the result of a call, and the objects around the one that runs.

#include "engine/opcodes/handlers.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"

using namespace interpreter;

namespace {

int32_t pushWord(obThis* session, uint32_t word, uint16_t flags, uint16_t type) {
    expression::push(session, {{word}, flags, type});
    return 1;
}

void* constantOf(obThis* session, const uint16_t* instruction) {
    return constantAt(session, opcode::wideOperand(instruction, 1));
}

// The entry points at the constant: it is copied before it is stored or passed.
int32_t pushConstant(obThis* session, const uint16_t* instruction, uint16_t type) {
    void* data = constantOf(session, instruction);
    return data && pushWord(session, nearAddress(data), pointer_flags, type);
}

// A null without an object has no class.
void pushObject(obThis* session, ob_obinst* instance) {
    OB_GROUP* group = nullptr;
    const ob_class_hndl type = instance ? ob_get_obinst_class_and_group(session, instance, &group) : no_class;
    expression::push(session, {{nearAddress(instance)}, pointer_flags, type}, group ? group->id : no_group);
}

int32_t pushParentOf(obThis* session, ob_obinst* instance, uint32_t levels) {
    while (instance && levels--) instance = ob_get_parent_obinst(session, instance);
    if (!instance) {
        pushObject(session, nullptr);
        rt_error(session, error_null_object);
        return 0;
    }
    pushObject(session, instance);
    return 1;
}

}   // namespace

OPERATION(pushConstantInt, pushWord(session, instruction[1], short_flags, type_integer));
OPERATION(pushConstantUint, pushWord(session, instruction[1], short_flags, type_unsignedinteger));
OPERATION(pushConstantBool, pushWord(session, instruction[1], short_flags, type_boolean));
OPERATION(pushConstantLong, pushWord(session, opcode::wideOperand(instruction, 1), long_flags, type_long));
OPERATION(pushConstantUlong, pushWord(session, opcode::wideOperand(instruction, 1), long_flags, type_unsignedlong));
OPERATION(pushConstantFloat, pushWord(session, opcode::wideOperand(instruction, 1), float_flags, type_real));
OPERATION(pushConstantString, pushConstant(session, instruction, type_string));
OPERATION(pushConstantDate, pushConstant(session, instruction, type_date));
OPERATION(pushConstantTime, pushConstant(session, instruction, type_time));

HANDLER(pushConstantDouble) {
    const void* data = constantOf(session, instruction);
    if (!data) return 0;
    double value;
    memcpy(&value, data, sizeof value);
    expression::setDouble(*session->expr_top++, value, false);
    return 1;
}

HANDLER(pushConstantDec) {
    const void* data = constantOf(session, instruction);
    if (!data) return 0;
    SH_DEC value;
    memcpy(&value, data, sizeof value);
    expression::setDec(*session->expr_top++, value, false);
    return 1;
}

HANDLER(pushConstantEnum) {
    const uint16_t type = instruction[2];
    expression::push(session, {{instruction[1]}, short_flags | cell_enum, type},
                     scopeOf(type) == scope_group ? currentGroup(session) : session->typedef_group_id);
    return 1;
}

HANDLER(pushDescriptor) {
    expression::push(session, {{opcode::wideOperand(instruction, 1)}, 0, type_void}, currentGroup(session));
    return 1;
}

HANDLER(pushNull) {
    expression::push(session, {{0}, cell_null, instruction[1]}, currentGroup(session));
    return 1;
}

// An object that has ended while its routine runs is one that is gone, of the class that the code knows.
HANDLER(pushThis) {
    pushObject(session, session->current_instance);
    const ob_group_class_id own = session->exec_class;
    if (session->current_instance || !isClass(own.handle)) return 1;
    expression::top(session).value.type = own.handle;
    expression::top(session).group = own.group;
    return 1;
}

HANDLER(pushParent) {
    if (!session->current_instance) return pushParentOf(session, nullptr, 0);
    ob_obinst* parent = ob_get_parent_obinst(session, session->current_instance);
    pushObject(session, parent);
    return parent ? 1 : rt_error(session, error_no_parent);
}

OPERATION(pushNthParent, pushParentOf(session, session->current_instance, instruction[1]));

HANDLER(pushPrimary) {
    ob_obinst* instance = session->current_instance;
    return pushParentOf(session, instance ? ob_get_primary_rtinst(session, instance) : nullptr, 0);
}

HANDLER(pushFunctionClass) {
    OB_GROUP* group = session->current_group;
    ob_class_hndl type = instruction[1];
    uint16_t module = instruction[2];
    ob_class_entry* entry = nullptr;
    if (module == system_functions) {
        group = session->typedef_group;
        type = system_functions;
        entry = ob_get_class_entry(session, &group, type);
    } else {
        entry = ob_get_class_entry(session, &group, type);
        if (!entry || ob_func_indirect(session, &group, &entry, &module) != 1) return 0;
        type = entry->slot ? entry->slot->handle : type;
    }
    if (!entry || !group) return 0;
    // The call that comes next looks there for its routine.
    expression::push(session, {{nearAddress(entry)}, pointer_flags, type}, group->id).lvalue =
        module == system_functions ? no_symbol : module;
    return 1;
}
