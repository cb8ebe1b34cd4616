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
    {2, 2, FN_UpdVisible},  {3, 6, FN_UpdGeometry},     {7, 7, FN_UpdTabOrder},
    {8, 8, FN_UpdDragIcon}, {10, 10, FN_UpdBringToTop},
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
    {11, 18, FN_UpdFont},
    {19, 19, FN_UpdPointer},
    {20, 20, FN_UpdTextColor},
    {21, 21, FN_UpdBackColor},
    {22, 22, FN_UpdEnabled},
    {23, 23, borderedText},
    {24, 24, recreate},
    {25, 25, checked},
    {26, 27, recreate},
    {28, 28, undecided},
    {29, 29, border<no_field, 29>},
    {30, 30, recreate},
};
constexpr ChangedFields option_button[] = {
    {11, 18, FN_UpdFont},           {19, 19, FN_UpdPointer}, {20, 20, FN_UpdTextColor}, {21, 21, FN_UpdBackColor},
    {22, 22, FN_UpdEnabled},        {23, 23, borderedText},  {24, 24, checked},         {25, 26, recreate},
    {27, 27, border<no_field, 27>}, {28, 28, recreate},
};
constexpr ChangedFields group_frame[] = {
    {11, 18, FN_UpdFont},    {19, 19, FN_UpdPointer}, {20, 20, FN_UpdTextColor},      {21, 21, FN_UpdBackColor},
    {22, 22, FN_UpdEnabled}, {23, 23, borderedText},  {24, 24, border<no_field, 24>}, {25, 25, recreate},
};

constexpr uint32_t cancel_field = 22;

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
    ob_set_int_field(session, old->instance, cancel_field, 0);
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
    {11, 18, FN_UpdFont}, {19, 19, FN_UpdPointer}, {20, 20, FN_UpdEnabled},
    {21, 21, FN_UpdText}, {22, 22, cancelButton},  {23, 23, defaultButton},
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
    constexpr uint32_t usual_picture = 25;
    if ((field == usual_picture) == (IsWindowEnabled(control->window) != 0))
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
    {21, 21, pictureButtonText}, {24, 24, refillPicture}, {25, 26, buttonPictureName},
    {27, 28, redrawRefilled},    {29, 29, refillPicture}, {30, 30, tip},
};
constexpr ChangedFields picture_box[] = {
    {11, 11, FN_UpdPointer},  {12, 12, FN_UpdEnabled},  {13, 13, refillPicture},
    {14, 14, pictureName},    {15, 15, redrawRefilled}, {16, 17, border<16, 17>},
    {18, 18, redrawRefilled}, {19, 19, refillPicture},  {20, 20, tip},
    {21, 21, refill},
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
    {11, 18, FN_UpdFont},      {19, 19, FN_UpdPointer}, {20, 20, FN_UpdTextColor}, {21, 21, FN_UpdBackColor},
    {22, 22, FN_UpdEnabled},   {23, 23, labelText},     {24, 24, refillAndRedraw}, {25, 25, border<25, 28>},
    {26, 26, refillAndRedraw}, {27, 27, fillPattern},   {28, 28, border<25, 28>},  {29, 29, refillAndRedraw},
    {31, 31, refillAndRedraw}, {32, 32, refill},
};

// ---- fields ----------------------------------------------------------------------------------------------------------------------

constexpr ChangedFields text_field[] = {
    {12, 19, FN_UpdFont},    {20, 20, FN_UpdPointer}, {21, 21, FN_UpdTextColor}, {22, 22, FN_UpdBackColor},
    {23, 23, FN_UpdEnabled}, {24, 24, FN_UpdText},    {25, 25, recreate},        {26, 26, restyle},
    {27, 28, recreate},      {29, 29, FN_UpdLimit},   {30, 30, accelerator},     {31, 31, displayOnly},
    {32, 34, recreate},
};

constexpr ChangedFields text_area[] = {
    {12, 19, FN_UpdFont},    {20, 20, FN_UpdPointer}, {21, 21, FN_UpdTextColor}, {22, 22, FN_UpdBackColor},
    {23, 23, FN_UpdEnabled}, {24, 24, FN_UpdText},    {25, 27, recreate},        {28, 29, restyle},
    {30, 31, recreate},      {32, 32, FN_UpdLimit},   {33, 33, recreate},        {34, 34, accelerator},
    {35, 35, displayOnly},   {36, 37, recreate},      {38, 38, refill},          {39, 39, recreate},
};

void richText(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_RichTextFollow(session, control);
}
constexpr ChangedFields rich_text[] = {
    {11, 11, FN_UpdPointer},      {12, 35, richText},    {37, 37, FN_UpdEnabled},
    {38, 38, border<38, 40, 41>}, {39, 39, accelerator}, {40, 41, border<38, 40, 41>},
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
    {26, 29, readOnly},
    {42, 42, skipsAhead},
    {43, 47, spin},
};

// ---- lists ---------------------------------------------------------------------------------------------------------------------------

constexpr ChangedFields drop_down_list[] = {
    {12, 19, FN_UpdFont},    {20, 20, FN_UpdPointer}, {21, 21, FN_UpdTextColor}, {22, 22, FN_UpdBackColor},
    {23, 23, FN_UpdEnabled}, {24, 24, FN_UpdText},    {25, 26, recreate},        {28, 31, recreate},
    {32, 32, FN_UpdLimit},   {34, 34, accelerator},   {35, 36, recreate},
};

void listScrollBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (isSet(session, control, field)) FN_ListBoxSetExtent(session, control);
    FN_CtlRestyle(session, control);
}

constexpr ChangedFields text_list[] = {
    {11, 18, FN_UpdFont},    {19, 19, FN_UpdPointer},  {20, 20, FN_UpdTextColor}, {21, 21, FN_UpdBackColor},
    {22, 22, FN_UpdEnabled}, {23, 23, border<23, 31>}, {24, 24, listScrollBar},   {25, 25, restyle},
    {26, 28, recreate},      {30, 30, accelerator},    {31, 31, border<23, 31>},  {32, 34, recreate},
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
    {12, 19, FN_UpdFont},
    {20, 20, FN_UpdPointer},
    {21, 22, listViewColors},
    {23, 23, FN_UpdEnabled},
    {24, 24, border<24, 26>},
    {25, 25, accelerator},
    {26, 26, border<24, 26>},
    {27, 27, styleBit<LVS_AUTOARRANGE>},
    {28, 28, styleBit<LVS_NOSORTHEADER, true>},
    {29, 29, refill},
    {30, 30, styleBit<LVS_EDITLABELS>},
    {31, 31, styleBit<LVS_SINGLESEL, true>},
    {32, 32, refill},
    {33, 33, styleBit<LVS_NOCOLUMNHEADER, true>},
    {34, 34, styleBit<LVS_NOLABELWRAP, true>},
    {35, 35, styleBit<LVS_NOSCROLL, true>},
    {36, 36, styleBit<LVS_SHOWSELALWAYS, true>},
    {37, 45, listViewStyle},
    {46, 46, listViewOrder},
    {47, 47, listViewLook},
};

void treeColor(obThis* session, FN_CTLDATA* control, uint32_t field) {
    constexpr uint32_t text_color = 21;
    (field == text_color ? FN_UpdTextColor : FN_UpdBackColor)(session, control, field);
    SendMessageA(
        control->window, field == text_color ? TVM_SETTEXTCOLOR : TVM_SETBKCOLOR, 0,
        static_cast<intptr_t>(FN_ColorFromWord(field == text_color ? control->textColor : control->backColor)));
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
    {12, 19, FN_UpdFont},
    {20, 20, FN_UpdPointer},
    {21, 22, treeColor},
    {23, 23, FN_UpdEnabled},
    {24, 24, border<24, 26>},
    {25, 25, accelerator},
    {26, 26, border<24, 26>},
    {27, 27, treeIndent},
    {28, 28, styleBit<TVS_EDITLABELS>},
    {29, 29, refill},
    {30, 30, styleBit<TVS_HASBUTTONS>},
    {31, 31, styleBit<TVS_HASLINES>},
    {32, 32, styleBit<TVS_LINESATROOT>},
    {33, 33, styleBit<TVS_DISABLEDRAGDROP>},
    {34, 34, styleBit<TVS_SHOWSELALWAYS, true>},
    {35, 35, styleBit<TVS_NOTOOLTIPS, true>},
    {36, 36, treeCheckBoxes},
    {37, 37, styleBit<TVS_TRACKSELECT>},
    {38, 38, styleBit<TVS_FULLROWSELECT>},
    {39, 39, styleBit<TVS_SINGLEEXPAND>},
    {40, 40, treeOrder},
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
    {11, 11, FN_UpdEnabled}, {13, 20, tabFont},       {21, 21, FN_UpdPointer}, {22, 22, FN_UpdBackColor},
    {23, 32, tabStyles},     {33, 33, pagesOnDemand}, {34, 35, tabStyles},     {36, 36, selectedTab},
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
constexpr ChangedFields scroll_bar[] = {
    {11, 11, FN_UpdPointer}, {12, 12, recreate}, {13, 14, scrollRange}, {15, 15, scrollPosition}};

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
    case 12:
    case 13: SendMessageA(window, TBM_SETRANGE, 1, rangeOf(data)); break;
    case 14: SendMessageA(window, TBM_SETPOS, 1, data.position); break;
    case 15: SendMessageA(window, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency), 0); break;
    case 16: SendMessageA(window, TBM_SETPAGESIZE, 0, data.page); break;
    case 17: SendMessageA(window, TBM_SETLINESIZE, 0, data.line); break;
    case 18:
        FN_CtlRestyle(session, control);
        SendMessageA(window, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(dataOf<BarData>(*control).sliderSize), 0);
        break;
    default: FN_CtlRestyle(session, control);   // the slider and the marks are styles
    }
}
constexpr ChangedFields track_bar[] = {{11, 11, FN_UpdPointer}, {12, 20, trackBar}};

void progressBar(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const BarData& data = dataOf<BarData>(*control);
    if (field == 14)
        SendMessageA(control->window, PBM_SETPOS, static_cast<uintptr_t>(data.position), 0);
    else if (field == 15)
        SendMessageA(control->window, PBM_SETSTEP, static_cast<uintptr_t>(data.step), 0);
    else
        SendMessageA(control->window, PBM_SETRANGE, 0, rangeOf(data));
}
constexpr ChangedFields progress_bar[] = {{11, 11, FN_UpdPointer}, {12, 15, progressBar}, {16, 16, recreate}};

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

constexpr ChangedFields line[] = {{2, 2, shapeVisible}, {3, 5, shapeLook}, {6, 9, shapePlace<6>}};
constexpr ChangedFields closed_shape[] = {
    {2, 2, shapeVisible}, {3, 7, shapeLook}, {8, 11, shapePlace<8>}, {12, 13, shapeLook}};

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
    {2, 2, userObjectVisible}, {11, 11, userObjectEnabled}, {12, 13, restyle},        {14, 14, border<14, 27>},
    {17, 17, FN_UpdBackColor}, {18, 18, FN_UpdPointer},     {19, 20, externalWindow}, {21, 21, userObjectText},
    {22, 22, externalWindow},  {23, 26, scrollSteps},       {27, 27, border<14, 27>}, {28, 30, tabPage},
    {32, 32, tabPage},
};

constexpr ChangedFields sheet_area[] = {
    {2, 2, FN_UpdVisible}, {3, 6, FN_UpdGeometry}, {7, 7, FN_UpdBackColor}, {8, 8, readOnly}, {9, 9, FN_UpdBringToTop}};

constexpr ChangedFields data_store[] = {{1, 1, recreate}};

constexpr ChangedFields rowscape[] = {
    {11, 11, FN_UpdEnabled}, {12, 12, restyle}, {13, 13, FN_UpdText},
    {14, 14, recreate},      {15, 19, restyle}, {20, 21, border<21, 25, 20>},
    {22, 22, icons},         {23, 24, restyle}, {25, 25, border<21, 25, 20>},
    {27, 27, restyle},
};

constexpr ChangedFields graph[] = {
    {11, 11, FN_UpdPointer},  {12, 12, FN_UpdEnabled},  {13, 13, border<13, 31>},
    {14, 30, FN_GraphUpdate}, {31, 31, border<13, 31>}, {32, 35, FN_GraphUpdate},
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
