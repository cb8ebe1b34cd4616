#include "window/object_fields.h"

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/instances/instances.h"
#include "sysfunc/call.h"

inline namespace application {

FN_SYSCLASS systemClassOf(obThis* session, ob_obinst* instance) {
    OB_GROUP* group = nullptr;
    const ob_class_hndl type = ob_get_obinst_class_and_group(session, instance, &group);
    return static_cast<FN_SYSCLASS>(ob_get_ancestor_system_class(session, &group, type));
}

void setTextField(obThis* session, ob_obinst* instance, uint32_t field, std::string_view text) {
    char* copy = sysfunc::newText(session, text.size());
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

}   // namespace application
