// Descriptors of windows, user objects, tab controls, list views, trees and presentations.

#include "controls/look/control_look.h"
#include "controls/tabs/tab_control.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "toolkit/controls.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/control_data.h"
#include "window/controls/filling.h"
#include "window/presentations/presentations.h"
#include "window/windows/window_data.h"

using namespace filling;

namespace {

struct StyleOfField {
    uint32_t field, style;
    bool whenNot = false;
};
template <size_t Count>
uint32_t stylesOf(const Fields& fields, const StyleOfField (&table)[Count]) {
    uint32_t style = 0;
    for (const StyleOfField& each : table)
        if (fields.isSet(each.field) != each.whenNot) style |= each.style;
    return style;
}

ScrollSteps stepsAt(const Fields& fields, uint32_t first) {
    return {fields.number(first), fields.number(first + 1), fields.number(first + 2), fields.number(first + 3)};
}

ViewPictures picturesAt(const Fields& fields, uint32_t first) {
    return {fields.texts(first), fields.number(first + 1), fields.number(first + 2), fields.word(first + 3)};
}

}   // namespace

void filling::window(Fields& fields) {
    enum : uint32_t { tag = 1, visible = 2, place = 3, enabled = 7, title = 9, menu_name = 10, type = 19, shape = 20 };
    enum : uint32_t { back_color = 22, icon = 23, pointer = 24, steps = 25, to_top = 29, toolbar_visible = 30 };
    enum : uint32_t { toolbar_alignment = 31, toolbar_x = 32, toolbar_y = 33, toolbar_width = 34, toolbar_height = 35 };
    enum : uint32_t { from_right = 36, centered = 41 };
    constexpr StyleOfField styles[] = {{visible, WS_VISIBLE}, {enabled, WS_DISABLED, true},
                                       {8, WS_CAPTION},       {12, WS_SYSMENU},
                                       {13, WS_MINIMIZEBOX},  {14, WS_MAXIMIZEBOX},
                                       {15, WS_HSCROLL},      {16, WS_VSCROLL},
                                       {17, WS_THICKFRAME},   {18, WS_BORDER}};
    constexpr StyleOfField extendedStyles[] = {{from_right, WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR},
                                               {38, WS_EX_CLIENTEDGE},
                                               {39, WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_WINDOWEDGE},
                                               {40, WS_EX_CONTEXTHELP}};
    FN_CTLDATA& control = fields.control();
    auto& data = fields.data<WindowData>();
    data.type = static_cast<WindowType>(fields.number(type));
    const bool isPopup = data.type == type_popup || data.type == type_response;
    control.windowClass = isPopup ? "FNWNS380" : "FNWND380";
    control.style = WS_CLIPSIBLINGS | WS_CLIPCHILDREN | stylesOf(fields, styles);
    fields.style(WS_CHILD, data.type == type_child);
    fields.style(WS_POPUP, isPopup);
    control.extendedStyle = stylesOf(fields, extendedStyles);
    fields.place(place);
    fields.pointer(pointer);
    control.tag = fields.text(tag);
    control.text = fields.text(title);
    control.backColor = fields.word(back_color);
    control.isBroughtToTop = fields.isSet(to_top);
    control.fontWanted = {.height = -1};
    data.menuName = fields.text(menu_name);
    data.shape = static_cast<WindowShape>(fields.number(shape));
    data.icon = fields.text(icon);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
    data.steps = stepsAt(fields, steps);
    data.showsToolbar = fields.isSet(toolbar_visible);
    data.toolbarAlignment = static_cast<uint32_t>(fields.number(toolbar_alignment));
    data.toolbarX = fields.number(toolbar_x);
    data.toolbarY = fields.number(toolbar_y);
    data.toolbarWidth = fields.number(toolbar_width);
    data.toolbarHeight = fields.number(toolbar_height);
    data.isCentered = fields.isSet(centered);
    fields.state<WindowState>();
}

void filling::userObject(Fields& fields) {
    enum : uint32_t { place = 3, enabled = 11, h_scroll = 12, v_scroll = 13, has_border = 14, type = 15 };
    enum : uint32_t { back_color = 17, pointer = 18, class_name = 19, library = 20, text = 21, own_style = 22 };
    enum : uint32_t { steps = 23, border = 27, tab_text_color = 28, tab_back_color = 29, tab_picture = 30 };
    enum : uint32_t { tab_mask = 31, tab_tip = 32 };
    constexpr uint32_t vbx_style = WS_CHILD | WS_CLIPSIBLINGS | WS_TABSTOP;
    FN_CTLDATA& control = fields.control();
    auto& data = fields.data<UserObjectData>();
    data.type = static_cast<UserObjectType>(fields.choice(type, static_cast<int32_t>(UserObjectType::vbx)));
    data.className = fields.text(class_name);
    data.library = fields.text(library);
    const char* windowClass = data.className ? data.className : "";
    fields.begin(data.type == UserObjectType::custom ? "FNUDO380" : windowClass, WS_CLIPCHILDREN);
    const uint32_t isVisible = control.style & WS_VISIBLE;
    if (data.type == UserObjectType::external) control.style = fields.word(own_style) | isVisible;
    if (data.type == UserObjectType::vbx) control.style = vbx_style | fields.word(own_style) | isVisible;
    fields.place(place);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.style(WS_HSCROLL, fields.isSet(h_scroll));
    fields.style(WS_VSCROLL, fields.isSet(v_scroll));
    control.text = fields.text(text);
    control.backColor = fields.word(back_color);
    // One from outside keeps the border that its own style gives it.
    if (data.type == UserObjectType::custom || fields.isSet(has_border)) fields.borderIf(has_border, border);
    data.steps = stepsAt(fields, steps);
    data.tabTextColor = fields.word(tab_text_color);
    data.tabBackColor = fields.word(tab_back_color);
    data.picture = fields.text(tab_picture);
    data.pictureMask = fields.word(tab_mask);
    data.tip = fields.text(tab_tip);
    fields.state<UserObjectState>();
}

void filling::sheetArea(Fields& fields) {
    enum : uint32_t { tag = 1, back_color = 7, to_top = 9 };
    FN_CTLDATA& control = fields.control();
    control.windowClass = "mdiclient";
    control.style = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | MDIS_ALLCHILDSTYLES;
    control.extendedStyle = 0;
    control.tag = fields.text(tag);
    control.backColor = fields.word(back_color);
    control.isBroughtToTop = fields.isSet(to_top);
    control.fontWanted = {.height = -1};
}

void filling::tabControl(Fields& fields) {
    enum : uint32_t { place = 3, enabled = 11, font = 13, pointer = 21, back_color = 22, on_demand = 33 };
    enum : uint32_t { tab_position = 34, alignment = 35 };
    constexpr StyleOfField styles[] = {
        {23, TCS_FIXEDWIDTH}, {24, TCS_MULTILINE}, {25, TCS_RAGGEDRIGHT}, {26, TCS_FOCUSONBUTTONDOWN}};
    constexpr StyleOfField tabStyles[] = {{27, TCSX_TIPS},         {28, TCSX_NOTEXT, true},  {29, TCSX_NOPICTURE, true},
                                          {30, TCSX_BOLDSELECTED}, {31, TCSX_PERPENDICULAR}, {32, TCSX_PICTUREAFTER}};
    constexpr uint32_t positions[] = {0,
                                      TCSX_LEFT,
                                      TCSX_RIGHT,
                                      TCSX_BOTTOM,
                                      TCSX_LEFTRIGHT,
                                      TCSX_TOPBOTTOM,
                                      TCSX_LEFTRIGHT | TCSX_SELECTEDSECOND,
                                      TCSX_TOPBOTTOM | TCSX_SELECTEDSECOND};
    enum { align_left = 0, align_end = 2 };
    fields.begin("KZTabControl32_80", WS_CLIPCHILDREN);
    fields.place(place);
    fields.font(font);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().backColor = fields.word(back_color);
    fields.style(stylesOf(fields, styles));
    auto& data = fields.data<TabControlData>();
    data.tabStyle = stylesOf(fields, tabStyles);
    const int32_t aligned = fields.choice(alignment, align_end);
    fields.style(TCS_FORCELABELLEFT, aligned == align_left);
    if (aligned == align_end) data.tabStyle |= TCSX_ALIGNEND;
    const auto position = static_cast<uint32_t>(fields.number(tab_position));
    if (position < std::size(positions)) data.tabStyle |= positions[position];
    data.createsOnDemand = fields.isSet(on_demand);
}

namespace {

void view(Fields& fields, const char* windowClass) {
    enum : uint32_t { place = 3, font = 12, pointer = 20, colors = 21, enabled = 23, has_border = 24 };
    enum : uint32_t { accelerator = 25, border = 26 };
    fields.begin(windowClass, 0);
    fields.place(place);
    fields.font(font);
    fields.colors(colors);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(accelerator));
    fields.borderIf(has_border, border);
}

}   // namespace

void filling::listView(Fields& fields) {
    enum : uint32_t { input_mode = 11, deletes_items = 29, keeps_places = 32, sort_type = 46, look = 47, items = 48 };
    enum : uint32_t { picture_indexes = 49, large = 50, small = 54, state = 58 };
    constexpr StyleOfField styles[] = {{27, LVS_AUTOARRANGE},          {28, LVS_NOSORTHEADER, true},
                                       {30, LVS_EDITLABELS},           {31, LVS_SINGLESEL, true},
                                       {33, LVS_NOCOLUMNHEADER, true}, {34, LVS_NOLABELWRAP, true},
                                       {35, LVS_NOSCROLL, true},       {36, LVS_SHOWSELALWAYS, true}};
    constexpr StyleOfField extendedStyles[] = {
        {41, LVS_EX_GRIDLINES},        {37, LVS_EX_CHECKBOXES},    {38, LVS_EX_TRACKSELECT},
        {42, LVS_EX_HEADERDRAGDROP},   {43, LVS_EX_FULLROWSELECT}, {39, LVS_EX_ONECLICKACTIVATE},
        {40, LVS_EX_TWOCLICKACTIVATE}, {45, LVS_EX_UNDERLINEHOT},  {44, LVS_EX_UNDERLINECOLD}};
    view(fields, "KZListView32_80");
    fields.style(stylesOf(fields, styles) | static_cast<uint32_t>(fields.number(look)));
    auto& data = fields.data<ListViewData>();
    data.deletesItems = fields.isSet(deletes_items);
    data.keepsPlaces = fields.isSet(keeps_places);
    data.items = fields.texts(items);
    data.pictureOfItem = fields.numbers(picture_indexes);
    data.large = picturesAt(fields, large);
    data.small = picturesAt(fields, small);
    data.state = picturesAt(fields, state);
    data.sortType = fields.number(sort_type);
    data.inputMethod = fields.number(input_mode);
    data.extendedViewStyle = LVS_EX_SUBITEMIMAGES | stylesOf(fields, extendedStyles);
}

void filling::treeView(Fields& fields) {
    enum : uint32_t { input_mode = 11, indent = 27, deletes_items = 29, sort_type = 40, pictures = 41, state = 45 };
    constexpr StyleOfField styles[] = {
        {28, TVS_EDITLABELS},      {30, TVS_HASBUTTONS},          {31, TVS_HASLINES},         {32, TVS_LINESATROOT},
        {33, TVS_DISABLEDRAGDROP}, {34, TVS_SHOWSELALWAYS, true}, {35, TVS_NOTOOLTIPS, true}, {36, TVS_CHECKBOXES},
        {37, TVS_TRACKSELECT},     {39, TVS_SINGLEEXPAND},        {38, TVS_FULLROWSELECT}};
    view(fields, "KZTreeView32_80");
    fields.style(stylesOf(fields, styles));
    auto& data = fields.data<TreeViewData>();
    data.indent = fields.number(indent);
    data.deletesItems = fields.isSet(deletes_items);
    data.pictures = picturesAt(fields, pictures);
    data.state = picturesAt(fields, state);
    data.sortType = fields.number(sort_type);
    data.inputMethod = fields.number(input_mode);
    fields.state<TreeViewState>();
}

void filling::rowscape(Fields& fields) {
    enum : uint32_t { place = 3, enabled = 11, title = 13, object = 14, resizable = 20, has_border = 21, icon = 22 };
    enum : uint32_t { border = 25, from_right = 27 };
    constexpr uint32_t own_from_right = 0x800;
    constexpr StyleOfField styles[] = {{12, WS_CAPTION},
                                       {15, WS_SYSMENU},
                                       {16, WS_MINIMIZEBOX},
                                       {17, WS_MAXIMIZEBOX},
                                       {18, WS_HSCROLL},
                                       {19, WS_VSCROLL},
                                       {23, 1},
                                       {24, 2},
                                       {from_right, own_from_right}};
    FN_CTLDATA& control = fields.control();
    fields.begin(presentation_class, WS_CLIPCHILDREN);
    fields.place(place);
    fields.dragging();
    fields.enabled(enabled);
    fields.style(stylesOf(fields, styles));
    if (fields.isSet(resizable))
        fields.border(border_sizing);
    else
        fields.borderIf(has_border, border);
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(from_right));
    control.text = fields.text(title);
    auto& data = fields.data<RowscapeData>();
    data.object = fields.text(object);
    data.icon = fields.text(icon);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
}

void filling::dataStore(Fields& fields) {
    enum : uint32_t { object = 1 };
    constexpr uint32_t own_style = 0x400;   // of one that is never seen
    FN_CTLDATA& control = fields.control();
    control.windowClass = presentation_class;
    control.style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | own_style;
    control.extendedStyle = 0;
    control.fontWanted = {.height = -1};
    control.text = "";
    fields.data<RowscapeData>().object = fields.text(object);
}
