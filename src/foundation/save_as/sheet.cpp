#include "foundation/save_as/sheet.h"

#include <cmath>

void SheetWriter::writeColumn(OS_SAVE_COLUMN& column) {
    if (table().withNames()) putLabel(column.name);
}

void SheetWriter::writeItem(const SaveValue& value) {
    if (value.isNull()) return;
    if (!value.isNumber()) {
        if (value.isText() || value.isMoment()) putLabel(displayText(value));
        return;
    }
    double number = value.number();
    if (!std::isfinite(number)) return fail();
    putNumber(number);
}

void SheetWriter::putRecord(uint16_t code, const FileBytes& data) {
    put(FileBytes().word(code).word(data.size()), data);
}
