// Where errors happen, and what a session remembers of such places.
//
// A script may try something a million times, and fail in the same place each time. The texts that such an error consists of
// are then the same too: the session keeps them, and exceptions share their blocks (objmgr/values/texts.h). What the
// expression stack owned there is also found only once (engine/loop/abandoned_entries.h).

#pragma once

#include <cstdarg>
#include <string_view>

#include "engine/loop/abandoned_entries.h"
#include "engine/loop/frames.h"
#include "objmgr/errors.h"
#include "objmgr/session/interruption.h"
#include "objmgr/session/session.h"

namespace errors {

inline constexpr size_t longest_text = 1000;   // with the NUL

// Text that stops at its limit.
class Text {
public:
    Text() { *text_ = 0; }
    void add(const char* text);
    void add(std::string_view part);
    void add(const char* format, va_list arguments);
    void format(const char* format, ...);
    const char* get() const { return text_; }

private:
    char text_[longest_text];
    size_t length_ = 0;
};

const char* message(int32_t number);   // "" when there is none

// Where a routine stands, in the words of the class tables. "<no group>" and the like when none runs.
struct Place {
    const char* window;
    const char* object;
    const char* routine;
    bool isEvent;
    int32_t line;
    bool known;
};
Place placeOf(obThis* session, uint32_t level);   // 0: the newest routine
void describe(Text& out, const Place& place);     // " at line 5 in function …"

// A place in a script where an error has happened, or has ended a call.
struct KnownPlace {
    const frames::RoutineCode* code;      // null for none
    uint32_t generation;                  // codeGeneration
    uint32_t position;                    // the program counter
    interpreter::OwnedEntries owned[2];   // the second when values are scattered
    interpreter::CallsOwn arguments;

    // What errors from here say. The texts fill blocks of their own in the session's pool of values; null before the first.
    Place place;
    char* description;
    int32_t number;   // of the last one
    bool isPlain;     // whose message is that of the number, without arguments
    char* text;       // its message with the description
    // The exceptions that were made here, for when nobody else has them any more. Two take turns: the variable of a catch
    // clause has the last one until it gets the next. Registered.
    Near<ob_obinst> exceptions[2];

    // The whole text of an error. The message is null for that of the number. Null when memory runs out.
    char* textFor(obThis* session, int32_t number, const char* message);
};

// A place belongs to one of the groups, where it takes that of the oldest.
struct KnownPlaces {
    struct Group {
        KnownPlace places[4];
        uint32_t oldest;
    };
    Group groups[16];
    ThrownAt thrownAt;   // the session's pending exception
};

void noteThrow(obThis* session);       // at the place where the newest routine stands
Place placeOfThrow(obThis* session);   // of the pending exception

// What is being done for an error. One that happens meanwhile doesn't begin the same anew.
struct InProgress {
    uint32_t reporting = 0;   // while the SystemError event runs, 1 and how many scripts have waited when it began
    bool isMaking = false;    // the object of an error
};

// Where the newest routine stands. The record stays until the next error. Null when none runs or memory runs out, and while an
// exception is made, which still needs its texts.
KnownPlace* knownPlace(obThis* session);
void forgetPlaces(obThis* session);   // at its end

}   // namespace errors
