// The Data Interchange Format: a head of named entries, then every value on two lines.
//
// A text may hold anything but the end of its line, which becomes a blank. Spreadsheets read numbers as the settings have them, and lose what
// follows one with another point.

#include <algorithm>

#include "foundation/formats/locale_settings.h"
#include "foundation/save_as/writer.h"

using namespace save_as;

namespace {

class DifWriter final : public OS_SAVE {
    void writeHead() override {
        put("TABLE\r\n0,1\r\n");
        putText(table().fileName);
        put("VECTORS\r\n0,", table().columns, "\r\n\"\"\r\nTUPLES\r\n0,");
        rowsAt_ = position();
        put(table().rows, "\r\n\"\"\r\n");
    }

    void writeColumn(OS_SAVE_COLUMN& column) override {
        put("LABEL\r\n", this->column() + 1, ",1\r\n");
        putText(column.name);
        if (isLastColumn()) put("DATA\r\n0,0\r\n\"\"\r\n");
    }

    void writeItem(const SaveValue& value) override {
        if (isFirstColumn()) put("-1,0\r\nBOT\r\n");
        if (value.isNumber() && value.isFinite()) {
            std::string number(plainNumber(value));
            std::ranges::replace(number, '.', formats::localeSettings().decimal);
            put("0,", number, "\r\nV\r\n");
        } else if (value.isText() || value.isNumber() || value.isMoment()) {
            put("1,0\r\n");
            putText(displayText(value));
        }
    }

    void writeTail() override {
        put("-1,0\r\nEOD\r\n");
        correctRows(rowsAt_);
    }

    void putText(std::string_view text) {
        put('"');
        putReplacing(inOldForm(text), "\"\r\n", [&](char special) { put(special == '"' ? "\"\"" : " "); });
        put("\"\r\n");
    }

    uint32_t rowsAt_ = 0;
};

}   // namespace

OS_SAVE* osSaveDifBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                        uint32_t flags) {
    return beginSaving<DifWriter>({context, pool, fileName, rows, columns, flags});
}
