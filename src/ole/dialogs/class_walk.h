// Which classes are registered, by what their objects can do: for the lists in "Insert Object" and for the class browser.
//
// A class counts when the file of its server is there. Classes without a name are left out.

#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "velmorandine/com.h"

namespace ole {

enum ClassKind : int32_t { control_classes = 1, insertable_classes = 2, programmable_classes = 3 };

}   // namespace ole

struct KZOLE_CLASSRECORD {
    uint32_t flags = 0;   // the receiver's own
    std::string classId, name;
    std::string
        server;   // as it is registered, with its arguments; empty for classes that are registered by their names alone
};

// Below 0 ends the walk.
using KZOLE_CLASSTAKER = std::function<int32_t(const KZOLE_CLASSRECORD&)>;

// Leaves out those classes. `found` gets the ids of the others; it may be null. The largest answer, or 0.
int32_t KZOLE_WalkClsidKeys(ole::ClassKind kind, std::span<const GUID> excluded, std::vector<GUID>* found,
                            const KZOLE_CLASSTAKER& take);
// Insertable classes that only the key of their name tells of. Answers don't count.
void KZOLE_WalkOle1Classes(std::span<const GUID> excluded, std::vector<GUID>* found, const KZOLE_CLASSTAKER& take);
