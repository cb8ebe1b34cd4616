/*
 * Brings a script's window object onto the screen and, for a response window, keeps the caller
 * waiting until it has closed. FN_WndOpen chooses a parent and has the window created; within
 * WM_CREATE, FN_WndCreate takes over the control and adds child controls, toolbars and menu;
 * FN_WndOpened then places and shows the window. The parts share the WindowState of the control
 * and the session's window data, which names the active window. Scripts may run in between and
 * close the window, so the control has to be checked with FN_ActObjCheck before it is used again.
 */
#include "window/windows/opening.h"

#include <memory>

#include "controls/dialog_helpers.h"
#include "engine/error_records.h"
#include "objmgr/errors.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/upper_layers.h"
#include "sessions/runtime_data.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/layout_units.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/typed_text.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/events/posted_events.h"
#include "window/message_loop.h"
#include "window/tabs/tab_pages.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/keyboard.h"

using namespace system_classes;

namespace {

constexpr uint32_t first_control_id = 1000;
constexpr uint32_t size_anew = 10;   // flags of `FN_ToolBarSize`

// ---- the parent of a window that is opened without one. 0 for a top-level window

constexpr HWND no_parent_found = 0xFFFFFFFF;

bool isClosing(HWND window) {
    const WindowState* state = windowStateOf(window);
    return state && state->isClosing;
}

HWND usualParent(obThis* session, WindowType type) {
    const FN_RUNTIME_DATA& data = *session->window_data;
    // Main windows and frames don't depend on the window that happens to be active.
    if (type != type_child && type != type_popup && type != type_response) return data.helperWindow;
    // The remembered handle may belong to a window that is no longer registered; then the
    // fallbacks below are used.
    if (FN_ActObjHasHwnd(session, data.activeWindow)) {
        // A child lies in the active window itself, even if that is a sheet. Popups and response
        // windows go to the frame around it.
        if (type == type_child) return data.activeWindow;
        HWND behind = frameOrSelf(data.activeWindow);   // a sheet may close before what it asks is answered
        while (type == type_popup && isClosing(behind)) behind = GetWindow(behind, GW_OWNER);   // it would go along
        return behind;
    }
    if (data.helperWindow) return data.helperWindow;
    // A child can't exist without a parent, so it is refused here. The others may take the
    // thread's active window, or none.
    return type == type_child ? no_parent_found : GetActiveWindow();
}

// While a response window is opened and runs, it counts; the window that was active before gets its place back. Its answer is what the
// script finds in Message, whatever the events of other windows have left there since.
class ResponseWindow {
public:
    // For other types `data_` stays null, and with it both constructor and destructor leave the
    // session alone. `opener` is null then, too.
    ResponseWindow(obThis* session, bool isOne)
        : opener(isOne ? std::make_shared<WaitingScript>() : nullptr),
          data_(isOne ? session->window_data : nullptr),
          before_(session->window_data->activeWindow) {
        if (!data_) return;
        // Ends a menu, a drag or a selection in progress, which would keep hold of the mouse
        // behind the response window. The capture is asked for afterwards, as the first message
        // may already have released it.
        if (const HWND focus = GetFocus()) SendMessageA(focus, WM_CANCELMODE, 0, 0);
        if (const HWND capture = GetCapture()) SendMessageA(capture, WM_CANCELMODE, 0, 0);
        opener->waits.emplace(session);
        ++data_->responseWindows;
    }
    ~ResponseWindow() {
        if (!data_) return;
        opener->waits.reset();
        // Only fills a gap: a window that has become active in the meantime stays so, and one that
        // was destroyed isn't brought back.
        if (!data_->activeWindow && IsWindow(before_)) data_->activeWindow = before_;
        --data_->responseWindows;
        // Comes last, so that nothing done on the way out can change Message again before the
        // script goes on.
        if (opener->answer) opener->answer->putBack();
    }
    // Declaring this as deleted rules out copies, too. A second object would undo the count and
    // the active window twice.
    ResponseWindow& operator=(ResponseWindow&&) = delete;

    // Shared with the WindowState, which goes with the window, while the answer in here is still
    // needed after that.
    const std::shared_ptr<WaitingScript> opener;

private:
    FN_RUNTIME_DATA* data_;
    HWND before_;
};

POINT cornerOf(HWND window) {
    const RECT place = platform::windowPlace(window);
    return {place.left, place.top};
}

// ---- within WM_CREATE

WindowKind kindOf(WindowType type, bool isSheet) {
    if (isSheet) return window_sheet;
    // Up to type_response the two enumerations have to agree in their numbers, since the value is
    // simply cast. Types beyond it count as frames.
    return type <= type_response ? static_cast<WindowKind>(type) : window_frame;
}

void shortenSystemMenu(HWND window) {   // a response window has one size
    const HMENU menu = GetSystemMenu(window);
    constexpr uint32_t task_list = 0xF130;
    for (uint32_t command : {SC_RESTORE, SC_SIZE, SC_MINIMIZE, SC_MAXIMIZE, task_list})
        DeleteMenu(menu, command, MF_BYCOMMAND);
    // When position 1 is deleted the next item moves up into it, so looking there twice removes
    // two lines that follow each other.
    for (uint32_t i = 0; i < 2; ++i)   // what is left over: lines
        if (GetMenuState(menu, 1, MF_BYPOSITION) & MF_SEPARATOR) DeleteMenu(menu, 1, MF_BYPOSITION);
}

FN_CTLDATA* sheetAreaOf(FN_CTLDATA* frame) {
    FN_CTLDATA* child = frame->firstChild;
    while (child && child->type() != class_sheet_area) child = child->nextSibling;
    return child;
}

void addToolbars(obThis* session, FN_CTLDATA* frame) {
    WindowState& state = stateOf<WindowState>(*frame);
    FN_CTLDATA* area = sheetAreaOf(frame);
    if (!area) return;
    // The room kept free at the bottom, in pixels: either what the created help line reports or
    // the height set at the sheet area, which is in layout units.
    const int32_t bottom = dataOf<WindowData>(*frame).type == type_frame_with_help
                               ? FN_MicroHelpCreate(session, frame, area->instance)
                               : FN_ConvertUnits(ob_get_int_field(session, area->instance, SheetArea::MicroHelpHeight),
                                                 vertical_units_to_pixels);
    state.toolbars = FN_ToolBarInit(session->heap, session, area->window, bottom);
    if (!state.toolbars) return;
    // True when the sheet area is the only child. With other controls beside it, the frame's
    // script has to divide the space, and the toolbars are told so.
    const bool isAlone = frame->firstChild == area && !area->nextSibling;
    FN_ToolBarSetFlags(state.toolbars, isAlone ? 0 : toolbars_with_own_workspace, toolbars_with_own_workspace);
    ob_obinst* application = session->window_data->application;
    if (!application) return;
    if (ob_get_int_field(session, application, Application::ToolbarTexts)) FN_ToolBarShowText(state.toolbars, 1);
    if (ob_get_int_field(session, application, Application::ToolbarTips)) FN_ToolBarShowTips(state.toolbars, 1);
}

HMENU sheetMenuOf(HMENU menu, int32_t position) {
    const int32_t first = firstPositionIn(menu), count = GetMenuItemCount(menu);
    // Counts from the first position that belongs to the menu proper: with `first` 1, position 2
    // is item 3. An item that opens no submenu gives 0.
    if (position >= 0) return GetSubMenu(menu, first + position);
    HMENU last = 0, beforeLast = 0;
    for (int32_t i = first; i < count; ++i)
        if (const HMENU below = GetSubMenu(menu, i)) {
            beforeLast = last;
            last = below;
        }
    // Without a wish it is the last submenu but one: of File, Edit, Window and Help it is Window.
    // A sole submenu is taken itself, and items without a submenu don't count.
    return beforeLast ? beforeLast : last;
}

// A sheet without a menu shares that of its frame, and then the place where all sheets are listed is the frame's too.
void shareSheetMenu(HWND frame, HMENU menu, HMENU sheetMenu) {
    if (WindowState* state = windowStateOf(frame)) state->sheetMenu = sheetMenu;
    for (HWND sheet = GetWindow(GetDlgItem(frame, sheet_area_id), GW_CHILD); sheet;
         sheet = GetWindow(sheet, GW_HWNDNEXT)) {
        // Children with an owner are the titles of minimised sheets and have no state to change.
        // Sheets with a menu of their own keep their place for the list.
        WindowState* state = GetWindow(sheet, GW_OWNER) ? nullptr : windowStateOf(sheet);
        if (state && state->menu == menu) state->sheetMenu = sheetMenu;
    }
}

void addMenu(obThis* session, FN_CTLDATA* control, WindowCreation& creation, HWND frame) {
    const HWND window = control->window;
    WindowState& state = stateOf<WindowState>(*control);
    const bool isSheet = state.kind == window_sheet;
    const WindowState* frameState = isSheet ? windowStateOf(frame) : nullptr;
    const bool isShared = !creation.menu && frameState;
    state.menu = isShared ? frameState->menu : creation.menu;
    if (creation.menu) {
        takeMenu(*control, creation.menu);
        // A sheet is a child window and can't carry a menu bar, so only other windows get it here.
        if (!isSheet) SetMenu(window, creation.menu);   // less room: the event Resize may close the window
        // `state` is a part of the control, so nothing below may touch it once an event has closed
        // the window.
        if (!FN_ActObjCheck(session, control)) return;
    }
    // With a callback, `fill` has already set the sheet menu and built the toolbar. Of the rest,
    // only frames and sheets go on.
    if (!state.menu || creation.callback || (!isSheet && state.kind != window_frame)) return;
    state.sheetMenu = sheetMenuOf(state.menu, creation.sheetMenuPosition);
    if (isShared) {
        shareSheetMenu(frame, state.menu, state.sheetMenu);
        SetWindowLongA(window, GWL_EXSTYLE, control->extendedStyle);
    }
    FN_ToolBarBuildFromMenu(session, window, creation.menu);
    // The check has to stand first, because building the toolbar may close the window and `state`
    // would then be gone.
    if (FN_ActObjCheck(session, control) && state.toolbars) FN_ToolBarSize(state.toolbars, size_anew);
}

// ---- controls

// What lies in the window, but for its menu. False when a control can't be made.
bool fill(obThis* session, FN_CTLDATA* control, WindowCreation& creation, HWND parent) {
    const upper_layers::WindowEvents quiet(session, true);
    const HWND window = control->window;
    WindowState& state = stateOf<WindowState>(*control);
    FN_CtlResCreate(session, control);
    control->firstChild = FN_CtlCreateAll(session, control->instance, window);
    if (control->firstChild == controls_failed) {
        // controls_failed is a mark and no list. It is removed so that the destruction of the
        // window, which the caller starts next, doesn't follow it.
        control->firstChild = nullptr;
        return false;
    }
    // The window itself is the fallback; with controls in it, the tab order decides.
    state.controlToFocus = window;
    if (control->firstChild) {
        FN_CtlCreateChildren(session, window, control->firstChild);
        state.controlToFocus = FN_TabOrderBuild(session, window);
    }
    if (state.kind == window_response) shortenSystemMenu(window);
    // Must follow the creation of the controls, because addToolbars looks for the sheet area among
    // them.
    if (state.kind == window_frame) addToolbars(session, control);
    if (const WindowState* frame = state.kind == window_sheet ? windowStateOf(parent) : nullptr)
        state.toolbars = frame->toolbars;
    if (creation.callback) {
        state.sheetMenu = creation.callback(&creation, window, 1, creation.callbackValue, 0);
        FN_ToolBarBuildFromMenu(session, window, creation.menu);
        if (state.toolbars) FN_ToolBarSize(state.toolbars, size_anew);
    }
    return true;
}

// By the script of its event Open, which knows where people go on.
bool hasMovedCaret(HWND field) {
    // EM_GETSEL packs start and end of the selection into one number. A caret still at the very
    // beginning gives 0; a selection from 0 to 3 gives 0x30000 and counts as moved.
    const FN_CTLDATA* const control = FN_CtlFromHwnd(field);
    return control && control->type() == class_text_field && SendMessageA(field, EM_GETSEL, 0, 0);
}

}   // namespace

inline namespace application {

int32_t FN_WndOpen(obThis* session, ob_obinst* window, HWND parent) {
    if (!session->window_data->isActive) return window_refused;   // nobody would close it any more
    auto control = std::make_unique<FN_CTLDATA>();
    FN_CtlDescInit(session, window, class_window, control.get());
    const WindowType type = dataOf<WindowData>(*control).type;
    // Within a plug-in there is no place for a main window or a frame of one's own.
    const bool isRefused =
        session->window_data->isPlugin && (type == type_main || type == type_frame || type == type_frame_with_help);
    if (!parent) parent = usualParent(session, type);
    if (isRefused || parent == no_parent_found) return window_refused;
    if (type == type_response && errors::isToldAgain(session)) return window_refused;
    // Lives until the function returns, which for a response window includes its message loop. A
    // refusal further down is undone by the destructor as well.
    const ResponseWindow response(session, type == type_response);
    stateOf<WindowState>(*control).opener = response.opener;
    // A child in a plug-in can't be moved or sized by its border: the title bar and thick frame
    // give way to a thin line.
    if (session->window_data->isPlugin && type == type_child)
        control->style = (control->style & ~(WS_CAPTION | WS_THICKFRAME)) | WS_BORDER;
    // Ownership is given up here. After FN_CtlCreate the pointer may already be stale, so it is
    // looked up among the active objects before FN_WndOpened uses it.
    FN_CTLDATA* entered = control.release();
    if (!FN_CtlCreate(session, entered, parent) || !FN_ActObjCheck(session, entered)) return window_refused;
    FN_WndOpened(session, entered);
    // Also returned when the window has closed again by now, as a response window has.
    return window_opened;
}

void abandon(WindowCreation& creation) {
    // Does nothing if FN_WndCreate has taken the control already; otherwise this is where it is
    // freed.
    creation.control.reset();
    if (!creation.menu) return;
    // The menu may have gone along with a window that had taken it, hence the question whether it
    // still exists.
    if (IsMenu(creation.menu)) DestroyMenu(creation.menu);
    FN_MenuItemsRemove(creation.session, 0);
}

int32_t FN_WndCreate(HWND window, const CREATESTRUCTA* created) {
    const bool isSheet = created->extendedStyle & WS_EX_MDICHILD;
    auto* creation = static_cast<WindowCreation*>(created->creationData);
    // For a sheet, Windows puts its own MDICREATESTRUCT in this place, and the caller's pointer is
    // one level deeper.
    if (isSheet)
        creation = reinterpret_cast<WindowCreation*>(static_cast<MDICREATESTRUCTA*>(created->creationData)->value);
    if (!creation) return 0;   // somebody else has made a window of this class
    // What Windows names as the parent of a sheet is the MDI client; the code below needs the
    // frame around it.
    const HWND parent = isSheet ? GetParent(created->parent) : created->parent;
    obThis* session = creation->session;
    FN_CTLDATA* control = creation->control.release();
    control->window = window;
    // Registered before it is filled, so that code run by the creation of its controls can already
    // find the control by its handle.
    FN_ActObjAdd(session, control, parent);
    WindowState& state = stateOf<WindowState>(*control);
    state.kind = kindOf(dataOf<WindowData>(*control).type, isSheet);
    state.createdAt = cornerOf(window);
    // A child leaves the active window as it is.
    if (state.kind != window_child) session->window_data->activeWindow = window;
    if (!fill(session, control, *creation, parent)) {
        DestroyWindow(window);
        return 0;
    }
    addMenu(session, control, *creation, parent);
    // addMenu may have let an event close the window, so neither `control` nor `state` is used
    // after it.
    return 1;
}

// Registers controls whose windows exist already, numbers and subclasses them, and gives their
// count, nested ones included: a tab control with two controls adds 3. Nested calls start their
// ids at first_control_id again, so an id isn't unique within the window.
int32_t FN_CtlCreateChildren(obThis* session, HWND parent, FN_CTLDATA* first) {
    int32_t count = 0;
    uint32_t id = first_control_id;
    HWND around = 0;   // option buttons
    const upper_layers::WindowEvents quiet(session, true);
    for (FN_CTLDATA* control = first; control; control = control->nextSibling, ++count) {
        FN_ActObjAdd(session, control, parent);
        // A shape is registered and counted, but gets no id and isn't subclassed.
        if (control->kind() == kind_shape) continue;
        if (control->type() == class_option_button) around = GetParent(control->window);
        if (control->type() == class_tab_control) {
            count += FN_CtlCreateChildren(session, parent, control->firstChild);
            FN_TabResize(session, control);
            // Posted and not sent, so that the pages are laid out when the creation going on now
            // is over.
            FN_PostMessageQueued(control->window, message_lay_out_pages, 0, 0);
        }
        if (control->type() == class_user_object) {
            count += FN_CtlCreateChildren(session, parent, control->firstChild);
            // The range depends on what lies inside, so this waits until the children have been
            // dealt with.
            if (control->firstChild && control->style & (WS_HSCROLL | WS_VSCROLL)) FN_WndScrollRange(control->window);
        }
        // The fixed id is what GetDlgItem finds the area by elsewhere. It doesn't use up a number
        // of the running count.
        if (control->type() == class_sheet_area)
            SetWindowLongA(control->window, GWL_ID, sheet_area_id);
        else if (control->type() != class_option_button)
            SetWindowLongA(control->window, GWL_ID, id++);
        FN_CtlSubclass(session, control);
    }
    FN_RadioGroupsBuild(around);   // of those in frames, which may come after them
    return count;
}

void FN_WndOpened(obThis* session, FN_CTLDATA* control) {
    const HWND window = control->window;
    WindowState& state = stateOf<WindowState>(*control);
    // A script that has placed the window itself wins over the setting to centre it.
    const bool hasMoved = !state.createdAt || cornerOf(window) != *state.createdAt;   // by its first events
    if (dataOf<WindowData>(*control).isCentered && !hasMoved) shCenterWindow(window);
    {
        // Given 0 when the script has already set the caret, so that entering the field doesn't
        // change it. It is in force only while the window is shown.
        const EnteredField entered(hasMovedCaret(state.controlToFocus) ? 0 : state.controlToFocus);
        BringWindowToTop(window);
        FN_WndShow(session, window);
    }
    if (!FN_ActObjCheck(session, control)) return;   // an event has closed it
    state.isOpened = true;
    if (hasFocus(window)) FN_WndShowFocus();   // its first events may have chosen one further down
    if (state.kind == window_response) {
        LMI_StopRuntimeWorkUnit(session, session->heap);
        ob_push_call_depth_mark(session);
        // An error in the window's first events is told now: the script that opens it goes on only when the window has closed.
        if (session->exception && !session->halt) rt_report_uncaught_exception(session);
        // Held here because the window's state, and its pointer with it, is destroyed before the
        // loop ends.
        const std::shared_ptr<WaitingScript> opener = state.opener;
        platform::opensUnasked(window);
        runMessagesUntil(session, opener->isClosed);
        ob_free_call_depth_marks(session);
        // The response window has closed by now, so `control` must not be used below.
        return;
    }
    if (state.kind == window_popup && platform::isUnprompted() && hasFocus(window)) platform::opensUnasked(window);
    if (state.kind == window_child && !session->window_data->isPlugin) FN_WndRestoreFocus(window);
    // Text that runs from right to left begins at the right, so the window starts out scrolled to
    // that end.
    if (control->style & WS_HSCROLL && control->extendedStyle & WS_EX_RTLREADING) FN_WndHScroll(window, SB_RIGHT);
}

void FN_WndShow(obThis* session, HWND window) {
    FN_CTLDATA* control = FN_ActObjFindHwnd(session, window);
    if (!control || !(control->style & WS_VISIBLE)) return;
    const int32_t wanted = session->window_data->showCommand;   // for the application's first window
    const bool hasWish = wanted != -1 && wanted != SW_SHOWNORMAL && wanted != SW_SHOWDEFAULT;
    int32_t command = SW_SHOW;
    // The wish counts only while no other window adds to the total: with 5 for this window and 5
    // for all it is followed, with 5 and 8 the window's own shape decides.
    if (hasWish && FN_ActObjCountOfWindow(session, window) == FN_ActObjCountWindows(session)) {
        command = wanted;
    } else if (control->type() == class_window) {
        const WindowShape shape = dataOf<WindowData>(*control).shape;
        if (shape == shape_minimized) command = SW_SHOWMINIMIZED;
        if (shape == shape_maximized) command = SW_SHOWMAXIMIZED;
    }
    ShowWindow(window, command);
    // Paints at once instead of waiting until the message queue is empty.
    UpdateWindow(window);
}

}   // namespace application
