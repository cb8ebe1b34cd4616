// Fields of objects as built-in functions read and write them, beside the plain functions of instance_fields.h.

#pragma once

#include <string_view>
#include <vector>

#include "objmgr/session/session.h"

struct ob_obinst;

namespace sysfunc {

void setTextField(obThis* session, ob_obinst* instance, uint32_t field, std::string_view text);   // a copy
std::vector<ob_obinst*> objectsIn(obThis* session, ob_obinst* instance, uint32_t field);   // of an array; no nulls

}   // namespace sysfunc
