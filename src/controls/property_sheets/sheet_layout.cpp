// Makes the sheet as large as its largest page needs, and takes out the buttons that nobody needs.

#include <algorithm>
#include <initializer_list>

#include "controls/property_sheets/sheet_window.h"
#include "controls/tabs/tab_control.h"
#include "toolkit/dialog.h"

using namespace platform;

namespace property_sheets {

namespace {

constexpr int32_t least_width = 212, least_wizard_width = 276;   // of pages, in dialog units

RECT placeIn(HWND sheet, HWND control) {
    return mapped(windowPlace(control), 0, sheet);
}

void resize(HWND window, int32_t width, int32_t height) {
    SetWindowPos(window, 0, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void move(HWND sheet, HWND control, int32_t x, int32_t y) {
    const RECT place = placeIn(sheet, control);
    SetWindowPos(control, 0, place.left + x, place.top + y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The buttons to its left, beginning with its neighbour, move into its place.
void removeButton(HWND sheet, int32_t button, std::initializer_list<int32_t> others) {
    const HWND removed = GetDlgItem(sheet, button);
    const int32_t room = placeIn(sheet, removed).left - placeIn(sheet, GetDlgItem(sheet, *others.begin())).left;
    for (const int32_t each : others) move(sheet, GetDlgItem(sheet, each), room, 0);
    DestroyWindow(removed);
}

}   // namespace

void Sheet::removeButtons() {
    if (!is(PSH_HASHELP)) {
        if (is(PSH_WIZARD))
            removeButton(window_, help_button, {cancel_button, finish_button, next_button, back_button});
        else
            removeButton(window_, help_button, {apply_button, cancel_button, ok_button});
    }
    if (is(PSH_NOAPPLYNOW) && !is(PSH_WIZARD)) removeButton(window_, apply_button, {cancel_button, ok_button});
}

void Sheet::makeRoom() {
    RECT page{0, 0, is(PSH_WIZARD) ? least_wizard_width : least_width, 0};
    for (const auto& each : pages_)
        page = {0, 0, std::max(page.right, each->extent.cx), std::max(page.bottom, each->extent.cy)};
    MapDialogRect(window_, &page);

    const HWND tabs = item(tab_control);
    const RECT before = placeIn(window_, tabs);
    if (is(PSH_WIZARD)) {
        resize(tabs, page.width(), page.height());
        place_ = placeIn(window_, tabs);
        ShowWindow(tabs, SW_HIDE);
    } else {
        for (int32_t i = 0; i < 2; ++i) {   // the tabs may need fewer rows in the new width
            RECT whole = page;
            SendMessageA(tabs, TCM_ADJUSTRECT, 1, reinterpret_cast<intptr_t>(&whole));
            resize(tabs, whole.width(), whole.height());
        }
        place_ = placeIn(window_, tabs);
        SendMessageA(tabs, TCM_ADJUSTRECT, 0, reinterpret_cast<intptr_t>(&place_));
        if (SendMessageA(tabs, TCM_GETROWCOUNT, 0, 0) > 1)
            SetWindowLongA(tabs, GWL_STYLE, GetWindowLongA(tabs, GWL_STYLE) & ~intptr_t{TCS_RAGGEDRIGHT});
    }

    const RECT after = placeIn(window_, tabs), work = workArea();
    const int32_t wider = after.width() - before.width(), higher = after.height() - before.height();
    const RECT sheet = windowPlace(window_);
    const int32_t width = sheet.width() + wider, height = sheet.height() + higher;
    SetWindowPos(window_, 0, work.left + (work.width() - width) / 2, work.top + (work.height() - height) / 2, width,
                 height, SWP_NOZORDER | SWP_NOACTIVATE);
    for (const int32_t each :
         {ok_button, cancel_button, apply_button, help_button, back_button, next_button, finish_button})
        if (const HWND button = item(each)) move(window_, button, wider, higher);
    if (const HWND etched = item(line)) {
        move(window_, etched, 0, higher);
        const RECT place = placeIn(window_, etched);
        resize(etched, place.width() + wider, place.height());
    }
}

}   // namespace property_sheets
