// Worksheets of Excel 2.1: a file is one sheet.

#include "foundation/save_as/sheet.h"

using namespace save_as;

namespace {

enum Code : uint16_t { sheet_size = 0, number_cell = 3, label_cell = 4, sheet_begin = 9, sheet_end = 10 };

constexpr uint16_t version = 2, worksheet = 0x10;
constexpr uint32_t longest_label = 255;
constexpr uint32_t rows_at = 14;   // where the file has its number of rows

class Excel2Writer final : public SheetWriter {
    void writeHead() override {
        putRecord(sheet_begin, FileBytes().word(version).word(worksheet));
        putRecord(sheet_size, FileBytes().word(0).word(table().rows).word(0).word(table().columns));
    }

    void writeItem(const SaveValue& value) override {
        if (!value.isNull() && !value.isText() && !value.isNumber() && !value.isMoment()) return fail();
        SheetWriter::writeItem(value);
    }

    void putLabel(std::string_view text) override {
        const std::string label = inOldForm(text, longest_label);
        putRecord(label_cell, cell().byte(label.size()).text(label));
    }

    void putNumber(double value) override { putRecord(number_cell, cell().real(value)); }

    void writeTail() override {
        putRecord(sheet_end, {});
        if (rowsWritten() != table().rows) correct(rows_at, FileBytes().word(rowsWritten()));
    }

    FileBytes cell() const {
        constexpr size_t attributes = 3;
        return FileBytes().word(row()).word(column()).zeros(attributes);
    }
};

}   // namespace

OS_SAVE* osSaveExcelBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                          uint32_t flags) {
    return beginSaving<Excel2Writer>({context, pool, fileName, rows, columns, flags});
}
