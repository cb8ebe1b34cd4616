// Graphs: their data, what they show at each scale and on paper, and what people get from them.

#include <filesystem>
#include <fstream>

#include "../window/fixture.h"
#include "fixture.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/user.h"

namespace {

// The fields land inside the type of the graph and the scripts behind its "end type", so text in
// fields has to end with a line break or it would run into that keyword. Both may be empty. The
// application opens the window by itself, so callers only need to run it.
Compiled::Sources windowWith(const std::string& fields, const std::string& scripts) {
    return {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
            {"main.srw",
             "global type main from Window\n integer Width = 3000\n integer Height = 2000\nend type\n"
             "type sales from GraphControl within main\n integer X = 0\n integer Y = 0\n integer Width = 1829\n"
             " integer Height = 1200\n" +
                 fields + "end type\n" + scripts}};
}

// Sent and not posted, so the window has dealt with WM_CLOSE before this returns.
void close(Application& application, const char* window = "main") {
    SendMessageA(application.window(window), WM_CLOSE, 0, 0);
}

// How many pixels at 96 dots per inch have this colour, 0x00RRGGBB.
int64_t countOf(const Shot& shot, uint32_t color, int32_t scale = 1) {
    // At scale 2 one pixel of 96 dots per inch covers 2 * 2 real ones, so 8000 matches count as
    // 2000. Only exact matches count, so blended pixels at an edge are left out.
    return std::ranges::count(shot.pixels, color) / (scale * scale);
}

// The colours that the tests expect for the first and second series, and for the only slice of a
// pie, written as in Shot and not as in scripts. They are compared exactly, so another palette in
// the graph has to be repeated here.
constexpr uint32_t first_color = 0x0067C0, second_color = 0xF08C2E;

// ---- data

TEST(GraphTest, ScriptsChangeItsData) {
    // Each pair is a script and the text it returns. All of them work on the same graph in this
    // order, so a changed or moved case alters what the later ones find. In the first, AddData
    // returns the place in the series: A gets x and y at 1 and 2, and B gets y at 2, hence "122".
    // Later "A", 8, "x" replaces the 5 instead of adding a second x, and a value without category
    // goes behind the last one, under the new name 3.
    const std::pair<std::string, std::string> cases[] = {
        {"return String(sales.AddData(\"A\", 5, \"x\")) + String(sales.AddData(\"A\", 7, \"y\")) + "
         "String(sales.AddData(\"B\", 1, \"y\"))",
         "122"},
        {"return All()", "x 5 -,y 7 1,"},
        {"sales.AddData(\"A\", 8, \"x\")\n sales.AddData(2, 9)\n return All()", "x 8 -,y 7 1,3 - 9,"},
        {"sales.InsertCategory(\"w\", \"y\")\n return All()", "x 8 -,w - -,y 7 1,3 - 9,"},
        {"return String(sales.InsertCategory(\"v\", \"none\") + sales.InsertSeries(\"D\", \"none\")) + "
         "String(sales.CategoryCount() + sales.SeriesCount())",
         "-26"},
        {"sales.DeleteCategory(\"x\")\n sales.DeleteData(\"B\", 1)\n sales.ModifyData(1, 1, 4.5)\n return All()",
         "w 4.5 1,y 7 9,3 - -,"},
        {"sales.InsertData(\"B\", 1, 3)\n sales.InsertSeries(\"C\", \"A\")\n return sales.SeriesName(1) + All()",
         "Cw - 4.5,y - 7,3 - -,"},
        {"return String(sales.FindSeries(\"B\")) + String(sales.FindCategory(3)) + String(sales.DataCount(\"B\")) + "
         "String(sales.DataCount(\"D\")) + String(sales.DeleteSeries(9))",
         "333-1-1"},
        {"double nothing\n SetNull(nothing)\n sales.ModifyData(2, 2, nothing)\n return All() + "
         "String(sales.ModifyData(2, 9, 1))",
         "w - 4.5,y - -,3 - -,-1"},
        {"sales.SetSeriesStyle(\"A\", GraphFillColor, 255)\n sales.SetSeriesStyle(\"A\", LineDots, 5)\n "
         "sales.SetDataStyle(\"A\", 1, FillGrid)\n"
         " sales.SetDataStyle(\"A\", 2, GraphFillColor, 7)\n sales.DeleteData(\"A\", 1)\n integer width\n boolean "
         "good\n"
         " good = sales.SeriesStyleLine(\"A\", width) = LineDots and width = 5 and sales.DataStyleFillPat(\"A\", 1) = "
         "FillNone\n"
         " return String(good) + String(sales.DataStyleColor(\"A\", 1, GraphFillColor)) + "
         "String(sales.SeriesStyleColor(\"A\", GraphFillColor))",
         "true7255"},
        {"sales.Reset()\n string text\n text = \"~tNorth~tSouth~r~n2024~t1.5~t2~r~n2025~t~t3~r~n~r~n\"\n return "
         "String(sales.ImportString(text)) + All()",
         "22024 1.5 2,2025 - 3,"},
        {"sales.SaveAs()\n sales.Reset()\n return String(sales.ImportClipboard()) + All() + sales.SeriesName(2)",
         "22024 1.5 2,2025 - 3,South"},
        {"sales.Reset()\n sales.GraphKind = GraphScatter\n sales.AddData(\"P\", 3, 4)\n return String(sales.GetData(1, "
         "1)) + String(sales.GetData(1, 1, true)) + String(sales.CategoryCount())",
         "430"},
    };
    // Item turns a null into "-", so that a gap differs from 0. All lists each category with the
    // values of series 1 and 2 alone: after InsertSeries("C", "A") these are C and A, and B, now
    // third, no longer shows.
    std::string scripts =
        "public function string Item (long series, long data)\n double value\n value = sales.GetData(series, data)\n"
        " if IsNull(value) then return \"-\"\n return String(value)\nend function\n"
        "public function string All ()\n string all\n long i\n for i = 1 to sales.CategoryCount()\n"
        "  all += sales.CategoryName(i) + \" \" + Item(1, i) + \" \" + Item(2, i) + \",\"\n end for\n return all\nend "
        "function\n";
    // The number in the name is the index in cases, by which the loop below finds both the
    // function and its expected text.
    for (size_t i = 0; i < std::size(cases); ++i)
        scripts += "public function string Case" + std::to_string(i) + " ()\n " + cases[i].first + "\nend function\n";
    // Clipboard copies the picture, whereas SaveAs without arguments in the cases copies the data,
    // which ImportClipboard reads back with the names of the series.
    scripts += "public function string Copied ()\n return String(sales.Clipboard())\nend function\n";
    Application application(windowWith("", scripts));
    application.run({[&] {
        // Runs before the cases, so the graph is still empty and must give a picture even then.
        EXPECT_EQ(application.call("main", "Copied"), "1");
        ASSERT_TRUE(OpenClipboard(0));
        EXPECT_TRUE(GetClipboardData(CF_BITMAP));
        // The clipboard can be open for one user at a time, and a later case writes to it and
        // reads from it.
        CloseClipboard();
        // In the order of the list, as each case builds on the data that the ones before it left.
        // DeleteData for example moves later values forward but keeps the categories: B has
        // nothing, 1, 9 for w, y, 3 and then 1, 9, nothing.
        for (size_t i = 0; i < std::size(cases); ++i)
            EXPECT_EQ(application.call("main", "Case" + std::to_string(i)), cases[i].second) << cases[i].first;
        close(application);
    }});
}

// ---- what is seen

TEST(GraphTest, BarsAreAsLargeAsTheirValuesAtEachScale) {
    // A has 10 + 20 = 30 and B has 15 + 0 = 15, so the bars of B should cover half the area of
    // those of A. The zero also checks that an empty bar adds no area.
    const std::string fill =
        "event sales.Constructor ()\n sales.AddData(\"A\", 10, \"x\")\n sales.AddData(\"A\", 20, \"y\")\n"
        " sales.AddData(\"B\", 15, \"x\")\n sales.AddData(\"B\", 0, \"y\")\nend event\n";
    // The scale is set before the application exists, so that its windows are made with it. The
    // same limits hold for both scales because countOf divides by the square of the scale.
    for (const int32_t scale : {1, 2}) {
        setScreenScale(scale);
        // Without a legend, only the bars should have the colours that are counted.
        Application application(windowWith(" GraphLegend Legend = LegendNone\n", fill));
        application.run({[&] {
            const Shot shot = shotOf(application.window("main"));
            const auto first = countOf(shot, first_color, scale), second = countOf(shot, second_color, scale);
            EXPECT_GT(first, 5000);
            // Bars end at whole pixels, so their areas can't have a ratio of exactly 0.5.
            EXPECT_NEAR(static_cast<double>(second) / static_cast<double>(first), 0.5, 0.03);
            close(application);
        }});
    }
    // The scale outlives the application, and the tests that follow count pixels at scale 1.
    setScreenScale(1);
}

// All kinds draw whatever comes, and follow their fields.
TEST(GraphTest, EachKindShowsAnyData) {
    // Mod(i * 7, 11) - 3 gives 4, 0, 7, 3, -1, 6, 2 for the first seven, so Some has a zero and a
    // negative value among positive ones. B is null at 2 and 7 and otherwise i * 1000, far larger
    // than A, up to 10,000,000 in Many. A scatter graph takes a pair of numbers instead and gets
    // only series A. Fill(0) leaves the graph reset.
    const std::string scripts =
        "public function string Fill (long count)\n sales.Reset()\n long i\n double nothing\n SetNull(nothing)\n"
        " for i = 1 to count\n  if sales.GraphKind = GraphScatter then\n   sales.AddData(\"A\", i, Mod(i * 7, 11) - "
        "3)\n"
        "  else\n   sales.AddData(\"A\", Mod(i * 7, 11) - 3)\n   if Mod(i, 5) = 2 then\n    sales.AddData(\"B\", "
        "nothing)\n"
        "   else\n    sales.AddData(\"B\", i * 1000.0)\n   end if\n  end if\n end for\n return \"\"\nend function\n"
        "public function string None ()\n return Fill(0)\nend function\npublic function string One ()\n return "
        "Fill(1)\nend function\n"
        "public function string Some ()\n return Fill(7)\nend function\npublic function string Many ()\n return "
        "Fill(10000)\nend function\n";
    std::string kinds;
    // Each kind becomes a function such as ShowGraphArea. The test below takes these names out of
    // the finished text again, so a kind added here is tested without a second list.
    for (const char* kind :
         {"GraphArea", "GraphAreaStacked", "GraphBars", "GraphBarsStacked", "GraphBarsPercent", "GraphColumns",
          "GraphColumnsStacked", "GraphColumnsPercent", "GraphLines", "GraphLinesAndColumns", "GraphPie", "GraphRing",
          "GraphScatter", "GraphSolidBars", "GraphSolidColumns", "GraphSolidPie"})
        kinds += std::string("public function string Show") + kind + " ()\n sales.GraphKind = " + kind +
                 "\n return \"\"\nend function\n";
    Application application(windowWith("", scripts + kinds));
    application.run({[&] {
        // Fills the graph and counts the coloured pixels of the whole window.
        const auto shown = [&](const char* data) {
            application.call("main", data);
            // Paints at once what the script made invalid, as the shot would otherwise show the
            // data before it.
            UpdateWindow(application.window("sales"));
            const Shot shot = shotOf(application.window("main"));
            return std::ranges::count_if(shot.pixels, [](uint32_t pixel) {   // bright colours
                // Grey, black and white have nearly equal parts and fall out: 0x808080 has a
                // difference of 0, while 0x0067C0 has 192 - 0. The list form of minmax returns
                // values, so nothing refers to the temporary list afterwards.
                const auto [least, greatest] = std::minmax({pixel & 0xFF, pixel >> 8 & 0xFF, pixel >> 16 & 0xFF});
                return greatest - least > 60;
            });
        };
        // "ShowGraph" occurs only in the names of the functions, as the assignments have
        // "GraphKind = Graph". The name ends at the space before its parentheses, and at + 1 makes
        // the next search go past this one.
        for (size_t at = kinds.find("ShowGraph"); at != kinds.npos; at = kinds.find("ShowGraph", at + 1)) {
            const std::string name = kinds.substr(at, kinds.find(' ', at) - at);
            application.call("main", name);
            // Without data nothing coloured may be left, neither of the previous kind nor of axes
            // and texts. So whatever the following lines count comes from the data.
            EXPECT_EQ(shown("None"), 0) << name;
            EXPECT_GT(shown("One"), 20) << name;
            EXPECT_GT(shown("Some"), 400) << name;
            // With 10,000 values a single one has less than a pixel of width, and still the whole
            // must not vanish.
            EXPECT_GT(shown("Many"), 400) << name;
        }
        close(application);
    }});
}

// Each text follows its own object, and no other does.
TEST(GraphTest, TextsTakeTheirColors) {
    // The paths to the five sets of text attributes. The index of each is part of the names of its
    // functions.
    const std::string parts[] = {"TitleAttributes", "LegendAttributes", "CategoryAxis.TextAttributes",
                                 "ValueAxis.LabelAttributes", "ValueAxis.TextAttributes"};
    // Two series give the legend something to name, and Name gives the value axis a label. A part
    // without text could change its colour without any visible effect.
    std::string scripts =
        "event sales.Constructor ()\n sales.AddData(\"A\", 10, \"x\")\n sales.AddData(\"B\", 10, \"x\")\nend event\n"
        "public function string Name ()\n sales.ValueAxis.Label = \"Pieces\"\n return \"\"\nend function\n";
    // 16711935 is 0xFF00FF, which is the same colour whether red or blue comes first. The first
    // digit tells the two apart: "0" makes the function that ends in Off, the other the one that
    // ends in On.
    for (size_t i = 0; i < std::size(parts); ++i)
        for (const char* color : {"0", "16711935"})
            scripts += "public function string Color" + std::to_string(i) + (*color == '0' ? "Off" : "On") +
                       " ()\n sales." + parts[i] + ".TextColor = " + color + "\n return \"\"\nend function\n";
    Application application(windowWith(" string Title = \"Sales\"\n", scripts));
    application.run({[&] {
        const HWND main = application.window("main");
        // Calls the function, then paints before the shot, so that the picture belongs to the new
        // state.
        const auto shotAfter = [&](const std::string& function) {
            EXPECT_EQ(application.call("main", function), "");
            UpdateWindow(application.window("sales"));
            return shotOf(main);
        };
        // Taken after Name, since the label stays from here on and has to be in the picture that
        // the others are compared with.
        const Shot before = shotAfter("Name");
        std::vector<std::vector<uint32_t>> seen;
        // One part at a time is coloured. Its picture must differ from the plain one and from
        // those of all earlier parts, so no two attributes colour the same text. Setting it back
        // must give the plain picture exactly, or the next comparison would start from a changed
        // graph.
        for (size_t i = 0; i < std::size(parts); ++i) {
            const Shot colored = shotAfter("Color" + std::to_string(i) + "On");
            EXPECT_FALSE(colored.pixels == before.pixels) << parts[i];
            EXPECT_EQ(std::ranges::find(seen, colored.pixels), seen.end()) << parts[i];
            seen.emplace_back(colored.pixels.begin(), colored.pixels.end());
            EXPECT_TRUE(shotAfter("Color" + std::to_string(i) + "Off").pixels == before.pixels) << parts[i];
        }
        close(application);
    }});
}

TEST(GraphTest, ItFollowsItsAxesAndTellsWhatIsAtThePointer) {
    // Under puts the answer of ObjectAtPointer into one text: the name of the series and the
    // number of the value, such as "A1" for the first value of A. Both series have the same value,
    // so neither bar is hidden by its size.
    const std::string scripts =
        "event sales.Constructor ()\n sales.AddData(\"A\", 10, \"x\")\n sales.AddData(\"B\", 10, \"x\")\nend event\n"
        "public function string Higher ()\n sales.ValueAxis.Maximum = 100\n return \"\"\nend function\n"
        "public function string Under ()\n integer series\n long data\n GraphSpot spot\n spot = "
        "sales.ObjectAtPointer(series, data)\n"
        " if spot = SpotData then return sales.SeriesName(series) + String(data)\n if spot = SpotNothing then return "
        "\"nothing\"\n"
        " return \"other\"\nend function\n";
    Application application(windowWith(" GraphLegend Legend = LegendNone\n", scripts));
    application.run({[&] {
        const HWND main = application.window("main"), sales = application.window("sales");
        const Shot before = shotOf(main);
        // Moves the pointer onto the bar of this colour and asks the graph what is there. The
        // place comes from the shot taken before, so it is right only as long as the graph has not
        // changed, and Higher has to come later.
        const auto under = [&](uint32_t color) {
            size_t sum = 0, count = 0;   // the middle of all pixels of the colour
            for (size_t i = 0; i < before.pixels.size(); ++i)
                if (before.pixels[i] == color) sum += i, ++count;
            // The mean of the indexes, divided by the width, gives a row through the middle of the
            // bar: rows 10 to 20 and columns 30 to 40 in a shot 100 wide have the mean 1535, hence
            // row 15. The max keeps a colour that is not there from dividing by zero.
            const auto place = static_cast<int32_t>(sum / std::max<size_t>(count, 1)), row = place / before.width;
            int32_t x = 0;
            while (x < before.width && before.at(x, row) != color) ++x;
            // Three pixels to the right of the left edge, to be inside the bar and not on its
            // border.
            POINT point{x + 3, row};
            ClientToScreen(main, &point);
            moveMouse(point);
            return application.call("main", "Under");
        };
        EXPECT_EQ(under(first_color), "A1");
        EXPECT_EQ(under(second_color), "B1");
        application.call("main", "Higher");
        UpdateWindow(sales);
        // With a maximum of 100 a value of 10 takes a tenth of the height. The expected 0.1 thus
        // also says that the scale ended at about 10 before.
        EXPECT_NEAR(
            static_cast<double>(countOf(shotOf(main), first_color)) / static_cast<double>(countOf(before, first_color)),
            0.1, 0.02);
        close(application);
    }});
}

// ---- graphs of rows

class RowGraphs : public Stores {};

// Rows of one category become one value. Categories are kept apart by their data even if they look
// the same: customers 1 and 3 both show Berg, but stay Berg4, from 1 + 3, and Berg5. Values of
// 1e308 count like nulls, so a has only its 2 and b has nothing.
TEST_F(RowGraphs, AddUpTheirRows) {
    // Three rows of a with 1, 2 and 5, one of b with 3, and one of c whose season and total are
    // null. It also declares the variables that the scripts behind it use, so it has to stand in
    // front of them.
    const std::string fill =
        "store.ImportString(\"a~tx~t1~na~ty~t2~nb~tx~t3~na~tx~t5~nc~t~t\")\n string all\n long i\n";
    // Writes name and value of the first series for each category, then the number of series. A
    // null adds nothing behind the name: "a8 b3 c 1" means that c has no value and that there is
    // one series.
    const auto allOf = [](const std::string& graph) {
        return "for i = 1 to store.CategoryCount(\"" + graph + "\")\n all += store.CategoryName(\"" + graph +
               "\", i)\n if not IsNull(store.GetData(\"" + graph + "\", 1, i)) then all += String(store.GetData(\"" +
               graph + "\", 1, i))\n all += \" \"\n end for\n return all + String(store.SeriesCount(\"" + graph +
               "\"))";
    };
    const std::string columns = " column(name=region) column(name=season) column(name=total type=decimal)";
    // The sum of a is 1 + 2 + 5 = 8 and its mean 8 / 3. Count gives c a 0 where the sum is null.
    // By season, the first series x has 1 + 5 = 6 for a, and the null season of c makes a third
    // series without name. A colour set for a stays with a: sorted downwards the order is c, b, a,
    // so it is found at 3. A changed item shows in GetData at once, without another call.
    expectStores(
        "header(graph(name=sums graph.category=region graph.value=total)"
        " graph(name=means graph.category=region graph.value='Average(total)')"
        " graph(name=counts graph.category=region graph.value='Count(total), Greatest(total)')"
        " graph(name=series graph.category=region graph.value=total graph.series=season))" +
            columns,
        {{allOf("sums"), "a8 b3 c 1"},
         {allOf("means"), "a2.666666666666667 b3 c 1"},
         {allOf("counts"), "a3 b1 c0 2"},
         {allOf("series"), "a6 b3 c 3"},
         {"return store.SeriesName(\"series\", 3)", ""},
         {"store.SetDataStyle(\"sums\", 1, 1, GraphFillColor, 255)\n store.SetSort(\"region desc\")\n store.Sort()\n"
          " for i = 1 to 3\n if store.DataStyleColor(\"sums\", 1, i, GraphFillColor) = 255 then all += String(i)\n"
          " end for\n return all",
          "3"},
         {"store.SetItem(3, 3, 9)\n return String(store.GetData(\"sums\", \"Total\", 2))", "9"},
         {"return String(store.SeriesCount(\"none\"))", "-1"}},
        fill);
    // Here the rowscape itself is the graph and names neither category nor value, yet it gives the
    // same sums by region.
    expectStores("rowscape(processing=graph)" + columns, {{allOf(""), "a8 b3 c 1"}}, fill);
    // By the names that people see, also when two have the same one.
    expectStores(
        "header(graph(name=sums graph.category=customer graph.value=total)) column(name=total type=decimal) "
        "column(name=customer type=long value(show=Berg data=1) value(show=Li data=2) value(show=Berg data=3))",
        {{allOf("sums"), "Berg4 Li2 Berg5 1"}},
        "store.ImportString(\"1~t1~n2~t2~n5~t3~n3~t1\")\n string all\n long i\n");
    // Such values have no scale that could show them.
    expectStores("rowscape(processing=graph) column(name=region) column(name=total type=real)", {{allOf(""), "a2 b 1"}},
                 "store.ImportString(\"a~t1e308~na~t1e308~na~t2~nb~t-1e308\")\n string all\n long i\n");
}

// The second pie is that of another group, with one category for its one row.
TEST_F(RowGraphs, TellWhatIsAtThePointerInEachGroup) {
    // Each group has one row, so each pie is a single full slice in the first colour. GroupCalc
    // follows the import because the groups depend on the rows.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 3000\n integer Height = 2400\nend type\n"
          "type list from Rowscape within main\n integer Width = 2700\n integer Height = 2200\nend type\n"
          "event list.Constructor ()\n Create(\"column(name=region) column(name=season) column(name=total type=long)"
          " group(by=region header(graph(name=shares graph.type=pie graph.legend=none graph.category=season"
          " graph.value=total x=300 y=0 width=200 height=100)))\")\n"
          " ImportString(\"a~tx~t1~nb~ty~t1\")\n GroupCalc()\nend event\n"
          "public function string Under ()\n integer series\n long data\n"
          " if list.ObjectAtPointer(\"shares\", series, data) <> SpotData then return \"\"\n"
          " return list.CategoryName(\"shares\", data)\nend function\n"}});
    application.run({[&] {
        const HWND main = application.window("main");
        const Shot shot = shotOf(main);
        // Searched from the end, the first match is in the lowest row that has the colour, and so
        // belongs to the lower pie, that of group b.
        const auto last = std::find(shot.pixels.rbegin(), shot.pixels.rend(), first_color);
        // Without a match the index below would be -1, and the pointer would go to a senseless
        // place.
        ASSERT_NE(last, shot.pixels.rend());
        // The distance from a reverse iterator to rend is one more than the index: for index 7 it
        // is 8.
        const auto place = static_cast<int32_t>(shot.pixels.rend() - last) - 1;
        // The pixel found is at the lower edge of the pie, so the pointer goes 15 up to be inside
        // it.
        POINT point{place % shot.width + 5, place / shot.width - 15};
        ClientToScreen(main, &point);
        moveMouse(point);
        // The answer "x" would mean that the data of the first group were used for the second pie.
        EXPECT_EQ(application.call("main", "Under"), "y");
        close(application);
    }});
}

TEST_F(RowGraphs, ArePrinted) {
    const TemporaryFolder folder;
    // Printing puts its PDF files below the home directory, so this has to come before the first
    // Print, and the files disappear with the folder.
    setenv("HOME", folder.path().c_str(), 1);
    expectStores(
        "rowscape(processing=graph) graph(graph.title='Sold by region') column(name=region) column(name=total "
        "type=decimal)",
        {{"store.ImportString(\"North~t1200~nSouth~t800\")\n return store.Print()", "1"}});
    // The category is a time here, and its label has to follow the format of the column:
    // 2026-12-24 06:00 becomes "24. 06:00".
    expectStores(
        "rowscape(processing=graph) column(name=taken type=datetime format='dd. hh:mm') column(name=pulse type=long)",
        {{"store.ImportString(\"2026-12-24 06:00~t80~n2026-12-24 10:00~t72\")\n return store.Print()", "1"}});
    std::string text;
    // Looks through all subfolders and joins the text of both prints, so the test depends neither
    // on the names of the files nor on their order.
    for (const auto& each : std::filesystem::recursive_directory_iterator(folder.path())) {
        if (each.path().extension() != ".pdf") continue;
        // The "-" makes pdftotext write to its output, which the pipe reads. The quotes keep a
        // path with spaces together.
        FILE* program = popen(("pdftotext '" + each.path().string() + "' -").c_str(), "r");
        char part[4096];
        // fread sets no terminating zero, so exactly the count it returns is appended, until it
        // returns 0 at the end.
        for (size_t count; (count = fread(part, 1, sizeof part, program)) > 0;) text.append(part, count);
        pclose(program);
    }
    // "1,200" is nowhere in the data, which has 1200, so it must come from a formatted label.
    for (const char* wanted : {"Sold by region", "North", "South", "1,200", "24. 06:00"})
        EXPECT_NE(text.find(wanted), text.npos) << wanted << " in " << text;
}

// ---- the guide

TEST(GraphTest, TheGuidesExamplesRun) {
    std::ifstream file(TEST_DATA "/../../docs/graphs.md");
    // Reads the whole file, as the empty braces make the iterator that stands for its end.
    const std::string guide(std::istreambuf_iterator<char>(file), {}), begin = "```sales.srw\n",
                                                                       shown = "```presentation\n";
    // The window's source begins behind the opening fence and goes up to the next one.
    const size_t start = guide.find(begin) + begin.size();
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(sales)\nend event\n"},
         {"sales.srw", guide.substr(start, guide.find("```", start) - start)}});
    application.run({[&] {
        const Shot shot = shotOf(application.window("sales"));
        EXPECT_GT(countOf(shot, first_color), 1000);
        EXPECT_GT(countOf(shot, second_color), 1000);
        // The first bar tells its value.
        const auto at = static_cast<int32_t>(std::ranges::find(shot.pixels, second_color) - shot.pixels.begin());
        // The first match in reading order is the upper left pixel of the topmost area in this
        // colour, so 5 to the right and 5 down is inside the bar.
        POINT point{at % shot.width + 5, at / shot.width + 5};
        ClientToScreen(application.window("sales"), &point);
        click(point);
        // Lets the script of the click run before the title is read, since that is where it puts
        // the value.
        serveMessages();
        char title[64] = "";
        GetWindowTextA(application.window("sales"), title, sizeof title);
        EXPECT_STREQ(title, "South: 16");
        close(application, "sales");
    }});
    // Goes through the examples of presentations. Each search starts behind the fence just found,
    // so no block is met twice.
    int32_t count = 0;
    for (size_t at = guide.find(shown); at != guide.npos; at = guide.find(shown, at), ++count) {
        at += shown.size();
        char mistake[256] = "";
        // A result of 0 means that the text did not compile, and the buffer then tells why.
        EXPECT_NE(engineEntry<uint32_t(const char*, char*, obThis*, uint32_t)>("rsCompile")(
                      guide.substr(at, guide.find("```", at) - at).c_str(), mistake, nullptr, 0),
                  0u)
            << mistake;
    }
    // Without this, a guide whose fences were renamed would pass with no example compiled at all.
    EXPECT_EQ(count, 2);
}

}   // namespace
