// Objects of declared classes: their constructors and destructors, and the fields that are objects themselves.

#include <gtest/gtest.h>

#include <string>

#include "../session_fixture.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/values/array_values.h"

namespace {

// Creates and destroys objects of classes that are declared at run time, and compares the events
// that ran with the expected ones. The fixture gives a root class two native events; classes that
// descend from it inherit them, and both events append a sign and the object's class name to this
// string. A test declares its classes, adds fields, makes objects and then reads the string, whose
// order shows which object was constructed or destroyed first. The group's count of live instances
// shows whether an object was left behind.
std::string happened;   // what the events below have told
bool constructorFails = false;

// Takes the class name from the session's current instance, so it must be called while the event's
// own object is current. For an object of class item, "+" becomes "+item ", and the space keeps
// entries apart.
int32_t tell(obThis* session, const char* event) {
    const char* name = "";
    session->current_instance->getClassName(&name);
    happened += std::string(event) + name + " ";
    return 1;
}
// Tells before it reports failure, so a constructor that fails still leaves its "+" entry. The
// result is 0 when constructorFails is set and 1 otherwise.
int32_t onCreate(obThis* session, int32_t) {
    tell(session, "+");
    return !constructorFails;
}
int32_t onDestroy(obThis* session, int32_t) {
    tell(session, "-");
    // If this nested call ran the event again, a second "-item " would appear and the exact
    // comparisons in the tests would fail.
    ob_destroy_obinst(session, session->current_instance);   // once more does nothing
    return 1;
}

class CreationTest : public ForBothKinds {
protected:
    CreationTest() {
        // Both variables are global and outlive a test, so they are reset before the root class
        // gets its events.
        happened.clear();
        constructorFails = false;
        const uint16_t id = ob_group_declare(session, library_.c_str(), "main", kind_user_object);
        group = groupOf(session, id);
        root = declare("root", no_class);
        addEvent("+create", onCreate);
        addEvent("+destroy", onDestroy);
    }

    ob_class_hndl declare(const char* name, ob_class_hndl ancestor, bool autoinstantiate = false) {
        int32_t notStored = 0;
        const ob_class_hndl type = ob_type_declare(session, group, name, scope_group, slot_class, ancestor, no_class,
                                                   autoinstantiate, &notStored);
        EXPECT_FALSE(notStored);
        return type;
    }
    // Adds a prototype to the root class and then ties it to a native function. The prototypes of
    // root must come from here alone, because natives_[i] is matched with protos[i] by order of
    // addition: "+create" is 0 and "+destroy" is 1.
    void addEvent(const char* name, OB_NATIVE_FUNC native) {
        int32_t status = 0;
        const uint16_t index =
            ob_type_proto_add(session, group, root, name, 1, type_void, no_symbol, nullptr, 0, routine_system_dll,
                              "rari80.dll", name, 0, 0, access_public, 0, 0, 0xFFFF, 0, nullptr, 0, &status);
        ASSERT_NE(index, no_symbol) << status;
        natives_.push_back(native);
        // The lookup gets the address of a copy, so that it can't change the fixture's own group
        // pointer.
        OB_GROUP* owner = group;
        ob_class_entry* entry = ob_get_class_entry(session, &owner, root);
        // Addresses are written again for the earlier events too, so they don't depend on what the
        // addition did to the existing entries.
        for (size_t i = 0; i < natives_.size(); ++i) entry->protos[i].address = natives_[i];
    }
    // Rebuilds the instance image after the field is declared, so fields must be added before the
    // first object of the class is made.
    void addField(ob_class_hndl type, const char* name, uint16_t fieldType, uint16_t flags,
                  const OB_ARRAY_DEF* bounds = nullptr) {
        int32_t initialised, refused;
        ob_type_field_decl(session, group, type, name, flags, 0, fieldType, bounds, &initialised, &refused);
        EXPECT_FALSE(refused);
        EXPECT_EQ(ob_build_instance_image(session, group, type), 0);
    }
    ob_obinst* make(ob_class_hndl type) { return ob_create_obinst(session, {group->id, type}); }
    int32_t alive() { return session->groups[group->id].liveInstances; }

    // The order of these members matters: the library's path comes from libraries_, and the
    // session is opened with that path. They are destroyed in reverse, so the session goes before
    // the libraries.
    TestLibraries libraries_;
    std::string library_ = libraries_.add("main.kzl");
    TestSession session{{library_}};
    OB_GROUP* group;
    ob_class_hndl root;

private:
    std::vector<OB_NATIVE_FUNC> natives_;
};

}   // namespace

INSTANTIATE_TEST_SUITE_P(All, CreationTest, both_kinds, nameOfKind);

TEST_P(CreationTest, ConstructorAndDestructorRunOnce) {
    ob_obinst* object = make(declare("item", root));
    ASSERT_NE(object, nullptr);
    EXPECT_EQ(happened, "+item ");
    EXPECT_EQ(ob_destroy_obinst(session, object), 1);
    EXPECT_EQ(happened, "+item -item ");
    EXPECT_EQ(alive(), 0);
}

// The destructor event runs even though the constructor failed, and the caller gets null instead
// of a half-made object.
TEST_P(CreationTest, AFailedConstructorLeavesNoObject) {
    constructorFails = true;
    EXPECT_EQ(make(declare("item", root)), nullptr);
    EXPECT_EQ(happened, "+item -item ");
    EXPECT_EQ(alive(), 0);
}

TEST_P(CreationTest, FieldsThatAreObjectsComeAndGoWithTheirOwner) {
    const ob_class_hndl part = declare("part", root, true);
    const ob_class_hndl whole = declare("whole", root);
    addField(whole, "part", part, pointer_flags | cell_autoinstantiate);
    ob_obinst* object = make(whole);
    ASSERT_NE(object, nullptr);
    // The field's object is constructed before its owner, so the owner's constructor already finds
    // it.
    EXPECT_EQ(happened, "+part +whole ");
    EXPECT_NE(ob_get_inst_field(session, object, 0), nullptr);

    // The object needs a registered holder here, because copying an object that nobody holds gives
    // back the same object.
    Near<ob_obinst> variable = object;
    ob_insert_local_inst_ref_dbg(session, object, &variable, "", 0);
    ob_obinst* copy = ob_copy_rtinst(session, object);
    EXPECT_NE(ob_get_inst_field(session, copy, 0), ob_get_inst_field(session, object, 0));
    // Two owners and two parts: the copy got a part of its own instead of sharing the first one.
    EXPECT_EQ(alive(), 4);
    ob_destroy_obinst(session, copy);
    ob_clear_instance_ref(session, &variable);
    // There are two "+" entries but four "-": copying runs no constructors, while destructors run
    // for the copies as well. An owner's destructor comes before that of its part.
    EXPECT_EQ(happened, "+part +whole -whole -part -whole -part ");
}

// The outer object comes without its field.
TEST_P(CreationTest, AClassThatContainsItselfIsMadeOnceAndNoScriptRunsForTheInnerObject) {
    const ob_class_hndl endless = declare("endless", root, true);
    // The field asks for an object of the class that contains it, so making it in full would go on
    // without end.
    addField(endless, "inner", endless, pointer_flags | cell_autoinstantiate);
    ob_obinst* object = make(endless);
    EXPECT_EQ(happened, "+endless ");
    ASSERT_NE(object, nullptr);
    EXPECT_EQ(ob_get_inst_field(session, object, 0), nullptr);
    EXPECT_EQ(alive(), 1);
}

TEST_P(CreationTest, EveryObjectHasItsOwnArrays) {
    const ob_class_hndl table = declare("table", root);
    // Leaves room for one dimension directly behind each definition.
    struct {
        OB_ARRAY_DEF definition;
        OB_ARRAY_DIM bounds;
    } three, any;
    const OB_ARRAY_DIM bounds = {0, 2};
    // The two definitions differ in one argument only. With 1 the array has the three elements of
    // the bounds 0 to 2 at once; with 0 it begins empty and grows.
    ob_set_arraydef(session, &three.definition, 1, 1, &bounds);
    ob_set_arraydef(session, &any.definition, 1, 0, &bounds);
    addField(table, "three", type_long, array_flags, &three.definition);
    addField(table, "any", type_string, array_flags, &any.definition);
    ob_obinst* first = make(table);
    ob_obinst* second = make(table);
    ASSERT_TRUE(first && second);

    uint32_t count;
    ob_narray* array = ob_get_array_field(session, first, 0, &count);
    ASSERT_NE(array, nullptr);
    EXPECT_EQ(count, 3u);
    ASSERT_NE(ob_array_index(session, array, 3, nullptr), nullptr);   // from 1, whatever the bounds are
    ob_array_index(session, array, 3, nullptr)->longValue = 7;
    EXPECT_EQ(ob_array_index(session, array, 0, nullptr), nullptr);
    EXPECT_EQ(ob_array_index(session, array, 4, nullptr), nullptr);
    // The 7 went into the first object's array, and the second object still has 0 at the same
    // place.
    EXPECT_EQ(ob_array_index(session, ob_get_array_field(session, second, 0, &count), 3, nullptr)->longValue, 0);

    array = ob_get_array_field(session, first, 1, &count);
    ASSERT_NE(array, nullptr);
    EXPECT_EQ(count, 0u);
    // Asking for element 5 of the empty array extends it to five elements, and a new text element
    // reads as "".
    EXPECT_STREQ(ob_array_index(session, array, 5, nullptr)->text, "");
    // The count is a copy made by the call, so it must be fetched again to see the growth from 0
    // to 5.
    ob_get_array_field(session, first, 1, &count);
    EXPECT_EQ(count, 5u);
    ob_get_array_field(session, second, 1, &count);
    EXPECT_EQ(count, 0u);

    // A single number can't be stored in an array field. After the attempt the field has no array
    // to give.
    EXPECT_EQ(ob_set_long_field(session, first, 0, 1), E_FAIL);
    EXPECT_EQ(ob_get_array_field(session, first, 0, &count), nullptr);
    ob_destroy_obinst(session, first);
    ob_destroy_obinst(session, second);
}

// Shared variables of a class whose variables have an object each.
TEST_P(CreationTest, ObjectsOfAGroupAreMadeOnceAndGoTogether) {
    const ob_class_hndl part = declare("part", root, true);
    constexpr uint16_t flags = pointer_flags | cell_null;
    int32_t status = 0;
    ob_global_var_declare(session, group, "own", flags | cell_autoinstantiate, 0, part, &status);
    ob_global_var_declare(session, group, "other", flags, 0, part, &status);
    // Nothing has been made yet, so there is nothing to clear and the result is 0; after the
    // objects are made it is 1.
    EXPECT_EQ(ob_clear_group_objects(session, group), 0);
    ob_init_group_objects(session, group);
    // The second call finds the object already there, so only one "+part " is told.
    ob_init_group_objects(session, group);
    EXPECT_EQ(happened, "+part ");
    const OB_DATA_NODE *own = ob_shared_lv(session, group, 0), *other = ob_shared_lv(session, group, 1);
    ASSERT_TRUE(own->instance);
    EXPECT_FALSE(own->isNull());
    EXPECT_FALSE(other->instance);
    EXPECT_EQ(ob_clear_group_objects(session, group), 1);
    EXPECT_EQ(happened, "+part -part ");
    // The variable itself remains after clearing, so the pointer from before can still be read,
    // and it is null again.
    EXPECT_TRUE(own->isNull() && !own->instance);
}

TEST_P(CreationTest, ByNameFailsWithTheClassThatTheNameStandsFor) {
    ob_set_mode(session, mode_deployed);   // finds classes in groups that were never stored
    int32_t isEnum = 0;
    OB_DATA_NODE out;
    EXPECT_EQ(ob_create_object_using(session, &out, nullptr, "no_such_class"), ob_class_not_found);
    EXPECT_TRUE(out.isNull() && out.type == no_class);
    for (const char* name : {"part", "whole"}) {
        // "part" is autoinstantiated and "whole" is not, which the first letter decides here and
        // in the expected results below.
        const ob_class_hndl type = declare(name, root, name[0] == 'p');
        ob_add_glbsym_class(session, group, name, global_declaration, 0, group->id, type, no_class);
        const HRESULT made = ob_create_object_using(session, &out, nullptr, name);
        EXPECT_EQ(made, name[0] == 'p' ? ob_class_autoinstantiated : S_OK);
        EXPECT_EQ(out.isNull(), made != S_OK);
        // The type is filled in even when creation is refused, so a caller can tell which class
        // the name stood for.
        EXPECT_EQ(out.type, type);
    }
    EXPECT_EQ(ob_get_class_from_name(session, "no_such_class", &isEnum).word(), 0xFFFFFFFF);
    EXPECT_EQ(ob_get_class_from_name(session, "string", &isEnum).handle, type_string);
}
