// Other programs must find the same cells in our files.

#include "table.h"

namespace {

std::string cellsOf(const std::string& file) {
    FILE* output = popen(("/usr/bin/python3 " TEST_DATA "/read_cells.py '" + file + "'").c_str(), "r");
    std::string cells;
    for (int byte; (byte = std::fgetc(output)) != EOF;) cells += static_cast<char>(byte);
    pclose(output);
    return cells;
}

TEST_F(SaveAs, OtherProgramsFindTheSameCells) {
    const std::vector<Column> columns = {
        {"PART", text, 20}, {"PRICE", decimal, 2}, {"WEIGHT", number}, {"SINCE", date}, {"OPENS", time_of_day}};
    const std::vector<Value> values = {"nuts, bolts",
                                       exact("-12.75"),
                                       0.375,
                                       moment(2004, 2, 29),
                                       moment(1900, 1, 1, 8, 5, 9),
                                       nullptr,
                                       nullptr,
                                       nullptr,
                                       nullptr,
                                       nullptr,
                                       "last; not least",
                                       exact("0.25"),
                                       -1000000000000.5,
                                       moment(1999, 12, 3),
                                       moment(1900, 1, 1, 23, 59, 59)};
    const char* asSaved =
        "PART|PRICE|WEIGHT|SINCE|OPENS\n"
        "nuts, bolts|-12.75|0.375|2/29/2004|08:05:09\n"
        "||||\n"
        "last; not least|0.25|-1000000000000.5|12/3/1999|23:59:59\n";
    // The other formats have no null numbers, and where a program sees a date it shows it in its own way.
    struct {
        const char* file;
        Format format;
        const char* cells;
    } cases[] = {
        {"a.csv", csv, asSaved},
        {"a.txt", tab_text, asSaved},
        {"a.wk1", wk1, asSaved},
        {"a.xls", excel2, asSaved},
        {"sales.xls", excel5,
         "PART|PRICE|WEIGHT|SINCE|OPENS\n"
         "nuts, bolts|-12.75|0.375|2004/02/29|08:05:09\n"
         "||||\n"
         "last; not least|0.25|-1000000000000.5|1999/12/03|23:59:59\n"},
        {"a.slk", sylk,
         "PART|PRICE|WEIGHT|SINCE|OPENS\n"
         "nuts, bolts|-12.75|0.375|2/29/2004|08:05:09\n"
         "|0|0||\n"
         "last; not least|0.25|-1000000000000.5|12/3/1999|23:59:59\n"},
        {"a.dif", dif,
         "nuts, bolts|-12.75|0.375|2004/02/29|08:05:09\n"
         "|0|0||\n"
         "last; not least|0.25|-1000000000000.5|1999/12/03|23:59:59\n"},
        {"a.sql", sql,
         "PART|PRICE|WEIGHT|SINCE|OPENS\n"
         "nuts, bolts|-12.75|0.375|2004-02-29|08:05:09\n"
         "||||\n"
         "last; not least|0.25|-1000000000000.5|1999-12-03|23:59:59\n"},
        {"a.dbf", dbase3,
         "PART|PRICE|WEIGHT|SINCE|OPENS\n"
         "nuts, bolts|-12.75|0.375|2004/02/29|08:05:09\n"
         "|0|0||\n"
         "last; not least|0.25|-1000000000000.5|1999/12/03|23:59:59\n"},
    };
    for (auto [file, format, cells] : cases) {
        EXPECT_TRUE(save(format, file, columns, values, save_with_names)) << file;
        EXPECT_EQ(cellsOf(path(file)), cells) << file;
    }
}

TEST_F(SaveAs, FilesHaveTheLettersOfTheirCountry) {
    const struct {
        const char *name, *town;
    } cases[] = {{"miasto", "Łódź"}, {"Größe", "Straße é"},     {"город", "Санкт-Петербург"},
                 {"πόλη", "Αθήνα"},  {"şehir", "Iğdır, İzmir"}, {"都市", "東京"}};
    const auto expectCells = [&](const Format& format, const std::string& file, const char* name, const char* town) {
        EXPECT_TRUE(save(format, file, {{name, text, 20}, {"N", number}}, {town, 5.0, "plain", 7.0}, save_with_names));
        EXPECT_EQ(cellsOf(path(file)), std::string(name) + "|N\n" + town + "|5\nplain|7\n");
    };
    for (const auto& [name, town] : cases) {
        expectCells(excel5, std::string(name) + ".xls", name, town);
        if (town != std::string("東京")) expectCells(dbase3, "a.dbf", "TOWN", town);   // that has small alphabets alone
    }
}

// The format's calendar has a day between February and March 1900 that never was.
TEST_F(SaveAs, WorkbooksShowTheFirstMonthsOf1900Right) {
    const std::vector<Value> values = {moment(1900, 1, 1),  moment(1900, 1, 1, 12),
                                       moment(1900, 2, 28), moment(1900, 2, 28, 18, 30),
                                       moment(1900, 3, 1),  moment(1900, 3, 1, 0, 0, 1)};
    EXPECT_TRUE(save(excel5, "sales.xls", {{"A", date}, {"B", date_time}}, values));
    EXPECT_EQ(cellsOf(path("sales.xls")),
              "1900/01/01|1900/01/01 12:00:00\n"
              "1900/02/28|1900/02/28 18:30:00\n"
              "1900/03/01|1900/03/01 00:00:01\n");
}

TEST_F(SaveAs, DatabasesTakeAnyColumnName) {
    const std::vector<Column> columns = {{"Order", text, 0}, {"group", text}, {"unit price", text}, {"date", text}};
    EXPECT_TRUE(save(sql, "table.sql", columns, {"a", "b", "c", "d"}));
    EXPECT_EQ(cellsOf(path("table.sql")), "Order|group|unit price|date\na|b|c|d\n");
    EXPECT_TRUE(contents("table.sql").starts_with("CREATE TABLE \"table\" (\r\n\t\"Order\" char(255),"));
    EXPECT_NE(contents("table.sql").find("\tdate char(10));"), std::string::npos);   // plain where it can be
}

TEST_F(SaveAs, QuotesAndLineEndsComeBackFromDelimitedText) {
    const std::vector<Value> values = {"5\" pipe", "\"so\" he said", "a,b\tc", "two\r\n\"lines\"", "\"", "x\""};
    for (const Format& format : {csv, tab_text}) {
        const char* file = format.begin == csv.begin ? "a.csv" : "a.txt";
        EXPECT_TRUE(save(format, file, {{"A", text}, {"B", text}}, values));
        EXPECT_EQ(cellsOf(path(file)), "5\" pipe|\"so\" he said\na,b\tc|two\r\n\"lines\"\n\"|x\"\n");
    }
}

}   // namespace
