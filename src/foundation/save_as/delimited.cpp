#include "foundation/save_as/delimited.h"

void DelimitedWriter::writeColumn(OS_SAVE_COLUMN& column) {
    if (table().withNames()) putField(column.name);
}

void DelimitedWriter::writeItem(const SaveValue& value) {
    putField(displayText(value));
}

void DelimitedWriter::putField(std::string_view text) {
    const char special[] = {separator_, '\r', '\n'};
    if (text.starts_with('"') || text.find_first_of(special, 0, sizeof special) != text.npos)
        putQuoted(text, '"');
    else
        put(text);
    if (isLastColumn())
        put("\r\n");
    else
        put(separator_);
}
