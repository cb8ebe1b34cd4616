// Automation strings: a byte length, the text, a NUL. The pointer is that of the text.

#include <cstring>
#include <new>

#include "platform/text.h"

BSTR SysAllocString(const char16_t* text) {
    return text ? SysAllocStringLen(text, platform::wideLength(text)) : nullptr;
}

BSTR SysAllocStringLen(const char16_t* text, uint32_t length) {
    // Doubled, the longest allowed length is 0x7FFFFFE0, so the byte count can't overflow its 32
    // bits.
    if (length > 0x3FFFFFF0) return nullptr;
    uint32_t bytes = length * 2;
    // Three units need 12 bytes: 4 for the length, which holds 6, then 6 of text and 2 for the
    // NUL.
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
    // The block begins 4 bytes before the text.
    if (string) ::operator delete(reinterpret_cast<char*>(string) - sizeof(uint32_t));
}

uint32_t SysStringLen(BSTR string) {
    if (!string) return 0;
    uint32_t bytes;
    // The stored length counts NULs inside the text, which a search for the end would stop at.
    std::memcpy(&bytes, reinterpret_cast<char*>(string) - sizeof bytes, sizeof bytes);
    return bytes / 2;
}
