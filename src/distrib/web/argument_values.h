// The texts of a web request as the values that a routine declares.

#pragma once

#include "distrib/web/argument_list.h"
#include "objmgr/classes/class_records.h"

struct obThis;

namespace web {

// Null without a text, and for a text that is no such value: the routine runs in any case. Numbers have the separators of the country.
// An array gets all values that came, as far as it has room, and a variable is the routine's own. The cell's data is the caller's.
void setArgument(obThis* session, const Argument* from, OB_GROUP* group, const OB_PROTO_ARG& declared,
                 OB_DATA_NODE* out);

}   // namespace web
