// The formats that are text: what exactly is in the file.

#include <cmath>

#include "table.h"

namespace {

const std::vector<Column> orders = {{"name", text, 10}, {"amount", decimal, 2}};

TEST_F(SaveAs, WritesEachTextFormat) {
    const std::vector<Value> values = {"it's", exact("12.50"), nullptr, nullptr};
    struct {
        const char* file;
        Format format;
        uint32_t flags;
        std::string contents;
    } cases[] = {
        {"a.csv", csv, save_with_names, "name,amount\r\nit's,12.50\r\n,\r\n"},
        {"a.txt", tab_text, 0, "it's\t12.50\r\n\t\r\n"},
        {"orders.2004.sql", sql, save_with_names,
         "CREATE TABLE orders (\r\n\tname char(10),\r\n\tamount decimal(16, 2));"
         "\r\nINSERT INTO orders VALUES (\r\n\t'it''s',\r\n\t12.50);"
         "\r\nINSERT INTO orders VALUES (\r\n\tNULL,\r\n\tNULL);\r\n"},
        {"a.dif", dif, 0,
         "TABLE\r\n0,1\r\n\"" + path("a.dif") +
             "\"\r\nVECTORS\r\n0,2\r\n\"\"\r\nTUPLES\r\n0,2\r\n\"\"\r\n"
             "LABEL\r\n1,1\r\n\"name\"\r\nLABEL\r\n2,1\r\n\"amount\"\r\nDATA\r\n0,0\r\n\"\"\r\n"
             "-1,0\r\nBOT\r\n1,0\r\n\"it's\"\r\n0,12.50\r\nV\r\n"
             "-1,0\r\nBOT\r\n1,0\r\n\"\"\r\n0,0.0\r\nV\r\n-1,0\r\nEOD\r\n"},
        {"a.slk", sylk, save_with_names,
         "ID;PKZ\r\nB;Y2;X2\r\nC;Y1;X1;K\"name\"\r\nC;X2;K\"amount\"\r\n"
         "C;Y2;X1;K\"it's\"\r\nC;X2;K12.50\r\nC;Y3;X1;K\"\"\r\nC;X2;K0.0\r\nE\r\n"},
        {"b.slk", sylk, 0,
         "ID;PKZ\r\nB;Y2;X2\r\nC;Y1;X1;K\"it's\"\r\nC;X2;K12.50\r\nC;Y2;X1;K\"\"\r\nC;X2;K0.0\r\nE\r\n"},
    };
    for (const auto& [file, format, flags, expected] : cases) {
        EXPECT_TRUE(save(format, file, orders, values, flags)) << file;
        EXPECT_EQ(contents(file), expected) << file;
    }
}

// Texts and names that would end their field, their line or their statement.
TEST_F(SaveAs, KeepsTextsInsideTheirFields) {
    const char* nasty = "a\"b;c,\r\nd');";
    struct {
        const char* file;
        Format format;
        std::string name, value;   // as they must stand in the file
    } cases[] = {
        {"a.csv", csv, "\"a\"\"b;c,\r\nd');\"\r\n", "\"a\"\"b;c,\r\nd');\"\r\n"},
        {"a.txt", tab_text, "\"a\"\"b;c,\r\nd');\"\r\n", "\"a\"\"b;c,\r\nd');\"\r\n"},
        {"a-1\"; x.sql", sql, "CREATE TABLE \"a-1\"\"; x\" (\r\n\t\"a\"\"b;c,\r\nd');\" char(9));",
         "INSERT INTO \"a-1\"\"; x\" VALUES (\r\n\t'a\"b;c,\r\nd'');');"},
        {"a.dif", dif, "\r\n\"a\"\"b;c, d');\"\r\n", "\r\n1,0\r\n\"a\"\"b;c, d');\"\r\n"},
        {"a.slk", sylk, "K\"a\"b;;c,\x1B :d');;\"\r\n", "K\"a\"b;;c,\x1B :d');;\"\r\n"},
    };
    for (const auto& [file, format, name, value] : cases) {
        EXPECT_TRUE(save(format, file, {{nasty, text, 9}}, {nasty}, save_with_names)) << file;
        std::string written = contents(file);
        size_t nameAt = written.find(name);
        EXPECT_NE(nameAt, written.npos) << written;
        EXPECT_NE(written.find(value, nameAt + name.size()), written.npos) << written;
    }
}

// Spreadsheets read a decimal comma in delimited text and DIF. Elsewhere it would split the number.
TEST_F(SaveAs, WritesNumbersThatProgramsReadInEveryRegion) {
    set({{"sDecimal", ","}, {"sTime", "."}});
    const std::vector<Column> columns = {{"a", number}, {"b", decimal, 2}, {"c", time_of_day}};
    const std::vector<Value> values = {-0.5, exact("1.25"), moment(1900, 1, 1, 8, 15, 0, 500'000)};
    struct {
        const char* file;
        Format format;
        const char* end;
    } cases[] = {
        {"a.csv", csv, "\"-0,5\",\"1,25\",08.15.00.5\r\n"},
        {"a.txt", tab_text, "-0,5\t1,25\t08.15.00,5\r\n"},
        {"a.sql", sql, "(\r\n\t-0.5,\r\n\t1.25,\r\n\t'08:15:00.5');\r\n"},
        {"a.dif", dif, "\r\n0,-0,5\r\nV\r\n0,1,25\r\nV\r\n1,0\r\n\"08.15.00.5\"\r\n-1,0\r\nEOD\r\n"},
        {"a.slk", sylk, ";K-0.5\r\nC;X2;K1.25\r\nC;X3;K\"08.15.00.5\"\r\nE\r\n"},
        {"2.dbf", dbase2, "             -0.5            1.2508:15:00\x1A"},
        {"3.dbf", dbase3, "             -0.5             1.2508:15:00\x1A"},
    };
    for (auto [file, format, end] : cases) {
        EXPECT_TRUE(save(format, file, columns, values)) << file;
        EXPECT_TRUE(contents(file).ends_with(end)) << contents(file);
    }
}

// One value without digits must not cost the whole table.
TEST_F(SaveAs, SavesTablesWithInfiniteNumbers) {
    struct {
        const char* file;
        Format format;
        std::string cell;
    } cases[] = {
        {"a.csv", csv, "\r\n?\r\n"},        {"a.sql", sql, "VALUES (\r\n\tNULL);"},
        {"a.dif", dif, "1,0\r\n\"?\"\r\n"}, {"a.slk", sylk, "X1;K\"?\"\r\n"},
        {"a.wk1", wk1, {"'?\0", 3}},        {"a.xls", excel2, "\1?"},
    };
    for (const auto& [file, format, cell] : cases) {
        EXPECT_TRUE(save(format, file, {{"A", number}}, {1.5, HUGE_VAL, 2.5})) << file;
        EXPECT_NE(contents(file).find(cell), std::string::npos) << contents(file);
    }
}

// A spreadsheet shows two digits of a year, and saves them so.
TEST_F(SaveAs, WritesTheCenturyOfOldDatesForEverybody) {
    set({{"sShortDate", "d.m.yy"}});
    EXPECT_TRUE(save(csv, "a.csv", {{"a", date}, {"b", date_time}},
                     {moment(1931, 6, 7), moment(1949, 6, 7, 14, 35), moment(1950, 6, 7), moment(2050, 6, 7)}));
    EXPECT_EQ(contents("a.csv"), "1931-06-07,1949-06-07 14:35:00\r\n7.6.1950,2050-06-07 00:00:00\r\n");
}

// MariaDB would end the text before its quote.
TEST_F(SaveAs, TellsDatabasesThatABackslashIsNoEscape) {
    EXPECT_TRUE(save(sql, "a.sql", {{"a", text, 9}}, {"a", "\\'); x"}));
    EXPECT_EQ(contents("a.sql"),
              "CREATE TABLE a (\r\n\ta char(9));\r\nINSERT INTO a VALUES (\r\n\t'a');"
              "\r\n/*!40101 SET sql_mode = concat(@@sql_mode, ',NO_BACKSLASH_ESCAPES') */;"
              "\r\nINSERT INTO a VALUES (\r\n\t'\\''); x');\r\n");
}

// Its `float` has six digits, and refuses a row with a number beyond 3E+38.
TEST_F(SaveAs, GivesLongNumbersTheirRoomInMariaDb) {
    constexpr std::string_view widens = "\r\n/*!40101 ALTER TABLE a MODIFY size double */;\r\nINSERT";
    for (const auto& [value, isLong] : {std::pair{1234.56, false}, {1234567.0, true}, {1e100, true}, {1e-50, true}}) {
        EXPECT_TRUE(save(sql, "a.sql", {{"size", number}}, {1.5, value}));
        EXPECT_EQ(contents("a.sql").find(widens) != std::string::npos, isLong) << contents("a.sql");
    }
}

TEST_F(SaveAs, WritesDatesAsSqlLiterals) {
    SH_TIME dateAlone = moment(2004, 2, 29), nothing = moment(2004, 2, 29);
    dateAlone.hour = nothing.hour = no_time;
    nothing.year = no_date;
    EXPECT_TRUE(save(sql, "a.sql", {{"a", date_time}, {"b", date}},
                     {moment(2004, 2, 29, 1, 2, 3, 40), moment(2004, 2, 29, 1, 2, 3), dateAlone, nothing}));
    EXPECT_EQ(contents("a.sql"),
              "CREATE TABLE a (\r\n\ta datetime,\r\n\tb date);"
              "\r\nINSERT INTO a VALUES (\r\n\t'2004-02-29 01:02:03.00004',\r\n\t'2004-02-29');"
              "\r\nINSERT INTO a VALUES (\r\n\t'2004-02-29',\r\n\tNULL);\r\n");
}

}   // namespace
