// The rows that a SELECT gives, one after the other, in the types of the columns that they go into.

#pragma once

#include <string>
#include <vector>

#include "database/driver.h"
#include "text/description.h"

namespace presentation {

DBI_TYPE_CODE typeFor(Type type);   // in which drivers give such a value

class Results {
public:
    // After the statement has run. `columns` are those that get its results, in their order.
    Results(DBI_TRANS_BLOCK* block, std::vector<const Part*> columns);
    ~Results();
    Results& operator=(Results&&) = delete;

    // What is wrong with the results as a whole, or with a value that its column can't hold. "" too when the database has failed.
    const std::string& mistake() const { return mistake_; }

    bool next();   // false at the end and after a failure, which the block tells
    // Of the current row. A text is good until the next one.
    const Value& value(size_t column) const { return values_[column]; }
    int32_t scale(size_t column) const { return items_[column].scale; }   // to which the table rounds decimals

private:
    bool take(size_t column);

    DBI_TRANS_BLOCK* block_;
    std::vector<const Part*> columns_;
    std::vector<DBI_SELECT_ITEM> items_;
    std::vector<int32_t> indicators_;
    std::vector<Value> values_;
    std::string mistake_;
};

}   // namespace presentation
