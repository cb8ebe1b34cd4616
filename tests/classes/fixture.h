// Classes that are declared by hand, in two windows of one library.
//
// The system classes have the codes that everything relies on; the places between them are filled with other types.

#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "../session_fixture.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/overloads.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"

// Gives a test the groups w_base and w_child in a library of its own, with the system classes at
// hand. A class with functions is built in a fixed order: declare, begin, function, then finish,
// which takes the list under construction into the class. Fields can do without begin.
class ClassesTest : public testing::Test {
protected:
    ClassesTest() : library_(libraries_.add("test.kzl")), session_({library_}), session(session_) {
        EXPECT_TRUE(ob_open_typedef_group(session, library_.c_str(), "_typedef.grp", 1));
        system = session->typedef_group;
        // Only a group that lacks velobject is filled, since the declarations count on handles
        // given out from the first one on.
        if (ob_type_reference(session, system, "velobject") == no_class) declareSystemClasses();
        ob_set_mode(session, mode_deployed);   // classes are found in groups that were never stored
        base = newGroup("w_base");
        child = newGroup("w_child");
    }

    OB_GROUP* newGroup(const char* name) {
        return groupOf(session, ob_group_declare(session, library_.c_str(), name, kind_window));
    }

    // A class of a group, which others find by its name.
    ob_class_hndl declare(OB_GROUP* group, const char* name, ob_group_class_id ancestor,
                          ob_class_hndl nestedIn = no_class) {
        // Also brings the classes nested in the ancestor: a window that descends from one with a
        // control gets a class of its own for it.
        ob_group_class_id type = ob_class_declare_inh(session, group->id, name, ancestor, nestedIn);
        EXPECT_NE(type.handle, no_class) << name;
        // A nested class gets no global symbol here, so its name is looked up by way of its group.
        if (nestedIn == no_class)
            ob_add_glbsym_class(session, group, name, global_declaration, 0, group->id, type.handle, window);
        return type.handle;
    }
    ob_class_hndl declare(OB_GROUP* group, const char* name, OB_GROUP* ancestorGroup, ob_class_hndl ancestor,
                          ob_class_hndl nestedIn = no_class) {
        return declare(group, name, ob_group_class_id{ancestorGroup->id, ancestor}, nestedIn);
    }

    // A field with an access, as the compiler declares it.
    uint16_t field(OB_GROUP* group, ob_class_hndl type, const char* name, uint16_t fieldType,
                   OB_ACCESS access = access_public, uint16_t marks = 0) {
        // The access takes the top two bits, 14 and 15, above the default flags of the type.
        const auto flags = static_cast<uint16_t>(ot_default_node_flags(session, {group->id, fieldType}) | access << 14);
        int32_t initialised = 0, refused = 0;
        return ob_type_field_decl(session, group, type, name, flags, marks, fieldType, nullptr, &initialised, &refused);
    }

    struct Formal {
        uint16_t type;
        OB_PASS_MODE mode = pass_value;
        bool isArray = false;
    };
    std::vector<OB_PROTO_ARG> arguments(const std::vector<Formal>& formals) {
        std::vector<OB_PROTO_ARG> list;
        // Bit 0 says array and the mode begins at bit 1: an array with a mode of value 1 gives 1 |
        // 1 << 1 = 3.
        for (const Formal& one : formals)
            list.push_back({no_position, no_position, one.type, static_cast<uint16_t>(one.isArray | one.mode << 1)});
        return list;
    }
    // A function with an empty script, into the list under construction. The index, with its status in `status`.
    uint16_t function(OB_GROUP* group, ob_class_hndl type, const char* name, const std::vector<Formal>& formals,
                      uint16_t result = type_void, OB_ACCESS access = access_public, bool isEvent = false) {
        std::vector<OB_PROTO_ARG> list = arguments(formals);
        // The prototype comes first, because the routine is declared with its index; the module
        // and routine numbers that come of this are then written back to the prototype.
        const uint16_t index = ob_type_proto_decl(session, group, type, name, isEvent, result, no_symbol, list.data(),
                                                  static_cast<uint16_t>(list.size()), routine_script, nullptr, nullptr,
                                                  0, 0, access, 0, isEvent, 0xFFFF, 0, nullptr, 0, &status);
        if (status != proto_new) return index;
        int32_t notStored = 0;
        ob_routine_id routine = ob_routine_id::none;
        OB_GROUP* owner = group;
        ob_class_entry* entry = ob_get_class_entry(session, &owner, type);
        const uint16_t module = ob_rout_declare(session, group, entry, name, nullptr, isEvent, routine_script, index, 0,
                                                &routine, group->pool, 0, &notStored);
        ob_update_proto_mod_id(session, index, module);
        ob_update_proto_rout_id(session, index, routine);
        return index;
    }
    void begin(OB_GROUP* group, ob_class_hndl type) { ob_type_init_process(session, group, type, nullptr); }
    void finish(OB_GROUP* group, ob_class_hndl type) { ob_type_process_protos(session, group, type); }

    // Built in this order and destroyed in reverse: the library name comes from libraries_,
    // session_ is given that name, and session is taken from session_, so the four must stay in
    // sequence.
    TestLibraries libraries_;
    std::string library_;
    TestSession session_;
    obThis* session;
    OB_GROUP *system, *base, *child;
    // A handle has its scope in the top two bits: 16478 is 1 << 14 plus place 94. The kinds of
    // structure and window serve as the handles of their system classes.
    const ob_class_hndl root = 16478, structure = kind_structure, window = kind_window;
    int32_t status = 0;

private:
    // A function of its own because ASSERT_EQ returns from where it stands, which gtest does not
    // allow in a constructor.
    void declareSystemClasses() {
        constexpr ob_class_hndl last = 16565;
        int32_t notStored = 0;
        // Handles are given out in order of declaration, so each place up to last has to be
        // filled; the assertion stops at the first that differs.
        for (ob_class_hndl handle = scope_system << 14; handle <= last; ++handle) {
            const char* name = handle == root             ? "velobject"
                               : handle == kind_structure ? "structure"
                               : handle == kind_window    ? "window"
                               : handle == last           ? "systemfunctions"
                                                          : nullptr;
            const std::string filler = "type" + std::to_string(handle);
            const bool isClass = name != nullptr;
            // The ancestor must exist already, so only classes after velobject name it; velobject
            // and the fillers have none.
            ASSERT_EQ(ob_type_declare(session, system, isClass ? name : filler.c_str(), scope_system,
                                      isClass ? slot_class : slot_enum, handle > root && isClass ? root : no_class,
                                      no_class, 0, &notStored),
                      handle);
        }
    }
};
