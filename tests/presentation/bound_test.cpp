#include "database/pipeline/pipeline.h"
#include "fixture.h"
#include "foundation/containers/list.h"
#include "platform/near_stack.h"

namespace {

// What the run time calls by itself, with numbers of presentations.
class BoundEntries : public Stores {
protected:
    static std::string item(uint32_t object, int32_t row, int32_t column, int32_t size = 100) {
        char text[100];
        const int16_t status = engineEntry<int16_t(uint32_t, int32_t, int32_t, char*, int32_t, int32_t, int32_t)>(
            "rsGetItemString")(object, row, column, text, size, 0, 1);
        return status ? std::to_string(status) : text;
    }
    template <class... Arguments>
    static int32_t call(const char* entry, Arguments... arguments) {
        return engineEntry<int32_t(Arguments...)>(entry)(arguments...);
    }
};

TEST_F(BoundEntries, ReadAndCorrectTheRowsOfAReport) {
    expectStores("column(name=id type=long) column(name=name)",
                 {{"store.ImportString(\"1~tÄpfel~n2~tb~n3~t\")\n store.ResetUpdate()\n return "
                   "store.SaveAs(\"all.kwr\", SaveReport, false)",
                   "1"}});
    const uint32_t report = engineEntry<uint32_t(const char16_t*, obThis*)>("rsLoadFile")(u"all.kwr", nullptr);
    ASSERT_NE(report, 0u);
    EXPECT_EQ(item(report, 1, 1), "-6");   // its rows are read by another call
    EXPECT_EQ(call("rsLoadDataProg", u"all.kwr", report), 1);
    EXPECT_EQ(item(report, 1, 2), "Äpfel");
    EXPECT_EQ(item(report, 1, 2, 2), "");   // half a character is none
    EXPECT_EQ(call("rsGetItemLength", report, 1, 2, 0, 0), 6);

    EXPECT_EQ(call("rsSetItemString", report, 2, 2, ""), 1);
    EXPECT_EQ(item(report, 2, 2), "");
    EXPECT_EQ(call("rsSetItemString", report, 2, 2, nullptr), 1);
    EXPECT_EQ(item(report, 2, 2), "-6");
    EXPECT_EQ(call("rsGetNextModifiedRow", report, 0, 0), 2);
    EXPECT_EQ(call("rsSetItemStatus", report, 2, 0, 0, 0), 1);
    EXPECT_EQ(call("rsGetNextModifiedRow", report, 0, 0), 0);
    EXPECT_EQ(call("rsRowsDiscard", report, 1, 2, 0), 1);
    EXPECT_EQ(item(report, 1, 1), "3");
    EXPECT_EQ(call("rsSetItemString", report, 1, 1, "three"), -1);

    engineEntry<void(uint32_t)>("rsFree")(report);
    EXPECT_EQ(item(report, 1, 1), "-1");
    EXPECT_EQ(engineEntry<uint32_t(const char16_t*, obThis*)>("rsLoadFile")(u"nothing.kwr", nullptr), 0u);
}

// A grid for rows that a database has refused.
TEST_F(BoundEntries, DescribeAGridForTheDataPipeline) {
    onNearStack([] {
        struct __attribute__((packed)) {
            char unused[4];
            uint16_t count;
            struct __attribute__((packed)) {
                char name[41];
                uint8_t type;
                uint32_t width, heading, zero;
                char unused[10];
            } columns[2];
        } described = {"", 2, {{"column_1", 1, 256, 0, 0, ""}, {"column_2", 1, 44, 0, 0, ""}}};
        char heading[] = "Error \"Message\"";
        described.columns[0].heading = nearAddress(heading);
        STG_CONTEXT* heap = kzstg_begin(0);
        char* out = nullptr;
        char* syntax =
            engineEntry<char*(STG_CONTEXT*, STG_POOL*, const void*, uint32_t, uint32_t, const char*, char**)>(
                "rsSyntaxFromDesc")(heap, nullptr, &described, 0, 0,
                                    "rowscape(color= 1 units=2 processing=1 row.resize=0) ", &out);
        ASSERT_NE(syntax, nullptr);
        const uint32_t grid =
            engineEntry<uint32_t(const char*, char*, obThis*, uint32_t)>("rsCompile")(syntax, nullptr, nullptr, 0);
        ASSERT_NE(grid, 0u) << syntax;
        char* shown = engineEntry<char*(uint32_t, const char*)>("rsDescribe")(grid, "#1.heading");
        EXPECT_STREQ(shown, heading);
        engineEntry<void(uint32_t, char*)>("rsStgFree")(grid, shown);
        engineEntry<void(STG_CONTEXT*, char*)>("rsSyntaxFree")(heap, syntax);
        kzstg_end(heap);
    });
}

TEST_F(BoundEntries, GiveAStatementWithUsualArguments) {
    STG_CONTEXT* heap = kzstg_begin(0);
    DBI_TRANS_BLOCK block{};
    block.storage = heap;
    const DP_ARGUMENTS arguments = {{"least", 1}, {"who", 4}};
    const auto given = [&](const char* statement) {
        char* out = nullptr;
        char* text = engineEntry<char*(STG_CONTEXT*, const char*, DBI_TRANS_BLOCK*, const DP_ARGUMENTS*, char**)>(
            "rsDefaultArgs")(heap, statement, &block, &arguments, &out);
        EXPECT_EQ(text, out);
        const std::string copy = text ? text : "invalid";
        engineEntry<void(STG_CONTEXT*, char*)>("rsDefaultArgsFree")(heap, text);
        return copy;
    };
    EXPECT_EQ(given("select a from t where b > :Least and c in (:who) and d = ':x'"),
              "select a from t where b > 0 and c in ('') and d = ':x'");
    EXPECT_EQ(given("select a from t where b = :nobody"), "invalid");
    kzstg_end(heap);
}

// Whoever delivers an application needs all that its presentations use.
TEST_F(BoundEntries, TellWhatAPresentationUses) {
    TestLibraries libraries;
    const std::string library = libraries.add("shown.kzl");
    const uint32_t object = engineEntry<uint32_t(const char*, char*, obThis*, uint32_t)>("rsCompile")(
        "column(name=a list(object=customers show=name data=id)) header(picture(file=\"logo.bmp\")) "
        "compute(value=\"discount(a)\")"
        " sort(by=\"a, rank(a) desc\")",
        nullptr, nullptr, 0);
    EXPECT_EQ(call("rsSaveLibrary", object, library.c_str(), "orders.rso"), 1);
    STG_CONTEXT* heap = kzstg_begin(0);
    auto* names = engineEntry<SH_LIST*(STG_CONTEXT*, STG_POOL*, const char*, const char*)>("rsInfoResourceNames")(
        heap, nullptr, library.c_str(), "orders");
    std::vector<std::string> found;
    for (const char* name : itemsOf<char>(names)) found.emplace_back(name);
    std::sort(found.begin(), found.end());
    EXPECT_EQ(found, (std::vector<std::string>{"customers.rso", "discount.fun", "logo.bmp", "rank.fun"}));
    kzstg_end(heap);

    const char* list[] = {library.c_str()};
    const auto load = engineEntry<uint32_t(const char* const*, int32_t, const char*, obThis*)>("rsLoadLibrary");
    EXPECT_NE(load(list, 1, "ORDERS", nullptr), 0u);
    EXPECT_EQ(load(list, 1, "nothing", nullptr), 0u);
}

}   // namespace
