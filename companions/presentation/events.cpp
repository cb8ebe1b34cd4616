#include "events.h"

#include <cstring>

#include "class_fields.h"
#include "foundation/memory/skzheap.h"
#include "handles.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "platform/within_memory.h"
#include "presentation.h"
#include "toolkit/window.h"

namespace presentation {

namespace {

constexpr ob_class_hndl part_class = system_classes::RowscapeObject::class_code;
constexpr uint32_t field_of_storage = 1;

}   // namespace

bool EventsWanted::has(Event event) const {
    for (const EventBit& each : event_bits)
        if (each.event == event) return (first & each.first) || (second & each.second);
    return true;
}

// The arguments as the run time reads them: words of 32 bits, so they and their texts lie in the run time's heap.
struct Notification {
    Presentation& presentation;
    const Event event;
    std::initializer_list<EventArgument> arguments;
    Notification* const outer;
    int32_t answer = go_on;
    bool hasAnswer = false;
    uint32_t* words = nullptr;

    Notification(Presentation& told, Event what, std::initializer_list<EventArgument> with)
        : presentation(told), event(what), arguments(with), outer(told.notification) {
        told.notification = this;
    }
    ~Notification() {
        presentation.notification = outer;
        KzHeap_free(words);
    }
    Notification& operator=(Notification&&) = delete;

    // Made when somebody asks: an event without a script needs none, and an object that nobody gets would stay.
    uint32_t* wordsForScript();
};

// Scripts ask for the name without a doubt. Beside all parts that is the name of the whole.
ob_obinst* objectFor(const Presentation& presentation, std::string_view part) {
    obThis* session = presentation.session;
    ob_obinst* object = nullptr;
    if (part.empty()) part = "rowscape";
    if (!session || !ob_instantiate_system_object(session, part_class, &object) || !object) return nullptr;
    const uint32_t storage =
        handles::addPart({const_cast<Presentation&>(presentation).weak_from_this(), std::string(part)});
    ob_set_long_field(session, object, field_of_storage, static_cast<int32_t>(storage));
    return object;
}

uint32_t* Notification::wordsForScript() {
    if (words) return words;
    size_t size = most_event_arguments * sizeof *words;
    for (const EventArgument& argument : arguments)
        if (argument.kind == EventArgument::text) size += argument.name.size() + 1;
    if (size > UINT32_MAX) return nullptr;
    words = static_cast<uint32_t*>(KzHeap_calloc(1, static_cast<uint32_t>(size)));
    if (!words) return nullptr;
    char* texts = reinterpret_cast<char*>(words + most_event_arguments);
    uint32_t* word = words;
    for (const EventArgument& argument : arguments) {
        switch (argument.kind) {
        case EventArgument::number: *word = static_cast<uint32_t>(argument.value); break;
        case EventArgument::part: *word = nearAddress(objectFor(presentation, argument.name)); break;
        case EventArgument::text:
            argument.name.copy(texts, argument.name.size());
            *word = nearAddress(texts);
            texts += argument.name.size() + 1;
        }
        ++word;
    }
    return words;
}

bool isHeard(const Presentation& presentation, Event event) {
    return (presentation.window || presentation.notifyFunction) && presentation.wanted.has(event);
}

int32_t notify(Presentation& presentation, Event event, std::initializer_list<EventArgument> arguments) {
    if (!isHeard(presentation, event)) return go_on;
    const Held held = presentation.shared_from_this();
    Notification notification(presentation, event, arguments);
    const uintptr_t code = static_cast<uintptr_t>(event) << 16;
    intptr_t answer = 0;
    const HWND window = presentation.window;
    if (presentation.notifyFunction)   // of a DataStore, whose window has no parent that would know it
        answer = presentation.notifyFunction(0, WM_COMMAND, code, window, presentation.session);
    else if (window)
        answer =
            SendMessageA(GetParent(window), WM_COMMAND, code | (static_cast<uint32_t>(GetDlgCtrlID(window)) & 0xFFFF),
                         static_cast<intptr_t>(window));
    return notification.hasAnswer ? notification.answer : static_cast<int32_t>(answer);
}

bool isHearing(const Presentation& presentation, Event event) {
    for (const Notification* each = presentation.notification; each; each = each->outer)
        if (each->event == event) return true;
    return false;
}

bool mayHaveToStay(const Presentation& presentation) {
    return isHearing(presentation, Event::item_changed) || isHearing(presentation, Event::row_changing);
}

bool hasThrown(const Presentation& presentation) {
    return presentation.session && presentation.session->exception;
}

}   // namespace presentation

using namespace presentation;

namespace {

Held presentationOf(HWND window, uint32_t object) {
    const Held found = handles::find(window);
    return found ? found : handles::find(object);
}

}   // namespace

KZ_API uint32_t* rsGetNotifyArgs(HWND window, uint32_t object) {
    return withinMemory<uint32_t*>(nullptr, [&]() -> uint32_t* {
        const Held told = presentationOf(window, object);
        return told && told->notification ? told->notification->wordsForScript() : nullptr;
    });
}

// What the script returns, or sets with SetActionCode: the last one counts. -1 when no event is being handled.
KZ_API int32_t rsSetRC(HWND window, int32_t answer, uint32_t object) {
    const Held told = presentationOf(window, object);
    if (!told || !told->notification) return -1;
    told->notification->answer = answer;
    told->notification->hasAnswer = true;
    return 0;
}

KZ_API void rsSetEventFlags(HWND window, uint32_t first, uint32_t second, uint32_t object) {
    if (const Held told = presentationOf(window, object)) told->wanted = {first, second};
}

KZ_API void DS_SetNotifyFunc(uint32_t object, NotifyFunction* function) {
    if (const Held told = handles::find(object)) told->notifyFunction = function;
}
