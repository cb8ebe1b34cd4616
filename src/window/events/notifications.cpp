// What controls and menus tell their window becomes an event of the control's or the item's object.

#include <cstring>

#include "controls/masks/edit_mask.h"
#include "controls/tabs/tab_control.h"
#include "engine/presentation_engine.h"
#include "foundation/formats/locale_settings.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/upper_layers.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/list_controls.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/dragging/dragging.h"
#include "window/embedding/ole_controls.h"
#include "window/events/dispatch.h"
#include "window/events/message_events.h"
#include "window/events/posted_events.h"
#include "window/events/running_event.h"
#include "window/menus/menu_items.h"
#include "window/presentations/presentations.h"
#include "window/tabs/tab_pages.h"
#include "window/toolbars/toolbars.h"
#include "window/views/notifications.h"
#include "window/windows/keyboard.h"
#include "window/windows/window_data.h"

using namespace running_event;
using namespace system_classes;
using platform::highHalf;
using platform::lowHalf;

namespace {

constexpr uint32_t masked_field_is_full = 2307;   // told by one that skips ahead
constexpr uint16_t rowscape_mnemonic = 2322;
constexpr uint16_t first_toolbar_code = 100, last_toolbar_code = 115;

bool hasStyle(HWND window, uint32_t extendedStyle) {
    return (static_cast<uint32_t>(GetWindowLongA(window, GWL_EXSTYLE)) & extendedStyle) != 0;
}

// Who types into a control that reads from right to left gets the other one of the two keyboards.
void chooseKeyboard(const FN_CTLDATA& control, HWND window) {
    const bool isLine = control.kind() == kind_drop_down || control.type() == class_text_field;
    shSetKeyboardLanguage(hasStyle(window, isLine ? WS_EX_RIGHT : WS_EX_LEFTSCROLLBAR) ? 2 : 1, 0);
}

void goToNextField(HWND field) {
    uint8_t keys[256] = {};
    GetKeyboardState(keys);
    keys[VK_SHIFT] = 0;
    SetKeyboardState(keys);
    FN_PostMessageQueued(field, WM_KEYDOWN, VK_TAB, 0);
}

// What the window layer does at a notification, whether or not the object has an event for it. The field that loses the focus may be
// gone after its event Modified, so it is looked at no more.
void followNotification(const FN_CTLDATA& control, uint32_t code) {
    switch (control.kind()) {
    case kind_drop_down:
        if (code == CBN_SETFOCUS) chooseKeyboard(control, control.window);
        break;
    case kind_edit:
        if (code == EN_SETFOCUS) chooseKeyboard(control, control.window);
        if (code == EN_KILLFOCUS) FN_EditNotifyModified(control.window, control.window, edit_modified);
        if (code == masked_field_is_full && control.type() == class_masked_field) goToNextField(control.window);
        break;
    case kind_list_view:
        if (code == drag_drop_code) FN_ListViewDragItems(control.window);
        break;
    case kind_rowscape:   // of a document in its rows
        switch (code) {
        case 2342: FN_OleRsIPActivated(control.window); break;
        case 2343: FN_OleRsIPDeactivated(control.window); break;
        case 2344: FN_OleRsMenuGroupCount(control.window); break;
        case 2345: FN_OleRsMenuGroups(control.window); break;
        case 2352: FN_OleRsFrameInfo(control.window); break;
        default: break;
        }
        break;
    default: break;
    }
}

// A letter that was pressed with Alt in a Rowscape may stand for another control.
bool passMnemonic(const FN_CTLDATA& control) {
    const HWND window = control.window;
    const intptr_t letter = SendMessageA(window, presentation_engine::which_letter, 0, 0);
    if (!FN_CtlMnemonic(window, platform::lowHalf(letter))) return false;
    presentation_engine::entries().rsSetRC(window, 1, 0);
    return true;
}

// Fires the event, and the class's own part before and after it.
intptr_t fireNotification(obThis* session, FN_CTLDATA* control, uintptr_t word, intptr_t value, uint32_t token) {
    int32_t answer = 0;
    FN_CtlNotifyBefore(session, control, word, value);
    Near<ob_obinst> instance = control->instance;
    {
        const HeldObject object(session, instance);
        if (!FN_RtSuspended(session)) {
            tellMessage(session, {{Message::Result, 0}});
            const CountedCall call(session);
            FN_InstEvent(session, object, word, value, token, &answer);
            if (session->exception && token == tokenOf("rsnitemchange")) answer = 1;   // nobody has checked the value
        }
        if (session->exception && !session->halt && ob_at_call_depth_mark(session))
            rt_report_uncaught_exception(session);
        instance = static_cast<ob_obinst*>(object);   // null when the script has destroyed it
    }
    control = instance ? FN_CtlFromInst(session, instance) : nullptr;
    const HWND presentation = control && control->kind() == kind_rowscape ? control->window : 0;
    const intptr_t own = control ? FN_CtlNotifyAfter(session, control, word, value) : 0;   // may end other controls
    if (own && !(presentation && answer)) answer = static_cast<int32_t>(own);   // a script that stops Enter has done so
    if (presentation && answer)
        presentation_engine::entries().rsSetRC(presentation, answer, FN_RSGetObject(session, instance));
    return answer;
}

}   // namespace

inline namespace application {

intptr_t FN_CtlNotify(HWND window, uint32_t message, uintptr_t word, HWND controlWindow) {
    const auto codes = static_cast<intptr_t>(word);
    const uint16_t code = message == WM_COMMAND ? highHalf(codes) : lowHalf(codes);
    obThis* session = FN_RtFromHwnd(controlWindow);
    FN_CTLDATA* control = session ? FN_CtlFromHwnd(controlWindow) : nullptr;
    if (control) {
        followNotification(*control, code);
        control = FN_CtlFromHwnd(controlWindow);
    }
    if (control && control->kind() == kind_rowscape && code == rowscape_mnemonic && passMnemonic(*control)) return 1;
    const uint32_t token = control ? tokenOfCommand(control->kind(), code) : no_event;
    if (token != no_event && control->instance) return fireNotification(session, control, word, controlWindow, token);
    if (message == WM_COMMAND && code >= first_toolbar_code && code <= last_toolbar_code) {
        const FN_CTLDATA* around = FN_CtlFromHwnd(window);
        if (!around || around->type() == class_window) FN_ToolBarWindowNotify(controlWindow, code, lowHalf(codes));
    }
    return 0;
}

namespace {

// A drag by the mouse that a list or a tree has noticed begins where the button went down. A script that has just heard of the item may have
// asked the person, who has let go meanwhile.
void dragItem(HWND window, POINT point) {
    const bool isHeld = GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0;
    if (isHeld && FN_CtlDragAuto(window)) FN_DragBegin(window, platform::halves(point.x, point.y));
}

void followListView(HWND window, NMHDR* header) {
    switch (header->code) {
    case LVN_GETDISPINFOA: FN_ListViewGetDispInfo(reinterpret_cast<NMLVDISPINFO*>(header)); break;
    case LVN_KEYDOWN: FN_ListViewDeleteSelected(reinterpret_cast<NMLVKEYDOWN*>(header)); break;
    case LVN_BEGINDRAG:
    case LVN_BEGINRDRAG: dragItem(window, reinterpret_cast<NMLISTVIEW*>(header)->point); break;
    default: break;
    }
}

void followTree(HWND window, NMHDR* header, uint32_t* token) {
    auto* changed = reinterpret_cast<NMTREEVIEWA*>(header);
    switch (header->code) {
    case TVN_GETDISPINFOA: FN_TreeViewGetDispInfo(reinterpret_cast<NMTVDISPINFOA*>(header)); break;
    case TVN_KEYDOWN: FN_TreeViewDeleteSelected(reinterpret_cast<NMTVKEYDOWN*>(header)); break;
    case TVN_ITEMEXPANDINGA:
    case TVN_ITEMEXPANDEDA: FN_TreeViewItemExpanding(changed, token); break;
    case TVN_BEGINDRAGA:
    case TVN_BEGINRDRAGA:
        if (!(changed->newItem.state & TVIS_SELECTED))
            SendMessageA(window, TVM_SELECTITEM, TVGN_CARET, changed->newItem.item);
        // Where a script has refused that, the drop would move the one that is still selected.
        if (SendMessageA(window, TVM_GETNEXTITEM, TVGN_CARET, 0) == changed->newItem.item)
            dragItem(window, changed->drag);
        break;
    default: break;
    }
}

// The item whose label has been edited. The script that hears of it may sort, delete or fill the view anew.
uint64_t editedItem(const NMHDR* header, uint32_t token) {
    if (token == tokenOf("lvnendlabeledit"))
        return serialOfItem(header->window, reinterpret_cast<const NMLVDISPINFO*>(header)->item.item);
    if (token == tokenOf("tvnendlabeledit"))
        return serialOfTreeItem(header->window, reinterpret_cast<const NMTVDISPINFOA*>(header)->item.item);
    return 0;
}

// What becomes of the notification, now that the script has had it.
intptr_t finish(NMHDR* header, uint32_t token, uint64_t edited, intptr_t answer) {
    switch (token) {
    case tokenOf("lvnendlabeledit"):
        if (!answer) FN_ListViewEndLabelEdit(reinterpret_cast<NMLVDISPINFO*>(header), edited);
        break;
    case tokenOf("lvndeleteitem"): FN_ListViewDeleteItem(reinterpret_cast<NMLISTVIEW*>(header)); break;
    case tokenOf("tvnendlabeledit"):
        if (answer) return 0;   // refused
        FN_TreeViewItemRefresh(reinterpret_cast<NMTVDISPINFOA*>(header), edited);
        break;
    case tokenOf("tvndeleteitem"): FN_TreeViewDeleteItem(reinterpret_cast<NMTREEVIEWA*>(header)); break;
    default: break;
    }
    return answer;
}

}   // namespace

intptr_t FN_CtlNotifyWm(HWND, uint32_t, uintptr_t word, NMHDR* header) {
    const HWND window = header->window;
    obThis* session = FN_RtFromHwnd(window);
    const FN_CTLDATA* control = session ? FN_CtlFromHwnd(window) : nullptr;
    if (!control) return 0;
    uint32_t token = tokenOfNotify(control->kind(), header->code);
    if (control->kind() == kind_tab && header->code == TCN_SELCHANGING && IsChild(window, GetFocus()) &&
        (!platform::mayLeaveFor(window) || !FN_CtlFromHwnd(window)))
        return 1;   // its page would be hidden
    if (control->kind() == kind_tab && header->code == TCN_SELCHANGE)
        FN_TabSelChanged(session, FN_CtlFromHwnd(window));
    else if (control->kind() == kind_list_view)
        followListView(window, header);
    else if (control->kind() == kind_tree_view)
        followTree(window, header, &token);
    if (token == no_event) return 0;

    int32_t answer = 0;
    const uint64_t edited = editedItem(header, token);
    control = FN_CtlFromHwnd(window);
    if (control && control->instance && !FN_RtSuspended(session)) {
        tellMessage(session, {{Message::Result, 0}});
        const CountedCall call(session);
        FN_InstEvent(session, control->instance, word, reinterpret_cast<intptr_t>(header), token, &answer);
    }
    return finish(header, token, edited, answer);
}

// ---- menus

namespace {

constexpr uint32_t clicked_event = 21, selected_event = 22;   // of menu items

WindowKind kindOf(HWND window) {
    const WindowState* state = windowStateOf(window);
    return state ? state->kind : window_main;
}

MenuItem* itemMeant(obThis* session, HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto words = static_cast<intptr_t>(word);
    switch (message) {
    case WM_MENUSELECT: {
        const uint16_t flags = highHalf(words);
        if (flags & MF_SEPARATOR) return nullptr;
        if (flags & MF_POPUP)
            return FN_MenuItemFindPopup(session, window, GetSubMenu(static_cast<HMENU>(value), lowHalf(words)));
        return FN_MenuItemFindId(session, lowHalf(words));
    }
    case WM_COMMAND: return FN_MenuItemFindId(session, lowHalf(words));
    default: return FN_MenuItemFindPopup(session, window, static_cast<HMENU>(word));
    }
}

}   // namespace

intptr_t FN_WndMenuEvent(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    obThis* session = FN_RtFromHwnd(window);
    if (!session || !session->window_data) return 0;
    const bool isFrame = kindOf(window) == window_frame;
    if (const HWND sheet = isFrame ? activeSheetOf(window) : 0)
        if (const intptr_t answer = SendMessageA(sheet, message, word, value)) return answer;

    MenuItem* item = itemMeant(session, window, message, word, value);
    if (message == WM_MENUSELECT) FN_MenuSelectHelp(session, item, window, highHalf(static_cast<intptr_t>(word)));
    if (!item || item->flags & MF_GRAYED || !item->instance) return 0;
    // Its script may save what is typed, without the field being left.
    if (const HWND field = GetFocus(); message == WM_COMMAND && FN_CtlFromHwnd(field)) KZE_ShowRefused(field);
    {
        const ItemScript running(session);
        const bool isPopup = message == WM_INITMENUPOPUP;
        const int32_t outer = session->window_data->runsMenuPopup;
        if (isPopup) session->window_data->runsMenuPopup = 1;
        FN_InstEventById(session, item->instance, message == WM_MENUSELECT ? selected_event : clicked_event);
        if (isPopup && session->window_data) session->window_data->runsMenuPopup = outer;
    }
    if (isFrame && message == WM_COMMAND && IsWindow(window)) FN_MicroHelpSet(window, nullptr);
    return 1;
}

namespace {

// A DataStore tells something while a script works with it. That script still has the message of its own event afterwards, and the
// application's exit code stands there.
class KeptMessage {
public:
    explicit KeptMessage(obThis* session)
        : session_(session),
          word_(fieldOf(Message::WordParameter)),
          value_(fieldOf(Message::LongParameter)),
          told_(session->window_data ? session->window_data->messageValue : 0) {}
    ~KeptMessage() {
        tellMessage(session_, {{Message::WordParameter, word_}, {Message::LongParameter, value_}});
        if (session_->window_data) session_->window_data->messageValue = told_;
    }
    KeptMessage& operator=(KeptMessage&&) = delete;

private:
    int32_t fieldOf(Message::Field field) const {
        ob_obinst* message = session_->window_data ? session_->window_data->message.get() : nullptr;
        return message ? ob_get_long_field(session_, message, field) : 0;
    }

    obThis* session_;
    int32_t word_, value_;
    int32_t told_;   // by the event
};

}   // namespace

// One without a window only tells something while a function of it runs.
intptr_t FN_DataStoreNotify(HWND window, uint32_t message, uintptr_t word, HWND controlWindow, void* context) {
    auto* session = static_cast<obThis*>(context);
    if (!session) return 0;
    const KeptMessage kept(session);
    if (controlWindow) return FN_CtlNotify(window, message, word, controlWindow);
    ob_obinst* object = sysfunc::calledObject(session);
    FN_CTLDATA* control = object ? FN_CtlFromInst(session, object) : nullptr;
    const uint32_t token = control ? tokenOfCommand(kind_rowscape, highHalf(static_cast<intptr_t>(word))) : no_event;
    return token == no_event ? 0 : fireNotification(session, control, word, 0, token);
}

}   // namespace application
