// A page of a property sheet: what its description says, and its window once it has been shown.
//
// The description comes first, since the page's procedure gets its address with WM_INITDIALOG.

#pragma once

#include <string>

#include "controls/property_sheets/property_sheet.h"

namespace property_sheets {

inline constexpr uint32_t hidden_page = 0x4000, disabled_page = 0x8000;   // beside the PSP_ flags

std::string textOrNumber(const char* text);   // of a text that may be given by its number

}   // namespace property_sheets

struct PropSheetPage : PROPSHEETPAGEA {
    explicit PropSheetPage(const PROPSHEETPAGEA& description);
    ~PropSheetPage();
    PropSheetPage& operator=(PropSheetPage&&) = delete;

    void createWindow(HWND sheet, const RECT& place);   // hidden; there may be none afterwards
    HICON loadIcon() const;                             // 0 for none; `flags` tell whether it is the caller's

    std::string name;   // the title, as the tab shows it
    SIZE extent;        // of the template, in dialog units
    HWND window = 0;
    bool hasChanged = false;

private:
    std::string dialogName_, iconName_;
};
