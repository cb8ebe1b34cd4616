// A control's events as events of a script's class.

#pragma once

#include <string>

#include "objmgr/session/session.h"
#include "platform/counted.h"
#include "velmorandine/automation.h"
#include "velmorandine/export.h"

// A member whose name means something else in the language, or to the object around the control, gets "OCX_" before it. The first
// function tells whether the compiler reserves a word, for what the second gives; both may be null.
KZ_API void KZROI_ConvertIfKeyWord(std::string* name, int32_t (*isReserved)(void* context, const char* word),
                                   void* (*context)());

namespace ole {

// The interface that the class calls for its events; null when it doesn't say.
platform::Counted<ITypeInfo> eventsOf(ITypeInfo* type);
// Declares the events of a registered class in the class with that handle (group and number). False when one can't be declared.
bool declareSourceEvents(obThis* session, uint32_t type, const char* classId);

}   // namespace ole
