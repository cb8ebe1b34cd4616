// What a secured session may not call. `classes/secured.lst` says it, and the build makes the table of it (refusals.h).

#pragma once

#include <cstdint>
#include <string_view>

struct obThis;

namespace sysfunc {

inline constexpr uint32_t any_restriction = ~uint32_t{0}, printing_restriction = 1u << 6;

struct Refusal {
    std::string_view handler;
    const char* function;    // as the error names it
    uint32_t restrictions;   // any of which refuses it
    int32_t result;          // the handler's
};

// Whether the session may not do that: it runs under restrictions. The error has been raised then.
bool refuses(obThis* session, const char* function, uint32_t restrictions = any_restriction);

}   // namespace sysfunc
