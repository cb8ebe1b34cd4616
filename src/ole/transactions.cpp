// What a component server (COM+) would add to objects of other modules: transactions that a script controls itself, and objects made in the
// server's context. This machine has no such server, so an `OleTransaction` never gets a context, and what a script may have written into
// its field is none.

#include "class_fields.h"
#include "objmgr/handlers/same_function.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "ole/dispatcher.h"
#include "ole/dispatcher_functions.h"

using namespace sysfunc;

SYSTEM_FUNCTION(KZROI_ClientTxnCommit) {
    return calledObject(session) ? giveInteger(session, -1) : 0;
}
SAME_FUNCTION(KZROI_ClientTxnAbort, KZROI_ClientTxnCommit);

HRESULT upper_layers::createOutsideObject(obThis* session, const char* className, ob_obinst** out) {
    *out = nullptr;
    ob_obinst* made = nullptr;
    ob_instantiate_system_object(session, system_classes::OleObject::class_code, &made);
    if (!made) return E_OUTOFMEMORY;
    HeldObject object(session, made);   // ends here when it isn't connected
    if (KZROI_DispatcherOpenNew(ole::dispatcherOf(session, made), className)) return E_FAIL;
    object.letGo();
    *out = made;
    return S_OK;
}
