// Keys as the office has them.

#pragma once

#include "toolkit/input.h"

namespace documents {

inline constexpr int32_t key_return = 1280, key_escape = 1281;
inline constexpr int32_t shift_key = 0x1000, control_key = 0x2000, alt_key = 0x4000;

// 0 for a key that types a character.
constexpr int32_t officeKey(int32_t key, bool isControl) {
    switch (key) {
    case VK_DOWN: return 1024;
    case VK_UP: return 1025;
    case VK_LEFT: return 1026;
    case VK_RIGHT: return 1027;
    case VK_HOME: return 1028;
    case VK_END: return 1029;
    case VK_PRIOR: return 1030;
    case VK_NEXT: return 1031;
    case VK_RETURN: return key_return;
    case VK_ESCAPE: return key_escape;
    case VK_TAB: return 1282;
    case VK_BACK: return 1283;
    case VK_INSERT: return 1285;
    case VK_DELETE: return 1286;
    default: break;
    }
    if (key >= VK_F1 && key <= VK_F1 + 11) return 768 + key - VK_F1;
    if (!isControl) return 0;
    if (key >= 'A' && key <= 'Z') return 512 + key - 'A';
    if (key >= '0' && key <= '9') return 256 + key - '0';
    return key == VK_SPACE ? 1284 : 0;
}

constexpr bool isMovement(int32_t officeKey) {
    return officeKey >= 1024 && officeKey <= 1031;
}

}   // namespace documents
