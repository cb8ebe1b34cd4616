// What the windows that look/ has subclassed remember: properties of the window, so that they end with it.

#pragma once

#include "controls/look/control_look.h"
#include "platform/text.h"

namespace control_look {

inline constexpr const char *border = "BORDER3D", *shadow = "SHADOW3D";
// The procedures that stood there before.
inline const char* mainProcedure() {
    static const char* const name = platform::quickName("MAINPROC3D");
    return name;
}
inline const char* ownProcedure() {
    static const char* const name = platform::quickName("WNDPROC3D");
    return name;
}

enum class Kind : uint32_t {   // kept with the border, in its upper half
    none = 0,
    edit = 0x10,
    list = 0x20,
    combo = 0x30,
    button = 0x40,
    other = 0x50,
    dropDownList = 0x60,
};

inline uint32_t borderOf(HWND window) {
    return GetPropA(window, border) & 0xF;
}
inline Kind kindOf(HWND window) {
    return static_cast<Kind>(GetPropA(window, border) & 0xF0);
}

inline bool hasClass(HWND window, const char* name) {
    char found[80] = "";
    GetClassNameA(window, found, sizeof found);
    return lstrcmpiA(found, name) == 0;
}

RECT fieldOf(HWND combo);   // the part of a combo box that is always seen, in its own coordinates

// ---- shadows.cpp ----------------------------------------------------------------------------------------------------

// The shadow is no longer where it was: its place is drawn anew, and what falls on the parent is found at its next painting.
void invalidateShadow(HWND control);
void invalidateShadowsAround(HWND groupBox);
void drawShadowOn(HWND groupBox);   // the part of its parent's shadows that lies under it

// ---- buttons.cpp ----------------------------------------------------------------------------------------------------

void paintRaisedMark(HWND button, HDC context);   // a check box or a radio button
void paintRaisedGroup(HWND groupBox, HDC context);

}   // namespace control_look
