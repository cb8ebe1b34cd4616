// Opcodes that create objects, enter the group of an embedded class, and join texts and blobs.

#include "engine/calls/call_stack.h"
#include "engine/calls/script_calls.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/operators.h"

using namespace interpreter;

namespace {

void pushObject(obThis* session, const OB_DATA_NODE& cell) {
    OB_GROUP* group = nullptr;
    if (cell.instance) ob_get_obinst_class_and_group(session, cell.instance, &group);
    expression::push(session, cell, group ? group->id : no_group);
}

const OB_CLASS_ID* classOf(obThis* session, const uint16_t* instruction) {
    return static_cast<const OB_CLASS_ID*>(constantAt(session, opcode::wideOperand(instruction, 1)));
}

constexpr OB_DATA_NODE no_object = {{0}, pointer_flags | cell_null, no_class};

void setResult(EXPR_STACK_NODE* callResult, void* data, uint16_t type, bool null) {
    expression::set(*callResult, nearAddress(data), pointer_flags, type, null);
}

}   // namespace

HANDLER(createNamed) {
    const OB_CLASS_ID* type = classOf(session, instruction);
    if (!type) return 0;
    OB_DATA_NODE object = no_object;
    const char* name = session->current_group->constants->textAt(type->name);
    if (ob_create_object_using(session, &object, session->current_instance, name) < 0) return 0;
    // Code goes by the type. A damaged file may name another class.
    if (object.instance && !ot_check_obinst_assignable(session, object.instance, currentGroup(session), type->type))
        return 0;
    pushObject(session, object);
    return 1;
}

HANDLER(createObject) {
    const OB_CLASS_ID* type = classOf(session, instruction);
    OB_DATA_NODE object = no_object;
    if (!type || !ob_create_object(session, &object, session->current_group, type->type)) return 0;
    pushObject(session, object);
    return 1;
}

HANDLER(createUsing) {
    OB_DATA_NODE name = expression::pop(session).value;
    OB_DATA_NODE object = no_object;
    int32_t result = 1;
    if (name.isNull())
        result = rt_error(session, error_null_object);
    else
        result = ob_create_object_using(session, &object, session->current_instance, textOf(session, &name)) >= 0;
    pushObject(session, object);
    if (instruction[1]) ot_free_val_ptr(session, &name);
    return result;
}

HANDLER(enterEmbedded) {
    OB_GROUP* group = session->current_group;
    ob_class_hndl type = instruction[1];
    if (ob_class_indirect(session, &group, &type) != 1) return 0;
    ob_push_current_group(session, group);
    return 1;
}

HANDLER(exitEmbedded) {
    ob_pop_current_group(session, 1);
    return 1;
}

// The operands stay on the stack: the code frees those that were temporary.
HANDLER(catString) {
    OB_DATA_NODE& right = expression::top(session).value;
    OB_DATA_NODE& left = expression::entry(session, 2).value;
    if (left.isNull() || right.isNull()) {
        setResult(callResult, nullptr, type_string, true);
        return 1;
    }
    char* result = ot_string_cat(session, textOf(session, &left), textOf(session, &right));
    setResult(callResult, result, type_string, false);
    return result ? 1 : rt_error(session, error_string_too_long);
}

HANDLER(catBlob) {
    OB_DATA_NODE& right = expression::top(session).value;
    OB_DATA_NODE& left = expression::entry(session, 2).value;
    const bool null = left.isNull() || right.isNull();
    auto blobOf = [session](OB_DATA_NODE& cell) { return static_cast<const OB_BLOB*>(ot_get_valptr(session, &cell)); };
    OB_BLOB* result = null ? nullptr : ot_binary_cat(session, blobOf(left), blobOf(right));
    setResult(callResult, result, type_blob, !result);
    return null || result ? 1 : rt_error(session, error_no_memory);
}
