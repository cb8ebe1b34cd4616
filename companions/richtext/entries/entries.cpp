#include "entries/entries.h"

#include "objmgr/instances/instance_fields.h"
#include "printing/shared_rows.h"

namespace richtext {

Held calledEditor(obThis* session) {
    ob_obinst* instance = sysfunc::calledObject(session);
    if (!instance) return {};
    const auto object = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(ob_get_underlying_object(session, instance)));
    if (object && makeLetterOf(object))
        if (Held found = editors::find(object)) return found;        // its row has just been shown
    const uint16_t type = ob_get_field_type(session, instance, 0);   // a control has its window there
    if (type != type_long && type != type_unsignedlong) return {};
    Held found = editors::find(ob_get_ulong_field(session, instance, 0));
    if (found) followRow(*found);
    return found;
}

int32_t giveFailure(obThis* session, uint16_t type) {
    if (type == type_integer) return sysfunc::giveInteger(session, -1);
    return type == type_long ? sysfunc::giveLong(session, -1) : sysfunc::giveNull(session, type);
}

}   // namespace richtext
