// A row as the table has it now, found by its key.

#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "database/access.h"
#include "database/bound_sql.h"

namespace presentation {

// The column's name in the table, as the statement has it.
std::string nameInTable(DBI_TRANS_BLOCK* block, const std::string& table, const Part& part);
// Whether Update may name it: a computed result of the query is no column of the table.
inline bool isOfTable(const Part& part) {
    return part.update || part.key || part.identity;
}

class TableRow {
public:
    // For a person, who hears of failures; or for an update: before it writes the row, which waits for others that are writing it and keeps
    // them away then, or afterwards.
    enum class Purpose : uint8_t { person, before_writing, after_writing };

    // `isWanted`: of the columns, among them the key.
    TableRow(Access& access, const Presentation& presentation, Request request,
             const std::function<bool(const Part&)>& isWanted = isOfTable);

    // By the retrieved values of its key, or those that `keyOf` gives for its columns. False when it isn't there any more, or after a
    // failure.
    bool read(Place place, uint32_t row, Purpose purpose, const std::function<Value(uint32_t)>& keyOf = {});

    const std::vector<const Part*>& columns() const { return columns_; }
    const Value& value(size_t column) const { return values_[column]; }
    int32_t scale(size_t column) const { return scales_[column]; }   // to which the table rounds decimals

private:
    Access& access_;
    const Description description_;
    const std::shared_ptr<Rows> rows_;
    Request request_;
    std::vector<const Part*> columns_;
    std::vector<Value> values_;
    std::vector<int32_t> scales_;
    std::deque<std::string> texts_;
};

}   // namespace presentation
