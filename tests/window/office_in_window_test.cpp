// A price list in a window, with a real LibreOffice behind it: a person changes a price, and another window gets what is stored.

#include <filesystem>

#include "../embedding/sample_object.h"
#include "fixture.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "window/windows/window_data.h"

namespace {

constexpr char application_source[] =
    "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n";

// At X 50 and a width of 1500 a document ends at 1550, so a second one at 1650 stands beside it.
std::string documentAt(const std::string& name, int32_t x) {
    return "type " + name + " from OleDocumentControl within main\n integer X = " + std::to_string(x) +
           "\n integer Y = 50\n integer Width = 1500\n integer Height = 700\nend type\n";
}
// Wraps statements in a public function without arguments that a step can run with
// application.call. Further lines of the body are divided by a line break and a space, and the
// body must return a string itself.
std::string function(const std::string& name, const std::string& body) {
    return "public function string " + name + " ()\n " + body + "\nend function\n";
}

class OfficeInWindow : public Notes {};

TEST_F(OfficeInWindow, APriceIsTypedStoredAndShownElsewhere) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    // The person works on a copy in the test's own folder, so the sample stays as it is.
    std::filesystem::copy_file(TEST_DATA "/../../samples/orders/prices.ods", folder() + "/prices.ods");
    // The script gets a path in Windows style, with a drive, backslashes and a name in other
    // letter case than the file has. From a folder /tmp/x it becomes C:\tmp\x\PRICES.ods, which
    // must still lead to prices.ods.
    std::string file = "C:" + folder() + "/PRICES.ods";
    std::ranges::replace(file, '/', '\\');
    // DataChange sets Changed only if the document has data to give at that moment. Total and
    // Change work on copy and not on prices, so they show what was handed over by Give. Cell (3,
    // 2) is a price and cell (7, 4) the total that depends on it.
    const std::string window =
        "global type main from Window\n integer Width = 3400\n integer Height = 1200\n boolean Changed\nend type\n" +
        documentAt("prices", 50) + documentAt("copy", 1650) +
        "type beside from TextField within main\n integer X = 50\n integer Y = 800\n integer Width = 400\nend type\n" +
        "event prices.DataChange ()\n Changed = Len(prices.ObjectData) > 0\nend event\n" +
        function("HasChanged", "return string(Changed)") +
        function("Insert", "return string(prices.InsertFile(\"" + file + "\"))") +
        function("SaveAs", "return string(prices.SaveAs(\"" + folder() + "/kept.ods\"))") +
        function("Give", "copy.ObjectData = prices.ObjectData\n return copy.ClassShortName") +
        function("Total", "return string(copy.object.Worksheets(1).Cells(7, 4).Value)") +
        function("Change", "copy.object.Worksheets(1).Cells(3, 2).Value = 298\n return Total()");
    Application application({{"test.sra", application_source}, {"main.srw", window}});
    // Kept outside the step, because the step is run afresh after each again and would lose a
    // count of its own.
    int32_t waits = 0;
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "Insert"), "0");
            clickOn(application.window("prices"));
            clickOn(application.window("prices"));
        },
        [&] {
            // The office is still starting: the document's own window comes with it.
            const HWND focus = GetFocus();
            // As long as the focus is on one of the window's own three controls, the step asks to
            // be repeated. At the 3000th time it goes on regardless, so an office that never
            // starts leads to failed expectations and not to an endless test.
            for (const char* const place : {"prices", "copy", "beside"})
                if (focus == application.window(place) && ++waits < 3000) return application.again();
            // Inserting the file and clicking on it do not yet count as a change.
            EXPECT_EQ(application.call("main", "HasChanged"), "false");
            // Home leads to the first column and six times Up to the first row, from as far down
            // as row 7. Two rows down and one column to the right is then cell (3, 2), the price.
            for (const int32_t key : {VK_HOME, VK_UP, VK_UP, VK_UP, VK_UP, VK_UP, VK_UP, VK_DOWN, VK_DOWN, VK_RIGHT})
                typeKey(key);
            typeText("5");
        },
        [&] {
            // The save comes as if from a timer while the cell is still open with a 5 in it. It
            // must succeed without ending the entry, because the next step types the rest of the
            // same number.
            const platform::Unprompted timer(true);
            EXPECT_EQ(application.call("main", "SaveAs"), "0");
        },
        [&] {
            typeText(".5");
            // Leaving the document ends the entry, after which the change is reported and the data
            // can be fetched.
            clickOn(application.window("beside"));
        },
        [&] {
            EXPECT_EQ(GetFocus(), application.window("beside"));
            EXPECT_EQ(application.call("main", "HasChanged"), "true");
            EXPECT_EQ(application.call("main", "Give"), "Sheet");
            EXPECT_EQ(application.call("main", "Total"), "2383");
            // The totals show that 5.5 arrived as one number: from 5.5 to 298 the price rises by
            // 292.5, and four times that is 1170, just the difference between 2383 and 3553.
            EXPECT_EQ(application.call("main", "Change"), "3553");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// The office reads it, but writes only later ones.
TEST_F(OfficeInWindow, AWorkbookOfExcel5IsStoredWithItsChanges) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    // The quotation marks belong to the value, because it is put into the script twice as a string
    // literal.
    const std::string file = "\"" + folder() + "/old.xls\"";
    // A DataStore writes the old workbook with the single value 1, and the script then sets the
    // first cell to 7. Reading that cell from copy tells whether the change went along with
    // ObjectData: the file as it was stored would not give 7.
    Application application(
        {{"test.sra", application_source},
         {"main.srw", "global type main from Window\nend type\n" + documentAt("old", 50) + documentAt("copy", 1650) +
                          function("Change",
                                   "DataStore store\n string mistake\n store = create DataStore\n "
                                   "store.Create(\"column(name=id type=long)\", mistake)\n "
                                   "store.ImportString(\"1\")\n store.SaveAs(" +
                                       file + ", SaveExcel5, false)\n old.InsertFile(" + file +
                                       ")\n old.object.Worksheets(1).Cells(1, 1).Value = 7\n copy.ObjectData = "
                                       "old.ObjectData\n return string(copy.object.Worksheets(1).Cells(1, "
                                       "1).Value)")}});
    application.run({[&] {
        EXPECT_EQ(application.call("main", "Change"), "7");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// A person looks something up in another sheet of the frame.
TEST_F(OfficeInWindow, TheMenusOfADocumentComeBackWithItsSheet) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    // The sheet with the document is opened last, and other gives the person somewhere else to go.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\n OpenSheet(other, main)\n"
          " OpenSheet(sheet, main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrame\nend type\n"
          "type area from SheetArea within main\nend type\n"},
         {"other.srw", "global type other from Window\nend type\n"},
         {"sheet.srw",
          "global type sheet from Window\nend type\n"
          "type prices from OleDocumentControl within sheet\n integer Width = 900\n integer Height = 500\n"
          "end type\n" +
              function("Edit",
                       "prices.InsertClass(\"Excel.Sheet.8\")\n"
                       " return string(prices.Activate(VerbInPlace))")}});
    const auto countMenus = [&] { return GetMenuItemCount(GetMenu(application.window("main"))); };
    // Sends the sheet area the message by which sheets are changed. It is sent and not posted, so
    // the menus can be counted directly afterwards.
    const auto activate = [&](const char* sheet) {
        SendMessageA(GetDlgItem(application.window("main"), sheet_area_id), WM_MDIACTIVATE, application.window(sheet),
                     0);
    };
    application.run({[&] {
        EXPECT_EQ(application.call("sheet", "Edit"), "0");
        // The number depends on the office, so it is remembered and compared, not written down
        // here.
        const int32_t edited = countMenus();
        EXPECT_GE(edited, 2);
        activate("other");
        EXPECT_LT(countMenus(), edited);
        activate("sheet");
        EXPECT_EQ(countMenus(), edited);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// What a timer's script does to the rows, or wants to save, is nothing to somebody who is in the middle of a number.
TEST_F(OfficeInWindow, NumbersInARowAreTypedOnWhateverATimerDoes) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    // Each script disturbs the entry in another way: it loads the rows again, inserts a row and
    // filters, moves to another row, or saves. The filter lets only id 1 through, while typing
    // begins in the row with id 2.
    constexpr const char* timers[] = {
        "list.Retrieve()",
        "list.InsertRow(1)\n list.SetFilter(\"id = 1\")\n list.Filter()",
        "list.SetRow(1)",
        "list.Update()",
    };
    // Open creates an empty table in memory, stores two rows with a workbook each, and reads them
    // back. Cells first accepts what is being typed, then takes the workbook of the current row
    // into copy and lists the first four cells of its first column.
    std::string window =
        "global type main from Window\n integer Width = 3400\n integer Height = 1200\nend type\n" +
        documentAt("copy", 1650) +
        "type list from Rowscape within main\n integer Width = 1600\n integer Height = 1100\nend type\n" +
        function("Open",
                 "sqlca.DBMS = \"ODBC\"\n"
                 " sqlca.DBParm = \"ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'\"\n connect;\n"
                 " execute immediate \"create table sheets (id integer primary key, sheet blob)\";\n"
                 " list.Create(\"rowscape(processing=grid) retrieve(statement=~\"select id, sheet from sheets~\")"
                 " update(table=sheets) column(name=id type=long key=yes)"
                 " column(name=sheet type=blob edit.style=document width=300 height=90)\")\n"
                 " list.SetTransObject(sqlca)\n copy.InsertClass(\"Excel.Sheet.8\")\n"
                 " list.ImportString(\"1~r~n2\")\n list.SetItem(1, 2, copy.ObjectData)\n"
                 " list.SetItem(2, 2, copy.ObjectData)\n"
                 " return string(list.Update()) + string(list.Retrieve())") +
        function("Edit", "return string(list.OleActivate(2, 2, 0))") +
        function("Cells",
                 "string cells\n long row\n list.AcceptText()\n"
                 " copy.ObjectData = list.Parts.sheet.data[list.GetRow()]\n for row = 1 to 4\n"
                 "  cells += string(copy.object.Worksheets(1).Cells(row, 1).Value) + \" \"\n end for\n"
                 " return cells");
    // Yields Timer0 to Timer3, each with an empty result, since function declares a string.
    for (size_t i = 0; i < std::size(timers); ++i)
        window += function("Timer" + std::to_string(i), std::string(timers[i]) + "\n return \"\"");
    Application application({{"test.sra", application_source}, {"main.srw", window}});
    // The answer 12 is two results side by side: 1 from Update and 2 rows from Retrieve.
    Application::Steps steps{[&] { EXPECT_EQ(application.call("main", "Open"), "12"); },
                             [&] { EXPECT_EQ(application.call("main", "Edit"), "1"); }};
    for (size_t i = 0; i < std::size(timers); ++i) {
        steps.emplace_back([] { typeText("12"); });
        // The steps run after this loop has ended, so i is captured by value. The rest may be
        // captured by reference because it outlives run.
        steps.emplace_back([&, i] {
            const platform::Unprompted timer(true);
            application.call("main", "Timer" + std::to_string(i));
        });
        // The 3 must join the 12 from before the timer. Return then goes one cell down, so each
        // round fills the next row with 123.
        steps.emplace_back([] {
            typeText("3");
            typeKey(VK_RETURN);
        });
    }
    // The last Return has led to row 5, so Up goes back to row 4, where the 4 begins a new entry
    // that is left open.
    steps.emplace_back([] {
        typeKey(VK_UP);
        typeText("4");
    });
    steps.emplace_back([&] {
        const platform::Unprompted timer(true);
        // In a timer's script even AcceptText leaves the open entry alone, so the fourth cell
        // still reads 123.
        EXPECT_EQ(application.call("main", "Cells"), "123 123 123 123 ");
    });
    steps.emplace_back([&] {   // a menu's script takes over what the timer has left
        // The same function, called without Unprompted, now accepts the entry, and the fourth cell
        // becomes 4.
        EXPECT_EQ(application.call("main", "Cells"), "123 123 123 4 ");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(steps);
}

}   // namespace
