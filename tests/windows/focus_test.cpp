// The active window, the focus, and who gets them when windows go.

#include <thread>

#include "platform/thread.h"
#include "window_fixture.h"

namespace {

constexpr char aside[] = "NCPAINT ERASEBKGND PAINT WINDOWPOSCHANGING WINDOWPOSCHANGED SHOWWINDOW";

struct Focus : WindowTest {
    Focus() {
        first = makeTop('a');
        second = makeTop('b');
        field = make('f', first, WS_CHILD | WS_VISIBLE);
        other = make('o', first, WS_CHILD | WS_VISIBLE);
    }
    std::string now() { return nameOf(GetActiveWindow()) + nameOf(GetFocus()); }

    HWND first, second, field, other;
};

TEST_F(Focus, GoesWithTheActivationAndComesBackToTheSameChild) {
    EXPECT_EQ(now(), "bb");
    EXPECT_EQ(messagesWhile([&] { EXPECT_EQ(SetFocus(field), second); }, aside),
              "b:NCACTIVATE b:ACTIVATE a:NCACTIVATE a:ACTIVATE b:KILLFOCUS f:SETFOCUS");
    EXPECT_EQ(messagesWhile([&] { SetFocus(other); }, aside), "f:KILLFOCUS o:SETFOCUS");
    SetActiveWindow(second);
    EXPECT_EQ(now(), "bb");
    EXPECT_EQ(messagesWhile([&] { SetForegroundWindow(first); }, aside),
              "b:NCACTIVATE b:ACTIVATE a:NCACTIVATE a:ACTIVATE b:KILLFOCUS o:SETFOCUS");
    EXPECT_EQ(GetForegroundWindow(), first);
}

TEST_F(Focus, AProcedureMayChangeItAgain) {
    SetFocus(field);
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_KILLFOCUS && window == field) SetFocus(field);   // refuses to let it go
        return DefWindowProcA(window, message, word, value);
    };
    SetFocus(other);
    EXPECT_EQ(now(), "af");
}

TEST_F(Focus, AWindowMayKeepTheActivationUntilItGoes) {
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        const intptr_t answer = DefWindowProcA(window, message, word, value);
        return message == WM_NCACTIVATE && window == second && !word ? 0 : answer;
    };
    EXPECT_EQ(SetFocus(field), 0u);
    EXPECT_EQ(now(), "bb");
    DestroyWindow(second);
    EXPECT_EQ(now(), "af");   // as was wished for
}

TEST_F(Focus, LeavesWhatIsDisabledHiddenOrGone) {
    const HWND inner = make('i', other, WS_CHILD | WS_VISIBLE);
    SetFocus(inner);
    ShowWindow(other, SW_HIDE);
    EXPECT_EQ(now(), "aa");
    SetFocus(field);
    EnableWindow(field, 0);
    EXPECT_EQ(now(), "a-");
    EXPECT_EQ(SetFocus(field), 0u);
    EXPECT_EQ(now(), "a-");
    EnableWindow(field, 1);

    // A window that took no keys for a while, as during a long report.
    SetFocus(field);
    EnableWindow(first, 0);
    EXPECT_EQ(now(), "a-");
    EnableWindow(first, 1);
    EXPECT_EQ(now(), "af");

    // A dialog gives the activation back to its owner, also when other windows lie in front of that.
    SetFocus(first);
    const HWND dialog = makeTop('d', {0, 0, 50, 50}, first);
    EnableWindow(first, 0);
    EXPECT_EQ(now(), "dd");
    EnableWindow(first, 1);
    DestroyWindow(dialog);
    EXPECT_EQ(now(), "aa");
    DestroyWindow(first);
    EXPECT_EQ(now(), "bb");
    DestroyWindow(second);
    EXPECT_EQ(now(), "--");
    EXPECT_EQ(GetForegroundWindow(), 0u);
}

// A palette lies in front of the window that owns it, wherever the person works.
TEST_F(Focus, ComesBackToWhereThePersonWasAmongOwnedWindows) {
    const HWND palette = makeTop('p', {0, 0, 50, 50}, first);
    for (const HWND place : {first, palette, first}) {
        SetActiveWindow(place);
        DestroyWindow(makeTop('c'));
        EXPECT_EQ(GetActiveWindow(), place);
    }
    SetActiveWindow(second);
    ShowWindow(first, SW_HIDE);
    DestroyWindow(second);
    EXPECT_EQ(now(), "pp");
}

// Typed on while the second one opened.
TEST_F(Focus, KeysThatWaitForTwoWindowsLeaveItWhileOtherMessagesAreLookedFor) {
    for (const HWND each : {first, second}) {
        SetForegroundWindow(each);
        testing_platform::typeKey('X');
    }
    MSG message;
    const auto look = [&] {
        for (const uint32_t wanted : {WM_USER, WM_CHAR})
            EXPECT_FALSE(PeekMessageA(&message, 0, wanted, wanted, PM_REMOVE));
    };
    EXPECT_EQ(messagesWhile(look, aside), "");
    EXPECT_EQ(now(), "bb");
}

TEST_F(Focus, StaysWithTheOwnerOfADropDown) {
    SetFocus(field);
    const HWND list = make('l', first, WS_CHILD | WS_VISIBLE, {0, 0, 40, 200});
    SetParent(list, 0);   // over the edge of its window
    EXPECT_EQ(GetWindow(list, GW_HWNDNEXT), first);
    SetWindowPos(list, HWND_TOP, 600, 400, 0, 0, SWP_NOSIZE);
    EXPECT_EQ(SetFocus(list), 0u);
    std::string got = messagesWhile(
        [&] {
            testing_platform::click({610, 410});
            testing_platform::serveMessages();
        },
        aside);
    EXPECT_EQ(got, "l:NCHITTEST l:SETCURSOR l:LBUTTONDOWN l:NCHITTEST l:SETCURSOR l:LBUTTONUP");
    EXPECT_EQ(now(), "af");
}

TEST_F(Focus, AChildOfAnotherThreadGetsWhatIsItsOwn) {
    std::atomic<HWND> child = 0;
    std::atomic<bool> ends = false;
    std::atomic<char> written = 0;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (window == child && message == WM_LBUTTONDOWN) SetFocus(window);
        if (window == child && message == WM_CHAR) written = static_cast<char>(word);
        return DefWindowProcA(window, message, word, value);
    };
    std::thread other([&] {
        child = make('c', first, WS_CHILD | WS_VISIBLE, {120, 0, 200, 100});
        for (MSG message; !ends; sched_yield())
            if (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) TranslateMessage(&message), DispatchMessageA(&message);
    });
    while (!child) testing_platform::serveMessages();   // its parents are told of it
    SetWindowPos(first, 0, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    testing_platform::click({250, 150});
    const auto serveUntil = [&](const auto& isDone) {
        for (int i = 0; i < 1000 && !isDone(); ++i, Sleep(1)) testing_platform::serveMessages();
    };
    serveUntil([&] { return static_cast<HWND>(SendMessageA(child, WM_USER, 0, 0)) == 0 && GetFocus() == 0; });
    testing_platform::typeText("x");
    serveUntil([&] { return SendMessageA(child, WM_USER, 0, 0) == 0 && written != 0; });
    EXPECT_EQ(written, 'x');
    EXPECT_EQ(now(), "a-");
    ends = true;
    other.join();
}

TEST_F(Focus, MovesBetweenThreads) {
    SetFocus(field);
    std::thread([&] {
        const HWND theirs = makeTop('t');
        EXPECT_EQ(GetForegroundWindow(), theirs);
        EXPECT_EQ(GetFocus(), theirs);
        EXPECT_EQ(SetFocus(field), 0u);
        DestroyWindow(theirs);
    }).join();
    EXPECT_EQ(now(), "af");   // until the thread asks for messages
    EXPECT_EQ(messagesWhile(testing_platform::serveMessages, aside),
              "a:NCACTIVATE a:ACTIVATE a:ACTIVATEAPP b:ACTIVATEAPP f:KILLFOCUS");
    EXPECT_EQ(now(), "--");
}

}   // namespace
