// Dialog units, and what callers do with a dialog's controls by their ids.

#include "toolkit/contexts.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/dialog_window.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/screen.h"

using namespace platform;
using namespace platform::dialogs;

Units platform::dialogs::unitsOf(HFONT font) {
    constexpr char letters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    constexpr int32_t count = sizeof letters - 1;
    const Measuring screen(0, font);
    return {(sizeOfLine(screen, letters).cx + count / 2) / count, metricsOf(screen).height};
}

RECT Units::toPixels(const RECT& place) const {
    return {MulDiv(place.left, across, 4), MulDiv(place.top, down, 8), MulDiv(place.right, across, 4),
            MulDiv(place.bottom, down, 8)};
}

int32_t MapDialogRect(HWND dialog, RECT* rectangle) {
    if (!IsWindow(dialog)) return 0;
    *rectangle = unitsOf(static_cast<HFONT>(GetWindowLongA(dialog, font_word))).toPixels(*rectangle);
    return 1;
}

intptr_t SendDlgItemMessageA(HWND dialog, int32_t id, uint32_t message, uintptr_t word, intptr_t value) {
    const HWND control = GetDlgItem(dialog, id);
    return control ? SendMessageA(control, message, word, value) : 0;
}

int32_t SetDlgItemTextA(HWND dialog, int32_t id, const char* text) {
    return SetWindowTextA(GetDlgItem(dialog, id), text);
}

int32_t GetDlgItemTextA(HWND dialog, int32_t id, char* text, int32_t size) {
    return GetWindowTextA(GetDlgItem(dialog, id), text, size);
}

int32_t CheckDlgButton(HWND dialog, int32_t id, uint32_t check) {
    SendDlgItemMessageA(dialog, id, BM_SETCHECK, check, 0);
    return 1;
}

uint32_t IsDlgButtonChecked(HWND dialog, int32_t id) {
    return static_cast<uint32_t>(SendDlgItemMessageA(dialog, id, BM_GETCHECK, 0, 0));
}
