// Tables of dBASE II and III: a head that describes the fields, records of fixed width, and a mark at the end.
//
// Everything in a record is text. A number that is wider than its field loses digits after the point, by rounding;
// one whose whole part does not fit fails, since a cut number would be a different one. One that is infinite or none
// leaves its field blank.

#include <algorithm>
#include <set>
#include <vector>

#include "foundation/save_as/file_bytes.h"
#include "foundation/save_as/writer.h"
#include "platform/text.h"

using namespace save_as;

namespace {

struct Version {
    SaveLimits limits;
    uint32_t widestRecord;
    char dateField;
    const char* dateSeparator;
    uint8_t dateWidth;
    uint8_t decimalWidth;   // of numbers with decimals
};

constexpr Version dbase2 = {{65'535, 32}, 1000, 'C', "/", 10, 16};
constexpr Version dbase3 = {{1'000'000'000, 128}, 4000, 'D', "", 8, 17};

constexpr uint8_t number_width = 16, time_width = 8, widest_field = 255;
constexpr uint32_t longest_name = 10;
constexpr char fields_end = 0x0D, file_end = 0x1A;

// Adds one to the last digit before `end`.
void roundUp(std::string& number, size_t end) {
    while (end-- > 0 && number[end] != '-') {
        if (number[end] == '.') continue;
        if (number[end]++ != '9') return;
        number[end] = '0';
    }
    number.insert(end + 1, 1, '1');
}

// The number with as many decimals as the width allows; still too wide when it would need fewer than none.
std::string fitted(std::string number, size_t width) {
    size_t point = number.find('.'), end = std::min(number.find('E'), number.size());
    if (number.size() <= width || point == number.npos) return number;
    size_t surplus = number.size() - width;
    if (surplus > end - point) return number;
    end -= surplus;
    bool up = number[std::max(end, point + 1)] >= '5';
    number.erase(end, surplus);
    if (number[end - 1] == '.') number.erase(--end, 1);
    if (up) roundUp(number, end);
    return number.size() > width ? fitted(std::move(number), width)
                                 : number;   // rounding may add a digit, as from 9.99 to 10.0
}

class DbaseWriter : public OS_SAVE {
protected:
    explicit DbaseWriter(const Version& version) : version_(version) {}

    virtual void writeFields() = 0;   // the rest of the head, once all columns are known

    uint16_t recordLength() const {
        return static_cast<uint16_t>(fieldWidths_ + 1);
    }   // one more for the mark of deleted records

    char fieldType(const OS_SAVE_COLUMN& column) const {
        if (column.type == SaveType::number || column.type == SaveType::decimal) return 'N';
        return column.type == SaveType::date || column.type == SaveType::date_time ? version_.dateField : 'C';
    }

    // Each takes eleven bytes and is filled up with zeros. Of names that would become the same, later ones end in a number.
    std::vector<FileBytes> fieldNames(uint32_t page = 0) {
        std::set<std::string> taken;
        std::vector<FileBytes> names;
        for (uint32_t i = 0; i < table().columns; ++i) {
            const auto upTo = [&, whole = columns()[i].name](size_t longest) {
                return page ? platform::inCodePage(whole, page, longest) : inOldForm(whole, longest);
            };
            std::string name = upTo(longest_name);
            for (uint32_t number = 2; !taken.insert(name).second; ++number) {
                const std::string end = std::to_string(number);
                name = upTo(longest_name - end.size()) + end;
            }
            names.push_back(FileBytes().text(name).zeros(longest_name + 1 - name.size()));
        }
        return names;
    }

    // Texts were written with western letters. Where another page has more of theirs, its mark goes into the head.
    void changePage() {
        constexpr uint32_t mark_at = 29, fields_at = 32, field_length = 32;
        for (uint32_t i = 0; i < table().columns; ++i) pages_.add(columns()[i].name);
        constexpr struct {
            uint16_t page;
            uint8_t mark;
        } pages[] = {{874, 0x7C},  {1250, 0xC8}, {1251, 0xC9}, {1253, 0xCB},
                     {1254, 0xCA}, {1255, 0x7D}, {1256, 0x7E}, {1257, 0xCC}};
        const uint32_t best = pages_.best();
        for (const auto& [page, mark] : pages) {
            if (page != best) continue;
            correct(mark_at, FileBytes().byte(mark));
            for (const Text& each : texts_) {
                std::string bytes = platform::inCodePage(each.text, page, each.width);
                bytes.resize(each.width, ' ');
                correct(each.place, bytes);
            }
            uint32_t place = fields_at;
            for (const FileBytes& name : fieldNames(page)) {
                correct(place, name);
                place += field_length;
            }
        }
    }

private:
    SaveLimits limits() const final { return version_.limits; }

    void writeColumn(OS_SAVE_COLUMN& column) final {
        CharUpperA(column.name);
        setWidth(column);
        fieldWidths_ += column.width;
        if (fieldWidths_ > version_.widestRecord) return fail();
        if (isLastColumn()) writeFields();
    }

    void setWidth(OS_SAVE_COLUMN& column) const {
        switch (column.type) {
        case SaveType::number: column.width = number_width; break;
        case SaveType::date_time:
        case SaveType::date: column.width = version_.dateWidth; break;
        case SaveType::time: column.width = time_width; break;
        case SaveType::decimal:   // callers give the number of decimal places as its width
            column.decimals = std::min<uint32_t>(column.width, number_width - 1);
            column.width = column.decimals ? version_.decimalWidth : number_width;
            break;
        case SaveType::text:
            if (column.width > widest_field || column.width == 0) column.width = widest_field;
        }
    }

    void writeItem(const SaveValue& value) final {
        if (isFirstColumn()) put(' ');   // the record is not deleted
        uint32_t width = columns()[column()].width;
        if (!value.isFinite())
            putField("", width);
        else if (value.isNumber())
            putField(fitted(std::string(plainNumber(value)), width), width, true);
        else if (value.isNull() || !value.isMoment())
            putText(displayText(value), width);
        else if (value.type == SaveType::time)
            putField(value.timeText(), width);
        else
            putField(value.dateText(version_.dateSeparator), width);
    }

    void putText(std::string_view text, uint32_t width) {
        if (std::ranges::any_of(text, [](char byte) { return static_cast<int8_t>(byte) < 0; })) {
            texts_.push_back({position(), std::string(text), width});
            pages_.add(text);
        }
        putField(inOldForm(text, width), width);
    }

    void putField(std::string_view text, uint32_t width, bool atRight = false) {
        if (text.size() > width) return fail();
        char field[widest_field];
        std::memset(field, ' ', width);
        text.copy(field + (atRight ? width - text.size() : 0), text.size());
        put(std::string_view(field, width));
    }

    struct Text {
        uint32_t place;
        std::string text;
        uint32_t width;
    };

    const Version& version_;
    uint32_t fieldWidths_ = 0;
    std::vector<Text> texts_;   // those with more than plain letters
    platform::CodePageChoice pages_;
};

class Dbase2Writer final : public DbaseWriter {
public:
    Dbase2Writer() : DbaseWriter(dbase2) {}

private:
    void writeHead() override {
        SH_TIME today;
        shdtNow(&today);
        put(FileBytes().byte(2).word(table().rows).byte(today.month + 1).byte(today.day).byte(today.year));
    }

    // The head always has room for 32 fields. The byte after the last field marks the end of the head.
    void writeFields() override {
        put(FileBytes().word(recordLength()));
        const OS_SAVE_COLUMN* each = columns();
        for (FileBytes& name : fieldNames()) {
            const OS_SAVE_COLUMN& column = *each++;
            put(name.byte(fieldType(column)).byte(column.width).zeros(3));
        }
        bool full = table().columns == dbase2.limits.columns;
        if (!full) put(FileBytes().byte(fields_end).zeros(15));
        for (uint32_t i = table().columns + 1; i < dbase2.limits.columns; ++i) put(FileBytes().zeros(16));
        put(full ? fields_end : '\0');
    }

    void writeTail() override {
        put(file_end);
        if (rowsWritten() != table().rows) correct(1, FileBytes().word(rowsWritten()));
    }
};

class Dbase3Writer final : public DbaseWriter {
public:
    Dbase3Writer() : DbaseWriter(dbase3) {}

private:
    void writeHead() override {
        SH_TIME today;
        shdtNow(&today);
        uint8_t year = today.year;
        put(FileBytes().byte(3).byte(year % 100).byte(today.month + 1).byte(today.day).longWord(table().rows));
        put(FileBytes().word(32 * table().columns + 33));
    }

    void writeFields() override {
        put(FileBytes().word(recordLength()).zeros(20));
        const OS_SAVE_COLUMN* each = columns();
        for (FileBytes& name : fieldNames()) {
            const OS_SAVE_COLUMN& column = *each++;
            put(name.byte(fieldType(column)).zeros(4).byte(column.width).byte(column.decimals).zeros(14));
        }
        put(fields_end);
    }

    void writeTail() override {
        put(file_end);
        if (rowsWritten() != table().rows) correct(4, FileBytes().longWord(rowsWritten()));
        changePage();
    }
};

}   // namespace

OS_SAVE* osSaveDbase2Begin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                           uint32_t flags) {
    return beginSaving<Dbase2Writer>({context, pool, fileName, rows, columns, flags});
}

OS_SAVE* osSaveDbase3Begin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                           uint32_t flags) {
    return beginSaving<Dbase3Writer>({context, pool, fileName, rows, columns, flags});
}
