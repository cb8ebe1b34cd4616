// The grid with the rows that the destination has refused: the database's message, then a column for each of the table's. Unseen ones
// follow with the keys under which the source has the row's blobs, since a person may correct the key in the row, and with the
// database and tables where they are.
//
// The presentation engine makes it with the first such row. It stands in the place of the script's error control (error_control.h) and
// stays there: the rows belong to that control, and not to the pipeline that has brought them. Each pipeline that is started with the
// control adds to them and repairs them. What a person corrects in the grid is nowhere else, so no other one takes its place until that
// is written. A repair reads it as values again.

#pragma once

#include "database/pipeline/row_block.h"

namespace pipeline {

// A kind of numbers, and one of its values as it is written everywhere.
bool isNumber(int32_t kind);
std::string numberOf(const void* data, int32_t kind);

// The values of a row as people see them. A null isn't an empty text.
using ShownRow = std::vector<std::optional<std::string>>;
// For a column of the kind `target`: one of texts gets it as the database would write it, whatever the country.
std::optional<std::string> shownValue(const void* data, int32_t length, int32_t kind, int32_t target);
// And back, as `kindTyped` tells. Nothing for what can't be such a value.
std::optional<std::string> valueTyped(const std::string& text, int32_t kind);
int32_t kindTyped(int32_t kind);   // of whole numbers of up to 64 bits a decimal, and a double also for a short real

class ErrorGrid {
public:
    explicit ErrorGrid(DP_INFO& info) : info_(info) {}
    static std::shared_ptr<DP_GRID> in(obThis* session, HWND window);   // null when another thing is shown there

    // What a repair can't write stays corrected: the next one tries again, since what was in its way may have passed. False when there is
    // no grid.
    bool add(const std::string& message, const ShownRow& values);
    bool isOpen() const;                // and has the rows of this destination
    bool wasClosed() const;             // by a person or a script
    void tell();                        // where it is, once
    bool hasOtherCorrections() const;   // of rows that don't belong to this destination

    // ---- for the repair
    int32_t takeCorrections() const;   // what is being typed, too: how many rows there are
    // The next corrected row, if any. It stays where it is, and so does a person in it, until `settle` is told that it has been written. No
    // script may run until then.
    std::optional<ShownRow> nextCorrected();
    void settle(bool isWritten);

private:
    bool open();
    std::optional<std::string> text(int32_t row, int32_t column) const;

    DP_INFO& info_;
    int32_t settled_ = 0;   // rows up to there
};

}   // namespace pipeline
