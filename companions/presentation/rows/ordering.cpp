#include "rows/ordering.h"

#include <algorithm>
#include <deque>
#include <numeric>

#include "conversion.h"
#include "expressions/expression.h"
#include "text/attributes.h"

namespace presentation {

namespace {

struct Key {
    std::unique_ptr<Expression> expression;
    bool isDescending = false;
};

std::unique_ptr<Expression> compiled(Presentation& presentation, std::string_view text, std::string& mistake) {
    return compile(text, presentation.description, {presentation.session, !presentation.comesFromFile}, mistake);
}

std::string_view trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
    return first == text.npos ? "" : text.substr(first, last - first + 1);
}

// Commas within brackets and quotes belong to an expression.
std::vector<std::string_view> divided(std::string_view text) {
    std::vector<std::string_view> parts;
    size_t begin = 0, depth = 0;
    char quote = 0;
    for (size_t at = 0; at <= text.size(); ++at) {
        const char c = at < text.size() ? text[at] : ',';
        if (quote && at < text.size()) {
            if (c == '~')
                ++at;
            else if (c == quote)
                quote = 0;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else if (c == '(') {
            ++depth;
        } else if (c == ')') {
            depth -= depth > 0;
        } else if (c == ',' && (depth == 0 || at >= text.size())) {
            parts.push_back(trimmed(text.substr(begin, std::min(at, text.size()) - begin)));
            begin = at + 1;
        }
    }
    return parts;
}

// Takes "desc" or "asc" off the end. True for the first one.
bool takeDirection(std::string_view& text) {
    const size_t blank = text.find_last_of(" \t");
    const std::string_view last = blank == text.npos ? "" : text.substr(blank + 1);
    const bool isDescending = isSameName(last, "desc");
    if (isDescending || isSameName(last, "asc")) text = trimmed(text.substr(0, blank));
    return isDescending;
}

std::vector<Key> keysOf(Presentation& presentation, std::string_view text, std::string& mistake) {
    std::vector<Key> keys;
    if (trimmed(text).empty()) return keys;
    for (std::string_view part : divided(text)) {
        Key key;
        key.isDescending = takeDirection(part);
        key.expression = compiled(presentation, part, mistake);
        if (!key.expression) return {};
        keys.push_back(std::move(key));
    }
    return keys;
}

// The keys of all rows, worked out once. A text that an expression makes is kept.
class KeyValues {
public:
    KeyValues(const Rows& rows, const std::vector<Key>& keys) : keys_(keys) {
        const uint32_t count = rows.count();
        values_.reserve(count * keys.size());
        Moment moment;
        moment.rows = &rows;
        for (moment.row = 1; moment.row <= count; ++moment.row) {
            moment.place = rows.placeOf(moment.row);
            for (const Key& key : keys) {
                Value value = key.expression->value(moment);
                if (value.type == Type::text && !value.isNull && !key.expression->column())
                    value = Value::of(std::string_view(texts_.emplace_back(value.text())));
                values_.push_back(value);
            }
        }
    }

    int32_t order(uint32_t a, uint32_t b) const {
        const Value* const x = &values_[a * keys_.size()];
        const Value* const y = &values_[b * keys_.size()];
        for (size_t key = 0; key < keys_.size(); ++key)
            if (const int32_t order = presentation::order(x[key], y[key]))
                return keys_[key].isDescending ? -order : order;
        return 0;
    }

private:
    const std::vector<Key>& keys_;
    std::vector<Value> values_;
    std::deque<std::string> texts_;
};

}   // namespace

std::vector<std::string> sortExpressions(std::string_view text) {
    std::vector<std::string> expressions;
    for (std::string_view part : divided(text)) {
        takeDirection(part);
        if (!part.empty()) expressions.emplace_back(part);
    }
    return expressions;
}

std::string checkSort(Presentation& presentation, const std::string& text) {
    std::string mistake;
    keysOf(presentation, text, mistake);
    return mistake;
}

std::string checkCondition(Presentation& presentation, const std::string& text) {
    std::string mistake;
    if (!trimmed(text).empty()) compiled(presentation, text, mistake);
    return mistake;
}

std::string sortRows(Presentation& presentation) {
    std::string mistake;
    const std::vector<Key> keys = keysOf(presentation, presentation.description.sort, mistake);
    if (keys.empty()) return mistake;
    Rows& rows = *presentation.rows;
    const KeyValues values(rows, keys);
    std::vector<uint32_t> order(rows.count());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return values.order(a, b) < 0; });
    for (uint32_t& each : order) each = rows.placeOf(each + 1);
    rows.reorder(Buffer::main, std::move(order));
    return "";
}

std::string filterRows(Presentation& presentation) {
    Rows& rows = *presentation.rows;
    std::string mistake;
    std::unique_ptr<Expression> condition;
    if (!trimmed(presentation.description.filter).empty()) {
        condition = compiled(presentation, presentation.description.filter, mistake);
        if (!condition) return mistake;
    }
    std::vector<Place> shown, filtered;
    shown.reserve(rows.count());
    Moment moment;
    moment.rows = &rows;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered}) {
        moment.row = 0;
        for (const Place place : rows.list(buffer)) {
            moment.row += buffer == Buffer::main;
            moment.place = place;
            (!condition || condition->value(moment).isTrue() ? shown : filtered).push_back(place);
        }
        moment.row = 0;
    }
    rows.split(std::move(shown), std::move(filtered));
    return "";
}

int64_t findRow(Presentation& presentation, const std::string& condition, uint32_t first, uint32_t last) {
    std::string mistake;
    const std::unique_ptr<Expression> expression = compiled(presentation, condition, mistake);
    if (!expression) return -1;
    const Rows& rows = *presentation.rows;
    const bool isBackwards = last < first;
    const uint32_t count = rows.count();
    if (count == 0) return 0;
    // A row beyond the end is the last one, or when that is where it begins, none.
    if (isBackwards)
        first = std::min(first, count);
    else if (first > count)
        return 0;
    last = std::clamp(last, 1u, count);
    Moment moment;
    moment.rows = &rows;
    for (uint32_t row = std::max(first, 1u);; isBackwards ? --row : ++row) {
        moment.row = row;
        moment.place = rows.placeOf(row);
        if (expression->value(moment).isTrue()) return row;
        if (row == last) return 0;
    }
}

std::string groupRows(Presentation& presentation) {
    const Rows& rows = *presentation.rows;
    std::vector<std::vector<uint32_t>> starts(presentation.description.groups.size());
    std::vector<uint32_t> changes;   // of the groups further out: these begin a new one, too
    for (size_t group = 0; group < starts.size(); ++group) {
        std::string mistake;
        const std::vector<Key> keys = keysOf(presentation, presentation.description.groups[group].by, mistake);
        if (!mistake.empty()) return mistake;
        const KeyValues values(rows, keys);
        auto outer = changes.begin();
        for (uint32_t row = 1; row <= rows.count(); ++row) {
            const bool isOuter = outer != changes.end() && *outer == row;
            outer += isOuter;
            if (row == 1 || isOuter || values.order(row - 2, row - 1)) starts[group].push_back(row);
        }
        changes = starts[group];
    }
    presentation.groupStarts = std::move(starts);
    return "";
}

}   // namespace presentation
