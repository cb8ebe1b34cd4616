// Worksheets of the kind WK1.

#include "foundation/save_as/sheet.h"

using namespace save_as;

namespace {

enum Code : uint16_t { sheet_begin = 0, sheet_end = 1, sheet_range = 6, number_cell = 14, label_cell = 15 };

constexpr uint8_t general_format = 0x71;
constexpr uint32_t longest_label = 239;
// Holds only while the head keeps its shape: with record headers of four bytes, 4 + 2 for the
// first record, 4 for the second one's header and three words of 2 make 16.
constexpr uint32_t rows_at = 16;   // where the file has its number of rows

class Wk1Writer final : public SheetWriter {
    void writeHead() override {
        putRecord(sheet_begin, FileBytes().word(0x0406));
        putRecord(sheet_range, FileBytes().word(0).word(0).word(table().columns).word(table().rows));
    }

    void putLabel(std::string_view text) override {
        // The text is cut to 239 bytes before the apostrophe and the closing zero are added, so
        // the two never fall victim to the limit.
        putRecord(label_cell,
                  cell().byte('\'').text(inOldForm(text, longest_label, platform::CodePage::old_western)).byte(0));
    }

    void putNumber(double value) override { putRecord(number_cell, cell().real(value)); }

    void writeTail() override {
        // The end record goes first, since nothing may be written once the head has been
        // corrected.
        putRecord(sheet_end, {});
        if (rowsWritten() != table().rows) correct(rows_at, FileBytes().word(rowsWritten()));
    }

    FileBytes cell() const { return FileBytes().byte(general_format).word(column()).word(row()); }
};

}   // namespace

OS_SAVE* osSaveWkBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                       uint32_t flags) {
    return beginSaving<Wk1Writer>({context, pool, fileName, rows, columns, flags});
}
