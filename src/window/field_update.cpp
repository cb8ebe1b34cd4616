// What follows when a script has changed a field of a system object.
//
// A control is brought in line with its field. As long as there are no windows, only the application object and connections
// to databases have fields that somebody must hear of.

#include "database/connection.h"
#include "database/embedded/transactions.h"
#include "database/pipeline/pipeline.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "sessions/runtime_data.h"
#include "window/object_fields.h"

namespace {

constexpr int32_t link_timeout_field = 9;      // of the application, in seconds
constexpr int32_t definition_name_field = 3;   // of a pipeline

// What counts for the connection from now on. Without one the transaction's status tells.
void updateTransaction(obThis* session, ob_obinst* transaction, int32_t field) {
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

}   // namespace

int32_t FN_FieldUpdate(obThis* session, ob_obinst* instance, int32_t field, int32_t) {
    FN_RUNTIME_DATA* data = session->window_data;
    if (data && data->isActive && instance && instance == data->application && field == link_timeout_field)
        data->ddeTimeout = ob_get_int_field(session, instance, link_timeout_field) * 1000;
    if (!data || !instance) return 1;
    const FN_SYSCLASS type = systemClassOf(session, instance);
    if (type == class_transaction) updateTransaction(session, instance, field);
    if (type == class_pipeline && field == definition_name_field) FN_PipelineLoad(session, instance);
    return 1;
}

int32_t FN_FieldItemUpdate(obThis*, ob_obinst*, int32_t, int32_t) {
    return 1;
}
