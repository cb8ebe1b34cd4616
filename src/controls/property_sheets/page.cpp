#include "controls/property_sheets/page.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "controls/property_sheets/sheet_window.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/dialogs/template.h"
#include "toolkit/list_controls.h"
#include "toolkit/pictures.h"

using namespace platform;
using namespace property_sheets;

namespace {

// The page whose window is being made, until the first message to it.
struct Started {
    PropSheetPage* page = nullptr;
    RECT place;
};
thread_local Started started;

bool isNumber(const void* name) {
    return reinterpret_cast<uintptr_t>(name) < 0x10000;
}

DialogTemplate templateOf(const PropSheetPage& page) {
    return page.flags & PSP_DLGINDIRECT ? dialogInMemory(page.dialog)
                                        : dialogResource(static_cast<const char*>(page.dialog));
}

}   // namespace

std::string property_sheets::textOrNumber(const char* text) {
    if (text && isNumber(text)) text = findString(static_cast<uint32_t>(reinterpret_cast<uintptr_t>(text)));
    return text ? text : "";
}

PropSheetPage::PropSheetPage(const PROPSHEETPAGEA& description) : PROPSHEETPAGEA(description) {
    if (!(flags & PSP_DLGINDIRECT) && !isNumber(dialog)) {
        dialogName_ = static_cast<const char*>(dialog);
        dialog = dialogName_.c_str();
    }
    if (flags & PSP_USEICONID && !isNumber(iconName)) {
        iconName_ = iconName;
        iconName = iconName_.c_str();
    }
    const std::optional<dialogs::Template> found = dialogs::readTemplate(templateOf(*this));
    if (found) extent = {found->dialog.width, found->dialog.height};
    name = flags & PSP_USETITLE ? textOrNumber(title) : found ? found->dialog.title.text : "";
    title = name.c_str();
    if (flags & PSP_USEREFPARENT && references) ++*references;
}

PropSheetPage::~PropSheetPage() {
    if (flags & PSP_USECALLBACK && callback) callback(window, PSPCB_RELEASE, this);
    if (flags & PSP_USEREFPARENT && references) --*references;
    if (IsWindow(window)) DestroyWindow(window);
}

void PropSheetPage::createWindow(HWND sheet, const RECT& place) {
    const Started outer = std::exchange(started, {this, place});
    window = createPage(instance, templateOf(*this), sheet, KZPSPProc,
                        reinterpret_cast<intptr_t>(static_cast<PROPSHEETPAGEA*>(this)));
    started = outer;
    if (!window) return;
    SendMessageA(window, DM_SETDEFID, 0, 0);   // the sheet has the default button
    if (flags & PSP_USECALLBACK && callback) callback(window, PSPCB_CREATE, this);
}

HICON PropSheetPage::loadIcon() const {
    return flags & PSP_USEHICON ? iconHandle : flags & PSP_USEICONID ? LoadIconA(instance, iconName) : 0;
}

intptr_t KZPSPProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto [page, place] = std::exchange(started, {});
    if (!page) return 0;
    page->window = window;
    SetWindowLongA(window, DWL_DLGPROC, reinterpret_cast<intptr_t>(page->procedure));
    SetWindowPos(window, HWND_TOP, place.left, place.top, place.width(), place.height(), SWP_NOREDRAW | SWP_NOACTIVATE);
    return page->procedure ? page->procedure(window, message, word, value) : 0;
}

PropSheetPage* KZCreatePropertySheetPage(const PROPSHEETPAGEA* description) {
    if (!description || description->size != sizeof *description) return nullptr;
    return withinMemory(static_cast<PropSheetPage*>(nullptr), [&] { return new PropSheetPage(*description); });
}

int32_t KZDestroyPropertySheetPage(PropSheetPage* page) {
    delete page;
    return 1;
}

// ---- what pages ask -------------------------------------------------------------------------------------------------

int32_t KZPropSheet_PagesCreated(HWND page) {
    int32_t count = 0;
    for (HWND each = GetWindow(GetParent(page), GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
        char name[10];
        GetClassNameA(each, name, sizeof name);
        count += std::string_view(name) == "#32770";   // dialogs
    }
    return count;
}

int32_t KZPropSheet_IsApplyEnabled(HWND page) {
    const HWND sheet = GetParent(page), button = sheet ? GetDlgItem(sheet, apply_button) : 0;
    return !button || IsWindowEnabled(button);
}

int32_t KZPropSheet_ChangeFilter(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    struct Change {
        const char* windowClass;
        uint16_t notification;
    };
    constexpr Change changes[] = {{"combobox", CBN_SELCHANGE},
                                  {"combobox", CBN_EDITCHANGE},
                                  {"edit", EN_CHANGE},
                                  {"kzedit80", EN_CHANGE},
                                  {"listbox", LBN_SELCHANGE},
                                  {"kzrs80", 0x100},
                                  {"kzrs80", 0x90C}};
    const auto control = static_cast<HWND>(value);
    if (message != WM_COMMAND || !IsWindowVisible(control)) return 0;
    char name[20];
    GetClassNameA(control, name, sizeof name);
    const uint16_t notification = highHalf(static_cast<intptr_t>(word));
    const bool isMark = _stricmp(name, "button") == 0 && notification == BN_CLICKED &&
                        (GetWindowLongA(control, GWL_STYLE) & 0xF) > BS_DEFPUSHBUTTON;   // a check box or radio button
    if (!isMark && std::ranges::none_of(changes, [&](const Change& each) {
            return notification == each.notification && _stricmp(name, each.windowClass) == 0;
        }))
        return 0;
    SendMessageA(GetParent(page), PSM_CHANGED, page, 0);
    return 1;
}
