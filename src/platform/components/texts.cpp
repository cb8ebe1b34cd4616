// Texts of automation: a byte length, the text, a NUL. The pointer is that of the text.

#include <cstring>
#include <new>

#include "platform/text.h"
#include "velmorandine/automation.h"

BSTR SysAllocString(const char16_t* text) {
    return text ? SysAllocStringLen(text, platform::wideLength(text)) : nullptr;
}

BSTR SysAllocStringLen(const char16_t* text, uint32_t length) {
    if (length > 0x3FFFFFF0) return nullptr;
    const uint32_t bytes = length * 2;
    char* block = static_cast<char*>(::operator new(sizeof bytes + bytes + sizeof(char16_t), std::nothrow));
    if (!block) return nullptr;
    std::memcpy(block, &bytes, sizeof bytes);
    const BSTR made = reinterpret_cast<BSTR>(block + sizeof bytes);
    if (text)
        std::memcpy(made, text, bytes);
    else
        std::memset(made, 0, bytes);
    made[length] = 0;
    return made;
}

BSTR SysAllocStringUtf8(const char* text) {
    if (!text) return nullptr;
    const uint32_t length = platform::widenText(nullptr, text, 0);
    const BSTR made = SysAllocStringLen(nullptr, length);
    if (made) platform::widenText(made, text, length + 1);
    return made;
}

void SysFreeString(BSTR text) {
    if (text) ::operator delete(reinterpret_cast<char*>(text) - sizeof(uint32_t));
}

uint32_t SysStringLen(BSTR text) {
    if (!text) return 0;
    uint32_t bytes;
    std::memcpy(&bytes, reinterpret_cast<char*>(text) - sizeof bytes, sizeof bytes);
    return bytes / 2;
}

uint32_t SysStringToUtf8(BSTR text, char* out, uint32_t room) {
    return platform::narrowText(out, text ? text : u"", room);
}
