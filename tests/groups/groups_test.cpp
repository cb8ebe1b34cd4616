// Groups that are made, stored, loaded, shared and changed.

#include <cstring>
#include <optional>
#include <thread>
#include <utility>

#include "../session_fixture.h"
#include "engine/calls/outside_functions.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"
#include "platform/near_stack.h"
#include "sessions/runtime_data.h"
#include "sessions/startup.h"
#include "window/runtime.h"

namespace {

using Names = std::vector<std::string>;

class GroupsTest : public ForBothKinds {
protected:
    static void openSystemClasses(obThis* session) {
        ASSERT_TRUE(ob_open_typedef_group(session, system_library, typedef_entry, 0));
    }

    // Stores a class with the shared variables `total`, a long, and `title`, a text.
    static uint16_t store(obThis* session, const std::string& library, const char* name,
                          ob_class_hndl kind = kind_window) {
        OB_GROUP* group = groupOf(session, ob_group_declare(session, library.c_str(), name, kind));
        if (!group) return no_group;
        const ob_group_class_id type = ob_class_declare(session, group->id, name, kind, no_class);
        EXPECT_NE(type.handle, no_class);
        ob_add_glbsym_class(session, group, name, global_declaration, 0, group->id, type.handle, kind);
        int32_t status = 0;
        const uint16_t total = ob_global_var_declare(
            session, group, "total", ot_default_node_flags(session, {0, type_long}), 0, type_long, &status);
        ob_global_set_var(session, group, total, 42);
        ob_global_var_declare(session, group, "title", ot_default_node_flags(session, {0, type_string}), 0, type_string,
                              &status);
        OB_DATA_NODE& title = session->groups[group->id].sharedVariables->lookup->entries[1].cell;
        title.set(0, pointer_flags, type_string);
        title.text = ob_dup_string(session, "Main");
        EXPECT_TRUE(ob_group_save(session, group->id, library.c_str(), "for a test"));
        return group->id;
    }

    static OB_DATA_NODE* variable(obThis* session, OB_GROUP* group, uint16_t index) {
        return ob_shared_lv(session, group, index);
    }

    static std::string bytesOf(obThis* session, const std::string& library, const char* entry) {
        if (ob_open_lib_for_read(session, library.c_str())) return "";
        std::string bytes;
        if (!ob_open_entry_for_read(session, entry))
            bytes.assign(reinterpret_cast<char*>(session->read_buffer), session->read_length);
        ob_close_entry(session);
        ob_close_lib(session);
        return bytes;
    }
    static void putBytes(obThis* session, const std::string& library, const char* entry, const std::string& bytes) {
        ASSERT_EQ(ob_open_lib_for_write(session, library.c_str()), status_done);
        ASSERT_EQ(ob_open_entry_for_write(session, entry, nullptr), status_done);
        ASSERT_EQ(ob_write(session, bytes.data(), static_cast<uint32_t>(bytes.size())), status_done);
        ob_close_entry(session);
        ob_close_lib(session);
    }

    TestLibraries libraries_;
    std::string a_ = libraries_.add("a.kzl"), b_ = libraries_.add("b.kzl");
};

INSTANTIATE_TEST_SUITE_P(All, GroupsTest, both_kinds, nameOfKind);

TEST_P(GroupsTest, SessionsShareAGroupButNotItsVariables) {
    {
        TestSession maker({a_, b_});
        openSystemClasses(maker);
        store(maker, a_, "w_main");
        EXPECT_EQ(bytesOf(maker, a_, "w_main.win").substr(0, 4), std::string("\xA6\x00\x03\x00", 4));
    }
    TestSession one({a_, b_}), two({a_, b_}), reversed({b_, a_});
    for (obThis* session : {one.operator obThis*(), two.operator obThis*(), reversed.operator obThis*()})
        openSystemClasses(session);
    const auto load = [&](obThis* session) {
        return groupOf(session, ob_group_reference(session, nullptr, "w_main", kind_window));
    };
    OB_GROUP* group = load(one);
    ASSERT_NE(group, nullptr);
    EXPECT_EQ(load(two), group);
    EXPECT_NE(load(reversed), group);
    EXPECT_EQ(ob_is_group_in_memory(two, a_.c_str(), "W_MAIN.win"), group->id);

    variable(one, group, 0)->longValue = 7;
    EXPECT_EQ(variable(two, group, 0)->longValue, 42);
    EXPECT_STREQ(variable(two, group, 1)->text, "Main");
    EXPECT_NE(variable(one, group, 1)->text.get(), variable(two, group, 1)->text.get());
    EXPECT_NE(ob_class_reference(two, group->id, "W_Main").handle, no_class);
}

TEST_P(GroupsTest, ThreadsLoadTheSameGroupsAtOnce) {
    {
        TestSession maker({a_, b_});
        openSystemClasses(maker);
        store(maker, a_, "w_main");
        store(maker, b_, "w_other");
    }
    std::vector<std::thread> threads;
    for (int i = 0; i < 6; ++i)
        threads.emplace_back([&] {
            onNearStack([&] {
                for (int32_t run = 0; run < 20; ++run) {
                    TestSession session({a_, b_}, mode_deployed);
                    openSystemClasses(session);
                    for (const char* name : {"w_main", "w_other"}) {
                        const uint16_t id = ob_group_reference(session, nullptr, name, kind_window);
                        OB_GROUP* group = groupOf(session, id);
                        ASSERT_NE(group, nullptr);
                        EXPECT_EQ(ob_link_project(session, id), 1);
                        EXPECT_EQ(std::exchange(variable(session, group, 0)->longValue, run), 42);
                        ob_obinst* object = ob_create_obinst(session, ob_class_reference(session, id, name));
                        ASSERT_NE(object, nullptr);
                        object->destroy(0, 1);
                    }
                }
            });
        });
    for (std::thread& thread : threads) thread.join();
}

// What an entry says of itself decides who may load it.
TEST_P(GroupsTest, EntriesThatCantBeLoaded) {
    TestSession maker({a_});
    openSystemClasses(maker);
    store(maker, a_, "w_main");
    const std::string sound = bytesOf(maker, a_, "w_main.win");
    const auto with = [&](size_t place, char value) {
        std::string bytes = sound;
        bytes[place] = value;
        return bytes;
    };
    const struct {
        std::string bytes;
        int32_t mode, whole, partly;
    } cases[] = {
        {sound, mode_idle, status_done, status_done},
        {with(0, '\xA5'), mode_idle, status_too_old, status_done},
        {with(2, '\x00'), mode_idle, status_too_old, status_too_old},
        {with(6, '\x01'), mode_idle, status_refused, status_refused},
        {with(20, '\x04'), mode_idle, status_partially_built, status_done},
        {with(20, '\x04'), mode_compiling, status_done, status_done},
        {sound.substr(0, 12), mode_idle, status_damaged, status_damaged},
    };
    for (const auto& one : cases) {
        putBytes(maker, a_, "other.win", one.bytes);
        SessionMode mode(maker, one.mode);
        int32_t status = -1;
        ob_del_group_structure(maker, ob_read_group_from_library(maker, a_.c_str(), "other.win", no_group, &status));
        EXPECT_EQ(status, one.whole) << &one - cases;
        ob_del_group_structure(maker, ob_read_group_glbsym_from_library(maker, a_.c_str(), "other.win", &status));
        EXPECT_EQ(status, one.partly) << &one - cases;
    }
    int32_t status = -1;
    EXPECT_EQ(ob_read_group_from_library(maker, a_.c_str(), "none.win", no_group, &status), nullptr);
    EXPECT_EQ(status, status_missing);
    const size_t known = maker->loader->references.size();
    EXPECT_EQ(ob_group_reference(maker, a_.c_str(), "none", kind_window), no_group);
    EXPECT_EQ(maker->loader->references.size(), known);
}

TEST_P(GroupsTest, ADamagedEntryFails) {
    TestSession maker({a_});
    openSystemClasses(maker);
    store(maker, a_, "w_main");
    const std::string sound = bytesOf(maker, a_, "w_main.win");
    for (size_t length = 0; length < sound.size(); length += 7) {
        putBytes(maker, a_, "other.win", sound.substr(0, length));
        int32_t status = status_done;
        EXPECT_EQ(ob_read_group_from_library(maker, a_.c_str(), "other.win", no_group, &status), nullptr) << length;
        EXPECT_NE(status, status_done) << length;
    }
    for (size_t place = 8; place < sound.size(); ++place) {   // some of these are only another value
        std::string bytes = sound;
        bytes[place] = static_cast<char>(~bytes[place]);
        putBytes(maker, a_, "other.win", bytes);
        TestSession session({a_}, mode_deployed);
        openSystemClasses(session);
        OB_GROUP* group = ob_load_group(session, a_.c_str(), "other.win", group_unlocked, 0);
        EXPECT_EQ(group != nullptr, session->last_status == status_done) << place;
    }
}

// A report reads groups in part; what runs needs them whole, and gets nothing rather than a part.
TEST_P(GroupsTest, APartIsNoGroupToRun) {
    TestSession maker({a_});
    openSystemClasses(maker);
    store(maker, a_, "w_main");
    std::string old = bytesOf(maker, a_, "w_main.win");
    putBytes(maker, a_, "w_new.win", old);
    old[0] = '\xA5';
    putBytes(maker, a_, "w_old.win", old);
    TestSession session({a_});
    openSystemClasses(session);
    for (const auto& [entry, status] : {std::pair("w_new.win", status_done), std::pair("w_old.win", status_too_old)}) {
        OB_GROUP* part = nullptr;
        {
            SessionMode mode(session, mode_object_report);
            part = ob_load_group(session, a_.c_str(), entry, group_unlocked, 0);
        }
        ASSERT_NE(part, nullptr);
        const uint16_t id = part->id;
        EXPECT_EQ(ob_get_group_load_state(session->groups[id].reference), group_partial);
        OB_GROUP* whole = ob_group_data_srch(session, id);
        EXPECT_EQ(whole != nullptr, status == status_done);
        EXPECT_EQ(session->last_status, status);
    }
}

TEST_P(GroupsTest, ANewGroupHasNoPropertiesOfAnOldOne) {
    TestSession session({a_});
    openSystemClasses(session);
    const auto hasProperties = [&] { return !bytesOf(session, a_, "w_main.prp").empty(); };
    putBytes(session, a_, "w_main.prp", "of a group that was there before");
    const uint16_t id = store(session, a_, "w_main");
    EXPECT_FALSE(hasProperties());
    putBytes(session, a_, "w_main.prp", "written by another tool");
    EXPECT_TRUE(ob_group_save(session, id, a_.c_str(), ""));
    EXPECT_TRUE(hasProperties());   // nobody has looked at them
}

// What a library has under the name gives way, whether it is loaded or not.
TEST_P(GroupsTest, ASavedOrRenamedGroupTakesThePlaceOfAnother) {
    TestSession session({a_, b_});
    openSystemClasses(session);
    const uint16_t main = store(session, a_, "w_main"), other = store(session, b_, "w_main");
    ASSERT_NE(main, other);
    OB_GROUP* group = groupOf(session, main);
    EXPECT_TRUE(ob_group_save(session, main, b_.c_str(), ""));
    EXPECT_EQ(ob_group_reference(session, b_.c_str(), "w_main", kind_window), main);
    EXPECT_EQ(groupOf(session, main), group);
    EXPECT_EQ(session->groups[other].reference, nullptr);
    EXPECT_NE(bytesOf(session, a_, "w_main.win"), "");

    const uint16_t third = store(session, b_, "w_third");
    ob_restore_group(session, third);
    EXPECT_TRUE(ob_rename_group(session, main, "w_third"));
    EXPECT_EQ(bytesOf(session, b_, "w_third.win"), "");
    EXPECT_EQ(ob_is_group_in_memory(session, b_.c_str(), "w_third.win"), main);
}

TEST_P(GroupsTest, AChangedListKeepsIdsAndRefusesToDropLivingObjects) {
    {
        TestSession maker({a_, b_});
        openSystemClasses(maker);
        store(maker, a_, "w_main");
        store(maker, b_, "w_other");
    }
    TestSession session({a_, b_});
    openSystemClasses(session);
    const uint16_t other = ob_group_reference(session, nullptr, "w_other", kind_window);
    const uint16_t main = ob_group_reference(session, nullptr, "w_main", kind_window);
    OB_GROUP* system = session->typedef_group;
    ASSERT_NE(main, no_group);
    variable(session, groupOf(session, main), 0)->longValue = 9;

    ob_obinst* object = ob_create_obinst(session, ob_class_reference(session, other, "w_other"));
    ASSERT_NE(object, nullptr);
    const char* kept[] = {a_.c_str()};
    EXPECT_EQ(ob_validate_liblist(session, kept, 1), liblist_refused);
    object->destroy(0, 1);
    EXPECT_EQ(ob_validate_liblist(session, kept, 1), 1);

    session.setLibraries({a_});
    EXPECT_EQ(ob_group_reference(session, nullptr, "w_main", kind_window), main);
    EXPECT_EQ(variable(session, groupOf(session, main), 0)->longValue, 9);
    EXPECT_EQ(ob_group_reference(session, nullptr, "w_other", kind_window), no_group);
    EXPECT_EQ(session->typedef_group, system);
    EXPECT_EQ(groupOf(session, session->typedef_group_id), system);
}

TEST_P(GroupsTest, Locks) {
    TestSession session({a_});
    openSystemClasses(session);
    const uint16_t id = ob_group_declare(session, a_.c_str(), "w_main", kind_window);
    const OB_GROUP_SLOT& slot = session->groups[id];
    const auto state = [&] { return std::pair(slot.lock, slot.readLocks); };
    EXPECT_TRUE(ob_lock_group(session, id, 0));
    EXPECT_TRUE(ob_lock_group(session, id, 0));
    EXPECT_FALSE(ob_lock_group(session, id, 1));
    EXPECT_TRUE(ob_unlock_group(session, id));
    EXPECT_EQ(state(), std::pair(int32_t{group_read_locked}, 1));
    EXPECT_TRUE(ob_unlock_group_readlock(session, id));
    EXPECT_TRUE(ob_is_group_unlocked(session, id));
    EXPECT_FALSE(ob_unlock_group(session, id));

    EXPECT_TRUE(ob_lock_group(session, id, 1));
    EXPECT_TRUE(ob_lock_group_readwrite(session, id));
    EXPECT_TRUE(ob_lock_group_readwrite(session, id));
    EXPECT_FALSE(ob_unlock_group(session, id));
    EXPECT_EQ(state(), std::pair(int32_t{group_read_locked}, 2));

    EXPECT_FALSE(ob_lock_group(session, session->typedef_group_id, 1));
    EXPECT_FALSE(ob_unlock_group(session, session->typedef_group_id));
}

TEST_P(GroupsTest, NamesOfObjects) {
    TestSession session({a_, b_});
    openSystemClasses(session);
    for (const char* name : {"w_one", "w_two"}) store(session, a_, name);
    store(session, b_, "w_three");
    store(session, b_, "m_menu", kind_menu);
    const auto names = [&](ob_class_hndl kind, const char* library) {
        int32_t count = -1;
        char** found = library ? ob_get_objnames_of_class_in_lib(session, kind, &count, library)
                               : ob_get_objnames_of_class(session, kind, &count);
        Names out(found, found + count);
        ob_free_memory(session, found);
        return out;
    };
    EXPECT_EQ(names(kind_window, nullptr), (Names{"w_three", "w_two", "w_one"}));
    EXPECT_EQ(names(kind_menu, b_.c_str()), Names{"m_menu"});
    EXPECT_EQ(names(kind_function, nullptr), Names{});
    EXPECT_TRUE(ob_has_object_of_class(session, kind_menu));
    EXPECT_FALSE(ob_has_object_of_class(session, kind_application));
    int32_t count = 0;
    ob_group_class_id* types = ob_get_obj_classhndls_of_class(session, kind_menu, &count);
    ASSERT_EQ(count, 1);
    EXPECT_STREQ(ob_class_name(session, types[0]), "m_menu");
    ob_free_memory(session, types);
}

// A running session keeps the names of entries, and one between two runs asks the libraries anew.
TEST_P(GroupsTest, EntriesAreFoundByName) {
    {
        TestSession maker({a_, b_});
        openSystemClasses(maker);
        store(maker, b_, "same", kind_menu);   // the first one of a name declares it
        for (const char* name : {"w_main_2", "same", "w_main", "w"}) store(maker, b_, name);
    }
    const std::pair<const char*, const char*> cases[] = {
        {"W", "w.win"}, {"w_main", "w_main.win"}, {"Same", "same.men"}};
    for (bool runs : {false, true}) {
        TestSession session({a_, b_});
        openSystemClasses(session);
        if (runs) ob_begin_run(session);
        EXPECT_STREQ(ob_find_library_of_entry(session, "W_Main.win"), b_.c_str());
        EXPECT_EQ(ob_find_library_of_entry(session, "w_mai.win"), nullptr);
        for (const auto& [name, entry] : cases) {
            uint16_t group = no_group;
            ASSERT_NE(ob_search_class_in_liblist(session, name, &group), no_class) << name;
            EXPECT_STREQ(session->groups[group].name, entry);
        }
        for (std::string name : {"w_main_1", "a", "z"}) {   // also those that are saved meanwhile
            if (runs) name += "_later";
            TestSession maker({a_, b_});
            openSystemClasses(maker);
            store(maker, b_, name.c_str());
            name += ".win";
            EXPECT_EQ(ob_find_library_of_entry(session, name.c_str()) == nullptr, runs);
            ob_add_entry_name(session, b_.c_str(), name.c_str());
            EXPECT_STREQ(ob_find_library_of_entry(session, name.c_str()), b_.c_str());
        }
        EXPECT_STREQ(ob_find_library_of_entry(session, "w_main_2.win"), b_.c_str());
    }
}

TEST_P(GroupsTest, FamiliesAreCopiedMovedAndDeleted) {
    TestSession session({a_, b_});
    openSystemClasses(session);
    const uint16_t id = store(session, a_, "w_main");
    putBytes(session, a_, "w_main.bin", "binary");
    const auto entries = [&](const std::string& library) {
        SH_LIST* list = ob_list_library_entries(session, library.c_str(), ob_get_group_in_list, ".*");
        Names out;
        for (const char* name : itemsOf<char>(list)) out.push_back(name);
        ob_free_name_list(session, list);
        return out;
    };
    const Names family = {"w_main.win", "w_main.srw", "w_main.bin"};
    EXPECT_EQ(entries(a_), family);
    EXPECT_TRUE(ob_copy_group_with_name(session, "w_main.win", a_.c_str(), b_.c_str()));
    EXPECT_EQ(entries(b_), family);
    ob_delete_group(session, id);
    EXPECT_EQ(entries(a_), Names{});
    EXPECT_NE(groupOf(session, id), nullptr);   // it stays loaded
    EXPECT_TRUE(ob_move_group_with_name(session, "w_main.win", b_.c_str(), a_.c_str()));
    EXPECT_EQ(entries(b_), Names{});
    EXPECT_EQ(entries(a_), family);
    EXPECT_FALSE(ob_copy_group_with_name(session, "none.win", a_.c_str(), b_.c_str()));
}

TEST_P(GroupsTest, GroupsChangeWhileTheyAreLoaded) {
    TestSession session({a_, b_});
    openSystemClasses(session);
    const uint16_t id = store(session, a_, "w_main");
    OB_GROUP* group = groupOf(session, id);

    EXPECT_TRUE(ob_rename_group(session, id, "w_new"));
    EXPECT_STREQ(ob_get_group_name(session, id), "w_new");
    EXPECT_EQ(ob_is_group_in_memory(session, a_.c_str(), "w_new.win"), id);
    EXPECT_TRUE(ob_rename_group(session, id, "w_main"));

    ob_copy_group(session, id, "w_copy", b_.c_str());
    const uint16_t copy = ob_is_group_in_memory(session, b_.c_str(), "w_copy.win");
    ASSERT_NE(copy, no_group);
    EXPECT_NE(ob_class_reference(session, copy, "w_main").handle, no_class);

    ob_save_working_group(session, id);
    OB_GROUP* stored = groupOf(session, id);
    ASSERT_NE(stored, nullptr);
    EXPECT_NE(stored, group);
    ob_restore_working_group(session);
    EXPECT_EQ(groupOf(session, id), group);
    ob_restore_group(session, id);
    EXPECT_NE(groupOf(session, id), nullptr);
}

TEST_P(GroupsTest, LinkingFindsWhatOtherGroupsDeclare) {
    TestSession session({a_, b_});
    openSystemClasses(session);
    store(session, b_, "w_other");
    OB_GROUP* group = groupOf(session, store(session, a_, "w_main"));
    ob_add_glbsym_class(session, group, "W_Other", global_reference, 0, no_group, no_symbol, no_class);
    ob_add_glbsym_var(session, group, "nothing", global_reference, no_class, no_symbol);
    EXPECT_EQ(ob_link_project(session, group->id), 1);
    EXPECT_EQ(ob_get_mode(session), GetParam());
    const OB_GLBSYM_ENTRY* references = group->globals->entries + group->globals->count - 2;
    EXPECT_TRUE(references[0].isResolved());
    EXPECT_STREQ(ob_class_name(session, {references[0].group, references[0].target}), "w_other");
    EXPECT_FALSE(references[1].isResolved());
    EXPECT_EQ(references[1].group, no_group);

    // Outside of a link, a build's messages tell it.
    EXPECT_EQ(ob_link_resolve_symbol(session, group, group->globals->entries + group->globals->count - 1), 1);
    SH_LIST* messages = ob_get_link_error_list(session);
    ASSERT_NE(messages, nullptr);
    EXPECT_STREQ(static_cast<char*>(shlist_get_first(messages)),
                 "Unresolved external variable 'nothing' referenced from object 'w_main.win'");
    ob_free_link_error_list(session);
}

// ---- sessions that begin with what another one has

TEST_P(GroupsTest, SharingTheSystemClassesMakesRoomForTheOthersGroups) {
    TestSession parent({a_, b_});
    openSystemClasses(parent);
    for (int i = 0; i < 15; ++i) store(parent, a_, ("w_" + std::to_string(i)).c_str());
    const uint16_t module = parent->typedef_group_id, window = 5;
    sh_set_grwblk_item(parent->heap, parent->engine_groups, 2, &window, nullptr);
    sh_set_grwblk_item(parent->heap, parent->engine_groups, 3, &module, nullptr);
    TestSession session({b_});
    EXPECT_EQ(ob_share_typedef_group(session, parent), 1);
    EXPECT_EQ(session->parent, parent);
    EXPECT_EQ(session->typedef_group, parent->typedef_group);
    EXPECT_EQ(session->current_group, parent->typedef_group);
    const bool isDeployed = GetParam() == mode_deployed;
    EXPECT_EQ(session->group_count >= parent->group_count, isDeployed);
    EXPECT_EQ(session->engine_groups->count, 4u);
    EXPECT_EQ(static_cast<uint16_t*>(session->engine_groups->items)[2], isDeployed ? window : 0);
    EXPECT_EQ(ob_unshare_typedef_group(session), 1);
    EXPECT_EQ(session->groups[session->typedef_group_id].reference, nullptr);
    EXPECT_NE(groupOf(parent, parent->typedef_group_id), nullptr);
}

// A child uses the parent's table, also when that has grown, and leaves the parent's objects alone when it ends.
TEST_P(GroupsTest, AChildHasTheTableOfItsParent) {
    TestSession parent({a_, b_});
    openSystemClasses(parent);
    FN_Init(parent, parent->heap, nullptr, 1);
    const uint16_t id = store(parent, a_, "w_main");
    ob_obinst* object = ob_create_obinst(parent, ob_class_reference(parent, id, "w_main"));
    ASSERT_NE(object, nullptr);
    Near<ob_obinst> holder = object;
    ob_insert_instance_ref(parent, object, &holder);

    obThis* child = nullptr;
    ob_create_child_runtime(parent, &child);
    ASSERT_NE(child, nullptr);
    EXPECT_EQ(child->groups, parent->groups);
    for (int i = 0; i < 30; ++i) store(parent, b_, ("w_" + std::to_string(i)).c_str());
    EXPECT_EQ(child->groups, parent->groups);
    EXPECT_EQ(child->group_count, parent->group_count);
    EXPECT_NE(ob_create_obinst(child, ob_class_reference(child, id, "w_main")), nullptr);
    EXPECT_EQ(parent->groups[id].liveInstances, 2);

    STG_CONTEXT* heap = child->heap;
    FN_RuntimeDestroy(child);
    kzstg_end(heap);
    EXPECT_EQ(parent->groups[id].liveInstances, 1);
    EXPECT_EQ(holder.get(), object);
    EXPECT_EQ(groupOf(parent, id)->id, id);
    ob_clear_instance_ref(parent, &holder);
    rt_add_task(parent);
    FN_Uninit(parent);
}

// One that shares the system classes goes on with its own lock, and one that has its parent's groups can still end.
TEST_P(GroupsTest, AParentMayEndFirst) {
    std::optional<TestSession> parent(std::in_place, std::vector<std::string>{a_});
    openSystemClasses(*parent);
    FN_Init(*parent, (*parent)->heap, nullptr, 1);
    const uint16_t id = store(*parent, a_, "w_main");
    TestSession other({b_});
    ASSERT_EQ(ob_share_typedef_group(other, *parent), 1);
    obThis* child = nullptr;
    ob_create_child_runtime(*parent, &child);
    ASSERT_NE(child, nullptr);
    ob_obinst* object = ob_create_obinst(child, ob_class_reference(child, id, "w_main"));
    ASSERT_NE(object, nullptr);
    FN_Uninit(*parent);
    parent.reset();

    EXPECT_EQ(ob_create_obinst(child, {id, 16496}), nullptr);
    STG_CONTEXT* heap = child->heap;
    FN_RuntimeDestroy(child);
    kzstg_end(heap);
    { const SessionLocked locked(other); }
    int32_t opened = 0;
    EXPECT_NE(ot_open_dll_library(other, "libm.so.6", &opened), nullptr);
    EXPECT_NE(store(other, b_, "w_other"), no_group);
}

// ---- executables

std::string text(const std::string& value) {
    return value + '\0';
}

std::string number(size_t value) {
    return {static_cast<char>(value), static_cast<char>(value >> 8)};
}

TEST_P(GroupsTest, ASessionStartsFromAnExecutable) {
    {
        TestSession maker({a_, b_});
        openSystemClasses(maker);
        store(maker, a_, "demo", kind_application);
        store(maker, b_, "w_other");
    }
    const std::string groups = text("_typedef.grp") + text("w_other.win") + text("demo.apl");
    const std::string start = '\0' + text("demo.apl") + number(1) + text(b_) + number(3) + groups;
    {
        TestSession writer;
        putBytes(writer, a_, "ob.exe", start);
    }
    TestSession session({}, mode_deployed);
    const ob_group_class_id type = ob_init_executable(session, a_.c_str());
    EXPECT_EQ(type.group, 2);
    EXPECT_STREQ(ob_class_name(session, type), "demo");
    EXPECT_TRUE(session->runtime_flags & runtime_no_traces);
    EXPECT_STREQ(session->appl_name, "demo.apl");
    EXPECT_EQ(ob_group_reference(session, nullptr, "w_other", kind_window), 1);
    char entry[] = "w_other.win";
    LMI_LIBRARY* found = LMI_SearchForRuntimeLibrary(session, session->heap, entry, lmi_read, nullptr);
    EXPECT_NE(found, nullptr);
    if (found) LMI_CloseLibrary(found);

    // The application may lie in a library of its own, and the entry may be damaged.
    const struct {
        std::string entry;
        bool starts;
    } cases[] = {
        {'\1' + text("demo.apl") + number(0) + number(1) + text("_typedef.grp"), true},
        {'\1' + text("none.apl") + number(0) + number(1) + text("_typedef.grp"), false},
        {'\1' + text("demo.apl") + number(0) + number(1) + text("w_other.win"), false},
        {start.substr(0, start.size() - 3), false},
        {start.substr(0, 12), false},
        {"", false},
    };
    for (const auto& one : cases) {
        TestSession next({}, mode_deployed);
        const ob_group_class_id found =
            ob_init_executable_from_entry(next, a_.c_str(), one.entry.data(), static_cast<uint32_t>(one.entry.size()));
        EXPECT_EQ(found.handle != no_class, one.starts) << &one - cases;
    }
    TestSession none({}, mode_deployed);
    EXPECT_EQ(ob_init_executable(none, b_.c_str()).word(), 0xC0000000u);   // a library, but no executable
}

}   // namespace
