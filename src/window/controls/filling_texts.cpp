// Descriptors of fields, lists and bars.

#include "controls/choices/colors.h"
#include "controls/look/control_look.h"
#include "controls/masks/edit_mask.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/controls/filling.h"

using namespace filling;

namespace {

void textCase(Fields& fields, uint32_t field) {
    enum { upper = 1, lower = 2 };
    const int32_t wanted = fields.choice(field, lower);
    if (wanted == upper) fields.style(ES_UPPERCASE);
    if (wanted == lower) fields.style(ES_LOWERCASE);
}

}   // namespace

// ---- fields

void filling::textField(Fields& fields) {
    enum : uint32_t { place = 3, input_mode = 11, font = 12, pointer = 20, colors = 21, enabled = 23, text = 24 };
    enum : uint32_t { has_border = 25, scrolls = 26, password = 27, text_case = 28, limit = 29, accelerator = 30 };
    enum : uint32_t { display_only = 31, border = 32, hides_selection = 33, from_right = 34 };
    fields.begin("edit", 0);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(accelerator));
    fields.style(ES_AUTOHSCROLL, fields.isSet(scrolls));
    fields.style(ES_PASSWORD, fields.isSet(password));
    fields.style(ES_NOHIDESEL, !fields.isSet(hides_selection));
    fields.style(ES_RIGHT, fields.isSet(from_right));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(from_right));
    fields.style(ES_READONLY, fields.isSet(display_only));
    textCase(fields, text_case);
    fields.borderIf(has_border, border);
    auto& data = fields.data<FieldData>();
    data.limit = fields.number(limit);
    data.isDisplayOnly = fields.isSet(display_only);
    data.inputMethod = fields.number(input_mode);
}

namespace {

void severalLines(Fields& fields, TextAreaData& data) {
    enum : uint32_t { place = 3, input_mode = 11, font = 12, pointer = 20, colors = 21, enabled = 23, text = 24 };
    enum : uint32_t { has_border = 25, h_scroll = 26, v_scroll = 27, scrolls_across = 28, scrolls_down = 29 };
    enum : uint32_t { alignment = 30, text_case = 31, limit = 32, tab_stops = 33, accelerator = 34 };
    enum : uint32_t { display_only = 35, border = 36, hides_selection = 37, keeps_enter = 38, from_right = 39 };
    constexpr int32_t last_alignment = 2;   // left, centre, right: the styles have the same numbers
    fields.begin("edit", ES_MULTILINE);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(accelerator));
    fields.style(WS_HSCROLL, fields.isSet(h_scroll));
    fields.style(WS_VSCROLL, fields.isSet(v_scroll));
    fields.style(ES_AUTOHSCROLL, fields.isSet(scrolls_across));
    fields.style(ES_AUTOVSCROLL, fields.isSet(scrolls_down));
    fields.style(ES_NOHIDESEL, !fields.isSet(hides_selection));
    fields.extendedStyle(WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(from_right));
    fields.style(static_cast<uint32_t>(fields.choice(alignment, last_alignment)));
    fields.style(ES_READONLY, fields.isSet(display_only));
    textCase(fields, text_case);
    fields.borderIf(has_border, border);
    data.limit = fields.number(limit);
    data.tabStops = fields.tabStops(tab_stops);
    data.isDisplayOnly = fields.isSet(display_only);
    data.takesEnter = fields.isSet(keeps_enter);
    data.inputMethod = fields.number(input_mode);
}

}   // namespace

void filling::textArea(Fields& fields) {
    severalLines(fields, fields.data<TextAreaData>());
}

void filling::maskedField(Fields& fields) {
    enum : uint32_t { type = 40, mask = 41, skips_ahead = 42, spin = 43, codes = 44, increment = 45, range = 46 };
    enum : uint32_t { uses_codes = 47 };
    auto& data = fields.data<MaskedFieldData>();
    severalLines(fields, data);
    fields.control().windowClass = "KZEDIT80";
    fields.style(ES_AUTOHSCROLL);
    data.type = fields.number(type);
    data.mask = fields.text(mask);
    data.skipsAhead = fields.isSet(skips_ahead);
    data.hasSpin = fields.isSet(spin);
    data.increment = fields.real(increment);
    data.range = fields.text(range);
    data.codes = fields.text(codes);
    data.usesCodes = fields.isSet(uses_codes);
}

void filling::richText(Fields& fields) {
    enum : uint32_t {
        place = 3,
        pointer = 11,
        h_scroll = 12,
        v_scroll = 13,
        back_color = 14,
        modified = 15,
        word_wrap = 16
    };
    enum : uint32_t { picture_frame = 17, returns = 18, spaces = 19, tabs = 20, field_color = 21, fields_seen = 22 };
    enum : uint32_t {
        field_names = 23,
        ruler_bar = 24,
        tab_bar = 25,
        tool_bar = 26,
        header_footer = 27,
        pop_menu = 28
    };
    enum : uint32_t { undo_depth = 29, first_margin = 30, document_name = 34, display_only = 35, input_method = 36 };
    enum : uint32_t { enabled = 37, has_border = 38, accelerator = 39, border = 40, resizable = 41 };
    fields.begin("KZRTC80", 0);
    fields.place(place);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    FN_CTLDATA& control = fields.control();
    control.accelerator = static_cast<uint32_t>(fields.number(accelerator));
    control.backColor = fields.word(back_color);
    control.textColor = fields.word(field_color);
    if (fields.isSet(resizable))
        fields.border(border_sizing);
    else
        fields.borderIf(has_border, border);

    RICHTEXT_CREATION& creation = fields.data<RichTextData>().creation;
    creation.fieldColor = FN_ResGetColor(control.textColor);
    creation.backColor = FN_ResGetColor(control.backColor);
    creation.horizontalBar = fields.isSet(h_scroll);
    creation.verticalBar = fields.isSet(v_scroll);
    creation.modified = fields.isSet(modified);
    creation.wordWrap = fields.isSet(word_wrap);
    creation.pictureFrame = fields.isSet(picture_frame);
    creation.returnsVisible = fields.isSet(returns);
    creation.spacesVisible = fields.isSet(spaces);
    creation.tabsVisible = fields.isSet(tabs);
    creation.fieldsVisible = fields.isSet(fields_seen);
    creation.fieldNamesVisible = fields.isSet(field_names);
    creation.rulerBar = fields.isSet(ruler_bar);
    creation.tabBar = fields.isSet(tab_bar);
    creation.toolBar = fields.isSet(tool_bar);
    creation.headerFooter = fields.isSet(header_footer);
    creation.popMenu = fields.isSet(pop_menu);
    creation.undoDepth = fields.number(undo_depth);
    creation.pointer = control.pointer;
    creation.displayOnly = fields.isSet(display_only);
    for (uint32_t i = 0; i < 4; ++i) creation.margins[i] = static_cast<int32_t>(fields.word(first_margin + i));
    creation.documentName = fields.text(document_name);
    creation.inputMethod = fields.number(input_method);
}

// ---- lists

namespace {

void takePictures(Fields& fields, ListData& data, uint32_t first) {
    data.pictureOfItem = fields.numbers(first);
    data.pictures = fields.texts(first + 1);
    data.pictureWidth = fields.number(first + 2);
    data.pictureHeight = fields.number(first + 3);
    data.pictureMask = fields.word(first + 4);
}

}   // namespace

void filling::textList(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, colors = 20, enabled = 22, has_border = 23 };
    enum : uint32_t { h_scroll = 24, v_scroll = 25, sorted = 26, several = 27, tab_stops = 28, items = 29 };
    enum : uint32_t { accelerator = 30, border = 31, extended = 32, bar_stays = 33, from_right = 34 };
    enum : uint32_t { first_of_pictures = 35 };
    fields.begin("listbox", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(accelerator));
    fields.style(WS_HSCROLL, fields.isSet(h_scroll));
    fields.style(WS_VSCROLL, fields.isSet(v_scroll));
    fields.style(LBS_SORT, fields.isSet(sorted));
    fields.style(LBS_MULTIPLESEL, fields.isSet(several));
    fields.style(LBS_EXTENDEDSEL, fields.isSet(extended));
    fields.style(LBS_DISABLENOSCROLL, fields.isSet(bar_stays));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(from_right));
    fields.style(LBS_USETABSTOPS, !fields.isSet(from_right));
    fields.borderIf(has_border, border);
    auto& data = fields.data<ListData>();
    data.tabStops = fields.tabStops(tab_stops);
    data.items = fields.texts(items);
    if (fields.control().type == class_picture_list) {
        fields.style(LBS_OWNERDRAWFIXED | LBS_HASSTRINGS);
        takePictures(fields, data, first_of_pictures);
    }
    fields.state<ListState>();
}

void filling::dropDownList(Fields& fields) {
    enum : uint32_t { place = 3, input_mode = 11, font = 12, pointer = 20, colors = 21, enabled = 23, text = 24 };
    enum : uint32_t { may_edit = 25, scrolls = 26, sorted = 28, list_stays = 29, h_scroll = 30, v_scroll = 31 };
    enum : uint32_t { limit = 32, items = 33, accelerator = 34, border = 35, from_right = 36, first_of_pictures = 37 };
    fields.begin("combobox", CBS_NOINTEGRALHEIGHT);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(accelerator));
    if (fields.isSet(list_stays))
        fields.style(CBS_SIMPLE);
    else
        fields.style(fields.isSet(may_edit) ? CBS_DROPDOWN : CBS_DROPDOWNLIST);
    fields.style(CBS_AUTOHSCROLL, fields.isSet(scrolls));
    fields.style(CBS_SORT, fields.isSet(sorted));
    fields.style(WS_HSCROLL, fields.isSet(h_scroll));
    fields.style(WS_VSCROLL, fields.isSet(v_scroll));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(from_right));
    fields.border(static_cast<uint32_t>(fields.number(border)));
    auto& data = fields.data<ListData>();
    data.limit = fields.number(limit);
    data.items = fields.texts(items);
    data.inputMethod = fields.number(input_mode);
    if (fields.control().type == class_picture_drop_down_list) {
        fields.style(CBS_OWNERDRAWFIXED | CBS_HASSTRINGS);
        takePictures(fields, data, first_of_pictures);
    }
    fields.state<ListState>();
}

// ---- bars

namespace {

BarData& bar(Fields& fields, const char* windowClass, uint32_t style) {
    enum : uint32_t { place = 3, pointer = 11 };
    fields.begin(windowClass, style);
    fields.place(place);
    fields.dragging();
    fields.pointer(pointer);
    return fields.data<BarData>();
}

}   // namespace

void filling::scrollBar(Fields& fields) {
    enum : uint32_t { standard_size = 12, minimum = 13, maximum = 14, position = 15 };
    const bool isUpright = fields.control().type == class_vertical_scroll_bar;
    BarData& data = bar(fields, "scrollbar", isUpright ? SBS_VERT : 0);
    data.hasStandardSize = fields.isSet(standard_size);
    data.minimum = fields.number(minimum);
    data.maximum = fields.number(maximum);
    data.position = fields.number(position);
}

void filling::trackBar(Fields& fields) {
    enum : uint32_t { minimum = 12, maximum = 13, position = 14, tick_frequency = 15, page = 16, line = 17 };
    enum : uint32_t { slider_size = 18, slider_shown = 19, tick_marks = 20 };
    constexpr uint32_t marks[] = {0, TBS_TOP, TBS_BOTH, TBS_NOTICKS};
    const bool isUpright = fields.control().type == class_vertical_track_bar;
    BarData& data =
        bar(fields, "msctls_trackbar32", TBS_AUTOTICKS | TBS_ENABLESELRANGE | (isUpright ? TBS_VERT : TBS_HORZ));
    data.minimum = fields.number(minimum);
    data.maximum = fields.number(maximum);
    data.position = fields.number(position);
    data.tickFrequency = fields.number(tick_frequency);
    data.page = fields.number(page);
    data.line = fields.number(line);
    data.sliderSize = fields.number(slider_size);
    fields.style(TBS_FIXEDLENGTH, data.sliderSize != 0);
    fields.style(TBS_NOTHUMB, !fields.isSet(slider_shown));
    fields.style(marks[fields.choice(tick_marks, std::size(marks) - 1)]);
}

void filling::progressBar(Fields& fields) {
    enum : uint32_t { minimum = 12, maximum = 13, position = 14, step = 15, smooth = 16 };
    const bool isUpright = fields.control().type == class_vertical_progress_bar;
    BarData& data = bar(fields, "msctls_progress32", isUpright ? PBS_VERTICAL : 0);
    data.minimum = fields.number(minimum);
    data.maximum = fields.number(maximum);
    data.position = fields.number(position);
    data.step = fields.number(step);
    fields.style(PBS_SMOOTH, fields.isSet(smooth));
}
