#include "controls/property_sheets/sheet_window.h"

#include <algorithm>
#include <utility>

#include "controls/pictures/image_list.h"
#include "controls/tabs/tab_control.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/pictures.h"
#include "toolkit/user.h"

using namespace platform;

namespace property_sheets {

namespace {

constexpr uint32_t prefix_text = 1020, close_text = 1021;
constexpr int32_t most_pages = 100;

}   // namespace

void Sheet::begin() {
    if (is(PSH_USEICONID)) ownIcon_ = LoadIconA(header_.instance, header_.iconName);
    if (const HICON icon = is(PSH_USEHICON) ? header_.iconHandle : ownIcon_) SendMessageA(window_, WM_SETICON, 1, icon);
    setTitle(is(PSH_PROPTITLE), header_.caption);
    for (const auto& each : std::exchange(waiting_, {})) add(each);
    removeButtons();
    makeRoom();
    if (is(PSH_USECALLBACK) && header_.callback) header_.callback(window_, PSCB_INITIALIZED, 0);

    auto start = static_cast<int32_t>(header_.startPage);
    if (is(PSH_USEPSTARTPAGE) && header_.startTitle) {
        const auto found = std::ranges::find_if(
            pages_, [&](const auto& each) { return lstrcmpiA(each->name.c_str(), header_.startTitle) == 0; });
        start = static_cast<int32_t>(found - pages_.begin());
    }
    goTo(isPage(start) ? start : 0);
}

void Sheet::end() {
    ShowWindow(window_, SW_HIDE);
    current_ = -1;
    while (!pages_.empty()) {   // a page may look for its siblings
        const auto last = pages_.back();
        pages_.pop_back();
    }
}

void Sheet::setTitle(bool hasPrefix, const char* text) {
    const char* const prefix = hasPrefix ? findString(prefix_text) : "";
    SetWindowTextA(window_, (prefix + textOrNumber(text)).c_str());
}

// ---- pages ----------------------------------------------------------------------------------------------------------

void Sheet::add(const std::shared_ptr<PropSheetPage>& page) {
    if (count() >= most_pages) return;
    if (page->flags & PSP_HASHELP) header_.flags |= PSH_HASHELP;
    pages_.push_back(page);
    const TCITEMEXT tab{.mask = TCIF_TEXT | TCIF_IMAGE | TCIF_DISABLED | TCIF_VISIBLE,
                        .text = page->name.data(),
                        .image = addPicture(*page),
                        .disabled = (page->flags & disabled_page) != 0,
                        .visible = !(page->flags & hidden_page)};
    SendMessageA(item(tab_control), TCM_INSERTITEMA, static_cast<uintptr_t>(count() - 1),
                 reinterpret_cast<intptr_t>(&tab));
}

int32_t Sheet::addPicture(const PropSheetPage& page) const {
    const HICON icon = page.loadIcon();
    if (!icon) return -1;
    auto* list = reinterpret_cast<KZ_BITMAPLIST*>(SendMessageA(item(tab_control), TCM_GETIMAGELIST, 0, 0));
    if (!list) {   // it belongs to the tabs
        list = KZImageList_Create(GetSystemMetrics(SM_CXSMICON), GetSystemMetrics(SM_CYSMICON), ILC_MASK, 1, 1);
        SendMessageA(item(tab_control), TCM_SETIMAGELIST, 0, reinterpret_cast<intptr_t>(list));
    }
    const int32_t added = KZImageList_ReplaceIcon(list, -1, icon);
    if (!(page.flags & PSP_USEHICON)) DestroyIcon(icon);
    return added;
}

void Sheet::remove(int32_t index) {
    if (!isPage(index)) return;
    const auto removed = pages_[static_cast<size_t>(index)];
    if (index == current_) {   // whether it wants to be left or not
        const int32_t next = index == 0 ? 1 : 0;
        if (!goTo(next)) goTo(next, true);
        index = indexOf(removed.get());
        if (index < 0) return;
    }
    SendMessageA(item(tab_control), TCM_DELETEITEM, static_cast<uintptr_t>(index), 0);
    pages_.erase(pages_.begin() + index);
    if (current_ > index) --current_;
    if (pages_.empty()) current_ = -1;
}

int32_t Sheet::indexOf(const PropSheetPage* page) const {
    const auto found = std::ranges::find_if(pages_, [=](const auto& each) { return each.get() == page; });
    return found == pages_.end() ? -1 : static_cast<int32_t>(found - pages_.begin());
}

int32_t Sheet::given(uintptr_t index, intptr_t handle) const {
    return handle ? std::max(0, indexOf(reinterpret_cast<const PropSheetPage*>(handle))) : static_cast<int32_t>(index);
}

intptr_t Sheet::tell(HWND page, int32_t code, intptr_t value) const {
    const PSHNOTIFY notification{{window_, 0, code}, value};
    return page ? SendMessageA(page, WM_NOTIFY, 0, reinterpret_cast<intptr_t>(&notification)) : 0;
}

bool Sheet::mayLeaveCurrent() const {
    return tell(currentWindow(), PSN_KILLACTIVE) != 1;
}

bool Sheet::goTo(int32_t index, bool mayLeave) {
    if (!isPage(index) || index == current_) return true;
    const auto next = pages_[static_cast<size_t>(index)];
    if (!mayLeave && !mayLeaveCurrent()) return false;
    if (!next->window) next->createWindow(window_, place_);
    index = indexOf(next.get());
    if (index < 0 || !IsWindow(window_)) return true;

    const HWND before = currentWindow();
    current_ = index;
    if (is(PSH_WIZARD)) showWizardButtons();
    tell(next->window, PSN_SETACTIVE);
    if (isPage(current_) && pages_[static_cast<size_t>(current_)] == next) {   // it may have gone on to another one
        if (is(PSH_HASHELP)) EnableWindow(item(help_button), (next->flags & PSP_HASHELP) != 0);
        SendMessageA(item(tab_control), TCM_SETCURSEL, static_cast<uintptr_t>(current_), 0);
        ShowWindow(next->window, SW_SHOW);
        focusPage();
    }
    if (before != currentWindow()) ShowWindow(before, SW_HIDE);
    return true;
}

void Sheet::showWizardButtons() {
    const bool isLast = current_ == count() - 1;
    setTitle(false, page(current_).name.c_str());
    ShowWindow(item(next_button), isLast ? SW_HIDE : SW_SHOW);
    ShowWindow(item(finish_button), isLast ? SW_SHOW : SW_HIDE);
    EnableWindow(item(back_button), current_ > 0);
    EnableWindow(item(next_button), !isLast);
    EnableWindow(item(finish_button), isLast);
    SendMessageA(window_, DM_SETDEFID, isLast ? finish_button : next_button, 0);
}

void Sheet::focusPage() {
    const HWND focus = GetFocus(), page = currentWindow(), tabs = item(tab_control);
    if (!IsWindowVisible(window_) || focus == tabs || (page && IsChild(page, focus))) return;
    const HWND first = page ? GetNextDlgTabItem(page, 0, 0) : 0;
    dialogs::moveFocus(window_, first ? first : GetNextDlgTabItem(window_, 0, 0));
    dialogs::showDefault(window_);
}

// ---- buttons --------------------------------------------------------------------------------------------------------

void Sheet::press(int32_t button) {
    const HWND page = currentWindow();
    switch (button) {
    case ok_button:
        if (apply(true)) close();
        break;
    case apply_button: apply(false); break;
    case cancel_button: cancel(); break;
    case help_button: tell(page, PSN_HELP); break;
    case back_button:
        if (tell(page, PSN_WIZBACK) != -1) goTo(current_ - 1);
        break;
    case next_button:
        if (tell(page, PSN_WIZNEXT) != -1) goTo(current_ + 1);
        break;
    case finish_button:
        if (!tell(page, PSN_WIZFINISH)) close();
        break;
    default: break;
    }
}

bool Sheet::apply(bool isLast) {
    if (!mayLeaveCurrent()) return false;
    for (int32_t i = 0; i < count(); ++i)
        if (tell(page(i).window, PSN_APPLY, isLast)) return false;
    if (!isLast) SetFocus(item(tab_control));
    return true;
}

void Sheet::cancel() {
    if (!IsWindowEnabled(item(cancel_button))) return MessageBeep(0);
    if (tell(currentWindow(), PSN_QUERYCANCEL)) return;
    for (int32_t i = 0; i < count(); ++i) tell(page(i).window, PSN_RESET, !cantBeUndone_);
    result_ = 0;
    close();
}

void Sheet::enableOwner() {
    if (const HWND owner = std::exchange(disabledOwner_, 0)) EnableWindow(owner, 1);
}

void Sheet::close() {
    enableOwner();   // before the focus leaves
    DestroyWindow(window_);
}

// ---- messages -------------------------------------------------------------------------------------------------------

intptr_t Sheet::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case PSM_SETCURSEL: return !goTo(given(word, value));
    case PSM_SETCURSELID: {
        const auto found = std::ranges::find_if(pages_, [=](const auto& each) {
            return !(each->flags & PSP_DLGINDIRECT) && reinterpret_cast<intptr_t>(each->dialog) == value;
        });
        return !goTo(static_cast<int32_t>(found - pages_.begin()));
    }
    case PSM_REMOVEPAGE: remove(given(word, value)); return 0;
    case PSM_ADDPAGE:
        if (auto* const page = reinterpret_cast<PropSheetPage*>(value); page && indexOf(page) < 0)
            add(std::shared_ptr<PropSheetPage>(page));
        return 0;
    case PSM_CHANGED:
    case PSM_UNCHANGED: markChanged(static_cast<HWND>(word), message == PSM_CHANGED); return 0;
    case PSM_RESTARTWINDOWS: result_ = 2; return 0;
    case PSM_REBOOTSYSTEM: result_ = 3; return 0;
    case PSM_CANCELTOCLOSE:
        cantBeUndone_ = true;
        if (is(PSH_WIZARD))
            EnableWindow(item(cancel_button), 0);
        else
            SetWindowTextA(item(cancel_button), findString(close_text));
        return 0;
    case PSM_QUERYSIBLINGS:
        for (int32_t i = 0; i < count(); ++i)
            if (const HWND each = page(i).window)
                if (const intptr_t found = SendMessageA(each, message, word, value)) return found;
        return 0;
    case PSM_APPLY: return apply(false);
    case PSM_SETTITLEA: setTitle(word & PSH_PROPTITLE, reinterpret_cast<const char*>(value)); return 0;
    case PSM_SETWIZBUTTONS:
        EnableWindow(item(back_button), (value & PSWIZB_BACK) != 0);
        EnableWindow(item(next_button), (value & PSWIZB_NEXT) != 0);
        EnableWindow(item(finish_button), (value & PSWIZB_FINISH) != 0);
        return 0;
    case PSM_PRESSBUTTON: {
        constexpr int32_t buttons[] = {back_button,  next_button,   finish_button, ok_button,
                                       apply_button, cancel_button, help_button};
        if (word < std::size(buttons)) press(buttons[word]);
        return 0;
    }
    case PSM_SETFINISHTEXTA:
        if (value) SetWindowTextA(item(finish_button), reinterpret_cast<const char*>(value));
        ShowWindow(item(finish_button), SW_SHOW);
        ShowWindow(item(next_button), SW_HIDE);
        SendMessageA(window_, DM_SETDEFID, finish_button, 0);
        return 0;
    case PSM_GETTABCONTROL: return item(tab_control);
    case PSM_ISDIALOGMESSAGE: return value && handleKey(*reinterpret_cast<const MSG*>(value));
    case PSM_GETCURRENTPAGEHWND: return currentWindow();
    case SHTM_ENABLEPAGE: mark(given(word, value), disabled_page, false); return 0;
    case SHTM_DISABLEPAGE: mark(given(word, value), disabled_page, true); return 0;
    case SHTM_HIDEPAGE: mark(given(word, value), hidden_page, true); return 0;
    case SHTM_SHOWPAGE: mark(given(word, value), hidden_page, false); return 0;
    case SHTM_PAGEINDEX: return given(0, value);
    default: return 0;
    }
}

void Sheet::markChanged(HWND page, bool hasChanged) {
    bool hasAny = false;
    for (const auto& each : pages_) {
        if (page && each->window == page) each->hasChanged = hasChanged;
        hasAny = hasAny || each->hasChanged;
    }
    EnableWindow(item(apply_button), hasAny);
}

void Sheet::mark(int32_t index, uint32_t flag, bool isSet) {
    if (!isPage(index)) return;
    uint32_t& flags = page(index).flags;
    flags = isSet ? flags | flag : flags & ~flag;
    const TCITEMEXT tab{.mask = flag == disabled_page ? TCIF_DISABLED : TCIF_VISIBLE,
                        .disabled = (flags & disabled_page) != 0,
                        .visible = !(flags & hidden_page)};
    SendMessageA(item(tab_control), TCM_SETITEMA, static_cast<uintptr_t>(index), reinterpret_cast<intptr_t>(&tab));
}

}   // namespace property_sheets
