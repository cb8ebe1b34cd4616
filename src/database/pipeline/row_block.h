// The rows that are on their way: a block of up to 100, fetched straight into buffers that live as long as the run.

#pragma once

#include "database/pipeline/pipeline.h"

namespace pipeline {

class RowBlock {
public:
    using Value = decltype(DBI_COLUMN::value);

    RowBlock(DBI_TRANS_BLOCK* source, size_t columns, size_t rows);
    ~RowBlock();
    RowBlock& operator=(RowBlock&&) = delete;

    // Fetches until the block is full or the source's DB code isn't 0: 1 is the end of the rows. Returns how many.
    size_t fetch();
    const Value* row(size_t number) const { return &values_[number * columns_]; }
    size_t columns() const { return columns_; }

private:
    DBI_TRANS_BLOCK* source_;
    size_t columns_;
    std::vector<Value> values_;
};

}   // namespace pipeline
