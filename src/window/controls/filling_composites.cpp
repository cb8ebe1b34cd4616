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
using namespace system_classes;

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
    constexpr StyleOfField styles[] = {{Window::Visible, WS_VISIBLE},         {Window::Enabled, WS_DISABLED, true},
                                       {Window::TitleBar, WS_CAPTION},        {Window::ControlMenu, WS_SYSMENU},
                                       {Window::MinimizeBox, WS_MINIMIZEBOX}, {Window::MaximizeBox, WS_MAXIMIZEBOX},
                                       {Window::HScrollBar, WS_HSCROLL},      {Window::VScrollBar, WS_VSCROLL},
                                       {Window::Resizable, WS_THICKFRAME},    {Window::Border, WS_BORDER}};
    constexpr StyleOfField extendedStyles[] = {
        {Window::RightToLeft, WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR},
        {Window::SunkenClient, WS_EX_CLIENTEDGE},
        {Window::ToolWindow, WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_WINDOWEDGE},
        {Window::ContextHelp, WS_EX_CONTEXTHELP}};
    FN_CTLDATA& control = fields.control();
    auto& data = fields.data<WindowData>();
    data.type = static_cast<WindowType>(fields.number(Window::WindowType));
    const bool isPopup = data.type == type_popup || data.type == type_response;
    control.windowClass = isPopup ? "FNWNS380" : "FNWND380";
    control.style = WS_CLIPSIBLINGS | WS_CLIPCHILDREN | stylesOf(fields, styles);
    fields.style(WS_CHILD, data.type == type_child);
    fields.style(WS_POPUP, isPopup);
    control.extendedStyle = stylesOf(fields, extendedStyles);
    fields.place(Window::X);
    fields.pointer(Window::Pointer);
    control.tag = fields.text(Window::Tag);
    control.text = fields.text(Window::Title);
    control.backColor = fields.word(Window::BackColor);
    control.isBroughtToTop = fields.isSet(Window::BringToTop);
    control.fontWanted = {.height = -1};
    data.menuName = fields.text(Window::MenuName);
    data.shape = static_cast<WindowShape>(fields.number(Window::WindowState));
    data.icon = fields.text(Window::Icon);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
    data.steps = stepsAt(fields, Window::UnitsPerLine);
    data.showsToolbar = fields.isSet(Window::ToolbarVisible);
    data.toolbarAlignment = static_cast<uint32_t>(fields.number(Window::ToolbarAlignment));
    data.toolbarX = fields.number(Window::ToolbarX);
    data.toolbarY = fields.number(Window::ToolbarY);
    data.toolbarWidth = fields.number(Window::ToolbarWidth);
    data.toolbarHeight = fields.number(Window::ToolbarHeight);
    data.isCentered = fields.isSet(Window::Centered);
    fields.state<WindowState>();
}

void filling::userObject(Fields& fields) {
    constexpr uint32_t vbx_style = WS_CHILD | WS_CLIPSIBLINGS | WS_TABSTOP;
    FN_CTLDATA& control = fields.control();
    auto& data = fields.data<UserObjectData>();
    data.type =
        static_cast<UserObjectType>(fields.choice(UserObject::ObjectType, static_cast<int32_t>(UserObjectType::vbx)));
    data.className = fields.text(UserObject::ClassName);
    data.library = fields.text(UserObject::LibraryName);
    const char* windowClass = data.className ? data.className : "";
    fields.begin(data.type == UserObjectType::custom ? "FNUDO380" : windowClass, WS_CLIPCHILDREN);
    const uint32_t isVisible = control.style & WS_VISIBLE;
    if (data.type == UserObjectType::external) control.style = fields.word(UserObject::Style) | isVisible;
    if (data.type == UserObjectType::vbx) control.style = vbx_style | fields.word(UserObject::Style) | isVisible;
    fields.place(UserObject::X);
    fields.dragging();
    fields.pointer(UserObject::Pointer);
    fields.enabled(UserObject::Enabled);
    fields.style(WS_HSCROLL, fields.isSet(UserObject::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(UserObject::VScrollBar));
    control.text = fields.text(UserObject::Text);
    control.backColor = fields.word(UserObject::BackColor);
    // One from outside keeps the UserObject::BorderStyle that its own style gives it.
    if (data.type == UserObjectType::custom || fields.isSet(UserObject::Border))
        fields.borderIf(UserObject::Border, UserObject::BorderStyle);
    data.steps = stepsAt(fields, UserObject::UnitsPerLine);
    data.tabTextColor = fields.word(UserObject::TabTextColor);
    data.tabBackColor = fields.word(UserObject::TabBackColor);
    data.picture = fields.text(UserObject::TabPicture);
    data.pictureMask = fields.word(UserObject::TabMaskColor);
    data.tip = fields.text(UserObject::TabTipText);
    fields.state<UserObjectState>();
}

void filling::sheetArea(Fields& fields) {
    FN_CTLDATA& control = fields.control();
    control.windowClass = "mdiclient";
    control.style = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | MDIS_ALLCHILDSTYLES;
    control.extendedStyle = 0;
    control.tag = fields.text(SheetArea::Tag);
    control.backColor = fields.word(SheetArea::BackColor);
    control.isBroughtToTop = fields.isSet(SheetArea::BringToTop);
    control.fontWanted = {.height = -1};
}

void filling::tabControl(Fields& fields) {
    constexpr StyleOfField styles[] = {{TabControl::FixedWidth, TCS_FIXEDWIDTH},
                                       {TabControl::MultiLine, TCS_MULTILINE},
                                       {TabControl::RaggedRight, TCS_RAGGEDRIGHT},
                                       {TabControl::FocusOnPress, TCS_FOCUSONBUTTONDOWN}};
    constexpr StyleOfField tabStyles[] = {{TabControl::ShowTips, TCSX_TIPS},
                                          {TabControl::ShowText, TCSX_NOTEXT, true},
                                          {TabControl::ShowPictures, TCSX_NOPICTURE, true},
                                          {TabControl::BoldSelected, TCSX_BOLDSELECTED},
                                          {TabControl::PerpendicularText, TCSX_PERPENDICULAR},
                                          {TabControl::PictureAfterText, TCSX_PICTUREAFTER}};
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
    fields.place(TabControl::X);
    fields.font(TabControl::FontHeight);
    fields.dragging();
    fields.pointer(TabControl::Pointer);
    fields.enabled(TabControl::Enabled);
    fields.control().backColor = fields.word(TabControl::BackColor);
    fields.style(stylesOf(fields, styles));
    auto& data = fields.data<TabControlData>();
    data.tabStyle = stylesOf(fields, tabStyles);
    const int32_t aligned = fields.choice(TabControl::Alignment, align_end);
    fields.style(TCS_FORCELABELLEFT, aligned == align_left);
    if (aligned == align_end) data.tabStyle |= TCSX_ALIGNEND;
    const auto position = static_cast<uint32_t>(fields.number(TabControl::TabPosition));
    if (position < std::size(positions)) data.tabStyle |= positions[position];
    data.createsOnDemand = fields.isSet(TabControl::CreateOnDemand);
}

namespace {

void view(Fields& fields, const char* windowClass) {
    fields.begin(windowClass, 0);
    fields.place(ListViewControl::X);
    fields.font(ListViewControl::FontHeight);
    fields.colors(ListViewControl::TextColor);
    fields.dragging();
    fields.pointer(ListViewControl::Pointer);
    fields.enabled(ListViewControl::Enabled);
    fields.control().accelerator = static_cast<uint32_t>(fields.number(ListViewControl::Accelerator));
    fields.borderIf(ListViewControl::Border, ListViewControl::BorderStyle);
}

}   // namespace

void filling::listView(Fields& fields) {
    constexpr StyleOfField styles[] = {{ListViewControl::AutoArrange, LVS_AUTOARRANGE},
                                       {ListViewControl::HeaderButtons, LVS_NOSORTHEADER, true},
                                       {ListViewControl::EditLabels, LVS_EDITLABELS},
                                       {ListViewControl::ExtendedSelection, LVS_SINGLESEL, true},
                                       {ListViewControl::ShowHeader, LVS_NOCOLUMNHEADER, true},
                                       {ListViewControl::WrapLabels, LVS_NOLABELWRAP, true},
                                       {ListViewControl::Scrolling, LVS_NOSCROLL, true},
                                       {ListViewControl::HideSelection, LVS_SHOWSELALWAYS, true}};
    constexpr StyleOfField extendedStyles[] = {{ListViewControl::GridLines, LVS_EX_GRIDLINES},
                                               {ListViewControl::CheckBoxes, LVS_EX_CHECKBOXES},
                                               {ListViewControl::TrackSelect, LVS_EX_TRACKSELECT},
                                               {ListViewControl::HeaderDragDrop, LVS_EX_HEADERDRAGDROP},
                                               {ListViewControl::FullRowSelect, LVS_EX_FULLROWSELECT},
                                               {ListViewControl::OneClickActivate, LVS_EX_ONECLICKACTIVATE},
                                               {ListViewControl::TwoClickActivate, LVS_EX_TWOCLICKACTIVATE},
                                               {ListViewControl::UnderlineHot, LVS_EX_UNDERLINEHOT},
                                               {ListViewControl::UnderlineCold, LVS_EX_UNDERLINECOLD}};
    view(fields, "KZListView32_80");
    fields.style(stylesOf(fields, styles) | static_cast<uint32_t>(fields.number(ListViewControl::Look)));
    auto& data = fields.data<ListViewData>();
    data.deletesItems = fields.isSet(ListViewControl::DeleteItems);
    data.keepsPlaces = fields.isSet(ListViewControl::FixedPlaces);
    data.items = fields.texts(ListViewControl::Items);
    data.pictureOfItem = fields.numbers(ListViewControl::PictureIndexes);
    data.large = picturesAt(fields, ListViewControl::LargePictures);
    data.small = picturesAt(fields, ListViewControl::SmallPictures);
    data.state = picturesAt(fields, ListViewControl::StatePictures);
    data.sortType = fields.number(ListViewControl::SortOrder);
    data.inputMethod = fields.number(ListViewControl::InputMode);
    data.extendedViewStyle = LVS_EX_SUBITEMIMAGES | stylesOf(fields, extendedStyles);
}

void filling::treeView(Fields& fields) {
    constexpr StyleOfField styles[] = {{TreeViewControl::EditLabels, TVS_EDITLABELS},
                                       {TreeViewControl::HasButtons, TVS_HASBUTTONS},
                                       {TreeViewControl::HasLines, TVS_HASLINES},
                                       {TreeViewControl::LinesAtRoot, TVS_LINESATROOT},
                                       {TreeViewControl::DisableDragDrop, TVS_DISABLEDRAGDROP},
                                       {TreeViewControl::HideSelection, TVS_SHOWSELALWAYS, true},
                                       {TreeViewControl::ToolTips, TVS_NOTOOLTIPS, true},
                                       {TreeViewControl::CheckBoxes, TVS_CHECKBOXES},
                                       {TreeViewControl::TrackSelect, TVS_TRACKSELECT},
                                       {TreeViewControl::SingleExpand, TVS_SINGLEEXPAND},
                                       {TreeViewControl::FullRowSelect, TVS_FULLROWSELECT}};
    view(fields, "KZTreeView32_80");
    fields.style(stylesOf(fields, styles));
    auto& data = fields.data<TreeViewData>();
    data.indent = fields.number(TreeViewControl::Indent);
    data.deletesItems = fields.isSet(TreeViewControl::DeleteItems);
    data.pictures = picturesAt(fields, TreeViewControl::PictureNames);
    data.state = picturesAt(fields, TreeViewControl::StatePictures);
    data.sortType = fields.number(TreeViewControl::SortOrder);
    data.inputMethod = fields.number(TreeViewControl::InputMode);
    fields.state<TreeViewState>();
}

void filling::rowscape(Fields& fields) {
    constexpr uint32_t own_from_right = 0x800;
    constexpr StyleOfField styles[] = {{Rowscape::TitleBar, WS_CAPTION},
                                       {Rowscape::ControlMenu, WS_SYSMENU},
                                       {Rowscape::MinimizeBox, WS_MINIMIZEBOX},
                                       {Rowscape::MaximizeBox, WS_MAXIMIZEBOX},
                                       {Rowscape::HScrollBar, WS_HSCROLL},
                                       {Rowscape::VScrollBar, WS_VSCROLL},
                                       {Rowscape::EngineStyle1, 1},
                                       {Rowscape::EngineStyle2, 2},
                                       {Rowscape::RightToLeft, own_from_right}};
    FN_CTLDATA& control = fields.control();
    fields.begin(presentation_class, WS_CLIPCHILDREN);
    fields.place(Rowscape::X);
    fields.dragging();
    fields.enabled(Rowscape::Enabled);
    fields.style(stylesOf(fields, styles));
    if (fields.isSet(Rowscape::Resizable))
        fields.border(border_sizing);
    else
        fields.borderIf(Rowscape::Border, Rowscape::BorderStyle);
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(Rowscape::RightToLeft));
    control.text = fields.text(Rowscape::Title);
    auto& data = fields.data<RowscapeData>();
    data.object = fields.text(Rowscape::ObjectName);
    data.icon = fields.text(Rowscape::IconName);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
}

void filling::dataStore(Fields& fields) {
    constexpr uint32_t own_style = 0x400;   // of one that is never seen
    FN_CTLDATA& control = fields.control();
    control.windowClass = presentation_class;
    control.style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | own_style;
    control.extendedStyle = 0;
    control.fontWanted = {.height = -1};
    control.text = "";
    fields.data<RowscapeData>().object = fields.text(DataStore::ObjectName);
}
