// From hands to messages: who gets the mouse and the keys, and what they find in them.

#include <unistd.h>

#include <ctime>
#include <thread>

#include "platform/testing.h"
#include "platform/text.h"
#include "platform/thread.h"
#include "toolkit/messages/message_queue.h"
#include "window_fixture.h"

namespace {

using namespace testing_platform;

// Puts windows named by one letter under simulated mouse and keyboard input and compares the log
// of messages they receive, written like "l:KEYDOWN", with an expected text. Input waits in a
// queue until messages are served, and several tests change windows, capture or the clock in
// between to see which state counts. Time is simulated and moves only when a test says so. Where a
// test needs other answers than the default ones, it puts its own procedure into the fixture's
// hook. The names here are those left out of the log.
constexpr char aside[] = "NCPAINT ERASEBKGND PAINT NCHITTEST SETCURSOR";

struct Input : WindowTest {
    // The clock starts at 1000, which message times are compared with later. The children lie side
    // by side at the top of their parent; the right one has the class that asks for double clicks.
    Input() {
        setTicks(1000);
        top = makeTop('t', {100, 100, 400, 300});
        left = make('l', top, WS_CHILD | WS_VISIBLE, {0, 0, 100, 100});
        right = make('r', top, WS_CHILD | WS_VISIBLE, {100, 0, 200, 100}, "double");
    }
    // Serving belongs to the logged stretch, since input reaches the windows only then.
    std::string served(const std::function<void()>& act) {
        return messagesWhile(
            [&] {
                act();
                serveMessages();
            },
            aside);
    }
    // Screen points: the parent begins at 100, 100, so 150, 150 is 50, 50 in the left child, and
    // 350, 250 lies beside both children.
    static constexpr POINT in_left{150, 150}, in_right{250, 150}, in_top{350, 250};

    HWND top, left, right;
};

TEST_F(Input, TheMouseGoesToTheWindowUnderItOrToTheOneThatHasIt) {
    EXPECT_EQ(served([] { moveMouse(in_left); }), "l:MOUSEMOVE");
    EXPECT_EQ(served([] { click(in_top); }), "t:MOUSEACTIVATE t:LBUTTONDOWN t:LBUTTONUP");
    // The parent hears of the press first. The default handling of the activation question and of
    // the context menu passes both on from the child to its parent.
    EXPECT_EQ(served([] { click(in_left, 3); }),
              "t:PARENTNOTIFY l:MOUSEACTIVATE t:MOUSEACTIVATE l:RBUTTONDOWN l:RBUTTONUP l:CONTEXTMENU t:CONTEXTMENU");
    SetCapture(right);
    // Under capture the press goes to the holder although the mouse is over the other child, and
    // nobody is asked about activation.
    EXPECT_EQ(served([] { click(in_left); }), "r:LBUTTONDOWN r:LBUTTONUP");
    EXPECT_EQ(messagesWhile([] { ReleaseCapture(); }), "r:CAPTURECHANGED");
    EnableWindow(left, 0);
    // A disabled child lets its parent have the mouse; with the parent disabled too, the click
    // below reaches nobody.
    EXPECT_EQ(served([] { moveMouse(in_left); }), "t:MOUSEMOVE");
    EnableWindow(top, 0);
    EXPECT_EQ(served([] { click(in_top); }), "");
}

// A list over them has closed by then.
TEST_F(Input, APressThatHasWaitedGoesToTheWindowUnderItNow) {
    for (const bool isGone : {false, true}) {
        const HWND list = makeTop('p', {120, 120, 200, 200});
        const std::string got = served([&] {
            // The click is made while the list covers the left child, but the list goes before the
            // click is served. Closing it logs messages of its own, so only the end of the text is
            // compared.
            click(in_left);
            isGone ? DestroyWindow(list) : ShowWindow(list, SW_HIDE);
        });
        EXPECT_TRUE(got.ends_with("l:LBUTTONDOWN l:LBUTTONUP")) << isGone << ": " << got;
    }
}

// What the display hears only then is for the windows that are there.
TEST_F(Input, WhoTypesAndClicksWhileAWindowClosesGoesOnInTheNext) {
    SetFocus(right);
    const HWND dialog = makeTop('d', {120, 120, 200, 200});
    SetFocus(dialog);
    DestroyWindow(dialog);
    auto& desk = platform::presenting::desk();
    EXPECT_EQ(served([&] {
                  // The press names the window that is already destroyed, and the release names
                  // none. Both have to reach the child that had the focus before the dialog.
                  desk.key(dialog, 'A', "a", 0, true);
                  desk.key(0, 'A', "", 0, false);
              }),
              "r:KEYDOWN r:CHAR r:KEYUP");
    const std::string got = served([&] {
        // 30, 30 in the dialog at 120, 120 is 150, 150 on the screen, and the left child lies
        // there now.
        desk.mouse(dialog, {{30, 30}, in_left, dialog}, 1, true, 0);
        desk.mouse(0, {{30, 30}, in_left, 0}, 1, false, platform::presenting::left_held);
    });
    EXPECT_TRUE(got.ends_with("l:LBUTTONDOWN l:LBUTTONUP")) << got;
}

TEST_F(Input, DoubleClicksComeOnlyWhereTheyAreAskedFor) {
    struct Case {
        const char* what;
        POINT second;
        uint32_t later;
        const char* expected;
    };
    // A second press counts as double only in a class that asks for it, soon enough and near
    // enough: 600 later is too slow, and 6 pixels aside is too far.
    const Case cases[] = {{"other class", in_left, 100, "l:LBUTTONDOWN l:LBUTTONUP l:LBUTTONDOWN l:LBUTTONUP"},
                          {"quick", in_right, 100, "r:LBUTTONDOWN r:LBUTTONUP r:LBUTTONDBLCLK r:LBUTTONUP"},
                          {"slow", in_right, 600, "r:LBUTTONDOWN r:LBUTTONUP r:LBUTTONDOWN r:LBUTTONUP"},
                          {"apart", {256, 150}, 100, "r:LBUTTONDOWN r:LBUTTONUP r:LBUTTONDOWN r:LBUTTONUP"}};
    for (const Case& each : cases) {
        // Keeps the last click of one case from pairing with the first of the next.
        advanceClock(10000);
        const std::string got = messagesWhile(
            [&] {
                // The first click goes to the middle of whichever child the second is meant for,
                // so "apart" clicks at 250 and then at 256.
                click(each.second.x < 200 ? in_left : in_right);
                serveMessages();
                advanceClock(each.later);
                click(each.second);
                serveMessages();
            },
            std::string(aside) + " PARENTNOTIFY MOUSEACTIVATE");
        EXPECT_EQ(got, each.expected) << each.what;
    }
    advanceClock(10000);
    // Finds where the first DBLCLK stands in the log. It has to follow one full press and release,
    // so the expected position is the length of the text up to that word.
    EXPECT_EQ(served([] {
                  for (int i = 0; i < 3; ++i) pressButton(in_right), releaseButton(in_right);
              }).find("DBLCLK"),
              std::string("t:PARENTNOTIFY r:MOUSEACTIVATE t:MOUSEACTIVATE r:LBUTTONDOWN r:LBUTTONUP t:PARENTNOTIFY "
                          "r:MOUSEACTIVATE t:MOUSEACTIVATE r:LBUTTON")
                  .size());   // the second of three
}

TEST_F(Input, WhoDoubleClicksOnWhatClosesOrOpensAWindowPressesNothingInTheOther) {
    HWND dialog = 0;
    std::string pressed;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message == WM_LBUTTONUP) pressed += '.';
        if (message == WM_LBUTTONDOWN) {
            pressed += nameOf(window);
            if (dialog)
                DestroyWindow(std::exchange(dialog, 0));
            else
                dialog = makeTop('d', {120, 120, 200, 200});
        }
        return DefWindowProcA(window, message, word, value);
    };
    // Who clicks quickly through several boxes loses none of the clicks.
    for (const auto& [later, expected] : {std::pair{100, "l.d."}, std::pair{400, "l.d.l."}}) {
        pressed.clear();
        for (int i = 0; i < 3; ++i) {
            advanceClock(later);
            click(in_left);
            serveMessages();
        }
        EXPECT_EQ(pressed, expected) << later;
        // After an odd number of delivered presses the dialog is still open and would cover the
        // child in the next round.
        if (dialog) DestroyWindow(std::exchange(dialog, 0));
        advanceClock(10000);
    }
}

TEST_F(Input, AnswersDecideWhatAPressDoes) {
    const HWND back = makeTop('b', {500, 100, 600, 200});
    intptr_t answer = 0;
    int presses = 0;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message == WM_MOUSEACTIVATE) return answer;
        // HTTRANSPARENT hands the press on to the window beneath, here the parent, so presses are
        // counted there.
        if (message == WM_NCHITTEST && window == left) return HTTRANSPARENT;
        presses += message == WM_LBUTTONDOWN && window == top;
        return DefWindowProcA(window, message, word, value);
    };
    struct Case {
        intptr_t answer;
        bool activates, arrives;
    };
    for (const auto& [given, activates, arrives] :
         {Case{MA_ACTIVATE, true, true}, Case{MA_ACTIVATEANDEAT, true, false}, Case{MA_NOACTIVATE, false, true},
          Case{MA_NOACTIVATEANDEAT, false, false}}) {
        // Another window has to be active before the press, or activation by it could not be seen.
        SetActiveWindow(back);
        answer = given;
        presses = 0;
        click(in_left);   // lets the mouse through to the parent
        serveMessages();
        EXPECT_EQ(GetActiveWindow() == top, activates) << given;
        // The bool compares as 0 or 1, so a press that arrives must do so exactly once.
        EXPECT_EQ(presses, arrives) << given;
    }
}

TEST_F(Input, MessagesTellPlaceKeysAndTime) {
    MSG message;
    pressKey(VK_CONTROL);
    pressButton({160, 140});
    advanceClock(50);
    moveMouse({90, 155});   // outside; the mouse stays with its window while a button is held
    // The press, the later move and the new capture come before anything is read; the messages
    // still have to tell what held when they arose.
    SetCapture(left);
    // The filter takes the press out from behind the key that came before it.
    ASSERT_EQ(PeekMessageA(&message, 0, WM_LBUTTONDOWN, WM_LBUTTONDOWN, PM_REMOVE), 1);
    EXPECT_EQ(message.word, MK_LBUTTON | MK_CONTROL);
    // Client coordinates: 160 - 100 and 140 - 100. GetMessagePos below gives the screen point.
    EXPECT_EQ(platform::pointOf(message.value), (POINT{60, 40}));
    EXPECT_EQ(GetMessagePos(), platform::halves(160, 140));
    // The time of the press, though the clock stands at 1050 by now.
    EXPECT_EQ(GetMessageTime(), 1000);
    POINT now;
    GetCursorPos(&now);
    EXPECT_EQ(now, (POINT{90, 155}));
    ASSERT_EQ(PeekMessageA(&message, 0, WM_MOUSEFIRST, WM_MOUSELAST, 0), 1);
    EXPECT_EQ(message.message, WM_MOUSEMOVE);
    // The mouse is left of the child, so its x is negative: 90 - 100 = -10.
    EXPECT_EQ(platform::pointOf(message.value), (POINT{-10, 55}));
    ASSERT_EQ(PeekMessageA(&message, 0, 0, 0, PM_REMOVE), 1);   // the key is still there, and first
    EXPECT_EQ(message.message, WM_KEYDOWN);
    releaseButton({0, 0});
    releaseKey(VK_CONTROL);
    ReleaseCapture();
    serveMessages();

    turnWheel(in_right, -2);
    ASSERT_EQ(GetMessageA(&message, 0, 0, 0), 1);
    EXPECT_EQ(message.window, right);
    // The turn is in the upper half of the word and has a sign, so it is read as 16 bits: two
    // notches back are -240. The place with it is in screen coordinates, unlike that of a press.
    EXPECT_EQ(static_cast<int16_t>(platform::highHalf(static_cast<intptr_t>(message.word))), -2 * WHEEL_DELTA);
    EXPECT_EQ(platform::pointOf(message.value), in_right);
}

// It would cost as much as a program that works, as long as a question is open.
TEST_F(Input, WaitsBesideAKeyThatWaitsForItsWindow) {
    typeKey('A');
    platform::InputEvent key{};
    // Walks along the queued input by serial number as far as the release of the key, whose event
    // is then used as a pattern for the returned one.
    while (platform::inputAfter(key.serial, &key) && !(key.kind == platform::InputEvent::key && !key.down))
        ;
    key.window = top;
    // Another window becomes active, so the key returned for the first one has to wait.
    SetActiveWindow(makeTop('b', {0, 0, 10, 10}));
    key.isReturned = true;
    ++key.serial;   // right behind the last one
    platform::returnInput(key);
    serveMessages();
    // The key has survived the serving. Without this the wait below would prove nothing.
    ASSERT_TRUE(platform::inputAfter(0, &key));
    // The thread's number is fetched while the capture is made, that is, in the waiting thread.
    // Fetched inside, it would name the new thread and the message would go astray.
    std::thread other([thread = GetCurrentThreadId()] {
        usleep(200'000);
        PostThreadMessageA(thread, WM_USER, 0, 0);
    });
    const clock_t before = clock();
    MSG message;
    GetMessageA(&message, 0, 0, 0);
    // clock() counts processor time, not time passed. Sleeping through the 200 milliseconds costs
    // next to none, while asking over and over would use far more than the tenth of a second
    // allowed.
    EXPECT_LT(clock() - before, CLOCKS_PER_SEC / 10);
    other.join();
    releaseKey('A');
}

TEST_F(Input, KeysMakeCharactersForTheFocus) {
    std::string written;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        char character[4];
        if (message == WM_CHAR && window == left)
            written.append(character, platform::putCharacter(character, static_cast<uint32_t>(word)));
        if (message == WM_SYSCHAR) written += "(" + std::string(1, static_cast<char>(word)) + ")";
        if (message == WM_SYSCOMMAND) written += "[" + std::to_string(word) + "]";
        // System commands are noted but not carried out, so no menu loop starts and takes the keys
        // that follow.
        return message == WM_SYSCOMMAND ? 0 : DefWindowProcA(window, message, word, value);
    };
    SetFocus(left);
    typeText("a\u00FC\u20AC\n");
    pressKey(VK_CONTROL);
    typeKey('C');
    releaseKey(VK_CONTROL);
    serveMessages();
    // Enter arrives as a carriage return, and Ctrl+C as the control character 3.
    EXPECT_EQ(written, "aü€\r\x03");

    written.clear();
    typeKey(VK_MENU);
    serveMessages();
    // 61696 is 0xF100, SC_KEYMENU.
    EXPECT_EQ(written, "[61696]");   // the menu bar
    written.clear();
    pressKey(VK_MENU);
    typeText("f");
    releaseKey(VK_MENU);
    serveMessages();
    // Alt with a letter asks for the menu once, by the letter; the release of Alt adds no second
    // request.
    EXPECT_EQ(written, "(f)[61696]");

    written.clear();   // a field that takes Alt+Down opens its list, and the menu bar would close it
    // A copy, since the new procedure replaces the hook and still has to call the old one.
    const auto usual = own;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        return message == WM_SYSKEYDOWN && word == VK_DOWN ? 0 : usual(window, message, word, value);
    };
    pressKey(VK_MENU);
    typeKey(VK_DOWN);
    releaseKey(VK_MENU);
    serveMessages();
    EXPECT_EQ(written, "");
}

TEST_F(Input, AHeldKeyStopsWithItsReleaseWhereThePersonIsFasterThanTheProgram) {
    SetFocus(left);
    // Three presses of an arrow key are waiting when its release is already there, so they shrink
    // to one. The separate stroke behind it is kept.
    EXPECT_EQ(served([] {
                  for (int32_t i = 0; i < 3; ++i) pressKey(VK_DOWN);
                  releaseKey(VK_DOWN);
                  typeKey(VK_DOWN);
              }),
              "l:KEYDOWN l:KEYUP l:KEYDOWN l:KEYUP");
    // Keys that write are not shortened: three presses stay three characters.
    EXPECT_EQ(served([] {
                  for (int32_t i = 0; i < 3; ++i) pressKey('A', "a");
                  releaseKey('A');
              }),
              "l:KEYDOWN l:CHAR l:KEYDOWN l:CHAR l:KEYDOWN l:CHAR l:KEYUP");
}

// Or a timer that asks for long each time would leave nobody the time to type.
TEST_F(Input, WaitsForTheEndOfAScriptAndThenComesBeforeTimers) {
    SetFocus(left);
    serveMessages();
    SetTimer(left, 1, 100, nullptr);
    // The timer, set at 1000 for every 100, is long due. Keys, a posted message and the timer are
    // now waiting together.
    setTicks(2000);
    typeKey(VK_DOWN);
    PostMessageA(right, WM_NULL, 0, 0);
    MSG message;
    EXPECT_TRUE(platform::takeMessageInTime(&message, 0, 0, 0));
    EXPECT_EQ(message.message, WM_NULL);
    // Keys and timer are still waiting, yet this call returns neither. Ordinary serving then
    // brings the keys before the timer.
    EXPECT_FALSE(platform::takeMessageInTime(&message, 0, 0, 0));
    EXPECT_EQ(served([] {}), "l:KEYDOWN l:KEYUP l:TIMER");
}

TEST_F(Input, SomeKeysAskForHelpAndMenus) {
    SetFocus(left);
    // Help is asked for on the press and the context menu on the release; the default handling
    // passes both up to the parent.
    EXPECT_EQ(served([] { typeKey(VK_F1); }), "l:KEYDOWN l:HELP t:HELP l:KEYUP");
    EXPECT_EQ(served([] { typeKey(VK_APPS); }), "l:KEYDOWN l:KEYUP l:CONTEXTMENU t:CONTEXTMENU");
}

TEST_F(Input, KeyStateIsThatOfTheLastMessageAndCanBeChanged) {
    pressKey(VK_SHIFT);
    // The top bit, which makes the value negative, is set only when the key's message has been
    // taken.
    EXPECT_GE(GetKeyState(VK_SHIFT), 0);
    serveMessages();
    EXPECT_LT(GetKeyState(VK_SHIFT), 0);
    uint8_t keys[256];
    GetKeyboardState(keys);
    EXPECT_EQ(keys[VK_SHIFT], 0x80);
    keys[VK_SHIFT] = 0;
    SetKeyboardState(keys);
    typeText("x");
    serveMessages();
    EXPECT_GE(GetKeyState(VK_SHIFT), 0);   // until the key itself says something new
    typeKey(VK_CAPITAL);
    serveMessages();
    // Only the toggle bit is left: Caps Lock is on but no longer held.
    EXPECT_EQ(GetKeyState(VK_CAPITAL), 1);
    releaseKey(VK_SHIFT);
    pressButton(in_top);
    serveMessages();
    EXPECT_LT(GetKeyState(VK_LBUTTON), 0);
    EnableWindow(top, 0);   // as by a box that the press has opened
    releaseButton(in_top);
    serveMessages();
    // The release goes to no window, since the only one under the mouse is disabled, but the
    // button must not seem held from then on.
    EXPECT_GE(GetKeyState(VK_LBUTTON), 0);
}

}   // namespace
