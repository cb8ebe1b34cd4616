// Tests a text against a regular expression. Where characters are longer than a byte, they are compared as wide text, so
// that "." and "[à-ü]" mean whole characters.

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/text/regexpr.h"
#include "objmgr/handlers/same_function.h"

using namespace sysfunc;

namespace {

std::u16string wide(std::string_view text) {
    std::u16string units(text.size(), u'\0');
    units.resize(platform::widenText(units.data(), text.data(), static_cast<uint32_t>(units.size() + 1)));
    return units;
}

template <class Unit, class Text, class Compile, class Match>
bool matches(const Text& text, const Text& pattern, Compile compile, Match match) {
    std::vector<Unit> program(2 * pattern.size());
    int32_t status;
    while ((status = compile(program.data(), pattern.data(), static_cast<uint32_t>(program.size()))) ==
           regexpr_too_large)
        program.resize(program.size() + 10);
    return status == 0 && match(text.data(), program.data()) != 0;
}

bool isAscii(std::string_view text) {
    return std::ranges::none_of(text, [](char byte) { return byte & 0x80; });
}

}   // namespace

SYSTEM_FUNCTION(fnMatch) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    if (text.empty() || pattern.empty()) return giveBoolean(session, false);
    return giveBoolean(session, isAscii(text) && isAscii(pattern)
                                    ? matches<uint8_t>(text, pattern, shregExprCmpl, shregExprMatch)
                                    : matches<uint16_t>(wide(text), wide(pattern), shregExprCmplW, shregExprMatchW));
}

SAME_FUNCTION(fnMatchW, fnMatch);
