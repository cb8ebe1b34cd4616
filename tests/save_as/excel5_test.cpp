// The records of Excel 5 workbooks. What a spreadsheet program shows of them is tested with the other formats.

#include <filesystem>
#include <map>

#include "foundation/objects/counted.h"
#include "platform/compound.h"
#include "table.h"

using namespace objects;

namespace {

struct Record {
    size_t position;
    uint16_t code;
    std::string data;

    template <class Number>
    Number at(size_t offset) const {
        Number number = {};
        data.copy(reinterpret_cast<char*>(&number), sizeof number, offset);
        return number;
    }
};

// A number cell's format and value.
using Cell = std::pair<uint16_t, double>;
using Cells = std::map<std::pair<int, int>, Cell>;

class Excel5 : public SaveAs {
protected:
    std::vector<Record> records(const std::string& file) const {
        const std::string name = path(file);
        Counted<IStorage> storage;
        Counted<IStream> stream;
        if (StgOpenStorage(std::u16string(name.begin(), name.end()).c_str(), STGM_READ, storage.out()) != S_OK ||
            storage->OpenStream(u"Book", STGM_READ, stream.out()) != S_OK)
            return {};
        std::vector<Record> found;
        uint16_t head[2];
        uint32_t read;
        for (size_t position = 0; stream->Read(head, sizeof head, &read) == S_OK && read == sizeof head;) {
            std::string data(head[1], 0);
            stream->Read(data.data(), head[1], &read);
            found.push_back({position, head[0], data});
            position += sizeof head + head[1];
        }
        return found;
    }

    Cells numbers(const std::string& file) const {
        Cells cells;
        for (const Record& record : records(file))
            if (record.code == 0x0203)
                cells[{record.at<uint16_t>(0), record.at<uint16_t>(2)}] = {record.at<uint16_t>(4),
                                                                           record.at<double>(6)};
        return cells;
    }
};

TEST_F(Excel5, CountsDaysAndTimesAsTheFormatDoes) {
    const std::vector<Column> columns = {
        {"day", date}, {"at", time_of_day}, {"changed", date_time}, {"price", decimal}};
    SH_TIME dateAlone = moment(2004, 2, 29), timeAlone = moment(2004, 2, 29, 18);
    dateAlone.hour = no_time;
    timeAlone.year = no_date;
    const std::vector<Value> rows = {
        moment(2004, 2, 29),
        moment(2004, 2, 29, 12),
        moment(1900, 1, 1, 12),
        exact("12.50"),
        moment(1900, 3, 1),
        nullptr,
        moment(1900, 3, 1, 18),
        nullptr,
        moment(1899, 12, 31),
        dateAlone,
        moment(1850, 5, 5, 12, 30),
        nullptr,
        timeAlone,
        timeAlone,
        timeAlone,
        nullptr,
        dateAlone,
        nullptr,
        dateAlone,
        nullptr,
    };
    ASSERT_TRUE(save(excel5, "sales.xls", columns, rows));
    const Cells expected = {
        {{0, 0}, {16, 38046}}, {{0, 1}, {18, 0.5}},  {{0, 2}, {17, 1.5}},  {{0, 3}, {0, 12.5}},   {{1, 0}, {16, 61}},
        {{1, 2}, {17, 61.75}}, {{3, 1}, {18, 0.75}}, {{3, 2}, {18, 0.75}}, {{4, 0}, {16, 38046}}, {{4, 2}, {16, 38046}},
    };
    EXPECT_EQ(numbers("sales.xls"), expected);
    std::vector<std::string> texts;   // of dates that the format cannot count
    for (const Record& record : records("sales.xls"))
        if (record.code == 0x0204) texts.push_back(record.data.substr(8));
    EXPECT_EQ(texts, (std::vector<std::string>{"1899-12-31", "1850-05-05 12:30:00"}));
}

TEST_F(Excel5, NamesItsSheetAfterTheFileAndCutsTexts) {
    const std::string longText(300, 'x');
    const struct {
        std::string file, sheet;
    } cases[] = {{"sales.xls", "sales"},
                 {std::string(40, 's') + ".2024.xls", std::string(31, 's')},
                 {"sales[1]*?.xls", "sales_1___"}};
    for (const auto& [file, sheet] : cases) {
        ASSERT_TRUE(save(excel5, file, {{"name", text}}, {longText.c_str()}));
        size_t sheetAt = 0, labels = 0;
        bool found = false;
        for (const Record& record : records(file)) {
            if (record.code == 0x0085) {
                EXPECT_EQ(record.data.substr(7), sheet);
                sheetAt = record.at<uint32_t>(0);
            }
            found |= record.position == sheetAt && record.code == 0x0809 && record.at<uint16_t>(2) == 0x10;
            if (record.code != 0x0204) continue;
            EXPECT_EQ(record.data.substr(8), longText.substr(0, 255));
            ++labels;
        }
        EXPECT_TRUE(found);
        EXPECT_EQ(labels, 1u);
    }
}

TEST_F(Excel5, CorrectsTheNumberOfRows) {
    ASSERT_TRUE(save(excel5, "a.xls", 12, {{"A", number}}, {1.0, 2.0}));
    for (const Record& record : records("a.xls")) EXPECT_TRUE(record.code != 0x0200 || record.at<uint16_t>(2) == 3);
    EXPECT_EQ(numbers("a.xls").size(), 2u);
}

TEST_F(Excel5, TellsWhatCannotBeSaved) {
    EXPECT_EQ(begin(excel5, "large.xls", 65536, 1), nullptr);
    EXPECT_FALSE(std::filesystem::exists(path("large.xls")));
    EXPECT_EQ(begin(excel5, "missing/sales.xls", 1, 1), nullptr);

    ASSERT_TRUE(save(excel5, "kept.xls", {{"name", text}}, {"value"}));
    const std::string kept = contents("kept.xls");
    OS_SAVE* writer = begin(excel5, "kept.xls", 1, 1);
    ASSERT_NE(writer, nullptr);
    EXPECT_EQ(excel5.end(writer), 0);   // before its column has come
    EXPECT_EQ(contents("kept.xls"), kept);

    std::filesystem::create_directory(path("gone"));
    writer = begin(excel5, "gone/sales.xls", 1, 1);
    ASSERT_NE(writer, nullptr);
    EXPECT_EQ(excel5.column(writer, "name", 10, text), 1);
    EXPECT_EQ(excel5.item(writer, "value"), 1);
    std::filesystem::remove_all(path("gone"));
    EXPECT_EQ(excel5.end(writer), 0);
}

}   // namespace
