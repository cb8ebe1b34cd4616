// Trees. What scripts keep with their items stands in views/tree_view_items.h.

#include "controls/views/tree_view.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/control_classes/item_pictures.h"
#include "window/control_classes/views.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/pictures/resource_cache.h"
#include "window/views/tree_view_items.h"

using namespace item_pictures;
using namespace updates;
using filling::Fields;
using filling::StyleOfField;
using system_classes::TreeViewControl;

namespace {

constexpr StyleOfField styles[] = {
    {TreeViewControl::EditLabels, TVS_EDITLABELS},
    {TreeViewControl::HasButtons, TVS_HASBUTTONS},
    {TreeViewControl::HasLines, TVS_HASLINES},
    {TreeViewControl::LinesAtRoot, TVS_LINESATROOT},
    {TreeViewControl::DisableDragDrop, TVS_DISABLEDRAGDROP},
    {TreeViewControl::HideSelection, TVS_SHOWSELALWAYS, true},
    {TreeViewControl::ToolTips, TVS_NOTOOLTIPS, true},
    {TreeViewControl::CheckBoxes, TVS_CHECKBOXES},
    {TreeViewControl::TrackSelect, TVS_TRACKSELECT},
    {TreeViewControl::SingleExpand, TVS_SINGLEEXPAND},
    {TreeViewControl::FullRowSelect, TVS_FULLROWSELECT},
};

void fill(Fields& fields) {
    views::fill(fields, "KZTreeView32_80");
    fields.style(stylesOf(fields, styles));
    auto& data = fields.data<TreeViewData>();
    data.indent = fields.number(TreeViewControl::Indent);
    data.deletesItems = fields.isSet(TreeViewControl::DeleteItems);
    data.pictures = fields.texts(TreeViewControl::PictureNames);
    data.statePictures = fields.texts(TreeViewControl::StatePictures);
    data.sortType = fields.number(TreeViewControl::SortOrder);
    fields.state<TreeViewState>();
}

void setUp(obThis* session, FN_CTLDATA& control) {
    const auto& data = dataOf<TreeViewData>(control);
    auto& state = stateOf<TreeViewState>(control);
    if (!data.pictures.empty()) {
        state.images = pictureList(session, control, TreeViewControl::PictureWidth, data.pictures, true);
        tell(control, TVM_SETIMAGELIST, TVSIL_NORMAL, addressOf(state.images));
    }
    if (!data.statePictures.empty()) {
        // The first picture stands for "no state", which nobody sees; so it comes twice.
        auto* list = reinterpret_cast<KZ_BITMAPLIST*>(tell(control, TVM_GETIMAGELIST, TVSIL_STATE));
        if (list) KZImageList_Remove(list, -1);
        for (size_t i = 0; i < data.statePictures.size(); ++i)
            for (int32_t times = i == 0 ? 2 : 1; times > 0; --times)
                addPicture(session, control, TreeViewControl::StateWidth, data.statePictures[i], &list, true);
        tell(control, TVM_SETIMAGELIST, TVSIL_STATE, addressOf(list));
        state.stateImages = list;
    }
    if (data.indent > 0)
        tell(control, TVM_SETINDENT, static_cast<uintptr_t>(FN_ConvertUnits(data.indent, horizontal_units_to_pixels)));
    else
        ob_set_int_field(
            session, control.instance, TreeViewControl::Indent,
            FN_ConvertUnits(static_cast<int32_t>(tell(control, TVM_GETINDENT)), horizontal_pixels_to_units));
    tell(control, TVM_SETTEXTCOLOR, 0, FN_ColorFromWord(control.textColor));
    tell(control, TVM_SETBKCOLOR, 0, FN_ColorFromWord(control.backColor));
    const intptr_t style = GetWindowLongA(control.window, GWL_STYLE);   // so that it draws its lines anew
    SetWindowLongA(control.window, GWL_STYLE, style ^ TVS_HASLINES);
    SetWindowLongA(control.window, GWL_STYLE, style);
}

void color(obThis* session, FN_CTLDATA* control, uint32_t field) {
    (field == TreeViewControl::TextColor ? FN_UpdTextColor : FN_UpdBackColor)(session, control, field);
    SendMessageA(control->window, field == TreeViewControl::TextColor ? TVM_SETTEXTCOLOR : TVM_SETBKCOLOR, 0,
                 static_cast<intptr_t>(
                     FN_ColorFromWord(field == TreeViewControl::TextColor ? control->textColor : control->backColor)));
    redraw(control->window, true);
}

void indent(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const int32_t pixels = FN_ConvertUnits(numberOf(session, control, field), horizontal_units_to_pixels);
    SendMessageA(control->window, TVM_SETINDENT, static_cast<uintptr_t>(pixels), 0);
}

void checkBoxes(obThis* session, FN_CTLDATA* control, uint32_t field) {
    views::styleBit<styles>(session, control, field);
    if (isSet(session, control, field)) return;
    const HWND window = control->window;
    KZ_BITMAPLIST*& images = stateOf<TreeViewState>(*control).stateImages;
    KZ_BITMAPLIST* old = images;
    images = nullptr;
    SendMessageA(window, TVM_SETIMAGELIST, TVSIL_STATE, 0);
    if (old) KZImageList_Destroy(old);
}

void order(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_TreeViewSortAll(session, control);
}

constexpr ChangedFields changes[] = {
    {TreeViewControl::InputMode, read_when_needed},
    {TreeViewControl::TextColor, TreeViewControl::BackColor, color},
    {TreeViewControl::FontHeight, TreeViewControl::Enabled, appearance<TreeViewControl>},
    {TreeViewControl::Border, border<TreeViewControl::Border, TreeViewControl::BorderStyle>},
    {TreeViewControl::Accelerator, accelerator},
    {TreeViewControl::BorderStyle, border<TreeViewControl::Border, TreeViewControl::BorderStyle>},
    {TreeViewControl::Indent, indent},
    {TreeViewControl::DeleteItems, refill},
    {TreeViewControl::CheckBoxes, checkBoxes},
    {TreeViewControl::EditLabels, TreeViewControl::SingleExpand, views::styleBit<styles>},
    {TreeViewControl::SortOrder, order},
    {TreeViewControl::PictureNames, TreeViewControl::StateMaskColor, read_when_needed},
};
static_assert(control_classes::haveRows<TreeViewControl, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_TreeViewWnd) {
    return views::answer(message);
}

namespace control_classes {

extern constexpr ControlClass tree_view{
    .kind = kind_tree_view,
    .fill = fill,
    .procedure = FN_TreeViewWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .inputMethodField = TreeViewControl::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
