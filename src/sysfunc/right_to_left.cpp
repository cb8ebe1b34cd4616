// Functions for texts in Arabic and Hebrew. Both scripts are written from right to left, and the tests don't tell them
// apart.

#include <algorithm>
#include <cstring>

#include "foundation/formats/locale_settings.h"
#include "foundation/text/multibyte.h"
#include "sysfunc/call.h"

using namespace sysfunc;

namespace {

bool isRightToLeft(char byte) {
    return shIsCharRTL(static_cast<uint8_t>(byte));
}

bool isRightToLeftOrDigit(char byte) {
    return isRightToLeft(byte) || text::isDigit(static_cast<uint8_t>(byte));
}

template <class Test>
int32_t giveTest(obThis* session, int32_t count, Test test) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return giveBoolean(session, !arguments.anyNull() && test(text), arguments.anyNull());
}

int32_t giveFirst(obThis* session, int32_t count) {
    return giveTest(session, count, [](std::string_view text) { return !text.empty() && isRightToLeft(text[0]); });
}
int32_t giveAll(obThis* session, int32_t count) {
    return giveTest(session, count, [](std::string_view text) { return std::ranges::all_of(text, isRightToLeft); });
}
int32_t giveAllOrDigits(obThis* session, int32_t count) {
    return giveTest(session, count,
                    [](std::string_view text) { return std::ranges::all_of(text, isRightToLeftOrDigit); });
}
int32_t giveAny(obThis* session, int32_t count) {
    return giveTest(session, count, [](std::string_view text) { return std::ranges::any_of(text, isRightToLeft); });
}

}   // namespace

SYSTEM_FUNCTION(fnIsArabic) {
    return giveFirst(session, count);
}
SYSTEM_FUNCTION(fnIsHebrew) {
    return giveFirst(session, count);
}
SYSTEM_FUNCTION(fnIsAllArabic) {
    return giveAll(session, count);
}
SYSTEM_FUNCTION(fnIsAllHebrew) {
    return giveAll(session, count);
}
SYSTEM_FUNCTION(fnIsArabicAndNumbers) {
    return giveAllOrDigits(session, count);
}
SYSTEM_FUNCTION(fnIsHebrewAndNumbers) {
    return giveAllOrDigits(session, count);
}
SYSTEM_FUNCTION(fnAnyArabic) {
    return giveAny(session, count);
}
SYSTEM_FUNCTION(fnAnyHebrew) {
    return giveAny(session, count);
}

// Double-byte characters stay whole.
SYSTEM_FUNCTION(fnReverse) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    char* reversed = newText(session, text.size());
    char* to = reversed + text.size();
    for (size_t at = 0, size = 0; at < text.size(); at += size) {
        size = shIsDBCS() && IsDBCSLeadByte(static_cast<uint8_t>(text[at])) && at + 1 < text.size() ? 2 : 1;
        to -= size;
        std::memcpy(to, text.data() + at, size);
    }
    return takeText(session, reversed);
}
