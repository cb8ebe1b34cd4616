// Open, Close and their kin, and finding one's way among the sheets of a frame.
//
// A window lives in the script's variable: Open makes an object there and shows it. One that is open already comes to the front.
// What is handed to it stands in the Message object while its first events run, and so does what a response window gives back.

#include <string>
#include <utility>

#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/library/lmi.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/references.h"
#include "sessions/runtime_data.h"
#include "toolkit/leaving.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/windows/message_parameters.h"
#include "window/windows/opening.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

// createAndOpen compares what FN_WndOpen and FN_WndOpenSheet return with `refused`, so their own
// value for a refusal has to be the same number.
constexpr int32_t done = 1, refused = -1;

// ---- opening

struct Request {
    OB_DATA_NODE* variable = nullptr;
    OB_DATA_NODE* parameter = nullptr;   // null for the functions without one
    std::string className;
    bool hasClassName = false;     // an empty one names no class
    ob_obinst* parent = nullptr;   // or the frame
    bool hasParent = false;
    int32_t menuPosition = -1, arrangement = 0;   // of a sheet
    bool isNull = false;                          // an argument that must not be
};

// Takes the arguments in the order of the call: variable, parameter if the function has one, class
// name, parent, then the two numbers of a sheet. The type of the cell decides whether a class name
// was given: in Open(w, "w_list", p) the string is taken first and p becomes the parent, in
// Open(w, p) the parent comes at once.
Request readRequest(obThis* session, int32_t count, bool hasParameter, bool isSheet) {
    Arguments arguments(session, count);
    Request request;
    request.variable = arguments.cell();
    request.isNull = !request.variable;   // a null variable gets its object, too
    if (hasParameter) request.parameter = arguments.cell();
    // A null among these later arguments turns the whole result into null. The parameter is read
    // outside this lambda, because a null one may be handed to a window.
    const auto read = [&] {
        OB_DATA_NODE* cell = arguments.cell();
        request.isNull |= arguments.lastWasNull();
        return cell;
    };
    OB_DATA_NODE* next = arguments.hasMore() ? read() : nullptr;
    if (next && next->type == type_string) {
        request.className = bytesOf(session, next);
        request.hasClassName = true;
        next = arguments.hasMore() ? read() : nullptr;
    }
    if (next && !next->isNull()) request.parent = next->instance;
    // Kept apart from `parent`, so that `open` can tell a parent which leads to no window, an
    // error, from one that was left out, which is looked for.
    request.hasParent = next;
    if (isSheet && arguments.hasMore()) {
        // Scripts count menu positions from 1, so 3 becomes 2. A 0 becomes -1, which is also the
        // value when the argument is left out.
        request.menuPosition = arguments.shortNumber() - 1;
        request.isNull |= arguments.lastWasNull();
    }
    if (isSheet && arguments.hasMore()) {
        request.arrangement = arguments.item();
        request.isNull |= arguments.lastWasNull();
    }
    return request;
}

// Follows a reference to the cell it stands for. Null comes back when the reference leads nowhere
// as well as when the cell holds no object.
ob_obinst* objectIn(obThis* session, const OB_DATA_NODE* variable) {
    const OB_DATA_NODE* cell = variable->isReference() ? references::target(session, variable->reference) : variable;
    return cell && !cell->isNull() ? cell->instance.get() : nullptr;
}

// Scripts of the new window look at what was typed elsewhere, whether a click, a key or a menu has led here. The events of that field may open
// windows themselves, also in the same variable, which is free for them, and leave another parameter. One that stays open there is the answer.
const FN_CTLDATA* leaveField(obThis* session, const Request& request, const HeldObject& window) {
    OT_REFPAK* variable = request.variable->reference;
    // The variable is emptied before the field is left, so that an Open in the field's events
    // finds no object there and isn't refused.
    ot_assign_ref_obinst(session, variable, nullptr, 1, variable->type);
    platform::mayLeaveFor(0);
    if (const FN_CTLDATA* opened = FN_CtlFromInst(session, objectIn(session, request.variable))) return opened;
    // No other window took the variable, so the new object returns to it, unless those events have
    // destroyed it.
    if (window) ot_assign_ref_obinst(session, variable, window, 0, variable->type);
    return nullptr;
}

void activateWindow(HWND window) {
    BringWindowToTop(window);
}
void activateSheet(HWND sheet) {
    // The parent of a sheet is the MDI client, which keeps track of the active sheet and so has to
    // do the switching itself.
    SendMessageA(GetParent(sheet), WM_MDIACTIVATE, sheet, 0);
}

// Makes the object and hands it to `open`, which shows it; for a response window that ends when the window has closed.
template <class Open>
int32_t createAndOpen(obThis* session, const Request& request, void (*activate)(HWND), Open open) {
    const char* name = request.className.c_str();
    ob_obinst* object = request.hasClassName
                            ? ot_create_obinst_with_name(session, request.variable, nullptr, name, nullptr)
                            : ot_create_obinst_at_lval(session, request.variable, nullptr, nullptr);
    int32_t result = refused;
    if (object) {
        // Scripts run while the field is left and while the window opens, and they may destroy the
        // object. The holder is therefore tested again before each later use of it.
        const HeldObject window(session, object);
        const bool isResponse = ob_get_int_field(session, object, Window::WindowType) == type_response;
        const bool hasObject = request.parameter && request.parameter->holdsObject() && !request.parameter->isNull();
        // A response window returns from `open` only when it has closed, so an object handed to it
        // is held for all that time.
        const HeldObject parameter(session, isResponse && hasObject ? request.parameter->instance.get() : nullptr);
        // A window that stays invisible takes nobody away from the field, so the field isn't left
        // for it.
        const bool isVisible = ob_get_int_field(session, object, Window::Visible);
        const FN_CTLDATA* opened = isVisible ? leaveField(session, request, window) : nullptr;
        if (opened) {
            activate(opened->window);
            result = done;
        } else if (window) {
            // The caller has set it already, before the object was made. Events of the field that
            // was left may have replaced it since.
            if (request.parameter) setMessageParameter(session, request.parameter);
            result = open(object);
        }
        // The new object goes when another window has taken the variable or when opening was
        // refused. In the first case the variable holds that other window and keeps it.
        if ((opened || result == refused) && window) ob_destroy_obinst(session, window);
    }
    LMI_StopRuntimeWorkUnit(session, session->heap);
    return result;
}

// The shared body of the four functions for opening. A null argument is answered before anything
// is changed; a null parameter doesn't stop the opening and is only passed on with the result.
int32_t open(obThis* session, int32_t count, bool hasParameter, bool isSheet) {
    const Request request = readRequest(session, count, hasParameter, isSheet);
    if (request.isNull) return giveNull(session, type_integer);
    if (isSheet) platform::finishClick();   // it gets the room that toolbars leave
    const bool isNullParameter = hasParameter && request.parameter->isNull();
    ob_obinst* present = objectIn(session, request.variable);
    const FN_CTLDATA* opened = FN_CtlFromInst(session, present);
    // An object in the variable that has no control behind it is neither shown nor replaced.
    if (present && !opened) return giveInteger(session, refused, isNullParameter);
    const FN_CTLDATA* parent = FN_CtlFromInst(session, request.parent);
    // A sheet can't do without its frame, another window only needs the parent that was named.
    // Open(w) goes on with none, while Open(w, p) ends in the error if p isn't open.
    if (!parent && (isSheet || request.hasParent)) {
        rt_error(session, error_null_object);
        return giveInteger(session, refused);
    }
    const auto activate = isSheet ? activateSheet : activateWindow;
    if (opened) {
        // The window comes to the front with Message as it was: the parameter of this call is set
        // further down and doesn't reach it.
        activate(opened->window);
        return giveInteger(session, done, isNullParameter);
    }
    // Done before the object is made, so that scripts which run during its creation find the
    // parameter, too.
    if (hasParameter) setMessageParameter(session, request.parameter);
    const HWND parentWindow = parent ? parent->window : 0;
    const int32_t result = createAndOpen(session, request, activate, [&](ob_obinst* object) {
        if (isSheet) return FN_WndOpenSheet(session, object, parentWindow, request.menuPosition, request.arrangement);
        // Clears what an earlier call has left in Message, which the new window would otherwise
        // take for its own parameter.
        if (!hasParameter) FN_MessageResetParms(session);
        return FN_WndOpen(session, object, parentWindow);
    });
    return giveInteger(session, result, isNullParameter);
}

// ---- closing

int32_t close(HWND window) {
    return SendMessageA(window, WM_CLOSE, 0, 0) ? refused : done;
}

// Also true when both are the same window. GetParent gives the owner of a popup as well as the
// parent of a child, so the climb crosses from a dialog to the window it belongs to.
bool isAround(HWND window, HWND other) {
    while (other && other != window) other = GetParent(other);
    return other != 0;
}

// ---- sheets

// The frame whose function is called, or that of the sheet; null for another window.
FN_CTLDATA* calledFrame(obThis* session) {
    const FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    return control ? frameOf(control->window) : nullptr;
}

// Without a window a reference that isn't valid. It isn't null: scripts may compare it.
int32_t giveWindow(obThis* session, HWND window) {
    const FN_CTLDATA* control = FN_ActObjFindHwnd(session, window);
    return control && control->instance ? giveObject(session, control->instance, class_window)
                                        : giveNoObject(session, class_window);
}

HWND sheetFrom(HWND window) {   // titles of minimised sheets are owned by them
    while (window && GetWindow(window, GW_OWNER)) window = GetWindow(window, GW_HWNDNEXT);
    return window;
}

// Lays all sheets that aren't minimised on top of each other, each as large as the area. The
// minimised ones are skipped and lined up at the end.
void layer(HWND area) {
    const RECT inside = platform::clientArea(area);
    bool hasIcons = false;
    for (HWND sheet = sheetFrom(GetWindow(area, GW_CHILD)), next; sheet; sheet = next) {
        // Fetched before the sheet is touched, since restoring it may change the order of the
        // siblings.
        next = sheetFrom(GetWindow(sheet, GW_HWNDNEXT));
        if (IsIconic(sheet)) {
            hasIcons = true;
            continue;
        }
        // A maximised sheet is restored first; otherwise it would be given the new size and still
        // count as maximised.
        if (IsZoomed(sheet)) SendMessageA(area, WM_MDIRESTORE, sheet, 0);
        MoveWindow(sheet, 0, 0, inside.width(), inside.height(), 1);
    }
    if (hasIcons) SendMessageA(area, WM_MDIICONARRANGE, 0, 0);
}

}   // namespace

void application::FN_SheetsArrange(HWND area, int32_t mode) {
    enum { layered = 1, cascaded = 2, icons = 3, tiled_across = 4 };
    switch (mode) {
    case layered: return layer(area);
    case cascaded: SendMessageA(area, WM_MDICASCADE, MDITILE_SKIPDISABLED, 0); return;
    case icons: SendMessageA(area, WM_MDIICONARRANGE, 0, 0); return;
    case tiled_across: SendMessageA(area, WM_MDITILE, MDITILE_HORIZONTAL | MDITILE_SKIPDISABLED, 0); return;
    // Takes all other numbers, so an unknown mode such as 0 or 9 sets the sheets side by side and
    // isn't refused.
    default: SendMessageA(area, WM_MDITILE, MDITILE_VERTICAL | MDITILE_SKIPDISABLED, 0);
    }
}

SYSTEM_FUNCTION(fnOpenWnd) {
    return open(session, count, false, false);
}
SYSTEM_FUNCTION(fnOpenWithParm) {
    return open(session, count, true, false);
}
SYSTEM_FUNCTION(fnOpenSheet) {
    return open(session, count, false, true);
}
SYSTEM_FUNCTION(fnOpenSheetWithParm) {
    return open(session, count, true, true);
}

SYSTEM_FUNCTION(fnCloseWnd) {
    Arguments arguments(session, count);
    ob_obinst* window = arguments.object();
    if (arguments.anyNull()) return giveNull(session, type_integer);
    FN_CTLDATA* control = FN_CtlFromInst(session, window);
    const WindowState* state = windowStateOf(control);
    if (!state) return giveInteger(session, refused);
    if (state->isAskedToClose) return giveInteger(session, done);   // the answer of CloseQuery decides
    // Unlike fnCloseWithReturn, this keeps no answer for a script that waits for the window.
    FN_MessageResetParms(session);
    return giveInteger(session, close(control->window));
}

SYSTEM_FUNCTION(fnCloseWithReturn) {
    Arguments arguments(session, count);
    ob_obinst* window = arguments.object();
    // Asked before the value is read, so that a null value can still be returned to the opener; it
    // only marks the result.
    const bool isNull = arguments.anyNull();
    OB_DATA_NODE* value = arguments.cell();
    if (isNull) return giveNull(session, type_integer);
    FN_CTLDATA* control = FN_CtlFromInst(session, window);
    const WindowState* state = windowStateOf(control);
    const HWND running = session->window_data ? session->window_data->interruptedWindow : 0;
    // The climb starts at the parent of the interrupted window. That window may thus close itself,
    // but one that it lies in or is owned by can't be closed from under it.
    if (!state || state->kind != window_response || (running && isAround(control->window, GetParent(running))))
        return giveInteger(session, refused);
    const bool isNullValue = value->isNull();
    setMessageParameter(session, value);
    // A copy of the pointer, because closing the window may destroy the state it comes from, and
    // `opener` is needed afterwards.
    const std::shared_ptr<WaitingScript> opener = state->opener;
    // The answer is stored before WM_CLOSE is sent, so that it is there when the wait ends. It is
    // a copy of what Message holds at this moment, which is why the value was set just above.
    std::unique_ptr<KeptMessageParameter> before =
        std::exchange(opener->answer, std::make_unique<KeptMessageParameter>(session));
    const int32_t result = state->isAskedToClose ? done : close(control->window);   // the answer of CloseQuery decides
    // The window stays, so its earlier answer counts again. If a first call with 5 is refused,
    // nothing is left of the 5; a later one with 7 that succeeds leaves 7.
    if (result == refused) opener->answer = std::move(before);
    return giveInteger(session, result, isNullValue);
}

SYSTEM_FUNCTION(fnArrangeSheets) {
    Arguments arguments(session, count);
    const int32_t mode = arguments.item();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, type_integer);
    platform::finishClick();
    const FN_CTLDATA* frame = calledFrame(session);
    if (!frame) return giveInteger(session, refused);
    // The sheet area is found by the fixed id that FN_CtlCreateChildren gives it.
    FN_SheetsArrange(GetDlgItem(frame->window, sheet_area_id), mode);
    return giveInteger(session, done);
}

SYSTEM_FUNCTION(fnGetActiveSheet) {
    if (!calledObject(session)) return giveNull(session, class_window);
    const FN_CTLDATA* frame = calledFrame(session);
    return giveWindow(session, frame ? activeSheetOf(frame->window) : 0);
}

SYSTEM_FUNCTION(fnGetFirstSheet) {
    if (!calledObject(session)) return giveNull(session, class_window);
    const FN_CTLDATA* frame = calledFrame(session);
    const HWND area = frame ? GetDlgItem(frame->window, sheet_area_id) : 0;
    // GW_CHILD is the top of the stacking order, so this is the front sheet and not the one opened
    // first.
    return giveWindow(session, area ? sheetFrom(GetWindow(area, GW_CHILD)) : 0);
}

SYSTEM_FUNCTION(fnGetNextSheet) {
    Arguments arguments(session, count);
    ob_obinst* sheet = arguments.object();
    if (arguments.anyNull() || !calledObject(session)) return giveNull(session, class_window);
    const FN_CTLDATA* control = FN_CtlFromInst(session, sheet);
    const bool isSheet = control && calledFrame(session);
    // Goes one step down the stacking order. A script that activates sheets while it walks along
    // them changes that order under its feet.
    return giveWindow(session, isSheet ? sheetFrom(GetWindow(control->window, GW_HWNDNEXT)) : 0);
}

SYSTEM_FUNCTION(fnParentWindow) {
    if (!calledObject(session)) return giveNull(session, class_window);
    FN_CTLDATA* control = FN_CtlFromInst(session, calledObject(session));
    if (!control) return giveWindow(session, 0);
    HWND parent = GetParent(control->window);
    // The direct parent of a sheet is the MDI client, so the frame is one step further up.
    if (const WindowState* state = windowStateOf(control); state && state->kind == window_sheet)
        parent = GetParent(parent);
    return giveWindow(session, parent);
}
