#include "window/controls/procedures.h"

#include "foundation/text/multibyte.h"
#include "platform/near.h"
#include "toolkit/window.h"
#include "window/control_data.h"

namespace {

const char* previousProcedure() {   // a property of the window
    static const char* const name = platform::quickName("Procedure before the window layer's");
    return name;
}

WNDPROC procedureFor(const FN_CTLDATA& control) {
    if (control.type() != class_user_object) return control.controlClass->procedure;
    switch (dataOf<UserObjectData>(control).type) {
    case UserObjectType::custom: return nullptr;
    case UserObjectType::external: return FN_UserExternalWnd;
    case UserObjectType::vbx: return FN_UserVBXWnd;
    }
    return nullptr;
}

void subclass(HWND window, WNDPROC procedure) {
    const intptr_t old = GetWindowLongA(window, GWL_WNDPROC);
    if (!procedure || !old || old == reinterpret_cast<intptr_t>(procedure)) return;
    if (SetPropA(window, previousProcedure(), nearAddress(reinterpret_cast<WNDPROC>(old))))
        SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(procedure));
}

}   // namespace

WNDPROC control_procedures::previous(HWND window) {
    return nearPointer<std::remove_pointer_t<WNDPROC>>(GetPropA(window, previousProcedure()));
}

void control_procedures::putBefore(FN_CTLDATA& control) {
    subclass(control.window, procedureFor(control));
    if (control.kind() != kind_drop_down) return;
    for (HWND child = GetWindow(control.window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        char name[16] = "";
        GetClassNameA(child, name, sizeof name);
        if (text::compareTextNoCase(name, "edit") == 0) subclass(child, FN_DropDownEditWnd);
        if (text::compareTextNoCase(name, "combolbox") == 0) subclass(child, FN_DropDownListWnd);
    }
}

void control_procedures::takeAway(FN_CTLDATA& control) {
    const WNDPROC own = previous(control.window);
    if (!own || control.type() == class_rich_text || control.type() == class_sheet_area ||
        control.type() == class_user_object)
        return;
    SetWindowLongA(control.window, GWL_WNDPROC, reinterpret_cast<intptr_t>(own));
    RemovePropA(control.window, previousProcedure());
}
