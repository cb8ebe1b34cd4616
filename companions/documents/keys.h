// Keys as the office has them.

#pragma once

#include "messages.h"
#include "toolkit/input.h"

namespace documents {

inline constexpr int32_t pressed = 0, released = 1;   // what happens to a key, or a button of the mouse
inline constexpr int32_t key_return = 1280, key_tab = 1282, key_f2 = 769, key_a = 512;
inline constexpr int32_t shift_key = 0x1000, control_key = 0x2000, alt_key = 0x4000;

constexpr int32_t movement(int32_t key) {   // 0 for another one
    switch (key) {
    case VK_DOWN: return 1024;
    case VK_UP: return 1025;
    case VK_LEFT: return 1026;
    case VK_RIGHT: return 1027;
    case VK_HOME: return 1028;
    case VK_END: return 1029;
    case VK_PRIOR: return 1030;
    case VK_NEXT: return 1031;
    default: return 0;
    }
}
constexpr bool isMovement(int32_t officeKey) {
    return officeKey >= 1024 && officeKey <= 1031;
}

// Whether the document stays as it is: the person looks around. Where something is typed, its letters have changed it before.
constexpr bool onlyMoves(int32_t officeKey, bool isSheet) {
    const int32_t key = officeKey & 0xFFF;
    const bool leavesCell = key == key_return || key == key_tab || key == key_f2;
    return isMovement(key) || key == key_escape || officeKey == (control_key | key_a) || (isSheet && leavesCell);
}

// 0 for a key that types a character, and for one of the application. The office gets only keys whose commands need no dialog and no
// window: `held` are the keys above that are down.
constexpr int32_t officeKey(int32_t key, int32_t held, bool isSheet) {
    if (held & alt_key) return 0;
    if (const int32_t found = movement(key)) return found;
    switch (key) {
    case VK_RETURN: return key_return;
    case VK_DELETE: return key_delete;
    case VK_BACK: return key_back;
    case VK_ESCAPE: return held ? 0 : key_escape;
    case VK_TAB: return held & control_key ? 0 : key_tab;
    case VK_F1 + 1:
    case VK_F1 + 3: return isSheet && !held ? 768 + key - VK_F1 : 0;   // edit a cell, and change its references
    case 'A':
    case 'B':
    case 'I':
    case 'U':
    case 'Y':
    case 'Z': return held == control_key ? key_a + key - 'A' : 0;   // as in the menus of commands.h
    default: return 0;
    }
}

}   // namespace documents
