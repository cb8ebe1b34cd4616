// A script has changed a field of a system object: who has to hear of it?
//
// Connections to databases follow, and so do controls, windows and menus (controls/updates.h), as long as there is an application
// object. A control without a window, as on a page that nobody has opened, is made of its fields later. So only fields of others follow.

#include "database/connection.h"
#include "database/embedded/transactions.h"
#include "database/pipeline/pipeline.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/upper_layers.h"
#include "sessions/runtime_data.h"
#include "window/active_objects.h"
#include "window/controls/updates.h"
#include "window/object_fields.h"
#include "window/presentations/graphs.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/option_groups.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

// What counts for the connection from now on. Without one the transaction's status tells.
void transactionChanged(obThis* session, ob_obinst* transaction, uint32_t field) {
    using namespace embedded_sql;
    if (field == field_auto_commit) {
        const bool commits = ob_get_int_field(session, transaction, field_auto_commit) != 0;
        if (commits && KZROI_TxnServerWhich() && KZROI_TxnServerIsInTxn())
            ob_set_int_field(session, transaction, field_auto_commit, 0);   // the server's transaction decides
        else if (RTDB_TRANS_ENTRY* entry = rtdb_transaction_resolve(session, transaction, 1))
            rtdb_reset_autocommit(session, entry, commits);
    } else if (field == field_db_parm) {
        const auto* text = static_cast<const char*>(ob_get_ptr_field(session, transaction, field_db_parm));
        if (RTDB_TRANS_ENTRY* entry = rtdb_transaction_resolve(session, transaction, 1))
            DBI_NewDBParm(blockOf(entry), text);
    }
}

void applicationChanged(obThis* session, ob_obinst* application, uint32_t field) {
    FN_RUNTIME_DATA& data = *session->window_data;
    if (application != data.application) return;
    if (field == Application::LinkTimeout) data.ddeTimeout = ob_get_int_field(session, application, field) * 1000;
    if (field > Application::SheetToolbarTitle) return;
    for (HWND frame : FN_WndListByType(session, window_frame)) {
        const WindowState* state = windowStateOf(frame);
        if (!state || !state->toolbars) continue;
        if (field == Application::ToolbarTexts)
            FN_ToolBarShowText(state->toolbars, ob_get_int_field(session, application, field));
        else if (field == Application::ToolbarTips)
            FN_ToolBarShowTips(state->toolbars, ob_get_int_field(session, application, field));
        else if (field == Application::FrameToolbarTitle || field == Application::SheetToolbarTitle)
            FN_ToolBarSetTitles(state->toolbars,
                                static_cast<const char*>(ob_get_ptr_field(session, application, field)),
                                field == Application::FrameToolbarTitle);
    }
}

}   // namespace

int32_t FN_FieldUpdate(obThis* session, ob_obinst* instance, int32_t index, int32_t) {
    const FN_RUNTIME_DATA* data = session->window_data;
    if (!data || !instance) return 1;
    const auto field = static_cast<uint32_t>(index);
    return withinMemory(session, 1, [&] {
        const FN_SYSCLASS type = systemClassOf(session, instance);
        const bool isShown = type != class_transaction && type != class_pipeline;
        if (isShown && !data->isActive) return 1;
        switch (type) {
        case class_application: applicationChanged(session, instance, field); break;
        case class_transaction: transactionChanged(session, instance, field); break;
        case class_pipeline:
            if (field == Pipeline::DefinitionName) FN_PipelineLoad(session, instance);
            break;
        case class_menu:
        case class_sub_menu: updates::menuChanged(session, instance, field); break;
        case class_graph_attributes:
        case class_graph_axis: FN_GraphPartUpdate(session, instance); break;
        default:
            if (FN_CTLDATA* control = FN_CtlFromInst(session, instance))
                updates::controlChanged(session, control, field);
            else if (type == class_option_button && field == OptionButton::Checked &&
                     ob_get_int_field(session, instance, field))
                option_groups::chooseWithoutWindow(session, instance);
        }
        return 1;
    });
}

// Only lists and text areas care for the items of their fields.
int32_t FN_FieldItemUpdate(obThis* session, ob_obinst* instance, int32_t field, int32_t) {
    const FN_RUNTIME_DATA* data = session->window_data;
    FN_CTLDATA* control = data && data->isActive ? FN_CtlFromInst(session, instance) : nullptr;
    if (!control) return 1;
    if (control->type() == class_text_list || control->type() == class_picture_list ||
        control->type() == class_text_area)
        return FN_FieldUpdate(session, instance, field, 0);
    return 1;
}
