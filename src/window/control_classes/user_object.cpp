// User objects: made of controls, or of a window class from outside; and the pages of tab controls.
//
// One that is made of controls passes on to its window what these tell, as if they lay there.

#include "foundation/text/multibyte.h"
#include "sessions/runtime_data.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/dragging/user_objects.h"
#include "window/embedding/ole_controls.h"
#include "window/tabs/tab_pages.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using system_classes::TabControl;
using system_classes::UserObject;

namespace {

// ---- from the object's fields to the window

void fill(Fields& fields) {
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
    fields.pointer(UserObject::Pointer);
    fields.enabled(UserObject::Enabled);
    fields.style(WS_HSCROLL, fields.isSet(UserObject::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(UserObject::VScrollBar));
    control.text = fields.text(UserObject::Text);
    control.backColor = fields.word(UserObject::BackColor);
    // One from outside keeps the border that its own style gives it.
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

HWND create(obThis* session, FN_CTLDATA& control, HWND parent) {
    WindowWish wish{control.style, control.extendedStyle, control.text};
    if (dataOf<UserObjectData>(control).type == UserObjectType::external)
        wish.style = FN_CtlLoadExternal(session, &control);
    return createWith(session, control, wish, parent);
}

// The page's controls are made when it is first selected.
bool createsOnDemand(obThis* session, const FN_CTLDATA& page) {
    ob_obinst* const tabs = ob_get_parent_obinst(session, page.instance);
    return tabs && ob_get_int_field(session, tabs, TabControl::CreateOnDemand);
}

void setUp(obThis* session, FN_CTLDATA& control) {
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
        isLater = createsOnDemand(session, control);
    }
    if (!session->window_data->isActive || isLater) return;
    control.firstChild = FN_CtlCreateAll(session, control.instance, control.window);
    state.hasControls = true;
}

// ---- a script changes the fields

bool isTabPage(FN_CTLDATA* control) {
    return stateOf<UserObjectState>(*control).isTabPage;
}
bool isCustom(FN_CTLDATA* control) {
    return dataOf<UserObjectData>(*control).type == UserObjectType::custom;
}

void visible(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (!isTabPage(control)) return FN_UpdVisible(session, control, field);
    control->style = isSet(session, control, field) ? control->style | WS_VISIBLE : control->style & ~WS_VISIBLE;
    FN_TabUpdatePage(session, control, field);
}

void enabled(obThis* session, FN_CTLDATA* control, uint32_t field) {
    if (isTabPage(control)) {
        control->style = isSet(session, control, field) ? control->style & ~WS_DISABLED : control->style | WS_DISABLED;
        FN_TabUpdatePage(session, control, field);
    }
    FN_UpdEnabled(session, control, field);
}

void title(obThis* session, FN_CTLDATA* control, uint32_t field) {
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

constexpr ChangedFields changes[] = {
    {UserObject::Visible, visible},
    {UserObject::Enabled, enabled},
    {UserObject::HScrollBar, UserObject::VScrollBar, restyle},
    {UserObject::Border, border<UserObject::Border, UserObject::BorderStyle>},
    {UserObject::BackColor, FN_UpdBackColor},
    {UserObject::Pointer, FN_UpdPointer},
    {UserObject::ClassName, UserObject::LibraryName, externalWindow},
    {UserObject::Text, title},
    {UserObject::Style, externalWindow},
    {UserObject::UnitsPerLine, UserObject::ColumnsPerPage, scrollSteps},
    {UserObject::BorderStyle, border<UserObject::Border, UserObject::BorderStyle>},
    {UserObject::TabTextColor, UserObject::TabPicture, tabPage},
    {UserObject::TabTipText, tabPage},
    {UserObject::ObjectType, UserObject::Control, read_when_needed},
    {UserObject::TabMaskColor, read_when_needed},
};
static_assert(control_classes::haveRows<UserObject, changes>());

// ---- one that is made of controls

intptr_t byDefault(const Message& message) {
    return FN_WndDefault(DefWindowProcA, message.window, message.number, message.word, message.value,
                         tokenOfWindowMessage(message.number));
}

void scroll(const Message& message) {
    message.number == WM_HSCROLL ? FN_WndHScroll(message.window, message.word)
                                 : FN_WndVScroll(message.window, message.word);
}

// A page that is not the chosen one is hidden, and its object remains visible.
bool isHiddenByOwner(const FN_CTLDATA* control) {
    return control && control->state && stateOf<UserObjectState>(*control).isTabPage;
}

}   // namespace

CONTROL_PROCEDURE(FN_UserCustomWnd) {
    const HWND window = message.window, parent = GetParent(window);
    const auto isConsumed = [&] { return FN_CtlDefaultProc(window, message.number, message.word, message.value) != 0; };
    if (const HBRUSH brush = colorsAskedFor(message)) return brush;
    switch (message.number) {
    case WM_MOVE: keepFields(message); break;
    case WM_SIZE:
        keepFields(message);
        FN_WndScrollRange(window);
        break;
    case WM_SHOWWINDOW:
        if (!isHiddenByOwner(message.control())) keepFields(message);
        break;
    case WM_PAINT: FN_WndPaint(window); break;
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(window, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_KEYDOWN:
        // It has the keyboard itself when it holds nothing that takes it.
        if (GetFocus() == window ? isConsumed() : message.toWindow(parent) != 0) return 1;
        break;
    case WM_DRAWITEM:
        if (message.toWindow(parent)) return 1;
        break;
    case WM_MEASUREITEM:
    case WM_DELETEITEM:
    case WM_COMPAREITEM:
    case WM_PARENTNOTIFY: break;
    case WM_NOTIFY:
    case WM_SYSKEYDOWN:
    case WM_COMMAND: return message.toWindow(parent);
    case WM_HSCROLL:
    case WM_VSCROLL:
        if (message.value) {
            message.toWindow(parent);
            return 0;
        }
        scroll(message);
        break;
    case WM_LBUTTONUP:
        if (isConsumed()) return 0;
        FN_OleLeave(parent);
        FN_WndEvent(window, message.word, message.value, tokenOf("lbuttonclk"));
        break;
    case WM_LBUTTONDOWN:
    case WM_NCLBUTTONDOWN: FN_WndCloseDropDowns(parent); [[fallthrough]];
    default:
        if (isConsumed()) return 0;
    }
    return byDefault(message);
}

// ---- one of a window class from outside: the object follows it, and all else is its own affair

namespace {

intptr_t answerOutside(const Message& message) {
    keepFields(message);
    const WNDPROC own = control_procedures::previous(message.window);
    return FN_WndDefault(own ? own : DefWindowProcA, message.window, message.number, message.word, message.value,
                         tokenOfWindowMessage(message.number));
}

}   // namespace

CONTROL_PROCEDURE(FN_UserExternalWnd) {
    return answerOutside(message);
}

CONTROL_PROCEDURE(FN_UserVBXWnd) {
    if (message.number == WM_ERASEBKGND && FN_CtlEraseBkgnd(message.window, static_cast<HDC>(message.word))) return 1;
    return answerOutside(message);
}

namespace control_classes {

// Its procedure goes by what it is made of (controls/procedures.cpp).
extern constexpr ControlClass user_object{
    .kind = kind_user_object,
    .fill = fill,
    .changes = changes,
    .ancestor = &draggable_object,
    .create = create,
    .setUp = setUp,
    .controlsField = UserObject::Control,
    .hasBackground = true,
};

}   // namespace control_classes
