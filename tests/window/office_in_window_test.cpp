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

std::string documentAt(const std::string& name, int32_t x) {
    return "type " + name + " from OleDocumentControl within main\n integer X = " + std::to_string(x) +
           "\n integer Y = 50\n integer Width = 1500\n integer Height = 700\nend type\n";
}
std::string function(const std::string& name, const std::string& body) {
    return "public function string " + name + " ()\n " + body + "\nend function\n";
}

class OfficeInWindow : public Notes {};

TEST_F(OfficeInWindow, APriceIsTypedStoredAndShownElsewhere) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    std::filesystem::copy_file(TEST_DATA "/../../samples/orders/prices.ods", folder() + "/prices.ods");
    std::string file = "C:" + folder() + "/PRICES.ods";
    std::ranges::replace(file, '/', '\\');
    const std::string window =
        "global type main from Window\n integer Width = 3400\n integer Height = 1200\n boolean Changed\nend type\n" +
        documentAt("prices", 50) + documentAt("copy", 1650) +
        "type beside from TextField within main\n integer X = 50\n integer Y = 800\n integer Width = 400\nend type\n" +
        "event prices.DataChange ()\n Changed = true\nend event\n" + function("HasChanged", "return string(Changed)") +
        function("Insert", "return string(prices.InsertFile(\"" + file + "\"))") +
        function("Give", "copy.ObjectData = prices.ObjectData\n return copy.ClassShortName") +
        function("Total", "return string(copy.object.Worksheets(1).Cells(7, 4).Value)") +
        function("Change", "copy.object.Worksheets(1).Cells(3, 2).Value = 298\n return Total()");
    Application application({{"test.sra", application_source}, {"main.srw", window}});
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
            for (const char* const place : {"prices", "copy", "beside"})
                if (focus == application.window(place) && ++waits < 3000) return application.again();
            EXPECT_EQ(application.call("main", "HasChanged"), "false");
            for (const int32_t key : {VK_HOME, VK_UP, VK_UP, VK_UP, VK_UP, VK_UP, VK_UP, VK_DOWN, VK_DOWN, VK_RIGHT})
                typeKey(key);
            typeText("5.5");
            clickOn(application.window("beside"));
        },
        [&] {
            EXPECT_EQ(GetFocus(), application.window("beside"));
            EXPECT_EQ(application.call("main", "HasChanged"), "true");
            EXPECT_EQ(application.call("main", "Give"), "Sheet");
            EXPECT_EQ(application.call("main", "Total"), "2383");
            EXPECT_EQ(application.call("main", "Change"), "3553");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// The office reads it, but writes only later ones.
TEST_F(OfficeInWindow, AWorkbookOfExcel5IsStoredWithItsChanges) {
    if (!std::filesystem::exists(PROGRAMS "/documents80_office")) GTEST_SKIP() << "built without libreofficekit-dev";
    const std::string file = "\"" + folder() + "/old.xls\"";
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
    const auto activate = [&](const char* sheet) {
        SendMessageA(GetDlgItem(application.window("main"), sheet_area_id), WM_MDIACTIVATE, application.window(sheet),
                     0);
    };
    application.run({[&] {
        EXPECT_EQ(application.call("sheet", "Edit"), "0");
        const int32_t edited = countMenus();
        EXPECT_GE(edited, 2);
        activate("other");
        EXPECT_LT(countMenus(), edited);
        activate("sheet");
        EXPECT_EQ(countMenus(), edited);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

}   // namespace
