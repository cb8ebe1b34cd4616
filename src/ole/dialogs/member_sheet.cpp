#include "ole/dialogs/member_sheet.h"

#include <memory>
#include <string>

#include "controls/property_sheets/property_sheet.h"
#include "ole/member_lists.h"
#include "ole/type_libraries.h"
#include "platform/near.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/user/box_window.h"

using namespace platform;

namespace {

// Makes room for the line and a letter more to be scrolled to.
void widen(HWND list, const char* text) {
    const platform::Measuring context(list, static_cast<HFONT>(SendMessageA(list, WM_GETFONT, 0, 0)));
    const intptr_t width = platform::sizeOfLine(context, text).cx + platform::metricsOf(context).averageWidth;
    if (width > SendMessageA(list, LB_GETHORIZONTALEXTENT, 0, 0))
        SendMessageA(list, LB_SETHORIZONTALEXTENT, static_cast<uintptr_t>(width), 0);
}

int32_t addLine(const char* text, void* context) {
    const auto& list = *static_cast<const ROILISTINFO*>(context);
    const auto line = reinterpret_cast<intptr_t>(text);
    const uint32_t find = list.isComboBox ? CB_FINDSTRINGEXACT : LB_FINDSTRINGEXACT;
    if (SendMessageA(list.window, find, UINTPTR_MAX, line) >= 0) return 0;
    if (!list.isComboBox) widen(list.window, text);
    SendMessageA(list.window, list.isComboBox ? CB_ADDSTRING : LB_ADDSTRING, 0, line);
    return 0;
}

struct MemberPage {
    const char* classId;
    uint16_t dialog;
    uint32_t title;
    int32_t list, mode;
};

intptr_t procedure(HWND page, uint32_t message, uintptr_t, intptr_t value) {
    if (message != WM_INITDIALOG) return 0;
    const auto& own =
        *nearPointer<const MemberPage>(static_cast<uint32_t>(reinterpret_cast<const PROPSHEETPAGEA*>(value)->value));
    KZOLE_FillListFromClass(own.classId, {GetDlgItem(page, own.list), 0, own.mode});
    return 1;
}

}   // namespace

int32_t KZOLE_FillListFromClass(const char* classId, const ROILISTINFO& list) {
    ROILISTINFO copy = list;
    KZOLE_ENUMREQUEST request = {list.mode, addLine, &copy, 0, nullptr};
    return KZOLE_EnumClassMembers(classId, &request);
}

int32_t KZOLE_BrowseClassSheet(const char* classId, HWND parent) {
    if (const int32_t failed = KZOLE_LoadTypeLibOfClass(classId, nullptr)) return failed;   // all pages would be empty
    if (!canShowBoxes()) return 0;
    const std::string id = classId;
    const MemberPage kinds[] = {{id.c_str(), 32245, 8080, 3101, KZOLE_ENUM_FUNCTIONS},
                                {id.c_str(), 32246, 8081, 3103, KZOLE_ENUM_EVENTS},
                                {id.c_str(), 32247, 8082, 3102, KZOLE_ENUM_PROPERTIES}};
    constexpr size_t count = std::size(kinds);
    const auto pages = std::make_unique<MemberPage[]>(count);   // on the heap, as pages are given near addresses
    PROPSHEETPAGEA descriptions[count];
    for (size_t i = 0; i < count; ++i) {
        pages[i] = kinds[i];
        descriptions[i].flags = PSP_USETITLE;
        descriptions[i].dialog = atomName(kinds[i].dialog);
        descriptions[i].title = findString(kinds[i].title);
        descriptions[i].procedure = procedure;
        descriptions[i].value = nearAddress(&pages[i]);
    }
    PROPSHEETHEADERA header;
    header.flags = PSH_PROPSHEETPAGE;
    header.owner = parent;
    constexpr uint32_t caption = 8026;
    header.caption = findString(caption);
    header.pageCount = count;
    header.descriptions = descriptions;
    KZPropertySheet(&header);
    return 0;
}
