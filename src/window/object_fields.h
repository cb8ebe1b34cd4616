// Reading and writing what the window layer needs of script objects, beside the plain functions of instance_fields.h.

#pragma once

#include <string_view>
#include <vector>

#include "objmgr/instances/instance_fields.h"
#include "window/system_classes.h"

inline namespace application {   // within the library

FN_SYSCLASS systemClassOf(obThis* session, ob_obinst* instance);   // the first one among its ancestors
void setTextField(obThis* session, ob_obinst* instance, uint32_t field, std::string_view text);   // a copy
std::vector<ob_obinst*> objectsIn(obThis* session, ob_obinst* instance, uint32_t field);   // of an array; no nulls

}   // namespace application
