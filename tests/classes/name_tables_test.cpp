#include "records_fixture.h"

#include "objmgr/values/cell.h"

namespace {

class NameTablesTest : public RecordsTest {
protected:
    NameTablesTest() { ob_looksym_init(session, &names, 17, 10, 120, pool); }

    uint16_t declare(const std::string& name) { return ob_looksym_declare(session, &names, name.c_str(), &status); }
    uint16_t find(const std::string& name) { return ob_looksym_reference(session, &names, name.c_str()); }
    void storeAndRead() {
        const std::string bytes = stored([&] { return ob_looksym_write(session, &names); });
        EXPECT_EQ(from(bytes, [&] { return ob_looksym_read(session, &names, pool); }), 0);
        EXPECT_EQ(rest, 0u);
    }

    OB_LOOKSYM names;
    int32_t status = -1;
};

TEST_F(NameTablesTest, EveryIndexStaysWhatItIs) {
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(declare("name" + std::to_string(i)), i);
    EXPECT_EQ(declare("name5"), 5);
    EXPECT_EQ(status, name_declared);
    ob_looksym_delete(session, &names, 7);
    EXPECT_EQ(ob_looksym_rename(session, &names, "name8", "other"), name_declared);
    EXPECT_EQ(ob_looksym_rename(session, &names, "name8", "third"), name_no_table);

    for (const char* when : {"as declared", "as read"}) {
        SCOPED_TRACE(when);
        for (int i = 0; i < 1000; ++i)
            EXPECT_EQ(find("name" + std::to_string(i)), i == 7 || i == 8 ? no_symbol : i) << i;
        EXPECT_EQ(find("other"), 8);
        EXPECT_EQ(find("NAME5"), no_symbol);
        storeAndRead();
    }
    EXPECT_EQ(declare("name7"), 1000);   // a freed index is not used again
}

TEST_F(NameTablesTest, KeepsSeveralSymbolsOfOneName) {
    const uint16_t first = declare("f");
    declare("g");
    const uint16_t second = ob_looksym_dup_declare(session, &names, "f", &status);
    const uint16_t third = ob_looksym_dup_declare(session, &names, "f", &status);
    storeAndRead();
    EXPECT_EQ(find("f"), first);
    EXPECT_EQ(ob_looksym_next_reference(session, &names, "f", first), second);
    ob_looksym_delete(session, &names, second);
    EXPECT_EQ(ob_looksym_next_reference(session, &names, "f", first), third);
    EXPECT_EQ(ob_looksym_next_reference(session, &names, "f", third), no_symbol);
    EXPECT_EQ(find("f"), first);

    session->declare_flag = 1;
    EXPECT_EQ(declare("f"), no_symbol);
    EXPECT_EQ(status, name_known);
}

TEST_F(NameTablesTest, AFullTableRefusesTheNameAndStaysWhole) {
    const int most = 65535 / 20;
    for (int i = 0; i < most; ++i) ASSERT_EQ(declare("n" + std::to_string(i)), i);
    EXPECT_EQ(declare("one more"), no_symbol);
    EXPECT_EQ(status, name_not_stored);
    EXPECT_EQ(find("one more"), no_symbol);
    storeAndRead();
    EXPECT_EQ(find("n" + std::to_string(most - 1)), most - 1);
}

TEST_F(NameTablesTest, KeepsVariablesWithTypeFlagsAndBounds) {
    const uint16_t number = ob_var_declare(session, &names, "i", short_flags, 3, type_integer, &status);
    EXPECT_EQ(status, 0);
    struct {
        OB_ARRAY_DEF definition;
        OB_ARRAY_DIM bounds;
    } given = {{0x4001, 0}, {0, 5}};
    const uint16_t array =
        ob_array_declare(session, &names, "a", long_flags | cell_array, 9, type_long, &given.definition, &status);
    storeAndRead();
    uint16_t type, flags;
    EXPECT_EQ(ob_var_reference(session, &names, "i", &type, &flags), number);
    EXPECT_EQ(type, type_integer);
    EXPECT_EQ(flags, short_flags);
    EXPECT_EQ(names.at(number)->declaration, 3);
    EXPECT_EQ(ob_var_reference(session, &names, "a", &type, &flags), array);
    EXPECT_EQ(flags, array_flags);
    auto* stored = names.names->at<OB_ARRAY_DEF>(names.at(array)->bounds);
    EXPECT_EQ(stored->flags, long_flags);
    EXPECT_EQ(stored->bounds()->upper, 5);

    session->declare_flag = 1;
    EXPECT_EQ(ob_var_declare(session, &names, "i", short_flags, 3, type_integer, &status), no_symbol);
    EXPECT_EQ(status, 2);
}

class GlobalSymbolsTest : public RecordsTest {
protected:
    std::string write() {
        return stored([&] { return ob_glbsym_write(session, group->globals); });
    }
};

TEST_F(GlobalSymbolsTest, AClassKeepsItsLowestLevel) {
    const uint16_t index = ob_add_glbsym_class(session, group, "w_main", global_reference, 3, 7, 1, 0x8001);
    EXPECT_EQ(ob_add_glbsym_class(session, group, "W_MAIN", global_reference, 1, 8, 2, 0x8002), index);
    EXPECT_EQ(ob_add_glbsym_class(session, group, "w_main", global_reference, 2, 9, 3, 0x8003), index);
    const OB_GLBSYM_ENTRY& entry = group->globals->entries[index];
    EXPECT_EQ(entry.level(), 1);
    EXPECT_EQ(entry.group, 9);
    EXPECT_EQ(group->globals->count, 1u);
    ob_glbsym_set_ref_level(session, group->globals, index, 1, 1);
    EXPECT_FALSE(entry.isAncestorReference());
    ob_glbsym_set_ref_level(session, group->globals, index, 0, 1);
    EXPECT_TRUE(entry.isAncestorReference());
    EXPECT_EQ(entry.level(), 0);
}

TEST_F(GlobalSymbolsTest, FindsDeclarationsAloneAndInTheirOrder) {
    ob_add_glbsym_func(session, group, "f_one", global_reference, 1, 1);
    const uint16_t function = ob_add_glbsym_func(session, group, "f_one", global_declaration, 2, 2);
    const uint16_t variable = ob_add_glbsym_var(session, group, "g_two", global_declaration, 3, 3);
    OB_GLBSYM_ENTRY* entries = group->globals->entries;
    EXPECT_EQ(ob_glbsym_decl_search(session, group, "F_One", global_function), entries + function);
    EXPECT_EQ(ob_glbsym_decl_search(session, group, "f_one", global_variable), nullptr);
    uint32_t position = 0;
    EXPECT_EQ(ob_next_glbsym_decl(session, group->globals, global_any, &position), entries + function);
    EXPECT_EQ(ob_next_glbsym_decl(session, group->globals, global_any, &position), entries + variable);
    EXPECT_EQ(ob_next_glbsym_decl(session, group->globals, global_any, &position), nullptr);
}

TEST_F(GlobalSymbolsTest, StoresReferencesUnresolvedExceptInExecutables) {
    for (int i = 0; i < 30; ++i)
        ob_add_glbsym_func(session, group, ("f" + std::to_string(i)).c_str(), i % 2, 0xC000, 0xFFFF);
    for (uint32_t i = 0; i < 30; ++i) group->globals->entries[i].flags |= 1 << 5;
    for (auto [mode, resolved] : {std::pair{mode_idle, 0}, std::pair{mode_building, 15}}) {
        session->mode = mode;
        OB_GLBSYM* read = from(write(), [&] { return ob_glbsym_read(session, 10, pool); });
        ASSERT_TRUE(read);
        ASSERT_EQ(read->count, 30u);
        int count = 0;
        for (uint32_t i = 0; i < 30; ++i) {
            EXPECT_EQ(read->entries[i].name, group->globals->entries[i].name);
            count += read->entries[i].scope() == global_reference && read->entries[i].isResolved();
        }
        EXPECT_EQ(count, resolved);
    }
    EXPECT_TRUE(group->globals->entries[0].isResolved());   // only the stored ones change
}

TEST_F(GlobalSymbolsTest, ReadsTheFormOfOldVersions) {
    std::string old;
    for (uint16_t word : {2, 8, 1, 2, 3, 4, 12, 5, 6, 7, 8}) append(old, static_cast<uint16_t>(word));
    OB_GLBSYM* read = from(old, [&] { return ob_old_glbsym_read(session, 10, pool); });
    ASSERT_TRUE(read);
    const OB_GLBSYM_ENTRY& second = read->entries[1];
    EXPECT_EQ(second.name, 12u);
    EXPECT_EQ(second.group, 5);
    EXPECT_EQ(second.type, 6);
    EXPECT_EQ(second.target, 7);
    EXPECT_EQ(second.flags, 8);
}

}   // namespace
