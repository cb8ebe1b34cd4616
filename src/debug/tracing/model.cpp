/*
 * Takes a trace model through its life: a script names a file, has the model built from it, and
 * ends it. setModelFile makes the model and binds it to the called object; buildModel prepares a
 * Progress and hands it to Model::build, which leaves the records to the derived class's read.
 * Fetching a record with next moves the Progress on, so script code may run in the middle of a
 * build. isBuilding_ and hasEnded_ keep the model in memory until that is over.
 */
#include "debug/tracing/model.h"

#include <algorithm>

#include "engine/calls/routine_execution.h"
#include "objmgr/classes/overloads.h"
#include "objmgr/handlers/same_function.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"

using namespace sysfunc;
using namespace tracing;

// ---- progress

int32_t Progress::listen(obThis* session, ob_obinst* object, const std::string& event, int32_t percentage) {
    OB_GROUP* group = nullptr;
    const ob_class_hndl own = ob_get_obinst_class_and_group(session, object, &group);
    if (!group) return no_progress_event;
    ob_class_hndl type = own;
    // Taken before the matching, which gets group and type by address and may change them.
    const ob_group_class_id id{group->id, own};
    const OB_DATA_NODE numbers[2] = {{{0}, long_flags, type_long}, {{0}, long_flags, type_long}};
    RT_ROUTINE_MATCH match;
    if (!rt_routine_match_args(session, &group, &type, event.c_str(), numbers, 2, events_only, &match))
        return match.status == match_no_name ? no_progress_event : wrong_progress_event;
    if (match.prototype->proto->return_type != type_boolean) return wrong_progress_event;
    // Set after the checks, so that a failed listen leaves session_ null and advance silent.
    session_ = session;
    object_ = object;
    type_ = id;
    row_ = match.row;
    // 101 stands for whatever is above 100 and silences the event; 0, also for negative ones,
    // tells it of each record.
    percentage_ = static_cast<uint32_t>(std::clamp(percentage, 0, 101));
    return done;
}

void Progress::begin(uint32_t total) {
    total_ = total;
    // In 64 bits, as the product may not fit 32. 250 records at 10 percent give a step of 25; 5
    // records give 0, and the event hears of the last one alone.
    step_ = static_cast<uint32_t>(uint64_t{total} * percentage_ / 100);
    count_ = 0;
}

bool Progress::advance() {
    if (!session_ || !total_ || percentage_ > 100) return true;
    count_ = std::min(count_ + 1, total_);
    // With 7 records at 50 percent the step is 3, and the event is told at 3, 6 and 7.
    return percentage_ && !(step_ && count_ % step_ == 0) && count_ != total_ ? true : tell();
}

bool Progress::tell() const {
    const OB_DATA_NODE numbers[2] = {{{count_}, long_flags, type_long}, {{total_}, long_flags, type_long}};
    const int32_t result = rtRoutineExec(session_, type_, object_, class_of_instance, 0, numbers, 2, row_, 1, 0);
    // If nothing ran, the building goes on; other failures stop it, as does a missing or null
    // answer.
    if (result != call_done) return result == call_nothing_ran;
    const OB_DATA_NODE* answer = rtReturnValGet(session_);
    return answer && !answer->isNull() && answer->unsignedInteger;
}

// ---- models

int32_t Model::setFile(const std::string& name) {
    reader_.close();
    const int32_t result = reader_.open(name.c_str());
    fileName_ = name;   // also of one that is no trace: `build` says so again
    reader_.close();
    return result;
}

int32_t Model::build(obThis* session, Progress& progress) {
    session_ = session;
    int32_t result = reader_.open(fileName_.c_str());
    if (result != done) return result;
    names_ = Names::of(session, reader_);
    if (!names_) {
        reader_.close();
        return libraries_missing;
    }
    reader_.reset();
    progress.begin(reader_.header().recordCount);
    isBuilding_ = true;
    result = read(progress);
    isBuilding_ = false;
    isBuilt_ = result == done;
    // An end that came during read was put off until here. next then gave no more records, so
    // result may be done although the trace wasn't read through. The model must not be touched
    // after the delete.
    if (hasEnded_) {
        delete this;
        return no_model;
    }
    if (!isBuilt_) reader_.close();
    return result;
}

void Model::end() {
    if (isBuilding_)
        hasEnded_ = true;
    else
        delete this;
}

Node::~Node() {
    if (!boundObject()) return;
    obThis* session = model.session();
    // A profile owns its nodes in its own members, which go before its Model part, so session()
    // still works here. Unbinding comes first, so that the end of the object doesn't come back to
    // a node that is half gone.
    const HeldObject object(session, boundObject());
    bind(session, nullptr);
    if (object) ob_destroy_rtinst(session, object);   // also for the scripts that have it
}

// ---- functions

int32_t tracing::setModelFile(obThis* session, int32_t count, Model* (*make)()) {
    if (session->runtime_flags & runtime_no_traces) return giveResult(session, switched_off);
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    if (arguments.anyNull()) return giveResult(session, 0, true);
    auto* model = bound_objects::current<Model>(session);
    if (model && (model->isBuilt() || model->isBuilding())) return giveResult(session, model_exists);
    if (!model) {
        model = make();
        model->bind(session, calledObject(session));
    }
    return giveResult(session, model->setFile(name));
}

int32_t tracing::buildModel(obThis* session, int32_t count, bool isNullAnAnswer) {
    if (session->runtime_flags & runtime_no_traces) return giveResult(session, switched_off);
    auto* model = bound_objects::current<Model>(session);
    if (!model) return giveResult(session, no_trace_file);
    if (model->isBuilt() || model->isBuilding()) return giveResult(session, model_exists);
    Progress progress;
    Arguments arguments(session, count);
    // Stays until the build is over, since progress keeps a plain pointer to the object.
    const HeldObject listener(session, arguments.hasMore() ? arguments.object() : nullptr);
    if (arguments.hasMore()) {
        const std::string event(arguments.text());
        const int32_t percentage = arguments.number();
        const bool isNull = arguments.anyNull() || !listener;
        const int32_t result =
            isNull ? int32_t{no_progress_event} : progress.listen(session, listener, event, percentage);
        // With a null among the arguments nothing is built; isNullAnAnswer decides between
        // no_progress_event and null.
        if (result != done) return giveResult(session, result, isNull && !isNullAnAnswer);
    }
    return giveResult(session, model->build(session, progress));
}

// During a build this answers no_model and the building goes on; prof_DeleteModel ends the model
// in that state too.
SYSTEM_FUNCTION(prof_DestroyModel) {
    auto* model = builtModel<Model>(session);
    if (model) model->end();
    return giveResult(session, model ? int32_t{done} : int32_t{no_model});
}
SAME_FUNCTION(trTree_DestroyModel, prof_DestroyModel);

SYSTEM_FUNCTION(prof_DeleteModel) {
    if (auto* model = bound_objects::current<Model>(session)) model->end();
    return giveResult(session, done);
}
SAME_FUNCTION(trTree_DeleteModel, prof_DeleteModel);

SYSTEM_FUNCTION(prof_GetCollectionTime) {   // what writing the trace has taken
    const auto* model = bound_objects::current<Model>(session);
    return giveSeconds(session, model ? model->reader().header().skew : 0, model ? model->ticksPerSecond() : 0, !model);
}
SAME_FUNCTION(trTree_GetCollectionTime, prof_GetCollectionTime);

int32_t tracing::giveRecordCount(obThis* session) {
    const auto* model = bound_objects::current<Model>(session);
    return giveLong(session, model ? model->reader().header().recordCount : 0);
}
int32_t tracing::giveFileName(obThis* session) {
    const auto* model = bound_objects::current<Model>(session);
    return giveText(session, model ? model->fileName() : "");
}
int32_t tracing::giveApplicationName(obThis* session) {
    const auto* model = bound_objects::current<Model>(session);
    return giveText(session, model ? model->reader().application() : "");
}
