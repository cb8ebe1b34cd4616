#include "objmgr/handlers/object_fields.h"

#include "objmgr/classes/array_records.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"

namespace sysfunc {

void setTextField(obThis* session, ob_obinst* instance, uint32_t field, std::string_view text) {
    char* copy = newText(session, text.size());
    text.copy(copy, text.size());
    ob_set_ptr_field(session, instance, field, copy);
}

std::vector<ob_obinst*> objectsIn(obThis* session, ob_obinst* instance, uint32_t field) {
    std::vector<ob_obinst*> objects;
    uint32_t count = 0;
    if (ob_narray* items = ob_get_array_field(session, instance, field, &count))
        for (uint32_t i = 0; i < count; ++i)
            if (const OB_DATA_NODE* cell = items->cellAt(i); cell->instance) objects.push_back(cell->instance);
    return objects;
}

}   // namespace sysfunc
