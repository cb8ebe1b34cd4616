// List views. What scripts keep with their items stands in views/list_view_items.h.

#include "controls/views/list_view.h"
#include "window/control_classes/control_class.h"
#include "window/control_classes/item_pictures.h"
#include "window/control_classes/views.h"
#include "window/controls/creation.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/pictures/resource_cache.h"
#include "window/views/list_view_items.h"

using namespace item_pictures;
using namespace updates;
using filling::Fields;
using filling::StyleOfField;
using system_classes::ListViewControl;

namespace {

constexpr StyleOfField styles[] = {
    {ListViewControl::AutoArrange, LVS_AUTOARRANGE},         {ListViewControl::HeaderButtons, LVS_NOSORTHEADER, true},
    {ListViewControl::EditLabels, LVS_EDITLABELS},           {ListViewControl::ExtendedSelection, LVS_SINGLESEL, true},
    {ListViewControl::ShowHeader, LVS_NOCOLUMNHEADER, true}, {ListViewControl::WrapLabels, LVS_NOLABELWRAP, true},
    {ListViewControl::Scrolling, LVS_NOSCROLL, true},        {ListViewControl::HideSelection, LVS_SHOWSELALWAYS, true},
};

void fill(Fields& fields) {
    constexpr StyleOfField extendedStyles[] = {{ListViewControl::GridLines, LVS_EX_GRIDLINES},
                                               {ListViewControl::CheckBoxes, LVS_EX_CHECKBOXES},
                                               {ListViewControl::TrackSelect, LVS_EX_TRACKSELECT},
                                               {ListViewControl::HeaderDragDrop, LVS_EX_HEADERDRAGDROP},
                                               {ListViewControl::FullRowSelect, LVS_EX_FULLROWSELECT},
                                               {ListViewControl::OneClickActivate, LVS_EX_ONECLICKACTIVATE},
                                               {ListViewControl::TwoClickActivate, LVS_EX_TWOCLICKACTIVATE},
                                               {ListViewControl::UnderlineHot, LVS_EX_UNDERLINEHOT},
                                               {ListViewControl::UnderlineCold, LVS_EX_UNDERLINECOLD}};
    views::fill(fields, "KZListView32_80");
    fields.style(stylesOf(fields, styles) | static_cast<uint32_t>(fields.number(ListViewControl::Look)));
    auto& data = fields.data<ListViewData>();
    data.deletesItems = fields.isSet(ListViewControl::DeleteItems);
    data.keepsPlaces = fields.isSet(ListViewControl::FixedPlaces);
    data.items = fields.texts(ListViewControl::Items);
    data.pictureOfItem = fields.numbers(ListViewControl::PictureIndexes);
    data.largePictures = fields.texts(ListViewControl::LargePictures);
    data.smallPictures = fields.texts(ListViewControl::SmallPictures);
    data.statePictures = fields.texts(ListViewControl::StatePictures);
    data.sortType = fields.number(ListViewControl::SortOrder);
    data.extendedViewStyle = LVS_EX_SUBITEMIMAGES | stylesOf(fields, extendedStyles);
}

void setUp(obThis* session, FN_CTLDATA& control) {
    const auto& data = dataOf<ListViewData>(control);
    tell(control, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, data.extendedViewStyle);
    const auto give = [&](int32_t which, uint32_t field, const std::vector<const char*>& names, bool isSmall) {
        if (KZ_BITMAPLIST* list = pictureList(session, control, field, names, isSmall))
            tell(control, LVM_SETIMAGELIST, static_cast<uintptr_t>(which), addressOf(list));
    };
    give(LVSIL_NORMAL, ListViewControl::LargeWidth, data.largePictures, false);
    give(LVSIL_SMALL, ListViewControl::SmallWidth, data.smallPictures, true);
    give(LVSIL_STATE, ListViewControl::StateWidth, data.statePictures, true);
    for (size_t i = 0; i < data.items.size(); ++i)
        FN_ListViewAddItem(session, &control, data.items[i], i < data.pictureOfItem.size() ? data.pictureOfItem[i] : 0);
    FN_ListViewResort(session, &control);
}

void tellColors(const FN_CTLDATA& control) {
    const COLORREF background = FN_ColorFromWord(control.backColor);
    SendMessageA(control.window, LVM_SETBKCOLOR, 0, background);
    SendMessageA(control.window, LVM_SETTEXTBKCOLOR, 0, background);
    SendMessageA(control.window, LVM_SETTEXTCOLOR, 0, FN_ColorFromWord(control.textColor));
}

void colors(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_CtlResBrush(session, control);
    redraw(control->window, false);
}

void viewStyle(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    const uint32_t style = dataOf<ListViewData>(*control).extendedViewStyle;
    SendMessageA(control->window, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, static_cast<intptr_t>(style));
    redraw(control->window, true);
}

void order(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_ListViewResort(session, control);
}

void look(obThis* session, FN_CTLDATA* control, uint32_t field) {
    constexpr uint32_t looks = 3;
    FN_CtlSetStyleBits(session, control, static_cast<uint32_t>(numberOf(session, control, field)) & looks, looks);
    FN_ListViewResort(session, control);
}

constexpr ChangedFields changes[] = {
    {ListViewControl::InputMode, read_when_needed},
    {ListViewControl::TextColor, ListViewControl::BackColor, colors},
    {ListViewControl::FontHeight, ListViewControl::Enabled, appearance<ListViewControl>},
    {ListViewControl::Border, border<ListViewControl::Border, ListViewControl::BorderStyle>},
    {ListViewControl::Accelerator, accelerator},
    {ListViewControl::BorderStyle, border<ListViewControl::Border, ListViewControl::BorderStyle>},
    {ListViewControl::DeleteItems, refill},
    {ListViewControl::FixedPlaces, refill},
    {ListViewControl::AutoArrange, ListViewControl::HideSelection, views::styleBit<styles>},
    {ListViewControl::CheckBoxes, ListViewControl::UnderlineHot, viewStyle},
    {ListViewControl::SortOrder, order},
    {ListViewControl::Look, look},
    {ListViewControl::Items, ListViewControl::StateMaskColor, read_when_needed},
};
static_assert(control_classes::haveRows<ListViewControl, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_ListViewWnd) {
    return views::answer(message);
}

namespace control_classes {

extern constexpr ControlClass list_view{
    .kind = kind_list_view,
    .fill = fill,
    .procedure = FN_ListViewWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .tellColors = tellColors,
    .inputMethodField = ListViewControl::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
