// The messages that windows get, by number. Scripts and stored applications know them by these numbers.
//
// Positions in a message are two signed halves of its value: x in the low one, y in the high one (`pointOf`).

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

inline constexpr uint32_t WM_NULL = 0x0000, WM_CREATE = 0x0001, WM_DESTROY = 0x0002, WM_MOVE = 0x0003, WM_SIZE = 0x0005,
                          WM_ACTIVATE = 0x0006, WM_SETFOCUS = 0x0007, WM_KILLFOCUS = 0x0008, WM_ENABLE = 0x000A,
                          WM_SETREDRAW = 0x000B, WM_SETTEXT = 0x000C, WM_GETTEXT = 0x000D, WM_GETTEXTLENGTH = 0x000E,
                          WM_PAINT = 0x000F, WM_CLOSE = 0x0010, WM_QUERYENDSESSION = 0x0011, WM_QUIT = 0x0012,
                          WM_ERASEBKGND = 0x0014, WM_SYSCOLORCHANGE = 0x0015, WM_ENDSESSION = 0x0016,
                          WM_SHOWWINDOW = 0x0018, WM_CTLCOLOR = 0x0019, WM_WININICHANGE = 0x001A,
                          WM_ACTIVATEAPP = 0x001C, WM_FONTCHANGE = 0x001D, WM_CANCELMODE = 0x001F,
                          WM_SETCURSOR = 0x0020, WM_MOUSEACTIVATE = 0x0021, WM_CHILDACTIVATE = 0x0022,
                          WM_GETMINMAXINFO = 0x0024, WM_ICONERASEBKGND = 0x0027, WM_NEXTDLGCTL = 0x0028,
                          WM_DRAWITEM = 0x002B, WM_MEASUREITEM = 0x002C, WM_DELETEITEM = 0x002D, WM_SETFONT = 0x0030,
                          WM_GETFONT = 0x0031, WM_QUERYDRAGICON = 0x0037, WM_COMPAREITEM = 0x0039,
                          WM_WINDOWPOSCHANGING = 0x0046, WM_WINDOWPOSCHANGED = 0x0047, WM_NOTIFY = 0x004E,
                          WM_INPUTLANGCHANGEREQUEST = 0x0050, WM_HELP = 0x0053, WM_CONTEXTMENU = 0x007B,
                          WM_STYLECHANGING = 0x007C, WM_STYLECHANGED = 0x007D, WM_GETICON = 0x007F, WM_SETICON = 0x0080;

// About the frame around the client area.
inline constexpr uint32_t WM_NCCREATE = 0x0081, WM_NCDESTROY = 0x0082, WM_NCCALCSIZE = 0x0083, WM_NCHITTEST = 0x0084,
                          WM_NCPAINT = 0x0085, WM_NCACTIVATE = 0x0086, WM_GETDLGCODE = 0x0087, WM_NCMOUSEMOVE = 0x00A0,
                          WM_NCLBUTTONDOWN = 0x00A1, WM_NCLBUTTONUP = 0x00A2, WM_NCLBUTTONDBLCLK = 0x00A3,
                          WM_NCRBUTTONDOWN = 0x00A4, WM_NCRBUTTONUP = 0x00A5, WM_NCRBUTTONDBLCLK = 0x00A6,
                          WM_NCMBUTTONDOWN = 0x00A7, WM_NCMBUTTONUP = 0x00A8, WM_NCMBUTTONDBLCLK = 0x00A9;

// Keys and mouse. The word of the mouse's messages holds MK_ flags, for the frame's the place that was hit.
inline constexpr uint32_t WM_KEYFIRST = 0x0100, WM_KEYDOWN = 0x0100, WM_KEYUP = 0x0101, WM_CHAR = 0x0102,
                          WM_DEADCHAR = 0x0103, WM_SYSKEYDOWN = 0x0104, WM_SYSKEYUP = 0x0105, WM_SYSCHAR = 0x0106,
                          WM_SYSDEADCHAR = 0x0107, WM_KEYLAST = 0x0108, WM_MOUSEFIRST = 0x0200, WM_MOUSEMOVE = 0x0200,
                          WM_LBUTTONDOWN = 0x0201, WM_LBUTTONUP = 0x0202, WM_LBUTTONDBLCLK = 0x0203,
                          WM_RBUTTONDOWN = 0x0204, WM_RBUTTONUP = 0x0205, WM_RBUTTONDBLCLK = 0x0206,
                          WM_MBUTTONDOWN = 0x0207, WM_MBUTTONUP = 0x0208, WM_MBUTTONDBLCLK = 0x0209,
                          WM_MOUSEWHEEL = 0x020A, WM_MOUSELAST = 0x020A;

inline constexpr uint32_t WM_INITDIALOG = 0x0110, WM_COMMAND = 0x0111, WM_SYSCOMMAND = 0x0112, WM_TIMER = 0x0113,
                          WM_HSCROLL = 0x0114, WM_VSCROLL = 0x0115, WM_INITMENU = 0x0116, WM_INITMENUPOPUP = 0x0117,
                          WM_MENUSELECT = 0x011F, WM_MENUCHAR = 0x0120, WM_ENTERIDLE = 0x0121,
                          WM_CTLCOLORMSGBOX = 0x0132, WM_CTLCOLOREDIT = 0x0133, WM_CTLCOLORLISTBOX = 0x0134,
                          WM_CTLCOLORBTN = 0x0135, WM_CTLCOLORDLG = 0x0136, WM_CTLCOLORSCROLLBAR = 0x0137,
                          WM_CTLCOLORSTATIC = 0x0138, WM_PARENTNOTIFY = 0x0210, WM_ENTERMENULOOP = 0x0211,
                          WM_EXITMENULOOP = 0x0212, WM_SIZING = 0x0214, WM_CAPTURECHANGED = 0x0215, WM_MOVING = 0x0216,
                          WM_ENTERSIZEMOVE = 0x0231, WM_EXITSIZEMOVE = 0x0232, WM_CUT = 0x0300, WM_COPY = 0x0301,
                          WM_PASTE = 0x0302, WM_CLEAR = 0x0303, WM_UNDO = 0x0304, WM_QUERYNEWPALETTE = 0x030F,
                          WM_PALETTECHANGED = 0x0311, WM_USER = 0x0400;

namespace platform {

constexpr uint16_t lowHalf(intptr_t value) {
    return static_cast<uint16_t>(value);
}
constexpr uint16_t highHalf(intptr_t value) {
    return static_cast<uint16_t>(value >> 16);
}
constexpr uint32_t halves(int32_t low, int32_t high) {
    return static_cast<uint16_t>(low) | static_cast<uint32_t>(static_cast<uint16_t>(high)) << 16;
}
constexpr POINT pointOf(intptr_t value) {
    return {static_cast<int16_t>(lowHalf(value)), static_cast<int16_t>(highHalf(value))};
}

}   // namespace platform
