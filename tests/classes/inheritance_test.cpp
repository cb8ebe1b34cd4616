// A class in one group that descends from a class in another: what it is, what it has, and what it may use.

#include "fixture.h"

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/groups/group_changes.h"

namespace {

// The ancestor has three fields, at the places 0 ia_open, 1 ia_own and 2 ia_kept, so a first
// variable of the child comes at 3. The child is begun but not finished, so that a test can still
// add to it.
class InheritanceTest : public ClassesTest {
protected:
    InheritanceTest() {
        // Class names come back in small letters and are found in either case, which the first
        // test checks with W_BASE.
        baseClass = declare(base, "W_Base", system, window);
        field(base, baseClass, "ia_open", type_long);
        field(base, baseClass, "ia_own", type_long, access_private);
        field(base, baseClass, "ia_kept", type_string, access_protected);
        finish(base, baseClass);
        childClass = declare(child, "w_child", base, baseClass);
        begin(child, childClass);
    }

    // The image index, or the status as a negative number.
    int find(OB_GROUP* group, ob_class_hndl type, const char* name, OB_GROUP* callerGroup, ob_class_hndl caller) {
        uint16_t fieldType = 0, marks = 0;
        int32_t isArray = 0;
        OB_DATA_NODE* cell = nullptr;
        const OB_ARRAY_DEF* bounds = nullptr;
        // The search moves group and type from the class asked to the one that has the field. Both
        // are parameters by value, so the caller's stay; found keeps where the search ended, with
        // no_group if it left no group.
        uint16_t index = ob_type_field_ref(session, &group, &type, name, callerGroup, caller, &fieldType, &isArray,
                                           &marks, &cell, &bounds, &status);
        found = {group ? group->id : no_group, type};
        // Places and failures share one int: ia_own asked for by a descendant gives
        // -field_refused, where its own class gets 1.
        return index == no_symbol ? -status : index;
    }

    ob_class_hndl baseClass, childClass;
    ob_group_class_id found;
};

TEST_F(InheritanceTest, KnowsRelativesAcrossGroups) {
    const ob_group_class_id type = {child->id, childClass}, ancestor = {base->id, baseClass};
    EXPECT_EQ(ob_get_parent_class(session, type), ancestor);
    EXPECT_STREQ(ob_class_name(session, ancestor), "w_base");
    EXPECT_EQ(ob_class_reference(session, base->id, "W_BASE"), ancestor);
    EXPECT_EQ(ob_is_an_ancestor(session, child, childClass, base, baseClass, &status), 1);
    EXPECT_EQ(ob_is_an_ancestor(session, child, childClass, system, root, &status), 1);
    EXPECT_EQ(ob_is_an_ancestor(session, base, baseClass, child, childClass, &status), 0);
    EXPECT_EQ(ob_is_an_ancestor(session, base, baseClass, base, baseClass, &status), 1);
    // The plain form counts a class as its own ancestor, this one does not.
    EXPECT_EQ(ob_is_an_ancestor_excl(session, base, baseClass, base, baseClass, &status), 0);
    // 1 means that the first class is an ancestor of the second, 2 the reverse, and 0 that neither
    // descends from the other.
    EXPECT_EQ(ob_find_type_ancestor(session, base, baseClass, child, childClass), 1);
    EXPECT_EQ(ob_find_type_ancestor(session, child, childClass, base, baseClass), 2);
    EXPECT_EQ(ob_find_type_ancestor(session, child, childClass, system, structure), 0);
    EXPECT_TRUE(ob_is_class_inherited(session, type));
    EXPECT_FALSE(ob_is_class_inherited(session, ancestor));

    // The handle by which the child's group knows its ancestor leads to the same class.
    int32_t known = 0;
    const ob_class_hndl local = ob_get_local_class(session, child, "w_base", 2, &known);
    // Asking again must give the handle of the first call and not add another one to the group.
    EXPECT_EQ(ob_get_local_class(session, child, "w_base", 2, &known), local);
    EXPECT_EQ(ob_classhndl_indirect(session, {child->id, local}), ancestor);

    OB_GROUP* group = child;
    EXPECT_EQ(ob_get_ancestor_system_class(session, &group, childClass), window);
    EXPECT_EQ(group, system);
}

TEST_F(InheritanceTest, RefusesAncestorsThatNobodyDeclares) {
    // The handle 0x8000 | 99 leads to no class. Declaring then has to leave nothing behind, so the
    // name is not found afterwards either.
    EXPECT_EQ(ob_class_declare(session, child->id, "w_lost", 0x8000 | 99, no_class).handle, no_class);
    EXPECT_EQ(ob_class_reference(session, child->id, "w_lost").handle, no_class);
    OB_GROUP* group = child;
    ob_class_hndl type = 0x8000 | 99;
    // On failure both variables are cleared, not left at their old values, so the caller cannot go
    // on with a stale class.
    EXPECT_EQ(ob_class_indirect(session, &group, &type), 0);
    EXPECT_EQ(group, nullptr);
    EXPECT_EQ(type, no_class);
}

TEST_F(InheritanceTest, PlacesFieldsBehindThoseOfTheAncestors) {
    field(child, childClass, "ic_constant", type_long, access_public, field_constant);
    field(child, childClass, "ic_first", type_long);
    EXPECT_EQ(field(child, childClass, "ia_open", type_string), no_symbol) << "of another type than the ancestor's";
    // With the same type it is accepted and shares the ancestor's place 0, whereas a second
    // ic_second within one class is refused.
    EXPECT_NE(field(child, childClass, "ia_open", type_long), no_symbol);
    field(child, childClass, "ic_second", type_long);
    EXPECT_EQ(field(child, childClass, "ic_second", type_long), no_symbol);
    finish(child, childClass);

    EXPECT_EQ(find(child, childClass, "ic_first", child, childClass), 3);
    EXPECT_EQ(find(child, childClass, "ic_second", child, childClass), 4);
    EXPECT_EQ(find(child, childClass, "ia_open", child, childClass), 0);
    // Found in the base although the child declares it again, while the field list below names the
    // child's group as declaring it.
    EXPECT_EQ(found, (ob_group_class_id{base->id, baseClass}));

    // From the top down, as the image of a class begins with that of its ancestor. The count of 5
    // is three inherited places and those of ic_first and ic_second.
    EXPECT_EQ(ob_build_instance_image(session, system, window), 0);
    EXPECT_EQ(ob_build_instance_image(session, base, baseClass), 0);
    EXPECT_EQ(ob_build_instance_image(session, child, childClass), 0);
    OB_GROUP* group = child;
    const ob_class_entry* entry = ob_get_class_entry(session, &group, childClass);
    EXPECT_EQ(entry->definition->imageCount, 5);
    EXPECT_EQ(entry->definition->systemImageCount, 0);
    EXPECT_EQ(entry->image[2].type, type_string);

    uint32_t count = 0;
    OB_FIELD_INFO* fields = ob_get_type_field_info(session, child, childClass, &count, &status, 0);
    // Three inherited fields, then the constant and the two variables: the last argument 0 keeps
    // constants in the list.
    ASSERT_EQ(count, 6u);
    EXPECT_STREQ(fields[0].name, "ia_open");
    EXPECT_EQ(fields[0].declaringGroup, child->id) << "it was declared again";
    EXPECT_EQ(fields[1].attributes, field_is_inherited | field_can_read | field_can_write);
    EXPECT_EQ(fields[3].attributes, field_is_constant | field_can_read);
}

TEST_F(InheritanceTest, LetsCodeUseFieldsByItsRelation) {
    finish(child, childClass);
    // In the same group as the child but not descended from w_base, so the common group alone must
    // open nothing but the public field.
    const ob_class_hndl stranger = declare(child, "w_other", system, window);
    struct {
        const char* name;
        int fromOwn, fromDescendant, fromStranger;
    } cases[] = {
        {"ia_open", 0, 0, 0}, {"ia_own", 1, -field_refused, -field_refused}, {"ia_kept", 2, 2, -field_refused}};
    for (const auto& one : cases) {
        EXPECT_EQ(find(base, baseClass, one.name, base, baseClass), one.fromOwn) << one.name;
        EXPECT_EQ(find(child, childClass, one.name, child, childClass), one.fromDescendant) << one.name;
        EXPECT_EQ(find(base, baseClass, one.name, child, stranger), one.fromStranger) << one.name;
    }
    EXPECT_EQ(ob_get_proto_access_type(session, child, childClass, base, baseClass), relation_descendant);
    EXPECT_EQ(ob_get_proto_access_type(session, base, baseClass, child, childClass), relation_other);
}

TEST(AccessTest, FollowsTheLevelOfTheMember) {
    // By relation: itself, itself with an inherited member, a descendant, any other; by level: public to system.
    const char* expected[] = {"1111", "1010", "1010", "1000"};
    // An inherited member is treated like one seen from a descendant even if the caller is the
    // class itself: 1010 permits public and protected, not private or system.
    const struct {
        int32_t relation, inAncestor;
    } callers[] = {{relation_same, 0}, {relation_same, 1}, {relation_descendant, 1}, {relation_other, 0}};
    for (int caller = 0; caller < 4; ++caller) {
        std::string allowed;
        for (int32_t access : {access_public, access_private, access_protected, access_system})
            allowed +=
                ob_is_class_member_accessable(nullptr, access, callers[caller].relation, callers[caller].inAncestor, 0)
                    ? '1'
                    : '0';
        EXPECT_EQ(allowed, expected[caller]) << caller;
    }
}

TEST_F(InheritanceTest, BringsTheClassesOfInheritedFields) {
    // A window with a control and a structure of its own, and a window that descends from it.
    OB_GROUP* tabs = newGroup("w_tabs.win");
    OB_GROUP* more = newGroup("w_more.win");
    const ob_class_hndl outer = declare(tabs, "w_tabs", system, window);
    // Nested in outer by the last argument, which also gives outer a field for it: the descendant
    // lists two fields below, though only istr_row is declared as one.
    const ob_class_hndl control = declare(tabs, "tab_1", system, root, outer);
    const ob_class_hndl record = declare(tabs, "str_row", system, structure);
    field(tabs, outer, "istr_row", record);
    finish(tabs, control);
    finish(tabs, record);
    finish(tabs, outer);
    const ob_class_hndl descendant = declare(more, "w_more", tabs, outer);

    // The control is a class of the descendant's own, which can have scripts; the structure stays the same type.
    const ob_class_hndl own = ob_type_reference(session, more, "tab_1");
    ASSERT_NE(own, no_class);
    // It resolves to itself, unlike a mere reference such as the structure's handle, which leads
    // to the group tabs.
    EXPECT_EQ(ob_classhndl_indirect(session, {more->id, own}), (ob_group_class_id{more->id, own}));
    EXPECT_EQ(ob_get_parent_class(session, {more->id, own}), (ob_group_class_id{tabs->id, control}));
    EXPECT_EQ(ob_get_within_class(session, {more->id, own}).handle, descendant);
    const ob_class_hndl structureType = ob_find_type_by_name(session, more, "str_row");
    EXPECT_EQ(ob_classhndl_indirect(session, {more->id, structureType}), (ob_group_class_id{tabs->id, record}));

    uint32_t count = 0;
    OB_FIELD_INFO* fields = ob_get_type_field_info(session, more, descendant, &count, &status, 1);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(fields[0].type, own);
    EXPECT_EQ(fields[1].type, structureType);

    // The two controls have one name, and that is no fault when the ancestor changes.
    tabs->modified = 100;
    // 99 is before 100, so the descendant counts as older than its ancestor and is really checked.
    more->compiled = 99;
    EXPECT_EQ(ob_validate_class(session, {more->id, descendant}, &count), nullptr);
}

TEST_F(InheritanceTest, IsTheSameAfterStoringAndLoading) {
    field(child, childClass, "ic_own", type_long);
    finish(child, childClass);
    ob_set_mode(session, mode_compiling);
    for (auto [group, type] : {std::pair{system, window}, {base, baseClass}, {child, childClass}})
        EXPECT_EQ(ob_build_instance_image(session, group, type), 0);
    EXPECT_EQ(ob_group_save(session, base->id, library_.c_str(), ""), 1);
    EXPECT_EQ(ob_group_save(session, child->id, library_.c_str(), ""), 1);

    // With another list of libraries it reads the groups itself.
    TestSession other({library_, libraries_.add("more.kzl")}, mode_deployed);
    ASSERT_TRUE(ob_open_typedef_group(other, library_.c_str(), "_typedef.grp", 0));
    const uint16_t id = ob_group_reference(other, library_.c_str(), "w_child", kind_window);
    OB_GROUP* loaded = groupOf(other, id);
    ASSERT_TRUE(loaded);
    // Other pointers prove that the groups were read from the library and are not those of the
    // first session.
    ASSERT_NE(loaded, child);
    const ob_class_hndl type = ob_type_reference(other, loaded, "w_child");
    const ob_group_class_id parent = ob_get_parent_class(other, {id, type});
    EXPECT_STREQ(ob_class_name(other, parent), "w_base");
    EXPECT_NE(groupOf(other, parent.group), base);
    uint16_t fieldType = 0, index = 0;
    EXPECT_NE(ob_type_field_search(other, loaded, type, "ic_own", &fieldType, &index), no_symbol);
    EXPECT_EQ(index, 3);
}

TEST_F(InheritanceTest, SeesAncestorsThatChanged) {
    finish(child, childClass);
    // Kept low so that base alone decides; a change at the very time of compiling, 100 and 100,
    // does not count as newer.
    system->modified = 1;
    base->modified = 100;
    child->compiled = 100;
    EXPECT_FALSE(ob_is_ancestor_newer(session, child, childClass));
    child->compiled = 99;
    EXPECT_TRUE(ob_is_ancestor_newer(session, child, childClass));

    uint32_t count = 0;
    // A class of the child's own name in the ancestor's group makes the conflict, which is looked
    // for only while the child is older.
    declare(base, "w_child", system, window);
    OB_CLASS_FAULT* faults = ob_validate_class(session, {child->id, childClass}, &count);
    ASSERT_EQ(count, 1u);
    EXPECT_EQ(faults->kind, ancestor_conflicting);
    EXPECT_STREQ(faults->otherGroup, "w_base");
    child->compiled = 100;
    EXPECT_EQ(ob_validate_class(session, {child->id, childClass}, &count), nullptr);
    // Older again and the conflict still there, but the call before, with 100, has noted the group
    // as sound, so the order of these calls matters.
    child->compiled = 99;
    EXPECT_EQ(ob_validate_class(session, {child->id, childClass}, &count), nullptr) << "a sound group is not looked at";
}

TEST_F(InheritanceTest, DeclaresItemsInOrderAndKeepsThemSorted) {
    int32_t notStored = 0;
    const ob_class_hndl colour =
        ob_type_declare(session, system, "colour", scope_system, slot_enum, no_class, no_class, 0, &notStored);
    ob_type_init_process(session, system, colour, this);
    // A 1 before the value says that it is given; with 0 the item gets its number in the order of
    // declaration, so cyan is 2 and does not go on from 10.
    ob_enum_entry_decl(session, system, colour, "blue", 0, 0);
    ob_enum_entry_decl(session, system, colour, "amber", 1, 10);
    ob_enum_entry_decl(session, system, colour, "cyan", 0, 0);
    // Sorts by name, so the list below begins with amber while the values stay as they were.
    ob_enum_decl_process(session, system, colour);

    uint32_t count = 0;
    OB_ENUM_INFO* items = ob_get_type_enum_info(session, child, colour, &count);
    std::string listed;
    for (uint32_t i = 0; i < count; ++i) listed += items[i].name + std::to_string(items[i].value) + " ";
    EXPECT_EQ(listed, "amber10 blue0 cyan2 ");
    EXPECT_STREQ(ob_get_enum_item_name(session, system, colour, 2), "cyan");

    uint16_t value = 0, group = no_group;
    ob_class_hndl type = no_class;
    // The search starts in child and has to reach the system group, which it reports.
    EXPECT_EQ(ob_enum_reference(session, child, "amber", &value, &type, &group), 1);
    EXPECT_EQ(value, 10);
    EXPECT_EQ(type, colour);
    EXPECT_EQ(group, system->id);
    EXPECT_EQ(ob_enum_reference(session, child, "pink", &value, &type, &group), 0);
}

}   // namespace
