// Library files in the hands of scripts.

#include "fixture.h"

namespace {

using LibrariesTest = Functions;

TEST_F(LibrariesTest, AreMadeListedAndRead) {
    write("precious.txt", "kept");
    testing_platform::setClock(2026, 12, 24, 18, 30, 5);
    expectResults({
        {"String(LibraryCreate(\"a.kzl\", \"mine\")) + String(LibraryCreate(\"a.kzl\")) + "
         "LibraryDirectory(\"a.kzl\", EntryAll) + LibraryDirectory(\"none.kzl\", EntryAll)",
         "1-1"},
        {"string e\n integer n = LibraryImport(\"a.kzl\", \"orders\", ImportRowscape, \"column(name=a type=long)\", e, "
         "\"by~tme\")\n return String(n) + e",
         "1"},
        {"string e\n integer n = LibraryImport(\"a.kzl\", \"bad\", ImportRowscape, \"column(\", e)\n"
         " return String(n) + String(e <> \"\") + LibraryExport(\"a.kzl\", \"bad\", ExportRowscape)",
         "-1true"},
        {"string e\n integer n = LibraryImport(\"a.kzl\", \"a b\", ImportRowscape, \"x\", e)\n return String(n) + e",
         "-1Invalid entry name"},
        {"LibraryDirectoryEx(\"a.kzl\", EntryRowscapes) + LibraryDirectory(\"a.kzl\", EntryAll)",
         "orders\t12/24/26 18:30:05\tby me\tRowscape\norders\t12/24/26 18:30:05\tby me\t\n"},
        {"LibraryDirectory(\"a.kzl\", EntryWindows) + LibraryExport(\"a.kzl\", \"orders\", ExportRowscape) + "
         "LibraryExport(\"a.kzl\", \"orders\", ExportWindow)",
         "column(name=a type=long)"},
        {"String(LibraryDelete(\"a.kzl\", \"orders\", ImportRowscape)) + "
         "String(LibraryDelete(\"a.kzl\", \"orders\", ImportRowscape)) + String(LibraryDelete(\"a.kzl\")) + "
         "String(LibraryDelete(\"a.kzl\")) + String(LibraryDelete(\"precious.txt\"))",
         "1-11-1-1"},
        {"SetLibraryList(\"a.kzl\")", "-1"},
    });
    testing_platform::releaseClock();
    EXPECT_EQ(read("precious.txt"), "kept");
}

}   // namespace
