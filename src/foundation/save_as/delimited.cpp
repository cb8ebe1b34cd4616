#include "foundation/save_as/delimited.h"

#include "foundation/formats/locale_settings.h"

using namespace save_as;

void DelimitedWriter::writeColumn(OS_SAVE_COLUMN& column) {
    if (table().withNames()) putField(column.name);
}

void DelimitedWriter::writeItem(const SaveValue& value) {
    putField(displayText(value));
}

void DelimitedWriter::putField(std::string_view text) {
    if (text.starts_with('"') || text.find_first_of(special_) != text.npos)
        putQuoted(text, '"');
    else
        put(text);
    if (isLastColumn())
        put("\r\n");
    else
        put(special_.front());
}

namespace {

class FileWriter : public DelimitedWriter {
public:
    using DelimitedWriter::DelimitedWriter;

private:
    // Spreadsheets read 16:24:16:363 as a text.
    std::string fractionSeparator() const override { return {formats::localeSettings().decimal}; }
};
struct CsvWriter : FileWriter {
    CsvWriter() : FileWriter(",;\r\n") {}
};
struct TextWriter : FileWriter {
    TextWriter() : FileWriter("\t\r\n") {}
};

}   // namespace

OS_SAVE* osSaveCsvBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                        uint32_t flags) {
    return beginSaving<CsvWriter>({context, pool, fileName, rows, columns, flags});
}

OS_SAVE* osSaveTextBegin(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                         uint32_t flags) {
    return beginSaving<TextWriter>({context, pool, fileName, rows, columns, flags});
}
