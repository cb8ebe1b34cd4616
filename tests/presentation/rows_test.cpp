#include "fixture.h"

namespace {

constexpr char orders[] = "column(name=id type=long) column(name=customer) column(name=total type=decimal scale=2)";

TEST_F(Stores, KeepRowsAndItems) {
    expectStores(
        orders,
        {
            {"store.RowCount()", "0"},
            {"store.InsertRow(0)\n store.SetItem(1, \"customer\", \"O'Brien\")\n return store.GetItemString(1, 2)",
             "O'Brien"},
        });
}

}   // namespace
