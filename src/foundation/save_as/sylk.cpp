// The Symbolic Link format: a line for each cell, of fields that begin with a semicolon and a letter.

#include "foundation/save_as/writer.h"

using namespace save_as;

namespace {

class SylkWriter final : public OS_SAVE {
    void writeHead() override {
        put("ID;PKZ\r\nB;Y");
        rowsAt_ = position();
        put(table().rows, ";X", table().columns, "\r\n");
    }

    void writeColumn(OS_SAVE_COLUMN& column) override {
        if (!table().withNames()) return;
        putCell();
        putText(column.name);
        put("\r\n");
    }

    void writeItem(const SaveValue& value) override {
        putCell();
        if (value.isNumber() && value.isFinite())
            put(plainNumber(value));
        else if (value.isText() || value.isNumber() || value.isMoment())
            putText(displayText(value));
        put("\r\n");
    }

    void writeTail() override {
        put("E\r\n");
        correctRows(rowsAt_);
    }

    void putCell() {
        put("C;");
        if (isFirstColumn()) put('Y', row() + 1, ';');
        put('X', column() + 1, ";K");
    }

    // A semicolon would begin a field and is doubled. A quote isn't, and a line end has a sequence of its own.
    void putText(std::string_view text) {
        put('"');
        putReplacing(inOldForm(text), ";\r\n", [&](char special) { put(special == ';' ? ";;" : "\x1B :"); });
        put('"');
    }

    uint32_t rowsAt_ = 0;
};

}   // namespace

OS_SAVE* osSaveSylkBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                         uint32_t flags) {
    return beginSaving<SylkWriter>({context, pool, fileName, rows, columns, flags});
}
