// A window that a painter tool shows while it is being made: a sheet of the tool, in the place of the one that the person draws on.

#include "database/embedded/transactions.h"
#include "foundation/process/attach.h"
#include "objmgr/classes/variables.h"
#include "objmgr/instances/instances.h"
#include "platform/within_memory.h"
#include "sessions/runtime_data.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/menus/menu_items.h"
#include "window/runtime.h"
#include "window/window_layer.h"
#include "window/windows/opening.h"

namespace {

constexpr int32_t descriptor_word = 4;   // the second extra word of the window

RECT placeOf(HWND reference, HWND area) {
    if (IsZoomed(reference) || IsIconic(reference)) SendMessageA(area, WM_MDIRESTORE, reference, 0);
    const RECT place = platform::windowPlace(reference);
    POINT corners[] = {{place.left, place.top}, {place.right, place.bottom}};
    MapWindowPoints(0, area, corners, 2);
    return {corners[0].x, corners[0].y, corners[1].x, corners[1].y};
}

int32_t preview(obThis* session, const FN_FORM& form) {
    FN_RUNTIME_DATA& data = *session->window_data;
    data.activeWindow = form.activeWindow;
    data.sheetArea = form.sheetArea;
    window_layer::prepareForWindows(session);
    ob_obinst* object = ob_create_obinst(session, form.type);
    if (!object) return 0;
    WindowCreation creation{.session = session, .control = std::make_unique<FN_CTLDATA>()};
    FN_CTLDATA* control = creation.control.get();
    FN_CtlDescInit(session, object, class_window, control);
    control->style &= WS_HSCROLL | WS_VSCROLL;
    const RECT place = placeOf(form.reference, form.sheetArea);
    creation.callbackValue = static_cast<intptr_t>(form.reference);
    creation.callback = form.callback;
    creation.menu = FN_MenuBarBuild(session, FN_FieldGetObjectOrName(session, object));
    if (const uint32_t* transaction = ob_get_global_var_data(session, "sqlca"); transaction && *transaction)
        rtdb_set_transaction(session, nearPointer<ob_obinst>(*transaction), form.transaction, 0);
    const MDICREATESTRUCTA wish{.className = "FNWND380",
                                .title = control->text ? control->text : "",
                                .owner = process::libraryModule(),
                                .x = place.left,
                                .y = place.top,
                                .width = place.width(),
                                .height = place.height(),
                                .style = control->style | WS_CLIPCHILDREN,
                                .value = reinterpret_cast<intptr_t>(&creation)};
    const auto window =
        static_cast<HWND>(SendMessageA(form.sheetArea, WM_MDICREATE, 0, reinterpret_cast<intptr_t>(&wish)));
    FN_CTLDATA* entered = FN_ActObjFindHwnd(session, window);
    if (!entered) {
        abandon(creation);
        return 0;
    }
    SetWindowLongA(window, descriptor_word, nearAddress(entered));
    return 1;
}

}   // namespace

int32_t FN_RunForm(obThis* session, const FN_FORM* form) {
    return withinMemory(0, [&] { return preview(session, *form); });
}
