// What kind of object a script deals with, as an item of the enumeration ObjectType.

#include "sysfunc/object_kinds.h"

#include <iterator>

#include "class_fields.h"
#include "object_kind_table.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"

using namespace sysfunc;

namespace {

constexpr uint16_t object_type_enumeration = system_enumerations::ObjectType;
constexpr int32_t unknown_kind = 3;

}   // namespace

int32_t FN_SysClassToObjectEnum(ob_class_hndl type, int32_t* isUnknown) {
    const uint32_t row = static_cast<uint32_t>(type) - first_class;
    const int32_t kind = row < std::size(object_kinds) ? object_kinds[row] : 0;
    *isUnknown = !kind;
    return kind ? kind : unknown_kind;
}

SYSTEM_FUNCTION(fnTypeOf) {
    int32_t isUnknown = 1, kind = unknown_kind;
    if (ob_obinst* instance = calledObject(session)) {
        OB_GROUP* group = nullptr;
        const ob_class_hndl type = ob_get_obinst_class_and_group(session, instance, &group);
        kind = FN_SysClassToObjectEnum(ob_get_ancestor_system_class(session, &group, type), &isUnknown);
    }
    return giveItem(session, kind, object_type_enumeration, isUnknown);
}
