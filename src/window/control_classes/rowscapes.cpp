// What the presentation engine shows: tables and forms in windows, and those that are only kept as data.

#include "engine/presentation_engine.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/window.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/dragging/dragging.h"
#include "window/events/believed_values.h"
#include "window/presentations/presentations.h"
#include "window/window_layer.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using filling::StyleOfField;
using system_classes::DataStore;
using system_classes::Rowscape;

namespace {

// Fills, updates and answers for two kinds of control that share the presentation engine's window
// class: the visible rowscape and the data store, which is never shown. Both keep the name of the
// object to present in RowscapeData, and a new name recreates the control. Their procedures turn
// engine messages into event tokens through tokenOfEngine and destroy the object in their Parts
// field on WM_DESTROY. The rowscape adds what a visible window needs: focus, keys, icon painting,
// size limits, and closing that only hides it.
void fill(Fields& fields) {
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
    fields.enabled(Rowscape::Enabled);
    fields.style(stylesOf(fields, styles));
    fields.borderIf(Rowscape::Border, Rowscape::BorderStyle, Rowscape::Resizable);
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(Rowscape::RightToLeft));
    control.text = fields.text(Rowscape::Title);
    auto& data = fields.data<RowscapeData>();
    data.object = fields.text(Rowscape::ObjectName);
    data.icon = fields.text(Rowscape::IconName);
    if (!data.icon || !*data.icon) data.icon = "appicon!";
}

void fillDataStore(Fields& fields) {
    constexpr uint32_t own_style = 0x400;   // of one that is never seen
    FN_CTLDATA& control = fields.control();
    // The class and styles are set directly, without the fields.begin that a rowscape uses.
    // WS_VISIBLE is left out, so the window stays hidden.
    control.windowClass = presentation_class;
    control.style = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN | own_style;
    control.extendedStyle = 0;
    control.fontWanted = {.height = -1};
    control.text = "";
    fields.data<RowscapeData>().object = fields.text(DataStore::ObjectName);
}

// A row with two fields covers the range between them. Titles and styles can be changed on the
// living window, while another object name needs a new one.
constexpr ChangedFields changes[] = {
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
    {Rowscape::Parts, read_when_needed},
};
static_assert(control_classes::haveRows<Rowscape, changes>());

constexpr ChangedFields data_store_changes[] = {
    {DataStore::ObjectName, recreate},
    {DataStore::Parts, read_when_needed},
};
static_assert(control_classes::haveRows<DataStore, data_store_changes>());

// The index counts from WM_USER, while the engine's tokens count from first_request. Indexes below
// that gap have no event; the one that equals the gap becomes 0 and the next one 1.
uint32_t tokenOfEngine(uint32_t index) {
    return index < presentation_engine::first_request - WM_USER
               ? no_event
               : FN_RsMsgToToken(index - (presentation_engine::first_request - WM_USER));
}

// The object that stands for what is shown ends with it.
void endInnerObject(const FN_CTLDATA* control, uint32_t field) {
    // Without a control or an instance there is nothing to look up, and inner stays null.
    ob_obinst* inner =
        control && control->instance ? ob_get_inst_field(control->session, control->instance, field) : nullptr;
    if (inner) ob_destroy_obinst(control->session, inner);
}

// One that can be moved and sized does so within its window.
void limitToParent(HWND window, MINMAXINFO& limits) {
    const RECT client = platform::clientArea(GetParent(window)), inner = platform::clientArea(window),
               outer = platform::windowPlace(window);
    // Half the difference between outer and client width is taken as the border on one side. For
    // an outer width of 408 and a client width of 400 that is 4, so in a parent with a client area
    // of 800 by 600 the window may grow to 808 by 608, its borders lying just outside.
    const int32_t border = std::max(0, (outer.width() - inner.width()) / 2);
    limits.maximumTrack = {client.width() + 2 * border, client.height() + 2 * border};
}

// A script sees the system command first and may settle it. Otherwise the window is hidden and
// lives on, so it can be shown again.
intptr_t hideInsteadOfClosing(const Message& message) {
    int32_t handled = 0;
    const intptr_t answer = FN_WndDefaultEvent(message.window, message.number, message.word, message.value,
                                               tokenOf("syscommand"), &handled);
    if (handled) return answer;
    // Taking over the parent may run other code that destroys this window, so it is checked again
    // before it is touched.
    if (!platform::takeOver(GetParent(message.window)) || !IsWindow(message.window)) return 0;
    // The Visible field is brought into line as well, or scripts would still read the window as
    // shown.
    FN_CtlShown(message.window, Rowscape::Visible, 0);
    ShowWindow(message.window, SW_HIDE);
    return 0;
}

}   // namespace

CONTROL_PROCEDURE(FN_RowscapeWnd) {
    const HWND window = message.window;
    const FN_CTLDATA* control = message.control();
    switch (message.number) {
    // This comes before the usual answer, while the control and its instance can still be reached.
    case WM_DESTROY: endInnerObject(control, Rowscape::Parts); break;
    case WM_SETFOCUS: return message.byEvent(tokenOfEngine);
    case WM_PAINT:
        // An icon is painted by the window layer; at normal size the engine paints itself through
        // the usual answer.
        if (!IsIconic(window)) break;
        FN_WndPaint(window);
        return 0;
    case WM_ERASEBKGND:
        // Returning 1 says that the background is done, so nothing is erased under the icon.
        if (IsIconic(window)) return 1;
        break;
    case WM_MOUSEACTIVATE:
        // A control outside the tab order takes the click without becoming active.
        if (control && !control->tabOrder) return MA_NOACTIVATE;
        break;
    case WM_GETMINMAXINFO: {
        // The control fills in its own limits first, since the greatest size set below has to
        // replace its value.
        const intptr_t answer = message.toControl();
        // The value is a pointer that came with the message, so it is checked before it is read as
        // a MINMAXINFO.
        if (!believed_values::canBePassedOn(message.window, message.number, message.value)) return answer;
        limitToParent(window, *reinterpret_cast<MINMAXINFO*>(message.value));
        return answer;
    }
    case WM_QUERYDRAGICON: return control ? control->icon : 0;
    case WM_KEYDOWN:
        // A running drag gets the key first. After that comes the event, and FN_CtlKeyDown only if
        // the event answered zero.
        if (FN_DragKeyDown(window, message.word)) return 0;
        if (!message.byEvent(tokenOfEngine)) FN_CtlKeyDown(window, message.number, message.word, message.value);
        return 0;
    case WM_CHAR:
        // Zero from the control counts as not handled, and the character then goes to the default
        // procedure.
        if (const intptr_t answer = message.toControl()) return answer;
        return FN_CtlDefaultProc(window, message.number, message.word, message.value);
    case WM_SYSKEYDOWN:
        // The order is the reverse of WM_CHAR: the default procedure comes first, and the event is
        // raised only if it returns zero.
        if (FN_CtlDefaultProc(window, message.number, message.word, message.value)) return 0;
        return message.byEvent(tokenOfEngine);
    case WM_SYSCHAR: return message.toControl();
    case WM_SYSCOMMAND:
        // Windows uses the low four bits of a system command itself, so they are masked off before
        // the comparison; 0xF063 still counts as SC_CLOSE, 0xF060.
        if ((message.word & 0xFFF0) == SC_CLOSE) return hideInsteadOfClosing(message);
        break;
    case presentation_engine::escape:
        // Escape is offered to the parent as a key press. A nonzero answer ends it there,
        // otherwise the usual handling follows.
        if (SendMessageA(GetParent(window), WM_KEYDOWN, VK_ESCAPE, 0)) return 0;
        break;
    default:
        // The engine's own messages go straight to the control and never become events.
        if (message.number >= presentation_engine::first_own_message &&
            message.number <= presentation_engine::last_own_message)
            return message.toControl();
        break;
    }
    return answerUsual(message, tokenOfEngine);
}

CONTROL_PROCEDURE(FN_DataStoreWnd) {
    if (message.number == WM_DESTROY) endInnerObject(message.control(), DataStore::Parts);
    const intptr_t answer = message.byEvent(tokenOfEngine);
    // WM_NCDESTROY is the last message that a window gets. The property is removed after the event
    // has been answered, so it is still in place while the event runs.
    if (message.number == WM_NCDESTROY) RemovePropA(message.window, window_layer::descriptorProperty());
    return answer;
}

namespace control_classes {

extern constexpr ControlClass rowscape{
    .kind = kind_rowscape,
    .fill = fill,
    .procedure = FN_RowscapeWnd,
    .changes = changes,
    .ancestor = &draggable_object,
};

// It shares its kind with the rowscape but has no draggable ancestor.
extern constexpr ControlClass data_store{
    .kind = kind_rowscape,
    .fill = fillDataStore,
    .procedure = FN_DataStoreWnd,
    .changes = data_store_changes,
};

}   // namespace control_classes
