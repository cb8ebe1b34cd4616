// Messages of the tab control, its tabs and its selection.

#include "controls/tabs/tab_window.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "controls/classes.h"
#include "controls/tooltip.h"
#include "platform/text.h"
#include "toolkit/drawing.h"
#include "toolkit/look.h"

using namespace platform;

namespace tabs {

namespace {

// The buffer is cleared as a whole, and gets whole characters.
void copyOut(const std::optional<std::string>& from, char*& buffer, int32_t size) {
    if (!from) {
        buffer = nullptr;
        return;
    }
    if (!buffer || size <= 0) return;
    std::memset(buffer, 0, static_cast<size_t>(size));
    const auto fitting = static_cast<uint32_t>(std::min(from->size(), static_cast<size_t>(size) - 1));
    std::memcpy(buffer, from->data(), fitting < from->size() ? wholeCharacters(from->c_str(), fitting) : fitting);
}

std::optional<std::string> copyOf(const char* text) {
    return text ? std::optional<std::string>(text) : std::nullopt;
}

// What a program passes in place of creation data (`tabStyle`).
uint32_t ownStyleIn(const void* creationData) {
    const auto value = reinterpret_cast<uintptr_t>(creationData);
    return value >> 32 || lowHalf(static_cast<intptr_t>(value)) ? 0 : static_cast<uint32_t>(value);
}

Position positionOf(uint32_t style) {
    if (style & TCSX_LEFT) return Position::left;
    if (style & TCSX_RIGHT) return Position::right;
    if (style & TCSX_BOTTOM) return Position::bottom;
    if (style & TCSX_LEFTRIGHT) return Position::left_and_right;
    return style & TCSX_TOPBOTTOM ? Position::top_and_bottom : Position::top;
}

}   // namespace

TabControl::TabControl(HWND window, const CREATESTRUCTA& made)
    : NotifyingControl(window),
      style_(lowHalf(made.style) | ownStyleIn(made.creationData)),
      backgroundColor_(GetSysColor(COLOR_BTNFACE)),
      tabColor_(GetSysColor(COLOR_BTNFACE)),
      textColor_(GetSysColor(COLOR_BTNTEXT)),
      font_(GetStockObject(SYSTEM_FONT)) {}

TabControl::~TabControl() {
    KZImageList_Destroy(images_);
    if (IsWindow(tips_)) DestroyWindow(tips_);
}

intptr_t TabControl::answer(uint32_t message, uintptr_t word, intptr_t value) {
    if (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK) relay(message, word, value);
    switch (message) {
    case WM_CREATE: applyStyle(style_); return 0;
    case WM_SIZE:
        if (word != SIZE_RESTORED && word != SIZE_MAXIMIZED) return 0;
        client_ = {0, 0, lowHalf(value), highHalf(value)};
        first_ = 0;
        layOut();
        return 0;
    case WM_SETREDRAW:
        redraws_ = word != 0;
        layOut();
        return 0;
    case WM_PAINT: {
        const controls::Painting context(window_, static_cast<HDC>(word), 0);
        paint(context);
        return 0;
    }
    case WM_SETFONT:
        setFont(static_cast<HFONT>(word));
        layOut();
        return 0;
    case WM_GETFONT: return font_;
    case WM_STYLECHANGED: {
        const uint32_t after = reinterpret_cast<const STYLESTRUCT*>(value)->after;
        if (static_cast<int32_t>(word) == GWL_STYLE && lowHalf(after) != lowHalf(style_))
            applyStyle((style_ & 0xFFFF0000) | lowHalf(after));
        return 0;
    }
    case WM_NOTIFY:
        if (auto* header = reinterpret_cast<NMHDR*>(value); header && header->code == TTN_NEEDTEXTA)
            answerTip(*reinterpret_cast<NMTTDISPINFOA*>(header));
        return 0;
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;

    case WM_SETFOCUS:
        notify(NM_SETFOCUS);
        focused_ = selected_;
        invalidateSelected();
        return 0;
    case WM_KILLFOCUS:
        notify(NM_KILLFOCUS);
        focused_ = -1;
        invalidateSelected();
        return 0;
    case WM_KEYDOWN: pressKey(static_cast<int32_t>(word), value); break;   // F1 asks for help
    case WM_TIMER: repeat(word); return 0;
    case WM_MOUSEMOVE: move(pointOf(value)); return 0;
    case WM_MOUSELEAVE: setHot(-1, 0); return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (message == WM_LBUTTONDOWN) noteClicked(pointOf(value));
        if (message == WM_LBUTTONDBLCLK) tellClick(NM_DBLCLK, pointOf(value));
        press(pointOf(value));
        return 0;
    case WM_LBUTTONUP:
        tellClick(NM_CLICK, pointOf(value));
        release(pointOf(value));
        return 0;
    case WM_RBUTTONDOWN:
        noteClicked(pointOf(value));
        endPress(true);
        return 0;
    case WM_RBUTTONDBLCLK: tellClick(NM_RDBLCLK, pointOf(value)); return 0;
    case WM_RBUTTONUP: tellClick(NM_RCLICK, pointOf(value)); break;   // and the system asks for a menu
    case WM_CAPTURECHANGED: endPress(false); return 0;
    default:
        if (message >= TCM_GETBKCOLOR && message <= TCM_SETFULLSTYLE)
            return answerTabs(message, static_cast<int32_t>(word), value);
    }
    return DefWindowProcA(window_, message, word, value);
}

intptr_t TabControl::answerTabs(uint32_t message, int32_t index, intptr_t value) {
    const auto color = static_cast<COLORREF>(value);
    const auto setColor = [&](COLORREF& which) {
        which = color;
        invalidate(true);
        return 1;
    };
    auto* const item = reinterpret_cast<TCITEMEXT*>(value);
    auto* const place = reinterpret_cast<RECT*>(value);
    switch (message) {
    case TCM_GETBKCOLOR: return backgroundColor_;
    case TCM_SETBKCOLOR: return setColor(backgroundColor_);
    case TCM_GETTEXTCOLOR: return textColor_;
    case TCM_SETTEXTCOLOR: return setColor(textColor_);
    case TCM_GETTABCOLOR: return tabColor_;
    case TCM_SETTABCOLOR: return setColor(tabColor_);

    case TCM_GETIMAGELIST: return reinterpret_cast<intptr_t>(images_);
    case TCM_SETIMAGELIST: {
        auto* const before = std::exchange(images_, reinterpret_cast<KZ_BITMAPLIST*>(value));
        layOut();
        return reinterpret_cast<intptr_t>(before);
    }
    case TCM_REMOVEIMAGE: removeImage(index); return 0;

    case TCM_GETITEMCOUNT: return count();
    case TCM_GETITEMA:
        if (!isTab(index) || !item) return 0;
        read(tab(index), *item);
        return 1;
    case TCM_SETITEMA:
        if (!isTab(index) || !item) return 0;
        write(tab(index), *item);
        layOut();
        return 1;
    case TCM_INSERTITEMA:
        // Without memory for the texts nothing has changed.
        return index < 0 || index > count() || !item ? -1 : withinMemory(-1, [&] { return insert(index, *item); });
    case TCM_DELETEITEM:
        if (!isTab(index)) return 0;
        remove(index);
        return 1;
    case TCM_DELETEALLITEMS: removeAll(); return 1;
    case TCM_GETITEMRECT:
        if (!isTab(index) || !place) return 0;
        *place = tab(index).place;
        return 1;

    case TCM_GETCURSEL:
    case TCM_GETCURFOCUS: return selected_;
    case TCM_SETCURSEL:
    case TCM_SETCURFOCUS: return select(index, false);
    case TCM_HITTEST: {
        auto* const hit = reinterpret_cast<TCHITTESTINFO*>(value);
        if (!hit) return -1;
        const int32_t found = hitTab(hit->point);
        hit->flags = (found < 0 ? TCHT_NOWHERE : partAt(found, hit->point)) | hitArrow(hit->point);
        return found;
    }
    case TCM_ADJUSTRECT:
        if (place) {
            const int32_t sign = index ? -1 : 1;
            *place = {place->left + sign * margins_.left, place->top + sign * margins_.top,
                      place->right - sign * margins_.right, place->bottom - sign * margins_.bottom};
        }
        return 0;
    case TCM_GETROWCOUNT: return rows_;
    case TCM_SETPADDING: {
        const SIZE padding{lowHalf(value), highHalf(value)};
        padding_ = isUpright() ? SIZE{padding.cy, padding.cx} : padding;
        layOut();
        return 0;
    }
    case TCM_SETITEMEXTRA: return 1;   // nothing reads it
    case TCM_SETITEMSIZE: {
        const SIZE before = std::exchange(fixedSize_, {lowHalf(value), highHalf(value)});
        return halves(before.cx, before.cy);
    }
    case TCM_GETTOOLTIPS: return tips_;
    case TCM_SETTOOLTIPS:
        removeTips();
        tips_ = static_cast<HWND>(value);
        addTips();
        return 0;
    case TCM_SETFULLSTYLE: applyStyle(static_cast<uint32_t>(value)); return 0;
    default: return DefWindowProcA(window_, message, static_cast<uintptr_t>(index), value);
    }
}

// ---- style and font -------------------------------------------------------------------------------------------------

void TabControl::applyStyle(uint32_t style) {
    removeTips();
    style_ = style;
    const uint32_t before = styleOf(window_);
    SetWindowLongA(window_, GWL_STYLE, (before & 0xFFFF0000) | lowHalf(style));
    position_ = positionOf(style);
    first_ = 0;
    setFont(font_);
    if (has(TCS_TOOLTIPS | TCSX_TIPS) && !tips_)
        tips_ = CreateWindowExA(0, control_classes::tooltip, "", WS_POPUP | TTS_ALWAYSTIP, 0, 0, 0, 0, window_, 0,
                                nullptr, nullptr);
    layOut();
}

void TabControl::setFont(HFONT font) {
    font_ = font;
    labelFont_ = {};
    GetObjectA(font, sizeof labelFont_, &labelFont_);
    selectedFont_ = labelFont_;
    if (has(TCSX_BOLDSELECTED)) selectedFont_.weight = labelFont_.weight >= FW_BOLD ? 900 : FW_BOLD;
    for (Tab& each : tabs_) each.isMeasured = false;
}

// ---- tabs -----------------------------------------------------------------------------------------------------------

void TabControl::write(Tab& tab, const TCITEMEXT& item) const {
    if (item.mask & TCIF_TEXT) {
        tab.label = copyOf(item.text);
        tab.isMeasured = false;
    }
    if (item.mask & TCIF_TIPTEXT) tab.tip = copyOf(item.tipText);
    if (item.mask & TCIF_IMAGE) tab.image = item.image;
    if (item.mask & TCIF_PARAM) tab.value = item.value;
    if (item.mask & TCIF_BITMAP) tab.bitmap = item.bitmap;
    if (item.mask & TCIF_BKCOLOR) tab.backgroundColor = item.backgroundColor;
    if (item.mask & TCIF_TABCOLOR) tab.color = item.tabColor;
    if (item.mask & TCIF_TEXTCOLOR) tab.textColor = item.textColor;
    if (item.mask & TCIF_DISABLED) tab.isDisabled = item.disabled != 0;
    if (item.mask & TCIF_VISIBLE) tab.isVisible = item.visible != 0;
}

void TabControl::read(const Tab& tab, TCITEMEXT& item) const {
    if (item.mask & TCIF_TEXT) copyOut(tab.label, item.text, item.textSize);
    if (item.mask & TCIF_TIPTEXT) copyOut(tab.tip, item.tipText, item.tipTextSize);
    if (item.mask & TCIF_IMAGE) item.image = tab.image;
    if (item.mask & TCIF_PARAM) item.value = tab.value;
    if (item.mask & TCIF_BITMAP) item.bitmap = tab.bitmap;
    if (item.mask & TCIF_BKCOLOR) item.backgroundColor = tab.backgroundColor.value_or(backgroundColor_);
    if (item.mask & TCIF_TABCOLOR) item.tabColor = tab.color.value_or(tabColor_);
    if (item.mask & TCIF_TEXTCOLOR) item.textColor = tab.textColor.value_or(textColor_);
    if (item.mask & TCIF_DISABLED) item.disabled = tab.isDisabled;
    if (item.mask & TCIF_VISIBLE) item.visible = tab.isVisible;
}

int32_t TabControl::insert(int32_t index, const TCITEMEXT& item) {
    Tab added;
    write(added, item);
    tabs_.insert(tabs_.begin() + index, std::move(added));
    if (selected_ >= index) ++selected_;
    if (focused_ >= index) ++focused_;
    hotTab_ = -1;
    layOut();
    return index;
}

void TabControl::remove(int32_t index) {
    for (int32_t* each : {&selected_, &focused_}) *each = *each == index ? -1 : *each - (*each > index ? 1 : 0);
    removeTips();
    tabs_.erase(tabs_.begin() + index);
    first_ = 0;
    hotTab_ = -1;
    layOut();
}

void TabControl::removeAll() {
    removeTips();
    tabs_.clear();
    selected_ = focused_ = hotTab_ = -1;
    first_ = 0;
    layOut();
}

void TabControl::removeImage(int32_t image) {
    if (!images_ || image < 0) return;
    for (Tab& each : tabs_) {
        if (each.image == image)
            each.image = -1;
        else if (each.image > image)
            --each.image;
    }
    KZImageList_Remove(images_, image);
    layOut();
}

int32_t TabControl::select(int32_t index, bool tellsParent) {
    if (index < -1 || index >= count()) return -1;
    if (index == selected_) return index;
    NMTCSELCHANGE change{{}, selected_, index};
    if (tellsParent) {
        const intptr_t wanted = isTab(index) ? tab(index).value : 0;
        if (notify(change.header, TCN_SELCHANGING) == 1 || !IsWindow(window_)) return -1;
        if (wanted && !(isTab(index) && tab(index).value == wanted))   // the parent has removed or moved others
            index = static_cast<int32_t>(std::ranges::find(tabs_, wanted, &Tab::value) - tabs_.begin());
        if (index >= count()) return -1;
        change.after = index;
    }
    const int32_t before = std::exchange(selected_, index);
    if (GetFocus() == window_) focused_ = index;
    layOut(Reason::selected);
    if (tellsParent) notify(change.header, TCN_SELCHANGE);
    return before;
}

}   // namespace tabs

intptr_t KZTCProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return tabs::TabControl::procedure(window, message, word, value);
}
