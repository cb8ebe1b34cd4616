// Descriptors of buttons, labels, pictures and shapes.

#include "controls/look/control_look.h"
#include "toolkit/controls.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/controls/filling.h"

using namespace filling;

namespace {

constexpr uint32_t right_aligned = 0x200;   // the text of a button
constexpr uint32_t drawn_by_parent = BS_OWNERDRAW;

}   // namespace

void filling::checkButton(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, colors = 20, enabled = 22, text = 23, marks_itself = 24 };
    enum : uint32_t {
        checked = 25,
        text_on_left = 26,
        three_states = 27,
        undecided = 28,
        border = 29,
        from_right = 30
    };
    fields.begin("button", 0);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    const bool marksItself = fields.isSet(marks_itself);
    if (fields.isSet(three_states))
        fields.style(marksItself ? BS_AUTO3STATE : BS_3STATE);
    else
        fields.style(marksItself ? BS_AUTOCHECKBOX : BS_CHECKBOX);
    fields.style(BS_LEFTTEXT, fields.isSet(text_on_left));
    fields.style(right_aligned, fields.isSet(from_right));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(from_right));
    fields.onlyDrawnBorder(border, border_none);
    auto& data = fields.data<CheckButtonData>();
    data.isChecked = fields.isSet(checked);
    data.isUndecided = fields.isSet(undecided);
}

void filling::optionButton(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, colors = 20, enabled = 22, text = 23 };
    enum : uint32_t { checked = 24, marks_itself = 25, text_on_left = 26, border = 27, from_right = 28 };
    fields.begin("button", 0);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.style(fields.isSet(marks_itself) ? BS_AUTORADIOBUTTON : BS_RADIOBUTTON);
    fields.style(BS_LEFTTEXT, fields.isSet(text_on_left));
    fields.style(right_aligned, fields.isSet(from_right));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(from_right));
    fields.onlyDrawnBorder(border, border_none);
    fields.data<CheckButtonData>().isChecked = fields.isSet(checked);
    fields.state<OptionButtonState>();
}

namespace {

void commandButton(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, enabled = 20, text = 21, is_default = 23 };
    fields.begin("button", 0);
    fields.place(place);
    fields.font(font);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.style(BS_DEFPUSHBUTTON, fields.isSet(is_default));
}

void takeRoles(Fields& fields, PushButtonData& data) {
    enum : uint32_t { is_cancel = 22, is_default = 23 };
    data.isCancel = fields.isSet(is_cancel);
    data.isDefault = fields.isSet(is_default);
}

}   // namespace

void filling::pushButton(Fields& fields) {
    commandButton(fields);
    takeRoles(fields, fields.data<PushButtonData>());
}

void filling::pictureButton(Fields& fields) {
    enum : uint32_t { keeps_size = 24, picture = 25, disabled_picture = 26, horizontal = 27, vertical = 28 };
    enum : uint32_t { system_colors = 29, tip = 30 };
    constexpr int32_t last_alignment = 2;
    commandButton(fields);
    fields.style(drawn_by_parent);
    auto& data = fields.data<PictureButtonData>();
    takeRoles(fields, data);
    data.usesSystemColors = fields.isSet(system_colors);
    data.keepsSize = fields.isSet(keeps_size);
    data.picture = fields.text(picture);
    data.disabledPicture = fields.text(disabled_picture);
    data.tip = fields.text(tip);
    data.horizontal = fields.choice(horizontal, last_alignment);
    data.vertical = fields.number(vertical);
    fields.state<PictureState>();
}

void filling::pictureBox(Fields& fields) {
    enum : uint32_t { place = 3, pointer = 11, enabled = 12, keeps_size = 13, picture = 14, inverted = 15 };
    enum : uint32_t { has_border = 16, border = 17, focus_frame = 18, system_colors = 19, tip = 20, link = 21 };
    fields.begin("button", drawn_by_parent);
    fields.place(place);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.borderIf(has_border, border);
    auto& data = fields.data<PictureData>();
    data.keepsSize = fields.isSet(keeps_size);
    data.picture = fields.text(picture);
    data.isInverted = fields.isSet(inverted);
    data.showsFocus = fields.isSet(focus_frame);
    data.usesSystemColors = fields.isSet(system_colors);
    data.tip = fields.text(tip);
    if (fields.control().type == class_link_picture) data.link = fields.text(link);
    fields.state<PictureState>();
}

void filling::label(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, colors = 20, enabled = 22, text = 23, alignment = 24 };
    enum : uint32_t { has_border = 25, border_color = 26, pattern = 27, border = 28, focus_frame = 29 };
    enum : uint32_t { from_right = 30, engraved = 31, link = 32 };
    constexpr int32_t last_alignment = 2;
    fields.begin("button", drawn_by_parent);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.style(right_aligned, fields.isSet(from_right));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(from_right));
    fields.borderIf(has_border, border);
    auto& data = fields.data<LabelData>();
    data.alignment = fields.choice(alignment, last_alignment);
    data.fillPattern = static_cast<uint32_t>(fields.number(pattern));
    data.borderColor = fields.word(border_color);
    data.showsFocus = fields.isSet(focus_frame);
    data.isEngravedDisabled = fields.isSet(engraved);
    if (fields.control().type == class_link_label) data.link = fields.text(link);
    fields.state<LabelState>();
}

void filling::groupFrame(Fields& fields) {
    enum : uint32_t { place = 3, font = 11, pointer = 19, colors = 20, enabled = 22, text = 23 };
    enum : uint32_t { border = 24, from_right = 25 };
    fields.begin("button", BS_GROUPBOX);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().text = fields.text(text);
    fields.style(right_aligned, fields.isSet(from_right));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(from_right));
    fields.onlyDrawnBorder(border, border_line);
}

// ---- shapes

namespace {

ShapeData& shape(Fields& fields) {
    enum : uint32_t { tag = 1, visible = 2, line_color = 3, line_style = 4, thickness = 5 };
    FN_CTLDATA& control = fields.control();
    control.style = fields.isSet(visible) ? WS_VISIBLE : 0;
    control.tag = fields.text(tag);
    auto& data = fields.data<ShapeData>();
    data.thickness = FN_ConvertUnits(fields.number(thickness), vertical_units_to_pixels);
    data.lineStyle = fields.number(line_style);
    data.lineColor = fields.word(line_color);
    return data;
}

ShapeData& filledShape(Fields& fields) {
    enum : uint32_t { fill_color = 6, fill_pattern = 7, place = 8 };
    ShapeData& data = shape(fields);
    fields.place(place);
    data.fillColor = fields.word(fill_color);
    data.fillPattern = static_cast<uint32_t>(fields.number(fill_pattern));
    return data;
}

}   // namespace

void filling::line(Fields& fields) {
    enum : uint32_t { begin_and_end = 6 };
    shape(fields);
    fields.place(begin_and_end);
}

void filling::closedShape(Fields& fields) {
    filledShape(fields);
}

void filling::roundRectangle(Fields& fields) {
    enum : uint32_t { corner_height = 12, corner_width = 13 };
    ShapeData& data = filledShape(fields);
    data.cornerHeight = FN_ConvertUnits(fields.number(corner_height), vertical_units_to_pixels);
    data.cornerWidth = FN_ConvertUnits(fields.number(corner_width), horizontal_units_to_pixels);
}
