// What kind of object a script deals with, as an item of the enumeration ObjectType.

#include "sysfunc/object_kinds.h"

#include <iterator>

#include "objmgr/classes/ancestry.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"

using namespace sysfunc;

namespace {

constexpr uint16_t object_type_enumeration = 16443, first_class = 16478;
constexpr int32_t unknown_kind = 3;

// By class, from the first one. 0 for classes without a kind.
// clang-format off
constexpr uint8_t kinds[] = {
    79, 33, 100, 58, 35, 136, 19, 20, 37, 129, 1, 36, 51, 29, 49, 50,  // 16478
    17, 16, 135, 123, 24, 25, 30, 32, 56, 52, 68, 69, 70, 78, 61, 62,  // 16494
    63, 64, 18, 74, 99, 3, 6, 23, 0, 21, 22, 34, 38, 39, 40, 41,  // 16510
    45, 46, 77, 48, 47, 53, 54, 55, 57, 72, 65, 67, 66, 59, 60, 85,  // 16526
    86, 90, 91, 95, 98, 102, 127, 126, 132, 133, 134, 26, 75, 76, 0, 0,  // 16542
    0, 0, 73, 5, 92, 128, 4, 101, 15, 9, 8, 7, 125, 87, 81, 80,  // 16558
    83, 0, 82, 84, 118, 120, 116, 117, 119, 115, 121, 114, 113, 104, 108, 107,  // 16574
    112, 110, 111, 122, 106, 105, 109, 0, 0, 0, 0, 0, 0, 131, 2, 28,  // 16590
    94, 27, 130, 43, 93, 11, 42, 10, 124, 31, 103, 13, 14, 0, 71, 44,  // 16606
    97, 96, 0, 12,  // 16622
};
// clang-format on

}   // namespace

int32_t FN_SysClassToObjectEnum(ob_class_hndl type, int32_t* isUnknown) {
    const uint32_t row = static_cast<uint32_t>(type) - first_class;
    const int32_t kind = row < std::size(kinds) ? kinds[row] : 0;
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
