#include "ole/server/object_control.h"

#include "engine/embedded_sql.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/system_events.h"
#include "objmgr/values/values.h"
#include "ole/script_objects.h"
#include "velmorandine/inspection.h"

int16_t ole::fireComponentEvent(native::Subject& object, const char* token) {
    obThis* session = object.session();
    const int32_t number = FN_SysEvtSrch(token);
    if (number < 0 || !object.instance()) return 0;
    const ob_vtable_id row = ob_get_event_id_from_token(session, ob_get_obinst_class_hndl(session, object.instance()),
                                                        static_cast<uint16_t>(number));
    if (row == ob_vtable_id::none) return 0;
    int16_t answer = 0;
    const native::ScriptError error = native::withScripts(session, [&] {
        OB_DATA_NODE result = null_any;
        if (object.instance()->invokeStatic(nullptr, row, 0, nullptr, &result) >= 0 && !result.isNull())
            answer = result.integer;
        ot_free_out_node(session, &result);
    });
    if (error.hasHappened) tellError(error);
    return error.hasHappened ? int16_t{0} : answer;
}

void ole::endTransactionsOf(native::Subject& object) {
    if (!object.session()) return;
    const native::CurrentSession current(object.session());
    onNearStack([&] { rtdb_close_all_transactions(object.session()); });
}
