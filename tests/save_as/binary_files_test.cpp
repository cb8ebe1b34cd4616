// The formats with binary records: their layout, their widths, their limits.

#include <signal.h>
#include <sys/resource.h>

#include <filesystem>

#include <cmath>
#include <filesystem>

#include "table.h"

namespace {

// Taking each char as uint8_t keeps bytes from 0x80 up from being sign-extended, so 0xF6 prints as
// "F6 ". Two digits, the space and the closing zero fill the four chars of the buffer.
std::string hex(std::string_view bytes) {
    std::string out;
    for (uint8_t byte : bytes) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02X ", byte);
        out += digits;
    }
    return out;
}

TEST_F(SaveAs, WritesWorksheetRecords) {
    const std::vector<Column> columns = {{"A", number}, {"B", text}, {"C", date}};
    // Values run row by row, so 30 of them in three columns make 10 rows. Index 3 is row 1, column
    // 0 and index 7 is row 2, column 1, counted from zero. The other 28 stay empty and must leave
    // no record.
    std::vector<Value> values(30);
    values[3] = 1.0;
    values[7] = "ab";
    EXPECT_TRUE(save(wk1, "a.wk1", columns, values));
    // Each record starts with a type and a length of two bytes each, low byte first. In a cell the
    // column comes before the row here. The label's length of 9 is one byte of format, two each
    // for column and row, an apostrophe, "ab" and a closing zero.
    EXPECT_EQ(hex(contents("a.wk1")),
              "00 00 02 00 06 04 06 00 08 00 00 00 00 00 03 00 0A 00 "
              "0E 00 0D 00 71 00 00 01 00 00 00 00 00 00 00 F0 3F "
              "0F 00 09 00 71 01 00 02 00 27 61 62 00 01 00 00 00 ");
    EXPECT_TRUE(save(excel2, "a.xls", columns, values));
    // Here the row comes before the column, three attribute bytes follow, and a text has a length
    // byte in front instead of a zero behind: 2 + 2 + 3 + 1 + 2 = 10, the 0A of the label.
    EXPECT_EQ(hex(contents("a.xls")),
              "09 00 04 00 02 00 10 00 00 00 08 00 00 00 0A 00 00 00 03 00 "
              "03 00 0F 00 01 00 00 00 00 00 00 00 00 00 00 00 00 F0 3F "
              "04 00 0A 00 02 00 01 00 00 00 00 02 61 62 0A 00 00 00 ");
}

// Each format has its encoding, in which a text takes other bytes than in the system.
TEST_F(SaveAs, WritesLettersAsTheFormatHasThem) {
    // The e after \xDF is written as \x65 because a plain e would be read as one more digit of the
    // escape. The old code page has no euro sign, so a question mark stands for it.
    const std::string utf8 = "Größe €", western = "Gr\xF6\xDF\x65 \x80", old = "Gr\x94\xE1\x65 ?";
    const struct {
        const Format& format;
        const char* file;
        const std::string& text;
    } cases[] = {{csv, "a.csv", utf8},       {tab_text, "a.txt", utf8},  {sql, "a.sql", utf8},
                 {dbase2, "2.dbf", western}, {dbase3, "3.dbf", western}, {dif, "a.dif", western},
                 {sylk, "a.slk", western},   {excel2, "2.xls", western}, {excel5, "5.xls", western},
                 {wk1, "a.wk1", old}};
    for (const auto& [format, file, expected] : cases) {
        // The width of 7 counts characters; in UTF-8 the same text takes 11 bytes.
        EXPECT_TRUE(save(format, file, {{"ö", text, 7}}, {utf8.c_str()}, save_with_names)) << file;
        const std::string written = contents(file);
        EXPECT_NE(written.find(expected), written.npos) << file;
        // 0xC3 begins both ö and ß in UTF-8, so finding it anywhere, the column's name included,
        // shows text that was not converted. Comparing addresses works because the table holds
        // references: it is true just for the rows that name utf8 itself.
        EXPECT_EQ(written.find("\xC3") != written.npos, &expected == &utf8) << file;
    }
}

TEST_F(SaveAs, CutsLabelsThatAreTooLong) {
    std::string name(300, 'n');
    EXPECT_TRUE(save(wk1, "a.wk1", {{name.c_str(), text}}, {name.c_str()}, save_with_names));
    // 18 bytes of head, two labels (the name and the value) and an end record of 4. 246 is 5 bytes
    // of position and format, the apostrophe, 239 characters and the zero.
    EXPECT_EQ(contents("a.wk1").size(), 18u + 2 * (4 + 246) + 4);
    EXPECT_TRUE(save(excel2, "a.xls", {{name.c_str(), text}}, {name.c_str()}, save_with_names));
    // 263 is 7 bytes of position and attributes, the length byte and 255 characters, the most that
    // one byte can count.
    EXPECT_EQ(contents("a.xls").size(), 20u + 2 * (4 + 263) + 4);
}

TEST_F(SaveAs, DescribesTheFieldsOfDbaseTables) {
    testing_platform::setClock(2004, 2, 29);
    const std::vector<Column> columns = {{"customer_name", text, 3}, {"born", date}};
    const std::vector<Value> values = {"abcd", moment(2004, 2, 29), nullptr, nullptr};
    EXPECT_TRUE(save(dbase2, "2.dbf", columns, values));
    std::string written = contents("2.dbf");
    // The date is month, day and year since 1900 (0x68 is 104). A row takes 0x0E = 14 bytes: the
    // deletion mark, 3 for the text and 10 for the date, which is a character field here. Names
    // are put in capitals and cut to ten letters.
    EXPECT_EQ(hex(written.substr(0, 42)),
              "02 02 00 02 1D 68 0E 00 "
              "43 55 53 54 4F 4D 45 52 5F 4E 00 43 03 00 00 00 "
              "42 4F 52 4E 00 00 00 00 00 00 00 43 0A 00 00 00 0D 00 ");
    // The head has a fixed size, 8 + 32 * 16 + 1 = 521 bytes, so byte 520 is its last and the rows
    // follow. The second row is null throughout and becomes 14 spaces.
    EXPECT_EQ(written.substr(520), std::string(1, '\0') + " abc2004/02/29              \x1A");

    EXPECT_TRUE(save(dbase3, "3.dbf", columns, values));
    written = contents("3.dbf");
    // The head grows with the columns: 32 + 2 * 32 + 1 = 97, or 0x61. The row is 0x0C = 12 bytes
    // because a date has its own type D with 8 digits.
    EXPECT_EQ(hex(written.substr(0, 32)), "03 04 02 1D 02 00 00 00 61 00 0C 00 " + hex(std::string(20, '\0')));
    EXPECT_EQ(hex(written.substr(64, 32)),
              "42 4F 52 4E 00 00 00 00 00 00 00 44 00 00 00 00 08 00 " + hex(std::string(14, '\0')));
    EXPECT_EQ(written.substr(96), "\r abc20040229            \x1A");

    // Names that begin with the same ten letters, in the page of their country.
    const std::vector<Column> longNames = {{"номер_заказа", text, 1}, {"номер_заказчика", text, 1}};
    EXPECT_TRUE(save(dbase3, "4.dbf", longNames, {}));
    written = contents("4.dbf");
    // The second name gives up its tenth letter for a 2, so the two fields can still be told
    // apart. The length of 22 is needed because the string holds zeros.
    EXPECT_EQ(written.substr(32, 11) + written.substr(64, 11),
              std::string("\xCD\xCE\xCC\xC5\xD0_\xC7\xC0\xCA\xC0\0\xCD\xCE\xCC\xC5\xD0_\xC7\xC0\xCA\x32\0", 22));

    // With all 32 places taken, the 0D that closes the list of fields lands on the last byte of
    // the head, right before the end mark.
    EXPECT_TRUE(save(dbase2, "full.dbf", std::vector<Column>(32, {"A", text, 1}), {}));
    written = contents("full.dbf");
    EXPECT_EQ(hex(written.substr(520)), "0D 1A ");
}

// A field of 16 characters holds the number, rounded after the point, or the table can't be saved.
TEST_F(SaveAs, NeverWritesAnotherNumberIntoADbaseField) {
    // Rounding can lengthen a number. -9.99999999999998 has 17 characters; with one decimal less
    // it becomes -10.0000000000000, again 17, so another must go. 9999999999999999.5 rounds up to
    // 17 digits and has no decimals left to drop, so it must fail.
    struct {
        Value value;
        const char* field;   // null when it must fail
    } cases[] = {
        {3.5, "             3.5"},
        {nullptr, "               0"},
        {1.0 / 3, "0.33333333333333"},
        {-2.0 / 3, "-0.6666666666667"},
        {1.0 / 3 * 1e-20, "3.3333333333E-21"},
        {exact("12345678901234.567"), "12345678901234.6"},
        {exact("123456789012345.67"), " 123456789012346"},
        {exact("1234567890123456.78"), "1234567890123457"},
        {exact("-99999999999999.96"), "-100000000000000"},
        {exact("9999999999999999.5"), nullptr},
        {-9.99999999999998, "-10.000000000000"},
        {exact("123456789012345678"), nullptr},
        {HUGE_VAL, "                "},
        {std::nan(""), "                "},
        {SH_DEC{0, 99, {1}, 0}, "                "},
    };
    for (const auto& [value, field] : cases) {
        uint8_t type = std::holds_alternative<SH_DEC>(value) ? decimal : number;
        EXPECT_EQ(save(dbase3, "a.dbf", {{"A", type, 0}}, {value}), field != nullptr) << (field ? field : "too long");
        // A failed save leaves the file of the case before in place, so its contents would say
        // nothing about this one.
        if (!field) continue;
        // The row starts at 65 = 32 for the head + 32 for one field + 1 for the closing byte, and
        // opens with the deletion mark.
        EXPECT_EQ(contents("a.dbf").substr(65), " " + std::string(field) + "\x1A");
    }
}

TEST_F(SaveAs, CreatesNoFileBeyondTheLimitsOfAFormat) {
    struct {
        Format format;
        uint32_t rows, columns;
    } cases[] = {{dbase2, 70'000, 3}, {dbase2, 1, 33},     {dbase3, 1'000'000'001, 3},
                 {dbase3, 1, 129},    {excel2, 65'536, 3}, {wk1, 65'536, 3},
                 {wk1, 1, 257},       {csv, 1, 0xFFFFFFFF}};
    for (auto [format, rows, columns] : cases) {
        EXPECT_EQ(begin(format, "a", rows, columns), nullptr) << rows << " rows, " << columns << " columns";
        EXPECT_FALSE(std::filesystem::exists(path("a")));
    }
    // Four columns of 250 make 1000 characters in a row and are accepted; the fifth is refused.
    // The end must then report failure too, so a caller that ignores the result of a column still
    // learns of it.
    OS_SAVE* writer = begin(dbase2, "a", 1, 5);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(osSaveDbase2Column(writer, "A", 250, text), i < 4);
    EXPECT_EQ(osSaveDbase2End(writer), 0);
}

// Rows are numbered with 16 bits, so one more would overwrite the first.
TEST_F(SaveAs, StopsWhenASheetIsFull) {
    // The names take row 0 of a worksheet, which leaves 65,535 of its 65,536 rows for values. In
    // dbase2 names take no row, but its 16-bit count ends at the same number. The 10 rows
    // announced are no limit.
    for (const Format& format : {wk1, excel2, dbase2}) {
        OS_SAVE* writer = begin(format, "a", 10, 1, save_with_names);
        format.column(writer, "A", 1, number);
        double value = 1;
        int32_t rows = 0;
        while (format.item(writer, &value)) ++rows;
        EXPECT_EQ(rows, 65'535);
        // A table cut short must not pass for a saved one, so the end fails after a refused row.
        EXPECT_EQ(format.end(writer), 0);
    }
}

// Programs believe the number of rows in the head.
TEST_F(SaveAs, CorrectsTheNumberOfRows) {
    // Each case announces 12 rows and delivers two. In the text formats the count is corrected in
    // the two digits that 12 took, hence 02. The binary counts give their length because a literal
    // would end at its first zero.
    struct {
        Format format;
        uint32_t position;
        std::string count;
    } cases[] = {{dbase2, 1, {"\2\0", 2}},
                 {dbase3, 4, {"\2\0\0\0", 4}},
                 {wk1, 16, {"\2\0", 2}},
                 {excel2, 14, {"\2\0", 2}},
                 {sylk, 11, "02;X1\r\n"}};
    for (const auto& [format, position, count] : cases) {
        EXPECT_TRUE(save(format, "a", 12, {{"A", number}}, {1.0, 2.0}));
        EXPECT_EQ(contents("a").substr(position, count.size()), count);
    }
    EXPECT_TRUE(save(dif, "a", 12, {{"A", number}}, {1.0, 2.0}));
    EXPECT_NE(contents("a").find("TUPLES\r\n0,02\r\n"), std::string::npos);
    // The number takes more digits than were announced.
    const std::vector<Value> many(10'000, 1.0);
    // Announcing 9 leaves one digit where 10,000 needs five, so the count can't just be
    // overwritten in place. The file must still equal the one whose number was right from the
    // start.
    for (const Format& format : {dif, sylk}) {
        EXPECT_TRUE(save(format, "a", 10'000, {{"A", number}}, many));
        const std::string expected = contents("a");
        EXPECT_TRUE(save(format, "a", 9, {{"A", number}}, many));
        EXPECT_TRUE(contents("a") == expected);
    }
}

// Of every format that there is. The host tells a file that may grow no further like a full disk.
TEST_F(SaveAs, KeepsTheOldFileOnAFullDisk) {
    // Writing past the size limit raises SIGXFSZ, which by default ends the process. Ignored, it
    // lets the write fail with an error that the writers can report.
    signal(SIGXFSZ, SIG_IGN);
    rlimit room{};
    getrlimit(RLIMIT_FSIZE, &room);
    // Only the soft limits are lowered; the hard one keeps its value, so the process may raise the
    // soft limit again afterwards.
    const rlimit little{100, room.rlim_max}, more{2000, room.rlim_max};   // which has room for a beginning
    const std::vector<Value> many(1000, "a value");
    for (const Format& format : save_formats) {
        if (format.begin == osSaveClipBegin) continue;   // makes no file
        // The index of the format, to name it in messages. It holds only while the loop variable
        // is a reference into save_formats, not a copy.
        const auto number = &format - save_formats;
        EXPECT_TRUE(save(format, "a", {{"A", text}}, {"old"})) << number;
        const std::string old = contents("a");
        EXPECT_NE(old, "") << number;
        setrlimit(RLIMIT_FSIZE, &little);
        EXPECT_FALSE(save(format, "a", {{"A", text}}, many)) << number;
        EXPECT_FALSE(save(format, "b", {{"A", text}}, many)) << number;
        setrlimit(RLIMIT_FSIZE, &more);
        EXPECT_FALSE(save(format, "b", {{"A", text}}, many)) << number;
        // Lifted before the next save, which must succeed with the same values and so shows that
        // the limit caused the failures.
        setrlimit(RLIMIT_FSIZE, &room);
        EXPECT_TRUE(contents("a") == old) << number;
        EXPECT_TRUE(save(format, "a", {{"A", text}}, many)) << number;
        EXPECT_GT(contents("a").size(), 1000u) << number;
    }
    std::filesystem::directory_iterator files(path(""));
    EXPECT_EQ(std::distance(std::filesystem::begin(files), std::filesystem::end(files)),
              1);   // no piece of one that failed
    EXPECT_EQ(begin(csv, "no/such/folder.csv", 1, 1), nullptr);
    // The surplus ".." stay at the root, so the path reaches /dev/full from a folder up to six
    // levels deep. Every write to that device fails for lack of space.
    OS_SAVE* const device = begin(csv, "../../../../../../dev/full", 1, 1);   // which is written to, not replaced
    ASSERT_TRUE(device);
    osSaveCsvColumn(device, "A", 10, text);
    // A value this short may wait in a buffer, so its own result is not checked; the error has to
    // come out of the end at the latest.
    osSaveCsvItem(device, "buffered");
    EXPECT_EQ(osSaveCsvEnd(device), 0);
}

}   // namespace
