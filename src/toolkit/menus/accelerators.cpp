// Keys that stand for the commands of a menu.

#include <span>
#include <unordered_map>
#include <vector>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/held_keys.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "toolkit/windows/input.h"

using namespace platform;

namespace {

struct Tables : std::unordered_map<HACCEL, std::vector<ACCEL>> {
    HACCEL last = 0;
};

CRITICAL_SECTION accelerators_lock;   // guards the tables

// The command of the key in this message; 0 for none.
uint16_t commandOf(std::span<const ACCEL> entries, const MSG& message) {
    const bool isCharacter = message.message == WM_CHAR || message.message == WM_SYSCHAR;
    const uint8_t held =
        (isDown(VK_SHIFT) ? FSHIFT : 0) | (isDown(VK_CONTROL) ? FCONTROL : 0) | (isDown(VK_MENU) ? FALT : 0);
    for (const ACCEL& entry : entries) {
        if (entry.key != message.word || isCharacter == static_cast<bool>(entry.flags & FVIRTKEY)) continue;
        // A character already tells whether Shift and Ctrl were held.
        const uint8_t wanted = isCharacter ? FALT : FSHIFT | FCONTROL | FALT;
        if ((entry.flags & wanted) == (held & wanted)) return entry.command;
    }
    return 0;
}

uint16_t commandIn(HACCEL table, const MSG& message) {   // 0 for none
    const uint32_t kind = message.message;
    if (kind != WM_KEYDOWN && kind != WM_SYSKEYDOWN && kind != WM_CHAR && kind != WM_SYSCHAR) return 0;
    Locked guard(accelerators_lock);
    const auto& tables = lasting<Tables>();
    const auto found = tables.find(table);
    if (found == tables.end()) return static_cast<uint16_t>(refuse(ERROR_INVALID_HANDLE));
    return commandOf(found->second, message);
}

// Who holds Ctrl+N too long wants one new order. Arrows and keys of pages go on through the rows, Ctrl+Z and Ctrl+Y through what was typed,
// and plus and minus through the sizes.
bool mayRepeat(uintptr_t key) {
    constexpr uintptr_t others[] = {'Z', 'Y', VK_ADD, VK_SUBTRACT, VK_OEM_PLUS, VK_OEM_MINUS};
    return leadsOn(static_cast<int32_t>(key)) || std::ranges::find(others, key) != std::end(others);
}

enum class Known : uint8_t { no, disabled, enabled };

Known stateOf(HMENU menu, uint16_t command) {
    const uint32_t state = menu ? GetMenuState(menu, command, MF_BYCOMMAND) : UINT32_MAX;
    if (state == UINT32_MAX) return Known::no;
    return state & (MF_GRAYED | MF_DISABLED) ? Known::disabled : Known::enabled;
}

// The window may enable or disable the item now, as when a person opens the menus that lead to it.
void tellOfMenus(HWND window, HMENU menu, uint16_t command) {
    for (int32_t position = 0; position < GetMenuItemCount(menu); ++position) {
        const HMENU below = GetSubMenu(menu, position);
        if (stateOf(below, command) == Known::no) continue;
        SendMessageA(window, WM_INITMENUPOPUP, below, position);
        return tellOfMenus(window, below, command);
    }
}

// Nobody opens a menu that is disabled, so its commands can't be given by a key either.
bool isReached(HMENU menu, uint16_t command) {
    for (int32_t position = 0; position < GetMenuItemCount(menu); ++position) {
        const HMENU below = GetSubMenu(menu, position);
        if (stateOf(below, command) == Known::no) continue;
        const uint32_t state = GetMenuState(menu, static_cast<uint32_t>(position), MF_BYPOSITION);
        return !(state & (MF_GRAYED | MF_DISABLED)) && isReached(below, command);
    }
    return stateOf(menu, command) == Known::enabled;
}

}   // namespace

HACCEL CreateAcceleratorTableA(const ACCEL* entries, int32_t count) {
    if (!entries || count <= 0) return static_cast<HACCEL>(refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(HACCEL{0}, [&] {
        std::vector<ACCEL> copy(entries, entries + count);
        Locked guard(accelerators_lock);
        auto& tables = lasting<Tables>();
        tables.emplace(tables.last + 1, std::move(copy));
        return ++tables.last;
    });
}

int32_t DestroyAcceleratorTable(HACCEL table) {
    Locked guard(accelerators_lock);
    return lasting<Tables>().erase(table) ? 1 : refuse(ERROR_INVALID_HANDLE);
}

int32_t IsAccelerator(HACCEL table, const MSG* message) {
    return message && commandIn(table, *message);
}

int32_t TranslateAcceleratorA(HWND window, HACCEL table, MSG* message) {
    if (!message || !window) return 0;
    const uint16_t command = commandIn(table, *message);
    if (!command) return 0;
    if (isKeyHeld() && !mayRepeat(message->word)) return 1;
    windows::takeMouseFromList();
    const HMENU bar = GetMenu(window);
    if (stateOf(bar, command) != Known::no) {
        SendMessageA(window, WM_INITMENU, bar, 0);
        tellOfMenus(window, bar, command);
    }
    const bool isRefused = stateOf(bar, command) != Known::no && !isReached(bar, command);
    if (isRefused || !IsWindowEnabled(window)) return 1;       // the key is used up
    SendMessageA(window, WM_COMMAND, halves(command, 1), 0);   // the high half tells that it was a key
    return 1;
}
