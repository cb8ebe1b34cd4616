// Dialogs from templates: their messages, their keys, and how modal ones begin and end.

#include "toolkit/dialog.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/memory.h"
#include "platform/resources.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "toolkit/windows/classes.h"

using namespace testing_platform;
using platform::atomName;

namespace {

// Tests dialogs built from numbered templates through the window calls a program would use. The
// dialogs here get one function, `procedure`, which passes messages on to whatever callable a test
// has put into `own`, so a test can change a dialog's behaviour even while it exists. The fixture
// supplies a visible owner window, and modeless dialogs are driven by serving the message queue by
// hand, whereas modal ones run their own loop inside DialogBoxParamA. After simulated keys the
// queue has to be served before their effect is looked at.
std::function<intptr_t(HWND, uint32_t, uintptr_t, intptr_t)> own;   // the procedure of the test's dialogs

// With `own` empty, the answer is 1 for WM_INITDIALOG, which lets the dialog give the focus to its
// first control, and 0 (not handled) for the rest.
intptr_t procedure(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    return own ? own(dialog, message, word, value) : message == WM_INITDIALOG;
}

class Dialog : public testing::Test {
protected:
    Dialog() {
        // The variable is global, so it could still hold what an earlier test left.
        own = nullptr;
        // A popup without a border has its client area where the window itself begins, so
        // positions within the owner are screen positions less 100.
        owner_ =
            CreateWindowExA(0, "static", "owner", WS_POPUP | WS_VISIBLE, 100, 100, 600, 400, 0, 0, nullptr, nullptr);
    }
    ~Dialog() override {
        own = nullptr;   // it refers to variables of the test
        // Destroying an owner destroys the windows it owns as well, which is why `dialog_` needs
        // no call of its own. Those windows still receive messages meanwhile, so `own` has to be
        // empty by then.
        DestroyWindow(owner_);
    }

    // Keeps the handle in `dialog_`, on which serve, item and looksDefault depend. A second dialog
    // in the same test is therefore created directly, so that the first stays the one being
    // served.
    HWND open(uint16_t number) { return dialog_ = CreateDialogParamA(nullptr, atomName(number), owner_, procedure, 0); }
    void openShown(uint16_t number) {
        ShowWindow(open(number), SW_SHOW);
        serve();
    }
    void serve() {
        // PeekMessageA ends the loop when the queue is empty, where GetMessageA would wait.
        // IsDialogMessageA comes first because it turns Tab, arrows, Enter and Escape into dialog
        // actions; what it has used must not be dispatched again.
        for (MSG message; PeekMessageA(&message, 0, 0, 0, PM_REMOVE);)
            if (!IsDialogMessageA(dialog_, &message)) {
                TranslateMessage(&message);
                DispatchMessageA(&message);
            }
    }
    int32_t focusAfter(int32_t key) {
        typeKey(key);
        serve();
        return GetDlgCtrlID(GetFocus());
    }
    int32_t focusAfterShift(int32_t key) {
        pressKey(VK_SHIFT);
        // Shift has to stay down until the queue has been served, which focusAfter does before it
        // returns.
        const int32_t id = focusAfter(key);
        releaseKey(VK_SHIFT);
        return id;
    }
    void altLetter(char letter) {
        pressKey(VK_MENU);
        // The key is given by its capital letter and the character by the small one: 'N' is 0x4E,
        // and 0x4E | 0x20 is 0x6E, 'n'.
        pressKey(letter, std::string(1, static_cast<char>(letter | 0x20)));
        releaseKey(letter);
        releaseKey(VK_MENU);
        serve();
    }
    HWND item(int32_t id) const { return GetDlgItem(dialog_, id); }
    // The kind of a button is a number in the lowest four bits of its style, not a flag, so it is
    // masked and compared as a whole.
    bool looksDefault(int32_t id) const { return (GetWindowLongA(item(id), GWL_STYLE) & 0xF) == BS_DEFPUSHBUTTON; }

    HWND owner_, dialog_ = 0;
};

// A modal dialog whose procedure runs `steps` as soon as the loop runs, and then ends it with 7.
intptr_t boxDoing(uint16_t number, HWND owner, const std::function<void(HWND)>& steps) {
    // The callable holds `steps` by reference. That is enough for the modal loop, which ends
    // before boxDoing returns, but `own` must be replaced before another dialog is created.
    own = [&](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        // The steps are posted rather than run here, because the dialog isn't shown yet at this
        // point. A successful post returns nonzero, which also answers WM_INITDIALOG so that the
        // first control gets the focus.
        if (message == WM_INITDIALOG) return PostMessageA(dialog, WM_USER + 50, 0, 0);
        if (message != WM_USER + 50) return 0;
        steps(dialog);
        return EndDialog(dialog, 7);
    };
    return DialogBoxParamA(nullptr, atomName(number), owner, procedure, 0);
}

}   // namespace

TEST_F(Dialog, StandsWhereItsTemplateSaysInUnitsOfItsFont) {
    open(100);
    char name[16];
    GetClassNameA(dialog_, name, sizeof name);
    EXPECT_STREQ(name, "#32770");
    // Four horizontal and eight vertical dialog units make up one base unit of the font, so
    // mapping 4 by 8 yields the base units in pixels. `field` holds the edges, not the size, of
    // control 10: it is 90 units wide and 12 high.
    RECT units{0, 0, 4, 8}, size{0, 0, 220, 150}, inside, field{60, 6, 150, 18}, place;
    MapDialogRect(dialog_, &units);
    MapDialogRect(dialog_, &size);
    MapDialogRect(dialog_, &field);
    GetClientRect(dialog_, &inside);
    // The size in a template is that of the client area; frame and caption come on top.
    EXPECT_EQ(inside, size);
    GetWindowRect(item(10), &place);
    // A RECT is passed as its two corner points, hence the count of 2.
    MapWindowPoints(0, dialog_, reinterpret_cast<POINT*>(&place), 2);
    EXPECT_EQ(place, field);

    HWND larger = CreateDialogParamA(nullptr, atomName(101), owner_, procedure, 0);
    RECT largerUnits{0, 0, 4, 8};
    MapDialogRect(larger, &largerUnits);
    // The 2 pixels allow for rounding: with a base unit of 6 the larger font needs at least 10.
    EXPECT_GE(largerUnits.right, 2 * units.right - 2);   // 16 points instead of 8
    EXPECT_GE(largerUnits.bottom, 2 * units.bottom - 2);
    DestroyWindow(larger);
}

TEST_F(Dialog, ProcedureSeesTheFontFirstAndTheControlsWhenItBegins) {
    std::string seen;
    own = [&](HWND dialog, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        // Only the first message finds the string empty, so later ones don't overwrite it.
        if (seen.empty()) seen = nameOfMessage(message);
        if (message == WM_INITDIALOG) {
            // WM_INITDIALOG brings the control about to get the focus in `word` and the last
            // argument of the creating call in `value`.
            EXPECT_EQ(word, GetDlgItem(dialog, 10));
            EXPECT_EQ(value, 5);
            EXPECT_FALSE(IsWindowVisible(dialog));
            EXPECT_TRUE(GetDlgItem(dialog, 32));   // the last one
        }
        return 0;
    };
    dialog_ = CreateDialogParamA(nullptr, atomName(100), owner_, procedure, 5);
    EXPECT_EQ(seen, "WM_SETFONT");
}

TEST_F(Dialog, FirstMessageMayPutAnotherProcedureInPlaceAndMakeItAPage) {
    // Static because `page` has to become a plain function pointer and so can't capture anything;
    // for the same reason it is set to 0 on each run.
    static int pageMessages;
    pageMessages = 0;
    own = [&](HWND dialog, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        const DLGPROC page = [](HWND, uint32_t, uintptr_t, intptr_t) -> intptr_t { return ++pageMessages, 0; };
        // From here on messages go to `page` and no longer reach `own`, so these changes are made
        // once, during the first message. That message itself is handed on by the call at the end.
        SetWindowLongA(dialog, DWL_DLGPROC, reinterpret_cast<intptr_t>(page));
        SetWindowLongA(dialog, GWL_STYLE, WS_CHILD | WS_CLIPSIBLINGS);
        SetParent(dialog, owner_);
        SetWindowPos(dialog, 0, 7, 8, 200, 100, SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
        return page(dialog, message, word, value);
    };
    const HWND focus = GetFocus();
    open(100);
    // One call is the direct one made by `own`; any further ones prove that the dialog really uses
    // the new procedure.
    EXPECT_GT(pageMessages, 1);
    EXPECT_EQ(GetParent(dialog_), owner_);
    RECT place;
    GetWindowRect(dialog_, &place);
    // The owner stands at 100, 100, so 7, 8 becomes 107, 108, and a size of 200 by 100 leads to
    // 307, 208.
    EXPECT_EQ(place, (RECT{107, 108, 307, 208}));
    EXPECT_EQ(GetFocus(), focus);
    ShowWindow(dialog_, SW_SHOW);
    SetFocus(dialog_);
    // A dialog that is given the focus passes it on to a control.
    EXPECT_EQ(GetFocus(), item(10));
}

TEST_F(Dialog, AnswersWithTheMessageResultAndDirectlyForColours) {
    own = [&](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        if (message == WM_USER + 9) {
            // A dialog procedure returns only whether it handled a message; the sender's result is
            // read from this slot. The nested message is handled without setting a result, so it
            // must give 0 and yet leave the outer 1234 intact.
            SetWindowLongA(dialog, DWL_MSGRESULT, 1234);
            EXPECT_EQ(SendMessageA(dialog, WM_USER + 8, 0, 0), 0);   // which has a result of its own
            return 1;
        }
        return message == WM_USER + 8 || (message == WM_CTLCOLOREDIT && 4321);
    };
    open(100);
    EXPECT_EQ(SendMessageA(dialog_, WM_USER + 9, 0, 0), 1234);
    // The dialog already exists, but `procedure` looks into `own` at each message, so the new
    // callable applies at once. For colour messages the returned value itself is the result,
    // without the slot.
    own = [](HWND, uint32_t message, uintptr_t, intptr_t) -> intptr_t { return message == WM_CTLCOLOREDIT ? 4321 : 0; };
    EXPECT_EQ(SendMessageA(dialog_, WM_CTLCOLOREDIT, 0, 0), 4321);
}

TEST_F(Dialog, TabGoesRoundAndArrowsStayInTheirGroup) {
    own = [](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        return message == WM_INITDIALOG && SetDlgItemTextA(dialog, 10, "Miller");
    };
    openShown(100);
    EXPECT_EQ(GetDlgCtrlID(GetFocus()), 10);
    // EM_GETSEL packs the start into the low half and the end into the high one: 0 to 6 is all of
    // "Miller".
    EXPECT_EQ(SendMessageA(item(10), EM_GETSEL, 0, 0), 6 << 16);   // typing replaces the text
    EXPECT_EQ(focusAfter(VK_TAB), 11);
    EXPECT_EQ(focusAfter(VK_TAB), 20);   // out of a text with several lines
    // Arrows move between 20 and 21 only, wrap at both ends and check the button they reach. Tab
    // then leaves the group from whichever button has the focus and goes to 22.
    EXPECT_EQ(focusAfter(VK_DOWN), 21);
    EXPECT_TRUE(IsDlgButtonChecked(dialog_, 21));
    EXPECT_EQ(focusAfter(VK_RIGHT), 20);
    EXPECT_TRUE(IsDlgButtonChecked(dialog_, 20));
    EXPECT_FALSE(IsDlgButtonChecked(dialog_, 21));
    EXPECT_EQ(focusAfter(VK_UP), 21);
    EXPECT_EQ(focusAfter(VK_TAB), 22);
    EXPECT_EQ(focusAfter(VK_TAB), 1);
    EXPECT_EQ(focusAfter(VK_TAB), 2);
    EXPECT_EQ(focusAfter(VK_TAB), 30);
    EXPECT_EQ(focusAfter(VK_TAB), 10);   // neither hidden nor disabled ones
    EXPECT_EQ(focusAfterShift(VK_TAB), 30);
}

TEST_F(Dialog, EnterPressesTheButtonWithTheFocusElseTheDefaultOne) {
    std::string commands;
    own = [&](HWND, uint32_t message, uintptr_t word, intptr_t) -> intptr_t {
        const auto value = static_cast<intptr_t>(word);
        // Escape and WM_CLOSE arrive as WM_COMMAND with id 2 and a high half of 0, which equals
        // BN_CLICKED, so they are noted like clicks.
        if (message == WM_COMMAND && platform::highHalf(value) == BN_CLICKED)
            commands += std::to_string(platform::lowHalf(value)) + " ";
        return message == WM_INITDIALOG;
    };
    openShown(100);
    EXPECT_TRUE(looksDefault(1));
    typeKey(VK_RETURN);
    serve();
    SetFocus(item(30));
    serve();
    focusAfter(VK_RETURN);
    EXPECT_TRUE(looksDefault(30));
    EXPECT_FALSE(looksDefault(1));
    typeKey(VK_ESCAPE);
    serve();
    SendMessageA(dialog_, WM_CLOSE, 0, 0);
    serve();
    // Enter in the text field gives 1, Enter on button 30 gives 30, and Escape and WM_CLOSE give 2
    // each.
    EXPECT_EQ(commands, "1 30 2 2 ");
    EXPECT_EQ(focusAfter(VK_TAB), 10);
    // A focused button borrows the default look; once the focus is in a text field, the button set
    // as default has it back.
    EXPECT_TRUE(looksDefault(1));
    SendMessageA(dialog_, DM_SETDEFID, 2, 0);
    EXPECT_TRUE(looksDefault(2));
    EXPECT_FALSE(looksDefault(1));
    EXPECT_EQ(SendMessageA(dialog_, DM_GETDEFID, 0, 0), DC_HASDEFID << 16 | 2);

    commands.clear();
    // Escape stands for button 2, so while that is disabled the key must only beep.
    EnableWindow(item(2), 0);
    const int32_t beeps = beepsSoFar();
    typeKey(VK_ESCAPE);
    serve();
    EXPECT_EQ(commands, "");
    EXPECT_EQ(beepsSoFar(), beeps + 1);
}

TEST_F(Dialog, UnderlinedLettersLeadToControls) {
    std::string commands;
    own = [&](HWND, uint32_t message, uintptr_t word, intptr_t) -> intptr_t {
        // Notifications other than clicks carry a code in the high half, which makes `word` far
        // larger than 100, so only clicks are noted.
        if (message == WM_COMMAND && word < 100) commands += std::to_string(word) + " ";
        return message == WM_INITDIALOG;
    };
    openShown(100);
    altLetter('N');
    EXPECT_EQ(GetFocus(), item(11));   // the field after the label
    altLetter('C');
    EXPECT_EQ(GetFocus(), item(10));
    altLetter('O');
    EXPECT_TRUE(IsDlgButtonChecked(dialog_, 21));
    altLetter('E');
    EXPECT_TRUE(IsDlgButtonChecked(dialog_, 22));
    altLetter('F');   // disabled
    altLetter('H');   // hidden
    EXPECT_EQ(commands, "21 22 ");
    typeText("s");   // no field has the focus, so the letter is enough
    serve();
    EXPECT_EQ(commands, "21 22 1 ");
    SetFocus(item(10));
    typeText("ds");
    serve();
    EXPECT_EQ(commands, "21 22 1 ");
    char text[8];
    GetDlgItemTextA(dialog_, 10, text, sizeof text);
    EXPECT_STREQ(text, "ds");
}

TEST_F(Dialog, ModalOneDisablesItsOwnerAndEnablesItBeforeItVanishes) {
    // The owner must be active beforehand, or its being active again at the end would prove
    // nothing.
    SetActiveWindow(owner_);
    const LiveCounts before = liveCounts();
    const auto seen = messagesOf(0, [&] {
        EXPECT_EQ(boxDoing(100, owner_,
                           [&](HWND dialog) {
                               EXPECT_FALSE(IsWindowEnabled(owner_));
                               EXPECT_TRUE(IsWindowVisible(dialog));
                               EXPECT_EQ(GetActiveWindow(), dialog);
                               EXPECT_EQ(GetFocus(), GetDlgItem(dialog, 10));
                           }),
                  7);
    });
    size_t enabled = 0, hidden = 0;
    for (size_t i = 0; i < seen.size(); ++i) {
        // Later matches overwrite earlier ones. The owner gets WM_ENABLE when it is disabled and
        // again when it is enabled, and the second one counts.
        if (seen[i].window == owner_ && seen[i].message == WM_ENABLE) enabled = i;
        if (seen[i].message == WM_SHOWWINDOW && !seen[i].word) hidden = i;
    }
    // If the dialog vanished while its owner was still disabled, the system would have to activate
    // some other window.
    EXPECT_LT(enabled, hidden);
    EXPECT_TRUE(IsWindowEnabled(owner_));
    EXPECT_EQ(GetActiveWindow(), owner_);
    EXPECT_EQ(liveCounts(), before);
}

// An application that has worked for long gets its memory beyond 2 GB.
TEST_F(Dialog, EndsWhereverItsMemoryLies) {
    VirtualFree(VirtualAlloc(nullptr, 0x2000'0000, MEM_RESERVE), 0, MEM_RELEASE);   // the next ranges lie behind it
    std::vector<std::unique_ptr<std::array<char, 40>>> used;
    // Stops at the first block whose address has bit 31 set, or after two million blocks, 80 MB of
    // contents. The check for an empty vector has to come first, since back() needs an element.
    for (int32_t i = 0; i < 2'000'000 && (used.empty() || reinterpret_cast<uintptr_t>(used.back().get()) >> 31 == 0);
         ++i)
        used.push_back(std::make_unique<std::array<char, 40>>());
    own = [](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        return message == WM_INITDIALOG && EndDialog(dialog, 7);
    };
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(100), owner_, procedure, 0), 7);
}

TEST_F(Dialog, MayEndBeforeItIsSeen) {
    own = [](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        EXPECT_NE(message, uint32_t{WM_PAINT});
        EXPECT_FALSE(IsWindowVisible(dialog));
        return message == WM_INITDIALOG && EndDialog(dialog, -3);
    };
    // A negative result other than -1 shows that the value of EndDialog comes through unchanged
    // and isn't taken for a failure to create.
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(100), owner_, procedure, 0), -3);
    EXPECT_TRUE(IsWindowEnabled(owner_));

    own = [](HWND dialog, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        // A dialog destroyed without EndDialog has no result, so the call gives 0 and must still
        // enable the owner.
        return message == WM_INITDIALOG && DestroyWindow(dialog);
    };
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(100), owner_, procedure, 0), 0);
    EXPECT_TRUE(IsWindowEnabled(owner_));
}

TEST_F(Dialog, QuitEndsItAndTheLoopsAroundIt) {
    own = [](HWND, uint32_t message, uintptr_t, intptr_t) -> intptr_t {
        if (message == WM_INITDIALOG) PostQuitMessage(42);
        return 0;
    };
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(100), owner_, procedure, 0), 0);
    EXPECT_TRUE(IsWindowEnabled(owner_));
    MSG message;
    // The dialog's loop took the quit message to end itself and has to post it again, or the loop
    // outside would never learn of it. GetMessageA gives 0 for it, with the exit code in `word`.
    EXPECT_EQ(GetMessageA(&message, 0, 0, 0), 0);
    EXPECT_EQ(message.word, 42u);
}

TEST_F(Dialog, FailsWithoutATemplateOrAControl) {
    const LiveCounts before = liveCounts();
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(999), owner_, procedure, 0), -1);
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    // Here it is the creation of a control that fails. The modal call reports -1 and the modeless
    // one 0, and both must take back what they had already made, as the live counts check.
    EXPECT_EQ(DialogBoxParamA(nullptr, atomName(103), owner_, procedure, 0), -1);
    EXPECT_EQ(CreateDialogParamA(nullptr, atomName(103), owner_, procedure, 0), 0u);
    EXPECT_TRUE(IsWindowEnabled(owner_));
    EXPECT_EQ(liveCounts(), before);
}

TEST_F(Dialog, TemplatesThatAreCutOffAreRefused) {
    const platform::DialogTemplate whole = platform::dialogResource(atomName(100));
    const LiveCounts before = liveCounts();
    // Tries each length up to 200 and every seventh after that, always short of the whole, so each
    // cut must be refused without leaving anything behind.
    for (size_t size = 0; size < whole.size(); size += size < 200 ? 1 : 7) {
        const std::vector<std::byte> cut(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size));
        EXPECT_EQ(platform::createDialog(nullptr, cut, owner_, procedure, 0), 0u) << size;
    }
    EXPECT_EQ(liveCounts(), before);
    // Only a pointer is passed, so the length has to be found from the contents. The uncut
    // template must succeed, or the refusals above would mean little.
    EXPECT_TRUE(dialog_ =
                    platform::createDialog(nullptr, platform::dialogInMemory(whole.data()), owner_, procedure, 0));
}

TEST_F(Dialog, ControlsOfAPartBelongToTheWhole) {
    openShown(100);
    // The part isn't stored in `dialog_`, so serve keeps offering keys to the outer dialog, whose
    // Tab order then runs from 30 through 40 and 41 back to 10.
    const HWND part = CreateDialogParamA(nullptr, atomName(102), dialog_, procedure, 0);
    EXPECT_EQ(GetParent(part), dialog_);
    SetFocus(item(30));
    EXPECT_EQ(focusAfter(VK_TAB), 40);
    EXPECT_EQ(focusAfter(VK_TAB), 41);
    EXPECT_EQ(focusAfter(VK_TAB), 10);
}

TEST_F(Dialog, OthersMayStandBeforeTheProcedureOfTheClass) {
    // Static because `front` can capture nothing and remains the procedure of the class after this
    // test has returned.
    static WNDPROC before;
    static int seen;
    seen = 0;
    // SetClassLongA reaches a class through one of its windows, hence this helper. The change
    // applies to windows created afterwards, so the helper can go before the dialog is opened.
    const HWND helper = CreateWindowExA(0, atomName(0x8002), "", 0, 0, 0, 0, 0, 0, 0, nullptr, nullptr);
    ASSERT_TRUE(helper);
    const WNDPROC front = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        seen += message == WM_INITDIALOG;
        return CallWindowProcA(before, window, message, word, value);
    };
    before = reinterpret_cast<WNDPROC>(SetClassLongA(helper, GCL_WNDPROC, reinterpret_cast<intptr_t>(front)));
    DestroyWindow(helper);
    open(100);
    EXPECT_EQ(seen, 1);
    EXPECT_TRUE(item(10));
}
