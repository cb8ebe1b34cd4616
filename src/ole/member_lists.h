// The members of a registered class, as lines for people: "double Price(string Article, REF long Number)".
//
// They come from the class's type library. Types have the names that scripts use. Hidden members are left out.

#pragma once

#include <string>
#include <vector>

#include "velmorandine/automation.h"

enum KZOLE_ENUM_MODE : int32_t {
    KZOLE_ENUM_FUNCTIONS = 0,    // also properties with arguments
    KZOLE_ENUM_EVENTS = 1,       // functions of the default interface for events, which the others leave out
    KZOLE_ENUM_PROPERTIES = 2,   // those without arguments, and variables; an enumeration's items follow its line
    KZOLE_COUNT_FUNCTIONS = 3,   // with one call for each interface, without a text
    KZOLE_COUNT_EVENTS = 4,
    KZOLE_COUNT_PROPERTIES = 5,
};

struct KZOLE_ENUMREQUEST {
    int32_t mode;
    int32_t (*callback)(const char* text, void* context);   // a negative result ends it, and is the function's
    void* context;                                          // when counting, the request
    int32_t count;
    const char* const* excluded;   // names of functions to leave out, with a null behind them; may be null
};

// The result of the last call, -1, or a status (status.h) for a class that has no type library.
KZ_API int32_t KZOLE_EnumClassMembers(const char* classId, KZOLE_ENUMREQUEST* request);

namespace ole {

// Filters for the members of an object; any other number lists all functions.
inline constexpr int32_t methods_alone = 0, properties_alone = 2, with_variables = 7;

// Lines like "Price(string Article, REF long Number)".
std::vector<std::string> membersOf(ITypeInfo* info, int32_t filter);

}   // namespace ole
