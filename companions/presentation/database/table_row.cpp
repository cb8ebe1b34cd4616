#include "database/table_row.h"

#include "database/results.h"

namespace presentation {

std::string nameInTable(DBI_TRANS_BLOCK* block, const std::string& table, const Part& part) {
    return delimited(block, part.dbname.empty() ? part.name : part.dbname, table);
}

TableRow::TableRow(Access& access, const Presentation& presentation, Request request,
                   const std::function<bool(const Part&)>& isWanted)
    : access_(access), description_(presentation.description), rows_(presentation.rows), request_(request) {
    for (const Part& part : description_.columnParts())
        if (isWanted(part)) columns_.push_back(&part);
}

bool TableRow::read(Place place, uint32_t row, Purpose purpose, const std::function<Value(uint32_t)>& keyOf) {
    const bool isQuiet = purpose != Purpose::person;
    DBI_TRANS_BLOCK* const block = access_.block();
    BoundSql sql(block, access_.bindingStyle());
    const Sending sending{request_, Kind::select, Buffer::main, row, [&] { return sql.written(); }};
    const auto fail = [&](const std::string& message = "") {
        if (!isQuiet) access_.fail(sending, message);
        return false;
    };
    const auto failForAll = [&](const char* message) {   // each row: the script of DbError needn't try this one again
        if (!isQuiet) access_.fail({request_, Kind::select, Buffer::main, 0, sending.text}, message);
        return false;
    };
    if (description_.table.empty()) return failForAll("This presentation names no table");
    const std::string table = delimited(block, description_.table);
    sql << "select ";
    for (size_t i = 0; i < columns_.size(); ++i) sql << (i ? ", " : "") << nameInTable(block, table, *columns_[i]);
    sql << " from " << table;
    bool hasKey = false;
    for (const Part* part : columns_) {
        if (!part->key) continue;
        const Value value = keyOf ? keyOf(part->column) : rows_->retrievedItem(place, part->column);
        sql << (hasKey ? " and " : " where ") << nameInTable(block, table, *part)
            << (value.isNull ? " is null" : " = ");
        hasKey = true;
        if (value.isNull) continue;
        sql.addValue();
        sql.set(sql.count() - 1, value);
    }
    if (!hasKey) return failForAll("This presentation has no key column, by which a row could be found again");
    if (!isQuiet && access_.announce(sending) != go_on) return false;
    if (purpose == Purpose::before_writing) sql << access_.rowLock();
    if (!sql.execute()) {
        constexpr std::string_view not_supported = "0A000";   // the rows of some views can't be locked
        const bool isRefused =
            purpose == Purpose::before_writing && std::string_view(block->message).starts_with(not_supported);
        return isRefused ? read(place, row, Purpose::after_writing, keyOf) : fail();
    }
    Results results(block, columns_);
    if (!results.next()) {
        if (!results.mistake().empty() || access_.hasFailed()) return fail(results.mistake());
        if (purpose == Purpose::person) access_.findNothing();
        return false;
    }
    values_.clear();
    scales_.clear();
    texts_.clear();
    for (size_t i = 0; i < columns_.size(); ++i) {
        Value value = results.value(i);
        if (hasBytes(value.type) && !value.isNull) value = Value::of(texts_.emplace_back(value.text()), value.type);
        values_.push_back(value);
        scales_.push_back(results.scale(i));
    }
    return true;
}

}   // namespace presentation
