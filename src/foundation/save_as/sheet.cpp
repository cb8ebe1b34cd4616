#include "foundation/save_as/sheet.h"

using namespace save_as;

void SheetWriter::writeColumn(OS_SAVE_COLUMN& column) {
    if (table().withNames()) putLabel(column.name);
}

void SheetWriter::writeItem(const SaveValue& value) {
    if (value.isNull()) return;
    if (value.isNumber() && value.isFinite())
        putNumber(value.number());
    else if (value.isText() || value.isNumber() || value.isMoment())
        putLabel(displayText(value));
}

void SheetWriter::putRecord(uint16_t code, const FileBytes& data) {
    put(FileBytes().word(code).word(data.size()), data);
}
