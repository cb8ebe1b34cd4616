// The older tab control: tabs of equal width, with pages that it shows and hides.

#include "controls/tabs/tab_strip.h"

#include <string>
#include <utility>
#include <vector>

#include "control_fixture.h"
#include "controls/classes.h"

using namespace testing_platform;

namespace {

// Builds an old tab control as a child of the parent window and checks which page it shows and
// what it tells. Before a tab is selected, the parent gets is_selecting and can refuse with an
// answer other than 0; own notes the notices in heard and refuses as long as refuses is set. Tabs
// are added under an id first, and pages, which are children of the control, are then attached
// under the same id.
class TabStrip : public ControlTest {
protected:
    TabStrip() {
        const KZ_TABSTRIP sizes{{}, 30, {}};
        control = CreateWindowExA(0, control_classes::old_tab_control, "", WS_CHILD | WS_VISIBLE, 0, 0, 300, 200,
                                  parent, 7, nullptr, const_cast<KZ_TABSTRIP*>(&sizes));
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message != tab_strip::is_selecting && message != tab_strip::has_selected) return 0;
            const auto* tab = reinterpret_cast<const KZ_TAB*>(value);
            heard.push_back((message == tab_strip::is_selecting ? "asks " : "tells ") + std::to_string(word) +
                            tab->label);
            return refuses && message == tab_strip::is_selecting;
        };
    }
    void add(uint32_t id, const char* label) {
        const KZ_TAB tab{label, 0, 0, {}, 0};
        EXPECT_EQ(send(tab_strip::add_tab, id, reinterpret_cast<intptr_t>(&tab)), id);
    }
    HWND addPage(uint32_t id) {
        const HWND page =
            CreateWindowExA(0, "with controls", "", WS_CHILD, 0, 30, 300, 170, control, id, nullptr, nullptr);
        EXPECT_EQ(send(tab_strip::attach_page, id, page), 0);
        return page;
    }

    std::vector<std::string> heard;
    bool refuses = false;
};

TEST_F(TabStrip, ShowsThePageOfTheSelectedTab) {
    add(11, "i");
    add(12, "A longer label");
    add(13, "plain");
    const HWND first = addPage(11), second = addPage(12);
    EXPECT_EQ(send(tab_strip::attach_page, 14, first), 1);
    click(at(5, 10));
    EXPECT_TRUE(IsWindowVisible(first));
    EXPECT_EQ(send(tab_strip::selected_page), 11);
    click(at(5, 10));   // selected already
    // Two clicks give one question, as the second finds its tab selected. has_selected doesn't
    // come here, where a page is shown; below it does for tab 13, which has none.
    EXPECT_EQ(std::exchange(heard, {}), std::vector<std::string>{"asks 11i"});

    refuses = true;
    send(tab_strip::select_tab, 12);
    EXPECT_TRUE(IsWindowVisible(first));
    refuses = false;
    send(tab_strip::select_tab, 12);
    EXPECT_FALSE(IsWindowVisible(first));
    EXPECT_TRUE(IsWindowVisible(second));

    // All are as wide as the longest label, so the third one lies twice as far as the second.
    const auto edgeAfter = [&](int32_t x, uint32_t id) {
        for (heard.clear(); heard.empty(); ++x) {
            send(WM_LBUTTONDOWN, 0, static_cast<intptr_t>(platform::halves(x, 10)));
            if (!heard.empty() && heard[0].find(std::to_string(id)) == std::string::npos) heard.clear();
        }
        return x - 1;
    };
    refuses = true;
    const int32_t third = edgeAfter(0, 13);
    EXPECT_GT(third, 100);
    refuses = false;
    heard.clear();
    const auto seen = messagesOf(first, [&] { click(at(third + 2, 10)); });
    EXPECT_EQ(heard, (std::vector<std::string>{"asks 13plain", "tells 13plain"}));
    EXPECT_EQ(seen.front().message, tab_strip::has_changed);
    // Tab 13 has no page, hence 0.
    EXPECT_EQ(send(tab_strip::selected_page), 0);
    EXPECT_FALSE(IsWindowVisible(second));

    // 0 means removed, 1 that no tab has this id any more.
    EXPECT_EQ(send(tab_strip::remove_tab, 13), 0);
    EXPECT_EQ(send(tab_strip::remove_tab, 13), 1);
    DestroyWindow(control);
    EXPECT_FALSE(IsWindow(first));
}

TEST_F(TabStrip, TellsItsChildrenWhenItsSizeChanges) {
    const HWND page = CreateWindowExA(0, "with controls", "", WS_CHILD, 0, 30, 100, 100, control, 1, nullptr, nullptr);
    const HWND inner = CreateWindowExA(0, "with controls", "", WS_CHILD, 0, 0, 50, 50, page, 1, nullptr, nullptr);
    serveMessages();
    const auto count = [&](int32_t width) {
        size_t told = 0;
        for (const SeenMessage& each : messagesOf(control, [&] {
                 MoveWindow(control, 0, 0, width, width, 1);
                 serveMessages();
             })) {
            // Only a direct child is told: the page hears has_changed once, its own child inner
            // doesn't.
            told += each.message == tab_strip::has_changed;
            EXPECT_FALSE(each.message == tab_strip::has_changed && each.window == inner);
        }
        return told;
    };
    EXPECT_EQ(count(250), 1u);
    // With no width or height left, nobody is told.
    EXPECT_EQ(count(0), 0u);
}

}   // namespace
