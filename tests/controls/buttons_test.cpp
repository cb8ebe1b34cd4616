// Buttons, labels and message boxes, operated by injected input.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/testing.h"
#include "platform/thread.h"
#include "toolkit/controls.h"
#include "toolkit/dialog.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/look.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

// It stands outside the fixture because the window procedure is a plain function. The constructor
// of the fixture empties it for each test.
std::vector<int32_t> clicks;   // the ids that the dialog was told of

// Only clicks are noted, not the other notifications of controls, and every message still gets its
// usual handling.
intptr_t dialogProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_COMMAND && platform::highHalf(static_cast<intptr_t>(word)) == BN_CLICKED)
        clicks.push_back(platform::lowHalf(static_cast<intptr_t>(word)));
    return DefWindowProcA(window, message, word, value);
}

// Gives each test a window at 50, 50 whose procedure notes the clicks. Destroying that window in
// the end takes its controls along.
class Buttons : public testing::Test {
protected:
    Buttons() {
        const WNDCLASSA dialog{.name = "dialog", .procedure = dialogProcedure, .background = COLOR_BTNFACE + 1};
        RegisterClassA(&dialog);
        clicks.clear();
        window = CreateWindowExA(0, "dialog", "Options", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 50, 50, 300, 260, 0, 0,
                                 nullptr, nullptr);
    }
    ~Buttons() override { DestroyWindow(window); }

    // The id also decides the place: the first control has id 1 and begins at y = 24, the second
    // at 48. Some tests work out from this which pixels to look at.
    HWND add(uint32_t style, const char* text) {
        const int32_t id = next_++;
        return CreateWindowExA(0, "button", text, WS_CHILD | WS_VISIBLE | style, 10, id * 24, 120, 20, window,
                               static_cast<uint32_t>(id), nullptr, nullptr);
    }
    static POINT middleOf(HWND control) {
        RECT place;
        GetWindowRect(control, &place);
        return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    }
    static intptr_t checkOf(HWND control) { return SendMessageA(control, BM_GETCHECK, 0, 0); }

    HWND window;

private:
    int32_t next_ = 1;
};

TEST_F(Buttons, AreClickedWhereTheMouseWentDownAndUp) {
    const HWND button = add(BS_PUSHBUTTON, "Push"), box = add(BS_AUTOCHECKBOX, "Check"),
               third = add(BS_AUTO3STATE, "Three");
    click(middleOf(button));
    // Input is only injected until the messages are served, so this has to come before a state is
    // asked for.
    serveMessages();
    pressButton(middleOf(button));
    serveMessages();
    EXPECT_EQ(SendMessageA(button, BM_GETSTATE, 0, 0), BST_PUSHED | BST_FOCUS);
    moveMouse(middleOf(box));
    serveMessages();
    // With the button still held down, leaving it takes back the pushed look but not the focus.
    EXPECT_EQ(SendMessageA(button, BM_GETSTATE, 0, 0), BST_FOCUS);
    releaseButton(middleOf(box));   // elsewhere, so nothing happens
    click(middleOf(box));
    serveMessages();
    EXPECT_EQ(checkOf(box), BST_CHECKED);
    SetFocus(third);
    // Each press of the space bar leads on by one: unchecked, checked, undetermined, and back to
    // unchecked.
    for (const intptr_t expected : {1, 2, 0}) {
        typeKey(VK_SPACE);
        serveMessages();
        EXPECT_EQ(checkOf(third), expected);
    }
    // The press that began on the button and ended on the box has added nothing. Otherwise there
    // would be a second 1 or 2 in the list.
    EXPECT_EQ(clicks, (std::vector{1, 2, 3, 3, 3}));
}

TEST_F(Buttons, OfAGroupHaveOneCheckedRadioButton) {
    // WS_GROUP begins a group, so the first two belong together and the third stands alone. It is
    // clicked before them and must keep its mark when they change theirs.
    const HWND first = add(BS_AUTORADIOBUTTON | WS_GROUP, "a"), second = add(BS_AUTORADIOBUTTON, "b"),
               other = add(BS_AUTORADIOBUTTON | WS_GROUP, "c");
    for (const HWND each : {other, first, second}) click(middleOf(each));
    serveMessages();
    EXPECT_EQ(checkOf(first), 0);
    EXPECT_EQ(checkOf(second), BST_CHECKED);
    EXPECT_EQ(checkOf(other), BST_CHECKED);
}

// What can be pressed answers the pointer, until that has left; the default button is filled.
TEST_F(Buttons, ShowThePointerAndTheFocus) {
    // The captions are empty so that no letter covers the pixel that is looked at.
    const HWND plain = add(BS_PUSHBUTTON, ""), first = add(BS_DEFPUSHBUTTON, "");
    // The window takes the focus, so the colours below come from the kind of button and the
    // pointer alone.
    SetFocus(window);
    const auto groundOf = [&](HWND button) {
        serveMessages();
        const Shot shot = shotOf(window);
        const int32_t x = 10 + 30, y = GetDlgCtrlID(button) * 24 + 10;
        const uint32_t pixel = shot.at(x, y);
        // The shot has blue in its lowest byte and a COLORREF has red there, so the two change
        // places: 0x112233 becomes 0x332211.
        return static_cast<COLORREF>((pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF));
    };
    EXPECT_EQ(groundOf(plain), GetSysColor(COLOR_WINDOW));
    EXPECT_EQ(groundOf(first), GetSysColor(COLOR_HIGHLIGHT));
    moveMouse(middleOf(plain));
    EXPECT_EQ(groundOf(plain), GetSysColor(platform::over_shade));
    pressButton(middleOf(plain));
    EXPECT_EQ(groundOf(plain), GetSysColor(platform::pressed_shade));
    releaseButton(middleOf(plain));
    moveMouse(middleOf(first));
    // The pointer went straight from one button to the other, and the one it left must notice that
    // as well.
    EXPECT_EQ(groundOf(plain), GetSysColor(COLOR_WINDOW));
    EXPECT_EQ(groundOf(first), GetSysColor(platform::dark_shade));
    // The window begins at 50, 50, so this point belongs to none of the buttons.
    moveMouse({2, 2});   // out of the window
    EXPECT_EQ(groundOf(first), GetSysColor(COLOR_HIGHLIGHT));
    EXPECT_EQ(SendMessageA(first, BM_GETSTATE, 0, 0), 0);

    const HWND field = CreateWindowExA(WS_EX_CLIENTEDGE, "edit", "", WS_CHILD | WS_VISIBLE, 150, 10, 60, 20, window, 9,
                                       nullptr, nullptr);
    const auto edge = [&] {
        serveMessages();
        // The field begins at 150, 10, so this pixel lies on its upper edge, away from the
        // corners.
        const uint32_t pixel = shotOf(window).at(170, 10);
        return static_cast<COLORREF>((pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF));
    };
    EXPECT_EQ(edge(), GetSysColor(COLOR_BTNSHADOW));
    SetFocus(field);
    EXPECT_EQ(edge(), GetSysColor(COLOR_HIGHLIGHT));
    // The field still has the focus, so this look has to win over that of the focus.
    platform::setEdgeLook(field, platform::EdgeLook::wrong);
    EXPECT_EQ(edge(), GetSysColor(platform::wrong_shade));
    platform::setEdgeLook(field, platform::EdgeLook::usual);
    EnableWindow(field, 0);
    EXPECT_EQ(edge(), GetSysColor(COLOR_3DLIGHT));
}

// Without a ground of their own they show their parent's, and a new text replaces the old one.
TEST_F(Buttons, FramesOfGroupsHaveTheirCaptionsAtTheRight) {
    const uint32_t styles[] = {BS_GROUPBOX, BS_GROUPBOX | BS_RIGHT};
    for (int32_t i = 0; i < 2; ++i) {
        add(styles[i], "ab");   // from 10 to 130
        serveMessages();
        const Shot shot = shotOf(window);
        RECT ink;
        // Looks through the place of the frame for dark pixels and joins them into one rectangle.
        // The lines of the frame must be lighter than this limit, or they would count as caption.
        for (int32_t y = 24 * (i + 1); y < 24 * (i + 1) + 20; ++y)
            for (int32_t x = 10; x < 130; ++x)
                if ((shot.at(x, y) & 0xFF) < 0x40) ink = ink.with({x, y, x + 1, y + 1});
        EXPECT_GT(ink.width(), 5);
        // The middle between 10 and 130 is 70, so only the caption of the second frame may begin
        // beyond it.
        EXPECT_EQ(ink.left > 70, i == 1);
    }
}

TEST_F(Buttons, MayBeTransparent) {
    const WNDCLASSA colorful{.name = "colorful",
                             .procedure =
                                 [](HWND parent, uint32_t message, uintptr_t word, intptr_t value) {
                                     const bool asks = WM_CTLCOLORMSGBOX <= message && message <= WM_CTLCOLORSTATIC;
                                     // With a brush that paints nothing, a control has no ground
                                     // of its own, and what lies beneath it must come from the
                                     // parent.
                                     return asks ? GetStockObject(NULL_BRUSH)
                                                 : DefWindowProcA(parent, message, word, value);
                                 },
                             .background = COLOR_INFOBK + 1};
    RegisterClassA(&colorful);
    // WS_CLIPCHILDREN keeps the parent from painting under its children when it paints itself. An
    // old text therefore only goes if the control has that ground renewed.
    const HWND parent = CreateWindowExA(0, "colorful", "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, 150, 40, 140, 160,
                                        window, 0, nullptr, nullptr);
    for (const char* name : {"static", "button", "edit", "listbox"}) {
        // All four classes get the same style bits and each reads them in its own way: the button
        // as a check box, the list box as one that keeps strings.
        const HWND control = CreateWindowExA(0, name, "old", WS_CHILD | WS_VISIBLE | BS_CHECKBOX | LBS_HASSTRINGS, 10,
                                             10, 60, 20, parent, 1, nullptr, nullptr);
        // A list box shows its items and not its window text, so the old text is put in both ways
        // and later taken out both ways.
        SendMessageA(control, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>("old"));
        serveMessages();
        const Shot first = shotOf(window);
        SetWindowTextA(control, "");
        SendMessageA(control, LB_RESETCONTENT, 0, 0);
        serveMessages();
        const Shot second = shotOf(window);
        // Shows that the old text was visible at all, without which the count below would prove
        // nothing.
        EXPECT_NE(first.pixels, second.pixels) << name;
        int32_t others = 0;   // beside the mark of the check box
        // The parent begins at 150, 40 and the control at 10, 10 in it, so it covers 160 to 220
        // and 50 to 70. The first 20 columns are left out for the mark.
        for (int32_t y = 50; y < 70; ++y)
            for (int32_t x = 180; x < 220; ++x) others += (second.at(x, y) & 0xFFFFFF) != 0xFFFCE8;
        EXPECT_EQ(others, 0) << name;
        DestroyWindow(control);
    }
}

TEST_F(Buttons, AnswerMessageBoxes) {
    showBoxes(true);
    struct Case {
        uint32_t style;
        std::vector<int32_t> keys;
        int32_t answer;
    };
    // Escape answers a box that has only OK with OK, and one that has Cancel with Cancel. With Yes
    // and No alone it does nothing, so the arrow and Return after it decide.
    const Case cases[] = {{MB_OK, {VK_RETURN}, IDOK},
                          {MB_OK, {VK_ESCAPE}, IDOK},
                          {MB_YESNOCANCEL, {VK_ESCAPE}, IDCANCEL},
                          {MB_YESNOCANCEL | MB_ICONQUESTION, {VK_TAB, VK_SPACE}, IDNO},
                          {MB_YESNO, {VK_ESCAPE, VK_LEFT, VK_RETURN}, IDNO},   // there is no way around a choice
                          {MB_ABORTRETRYIGNORE | MB_ICONHAND, {'I'}, IDIGNORE}};
    for (const Case& each : cases) {
        // The box has a loop of its own: a timer presses the keys in it.
        static const Case* current;
        // The callback of the timer captures nothing, so it finds the case through a static
        // pointer, which must be set before the timer starts.
        current = &each;
        SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t timer, uint32_t) {
            // A timer goes on firing until it is killed, and the loop of the box would press the
            // keys again.
            KillTimer(0, timer);
            for (const int32_t key : current->keys) key == 'I' ? typeText("i") : typeKey(key);
        });
        // This key is typed before the box exists and must not answer it. In the first case it
        // could pass for the right answer, but with MB_YESNOCANCEL it would choose a button
        // instead of Cancel.
        typeKey(VK_SPACE);   // of a text that somebody is typing
        if (each.style & MB_ICONHAND) {
            typeKey(VK_RETURN);
            Sleep(5);
        }
        EXPECT_EQ(MessageBoxA(window, "A question?", "Caption", each.style), each.answer);
        // The owner must take input again after the box and be the active window, or the person
        // could not go on.
        EXPECT_TRUE(IsWindowEnabled(window));
        EXPECT_EQ(GetActiveWindow(), window);
    }
    showBoxes(false);
}

// A timer has shown it on the last evening before the holidays.
TEST_F(Buttons, AnswerAWarningThatStandsForAMonth) {
    showBoxes(true);
    static uint32_t last;   // else the test would wait for ever
    SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        KillTimer(0, timer);
        // This is 2,592,000,000 milliseconds, which fits into 32 bits only without a sign. As a
        // signed difference it would be -1,702,967,296, and the box would seem to have opened just
        // now or later.
        testing_platform::advanceClock(30u * 24 * 3600 * 1000);
        typeKey(VK_RETURN);
        testing_platform::releaseClock();
        // If the box does not take the Return, this ends it with No, and the test fails instead of
        // waiting.
        last = SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t, uint32_t) { EndDialog(GetActiveWindow(), IDNO); });
    });
    EXPECT_EQ(MessageBoxA(window, "The server is gone. Try again?", "Caption", MB_YESNO | MB_ICONHAND), IDYES);
    // When the Return was taken, the second timer may not have fired yet. It must not end a box of
    // a later test.
    KillTimer(0, last);
    showBoxes(false);
}

// It tells of a list behind the window in which somebody types.
TEST_F(Buttons, OfATimersWarningLeaveThePersonWhereHeWorks) {
    showBoxes(true);
    // This window has no owner and is not the owner of the box, so the focus has to return to it
    // and not to the window that the message belongs to.
    const HWND front = CreateWindowExA(0, "edit", "", WS_POPUP | WS_VISIBLE, 0, 0, 90, 20, 0, 0, nullptr, nullptr);
    SetFocus(front);
    SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        KillTimer(0, timer);
        rest();
        typeKey(VK_RETURN);
    });
    const platform::Unprompted timer(true);
    EXPECT_EQ(MessageBoxA(window, "Somebody else has changed this row", "Caption", MB_OK), IDOK);
    EXPECT_EQ(GetFocus(), front);
    DestroyWindow(front);
    showBoxes(false);
}

// Such as the names of a thousand files, or one long path.
TEST_F(Buttons, StayOnTheScreenBelowLongMessages) {
    showBoxes(true);
    // One text is too high, with 1500 line breaks, and the other too wide, with 3000 letters and
    // no place to break.
    std::string lines, word(3000, 'w');
    for (int32_t i = 0; i < 3000; ++i) lines += "file" + std::to_string(i) + (i % 2 ? " " : "\n");
    for (const std::string& text : {lines, word}) {
        static RECT button, whole;
        // Emptied for each text, so that the second cannot pass with what was measured for the
        // first.
        button = whole = {};
        SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t timer, uint32_t) {
            KillTimer(0, timer);
            // Measured before the key is typed, because the box and its buttons are gone once it
            // is answered.
            GetWindowRect(GetDlgItem(GetActiveWindow(), IDNO), &button);
            GetWindowRect(GetActiveWindow(), &whole);
            typeText("n");
        });
        EXPECT_EQ(MessageBoxA(window, text.c_str(), "Caption", MB_YESNO), IDNO);
        const RECT work = platform::workArea();
        // An empty rectangle would pass the comparisons below, so this makes sure that the button
        // was found.
        EXPECT_GT(button.width(), 0);
        EXPECT_LE(button.bottom, work.bottom);
        EXPECT_LE(whole.right, work.right);
    }
    showBoxes(false);
}

}   // namespace
