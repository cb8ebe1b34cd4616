// Databases: the transaction, Retrieve and Update, SQL that is being sent, errors.

#include "database/database.h"

#include "class_fields.h"
#include "control/control.h"
#include "database/access.h"
#include "entries/entries.h"
#include "objmgr/values/references.h"
#include "text/text.h"

using namespace presentation;
using namespace sysfunc;

// ---- the transaction

PRESENTATION_FUNCTION(RS_SetTransObject, type_long) {
    ob_obinst* const transaction = call.object();
    if (transaction) setTransaction(*call, transaction);
    return giveDone(session, transaction != nullptr);
}
PRESENTATION_FUNCTION(RS_SetTrans, type_long) {   // its values alone
    ob_obinst* const transaction = call.object();
    if (!transaction) return giveDone(session, false);
    setLogin(*call, transaction);
    return giveDone(session, true);
}
PRESENTATION_FUNCTION(RS_GetTrans, type_long) {   // puts these values into the object
    ob_obinst* const transaction = call.object();
    return giveDone(session, transaction && giveLogin(*call, transaction));
}
PRESENTATION_FUNCTION(RS_ResetTransObject, type_long) {   // `sqlca` again
    setTransaction(*call, nullptr);
    return giveDone(session, true);
}

// ---- rows

PRESENTATION_FUNCTION(RS_Retrieve, type_long) {   // (arguments of the statement, which may be null)
    std::vector<OB_DATA_NODE*> arguments;
    while (call.hasMore()) arguments.push_back(call.cellWithText());
    return giveLong(session, retrieve(*call, arguments));
}
PRESENTATION_FUNCTION(RS_ReselectRow, type_long) {
    const uint32_t row = call.row();
    return giveLong(session, reselect(*call, row));
}
PRESENTATION_FUNCTION(RS_Update, type_long) {   // (take over what is typed, all is unchanged afterwards)
    const bool takesTyped = !call.hasMore() || call.flag();
    const bool resetsStates = !call.hasMore() || call.flag();
    return giveLong(session, takesTyped && acceptTextOfAll(*call) < 0 ? -1 : update(*call, resetsStates));
}
PRESENTATION_FUNCTION(RS_DBCancel, type_long) {   // from an event: no further row is retrieved
    databaseState(*call).isCancelled = true;
    return giveDone(session, true);
}

// ---- errors, and what is being sent

PRESENTATION_FUNCTION(RS_DBErrorCode, type_long) {
    return giveLong(session, databaseState(*call).code);
}
PRESENTATION_FUNCTION(RS_DBErrorMessage, type_string) {
    return giveText(session, databaseState(*call).message);
}

PRESENTATION_FUNCTION(RS_GetSQLSelect, type_string) {
    return giveText(session, selectOf(*call));
}
PRESENTATION_FUNCTION(RS_SetSQLSelect, type_long) {   // it must give as many columns as before
    const std::string_view text = call.text();
    if (!setAttribute(call->description, "retrieve.statement", text)) return giveDone(session, false);
    descriptionChanged(*call);
    return giveDone(session, true);
}

PRESENTATION_FUNCTION(RS_GetSQLPreview, type_string) {
    return giveText(session, databaseState(*call).sent.preview);
}
PRESENTATION_FUNCTION(RS_SetSQLPreview, type_long) {   // in SqlSending: this is sent instead
    const std::string text(call.text());
    if (!call->notification) return giveDone(session, false);
    DatabaseState& state = databaseState(*call);
    state.sent.preview = text;
    state.sent.isReplaced = true;
    return giveDone(session, true);
}
PRESENTATION_FUNCTION(RS_GetUpdateStatus, type_long) {   // (ref row, ref buffer): what SqlSending or DbError is about
    OT_REFPAK* const row = call.variable();
    OT_REFPAK* const buffer = call.variable();
    if (!row || !buffer) return giveDone(session, false);
    const DatabaseState& state = databaseState(*call);
    ot_assign_ref_long(session, row, static_cast<int32_t>(state.sent.row), 0);
    ot_assign_ref_enum(session, buffer, static_cast<uint16_t>(state.sent.buffer), 0, system_enumerations::DataBuffer);
    return giveDone(session, true);
}

// ---- of a transaction object

SYSTEM_FUNCTION(RS_SyntaxFromSQL) {   // (select, beginning of the text, ref what is wrong): "" after a failure
    Arguments arguments(session, count);
    const std::string select(arguments.text()), style(arguments.text());
    OT_REFPAK* const error = arguments.hasMore() ? arguments.variable() : nullptr;
    ob_obinst* const transaction = calledObject(session);
    if (arguments.anyNull() || !transaction) return giveNullText(session);
    std::string mistake;
    const std::string text = textFor(session, transaction, select, style, mistake);
    if (error) assignText(session, error, mistake);
    return giveText(session, text);
}
