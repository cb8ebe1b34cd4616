#include "window/controls/procedures.h"

#include <algorithm>

#include "foundation/text/multibyte.h"
#include "platform/near.h"
#include "toolkit/window.h"
#include "window/control_data.h"

namespace {

const char* previousProcedure() {   // a property of the window
    static const char* const name = platform::quickName("Procedure before the window layer's");
    return name;
}

struct Row {
    FN_SYSCLASS type;
    WNDPROC procedure;
};
constexpr Row table[] = {
    {class_rowscape, FN_RowscapeWnd},
    {class_data_store, FN_DataStoreWnd},
    {class_picture_box, FN_PictureWnd},
    {class_label, FN_StaticTextWnd},
    {class_check_button, FN_CheckBoxWnd},
    {class_push_button, FN_CommandButtonWnd},
    {class_drop_down_list, FN_DropDownMainWnd},
    {class_picture_drop_down_list, FN_DropDownMainWnd},
    {class_graph, FN_GraphWnd},
    {class_group_frame, FN_GroupBoxWnd},
    {class_horizontal_progress_bar, FN_ProgressBarWnd},
    {class_horizontal_scroll_bar, FN_HScrollBarWnd},
    {class_horizontal_track_bar, FN_HTrackBarWnd},
    {class_text_list, FN_ListBoxWnd},
    {class_picture_list, FN_ListBoxWnd},
    {class_list_view, FN_ListViewWnd},
    {class_sheet_area, FN_MDIClientWnd},
    {class_text_area, FN_MultiLineEditWnd},
    {class_option_button, FN_RadioButtonWnd},
    {class_rich_text, FN_RichTextEditWnd},
    {class_text_field, FN_SingleLineEditWnd},
    {class_link_label, FN_StaticTextWnd},
    {class_tab_control, FN_TabControlWnd},
    {class_tree_view, FN_TreeViewWnd},
    {class_vertical_progress_bar, FN_ProgressBarWnd},
    {class_vertical_scroll_bar, FN_VScrollBarWnd},
    {class_vertical_track_bar, FN_VTrackBarWnd},
    {class_masked_field, FN_EditMaskWnd},
    {class_picture_button, FN_CommandButtonWnd},
    {class_link_picture, FN_PictureWnd},
};

WNDPROC procedureFor(const FN_CTLDATA& control) {
    if (control.type != class_user_object) return control_procedures::ofClass(control.type);
    switch (static_cast<const UserObjectData&>(*control.data).type) {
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

WNDPROC control_procedures::ofClass(FN_SYSCLASS type) {
    const auto* row = std::ranges::find(table, type, &Row::type);
    return row == std::end(table) ? nullptr : row->procedure;
}

WNDPROC control_procedures::previous(HWND window) {
    return nearPointer<std::remove_pointer_t<WNDPROC>>(GetPropA(window, previousProcedure()));
}

void control_procedures::putBefore(FN_CTLDATA& control) {
    subclass(control.window, procedureFor(control));
    if (control.type != class_drop_down_list && control.type != class_picture_drop_down_list) return;
    for (HWND child = GetWindow(control.window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        char name[16] = "";
        GetClassNameA(child, name, sizeof name);
        if (text::compareTextNoCase(name, "edit") == 0) subclass(child, FN_DropDownEditWnd);
        if (text::compareTextNoCase(name, "combolbox") == 0) subclass(child, FN_DropDownListWnd);
    }
}

void control_procedures::takeAway(FN_CTLDATA& control) {
    const WNDPROC own = previous(control.window);
    if (!own || control.type == class_rich_text || control.type == class_sheet_area ||
        control.type == class_user_object)
        return;
    SetWindowLongA(control.window, GWL_WNDPROC, reinterpret_cast<intptr_t>(own));
    RemovePropA(control.window, previousProcedure());
}
