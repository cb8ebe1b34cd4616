// Property sheets and wizards: what pages are told, how large the sheet becomes, its buttons and its keys.

#include "controls/property_sheets/property_sheet.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "controls/tabs/tab_control.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/testing_screen.h"

using namespace testing_platform;
using platform::atomName;

namespace {

// Opens property sheets and wizards on small test pages, presses their buttons and keys and
// compares what the pages heard with what was expected. Notices from the sheet reach
// pageProcedure, which writes them into heard, runs react and gives back the answer set in
// answers. These three are static, because a dialog procedure is a plain function without a
// fixture, and the constructor empties them before each test. Modeless sheets come from open and
// are driven by messages; modal ones keep KZPropertySheet from returning, so a timer or react has
// to end them.
enum Button : int32_t {
    ok = 1,
    cancel = 2,
    help = 9,
    tabs = 1003,
    back = 1004,
    next = 1005,
    finish = 1006,
    apply = 12321
};

using Heard = std::vector<std::string>;

class PropertySheets : public testing::Test {
protected:
    static inline Heard heard;                                               // page and code
    // Looking up a pair that nobody set yields 0, which lets the sheet go on.
    static inline std::map<std::pair<int32_t, int32_t>, intptr_t> answers;   // of a page to a code
    static inline std::function<void(HWND page, int32_t code)> react;

    static intptr_t pageProcedure(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_INITDIALOG) {
            const auto* description = reinterpret_cast<const PROPSHEETPAGEA*>(value);
            // The description arrives only with WM_INITDIALOG, so its number is kept in the
            // window, where later messages find it as id.
            SetWindowLongA(page, DWL_USER, description->value);
            heard.push_back("make " + std::to_string(description->value));
        }
        const auto id = static_cast<int32_t>(GetWindowLongA(page, DWL_USER));
        if (message == WM_COMMAND) {
            KZPropSheet_ChangeFilter(page, message, word, value);
            if (platform::lowHalf(static_cast<intptr_t>(word)) == 12) heard.push_back("more");
        }
        if (message != WM_NOTIFY) return 0;
        const auto* notification = reinterpret_cast<const PSHNOTIFY*>(value);
        const int32_t code = notification->header.code;
        const char* const names[] = {"show", "leave", "apply", "reset", "", "help", "back", "next", "finish", "cancel"};
        // Codes count down from -200, so -202 gives index 2, "apply". The mark ! stands for a
        // notice whose value isn't 0, as when OK and not Apply stores the pages.
        heard.push_back(std::string(names[-200 - code]) + " " + std::to_string(id) + (notification->value ? "!" : ""));
        if (react) react(page, code);
        // A dialog procedure can only say that it handled a message; the result itself goes into
        // DWL_MSGRESULT, and returning 1 makes it count.
        SetWindowLongA(page, DWL_MSGRESULT, answers[{id, code}]);
        return 1;
    }

    static PROPSHEETPAGEA pageOf(int32_t id, uint32_t flags = 0) {
        PROPSHEETPAGEA page;
        page.flags = flags;
        page.dialog = atomName(static_cast<uint16_t>(100 + id));
        page.procedure = pageProcedure;
        page.value = id;
        return page;
    }

    HWND open(uint32_t flags, std::vector<PROPSHEETPAGEA> pages, uint32_t start = 0) {
        PROPSHEETHEADERA header;
        header.flags = flags | PSH_PROPSHEETPAGE | PSH_MODELESS;
        header.caption = "Order";
        header.pageCount = static_cast<uint32_t>(pages.size());
        header.startPage = start;
        header.descriptions = pages.data();
        sheet = static_cast<HWND>(KZPropertySheet(&header));
        EXPECT_TRUE(IsWindow(sheet));
        return sheet;
    }

    PropertySheets() {
        heard.clear();
        answers.clear();
        react = nullptr;
    }
    ~PropertySheets() override {
        // The count must match the one taken before the sheet was opened, so a page or control
        // left behind fails the test.
        if (IsWindow(sheet)) DestroyWindow(sheet);
        EXPECT_EQ(live.windows, liveCounts().windows);
    }

    HWND item(int32_t id) const { return GetDlgItem(sheet, id); }
    intptr_t send(uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendMessageA(sheet, message, word, value);
    }
    HWND page() const { return static_cast<HWND>(send(PSM_GETCURRENTPAGEHWND)); }
    RECT placeOf(HWND window) const {
        RECT place;
        GetWindowRect(window, &place);
        return place;
    }
    // Each message is offered to the sheet first, and only what it doesn't take is translated and
    // dispatched; doing both would handle a key twice.
    void press(int32_t key) const {   // as the loop of the program does
        typeKey(key);
        MSG message;
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE))
            if (!send(PSM_ISDIALOGMESSAGE, 0, reinterpret_cast<intptr_t>(&message))) {
                TranslateMessage(&message);
                DispatchMessageA(&message);
            }
    }
    // The held key is released only after press has emptied the queue, since the sheet is to find
    // it down while it handles the other key.
    void pressWith(int32_t held, int32_t key) const {
        pressKey(held);
        press(key);
        releaseKey(held);
        serveMessages();
    }
    static std::string textOf(HWND window) {
        char text[60] = "";
        GetWindowTextA(window, text, sizeof text);
        return text;
    }

    const LiveCounts live = liveCounts();
    HWND sheet = 0;
};

TEST_F(PropertySheets, TellPagesWhatHappens) {
    open(PSH_PROPTITLE, {pageOf(1), pageOf(2), pageOf(3)});
    EXPECT_EQ(textOf(sheet), "Properties for Order");
    // Only the first page is made on opening; the others wait until they are shown.
    EXPECT_EQ(std::exchange(heard, {}), (Heard{"make 1", "show 1"}));
    EXPECT_EQ(GetFocus(), GetDlgItem(page(), 10));
    EXPECT_FALSE(IsWindowEnabled(item(apply)));
    typeText("x");
    serveMessages();
    EXPECT_TRUE(KZPropSheet_IsApplyEnabled(page()));

    // The tabs ask the page before it is left.
    answers[{1, PSN_KILLACTIVE}] = 1;
    const RECT second = placeOf(item(tabs));
    RECT tab;
    SendMessageA(item(tabs), TCM_GETITEMRECT, 1, reinterpret_cast<intptr_t>(&tab));
    // The tab's rectangle is relative to the tab control and the click needs screen coordinates: a
    // control at 10 with a tab from 40 to 80 is clicked at 10 + 60 = 70.
    const POINT middle{second.left + (tab.left + tab.right) / 2, second.top + (tab.top + tab.bottom) / 2};
    click(middle);
    serveMessages();
    EXPECT_EQ(SendMessageA(item(tabs), TCM_GETCURSEL, 0, 0), 0);
    // The answer 1 says that the page refused to be left; a change that goes through answers 0, as
    // in LoseAndGainPages.
    EXPECT_EQ(send(PSM_SETCURSEL, 1), 1);
    EXPECT_EQ(send(WM_COMMAND, apply), 0);
    answers[{1, PSN_KILLACTIVE}] = 2;   // only 1 refuses
    EXPECT_EQ(send(WM_COMMAND, apply), 1);
    answers.clear();
    heard.clear();
    click(middle);
    serveMessages();
    EXPECT_EQ(std::exchange(heard, {}), (Heard{"leave 1", "make 2", "show 2"}));
    EXPECT_EQ(KZPropSheet_PagesCreated(page()), 2);

    // The third page was never shown, so it has nothing to store.
    answers[{1, PSN_APPLY}] = 1;
    // Apply first asks the page in front whether it may be left, then stores the pages in order
    // and stops at the first refusal, so page 2 isn't asked to store.
    EXPECT_EQ(send(PSM_APPLY), 0);
    EXPECT_EQ(std::exchange(heard, {}), (Heard{"leave 2", "apply 1"}));
    answers.clear();
    EXPECT_EQ(send(PSM_APPLY), 1);
    EXPECT_EQ(std::exchange(heard, {}), (Heard{"leave 2", "apply 1", "apply 2"}));
    send(PSM_PRESSBUTTON, PSBTN_OK);
    EXPECT_EQ(heard, (Heard{"leave 2", "apply 1!", "apply 2!"}));
    EXPECT_FALSE(IsWindow(sheet));
}

TEST_F(PropertySheets, AreAsLargeAsTheirPagesNeed) {
    const auto unitsOf = [&](HWND dialog, int32_t width, int32_t height) {
        RECT size{0, 0, width, height};
        MapDialogRect(dialog, &size);
        return size;
    };
    const auto sizeOfPage = [&] { return placeOf(page()).movedBy(-placeOf(page()).left, -placeOf(page()).top); };
    open(0, {pageOf(1)});
    EXPECT_EQ(sizeOfPage(), unitsOf(sheet, 212, 60));
    const RECT withoutHelp[] = {placeOf(item(ok)), placeOf(item(cancel)), placeOf(item(apply))};
    EXPECT_EQ(item(help), 0u);
    DestroyWindow(sheet);

    open(0, {pageOf(1), pageOf(2, PSP_HASHELP)});
    // Page 2 makes the sheet grow before it is ever shown: page 1 now has 240 by 130 units instead
    // of 212 by 60.
    EXPECT_EQ(sizeOfPage(), unitsOf(sheet, 240, 130));
    EXPECT_FALSE(IsWindowEnabled(item(help)));   // the first page has none
    const RECT whole = placeOf(sheet), first = placeOf(item(ok)), last = placeOf(item(help));
    EXPECT_GT(first.top, placeOf(item(tabs)).bottom);
    EXPECT_LT(last.bottom, whole.bottom);
    // Without help the other three stand one place further to the right.
    EXPECT_NEAR(withoutHelp[1].left - withoutHelp[0].left, last.left - placeOf(item(apply)).left, 1);
    DestroyWindow(sheet);

    open(PSH_NOAPPLYNOW, {pageOf(1)});
    EXPECT_EQ(item(apply), 0u);
    EXPECT_EQ(placeOf(item(cancel)), withoutHelp[2]);
}

TEST_F(PropertySheets, AreUsedWithTheKeyboardAlone) {
    open(PSH_HASHELP, {pageOf(1), pageOf(2), pageOf(3)});
    // The number counts from 0, so this is the second page, and Ctrl+Tab goes from the first to
    // the third, whose dialog has field 30.
    send(SHTM_DISABLEPAGE, 1);
    const HWND first = page();
    // Also out of a field that keeps the Tab key for itself.
    static WNDPROC usual;
    // A window procedure has to be a plain function, so the lambda captures nothing and usual is
    // static.
    usual = reinterpret_cast<WNDPROC>(SetWindowLongA(
        GetFocus(), GWL_WNDPROC,
        reinterpret_cast<intptr_t>(+[](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message == WM_GETDLGCODE) return DLGC_WANTTAB;
            return CallWindowProcA(usual, window, message, word, value);
        })));
    const HWND field = GetFocus();
    pressWith(VK_CONTROL, VK_TAB);
    SetWindowLongA(field, GWL_WNDPROC, reinterpret_cast<intptr_t>(usual));
    EXPECT_EQ(GetFocus(), GetDlgItem(page(), 30));
    pressWith(VK_CONTROL, VK_TAB);
    EXPECT_EQ(page(), first);
    send(SHTM_ENABLEPAGE, 1);
    send(SHTM_HIDEPAGE, 2);
    // The second page can be reached again and the third is hidden, so two steps lead from 1 to 2
    // and back to 1.
    pressWith(VK_CONTROL, VK_TAB);
    pressWith(VK_CONTROL, VK_TAB);
    EXPECT_EQ(page(), first);

    // What is no key for the sheet is left to the caller.
    const auto isTaken = [&](uint32_t message, uintptr_t word) {
        const MSG event{.window = GetFocus(), .message = message, .word = word, .value = 0, .time = 0};
        return send(PSM_ISDIALOGMESSAGE, 0, reinterpret_cast<intptr_t>(&event));
    };
    EXPECT_EQ(isTaken(WM_MOUSEMOVE, 0), 0);
    EXPECT_EQ(isTaken(WM_CHAR, 'x'), 0);   // the field's
    // A key taken on its way down is taken once more on its way up; the second WM_KEYUP has no
    // such partner and is left.
    EXPECT_EQ(isTaken(WM_KEYDOWN, VK_TAB), 1);
    EXPECT_EQ(isTaken(WM_KEYUP, VK_TAB), 1);
    EXPECT_EQ(isTaken(WM_KEYUP, VK_TAB), 0);
    SetFocus(GetDlgItem(first, 10));

    // Through the page and the sheet's own buttons, and back.
    std::vector<int32_t> way;
    // Six stops, then round again; Apply and Help aren't among them. The eighth Tab goes from 11
    // to 12, the button that Return presses next.
    for (int32_t i = 0; i < 8; ++i) {
        way.push_back(GetDlgCtrlID(GetFocus()));
        press(VK_TAB);
    }
    EXPECT_EQ(way, (std::vector<int32_t>{10, 11, 12, ok, cancel, tabs, 10, 11}));
    heard.clear();
    press(VK_RETURN);   // a button of the page
    EXPECT_EQ(std::exchange(heard, {}), Heard{"more"});
    press(VK_F1);
    EXPECT_EQ(std::exchange(heard, {}), Heard{"help 1"});
    // Escape asks the page in front, and an answer of 1 keeps the sheet open. Once allowed, the
    // cancel resets all three pages, the hidden one included.
    answers[{1, PSN_QUERYCANCEL}] = 1;
    press(VK_ESCAPE);
    EXPECT_TRUE(IsWindow(sheet));
    answers.clear();
    heard.clear();
    press(VK_ESCAPE);
    EXPECT_EQ(heard, (Heard{"cancel 1", "reset 1!", "reset 2!", "reset 3!"}));
    EXPECT_FALSE(IsWindow(sheet));
}

TEST_F(PropertySheets, LoseAndGainPages) {
    open(0, {pageOf(1), pageOf(2)});
    const PROPSHEETPAGEA third = pageOf(3);
    PropSheetPage* const handle = KZCreatePropertySheetPage(&third);
    send(PSM_ADDPAGE, 0, reinterpret_cast<intptr_t>(handle));
    EXPECT_EQ(send(SHTM_PAGEINDEX, 0, reinterpret_cast<intptr_t>(handle)), 2);
    EXPECT_EQ(KZPSProc(sheet, SHTM_PAGEINDEX, 0, reinterpret_cast<intptr_t>(handle)), 2);
    EXPECT_EQ(send(SHTM_PAGEINDEX, 0, 1), 0);   // not one of its pages
    // The handle decides here and not the word: index 0 would have shown the first page.
    EXPECT_EQ(send(PSM_SETCURSEL, 0, reinterpret_cast<intptr_t>(handle)), 0);
    EXPECT_EQ(heard.back(), "show 3");
    send(PSM_SETCURSEL, 0);
    send(PSM_REMOVEPAGE, 0);
    EXPECT_EQ(heard.back(), "show 2");
    EXPECT_EQ(SendMessageA(item(tabs), TCM_GETITEMCOUNT, 0, 0), 2);
    EXPECT_EQ(SendMessageA(item(tabs), TCM_GETCURSEL, 0, 0), 0);
    EXPECT_TRUE(IsWindowVisible(page()));
    // No page has the index 7. The two calls after it remove the two pages left, and Help is then
    // pressed with no page to ask.
    send(PSM_REMOVEPAGE, 7);
    send(PSM_REMOVEPAGE, 0);
    send(PSM_REMOVEPAGE, 0);
    EXPECT_EQ(page(), 0u);
    send(PSM_PRESSBUTTON, PSBTN_HELP);
}

TEST_F(PropertySheets, LeadThroughAWizard) {
    open(PSH_WIZARD, {pageOf(1), pageOf(2), pageOf(3)});
    EXPECT_EQ(textOf(sheet), "General");
    EXPECT_FALSE(IsWindowVisible(item(tabs)));
    EXPECT_FALSE(IsWindowEnabled(item(back)));
    pressWith(VK_CONTROL, VK_TAB);   // no way around the steps
    EXPECT_EQ(textOf(sheet), "General");
    answers[{1, PSN_WIZNEXT}] = -1;
    send(PSM_PRESSBUTTON, PSBTN_NEXT);
    EXPECT_EQ(textOf(sheet), "General");
    answers.clear();
    // Return presses Next as long as there is a further page; on the last one Finish takes its
    // place.
    press(VK_RETURN);
    EXPECT_EQ(textOf(sheet), "Details");
    send(PSM_PRESSBUTTON, PSBTN_NEXT);
    EXPECT_FALSE(IsWindowVisible(item(next)));
    EXPECT_TRUE(IsWindowVisible(item(finish)));
    send(PSM_PRESSBUTTON, PSBTN_BACK);
    EXPECT_TRUE(IsWindowVisible(item(next)));
    // Only Back is named, so Next is disabled; PSM_SETCURSEL reaches the last page all the same.
    send(PSM_SETWIZBUTTONS, 0, PSWIZB_BACK);
    EXPECT_FALSE(IsWindowEnabled(item(next)));
    send(PSM_SETCURSEL, 2);
    heard.clear();
    press(VK_RETURN);
    EXPECT_EQ(heard, Heard{"finish 3"});
    EXPECT_FALSE(IsWindow(sheet));
}

// Somebody types on as one comes that he hasn't asked for, and then looks and presses OK.
TEST_F(PropertySheets, TakeNoKeysThatWereMeantElsewhere) {
    PROPSHEETPAGEA description = pageOf(1);
    PROPSHEETHEADERA header;
    header.flags = PSH_PROPSHEETPAGE;
    header.pageCount = 1;
    header.descriptions = &description;
    // The first tick types Escape, later ones press OK. If the sheet had obeyed Escape, the result
    // would be 0 and not 1.
    const uint32_t typing = SetTimer(0, 0, 20, [](HWND, uint32_t, uint32_t, uint32_t) {
        static bool hasTyped;
        if (std::exchange(hasTyped, true))
            PostMessageA(GetActiveWindow(), PSM_PRESSBUTTON, PSBTN_OK, 0);
        else
            typeKey(VK_ESCAPE);
    });
    const platform::Unprompted timer(true);
    EXPECT_EQ(KZPropertySheet(&header), 1);
    KillTimer(0, typing);
}

// Until the person has finished, the program stands in the call, and its window can't be used.
TEST_F(PropertySheets, ReturnWhatThePersonDid) {
    const WNDCLASSA plain{.name = "owner", .procedure = DefWindowProcA};
    RegisterClassA(&plain);
    const HWND owner = CreateWindowExA(0, "owner", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    const PROPSHEETPAGEA description = pageOf(1);
    // Runs one modal sheet to its end. The button is posted and not sent, because PSN_SETACTIVE
    // comes while the sheet is still being opened; before is sent, so that it takes effect ahead
    // of the press.
    const auto run = [&](int32_t button, uint32_t before = 0) {
        react = [=](HWND page, int32_t code) {
            if (code == PSN_HELP) DestroyWindow(GetParent(page));
            if (code != PSN_SETACTIVE) return;
            if (before) SendMessageA(GetParent(page), before, 0, 0);
            PostMessageA(GetParent(page), PSM_PRESSBUTTON, static_cast<uintptr_t>(button), 0);
        };
        PropSheetPage* const page = KZCreatePropertySheetPage(&description);
        PROPSHEETHEADERA header;
        header.owner = owner;
        header.pageCount = 1;
        header.pages = &page;
        const intptr_t result = KZPropertySheet(&header);
        EXPECT_TRUE(IsWindowEnabled(owner));
        return result;
    };
    EXPECT_EQ(run(PSBTN_OK), 1);
    EXPECT_EQ(run(PSBTN_CANCEL), 0);
    EXPECT_EQ(run(PSBTN_OK, PSM_REBOOTSYSTEM), 3);
    EXPECT_EQ(run(PSBTN_HELP), 1);   // the page ends the sheet

    // A quit message that comes during the call ends the sheet with 0 and must still reach the
    // loop of the program, where GetMessageA answers 0 and gives the code 5.
    react = [](HWND, int32_t) { PostQuitMessage(5); };
    PROPSHEETHEADERA header;
    header.flags = PSH_PROPSHEETPAGE;
    header.owner = owner;
    header.pageCount = 1;
    header.descriptions = &description;
    EXPECT_EQ(KZPropertySheet(&header), 0);
    MSG message;
    EXPECT_EQ(GetMessageA(&message, 0, 0, 0), 0);
    EXPECT_EQ(message.word, 5u);

    // Both records name their own size, and a wrong one is refused: -1 for the sheet, nullptr for
    // a page.
    header.size = 36;
    EXPECT_EQ(KZPropertySheet(&header), -1);
    PROPSHEETPAGEA wrong = pageOf(1);
    wrong.size = 36;
    EXPECT_EQ(KZCreatePropertySheetPage(&wrong), nullptr);
    DestroyWindow(owner);
}

}   // namespace
