#include "database/results.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <new>

#include "conversion.h"
#include "database/statements.h"

namespace presentation {

// Whole numbers come as texts: databases have 64 bits for them, for which drivers have no type.
DBI_TYPE_CODE typeFor(Type type) {
    switch (type) {
    case Type::decimal: return dbi_decimal;
    case Type::real: return dbi_double;
    case Type::date: return dbi_date;
    case Type::time: return dbi_time;
    case Type::datetime: return dbi_datetime;
    case Type::blob: return dbi_blob;
    case Type::text:
    case Type::whole:
    case Type::truth: break;
    }
    return dbi_varchar;
}

Results::Results(DBI_TRANS_BLOCK* block, std::vector<const Part*> columns)
    : block_(block), columns_(std::move(columns)), values_(columns_.size()) {
    int32_t count = 0;
    DBI_GetSelectItems(block, &count);
    if (count != static_cast<int32_t>(columns_.size())) {
        mistake_ = "The statement gives " + std::to_string(count) + " columns, and the presentation has " +
                   std::to_string(columns_.size());
        return;
    }
    constexpr int32_t least_room = 40;   // every type but texts fits
    items_.resize(columns_.size());
    indicators_.resize(columns_.size());
    DBI_GetSelectInfo(block, items_.data(), static_cast<uint32_t>(items_.size()));
    for (size_t i = 0; i < items_.size(); ++i) {
        DBI_SELECT_ITEM& item = items_[i];
        item.length = std::max(item.length, least_room);
        item.type = typeFor(columns_[i]->type);
        item.indicator = &indicators_[i];
        item.data = kzstg_alc(block->storage, static_cast<uint32_t>(item.length), nullptr);
        if (!item.data) throw std::bad_alloc();
    }
    DBI_BindSelectBuffer(block, items_.data(), static_cast<uint32_t>(items_.size()));
}

Results::~Results() {
    for (const DBI_SELECT_ITEM& item : items_) kzstg_fee(block_->storage, item.data);
    if (block_->items == items_.data()) {
        block_->items = nullptr;
        block_->itemCount = 0;
    }
}

bool Results::take(size_t column) {
    const DBI_SELECT_ITEM& item = items_[column];
    const Type type = columns_[column]->type;
    Value& value = values_[column];
    if (*item.indicator == indicator_null) {
        value = Value::null(type);
        return true;
    }
    const auto* text = static_cast<const char*>(item.data);
    const auto copied = [&](auto record) {
        std::memcpy(&record, item.data, sizeof record);
        return record;
    };
    switch (type) {
    case Type::text: value = Value::of(std::string_view(text, static_cast<size_t>(*item.indicator))); return true;
    case Type::blob:   // after its length
        value = Value::of({text + sizeof(uint32_t), static_cast<size_t>(*item.indicator)}, type);
        return true;
    case Type::decimal: value = Value::of(copied(SH_DEC{})); return true;
    case Type::real: value = Value::of(copied(double{})); return true;
    case Type::date:
    case Type::time:
    case Type::datetime: value = Value::of(copied(SH_TIME{}), type); return true;
    case Type::whole:
    case Type::truth: break;
    }
    const std::string_view digits(text, static_cast<size_t>(*item.indicator));
    int64_t whole = 0;
    const auto [end, error] = std::from_chars(text, text + digits.size(), whole);
    if (error == std::errc() && end == text + digits.size() && !digits.empty()) {
        value = Value::of(whole);
        return true;
    }
    const std::optional<Value> number = plainValue(digits, Type::whole);
    if (number) value = *number;
    return number.has_value();
}

bool Results::next() {
    if (!mistake_.empty()) return false;
    DBI_RuntimeFetchNext(block_);
    if (block_->databaseCode) {
        if (block_->databaseCode == database_code_no_more_rows) DBI_PassOverResults(block_);
        return false;
    }
    for (size_t i = 0; i < items_.size(); ++i) {
        if (take(i)) continue;
        mistake_ = "\"" + std::string(static_cast<const char*>(items_[i].data)) + "\" can't be a value of \"" +
                   columns_[i]->name + "\"";
        return false;
    }
    return true;
}

}   // namespace presentation
