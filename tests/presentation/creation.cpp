// DataStores for these tests, while the run time can't make them itself.

#include "fixture.h"
#include "foundation/export.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "sysfunc/call.h"

using namespace sysfunc;

extern "C" __attribute__((visibility("default"), weak)) int32_t fnDataStoreCreate(obThis* session, int32_t) {
    return giveInteger(session, 1);
}

extern "C" __attribute__((visibility("default"), weak)) int32_t fnDataStoreDestroy(obThis* session, int32_t) {
    void* const object = ob_get_underlying_object(session, calledObject(session));
    engineEntry<void(uint32_t)>("DS_Destroy")(nearAddress(object));
    return giveInteger(session, 1);
}

extern "C" __attribute__((visibility("default"), weak)) int32_t fnrsCreate(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* syntax = arguments.textOrNull();
    char error[256] = "";
    const uint32_t object =
        engineEntry<uint32_t(const char*, char*, obThis*, uint32_t)>("rsCompile")(syntax, error, session, 0);
    EXPECT_STREQ(error, "");
    ob_obinst* store = calledObject(session);
    ob_set_underlying_object(session, store, nearPointer<void>(object));
    ob_obinst* parts = nullptr;
    if (ob_instantiate_child_object(session, store, 16517, 2, &parts))
        ob_set_ulong_field(
            session, parts, 1,
            engineEntry<uint32_t(HWND, ob_obinst*, obThis*)>("rsCreateObjectStorage")(0, store, session));
    return giveInteger(session, object ? 1 : -1);
}
