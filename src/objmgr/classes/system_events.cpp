#include "objmgr/classes/system_events.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "foundation/text/multibyte.h"
#include "objmgr/classes/system_event_table.h"

namespace {

using system_events::Event;
using system_events::table;

constexpr uint32_t event_count = std::size(table) - 1;   // one token means nothing

constexpr std::array<uint16_t, event_count> sortedTokens() {
    std::array<uint16_t, event_count> tokens{};
    uint32_t count = 0;
    for (uint16_t token = 0; token < std::size(table); ++token)
        if (table[token].name) tokens[count++] = token;
    std::ranges::sort(tokens, {}, [](uint16_t token) { return std::string_view(table[token].name); });
    return tokens;
}
constexpr auto sorted = sortedTokens();

const Event* eventOf(int64_t token) {
    return token >= 0 && token < std::ssize(table) && table[token].name ? table + token : nullptr;
}

int32_t argumentCount(const Event& event) {
    return static_cast<int32_t>(
        std::ranges::count_if(event.arguments, [](const auto& argument) { return argument.name != nullptr; }));
}

}   // namespace

int32_t FN_SysEvtSrch(const char* name) {
    if (!name) return -1;
    const auto found = std::ranges::partition_point(
        sorted, [&](uint16_t token) { return text::compareTextNoCase(table[token].name, name) < 0; });
    return found != sorted.end() && text::compareTextNoCase(table[*found].name, name) == 0 ? *found : -1;
}

const char* FN_SysEvtName(uint16_t token) {
    const Event* event = eventOf(token);
    return event ? event->name : nullptr;
}

uint32_t FN_SysEvtPattern(uint16_t token) {
    const Event* event = eventOf(token);
    return event ? event->pattern : 0;
}

uint32_t FN_SysEvtCount() {
    return event_count;
}

const char* FN_SysEvtNameSorted(uint32_t row) {
    return row < event_count ? table[sorted[row]].name : nullptr;
}

int32_t FN_LookupEventDecl(int32_t token, int32_t* count, int32_t* type, int32_t* byReference, const char** name,
                           int32_t argument) {
    const Event* event = eventOf(token);
    const int32_t arguments = event ? argumentCount(*event) : 0;
    if (argument == -1) {
        *count = arguments;
        *type = type_long;
    } else if (argument >= 0 && argument < arguments) {
        const auto& [argumentType, argumentName, isReference] = event->arguments[argument];
        *type = argumentType;
        *byReference = isReference;
        *name = argumentName;
    } else {
        *type = *byReference = 0;
        *name = nullptr;
    }
    return 1;
}
