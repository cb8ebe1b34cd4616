// Writes rows into the destination's table: as new ones, or over those with the same key.
//
// Values are bound to markers of statements that are prepared once; for a driver without binding they are written as literals. A row
// that the database refuses is counted and goes into the grid, and the others go on until the limit is reached. New rows go to the database many at a time; when
// it refuses them, it has kept none, and they are sent one by one.

#pragma once

#include "database/pipeline/error_grid.h"
#include "foundation/dates/datetime.h"

namespace pipeline {

class RowWriter {
public:
    RowWriter(DP_INFO& info, size_t largest);   // of the blocks
    ~RowWriter();
    RowWriter& operator=(RowWriter&&) = delete;

    // Returns how many rows were written. The destination's DB code stays set when nothing more can be.
    size_t write(const RowBlock& rows, size_t count);
    // A corrected one. `origin` has the keys under which the source knows its blobs, which a person may have corrected in the row.
    bool write(const RowBlock::Value* row, const RowBlock::Value* origin, const ShownRow& corrected);
    void refuse(const std::string& message, const ShownRow& values);
    bool emptyTable();                                     // the refresh
    void prepareAgain() { prepared_ = Statement::none; }   // after a commit
    int32_t failedRows() const { return failedRows_; }
    bool isLimitReached() const { return info_.errors > 0 && failedRows_ >= info_.errors; }

private:
    using Value = RowBlock::Value;
    enum class Statement { none, insert, insertMany, update };

    // A value with what holds it: the source's, or the one that stands for a null.
    struct Bound {
        const void* data;   // null for null
        int32_t length;     // of a text
        int32_t kind;
    };
    Bound valueOf(size_t column, const Value* row);
    bool isWritten(const DP_COLUMN& column) const { return !column.isExcluded && column.type != dbi_timestamp; }

    bool writeRow(const Value* row, const Value* origin);
    void takeBack(const Value* row);
    bool writeOrRefuse(const Value* row, const Value* origin, const ShownRow* corrected = nullptr);
    ShownRow shown(const Value* row);
    bool hasSourceFailed() const;
    bool takesNoMore() const;
    void endRows();
    bool insert(const Value* row);
    int32_t update(const Value* row);   // how many there were; -1 when the database refused it
    int32_t find(const Value* row);     // the same for rows that consist of their key
    bool execute(Statement statement, const std::vector<size_t>& columns, const Value* row, size_t rows = 1);
    std::string preparedText(Statement statement, const std::vector<size_t>& columns, size_t rows);
    size_t writeSingly(const RowBlock& rows, size_t begin, size_t end);   // until nothing more can be written
    std::string insertText(const Value* literals);
    std::string literal(const Bound& value, const DP_COLUMN& column);
    std::string keyCondition(const Value* row);
    std::optional<void*> readBlob(const DP_BLOB& blob,
                                  const Value* origin);   // nothing when the source has no such row
    bool copyBlobs(const Value* row, const Value* origin);
    bool run(const std::string& text);

    DP_INFO& info_;
    DBI_TRANS_BLOCK* block_;
    const DP_TABLE& table_;
    bool rewritesDecimals_, rewritesNumbers_;
    int32_t bindingStyle_;
    Statement prepared_ = Statement::none;
    std::string preparedText_;
    SH_LIST* parameters_;
    std::vector<DBI_PARAMETER_VALUE> records_;
    std::vector<size_t> inserted_, updated_, keys_;   // places of columns, in the order of their markers
    size_t rowsAtOnce_ = 0;
    int32_t failedRows_ = 0;
    std::vector<SH_TIME> today_;   // for each column
};

}   // namespace pipeline
