// Text with a separator between the values and a line for each row, as spreadsheets exchange it.
//
// A field that readers would take apart stands in double quotes, with the quotes inside doubled: one that holds the
// separator or a line end, or that begins with a quote. A quote further on means nothing and stays as it is.

#pragma once

#include "foundation/save_as/writer.h"

namespace save_as {

class DelimitedWriter : public OS_SAVE {
protected:
    explicit DelimitedWriter(char separator) : separator_(separator) {}

private:
    void writeColumn(OS_SAVE_COLUMN& column) final;
    void writeItem(const SaveValue& value) final;
    void putField(std::string_view text);

    const char separator_;
};

}   // namespace save_as
