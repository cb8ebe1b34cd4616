#include "database/pipeline/error_control.h"
#include "sessions/runtime_data.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/creation.h"
#include "window/presentations/presentations.h"

using namespace pipeline;

std::optional<ErrorControl> pipeline::errorControlOf(obThis* session, ob_obinst* object) {
    const FN_CTLDATA* control = object && session->window_data ? FN_CtlFromInst(session, object) : nullptr;
    if (!control || (control->type() != class_rowscape && control->type() != class_data_store)) return std::nullopt;
    const bool isDataStore = control->type() == class_data_store;
    const HWND parent = control->window ? GetParent(control->window) : GetDesktopWindow();
    const uint32_t style = isDataStore ? control->style & ~WS_CHILD : control->style;
    return ErrorControl{control->window, {session->window_data->executable, parent, style, isDataStore}};
}

// The grid gets the place, the number and the focus of the old window, which goes.
void pipeline::putInPlace(obThis* session, ob_obinst* object, HWND grid, uint32_t presentation) {
    const FN_CTLDATA* control = FN_CtlFromInst(session, object);
    if (!control || control->window == grid) return;
    const HWND old = control->window;
    const bool isDataStore = control->type() == class_data_store;
    RECT place = {};
    if (old) GetWindowRect(old, &place);
    POINT corner = {place.left, place.top};
    if (!isDataStore) ScreenToClient(GetParent(grid), &corner);
    const intptr_t id = old ? GetWindowLongA(old, GWL_ID) : 0;
    const bool isSeen = old && GetWindowLongA(old, GWL_STYLE) & WS_VISIBLE;
    FN_MdiSheetsReplaceObj(session, old, grid);
    FN_RowscapeChange(session, object, grid, presentation);
    SetWindowLongA(grid, GWL_ID, id);
    SetWindowPos(grid, 0, corner.x, corner.y, place.right - place.left, place.bottom - place.top,
                 SWP_NOZORDER | SWP_FRAMECHANGED | (isSeen ? 0 : SWP_HIDEWINDOW));
}
