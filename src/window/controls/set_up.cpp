// What a control can be told only when its window exists: items, ranges, marks, pictures.

#include <algorithm>

#include "controls/masks/edit_mask.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "foundation/text/multibyte.h"
#include "objmgr/instances/instance_fields.h"
#include "sessions/runtime_data.h"
#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/controls/creation.h"
#include "window/lists/lists.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"
#include "window/tabs/tab_pages.h"
#include "window/views/list_view_items.h"

using namespace system_classes;

namespace {

intptr_t tell(const FN_CTLDATA& control, uint32_t message, uintptr_t word = 0, intptr_t value = 0) {
    return SendMessageA(control.window, message, word, value);
}

template <class Value>
intptr_t addressOf(const Value* value) {
    return reinterpret_cast<intptr_t>(value);
}

constexpr intptr_t halves(int32_t low, int32_t high) {
    return static_cast<intptr_t>(static_cast<uint32_t>(low & 0xFFFF) | static_cast<uint32_t>(high) << 16);
}

void showRightEnd(const FN_CTLDATA& control) {   // where texts that run from the right begin
    if (control.style & WS_HSCROLL && control.extendedStyle & WS_EX_RTLREADING) tell(control, WM_HSCROLL, SB_RIGHT);
}

void setTabStops(const FN_CTLDATA& control, uint32_t message, const std::vector<int32_t>& stops) {
    constexpr int32_t units_per_character = 4;
    if (stops.empty()) return;
    std::vector<int32_t> scaled = stops;
    for (int32_t& stop : scaled) stop *= units_per_character;
    tell(control, message, scaled.size(), addressOf(scaled.data()));
}

// All pictures of one kind, into a list that is made for them. What can't be loaded shows a sign in its place.
void addPicture(obThis* session, FN_CTLDATA& control, uint32_t sizeField, const char* name, ViewPictures& pictures,
                KZ_BITMAPLIST** list, int32_t isSmall) {
    const auto add = [&](const char* wanted) {
        return FN_ImageListAddPicture(session, control.instance, sizeField, control.window, wanted, &pictures.width,
                                      &pictures.height, &pictures.mask, list, isSmall);
    };
    if (add(name) < 0) add("NotFound!");
}
KZ_BITMAPLIST* pictureList(obThis* session, FN_CTLDATA& control, uint32_t sizeField, ViewPictures& pictures,
                           int32_t isSmall) {
    KZ_BITMAPLIST* list = nullptr;
    for (const char* name : pictures.names) addPicture(session, control, sizeField, name, pictures, &list, isSmall);
    return list;
}

// ---- lists

void addItems(const FN_CTLDATA& control, const ListData& data, const ListMessages& messages) {
    constexpr int32_t no_more_pictures = 0x7FFF;
    size_t pictures = std::ranges::find(data.pictureOfItem, no_more_pictures) - data.pictureOfItem.begin();
    for (size_t i = 0; i < data.items.size(); ++i) {
        const intptr_t place = tell(control, messages.add, 0, addressOf(data.items[i]));
        if (i < pictures && place >= 0)
            tell(control, messages.setData, static_cast<uintptr_t>(place), data.pictureOfItem[i]);
    }
}

void addListPictures(obThis* session, FN_CTLDATA& control, ListData& data, const ListMessages& messages) {
    if (data.pictures.empty()) return;
    auto& state = stateOf<ListState>(control);
    ViewPictures pictures{data.pictures, data.pictureWidth, data.pictureHeight, data.pictureMask};
    if (state.images) KZImageList_Destroy(state.images);
    state.images = pictureList(session, control, messages.pictureField, pictures, 1);
    state.pictureWidth = data.pictureWidth = pictures.width;
    state.pictureHeight = data.pictureHeight = pictures.height;
    if (tell(control, messages.itemHeight) < pictures.height) tell(control, messages.setItemHeight, 0, pictures.height);
}

void setUpDropDownList(obThis* session, FN_CTLDATA& control) {
    auto& data = dataOf<ListData>(control);
    tell(control, CB_LIMITTEXT, static_cast<uintptr_t>(data.limit));
    addItems(control, data, drop_down_messages);
    if (!data.items.empty() && control.text && *control.text) {
        if (const HWND field = FN_FindChildByClass(control.window, "edit"))
            SetWindowTextA(field, control.text);
        else
            tell(control, CB_SELECTSTRING, static_cast<uintptr_t>(-1), addressOf(control.text));
    }
    if (control.type == class_picture_drop_down_list) addListPictures(session, control, data, drop_down_messages);
    if (data.items.empty()) return;
    stateOf<ListState>(control).needsExtent = control.style & WS_HSCROLL;
    showRightEnd(control);
}

void setUpList(obThis* session, FN_CTLDATA& control) {
    auto& data = dataOf<ListData>(control);
    setTabStops(control, LB_SETTABSTOPS, data.tabStops);
    addItems(control, data, list_messages);
    if (control.type == class_picture_list) addListPictures(session, control, data, list_messages);
    if (data.items.empty()) return;
    stateOf<ListState>(control).needsExtent = control.style & WS_HSCROLL;
    showRightEnd(control);
}

// ---- views

void setUpListView(obThis* session, FN_CTLDATA& control) {
    auto& data = dataOf<ListViewData>(control);
    tell(control, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, data.extendedViewStyle);
    const auto give = [&](int32_t which, uint32_t field, ViewPictures& pictures, int32_t isSmall) {
        if (KZ_BITMAPLIST* list = pictureList(session, control, field, pictures, isSmall))
            tell(control, LVM_SETIMAGELIST, static_cast<uintptr_t>(which), addressOf(list));
    };
    give(LVSIL_NORMAL, ListViewControl::LargeWidth, data.large, 0);
    give(LVSIL_SMALL, ListViewControl::SmallWidth, data.small, 1);
    give(LVSIL_STATE, ListViewControl::StateWidth, data.state, 1);
    for (size_t i = 0; i < data.items.size(); ++i)
        FN_ListViewAddItem(session, &control, data.items[i], i < data.pictureOfItem.size() ? data.pictureOfItem[i] : 0);
    FN_ListViewResort(session, &control);
}

void setUpTreeView(obThis* session, FN_CTLDATA& control) {
    auto& data = dataOf<TreeViewData>(control);
    auto& state = stateOf<TreeViewState>(control);
    if (!data.pictures.names.empty()) {
        state.images = pictureList(session, control, TreeViewControl::PictureWidth, data.pictures, 1);
        tell(control, TVM_SETIMAGELIST, TVSIL_NORMAL, addressOf(state.images));
    }
    if (!data.state.names.empty()) {
        // The first picture stands for "no state", which nobody sees; so it comes twice.
        auto* list = reinterpret_cast<KZ_BITMAPLIST*>(tell(control, TVM_GETIMAGELIST, TVSIL_STATE));
        if (list) KZImageList_Remove(list, -1);
        for (size_t i = 0; i < data.state.names.size(); ++i)
            for (int32_t times = i == 0 ? 2 : 1; times > 0; --times)
                addPicture(session, control, TreeViewControl::StateWidth, data.state.names[i], data.state, &list, 1);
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

// ---- bars

void setUpScrollBar(const FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(const_cast<FN_CTLDATA&>(control));
    if (data.hasStandardSize) {
        const bool isUpright = control.type == class_vertical_scroll_bar;
        const int32_t width = isUpright ? GetSystemMetrics(SM_CXVSCROLL) : control.width;
        const int32_t height = isUpright ? control.height : GetSystemMetrics(SM_CYHSCROLL);
        MoveWindow(control.window, control.x, control.y, width, height, 0);
    }
    SetScrollRange(control.window, SB_CTL, data.minimum, data.maximum, 0);
    SetScrollPos(control.window, SB_CTL, data.position, 0);
}

void setUpTrackBar(const FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(const_cast<FN_CTLDATA&>(control));
    if (data.minimum || data.maximum) tell(control, TBM_SETRANGE, 1, halves(data.minimum, data.maximum));
    if (data.line) tell(control, TBM_SETLINESIZE, 0, data.line);
    if (data.tickFrequency) tell(control, TBM_SETTICFREQ, static_cast<uintptr_t>(data.tickFrequency));
    if (data.page) tell(control, TBM_SETPAGESIZE, 0, data.page);
    if (data.sliderSize) tell(control, TBM_SETTHUMBLENGTH, static_cast<uintptr_t>(data.sliderSize));
    if (data.position) tell(control, TBM_SETPOS, 1, data.position);
}

void setUpProgressBar(const FN_CTLDATA& control) {
    const auto& data = dataOf<BarData>(const_cast<FN_CTLDATA&>(control));
    if (data.minimum || data.maximum) tell(control, PBM_SETRANGE, 0, halves(data.minimum, data.maximum));
    if (data.step) tell(control, PBM_SETSTEP, static_cast<uintptr_t>(data.step));
    if (data.position) tell(control, PBM_SETPOS, static_cast<uintptr_t>(data.position));
}

// ---- user objects and tabs

constexpr char creates_on_demand[] = "CreateOnDemand";   // a property of a tab control while its pages are made

void setUpUserObject(obThis* session, FN_CTLDATA& control) {
    auto& state = stateOf<UserObjectState>(control);
    if (dataOf<UserObjectData>(control).type != UserObjectType::custom) {
        state.procedure = reinterpret_cast<WNDPROC>(GetWindowLongA(control.window, GWL_WNDPROC));
        return;
    }
    const HWND parent = GetParent(control.window);
    char name[32] = "";
    GetClassNameA(parent, name, sizeof name);
    bool isLater = false;
    if (text::compareTextNoCase(name, "KZTabControl32_80") == 0) {
        state.isTabPage = true;
        FN_TabPageAdd(session, &control);
        isLater = GetPropA(parent, creates_on_demand);
    }
    if (!session->window_data->isActive || isLater) return;
    control.firstChild = FN_CtlCreateAll(session, control.instance, control.window);
    state.hasControls = true;
}

void setUpTabControl(obThis* session, FN_CTLDATA& control) {
    if (dataOf<TabControlData>(control).createsOnDemand) SetPropA(control.window, creates_on_demand, 1);
    if (session->window_data->isActive) control.firstChild = FN_CtlCreateAll(session, control.instance, control.window);
    RemovePropA(control.window, creates_on_demand);
}

}   // namespace

void application::FN_CtlPostCreate(obThis* session, FN_CTLDATA* control) {
    constexpr int32_t longest_text = 32768;
    FN_CtlResCreate(session, control);
    switch (control->type) {
    case class_user_object: setUpUserObject(session, *control); break;
    case class_picture_box:
    case class_graph:
    case class_ole_document:
    case class_ole_control:
    case class_picture_button:
    case class_link_picture: FN_OwnerInit(session, control); break;
    case class_check_button: {
        const auto& data = dataOf<CheckButtonData>(*control);
        if (data.isChecked) tell(*control, BM_SETCHECK, BST_CHECKED);
        if (data.isUndecided) tell(*control, BM_SETCHECK, BST_INDETERMINATE);
        break;
    }
    case class_option_button:
        if (dataOf<CheckButtonData>(*control).isChecked) tell(*control, BM_SETCHECK, BST_CHECKED);
        break;
    case class_drop_down_list:
    case class_picture_drop_down_list: setUpDropDownList(session, *control); break;
    case class_text_list:
    case class_picture_list: setUpList(session, *control); break;
    case class_list_view: setUpListView(session, *control); break;
    case class_tree_view: setUpTreeView(session, *control); break;
    case class_text_area: {
        const auto& data = dataOf<TextAreaData>(*control);
        if (control->extendedStyle & WS_EX_LEFTSCROLLBAR)
            SetWindowLongA(control->window, GWL_EXSTYLE,
                           GetWindowLongA(control->window, GWL_EXSTYLE) | WS_EX_LEFTSCROLLBAR);
        tell(*control, EM_LIMITTEXT, static_cast<uintptr_t>(std::min(data.limit & 0xFFFF, longest_text)));
        setTabStops(*control, EM_SETTABSTOPS, data.tabStops);
        showRightEnd(*control);
        break;
    }
    case class_text_field:
        tell(*control, EM_LIMITTEXT, static_cast<uintptr_t>(dataOf<FieldData>(*control).limit));
        if (control->style & WS_DISABLED) EnableWindow(control->window, 0);
        break;
    case class_masked_field: KZE_FmtSetDataString(control->window, control->text); break;
    case class_horizontal_scroll_bar:
    case class_vertical_scroll_bar: setUpScrollBar(*control); break;
    case class_horizontal_track_bar:
    case class_vertical_track_bar: setUpTrackBar(*control); break;
    case class_horizontal_progress_bar:
    case class_vertical_progress_bar: setUpProgressBar(*control); break;
    case class_tab_control: setUpTabControl(session, *control); break;
    default: break;
    }
    if (control->isBroughtToTop) SetWindowPos(control->window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}
