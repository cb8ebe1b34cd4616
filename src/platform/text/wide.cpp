// 16-bit text: conversions from and to the code page, and automation strings.
//
// Code page 1252 is converted by a table, 932 by the C library. Where a C library lacks that
// conversion, every text that needs it fails to convert.

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>
#include <string>

#include "platform/text.h"

using namespace platform;

namespace {

// Code page 1252 from 0x80 to 0x9F; all its other bytes are their own wide character.
constexpr char16_t western_middle[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

char16_t widenByte(char byte) {
    uint8_t code = static_cast<uint8_t>(byte);
    return code >= 0x80 && code < 0xA0 ? western_middle[code - 0x80] : code;
}

int32_t narrowUnit(char16_t unit) {
    if (unit < 0x80 || (unit >= 0xA0 && unit < 0x100)) return unit;
    const char16_t* found = std::find(std::begin(western_middle), std::end(western_middle), unit);
    return found == std::end(western_middle) ? -1 : static_cast<int32_t>(found - western_middle + 0x80);
}

// Converts into `out`, or only measures when it is null, and returns the bytes. What does not fit is cut off after a
// whole character. Boxes show text this way when memory has run out, so nothing here comes from the heap.
int32_t convert(const char* to, const char* from, const void* text, size_t size, void* out, size_t room) {
    iconv_t converter = iconv_open(to, from);
    if (converter == reinterpret_cast<iconv_t>(-1)) return -1;
    char* input = static_cast<char*>(const_cast<void*>(text));
    char measured[256];
    int32_t bytes = 0;
    bool goesOn = true;
    while (goesOn) {
        char* output = out ? static_cast<char*>(out) : measured;
        const size_t part = out ? room : sizeof measured;
        size_t left = part;
        const bool isDone = iconv(converter, &input, &size, &output, &left) != static_cast<size_t>(-1);
        const bool isFull = !isDone && errno == E2BIG;
        bytes = isDone || isFull ? bytes + static_cast<int32_t>(part - left) : -1;
        goesOn = isFull && !out;
    }
    iconv_close(converter);
    return bytes;
}

int32_t widenJapanese(char16_t* out, const char* text, uint32_t room) {
    const int32_t bytes = convert("UTF-16LE", "CP932", text, std::strlen(text), out, (room - 1) * 2);
    if (bytes < 0) return -1;
    if (out) out[bytes / 2] = 0;   // no character of this code page takes two units
    return bytes / 2;
}

int32_t narrowJapanese(char* out, const char16_t* text, uint32_t room) {
    const int32_t bytes = convert("CP932", "UTF-16LE", text, wideLength(text) * 2, out, room - 1);
    if (bytes >= 0 && out) out[bytes] = 0;
    return bytes;
}

}   // namespace

uint32_t platform::wideLength(const char16_t* text) {
    return std::char_traits<char16_t>::length(text);
}

int32_t platform::widenText(char16_t* out, const char* text, uint32_t room) {
    if (out && room == 0) return 0;
    if (maximumCharacterSize() == 2) return widenJapanese(out, text, room);
    if (!out) return static_cast<int32_t>(std::strlen(text));
    uint32_t length = 0;
    for (; text[length] && length + 1 < room; ++length) out[length] = widenByte(text[length]);
    out[length] = 0;
    return static_cast<int32_t>(length);
}

int32_t platform::narrowText(char* out, const char16_t* text, uint32_t room) {
    if (out && room == 0) return 0;
    if (maximumCharacterSize() == 2) return narrowJapanese(out, text, room);
    uint32_t length = 0;
    for (; text[length] && (!out || length + 1 < room); ++length) {
        int32_t byte = narrowUnit(text[length]);
        if (byte < 0) return -1;
        if (out) out[length] = static_cast<char>(byte);
    }
    if (out) out[length] = 0;
    return static_cast<int32_t>(length);
}

// ---- automation strings: a byte length, the text, a NUL; the pointer is that of the text

BSTR SysAllocString(const char16_t* text) {
    return text ? SysAllocStringLen(text, wideLength(text)) : nullptr;
}

BSTR SysAllocStringLen(const char16_t* text, uint32_t length) {
    if (length > 0x3FFFFFF0) return nullptr;
    uint32_t bytes = length * 2;
    char* block = static_cast<char*>(::operator new(sizeof bytes + bytes + sizeof(char16_t), std::nothrow));
    if (!block) return nullptr;
    std::memcpy(block, &bytes, sizeof bytes);
    BSTR string = reinterpret_cast<BSTR>(block + sizeof bytes);
    if (text)
        std::memcpy(string, text, bytes);
    else
        std::memset(string, 0, bytes);
    string[length] = 0;
    return string;
}

void SysFreeString(BSTR string) {
    if (string) ::operator delete(reinterpret_cast<char*>(string) - sizeof(uint32_t));
}

uint32_t SysStringLen(BSTR string) {
    if (!string) return 0;
    uint32_t bytes;
    std::memcpy(&bytes, reinterpret_cast<char*>(string) - sizeof bytes, sizeof bytes);
    return bytes / 2;
}
