// Worksheets made of binary records: a 16-bit code, a 16-bit length and the data.
//
// Texts, dates and times become labels, numbers and decimals become floating-point cells, and a null value leaves its
// cell out. A format says how the records of these cells look, and puts its own around them. Cells have 16-bit
// rows, so a longer table fails in place of starting over at the first row.

#pragma once

#include "foundation/save_as/file_bytes.h"
#include "foundation/save_as/writer.h"

namespace save_as {

class SheetWriter : public OS_SAVE {
protected:
    SaveLimits limits() const final { return {UINT16_MAX, 256}; }   // a row with the names may come on top
    void writeColumn(OS_SAVE_COLUMN& column) override;
    void writeItem(const SaveValue& value) override;

    // Each writes the cell at the current row and column.
    virtual void putLabel(std::string_view text) = 0;
    virtual void putNumber(double value) = 0;

    void putRecord(uint16_t code, const FileBytes& data);
};

}   // namespace save_as
