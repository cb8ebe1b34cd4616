// Methods of outside objects, for which OleObjects of scripts stand. The layer that calls them is above (ole/object_functions.cpp).

#pragma once

#include <span>

#include "objmgr/session/session.h"

// What a script calls: a function of its OleObject with the method's name, the number of arguments, and a list of them.
KZ_API int32_t KZROI_Invoke_Method(obThis* session, int32_t count);

namespace upper_layers {

// The same for the present object, with the arguments as they lie. None of them is a reference, an array or an object. What the
// method gives is the result of the call in progress; 0 after an error.
int32_t invokeMethod(obThis* session, const char* name, std::span<OB_DATA_NODE* const> arguments);

}   // namespace upper_layers
