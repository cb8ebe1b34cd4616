// What the window system in memory and a presenter say to each other.
//
// A presenter shows top-level windows to a person and tells what the person does. It is a module of its own, which is
// loaded when the first window is shown and there is a display. Sizes are in pixels at 96 dots per inch, boxes are the
// inside of the window manager's frame, texts are UTF-8, windows have the numbers that the window system gave them.
//
// The program decides at once, the window manager decides last, and a report is never answered with a request.

#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::presenting {

struct Box {
    int32_t x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Box&) const = default;
};
enum class Kind : uint8_t { frame, dialog, popup };   // popup: menus, drop-downs, tips; never the focus
enum class State : uint8_t { hidden, normal, minimized, maximized };

struct Look {
    Kind kind = Kind::frame;
    HWND owner = 0;
    bool enabled = true, modal = false, caption = true, resizable = true, closable = true, minimizable = true,
         maximizable = true, topmost = false;
    int32_t minimumWidth = 1, minimumHeight = 1, maximumWidth = 32767, maximumHeight = 32767;
    std::string title;
    std::vector<uint32_t> icon;   // 32 x 32 pixels with alpha in the highest byte, or empty
    bool operator==(const Look&) const = default;
};
struct Pixels {   // a window's whole picture: 0x00RRGGBB, the highest byte means nothing
    const uint32_t* data;
    int32_t stride;          // in pixels of the picture
    int32_t width, height;   // at 96 dots per inch; the picture has `scale` times as many each way
    int32_t scale;
};
struct Screen {
    int32_t width, height;
    Box work;
    int32_t scale;
};
struct PointerShape {   // a shape of the system by its IDC_ number, or one with a picture; 0 hides the pointer
    uint32_t number = 0;
    int32_t width = 0, height = 0, hotX = 0, hotY = 0;
    std::vector<uint32_t> pixels;   // with alpha in the highest byte
    bool operator==(const PointerShape&) const = default;
};

// Data that goes to other programs or comes from them: by the clipboard, or dragged with the mouse.
enum class Exchange : uint8_t { clipboard, drag };
struct TypedData {
    std::string type;   // as other programs call it
    std::string data;
};
inline constexpr char text_type[] = "UTF8_STRING";
// Where the person is with what is dragged from here.
enum class DragPlace : uint8_t { ours, nowhere, refused, accepted };   // the last two: over another program

// Called by the threads that own the windows. No call waits for the display, except `screen`, `fetch` and `endDrag`.
class Presenter {
public:
    virtual Screen screen() = 0;
    virtual void open(HWND window, const Look& look, Box place, bool anywhere) = 0;   // hidden at first
    virtual void look(HWND window, const Look& look) = 0;
    virtual void place(HWND window, Box place, uint32_t serial) = 0;
    virtual void show(HWND window, State state) = 0;
    virtual void raise(HWND window) = 0;   // in front of the others, without the focus
    virtual void activate(HWND window) = 0;
    virtual void close(HWND window) = 0;
    virtual void changed(HWND window, const Pixels& pixels, std::span<const Box> boxes) = 0;   // has copied on return
    virtual void pointer(HWND window, const PointerShape& shape) = 0;
    virtual void grab(bool on) = 0;                                              // while a menu or drop-down is open
    virtual void offer(Exchange through, std::span<const TypedData> data) = 0;   // in place of what was offered before
    // Gives `receive` what another program offers in this type, perhaps nothing; for an empty type the names of all types, a line each.
    // False when ours is the newest. Waits for a second at most, for data other than text longer. Texts are passed by reference only,
    // since the module has memory of its own.
    virtual bool fetch(Exchange through, const std::string& type, void (*receive)(const std::string& data, void* to),
                       void* to) = 0;
    // What was offered to be dragged follows the mouse from now on, until `endDrag`. That one drops it, or takes it back; true when
    // another program has taken it.
    virtual void beginDrag() = 0;
    virtual DragPlace dragPlace() = 0;
    virtual bool endDrag(bool drops) = 0;
    // To `Desk::dragged`, each time: what would happen (DROPEFFECT_…), or after a drop what has happened.
    virtual void answerDrag(uint32_t effect, bool isDropped) = 0;
    virtual void beep() = 0;

protected:
    ~Presenter() = default;   // lasts as long as the process
};

// Modifiers of `key` and `mouse`, as they were before it happened.
inline constexpr uint32_t shift_held = 1, lock_held = 2, control_held = 4, alt_held = 8, num_lock_on = 16,
                          left_held = 0x100, middle_held = 0x200, right_held = 0x400;

enum class DragStep : uint8_t { over, drop, leave };

// Where the mouse is, from the inside of the window's frame and on the screen.
struct MousePlace {
    POINT inWindow, onScreen;
    HWND seen;   // our window that is seen there: while a button is held, the pressed one hears of it. 0: none
};

// Called by the presenter's thread, and by tests. Each call only queues; the window's thread acts on it when it next asks
// for messages, so nothing changes under a running script. The window may have closed before the presenter heard of its input: keys then go
// on in the window that has them now, and the mouse is where it is on the screen.
class Desk {
public:
    // `key` is a VK_ number; `text` the characters that it makes, empty for none.
    virtual void key(HWND window, int32_t key, const std::string& text, uint32_t modifiers, bool down) = 0;
    // `button` is 0 for a move, 1 left, 2 middle, 3 right.
    virtual void mouse(HWND window, const MousePlace& place, int32_t button, bool down, uint32_t modifiers) = 0;
    virtual void wheel(HWND window, const MousePlace& place, int32_t steps, uint32_t modifiers) = 0;
    virtual void closing(HWND window) = 0;
    // Another program's data is above the window, at this place on the screen, or was dropped, or has left again. The first two are
    // answered by `answerDrag`.
    virtual void dragged(HWND window, DragStep step, int32_t x, int32_t y, uint32_t effect) = 0;
    virtual void placed(HWND window, Box place, uint32_t serial) = 0;   // serial of the last `place` that it knows of
    virtual void shown(HWND window, State state) = 0;
    virtual void focused(HWND window) = 0;   // 0: another application has the focus
    // The focus stays, but another program has the next keys, such as a window manager that was called by Alt+Space.
    virtual void interrupted() = 0;
    // The display has gone, and the presenter isn't used any more. Each call asks all windows that were seen to close.
    virtual void lost() = 0;

protected:
    ~Desk() = default;
};

Desk& desk();              // the window system's side
Presenter* presenter();    // null without a display, also once it has gone. The first call looks for one
bool isModuleUnusable();   // there may be a display, but not what the module needs, which the terminal has been told
bool isDisplayLost();      // the program ends as soon as it can
void loseDisplay();
#pragma GCC visibility push(default)
bool isNobodyThere();   // no display, though nobody has asked to do without. Modules beside the library ask this, too
#pragma GCC visibility pop

// What the presenter's module exports as "openPresenter". Null when the display can't be opened.
using OpenPresenter = Presenter* (*)(Desk& desk, int32_t scale);   // scale 0: as the display says

}   // namespace platform::presenting
