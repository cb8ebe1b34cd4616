// What scripts ask of a profile and its parts. Without a model, everything is null.

#include "class_fields.h"
#include "debug/tracing/profile.h"
#include "objmgr/handlers/same_function.h"

using namespace sysfunc;
using namespace tracing;

namespace {

constexpr ob_class_hndl class_objects = system_classes::ProfileClass::class_code,
                        call_objects = system_classes::ProfileCall::class_code,
                        routine_objects = system_classes::ProfileRoutine::class_code,
                        line_objects = system_classes::ProfileLine::class_code;
constexpr uint16_t kind_items = system_enumerations::ProfileRoutineKind;

template <class Kind>
Kind* current(obThis* session) {
    return bound_objects::current<Kind>(session);
}

int32_t giveTime(obThis* session, Times Usage::*which, uint64_t Times::*time) {
    const auto* node = current<Measured>(session);
    if (!node) return giveSeconds(session, 0, 0, true);
    const Usage& usage = node->usage;
    return giveSeconds(session, usage.hits ? usage.*which.*time : 0, node->model.ticksPerSecond());
}

// Kind follows from the member pointer. &ProfiledRoutine::percentOfOwn points into Measured, where
// the member is declared, so the functions that pass it serve lines and calls as well.
template <class Kind>
int32_t givePercent(obThis* session, double Kind::*percent) {
    const Kind* node = current<Kind>(session);
    const double value = node ? node->*percent : 0;
    ot_set_return_double(session, &value, !node);
    return 1;
}

// `get` picks a related part and may return null; then, or without a node, the script gets a null
// reference. The part's object is asked for here, not while the model is built.
template <class Kind, class Get>
int32_t givePart(obThis* session, Get get) {
    Kind* node = current<Kind>(session);
    ScriptBoundObject* part = node ? get(*node) : nullptr;
    return giveObject(session, part ? part->scriptObject(session) : nullptr, root_class);
}

}   // namespace

// ---- the profile

SYSTEM_FUNCTION(prof_SetTraceFileName) {
    // The lambda runs when the object has no model yet; otherwise the one it has takes the new
    // name, unless that is built or being built.
    return setModelFile(session, count, []() -> Model* { return new Profile; });
}
SYSTEM_FUNCTION(prof_BuildModel) {
    // With false, a null listener, event or percentage makes the answer null.
    return buildModel(session, count, false);
}
SYSTEM_FUNCTION(prof_GetNumberOfActivities) {
    return giveRecordCount(session);
}
SYSTEM_FUNCTION(prof_GetTraceFileName) {
    return giveFileName(session);
}
SYSTEM_FUNCTION(prof_GetTraceApplicationName) {
    return giveApplicationName(session);
}

SYSTEM_FUNCTION(prof_RoutineList) {
    const Profile* profile = builtModel<Profile>(session);
    // giveParts calls the lambda after it has seen that there is a profile, so a null pointer
    // isn't followed. The list begins with the root and lacks the marker.
    return giveParts(session, count, routine_objects, profile, [&](Arguments&) { return profile->routines(); });
}
SYSTEM_FUNCTION(prof_ClassList) {
    const Profile* profile = builtModel<Profile>(session);
    // The class of SQL statements comes first, if the trace has them, then the others by group and
    // index.
    return giveParts(session, count, class_objects, profile, [&](Arguments&) { return profile->classes(); });
}
SYSTEM_FUNCTION(prof_SystemRoutine) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const Profile* profile = builtModel<Profile>(session);
    if (!profile) return giveResult(session, no_model);
    ob_obinst* root = profile->root()->scriptObject(session);
    ot_assign_ref_obinst(session, variable, root, !root, routine_objects);
    return giveResult(session, done);
}

// ---- classes

SYSTEM_FUNCTION(profClass_GetLibraryName) {
    const auto* one = current<ProfiledClass>(session);
    return one ? giveText(session, one->model.names().library(one->group)) : giveNullText(session);
}
SYSTEM_FUNCTION(profClass_GetName) {
    const auto* one = current<ProfiledClass>(session);
    if (!one) return giveNullText(session);
    return giveText(session,
                    one->group == no_group ? "<ESQL>" : one->model.names().qualifiedClass(one->group, one->type));
}
SYSTEM_FUNCTION(profClass_RoutineList) {
    const auto* one = current<ProfiledClass>(session);
    return giveParts(session, count, routine_objects, one, [&](Arguments&) {
        std::vector<ProfiledRoutine*> all;
        // In the order of rows, or of opcodes for SQL; creation and destruction are kept outside
        // the map and follow.
        for (const auto& [row, routine] : one->routines) all.push_back(routine);
        if (one->creation) all.push_back(one->creation);
        if (one->destruction) all.push_back(one->destruction);
        return all;
    });
}

// ---- routines

SYSTEM_FUNCTION(profRoutine_GetName) {
    const auto* routine = current<ProfiledRoutine>(session);
    return routine ? giveText(session, routine->name(true)) : giveNullText(session);
}
SYSTEM_FUNCTION(profRoutine_GetKind) {
    const auto* routine = current<ProfiledRoutine>(session);
    // routineOf files events as kind_function too, so they are told apart here, by the '+' that
    // begins their full signature. Other kinds aren't asked for a name.
    const bool isEvent = routine && routine->kind == kind_function && routine->name(false)[0] == '+';
    return giveItem(session, isEvent ? kind_event : routine ? routine->kind : 0, kind_items, !routine);
}
SYSTEM_FUNCTION(profRoutine_GetClass) {
    return givePart<ProfiledRoutine>(session, [](ProfiledRoutine& routine) {
        // Null for the root, collections and the marker, which have no owner, and for routines
        // whose owner is of type class_of_functions.
        return routine.owner && routine.owner->type != class_of_functions ? routine.owner : nullptr;
    });
}
SYSTEM_FUNCTION(profRoutine_GetHitCount) {
    const auto* node = current<Measured>(session);
    return giveLong(session, node ? node->usage.hits : 0, !node);
}
SYSTEM_FUNCTION(profRoutine_GetAbsoluteSelfTime) {
    return giveTime(session, &Usage::own, &Times::sum);
}
SYSTEM_FUNCTION(profRoutine_GetMinSelfTime) {
    return giveTime(session, &Usage::own, &Times::least);
}
SYSTEM_FUNCTION(profRoutine_GetMaxSelfTime) {
    return giveTime(session, &Usage::own, &Times::most);
}
SYSTEM_FUNCTION(profRoutine_GetAbsoluteTotalTime) {
    // For a routine that calls itself this sum has the outermost calls alone; for a line or a call
    // it has all of them. The least and most below include inner calls.
    return giveTime(session, &Usage::total, &Times::sum);
}
SYSTEM_FUNCTION(profRoutine_GetMinTotalTime) {
    return giveTime(session, &Usage::total, &Times::least);
}
SYSTEM_FUNCTION(profRoutine_GetMaxTotalTime) {
    return giveTime(session, &Usage::total, &Times::most);
}
SYSTEM_FUNCTION(profRoutine_GetPercentSelfTime) {
    // A routine's share is of the whole trace, a line's of its routine, and a call's of the
    // routine that it calls.
    return givePercent(session, &ProfiledRoutine::percentOfOwn);
}
SYSTEM_FUNCTION(profRoutine_GetPercentTotalTime) {
    return givePercent(session, &ProfiledRoutine::percentOfTotal);
}
SYSTEM_FUNCTION(profRoutine_IncomingCallList) {
    auto* routine = current<ProfiledRoutine>(session);
    return giveParts(session, count, call_objects, routine, [&](Arguments& arguments) {
        // The flag is read here because it follows the variable among the arguments. If it is
        // null, giveParts drops the list and answers null. The lambda returns a copy, whichever
        // list is chosen.
        return arguments.shortNumber() ? routine->joinedIncoming() : routine->incoming;
    });
}
SYSTEM_FUNCTION(profRoutine_OutgoingCallList) {
    auto* routine = current<ProfiledRoutine>(session);
    return giveParts(session, count, call_objects, routine, [&](Arguments& arguments) {
        // The joined list is made at the first request and then kept, so routine can't be const
        // here.
        return arguments.shortNumber() ? routine->joinedOutgoing() : routine->outgoing;
    });
}
SYSTEM_FUNCTION(profRoutine_LineList) {
    const auto* routine = current<ProfiledRoutine>(session);
    return giveParts(session, count, line_objects, routine, [&](Arguments&) {
        std::vector<ProfiledLine*> all;
        for (const auto& [number, line] : routine->lines) all.push_back(line.get());
        return all;
    });
}

// ---- lines

SYSTEM_FUNCTION(profLine_GetLineNumber) {
    const auto* line = current<ProfiledLine>(session);
    // 0 is a real answer, for the time before the first recorded line; null means that there is no
    // line object.
    return giveLong(session, line ? line->number : 0, !line);
}
SYSTEM_FUNCTION(profLine_GetRoutine) {
    return givePart<ProfiledLine>(session, [](ProfiledLine& line) { return &line.routine; });
}
// The functions of routines look for a Measured, so here they read the line's own usage.
SAME_FUNCTION(profLine_GetHitCount, profRoutine_GetHitCount);
SAME_FUNCTION(profLine_GetAbsoluteSelfTime, profRoutine_GetAbsoluteSelfTime);
SAME_FUNCTION(profLine_GetMinSelfTime, profRoutine_GetMinSelfTime);
SAME_FUNCTION(profLine_GetMaxSelfTime, profRoutine_GetMaxSelfTime);
SAME_FUNCTION(profLine_GetAbsoluteTotalTime, profRoutine_GetAbsoluteTotalTime);
SAME_FUNCTION(profLine_GetMinTotalTime, profRoutine_GetMinTotalTime);
SAME_FUNCTION(profLine_GetMaxTotalTime, profRoutine_GetMaxTotalTime);
SAME_FUNCTION(profLine_GetPercentSelfTime, profRoutine_GetPercentSelfTime);
SAME_FUNCTION(profLine_GetPercentTotalTime, profRoutine_GetPercentTotalTime);
SYSTEM_FUNCTION(profLine_OutgoingCallList) {
    const auto* line = current<ProfiledLine>(session);
    // One for each called routine already, so there is nothing to join within a line.
    return giveParts(session, count, call_objects, line, [&](Arguments&) { return line->calls; });
}

// ---- calls

SYSTEM_FUNCTION(profCall_GetCallingRoutine) {
    return givePart<ProfiledCall>(session, [](ProfiledCall& call) { return &call.caller; });
}
SYSTEM_FUNCTION(profCall_GetCallingLine) {
    // Null for a call joined from several lines. A joined list may also hold calls that come from
    // one line, and these still give it.
    return givePart<ProfiledCall>(session, [](ProfiledCall& call) { return call.line; });
}
SYSTEM_FUNCTION(profCall_GetCalledRoutine) {
    return givePart<ProfiledCall>(session, [](ProfiledCall& call) { return &call.called; });
}
SAME_FUNCTION(profCall_GetHitCount, profRoutine_GetHitCount);
SAME_FUNCTION(profCall_GetAbsoluteSelfTime, profRoutine_GetAbsoluteSelfTime);
SAME_FUNCTION(profCall_GetAbsoluteTotalTime, profRoutine_GetAbsoluteTotalTime);
SYSTEM_FUNCTION(profCall_GetPercentCallerTotalTime) {
    return givePercent(session, &ProfiledCall::percentOfCaller);
}
// In a call, percentOfOwn and percentOfTotal are shares of the called routine's times, as weigh
// sets them, so the functions of routines fit here unchanged.
SAME_FUNCTION(profCall_GetPercentCalleeSelfTime, profRoutine_GetPercentSelfTime);
SAME_FUNCTION(profCall_GetPercentCalleeTotalTime, profRoutine_GetPercentTotalTime);
