// The few calls that do something else in the office than scripts expect. All functions run on its thread.

#pragma once

#include "members.h"
#include "velmorandine/automation.h"

namespace office {

// Does the call itself, and returns true, when it is one of these.
bool useCorrected(Office& office, const Target& object, DISPID member, Arguments arguments, Any* result);
// Whatever it is.
void putCorrected(Office& office, const Target& object, DISPID member, const VARIANT& value);

OUString addressOf(const OUString& path);   // of a file, as the system writes paths or as this machine does
Any open(Office& office, const Target& application, const OUString& path);

}   // namespace office
