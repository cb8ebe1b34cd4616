#include <fstream>
#include <iterator>

#include "development/control_sizes.h"
#include "fixture.h"

namespace {

constexpr char orders[] = R"text(
// Orders that are still to be paid
rowscape(processing=grid)
retrieve(statement="select id, customer, due, total, state from orders where due <= :until"
         arg(name=until type=date))
update(table=orders)
column(name=id type=long key=yes edit.displayonly=yes)
column(name=customer type=long nulls_allowed=no list(object=customers show=name data=id))
column(name=due type=date format="yyyy-mm-dd" heading="Due on")
column(name=total type=decimal scale=2 validate="total > 0")
column(name=state type=string value(show="Still open" data=O) value(show=Paid data=P))
compute(name=late value="DaysAfter(due, Today())")
sort(by="due, total desc")
footer(compute(name=sum value="Sum(total)"))
)text";

class Texts : public ::testing::Test {
protected:
    uint32_t compile(const std::string& text) {
        char error[256] = "";
        const uint32_t object =
            engineEntry<uint32_t(const char*, char*, obThis*, uint32_t)>("rsCompile")(text.c_str(), error, nullptr, 0);
        mistake = error;
        return object;
    }
    std::string describe(uint32_t object, const std::string& path) {
        char* text = engineEntry<char*(uint32_t, const char*)>("rsDescribe")(object, path.c_str());
        const std::string value = text ? text : "nothing";
        engineEntry<void(uint32_t, char*)>("rsStgFree")(object, text);
        return value;
    }
    bool modify(uint32_t object, const std::string& changes) {
        return engineEntry<int32_t(uint32_t, const char*)>("rsModify")(object, changes.c_str()) == 1;
    }
    std::string mistake;
};

TEST_F(Texts, SayWhatTheyLeaveOut) {
    const uint32_t object = compile(orders);
    ASSERT_NE(object, 0u) << mistake;
    const std::pair<const char*, const char*> expected[] = {
        {"rowscape.processing", "grid"},
        {"id.heading", "Id"},
        {"#3.heading", "Due on"},
        {"id.tab", "0"},
        {"total.alignment", "right"},
        {"total.format", "#,##0.00"},
        {"state.edit.style", "list"},
        {"STATE.Edit.Style", "list"},
        {"sum.format", "#,##0.00"},   // it counts a column, and so looks like it
        {"update.table", "orders"},
        {"rowscape.columns", "5"},
        {"nobody.x", "nothing"},
        {"total.nothing", "nothing"},
        {"total", "nothing"},
    };
    for (const auto& [path, value] : expected) EXPECT_EQ(describe(object, path), value) << path;
    EXPECT_EQ(describe(object, "sum.x"), describe(object, "total.x"));
    // In a grid each column begins where the last one ends.
    EXPECT_EQ(std::stoi(describe(object, "customer.x")), std::stoi(describe(object, "id.width")));
}

TEST_F(Texts, CountWithoutTheUnitsOfAColumn) {
    const uint32_t object = compile(
        "column(name=due type=date) column(name=state value(show=Open data=O)) column(name=total type=decimal)"
        "footer(compute(name=a value=\"Count(due)\") compute(name=b value=\"count(state)\")"
        " compute(name=c value=\"Count(total)\") compute(name=d value=\"Greatest(due)\"))");
    for (const char* counts : {"a", "b", "c"}) {
        EXPECT_EQ(describe(object, std::string(counts) + ".format"), "") << counts;
        EXPECT_EQ(describe(object, std::string(counts) + ".alignment"), "right") << counts;
    }
    EXPECT_EQ(describe(object, "d.format"), "[SHORTDATE]");
}

TEST_F(Texts, LeaveRoomForHeadingsAndRadioButtons) {
    const std::string values = "value(show=Adult data=A) value(show=Child data=C)";
    const auto measure = [&](const std::string& text, const std::string& path) {
        const uint32_t object = compile(text);
        EXPECT_NE(object, 0u) << mistake;
        return std::stoi(describe(object, path));
    };
    const std::string grid = "rowscape(processing=grid) column(name=id) ",
                      title = "header(text(name=title text=Loans))";
    EXPECT_EQ(measure(grid + title, "header.height"),
              measure(grid, "header.height") + measure(grid + title, "title.height"));
    for (const auto& [heading, points, weight] :
         {std::tuple{"Customer", 14, 700}, {"Telefonnummer", 24, 700}, {"KUNDENNUMMER", 9, 400}}) {
        const std::string font =
            std::string(" font(size=") + std::to_string(points) + (weight > 400 ? " bold=yes)" : ")");
        EXPECT_GT(measure("column(name=a heading=" + std::string(heading) + font + ")", "a.x"),
                  8 + ob_room_of_text(heading, "", -points, weight).width)
            << heading;
    }
    const std::string list = "column(name=kind " + values + ")", radio = "column(name=kind edit.style=radio " + values;
    EXPECT_GT(measure(radio + ")", "kind.height"), measure(list, "kind.height") * 3 / 2);
    EXPECT_EQ(measure(radio + " edit.columns=2)", "kind.height"), measure(list, "kind.height"));
    EXPECT_EQ(measure(radio + " edit.columns=2)", "kind.width"), measure(list, "kind.width") * 2);
}

TEST_F(Texts, ComeOutAsTheyWentIn) {
    const std::string grouped =
        "group(name=by_state by=state newpage=yes header(height=30 column(name=state)) footer(text(text=\"a ~\"b~\" "
        "~~\")))"
        " column(name=id) header(text(text='~'' color=255))";
    for (const std::string& text : {std::string(orders), grouped, std::string()}) {
        const uint32_t first = compile(text);
        const std::string written = describe(first, "rowscape.syntax");
        const uint32_t second = compile(written);
        ASSERT_NE(second, 0u) << mistake << "\n" << written;
        EXPECT_EQ(describe(second, "rowscape.syntax"), written);
        for (const char* path :
             {"rowscape.parts", "#1.name", "#2.name", "by_state.header.height", "total.x", "sum.width"})
            EXPECT_EQ(describe(first, path), describe(second, path)) << path;
    }
}

TEST_F(Texts, ChangeAsAWholeOrNotAtAll) {
    const uint32_t object = compile(
        "rowscape(color= 12632256 units=2 processing=1 row.resize=0) column(name=column_1) column(name=column_2) "
        "column(name=column_3)");
    ASSERT_NE(object, 0u) << mistake;
    // As the data pipeline writes them, without anything between two changes.
    EXPECT_TRUE(modify(object, "rowscape.SELECTED.MOUSE=NO rowscape.GRID.COLUMNMOVE=NO"));
    EXPECT_TRUE(modify(object, "#1.Edit.DisplayOnly=yes #1.width=2500 #1.background.mode=1"));
    EXPECT_TRUE(modify(
        object, "#2.width=1000 #2.background.mode=0 #2.background.color=16777215#3.width=900 #3.background.color=255"));
    EXPECT_EQ(describe(object, "column_3.width"), "900");
    EXPECT_EQ(describe(object, "column_3.x"), "3500");
    EXPECT_EQ(describe(object, "#2.background.color"), "16777215");

    EXPECT_TRUE(modify(object, "#2(name=sort edit(limit=3 style=mask))"));   // a name that means something else, too
    EXPECT_TRUE(modify(object, "sort.by=\"column_1\" sort.heading=Sort"));
    EXPECT_EQ(describe(object, "sort.by") + describe(object, "sort.heading") + describe(object, "sort.edit.limit"),
              "column_1Sort3");

    EXPECT_FALSE(modify(object, "#1.width=1 #2.width=wide"));
    EXPECT_FALSE(modify(object, "#1.width=1 #4.width=1"));
    EXPECT_FALSE(modify(object, "#1.width=1 #1.type=long"));   // its rows are texts
    EXPECT_EQ(describe(object, "#1.width"), "2500");
}

// As after somebody has dragged a heading: then each has a place of its own.
TEST_F(Texts, KeepColumnsSideBySide) {
    const uint32_t object = compile(
        "rowscape(processing=grid) header(button(name=add text=x x=70)) column(name=a x=100 width=50) "
        "column(name=b x=0 width=100) column(name=c x=150 width=10)");
    ASSERT_NE(object, 0u) << mistake;
    const struct {
        const char *change, *places;
    } cases[] = {{"b.width=200", "200 0 250"},   {"a.visible=no", "200 0 200"},      {"c.width=20", "200 0 200"},
                 {"a.visible=yes", "200 0 250"}, {"a.x=300 b.width=9", "300 0 250"}, {"b.width=10", "300 0 250"}};
    for (const auto& each : cases) {
        EXPECT_TRUE(modify(object, each.change));
        EXPECT_EQ(describe(object, "a.x") + " " + describe(object, "b.x") + " " + describe(object, "c.x"), each.places)
            << each.change;
    }
}

// Each example of the guide compiles.
TEST_F(Texts, AreDocumented) {
    std::ifstream file(TEST_DATA "/../../docs/presentations.md");
    const std::string document{std::istreambuf_iterator<char>(file), {}};
    const std::string begin = "```presentation\n";
    std::string written;
    for (size_t at = document.find(begin); at != document.npos; at = document.find(begin, at)) {
        at += begin.size();
        const uint32_t object = compile(document.substr(at, document.find("```", at) - at));
        EXPECT_NE(object, 0u) << mistake;
        written += describe(object, "rowscape.syntax");
    }
    EXPECT_NE(written.find("group1.footer"), written.npos);
}

TEST_F(Texts, TellTheirMistakesWithTheirPlace) {
    const std::pair<const char*, const char*> expected[] = {
        {"column(name=id", "Line 1, place 15: A name or \")\" is expected here, where the text ends"},
        {"column(name=a)\n\n  colum(name=b)", "Line 3, place 3: \"colum\" is no part of a presentation"},
        {"column(name=ä colour=1)", "Line 1, place 15: There is no attribute \"colour\" here"},
        {"column(name=a type=number2)",
         "Line 1, place 20: \"type\" is string, long, decimal, double, date, time or datetime, not \"number2\""},
        {"rowscape(processing=7)",
         "Line 1, place 21: \"rowscape.processing\" is form, grid, graph or richtext, not \"7\""},
        {"column(name=a) column(name=A)", "Line 1, place 28: There are two parts \"A\""},
        {"group(by=a) group(name=group1)", "Line 1, place 24: There are two groups \"group1\""},
        {"group(name=column)", "Line 1, place 12: A group can't be named \"column\""},
        {"column(type=long)", "Line 1, place 1: This column needs a name"},
        {"text(text=\"never ends)", "Line 1, place 11: The quote that ends this text is expected here"},
        {"sort by=id", "Line 1, place 6: \"=\" or \"(\" after \"sort\" is expected here"},
        {"line(edit.limit=3)", "Line 1, place 11: There is no attribute \"edit.limit\" here"},
        {")", "Line 1, place 1: A name is expected here"},
    };
    for (const auto& [text, message] : expected) {
        EXPECT_EQ(compile(text), 0u) << text;
        EXPECT_EQ(mistake, message);
    }
}

}   // namespace
