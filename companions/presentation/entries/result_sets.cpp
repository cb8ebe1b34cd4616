// Rows that a script hands on as a ResultSet, and a DataStore that is made of one.

#include "class_fields.h"
#include "entries/entries.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/references.h"
#include "rows/result_set.h"
#include "velmorandine/counted.h"

using namespace presentation;
using namespace sysfunc;

namespace {

constexpr uint16_t result_set_class = system_classes::ResultSet::class_code;

// (ref ResultSet, buffer)
int32_t generate(obThis* session, Call& call) {
    OT_REFPAK* const variable = call.variable();
    const Buffer buffer = call.buffer();
    ob_obinst* object = nullptr;
    if (!variable || !ob_instantiate_system_object(session, result_set_class, &object) || !object)
        return giveLong(session, -1);
    IResultSet* const rows = makeResultSet(*call, buffer);
    const bool isKept = rows && ob_set_result_set(session, object, rows);
    return giveDone(session, isKept && ot_assign_ref_obinst(session, variable, object, 0, result_set_class));
}

}   // namespace

PRESENTATION_FUNCTION(RS_GenerateResultSet, type_long) {
    return generate(session, call);
}
PRESENTATION_FUNCTION(RS_GenerateResultSet_RS, type_long) {
    return generate(session, call);
}

// (ResultSet): also for a DataStore that has no presentation yet
SYSTEM_FUNCTION(RS_CreateFrom_RS) {
    Arguments arguments(session, count);
    ob_obinst* object = arguments.object();
    if (arguments.anyNull() || !object) return giveNull(session, type_long);
    automation::Counted<IResultSet> rows;
    *rows.out() = ob_get_result_set(session, object);
    const Held target = calledOrNewPresentation(session);
    return giveDone(session, target && rows && takeResultSet(*target, *rows.get()).empty());
}
