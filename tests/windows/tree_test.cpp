// Classes, the tree and its order, words and names.

#include <fstream>
#include <thread>

#include "platform/near.h"
#include "platform/thread.h"
#include "window_fixture.h"

namespace {

struct Tree : WindowTest {
    std::string order(HWND parent) {   // its children or the top-level windows, from the front
        std::string text;
        for (HWND each = GetWindow(parent ? parent : GetDesktopWindow(), GW_CHILD); each;
             each = GetWindow(each, GW_HWNDNEXT))
            text += nameOf(each);
        return text;
    }
};

TEST_F(Tree, KeepsSiblingsInOrderAndOwnedWindowsInFront) {
    const HWND a = makeTop('a');
    makeTop('b');
    makeTop('o', {0, 0, 50, 50}, a);
    const HWND p = makeTop('p', {0, 0, 50, 50}, GetWindow(GetDesktopWindow(), GW_CHILD));
    make('t', 0, WS_POPUP, {0, 0, 9, 9}, "plain", WS_EX_TOPMOST);
    EXPECT_EQ(order(0), "tpoba");
    constexpr uint32_t quiet = SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE;
    SetWindowPos(a, HWND_TOP, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(0), "tpoab");
    SetWindowPos(p, HWND_BOTTOM, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(0), "tpoab");   // not behind its owner
    SetWindowPos(a, HWND_TOPMOST, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(0), "poatb");
    SetWindowPos(a, HWND_NOTOPMOST, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(0), "tpoab");

    const HWND one = make('1', a, WS_CHILD), two = make('2', a, WS_CHILD), three = make('3', a, WS_CHILD);
    EXPECT_EQ(order(a), "123");   // children begin at the back: the first is the front one
    SetWindowPos(three, one, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(a), "132");
    SetWindowPos(one, HWND_BOTTOM, 0, 0, 0, 0, quiet);
    EXPECT_EQ(order(a), "321");
    EXPECT_EQ(SetParent(two, three), a);
    EXPECT_EQ(SetParent(three, two), 0u);   // not into itself
    EXPECT_EQ(order(a) + order(three), "312");
    EXPECT_TRUE(IsChild(a, two));
    DestroyWindow(a);
    EXPECT_EQ(order(0), "tb");   // with all that it owned
}

TEST_F(Tree, OwnedWindowsVanishWhileTheirOwnerIsMinimised) {
    const HWND a = makeTop('a'), b = makeTop('b', {150, 150, 250, 200}, a), c = makeTop('c', {150, 150, 250, 200}, b);
    const HWND d = makeTop('d', {150, 150, 250, 200}, a);
    ShowWindow(d, SW_HIDE);
    std::string told;
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_SHOWWINDOW) told += nameOf(window) + std::to_string(word) + std::to_string(value) + " ";
        return DefWindowProcA(window, message, word, value);
    };
    ShowWindow(a, SW_MINIMIZE);
    EXPECT_EQ(told, "c01 b01 ");
    EXPECT_FALSE(IsWindowVisible(b) || IsWindowVisible(c));
    told.clear();
    ShowWindow(c, SW_HIDE);   // it is to stay hidden
    ShowWindow(a, SW_RESTORE);
    EXPECT_EQ(told, "b13 ");
    EXPECT_TRUE(IsWindowVisible(b));
    EXPECT_FALSE(IsWindowVisible(c) || IsWindowVisible(d));
}

TEST_F(Tree, FindsWindowsByPointIdTitleAndParent) {
    const HWND top = makeTop('t', {100, 100, 300, 300});
    const HWND behind = make('b', top, WS_CHILD | WS_VISIBLE, {0, 0, 100, 100});
    const HWND front = make('f', top, WS_CHILD | WS_VISIBLE, {50, 50, 150, 150});
    SetWindowPos(front, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    const HWND inner = make('i', front, WS_CHILD | WS_VISIBLE, {90, 90, 200, 200});   // reaches over its parent's edge
    struct Case {
        POINT point;
        HWND expected;
    };
    for (const auto& [point, expected] : {Case{{120, 120}, behind}, Case{{160, 160}, front}, Case{{245, 245}, inner},
                                          Case{{260, 260}, top}, Case{{99, 99}, 0}})
        EXPECT_EQ(WindowFromPoint(point), expected) << point.x;
    ShowWindow(front, SW_HIDE);
    EXPECT_EQ(WindowFromPoint({160, 160}), behind);
    EXPECT_EQ(ChildWindowFromPoint(top, {60, 60}), front);   // which also finds hidden ones
    SetWindowLongA(behind, GWL_ID, 42);
    EXPECT_EQ(GetDlgItem(top, 42), behind);
    EXPECT_EQ(GetDlgItem(top, 43), 0u);
    EXPECT_EQ(FindWindowA("PLAIN", "t"), top);
    EXPECT_EQ(FindWindowA(nullptr, "b"), 0u);
    static std::string seen;
    seen.clear();
    const auto add = [](HWND window, intptr_t) -> int32_t {
        char title[9];
        GetWindowTextA(window, title, sizeof title);
        if (*title == 'f') DestroyWindow(window);   // and so the one below it
        return (seen += title) != "fb";
    };
    EXPECT_EQ(EnumChildWindows(top, add, 0), 0);
    EXPECT_EQ(seen, "fb");
}

TEST_F(Tree, ASystemClassLivesOnUnderAnotherName) {
    static WNDPROC original;
    WNDCLASSA values;
    EXPECT_EQ(GetClassInfoA(nullptr, "no such class", &values), 0);
    ASSERT_EQ(GetClassInfoA(nullptr, "Double", &values), 1);
    EXPECT_EQ(values.style, CS_DBLCLKS);
    original = values.procedure;
    values.name = "variant";
    values.extraBytes += 4;
    values.procedure = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
        if (message == WM_NCCREATE) SetWindowLongA(window, 4, 7);   // usable from the very first message
        return message == WM_GETTEXTLENGTH ? GetWindowLongA(window, 4)
                                           : CallWindowProcA(original, window, message, word, value);
    };
    const auto module = reinterpret_cast<HMODULE>(0x1000), other = reinterpret_cast<HMODULE>(0x2000);
    values.instance = module;
    ASSERT_EQ(RegisterClassA(&values), 1);
    const auto create = [](HMODULE instance) {
        return CreateWindowExA(0, "variant", "x", WS_POPUP, 0, 0, 1, 1, 0, 0, instance, nullptr);
    };
    EXPECT_EQ(create(other), 0u);   // it belongs to its module
    const HWND window = create(module);
    EXPECT_EQ(GetWindowTextLengthA(window), 7);
    EXPECT_EQ(UnregisterClassA("variant", module), 0);

    const auto replaced = SetClassLongA(window, GCL_WNDPROC, reinterpret_cast<intptr_t>(original));
    EXPECT_EQ(replaced, reinterpret_cast<intptr_t>(values.procedure));
    EXPECT_EQ(GetWindowTextLengthA(create(module)), 1);
    EXPECT_EQ(GetWindowTextLengthA(window), 7);
}

TEST_F(Tree, PropertiesAreFoundByNameAndAtom) {
    const HWND window = makeTop('w');
    const uint16_t atom = AddAtomA("SHADOW3D");
    EXPECT_EQ(AddAtomA("shadow3d"), atom);
    SetPropA(window, platform::atomName(atom), 5);
    EXPECT_EQ(GetPropA(window, "SHADOW3D"), 5u);
    SetPropA(window, "SHADOW3D", 6);
    EXPECT_EQ(RemovePropA(window, platform::atomName(atom)), 6u);
    EXPECT_EQ(GetPropA(window, "SHADOW3D"), 0u);
    EXPECT_EQ(DeleteAtom(atom), 0);
    EXPECT_EQ(DeleteAtom(atom), 0);
    EXPECT_EQ(DeleteAtom(atom), atom);
}

TEST_F(Tree, ThreadsSendToEachOthersWindowsAtTheSameTime) {
    constexpr int rounds = 10000;
    struct Side {
        std::atomic<HWND> window{0};
        std::atomic<bool> done{false};
        int received = 0;
    };
    static Side sides[2];
    const auto run = [](int own_side) {
        Side &mine = sides[own_side], &theirs = sides[1 - own_side];
        const HWND window = CreateWindowA("plain", "", 0, nullptr);
        SetWindowLongA(window, 0, own_side);
        mine.window = window;
        while (!theirs.window) sched_yield();
        for (int i = 0; i < rounds; ++i) {
            ASSERT_EQ(SendMessageA(theirs.window, WM_USER, 0, i), i + 1);
            if (i % 100 == 0) SetWindowTextA(theirs.window, "a text that passes from thread to thread");
        }
        mine.done = true;
        MSG message;
        while (!theirs.done)
            if (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
    };
    own = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message != WM_USER) return DefWindowProcA(window, message, word, value);
        ++sides[GetWindowLongA(window, 0)].received;
        return value + 1;
    };
    std::thread other([&] { run(1); });
    run(0);
    other.join();
    EXPECT_EQ(sides[0].received, rounds);
    EXPECT_EQ(sides[1].received, rounds);
}

TEST_F(Tree, WindowsThatAreNotSeenNeedNoDrawing) {
    const HWND messages = CreateWindowA("plain", "", 0, nullptr);
    const HWND hidden = make('h', 0, WS_OVERLAPPEDWINDOW), child = make('c', hidden, WS_CHILD | WS_VISIBLE);
    MoveWindow(child, 1, 2, 30, 40, 1);
    SetWindowTextA(hidden, "text");
    PostMessageA(messages, WM_USER, 0, 0);
    testing_platform::serveMessages();
    DestroyWindow(hidden);
    std::ifstream file("/proc/self/maps");
    const std::string loaded{std::istreambuf_iterator<char>(file), {}};
    EXPECT_NE(loaded.find("libc.so"), std::string::npos);
    EXPECT_EQ(loaded.find("libcairo"), std::string::npos);
    EXPECT_EQ(loaded.find("libpixman"), std::string::npos);
}

TEST_F(Tree, BroadcastsReachAllTopLevelWindows) {
    const HWND a = makeTop('a');
    make('c', a, WS_CHILD);
    make('b', 0, WS_POPUP);
    CreateWindowA("plain", "only messages", 0, nullptr);
    EXPECT_EQ(messagesWhile([] { SendMessageA(HWND_BROADCAST, WM_SYSCOLORCHANGE, 0, 0); }),
              "b:SYSCOLORCHANGE a:SYSCOLORCHANGE");
    PostMessageA(HWND_BROADCAST, WM_FONTCHANGE, 0, 0);
    EXPECT_EQ(messagesWhile(testing_platform::serveMessages, "NCPAINT ERASEBKGND PAINT"), "b:FONTCHANGE a:FONTCHANGE");
}

}   // namespace
