// The page for a font with its colours, and the sample that it shows.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "controls/choices/drawn_lists.h"
#include "controls/dialog_helpers.h"
#include "controls/fonts/fonts.h"
#include "controls/property_sheets/ready_pages.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/list_controls.h"
#include "toolkit/look.h"
#include "toolkit/screen.h"

using namespace platform;
using namespace ready_pages;

namespace {

enum Control : int32_t {
    face_field = 400,
    face_list = 401,
    style_field = 402,
    style_list = 403,
    size_field = 404,
    size_list = 405,
    strikeout_box = 406,
    underline_box = 407,
    text_colors = 408,
    background_colors = 409,
    sample_place = 410,
    sample_box = 411,
    kind_label = 412,
};
constexpr uint32_t sample_text = 510, true_type_text = 511, screen_font_text = 512, printer_font_text = 513;

struct Style {
    uint32_t text;
    int32_t weight;
    uint8_t italic;
};
constexpr Style styles[] = {{500, FW_NORMAL, 0}, {501, FW_NORMAL, 1}, {502, FW_BOLD, 0}, {503, FW_BOLD, 1}};

struct FontPage {
    KZ_FONTSHEET& sheet;
    SH_FONTLIST* fonts;
};

WNDPROC groupBox;   // what sample boxes did before

int32_t selectionOf(HWND page, int32_t control, uint32_t message) {
    return static_cast<int32_t>(SendDlgItemMessageA(page, control, message, 0, 0));
}

void show(HWND page, int32_t control, const std::string& text) {
    SetDlgItemTextA(page, control, text.c_str());
}

void select(HWND page, int32_t list, const std::string& text) {
    const HWND control = GetDlgItem(page, list);
    SendMessageA(control, LB_SETCURSEL, static_cast<uintptr_t>(shIsStringInListBox(control, text.c_str(), 0, 0)), 0);
}

TEXTMETRICA metricsOfFont(HWND page) {
    return platform::metricsOf(platform::Measuring(page, static_cast<HFONT>(SendMessageA(page, WM_GETFONT, 0, 0))));
}

int32_t pointsOf(HWND page) {
    const long points = std::strtol(textOf(page, size_field).c_str(), nullptr, 10);   // there may be spaces before it
    return static_cast<int32_t>(std::clamp(points, 0L, 1000L));
}

// As the controls say, in points.
LOGFONTA fontOf(HWND page, const FontPage& shown) {
    LOGFONTA font = *shown.sheet.font;
    font.height = -pointsOf(page);
    const std::string style = textOf(page, style_field);
    const auto* const found = std::ranges::find_if(
        styles, [&](const Style& each) { return _stricmp(findString(each.text), style.c_str()) == 0; });
    const Style& meant = found == std::end(styles) ? styles[0] : *found;
    font.weight = meant.weight;
    font.italic = meant.italic;
    font.underline = IsDlgButtonChecked(page, underline_box) != 0;
    font.strikeOut = IsDlgButtonChecked(page, strikeout_box) != 0;
    if (const SH_FONTFACE* const face = shown.fonts ? shown.fonts->current : nullptr) {
        font.charSet = face->charSet;
        font.pitchAndFamily = face->pitchAndFamily;
    }
    font.outPrecision = font.clipPrecision = 0;
    const std::string face = textOf(page, face_field);
    std::memset(font.face, 0, sizeof font.face);
    const auto length = static_cast<uint32_t>(std::min(face.size(), sizeof font.face - 1));
    std::memcpy(font.face, face.data(), length < face.size() ? wholeCharacters(face.c_str(), length) : length);
    return font;
}

uint32_t colorOf(HWND page, int32_t list, uint32_t otherwise) {
    const int32_t selected = selectionOf(page, list, CB_GETCURSEL);
    if (selected < 0) return otherwise;
    return static_cast<uint32_t>(SendDlgItemMessageA(page, list, CB_GETITEMDATA, static_cast<uintptr_t>(selected), 0));
}

// ---- the sample -----------------------------------------------------------------------------------------------------

RECT samplePlace(HWND page) {   // in its group box
    const HWND marker = GetDlgItem(page, sample_place);
    return platform::mapped(platform::clientArea(marker), marker, GetDlgItem(page, sample_box));
}

void redrawSample(HWND page) {
    const RECT place = samplePlace(page);
    InvalidateRect(GetDlgItem(page, sample_box), &place, 0);
    UpdateWindow(GetDlgItem(page, sample_box));
}

void drawSample(HWND page, const FontPage& shown) {
    const HWND box = GetDlgItem(page, sample_box);
    const uint32_t flags = shown.sheet.flags;
    const platform::WindowContext context(box);
    LOGFONTA font = fontOf(page, shown);
    font.height = MulDiv(font.height, GetDeviceCaps(context, LOGPIXELSY), 72);
    const HFONT made = shCreateFontIndirect(&font);
    const HGDIOBJ before = SelectObject(context, made);
    const COLORREF ground = flags & FONTSHEET_BACKGROUND
                                ? FN_ResGetColor(colorOf(page, background_colors, shown.sheet.backgroundColor))
                                : GetSysColor(COLOR_WINDOW);
    RECT place = samplePlace(page);
    platform::fill(context, place, ground);
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, flags & FONTSHEET_TEXTCOLOR
                              ? FN_ResGetColor(colorOf(page, text_colors, shown.sheet.textColor))
                              : GetSysColor(COLOR_WINDOWTEXT));
    DrawTextA(context, findString(sample_text), -1, &place, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    SelectObject(context, before);
    DeleteObject(made);
}

// ---- the page -------------------------------------------------------------------------------------------------------

void showFace(HWND page, const FontPage& shown) {   // with its sizes
    const std::string face = textOf(page, face_field);
    if (!shown.fonts) return;
    shFontSetCurrent(shown.fonts, face.c_str());
    const HWND sizes = GetDlgItem(page, size_list);
    shFontLoadPoints(shown.fonts, face.c_str(), sizes);
    select(page, size_list, textOf(page, size_field));
    const SH_FONTFACE* const current = shown.fonts->current;
    const char* const kind = findString(current && current->kind == face_of_printer  ? printer_font_text
                                        : current && current->kind == face_true_type ? true_type_text
                                                                                     : screen_font_text);
    if (textOf(page, kind_label) != kind) show(page, kind_label, kind);
    redrawSample(page);
}

void begin(HWND page, KZ_FONTSHEET& sheet) {
    groupBox = reinterpret_cast<WNDPROC>(
        SetWindowLongA(GetDlgItem(page, sample_box), GWL_WNDPROC, reinterpret_cast<intptr_t>(KZ_FontSheetSubClass)));
    const TEXTMETRICA metrics = metricsOfFont(page);
    const auto whose = static_cast<uint16_t>((sheet.flags & FONTSHEET_PRINTER ? fonts_of_printer : 0) |
                                             (sheet.flags & FONTSHEET_SCREEN ? fonts_of_screen : 0));
    auto* const shown =
        new FontPage{sheet, shFontNew(sheet.context, nullptr, metrics.averageWidth, metrics.height, whose)};
    shPropSet(page, shown);

    const LOGFONTA& font = *sheet.font;
    const std::string face(font.face, strnlen(font.face, sizeof font.face));
    if (shown->fonts) {
        shFontSetCurrent(shown->fonts, face.c_str());
        shFontLoadFaces(shown->fonts, GetDlgItem(page, face_list));
    }
    show(page, face_field, face);
    select(page, face_list, face);
    show(page, size_field, std::to_string(std::abs(font.height)));
    for (const Style& each : styles)
        SendDlgItemMessageA(page, style_list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(findString(each.text)));
    const bool isBold = font.weight == FW_BOLD;
    const std::string style = findString(styles[(isBold ? 2 : 0) + (font.italic ? 1 : 0)].text);
    show(page, style_field, style);
    select(page, style_list, style);
    CheckDlgButton(page, underline_box, font.underline != 0);
    if (sheet.flags & FONTSHEET_NOSTRIKEOUT)
        EnableWindow(GetDlgItem(page, strikeout_box), 0);
    else
        CheckDlgButton(page, strikeout_box, font.strikeOut != 0);

    const auto showColors = [&](int32_t list, bool canChange, uint32_t color, uint32_t usual, bool withTransparent) {
        const HWND control = GetDlgItem(page, list);
        shInitColorCombo(sheet.context, control, canChange ? color : usual, withTransparent);
        if (!canChange) EnableWindow(control, 0);
    };
    showColors(text_colors, sheet.flags & FONTSHEET_TEXTCOLOR, sheet.textColor, color_window_text, false);
    showColors(background_colors, sheet.flags & FONTSHEET_BACKGROUND, sheet.backgroundColor, color_window,
               sheet.flags & FONTSHEET_TRANSPARENT);
    if (sheet.flags & FONTSHEET_READONLY)
        for (int32_t each = face_field; each <= background_colors; ++each) EnableWindow(GetDlgItem(page, each), 0);
    showFace(page, *shown);
    tellUnchanged(page);
}

void hear(HWND page, const FontPage& shown, int32_t control, uint16_t notification) {
    const auto take = [&](int32_t list, int32_t field) {
        const int32_t selected = selectionOf(page, list, LB_GETCURSEL);
        if (selected >= 0) show(page, field, platform::controls::textOfItem(GetDlgItem(page, list), selected).c_str());
    };
    switch (control) {
    case face_list:
        if (notification != LBN_SELCHANGE) return;
        take(face_list, face_field);
        return showFace(page, shown);
    case style_list:
    case size_list:
        if (notification != LBN_SELCHANGE) return;
        take(control, control - 1);
        return redrawSample(page);
    case strikeout_box:
    case underline_box:
        if (notification == BN_CLICKED) redrawSample(page);
        return;
    case text_colors:
    case background_colors:
        if (notification == CBN_SELCHANGE && selectionOf(page, control, CB_GETCURSEL) >= 0) redrawSample(page);
        return;
    case face_field:
    case style_field:
    case size_field:
        if (notification == EN_CHANGE) redrawSample(page);
        return;
    default: return;
    }
}

bool apply(HWND page, const FontPage& shown) {
    KZ_FONTSHEET& sheet = shown.sheet;
    *sheet.font = fontOf(page, shown);
    if (sheet.flags & FONTSHEET_TEXTCOLOR) sheet.textColor = colorOf(page, text_colors, sheet.textColor);
    if (sheet.flags & FONTSHEET_BACKGROUND)
        sheet.backgroundColor = colorOf(page, background_colors, sheet.backgroundColor);
    if (sheet.apply && !sheet.apply(&sheet)) return false;
    tellUnchanged(page);
    return true;
}

void drawText(const DRAWITEMSTRUCT& item) {
    const bool isSelected = item.state & ODS_SELECTED;
    FillRect(item.context, &item.place, GetSysColorBrush(isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    if (static_cast<int32_t>(item.itemId) >= 0) {
        SetBkMode(item.context, TRANSPARENT);
        SetTextColor(item.context, GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
        RECT place = item.place;
        place.left += 2;
        DrawTextA(item.context, platform::controls::textOfItem(item.window, item.itemId).c_str(), -1, &place,
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    }
    if (item.state & ODS_FOCUS) DrawFocusRect(item.context, &item.place);
}

void draw(const FontPage* shown, const DRAWITEMSTRUCT& item) {
    if (item.controlId == text_colors || item.controlId == background_colors)
        shDrawColorCombo(&item);
    else if (item.controlId == face_list && shown && shown->fonts)
        shFontDrawItem(shown->fonts, &item);
    else
        drawText(item);
}

void measure(HWND page, MEASUREITEMSTRUCT& item) {
    const TEXTMETRICA metrics = metricsOfFont(page);
    if (item.controlId == text_colors || item.controlId == background_colors)
        shMeasureColorCombo(page, &item);
    else if (item.controlId == face_list)
        shFontMeasureItem(&item, metrics.averageWidth, metrics.height);
    else
        item.height = static_cast<uint32_t>(metrics.height);
}

intptr_t handle(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    auto* const shown = static_cast<FontPage*>(shPropGet(page));
    const auto half = static_cast<intptr_t>(word);
    switch (message) {
    case WM_INITDIALOG:
        begin(page, *reinterpret_cast<KZ_FONTSHEET*>(reinterpret_cast<const PROPSHEETPAGEA*>(value)->value));
        return 1;
    case WM_DRAWITEM: draw(shown, *reinterpret_cast<const DRAWITEMSTRUCT*>(value)); return 1;
    case WM_MEASUREITEM: measure(page, *reinterpret_cast<MEASUREITEMSTRUCT*>(value)); return 0;
    default: break;
    }
    if (!shown) return 0;
    switch (message) {
    case WM_COMMAND:
        KZPropSheet_ChangeFilter(page, message, word, value);
        hear(page, *shown, lowHalf(half), highHalf(half));
        return 0;
    case WM_NOTIFY: {
        const int32_t code = reinterpret_cast<const NMHDR*>(value)->code;
        if (code == PSN_HELP) showHelp(shown->sheet.helpContext, shown->sheet.helpTopic);
        if (code != PSN_APPLY) return 0;
        SetWindowLongA(page, DWL_MSGRESULT, !apply(page, *shown));
        return 1;
    }
    case WM_NCDESTROY:
        if (shown->fonts) shFontDelete(shown->fonts);
        delete shown;
        return 0;
    default: return 0;
    }
}

}   // namespace

intptr_t KZ_FontSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    const intptr_t answer = withinMemory(intptr_t{0}, [&] { return handle(page, message, word, value); });
    shPropRelease(page, message);
    return answer;
}

intptr_t KZ_FontSheetSubClass(HWND sample, uint32_t message, uintptr_t word, intptr_t value) {
    const intptr_t answer = CallWindowProcA(groupBox, sample, message, word, value);
    if (message != WM_PAINT) return answer;
    const HWND page = GetParent(sample);
    withinMemory(0, [&] {
        if (const auto* const shown = static_cast<const FontPage*>(shPropGet(page))) drawSample(page, *shown);
        return 0;
    });
    shPropRelease(page, message);
    return answer;
}
