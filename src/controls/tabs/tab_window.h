// The record of a tab control.
//
// The line of tabs runs across for tabs above and below the display area, and down for those beside it. So the layout counts
// along this line, from its beginning, and across it, from the outer edge of the window; `Side` tells how that becomes
// coordinates. The content of a tab is placed in the same way, along and across the direction in which its label is read.
//
// Tabs are known by their index: the parent may add and remove some whenever it is told or asked something.
//
// tab_window.cpp answers messages and keeps the tabs, tab_layout.cpp finds out where they stand and what is under a point,
// tab_painting.cpp draws, tab_input.cpp is mouse, keys, arrows and tips.

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "controls/notifying_control.h"
#include "controls/pictures/image_list.h"
#include "controls/tabs/tab_control.h"
#include "toolkit/font.h"

struct NMTTDISPINFOA;

namespace tabs {

enum class Position : uint8_t { left, top, right, bottom, left_and_right, top_and_bottom };
enum class Side : uint8_t { left, top, right, bottom };
enum class Reading : uint8_t { across, up, down };

struct Tab {
    std::optional<COLORREF> backgroundColor, color, textColor;
    bool isDisabled = false, isVisible = true;
    int32_t image = -1;
    HBITMAP bitmap = 0;
    std::optional<std::string> label, tip;
    intptr_t value = 0;

    // What the layout finds out. The first two are along and across the direction of reading.
    SIZE picture, text;
    bool isMeasured = false;   // the label, in the font that the control has now
    int32_t length = 0, row = 0;
    RECT place;

    bool isSelectable() const { return isVisible && !isDisabled; }
    int32_t contentLength() const;
};

class TabControl : public NotifyingControl<TabControl> {
    friend Recorded;
    TabControl(HWND window, const CREATESTRUCTA& made);
    ~TabControl();

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerTabs(uint32_t message, int32_t index, intptr_t value);   // TCM_

    bool has(uint32_t style) const { return (style_ & style) != 0; }
    int32_t count() const { return static_cast<int32_t>(tabs_.size()); }
    bool isTab(int32_t index) const { return index >= 0 && index < count(); }
    Tab& tab(int32_t index) { return tabs_[static_cast<size_t>(index)]; }
    const Tab& tab(int32_t index) const { return tabs_[static_cast<size_t>(index)]; }

    void applyStyle(uint32_t style);
    void setFont(HFONT font);
    void write(Tab& tab, const TCITEMEXT& item) const;
    void read(const Tab& tab, TCITEMEXT& item) const;
    int32_t insert(int32_t index, const TCITEMEXT& item);
    void remove(int32_t index);
    void removeAll();
    void removeImage(int32_t image);
    // The selection before, or -1 when the index has no tab or the parent refuses.
    int32_t select(int32_t index, bool tellsParent);

    // ---- tab_layout.cpp ----
    enum class Reason : uint8_t { general, scrolled, selected };
    void layOut(Reason reason = Reason::general);
    void askForSize();
    void measure();
    void breakIntoRows(const std::vector<Tab*>& visible, int32_t room);
    void fillRows(const std::vector<Tab*>& visible, int32_t room) const;
    void placeArrows(int32_t room);
    void scrollToSelected(int32_t room);
    void placeTabs();
    RECT placeOn(Side side, int32_t from, int32_t to, int32_t outer, int32_t inner) const;
    void invalidate(bool withOtherSides) const;   // the bands around the display area
    void invalidateSelected() const;

    bool isUpright() const {   // the line of tabs
        return position_ == Position::left || position_ == Position::right || position_ == Position::left_and_right;
    }
    bool hasTwoSides() const { return position_ >= Position::left_and_right; }
    bool isOnSecondSide(int32_t index) const {
        return hasTwoSides() && (index > selected_ || (index == selected_ && has(TCSX_SELECTEDSECOND)));
    }
    Side firstSide() const;
    Side sideOf(int32_t index) const;
    Reading readingOf(int32_t index) const;

    struct Content {   // where it stands in the client area
        RECT picture, label;
    };
    Content contentOf(int32_t index) const;
    int32_t hitTab(POINT point) const;   // -1: none
    uint32_t hitArrow(POINT point) const;
    uint32_t partAt(int32_t index, POINT point) const;

    // ---- tab_painting.cpp ----
    void paint(HDC context) const;
    void drawFrame(HDC context) const;
    bool followsNeighbour(int32_t index) const;   // on the same line
    void drawTab(HDC context, int32_t index) const;
    void drawSelected(HDC context) const;
    void letParentDraw(HDC context, int32_t index, const RECT& face) const;
    void drawContent(HDC context, int32_t index, COLORREF ground) const;
    void drawPicture(HDC context, const Tab& tab, const RECT& place, COLORREF ground) const;
    void drawLabel(HDC context, int32_t index, const RECT& place) const;
    void drawArrows(HDC context) const;

    // ---- tab_input.cpp ----
    void noteClicked(POINT point);
    int32_t clickedNow() const;   // -1 when it has gone
    void tellClick(int32_t code, POINT point) const;
    void press(POINT point);
    void release(POINT point);
    void move(POINT point);
    void repeat(uintptr_t timer);
    void scroll();   // as the pressed arrow says
    void endPress(bool releasesMouse);
    void redrawArrows() const;
    void setHot(int32_t tab, uint32_t arrow);
    void pressKey(int32_t key, intptr_t flags);
    int32_t nextFor(int32_t key) const;   // the tab that it leads to, or -1
    void takeFocus() const;
    void addTips() const;
    void removeTips() const;
    void relay(uint32_t message, uintptr_t word, intptr_t value) const;
    void answerTip(NMTTDISPINFOA& question) const;

    uint32_t style_;
    Position position_ = Position::top;
    COLORREF backgroundColor_, tabColor_, textColor_;
    HFONT font_ = 0;
    LOGFONTA labelFont_, selectedFont_;
    std::vector<Tab> tabs_;
    int32_t selected_ = -1;
    int32_t focused_ = -1;   // the tab with the focus rectangle: the selected one while the control has the focus
    KZ_BITMAPLIST* images_ = nullptr;
    HWND tips_ = 0;
    SIZE padding_{6, 4};   // along and across the direction of reading
    SIZE fixedSize_;       // only remembered

    bool redraws_ = true;   // otherwise nothing is laid out
    RECT client_;
    RECT margins_{4, 4, 4, 4};                          // how thick the bands around the display area are
    int32_t rows_ = 1, selectedRow_ = 0, height_ = 0;   // the height is that of all tabs
    int32_t first_ = 0;                                 // the first tab that is shown, when a single line is scrolled
    bool hasArrows_ = false;
    RECT nextArrow_, previousArrow_;

    uint32_t pressed_ = 0;   // TCHT_ONNEXTARROW or TCHT_ONPREVARROW
    bool isOverPressed_ = false, skipsTick_ = false;
    // The tab on which a button went down. Scripts that hear of it may add tabs or write on them: the click, and the second one of a double
    // click, are still for this one.
    struct Clicked {
        int32_t index = -1;
        intptr_t value = 0;
        POINT onScreen;
    } clicked_;
    int32_t hotTab_ = -1;   // under the pointer
    uint32_t hotArrow_ = 0;
};

std::vector<std::string_view> linesOf(const std::string& label);   // without empty ones

class WithFont {   // a font for as long as this lives
public:
    WithFont(HDC context, LOGFONTA font, int32_t turn);
    ~WithFont();
    WithFont& operator=(WithFont&&) = delete;

private:
    HDC context_;
    HFONT font_;
    HGDIOBJ before_;
};

}   // namespace tabs
