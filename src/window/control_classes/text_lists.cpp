// Lists of texts, also with a picture beside each.

#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/control_classes/item_pictures.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using namespace item_pictures;
using namespace updates;
using filling::Fields;
using system_classes::PictureList;
using system_classes::TextList;

namespace {

void fill(Fields& fields) {
    fields.begin("listbox", LBS_NOTIFY | LBS_NOINTEGRALHEIGHT);
    fields.appearance<TextList>();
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
    if (fields.control().type() == class_picture_list) {
        fields.style(LBS_OWNERDRAWFIXED | LBS_HASSTRINGS);
        data.pictureOfItem = fields.numbers(PictureList::PictureIndexes);
        data.pictures = fields.texts(PictureList::PictureNames);
    }
    fields.state<ListState>();
}

void setUp(obThis* session, FN_CTLDATA& control) {
    const auto& data = dataOf<ListData>(control);
    setTabStops(control, LB_SETTABSTOPS, data.tabStops);
    addItems(control, data);
    if (control.type() == class_picture_list) addListPictures(session, control, data);
    if (data.items.empty()) return;
    stateOf<ListState>(control).needsExtent = control.style & WS_HSCROLL;
    showRightEnd(control);
}

void scrollBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (isSet(session, control, field)) FN_ListSetExtent(*control);
    FN_CtlRestyle(session, control);
}

constexpr ChangedFields changes[] = {
    {TextList::FontHeight, TextList::Enabled, appearance<TextList>},
    {TextList::Border, border<TextList::Border, TextList::BorderStyle>},
    {TextList::HScrollBar, scrollBar},
    {TextList::VScrollBar, restyle},
    {TextList::Sorted, TextList::TabStops, recreate},
    {TextList::Accelerator, accelerator},
    {TextList::BorderStyle, border<TextList::Border, TextList::BorderStyle>},
    {TextList::ExtendedSelection, TextList::RightToLeft, recreate},
    {TextList::Items, read_when_needed},
    {PictureList::PictureIndexes, PictureList::PictureMaskColor, read_when_needed},
};
static_assert(control_classes::haveRows<TextList, changes>() && control_classes::haveRows<PictureList, changes>());

// The width for the horizontal scroll bar is computed with the next painting.
void measureAnew(FN_CTLDATA* list) {
    if (!list || !(list->style & WS_HSCROLL) || !list->state) return;
    stateOf<ListState>(*list).needsExtent = true;
    RECT strip = platform::clientArea(list->window);
    strip.top = strip.bottom - GetSystemMetrics(SM_CYHSCROLL);
    InvalidateRect(list->window, &strip, 1);
}

}   // namespace

CONTROL_PROCEDURE(FN_ListBoxWnd) {
    FN_CTLDATA* list = message.control();
    switch (message.number) {
    case WM_SETFOCUS:
    case WM_CHAR: return message.byEvent(FN_LbToToken);   // finds an item
    case WM_PAINT: FN_ListPainted(list); break;
    case WM_NCDESTROY:
        message.toControl();
        FN_CtlDefaultProc(message.window, message.number, message.word, message.value);
        return 0;
    case LB_ADDSTRING:
    case LB_INSERTSTRING:
    case LB_DELETESTRING: measureAnew(list); break;
    default: break;
    }
    return answerUsual(message, FN_LbToToken);
}

namespace control_classes {

extern constexpr ControlClass text_list{
    .kind = kind_list,
    .fill = fill,
    .procedure = FN_ListBoxWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .draw = drawItem,
    .hasFont = true,
    .hasBackground = true,
};

}   // namespace control_classes
