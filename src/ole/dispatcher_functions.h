// Dispatchers for outside callers and for the window layer. A script's own belong to its objects (dispatcher.h).
//
// Each returns 0 or a status (status.h). A result of a member becomes that of the function that the session's script has called.

#pragma once

#include "objmgr/instances/instance.h"
#include "platform/types.h"
#include "velmorandine/automation.h"

class KZROIDISPATCHER;

KZ_API int32_t KZROI_DispatcherCreate(KZROIDISPATCHER** out);
KZ_API int32_t KZROI_DispatcherDestroy(KZROIDISPATCHER* dispatcher);   // null is none
// A new OleObject of the session for the dispatcher's object. Nobody holds it yet.
KZ_API int32_t KZROI_DispatcherCreateObInst(KZROIDISPATCHER* dispatcher, obThis* session, ob_obinst** out);
KZ_API int32_t KZROI_DispatcherAssign(KZROIDISPATCHER* dispatcher, KZROIDISPATCHER* source);   // drives the same object
KZ_API int32_t KZROI_DispatcherClear(KZROIDISPATCHER* dispatcher);

struct KZROI_CONNECTION {
    const char* className;   // either may be null
    const char* fileName;
};
KZ_API int32_t KZROI_DispatcherOpenNew(KZROIDISPATCHER* dispatcher, const char* className);
KZ_API int32_t KZROI_DispatcherOpen(KZROIDISPATCHER* dispatcher, const KZROI_CONNECTION* connection);

struct KZROI_PROPERTY_USE {
    obThis* session;
    OB_DATA_NODE* value;   // to set
    const char* name;
    uint16_t subscriptCount;
    const int32_t* subscripts;
};
KZ_API int32_t KZROI_DispatcherGetProperty(KZROIDISPATCHER* dispatcher, const KZROI_PROPERTY_USE* use);
KZ_API int32_t KZROI_DispatcherSetProperty(KZROIDISPATCHER* dispatcher, const KZROI_PROPERTY_USE* use);

struct KZROI_METHOD_USE {
    obThis* session;
    const char* name;
    ob_narray* arguments;
};
KZ_API int32_t KZROI_DispatcherCallMethod(KZROIDISPATCHER* dispatcher, const KZROI_METHOD_USE* use);

struct KZROI_MEMBER_LISTING {
    HWND window;
    int32_t isCombo;
    int32_t filter;   // 0 methods, 2 properties, 7 all with the variables, else all functions
};
// Fills a list box or a combo box with the members of the connected object.
KZ_API int32_t KZROI_DispatcherListBox(KZROIDISPATCHER* dispatcher, const KZROI_MEMBER_LISTING* listing);

// Fills a list box or a combo box with the names of all classes that are registered, and selects the first one.
KZ_API int32_t KZROI_DispatcherClassNameListBox(void* unused, HWND list, int32_t isCombo);
