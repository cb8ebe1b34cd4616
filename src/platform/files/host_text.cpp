/*
 * Converts between the UTF-8 of the host and the system's narrow text, by way of UTF-16 units.
 * Both directions return the text unchanged when it can't be converted, so callers get no sign of
 * failure. `takeCharacter` is the strict decoder that both rely on.
 */
#include "platform/files/host_text.h"

#include <algorithm>

#include "platform/text.h"

using namespace platform;

namespace {

constexpr bool isAscii(char byte) {
    return static_cast<uint8_t>(byte) < 0x80;
}

// Removes the first character from the UTF-8 text and returns it; -1 for an invalid or overlong sequence.
int32_t takeCharacter(std::string_view& text) {
    const uint8_t first = static_cast<uint8_t>(text[0]);
    const size_t size = first < 0x80   ? 1
                        : first < 0xC0 ? 0
                        : first < 0xE0 ? 2
                        : first < 0xF0 ? 3
                        : first < 0xF8 ? 4
                                       : 0;
    // The smallest character that needs each size, by which overlong forms are found: C0 80
    // decodes to 0, below 0x80, and is refused.
    constexpr int32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (size == 0 || size > text.size()) return -1;
    // The mask keeps the payload of the first byte. For E2 82 AC the size is 3 and the mask 0x0F,
    // which leaves 2; the next bytes make it 0x82 and then 0x20AC.
    int32_t character = size == 1 ? first : first & (0x7F >> size);
    for (char next : text.substr(1, size - 1)) {
        if ((next & 0xC0) != 0x80) return -1;
        character = character << 6 | (next & 0x3F);
    }
    text.remove_prefix(size);
    // Halves of surrogate pairs are no characters of their own and are invalid in UTF-8.
    const bool isHalf = character >= 0xD800 && character < 0xE000;
    return character < smallest[size] || character > 0x10FFFF || isHalf ? -1 : character;
}

}   // namespace

bool platform::isUtf8(std::string_view text) {
    while (!text.empty())
        if (takeCharacter(text) < 0) return false;
    return true;
}

// Writes one to three bytes without a closing zero and returns the place after them; the caller
// provides the room.
char* platform::putUtf8(char* out, char16_t unit) {
    if (unit < 0x80) {
        *out++ = static_cast<char>(unit);
        return out;
    }
    if (unit < 0x800) {
        *out++ = static_cast<char>(0xC0 | unit >> 6);
    } else {
        *out++ = static_cast<char>(0xE0 | unit >> 12);
        *out++ = static_cast<char>(0x80 | (unit >> 6 & 0x3F));
    }
    *out++ = static_cast<char>(0x80 | (unit & 0x3F));
    return out;
}

std::string platform::hostText(std::string_view text) {
    std::string same(text);
    // Text that is valid UTF-8 already stays as it is, so converting a result again does no harm.
    if (isUtf8(text)) return same;
    std::u16string wide(text.size() + 1, 0);
    const int32_t units = widenText(wide.data(), same.c_str(), static_cast<uint32_t>(wide.size()));
    if (units < 0) return same;
    // A unit takes at most three bytes, so 10 units get room for 30, and what stays unused is cut
    // off below.
    std::string host(static_cast<size_t>(units) * 3, 0);
    char* end = host.data();
    for (int32_t i = 0; i < units; ++i) end = putUtf8(end, wide[static_cast<size_t>(i)]);
    host.resize(static_cast<size_t>(end - host.data()));
    return host;
}

std::string platform::systemText(std::string_view text) {
    const std::string same(text);
    if (std::ranges::all_of(text, isAscii)) return same;
    std::u16string wide;
    while (!text.empty()) {
        const int32_t character = takeCharacter(text);
        // A character above 0xFFFF doesn't fit in one unit; the whole text is then returned as it
        // came, not just a part.
        if (character < 0 || character > 0xFFFF) return same;
        wide += static_cast<char16_t>(character);
    }
    // Room for two bytes for each unit and one for a closing zero.
    std::string narrow(wide.size() * 2 + 1, 0);
    const int32_t length = narrowText(narrow.data(), wide.c_str(), static_cast<uint32_t>(narrow.size()));
    if (length < 0) return same;
    narrow.resize(static_cast<size_t>(length));
    return narrow;
}
