// The frame of the save-as formats: a table on its way into a file.
//
// The frame counts columns and rows, keeps the columns' names, turns values into text and remembers whether
// anything has failed. A format is a class derived from it that says how a head, a column, a value and a tail are
// written; the exported functions for columns, values and the end are the same for all formats:
//
//     class CsvWriter final : public OS_SAVE { ... };
//     KZ_API OS_SAVE* osSaveCsvBegin(...) { return beginSaving<CsvWriter>({...}); }
//
// Formats just write. After the first failure nothing reaches the output any more and every call reports the
// failure, so a format never looks at the result of a write.
//
// A writer and all that it holds lie in the caller's storage context. One thread uses it.

#pragma once

#include <new>
#include <string>
#include <string_view>

#include "foundation/dates/datetime.h"
#include "foundation/files/osfile.h"
#include "foundation/save_as/save_as.h"
#include "platform/code_page.h"

namespace save_as {

// What Begin is told. The file's name is the caller's and known only until Begin returns.
struct SaveTable {
    STG_CONTEXT* context;
    STG_POOL* pool;
    const char* fileName;
    uint32_t rows;   // as announced; fewer or more may come
    uint32_t columns;
    uint32_t flags;

    bool withNames() const { return flags & save_with_names; }
};

enum class SaveType : uint8_t {
    text = 1,
    number,
    date_time,
    date,
    time,
    decimal
};   // callers may hand in other numbers

}   // namespace save_as

struct OS_SAVE_COLUMN {
    char* name;   // the writer's copy
    uint32_t width;
    uint32_t decimals;
    save_as::SaveType type;
};

namespace save_as {

struct SaveValue {
    SaveType type;
    const void* data;   // null for a null value

    bool isNull() const { return !data; }
    bool isText() const { return type == SaveType::text; }
    bool isNumber() const { return type == SaveType::number || type == SaveType::decimal; }
    bool isMoment() const { return type == SaveType::date_time || type == SaveType::date || type == SaveType::time; }
    bool isFinite() const;   // false for a number that is infinite, none or damaged: people see it as "?"
    double number() const;   // of a number or a decimal
    const SH_TIME& moment() const { return *static_cast<const SH_TIME*>(data); }

    // Parts of a moment, the same for every user; empty where it has none.
    std::string dateText(const char* separator) const;   // year, month, day
    std::string timeText() const;                        // 08:30:00
    std::string fractionText() const;                    // digits of the second's fraction, without zeros at the end
    std::string standardText() const;                    // 2004-02-29 08:30:00.25
};

// As formats from before Unicode have it, and as much of it as they take.
std::string inOldForm(std::string_view text, uint32_t longest = UINT32_MAX,
                      platform::CodePage page = platform::CodePage::western);

struct SaveLimits {
    uint32_t rows = UINT32_MAX;
    uint32_t columns = UINT32_MAX;
};

}   // namespace save_as

class OS_SAVE {
public:
    OS_SAVE() = default;
    OS_SAVE& operator=(OS_SAVE&&) = delete;

    // `begin` returns null when it fails, and has freed the writer then. `end` always frees it.
    OS_SAVE* begin(const save_as::SaveTable& table);
    bool end();

    bool addColumn(const char* name, uint32_t width, save_as::SaveType type);
    bool addItem(const void* value);

protected:
    virtual ~OS_SAVE() = default;

    // What a format defines. Its limits are checked before anything is created, and with every row.
    virtual save_as::SaveLimits limits() const { return {}; }
    virtual void writeHead() {}
    virtual void writeColumn(OS_SAVE_COLUMN& column) = 0;
    virtual void writeItem(const save_as::SaveValue& value) = 0;
    virtual void writeTail() {}

    // Where the bytes go: into the file, unless a format overrides these. False on failure. `close` is called only
    // after `open` has worked; with `good` false it drops what has not been written yet.
    virtual bool open(const char* fileName);
    virtual bool write(std::string_view bytes);
    virtual bool writeAgain(uint32_t position,
                            std::string_view bytes);   // overwrites bytes in the file; nothing more may be written then
    virtual bool close(bool good);

    void fail() { failed_ = true; }

    // Writes texts, single characters and whole numbers.
    template <class... Parts>
    void put(const Parts&... parts) {
        (putPart(parts), ...);
    }
    void putQuoted(std::string_view text, char quote);   // with every quote inside doubled

    // Writes the text, and calls `replace` in place of each special character. Of the pair CR LF it sees only LF.
    template <class Replace>
    void putReplacing(std::string_view text, std::string_view special, Replace replace) {
        for (size_t found; (found = text.find_first_of(special)) != text.npos; text.remove_prefix(found + 1)) {
            put(text.substr(0, found));
            if (text.substr(found).starts_with("\r\n")) ++found;
            replace(text[found]);
        }
        put(text);
    }

    // For the number of rows in a head, which was written as it had been announced. To be called at the very end.
    uint32_t position() const { return position_; }
    void correct(uint32_t position, std::string_view bytes);
    void correctRows(uint32_t position);   // a number in digits; what follows moves when it needs more of them

    const save_as::SaveTable& table() const { return table_; }
    const char* baseName() const { return baseName_; }   // of the file, without directory and extension
    OS_SAVE_COLUMN* columns() { return columns_; }
    uint32_t column() const { return column_; }   // the position of the current column, from 0
    bool isFirstColumn() const { return column_ == 0; }
    bool isLastColumn() const { return column_ + 1 == table_.columns; }
    bool isNaming() const { return columnsNamed_ < table_.columns; }
    uint32_t rowsWritten() const { return rows_; }   // complete rows of values
    uint32_t row() const {
        return rows_ + (table_.withNames() && !isNaming());
    }   // of the output, which may begin with the column names

    // Texts are valid until the next one is made. A null value has none, and neither has one of an unknown type.
    std::string_view displayText(const save_as::SaveValue& value);
    // For programs: a point before the decimals, whatever the user's settings. A null value counts as zero.
    std::string_view plainNumber(const save_as::SaveValue& value);
    virtual std::string fractionSeparator() const;   // between seconds and microseconds in texts; asked once

private:
    template <class Step>
    void attempt(Step step);
    bool prepare();
    bool makeRoom(uint32_t position, uint32_t size);
    void release();
    void putPart(std::string_view bytes);
    void putPart(char character) { putPart(std::string_view(&character, 1)); }
    void putPart(uint32_t number);
    std::string_view momentText(const save_as::SaveValue& value);

    save_as::SaveTable table_ = {};
    OS_FILE file_ = {};
    OS_SAVE_COLUMN* columns_ = nullptr;
    uint32_t position_ = 0;   // bytes written
    uint32_t columnsNamed_ = 0;
    uint32_t column_ = 0;
    uint32_t rows_ = 0;
    bool failed_ = false;
    char baseName_[261] = {};
    char text_[320] = {};   // the text made last
    char numberMask_[20] = {};
    char momentMasks_[3][60] = {};
    std::string fractionSeparator_;
};

namespace save_as {

template <class Writer>
OS_SAVE* beginSaving(const SaveTable& table) {
    void* place = kzstg_alc(table.context, sizeof(Writer), table.pool);
    return place ? (new (place) Writer)->begin(table) : nullptr;
}

}   // namespace save_as
