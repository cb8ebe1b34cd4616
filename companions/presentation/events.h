// Telling the application's scripts what happens, and what they answer.
//
// A Rowscape tells its parent by WM_COMMAND, a DataStore by the function that the run time has set. The run time then
// asks for the arguments (`rsGetNotifyArgs`), runs the event's script, and hands over what it returns (`rsSetRC`). The script may do
// anything, also destroy the window: hold the presentation.

#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/presentation_events.h"
#include "platform/types.h"

struct ob_obinst;

namespace presentation {

struct Presentation;

// What scripts answer, the same for all events.
inline constexpr int32_t go_on = 0, stop = 1, leave_out = 2;

// An argument of an event: a number, a text, or a part of the presentation, which becomes an object of the script.
struct EventArgument {
    enum Kind : uint8_t { number, text, part } kind;
    int32_t value = 0;
    std::string_view name;

    EventArgument(std::integral auto given) : kind(number), value(static_cast<int32_t>(given)) {}
    EventArgument(std::string_view given) : kind(text), name(given) {}
    EventArgument(const std::string& given) : EventArgument(std::string_view(given)) {}
    static EventArgument ofPart(std::string_view name) {   // "" for none: a null object
        EventArgument argument(name);
        argument.kind = part;
        return argument;
    }
};

// The events that have a script, as the run time tells: a bit for each (`rsSetEventFlags`).
struct EventsWanted {
    uint32_t first = UINT32_MAX, second = UINT32_MAX;
    bool has(Event event) const;   // also true for those without a bit
};

// An object through which scripts reach a part; null for "", and without a session.
ob_obinst* objectFor(const Presentation& presentation, std::string_view part);

struct Notification;   // one that is being handled

// Whether anybody may have a script for it. What only such a script needs, can be left out otherwise.
bool isHeard(const Presentation& presentation, Event event);
// What the script answers; 0 when there is none.
int32_t notify(Presentation& presentation, Event event, std::initializer_list<EventArgument> arguments = {});
bool isHearing(const Presentation& presentation, Event event);   // its script runs now
// Whether a script is being asked about something that lets the person stay in a field which he has left.
bool mayHaveToStay(const Presentation& presentation);
bool hasThrown(const Presentation& presentation);   // the event's script, while another one waits for it
inline constexpr int most_event_arguments = 5;

// Of the run time, for a presentation without a window: (0, WM_COMMAND, the event in the high half, no control, the session).
using NotifyFunction = intptr_t(HWND window, uint32_t message, uintptr_t word, HWND control, void* session);

}   // namespace presentation
