// A recordset in memory: what scripts and other programs see of rows that the run time hands out.
//
//     while not recordset.EOF
//        total = total + recordset.Fields("total").Value
//        recordset.MoveNext()
//     end while
//
// One row is the current one, or the place before the first (BOF) or behind the last (EOF). Fields count from 0, or have the names of
// their columns.

#pragma once

#include <string>
#include <vector>

#include "velmorandine/automation_objects.h"

namespace ole {

// What a column holds, as recordsets number it.
enum FieldType : int32_t {
    field_small_int = 2,
    field_integer = 3,
    field_single = 4,
    field_double = 5,
    field_currency = 6,
    field_boolean = 11,
    field_decimal = 14,
    field_tiny_int = 16,
    field_unsigned_tiny_int = 17,
    field_unsigned_small_int = 18,
    field_unsigned_int = 19,
    field_binary = 128,
    field_char = 129,
    field_wide_char = 130,
    field_numeric = 131,
    field_date = 133,
    field_time = 134,
    field_timestamp = 135,
    field_var_char = 200,
    field_long_var_char = 201,
    field_var_wide_char = 202,
    field_long_var_wide_char = 203,
};

class Recordset final : public automation::Automated<Recordset> {
public:
    struct Column {
        std::string name;
        int32_t type;    // FieldType
        VARTYPE value;   // what its items become
        int32_t size;
    };
    explicit Recordset(std::vector<Column> columns) : columns_(std::move(columns)) {}

    const std::vector<Column>& columns() const { return columns_; }
    size_t columnFor(const automation::Value& key) const;   // a position or a name; throws when there is none
    const automation::Value& item(size_t column) const { return row().at(column); }   // of the current row
    void setItem(size_t column, const automation::Value& value);

    int32_t recordCount() const { return static_cast<int32_t>(rows_.size()); }
    bool isBeforeFirst() const { return position_ < 0 || rows_.empty(); }
    bool isAfterLast() const { return position_ >= recordCount(); }
    void move(int32_t count,
              std::optional<int32_t> start);   // from the current row (0), the first (1) or the last one (2)
    void moveFirst() { position_ = 0; }
    void moveNext() { move(1, {}); }
    void addNew();   // an empty row, which becomes the current one

    static std::span<const automation::Member> members();

private:
    using Row = std::vector<automation::Value>;
    const Row& row() const;

    std::vector<Column> columns_;
    std::vector<Row> rows_;
    int64_t position_ = 0;
};

}   // namespace ole
