// Menus of windows: the bar, the system menu, and what is done with the command that a person chose.

#include "toolkit/menus/menu_bar.h"

#include "platform/within_memory.h"
#include "toolkit/menus/menu_loop.h"
#include "toolkit/message.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/sheets/menu_buttons.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/placing.h"

using namespace platform;
using namespace platform::menus;

namespace {

bool isChild(HWND window) {
    return windows::isChildStyle(styleOf(window));
}

// Place, size, order and activation stay as they are. SWP_FRAMECHANGED alone has the frame
// measured again, so a bar that needs another number of rows gets its room.
void computeFrame(HWND window) {   // anew, and paint it
    SetWindowPos(window, 0, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

// `GetPropA` answers 0 for a property that isn't there. So a height of 0 is stored as 1 and one of
// 20 as 21, and `menuBarHeight` takes the one off again.
const char* keptHeight() {   // a property, greater by one, since a window may have had no bar
    static const char* const name = platform::quickName("The menu bar keeps its height");
    return name;
}

// Another menu may need more rows, or none. What somebody presses below it stays where it is until the click is over.
void keepHeight(HWND window) {
    // Without a click in progress nothing is kept, and the `computeFrame` in `SetMenu` applies the
    // new height at once.
    if (!platform::isClicking() || !IsWindowVisible(window)) return;
    const int32_t height = windows::frameOf(window).menu.height();
    withinMemory(0, [&] {
        // This is asked for before the property is set: if it fails for want of memory, no
        // property is left behind that would hold the height for good.
        platform::afterClick([window] {
            // The property is there only for the first of these calls, so several changes of the
            // menu during one click lead to one new frame.
            if (RemovePropA(window, keptHeight())) computeFrame(window);
        });
        return SetPropA(window, keptHeight(), static_cast<uint32_t>(height + 1));
    });
}

HMENU makeSystemMenu(HWND window) {
    const auto style = styleOf(window);
    const bool isSheet = GetWindowLongA(window, GWL_EXSTYLE) & WS_EX_MDICHILD;
    const HMENU menu = CreatePopupMenu();
    const auto add = [&](uint32_t command, const char* text, uint32_t needed) {
        // All bits of `needed` must be in the style, else the command is greyed. With 0 the
        // comparison is 0 == 0, and the command is enabled in each window.
        AppendMenuA(menu, (style & needed) == needed ? MF_ENABLED : MF_GRAYED, command, text);
    };
    add(SC_RESTORE, "&Restore", 0);
    add(SC_MOVE, "&Move", 0);
    add(SC_SIZE, "&Size", WS_THICKFRAME);
    add(SC_MINIMIZE, "Mi&nimize", WS_MINIMIZEBOX);
    add(SC_MAXIMIZE, "Ma&ximize", WS_MAXIMIZEBOX);
    AppendMenuA(menu, MF_SEPARATOR, 0, nullptr);
    add(SC_CLOSE, isSheet ? "&Close\tCtrl+F4" : "&Close\tAlt+F4", 0);   // Alt+F4 closes its frame
    return menu;
}

// Command 0 means that nothing was chosen. The others are posted, not sent, so the window handles
// them from its message queue, after the menu's own loop has ended.
void post(HWND window, uint32_t message, uint32_t command) {
    if (command) PostMessageA(window, message, command, 0);
}

}   // namespace

namespace platform::menus {

RECT barOnScreen(HWND window) {
    const RECT place = windowPlace(window);
    const RECT bar = windows::frameOf(window).menu;
    return bar.isEmpty() ? RECT{} : bar.movedBy(place.left, place.top);
}

// The bar lies outside the client area, hence the context of the whole window. Only the paint is
// renewed here: the bar keeps the place and height that the frame gave it.
void redrawBar(HWND window) {
    const RECT bar = windows::frameOf(window).menu;
    if (bar.isEmpty() || !IsWindowVisible(window)) return;
    const HDC context = GetWindowDC(window);
    paintMenuBar(window, context, bar);
    ReleaseDC(window, context);
}

HMENU systemMenuOf(HWND window) {
    Locked guard(windows::tables_lock);
    const windows::Window* found = windows::find(window);
    return found ? found->systemMenu : 0;
}

bool mayClose(HWND window) {
    const HMENU menu = systemMenuOf(window);
    const uint32_t state = menu ? GetMenuState(menu, SC_CLOSE, MF_BYCOMMAND) : 0;
    // For a command that isn't in the menu the state is UINT32_MAX, which has the bits for grey
    // and disabled set, too. It must be compared first, or a window whose menu lacks the command
    // couldn't be closed.
    return state == UINT32_MAX || !(state & (MF_GRAYED | MF_DISABLED));
}

}   // namespace platform::menus

int32_t platform::menuBarHeight(HWND window, int32_t width) {
    // A kept height goes before everything else, also before the question whether there is a menu,
    // since `SetMenu` may just have taken it away.
    if (const uint32_t kept = GetPropA(window, keptHeight())) return static_cast<int32_t>(kept - 1);
    const HMENU menu = GetMenu(window);
    if (!menu) return 0;
    return withinMemory(0, [&] { return layOutBar(itemsOf(menu), width).size.cy; });
}

void platform::paintMenuBar(HWND window, HDC context, const RECT& bar) {
    withinMemory(0, [&] {
        const std::vector<Item> items = itemsOf(GetMenu(window));
        Layout layout = layOutBar(items, bar.width());
        // While the height is kept, the layout may have more or fewer rows than the bar. The
        // background has to fill the real height, and `paintBar` leaves out rows that end below
        // it.
        layout.size.cy = bar.height();
        paintBar(context, {bar.left, bar.top}, items, layout, running() ? running()->showingInBar(window) : Showing{});
        // These come last, because `paintBar` fills the whole bar with its ground.
        sheets::paintMenuButtons(window, context, bar);
        return 1;
    });
}

void platform::pressMenuBar(HWND window, POINT point) {
    if (sheets::pressMenuButton(window, point)) return;
    if (const HMENU bar = GetMenu(window)) post(window, WM_COMMAND, MenuLoop(window, 0).trackBar(bar, point));
}

// The key may have gone to a control, and `GetMenu` answers 0 for child windows. So this climbs to
// the nearest window that isn't a child.
void platform::enterMenuBar(HWND window, uint32_t letter) {
    while (window && isChild(window)) window = GetParent(window);
    if (const HMENU bar = GetMenu(window)) post(window, WM_COMMAND, MenuLoop(window, 0).trackBar(bar, letter));
}

HMENU GetMenu(HWND window) {
    HMENU menu = 0;
    {
        Locked guard(windows::tables_lock);
        const windows::Window* found = windows::find(window);
        // `id` counts as a menu only in windows that aren't children.
        if (found && !windows::isChildStyle(found->style)) menu = found->id;
    }
    // The window may still hold the handle of a menu that was destroyed meanwhile; callers get 0
    // for that.
    return IsMenu(menu) ? menu : 0;
}

int32_t SetMenu(HWND window, HMENU menu) {
    if (menu && !IsMenu(menu)) return refuse(ERROR_INVALID_HANDLE);
    // This must come before `id` changes, as it measures the bar that is shown now.
    keepHeight(window);
    {
        Locked guard(windows::tables_lock);
        windows::Window* found = windows::find(window);
        if (!found || windows::isChildStyle(found->style)) return refuse(ERROR_INVALID_HANDLE);
        // The former menu is only detached, not destroyed. Menu 0 takes the bar away.
        found->id = menu;
    }
    computeFrame(window);
    return 1;
}

int32_t DrawMenuBar(HWND window) {
    if (!IsWindow(window)) return refuse(ERROR_INVALID_HANDLE);
    // The whole frame is computed, not just painted, since changed items may need another number
    // of rows.
    if (GetMenu(window)) computeFrame(window);
    return 1;
}

HMENU GetSystemMenu(HWND window) {
    if (const HMENU known = systemMenuOf(window)) return known;
    const HMENU made = makeSystemMenu(window);
    {
        Locked guard(windows::tables_lock);
        if (windows::Window* found = windows::find(window)) return found->systemMenu = made;
    }
    // The window isn't there, so no one would own the new menu.
    DestroyMenu(made);
    return 0;
}

int32_t TrackPopupMenu(HMENU menu, uint32_t flags, int32_t x, int32_t y, HWND owner, const RECT* spare) {
    if (!IsMenu(menu) || !IsWindow(owner)) return refuse(ERROR_INVALID_HANDLE);
    // This is settled before the loop runs, because whatever happens while the menu is open may
    // change or end the window.
    const bool isSystem = menu == systemMenuOf(owner);
    const uint32_t command = MenuLoop(owner, flags).trackPopup(menu, {x, y}, spare);
    // Here 0 tells that nothing was chosen, and no message is posted. Without this flag the answer
    // is 1 even when the person chose nothing.
    if (flags & TPM_RETURNCMD) return static_cast<int32_t>(command);
    post(owner, isSystem ? WM_SYSCOMMAND : WM_COMMAND, command);
    return 1;
}
