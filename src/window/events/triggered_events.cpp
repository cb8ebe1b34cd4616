// Events that scripts fire by name: TriggerEvent at once, PostEvent when the session takes its next requests.
//
// The event is given as a text or as an item of EventCode, which bears its name after "On". A word and a number or text that the
// call brings stand in the Message object while the event runs, and a system's event gets its arguments from them as from a
// message's. All other arguments are null.

#include <memory>
#include <new>
#include <optional>
#include <string>
#include <utility>

#include "engine/calls/routine_execution.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/events.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_state.h"
#include "objmgr/upper_layers.h"
#include "toolkit/dialog.h"
#include "toolkit/messages/dispatching.h"
#include "window/active_objects.h"
#include "window/events/believed_values.h"
#include "window/events/dispatch.h"
#include "window/events/posted_events.h"
#include "window/events/running_event.h"

using namespace sysfunc;
using namespace running_event;
using namespace system_classes;

namespace {

constexpr ob_class_hndl event_code = system_enumerations::EventCode;

struct WantedEvent {   // as the call names it
    const char* name = nullptr;
    bool hasParameters = false;
    int32_t word = 0, number = 0;
    std::optional<std::string> text = {};   // in place of the number: the event gets its address
};

}   // namespace

struct FN_TRIGGER {
    FN_TRIGGER(obThis* wantedSession, ob_obinst* object, const WantedEvent& event)
        : session(wantedSession), instance(wantedSession, object), wanted(event) {
        if (event.name && object)
            found = classes::findEvent(session, ob_get_obinst_runtime_class(object)->id(), event.name);
        wanted.name = nullptr;   // the argument's
    }
    bool isFound() const { return found.row != ob_vtable_id::none; }

    obThis* session;
    HeldObject instance;
    classes::FoundEvent found{ob_vtable_id::none, no_event_token, 0};
    WantedEvent wanted;
};

namespace {

using Trigger = std::unique_ptr<FN_TRIGGER>;

// What the call asks for; nothing when an argument is null.
std::optional<WantedEvent> readArguments(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    OB_DATA_NODE* event = arguments.cell();
    if (arguments.anyNull()) return std::nullopt;
    WantedEvent wanted;
    if (event->type == type_string)
        wanted.name = bytesOf(session, event).data();
    else if (const char* item =
                 ob_get_enum_item_name(session, session->typedef_group, event_code, event->unsignedInteger))
        wanted.name = item + 2;
    if (!arguments.hasMore()) return wanted;
    wanted.hasParameters = true;
    wanted.word = arguments.number();
    OB_DATA_NODE* last = arguments.cell();
    if (arguments.anyNull()) return std::nullopt;
    if (last->type == type_string)
        wanted.text = bytesOf(session, last);
    else
        wanted.number = last->longValue;
    return wanted;
}

// In the Message object the number stands for the text as long as the event runs.
class TextOfMessage {
public:
    explicit TextOfMessage(const FN_TRIGGER& trigger)
        : session_(trigger.session),
          address_(trigger.wanted.text ? static_cast<int32_t>(nearAddress(trigger.wanted.text->data())) : 0) {
        if (address_ && session_->window_data) outer_ = std::exchange(session_->window_data->eventText, address_);
    }
    ~TextOfMessage() {
        if (address_ && session_->window_data) session_->window_data->eventText = outer_;
        ob_obinst* message = address_ && session_->window_data ? session_->window_data->message.get() : nullptr;
        if (message && ob_get_long_field(session_, message, Message::LongParameter) == address_)
            tellMessage(session_, {{Message::LongParameter, 0}});
    }
    TextOfMessage& operator=(TextOfMessage&&) = delete;

    int32_t address() const { return address_; }

private:
    obThis* session_;
    int32_t address_, outer_ = 0;
};

int32_t runWithNulls(const FN_TRIGGER& trigger) {
    obThis* session = trigger.session;
    const ob_vtable_id row = trigger.found.row;
    int32_t status = call_failed;
    if (!trigger.found.argumentCount) {
        status = rtRoutineExec(session, {}, trigger.instance, class_of_instance, 0, nullptr, 0, row, 1, 0);
        if (session->return_set) rtReturnValFree(session);
        return status;
    }
    RT_ROUTINE_INFO info;
    if (!rtRoutineInfo(session, {}, trigger.instance, class_of_instance, 0, row, &info)) return call_nothing_ran;
    if (rtInitializeInfoForCall(session, &info))
        status = rtRoutineExec(session, {}, trigger.instance, class_of_instance, 0, info.arguments,
                               static_cast<int32_t>(info.argumentCount), row, 1, 0);
    if (session->return_set) rtReturnValFree(session);
    rtCleanupInfoAfterCall(session, &info);
    rt_free_call_info_values(session, &info);
    return status;
}

// `event_ran` also while events are suspended: then it is dropped without a word.
int32_t run(const FN_TRIGGER& trigger) {
    obThis* session = trigger.session;
    if (!trigger.instance || (session->window_data && FN_RtSuspended(session))) return event_ran;
    const WantedEvent& wanted = trigger.wanted;
    const TextOfMessage text(trigger);
    if (wanted.hasParameters) {
        const int32_t value = wanted.text ? text.address() : wanted.number;
        FN_MessageSetParms(session, wanted.word, value);
        if (trigger.found.token != no_event_token) {
            const believed_values::NumberOfScript number(wanted.text ? 0 : value);
            const auto address = static_cast<intptr_t>(static_cast<uint32_t>(value));   // a text lies above 2 GB, too
            return FN_EventDispatch(session, trigger.instance, static_cast<uintptr_t>(wanted.word),
                                    wanted.text ? address : value, trigger.found.token,
                                    static_cast<uint16_t>(trigger.found.row));
        }
    }
    const EventWindow window(session, trigger.instance);
    return runWithNulls(trigger);
}

class PostedEvent final : public Request {
public:
    explicit PostedEvent(Trigger trigger) : trigger_(std::move(trigger)) {}

    HRESULT execute(obThis*) override {
        const platform::Unprompted asWhenPosted(cause_);
        FN_TriggerRun(trigger_.release());
        return S_OK;
    }
    HRESULT abort(obThis*) override { return S_OK; }
    int32_t isLocal() override { return 1; }

private:
    Trigger trigger_;
    platform::Cause cause_ = platform::cause();
};

// For a window, after the requests that wait already.
class QueuedMessage final : public Request {
public:
    explicit QueuedMessage(const MSG& message) : message_(message) {}

    HRESULT execute(obThis*) override {
        const platform::Unprompted person(false);
        SendMessageA(message_.window, message_.message, message_.word, message_.value);
        return S_OK;
    }
    HRESULT abort(obThis*) override { return S_OK; }
    int32_t isLocal() override { return 1; }

private:
    MSG message_;
};

bool add(obThis* session, ob_request* request) {
    if (!request) return false;
    request->AddRef();
    const bool isAdded = ob_add_request(session, request) >= 0;
    request->Release();
    return isAdded;
}

bool post(Trigger trigger) {
    if (!trigger->isFound()) return false;
    obThis* session = trigger->session;
    return add(session, new (std::nothrow) PostedEvent(std::move(trigger)));
}

}   // namespace

bool upper_layers::postEvent(obThis* session, ob_obinst* instance, const char* name) {
    return post(std::make_unique<FN_TRIGGER>(session, instance, WantedEvent{.name = name}));
}

inline namespace application {

int32_t FN_TriggerRun(FN_TRIGGER* trigger) {
    const Trigger owned(trigger);
    return trigger ? run(*trigger) : event_not_fired;
}

void FN_MessageSetParms(obThis* session, int32_t word, int32_t value) {
    tellMessage(session, {{Message::WordParameter, word}, {Message::LongParameter, value}});
}

int32_t FN_PostMessageQueued(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    obThis* session = FN_RtFromHwnd(window);
    // The session's requests wait until a message box is answered, or a page printed. People go on at once, as in a window that a timer has
    // opened over the box.
    if (!session || platform::servesOnlyMessages()) return PostMessageA(window, message, word, value);
    return add(session, new (std::nothrow) QueuedMessage({window, message, word, value, 0, {}}));
}

}   // namespace application

int32_t fnHandleTriggerEventMsg(FN_TRIGGER* trigger) {
    return withinMemory(int32_t{call_failed}, [&] { return FN_TriggerRun(trigger); });
}

int32_t FN_PostedRoutine(obThis* session, ob_obinst* instance, void* routine) {
    if (!session || !session->window_data || !routine) return 0;
    return withinMemory(0, [&]() -> int32_t {
        const FN_CTLDATA* control = instance ? FN_CtlFromInst(session, instance) : nullptr;
        HWND window = control ? control->applicationWindow() : 0;
        if (!window) window = session->window_data->activeWindow;
        if (IsWindow(window))
            return believed_values::postOwn(window, message_posted_routine, reinterpret_cast<intptr_t>(routine));
        return add(session, static_cast<ob_request*>(routine));   // nobody would run it out of the thread's messages
    });
}

// ---- the functions of scripts

SYSTEM_FUNCTION(fnTriggerEvent) {
    const int32_t mode = ob_get_mode(session);
    if (mode == mode_building || mode == mode_idle || mode == mode_report || mode == mode_object_report ||
        mode == mode_quiet)
        return 1;
    const std::optional<WantedEvent> wanted = readArguments(session, count);
    if (!wanted) return giveNull(session, type_integer);
    const FN_TRIGGER trigger(session, calledObject(session), *wanted);
    const bool ran = trigger.isFound() && run(trigger) == event_ran;
    return giveInteger(session, ran ? 1 : -1);
}

SYSTEM_FUNCTION(fnPostEvent) {
    const std::optional<WantedEvent> wanted = readArguments(session, count);
    if (!wanted) return giveNull(session, type_boolean);
    return giveBoolean(session, post(std::make_unique<FN_TRIGGER>(session, calledObject(session), *wanted)));
}

namespace {

// The objects of the tab control's pages, in the order of the tabs.
std::vector<std::unique_ptr<HeldObject>> pagesOf(obThis* session, ob_obinst* tabControl) {
    std::vector<std::unique_ptr<HeldObject>> pages;
    const FN_CTLDATA* control = tabControl ? FN_CtlFromInst(session, tabControl) : nullptr;
    for (const FN_CTLDATA* page = control ? control->firstChild : nullptr; page; page = page->nextSibling)
        pages.push_back(std::make_unique<HeldObject>(session, page->instance));
    return pages;
}

}   // namespace

SYSTEM_FUNCTION(fnTCTabPostEvent) {
    const std::optional<WantedEvent> wanted = readArguments(session, count);
    if (!wanted) return giveNull(session, type_boolean);
    bool isPosted = false;
    for (const auto& page : pagesOf(session, calledObject(session))) {
        auto trigger = std::make_unique<FN_TRIGGER>(session, *page, *wanted);
        if (trigger->isFound()) isPosted = post(std::move(trigger));
    }
    return giveBoolean(session, isPosted);
}

SYSTEM_FUNCTION(fnTCTabTriggerEvent) {
    const std::optional<WantedEvent> wanted = readArguments(session, count);
    if (!wanted) return giveNull(session, type_integer);
    bool hasRun = false;
    for (const auto& page : pagesOf(session, calledObject(session))) {
        if (!*page) continue;
        const FN_TRIGGER trigger(session, *page, *wanted);
        if (trigger.isFound() && run(trigger) == event_ran) hasRun = true;
    }
    return giveInteger(session, hasRun ? 1 : -1);
}
