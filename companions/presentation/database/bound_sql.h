// SQL with values: bound to markers, so that no value can change what a statement does. Only for a database that binds nothing, and for
// people to read, they are written out, with their quotes doubled.

#pragma once

#include <deque>
#include <string>
#include <vector>

#include "database/driver.h"
#include "value.h"

struct obThis;

namespace presentation {

std::string literal(DBI_TRANS_BLOCK* block, const Value& value);
// A name of a table, with its owner, or of a column of `columnsOf`, as the database wants it. What the text of a presentation quotes
// stays.
std::string delimited(DBI_TRANS_BLOCK* block, std::string_view name, const std::string& columnsOf = "");

// A statement that is prepared once and may run for many rows.
class BoundSql {
public:
    BoundSql(DBI_TRANS_BLOCK* block, int32_t bindingStyle) : block_(block), style_(bindingStyle) {}
    ~BoundSql();
    BoundSql& operator=(BoundSql&&) = delete;

    BoundSql& operator<<(std::string_view text);
    void addValue();   // a marker; `set` gives it a value
    size_t count() const { return values_.size(); }
    DBI_TRANS_BLOCK* block() const { return block_; }

    // A text stays where it is until the statement has run.
    void set(size_t number, const Value& value) { values_[number] = value; }
    bool execute();                // false after a failure
    std::string written() const;   // with the values

private:
    DBI_TRANS_BLOCK* block_;
    int32_t style_;
    std::string text_;             // with markers
    std::vector<size_t> places_;   // of these, and their lengths
    std::vector<Value> values_;
    std::vector<DBI_PARAMETER_VALUE> records_;
    std::vector<std::string> blobs_;   // with their lengths before them
    SH_LIST* list_ = nullptr;
};

}   // namespace presentation
