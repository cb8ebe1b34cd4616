#include "database/bound_sql.h"

#include <cstring>
#include <new>

#include "conversion.h"
#include "database/results.h"
#include "database/sql_scan.h"
#include "database/statements.h"

namespace presentation {

std::string literal(DBI_TRANS_BLOCK* block, const Value& value) {
    if (value.isNull) return "null";
    if (value.type == Type::text) return "'" + database::doubled(value.text(), '\'') + "'";
    if (value.type == Type::blob) {
        constexpr char digits[] = "0123456789ABCDEF";
        std::string out = "X'";
        out.reserve(2 * size_t{value.length} + 3);
        for (const char each : value.text())
            out += {digits[static_cast<uint8_t>(each) >> 4], digits[static_cast<uint8_t>(each) & 15]};
        return out + "'";
    }
    if (!isTime(value.type)) return plainText(value);
    SH_TIME time = value.time;
    const char* text = nullptr;
    DBI_DateString(block, &time, &text);
    const std::string written = text && *text ? text : plainText(value);
    return written.starts_with('\'') ? written : "'" + written + "'";
}

std::string delimited(DBI_TRANS_BLOCK* block, std::string_view name, const std::string& columnsOf) {
    std::string out;
    while (!name.empty()) {
        const char quote = name.front();
        const bool isQuoted = quote == '"' || quote == '`';
        const size_t point = isQuoted ? name.find(quote, 1) + 1 : std::min(name.find('.'), name.size());
        const std::string part(name.substr(0, point ? point : name.size()));
        name.remove_prefix(std::min(part.size() + 1, name.size()));
        const bool isSchema = columnsOf.empty() && !name.empty();
        const std::string namesOf = columnsOf.empty() ? out : columnsOf;
        out += isQuoted ? part : database::delimitedWord(block, part, isSchema ? nullptr : namesOf.c_str());
        if (!name.empty()) out += '.';
    }
    return out;
}

BoundSql::~BoundSql() {
    if (list_) shlist_delete(list_);
}

BoundSql& BoundSql::operator<<(std::string_view text) {
    text_ += text;
    return *this;
}

void BoundSql::addValue() {
    const std::string marker = style_ == 1 ? ":" + std::to_string(values_.size() + 1) : "?";
    places_.push_back(text_.size());
    text_ += marker;
    places_.push_back(marker.size());
    values_.emplace_back();
}

std::string BoundSql::written() const {
    std::string out;
    size_t at = 0;
    for (size_t i = 0; i < values_.size(); ++i) {
        out.append(text_, at, places_[2 * i] - at);
        out += literal(block_, values_[i]);
        at = places_[2 * i] + places_[2 * i + 1];
    }
    return out.append(text_, at);
}

namespace {

DBI_TYPE_CODE typeFor(const Value& value) {
    if (value.type == Type::truth) return dbi_short;
    if (value.type != Type::whole) return typeFor(value.type);
    if (value.isNull || value.whole == static_cast<int32_t>(value.whole)) return dbi_long_cell;
    return value.whole == static_cast<uint32_t>(value.whole) ? dbi_ulong : dbi_decimal;
}

}   // namespace

bool BoundSql::execute() {
    if (!style_ || values_.empty()) {
        const std::string text = written();
        DBI_RuntimeExecute(block_, nullptr, 0, text.c_str());
        block_->statement = nullptr;
        return block_->databaseCode == database_code_none || block_->databaseCode == database_code_no_more_rows;
    }
    if (!list_) {
        records_.resize(values_.size());
        list_ = shlist_new(block_->storage, nullptr);
        if (!list_) throw std::bad_alloc();
        for (size_t i = 0; i < records_.size(); ++i) {
            std::snprintf(records_[i].name, sizeof records_[i].name, style_ == 1 ? ":%zu" : "?", i + 1);
            if (!shlist_insert(list_, &records_[i])) throw std::bad_alloc();
        }
    }
    blobs_.resize(records_.size());
    for (size_t i = 0; i < records_.size(); ++i) {
        Value& value = values_[i];
        DBI_PARAMETER_VALUE& record = records_[i];
        record.type = typeFor(value);
        if (record.type == dbi_decimal && value.type == Type::whole) {   // more than 32 bits
            std::string memory;
            value = converted(value, Type::decimal, memory).value_or(Value::null(Type::decimal));
        }
        record.indicator = value.isNull ? indicator_null : 0;
        record.length = 0;
        record.data = value.isNull ? nullptr : static_cast<void*>(&value.whole);
        if (value.type == Type::blob && !value.isNull) {
            blobs_[i].assign(reinterpret_cast<const char*>(&value.length), sizeof value.length).append(value.text());
            record.data = blobs_[i].data();
            continue;
        }
        if (value.type != Type::text || value.isNull) continue;
        record.data = const_cast<char*>(value.begin);
        record.length = record.indicator = static_cast<int32_t>(value.length);
    }
    DBI_PrepareWithParms(block_, text_.c_str(), list_, nullptr);
    if (!block_->databaseCode) DBI_Execute(block_, 0, nullptr);
    block_->statement = nullptr;
    block_->argument2 = nullptr;
    return block_->databaseCode == database_code_none || block_->databaseCode == database_code_no_more_rows;
}

}   // namespace presentation
