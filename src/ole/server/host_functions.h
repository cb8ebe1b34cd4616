// For hosts that run a session themselves and speak automation: calling scripts with its values, and what a host sets up.
//
// The caller is on the session's thread.

#pragma once

#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

// `arguments` is an array of VARIANTs, each of which gets back what the function has made of it; without a count it isn't looked at.
// DISP_E_EXCEPTION when the call fails.
KZ_API HRESULT KZOLE_InvokeKZFunction(obThis* session, ob_obinst* instance, int32_t unused, int32_t isEvent,
                                      const char16_t* name, int32_t count, VARIANT* arguments, VARIANT* result);
KZ_API int32_t KZOLE_InvokeKZTimer(obThis* session, ob_obinst* window, int32_t unused, int32_t interval);   // 1, or -1
KZ_API int32_t KZOLE_ObGlobalRefInLib(obThis* session, const char* name, const char* const* libraries,
                                      int32_t count);   // 1 when one has an application of that name

// Fields of a context object: what the host says of itself.
KZ_API int32_t KZOLE_InitContextInfo(obThis* session, int32_t unused, ob_obinst** instance, int32_t number,
                                     uint32_t host);
KZ_API HRESULT KZOLE_InitContextKeyword(obThis* session, void*, void*, void*);   // E_FAIL, as the next one
KZ_API HRESULT KZOLE_InitContextInet(obThis* session, void*, void*, void*);

// The session's error hook. With `isSet` it becomes the value, and the result is 0.
KZ_API uint64_t KZOLE_AccessErrCallBack(obThis* session, uint64_t value, int32_t isSet);
KZ_API int32_t KZOLE_SetSecureMode(obThis* session, int32_t on);   // -97 when it is on now
// A new OleObject for the object. Nobody holds it yet.
KZ_API HRESULT KZOLE_CreateHostObject(obThis* session, ob_obinst** out, IDispatch* object);
