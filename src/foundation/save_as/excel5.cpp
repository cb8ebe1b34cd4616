// Workbooks of Excel 5: a compound file whose stream "Book" has a part about the workbook and then its one sheet.
//
// Dates and times are numbers in cells that show them as such. A day is counted from the beginning of 1900, in a
// calendar of the format's own, where that year has a 29 February. Earlier dates have no number and stand as text.
//
// Texts have one byte for a letter, of the western code page. Where others come, the end of the table tells which page has them,
// and all is written anew in that.

#include <algorithm>
#include <map>
#include <string>

#include "foundation/objects/counted.h"
#include "foundation/save_as/sheet.h"
#include "foundation/text/storage_text.h"
#include "platform/compound.h"
#include "platform/file.h"

using namespace save_as;

namespace {

enum Code : uint16_t {
    part_end = 0x000A,
    font = 0x0031,
    window = 0x003D,
    code_page = 0x0042,
    sheet_entry = 0x0085,
    cell_format = 0x00E0,
    sheet_size = 0x0200,
    number_cell = 0x0203,
    label_cell = 0x0204,
    sheet_window = 0x023E,
    style = 0x0293,
    part_begin = 0x0809,
};

constexpr uint16_t workbook = 0x05, worksheet = 0x10;
constexpr uint32_t longest_sheet_name = 31, longest_label = 255;
constexpr uint32_t western = 1252;

// Fonts name the script, too: some programs go by that.
uint8_t scriptOf(uint32_t page) {
    constexpr struct {
        uint16_t page;
        uint8_t script;
    } scripts[] = {{874, 222},  {932, 128},  {936, 134},  {949, 129},  {950, 136},  {1250, 238}, {1251, 204},
                   {1253, 161}, {1254, 162}, {1255, 177}, {1256, 178}, {1257, 186}, {1258, 163}};
    for (const auto& each : scripts)
        if (each.page == page) return each.script;
    return 0;
}

// The workbook's cell formats, in the order of their numbers. The first 15 belong to styles. Number 0 serves all cells
// but dates and times.
struct CellFormat {
    uint16_t font, numberFormat, kind, alignment;
    int count = 1;
};
constexpr uint16_t of_styles = 0xFFF5, of_cells = 0x0001;
constexpr CellFormat cell_formats[] = {
    {0, 0, of_styles, 0x0020},     {1, 0, of_styles, 0xF420, 2}, {2, 0, of_styles, 0xF420, 2},
    {0, 0, of_styles, 0xF420, 10}, {0, 0, of_cells, 0x0020},     {0, 14, of_cells, 0x0023},
    {0, 22, of_cells, 0x0023},     {0, 21, of_cells, 0x0023},
};
enum FormatOfCell : uint16_t { plain = 0, as_date = 16, as_date_time = 17, as_time = 18 };

// The row after the table, with room for the column names.
uint16_t rowLimit(uint32_t rows) {
    return static_cast<uint16_t>(std::min<uint32_t>(rows + 1, UINT16_MAX));
}

// The day as the workbook counts it; below 1 for a date before 1900.
double dayNumberOf(const SH_TIME& date) {
    constexpr double day_before_first = 15018, first_of_march = 61;
    double day;
    shdtToMJDDate(&date, &day);
    day -= day_before_first;
    return day < first_of_march ? day - 1 : day;
}

double fractionOfDay(const SH_TIME& time) {
    double fraction;
    return *shdtToMJDTime(&time, &fraction);
}

// Without the characters that a sheet's name can't have.
std::string sheetName(std::string name, uint32_t page) {
    constexpr std::string_view refused = "[]*?";
    for (char& byte : name)
        if (refused.find(byte) != refused.npos) byte = '_';
    name = platform::inCodePage(name, page, longest_sheet_name);
    std::ranges::replace(name, '?', '_');   // a letter that the page lacks
    return name;
}

FileBytes sheetEntry(uint32_t sheetAt, const std::string& name) {
    return FileBytes().longWord(sheetAt).word(0).byte(name.size()).text(name);
}

class Excel5Writer final : public SheetWriter {
    bool open(const char* fileName) override;
    bool write(std::string_view bytes) override;
    bool writeAgain(uint32_t position, std::string_view bytes) override;
    bool close(bool good) override;

    void writeHead() override;
    void writeItem(const SaveValue& value) override;
    void writeTail() override;

    void putLabel(std::string_view text) override;
    void putNumber(double value) override { putCell(plain, value); }
    void putMoment(const SaveValue& value);
    void putCell(FormatOfCell format, double value);
    void putBegin(uint16_t part);
    void putFormats();
    void putSheetEntry();
    void keep(std::string_view text);
    void writeAnew(uint32_t page);

    objects::Counted<IStorage> file_;
    objects::Counted<IStream> book_;
    std::string newFile_;                     // empty when there was one before
    uint32_t rowsAt_ = 0;                     // where the stream has its number of rows
    std::map<uint32_t, std::string> texts_;   // those with more than plain letters, by the places of their records
    platform::CodePageChoice pages_;
};

bool Excel5Writer::open(const char* fileName) {
    constexpr uint32_t mode = STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
    const bool isNew = fileName && GetFileAttributesA(fileName) == 0xFFFFFFFF;
    char16_t* path = kzstg_strtounicodedup(table().context, fileName, table().pool);
    bool opened = path && StgCreateDocfile(path, mode, file_.out()) == S_OK &&
                  file_->CreateStream(u"Book", mode, book_.out()) == S_OK;
    kzstg_fee(table().context, path);
    if (opened && isNew) newFile_ = fileName;
    return opened;
}

bool Excel5Writer::write(std::string_view bytes) {
    return book_->Write(bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr) == S_OK;
}

bool Excel5Writer::writeAgain(uint32_t position, std::string_view bytes) {
    return book_->Seek(position, 0, nullptr) == S_OK && write(bytes);
}

// An older file stays when the table is not complete, and a new one doesn't.
bool Excel5Writer::close(bool good) {
    book_ = {};
    const bool isWritten = good && file_->Commit() == S_OK;
    if (!good) file_->Revert();
    file_ = {};
    if (!isWritten && !newFile_.empty()) DeleteFileA(newFile_.c_str());
    return isWritten || !good;
}

void Excel5Writer::writeHead() {
    putBegin(workbook);
    putRecord(window, FileBytes().word(0).word(0x69).word(0x339F).word(0x1B5D).word(0x38).zeros(4).word(1).word(600));
    putFormats();
    putRecord(style, FileBytes().word(0x8000).word(0));
    putSheetEntry();
    putRecord(part_end, {});

    putBegin(worksheet);
    rowsAt_ = position() + 6;
    putRecord(sheet_size, FileBytes().word(0).word(rowLimit(table().rows)).word(0).word(table().columns + 1).word(0));
}

void Excel5Writer::putSheetEntry() {
    constexpr uint32_t size = 11, end_size = 4;   // bytes of the entry without its name, and of the record after it
    const std::string name = sheetName(baseName(), western);
    keep(baseName());
    putRecord(sheet_entry, sheetEntry(position() + size + static_cast<uint32_t>(name.size()) + end_size, name));
}

void Excel5Writer::putBegin(uint16_t part) {
    constexpr uint16_t version = 0x0500, build = 3218, year = 1994;
    putRecord(part_begin, FileBytes().word(version).word(part).word(build).word(year));
}

void Excel5Writer::putFormats() {
    constexpr std::string_view font_name = "Arial";
    constexpr uint16_t height = 200, colour = 0x7FFF, weight = 400, border_colours = 0x20C0;
    FileBytes arial;
    arial.word(height).word(0).word(colour).word(weight).zeros(6).byte(font_name.size()).text(font_name);
    for (int count = 0; count < 5; ++count) putRecord(font, arial);
    for (const auto& [font, numberFormat, kind, alignment, count] : cell_formats) {
        FileBytes format;
        format.word(font).word(numberFormat).word(kind).word(alignment).word(border_colours).zeros(6);
        for (int number = 0; number < count; ++number) putRecord(cell_format, format);
    }
}

void Excel5Writer::writeItem(const SaveValue& value) {
    if (value.isMoment() && !value.isNull())
        putMoment(value);
    else
        SheetWriter::writeItem(value);
}

// A value may lack its date or its time. Without both it has no cell, like a null value.
void Excel5Writer::putMoment(const SaveValue& value) {
    const bool hasDate = !value.dateText("").empty(), hasTime = !value.timeText().empty();
    const double day = hasDate ? dayNumberOf(value.moment()) : 0, time = hasTime ? fractionOfDay(value.moment()) : 0;
    if (hasDate && day < 1)
        putLabel(value.standardText());
    else if (hasDate && hasTime)
        putCell(as_date_time, day + time);
    else if (hasDate || hasTime)
        putCell(hasDate ? as_date : as_time, day + time);
}

void Excel5Writer::putLabel(std::string_view text) {
    keep(text);
    const std::string label = inOldForm(text, longest_label);
    putRecord(label_cell, FileBytes().word(row()).word(column()).word(plain).word(label.size()).text(label));
}

void Excel5Writer::putCell(FormatOfCell format, double value) {
    putRecord(number_cell, FileBytes().word(row()).word(column()).word(format).real(value));
}

void Excel5Writer::writeTail() {
    putRecord(sheet_window, FileBytes().word(0x06B6).zeros(8));
    putRecord(part_end, {});
    if (rowsWritten() != table().rows) correct(rowsAt_, FileBytes().word(rowLimit(rowsWritten())));
    if (const uint32_t page = pages_.best(); page != western) writeAnew(page);
}

void Excel5Writer::keep(std::string_view text) {
    if (std::ranges::all_of(text, [](char byte) { return static_cast<int8_t>(byte) >= 0; })) return;
    texts_[position()] = text;
    pages_.add(text);
}

void Excel5Writer::writeAnew(uint32_t page) {
    std::string old(position(), '\0'), book;
    uint32_t size = 0;
    if (book_->Seek(0, 0, nullptr) != S_OK || book_->Read(old.data(), position(), &size) != S_OK || size != position())
        return fail();
    size_t sheetAt = 0;   // where the sheet's place stands
    for (uint32_t at = 0; at < size;) {
        uint16_t head[2];   // code and length
        std::memcpy(head, &old[at], sizeof head);
        std::string data = old.substr(at + sizeof head, head[1]);
        if (constexpr size_t place = 12; head[0] == font) data[place] = static_cast<char>(scriptOf(page));
        const auto text = texts_.find(at);
        FileBytes changed;
        if (head[0] == sheet_entry) {
            sheetAt = book.size() + sizeof head;
            changed = sheetEntry(0, sheetName(baseName(), page));
        } else if (text != texts_.end()) {
            const std::string label = platform::inCodePage(text->second, page, longest_label);
            changed.text(data.substr(0, 6)).word(label.size()).text(label);   // after the cell's place and format
        } else {
            changed.text(data);
        }
        if (head[0] == part_begin && sheetAt) {
            const auto place = static_cast<uint32_t>(book.size());
            std::memcpy(&book[sheetAt], &place, sizeof place);
        }
        book.append(FileBytes().word(head[0]).word(changed.size())).append(changed);
        if (at == 0) book.append(FileBytes().word(code_page).word(2).word(page));
        at += sizeof head + head[1];
    }
    if (book.size() < size) book.resize(size);   // what follows the last part counts for nothing
    correct(0, book);
}

}   // namespace

OS_SAVE* osSaveExcel5Begin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                           uint32_t flags) {
    return beginSaving<Excel5Writer>({context, pool, fileName, rows, columns, flags});
}
