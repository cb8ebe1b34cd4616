// A window of the class "KZHeader32_80": items side by side, whose widths and order a person can change.
//
// Nothing keeps a place: each item stands behind those before it. The parent may do anything while it hears of something, so
// an item counts afterwards only while there is one of this index.

#include "controls/views/header.h"

#include <algorithm>
#include <utility>

#include "controls/classes.h"
#include "controls/notifying_control.h"
#include "controls/views/list_view_items.h"
#include "platform/module.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/pictures.h"

namespace list_views {

namespace {

// near_divider reaches to both sides of an item's right edge. A press turns into a move only when
// the pointer has gone more than drag_threshold sideways.
constexpr int32_t near_divider = 4, drag_threshold = 4, air_above = 2, air_below = 2;
constexpr uint32_t resize_cursor = 12000, open_cursor = 12001;

// The pointer's shapes over a divider. They are there while there is a header.
class Cursors {
public:
    void use() {
        // The first header loads the shapes and the last one destroys them; those between only
        // count.
        if (users_++) return;
        const HMODULE library = GetModuleHandleA("rari80.dll");
        resize_ = LoadCursorA(library, platform::atomName(resize_cursor));
        open_ = LoadCursorA(library, platform::atomName(open_cursor));
    }
    void leave() {
        if (--users_) return;
        DestroyCursor(resize_);
        DestroyCursor(open_);
    }
    HCURSOR of(uint32_t hit) const { return hit == HHT_ONDIVOPEN ? open_ : resize_; }

private:
    int32_t users_ = 0;
    HCURSOR resize_ = 0, open_ = 0;
};
// Counted for each thread by itself, so use() and leave() of one header must run on the same
// thread.
thread_local Cursors cursors;

// Holds the items and turns mouse messages into notifications for the parent. press() starts
// something, move() carries it on, and release() ends it and reports the result; end() alone gives
// it up without a word. Widths change here once the parent agrees, but a new order is only
// reported.
class Header : public NotifyingControl<Header> {
    friend Recorded;
    Header(HWND window, const CREATESTRUCTA& creation) : NotifyingControl(window), style_(creation.style) {
        cursors.use();
    }
    ~Header() { cursors.leave(); }

    struct Heading {
        // An item inserted without HDI_WIDTH keeps the width of 10.
        int32_t width = 10, format = 0;
        Label text;
        HBITMAP bitmap = 0;
        intptr_t value = 0;
    };
    // `tracking` is a divider being dragged and `pressing` a button held on an item. With
    // HDS_DRAGDROP `pressing` becomes `moving` once the pointer has gone far enough. end() leads
    // back to `nothing`.
    enum class Doing : uint8_t { nothing, tracking, pressing, moving };

    int32_t count() const { return static_cast<int32_t>(items_.size()); }
    bool isItem(int64_t index) const { return index >= 0 && index < count(); }
    Heading& item(int32_t index) { return items_[static_cast<size_t>(index)]; }
    void redraw() const { InvalidateRect(window_, nullptr, 0); }

    // Adds up the widths as far as the item. Widths of 50, 0 and 80 put item 1 at 50 to 50 and
    // item 2 at 50 to 130. The index must be below count().
    RECT placeOf(int32_t index) const {
        RECT place{0, 0, 0, client_.bottom};
        for (int32_t each = 0; each <= index; ++each) {
            place.left = place.right;
            place.right += items_[static_cast<size_t>(each)].width;
        }
        return place;
    }
    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerItems(uint32_t message, int32_t index, intptr_t value);
    intptr_t insert(int32_t index, const HDITEMA& given);
    void set(Heading& own, const HDITEMA& given);
    void get(const Heading& own, HDITEMA& asked) const;
    int32_t hitTest(HDHITTESTINFO& hit) const;
    void changeStyle();

    intptr_t notifyItem(int32_t code, int32_t index, int32_t button, const HDITEMA* change = nullptr) const;
    intptr_t notifyWidth(int32_t code, int32_t button, int32_t width) const;
    void press(POINT point, int32_t button, bool twice);
    void move(POINT point);
    void release(POINT point, int32_t button);
    void end();   // of whatever the mouse was doing
    void drawLine() const;
    int32_t gapAt(int32_t x) const;   // an item's index once it is moved there
    bool showCursor() const;
    void follow(POINT point);

    void paint();
    void paintItem(HDC context, int32_t index, const RECT& place);

    // The style as last seen; changeStyle() compares it with the window's to find what has
    // changed.
    uint32_t style_;
    HFONT font_ = usualFont();
    RECT client_;
    std::vector<Heading> items_;
    Doing doing_ = Doing::nothing;
    // active_ is the item last pressed and outlasts end(), because release() still needs it. over_
    // is the item drawn as under the pointer. lineX_ is where the moving line stands, -1 for none.
    // pressedX_ is where the button went down.
    int32_t active_ = -1, over_ = -1, lineX_ = -1, pressedX_ = 0;
    bool showsPressed_ = false;
};

// ---- items ----------------------------------------------------------------------------------------------------------

void Header::set(Heading& own, const HDITEMA& given) {
    // A negative width would make later items overlap earlier ones in placeOf(), so it becomes 0.
    if (given.mask & HDI_WIDTH) own.width = std::max(0, given.width);
    if (given.mask & HDI_TEXT) own.text.set(given.text);
    if (given.mask & HDI_FORMAT) own.format = given.format;
    if (given.mask & HDI_LPARAM) own.value = given.value;
    if (given.mask & HDI_BITMAP) own.bitmap = given.bitmap;
    redraw();
}

void Header::get(const Heading& own, HDITEMA& asked) const {
    if (asked.mask & HDI_WIDTH) asked.width = own.width;
    if (asked.mask & HDI_TEXT && asked.text && asked.textCapacity > 0) {
        // Zeroes the full textCapacity, so the caller's buffer must really be that large.
        std::memset(asked.text, 0, static_cast<size_t>(asked.textCapacity));
        copyText(asked.text, asked.textCapacity, own.text.text());
    }
    if (asked.mask & HDI_FORMAT) asked.format = own.format;
    if (asked.mask & HDI_LPARAM) asked.value = own.value;
    if (asked.mask & HDI_BITMAP) asked.bitmap = own.bitmap;
}

intptr_t Header::insert(int32_t index, const HDITEMA& given) {
    if (index < 0) return -1;
    // An index past the end appends: 99 with three items becomes 3, and that is what the sender
    // gets back.
    index = std::min(index, count());
    items_.insert(items_.begin() + index, Heading());
    set(item(index), given);
    return index;
}

intptr_t Header::answerItems(uint32_t message, int32_t index, intptr_t value) {
    auto* given = reinterpret_cast<HDITEMA*>(value);
    // Comes before the isItem() test, because an index equal to the count is valid for inserting.
    if (message == HDM_INSERTITEMA) return given ? insert(index, *given) : -1;
    if (!isItem(index)) return 0;
    if (message == HDM_DELETEITEM) {   // without a record
        items_.erase(items_.begin() + index);
        redraw();
        return 1;
    }
    if (!given) return 0;
    message == HDM_GETITEMA ? get(item(index), *given) : set(item(index), *given);
    return 1;
}

int32_t Header::hitTest(HDHITTESTINFO& hit) const {
    const POINT point = hit.point;
    hit.item = -1;
    // Outside the client area the flags can combine, such as HHT_TOLEFT with HHT_ABOVE, and no
    // item is named.
    hit.flags = (point.x < 0 ? HHT_TOLEFT : 0) | (point.x >= client_.right ? HHT_TORIGHT : 0) |
                (point.y < 0 ? HHT_ABOVE : 0) | (point.y >= client_.bottom ? HHT_BELOW : 0);
    if (hit.flags) return -1;
    const auto found = [&](int32_t index, uint32_t flags) {
        hit.flags = flags;
        return hit.item = index;
    };
    // Items of no width come first, since otherwise the divider before them would cover them and
    // they could not be opened again. With widths of 50, 0 and 80, x = 52 opens item 1, while x =
    // 47 is the divider of item 0. Of several such items at one place the last is taken.
    for (int32_t index = count() - 1; index >= 0; --index)
        if (const RECT place = placeOf(index);
            place.left == place.right && point.x >= place.right && point.x < place.right + near_divider)
            return found(index, HHT_ONDIVOPEN);
    for (int32_t index = 0; index < count(); ++index) {
        const RECT place = placeOf(index);
        // Tested before the item's own area, so the first pixels of an item belong to the divider
        // before it. With two items 100 wide, 96 to 103 is the divider of item 0 and 104 lies on
        // item 1.
        if (point.x >= place.right - near_divider && point.x < place.right + near_divider)
            return found(index, HHT_ONDIVIDER);
        if (point.x >= place.left && point.x < place.right) return found(index, HHT_ONHEADER);
    }
    return found(-1, HHT_NOWHERE);
}

// ---- what the parent hears ------------------------------------------------------------------------------------------

intptr_t Header::notifyItem(int32_t code, int32_t index, int32_t button, const HDITEMA* change) const {
    NMHEADER told{{}, index, button, change};
    return notify(told.header, code);
}

intptr_t Header::notifyWidth(int32_t code, int32_t button, int32_t width) const {
    // Lives on the stack, so the parent can read the record only during the notification.
    HDITEMA change{};
    change.mask = HDI_WIDTH;
    change.width = width;
    return notifyItem(code, active_, button, &change);
}

// ---- the mouse ------------------------------------------------------------------------------------------------------

void Header::drawLine() const {   // drawn twice it is gone
    if (lineX_ >= 0) drawMovingLine(window_, lineX_, client_);
}

void Header::press(POINT point, int32_t button, bool twice) {
    HDHITTESTINFO hit{point, 0, -1};
    const int32_t index = hitTest(hit);
    const bool isDivider = hit.flags & (HHT_ONDIVIDER | HHT_ONDIVOPEN);
    if (twice) {
        // Button 2, the middle one, has no such notification here.
        if (button < 2) notify(button ? NM_RDBLCLK : NM_DBLCLK);
        notifyItem(isDivider ? HDN_DIVIDERDBLCLICKA : HDN_ITEMDBLCLICKA, index, button);
        // A double click on a divider starts no tracking, but one on an item goes on below as a
        // press.
        if (isDivider) return;
    }
    // Catches both a point on no item and an item that the parent removed while it was told of the
    // double click.
    if (!isItem(index)) return;
    active_ = index;
    lineX_ = -1;
    pressedX_ = point.x;
    if (isDivider) {
        // An answer other than 0 forbids the tracking.
        if (notifyWidth(HDN_BEGINTRACKA, button, item(index).width) || !isItem(index)) return;
        doing_ = Doing::tracking;
    } else if (style_ & (HDS_BUTTONS | HDS_DRAGDROP)) {
        doing_ = Doing::pressing;
        showsPressed_ = style_ & HDS_BUTTONS;
        redraw();
        UpdateWindow(window_);
    } else {
        return;
    }
    // With the capture, moves and the button's release arrive even from outside the window.
    SetCapture(window_);
}

int32_t Header::gapAt(int32_t x) const {
    int32_t gap = 0;
    // Counts the other items whose middle lies left of x. With three items 100 wide and item 0
    // active, x = 160 has passed only the middle at 150, so the item would get index 1.
    for (int32_t each = 0; each < count(); ++each)
        if (const RECT place = placeOf(each); each != active_ && x > (place.left + place.right) / 2) ++gap;
    return gap;
}

void Header::move(POINT point) {
    // The program may have deleted the item while the button was down.
    if (doing_ != Doing::nothing && !isItem(active_)) return end();
    if (doing_ == Doing::nothing) return follow(point);
    if (doing_ == Doing::pressing) {
        const bool isOver = placeOf(active_).contains(point) && style_ & HDS_BUTTONS;
        // The pressed look goes while the pointer is off the item and returns with it.
        if (std::exchange(showsPressed_, isOver) != isOver) redraw();
        if (!(style_ & HDS_DRAGDROP) || std::abs(point.x - pressedX_) <= drag_threshold) return;
        // Goes straight on into the next block, so the line appears with this same move.
        doing_ = Doing::moving;
    }
    if (doing_ == Doing::moving) {   // the line shows where the item goes
        drawLine();
        // `gap` leaves the active item out, so from its place on one is added to get an index in
        // the present row. For item 0 of three with gap 1 that is 2, and the line stands at the
        // left edge of item 2.
        const int32_t gap = gapAt(point.x), beside = gap + (gap >= active_);
        // Behind the last item there is no left edge to take, so the line goes on that item's last
        // pixel.
        lineX_ = std::max(0, beside < count() ? placeOf(beside).left : placeOf(count() - 1).right - 1);
        return drawLine();
    }
    if (point.x == lineX_) return;
    // The old line has to be drawn over before lineX_ changes, or it would stay on the screen.
    drawLine();
    lineX_ = point.x;
    drawLine();
    // The item keeps its width while tracking; the parent only hears what it would be.
    notifyWidth(HDN_TRACKA, 0, std::max(0, point.x - placeOf(active_).left));
}

void Header::end() {
    // doing_ is cleared first because ReleaseCapture() sends WM_CAPTURECHANGED, which calls end()
    // again; that second call then returns at once.
    const Doing before = std::exchange(doing_, Doing::nothing);
    if (before == Doing::nothing) return;
    if (before != Doing::pressing) drawLine();
    lineX_ = -1;
    if (std::exchange(showsPressed_, false)) redraw();
    if (GetCapture() == window_) ReleaseCapture();
}

void Header::release(POINT point, int32_t button) {
    // end() forgets this, so it is read before.
    const Doing before = doing_;
    end();
    if (isItem(active_) && before == Doing::tracking) {
        // With the item's left edge at 50, letting go at 130 makes it 80 wide; anything left of 50
        // gives 0.
        const int32_t width = std::max(0, point.x - placeOf(active_).left);
        notifyWidth(HDN_ENDTRACKA, button, width);
        // The parent can refuse the width with an answer other than 0, or delete the item while it
        // is asked.
        if (!notifyWidth(HDN_ITEMCHANGINGA, button, width) && isItem(active_)) {
            item(active_).width = width;
            redraw();
            notifyWidth(HDN_ITEMCHANGEDA, button, width);
        }
    } else if (isItem(active_) && before == Doing::pressing && style_ & HDS_BUTTONS) {
        notifyItem(HDN_ITEMCLICKA, active_, button);
    } else if (isItem(active_) && before == Doing::moving) {
        HDITEMA change{};
        change.mask = HDI_ORDER;
        change.order = gapAt(point.x);
        // The items stay in their order here; the parent learns the new index and has to act on
        // it. Dropping an item at its own place is not reported.
        if (change.order != active_) notifyItem(HDN_ENDDRAG, active_, button, &change);
    }
    if (button < 2) notify(button ? NM_RCLICK : NM_CLICK);
}

void Header::follow(POINT point) {
    HDHITTESTINFO hit{point, 0, -1};
    hitTest(hit);
    // Only an enabled header with HDS_BUTTONS shows the item under the pointer, so in other cases
    // over_ goes back to -1.
    const int32_t over = style_ & HDS_BUTTONS && IsWindowEnabled(window_) ? hit.item : -1;
    if (std::exchange(over_, over) != over) redraw();
    // No WM_MOUSEMOVE comes from outside the window, so it is WM_MOUSELEAVE that clears over_.
    if (over >= 0) platform::tellWhenLeft(window_);
}

bool Header::showCursor() const {
    // WM_SETCURSOR carries no position, so the pointer is asked for its place.
    HDHITTESTINFO hit{platform::mapped(platform::pointerPlace(), 0, window_), 0, 0};
    hitTest(hit);
    if (!(hit.flags & (HHT_ONDIVIDER | HHT_ONDIVOPEN))) return false;
    SetCursor(cursors.of(hit.flags));
    return true;
}

// ---- painting -------------------------------------------------------------------------------------------------------

void Header::changeStyle() {
    const uint32_t style = platform::styleOf(window_);
    // The exclusive or leaves the bits that differ; of these HDS_BUTTONS calls for a new painting.
    if ((std::exchange(style_, style) ^ style) & HDS_BUTTONS) redraw();
}

void Header::paint() {
    // Done before BeginPaint, so that what changeStyle() invalidates is painted in this same pass.
    if (platform::styleOf(window_) != style_) changeStyle();
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window_, &paint);
    const int32_t saved = SaveDC(context);
    SelectObject(context, font_);
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(IsWindowEnabled(window_) ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
    for (int32_t index = 0; index < count(); ++index)
        if (const RECT place = placeOf(index); !place.within(paint.paint).isEmpty()) paintItem(context, index, place);
    RECT rest = client_;
    // The strip behind the last item must be filled too, since WM_ERASEBKGND erases nothing.
    if (count()) rest.left = placeOf(count() - 1).right;
    if (!rest.isEmpty()) {
        FillRect(context, &rest, GetSysColorBrush(COLOR_BTNFACE));
        rest.top = rest.bottom - 1;
        FillRect(context, &rest, GetSysColorBrush(COLOR_BTNSHADOW));
    }
    RestoreDC(context, saved);
    EndPaint(window_, &paint);
}

void Header::paintItem(HDC context, int32_t index, const RECT& place) {
    const bool isPressed = showsPressed_ && index == active_, isOver = index == over_ && doing_ == Doing::nothing;
    // The parent draws all of such an item, ground and edges included, and gets the item's value
    // with the request.
    if (const Heading& own = item(index); own.format & HDF_OWNERDRAW) {
        const uint32_t state = showsPressed_ ? ODS_SELECTED : 0;
        return platform::controls::drawByParent(window_, context, place, ODT_HEADER, state, ODA_DRAWENTIRE, index,
                                                static_cast<uintptr_t>(own.value));
    }
    const int32_t ground = isPressed ? platform::pressed_shade : isOver ? platform::over_shade : COLOR_BTNFACE;
    // `right` ends one pixel above the bottom, so the line below runs through unbroken.
    const RECT below{place.left, place.bottom - 1, place.right, place.bottom},
        right{place.right - 1, place.top, place.right, place.bottom - 1};
    FillRect(context, &place, GetSysColorBrush(ground));
    FillRect(context, &right, GetSysColorBrush(COLOR_3DLIGHT));
    FillRect(context, &below, GetSysColorBrush(COLOR_BTNSHADOW));

    const Heading& own = item(index);
    // The two lowest bits of the format hold the alignment.
    const int32_t side = own.format & 3, inset = platform::column_text_inset;
    RECT inside{place.left + inset, place.top, place.right - inset, place.bottom};
    // An item too narrow for the insets shows just its ground and edges.
    if (inside.isEmpty()) return;
    // Without a picture this level isn't restored here; the RestoreDC in paint() goes back past
    // it.
    const int32_t saved = SaveDC(context);
    if (BITMAP picture; own.bitmap && GetObjectA(own.bitmap, sizeof picture, &picture)) {
        // Negative when the picture is wider than the room: aligned right it then loses its left
        // part, centred a part on both sides. The clipping below cuts what sticks out.
        const int32_t rest = inside.width() - picture.width,
                      left = inside.left + (side == HDF_RIGHT    ? rest
                                            : side == HDF_CENTER ? rest / 2
                                                                 : 0),
                      top = place.top + (place.height() - picture.height) / 2;
        IntersectClipRect(context, inside.left, place.top + (style_ & HDS_BUTTONS ? air_above : 0), inside.right,
                          place.bottom - air_below);
        BitBlt(context, left, top, picture.width, picture.height, platform::OnBitmap(own.bitmap), 0, 0, SRCCOPY);
        // Takes the clipping away again, so that the text isn't cut by it.
        RestoreDC(context, saved);
    }
    const std::string text = cutToWidth(context, own.text.text(), inside.width());
    DrawTextA(context, text.c_str(), -1, &inside,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX |
                  (side == HDF_RIGHT    ? DT_RIGHT
                   : side == HDF_CENTER ? DT_CENTER
                                        : DT_LEFT));
}

// ---- messages -------------------------------------------------------------------------------------------------------

intptr_t Header::answer(uint32_t message, uintptr_t word, intptr_t value) {
    const POINT point = platform::pointOf(value);
    switch (message) {
    case HDM_GETITEMCOUNT: return count();
    case HDM_INSERTITEMA:
    case HDM_DELETEITEM:
    case HDM_GETITEMA:
    case HDM_SETITEMA: return answerItems(message, static_cast<int32_t>(word), value);
    case HDM_HITTEST:
        if (!value) return -1;
        return hitTest(*reinterpret_cast<HDHITTESTINFO*>(value));
    case HDM_LAYOUT: {
        if (!value) return 0;
        const auto& layout = *reinterpret_cast<const HDLAYOUT*>(value);
        // A font 13 pixels high gives a header of 17, with 2 above and 2 below. The header only
        // fills in the position; moving the window is left to the sender.
        const int32_t textHeight = platform::metricsOf(platform::Measuring(window_, font_)).height;
        const RECT& room = *layout.rectangle;
        *layout.position = {window_,
                            0,
                            room.left,
                            room.top,
                            room.width(),
                            textHeight + air_above + air_below,
                            SWP_NOZORDER | SWP_NOACTIVATE};
        return 1;
    }

    case WM_CREATE: return 0;
    // For this message the two halves of the value are the new width and height.
    case WM_SIZE: client_ = {0, 0, point.x, point.y}; return 0;
    case WM_SETFONT:
        font_ = word ? static_cast<HFONT>(word) : usualFont();
        redraw();
        return 0;
    case WM_GETFONT: return font_;
    case WM_STYLECHANGED:
        if (word == static_cast<uintptr_t>(GWL_STYLE)) changeStyle();
        return 0;
    case WM_ENABLE: redraw(); return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTTAB;
    case WM_ERASEBKGND: return 1;   // painting covers everything
    case WM_PAINT: paint(); return 0;
    case WM_SETCURSOR:
        // Over anything but a divider the default handling picks the pointer's shape.
        if (platform::lowHalf(value) == HTCLIENT && showCursor()) return 1;
        break;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: press(point, 0, message == WM_LBUTTONDBLCLK); return 0;
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: press(point, 1, message == WM_RBUTTONDBLCLK); return 0;
    case WM_MBUTTONDOWN:
    case WM_MBUTTONDBLCLK: press(point, 2, message == WM_MBUTTONDBLCLK); return 0;
    case WM_MOUSEMOVE: move(point); return 0;
    case WM_MOUSELEAVE:
        if (std::exchange(over_, -1) >= 0) redraw();
        return 0;
    case WM_LBUTTONUP: release(point, 0); return 0;
    case WM_RBUTTONUP: release(point, 1); return 0;
    case WM_MBUTTONUP: release(point, 2); return 0;
    // If the capture goes elsewhere, whatever was under way is given up; the parent gets no end of
    // tracking and no new order.
    case WM_CAPTURECHANGED: end(); return 0;
    default: break;
    }
    return DefWindowProcA(window_, message, word, value);
}

}   // namespace

}   // namespace list_views

intptr_t KZHeaderProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return list_views::Header::procedure(window, message, word, value);
}
