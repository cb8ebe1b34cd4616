// What a control does when a script has changed a field of its object, for each class of controls.
//
// A field without a row is read when it is needed. Fields 2 to 10 mean the same in most classes (`common`).

#include <array>
#include <span>

#include "controls/masks/edit_mask.h"
#include "controls/tabs/tab_control.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/text.h"
#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "toolkit/layout_units.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/creation.h"
#include "window/controls/updates.h"
#include "window/lists/lists.h"
#include "window/pictures/control_pictures.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"
#include "window/presentations/graphs.h"
#include "window/tabs/tab_pages.h"
#include "window/views/list_view_items.h"
#include "window/views/tree_view_items.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace system_classes;

namespace updates {
namespace {

int32_t numberOf(obThis* session, const FN_CTLDATA* control, uint32_t field) {
    return ob_get_int_field(session, control->instance, field);
}
bool isSet(obThis* session, const FN_CTLDATA* control, uint32_t field) {
    return numberOf(session, control, field) != 0;
}
bool equalNames(const char* a, const char* b) {
    return !lstrcmpiA(a ? a : "", b ? b : "");
}

template <uint32_t has_border, uint32_t style, uint32_t is_resizable = no_field>
void border(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_UpdBorder(session, control, has_border, is_resizable, style);
}

void accelerator(obThis* session, FN_CTLDATA* control, uint32_t field) {
    control->accelerator = static_cast<uint16_t>(numberOf(session, control, field));
}

void displayOnly(obThis* session, FN_CTLDATA* control, uint32_t field) {
    dataOf<FieldData>(*control).isDisplayOnly = isSet(session, control, field);
    SendMessageA(control->window, EM_SETREADONLY, isSet(session, control, field), 0);
}

constexpr ChangedFields common[] = {
    {DraggableObject::Visible, FN_UpdVisible},       {DraggableObject::X, DraggableObject::Height, FN_UpdGeometry},
    {DraggableObject::TabOrder, FN_UpdTabOrder},     {DraggableObject::DragIcon, FN_UpdDragIcon},
    {DraggableObject::BringToTop, FN_UpdBringToTop},
};

// ---- buttons -----------------------------------------------------------------------------------------------------------------

void checked(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdChecked(session, control, field, false);
}
void undecided(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdChecked(session, control, field, true);
}

// A sunken or raised border is drawn around the text.
void borderedText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdText(session, control, field);
    redraw(control->window, control->type == class_group_frame);
}

constexpr ChangedFields check_button[] = {
    {CheckButton::FontHeight, CheckButton::FontUnderlined, FN_UpdFont},
    {CheckButton::Pointer, FN_UpdPointer},
    {CheckButton::TextColor, FN_UpdTextColor},
    {CheckButton::BackColor, FN_UpdBackColor},
    {CheckButton::Enabled, FN_UpdEnabled},
    {CheckButton::Text, borderedText},
    {CheckButton::AutoCheck, recreate},
    {CheckButton::Checked, checked},
    {CheckButton::TextOnLeft, CheckButton::ThreeStates, recreate},
    {CheckButton::Undecided, undecided},
    {CheckButton::BorderStyle, border<no_field, CheckButton::BorderStyle>},
    {CheckButton::RightToLeft, recreate},
};
constexpr ChangedFields option_button[] = {
    {OptionButton::FontHeight, OptionButton::FontUnderlined, FN_UpdFont},
    {OptionButton::Pointer, FN_UpdPointer},
    {OptionButton::TextColor, FN_UpdTextColor},
    {OptionButton::BackColor, FN_UpdBackColor},
    {OptionButton::Enabled, FN_UpdEnabled},
    {OptionButton::Text, borderedText},
    {OptionButton::Checked, checked},
    {OptionButton::AutoCheck, OptionButton::TextOnLeft, recreate},
    {OptionButton::BorderStyle, border<no_field, OptionButton::BorderStyle>},
    {OptionButton::RightToLeft, recreate},
};
constexpr ChangedFields group_frame[] = {
    {GroupFrame::FontHeight, GroupFrame::FontUnderlined, FN_UpdFont},
    {GroupFrame::Pointer, FN_UpdPointer},
    {GroupFrame::TextColor, FN_UpdTextColor},
    {GroupFrame::BackColor, FN_UpdBackColor},
    {GroupFrame::Enabled, FN_UpdEnabled},
    {GroupFrame::Text, borderedText},
    {GroupFrame::BorderStyle, border<no_field, GroupFrame::BorderStyle>},
    {GroupFrame::RightToLeft, recreate},
};

void cancelButton(obThis* session, FN_CTLDATA* control, uint32_t field) {
    WindowState* window = windowStateOf(FN_CtlFromHwnd(control->parent));
    if (!window) return;
    const HWND before = window->cancelButton;
    dataOf<PushButtonData>(*control).isCancel = isSet(session, control, field);
    if (!isSet(session, control, field)) {
        if (before == control->window) window->cancelButton = 0;
        return;
    }
    window->cancelButton = control->window;
    FN_CTLDATA* old = before == control->window ? nullptr : FN_CtlFromHwnd(before);
    if (!old) return;
    ob_set_int_field(session, old->instance, PushButton::CancelButton, 0);
    dataOf<PushButtonData>(*old).isCancel = false;
}

void defaultButton(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const HWND button = control->window;
    WindowState* window = windowStateOf(FN_CtlFromHwnd(control->parent));
    if (!window) return;
    const bool isDefault = isSet(session, control, field);
    const HWND before = window->defaultButton, shown = window->shownDefaultButton;
    if (!isDefault && before != button) return;   // another one is
    window->defaultButton = window->shownDefaultButton = isDefault ? button : 0;
    if (shown != button) FN_ButtonDrawDefault(shown, 0);   // one with the focus
    if (before != button) FN_ButtonSetDefaultLook(before, 0);
    FN_ButtonDrawDefault(button, isDefault);
}

constexpr ChangedFields push_button[] = {
    {PushButton::FontHeight, PushButton::FontUnderlined, FN_UpdFont},
    {PushButton::Pointer, FN_UpdPointer},
    {PushButton::Enabled, FN_UpdEnabled},
    {PushButton::Text, FN_UpdText},
    {PushButton::CancelButton, cancelButton},
    {PushButton::DefaultButton, defaultButton},
};

// ---- pictures ------------------------------------------------------------------------------------------------------------------

// The picture anew; the control takes its size where it should.
void picture(obThis* session, FN_CTLDATA* control, uint32_t) {
    constexpr int32_t button_edges = 6;
    const bool isButton = control->type == class_picture_button;
    FN_OwnerInit(session, control);
    const bool keepsSize =
        isButton ? dataOf<PictureButtonData>(*control).keepsSize : dataOf<PictureData>(*control).keepsSize;
    const OS_PICTURE* image = stateOf<PictureState>(*control).image;
    const HWND window = control->window;
    const int32_t edges = isButton ? button_edges : 0;
    if (keepsSize && image)
        SetWindowPos(window, 0, 0, 0, image->width + edges, image->height + edges, SWP_NOMOVE | SWP_NOZORDER);
    redraw(window, false);
}

void refillPicture(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    picture(session, control, field);
}

void redrawRefilled(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    redraw(control->window, false);
}

void pictureName(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const char* name = static_cast<const char*>(ob_get_ptr_field(session, control->instance, field));
    const bool isSame = equalNames(name, stateOf<PictureState>(*control).name.c_str());
    FN_CtlRefill(session, control);
    if (!isSame) picture(session, control, field);
}

// Only the name that counts now: an enabled button doesn't show the picture of a disabled one.
void buttonPictureName(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if ((field == PicturePushButton::PictureName) == (IsWindowEnabled(control->window) != 0))
        pictureName(session, control, field);
    else
        FN_CtlRefill(session, control);
}

void tip(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    updateTip(*control);
}

void pictureButtonText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdText(session, control, field);
    redraw(control->window, false);
}

constexpr ChangedFields picture_button[] = {
    {PicturePushButton::Text, pictureButtonText},
    {PicturePushButton::NaturalSize, refillPicture},
    {PicturePushButton::PictureName, PicturePushButton::DisabledPictureName, buttonPictureName},
    {PicturePushButton::Alignment, PicturePushButton::VerticalAlignment, redrawRefilled},
    {PicturePushButton::SystemColors, refillPicture},
    {PicturePushButton::TipText, tip},
};
constexpr ChangedFields picture_box[] = {
    {PictureBox::Pointer, FN_UpdPointer},
    {PictureBox::Enabled, FN_UpdEnabled},
    {PictureBox::NaturalSize, refillPicture},
    {PictureBox::PictureName, pictureName},
    {PictureBox::Inverted, redrawRefilled},
    {PictureBox::Border, PictureBox::BorderStyle, border<PictureBox::Border, PictureBox::BorderStyle>},
    {PictureBox::FocusFrame, redrawRefilled},
    {PictureBox::SystemColors, refillPicture},
    {PictureBox::TipText, tip},
    {LinkPicture::Address, refill},
};

void labelText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    stateOf<LabelState>(*control).hasText = false;   // the object's counts again
    refillAndRedraw(session, control, field);
}

void fillPattern(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_CtlResBrush(session, control);
    redraw(control->window, true);
}

constexpr ChangedFields label[] = {
    {Label::FontHeight, Label::FontUnderlined, FN_UpdFont},
    {Label::Pointer, FN_UpdPointer},
    {Label::TextColor, FN_UpdTextColor},
    {Label::BackColor, FN_UpdBackColor},
    {Label::Enabled, FN_UpdEnabled},
    {Label::Text, labelText},
    {Label::Alignment, refillAndRedraw},
    {Label::Border, border<Label::Border, Label::BorderStyle>},
    {Label::BorderColor, refillAndRedraw},
    {Label::FillPattern, fillPattern},
    {Label::BorderStyle, border<Label::Border, Label::BorderStyle>},
    {Label::FocusFrame, refillAndRedraw},
    {Label::EngravedDisabled, refillAndRedraw},
    {LinkLabel::Address, refill},
};

// ---- fields ----------------------------------------------------------------------------------------------------------------------

constexpr ChangedFields text_field[] = {
    {TextField::FontHeight, TextField::FontUnderlined, FN_UpdFont},
    {TextField::Pointer, FN_UpdPointer},
    {TextField::TextColor, FN_UpdTextColor},
    {TextField::BackColor, FN_UpdBackColor},
    {TextField::Enabled, FN_UpdEnabled},
    {TextField::Text, FN_UpdText},
    {TextField::Border, recreate},
    {TextField::AutoHScroll, restyle},
    {TextField::Password, TextField::TextCase, recreate},
    {TextField::TextLimit, FN_UpdLimit},
    {TextField::Accelerator, accelerator},
    {TextField::DisplayOnly, displayOnly},
    {TextField::BorderStyle, TextField::RightToLeft, recreate},
};

constexpr ChangedFields text_area[] = {
    {TextArea::FontHeight, TextArea::FontUnderlined, FN_UpdFont},
    {TextArea::Pointer, FN_UpdPointer},
    {TextArea::TextColor, FN_UpdTextColor},
    {TextArea::BackColor, FN_UpdBackColor},
    {TextArea::Enabled, FN_UpdEnabled},
    {TextArea::Text, FN_UpdText},
    {TextArea::Border, TextArea::VScrollBar, recreate},
    {TextArea::AutoHScroll, TextArea::AutoVScroll, restyle},
    {TextArea::Alignment, TextArea::TextCase, recreate},
    {TextArea::TextLimit, FN_UpdLimit},
    {TextArea::TabStops, recreate},
    {TextArea::Accelerator, accelerator},
    {TextArea::DisplayOnly, displayOnly},
    {TextArea::BorderStyle, TextArea::HideSelection, recreate},
    {TextArea::KeepEnter, refill},
    {TextArea::RightToLeft, recreate},
};

void richText(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_RichTextFollow(session, control);
}
constexpr ChangedFields rich_text[] = {
    {RichTextControl::Pointer, FN_UpdPointer},
    {RichTextControl::HScrollBar, RichTextControl::DisplayOnly, richText},
    {RichTextControl::Enabled, FN_UpdEnabled},
    {RichTextControl::Border,
     border<RichTextControl::Border, RichTextControl::BorderStyle, RichTextControl::Resizable>},
    {RichTextControl::Accelerator, accelerator},
    {RichTextControl::BorderStyle, RichTextControl::Resizable,
     border<RichTextControl::Border, RichTextControl::BorderStyle, RichTextControl::Resizable>},
};

void skipsAhead(obThis* session, FN_CTLDATA* control, uint32_t field) {
    KZE_SetAutoskip(control->window, isSet(session, control, field));
}

void spin(obThis* session, FN_CTLDATA* control, uint32_t) {
    const bool hadSpin = dataOf<MaskedFieldData>(*control).hasSpin;
    FN_CtlRefill(session, control);
    const MaskedFieldData& data = dataOf<MaskedFieldData>(*control);
    if (data.hasSpin && !hadSpin) KZE_CreateSpin(control->window);
    if (data.hasSpin)
        KZE_SetSpin(control->window, static_cast<int16_t>(data.increment), data.range, data.codes,
                    data.usesCodes ? spin_uses_codes : 0);
    else if (hadSpin)
        KZE_DestroySpin(control->window);
}

// The first row that has the field counts: these go before those of a text area.
constexpr ChangedFields masked_field[] = {
    {MaskedField::HScrollBar, MaskedField::AutoVScroll, readOnly},
    {MaskedField::AutoSkip, skipsAhead},
    {MaskedField::Spin, MaskedField::UseSpinTexts, spin},
};

// ---- lists ---------------------------------------------------------------------------------------------------------------------------

constexpr ChangedFields drop_down_list[] = {
    {DropDownList::FontHeight, DropDownList::FontUnderlined, FN_UpdFont},
    {DropDownList::Pointer, FN_UpdPointer},
    {DropDownList::TextColor, FN_UpdTextColor},
    {DropDownList::BackColor, FN_UpdBackColor},
    {DropDownList::Enabled, FN_UpdEnabled},
    {DropDownList::Text, FN_UpdText},
    {DropDownList::AllowEditing, DropDownList::AutoHScroll, recreate},
    {DropDownList::Sorted, DropDownList::VScrollBar, recreate},
    {DropDownList::TextLimit, FN_UpdLimit},
    {DropDownList::Accelerator, accelerator},
    {DropDownList::BorderStyle, DropDownList::RightToLeft, recreate},
};

void listScrollBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (isSet(session, control, field)) FN_ListBoxSetExtent(session, control);
    FN_CtlRestyle(session, control);
}

constexpr ChangedFields text_list[] = {
    {TextList::FontHeight, TextList::FontUnderlined, FN_UpdFont},
    {TextList::Pointer, FN_UpdPointer},
    {TextList::TextColor, FN_UpdTextColor},
    {TextList::BackColor, FN_UpdBackColor},
    {TextList::Enabled, FN_UpdEnabled},
    {TextList::Border, border<TextList::Border, TextList::BorderStyle>},
    {TextList::HScrollBar, listScrollBar},
    {TextList::VScrollBar, restyle},
    {TextList::Sorted, TextList::TabStops, recreate},
    {TextList::Accelerator, accelerator},
    {TextList::BorderStyle, border<TextList::Border, TextList::BorderStyle>},
    {TextList::ExtendedSelection, TextList::RightToLeft, recreate},
};

// Style bits that follow a field, or its opposite.
template <uint32_t bit, bool is_opposite = false>
void styleBit(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlSetStyleBits(session, control, isSet(session, control, field) != is_opposite ? bit : 0, bit);
}

void listViewColors(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_CtlResBrush(session, control);
    redraw(control->window, false);
}

void listViewStyle(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    const uint32_t style = dataOf<ListViewData>(*control).extendedViewStyle;
    SendMessageA(control->window, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, static_cast<intptr_t>(style));
    redraw(control->window, true);
}

void listViewOrder(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_ListViewResort(session, control);
}

void listViewLook(obThis* session, FN_CTLDATA* control, uint32_t field) {
    constexpr uint32_t looks = 3;
    FN_CtlSetStyleBits(session, control, static_cast<uint32_t>(numberOf(session, control, field)) & looks, looks);
    FN_ListViewResort(session, control);
}

constexpr ChangedFields list_view[] = {
    {ListViewControl::FontHeight, ListViewControl::FontUnderlined, FN_UpdFont},
    {ListViewControl::Pointer, FN_UpdPointer},
    {ListViewControl::TextColor, ListViewControl::BackColor, listViewColors},
    {ListViewControl::Enabled, FN_UpdEnabled},
    {ListViewControl::Border, border<ListViewControl::Border, ListViewControl::BorderStyle>},
    {ListViewControl::Accelerator, accelerator},
    {ListViewControl::BorderStyle, border<ListViewControl::Border, ListViewControl::BorderStyle>},
    {ListViewControl::AutoArrange, styleBit<LVS_AUTOARRANGE>},
    {ListViewControl::HeaderButtons, styleBit<LVS_NOSORTHEADER, true>},
    {ListViewControl::DeleteItems, refill},
    {ListViewControl::EditLabels, styleBit<LVS_EDITLABELS>},
    {ListViewControl::ExtendedSelection, styleBit<LVS_SINGLESEL, true>},
    {ListViewControl::FixedPlaces, refill},
    {ListViewControl::ShowHeader, styleBit<LVS_NOCOLUMNHEADER, true>},
    {ListViewControl::WrapLabels, styleBit<LVS_NOLABELWRAP, true>},
    {ListViewControl::Scrolling, styleBit<LVS_NOSCROLL, true>},
    {ListViewControl::HideSelection, styleBit<LVS_SHOWSELALWAYS, true>},
    {ListViewControl::CheckBoxes, ListViewControl::UnderlineHot, listViewStyle},
    {ListViewControl::SortOrder, listViewOrder},
    {ListViewControl::Look, listViewLook},
};

void treeColor(obThis* session, FN_CTLDATA* control, uint32_t field) {
    (field == TreeViewControl::TextColor ? FN_UpdTextColor : FN_UpdBackColor)(session, control, field);
    SendMessageA(control->window, field == TreeViewControl::TextColor ? TVM_SETTEXTCOLOR : TVM_SETBKCOLOR, 0,
                 static_cast<intptr_t>(
                     FN_ColorFromWord(field == TreeViewControl::TextColor ? control->textColor : control->backColor)));
    redraw(control->window, true);
}

void treeIndent(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const int32_t indent = FN_ConvertUnits(numberOf(session, control, field), horizontal_units_to_pixels);
    SendMessageA(control->window, TVM_SETINDENT, static_cast<uintptr_t>(indent), 0);
}

void treeCheckBoxes(obThis* session, FN_CTLDATA* control, uint32_t field) {
    styleBit<TVS_CHECKBOXES>(session, control, field);
    if (isSet(session, control, field)) return;
    const HWND window = control->window;
    KZ_BITMAPLIST*& images = stateOf<TreeViewState>(*control).stateImages;
    KZ_BITMAPLIST* old = images;
    images = nullptr;
    SendMessageA(window, TVM_SETIMAGELIST, TVSIL_STATE, 0);
    if (old) KZImageList_Destroy(old);
}

void treeOrder(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    FN_TreeViewSortAll(session, control);
}

constexpr ChangedFields tree_view[] = {
    {TreeViewControl::FontHeight, TreeViewControl::FontUnderlined, FN_UpdFont},
    {TreeViewControl::Pointer, FN_UpdPointer},
    {TreeViewControl::TextColor, TreeViewControl::BackColor, treeColor},
    {TreeViewControl::Enabled, FN_UpdEnabled},
    {TreeViewControl::Border, border<TreeViewControl::Border, TreeViewControl::BorderStyle>},
    {TreeViewControl::Accelerator, accelerator},
    {TreeViewControl::BorderStyle, border<TreeViewControl::Border, TreeViewControl::BorderStyle>},
    {TreeViewControl::Indent, treeIndent},
    {TreeViewControl::EditLabels, styleBit<TVS_EDITLABELS>},
    {TreeViewControl::DeleteItems, refill},
    {TreeViewControl::HasButtons, styleBit<TVS_HASBUTTONS>},
    {TreeViewControl::HasLines, styleBit<TVS_HASLINES>},
    {TreeViewControl::LinesAtRoot, styleBit<TVS_LINESATROOT>},
    {TreeViewControl::DisableDragDrop, styleBit<TVS_DISABLEDRAGDROP>},
    {TreeViewControl::HideSelection, styleBit<TVS_SHOWSELALWAYS, true>},
    {TreeViewControl::ToolTips, styleBit<TVS_NOTOOLTIPS, true>},
    {TreeViewControl::CheckBoxes, treeCheckBoxes},
    {TreeViewControl::TrackSelect, styleBit<TVS_TRACKSELECT>},
    {TreeViewControl::FullRowSelect, styleBit<TVS_FULLROWSELECT>},
    {TreeViewControl::SingleExpand, styleBit<TVS_SINGLEEXPAND>},
    {TreeViewControl::SortOrder, treeOrder},
};

// ---- tabs --------------------------------------------------------------------------------------------------------------------------------

void tabStyles(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    const uint32_t style = (dataOf<TabControlData>(*control).tabStyle & 0xFFFF0000) | (control->style & 0xFFFF);
    SendMessageA(control->window, TCM_SETFULLSTYLE, 0, static_cast<intptr_t>(style));
    FN_TabResize(session, control);
}

void tabFont(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdFont(session, control, field);
    FN_TabResize(session, control);
}

void pagesOnDemand(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    if (!isSet(session, control, field)) FN_TabCreateAllPages(session, control);
}

// A place without a tab, or one that the script of an event refuses, is not kept.
void selectedTab(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const int32_t tab = numberOf(session, control, field);
    const bool isThere = tab >= 1 && tab <= SendMessageA(control->window, TCM_GETITEMCOUNT, 0, 0);
    if ((isThere && FN_TabSetCurSel(session, control, tab - 1) == 1) || !FN_ActObjCheck(session, control)) return;
    ob_set_int_field(session, control->instance, field,
                     static_cast<int32_t>(SendMessageA(control->window, TCM_GETCURSEL, 0, 0)) + 1);
}

constexpr ChangedFields tab_control[] = {
    {TabControl::Enabled, FN_UpdEnabled},
    {TabControl::FontHeight, TabControl::FontUnderlined, tabFont},
    {TabControl::Pointer, FN_UpdPointer},
    {TabControl::BackColor, FN_UpdBackColor},
    {TabControl::FixedWidth, TabControl::PictureAfterText, tabStyles},
    {TabControl::CreateOnDemand, pagesOnDemand},
    {TabControl::TabPosition, TabControl::Alignment, tabStyles},
    {TabControl::SelectedTab, selectedTab},
};

// ---- bars ----------------------------------------------------------------------------------------------------------------------------------

void scrollPosition(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    SetScrollPos(control->window, SB_CTL, dataOf<BarData>(*control).position, 1);
}
void scrollRange(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    SetScrollRange(control->window, SB_CTL, data.minimum, data.maximum, 1);
}
constexpr ChangedFields scroll_bar[] = {{HorizontalScrollBar::Pointer, FN_UpdPointer},
                                        {HorizontalScrollBar::StandardSize, recreate},
                                        {HorizontalScrollBar::Minimum, HorizontalScrollBar::Maximum, scrollRange},
                                        {HorizontalScrollBar::Position, scrollPosition}};

// Minimum and maximum as 16 bits each, as the bars take them.
intptr_t rangeOf(const BarData& data) {
    return static_cast<intptr_t>(static_cast<uint16_t>(data.minimum) |
                                 static_cast<uint32_t>(static_cast<uint16_t>(data.maximum)) << 16);
}

void trackBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    const HWND window = control->window;
    switch (field) {
    case HorizontalTrackBar::Minimum:
    case HorizontalTrackBar::Maximum: SendMessageA(window, TBM_SETRANGE, 1, rangeOf(data)); break;
    case HorizontalTrackBar::Position: SendMessageA(window, TBM_SETPOS, 1, data.position); break;
    case HorizontalTrackBar::TickFrequency:
        SendMessageA(window, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency), 0);
        break;
    case HorizontalTrackBar::PageSize: SendMessageA(window, TBM_SETPAGESIZE, 0, data.page); break;
    case HorizontalTrackBar::LineSize: SendMessageA(window, TBM_SETLINESIZE, 0, data.line); break;
    case HorizontalTrackBar::SliderSize:
        FN_CtlRestyle(session, control);
        SendMessageA(window, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(dataOf<BarData>(*control).sliderSize), 0);
        break;
    default: FN_CtlRestyle(session, control);   // the slider and the marks are styles
    }
}
constexpr ChangedFields track_bar[] = {{HorizontalTrackBar::Pointer, FN_UpdPointer},
                                       {HorizontalTrackBar::Minimum, HorizontalTrackBar::TickMarks, trackBar}};

void progressBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    if (field == HorizontalProgressBar::Position)
        SendMessageA(control->window, PBM_SETPOS, static_cast<uintptr_t>(data.position), 0);
    else if (field == HorizontalProgressBar::Step)
        SendMessageA(control->window, PBM_SETSTEP, static_cast<uintptr_t>(data.step), 0);
    else
        SendMessageA(control->window, PBM_SETRANGE, 0, rangeOf(data));
}
constexpr ChangedFields progress_bar[] = {{HorizontalProgressBar::Pointer, FN_UpdPointer},
                                          {HorizontalProgressBar::Minimum, HorizontalProgressBar::Step, progressBar},
                                          {HorizontalProgressBar::Smooth, recreate}};

// ---- shapes --------------------------------------------------------------------------------------------------------------------------------

void shapeVisible(obThis* session, FN_CTLDATA* control, uint32_t field) {
    (isSet(session, control, field) ? FN_DrawObjShow : FN_DrawObjHide)(session, control, 0);
}

void shapeLook(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_DrawObjRefill(session, control);
}

// The fields from `first` on are x and y, then the size or the second point. When the window has been scrolled, the other number of a
// place isn't what its field says.
template <uint32_t first>
void shapePlace(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const int32_t units = numberOf(session, control, field);
    const int32_t across = FN_ConvertUnits(units, horizontal_units_to_pixels);
    const int32_t down = FN_ConvertUnits(units, vertical_units_to_pixels);
    switch (field - first) {
    case 0: FN_DrawObjMove(session, control, across, control->y, 0); break;
    case 1: FN_DrawObjMove(session, control, control->x, down, 0); break;
    case 2: FN_DrawObjResize(session, control, across, control->height, 0); break;
    default: FN_DrawObjResize(session, control, control->width, down, 0);
    }
}

constexpr ChangedFields line[] = {{LineShape::Visible, shapeVisible},
                                  {LineShape::LineColor, LineShape::LineThickness, shapeLook},
                                  {LineShape::BeginX, LineShape::EndY, shapePlace<LineShape::BeginX>}};
constexpr ChangedFields closed_shape[] = {
    {RoundRectangleShape::Visible, shapeVisible},
    {RoundRectangleShape::LineColor, RoundRectangleShape::FillPattern, shapeLook},
    {RoundRectangleShape::X, RoundRectangleShape::Height, shapePlace<RoundRectangleShape::X>},
    {RoundRectangleShape::CornerHeight, RoundRectangleShape::CornerWidth, shapeLook}};

// ---- user objects, and the area for sheets -----------------------------------------------------------------------------------------------------

bool isTabPage(FN_CTLDATA* control) {
    return stateOf<UserObjectState>(*control).isTabPage;
}
bool isCustom(FN_CTLDATA* control) {
    return dataOf<UserObjectData>(*control).type == UserObjectType::custom;
}

void userObjectVisible(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (!isTabPage(control)) return FN_UpdVisible(session, control, field);
    control->style = isSet(session, control, field) ? control->style | WS_VISIBLE : control->style & ~WS_VISIBLE;
    FN_TabUpdatePage(session, control, field);
}

void userObjectEnabled(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (isTabPage(control)) {
        control->style = isSet(session, control, field) ? control->style & ~WS_DISABLED : control->style | WS_DISABLED;
        FN_TabUpdatePage(session, control, field);
    }
    FN_UpdEnabled(session, control, field);
}

void userObjectText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (!isCustom(control)) return FN_UpdText(session, control, field);
    FN_CtlRefill(session, control);
    if (isTabPage(control)) FN_TabUpdatePage(session, control, field);
}

void tabPage(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    if (isTabPage(control)) FN_TabUpdatePage(session, control, field);
}

void externalWindow(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (dataOf<UserObjectData>(*control).type == UserObjectType::external) recreate(session, control, field);
}

void scrollSteps(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_CtlRefill(session, control);
    if (isCustom(control)) FN_WndScrollRange(control->window);
}

constexpr ChangedFields user_object[] = {
    {UserObject::Visible, userObjectVisible},
    {UserObject::Enabled, userObjectEnabled},
    {UserObject::HScrollBar, UserObject::VScrollBar, restyle},
    {UserObject::Border, border<UserObject::Border, UserObject::BorderStyle>},
    {UserObject::BackColor, FN_UpdBackColor},
    {UserObject::Pointer, FN_UpdPointer},
    {UserObject::ClassName, UserObject::LibraryName, externalWindow},
    {UserObject::Text, userObjectText},
    {UserObject::Style, externalWindow},
    {UserObject::UnitsPerLine, UserObject::ColumnsPerPage, scrollSteps},
    {UserObject::BorderStyle, border<UserObject::Border, UserObject::BorderStyle>},
    {UserObject::TabTextColor, UserObject::TabPicture, tabPage},
    {UserObject::TabTipText, tabPage},
};

constexpr ChangedFields sheet_area[] = {{SheetArea::Visible, FN_UpdVisible},
                                        {SheetArea::X, SheetArea::Height, FN_UpdGeometry},
                                        {SheetArea::BackColor, FN_UpdBackColor},
                                        {SheetArea::MicroHelpHeight, readOnly},
                                        {SheetArea::BringToTop, FN_UpdBringToTop}};

constexpr ChangedFields data_store[] = {{DataStore::ObjectName, recreate}};

constexpr ChangedFields rowscape[] = {
    {Rowscape::Enabled, FN_UpdEnabled},
    {Rowscape::TitleBar, restyle},
    {Rowscape::Title, FN_UpdText},
    {Rowscape::ObjectName, recreate},
    {Rowscape::ControlMenu, Rowscape::VScrollBar, restyle},
    {Rowscape::Resizable, Rowscape::Border, border<Rowscape::Border, Rowscape::BorderStyle, Rowscape::Resizable>},
    {Rowscape::IconName, icons},
    {Rowscape::EngineStyle1, Rowscape::EngineStyle2, restyle},
    {Rowscape::BorderStyle, border<Rowscape::Border, Rowscape::BorderStyle, Rowscape::Resizable>},
    {Rowscape::RightToLeft, restyle},
};

constexpr ChangedFields graph[] = {
    {GraphControl::Pointer, FN_UpdPointer},
    {GraphControl::Enabled, FN_UpdEnabled},
    {GraphControl::Border, border<GraphControl::Border, GraphControl::BorderStyle>},
    {GraphControl::GraphKind, GraphControl::LegendAttributes, FN_GraphUpdate},
    {GraphControl::BorderStyle, border<GraphControl::Border, GraphControl::BorderStyle>},
    {GraphControl::FocusFrame, GraphControl::ExtraAttributes, FN_GraphUpdate},
};

// ---- by class ------------------------------------------------------------------------------------------------------------------------------------

using Tables = std::array<std::span<const ChangedFields>, 3>;   // the first row with the field counts

Tables tablesOf(FN_SYSCLASS type) {
    switch (type) {
    case class_check_button: return {check_button, common};
    case class_option_button: return {option_button, common};
    case class_group_frame: return {group_frame, common};
    case class_push_button: return {push_button, common};
    case class_picture_button: return {picture_button, push_button, common};
    case class_picture_box:
    case class_link_picture: return {picture_box, common};
    case class_label:
    case class_link_label: return {label, common};
    case class_text_field: return {text_field, common};
    case class_text_area: return {text_area, common};
    case class_rich_text: return {rich_text, common};
    case class_masked_field: return {masked_field, text_area, common};
    case class_drop_down_list:
    case class_picture_drop_down_list: return {drop_down_list, common};
    case class_text_list:
    case class_picture_list: return {text_list, common};
    case class_list_view: return {list_view, common};
    case class_tree_view: return {tree_view, common};
    case class_tab_control: return {tab_control, common};
    case class_horizontal_scroll_bar:
    case class_vertical_scroll_bar: return {scroll_bar, common};
    case class_horizontal_track_bar:
    case class_vertical_track_bar: return {track_bar, common};
    case class_horizontal_progress_bar:
    case class_vertical_progress_bar: return {progress_bar, common};
    case class_line: return {line};
    case class_oval:
    case class_rectangle:
    case class_round_rectangle: return {closed_shape};
    case class_user_object: return {user_object, common};
    case class_sheet_area: return {sheet_area};
    case class_graph: return {graph, common};
    case class_rowscape: return {rowscape, common};
    case class_data_store: return {data_store};
    default: return {};
    }
}

}   // namespace

void controlChanged(obThis* session, FN_CTLDATA* control, uint32_t field) {
    for (const std::span<const ChangedFields> rows : tablesOf(control->type))
        for (const ChangedFields& row : rows)
            if (field >= row.first && field <= row.last) return row.act(session, control, field);
}

}   // namespace updates
