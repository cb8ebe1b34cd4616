#include <algorithm>
#include <mutex>
#include <unordered_map>

#include "conversion.h"
#include "graph/graph.h"
#include "platform/lasting.h"

namespace presentation {

namespace {

template <class Item>
uint32_t insertAt(std::vector<Item>& items, uint32_t before, Item item) {
    const size_t place = before == 0 ? items.size() : std::min<size_t>(before - 1, items.size());
    items.insert(items.begin() + static_cast<ptrdiff_t>(place), std::move(item));
    return static_cast<uint32_t>(place) + 1;
}

// After a value was inserted or removed, the styles of later ones go with them.
void moveStyles(Series& series, uint32_t from, bool isInserted) {
    std::map<uint32_t, GraphStyle> moved;
    for (auto& [number, style] : series.styles) {
        if (!isInserted && number == from) continue;
        const uint32_t to = number < from ? number : isInserted ? number + 1 : number - 1;
        moved.emplace(to, std::move(style));
    }
    series.styles = std::move(moved);
}

void insertValueAt(Series& series, uint32_t number, const GraphValue& value) {
    series.values.insert(series.values.begin() + (number - 1), value);
    if (!series.styles.empty()) moveStyles(series, number, true);
}

}   // namespace

uint32_t Graph::findSeries(std::string_view name) const {
    const auto found = std::ranges::find(series, name, &Series::name);
    return found == series.end() ? 0 : static_cast<uint32_t>(found - series.begin()) + 1;
}

uint32_t Graph::insertSeries(std::string name, uint32_t before) {
    Series made;
    made.name = std::move(name);
    return insertAt(series, before, std::move(made));
}

void Graph::removeSeries(uint32_t number) {
    if (number - 1 < series.size()) series.erase(series.begin() + (number - 1));
}

uint32_t Graph::findCategory(const Value& value) const {
    for (; named_ < categories.size(); ++named_) byName_.try_emplace(categories[named_].name, named_ + 1);
    const auto found = byName_.find(typedText(value));
    return found == byName_.end() ? 0 : found->second;
}

uint32_t Graph::insertCategory(const Value& value, uint32_t before) {
    if (const uint32_t there = findCategory(value)) return there;
    const auto count = static_cast<uint32_t>(categories.size());
    const uint32_t number =
        insertAt(categories, before, Category{typedText(value), value.type == Type::text ? Value() : value});
    if (number > count) return number;
    byName_.clear();
    named_ = 0;
    if (!isScatter())
        for (Series& each : series)
            if (number <= each.values.size()) insertValueAt(each, number, {});
    return number;
}

void Graph::removeCategory(uint32_t number) {
    if (number - 1 >= categories.size()) return;
    categories.erase(categories.begin() + (number - 1));
    byName_.clear();
    named_ = 0;
    if (isScatter()) return;
    for (Series& each : series)
        if (number <= each.values.size()) removeValue(each, number);
}

void Graph::clear() {
    series.clear();
    categories.clear();
    byName_.clear();
    named_ = 0;
}

// Values without a category have their number for one.
void Graph::nameCategories() {
    if (isScatter()) return;
    size_t needed = 0;
    for (const Series& each : series) needed = std::max(needed, each.values.size());
    while (categories.size() < needed) {
        const Value number = Value::of(static_cast<int64_t>(categories.size()) + 1);
        categories.push_back({typedText(number), number});
    }
}

uint32_t Graph::insertValue(Series& to, const GraphValue& value, uint32_t before) {
    const auto end = static_cast<uint32_t>(to.values.size()) + 1;
    const uint32_t number = before == 0 ? end : std::min(before, end);
    insertValueAt(to, number, value);
    nameCategories();
    return number;
}

void Graph::setValue(Series& to, uint32_t number, const GraphValue& value) {
    if (to.values.size() < number) to.values.resize(number);
    to.values[number - 1] = value;
    nameCategories();
}

void Graph::removeValue(Series& from, uint32_t number) {
    if (number - 1 >= from.values.size()) return;
    from.values.erase(from.values.begin() + (number - 1));
    moveStyles(from, number, false);
}

// ---- the graphs of controls ----------------------------------------------------------------------------------------------------

namespace {

constexpr uint32_t first_number = 0x40000000;   // those of presentations are lower

struct Table {
    std::mutex lock;
    std::unordered_map<uint32_t, std::shared_ptr<Graph>> graphs;
    uint32_t last = first_number;
};

Table& table() {
    return platform::lasting<Table>();
}

}   // namespace

uint32_t addGraph(std::shared_ptr<Graph> graph) {
    const std::lock_guard guard(table().lock);
    do ++table().last;
    while (table().last < first_number || table().graphs.count(table().last));
    table().graphs.emplace(table().last, std::move(graph));
    return table().last;
}

std::shared_ptr<Graph> findGraph(uint32_t number) {
    const std::lock_guard guard(table().lock);
    const auto found = table().graphs.find(number);
    return found == table().graphs.end() ? nullptr : found->second;
}

void forgetGraph(uint32_t number) {
    const std::lock_guard guard(table().lock);
    table().graphs.erase(number);
}

}   // namespace presentation
