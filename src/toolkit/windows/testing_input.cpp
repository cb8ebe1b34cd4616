// Tests as the person: mouse and keys that come in like those of a display, and what the person would see of the windows.

#include <cctype>
#include <utility>

#include "platform/clock.h"
#include "toolkit/drawing/icon.h"
#include "toolkit/input.h"
#include "toolkit/menus/menu_record.h"
#include "toolkit/message.h"
#include "toolkit/presenter.h"
#include "toolkit/testing_screen.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/thread_state.h"
#include "toolkit/windows/tree.h"

using namespace platform;
using namespace platform::presenting;

namespace {

// Plays the person for tests: turns points, buttons and keys into the calls that a display makes
// on `desk()`, and tells what there is afterwards. Mouse calls find their window through `placeOf`
// under the lock and are made after it is released. `held` and `pressedIn` last from call to call,
// so each press needs its release, or later input still counts as made with that button or key.
// `serveMessages` has to be called for the thread's waiting messages to be handled.
uint32_t held;   // the modifiers, as the hands of the test hold them

// Other keys give 0 and so leave `held` as it is.
uint32_t modifierOf(int32_t key) {
    return key == VK_SHIFT ? shift_held : key == VK_CONTROL ? control_held : key == VK_MENU ? alt_held : 0;
}

uint32_t modifierOfButton(int32_t button) {
    return button == 1 ? left_held : button == 2 ? middle_held : right_held;
}

HWND pressedIn;   // while a button is held, its window gets all that the mouse does, as a display does it

// The top-level window that gets the mouse at a point, and the point as the display counts it.
std::pair<HWND, MousePlace> placeOf(POINT point) {
    const std::vector<HWND> there = windows::windowsAt(point);
    Locked guard(windows::tables_lock);
    windows::Window* const seen = there.empty() ? nullptr : windows::find(there.front());
    // The window of the press goes before the one under the pointer. If it is gone meanwhile, the
    // answer is empty and no window gets the mouse.
    windows::Window* const window = pressedIn ? windows::find(pressedIn) : seen;
    if (!window) return {0, {}};
    const RECT inside = windows::shownPart(*window->top());
    // Counted from the shown part of the top-level window: if that starts at 100,50, the point
    // 130,90 becomes 30,40.
    const POINT inWindow{point.x - inside.left, point.y - inside.top};
    // The last value is the window really under the pointer, which may be another one while a
    // button is held, or 0.
    return {window->top()->handle, {inWindow, point, seen ? seen->top()->handle : 0}};
}

void mouse(POINT point, int32_t button, bool down) {
    static HWND lastIn;   // a display tells the window that the mouse leaves
    const auto [window, place] = placeOf(point);
    // Exchanged at once, so that leaving is told a single time.
    if (const HWND left = std::exchange(lastIn, window); left && left != window) {
        RECT inside{};
        {
            Locked guard(windows::tables_lock);
            if (const windows::Window* found = windows::find(left)) inside = windows::shownPart(*found);
        }
        // A window that is gone has an empty rectangle. One that still contains the point is
        // merely covered there by another, and is told nothing.
        if (!inside.isEmpty() && !inside.contains(point))
            desk().mouse(left, {{point.x - inside.left, point.y - inside.top}, point, window}, 0, false, held);
    }
    if (window) desk().mouse(window, place, button, down, held);
}

void key(int32_t number, const std::string& text, bool down) {
    // Keys go to the foreground window, and are lost when there is none.
    if (const HWND window = GetForegroundWindow()) desk().key(window, number, text, held, down);
}

}   // namespace

void testing_platform::moveMouse(POINT point) {
    mouse(point, 0, false);
}

void testing_platform::pressButton(POINT point, int32_t button) {
    // Sent before the button joins `held`, so the press itself does not count its own button as
    // held; a release still does.
    mouse(point, button, true);
    held |= modifierOfButton(button);
    // The first button decides, and a second one does not move the mouse to another window.
    if (!pressedIn) pressedIn = placeOf(point).first;
}

void testing_platform::releaseButton(POINT point, int32_t button) {
    mouse(point, button, false);
    held &= ~modifierOfButton(button);
    // With left and right held, releasing left keeps the window; only the last button lets it go.
    if (!(held & (left_held | middle_held | right_held))) pressedIn = 0;
}

void testing_platform::click(POINT point, int32_t button) {
    pressButton(point, button);
    releaseButton(point, button);
}

// Clears what the thread remembers of earlier input, so that it does not count for what the test
// does next.
void testing_platform::rest() {
    windows::thread_state.lastClick = {};
    windows::thread_state.typed = {};
    windows::forgetMoved();
    windows::thread_state.texts = {};
    Locked guard(windows::tables_lock);
    windows::Window* const active = windows::find(windows::thread_state.active);
    // A time that is set ends now; 0 is left alone.
    if (active && active->unseenUntil) active->unseenUntil = GetTickCount();
}

void testing_platform::turnWheel(POINT point, int32_t steps) {
    const auto [window, place] = placeOf(point);
    if (window) desk().wheel(window, place, steps, held);
}

void testing_platform::pressKey(int32_t number, const std::string& text) {
    // As with buttons, Shift goes down without `shift_held` and comes up with it.
    key(number, text, true);
    held |= modifierOf(number);
}

void testing_platform::releaseKey(int32_t number) {
    key(number, "", false);
    held &= ~modifierOf(number);
}

void testing_platform::typeKey(int32_t number) {
    pressKey(number);
    releaseKey(number);
}

void testing_platform::typeText(const std::string& text) {
    for (size_t from = 0, to; from < text.size(); from = to) {
        // Later bytes of a UTF-8 character start with the bits 10, so the two bytes C3 A9 go out
        // as one key.
        to = from + 1;
        while (to < text.size() && (text[to] & 0xC0) == 0x80) ++to;   // the whole character
        const char first = text[from];
        const bool isLetter = 'a' <= first && first <= 'z', isSign = first > ' ' && !std::isalnum(first);
        // The numbers of signs are those of other keys, such as the arrows.
        const int32_t number = isLetter ? first - 'a' + 'A' : to - from == 1 && !isSign ? first : VK_OEM_1;
        const std::string character = text.substr(from, to - from);
        key(first == '\n' ? VK_RETURN : number, character, true);
        key(first == '\n' ? VK_RETURN : number, "", false);
    }
}

void testing_platform::serveMessages() {
    MSG message;
    // Returns when no message is waiting, so a test does not hang here.
    while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) {
        if (message.message == WM_QUIT) {
            // The quit message has been taken out, so it is posted again with its exit code for
            // the loop around this one.
            PostQuitMessage(static_cast<int32_t>(message.word));
            return;
        }
        TranslateMessage(&message);
        DispatchMessageA(&message);
    }
}

// ---- what there is ---------------------------------------------------------------------------------------------------------

namespace {

// Needs the lock for the whole walk, since it follows the links down; `treeOf` holds it.
void describe(const windows::Window& window, size_t depth, std::string& out) {
    char line[200];
    const RECT& place = window.place;
    // The empty text is padded to twice the depth, so a grandchild is indented by four spaces. A
    // line is cut at 199 characters.
    std::snprintf(line, sizeof line, "%*s%s \"%s\" id %u at %d, %d size %d x %d style %08X %08X%s%s\n",
                  static_cast<int>(depth * 2), "", window.windowClass->name.c_str(), window.title.c_str(), window.id,
                  place.left, place.top, place.width(), place.height(), window.style, window.extendedStyle,
                  windows::thread_state.focus == window.handle ? " focus" : "",
                  windows::thread_state.capture == window.handle ? " capture" : "");
    out += line;
    for (const windows::Window* child = window.front; child; child = child->below) describe(*child, depth + 1, out);
}

}   // namespace

std::string testing_platform::treeOf(HWND window) {
    std::string text;
    Locked guard(windows::tables_lock);
    // For an unknown window the text stays empty.
    if (const windows::Window* found = windows::find(window)) describe(*found, 0, text);
    return text;
}

testing_platform::LiveCounts testing_platform::liveCounts() {
    const auto [contexts, objects] = drawing::countThings();
    return {windows::countOfWindows(), contexts, objects, menus::countOfMenus()};
}
