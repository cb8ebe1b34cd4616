// Menus: their items, what windows are told while a person chooses, and keys that stand for commands.

#include <gtest/gtest.h>

#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

using namespace testing_platform;

// Builds a small menu bar, changes and queries it directly, and then hangs it on a window to
// choose from it with simulated mouse and keys. The first fixture makes the menus, and the second
// adds a submenu and a window whose procedure records commands and popup places in globals that
// its SetUp clears. Menu loops run until something ends them, so the tests queue the input first
// and then serve messages or call TrackPopupMenu. Ownership runs downwards: a bar ends with its
// window, and popups end with the menu above them.
std::string textOf(HMENU menu, uint32_t position, uint32_t flags = MF_BYPOSITION) {
    // Stays as the answer where no text is written, so it shows in a failed comparison.
    char text[64] = "none";
    GetMenuStringA(menu, position, text, sizeof text, flags);
    return text;
}

class Menus : public testing::Test {
protected:
    void SetUp() override {
        // The separator takes a position too: "Save" is item 2 of the file menu.
        AppendMenuA(file_, 0, 101, "&Open\tCtrl+O");
        AppendMenuA(file_, MF_SEPARATOR, 0, nullptr);
        AppendMenuA(file_, MF_GRAYED, 102, "&Save");
        AppendMenuA(bar_, MF_POPUP, file_, "&File");
        AppendMenuA(bar_, 0, 103, "&Help");
    }
    // Takes the file menu with it, which hangs below the bar.
    void TearDown() override { DestroyMenu(bar_); }

    const HMENU bar_ = CreateMenu(), file_ = CreatePopupMenu();
};

TEST_F(Menus, FindItemsByCommandAlsoBelowAndByPosition) {
    EXPECT_EQ(textOf(bar_, 102, MF_BYCOMMAND), "&Save");
    EXPECT_EQ(textOf(bar_, 1), "&Help");
    // The answer is the state before the change, and the command is found one level below the bar.
    EXPECT_EQ(EnableMenuItem(bar_, 102, MF_ENABLED), static_cast<int32_t>(MF_GRAYED));
    EXPECT_EQ(CheckMenuItem(bar_, 101, MF_CHECKED), 0);
    EXPECT_EQ(GetMenuState(file_, 0, MF_BYPOSITION), MF_CHECKED);
    EXPECT_EQ(GetMenuState(file_, 2, MF_BYPOSITION), 0u);
    // For an item that opens a menu, the number of items in it stands in the second byte: 3 << 8 |
    // 0x10 = 0x310.
    EXPECT_EQ(GetMenuState(bar_, 0, MF_BYPOSITION), 3u << 8 | MF_POPUP);
    // An item with a popup has no command to report.
    EXPECT_EQ(GetMenuItemID(bar_, 0), 0xFFFFFFFF);
    EXPECT_EQ(GetMenuItemID(bar_, 1), 103u);
    EXPECT_EQ(CheckMenuItem(bar_, 999, MF_CHECKED), -1);
    EXPECT_EQ(GetMenuState(bar_, 7, MF_BYPOSITION), 0xFFFFFFFF);
}

TEST_F(Menus, InsertBesideTheItemThatIsNamed) {
    // Called on the bar, but the named item is in the file menu, so the new one goes in there,
    // before "Save" at position 2.
    EXPECT_TRUE(InsertMenuA(bar_, 102, MF_BYCOMMAND, 104, "Close"));
    EXPECT_EQ(textOf(file_, 2), "Close");
    const MENUITEMINFOA info{.mask = MIIM_TYPE | MIIM_STATE | MIIM_ID,
                             .type = MFT_RIGHTORDER,
                             .state = MF_DEFAULT,
                             .id = 105,
                             .subMenu = 0,
                             .text = "First"};
    EXPECT_TRUE(InsertMenuItemA(bar_, 0, 1, &info));
    EXPECT_EQ(GetMenuState(bar_, 105, MF_BYCOMMAND), MFT_RIGHTORDER | MF_DEFAULT);
    EXPECT_EQ(textOf(bar_, 0), "First");
    // The bar already holds the file menu, so hanging it below that would close a circle.
    EXPECT_FALSE(AppendMenuA(file_, MF_POPUP, bar_, "itself"));   // would never end
}

TEST_F(Menus, EndWithTheMenuAboveUnlessRemovedFromIt) {
    const HMENU edit = CreatePopupMenu();
    AppendMenuA(bar_, MF_POPUP, edit, "&Edit");
    // Removing only takes the popup off, and its handle can be hung in again. Deleting, further
    // down, destroys it as well.
    EXPECT_TRUE(RemoveMenu(bar_, 2, MF_BYPOSITION));
    EXPECT_TRUE(IsMenu(edit));
    AppendMenuA(bar_, MF_POPUP, edit, "&Edit");
    EXPECT_TRUE(DeleteMenu(bar_, 2, MF_BYPOSITION));
    EXPECT_FALSE(IsMenu(edit));
    EXPECT_TRUE(DestroyMenu(bar_));
    EXPECT_FALSE(IsMenu(file_));
    EXPECT_EQ(GetMenuItemCount(bar_), -1);
}

// ---- a person chooses ------------------------------------------------------------------------------------------------

std::vector<uint32_t> commands;
// Called on WM_INITMENUPOPUP, before the menu is shown, so that a test can change the menu or
// destroy the window at that moment.
std::function<void(HWND)> whenOpening;
std::vector<RECT> opened;   // where menus were while an item was selected in them

intptr_t withMenu(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // The value is 0 when the menu closes, and there is no popup while only the bar is in use. The
    // entry is added only once a popup is found, then filled through the reference.
    if (message == WM_MENUSELECT && value)
        if (const HWND popup = FindWindowA("#Menu", nullptr)) GetWindowRect(popup, &opened.emplace_back());
    if (message == WM_INITMENUPOPUP && whenOpening) whenOpening(window);
    if (message == WM_COMMAND) commands.push_back(static_cast<uint32_t>(word));
    return DefWindowProcA(window, message, word, value);
}

class MenusOfWindows : public Menus {
protected:
    void SetUp() override {
        // Must come first, since the submenu is hung into the file menu that it fills.
        Menus::SetUp();
        AppendMenuA(more_, 0, 104, "&Recent");
        AppendMenuA(more_, 0, 105, "O&ther");
        AppendMenuA(file_, MF_POPUP, more_, "&More");
        commands.clear();
        opened.clear();
        const WNDCLASSA plain{.name = "with menu", .procedure = withMenu, .background = COLOR_WINDOW + 1};
        ASSERT_TRUE(RegisterClassA(&plain));
        window_ = CreateWindowExA(0, "with menu", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 400, 300, 0, bar_,
                                  nullptr, nullptr);
        serveMessages();
        GetWindowRect(window_, &place_);
        POINT client;
        ClientToScreen(window_, &client);
        // The client area begins right below the bar, so its upper edge serves to find both the
        // headers above it and the popup below.
        barBottom_ = client.y;
    }
    // The base's TearDown is not called: the window has the bar, the bar the file menu, and that
    // one the submenu. Destroying the window must therefore leave no menu alive.
    void TearDown() override {
        DestroyWindow(window_);
        EXPECT_EQ(liveCounts().menus, 0);   // they end with their window
    }

    // A point inside the bar, 8 above its lower edge. An x of 20 hits "File".
    POINT header(int32_t x) const { return {place_.left + x, barBottom_ - 8}; }
    POINT inFile(int32_t y) const { return {place_.left + 50, barBottom_ + y}; }
    // What the window is told of menus, by name and numbers.
    std::string toldWhile(const std::function<void()>& run) const {
        std::string told;
        for (const SeenMessage& seen : messagesOf(window_, run)) {
            // Keeps commands, the range from WM_INITMENU to WM_MENUCHAR and both ends of the menu
            // loop.
            if (seen.message != WM_COMMAND && (seen.message < WM_INITMENU || seen.message > WM_MENUCHAR) &&
                seen.message != WM_ENTERMENULOOP && seen.message != WM_EXITMENULOOP)
                continue;
            char line[80];
            // Handles differ from run to run, so they are written as names. Unknown ones and 0
            // give an empty text.
            const auto name = [&](intptr_t menu) {
                return menu == bar_ ? "bar" : menu == file_ ? "file" : menu == more_ ? "more" : "";
            };
            // These two carry the menu in the word and a number in the value. The others have them
            // the other way round, so the halves are swapped to print number and menu in one
            // order.
            const bool isAbout = seen.message == WM_INITMENU || seen.message == WM_INITMENUPOPUP;
            // Skips the "WM_" of the name.
            std::snprintf(line, sizeof line, "%s %X %s%s\n", nameOfMessage(seen.message).c_str() + 3,
                          isAbout ? static_cast<uint32_t>(seen.value) : static_cast<uint32_t>(seen.word),
                          isAbout ? name(static_cast<intptr_t>(seen.word)) : "", isAbout ? "" : name(seen.value));
            told += line;
        }
        return told;
    }

    const HMENU more_ = CreatePopupMenu();
    HWND window_ = 0;
    RECT place_;
    int32_t barBottom_ = 0;
};

TEST_F(MenusOfWindows, TellWhatHappensWhileTheMouseChooses) {
    const std::string told = toldWhile([&] {
        click(header(20));
        moveMouse(inFile(10));
        click(inFile(12));
        serveMessages();
    });
    // The upper half of MENUSELECT holds flags, the lower the item: 8090 is mouse, highlighted and
    // popup, with position 0, and 80800065 ends in command 101. FFFF0000 says that the menu has
    // closed. The command comes after the loop has ended.
    EXPECT_EQ(told,
              "ENTERMENULOOP 0 \nINITMENU 0 bar\nMENUSELECT 80900000 bar\nINITMENUPOPUP 0 file\n"
              "MENUSELECT 80800065 file\nMENUSELECT FFFF0000 \nEXITMENULOOP 0 \nCOMMAND 65 \n");
    EXPECT_EQ(GetCapture(), 0u);
}

TEST_F(MenusOfWindows, AreChosenFromByLettersAndArrows) {
    // Alt+F opens the file menu with its first item selected. The further keys are queued before
    // serving starts, because the menu's loop takes them from there. 0 means that nothing was
    // chosen.
    const auto choose = [&](const std::function<void()>& keys) {
        commands.clear();
        pressKey(VK_MENU);
        pressKey('F', "f");
        releaseKey('F');
        releaseKey(VK_MENU);
        keys();
        serveMessages();
        return commands.empty() ? 0 : commands.front();
    };
    EXPECT_EQ(choose([] { typeText("o"); }), 101u);
    // "m" opens the submenu, and "t" is the marked letter of "Other" in it.
    EXPECT_EQ(choose([] { typeText("mt"); }), 105u);
    EXPECT_EQ(choose([] {
                  typeKey(VK_UP);   // from the first item to the last one
                  // Opens the submenu of "More" with its first item selected, which Return then
                  // chooses.
                  typeKey(VK_RIGHT);
                  typeKey(VK_RETURN);
              }),
              104u);
    EXPECT_EQ(choose([] {
                  typeKey(VK_DOWN);     // over the separator
                  typeKey(VK_RETURN);   // disabled: it stays open
                  // Closes the file menu but keeps the bar active, so the arrow goes on to "Help".
                  typeKey(VK_ESCAPE);
                  typeKey(VK_RIGHT);
                  typeKey(VK_RETURN);
              }),
              103u);
    EXPECT_EQ(choose([] {
                  // The first Escape closes the popup, the second leaves the bar.
                  typeKey(VK_ESCAPE);
                  typeKey(VK_ESCAPE);
              }),
              0u);
    AppendMenuA(file_, 0, 120, "&Übersicht");
    EXPECT_EQ(choose([] { typeText("ü"); }), 120u);
}

TEST_F(MenusOfWindows, KeepADoubleClickOnAnItemFromWhatLiesBelow) {
    const std::vector<SeenMessage> seen = messagesOf(window_, [&] {
        click(header(20));
        click(inFile(12));
        // The first click on the item has closed the menu by now. This one must neither choose
        // again nor reach the window as a press or release.
        click(inFile(12));
        serveMessages();
    });
    EXPECT_EQ(commands, std::vector<uint32_t>{101});
    for (const SeenMessage& each : seen) EXPECT_TRUE(each.message != WM_LBUTTONDOWN && each.message != WM_LBUTTONUP);
}

// Whoever thinks again and clicks into another field goes on there.
TEST_F(MenusOfWindows, LeaveAPressBesideThemForWhatItWasMeantFor) {
    const auto typeAfter = [&](const std::function<void()>& open) {
        // The fields lie at 150 and 180 in the client area, so the click at 190 falls into the
        // second. The result is the length of both texts: "01" means that the letter went where
        // the click was, not to the field that had the focus.
        const HWND fields[] = {
            CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 150, 90, 20, window_, 1, 0, nullptr),
            CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 180, 90, 20, window_, 2, 0, nullptr)};
        SetFocus(fields[0]);
        const bool isPopup = !open;
        if (!isPopup) open();
        click(inFile(190));
        typeText("x");
        // TrackPopupMenu returns only when the menu has closed, so click and letter have to be
        // waiting beforehand. It opens far from the fields.
        if (isPopup) TrackPopupMenu(file_, 0, 900, 750, window_, nullptr);
        serveMessages();
        EXPECT_EQ(GetCapture(), 0u);
        std::string typed;
        for (const HWND field : fields) {
            typed += std::to_string(GetWindowTextLengthA(field));
            DestroyWindow(field);
        }
        return typed;
    };
    EXPECT_EQ(typeAfter([&] { click(header(20)); }), "01");
    EXPECT_EQ(typeAfter([] { typeKey(VK_F10); }), "01");
    EXPECT_EQ(typeAfter(nullptr), "01");
}

// The bar has the keys behind the first Escape, which hardly anybody sees.
TEST_F(MenusOfWindows, LeaveATextToTheField) {
    const HWND field = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 150, 90, 20, window_, 1, 0, nullptr);
    SetFocus(field);
    typeText("a");
    typeKey(VK_F10);
    typeKey(VK_DOWN);
    typeKey(VK_ESCAPE);
    // "f" is the letter of "File" and would open it if the bar still took the keys, but the space
    // before it begins a text.
    typeText(" fo");
    serveMessages();
    // No item of the bar answers to these characters, so they too belong to the field although F10
    // has just activated the bar.
    for (const char* each : {".5", "ü"}) {
        typeKey(VK_F10);
        typeText(each);
        serveMessages();
    }
    // The expected text is 8 bytes, as "ü" takes two, and one more for the end.
    char typed[10];
    GetWindowTextA(field, typed, sizeof typed);
    EXPECT_STREQ(typed, "a fo.5ü");
    DestroyWindow(field);
}

TEST_F(MenusOfWindows, OpenAnywhereAndReturnWhatWasChosen) {
    const auto track = [&](uint32_t flags) { return TrackPopupMenu(file_, flags, 900, 750, window_, nullptr); };
    // Typed ahead: the loop inside TrackPopupMenu finds the letter as soon as it runs.
    typeText("o");
    EXPECT_EQ(track(TPM_RETURNCMD), 101);
    click(inFile(190));   // beside it
    EXPECT_EQ(track(TPM_RETURNCMD), 0);
    // The click beside the menu was left for the window, so it is served before the next try.
    serveMessages();
    typeText("o");
    // TPM_NONOTIFY keeps the menu's messages from the window. The command is still posted, and is
    // taken from the queue below.
    EXPECT_EQ(toldWhile([&] { track(TPM_NONOTIFY); }), "");
    MSG message;
    EXPECT_TRUE(PeekMessageA(&message, window_, WM_COMMAND, WM_COMMAND, PM_REMOVE));
    EXPECT_EQ(message.word, 101u);
    // Ends the menu from outside, without a choice.
    PostMessageA(window_, WM_CANCELMODE, 0, 0);
    EXPECT_EQ(track(TPM_RETURNCMD), 0);
}

// What began with the menu may go on for long: a box that asks something, which disables the window.
TEST_F(MenusOfWindows, CloseAtOnceWhenTheirWindowIsDisabled) {
    // Static, because a lambda without captures is needed for the timer's function pointer.
    static HWND owner, over, after;
    owner = window_;
    // The timer fires within the menu's loop. The point lies 5 inside the menu's corner, so the
    // window found there changes only if the popup goes during EnableWindow, not some time later.
    SetTimer(0, 0, 1, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        KillTimer(0, timer);
        over = WindowFromPoint({305, 305});
        EnableWindow(owner, 0);
        after = WindowFromPoint({305, 305});
    });
    EXPECT_EQ(TrackPopupMenu(file_, TPM_RETURNCMD, 300, 300, window_, nullptr), 0);
    EXPECT_NE(over, 0u);
    EXPECT_NE(after, over);
}

TEST_F(MenusOfWindows, ShowWhatTheirWindowMadeOfThemJustBefore) {
    // Deletes "Open" while the menu is about to be shown, so the waiting "o" matches nothing and
    // Escape closes it. Of four items, three remain.
    whenOpening = [&](HWND) { DeleteMenu(file_, 0, MF_BYPOSITION | MF_POPUP); };
    typeText("o");   // "Open" is gone
    typeKey(VK_ESCAPE);
    EXPECT_EQ(TrackPopupMenu(file_, TPM_RETURNCMD, 300, 200, window_, nullptr), 0);
    EXPECT_EQ(GetMenuItemCount(file_), 3);

    // Now the window goes while its own menu is opening, and the loop has to end without it.
    whenOpening = [](HWND window) { DestroyWindow(window); };
    click(header(20));
    serveMessages();
    EXPECT_FALSE(IsWindow(window_));
    // The hook outlives the test, so it is cleared before another window opens a menu.
    whenOpening = nullptr;
}

TEST_F(MenusOfWindows, StayOnTheScreenAndBesideWhatIsSpared) {
    const RECT button{500, 700, 560, 720};
    // The screen is 1024 wide. At 1000, 750 the popup is pushed left to the edge and opens upwards
    // from the point. With the button spared, it ends at 700, above the button, and not at the
    // point's 720.
    const struct {
        uint32_t flags;
        POINT point;
        const RECT* spare;
        std::function<bool(const RECT&)> isRight;
    } cases[] = {
        {0, {300, 200}, nullptr, [](const RECT& at) { return at.left == 300 && at.top == 200; }},
        {TPM_RIGHTALIGN | TPM_BOTTOMALIGN,
         {300, 200},
         nullptr,
         [](const RECT& at) { return at.right == 300 && at.bottom == 200; }},
        {0, {1000, 750}, nullptr, [](const RECT& at) { return at.right == 1024 && at.bottom == 750; }},
        {0, {500, 720}, &button, [](const RECT& at) { return at.left == 500 && at.bottom == 700; }},
    };
    for (const auto& [flags, point, spare, isRight] : cases) {
        opened.clear();
        // A popup opened this way has no item selected yet. The arrow selects one, which makes the
        // window procedure record the place, once per case.
        typeKey(VK_DOWN);
        typeKey(VK_ESCAPE);
        TrackPopupMenu(file_, flags, point.x, point.y, window_, spare);
        ASSERT_EQ(opened.size(), 1u);
        const RECT& at = opened.front();
        EXPECT_TRUE(isRight(at)) << at.left << ", " << at.top << " to " << at.right << ", " << at.bottom;
    }
}

TEST_F(MenusOfWindows, RunFromTheRightWhenTheFirstItemSaysSo) {
    // MIIM_TYPE sets kind and text together, so the text is given again.
    const MENUITEMINFOA mirrored{
        .mask = MIIM_TYPE, .type = MFT_RIGHTORDER, .state = 0, .id = 0, .subMenu = 0, .text = "&File"};
    SetMenuItemInfoA(bar_, 0, 1, &mirrored);
    DrawMenuBar(window_);
    click(header(place_.width() - 20));
    typeText("m");   // its menu opens to the left
    typeKey(VK_DOWN);
    typeKey(VK_RETURN);
    serveMessages();
    EXPECT_EQ(commands, std::vector<uint32_t>{105});
    ASSERT_FALSE(opened.empty());
    // The submenu's right edge must lie left of the spot where the header was clicked.
    EXPECT_LT(opened.back().right, place_.right - 20);
}

TEST_F(MenusOfWindows, KeepAWindowOpenWhoseCloseCommandIsDisabled) {
    // The system menu's item decides, even when the command is sent directly and nobody has opened
    // that menu.
    EnableMenuItem(GetSystemMenu(window_), SC_CLOSE, MF_GRAYED);
    SendMessageA(window_, WM_SYSCOMMAND, SC_CLOSE, 0);
    EXPECT_TRUE(IsWindow(window_));
    EnableMenuItem(GetSystemMenu(window_), SC_CLOSE, MF_ENABLED);
    SendMessageA(window_, WM_SYSCOMMAND, SC_CLOSE, 0);
    EXPECT_FALSE(IsWindow(window_));
}

TEST_F(MenusOfWindows, TakeRoomFromTheClientArea) {
    const auto clientHeight = [&] {
        RECT client;
        GetClientRect(window_, &client);
        return client.height();
    };
    const int32_t with = clientHeight(), row = GetSystemMetrics(SM_CYMENU);
    SetMenu(window_, 0);
    EXPECT_EQ(clientHeight(), with + row);
    // Besides restoring the height, this gives the bar back to the window, which has to destroy it
    // in TearDown.
    SetMenu(window_, bar_);
    EXPECT_EQ(clientHeight(), with);
    // These items no longer fit beside the others, so the bar wraps and takes a second row from
    // the client area.
    for (int32_t more = 0; more < 5; ++more) AppendMenuA(bar_, 0, 110, "A rather long item");
    DrawMenuBar(window_);
    EXPECT_EQ(clientHeight(), with - row);
}

TEST_F(MenusOfWindows, HaveKeysForTheirCommands) {
    const ACCEL entries[] = {{FVIRTKEY | FNOINVERT | FCONTROL, 'O', 101},
                             {FVIRTKEY | FCONTROL, 'S', 102},
                             {FVIRTKEY | FCONTROL, VK_NEXT, 101},
                             {FVIRTKEY | FCONTROL, 'Z', 101}};
    const HACCEL keys = CreateAcceleratorTableA(entries, 4);
    // Empties the queue and adds up how many messages were used as a key for a command. A full
    // stroke counts once, as its release is not translated.
    const auto translate = [&] {
        MSG message;
        int32_t used = 0;
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) used += TranslateAcceleratorA(window_, keys, &message);
        return used;
    };
    const auto press = [&](int32_t key) {
        typeKey(key);
        return translate();
    };
    EXPECT_EQ(press('O'), 0);
    pressKey(VK_CONTROL);
    EXPECT_EQ(press('O'), 1);
    for (const int32_t key : {int32_t{'O'}, VK_NEXT, int32_t{'Z'}}) {   // held: a new order, but on through the pages
        commands.clear();
        for (int32_t i = 0; i < 3; ++i) {
            pressKey(key);
            // A repeated press is used up even where it gives no further command, so it cannot
            // reach the window as an ordinary key.
            EXPECT_EQ(translate(), 1);
        }
        releaseKey(key);
        EXPECT_EQ(commands.size(), key == 'O' ? 1u : 3u);
    }
    // Leaves one command of the last round, so that the comparison at the end shows whether the
    // next two strokes added another.
    commands.resize(1);
    EXPECT_EQ(press('S'), 1);   // its item is disabled
    // Graying the header on the bar also turns off the keys for the items below it. The stroke is
    // still used up.
    EnableMenuItem(bar_, 0, MF_BYPOSITION | MF_GRAYED);
    EXPECT_EQ(press('O'), 1);   // and now the whole menu
    releaseKey(VK_CONTROL);
    // The 1 in the upper half tells a command given by key from one chosen in a menu: 65536 + 101
    // = 65637.
    EXPECT_EQ(commands, std::vector<uint32_t>{101u | 1u << 16});
    EXPECT_TRUE(DestroyAcceleratorTable(keys));
}

}   // namespace
