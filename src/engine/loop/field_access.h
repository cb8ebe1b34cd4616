// The fields that instructions of translated code get to by themselves (instructions.h).

#pragma once

#include "engine/loop/instructions.h"
#include "objmgr/instances/local_instance.h"

namespace interpreter {

// The field of the object in `b`, or of the present one. Null without an object, and until an access has gone the long way,
// which finds out where the field lies.
inline OB_DATA_NODE* fieldOf(OB_DATA_NODE* registers, const Instruction& access) {
    const uint32_t index = access.record<const AccessSite>().knownIndex();
    const bool isOwn = access.b == no_register;
    if (!isOwn && registers[access.b].isNull()) return nullptr;
    OB_OBJECT* object = baseOf(isOwn ? frames::headOf(registers).instance : registers[access.b].instance);
    return object && index < object->cellCount ? object->cells + index : nullptr;
}

}   // namespace interpreter
