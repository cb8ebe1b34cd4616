/*
 * Runs a script's handler for a failed call and keeps its two answers, an action and a value, in
 * cells that the handler gets by reference. Once run has returned true, the caller reads the
 * action and may move the value out with giveValue. The destructor frees what is still in the
 * cells.
 */
#include "distrib/connections/error_event.h"

#include <vector>

#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"

ErrorEvent::~ErrorEvent() {
    for (OB_DATA_NODE& variable : variables_) ot_free_out_node(session_, &variable);
}

bool ErrorEvent::run(ob_obinst* instance, int32_t number, const char* text) {
    constexpr ob_vtable_id of_connection{52}, of_broker{27};
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!type) return false;
    char* copy = ob_dup_string(session_, text ? text : "");
    // A broker's event fills all 8 cells (2 + 3 + 1 + 2), a connection's 7.
    OB_DATA_NODE cells[8] = {};
    int16_t count = 0;
    // Cut to 16 bits: 70000 arrives as 4464.
    cells[count++].set(static_cast<uint16_t>(number), short_flags, type_unsignedinteger);
    cells[count++].set(nearAddress(copy), copy ? pointer_flags : pointer_flags | cell_null, type_string);
    // The names of the place, and its line, are unknown.
    for (int names = of_ == broker ? 3 : 2; names > 0; --names)
        cells[count++].set(0, pointer_flags | cell_null, type_string);
    cells[count++].set(0, short_flags | cell_null, type_unsignedinteger);
    // Starts as 0, ErrorAction::fail, which stands when the script sets nothing.
    variables_[0].set(0, short_flags | cell_enum, system_enumerations::ErrorAction);
    for (OB_DATA_NODE& variable : variables_) {
        const RT_REFERENCE_TARGET target = {nullptr, &variable};
        rtReferenceArgCreate(session_, &cells[count++], &target);
    }
    const int32_t status = rtRoutineExec(session_, type->id(), instance, class_of_instance, 0, cells, count,
                                         of_ == broker ? of_broker : of_connection, 1, 1);
    // The references are the last two cells, 5 and 6 for a connection; they are freed whatever the
    // status.
    for (int i = count - 2; i < count; ++i) rtReferenceArgFree(session_, &cells[i]);
    if (status != call_done) return false;
    rtReturnValFree(session_);
    return true;
}

void ErrorEvent::giveValue(OB_DATA_NODE* result) {
    OB_DATA_NODE& variable = variables_[1];
    *result = variable;
    // The result has its copy already, so clearing the variable's reference doesn't touch it.
    if (variable.holdsObject() && variable.instance) ob_clear_instance_ref_no_del(session_, &variable.instance);
    variable = null_any;   // its data has been handed over
}
