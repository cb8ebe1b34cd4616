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
    if (needsQuotes(text))
        putQuoted(text, '"');
    else
        put(text);
    if (isLastColumn())
        put("\r\n");
    else
        put(special_.front());
}

bool DelimitedWriter::needsQuotes(std::string_view text) const {
    return text.starts_with('"') || text.find_first_of(special_) != text.npos;
}

namespace {

struct CsvWriter : DelimitedWriter {
    CsvWriter() : DelimitedWriter(",;\t\r\n") {}
};
class TextWriter : public DelimitedWriter {
public:
    TextWriter() : DelimitedWriter("\t\r\n") {}

private:
    std::string fractionSeparator() const override { return {formats::localeSettings().decimal}; }
    // Who doesn't know yet what separates the fields finds the beginning of one in `a,"b`.
    bool needsQuotes(std::string_view text) const override {
        return DelimitedWriter::needsQuotes(text) || text.find(",\"") != text.npos || text.find(";\"") != text.npos;
    }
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
