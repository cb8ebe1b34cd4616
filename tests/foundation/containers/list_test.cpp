// Lists by their cursor, and hash tables by their order.

#include "foundation/containers/list.h"
#include "foundation/containers/hash_table.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

namespace {

std::string textOf(SH_LIST* list) {
    std::string all;
    for (const char* item : itemsOf<char>(list)) all += item;
    return all;
}

// Backwards over the ring, to see that both directions agree.
std::string reversedTextOf(SH_LIST* list) {
    // Uses the cursor of the list itself. The loop ends when it steps off the front, so the list
    // has no cursor afterwards.
    std::string all;
    for (void* item = shlist_get_last(list); item; item = shlist_get_prev(list)) all += static_cast<char*>(item);
    return all;
}

// The list is made in the context, so context must be declared first and ended last. The tests of
// hash tables share this fixture for its context.
class List : public testing::Test {
protected:
    void fill(const std::vector<const char*>& items) {
        // Inserting puts the item at the end, wherever the cursor is. The list takes pointers
        // without const, but the texts are not written to.
        for (const char* item : items) ASSERT_EQ(shlist_insert(list, const_cast<char*>(item)), 1);
    }
    const char* current() { return static_cast<const char*>(shlist_get_curr(list)); }
    ~List() override {
        shlist_delete(list);
        kzstg_end(context);
    }

    STG_CONTEXT* context = kzstg_begin(0);
    SH_LIST* list = shlist_new(context, nullptr);
};

using HashTable = List;

void* item(const char* text) {
    return const_cast<char*>(text);
}

// The opposite of the order of strcmp, so that its result cannot be confused with that of the
// default comparison.
int32_t backwards(void* a, void* b) {
    return -std::strcmp(static_cast<char*>(a), static_cast<char*>(b));
}

}   // namespace

TEST_F(List, RemovingMovesTheCursorOnAndOffTheEnd) {
    fill({"1", "2", "3"});
    shlist_get_first(list);
    // Removing returns the item and moves the cursor to the next one. Behind the last item there
    // is none, so the cursor is lost and a further removal returns null.
    EXPECT_STREQ(static_cast<char*>(shlist_remove(list)), "1");
    EXPECT_STREQ(current(), "2");
    shlist_get_last(list);
    EXPECT_STREQ(static_cast<char*>(shlist_remove(list)), "3");
    EXPECT_EQ(current(), nullptr);
    EXPECT_EQ(shlist_remove(list), nullptr);

    EXPECT_EQ(shlist_addafter(list, item("x")), 0) << "a list that is not empty needs a cursor";
    EXPECT_EQ(shlist_addbefore(list, item("x")), 0);
    EXPECT_EQ(textOf(list), "2");

    // Once the list is empty the same call works without a cursor, since there is only one place
    // to insert.
    shlist_get_first(list);
    shlist_remove(list);
    EXPECT_EQ(shlist_get_count(list), 0u);
    EXPECT_EQ(shlist_addbefore(list, item("y")), 1);
    EXPECT_EQ(textOf(list), "y");
}

TEST_F(List, InsertsOnBothSidesOfTheCursor) {
    fill({"b", "d"});
    shlist_get_first(list);
    // The new item becomes the current one, on either side. That is why the test goes back to an
    // end before each insertion.
    shlist_addafter(list, item("c"));
    EXPECT_STREQ(current(), "c");
    shlist_get_first(list);
    shlist_addbefore(list, item("a"));
    EXPECT_STREQ(current(), "a");
    shlist_get_last(list);
    // From abcd this makes abc-d, and the e after the last item then gives abc-de. Reading it
    // backwards checks the links of the other direction too.
    shlist_addbefore(list, item("-"));
    shlist_get_last(list);
    shlist_addafter(list, item("e"));
    EXPECT_EQ(textOf(list), "abc-de");
    EXPECT_EQ(reversedTextOf(list), "ed-cba");
    EXPECT_EQ(shlist_get_next(list), nullptr) << "walking off an end takes the cursor away";
}

TEST_F(List, SortsACopyOrItself) {
    fill({"b", "c", "a"});
    // Without flags the result is a separate array, which the caller frees through the context,
    // and the list keeps its order.
    void** sorted = shlist_sort(list, nullptr, 0);
    EXPECT_STREQ(static_cast<char*>(sorted[0]), "a");
    EXPECT_STREQ(static_cast<char*>(sorted[2]), "c");
    EXPECT_EQ(textOf(list), "bca");
    kzstg_fee(context, sorted);

    // Rebuilding puts the sorted order into the list. As the array is freed as well, there is
    // nothing to return.
    EXPECT_EQ(shlist_sort(list, backwards, shlist_sort_rebuild | shlist_sort_free_array), nullptr);
    EXPECT_EQ(textOf(list), "cba");
    EXPECT_EQ(reversedTextOf(list), "abc");

    // This flag empties the list and leaves its items only in the array.
    sorted = shlist_sort(list, nullptr, shlist_sort_empty);
    EXPECT_STREQ(static_cast<char*>(sorted[1]), "b");
    EXPECT_EQ(shlist_get_count(list), 0u);
    kzstg_fee(context, sorted);
    // An empty list yields no array, so there is nothing to free.
    EXPECT_EQ(shlist_sort(list, nullptr, 0), nullptr);
}

TEST_F(List, LetsAVisitorRemoveWhatItVisits) {
    fill({"a", "b", "c"});
    shlist_get_first(list);
    // Removing moves the cursor while the traversal is under way, so the traversal must not depend
    // on the item just visited. The list is passed a second time as the argument of the visitor.
    auto removeIt = [](void*, void* from) { return shlist_remove(static_cast<SH_LIST*>(from)) ? 1 : 0; };
    EXPECT_EQ(shlist_traversal(list, list, removeIt), 1);
    EXPECT_EQ(shlist_get_count(list), 0u);
}

// The same changes are made to a vector, which tells what each removal must return and what must
// remain.
TEST_F(List, StaysWholeUnderManyChanges) {
    std::vector<uintptr_t> expected;
    uint32_t random = 1;
    // The values start at 1 because a null item could not be told from the end of the list.
    for (uintptr_t value = 1; value <= 20000; ++value) {
        random = random * 1103515245 + 12345;
        // Two bits decide: three of their four values insert and one removes, so the list grows in
        // the long run.
        if (random >> 16 & 3) {
            shlist_insert(list, reinterpret_cast<void*>(value));
            expected.push_back(value);
        } else if (!expected.empty()) {
            // The remainder is less than the number of items, so the walk stays on the list. The
            // limit of 50 keeps the test quick.
            size_t steps = (random >> 20) % std::min<size_t>(expected.size(), 50);
            shlist_get_first(list);
            for (size_t i = 0; i < steps; ++i) shlist_get_next(list);
            ASSERT_EQ(reinterpret_cast<uintptr_t>(shlist_remove(list)), expected[steps]);
            expected.erase(expected.begin() + steps);
        }
    }
    ASSERT_EQ(shlist_get_count(list), expected.size());
    size_t at = expected.size();
    for (void* value = shlist_get_last(list); value; value = shlist_get_prev(list))
        ASSERT_EQ(reinterpret_cast<uintptr_t>(value), expected[--at]);
    // Having come down to 0 proves that the walk backwards did not stop early.
    EXPECT_EQ(at, 0u);
}

TEST_F(HashTable, IteratesInTheOrderOfItsHash) {
    // Saved files depend on this order. The second text has a negative hash, the third the most negative one.
    SH_HASH* table = shhash_new(7, nullptr, 1, 0, context, nullptr);
    const char* texts[] = {"ab", "CustomerOrderDetailWindow01", "\x80 @ @ @ @ @ @ @ @ @ @ @ @", "b",
                           "a",  "customer_order_details"};
    for (const char* text : texts) EXPECT_EQ(shhash_insert(table, item(text)), 1);
    // An equal text is not stored again. The 2 says so, and the count stays at 6.
    EXPECT_EQ(shhash_insert(table, item("ab")), 2);
    EXPECT_EQ(table->count, 6u);

    std::vector<const void*> order;
    for (void* text = shhash_get_first(table); text; text = shhash_get_next(table)) order.push_back(text);
    // Compares addresses, not texts: the table must hand out the very pointers it was given.
    EXPECT_EQ(order, (std::vector<const void*>{texts[1], texts[3], texts[5], texts[2], texts[0], texts[4]}));
    EXPECT_EQ(shhash_get_next(table), nullptr);

    SH_HASH_STATISTICS statistics;
    shhash_statistics(table, &statistics);
    EXPECT_EQ(statistics.idealLength, 1.0);
    // Six texts average 1.5 when they share four chains. With none longer than 2, that is two
    // chains of two and two of one.
    EXPECT_EQ(statistics.averageLength, 1.5);
    EXPECT_EQ(statistics.longest, 2u);

    EXPECT_EQ(shhash_clear(table), 7);
    // Clearing an empty table is allowed, and the table can still be searched afterwards.
    EXPECT_EQ(shhash_clear(table), 0);
    EXPECT_EQ(shhash_get_first(table), nullptr);
    EXPECT_EQ(shhash_search(table, "ab"), nullptr);
    shhash_delete(table);
}

TEST_F(HashTable, FindsAndRemovesEqualKeysInTheirOrder) {
    struct Row {
        const char* name;
        int number;
    };
    std::vector<Row> rows;
    for (int i = 0; i < 3000; ++i) rows.push_back({i % 3 ? "other" : "style", i});
    // The last argument of shhash_new_arg arrives here as prefix. It is a number in the guise of a
    // pointer: 1 skips the first letter, so "style" is found as "tyle".
    auto nameOf = [](void* row, void* prefix) -> void* {
        return const_cast<char*>(static_cast<Row*>(row)->name + reinterpret_cast<uintptr_t>(prefix));
    };
    SH_HASH* table = shhash_new_arg(1, nameOf, 0, 0, context, nullptr, reinterpret_cast<void*>(1));
    // The table holds the addresses of the rows, so the vector must be complete before the first
    // insertion.
    for (Row& row : rows) shhash_insert(table, &row);

    int expected = 0;
    // Every third row is a "style": 0, 3, 6 and so on to 2997. They must come in the order of
    // insertion, and expected ends at 3000.
    for (void* row = shhash_search(table, "tyle"); row; row = shhash_searchNext(table, "tyle"), expected += 3) {
        EXPECT_EQ(shhash_search_unique(table, "ther"), &rows[1]) << "this search leaves the position alone";
        ASSERT_EQ(static_cast<Row*>(row)->number, expected);
    }
    EXPECT_EQ(expected, 3000);
    EXPECT_EQ(shhash_remove(table), nullptr) << "the search ran off the end";

    shhash_search(table, "tyle");
    // Removes the row at which the last search stopped. The same search then finds the next equal
    // one.
    EXPECT_EQ(shhash_remove(table), &rows[0]);
    EXPECT_EQ(shhash_search(table, "tyle"), &rows[3]);
    EXPECT_EQ(table->count, 2999u);
    shhash_delete(table);
}

TEST_F(HashTable, ComparesListsOfTextsAsKeys) {
    // The lists belong to the context of the fixture and live until the test is over.
    auto keyOf = [&](std::vector<const char*> texts) {
        SH_LIST* key = shlist_new(context, nullptr);
        for (const char* text : texts) shlist_insert(key, item(text));
        return key;
    };
    SH_HASH* table = shhash_new(5, nullptr, 1, 1, context, nullptr);
    // Joined together, the first two both read "abc". They are different keys all the same,
    // because the texts are divided differently.
    SH_LIST *split = keyOf({"ab", "c"}), *splitElsewhere = keyOf({"a", "bc"}), *same = keyOf({"ab", "c"});
    EXPECT_EQ(shhash_insert(table, split), 1);
    // After the insertion the key has no cursor, so nobody may count on a place kept in it.
    EXPECT_EQ(split->current, nullptr);
    EXPECT_EQ(shhash_search(table, splitElsewhere), nullptr);
    EXPECT_EQ(shhash_insert(table, splitElsewhere), 1);
    EXPECT_EQ(shhash_insert(table, same), 2);
    // An equal list finds the one stored first, not itself.
    EXPECT_EQ(shhash_search_unique(table, same), split);
}
