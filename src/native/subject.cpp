/*
 * Keeps hold of one object of a session and does the work on it for the native interface: it loads
 * the members, counts calls and sets fields. Script errors go another way than results. The
 * session's hook, tellRunningCall, writes them into the ScriptError of the newest RunningCall, and
 * whoever began that call reads them there. A setField therefore succeeds only if the value was
 * set and no error was noted.
 */
#include "native/subject.h"

#include "engine/calls/argument_binding.h"
#include "engine/error_records.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"

namespace native {

namespace {

// The top of a session's stack of calls; RunningCall::outer links to the ones below.
struct RunningCalls {
    RunningCall* newest = nullptr;
};

// Flag and number are set before anything needs memory, so the error counts as having happened
// even if its text can't be kept.
void remember(const RT_ERROR_STRUCT& record, ScriptError& error) {
    error.hasHappened = true;
    error.number = record.number;
    attempt([&] {
        error.text = record.text ? record.text : "";
        error.place.clear();
        for (const char* part : {record.window, record.object, record.event})
            if (part && *part) error.place += std::string(part) + " : ";
        error.place += std::to_string(record.line);
        return 0;
    });
}

}   // namespace

// ---- errors

RunningCall::RunningCall(obThis* session, ScriptError& error)
    : session(session), outer(std::exchange(partOf<RunningCalls>(session).newest, this)), error(error) {}
// Calls must end in the reverse order of their beginning, or `newest` would lead to one that is
// gone.
RunningCall::~RunningCall() {
    partOf<RunningCalls>(session).newest = outer;
}

void RunningCall::takeException() {
    const errors::Record record = errors::takePending(session);
    // Set even when no record was pending, for an exception is an error with or without details.
    error.hasHappened = true;
    if (record) remember(*record.get(), error);
}

int32_t tellRunningCall(RT_ERROR_STRUCT* error, int32_t* shows, int32_t* action) {
    *shows = 0;
    *action = 1;
    // Outside a running call there is nobody to tell, and the error is not kept.
    RunningCall* call = error && error->session ? partOf<RunningCalls>(error->session).newest : nullptr;
    if (call) remember(*error, call->error);
    return 0;
}

// ---- the object

Subject::Subject(obThis* session, ob_obinst* instance) : Follower(session), session_(session) {
    const CurrentSession current(session);
    instance = values::objectFor(session, instance, ob_get_obinst_class_hndl(session, instance));
    // Thrown because a constructor has no result; a factory turns it into a failure.
    if (!instance) throw std::bad_alloc();
    instance_ = instance;
    // The session is given the address of instance_, so a Subject has to stay in place until the
    // reference is cleared.
    ob_insert_inst_ref_dbg(session, instance, &instance_, __FILE__, __LINE__);
}

Subject::~Subject() {
    if (!instance_) return;
    // Clearing the reference may run scripts. A destructor can't return their error, so it is
    // raised as error information.
    const ScriptError error = withScripts(session_, [&] { ob_clear_instance_ref(session_, &instance_); });
    if (error.hasHappened) raiseErrorInfo(error.text, error.number);
    // An empty call: with no other call active the count goes from 0 to 1 and back, and reaching 0
    // sets off the collection in endCall.
    beginCall();
    endCall();   // which collects what the object has left behind
}

bool Subject::loadMembers() {
    if (!instance_) return false;
    return attempt([&] {
               // The old list is replaced only when the new one is complete.
               members_ = Members::of(session_, instance_);
               return 0;
           }) >= 0;
}

const Member* Subject::fieldAt(int32_t number) {
    const Members* all = members();
    const Member* member = all ? all->at(number) : nullptr;
    return member && member->isField && instance_ ? member : nullptr;
}

int32_t Subject::beginCall() {
    if (!session_) return KZRESULT_FAIL;
    ++session_->active_calls;
    return 0;
}

int32_t Subject::endCall() {
    obThis* session = session_;
    if (!session) return KZRESULT_FAIL;
    const CurrentSession current(session);
    if (session->active_calls > 0) --session->active_calls;
    // Collecting waits for the outermost call to end, or for the depth that the session has
    // marked.
    if (session->active_calls == 0 || ob_at_call_depth_mark(session)) onNearStack([&] { rt_hit_level_0(session); });
    return 0;
}

// ---- fields

bool Subject::setField(int32_t field, const OB_DATA_NODE& value, uint16_t group, ScriptError* error) {
    int32_t isSet = 0;
    *error = withScripts(session_, [&] { isSet = assign(field, value, group); });
    return isSet && !error->hasHappened;
}

int32_t Subject::assign(int32_t field, const OB_DATA_NODE& from, uint16_t group) {
    obThis* session = session_;
    const OB_DATA_NODE declared = references::declarationOf(instance_, field);
    const OB_ACTUAL_ARG actual = calls::describe(session, from, group);
    int32_t relation = 0;
    // A value that fits any class skips the check. Otherwise the types must fit, and an object of
    // an ancestor is refused even then.
    if (!(actual.flags & actual_takes_any_class) &&
        (ot_check_types(session, groupOf(session, ob_get_obinst_group_hndl(session, instance_)), declared.type,
                        declared.isArray(), actual.group == no_group ? nullptr : groupOf(session, actual.group),
                        actual.type, actual.flags & actual_is_array, &relation) != types_fit ||
         relation == 2))   // the object is of an ancestor
        return 0;
    // The work is done on a copy, since takeShape may put another array in its place and `from`
    // belongs to the caller.
    OB_DATA_NODE copy;
    if (!copyValue(session, &copy, &from) || !takeShape(field, declared, copy)) return 0;
    if (declared.type == type_any) types::noteGroup(copy, group);
    const int32_t isSet = ot_set_obinst_var(session, instance_, field, &copy);
    // After a failure the copy is still ours to free, and so is one that holds an object. Any
    // other copy is left to the field.
    if (!isSet || copy.holdsObject()) freeCell(session, &copy);
    return isSet;
}

// An array gets the bounds and the item type of the field.
bool Subject::takeShape(int32_t field, const OB_DATA_NODE& declared, OB_DATA_NODE& value) {
    if (!declared.isArray() || !value.isArray() || value.isNull() || !value.array) return true;
    const OB_DATA_NODE* cell = ob_get_field_data(session_, instance_, static_cast<uint32_t>(field));
    ob_narray* const old = cell && !cell->isNull() ? cell->array.get() : nullptr;
    const bool isBounded = old && old->isBounded();
    const bool isOfOneType = isClass(declared.type) || value.array->type.handle == declared.type;
    // An array can stay as it is when neither side has bounds and the item type matches; for
    // fields of a class type the item type is not compared.
    if (!isBounded && !value.array->isBounded() && isOfOneType) return true;
    // A field with bounds passes its own on, so an unbounded array of three items given to a field
    // of 1 to 5 is converted to the bounds 1 to 5.
    ob_narray* made = values::converted(session_, value.array, declared.type,
                                        {isBounded ? old->bounds() : nullptr, isBounded ? size_t{old->dimensions} : 0});
    freeCell(session_, &value);
    value.array = made;
    value.type = declared.type;
    return made;
}

}   // namespace native
