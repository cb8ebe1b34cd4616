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
using namespace system_classes;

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
    fields.begin("edit", 0);
    fields.place(TextField::X);
    fields.font(TextField::FontHeight);
    fields.colors(TextField::TextColor);
    fields.dragging();
    fields.pointer(TextField::Pointer);
    fields.enabled(TextField::Enabled);
    fields.control().text = fields.text(TextField::Text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(TextField::Accelerator));
    fields.style(ES_AUTOHSCROLL, fields.isSet(TextField::AutoHScroll));
    fields.style(ES_PASSWORD, fields.isSet(TextField::Password));
    fields.style(ES_NOHIDESEL, !fields.isSet(TextField::HideSelection));
    fields.style(ES_RIGHT, fields.isSet(TextField::RightToLeft));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(TextField::RightToLeft));
    fields.style(ES_READONLY, fields.isSet(TextField::DisplayOnly));
    textCase(fields, TextField::TextCase);
    fields.borderIf(TextField::Border, TextField::BorderStyle);
    auto& data = fields.data<FieldData>();
    data.limit = fields.number(TextField::TextLimit);
    data.isDisplayOnly = fields.isSet(TextField::DisplayOnly);
    data.inputMethod = fields.number(TextField::InputMode);
}

namespace {

void severalLines(Fields& fields, TextAreaData& data) {
    constexpr int32_t last_alignment = 2;   // left, centre, right: the styles have the same numbers
    fields.begin("edit", ES_MULTILINE);
    fields.place(TextArea::X);
    fields.font(TextArea::FontHeight);
    fields.colors(TextArea::TextColor);
    fields.dragging();
    fields.pointer(TextArea::Pointer);
    fields.enabled(TextArea::Enabled);
    fields.control().text = fields.text(TextArea::Text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(TextArea::Accelerator));
    fields.style(WS_HSCROLL, fields.isSet(TextArea::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(TextArea::VScrollBar));
    fields.style(ES_AUTOHSCROLL, fields.isSet(TextArea::AutoHScroll));
    fields.style(ES_AUTOVSCROLL, fields.isSet(TextArea::AutoVScroll));
    fields.style(ES_NOHIDESEL, !fields.isSet(TextArea::HideSelection));
    fields.extendedStyle(WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(TextArea::RightToLeft));
    fields.style(static_cast<uint32_t>(fields.choice(TextArea::Alignment, last_alignment)));
    fields.style(ES_READONLY, fields.isSet(TextArea::DisplayOnly));
    textCase(fields, TextArea::TextCase);
    fields.borderIf(TextArea::Border, TextArea::BorderStyle);
    data.limit = fields.number(TextArea::TextLimit);
    data.tabStops = fields.tabStops(TextArea::TabStops);
    data.isDisplayOnly = fields.isSet(TextArea::DisplayOnly);
    data.takesEnter = fields.isSet(TextArea::KeepEnter);
    data.inputMethod = fields.number(TextArea::InputMode);
}

}   // namespace

void filling::textArea(Fields& fields) {
    severalLines(fields, fields.data<TextAreaData>());
}

void filling::maskedField(Fields& fields) {
    auto& data = fields.data<MaskedFieldData>();
    severalLines(fields, data);
    fields.control().windowClass = "KZEDIT80";
    fields.style(ES_AUTOHSCROLL);
    data.type = fields.number(MaskedField::EntryKind);
    data.mask = fields.text(MaskedField::Mask);
    data.skipsAhead = fields.isSet(MaskedField::AutoSkip);
    data.hasSpin = fields.isSet(MaskedField::Spin);
    data.increment = fields.real(MaskedField::SpinIncrement);
    data.range = fields.text(MaskedField::SpinRange);
    data.codes = fields.text(MaskedField::SpinTexts);
    data.usesCodes = fields.isSet(MaskedField::UseSpinTexts);
}

void filling::richText(Fields& fields) {
    fields.begin("KZRTC80", 0);
    fields.place(RichTextControl::X);
    fields.dragging();
    fields.pointer(RichTextControl::Pointer);
    fields.enabled(RichTextControl::Enabled);
    FN_CTLDATA& control = fields.control();
    control.accelerator = static_cast<uint32_t>(fields.number(RichTextControl::Accelerator));
    control.backColor = fields.word(RichTextControl::BackColor);
    control.textColor = fields.word(RichTextControl::InputFieldBackColor);
    if (fields.isSet(RichTextControl::Resizable))
        fields.border(border_sizing);
    else
        fields.borderIf(RichTextControl::Border, RichTextControl::BorderStyle);

    RICHTEXT_CREATION& creation = fields.data<RichTextData>().creation;
    creation.fieldColor = FN_ResGetColor(control.textColor);
    creation.backColor = FN_ResGetColor(control.backColor);
    creation.horizontalBar = fields.isSet(RichTextControl::HScrollBar);
    creation.verticalBar = fields.isSet(RichTextControl::VScrollBar);
    creation.modified = fields.isSet(RichTextControl::Modified);
    creation.wordWrap = fields.isSet(RichTextControl::WordWrap);
    creation.pictureFrame = fields.isSet(RichTextControl::PictureFrame);
    creation.returnsVisible = fields.isSet(RichTextControl::ReturnsVisible);
    creation.spacesVisible = fields.isSet(RichTextControl::SpacesVisible);
    creation.tabsVisible = fields.isSet(RichTextControl::TabsVisible);
    creation.fieldsVisible = fields.isSet(RichTextControl::InputFieldsVisible);
    creation.fieldNamesVisible = fields.isSet(RichTextControl::InputFieldNamesVisible);
    creation.rulerBar = fields.isSet(RichTextControl::RulerBar);
    creation.tabBar = fields.isSet(RichTextControl::TabBar);
    creation.toolBar = fields.isSet(RichTextControl::ToolBar);
    creation.headerFooter = fields.isSet(RichTextControl::HeaderFooter);
    creation.popMenu = fields.isSet(RichTextControl::PopMenu);
    creation.undoDepth = fields.number(RichTextControl::UndoDepth);
    creation.pointer = control.pointer;
    creation.displayOnly = fields.isSet(RichTextControl::DisplayOnly);
    for (uint32_t i = 0; i < 4; ++i)
        creation.margins[i] = static_cast<int32_t>(fields.word(RichTextControl::MarginLeft + i));
    creation.documentName = fields.text(RichTextControl::DocumentName);
    creation.inputMethod = fields.number(RichTextControl::InputMode);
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
    fields.begin("listbox", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT);
    fields.place(TextList::X);
    fields.font(TextList::FontHeight);
    fields.colors(TextList::TextColor);
    fields.dragging();
    fields.pointer(TextList::Pointer);
    fields.enabled(TextList::Enabled);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(TextList::Accelerator));
    fields.style(WS_HSCROLL, fields.isSet(TextList::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(TextList::VScrollBar));
    fields.style(LBS_SORT, fields.isSet(TextList::Sorted));
    fields.style(LBS_MULTIPLESEL, fields.isSet(TextList::MultipleSelection));
    fields.style(LBS_EXTENDEDSEL, fields.isSet(TextList::ExtendedSelection));
    fields.style(LBS_DISABLENOSCROLL, fields.isSet(TextList::ScrollBarStays));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(TextList::RightToLeft));
    fields.style(LBS_USETABSTOPS, !fields.isSet(TextList::RightToLeft));
    fields.borderIf(TextList::Border, TextList::BorderStyle);
    auto& data = fields.data<ListData>();
    data.tabStops = fields.tabStops(TextList::TabStops);
    data.items = fields.texts(TextList::Items);
    if (fields.control().type == class_picture_list) {
        fields.style(LBS_OWNERDRAWFIXED | LBS_HASSTRINGS);
        takePictures(fields, data, PictureList::PictureIndexes);
    }
    fields.state<ListState>();
}

void filling::dropDownList(Fields& fields) {
    fields.begin("combobox", CBS_NOINTEGRALHEIGHT);
    fields.place(DropDownList::X);
    fields.font(DropDownList::FontHeight);
    fields.colors(DropDownList::TextColor);
    fields.dragging();
    fields.pointer(DropDownList::Pointer);
    fields.enabled(DropDownList::Enabled);
    fields.control().text = fields.text(DropDownList::Text);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(DropDownList::Accelerator));
    if (fields.isSet(DropDownList::ListShown))
        fields.style(CBS_SIMPLE);
    else
        fields.style(fields.isSet(DropDownList::AllowEditing) ? CBS_DROPDOWN : CBS_DROPDOWNLIST);
    fields.style(CBS_AUTOHSCROLL, fields.isSet(DropDownList::AutoHScroll));
    fields.style(CBS_SORT, fields.isSet(DropDownList::Sorted));
    fields.style(WS_HSCROLL, fields.isSet(DropDownList::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(DropDownList::VScrollBar));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(DropDownList::RightToLeft));
    fields.border(static_cast<uint32_t>(fields.number(DropDownList::BorderStyle)));
    auto& data = fields.data<ListData>();
    data.limit = fields.number(DropDownList::TextLimit);
    data.items = fields.texts(DropDownList::Items);
    data.inputMethod = fields.number(DropDownList::InputMode);
    if (fields.control().type == class_picture_drop_down_list) {
        fields.style(CBS_OWNERDRAWFIXED | CBS_HASSTRINGS);
        takePictures(fields, data, PictureDropDownList::PictureIndexes);
    }
    fields.state<ListState>();
}

// ---- bars

namespace {

BarData& bar(Fields& fields, const char* windowClass, uint32_t style) {
    fields.begin(windowClass, style);
    fields.place(HorizontalScrollBar::X);
    fields.dragging();
    fields.pointer(HorizontalScrollBar::Pointer);
    return fields.data<BarData>();
}

}   // namespace

void filling::scrollBar(Fields& fields) {
    const bool isUpright = fields.control().type == class_vertical_scroll_bar;
    BarData& data = bar(fields, "scrollbar", isUpright ? SBS_VERT : 0);
    data.hasStandardSize = fields.isSet(HorizontalScrollBar::StandardSize);
    data.minimum = fields.number(HorizontalScrollBar::Minimum);
    data.maximum = fields.number(HorizontalScrollBar::Maximum);
    data.position = fields.number(HorizontalScrollBar::Position);
}

void filling::trackBar(Fields& fields) {
    constexpr uint32_t marks[] = {0, TBS_TOP, TBS_BOTH, TBS_NOTICKS};
    const bool isUpright = fields.control().type == class_vertical_track_bar;
    BarData& data =
        bar(fields, "msctls_trackbar32", TBS_AUTOTICKS | TBS_ENABLESELRANGE | (isUpright ? TBS_VERT : TBS_HORZ));
    data.minimum = fields.number(HorizontalTrackBar::Minimum);
    data.maximum = fields.number(HorizontalTrackBar::Maximum);
    data.position = fields.number(HorizontalTrackBar::Position);
    data.tickFrequency = fields.number(HorizontalTrackBar::TickFrequency);
    data.page = fields.number(HorizontalTrackBar::PageSize);
    data.line = fields.number(HorizontalTrackBar::LineSize);
    data.sliderSize = fields.number(HorizontalTrackBar::SliderSize);
    fields.style(TBS_FIXEDLENGTH, data.sliderSize != 0);
    fields.style(TBS_NOTHUMB, !fields.isSet(HorizontalTrackBar::SliderShown));
    fields.style(marks[fields.choice(HorizontalTrackBar::TickMarks, std::size(marks) - 1)]);
}

void filling::progressBar(Fields& fields) {
    const bool isUpright = fields.control().type == class_vertical_progress_bar;
    BarData& data = bar(fields, "msctls_progress32", isUpright ? PBS_VERTICAL : 0);
    data.minimum = fields.number(HorizontalProgressBar::Minimum);
    data.maximum = fields.number(HorizontalProgressBar::Maximum);
    data.position = fields.number(HorizontalProgressBar::Position);
    data.step = fields.number(HorizontalProgressBar::Step);
    fields.style(PBS_SMOOTH, fields.isSet(HorizontalProgressBar::Smooth));
}
