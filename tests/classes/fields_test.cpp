// Fields that are no plain variables: declared again, with initial values, and those that are functions in truth.

#include "fixture.h"
#include "objmgr/session/session_memory.h"

namespace {

class FieldsTest : public ClassesTest {
protected:
    // The class is left unfinished here, so that a test can add its fields and then call finish
    // itself.
    FieldsTest() { baseClass = declare(base, "w_base", system, window); }

    // Names the fields that have a place in an object, in the order of their places and each
    // followed by a blank. The last argument 1 leaves out constants and indirect fields, which 0
    // would list too; the list is on the session's heap and is given back here.
    std::string imageOf(OB_GROUP* group, ob_class_hndl type) {
        uint32_t count = 0;
        OB_FIELD_INFO* fields = ob_get_type_field_info(session, group, type, &count, &status, 1);
        std::string names;
        for (uint32_t i = 0; i < count; ++i) names += std::string(fields[i].name) + " ";
        kzstg_fee(session->heap, fields);
        return names;
    }
    // The place in the image, not the symbol number that field returns; -1 when the name is not
    // found.
    int imageIndex(OB_GROUP* group, ob_class_hndl type, const char* name) {
        uint16_t fieldType = 0, index = 0;
        return ob_type_field_search(session, group, type, name, &fieldType, &index) == no_symbol ? -1 : index;
    }

    ob_class_hndl baseClass;
};

TEST_F(FieldsTest, HaveTheirIndexInTheImageWhateverIsDeclaredAgain) {
    field(base, baseClass, "il_first", type_long);
    field(base, baseClass, "il_limit", type_long, access_public, field_constant);
    finish(base, baseClass);
    const ob_class_hndl childClass = declare(child, "w_child", base, baseClass);
    field(child, childClass, "il_limit", type_long);   // the ancestor's has no place in objects
    field(child, childClass, "il_first", type_long);
    field(child, childClass, "il_last", type_long);
    finish(child, childClass);
    // il_first keeps the ancestor's place 0 although it is declared again; il_limit takes none, so
    // il_last follows at 1.
    EXPECT_EQ(imageOf(child, childClass), "il_first il_last ");
    EXPECT_EQ(imageIndex(child, childClass, "il_last"), 1);

    ob_type_field_delete(session, child, childClass, "il_last");
    EXPECT_EQ(imageOf(child, childClass), "il_first ");
    ASSERT_EQ(ob_type_field_add(session, child, childClass, "il_new", type_long), 0);
    EXPECT_EQ(imageIndex(child, childClass, "il_new"), 1);
    // The result is 1 for a rename that was done; the second call gets 0 since il_new is gone by
    // then.
    EXPECT_EQ(ob_type_field_rename(session, child, childClass, "il_new", "il_newer"), 1);
    EXPECT_EQ(ob_type_field_rename(session, child, childClass, "il_new", "il_newest"), 0);
    EXPECT_EQ(imageIndex(child, childClass, "il_newer"), 1);

    // A field more in the ancestor moves those after it, in whatever group they are.
    ob_type_field_add(session, base, baseClass, "il_more", type_long);
    // base now has il_first and il_more at 0 and 1, so il_newer goes from 1 to 2 without a call
    // for child.
    EXPECT_EQ(imageIndex(child, childClass, "il_newer"), 2);
}

TEST_F(FieldsTest, LoseThoseWithInitialValuesWhenTheyAreDeclaredAnew) {
    const uint16_t limit = field(base, baseClass, "il_limit", type_string),
                   other = field(base, baseClass, "il_other", type_string);
    const uint32_t position = ob_add_const_data(session, base->constants, "ten", constant_text, 1, 4);
    const uint16_t* flags = ob_set_field_init_value(session, base, baseClass, limit, position);
    ASSERT_NE(flags, nullptr);
    EXPECT_EQ(*flags, 0x1300);
    EXPECT_EQ(ob_get_field_init_value(session, base, baseClass, limit), position);
    EXPECT_EQ(ob_set_field_init_value(session, base, baseClass, 99, position), nullptr);

    // A second declaration gives no symbol but tells through initialised whether the field has an
    // initial value.
    int32_t initialised = 0, refused = 0;
    EXPECT_EQ(
        ob_type_field_decl(session, base, baseClass, "il_limit", 0, 0, type_string, nullptr, &initialised, &refused),
        no_symbol);
    EXPECT_EQ(initialised, 1);
    ob_type_field_decl(session, base, baseClass, "il_other", 0, 0, type_string, nullptr, &initialised, &refused);
    EXPECT_EQ(initialised, 0);

    // Both fields have been declared twice by now, so the initial value alone decides that
    // il_limit goes. The image closes up, il_other being at place 0, while its symbol number other
    // stays valid.
    ob_type_field_clear_instvars(session, base, baseClass);
    EXPECT_EQ(imageIndex(base, baseClass, "il_limit"), -1);
    EXPECT_EQ(imageIndex(base, baseClass, "il_other"), 0);
    EXPECT_EQ(ob_get_field_symtab(session, base, baseClass)->at(other)->cell.type, type_string);
}

TEST_F(FieldsTest, KeepTheirTextsInTheGroupWhileARoutineIsCompiled) {
    const uint16_t caption = field(base, baseClass, "is_caption", type_string);
    OB_DATA_NODE& cell = ob_get_field_symtab(session, base, baseClass)->at(caption)->cell;
    cell.text = ob_dup_string(session, "main");
    cell.setNull(false);
    // A routine under compilation has a constant pool of its own. The default text must go to the
    // group's pool instead, because the image belongs to the class and not to the routine;
    // position_in_group marks that.
    ob_routine open{};
    open.constants = ob_init_conpool(session, 100, base->pool);
    ob_set_mode(session, mode_compiling);
    session->current_routine = &open;
    EXPECT_EQ(ob_build_instance_image(session, base, baseClass), 0);
    EXPECT_EQ(session->current_routine, &open);
    // open is a local variable and the session lives on after the test body, so the pointer must
    // not stay.
    session->current_routine = nullptr;
    OB_GROUP* group = base;
    const OB_DATA_NODE& value = ob_get_class_entry(session, &group, baseClass)->image[0];
    EXPECT_EQ(value.style(), const_style);
    EXPECT_TRUE(value.value & position_in_group);
}

TEST_F(FieldsTest, NameTheFunctionsOfIndirectOnes) {
    field(base, baseClass, "il_plain", type_long);
    const uint16_t both = field(base, baseClass, "is_both", type_string, access_public, field_indirect);
    const uint16_t readOnly = field(base, baseClass, "is_read", type_string, access_public, field_indirect);
    OB_CONPOOL* names = ob_get_field_symtab(session, base, baseClass)->names;
    const auto name = [&](const char* text) {
        return ob_add_const_data(session, names, text, constant_text, 1, static_cast<uint32_t>(std::strlen(text) + 1));
    };
    // Row 0 names the function that sets, row 1 the one that gets; no_position stands for a
    // missing one, which turns up as a null name and a missing field_can_write.
    const ob_indirect_row set = {{name("setBoth"), 0}, {}, {}}, get = {{name("getBoth"), 0}, {}, {}},
                          none = {{no_position, 0}, {}, {}}, read = {{name("getRead"), 0}, {}, {}};
    const ob_indirect_row bothRows[] = {set, get}, readRows[] = {none, read};
    ob_field_decl_indattr_funcs(session, base, baseClass, both, bothRows, 2);
    ob_field_decl_indattr_funcs(session, base, baseClass, readOnly, readRows, 2);

    uint32_t count = 0;
    OB_FIELD_INFO* fields = ob_get_type_field_info(session, base, baseClass, &count, &status, 0);
    ASSERT_EQ(count, 3u);
    EXPECT_STREQ(fields[1].functions[0], "setBoth");
    EXPECT_STREQ(fields[1].functions[1], "getBoth");
    EXPECT_EQ(fields[1].functions[2], nullptr);
    EXPECT_EQ(fields[1].attributes, field_is_indirect | field_can_write | field_can_read);
    EXPECT_EQ(fields[2].functions[0], nullptr);
    EXPECT_EQ(fields[2].attributes, field_is_indirect | field_can_read);
    EXPECT_EQ(imageOf(base, baseClass), "il_plain ");

    uint16_t type = 0;
    const ob_indirect_row* rows = ob_field_get_indattr_funcs(session, base, baseClass, both, &type);
    EXPECT_STREQ(names->textAt(rows[1].words[0]), "getBoth");
    EXPECT_EQ(type, type_string);
}

TEST_F(FieldsTest, TakeTheFunctionsOfAClassFromTheNearestAncestorWithAny) {
    const ob_class_hndl childClass = declare(child, "w_child", base, baseClass);
    ob_class_hndl type = childClass;
    // The 7 shows that a search without success writes the count as well.
    uint16_t count = 7;
    EXPECT_EQ(ob_type_indattr_search(session, child, &type, &count), nullptr);
    EXPECT_EQ(count, 0);
    // The class keeps this pointer and no copy, as the search returns it below, so the rows have
    // to live as long as the group; hence its pool.
    auto* rows = static_cast<ob_indirect_row*>(kzstg_alc(session->heap, 2 * sizeof(ob_indirect_row), base->pool));
    ob_type_decl_indattr_funcs(session, base, baseClass, rows, 2);
    // The search moves type to the class where it found the rows, so it starts again from the
    // child.
    type = childClass;
    EXPECT_EQ(ob_type_indattr_search(session, child, &type, &count), rows);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(type, baseClass);
}

TEST_F(FieldsTest, BelongToTheAncestorsStructureThroughSeveralGroups) {
    const ob_class_hndl record = declare(base, "str_row", system, structure);
    finish(base, record);
    field(base, baseClass, "istr_row", record);
    finish(base, baseClass);
    const ob_class_hndl childClass = declare(child, "w_child", base, baseClass);
    finish(child, childClass);
    OB_GROUP* last = newGroup("w_last");
    const ob_class_hndl lastClass = declare(last, "w_last", child, childClass);
    finish(last, lastClass);
    // Only the first pair is spelled out: it gives the list its element type, and the second is
    // converted to it.
    for (auto [group, type] : {std::pair{child, childClass}, {last, lastClass}}) {
        uint32_t count = 0;
        OB_FIELD_INFO* fields = ob_get_type_field_info(session, group, type, &count, &status, 1);
        ASSERT_EQ(count, 1u) << status;
        // The type is a handle of the group asked, so it is resolved together with that group; the
        // one structure of base must come out, also two groups away.
        EXPECT_EQ(ob_classhndl_indirect(session, {group->id, fields[0].type}), (ob_group_class_id{base->id, record}));
    }
}

}   // namespace
