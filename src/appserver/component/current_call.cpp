/*
 * Tells the stream of the running component call that rows are coming, if the declared result
 * descends from ResultSets. The flag is set before the type is checked, so other types aren't
 * examined again either.
 */
#include "appserver/component/current_call.h"

#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/groups/groups.h"

HRESULT obCorvResultsetNotify(obThis* session) {
    ComponentCall& call = partOf<ComponentCall>(session);
    if (call.resultSetNotified) return S_OK;
    if (!call.result) return E_FAIL;
    call.resultSetNotified = 1;
    OB_GROUP* group = groupOf(session, call.result->group);
    // Without a group, the type is compared as it stands.
    const ob_class_hndl type =
        group ? ob_get_ancestor_system_class(session, &group, call.result->type) : call.result->type;
    if (type == system_classes::ResultSets::class_code)
        call.result->stream->operations->notifyResultSet(call.result->stream, 0);
    return S_OK;
}
