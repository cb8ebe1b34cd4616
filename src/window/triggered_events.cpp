// Events that scripts fire by name: TriggerEvent at once, PostEvent when the session takes its next requests.
//
// The event is given as a text or as an item of EventCode, which bears its name after "On". Its arguments are null. A
// word and a number or text that the call brings stand in the Message object while the event runs.

#include <new>
#include <optional>
#include <string>

#include "engine/calls/routine_execution.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/events.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "sessions/request_queue.h"
#include "sessions/runtime_data.h"
#include "sysfunc/call.h"

using namespace sysfunc;

namespace {

constexpr ob_class_hndl event_code = 16402;
constexpr uint32_t word_parameter = 3, long_parameter = 4;   // fields of the Message object

struct Trigger {
    ob_vtable_id row = ob_vtable_id::none;   // none: the object has no such event
    bool hasArguments = false;
    bool hasParameters = false;
    int32_t word = 0, number = 0;
    std::optional<std::string> text;   // in place of the number: the event gets its address
};

Trigger eventNamed(obThis* session, ob_obinst* instance, const char* name) {
    const classes::FoundEvent event = classes::findEvent(session, ob_get_obinst_runtime_class(instance)->id(), name);
    Trigger trigger;
    trigger.row = event.row;
    trigger.hasArguments = event.argumentCount;
    return trigger;
}

// What the call asks for; nothing when an argument is null.
std::optional<Trigger> readTrigger(obThis* session, ob_obinst* instance, int32_t count) {
    Arguments arguments(session, count);
    OB_DATA_NODE* event = arguments.cell();
    if (arguments.anyNull()) return std::nullopt;
    Trigger trigger;
    if (event->type == type_string) {
        trigger = eventNamed(session, instance, bytesOf(session, event).data());
    } else if (const char* item =
                   ob_get_enum_item_name(session, session->typedef_group, event_code, event->unsignedInteger)) {
        trigger = eventNamed(session, instance, item + 2);
    }
    if (!arguments.hasMore()) return trigger;
    trigger.hasParameters = true;
    trigger.word = arguments.number();
    OB_DATA_NODE* last = arguments.cell();
    if (arguments.anyNull()) return std::nullopt;
    if (last->type == type_string)
        trigger.text = bytesOf(session, last);
    else
        trigger.number = last->longValue;
    return trigger;
}

// The Message object's number stands for the text as long as the event runs.
class TextOfMessage {
public:
    TextOfMessage(obThis* session, const Trigger& trigger)
        : session_(session), address_(trigger.text ? static_cast<int32_t>(nearAddress(trigger.text->data())) : 0) {}
    ~TextOfMessage() {
        ob_obinst* message = address_ && session_->window_data ? session_->window_data->message.get() : nullptr;
        if (message && ob_get_long_field(session_, message, long_parameter) == address_)
            ob_set_long_field(session_, message, long_parameter, 0);
    }
    TextOfMessage(const TextOfMessage&) = delete;
    TextOfMessage& operator=(const TextOfMessage&) = delete;

    int32_t address() const { return address_; }

private:
    obThis* session_;
    int32_t address_;
};

// Whether a script ran, or would have run but for events being suspended.
bool run(obThis* session, ob_obinst* instance, const Trigger& trigger) {
    const TextOfMessage text(session, trigger);
    if (session->window_data) {
        if (FN_RtSuspended(session)) return true;
        ob_obinst* message = session->window_data->message;
        if (message && trigger.hasParameters) {
            ob_set_long_field(session, message, word_parameter, trigger.word);
            ob_set_long_field(session, message, long_parameter, trigger.text ? text.address() : trigger.number);
        }
    }
    if (!trigger.hasArguments) {
        const int32_t status =
            rtRoutineExec(session, {}, instance, class_of_instance, 0, nullptr, 0, trigger.row, 1, 0);
        if (session->return_set) rtReturnValFree(session);
        return status == call_done;
    }
    RT_ROUTINE_INFO info;
    if (!rtRoutineInfo(session, {}, instance, class_of_instance, 0, trigger.row, &info)) return false;
    const int32_t status = rtInitializeInfoForCall(session, &info)
                               ? rtRoutineExec(session, {}, instance, class_of_instance, 0, info.arguments,
                                               static_cast<int32_t>(info.argumentCount), trigger.row, 1, 0)
                               : call_failed;
    if (session->return_set) rtReturnValFree(session);
    rtCleanupInfoAfterCall(session, &info);
    rt_free_call_info_values(session, &info);
    return status == call_done;
}

class PostedEvent final : public Request {
public:
    PostedEvent(obThis* session, ob_obinst* instance, Trigger trigger)
        : session_(session), instance_(session, instance), trigger_(std::move(trigger)) {}

    HRESULT execute(obThis*) override {
        if (instance_) run(session_, instance_, trigger_);
        return S_OK;
    }
    HRESULT abort(obThis*) override { return S_OK; }
    int32_t isSynchronous() override { return 0; }
    int32_t isLocal() override { return 1; }

private:
    obThis* session_;
    HeldObject instance_;
    Trigger trigger_;
};

bool post(obThis* session, ob_obinst* instance, Trigger trigger) {
    if (trigger.row == ob_vtable_id::none) return false;
    ob_request* request = new (std::nothrow) PostedEvent(session, instance, std::move(trigger));
    if (!request) return false;
    request->AddRef();
    const bool posted = ob_add_request(session, request) >= 0;
    request->Release();
    return posted;
}

}   // namespace

bool upper_layers::postEvent(obThis* session, ob_obinst* instance, const char* name) {
    return post(session, instance, eventNamed(session, instance, name));
}

SYSTEM_FUNCTION(fnTriggerEvent) {
    ob_obinst* instance = calledObject(session);
    const std::optional<Trigger> trigger = readTrigger(session, instance, count);
    if (!trigger) return giveNull(session, type_integer);
    const bool ran = trigger->row != ob_vtable_id::none && run(session, instance, *trigger);
    return giveInteger(session, ran ? 1 : -1);
}

SYSTEM_FUNCTION(fnPostEvent) {
    ob_obinst* instance = calledObject(session);
    std::optional<Trigger> trigger = readTrigger(session, instance, count);
    if (!trigger) return giveNull(session, type_boolean);
    return giveBoolean(session, post(session, instance, std::move(*trigger)));
}
