#include "controls/tabs/tab_strip.h"

#include <algorithm>
#include <list>
#include <string>
#include <vector>

#include "controls/classes.h"
#include "controls/fonts/fonts.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/recorded.h"
#include "toolkit/look.h"
#include "toolkit/screen.h"

using namespace platform;

namespace tab_strip {

namespace {

constexpr char store_property[] = "KZStore";   // whose children `KZTabMsgAllChildren` sends messages to
constexpr int32_t usual_height = 26, inset = 3, gap = 8, emptyWidth = 10;

struct Tab : KZ_TAB {
    std::string text;
};

class Strip : public controls::Recorded<Strip> {
    friend Recorded;
    Strip(HWND window, const CREATESTRUCTA& made) : window_(window) {
        if (const auto* sizes = static_cast<const KZ_TABSTRIP*>(made.creationData)) height_ = sizes->height;
        SetPropA(window, store_property, nearAddress(this));
    }

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    Tab* find(uint32_t id);
    uint32_t add(uint32_t id, const KZ_TAB& tab);
    void layOut();
    intptr_t click(POINT point);
    void select(uint32_t id);
    void sendToChildren(uint32_t message) const;
    void sendToSelected(uint32_t message);
    void paint(HDC context) const;

    const HWND window_;
    int32_t height_ = usual_height;
    std::list<Tab> tabs_;   // the parent gets their addresses
};

class LabelFont {
public:
    LabelFont(HDC context, bool isBold)
        : context_(context),
          font_(shCreateFont(-MulDiv(8, screen_pixels_per_inch, 72), 0, 0, 0, isBold ? FW_BOLD : FW_NORMAL, 0, 0, 0,
                             ANSI_CHARSET, 0, 0, 0, DEFAULT_PITCH | FF_DONTCARE, "Arial")),
          before_(SelectObject(context, font_)) {}
    ~LabelFont() {
        SelectObject(context_, before_);
        DeleteObject(font_);
    }
    LabelFont& operator=(LabelFont&&) = delete;

private:
    HDC context_;
    HFONT font_;
    HGDIOBJ before_;
};

intptr_t Strip::answer(uint32_t message, uintptr_t word, intptr_t value) {
    const auto id = static_cast<uint32_t>(word);
    switch (message) {
    case WM_CREATE:
    case WM_COMMAND:
    case WM_MOUSEMOVE: return 0;
    case WM_DESTROY:
        EnumChildWindows(window_, KZTabCloseChildWindows, 0);
        RemovePropA(window_, store_property);
        return 0;
    case WM_SIZE:
        if (!value) return 0;
        InvalidateRect(window_, nullptr, 1);
        PostMessageA(window_, send_to_children, 0, has_changed);
        return 0;
    case WM_PAINT: {
        const controls::Painting context(window_, static_cast<HDC>(word), 0);
        paint(context);
        return 0;
    }
    case WM_LBUTTONDOWN: return click(pointOf(value));

    case add_tab: return value ? add(id, *reinterpret_cast<const KZ_TAB*>(value)) : 0;
    case remove_tab: {
        const auto found = std::ranges::find(tabs_, id, &Tab::id);
        if (found == tabs_.end()) return 1;
        tabs_.erase(found);
        return 0;
    }
    case attach_page: {
        Tab* const tab = value ? find(id) : nullptr;
        if (!tab) return 1;
        tab->page = static_cast<HWND>(value);
        tab->flags |= page_flag;
        return 0;
    }
    case tell_children: sendToChildren(tell_children); return 0;
    case select_tab: {
        const Tab* const tab = find(id);
        return tab ? click({tab->place.left + 1, tab->place.top + 1}) : 1;
    }
    case send_to_children: sendToChildren(static_cast<uint32_t>(value)); return 0;
    case selected_page: {
        const auto found =
            std::ranges::find_if(tabs_, [](const Tab& each) { return each.page && each.flags & selected_flag; });
        return found == tabs_.end() ? 0 : found->id;
    }
    case send_to_selected: sendToSelected(static_cast<uint32_t>(value)); return 0;
    default: return DefWindowProcA(window_, message, word, value);
    }
}

Tab* Strip::find(uint32_t id) {
    const auto found = std::ranges::find(tabs_, id, &Tab::id);
    return found == tabs_.end() ? nullptr : &*found;
}

uint32_t Strip::add(uint32_t id, const KZ_TAB& tab) {
    Tab& added = tabs_.emplace_back(Tab{tab, tab.label ? tab.label : ""});
    if (tab.label) added.label = added.text.c_str();
    added.id = id;
    layOut();
    return id;
}

void Strip::layOut() {   // all as wide as the widest label
    int32_t width = 0;
    const WindowContext context(window_);
    const LabelFont font(context, true);
    for (const Tab& each : tabs_) width = std::max(width, sizeOfLine(context, each.text).cx);
    if (std::ranges::none_of(tabs_, &Tab::label)) width = emptyWidth;
    int32_t left = 0;
    for (Tab& each : tabs_) {
        each.place = {left, inset, left + width + gap, height_ - inset};
        left = each.place.right;
    }
}

// The parent, or a page, may change the tabs or end the window whenever it is told something.
intptr_t Strip::click(POINT point) {
    const auto hit = std::ranges::find_if(tabs_, [=](const Tab& each) { return each.place.contains(point); });
    if (hit == tabs_.end()) return 1;
    if (hit->flags & selected_flag) return 0;
    const uint32_t id = hit->id;
    const HWND parent = GetParent(window_);
    if (SendMessageA(parent, is_selecting, id, reinterpret_cast<intptr_t>(static_cast<KZ_TAB*>(&*hit)))) return 0;
    const Tab* const tab = find(id);
    if (!IsWindow(window_) || !tab) return 0;
    if (!tab->page) {
        SendMessageA(parent, has_selected, id, reinterpret_cast<intptr_t>(static_cast<const KZ_TAB*>(tab)));
        sendToChildren(has_changed);
    }
    if (IsWindow(window_) && find(id)) select(id);
    return 0;
}

void Strip::select(uint32_t id) {
    std::vector<HWND> hidden;
    HWND shown = 0;
    for (Tab& each : tabs_) {
        each.flags = each.id == id ? each.flags | selected_flag : each.flags & ~selected_flag;
        if (each.id == id)
            shown = each.page;
        else if (each.page)
            hidden.push_back(each.page);
    }
    if (shown) {
        EnumChildWindows(shown, KZTabShowChildWindows, SW_SHOW);
        ShowWindow(shown, SW_SHOW);
    }
    for (const HWND each : hidden) ShowWindow(each, SW_HIDE);
    InvalidateRect(window_, nullptr, 0);
    UpdateWindow(window_);
}

void Strip::sendToChildren(uint32_t message) const {
    const KZ_TABMESSAGE sent{0, message, 0, 0};
    EnumChildWindows(window_, KZTabMsgAllChildren, reinterpret_cast<intptr_t>(&sent));
}

void Strip::sendToSelected(uint32_t message) {
    std::vector<HWND> pages;
    for (const Tab& each : tabs_)
        if (each.page && each.flags & selected_flag) pages.push_back(each.page);
    for (const HWND each : pages) SendMessageA(each, message, 0, 0);
}

void Strip::paint(HDC context) const {
    const RECT client = clientArea(window_);
    fillInSystemColor(context, client, COLOR_BTNFACE);
    if (tabs_.empty()) return;
    const int32_t bottom = tabs_.front().place.bottom;
    fillInSystemColor(context, {0, bottom, client.right, bottom + 1}, COLOR_3DLIGHT);
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(COLOR_BTNTEXT));
    for (const Tab& each : tabs_) {
        RECT place = each.place;
        const bool isSelected = each.flags & selected_flag;
        if (isSelected) {   // it opens into the display area
            fillInSystemColor(context, {place.left, place.top, place.right, bottom + 1}, COLOR_3DLIGHT);
            fillInSystemColor(context, {place.left + 1, place.top, place.right - 1, bottom + 1}, COLOR_BTNFACE);
            fillInSystemColor(context, {place.left, place.top - 1, place.right, place.top + 1}, COLOR_HIGHLIGHT);
        }
        const LabelFont font(context, isSelected);
        DrawTextA(context, each.text.data(), static_cast<int32_t>(each.text.size()), &place,
                  DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
}

}   // namespace

}   // namespace tab_strip

intptr_t kzTabProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return tab_strip::Strip::procedure(window, message, word, value);
}

int32_t kzTabHardLink() {
    return 0;
}

int32_t KZTabMsgAllChildren(HWND window, intptr_t message) {
    const auto* const sent = reinterpret_cast<const KZ_TABMESSAGE*>(message);
    if (sent && GetPropA(GetParent(window), tab_strip::store_property))
        SendMessageA(window, sent->message, sent->word, sent->value);
    return 1;
}

int32_t KZTabCloseChildWindows(HWND window, intptr_t) {
    DestroyWindow(window);
    return 1;
}

int32_t KZTabShowChildWindows(HWND window, intptr_t command) {
    ShowWindow(window, static_cast<int32_t>(command));
    return 1;
}
