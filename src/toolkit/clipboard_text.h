// Texts in the clipboard while it is open. Inline, since each module has memory of its own.

#pragma once

#include <cstring>
#include <string>
#include <string_view>

#include "platform/global.h"
#include "toolkit/user.h"

namespace platform {

inline std::string takeClipboardText(uint32_t format = CF_TEXT) {   // empty for none
    std::string text;
    const HGLOBAL block = GetClipboardData(format);
    if (const auto* bytes = static_cast<const char*>(block ? GlobalLock(block) : nullptr)) {
        text.assign(bytes, strnlen(bytes, GlobalSize(block)));
        GlobalUnlock(block);
    }
    return text;
}

inline std::string readClipboardText(HWND window = 0) {   // opens it for that
    if (!OpenClipboard(window)) return {};
    std::string text = takeClipboardText();
    CloseClipboard();
    return text;
}

inline bool putClipboardText(std::string_view text, uint32_t format = CF_TEXT) {
    const HGLOBAL block = blockWith(std::string(text) + '\0');
    if (block && SetClipboardData(format, block)) return true;
    GlobalFree(block);
    return false;
}

}   // namespace platform
