// Headings of columns: their widths, what the mouse does with them, and what the parent may refuse.

#include "controls/views/header.h"

#include "control_fixture.h"
#include "controls/classes.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/message.h"

namespace {

using namespace testing_platform;

// Puts a header into the parent and plays that parent as well. The function in `own` notes the
// code of each notification in `heard` and answers with 1 for those in `refused`, which forbids
// the step that is being asked about. The tests fill `refused`, drag with the mouse, and compare
// `heard` and the widths.
class Headers : public ControlTest {
protected:
    Headers() {
        own = [this](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
            if (message != WM_NOTIFY) return 0;
            const auto& about = *reinterpret_cast<const NMHEADER*>(value);
            heard.push_back(about.header.code);
            // Codes of headers are negative, from HDN_ITEMCHANGINGA downwards. General ones such
            // as NM_CLICK are greater and bring only the common head, so `change` mustn't be read
            // for them. It may also be null.
            if (about.header.code <= HDN_ITEMCHANGINGA && about.change) width = about.change->width;
            return std::ranges::count(refused, about.header.code);
        };
        make(control_classes::header, HDS_BUTTONS, {0, 0, 300, 20});
        setTicks(1000);
    }
    ~Headers() override { releaseClock(); }
    // A negative width leaves out HDI_WIDTH, and the header picks a width itself. Zero is passed
    // on as a real width and makes a closed column.
    intptr_t insert(int32_t index, const char* text, int32_t itsWidth = 0) {
        HDITEMA item{};
        item.mask = HDI_TEXT | (itsWidth < 0 ? 0 : HDI_WIDTH);
        item.width = itsWidth;
        item.text = const_cast<char*>(text);
        return send(HDM_INSERTITEMA, index, reinterpret_cast<intptr_t>(&item));
    }
    int32_t widthOf(int32_t index) {
        HDITEMA item{};
        item.mask = HDI_WIDTH;
        EXPECT_EQ(send(HDM_GETITEMA, index, reinterpret_cast<intptr_t>(&item)), 1);
        return item.width;
    }
    std::pair<intptr_t, uint32_t> hit(int32_t x, int32_t y = 5) const {
        HDHITTESTINFO info{{x, y}, 0, 0};
        const intptr_t index = send(HDM_HITTEST, 0, reinterpret_cast<intptr_t>(&info));
        return {index, info.flags};
    }
    // Forgets what was heard before, so that `heard` holds the notifications of this one drag when
    // it returns.
    void drag(int32_t from, int32_t to) {
        heard.clear();
        advanceClock(1000);   // no double click
        pressButton(at(from, 5));
        moveMouse(at(to, 5));
        releaseButton(at(to, 5));
        serveMessages();
    }

    std::vector<int32_t> heard, refused;
    // The width proposed by the last notification that brought one, whether or not it was then
    // accepted.
    int32_t width = 0;
};

TEST_F(Headers, KnowWhatIsWhere) {
    EXPECT_EQ(insert(0, "A", 50), 0);
    EXPECT_EQ(insert(1, "closed", 0), 1);
    // An index beyond the end appends, so 99 becomes 2; a negative one is turned down.
    EXPECT_EQ(insert(99, "usual", -1), 2);
    EXPECT_EQ(insert(-1, "nowhere"), -1);
    EXPECT_EQ(widthOf(2), 10);
    EXPECT_EQ(hit(20), std::pair(intptr_t{0}, HHT_ONHEADER));
    // The items end at 50, 50 and 60. Just left of 50 the pointer takes the divider of the first
    // item; just right of it, at 51, it opens the closed second one.
    EXPECT_EQ(hit(47), std::pair(intptr_t{0}, HHT_ONDIVIDER));
    EXPECT_EQ(hit(51), std::pair(intptr_t{1}, HHT_ONDIVOPEN));
    EXPECT_EQ(hit(100), std::pair(intptr_t{-1}, HHT_NOWHERE));
    EXPECT_EQ(hit(-1, 30), std::pair(intptr_t{-1}, HHT_TOLEFT | HHT_BELOW));

    TEXTMETRICA metrics;
    const HDC context = GetDC(control);
    // The expected height comes from the font itself, 4 pixels more than its text, so it doesn't
    // depend on which font is installed.
    SelectObject(context, GetStockObject(ANSI_VAR_FONT));
    GetTextMetricsA(context, &metrics);
    ReleaseDC(control, context);
    const RECT room{3, 4, 103, 204};
    WINDOWPOS place{};
    const HDLAYOUT layout{&room, &place};
    EXPECT_EQ(send(HDM_LAYOUT, 0, reinterpret_cast<intptr_t>(&layout)), 1);
    EXPECT_EQ(place.height, metrics.height + 4);
    EXPECT_EQ((std::vector{place.x, place.y, place.width}), (std::vector{3, 4, 100}));
}

TEST_F(Headers, ChangeWidthsUnlessTheParentRefuses) {
    insert(0, "A", 50);
    insert(1, "B", 50);
    // The new width is where the pointer is let go, less the left edge of the item: 80 - 0,
    // although the divider was taken one pixel beside its middle.
    drag(49, 80);
    EXPECT_EQ(widthOf(0), 80);
    EXPECT_EQ(heard,
              (std::vector{HDN_BEGINTRACKA, HDN_TRACKA, HDN_ENDTRACKA, HDN_ITEMCHANGINGA, HDN_ITEMCHANGEDA, NM_CLICK}));
    refused = {HDN_ITEMCHANGINGA};
    drag(79, 30);
    // The parent was told of 30 and refused, so the item stays at 80. Refusing HDN_BEGINTRACKA
    // stops it sooner, and no tracking is told at all.
    EXPECT_EQ(width, 30);
    EXPECT_EQ(widthOf(0), 80);
    refused = {HDN_BEGINTRACKA};
    drag(79, 30);
    EXPECT_EQ(heard, (std::vector{HDN_BEGINTRACKA, NM_CLICK}));
    refused.clear();
    // Left of the item's own edge the width stops at 0 and doesn't become negative.
    drag(79, -20);
    EXPECT_EQ(widthOf(0), 0);
}

TEST_F(Headers, AreClickedWhereverTheButtonIsReleased) {
    insert(0, "A", 50);
    // The item that was pressed is told as clicked, even though 200 lies far behind its end at 50.
    drag(20, 200);
    EXPECT_EQ(heard, (std::vector{HDN_ITEMCLICKA, NM_CLICK}));
    heard.clear();
    send(WM_LBUTTONDBLCLK, MK_LBUTTON, static_cast<intptr_t>(platform::halves(200, 5)));   // behind all items
    EXPECT_EQ(heard, (std::vector{NM_DBLCLK, HDN_ITEMDBLCLICKA}));
    // Without HDS_BUTTONS items can't be pressed, and of the same click only NM_CLICK is left.
    SetWindowLongA(control, GWL_STYLE, GetWindowLongA(control, GWL_STYLE) & ~HDS_BUTTONS);
    drag(20, 20);
    EXPECT_EQ(heard, std::vector{NM_CLICK});
}

}   // namespace
