/*
 * Checks the tables through which a call or an event finds its routine. A descendant's table
 * begins with the rows of its ancestor; a routine with the same name and arguments replaces the
 * entry in its row, and a new overload is put behind. The ancestor therefore has to be finished
 * before the descendant is built. The tests compare the vtable_id of prototypes across both
 * classes, rebuild a table from the rows that a class implements itself, and look at the sorted
 * event rows.
 */
#include "fixture.h"

#include "objmgr/classes/declaration_state.h"
#include "objmgr/classes/function_tables.h"

namespace {

class FunctionTablesTest : public ClassesTest {
protected:
    ob_class_entry* entryOf(OB_GROUP* group, ob_class_hndl type) { return ob_get_class_entry(session, &group, type); }
    // Leaves out the spare row behind the last, which rowCount does not count.
    static std::string rowsOf(const ob_class_entry* entry) {
        return {reinterpret_cast<const char*>(entry->functionTable),
                entry->definition->rowCount * sizeof(ob_vtable_row)};
    }
};

TEST_F(FunctionTablesTest, ACallFindsTheNearestRoutineInTheSameRow) {
    const ob_class_hndl ancestor = declare(base, "w_base", system, window);
    begin(base, ancestor);
    const uint16_t number = function(base, ancestor, "f", {{type_long}});
    const uint16_t other = function(base, ancestor, "g", {});
    const uint16_t opened = function(base, ancestor, "opened", {}, type_long, access_public, true);
    finish(base, ancestor);

    const ob_class_hndl type = declare(child, "w_child", base, ancestor);
    begin(child, type);
    const uint16_t again = function(child, type, "f", {{type_long}});
    const uint16_t overload = function(child, type, "f", {{type_string}});
    const uint16_t openedAgain = function(child, type, "opened", {}, type_long, access_public, true);
    finish(child, type);

    ob_class_entry *from = entryOf(base, ancestor), *to = entryOf(child, type);
    const auto rowIn = [](const ob_class_entry* entry, uint16_t prototype) {
        return static_cast<uint16_t>(entry->protoRecords[prototype].vtable_id);
    };
    EXPECT_EQ(rowIn(to, again), rowIn(from, number));
    EXPECT_EQ(rowIn(to, openedAgain), rowIn(from, opened));
    EXPECT_EQ(rowIn(to, overload), from->definition->rowCount);
    EXPECT_EQ(to->definition->rowCount, from->definition->rowCount + 1);
    EXPECT_EQ(to->functionTable[rowIn(from, number)].group, child->id);
    EXPECT_EQ(to->functionTable[rowIn(from, other)].group, base->id);
    EXPECT_EQ(to->functionTable[to->definition->rowCount].prototype, no_symbol);   // the spare row

    // As after storing and loading: the class has the rows that it implements, and takes the others from its ancestor.
    const std::string before = rowsOf(to);
    // The three own rows are f with a long, f with a string, and opened; g stays the ancestor's.
    // Wiping the ids afterwards makes sure that the rebuilding sets them anew.
    to->ownRows = ob_collect_own_vtable_entries(session, child, to);
    EXPECT_EQ(to->definition->ownRowCount, 3);
    for (uint16_t i = 0; i < to->definition->prototypeCount; ++i) to->protoRecords[i].vtable_id = ob_vtable_id::none;
    ob_build_class_vtable_map(session, child, to);
    EXPECT_EQ(rowsOf(to), before);
    EXPECT_EQ(rowIn(to, overload), from->definition->rowCount);
    EXPECT_EQ(to->definition->ownRowCount, 0);
}

TEST_F(FunctionTablesTest, EventsAreSortedByTheirTokens) {
    const ob_class_hndl type = declare(base, "w_base", system, window);
    begin(base, type);
    // c and d share the token 30, so d, declared later, gets no event row; sorted, the tokens are
    // 10, 20, 30 and the last row leads to c, prototype 0.
    const std::vector<std::pair<const char*, uint16_t>> events = {{"c", 30}, {"a", 10}, {"d", 30}, {"b", 20}};
    for (const auto& [name, token] : events) {
        const uint16_t index = function(base, type, name, {}, type_long, access_public, true);
        // Has to happen before finish, which does the sorting.
        declarationsOf(session).protoRecords[index].token_id = token;
    }
    finish(base, type);
    const ob_class_entry* entry = entryOf(base, type);
    ASSERT_EQ(entry->definition->eventRowCount, 3);   // each token leads to one event
    for (int i = 0; i < 3; ++i) EXPECT_EQ(entry->eventRows[i].token, 10 * (i + 1));
    EXPECT_EQ(entry->eventRows[2].row, entry->protoRecords[0].vtable_id);
}

}   // namespace
