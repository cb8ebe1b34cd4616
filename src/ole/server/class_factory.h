// The library as a module with classes: "Velmorandine.Application" (server_session.h), and every class of scripts that is registered
// (class_description.h).

#pragma once

#include "velmorandine/automation.h"

KZ_API HRESULT DllGetClassObject(const GUID& classId, const GUID& id, void** out);
KZ_API HRESULT DllCanUnloadNow();   // S_FALSE while anything of it is in use
