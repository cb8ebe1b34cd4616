// An SQL script that creates a table with the file's name and inserts the rows.
//
// Names and texts come from outside and must not become statements: texts are quoted, and so are names that are no
// plain words. Dates and times are literals in the standard's notation, whatever the user's settings.

#include <algorithm>

#include "foundation/save_as/writer.h"

namespace {

bool isPlainWord(std::string_view name) {
    auto isWordCharacter = [](char character) {
        return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z') || character == '_' ||
               (character >= '0' && character <= '9');
    };
    return !name.empty() && !(name[0] >= '0' && name[0] <= '9') &&
           std::all_of(name.begin(), name.end(), isWordCharacter);
}

class SqlWriter final : public OS_SAVE {
    void writeHead() override {
        put("CREATE TABLE ");
        putName(baseName());
        put(" (");
    }

    void writeColumn(OS_SAVE_COLUMN& column) override {
        put("\r\n\t");
        putName(column.name);
        switch (column.type) {
            case SaveType::text: put(" char(", column.width, ")"); break;
            case SaveType::number: put(" float"); break;
            case SaveType::date_time: put(" datetime"); break;
            case SaveType::date: put(" date"); break;
            case SaveType::time: put(" time"); break;
            case SaveType::decimal: put(" decimal(16, ", column.width, ")"); break;   // the width is the places
            default: return fail();
        }
        put(isLastColumn() ? ");" : ",");
    }

    void writeItem(const SaveValue& value) override {
        if (isFirstColumn()) {
            put("\r\nINSERT INTO ");
            putName(baseName());
            put(" VALUES (\r\n\t");
        } else {
            put(",\r\n\t");
        }
        if (value.isNull())
            put("NULL");
        else if (value.isNumber())
            put(plainNumber(value));
        else if (value.isMoment())
            putMoment(value);
        else
            putQuoted(displayText(value), '\'');
        if (isLastColumn()) put(");");
    }

    void writeTail() override { put("\r\n"); }

    void putName(std::string_view name) {
        if (isPlainWord(name))
            put(name);
        else
            putQuoted(name, '"');
    }

    void putMoment(const SaveValue& value) {
        std::string date = value.dateText("-"), time = value.timeText(), fraction = value.fractionText();
        if (date.empty() && time.empty()) return put("NULL");
        put('\'', date, date.empty() || time.empty() ? "" : " ", time, fraction.empty() ? "" : ".", fraction, '\'');
    }
};

}  // namespace

OS_SAVE* osSaveSqlBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                        uint32_t flags) {
    return beginSaving<SqlWriter>({context, pool, fileName, rows, columns, flags});
}
