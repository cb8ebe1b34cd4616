// Mouse, keys, the caret and the pointer's shape.
//
// Input reaches a thread as posted messages, in the order in which it happened; what a window does with a message that it
// does not know is done by `DefWindowProcA`. The state of a key is that at the last message which the thread has taken.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

struct MSG;

// The word of the mouse's messages.
inline constexpr uint32_t MK_LBUTTON = 0x0001, MK_RBUTTON = 0x0002, MK_SHIFT = 0x0004, MK_CONTROL = 0x0008,
                          MK_MBUTTON = 0x0010;
inline constexpr int32_t WHEEL_DELTA = 120;   // one step of the wheel, in the high half of WM_MOUSEWHEEL's word

// Keys by number, the word of WM_KEYDOWN. Letters and digits are their own capital characters.
inline constexpr int32_t VK_LBUTTON = 0x01, VK_RBUTTON = 0x02, VK_CANCEL = 0x03, VK_MBUTTON = 0x04, VK_BACK = 0x08,
                         VK_TAB = 0x09, VK_CLEAR = 0x0C, VK_RETURN = 0x0D, VK_SHIFT = 0x10, VK_CONTROL = 0x11,
                         VK_MENU = 0x12, VK_PAUSE = 0x13, VK_CAPITAL = 0x14, VK_ESCAPE = 0x1B, VK_SPACE = 0x20,
                         VK_PRIOR = 0x21, VK_NEXT = 0x22, VK_END = 0x23, VK_HOME = 0x24, VK_LEFT = 0x25, VK_UP = 0x26,
                         VK_RIGHT = 0x27, VK_DOWN = 0x28, VK_SNAPSHOT = 0x2C, VK_INSERT = 0x2D, VK_DELETE = 0x2E,
                         VK_HELP = 0x2F, VK_APPS = 0x5D, VK_NUMPAD0 = 0x60, VK_MULTIPLY = 0x6A, VK_ADD = 0x6B,
                         VK_SUBTRACT = 0x6D, VK_DECIMAL = 0x6E, VK_DIVIDE = 0x6F, VK_F1 = 0x70, VK_F5 = 0x74,
                         VK_F10 = 0x79, VK_F24 = 0x87, VK_NUMLOCK = 0x90, VK_SCROLL = 0x91, VK_OEM_1 = 0xBA,
                         VK_OEM_PLUS = 0xBB, VK_OEM_COMMA = 0xBC, VK_OEM_MINUS = 0xBD, VK_OEM_PERIOD = 0xBE,
                         VK_OEM_2 = 0xBF, VK_OEM_3 = 0xC0, VK_OEM_4 = 0xDB, VK_OEM_5 = 0xDC, VK_OEM_6 = 0xDD,
                         VK_OEM_7 = 0xDE;

int16_t GetKeyState(int32_t key);                 // negative while it is down; bit 0: a lock key is on
int32_t GetKeyboardState(uint8_t* state);         // 256 bytes: bit 7 down, bit 0 on
int32_t SetKeyboardState(const uint8_t* state);   // for the calling thread
int32_t TranslateMessage(const MSG* message);     // posts the characters of a key; 1 when there were any

HWND SetCapture(HWND window);   // the mouse's messages go there until `ReleaseCapture`; returns the one before
int32_t ReleaseCapture();       // WM_CAPTURECHANGED arrives before it returns
HWND GetCapture();
int32_t GetCursorPos(POINT* point);
int32_t SetCursorPos(int32_t x, int32_t y);
uint32_t GetMessagePos();   // of the last message that was taken, in two halves
int32_t GetMessageTime();
uint32_t GetDoubleClickTime();
uint32_t GetCaretBlinkTime();

// Shapes that the system has; others are made in drawing.h.
inline constexpr uint32_t IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515,
                          IDC_UPARROW = 32516, IDC_SIZENWSE = 32642, IDC_SIZENESW = 32643, IDC_SIZEWE = 32644,
                          IDC_SIZENS = 32645, IDC_SIZEALL = 32646, IDC_NO = 32648, IDC_HAND = 32649,
                          IDC_APPSTARTING = 32650, IDC_HELP = 32651;
HCURSOR SetCursor(HCURSOR cursor);   // 0 hides it; returns the one before
HCURSOR GetCursor();
int32_t ShowCursor(int32_t show);   // counts; visible from 0 on

// One caret for each thread's queue. It blinks, and hides itself while its window is painted.
int32_t CreateCaret(HWND window, int32_t width, int32_t height);
int32_t DestroyCaret();
int32_t SetCaretPos(int32_t x, int32_t y);
int32_t GetCaretPos(POINT* point);
int32_t ShowCaret(HWND window);
int32_t HideCaret(HWND window);

namespace platform {

// Keys for a disabled window are lost. While one of these exists, those for this one or a control in it wait until it works again, whatever
// takes messages meanwhile.
class KeptKeys {
public:
    explicit KeptKeys(HWND window);
    ~KeptKeys();
    KeptKeys& operator=(KeptKeys&&) = delete;

private:
    const HWND window_;
};

// Nobody foresees that a box will tell of a failure. So what has been typed until now into this window, or a control in it, isn't meant for the
// box, and waits until the window works again.
void keepWhatIsTyped(HWND window);

// What the person sees at the place of the last mouse message. `WindowFromPoint` also finds what another program's window covers, and what is
// minimised or on another desktop.
HWND windowSeenAt(POINT point);
inline bool isDown(int32_t key) {
    return GetKeyState(key) < 0;
}
POINT pointerPlace();   // on the screen
// When what somebody drags there is gone, or else another item would be dropped. Scripts may hear of it, so it waits.
void endDragFrom(HWND window);

}   // namespace platform

#pragma GCC visibility pop
