// Sheets in a frame: making, activating, arranging and closing them, and what the frame's menu and title say of them.

#include "toolkit/sheets.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

// Each test opens sheets in the client window of a frame, sends messages or simulated input, and
// reads back windows, menus and titles. The fixture makes the menus first, then the frame that
// carries them, then the client that needs both. The frame's procedure can only reach the client
// through this global, which makeClient fills, and sheets pass their messages to the hook below,
// through which tests listen or interfere. Simulated clicks and keys take effect in serveMessages,
// so checks on them come after it.
HWND client;
std::function<void(HWND, uint32_t, uintptr_t, intptr_t)> seen;   // what arrives at sheets

// While the frame itself is being created, client is still 0, because makeClient needs the
// finished frame.
intptr_t frameProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DefFrameProcA(window, client, message, word, value);
}
// The hook runs before the default handling, so a test sees a message before the sheet has acted
// on it, and can't swallow it.
intptr_t sheetProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (seen) seen(window, message, word, value);
    return DefMDIChildProcA(window, message, word, value);
}

std::string textOf(HWND window) {
    char text[100];
    GetWindowTextA(window, text, sizeof text);
    return text;
}

class Sheets : public testing::Test {
protected:
    // Sheets get menu commands counted up from here: the first one opened has 200, which the menu
    // test sends to reach A. The fixed entries (50, 51, 60) stay below.
    static constexpr uint32_t first_id = 200;

    Sheets() {
        // Both globals outlive the fixture. With a handle left from the test before, makeClient
        // would try to destroy a window that is gone.
        client = 0;
        seen = nullptr;
        const WNDCLASSA frame{.name = "frame", .procedure = frameProcedure};
        const WNDCLASSA sheet{.name = "sheet", .procedure = sheetProcedure, .background = COLOR_WINDOW + 1};
        RegisterClassA(&frame);
        RegisterClassA(&sheet);
        menu_ = CreateMenu();
        windowMenu_ = CreatePopupMenu();
        // An entry of the menu's own, by which tests see that the list of sheets is added behind
        // it and taken away without it.
        AppendMenuA(windowMenu_, MF_STRING, 50, "&Tile");
        AppendMenuA(menu_, MF_STRING, 51, "&File");
        AppendMenuA(menu_, MF_POPUP, windowMenu_, "&Window");
        frame_ = CreateWindowExA(0, "frame", "Orders", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, 50, 50, 800, 600, 0,
                                 menu_, nullptr, nullptr);
        makeClient(0);
        ShowWindow(frame_, SW_SHOW);
    }
    ~Sheets() override {
        // Destroying the frame still sends messages to its sheets, and the hooks capture locals of
        // a test body that has already ended. So the hook goes first.
        seen = nullptr;
        DestroyWindow(frame_);
    }

    // Called again, it replaces the client, and the sheets in the old one go with it. Tests use
    // that to get a client with other styles.
    void makeClient(uint32_t style) {
        if (client) DestroyWindow(client);
        CLIENTCREATESTRUCT wish{windowMenu_, first_id};
        RECT inside;
        GetClientRect(frame_, &inside);
        client = CreateWindowExA(WS_EX_CLIENTEDGE, "mdiclient", "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | style, 0,
                                 0, inside.right, inside.bottom, frame_, 2000, nullptr, &wish);
    }
    // Without a place the client chooses position and size. Otherwise edges become a size: {30,
    // 40, 330, 240} asks for 300 by 200 at 30, 40. The 77 is there to be found again by the test
    // of the creation record.
    HWND open(const char* title, uint32_t style = 0, RECT place = {}) {
        const int32_t x = place.isEmpty() ? CW_USEDEFAULT : place.left;
        const int32_t width = place.isEmpty() ? CW_USEDEFAULT : place.width();
        const MDICREATESTRUCTA wish{"sheet", title, nullptr, x, place.top, width, place.height(), style, 77};
        return static_cast<HWND>(SendMessageA(client, WM_MDICREATE, 0, reinterpret_cast<intptr_t>(&wish)));
    }
    // Gives 0 when there are no sheets, which ends the loop in the last test.
    static HWND active() { return static_cast<HWND>(SendMessageA(client, WM_MDIGETACTIVE, 0, 0)); }
    static RECT inClient(HWND window) {
        RECT place;
        GetWindowRect(window, &place);
        // The rectangle is converted as two points, its upper left and lower right corner, from
        // the screen (0) to the client.
        MapWindowPoints(0, client, reinterpret_cast<POINT*>(&place), 2);
        return place;
    }
    static RECT room() {
        RECT room;
        GetClientRect(client, &room);
        return room;
    }
    // Writes a menu as one line: bars between entries, "-" for a separator, "*" behind a checked
    // entry unless it opens a submenu. An entry without text leaves nothing, so a string that
    // starts with a bar has such an entry in front.
    static std::string entriesOf(HMENU menu) {
        std::string all;
        for (int32_t i = 0; i < GetMenuItemCount(menu); ++i) {
            char text[80];
            GetMenuStringA(menu, static_cast<uint32_t>(i), text, sizeof text, MF_BYPOSITION);
            const uint32_t state = GetMenuState(menu, static_cast<uint32_t>(i), MF_BYPOSITION);
            all += (i == 0 ? "" : "|") + std::string(state & MF_SEPARATOR ? "-" : text) +
                   (!GetSubMenu(menu, i) && state & MF_CHECKED ? "*" : "");
        }
        return all;
    }
    // The message is made by hand, but Control and Shift are really held down, because
    // TranslateMDISysAccel looks at the state of the keys and not only at the message. Returns
    // whether the client took the key as one of its own.
    bool pressKeys(int32_t key, bool shift = false) {
        const MSG message{active(), WM_KEYDOWN, static_cast<uintptr_t>(key), 0, 0, {}};
        pressKey(VK_CONTROL);
        if (shift) pressKey(VK_SHIFT);
        serveMessages();
        const bool taken = TranslateMDISysAccel(client, &message);
        if (shift) releaseKey(VK_SHIFT);
        releaseKey(VK_CONTROL);
        serveMessages();
        return taken;
    }

    HWND frame_;
    HMENU menu_, windowMenu_;
};

}   // namespace

TEST_F(Sheets, ClientMakesThemAndHandsTheRecordOn) {
    intptr_t value = 0;
    seen = [&](HWND, uint32_t message, uintptr_t, intptr_t record) {
        if (message != WM_CREATE) return;
        const auto& created = *reinterpret_cast<const CREATESTRUCTA*>(record);
        // The client passes the record from open on as creation data, so a sheet can read its 77
        // as early as WM_CREATE.
        value = static_cast<const MDICREATESTRUCTA*>(created.creationData)->value;
    };
    const HWND a = open("A"), b = open("B"), c = open("C", 0, {30, 40, 330, 240});
    EXPECT_EQ(value, 77);
    EXPECT_EQ(GetParent(c), client);
    EXPECT_EQ(active(), c);
    EXPECT_EQ(inClient(c), (RECT{30, 40, 330, 240}));
    EXPECT_GT(inClient(b).left, inClient(a).left);
    EXPECT_GT(inClient(b).top, inClient(a).top);
    EXPECT_EQ(GetFocus(), c);
    // No style was asked for: a usual client adds the system menu by itself. With
    // MDIS_ALLCHILDSTYLES below, it keeps to the wished style and adds just WS_CHILD and
    // WS_CLIPSIBLINGS.
    EXPECT_TRUE(GetWindowLongA(c, GWL_STYLE) & WS_SYSMENU);
    makeClient(MDIS_ALLCHILDSTYLES);
    EXPECT_EQ(GetWindowLongA(open("bare", WS_VISIBLE | WS_BORDER), GWL_STYLE),
              static_cast<int32_t>(WS_CHILD | WS_VISIBLE | WS_BORDER | WS_CLIPSIBLINGS));
}

TEST_F(Sheets, BothLearnWhichIsActive) {
    const HWND a = open("A"), b = open("B");
    std::string told;
    // Notes who is told, then who loses and who gains: "b:ba " means that B hears of the change
    // from B to A. "-" stands for no sheet.
    seen = [&](HWND window, uint32_t message, uintptr_t before, intptr_t now) {
        const auto name = [&](uintptr_t sheet) { return sheet == a ? "a" : sheet == b ? "b" : "-"; };
        if (message == WM_MDIACTIVATE)
            told += std::string(name(window)) + ":" + name(before) + name(static_cast<uintptr_t>(now)) + " ";
    };
    SendMessageA(client, WM_MDIACTIVATE, a, 0);
    // The one that is left hears of it first, then the one that gains.
    EXPECT_EQ(told, "b:ba a:ba ");
    EXPECT_EQ(GetWindow(client, GW_CHILD), a);
    told.clear();
    RECT place;
    GetWindowRect(b, &place);
    // A is in front now, but B lies further right and down, so its lower right corner can still be
    // clicked.
    click({place.right - 20, place.bottom - 20});
    serveMessages();
    EXPECT_EQ(told, "a:ab b:ab ");
    EXPECT_EQ(GetFocus(), b);
    told.clear();
    SendMessageA(client, WM_MDIDESTROY, b, 0);
    EXPECT_EQ(told, "b:ba a:ba ");
    EXPECT_FALSE(IsWindow(b));
    SendMessageA(a, WM_CLOSE, 0, 0);
    EXPECT_EQ(active(), 0u);
    // The text wasn't cleared since B went, so it holds both changes. The last sheet hears that it
    // is left for none.
    EXPECT_EQ(told, "b:ba a:ba a:a- ");
}

// Whatever happens: what is typed goes where people see it go.
TEST_F(Sheets, TheActiveOneHasTheKeys) {
    const HWND a = open("A"), b = open("B"), c = open("C");
    const auto fieldIn = [](HWND sheet) {
        return CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 0, 50, 20, sheet, 1, nullptr, nullptr);
    };
    const HWND inA = fieldIn(a), inC = fieldIn(c);
    const auto activate = [](HWND sheet) { SendMessageA(client, WM_MDIACTIVATE, sheet, 0); };
    // The cases build on each other: each starts with the active sheet, focus and minimised
    // windows that the one before left. C stays minimised from the second case on.
    const struct {
        const char* happens;
        std::function<void()> change;
        HWND active;
    } cases[] = {
        {"a script chooses a field of another one", [&] { SetFocus(inA); }, a},
        {"and of a minimised one",
         [&] {
             ShowWindow(c, SW_MINIMIZE);
             // The focus is sent into a minimised sheet, which must not become active by it: A
             // stays so from the case before.
             SetFocus(inC);
         },
         a},
        {"another one becomes active while the frame waits",
         [&] {
             EnableWindow(frame_, 0);
             activate(b);
             EnableWindow(frame_, 1);
         },
         b},
        {"and while it is minimised",
         [&] {
             // B is active from the case before, so A has to take over first, or activating B
             // would change nothing.
             SetFocus(inA);
             ShowWindow(frame_, SW_MINIMIZE);
             activate(b);
             ShowWindow(frame_, SW_RESTORE);
         },
         b},
        {"a script activates the minimised frame, and somebody restores it",
         [&] {
             ShowWindow(frame_, SW_MINIMIZE);
             SetActiveWindow(frame_);
             ShowWindow(frame_, SW_RESTORE);
             SetActiveWindow(frame_);   // as the display does then
         },
         b},
        {"a script disables it for a while, and the display tells of the frame meanwhile",
         [&] {
             EnableWindow(b, 0);
             SetActiveWindow(frame_);
             EnableWindow(b, 1);
         },
         b},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.happens);
        each.change();
        // Titles are compared instead of handles, so a failure names the sheets.
        EXPECT_EQ(textOf(active()), textOf(each.active));
        // A and C have a field that may hold the focus, B has none and must hold it itself.
        EXPECT_TRUE(GetFocus() == each.active || IsChild(each.active, GetFocus()));
    }
}

TEST_F(Sheets, KeysChangeAndCloseThem) {
    const HWND a = open("A"), b = open("B"), c = open("C");
    constexpr int32_t f4 = VK_F1 + 3, f6 = VK_F1 + 5;
    std::vector<HWND> visited;
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(pressKeys(i == 1 ? VK_TAB : f6));
        visited.push_back(active());
    }
    // From front to back they stand C, B, A. Each key sends the front one to the back: B, A, C,
    // then A, C, B, then C, B, A again. With Shift the way is reversed, from C to A.
    EXPECT_EQ(visited, (std::vector{b, a, c}));
    pressKeys(f6, true);
    EXPECT_EQ(active(), a);
    EXPECT_TRUE(pressKeys(f4));
    EXPECT_FALSE(IsWindow(a));
    EXPECT_FALSE(pressKeys('X'));
    EnableWindow(b, 0);
    SendMessageA(client, WM_MDIACTIVATE, c, 0);
    pressKeys(f6);
    EXPECT_EQ(active(), c);   // the other one can't be used
}

TEST_F(Sheets, OneThatComesBackWhileItIsLeftStaysInFront) {
    open("A");
    const HWND b = open("B");
    // B activates itself again in the middle of the change away from it. The test for now != b
    // keeps its own return from starting another round.
    seen = [&](HWND sheet, uint32_t message, uintptr_t, intptr_t now) {
        if (message == WM_MDIACTIVATE && sheet == b && now != b) SendMessageA(client, WM_MDIACTIVATE, b, 0);
    };
    pressKeys(VK_F1 + 5);
    EXPECT_EQ(active(), b);
    EXPECT_EQ(GetWindow(b, GW_HWNDFIRST), b);
}

TEST_F(Sheets, MenuListsThemAndLeadsToThem) {
    const HWND a = open("A"), b = open("B & C");
    // The ampersand of a title is doubled, or it would mark a key instead of being shown. The star
    // is at the active sheet.
    EXPECT_EQ(entriesOf(windowMenu_), "&Tile|-|&1 A|&2 B && C*");
    SendMessageA(frame_, WM_COMMAND, first_id, 0);
    EXPECT_EQ(active(), a);
    SetWindowTextA(b, "D");
    // Numbers follow the order of opening, not of activity, and a new title appears without a
    // refresh.
    EXPECT_EQ(entriesOf(windowMenu_), "&Tile|-|&1 A*|&2 D");
    EnableWindow(b, 0);
    SendMessageA(client, WM_MDIREFRESHMENU, 0, 0);
    EXPECT_EQ(entriesOf(windowMenu_), "&Tile|-|&1 A*");
    EnableWindow(b, 1);
    DestroyWindow(a);
    // The numbers close up: D was 2 and becomes 1 once A is gone.
    EXPECT_EQ(entriesOf(windowMenu_), "&Tile|-|&1 D*");

    const HMENU other = CreateMenu(), otherWindows = CreatePopupMenu();
    AppendMenuA(other, MF_POPUP, otherWindows, "&Windows");
    EXPECT_EQ(SendMessageA(client, WM_MDISETMENU, other, otherWindows), menu_);
    EXPECT_EQ(GetMenu(frame_), other);
    // The list leaves the old menu together with its separator. The new one had no entries, so
    // there the list begins without a separator.
    EXPECT_EQ(entriesOf(windowMenu_), "&Tile");
    EXPECT_EQ(entriesOf(otherWindows), "&1 D*");
    DestroyWindow(b);
    EXPECT_EQ(entriesOf(otherWindows), "");
    // A window destroys just the menu it has at its end, and the frame has the other one now. The
    // old window menu goes with this one as its submenu.
    DestroyMenu(menu_);
}

TEST_F(Sheets, MaximisedOneFillsTheClientAndSharesTheFramesMenuAndTitle) {
    const HWND a = open("A", 0, {10, 10, 210, 160}), b = open("B", 0, {50, 50, 250, 200});
    SendMessageA(client, WM_MDIMAXIMIZE, a, 0);
    EXPECT_EQ(active(), a);
    RECT inside;
    GetClientRect(a, &inside);
    EXPECT_EQ(inside, room());
    EXPECT_EQ(inClient(a), room());
    // The sheet's system menu stands in front as an entry without text.
    EXPECT_EQ(entriesOf(menu_), "|&File|&Window");
    EXPECT_EQ(GetSubMenu(menu_, 0), GetSystemMenu(a));
    EXPECT_TRUE(entriesOf(GetSystemMenu(a)).ends_with("&Close\tCtrl+F4"));   // Alt+F4 would close the frame
    EXPECT_EQ(textOf(frame_), "Orders - [A]");
    // The frame keeps its own title apart from the sheet's, so either can change and the two are
    // put together anew.
    SetWindowTextA(frame_, "Stock");
    SetWindowTextA(a, "A2");
    EXPECT_EQ(textOf(frame_), "Stock - [A2]");

    SetWindowPos(frame_, 0, 0, 0, 700, 500, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_EQ(inClient(a), room());
    SendMessageA(client, WM_MDIACTIVATE, b, 0);   // the next one takes its place
    EXPECT_TRUE(IsZoomed(b));
    EXPECT_FALSE(IsZoomed(a));
    // The sheet that is left returns to the place it had before it was maximised.
    EXPECT_EQ(inClient(a), (RECT{10, 10, 210, 160}));
    EXPECT_EQ(textOf(frame_), "Stock - [B]");
    EXPECT_EQ(GetSubMenu(menu_, 0), GetSystemMenu(b));
    int32_t isMaximised = 0;
    SendMessageA(client, WM_MDIGETACTIVE, 0, reinterpret_cast<intptr_t>(&isMaximised));
    EXPECT_TRUE(isMaximised);

    RECT frame;   // the sheet's buttons stand at the end of the menu: close, restore, minimise
    GetWindowRect(frame_, &frame);
    // Screen coordinates: x counts back from the right border to the second button, y goes down
    // past border and title to the menu's line.
    const POINT restore{frame.right - GetSystemMetrics(SM_CXFRAME) - 25 - 12,
                        frame.top + GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYCAPTION) + 9};
    click(restore);
    serveMessages();
    EXPECT_EQ(inClient(b), (RECT{50, 50, 250, 200}));
    ShowWindow(b, SW_SHOWMAXIMIZED);

    const HMENU other = CreateMenu();
    AppendMenuA(other, MF_STRING, 60, "&Edit");
    // Changing the menu while a sheet is maximised must move the sheet's entry along, out of the
    // old menu and into the new one.
    SendMessageA(client, WM_MDISETMENU, other, windowMenu_);
    EXPECT_EQ(entriesOf(menu_), "&File|&Window");
    EXPECT_EQ(entriesOf(other), "|&Edit");
    // The sheet's system menu hangs in the frame's menu, so its commands arrive at the frame,
    // which has to hand them to the active sheet.
    SendMessageA(frame_, WM_COMMAND, SC_RESTORE, 0);   // from the sheet's system menu
    EXPECT_EQ(inClient(b), (RECT{50, 50, 250, 200}));
    EXPECT_EQ(entriesOf(other), "&Edit");
    EXPECT_EQ(textOf(frame_), "Stock");

    ShowWindow(b, SW_SHOWMAXIMIZED);
    DestroyWindow(b);
    EXPECT_TRUE(IsZoomed(a));
    DestroyWindow(a);
    EXPECT_EQ(entriesOf(other), "&Edit");
    EXPECT_EQ(textOf(frame_), "Stock");
    // The frame takes its first menu back, so that it is destroyed with the frame and the other
    // one can be destroyed here without still being in use.
    SetMenu(frame_, menu_);
    DestroyMenu(other);
}

TEST_F(Sheets, AFrameThatIsStillBeingOpenedNamesItsMaximisedOne) {
    // The constructor has already shown the frame, so it is hidden to play one that gets its sheet
    // before it appears.
    ShowWindow(frame_, SW_HIDE);
    const HWND sheet = open("A");
    ShowWindow(sheet, SW_SHOWMAXIMIZED);
    ShowWindow(frame_, SW_SHOW);
    EXPECT_EQ(textOf(frame_), "Orders - [A]");
    EXPECT_EQ(GetSubMenu(menu_, 0), GetSystemMenu(sheet));
}

TEST_F(Sheets, AMaximisedOneThatTookItsMenuAlongLeavesNoButtonsInTheFrames) {
    const HMENU own = CreateMenu();
    AppendMenuA(own, MF_STRING, 60, "&Edit");
    seen = [&](HWND sheet, uint32_t message, uintptr_t, intptr_t now) {
        // Both sides of a change come here: the sheet that gains brings its own menu, the one that
        // is left puts the frame's back, also when no other follows.
        if (message == WM_MDIACTIVATE) SendMessageA(client, WM_MDISETMENU, now == sheet ? own : menu_, windowMenu_);
    };
    const auto look = [&] {
        serveMessages();
        return shotOf(frame_).pixels;
    };
    const std::vector<uint32_t> before = look();
    const HWND sheet = open("A", WS_MAXIMIZE);
    // Without this, the comparison after closing would also hold if the sheet had never shown up
    // in the picture.
    EXPECT_FALSE(look() == before);
    DestroyWindow(sheet);
    EXPECT_TRUE(look() == before);
    DestroyMenu(own);
}

TEST_F(Sheets, ADoubleClickOnTheTitleMaximises) {
    const HWND sheet = open("A", 0, {30, 40, 330, 240});
    RECT place;
    GetWindowRect(sheet, &place);
    // Two clicks at one place in quick succession make the double click.
    for (int32_t i = 0; i < 2; ++i) click({place.left + 100, place.top + 12});
    serveMessages();
    EXPECT_TRUE(IsZoomed(sheet));
}

// As toolbars do that come with their sheet.
TEST_F(Sheets, EachActiveOneMayLeaveAnotherRoomForAll) {
    const HWND a = open("A", WS_MAXIMIZE), b = open("B");
    int32_t changes = 0;
    seen = [&](HWND sheet, uint32_t message, uintptr_t, intptr_t now) {
        if (message != WM_MDIACTIVATE || now != sheet) return;
        if (++changes > 20) seen = nullptr;
        // The client changes its size in the middle of the activation, to a height of 400 for A
        // and 300 for B. The new sheet must fill the new room, and the one that is left must not
        // be maximised again by it.
        MoveWindow(client, 0, 0, 500, sheet == a ? 400 : 300, 1);
    };
    for (const HWND sheet : {a, b, a}) {
        SendMessageA(client, WM_MDIACTIVATE, sheet, 0);
        EXPECT_EQ(active(), sheet);
        EXPECT_TRUE(IsZoomed(sheet));
        EXPECT_FALSE(IsZoomed(sheet == a ? b : a));
        EXPECT_EQ(inClient(sheet), room());
    }
    DestroyWindow(a);
    EXPECT_EQ(active(), b);
    EXPECT_EQ(inClient(b), room());
    // Three activations in the loop and one of B when A is destroyed. More would mean that
    // resizing sets off activations of its own.
    EXPECT_EQ(changes, 4);
}

TEST_F(Sheets, AltAndHyphenOpenTheSystemMenuOfTheActiveOne) {
    // Static, because the timer takes a plain function, and a lambda that captures can't become
    // one.
    static int opened;
    opened = 0;
    const HWND a = open("A");
    for (const int32_t state : {SW_SHOWNORMAL, SW_SHOWMAXIMIZED}) {
        ShowWindow(a, state);
        // The menu has a loop of its own: a timer looks at it there, and closes the sheet by it.
        SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t timer, uint32_t) {
            // The timer comes back every 10 ms until the menu is open, then ends itself, so each
            // state counts once.
            if (!FindWindowA("#Menu", nullptr)) return;
            KillTimer(0, timer);
            ++opened;
            typeText("r");   // Restore
            typeKey(VK_ESCAPE);
        });
        pressKey(VK_MENU);
        typeText("-");
        releaseKey(VK_MENU);
        serveMessages();
        serveMessages();
    }
    EXPECT_EQ(opened, 2);
    EXPECT_FALSE(IsZoomed(a));
}

TEST_F(Sheets, StandTiledCascadedAndAsIcons) {
    const HWND a = open("A"), b = open("B"), c = open("C"), off = open("off");
    EnableWindow(off, 0);
    // Taken before any arranging, to show later that the disabled sheet was left alone.
    const RECT offPlace = inClient(off), all = room();
    SendMessageA(client, WM_MDIMAXIMIZE, c, 0);
    SendMessageA(client, WM_MDITILE, MDITILE_HORIZONTAL | MDITILE_SKIPDISABLED, 0);
    EXPECT_FALSE(IsZoomed(c));
    EXPECT_EQ(inClient(off), offPlace);
    // Tiling goes from front to back: C is in front since it was maximised, then B, then A, each
    // with a third of the height.
    EXPECT_EQ(inClient(c), (RECT{0, 0, all.right, all.bottom / 3}));
    EXPECT_EQ(inClient(a).bottom, all.bottom);
    EXPECT_EQ(inClient(b).top, inClient(c).bottom);
    SendMessageA(client, WM_MDITILE, MDITILE_VERTICAL, 0);   // all four
    EXPECT_EQ(inClient(c), (RECT{0, 0, all.right / 2, all.bottom / 2}));

    SendMessageA(client, WM_MDICASCADE, MDITILE_SKIPDISABLED, 0);
    // Cascading goes the other way, from back to front, so that C ends lowest and covers no title
    // behind it.
    EXPECT_LT(inClient(a).left, inClient(b).left);
    EXPECT_LT(inClient(b).top, inClient(c).top);
    EXPECT_EQ(inClient(a).width(), inClient(c).width());

    // A's cascaded place. It must survive being minimised, moved as an icon and passed over by
    // tiling, and come back with the last restore.
    const RECT before = inClient(a);
    for (const HWND each : {a, b}) ShowWindow(each, SW_MINIMIZE);
    const RECT icon = inClient(a);
    EXPECT_EQ(icon.bottom, all.bottom);
    EXPECT_EQ(inClient(b), icon.movedBy(icon.width(), 0));
    SetWindowPos(a, 0, 5, 5, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    SendMessageA(client, WM_MDIICONARRANGE, 0, 0);
    EXPECT_EQ(inClient(a), icon);
    SendMessageA(client, WM_MDITILE, MDITILE_SKIPDISABLED, 0);
    // Only C takes part: A and B are icons and the fourth is disabled. It gets the full width, but
    // ends above the row of icons.
    EXPECT_EQ(inClient(c), (RECT{0, 0, all.right, icon.top}));
    SendMessageA(client, WM_MDIRESTORE, a, 0);
    EXPECT_EQ(inClient(a), before);
}

TEST_F(Sheets, ClientScrollsToThoseThatLieOutside) {
    // The two styles only permit the bars. Each appears when a sheet lies outside in its
    // direction, and goes again when none does.
    makeClient(WS_HSCROLL | WS_VSCROLL);
    open("B", 0, {10, 10, 210, 160});
    const HWND a = open("A", 0, {10, 10, 210, 160});
    EXPECT_FALSE(GetWindowLongA(client, GWL_STYLE) & (WS_HSCROLL | WS_VSCROLL));
    // The lower edge comes to 650, below a client inside a frame 600 high, while the width still
    // fits. So just the vertical bar is due.
    MoveWindow(a, 10, 500, 200, 150, 1);
    EXPECT_TRUE(GetWindowLongA(client, GWL_STYLE) & WS_VSCROLL);
    EXPECT_FALSE(GetWindowLongA(client, GWL_STYLE) & WS_HSCROLL);
    SendMessageA(client, WM_VSCROLL, SB_BOTTOM, 0);
    EXPECT_EQ(inClient(a).bottom, room().bottom);
    SendMessageA(client, WM_VSCROLL, SB_TOP, 0);
    EXPECT_EQ(inClient(a).top, 500);
    ShowWindow(a, SW_SHOWMAXIMIZED);
    EXPECT_FALSE(GetWindowLongA(client, GWL_STYLE) & WS_VSCROLL);
    EXPECT_EQ(inClient(a), room());
}

TEST_F(Sheets, NothingOfThemStays) {
    // Counted after the fixture has made frame, client and menus, so only what the sheets add can
    // make a difference.
    const LiveCounts before = liveCounts();
    // Each one is opened while the one before is maximised, so the frame's menu and title change
    // hands several times, and again as they are destroyed.
    for (const char* title : {"A", "B", "C"}) ShowWindow(open(title), SW_SHOWMAXIMIZED);
    while (active()) DestroyWindow(active());
    EXPECT_EQ(liveCounts(), before);
}
