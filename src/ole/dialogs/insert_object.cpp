#include "ole/dialogs/insert_object.h"

#include <vector>

#include "controls/property_sheets/ready_pages.h"
#include "ole/dialogs/insert_pages.h"
#include "ole/dialogs/picture_windows.h"
#include "platform/near.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/list_controls.h"
#include "toolkit/user/box_window.h"

using namespace platform;

namespace ole {

PROPSHEETPAGEA InsertPage::description() {
    PROPSHEETPAGEA page;
    page.flags = PSP_USETITLE | (choice_.record.help ? PSP_HASHELP : 0);
    page.dialog = atomName(dialog_);
    page.title = findString(title_);
    page.procedure = procedure;
    page.value = nearAddress(this);
    return page;
}

intptr_t InsertPage::procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_INITDIALOG)
        SetWindowLongA(window, DWL_USER, reinterpret_cast<const PROPSHEETPAGEA*>(value)->value);
    auto* const page = nearPointer<InsertPage>(static_cast<uint32_t>(GetWindowLongA(window, DWL_USER)));
    if (!page) return 0;
    page->window_ = window;
    return withinMemory(intptr_t{0}, [&] { return page->handle(message, word, value); });
}

intptr_t InsertPage::handle(uint32_t message, uintptr_t word, intptr_t value) {
    if (message == helpMessage()) return help(static_cast<uint32_t>(value)), 1;
    switch (message) {
    case WM_INITDIALOG: begin(); return 1;
    case WM_COMMAND: command(lowHalf(static_cast<intptr_t>(word)), static_cast<uint16_t>(word >> 16)); return 1;
    case WM_NOTIFY: {
        intptr_t answer = 0;
        switch (reinterpret_cast<const NMHDR*>(value)->code) {
        case PSN_SETACTIVE:
            choice_.active = this;
            show();
            break;
        case PSN_APPLY: answer = choice_.active == this && !apply(); break;
        case PSN_HELP: help(helpTopic_); break;
        default: break;
        }
        SetWindowLongA(window_, DWL_MSGRESULT, answer);
        return 1;
    }
    default: return handleOther(message, value);
    }
}

void InsertPage::help(uint32_t topic) const {
    ready_pages::showHelp(reinterpret_cast<void*>(uintptr_t{choice_.record.help}), topic);
}

int32_t selectedIn(HWND list) {
    const intptr_t place = SendMessageA(list, LB_GETCURSEL, 0, 0);
    return place < 0 ? -1 : static_cast<int32_t>(SendMessageA(list, LB_GETITEMDATA, static_cast<uintptr_t>(place), 0));
}

bool addLine(HWND list, const std::string& text, int32_t value) {
    const auto line = reinterpret_cast<intptr_t>(text.c_str());
    if (SendMessageA(list, LB_FINDSTRINGEXACT, UINTPTR_MAX, line) >= 0) return false;
    const intptr_t place = SendMessageA(list, LB_ADDSTRING, 0, line);
    if (place < 0) return false;
    SendMessageA(list, LB_SETITEMDATA, static_cast<uintptr_t>(place), value);
    return true;
}

}   // namespace ole

int32_t KZROI_UIInsertObject(KZROI_OLEUIINSERTOBJECT* record) {
    constexpr int32_t no_record = 116, no_memory = 126, no_sheet = 127;
    if (!record) return no_record;
    if (!canShowBoxes()) return insert_cancelled;
    return withinMemory(no_memory, [&] {
        if (!KZOLE_RegisterInsertDialogClasses()) return no_sheet;
        ole::InsertChoice choice{*record, nullptr, record->isLink, record->showsIcon};
        struct Kind {
            uint32_t page;
            std::unique_ptr<ole::InsertPage> (*make)(ole::InsertChoice& choice);
            bool isFirst;   // the one that is shown at the start
        };
        const Kind kinds[] = {{insert_page_new, ole::newObjectPage, false},
                              {insert_page_file, ole::fromFilePage, record->isFile},
                              {insert_page_control, ole::controlPage, record->isControl && !record->isFile}};
        std::vector<std::unique_ptr<ole::InsertPage>> pages;
        std::vector<PROPSHEETPAGEA> descriptions;
        PROPSHEETHEADERA header;
        for (const Kind& kind : kinds) {
            if (!(record->pages & kind.page)) continue;
            if (kind.isFirst) header.startPage = static_cast<uint32_t>(pages.size());
            pages.push_back(kind.make(choice));
            descriptions.push_back(pages.back()->description());
        }
        if (pages.empty()) return no_sheet;
        constexpr uint32_t caption = 8041;
        header.flags = PSH_PROPSHEETPAGE | PSH_NOAPPLYNOW;
        header.owner = record->owner;
        header.caption = findString(caption);
        header.pageCount = static_cast<uint32_t>(pages.size());
        header.descriptions = descriptions.data();
        const intptr_t answer = KZPropertySheet(&header);
        return answer > 0 ? insert_chosen : answer == 0 ? insert_cancelled : no_sheet;
    });
}
