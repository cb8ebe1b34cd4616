// Groups that nothing needs go with a collection, and those that are in use stay.

#include <gtest/gtest.h>

#include "../session_fixture.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"

using UnusedGroupsTest = ForBothKinds;
INSTANTIATE_TEST_SUITE_P(All, UnusedGroupsTest, both_kinds, nameOfKind);

// Three groups differ in one thing each: nothing needs the first, the second has a lock, the third
// has a living object. Only the first may go while the object lives.
TEST_P(UnusedGroupsTest, ACollectionDropsUnlockedGroupsWithoutObjects) {
    TestLibraries libraries;
    const std::string library = libraries.add("main.kzl");
    TestSession session({library});
    // Declares a group with one class of the same name and gives up the lock on it, so that a lock
    // can't be what keeps it. The check that no group is locked relies on this.
    auto declare = [&](const char* name) {
        const uint16_t id = ob_group_declare(session, library.c_str(), name, kind_user_object);
        int32_t notStored;
        ob_type_declare(session, groupOf(session, id), name, scope_group, slot_class, no_class, no_class, 0,
                        &notStored);
        ob_unlock_group(session, id);
        return id;
    };
    // A dropped group leaves its row in the table with a null reference, so the id can still be
    // asked about.
    auto isLoaded = [&](uint16_t id) { return session->groups[id].reference != nullptr; };
    const uint16_t unused = declare("unused"), locked = declare("locked"), used = declare("used");
    ASSERT_TRUE(isLoaded(unused) && isLoaded(locked) && isLoaded(used));
    EXPECT_FALSE(ob_is_any_group_locked(session));
    EXPECT_EQ(ob_lock_group(session, locked, 0), 1);
    EXPECT_EQ(ob_get_group_lock_count(session), 1);
    EXPECT_TRUE(ob_is_ancestor_locked(session, locked, 'R') == 0);   // its own lock doesn't count

    OB_GROUP* group = groupOf(session, used);
    OB_RUNTIME_CLASS* type = ob_get_runtime_class(session, group, ob_type_reference(session, group, "used"));
    ASSERT_NE(type, nullptr);
    // The class has no events, so creating and destroying its object must not look for any.
    type->add(class_no_constructor | class_no_destructor);
    ob_obinst* object = nullptr;
    ASSERT_EQ(OB_OBJECT_LOCAL::create(session, type, nullptr, &object), S_OK);
    {
        // Holds the object until the end of the block, across the first collection.
        HeldObject held(session, object);
        ob_set_runtime(session, 1);
        ob_run_garbage_collection(session, 1);
        EXPECT_FALSE(isLoaded(unused));
        EXPECT_TRUE(isLoaded(locked));
        EXPECT_TRUE(isLoaded(used));
    }
    // The holder is gone and the object with it, so nothing keeps the group any longer.
    ob_run_garbage_collection(session, 1);
    EXPECT_FALSE(isLoaded(used));
}
