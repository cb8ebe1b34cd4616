// Functions for texts in Arabic and Hebrew. Both scripts are written from right to left, and the tests don't tell them
// apart.

#include <cstring>

#include "foundation/formats/locale_settings.h"
#include "objmgr/handlers/same_function.h"

using namespace sysfunc;

namespace {

bool isRightToLeft(uint32_t code) {
    return shIsCharRTL(code);
}

bool isRightToLeftOrDigit(uint32_t code) {
    return isRightToLeft(code) || (code >= '0' && code <= '9');
}

template <class Test>
int32_t giveTest(obThis* session, int32_t count, Test test) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return giveBoolean(session, !arguments.anyNull() && test(text), arguments.anyNull());
}

// Whether the test says so of all characters.
bool areAll(std::string_view text, bool (*test)(uint32_t code)) {
    for (size_t at = 0; at < text.size();) {
        const auto [code, size] = platform::characterIn(text, at);
        if (!test(code)) return false;
        at += size;
    }
    return true;
}

}   // namespace

SYSTEM_FUNCTION(fnIsArabic) {
    return giveTest(session, count, [](std::string_view text) {
        return !text.empty() && isRightToLeft(platform::characterIn(text).code);
    });
}
SAME_FUNCTION(fnIsHebrew, fnIsArabic);
SYSTEM_FUNCTION(fnIsAllArabic) {
    return giveTest(session, count, [](std::string_view text) { return areAll(text, isRightToLeft); });
}
SAME_FUNCTION(fnIsAllHebrew, fnIsAllArabic);
SYSTEM_FUNCTION(fnIsArabicAndNumbers) {
    return giveTest(session, count, [](std::string_view text) { return areAll(text, isRightToLeftOrDigit); });
}
SAME_FUNCTION(fnIsHebrewAndNumbers, fnIsArabicAndNumbers);
SYSTEM_FUNCTION(fnAnyArabic) {
    return giveTest(session, count, [](std::string_view text) {
        return !areAll(text, [](uint32_t code) { return !isRightToLeft(code); });
    });
}
SAME_FUNCTION(fnAnyHebrew, fnAnyArabic);

// Characters stay whole.
SYSTEM_FUNCTION(fnReverse) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    char* reversed = newText(session, text.size());
    char* to = reversed + text.size();
    for (size_t at = 0, size = 0; at < text.size(); at += size) {
        size = platform::characterIn(text, at).size;
        to -= size;
        std::memcpy(to, text.data() + at, size);
    }
    return takeText(session, reversed);
}
