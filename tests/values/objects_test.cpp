// Objects in variables, and stores into the fields of objects. The objects here have fields, but run no scripts.

#include "fixture.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/comparison.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "sample_object.h"

namespace {

// Checks how cells, fields and packets hold objects, by counting references and the Sample objects
// still alive. An object from make() is held by nobody until a cell is assigned to it, and it ends
// when its last holder lets go. Cells from variable() start out null and take part in the
// counting, while cellWith() merely wraps an address as a source. The tests must free their cells
// and release their packets, because the destructor expects no object to be left.
class ObjectsTest : public ValuesTest {
protected:
    ~ObjectsTest() override { EXPECT_EQ(Sample::alive, 0); }

    Sample* make(std::vector<OB_DATA_NODE> fields = {}) { return new Sample(session, std::move(fields)); }
    static OB_DATA_NODE cellWith(ob_obinst* instance) {   // not a holder yet
        return plain(nearAddress(instance), pointer_flags, some_class);
    }
    static OB_DATA_NODE variable() { return plain(0, pointer_flags | cell_null, some_class); }
};

TEST_F(ObjectsTest, VariablesHoldThem) {
    OB_DATA_NODE first = variable(), second = variable();
    Sample* object = make();
    ot_assign_lvalue_obinst(session, &first, object, 0);
    ot_assign_lvalue_obinst(session, &first, object, 0);   // again: no second hold
    EXPECT_EQ(ob_object_reference_count(session, object), 1);
    // This cell has the address without being counted. The store must add the hold for the second
    // variable itself, which makes two.
    OB_DATA_NODE source = cellWith(object);
    ot_set_lvalue(session, no_group, &second, &source, 0);
    EXPECT_EQ(ob_object_reference_count(session, object), 2);

    // The first variable exchanges its object for a new one. The old one loses a hold but lives on
    // in the second variable, so two objects are alive.
    ot_assign_lvalue_obinst(session, &first, make(), 0);
    EXPECT_EQ(ob_object_reference_count(session, object), 1);
    EXPECT_EQ(Sample::alive, 2);
    ot_assign_lvalue_obinst(session, &second, nullptr, 1);   // the last one lets go
    EXPECT_EQ(Sample::alive, 1);
    EXPECT_TRUE(second.isNull());
    ot_free_out_node(session, &first);
}

// The old object alone holds the new one: it must not take that along.
TEST_F(ObjectsTest, AFieldsObjectReplacesItsOwner) {
    // Both ways of storing must get the order right, so the same scene is played for each.
    for (bool asAny : {false, true}) {
        OB_DATA_NODE list = variable();
        Sample *owner = make({variable()}), *inner = make();
        ot_assign_lvalue_obinst(session, &owner->fields[0], inner, 0);
        ot_assign_lvalue_obinst(session, &list, owner, 0);
        // A bare copy of the field's cell, which adds no hold. The inner object is still held by
        // its owner alone.
        OB_DATA_NODE next = owner->fields[0];
        if (asAny)
            ot_assign_lvalue_any(session, &list, &next, type_any);
        else
            ot_set_lvalue(session, no_group, &list, &next, 0);
        // One object is left: the owner has gone, and the inner one was held by the list before
        // the owner's end released the field.
        EXPECT_EQ(Sample::alive, 1);
        EXPECT_EQ(list.instance, inner);
        ot_free_out_node(session, &list);
    }
}

TEST_F(ObjectsTest, PacketsStoreIntoFields) {
    OB_DATA_NODE holder = variable();
    Sample* object = make({plain(0, long_flags, type_long), text("old")});
    ot_assign_lvalue_obinst(session, &holder, object, 0);

    OT_REFPAK* field = ot_build_field_refpak(session, no_group, object, 0, 0, 1);
    OT_REFPAK* name = ot_build_field_refpak(session, no_group, object, 1, 0, 0);
    // The packet takes its type from the field, so a store can be matched to it without a look at
    // the object.
    EXPECT_EQ(field->type, type_long);
    ot_assign_ref_long(session, field, 5, 0);
    ot_assign_ref_string(session, name, text("new").text, 0);
    EXPECT_EQ(show(object->fields[0]), "long 5");
    EXPECT_EQ(show(object->fields[1]), "string new");

    // They keep the object alive, and a copy does on its own.
    OT_REFPAK* copy = references::copy(session, name);
    // With both packets released and the variable freed, the copy is the last holder. Releasing it
    // further down ends the object, and the destructor's check depends on that.
    for (OT_REFPAK* packet : {field, name}) references::release(session, packet);
    ot_free_out_node(session, &holder);
    EXPECT_EQ(Sample::alive, 1);
    EXPECT_EQ(show(*references::target(session, copy)), "string new");
    references::release(session, copy);
}

TEST_F(ObjectsTest, FieldsAreSetFromOutside) {
    OB_DATA_NODE holder = variable(), value = integer(7);
    Sample* object = make({number(1), text("old")});
    ot_assign_lvalue_obinst(session, &holder, object, 0);
    // The field keeps its type, so the integer arrives as a double.
    EXPECT_EQ(ot_set_obinst_var(session, object, 0, &value), 1);
    EXPECT_EQ(show(object->fields[0]), "double 7");
    value = text("new");
    EXPECT_EQ(ot_set_obinst_var(session, object, 1, &value), 1);
    EXPECT_EQ(show(object->fields[1]), "string new");
    // There are two fields, 0 and 1, so index 2 is refused, as is a missing object. Both answer 0
    // and store nothing.
    EXPECT_EQ(ot_set_obinst_var(session, object, 2, &value), 0);
    EXPECT_EQ(ot_set_obinst_var(session, nullptr, 0, &value), 0);

    ob_narray* items = ot_array_create_unbounded(session, {no_group, type_any}, 0);
    // The field's double has to be freed first: the next line overwrites the cell, and with it the
    // address.
    ot_free_out_node(session, &object->fields[0]);
    object->fields[0] = plain(nearAddress(items), array_flags, type_any);
    for (const OB_DATA_NODE& item : {longOf(3), text("three")}) {
        value = item;
        // Both values go to item 2, so the second replaces the first and changes the item from
        // long to string. Items count from 1 here but from 0 in ot_array_index, which finds the
        // same one at 1.
        EXPECT_EQ(ot_set_obinst_array_item(session, object, 0, 2, &value), 1);
    }
    EXPECT_EQ(show(*ot_array_index(session, items, 1)), "string three");
    ot_free_out_node(session, &holder);
}

TEST_F(ObjectsTest, StructuresAreComparedByFieldOthersByIdentity) {
    OB_DATA_NODE a = variable(), b = variable(), c = variable();
    ot_assign_lvalue_obinst(session, &a, make({longOf(1), text("x")}), 0);
    ot_assign_lvalue_obinst(session, &b, make({longOf(1), text("x")}), 0);
    ot_assign_lvalue_obinst(session, &c, make({longOf(1), null(text("x"))}), 0);
    int32_t null = 0;
    // Two objects with equal fields are still two objects, so without the flag they differ.
    EXPECT_EQ(ot_is_value_eq(session, &a, &b, &null), 0);
    // The flag on the left cell is enough to have the objects compared field by field.
    a.flags |= cell_autoinstantiate;
    EXPECT_EQ(ot_is_value_eq(session, &a, &b, &null), 1);
    EXPECT_EQ(null, 0);
    // A null in one of the fields makes the whole answer null. This is reported through the last
    // argument, so the returned value isn't looked at.
    ot_is_value_eq(session, &a, &c, &null);
    EXPECT_EQ(null, 1);
    for (OB_DATA_NODE* cell : {&a, &b, &c}) ot_free_out_node(session, cell);
}

}   // namespace
