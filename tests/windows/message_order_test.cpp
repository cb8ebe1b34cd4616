// Which messages windows get, and in which order, when they begin, change and end.

#include <thread>

#include "platform/wait.h"
#include "window_fixture.h"

namespace {

// Compares the messages that windows receive with fixed lists, written as text in which a window's
// letter stands before each message. messagesWhile runs a call and gives that text back; the
// messages named in its second argument, such as these, are in no expected list. Tests that answer
// messages themselves assign a function to own, which hands the rest to DefWindowProcA. Windows
// keep their state from one call to the next within a test, so the order of the calls is part of
// what is expected.
constexpr char painting[] = "NCPAINT ERASEBKGND PAINT";

struct MessageOrder : WindowTest {};

TEST_F(MessageOrder, CreationTellsAllBeforeItReturns) {
    const HWND top = make('t', 0, WS_OVERLAPPEDWINDOW);
    EXPECT_EQ(messagesWhile([&] { make('c', top, WS_CHILD | WS_VISIBLE); }, painting),
              "c:NCCREATE c:NCCALCSIZE c:CREATE c:SIZE c:MOVE t:PARENTNOTIFY c:SHOWWINDOW");
    EXPECT_EQ(messagesWhile([&] { make('o', 0, WS_OVERLAPPEDWINDOW); }, painting),
              "o:GETMINMAXINFO o:NCCREATE o:NCCALCSIZE o:CREATE o:SIZE o:MOVE");
    // The windows of both calls above must still be open: they hear ACTIVATEAPP after p does, the
    // newer one first.
    EXPECT_EQ(messagesWhile([&] { makeTop('p'); }, painting),
              "p:NCCREATE p:NCCALCSIZE p:CREATE p:SIZE p:MOVE p:SHOWWINDOW p:WINDOWPOSCHANGING p:WINDOWPOSCHANGING "
              "p:ACTIVATEAPP o:ACTIVATEAPP t:ACTIVATEAPP p:NCACTIVATE p:ACTIVATE p:SETFOCUS p:WINDOWPOSCHANGED");
}

TEST_F(MessageOrder, EveryCallTellsWhatItChanges) {
    const HWND top = makeTop('t', {100, 100, 400, 300});
    // The numbers are edges, so the child is 50 wide and 30 high. The first case below passes 50
    // and 30 again and therefore gets no SIZE.
    const HWND child = make('c', top, WS_CHILD | WS_VISIBLE, {10, 10, 60, 40});
    const HWND below = make('b', top, WS_CHILD | WS_VISIBLE, {10, 10, 60, 40});
    struct Case {
        const char* what;
        std::function<void()> run;
        const char* expected;
    };
    // Each case starts from what the one before has left: the first moves the left edge to 20, the
    // second widens to 70, the third undoes both, and the fourth repeats the third and so changes
    // nothing. The last one ends all three windows.
    const Case cases[] = {
        {"moved", [&] { MoveWindow(child, 20, 10, 50, 30, 1); }, "c:WINDOWPOSCHANGING c:WINDOWPOSCHANGED c:MOVE"},
        {"sized", [&] { MoveWindow(child, 20, 10, 70, 30, 1); },
         "c:WINDOWPOSCHANGING c:NCCALCSIZE c:WINDOWPOSCHANGED c:SIZE"},
        {"both", [&] { MoveWindow(child, 10, 10, 50, 30, 1); },
         "c:WINDOWPOSCHANGING c:NCCALCSIZE c:WINDOWPOSCHANGED c:MOVE c:SIZE"},
        {"nothing new", [&] { MoveWindow(child, 10, 10, 50, 30, 1); }, "c:WINDOWPOSCHANGING"},
        {"to the front", [&] { SetWindowPos(below, HWND_TOP, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOACTIVATE); },
         "b:WINDOWPOSCHANGING b:WINDOWPOSCHANGED"},
        {"hidden", [&] { ShowWindow(child, SW_HIDE); }, "c:SHOWWINDOW c:WINDOWPOSCHANGING c:WINDOWPOSCHANGED"},
        {"hidden again", [&] { ShowWindow(child, SW_HIDE); }, ""},
        {"shown", [&] { ShowWindow(child, SW_SHOW); }, "c:SHOWWINDOW c:WINDOWPOSCHANGING c:WINDOWPOSCHANGED"},
        {"a border", [&] { SetWindowLongA(child, GWL_STYLE, WS_CHILD | WS_VISIBLE | WS_BORDER); },
         "c:STYLECHANGING c:STYLECHANGED"},
        {"its frame",
         [&] {
             // The border of the case before takes up room only from here on. The window itself
             // neither moves nor grows, but its client area does both, hence MOVE and SIZE.
             SetWindowPos(child, 0, 0, 0, 0, 0,
                          SWP_FRAMECHANGED | SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
         },
         "c:WINDOWPOSCHANGING c:NCCALCSIZE c:WINDOWPOSCHANGED c:MOVE c:SIZE"},
        {"disabled", [&] { EnableWindow(child, 0); }, "c:CANCELMODE c:ENABLE"},
        {"text", [&] { SetWindowTextA(child, "new"); }, "c:SETTEXT"},
        {"destroyed", [&] { DestroyWindow(top); },
         "t:WINDOWPOSCHANGING t:WINDOWPOSCHANGED t:NCACTIVATE t:ACTIVATE t:ACTIVATEAPP t:KILLFOCUS t:DESTROY b:DESTROY "
         "c:DESTROY b:NCDESTROY c:NCDESTROY t:NCDESTROY"},
    };
    for (const Case& each : cases) EXPECT_EQ(messagesWhile(each.run, painting), each.expected) << each.what;
}

TEST_F(MessageOrder, PaintingComesLastAndEndsAWait) {
    const HWND top = makeTop('t');
    testing_platform::serveMessages();
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, 0), WAIT_TIMEOUT);
    InvalidateRect(top, nullptr, 1);
    // This would wait forever if an invalid area did not count as a message to be fetched.
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, INFINITE), WAIT_OBJECT_0);
    // Posted before WM_USER, yet expected after it: quitting waits until the posted messages are
    // taken, and painting waits for both. 1024 is WM_USER, which is told as a number.
    PostQuitMessage(3);
    PostMessageA(top, WM_USER, 0, 0);
    std::string order;
    // PeekMessageA is true for WM_QUIT too, so the loop goes on to the painting. Dispatching lets
    // the window paint, without which WM_PAINT would come again and again.
    for (MSG message; PeekMessageA(&message, 0, 0, 0, PM_REMOVE); DispatchMessageA(&message))
        order += testing_platform::nameOfMessage(message.message) + " ";
    EXPECT_EQ(order, "1024 WM_QUIT WM_PAINT ");
    std::thread([&] { InvalidateRect(top, nullptr, 1); }).join();
    MSG message;
    EXPECT_EQ(GetMessageA(&message, 0, 0, 0), 1);
    EXPECT_EQ(message.message, WM_PAINT);
}

TEST_F(MessageOrder, MaximisingMinimisingAndBack) {
    const HWND top = make('t', 0, WS_OVERLAPPEDWINDOW | WS_VISIBLE, {100, 100, 400, 300});
    std::string sizes;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        // Notes the kind of each size, with a plus where the client area isn't empty.
        if (message == WM_SIZE) sizes += std::to_string(word) + (value ? "+ " : " ");
        return DefWindowProcA(window, message, word, value);
    };
    ShowWindow(top, SW_SHOWMAXIMIZED);
    EXPECT_TRUE(IsZoomed(top));
    ShowWindow(top, SW_MINIMIZE);
    EXPECT_TRUE(IsIconic(top));
    RECT client;
    GetClientRect(top, &client);
    EXPECT_TRUE(client.isEmpty());
    // The window was maximised when it was minimised, so it takes two calls to get back to its
    // first place. The sizes are 2+ maximised, 1 minimised and empty, 2+ maximised again, 0+
    // normal.
    ShowWindow(top, SW_RESTORE);
    EXPECT_TRUE(IsZoomed(top));
    ShowWindow(top, SW_RESTORE);
    EXPECT_EQ(sizes, "2+ 1 2+ 0+ ");
    RECT place;
    GetWindowRect(top, &place);
    EXPECT_EQ(place, (RECT{100, 100, 400, 300}));
}

TEST_F(MessageOrder, AWindowCanPreventOrEndItself) {
    uint32_t when = 0;
    bool destroys = false;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message != when) return DefWindowProcA(window, message, word, value);
        // -1 for WM_CREATE and 0 for WM_NCCREATE refuse the window. After DestroyWindow the answer
        // is the one that lets creation go on, so that the window's end alone has to make it fail.
        if (!destroys) return message == WM_CREATE ? -1 : 0;
        DestroyWindow(window);
        return message == WM_NCCREATE;
    };
    const int32_t before = testing_platform::liveCounts().windows;
    for (const uint32_t message : {WM_NCCREATE, WM_CREATE, WM_SIZE, WM_SHOWWINDOW, WM_SETFOCUS, WM_WINDOWPOSCHANGED})
        for (const bool itself : {false, true}) {
            // An answer can refuse a window in two of these messages only, which makes two runs
            // without and six with DestroyWindow.
            if (!itself && message != WM_NCCREATE && message != WM_CREATE) continue;
            when = message;
            destroys = itself;
            EXPECT_EQ(makeTop('x'), 0u) << testing_platform::nameOfMessage(message) << itself;
            EXPECT_EQ(testing_platform::liveCounts().windows, before);
        }
}

// As when a destructor waits in a dialog, and the person closes the program.
TEST_F(MessageOrder, EachWindowHearsOfItsEndWhenWhatIsAroundItEndsMeanwhile) {
    const HWND top = make('t', 0, WS_POPUP), part = make('p', top, WS_CHILD);
    const HWND first = make('a', part, WS_CHILD);
    make('b', part, WS_CHILD);
    own = [=](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        // Runs while part is already being destroyed from the outer call, so that the end of top
        // meets a half-ended tree.
        if (window == first && message == WM_DESTROY) DestroyWindow(top);
        return DefWindowProcA(window, message, word, value);
    };
    // The inner call adds t and then b, which had not heard yet, but tells p and a nothing twice.
    // NCDESTROY comes to children before their parents.
    EXPECT_EQ(messagesWhile([=] { DestroyWindow(part); }, "PARENTNOTIFY"),
              "p:DESTROY a:DESTROY t:DESTROY b:DESTROY a:NCDESTROY b:NCDESTROY p:NCDESTROY t:NCDESTROY");
}

TEST_F(MessageOrder, TheProcedureCorrectsPlaceStyleAndLimits) {
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        // Calls that keep the size are left alone, since their height means nothing.
        if (message == WM_WINDOWPOSCHANGING && !(reinterpret_cast<WINDOWPOS*>(value)->flags & SWP_NOSIZE))
            reinterpret_cast<WINDOWPOS*>(value)->height = 77;
        if (message == WM_STYLECHANGING) reinterpret_cast<STYLESTRUCT*>(value)->after |= WS_TABSTOP;
        if (message == WM_GETMINMAXINFO) reinterpret_cast<MINMAXINFO*>(value)->minimumTrack = {200, 50};
        return DefWindowProcA(window, message, word, value);
    };
    // Asks for 10 by 10 and gets the least size of 200 by 50, so own has to be set before.
    const HWND top = make('t', 0, WS_POPUP | WS_THICKFRAME, {0, 0, 10, 10});
    RECT place;
    GetWindowRect(top, &place);
    EXPECT_EQ(place, (RECT{0, 0, 200, 50}));
    // The height of 300 becomes 77, which puts the lower edge at 5 + 77 = 82.
    MoveWindow(top, 5, 5, 300, 300, 1);
    GetWindowRect(top, &place);
    EXPECT_EQ(place, (RECT{5, 5, 305, 82}));
    SetWindowLongA(top, GWL_STYLE, WS_POPUP | WS_GROUP);
    EXPECT_EQ(static_cast<uint32_t>(GetWindowLongA(top, GWL_STYLE)), WS_POPUP | WS_GROUP | WS_TABSTOP);
}

}   // namespace
