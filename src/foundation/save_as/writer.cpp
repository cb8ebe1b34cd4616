#include "foundation/save_as/writer.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "foundation/display_format.h"
#include "foundation/locale_settings.h"
#include "foundation/storage_text.h"
#include "platform/file.h"
#include "platform/profile.h"

namespace {

// How dates and times are shown, from SaveType::date_time on. The second mask takes the place of a first one that the
// user's settings spoil.
constexpr struct {
    const char* mask;
    const char* substitute;
} moment_masks[] = {{"[SHORTDATE] [TIME]", "m/d/yy hh:mm:ss"}, {"[SHORTDATE]", "m/d/yy"}, {"[TIME]", "hh:mm:ss"}};

constexpr uint32_t longest_moment = 299, longest_number = 50;

// From behind the last directory to the first point.
std::string_view baseNameOf(const char* path) {
    const char* start = path;
    for (const char* at = path; *at; at = _mbsinc(at))
        if (*at == '/' || *at == ':' || *at == '\\') start = at + 1;
    return std::string_view(start).substr(0, std::strcspn(start, "."));
}

}  // namespace

double SaveValue::number() const {
    if (type != SaveType::decimal) return *static_cast<const double*>(data);
    double number;
    return *ConvDecToDouble(&number, static_cast<const SH_DEC*>(data));
}

OS_SAVE* OS_SAVE::begin(const SaveTable& table) {
    table_ = table;
    if (prepare() && open(table.fileName)) {
        writeHead();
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
    uint64_t size = uint64_t{table_.columns} * sizeof(OS_SAVE_COLUMN);
    if (size > INT32_MAX) return false;
    if (size) {
        columns_ = static_cast<OS_SAVE_COLUMN*>(kzstg_alc(table_.context, static_cast<uint32_t>(size), table_.pool));
        if (!columns_) return false;
    }
    shformatCmplNumericMask(numberMask_, "[GENERAL]", sizeof numberMask_);
    for (size_t i = 0; i < std::size(moment_masks); ++i) {
        auto [mask, substitute] = moment_masks[i];
        if (shformatCmplDateTimeMask(momentMasks_[i], mask, sizeof momentMasks_[i]) != 0)
            shformatCmplDateTimeMask(momentMasks_[i], substitute, sizeof momentMasks_[i]);
    }
    if (table_.fileName) baseNameOf(table_.fileName).copy(baseName_, sizeof baseName_ - 1);
    return true;
}

bool OS_SAVE::addColumn(const char* name, uint32_t width, SaveType type) {
    if (columnsNamed_ == table_.columns) fail();
    if (failed_) return false;
    OS_SAVE_COLUMN& column = columns_[column_];
    column = {kzstg_strdup(table_.context, name ? name : "", table_.pool), width, 0, type};
    if (!column.name) {
        fail();
        return false;
    }
    writeColumn(column);
    column_ = ++columnsNamed_ % table_.columns;
    return !failed_;
}

bool OS_SAVE::addItem(const void* value) {
    if (isNaming() || table_.columns == 0 || rows_ >= limits().rows) fail();
    if (failed_) return false;
    writeItem({columns_[column_].type, value});
    if (++column_ == table_.columns) {
        column_ = 0;
        ++rows_;
    }
    return !failed_;
}

bool OS_SAVE::end() {
    bool cutShort = isNaming() || column_ != 0;
    if (cutShort) fail();
    if (!failed_) writeTail();
    if (!close(!failed_)) fail();
    bool good = !failed_;
    release();
    return good;
}

void OS_SAVE::release() {
    STG_CONTEXT* context = table_.context;
    for (uint32_t i = 0; i < columnsNamed_; ++i) kzstg_fee(context, columns_[i].name);
    kzstg_fee(context, columns_);
    this->~OS_SAVE();
    kzstg_fee(context, this);
}

bool OS_SAVE::open(const char* fileName) {
    return fileName && osFileOpenNew(table_.context, table_.pool, &file_, fileName, 0);
}

bool OS_SAVE::write(std::string_view bytes) { return osFileWrite(&file_, bytes.data(), bytes.size()) == bytes.size(); }

bool OS_SAVE::writeAgain(uint32_t position, std::string_view bytes) {
    uint32_t written;
    return osFileWrite(&file_, nullptr, 0) && SetFilePointer(file_.handle, position, FILE_BEGIN) == position &&
           WriteFile(file_.handle, bytes.data(), bytes.size(), &written);
}

bool OS_SAVE::close(bool good) { return osFileClose(&file_, good) && good; }

void OS_SAVE::putPart(std::string_view bytes) {
    if (!failed_ && !bytes.empty() && !write(bytes)) fail();
}

void OS_SAVE::putPart(uint32_t number) {
    char digits[10];
    putPart(std::string_view(digits, std::to_chars(digits, std::end(digits), number).ptr));
}

void OS_SAVE::putQuoted(std::string_view text, char quote) {
    putPart(quote);
    for (size_t found; (found = text.find(quote)) != text.npos; text.remove_prefix(found + 1))
        put(text.substr(0, found + 1), quote);
    put(text, quote);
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
    if (text == "?") fail();
    std::replace(text_, text_ + text.size(), localeSettings().decimal, '.');
    return text;
}

std::string_view OS_SAVE::momentText(const SaveValue& value) {
    constexpr uint32_t million = 1'000'000;
    const SH_TIME& moment = value.moment();
    const char* mask = momentMasks_[static_cast<size_t>(value.type) - static_cast<size_t>(SaveType::date_time)];
    shformatDateTime(text_, longest_moment, mask, &moment, format_by_value);
    size_t length = std::strlen(text_);
    uint32_t microseconds = moment.microseconds;
    if (value.type == SaveType::date || microseconds == 0 || microseconds >= million) return {text_, length};
    length += fractionSeparator().copy(text_ + length, 8);
    char digits[7];
    std::to_chars(digits, std::end(digits), million + microseconds);   // keeps the leading zeros
    std::string_view fraction(digits + 1, 6);
    fraction = fraction.substr(0, fraction.find_last_not_of('0') + 1);
    return {text_, length + fraction.copy(text_ + length, fraction.size())};
}

std::string OS_SAVE::fractionSeparator() const {
    char separator[8];
    return {separator, GetProfileStringA("intl", "sTime", ":", separator, sizeof separator)};
}

// The functions for columns, values and the end: a writer knows its format, so one function has all the names.

int32_t osSaveClipColumn(OS_SAVE* writer, const char* name, uint32_t width, uint8_t type) {
    return writer->addColumn(name, width, static_cast<SaveType>(type));
}
int32_t osSaveClipItem(OS_SAVE* writer, const void* value) {
    return writer->addItem(value);
}
int32_t osSaveClipEnd(OS_SAVE* writer) {
    return writer->end();
}

#define SAME_AS(function) KZ_API __attribute__((alias(#function)))

SAME_AS(osSaveClipColumn)
SaveColumn osSaveCsvColumn, osSaveTextColumn, osSaveSqlColumn, osSaveDbase2Column, osSaveDbase3Column, osSaveDifColumn,
    osSaveSylkColumn, osSaveWkColumn, osSaveExcelColumn, osSaveExcel5Column;
SAME_AS(osSaveClipItem)
SaveItem osSaveCsvItem, osSaveTextItem, osSaveSqlItem, osSaveDbase2Item, osSaveDbase3Item, osSaveDifItem,
    osSaveSylkItem, osSaveWkItem, osSaveExcelItem, osSaveExcel5Item;
SAME_AS(osSaveClipEnd)
SaveEnd osSaveCsvEnd, osSaveTextEnd, osSaveSqlEnd, osSaveDbase2End, osSaveDbase3End, osSaveDifEnd, osSaveSylkEnd,
    osSaveWkEnd, osSaveExcelEnd, osSaveExcel5End;
