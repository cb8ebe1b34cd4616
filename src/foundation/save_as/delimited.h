// Text with a separator between the values and a line for each row, as spreadsheets exchange it.
//
// A field that readers would take apart stands in double quotes, with the quotes inside doubled: one that holds a
// separator or a line end, or that begins with a quote. A quote further on means nothing and stays as it is.

#pragma once

#include "foundation/save_as/writer.h"

namespace save_as {

class DelimitedWriter : public OS_SAVE {
protected:
    // Signs that a field has only in quotes. The first one is written between fields; readers may take others for it, such as a semicolon in .csv
    // where people write 0,5.
    explicit DelimitedWriter(std::string_view special) : special_(special) {}

    virtual bool needsQuotes(std::string_view text) const;

private:
    void writeColumn(OS_SAVE_COLUMN& column) final;
    void writeItem(const SaveValue& value) final;
    void putField(std::string_view text);

    const std::string_view special_;
};

}   // namespace save_as
