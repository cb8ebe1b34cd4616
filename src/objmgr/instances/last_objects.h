// The end of all objects of a run or a group.
//
// Destructors are scripts: one that ends may make others, of classes in any group. So the lists are gone through again until
// no object is left, and only then may groups go. What is made over and over ends without its destructor: in the last round, or as soon
// as there are ever more of them.
//
// A destructor may still use what others have: what an object has for itself, such as a structure, ends with it, and what shared and global
// variables have ends in the reverse order of their declaration, when nothing else is left that needs it.

#pragma once

#include <algorithm>
#include <optional>

#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"

inline namespace instances {

inline constexpr ob_vtable_id destructor_row{1};   // in the table of every class

// While it lives, no destructor runs on this thread.
class WithoutDestructors {
public:
    WithoutDestructors();
    ~WithoutDestructors();
    WithoutDestructors& operator=(WithoutDestructors&&) = delete;
};

void endVariables(obThis* session);   // at the end of a run: the objects in them, and all that only these have

struct AnyObject {
    bool operator()(ob_obinst*) const { return true; }
};

// Those of the groups for which hasSome(slot) is true, and of them those for which isMeant(object) is.
template <class HasSome, class IsMeant = AnyObject>
void endObjects(obThis* session, HasSome hasSome, IsMeant isMeant = {}) {
    constexpr int32_t most_rounds = 20;
    constexpr int64_t most_growth = 100, few = 1000;
    const auto countObjects = [&] {
        int64_t count = 0;
        for (uint32_t id = 0; id < session->group_count; ++id)
            if (hasSome(session->groups[id])) count += session->groups[id].liveInstances;
        return count;
    };
    freeSpares(session);
    const int64_t most = most_growth * (countObjects() + few);
    bool haveEnded = true, areOwnLeft = false;   // structures and the like, without what had them
    for (int32_t round = 1; (haveEnded || !areOwnLeft) && round <= most_rounds; ++round) {
        std::optional<WithoutDestructors> last;
        if (round == most_rounds || countObjects() > most) last.emplace();
        areOwnLeft = !haveEnded || last;
        haveEnded = false;
        for (uint32_t id = session->group_count; id-- > 0;) {
            if (!hasSome(session->groups[id])) continue;
            // Each object that goes may take others with it, so the table and the list are looked at anew every time. Those that
            // are added at the list's end have to wait for the next round.
            const uint32_t count = session->groups[id].instances.count;
            for (uint32_t i = 0;
                 session->groups[id].liveInstances && i < std::min(count, session->groups[id].instances.count); ++i) {
                ob_obinst* object = session->groups[id].instanceAt(i);
                if (!object || !isMeant(object)) continue;
                if (!areOwnLeft && ob_is_rtinst_autoinstantiate(session, object)) continue;
                object->destroy(1, 1);   // nobody can free it later, should its destructor fail
                haveEnded = true;
            }
        }
    }
    freeSpares(session);
}

}   // namespace instances
