// The Pipeline object of scripts: its functions, and the events that tell how far it is.
//
// The object's field `Handle` has the address of a record here, which lives from its constructor to its destructor. Scripts can write
// to that field, so the session knows its records. Rows that the destination refuses come into a grid, which takes the place of the error object's window. `Repair` sends what is corrected there.

#include <memory>
#include <set>

#include "class_fields.h"
#include "database/embedded/transactions.h"
#include "database/pipeline/error_control.h"
#include "database/pipeline/error_grid.h"
#include "engine/calls/routine_execution.h"
#include "engine/embedded_sql.h"
#include "foundation/dates/datetime.h"
#include "objmgr/classes/events.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/library/open.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/conversion.h"
#include "sessions/runtime_data.h"

using namespace sysfunc;

namespace {

enum Field : uint32_t {
    field_handle = system_classes::Pipeline::Handle,
    field_syntax = system_classes::Pipeline::Syntax,
    field_name = system_classes::Pipeline::DefinitionName,
    field_read = system_classes::Pipeline::RowsRead,
    field_written = system_classes::Pipeline::RowsWritten,
    field_in_error = system_classes::Pipeline::RowsInError
};
// Tokens that fire looks up in the runtime class of the pipeline object; the row found there is
// the event that runs.
enum Token : uint16_t { token_end = 645, token_meter = 646, token_start = 647 };

// What a run belongs to: who hears of it.
struct RunContext {
    struct Objects {   // null once a script has destroyed them in an event
        HeldObject pipeline, source, destination, errors;
    };
    obThis* session;
    // Points into the Work of the current run or repair, whose destructor sets it to null again.
    // While it is null, FN_PipelineNotify drops everything but notify_close.
    const Objects* objects = nullptr;   // while it runs
    uint64_t lastSource = 0;            // the database of the last run, whose connection may have gone
};

struct Records {   // a part of the session
    // Holds the address of each record that is still open: fnpipeCreate inserts it, and
    // fnpipeDestroy or the destructor of Work erases it. A handle must be found here before it is
    // used as a pointer.
    std::set<uint32_t> addresses;
};

// Gives null for a missing object and for a handle that isn't in the session's set, so a number
// that a script wrote into the field is compared but never dereferenced. Callers turn that null
// into -1.
DP_INFO* pipeOf(obThis* session, ob_obinst* pipeline) {
    const uint32_t handle = pipeline ? ob_get_ulong_field(session, pipeline, field_handle) : 0;
    return partOf<Records>(session).addresses.contains(handle) ? nearPointer<DP_INFO>(handle) : nullptr;
}

void fire(obThis* session, ob_obinst* pipeline, Token token) {
    const ob_vtable_id row = ob_get_event_id_from_token(session, ob_get_obinst_runtime_class(pipeline)->id(), token);
    // A class without a row for the token, or a suspended session, runs nothing, and the pipeline
    // goes on as if the event had been empty.
    if (row == ob_vtable_id::none || FN_RtSuspended(session)) return;
    rtRoutineExec(session, {}, pipeline, class_of_instance, 0, nullptr, 0, row, 1, 0);
    // Nobody takes the event's return value, so it is freed here rather than left in the session
    // for the next call.
    if (session->return_set) rtReturnValFree(session);
}

// 1 for an answer of 0, else the answer.
int32_t giveOutcome(obThis* session, int32_t result) {
    // For example, a result of 0 reaches the script as 1, while -3 stays -3.
    return giveInteger(session, result ? result : 1);
}

// ---- arguments of the query

uint8_t kindOf(uint16_t type) {
    // All numeric types and booleans share kind 2, so an array may mix them. Kind 0 marks a type
    // that packed can't turn into bytes.
    switch (type) {
    case type_string: return 1;
    case type_datetime: return 3;
    case type_date: return 4;
    case type_time: return 5;
    case type_integer:
    case type_long:
    case type_real:
    case type_double:
    case type_decimal:
    case type_boolean:
    case type_unsignedinteger:
    case type_unsignedlong: return 2;
    default: return 0;
    }
}

// An empty optional stands for a null value, and also for a type of kind 0.
std::optional<std::string> packed(obThis* session, OB_DATA_NODE* cell) {
    if (cell->isNull()) return std::nullopt;
    switch (kindOf(cell->type)) {
    case 1: return std::string(bytesOf(session, cell));
    case 2: {
        // Decimals go their own way because the double below would keep only 15 significant
        // digits.
        if (cell->type == type_decimal) return pipeline::numberOf(ot_get_valptr(session, cell), dbi_decimal);
        // The longest text that this format gives is about 22 characters, as in
        // -1.23456789012345e-308, so 40 leaves room.
        char digits[40];
        std::snprintf(digits, sizeof digits, "%.15g", ot_get_double_value(session, cell));
        return digits;
    }
    // The three share one layout here; the kind stored beside the bytes tells a datetime from a
    // date or a time.
    case 3:
    case 4:
    case 5: return pipeline::bytesOf(*cell->time);
    default: return std::nullopt;
    }
}

// False for an array whose items are of several kinds.
bool add(obThis* session, DP_ARGVALUES& values, OB_DATA_NODE* cell) {
    // The value is appended before it is checked, so after a false return the list ends in a
    // half-filled one and must not be used. fnStart then gives up the whole call.
    DP_ARGVALUES::Value& value = values.values.emplace_back();
    value.isArray = cell->isArray();
    // For an array this stays the kind only if there are no items; otherwise the first item
    // replaces it.
    value.type = kindOf(cell->type);
    if (!value.isArray) return value.items.push_back(packed(session, cell)), true;
    uint32_t count = 0;
    ob_narray* array = ot_get_array_values(session, cell, &count);
    for (uint32_t i = 0; array && i < count; ++i) {
        OB_DATA_NODE* item = ot_array_index(session, array, i);
        const uint8_t kind = kindOf(item->type);
        // The first item sets the kind and later ones must match it. A long followed by a decimal
        // passes, as both are 2; a string followed by a long fails at i = 1. A null item counts by
        // its type too.
        if (i && kind != value.type) return false;
        value.type = kind;
        value.items.push_back(packed(session, item));
    }
    return true;
}

}   // namespace

KZ_API void FN_PipelineNotify(DP_NOTIFY* told, void* user) {
    auto* context = static_cast<RunContext*>(user);
    // fnpipeCreate released the context to the record, so this is where it is freed. Nothing may
    // use the context after this notification.
    if (told->kind == notify_close) return void(delete context);
    obThis* session = context->session;
    if (!context->objects || !context->objects->pipeline) return;
    const RunContext::Objects& objects = *context->objects;
    ob_obinst* pipeline = objects.pipeline;
    // The counts are stored before any event is fired, so that the script in the event reads the
    // current ones.
    ob_set_long_field(session, pipeline, field_read, told->rowsRead);
    ob_set_long_field(session, pipeline, field_written, told->rowsWritten);
    ob_set_long_field(session, pipeline, field_in_error, told->rowsInError);
    switch (told->kind) {
    case notify_progress: return fire(session, pipeline, token_meter);
    case notify_start: return fire(session, pipeline, token_start);
    case notify_end: return fire(session, pipeline, token_end);
    case notify_grid:
        // A repair has no error object, so its grid isn't placed anywhere.
        if (objects.errors) pipeline::putInPlace(session, objects.errors, told->gridWindow, told->grid);
        return;
    case notify_failure: {
        // Every result other than a failed source is reported on the destination's transaction. In
        // a repair the source may be null, and then nothing is stored.
        ob_obinst* transaction = told->result == pipeline_source_failed ? objects.source : objects.destination;
        if (!transaction) return;
        ob_set_long_field(session, transaction, embedded_sql::field_status, -1);
        ob_set_long_field(session, transaction, embedded_sql::field_database_code, told->databaseCode);
        ob_set_ptr_field(session, transaction, embedded_sql::field_error_text,
                         ob_dup_string(session, told->message ? told->message : ""));
        return;
    }
    default: return;
    }
}

// The definition's text, from the first library that has it.
KZ_API int32_t FN_PipelineLoad(obThis* session, ob_obinst* pipeline) {
    // The answer is 1 even if there is no name or no library has the entry. The syntax field then
    // keeps what it had, so a caller has to look at the field, as fnStart does.
    return withinMemory(session, 0, [&] {
        const auto* name = static_cast<const char*>(ob_get_ptr_field(session, pipeline, field_name));
        if (!name || !*name) return 1;
        const std::string entry = std::string(name) + ".srp";
        std::string text;
        for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
            const library::OpenLibrary library(LMI_OpenRuntimeLibrary(session, session->heap, node->name));
            // A negative length means that the entry wasn't read from this library, and the search
            // goes on in list order.
            if (library::readWhole(library.get(), entry, text) < 0) continue;
            ob_set_ptr_field(session, pipeline, field_syntax, ob_dup_string(session, text.c_str()));
            break;
        }
        return 1;
    });
}

SYSTEM_FUNCTION(fnpipeCreate) {
    if (!session->window_data || !session->window_data->isActive) return giveLong(session, 0);
    // Owned here until the record exists, so that the throw below frees it.
    auto context = std::make_unique<RunContext>(RunContext{session});
    DP_INFO* pipe = DP_RTCreatePipe(session, FN_PipelineNotify);
    if (!pipe) throw std::bad_alloc();
    pipe->notifyContext = context.release();
    partOf<Records>(session).addresses.insert(nearAddress(pipe));
    return giveLong(session, static_cast<int32_t>(nearAddress(pipe)));
}

SYSTEM_FUNCTION(fnpipeDestroy) {
    ob_obinst* pipeline = calledObject(session);
    DP_INFO* pipe = pipeOf(session, pipeline);
    if (!pipe) return giveInteger(session, -1);
    const int32_t result = DP_RTClosePipe(pipe);
    // If the close is refused, the address and the handle both stay, so the object can try again.
    // Should the object be gone by the end of the run, the destructor of Work closes the record.
    if (!result) {
        partOf<Records>(session).addresses.erase(nearAddress(pipe));
        ob_set_long_field(session, pipeline, field_handle, 0);
    }
    return giveOutcome(session, result);
}

SYSTEM_FUNCTION(fnCancel) {
    DP_INFO* pipe = pipeOf(session, calledObject(session));
    return pipe ? giveOutcome(session, DP_RTCancelPipe(pipe)) : giveInteger(session, -1);
}

namespace {

// What a run or a repair has of the script's: held, and its connections busy, while scripts run in its events.
class Work {
public:
    // The record and the destination must not be null; both callers check that first. The source
    // and the error object may be null.
    Work(obThis* session, DP_INFO* pipe, ob_obinst* pipeline, RTDB_TRANS_ENTRY* source, RTDB_TRANS_ENTRY* destination,
         ob_obinst* errors)
        : pipe_(pipe),
          context_(*static_cast<RunContext*>(pipe->notifyContext)),
          source_(source),
          destination_(destination),
          wasBusy_{source && source->isBusy, destination->isBusy},
          objects_{{session, pipeline},
                   {session, source ? source->object : nullptr},
                   {session, destination->object},
                   {session, errors}} {
        context_.objects = &objects_;
        pipe->source = source ? source->block : nullptr;
        pipe->destination = destination->block;
        pipe->endOfDestination = &destination->end;
        setBusy(true, true);
    }
    ~Work() {
        // If an outer run has marked a connection busy, an inner one on it remembers true and puts
        // back true, so the connection stays busy until the outer run ends.
        setBusy(wasBusy_[0], wasBusy_[1]);   // another pipeline may have this one in its event
        pipe_->source = pipe_->destination = nullptr;
        pipe_->endOfDestination = nullptr;
        // This has to come before the close below, which can free the context through
        // notify_close. For the same reason the session is read from it before that call.
        context_.objects = nullptr;
        if (objects_.pipeline) return;
        partOf<Records>(context_.session).addresses.erase(nearAddress(pipe_));   // its object couldn't close it yet
        DP_RTClosePipe(pipe_);
    }
    // Declaring this also removes copying and move construction. The context points into this
    // object, and a second one would undo the same run twice.
    Work& operator=(Work&&) = delete;

private:
    void setBusy(bool source, bool destination) {
        if (source_) source_->isBusy = source;
        destination_->isBusy = destination;
    }

    DP_INFO* pipe_;
    RunContext& context_;
    RTDB_TRANS_ENTRY *source_, *destination_;
    const bool wasBusy_[2];
    const RunContext::Objects objects_;
};

// Blobs are read again for a corrected row.
RTDB_TRANS_ENTRY* lastSourceOf(obThis* session, const DP_INFO* pipe) {
    const uint64_t last = static_cast<RunContext*>(pipe->notifyContext)->lastSource;
    // Any idle connection to the same database will do, not just the one that the run used.
    // Without one the repair goes on with a null source.
    for (auto* entry : itemsOf<RTDB_TRANS_ENTRY>(embedded_sql::transactionsOf(session)))
        if (!entry->isBusy && pipeline::databaseNumber(entry->block) == last) return entry;
    return nullptr;
}

}   // namespace

// Repair(destination)
SYSTEM_FUNCTION(fnRepair) {
    ob_obinst* pipeline = calledObject(session);
    Arguments arguments(session, count);
    ob_obinst* destination = arguments.object();
    if (!pipeline || arguments.anyNull()) return giveInteger(session, 0, true);
    DP_INFO* pipe = pipeOf(session, pipeline);
    // Checked before the connections, so a Repair from an event of the same run gets this answer
    // and not -1.
    if (pipe && pipe->isRunning()) return giveInteger(session, pipeline_is_running);
    RTDB_TRANS_ENTRY* to = destination ? embedded_sql::connected(session, destination) : nullptr;
    if (!pipe || !to) return giveInteger(session, -1);
    const Work work(session, pipe, pipeline, pipe->blobs.empty() ? nullptr : lastSourceOf(session, pipe), to, nullptr);
    return giveOutcome(session, DP_RTRepairPipe(pipe, to->block, to->autoCommit));
}

// Start(source, destination, error object, further arguments for the query)
SYSTEM_FUNCTION(fnStart) {
    ob_obinst* pipeline = calledObject(session);
    Arguments arguments(session, count);
    // Each call takes the next argument, so the order of these declarators is the order of Start's
    // parameters.
    ob_obinst *source = arguments.object(), *destination = arguments.object(), *errors = arguments.object();
    if (!pipeline || arguments.anyNull()) return giveInteger(session, 0, true);
    DP_ARGVALUES values;
    while (arguments.hasMore())
        if (!add(session, values, arguments.cell())) return giveInteger(session, pipeline_bad_arguments);

    DP_INFO* pipe = pipeOf(session, pipeline);
    // Read through a lambda because FN_PipelineLoad may replace the field's text, after which the
    // earlier pointer is out of date.
    const auto syntaxOf = [&] { return static_cast<const char*>(ob_get_ptr_field(session, pipeline, field_syntax)); };
    const char* syntax = syntaxOf();
    if (!syntax || !*syntax) {   // a class may have the name from the start
        FN_PipelineLoad(session, pipeline);
        syntax = syntaxOf();
    }
    const std::optional<pipeline::ErrorControl> control = pipeline::errorControlOf(session, errors);
    if (!pipe || !syntax || !*syntax || !control) return giveInteger(session, -1);
    if (pipe->isRunning()) return giveInteger(session, pipeline_is_running);
    RTDB_TRANS_ENTRY* from = source ? embedded_sql::connected(session, source) : nullptr;
    RTDB_TRANS_ENTRY* to = destination ? embedded_sql::connected(session, destination) : nullptr;
    if (!from || !to) return giveInteger(session, -1);

    // What this script has only read on another connection would keep the table from being replaced, and the pipeline waiting for it.
    rtdb_end_reading(session);
    const std::string definition = syntax;   // a script's event may change the field
    // Made only after every check has passed, so a refused Start leaves the busy marks alone. It
    // lives until the outcome has been given.
    const Work work(session, pipe, pipeline, from, to, errors);
    // The destructor of Work clears the record's source, so the number is kept in the context for
    // a later Repair.
    static_cast<RunContext*>(pipe->notifyContext)->lastSource = pipeline::databaseNumber(from->block);
    pipe->sourceAutoCommit = from->autoCommit;
    pipe->destinationAutoCommit = to->autoCommit;
    pipe->gridPlace = control->place;
    pipe->grid = pipeline::ErrorGrid::in(session, control->window);
    pipe->arguments = values.values.empty() ? nullptr : &values;
    const int32_t result = DP_RTRunPipe(pipe, definition.c_str());
    // The values are local to this call, while the record outlives it.
    pipe->arguments = nullptr;
    return giveOutcome(session, result);
}
