/*
 * Fetches rows into buffers taken from the source's storage, one for each column of each row. A
 * row's buffers are lent to the described columns while it is fetched and then taken back as the
 * driver has left them.
 */
#include "database/pipeline/row_block.h"

#include "database/statements.h"

namespace pipeline {

RowBlock::RowBlock(DBI_TRANS_BLOCK* source, size_t columns, size_t rows)
    : source_(source), columns_(columns), values_(columns * rows) {
    constexpr int32_t first_size = 64;   // drivers make longer ones where they need them
    for (Value& value : values_) {
        value = {0, first_size, kzstg_alc(source->storage, first_size, nullptr)};
        if (!value.data) throw std::bad_alloc();
    }
}

RowBlock::~RowBlock() {
    for (const Value& value : values_) kzstg_fee(source_->storage, value.data);
}

size_t RowBlock::fetch() {
    const size_t rows = values_.size() / columns_;
    for (size_t row = 0; row < rows; ++row) {
        // The described columns borrow the buffers of this row.
        Value* value = &values_[row * columns_];
        for (auto* column : itemsOf<DBI_COLUMN>(source_->columns)) column->value = *value++;
        SH_LIST* columns = nullptr;
        DBI_FetchNext(source_, &columns);
        value = &values_[row * columns_];
        for (auto* column : itemsOf<DBI_COLUMN>(source_->columns)) {
            *value++ = column->value;
            column->value = {};
        }
        if (source_->databaseCode) return row;
    }
    return rows;
}

}   // namespace pipeline
