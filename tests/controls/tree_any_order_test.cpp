// Programs change a tree at any time, also while it tells them of something. Its links, its count and its rows stay true.

#include <random>

#include "controls/pictures/image_list.h"
#include "toolkit/messages/dispatching.h"
#include "tree_fixture.h"

namespace {

using namespace testing_platform;

class AnyTree : public TreeTest {
protected:
    int32_t upTo(uint32_t limit) { return static_cast<int32_t>(random() % limit); }

    HTREEITEM any() {
        if (upTo(20) == 0) return static_cast<HTREEITEM>(random());
        return items.empty() ? 0 : items[static_cast<size_t>(upTo(static_cast<uint32_t>(items.size())))];
    }

    void act() {
        const platform::Unprompted timer(upTo(2) != 0);
        const HTREEITEM item = any();
        constexpr const char* texts[] = {"", "a", "Müller", "東京", "a rather long text that needs room"};
        switch (upTo(16)) {
        case 0:
        case 1:
        case 2:
        case 3: {
            const HTREEITEM places[] = {TVI_FIRST, TVI_LAST, TVI_SORT, any()};
            const char* text = upTo(9) ? texts[upTo(5)] : LPSTR_TEXTCALLBACK;
            if (const HTREEITEM made = add(upTo(4) ? item : 0, text, places[upTo(4)])) items.push_back(made);
            break;
        }
        case 4: send(TVM_DELETEITEM, 0, upTo(30) ? item : TVI_ROOT); break;
        case 5:
        case 6: send(TVM_EXPAND, upTo(4) | (upTo(9) ? 0 : static_cast<int32_t>(TVE_COLLAPSERESET)), item); break;
        case 7: send(TVM_SELECTITEM, upTo(3) ? 9 : upTo(10), upTo(9) ? item : 0); break;
        case 8: send(TVM_SORTCHILDREN, 0, item); break;
        case 9: {
            TVSORTCB sort{item, [](intptr_t a, intptr_t, intptr_t) { return static_cast<int32_t>(a % 3) - 1; }, 0};
            send(TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&sort));
            break;
        }
        case 10:
            set({.mask = static_cast<uint32_t>(upTo(128)),
                 .item = item,
                 .state = static_cast<uint32_t>(random()),
                 .stateMask = static_cast<uint32_t>(random()),
                 .text = const_cast<char*>(texts[upTo(5)]),
                 .image = upTo(5) - 1,
                 .selectedImage = upTo(5) - 1,
                 .children = upTo(3) - 1,
                 .value = upTo(100)});
            break;
        case 11: send(TVM_EDITLABELA, 0, item); break;
        case 12: send(TVM_ENSUREVISIBLE, 0, item); break;
        case 13: send(upTo(2) ? WM_VSCROLL : WM_HSCROLL, platform::halves(upTo(10), upTo(50))); break;
        case 14: SetWindowLongA(control, GWL_STYLE, GetWindowLongA(control, GWL_STYLE) ^ (1 << upTo(13))); break;
        default: SetWindowPos(control, 0, 0, 0, upTo(200), upTo(200), SWP_NOMOVE); break;
        }
    }

    void actAsPerson() {
        constexpr int32_t keys[] = {VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_PRIOR, VK_NEXT, VK_END, VK_SPACE, VK_RETURN};
        const POINT point = ControlTest::at(10 + upTo(150), 10 + upTo(150));
        switch (upTo(4)) {
        case 0: testing_platform::click(point); break;
        case 1: moveMouse(point); break;
        case 2: typeKey(keys[upTo(9)]); break;
        default: typeText(upTo(2) ? "m" : "a");
        }
        serveMessages();
    }

    void check() const {
        int32_t count = 0;
        HTREEITEM before = 0;
        for (HTREEITEM item = next(TVGN_ROOT); item; item = next(TVGN_TREENEXT, item)) {
            ++count;
            ASSERT_EQ(next(TVGN_TREEPREVIOUS, item), before);
            before = item;
        }
        ASSERT_EQ(send(TVM_GETCOUNT), count);
        ASSERT_EQ(next(TVGN_TREELAST), before);
        before = 0;
        bool hasTop = !next(TVGN_FIRSTVISIBLE), hasSelected = !next(TVGN_CARET);
        for (HTREEITEM item = next(TVGN_ROOT); item; item = next(TVGN_NEXTVISIBLE, item)) {
            ASSERT_EQ(next(TVGN_PREVIOUSVISIBLE, item), before);
            RECT place{static_cast<int32_t>(item), 0, 0, 0};
            ASSERT_EQ(send(TVM_GETITEMRECT, 0, reinterpret_cast<intptr_t>(&place)), 1);
            if (item == next(TVGN_FIRSTVISIBLE)) {
                hasTop = true;
                ASSERT_EQ(place.top, 0);
            }
            hasSelected |= item == next(TVGN_CARET);
            before = item;
        }
        ASSERT_TRUE(hasTop);
        ASSERT_EQ(hasTop && next(TVGN_FIRSTVISIBLE) == 0, count == 0);
    }

    std::mt19937 random{7};
    std::vector<HTREEITEM> items;
};

TEST_F(AnyTree, StaysTrue) {
    int32_t depth = 0;
    TreeTest::act = [&](const std::string&, NMHDR&) {
        if (depth > 3 || upTo(12)) return;
        ++depth;
        AnyTree::act();
        --depth;
    };
    for (int32_t round = 0; round < 300; ++round) {
        makeTree(static_cast<uint32_t>(upTo(0x2000)), {10, 10, 10 + upTo(200), 10 + upTo(200)});
        items.clear();
        KZ_BITMAPLIST* pictures = KZImageList_Create(16, 16, ILC_MASK, 3, 1);
        if (upTo(2)) send(TVM_SETIMAGELIST, upTo(2) * 2, reinterpret_cast<intptr_t>(pictures));
        for (int32_t step = 0; step < 200 && IsWindow(control); ++step) {
            if (upTo(4))
                AnyTree::act();
            else
                actAsPerson();
            if (step % 10 == 0) {
                depth = 10;
                check();
                depth = 0;
                if (HasFatalFailure()) FAIL() << "round " << round << ", step " << step;
            }
        }
        DestroyWindow(control);
        KZImageList_Destroy(pictures);
    }
}

}   // namespace
