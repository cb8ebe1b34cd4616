// Modules that enter their controls into the registry themselves, and take them out again.
//
// Such a module exports `DllRegisterServer` and `DllUnregisterServer`. One that exports `OLESelfRegister`, too, says that it is meant so;
// with others the person is asked.

#pragma once

#include <string>

#include "platform/types.h"

int32_t KZROI_SupportsSelfRegister(const char* file);

namespace ole {

// The person chooses modules until one could be registered. False when they gave up.
bool registerControl(HWND owner);
// `name` is what messages call it.
bool unregisterControl(HWND owner, const std::string& name, const std::string& module);

}   // namespace ole
