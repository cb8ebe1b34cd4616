#include "rows/items.h"

#include <algorithm>

#include "control/control.h"
#include "conversion.h"
#include "text/attributes.h"

namespace presentation {

Value initialValue(const Part& part) {
    const std::string& text = part.initial_value;
    if ((text.empty() && (part.type != Type::text || !isGiven(part, "initial_value"))) || isSameName(text, "null"))
        return Value::null(part.type);
    if (isTime(part.type) && isSameName(text, "today")) {
        SH_TIME now{};
        shdtNow(&now);
        std::string memory;
        return converted(Value::of(now, Type::datetime), part.type, memory).value_or(Value::null(part.type));
    }
    return writtenValue(text, part.type).value_or(Value::null(part.type));
}

std::string checkInitialValues(const Description& description) {
    for (const Part& part : description.columnParts())
        if (const std::string& text = part.initial_value;
            !text.empty() && !isSameName(text, "null") && initialValue(part).isNull)
            return "\"" + text + "\" can't be the initial value of \"" + part.name + "\"";
    return "";
}

uint32_t insertRow(Presentation& presentation, uint32_t before) {
    if (!presentation.whyEmpty.empty() && presentation.description.columnCount() == 0) {
        if (presentation.view.message != presentation.whyEmpty)   // once, for however many rows
            showMessage(presentation, presentation.whyEmpty, false);
        return 0;
    }
    const std::shared_ptr<Rows> rows = presentation.rows;
    const uint32_t row = rows->insert(before);
    for (const Part& part : presentation.description.columnParts())
        if (const Value value = initialValue(part); !value.isNull)
            rows->setInitial(rows->placeOf(row), part.column, value);
    return row;
}

const Presentation& ownerOfRows(const Presentation& presentation) {
    const Held owner = presentation.rowsOf ? presentation.rowsOf->lock() : nullptr;
    return owner ? ownerOfRows(*owner) : presentation;
}

WrittenBy writerOf(const Presentation& presentation) {
    const Description& description = ownerOfRows(presentation).description;
    return description.statement.empty() && description.table.empty() ? WrittenBy::person : WrittenBy::database;
}

bool setItem(Presentation& presentation, Place place, uint32_t column, const Value& value) {
    if (column == 0 || column > presentation.rows->columnCount()) return false;
    std::string memory;
    const Type type = presentation.rows->columns()[column - 1].type;
    const std::optional<Value> fitting = converted(value, WrittenBy::person, type, writerOf(presentation), memory);
    return fitting && presentation.rows->set(place, column, *fitting);
}

Missing findMissing(const Presentation& presentation, Buffer buffer, uint32_t row, uint32_t column, bool onlyChanged) {
    const Rows& rows = *presentation.rows;
    for (; row <= rows.count(buffer); ++row, column = 1) {
        const Place place = rows.placeOf(row, buffer);
        if (onlyChanged && (rows.stateOf(place) == State::unchanged || rows.stateOf(place) == State::added)) continue;
        for (; column <= presentation.description.columnCount(); ++column) {
            const Part& part = presentation.description.columnPart(column);
            if ((part.edit.required || !part.nulls_allowed) && !part.identity && rows.item(place, column).isNull)
                return {row, column};
        }
    }
    return {};
}

// ---- shared data

bool shareRows(const Held& from, const Held& with) {
    const std::vector<ColumnType>& columns = from->rows->columns();
    const std::vector<ColumnType>& others = with->rows->columns();
    const auto isSame = [](const ColumnType& a, const ColumnType& b) { return a.type == b.type; };
    if (from == with || !std::equal(columns.begin(), columns.end(), others.begin(), others.end(), isSame)) return false;
    if (from->rows == with->rows) return true;   // ending it first would leave both without rows
    endSharing(*with);
    useRows(*with, from->rows);
    from->sharedWith.push_back(with);
    with->rowsOf = from;
    return true;
}

void endSharing(Presentation& presentation) {
    for (const std::weak_ptr<Presentation>& each : presentation.sharedWith)
        if (const Held other = each.lock(); other && other->rows == presentation.rows) {
            useRows(*other, rowsFor(other->description));
            other->rowsOf.reset();
        }
    presentation.sharedWith.clear();
    if (!presentation.rowsOf) return;
    useRows(presentation, rowsFor(presentation.description));
    presentation.rowsOf.reset();
}

}   // namespace presentation
