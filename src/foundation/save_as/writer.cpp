/*
 * Carries a table into a file value by value and leaves the layout to the derived format. First
 * begin prepares the masks, opens the file and has the head written; then come the names of all
 * announced columns, then the values row after row, and end closes the file and frees the writer.
 * A value goes from addItem to the format's writeItem, which can turn it into text with the
 * functions here, and the bytes pass through putPart to write. All steps share failed_: once it is
 * set, later steps are skipped and the file is closed as a failure.
 */
#include "foundation/save_as/writer.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "foundation/decimals/decimal_number.h"
#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"
#include "foundation/text/storage_text.h"
#include "platform/file.h"
#include "platform/profile.h"
#include "platform/within_memory.h"

using namespace save_as;

namespace {

// How dates and times are shown, from SaveType::date_time on, with the whole year: whoever reads them back gets the same day. The second mask takes the place of a first one that the
// user's settings spoil.
constexpr struct {
    const char* mask;
    const char* substitute;
} moment_masks[] = {{"[SHORTDATE] [TIME]", "m/d/yyyy hh:mm:ss"}, {"[SHORTDATE]", "m/d/yyyy"}, {"[TIME]", "hh:mm:ss"}};

constexpr uint32_t longest_moment = 299, longest_number = 50;

// A file's name without its directories, up to the first point.
std::string_view baseNameOf(const char* path) {
    // Without a directory find_last_of gives npos, and npos + 1 wraps round to 0, which keeps the
    // whole name. C:\out\sales.2004.txt gives sales.
    const std::string_view name = std::string_view(path).substr(std::string_view(path).find_last_of("/:\\") + 1);
    return name.substr(0, name.find('.'));
}

}   // namespace

bool SaveValue::isFinite() const {
    // A null number counts as finite, so that a format goes on to plainNumber and gets its zero.
    // It also has no data that could be examined below.
    if (isNull()) return true;
    if (type == SaveType::decimal) return decimal::fault(static_cast<const SH_DEC*>(data)) == 0;
    return type != SaveType::number || std::isfinite(number());
}

double SaveValue::number() const {
    if (type != SaveType::decimal) return *static_cast<const double*>(data);
    double number;
    return *ConvDecToDouble(&number, static_cast<const SH_DEC*>(data));
}

std::string SaveValue::dateText(const char* separator) const {
    const SH_TIME& date = moment();
    if (type == SaveType::time || date.year == no_date) return {};
    char text[32];
    // SH_TIME counts years from 1900 and months from 0: 104, 1 and 29 give 2004-02-29.
    wsprintfA(text, "%04d%s%02d%s%02d", 1900 + date.year, separator, date.month + 1, separator, date.day);
    return text;
}

std::string SaveValue::timeText() const {
    const SH_TIME& time = moment();
    if (type == SaveType::date || time.hour == no_time) return {};
    char text[32];
    wsprintfA(text, "%02d:%02d:%02d", time.hour, time.minute, time.second);
    return text;
}

std::string SaveValue::fractionText() const {
    int32_t microseconds = moment().microseconds;
    // Zero is refused here, which also makes sure that the loop below ends: at least one digit
    // isn't 0. 250000 becomes 25, and 5000 becomes 005, since its leading zeros belong to the
    // value.
    if (timeText().empty() || microseconds <= 0 || microseconds > 999'999) return {};
    char text[32];
    int32_t length = wsprintfA(text, "%06d", microseconds);
    while (text[length - 1] == '0') --length;
    return {text, static_cast<size_t>(length)};
}

std::string SaveValue::standardText() const {
    std::string text = dateText("-"), time = timeText(), fraction = fractionText();
    if (!text.empty() && !time.empty()) text += ' ';
    text += time;
    return fraction.empty() ? text : text + '.' + fraction;
}

std::string save_as::inOldForm(std::string_view text, uint32_t longest, platform::CodePage page) {
    // Cuts after the conversion, so the limit counts bytes of the code page and not of the text
    // handed in.
    return platform::inCodePage(text, page).substr(0, longest);
}

// Does a step unless an earlier one has failed. A format may build texts in it: no exception gets out.
template <class Step>
void OS_SAVE::attempt(Step step) {
    if (failed_) return;
    const bool isDone = withinMemory(false, [&] {
        step();
        return true;
    });
    if (!isDone) fail();
}

OS_SAVE* OS_SAVE::begin(const SaveTable& table) {
    table_ = table;
    bool isOpen = false;
    // isOpen stays false when prepare or open fails or throws, and close is then left out.
    attempt([&] { isOpen = prepare() && open(table.fileName); });
    if (isOpen) {
        attempt([&] { writeHead(); });
        table_.fileName = nullptr;
        if (!failed_) return this;
        close(false);
    }
    release();
    return nullptr;
}

bool OS_SAVE::prepare() {
    auto [mostRows, mostColumns] = limits();
    if (table_.rows > mostRows || table_.columns > mostColumns) return false;
    // Reckoned in 64 bits, so that a huge number of columns can't wrap round to a small size.
    // Refusing 0 columns also keeps the division in addColumn valid.
    uint64_t size = uint64_t{table_.columns} * sizeof(OS_SAVE_COLUMN);
    if (size == 0 || size > INT32_MAX) return false;
    columns_ = static_cast<OS_SAVE_COLUMN*>(kzstg_alc(table_.context, static_cast<uint32_t>(size), table_.pool));
    if (!columns_) return false;
    shformatCmplNumericMask(numberMask_, "[GENERAL]", sizeof numberMask_);
    for (size_t i = 0; i < std::size(moment_masks); ++i) {
        auto [mask, substitute] = moment_masks[i];
        if (shformatCmplFullDateMask(momentMasks_[i], mask, sizeof momentMasks_[i]) != 0)
            shformatCmplDateTimeMask(momentMasks_[i], substitute, sizeof momentMasks_[i]);
    }
    fractionSeparator_ = fractionSeparator();
    if (table_.fileName) baseNameOf(table_.fileName).copy(baseName_, sizeof baseName_ - 1);
    return true;
}

bool OS_SAVE::addColumn(const char* name, uint32_t width, SaveType type) {
    if (!isNaming()) fail();
    if (failed_) return false;
    OS_SAVE_COLUMN& column = columns_[column_];
    column = {kzstg_strdup(table_.context, name ? name : "", table_.pool), width, 0, type};
    if (!column.name) {
        fail();
        return false;
    }
    // Comes before the count goes up, so the format still sees isNaming as true, even for the last
    // column.
    attempt([&] { writeColumn(column); });
    // The remainder leads back to column 0 after the last name, ready for the first value: with
    // three columns 1, 2, 0.
    column_ = ++columnsNamed_ % table_.columns;
    return !failed_;
}

bool OS_SAVE::addItem(const void* value) {
    if (isNaming() || rows_ >= limits().rows) fail();
    if (failed_) return false;
    attempt([&] { writeItem({columns_[column_].type, value}); });
    if (++column_ == table_.columns) {
        column_ = 0;
        ++rows_;
    }
    return !failed_;
}

bool OS_SAVE::end() {
    // Missing names or an unfinished row make the whole saving a failure: the tail is skipped and
    // close is told to drop what is unwritten.
    bool cutShort = isNaming() || column_ != 0;
    if (cutShort) fail();
    attempt([&] { writeTail(); });
    if (!close(!failed_)) fail();
    // Read before release, which destroys the object.
    bool good = !failed_;
    release();
    return good;
}

void OS_SAVE::release() {
    // Kept in a local because the destructor runs before the last block is given back. beginSaving
    // built the writer in storage memory, so it is destroyed by hand and not with delete.
    STG_CONTEXT* context = table_.context;
    for (uint32_t i = 0; i < columnsNamed_; ++i) kzstg_fee(context, columns_[i].name);
    kzstg_fee(context, columns_);
    this->~OS_SAVE();
    kzstg_fee(context, this);
}

bool OS_SAVE::open(const char* fileName) {
    return fileName && osFileOpenAnew(table_.context, table_.pool, &file_, fileName, 0);
}

bool OS_SAVE::write(std::string_view bytes) {
    return osFileWrite(&file_, bytes.data(), bytes.size()) == bytes.size();
}

bool OS_SAVE::writeAgain(uint32_t position, std::string_view bytes) {
    uint32_t written;
    // The empty write has to succeed first, because the handle is then used directly, past
    // osFileWrite. Afterwards the file's pointer stands behind the corrected bytes and not at the
    // end.
    return osFileWrite(&file_, nullptr, 0) && SetFilePointer(file_.handle, position, FILE_BEGIN) == position &&
           WriteFile(file_.handle, bytes.data(), bytes.size(), &written);
}

bool OS_SAVE::close(bool good) {
    // The close stands on the left so that it happens even when good is false.
    return osFileClose(&file_, good) && good;
}

void OS_SAVE::putPart(std::string_view bytes) {
    if (failed_ || bytes.empty()) return;
    if (!write(bytes)) fail();
    position_ += bytes.size();
}

void OS_SAVE::putPart(uint32_t number) {
    char digits[10];
    putPart(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
}

void OS_SAVE::putQuoted(std::string_view text, char quote) {
    put(quote);
    putReplacing(text, {&quote, 1}, [&](char) { put(quote, quote); });
    put(quote);
}

void OS_SAVE::correct(uint32_t position, std::string_view bytes) {
    if (!failed_ && !writeAgain(position, bytes)) fail();
}

// Moves what the file holds from a position on, piece by piece from its end.
bool OS_SAVE::makeRoom(uint32_t position, uint32_t size) {
    if (!osFileWrite(&file_, nullptr, 0)) return false;
    bool isMoved = position_ <= UINT32_MAX - size;
    // Working backwards, a piece lands only on bytes that have been moved already or on new space.
    // 40000 bytes go as 16384, 16384 and 7232.
    for (uint32_t end = position_; isMoved && end > position;) {
        char piece[16384];
        const uint32_t length = std::min<uint32_t>(end - position, sizeof piece);
        uint32_t count = 0;
        end -= length;
        isMoved = ReadFileAt(file_.handle, end, piece, length, &count) && count == length &&
                  WriteFileAt(file_.handle, end + size, piece, length, &count);
    }
    return isMoved;
}

void OS_SAVE::correctRows(uint32_t position) {
    if (rows_ == table_.rows) return;
    std::string digits = std::to_string(rows_);
    // The number keeps the width of the announced one: 42 rows where 1000 were announced become
    // 0042. With 9 announced and 120 written, two bytes of room are made first.
    size_t room = std::to_string(table_.rows).size();
    if (digits.size() > room) {
        if (!failed_ && !makeRoom(position, static_cast<uint32_t>(digits.size() - room))) fail();
        room = digits.size();
    }
    correct(position, digits.insert(0, room - digits.size(), '0'));
}

std::string_view OS_SAVE::displayText(const SaveValue& value) {
    if (value.isNull()) return {};
    if (value.type == SaveType::text) return static_cast<const char*>(value.data);
    if (value.isMoment()) return momentText(value);
    if (!value.isNumber()) return {};
    if (value.type == SaveType::decimal)
        shformatDecimal(text_, longest_number, numberMask_, static_cast<const SH_DEC*>(value.data), format_by_value);
    else
        shformatDouble(text_, longest_number, numberMask_, value.number(), format_by_value);
    return text_;
}

std::string_view OS_SAVE::plainNumber(const SaveValue& value) {
    if (value.isNull()) return value.type == SaveType::decimal ? "0.0" : "0";
    std::string_view text = displayText(value);
    // Works in text_, where the view of a number points, so the text returned has the change: 3,5
    // becomes 3.5.
    std::replace(text_, text_ + text.size(), formats::localeSettings().decimal, '.');
    return text;
}

// A spreadsheet shows 6/7/1931 with two digits of the year and saves it so: then it would be 2031. Dates as programs write them keep all four.
std::string_view OS_SAVE::momentText(const SaveValue& value) {
    const int32_t year = value.moment().year;   // since 1900
    const bool isToldByTwoDigits = year >= 50 && year < 150;
    // Dates from 1950 to 2049 follow the user's mask; 1931, held as 31, is written as year, month
    // and day instead. A plain time has no year to mistake and keeps its mask.
    if (value.type != SaveType::time && !isToldByTwoDigits)
        return {text_, value.standardText().copy(text_, sizeof text_)};
    // The masks lie in the order of the enum: date_time 0, date 1, time 2. A new type of moment
    // has to keep the two in step.
    const char* mask = momentMasks_[static_cast<size_t>(value.type) - static_cast<size_t>(SaveType::date_time)];
    shformatDateTime(text_, longest_moment, mask, &value.moment(), format_by_value);
    size_t length = std::strlen(text_);
    if (const std::string fraction = value.fractionText(); !fraction.empty())
        length += (fractionSeparator_ + fraction).copy(text_ + length, sizeof text_ - length);
    return {text_, length};
}

std::string OS_SAVE::fractionSeparator() const {
    char separator[8];
    return {separator, GetProfileStringA("intl", "sTime", ":", separator, sizeof separator)};
}

// The functions for columns, values and the end: a writer knows its format, so one function has all the names.

int32_t osSaveClipColumn(OS_SAVE* writer, const char* name, uint32_t width, uint8_t type) {
    return writer && writer->addColumn(name, width, static_cast<SaveType>(type));
}
int32_t osSaveClipItem(OS_SAVE* writer, const void* value) {
    return writer && writer->addItem(value);
}
int32_t osSaveClipEnd(OS_SAVE* writer) {
    return writer && writer->end();
}

// An alias needs its target defined in the same source file, so these lines can't move away from
// the three functions above.
KZ_API __attribute__((alias("osSaveClipColumn"))) SaveColumn osSaveCsvColumn, osSaveTextColumn, osSaveSqlColumn,
    osSaveDbase2Column, osSaveDbase3Column, osSaveDifColumn, osSaveSylkColumn, osSaveWkColumn, osSaveExcelColumn,
    osSaveExcel5Column;
KZ_API __attribute__((alias("osSaveClipItem"))) SaveItem osSaveCsvItem, osSaveTextItem, osSaveSqlItem, osSaveDbase2Item,
    osSaveDbase3Item, osSaveDifItem, osSaveSylkItem, osSaveWkItem, osSaveExcelItem, osSaveExcel5Item;
KZ_API __attribute__((alias("osSaveClipEnd"))) SaveEnd osSaveCsvEnd, osSaveTextEnd, osSaveSqlEnd, osSaveDbase2End,
    osSaveDbase3End, osSaveDifEnd, osSaveSylkEnd, osSaveWkEnd, osSaveExcelEnd, osSaveExcel5End;
