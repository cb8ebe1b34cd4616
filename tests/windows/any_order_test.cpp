// Programs call everything from everywhere, also from within messages. Whatever they do, the tree stays whole, and the focus
// is where it may be.

#include <cstdlib>
#include <random>

#include "window_fixture.h"

namespace {

struct AnyOrder : WindowTest {
    uint32_t upTo(uint32_t limit) { return static_cast<uint32_t>(random() % limit); }
    HWND any() {   // perhaps one that is gone
        return all.empty() || upTo(20) == 0 ? 0 : all[upTo(static_cast<uint32_t>(all.size()))];
    }
    RECT place() {
        const auto at = [&] { return static_cast<int32_t>(upTo(300)) - 50; };
        const int32_t x = at(), y = at();
        return {x, y, x + static_cast<int32_t>(upTo(200)), y + static_cast<int32_t>(upTo(200))};
    }

    void act() {
        using namespace testing_platform;
        const HWND window = any(), other = any();
        const POINT point{static_cast<int32_t>(upTo(300)), static_cast<int32_t>(upTo(300))};
        switch (upTo(22)) {
        case 0:
        case 1:
        case 2: {
            constexpr uint32_t styles[] = {WS_CHILD, WS_CHILD | WS_VISIBLE, WS_POPUP | WS_VISIBLE, WS_OVERLAPPEDWINDOW};
            if (all.size() < 60)
                all.push_back(make('w', other, styles[upTo(4)], place(), "double", upTo(5) ? 0 : WS_EX_TOPMOST));
            break;
        }
        case 3: DestroyWindow(window); break;
        case 4: SetParent(window, other); break;
        case 5:
        case 6: ShowWindow(window, static_cast<int32_t>(upTo(11))); break;
        case 7: EnableWindow(window, upTo(3) != 0); break;
        case 8:
        case 9: SetFocus(window); break;
        case 10: SetActiveWindow(window); break;
        case 11:
        case 12: {
            const RECT to = place();
            const HWND after = upTo(2) ? other : HWND_NOTOPMOST + upTo(4);
            SetWindowPos(window, after, to.left, to.top, to.width(), to.height(), upTo(0x800));
            break;
        }
        case 13: SetWindowLongA(window, GWL_STYLE, GetWindowLongA(window, GWL_STYLE) ^ (1 << (16 + upTo(13)))); break;
        case 14: SetCapture(window); break;
        case 15: ReleaseCapture(); break;
        case 16: click(point, 1 + static_cast<int32_t>(upTo(3))); break;
        case 17: moveMouse(point); break;
        case 18: typeText("k"); break;
        case 19: SetWindowLongA(window, GWL_HWNDPARENT, other); break;
        default: takeOne();
        }
    }
    void takeOne() {
        MSG message;
        if (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) TranslateMessage(&message), DispatchMessageA(&message);
    }

    // Walks the tree both ways; adds what it finds.
    void check(HWND parent, std::vector<HWND>& found) {
        std::vector<HWND> children, backwards;
        for (HWND each = GetWindow(parent, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
            children.push_back(each);
        const HWND last = children.empty() ? 0 : GetWindow(children.front(), GW_HWNDLAST);
        for (HWND each = last; each; each = GetWindow(each, GW_HWNDPREV)) backwards.insert(backwards.begin(), each);
        ASSERT_EQ(children, backwards);
        for (const HWND each : children) {
            ASSERT_TRUE(parent == GetDesktopWindow() || GetParent(each) == parent);
            const HWND owner = parent == GetDesktopWindow() ? GetWindow(each, GW_OWNER) : 0;
            ASSERT_TRUE(!owner || std::ranges::find(children, each) < std::ranges::find(children, owner));
            found.push_back(each);
            check(each, found);
        }
    }
    void check() {
        std::vector<HWND> found;
        check(GetDesktopWindow(), found);
        std::ranges::sort(found);
        std::erase_if(all, [](HWND each) { return !IsWindow(each); });
        std::ranges::sort(all);
        ASSERT_EQ(found, all);
        const HWND focus = GetFocus(), active = GetActiveWindow();
        ASSERT_TRUE(!active || IsWindow(active));
        ASSERT_TRUE(!focus || focus == active || IsChild(active, focus)) << testing_platform::treeOf(active);
        ASSERT_TRUE(!GetCapture() || IsWindow(GetCapture()));
    }

    std::mt19937 random{0};
    std::vector<HWND> all;
    int depth = 0;
};

TEST_F(AnyOrder, KeepsTheTreeWhole) {
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (depth < 3 && upTo(40) == 0) {   // out of the middle of something else
            ++depth;
            act();
            --depth;
        }
        // These wait for the person to let go.
        const bool begins = message == WM_SYSCOMMAND || message == WM_NCLBUTTONDOWN || message == WM_NCLBUTTONDBLCLK;
        return begins ? 0 : DefWindowProcA(window, message, word, value);
    };
    const char* rounds = std::getenv("ROUNDS");   // more than a build has time for
    for (int seed = 1; seed <= (rounds ? std::atoi(rounds) : 100) && !HasFatalFailure(); ++seed) {
        SCOPED_TRACE(seed);
        random.seed(static_cast<uint32_t>(seed));
        for (int i = 0; i < 400 && !HasFatalFailure(); ++i) {
            act();
            check();
        }
        depth = 3;
        for (const HWND each : std::vector(all)) DestroyWindow(each);
        testing_platform::serveMessages();
        depth = 0;
        check();
        EXPECT_EQ(all.size(), 0u);
    }
}

}   // namespace
