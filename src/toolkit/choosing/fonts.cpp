// Choosing a font: its family, style and size, lines and colour, with a sample.

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>

#include "platform/within_memory.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/contexts.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/list_controls.h"
#include "toolkit/screen.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

constexpr uint16_t font_dialog = 60011;
constexpr int32_t points_per_inch = 72;
enum Control : int32_t {
    strike_out = 1040,
    underline,
    color_button,
    sample = 1092,
    faces = 1136,
    styles,
    sizes,
    size = 1151
};

constexpr const char* style_names[] = {"Regular", "Italic", "Bold", "Bold Italic"};   // bit 0 italic, bit 1 bold

// Keeps the font being edited apart from the caller's record, which it only reads. begin() fills
// the controls from the record; after that the controls lead, and read() rebuilds font_ from them
// after each change and has the sample redrawn. ChooseFontA fetches the result once the dialog has
// ended with OK. The colour has no control to be read from, so it lives in color_ alone.
class FontWindow {
public:
    explicit FontWindow(CHOOSEFONTA& record) : record_(record), color_(record.color) {}

    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
    LOGFONTA font() const { return font_; }
    int32_t points() const { return points_; }
    COLORREF color() const { return color_; }

private:
    void begin(HWND dialog);
    void read();   // what the controls say
    void drawSample(const DRAWITEMSTRUCT& item) const;
    void command(int32_t id, uint16_t what);
    intptr_t ask(int32_t id, uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, word, value);
    }

    CHOOSEFONTA& record_;
    HWND dialog_ = 0;
    LOGFONTA font_;
    int32_t points_ = 10;
    COLORREF color_;
};

void FontWindow::begin(HWND dialog) {
    dialog_ = dialog;
    if (record_.flags & CF_INITTOLOGFONTSTRUCT && record_.font) font_ = *record_.font;
    // The height may be negative or positive, hence the absolute value. At 96 pixels per inch, -16
    // gives 12 points; a height of 0 leaves the default of 10.
    if (font_.height) points_ = MulDiv(std::abs(font_.height), points_per_inch, screen_pixels_per_inch);

    // The lambda captures nothing, so that it converts to a plain function pointer; the list box
    // comes in through the last parameter instead. Returning 1 keeps the enumeration going.
    const FONTENUMPROCA add = [](const LOGFONTA* each, const TEXTMETRICA*, uint32_t, intptr_t list) {
        const auto name = reinterpret_cast<intptr_t>(each->face);
        // A face that is already in the list is not added again.
        if (SendMessageA(static_cast<HWND>(list), LB_FINDSTRINGEXACT, static_cast<uintptr_t>(-1), name) == LB_ERR)
            SendMessageA(static_cast<HWND>(list), LB_ADDSTRING, 0, name);
        return 1;
    };
    EnumFontsA(WindowContext(0), nullptr, add, GetDlgItem(dialog, faces));
    // read() uses the position in this list as the style bits, so the names have to stay in this
    // order.
    for (const char* each : style_names) ask(styles, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(each));
    for (const int32_t each : {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72})
        ask(sizes, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(std::to_string(each).c_str()));

    // When no face in the list matches the font's, the first one is selected.
    if (ask(faces, LB_SELECTSTRING, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(font_.face)) == LB_ERR)
        ask(faces, LB_SETCURSEL, 0);
    // Anything heavier than normal counts as bold: a weight of 600 with italic selects 1 + 2 = 3,
    // "Bold Italic".
    ask(styles, LB_SETCURSEL, (font_.italic ? 1 : 0) + (font_.weight > FW_NORMAL ? 2 : 0));
    CheckDlgButton(dialog, strike_out, font_.strikeOut);
    CheckDlgButton(dialog, underline, font_.underline);
    const std::string points = std::to_string(points_);
    // Setting the text can send EN_CHANGE and so run read() at once. The lists for face and style
    // and the check boxes must be set by now, or read() would overwrite font_ with their empty
    // states.
    SetDlgItemTextA(dialog, size, points.c_str());
    // A size that isn't in the list, such as 13, gives LB_ERR, and selecting that index clears the
    // selection. The size then stands in the edit field alone.
    ask(sizes, LB_SETCURSEL,
        static_cast<uintptr_t>(
            ask(sizes, LB_FINDSTRINGEXACT, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(points.c_str()))));
    // Hidden check boxes keep their state, so read() still carries the font's own strike-out and
    // underline through.
    if (!(record_.flags & CF_EFFECTS))
        for (const int32_t each : {strike_out, underline, color_button}) ShowWindow(GetDlgItem(dialog, each), SW_HIDE);
    read();
}

void FontWindow::read() {
    char text[256] = "";
    // With no face selected, or a name that would not fit into font_.face with its NUL, the face
    // stays as it was.
    if (const intptr_t face = ask(faces, LB_GETCURSEL);
        face >= 0 && ask(faces, LB_GETTEXTLEN, static_cast<uintptr_t>(face)) < face_size) {
        ask(faces, LB_GETTEXT, static_cast<uintptr_t>(face), reinterpret_cast<intptr_t>(text));
        std::strcpy(font_.face, text);
    }
    // No selection gives -1, whose bits would read as bold italic, so it is raised to 0,
    // "Regular".
    const intptr_t style = std::max<intptr_t>(ask(styles, LB_GETCURSEL), 0);
    GetDlgItemTextA(dialog_, size, text, sizeof text);
    // An empty or unreadable field gives 0 and becomes 1 point, which happens while a person is
    // retyping the size.
    points_ = std::clamp(std::atoi(text), 1, 999);
    // A negative height asks for the height of the characters rather than of the whole cell: 12
    // points at 96 pixels per inch are -16.
    font_.height = -MulDiv(points_, screen_pixels_per_inch, points_per_inch);
    // Zero lets the width follow the new height; a width kept from the old size would distort the
    // letters.
    font_.width = 0;
    font_.weight = style & 2 ? FW_BOLD : FW_NORMAL;
    font_.italic = style & 1;
    font_.strikeOut = IsDlgButtonChecked(dialog_, strike_out) != 0;
    font_.underline = IsDlgButtonChecked(dialog_, underline) != 0;
    // The repaint comes back as WM_DRAWITEM, which draws the sample with the new font_.
    InvalidateRect(GetDlgItem(dialog_, sample), nullptr, 1);
}

void FontWindow::drawSample(const DRAWITEMSTRUCT& item) const {
    const HFONT font = CreateFontIndirectA(&font_);
    const HGDIOBJ before = SelectObject(item.context, font);
    RECT place = item.place;
    FillRect(item.context, &place, GetSysColorBrush(COLOR_BTNFACE));
    SetTextColor(item.context, color_);
    SetBkMode(item.context, TRANSPARENT);
    DrawTextA(item.context, "AaBbYyZz", -1, &place, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
    // The font must be out of the context before it is deleted.
    SelectObject(item.context, before);
    DeleteObject(font);
}

void FontWindow::command(int32_t id, uint16_t what) {
    switch (id) {
    case IDOK:
    // OK needs no read() of its own, as each change has already been taken into font_.
    case IDCANCEL: EndDialog(dialog_, id); break;
    case faces:
    case styles:
        if (what == LBN_SELCHANGE) read();
        break;
    case sizes:
        if (const intptr_t chosen = ask(sizes, LB_GETCURSEL); what == LBN_SELCHANGE && chosen >= 0) {
            char text[8];
            ask(sizes, LB_GETTEXT, static_cast<uintptr_t>(chosen), reinterpret_cast<intptr_t>(text));
            // Only the edit field is written here; its EN_CHANGE then leads to read().
            SetDlgItemTextA(dialog_, size, text);
        }
        break;
    case size:
        if (what == EN_CHANGE) read();
        break;
    case strike_out:
    case underline: read(); break;
    case color_button: {
        // These custom colours start white each time and are gone when this case ends. Cancelling
        // leaves color_ as it was.
        COLORREF own[16];
        std::ranges::fill(own, RGB(255, 255, 255));
        CHOOSECOLORA colors{dialog_, color_, own, CC_RGBINIT | CC_FULLOPEN};
        if (ChooseColorA(&colors)) color_ = colors.result;
        read();
        break;
    }
    default: break;
    }
}

intptr_t FontWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_INITDIALOG: begin(dialog); return 1;
    case WM_COMMAND:
        // Controls can send notifications while the dialog is still being created, before
        // WM_INITDIALOG has set dialog_; those are ignored.
        if (dialog_) command(lowHalf(static_cast<intptr_t>(word)), highHalf(static_cast<intptr_t>(word)));
        return 1;
    case WM_DRAWITEM: drawSample(*reinterpret_cast<const DRAWITEMSTRUCT*>(value)); return 1;
    default: return 0;
    }
}

}   // namespace

int32_t ChooseFontA(CHOOSEFONTA* dialog) {
    if (!dialog->font) return refuse(ERROR_INVALID_PARAMETER);
    return withinMemory(0, [&] {
        const auto answer = [&](const LOGFONTA& font, int32_t points) {
            *dialog->font = font;
            // The record counts in tenths of a point, so 12 points are handed over as 120.
            dialog->pointSize = 10 * points;
            return 1;
        };
        if (!canShowBoxes()) return 0;
        const auto window = std::make_unique<FontWindow>(*dialog);
        // Any other ending leaves the caller's font, size and colour untouched.
        if (dialogs::runDialog(font_dialog, dialog->owner, *window) != IDOK) return 0;
        dialog->color = window->color();
        return answer(window->font(), window->points());
    });
}
