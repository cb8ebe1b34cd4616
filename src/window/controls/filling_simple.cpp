// Descriptors of buttons, labels, pictures and shapes.

#include "controls/look/control_look.h"
#include "toolkit/controls.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/controls/filling.h"

using namespace filling;
using namespace system_classes;

namespace {

constexpr uint32_t right_aligned = 0x200;   // the text of a button
constexpr uint32_t drawn_by_parent = BS_OWNERDRAW;

}   // namespace

void filling::checkButton(Fields& fields) {
    fields.begin("button", 0);
    fields.place(CheckButton::X);
    fields.font(CheckButton::FontHeight);
    fields.colors(CheckButton::TextColor);
    fields.dragging();
    fields.pointer(CheckButton::Pointer);
    fields.enabled(CheckButton::Enabled);
    fields.control().text = fields.text(CheckButton::Text);
    const bool marksItself = fields.isSet(CheckButton::AutoCheck);
    if (fields.isSet(CheckButton::ThreeStates))
        fields.style(marksItself ? BS_AUTO3STATE : BS_3STATE);
    else
        fields.style(marksItself ? BS_AUTOCHECKBOX : BS_CHECKBOX);
    fields.style(BS_LEFTTEXT, fields.isSet(CheckButton::TextOnLeft));
    fields.style(right_aligned, fields.isSet(CheckButton::RightToLeft));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(CheckButton::RightToLeft));
    fields.onlyDrawnBorder(CheckButton::BorderStyle, border_none);
    auto& data = fields.data<CheckButtonData>();
    data.isChecked = fields.isSet(CheckButton::Checked);
    data.isUndecided = fields.isSet(CheckButton::Undecided);
}

void filling::optionButton(Fields& fields) {
    fields.begin("button", 0);
    fields.place(OptionButton::X);
    fields.font(OptionButton::FontHeight);
    fields.colors(OptionButton::TextColor);
    fields.dragging();
    fields.pointer(OptionButton::Pointer);
    fields.enabled(OptionButton::Enabled);
    fields.control().text = fields.text(OptionButton::Text);
    fields.style(fields.isSet(OptionButton::AutoCheck) ? BS_AUTORADIOBUTTON : BS_RADIOBUTTON);
    fields.style(BS_LEFTTEXT, fields.isSet(OptionButton::TextOnLeft));
    fields.style(right_aligned, fields.isSet(OptionButton::RightToLeft));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(OptionButton::RightToLeft));
    fields.onlyDrawnBorder(OptionButton::BorderStyle, border_none);
    fields.data<CheckButtonData>().isChecked = fields.isSet(OptionButton::Checked);
    fields.state<OptionButtonState>();
}

namespace {

void commandButton(Fields& fields) {
    fields.begin("button", 0);
    fields.place(PushButton::X);
    fields.font(PushButton::FontHeight);
    fields.dragging();
    fields.pointer(PushButton::Pointer);
    fields.enabled(PushButton::Enabled);
    fields.control().text = fields.text(PushButton::Text);
    fields.style(BS_DEFPUSHBUTTON, fields.isSet(PushButton::DefaultButton));
}

void takeRoles(Fields& fields, PushButtonData& data) {
    data.isCancel = fields.isSet(PushButton::CancelButton);
    data.isDefault = fields.isSet(PushButton::DefaultButton);
}

}   // namespace

void filling::pushButton(Fields& fields) {
    commandButton(fields);
    takeRoles(fields, fields.data<PushButtonData>());
}

void filling::pictureButton(Fields& fields) {
    constexpr int32_t last_alignment = 2;
    commandButton(fields);
    fields.style(drawn_by_parent);
    auto& data = fields.data<PictureButtonData>();
    takeRoles(fields, data);
    data.usesSystemColors = fields.isSet(PicturePushButton::SystemColors);
    data.keepsSize = fields.isSet(PicturePushButton::NaturalSize);
    data.picture = fields.text(PicturePushButton::PictureName);
    data.disabledPicture = fields.text(PicturePushButton::DisabledPictureName);
    data.tip = fields.text(PicturePushButton::TipText);
    data.horizontal = fields.choice(PicturePushButton::Alignment, last_alignment);
    data.vertical = fields.number(PicturePushButton::VerticalAlignment);
    fields.state<PictureState>();
}

void filling::pictureBox(Fields& fields) {
    fields.begin("button", drawn_by_parent);
    fields.place(PictureBox::X);
    fields.dragging();
    fields.pointer(PictureBox::Pointer);
    fields.enabled(PictureBox::Enabled);
    fields.borderIf(PictureBox::Border, PictureBox::BorderStyle);
    auto& data = fields.data<PictureData>();
    data.keepsSize = fields.isSet(PictureBox::NaturalSize);
    data.picture = fields.text(PictureBox::PictureName);
    data.isInverted = fields.isSet(PictureBox::Inverted);
    data.showsFocus = fields.isSet(PictureBox::FocusFrame);
    data.usesSystemColors = fields.isSet(PictureBox::SystemColors);
    data.tip = fields.text(PictureBox::TipText);
    if (fields.control().type == class_link_picture) data.link = fields.text(LinkPicture::Address);
    fields.state<PictureState>();
}

void filling::label(Fields& fields) {
    constexpr int32_t last_alignment = 2;
    fields.begin("button", drawn_by_parent);
    fields.place(Label::X);
    fields.font(Label::FontHeight);
    fields.colors(Label::TextColor);
    fields.dragging();
    fields.pointer(Label::Pointer);
    fields.enabled(Label::Enabled);
    fields.control().text = fields.text(Label::Text);
    fields.style(right_aligned, fields.isSet(Label::RightToLeft));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(Label::RightToLeft));
    fields.borderIf(Label::Border, Label::BorderStyle);
    auto& data = fields.data<LabelData>();
    data.alignment = fields.choice(Label::Alignment, last_alignment);
    data.fillPattern = static_cast<uint32_t>(fields.number(Label::FillPattern));
    data.borderColor = fields.word(Label::BorderColor);
    data.showsFocus = fields.isSet(Label::FocusFrame);
    data.isEngravedDisabled = fields.isSet(Label::EngravedDisabled);
    if (fields.control().type == class_link_label) data.link = fields.text(LinkLabel::Address);
    fields.state<LabelState>();
}

void filling::groupFrame(Fields& fields) {
    fields.begin("button", BS_GROUPBOX);
    fields.place(GroupFrame::X);
    fields.font(GroupFrame::FontHeight);
    fields.colors(GroupFrame::TextColor);
    fields.dragging();
    fields.pointer(GroupFrame::Pointer);
    fields.enabled(GroupFrame::Enabled);
    fields.control().text = fields.text(GroupFrame::Text);
    fields.style(right_aligned, fields.isSet(GroupFrame::RightToLeft));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(GroupFrame::RightToLeft));
    fields.onlyDrawnBorder(GroupFrame::BorderStyle, border_line);
}

// ---- shapes

namespace {

ShapeData& shape(Fields& fields) {
    FN_CTLDATA& control = fields.control();
    control.style = fields.isSet(DrawnShape::Visible) ? WS_VISIBLE : 0;
    control.tag = fields.text(DrawnShape::Tag);
    auto& data = fields.data<ShapeData>();
    data.thickness = FN_ConvertUnits(fields.number(DrawnShape::LineThickness), vertical_units_to_pixels);
    data.lineStyle = fields.number(DrawnShape::LineStyle);
    data.lineColor = fields.word(DrawnShape::LineColor);
    return data;
}

ShapeData& filledShape(Fields& fields) {
    ShapeData& data = shape(fields);
    fields.place(OvalShape::X);
    data.fillColor = fields.word(OvalShape::FillColor);
    data.fillPattern = static_cast<uint32_t>(fields.number(OvalShape::FillPattern));
    return data;
}

}   // namespace

void filling::line(Fields& fields) {
    shape(fields);
    fields.place(LineShape::BeginX);
}

void filling::closedShape(Fields& fields) {
    filledShape(fields);
}

void filling::roundRectangle(Fields& fields) {
    ShapeData& data = filledShape(fields);
    data.cornerHeight = FN_ConvertUnits(fields.number(RoundRectangleShape::CornerHeight), vertical_units_to_pixels);
    data.cornerWidth = FN_ConvertUnits(fields.number(RoundRectangleShape::CornerWidth), horizontal_units_to_pixels);
}
