#include "control/kept_places.h"

#include <algorithm>

#include "control/control.h"
#include "control/field.h"
#include "control/screen.h"
#include "conversion.h"
#include "toolkit/message.h"

namespace presentation {

namespace {

// As it was read: a person may have changed it since. All columns when none is a key.
std::vector<std::string> keyOf(const Presentation& presentation, Place place) {
    const auto parts = presentation.description.columnParts();
    const bool hasKey = std::ranges::any_of(parts, &Part::key);
    std::vector<std::string> key;
    for (const Part& part : parts)
        if (part.key || !hasKey) key.push_back(dataText(presentation.rows->retrievedItem(place, part.column)));
    return key;
}

std::string itemOf(const Presentation& presentation, Place place) {
    const uint32_t column = presentation.view.column;
    return column ? dataText(presentation.rows->retrievedItem(place, column)) : "";
}

void keepItem(Presentation& presentation, Place place, const std::string& item) {
    if (itemOf(presentation, place) == item) return;
    const Type type = presentation.rows->columns()[presentation.view.column - 1].type;
    const std::optional<Value> before = item.empty() ? Value::null(type) : plainValue(item, type);
    if (before) presentation.rows->setInitial(place, presentation.view.column, *before);
}

bool isTypedIn(const Presentation& presentation, Place place) {
    const bool isThere = hasKeys(presentation) || fieldWindow(presentation);
    return presentation.view.typed || (isThere && isNew(presentation.rows->stateOf(place)));
}

std::shared_ptr<Rows> alone(const Rows& rows, Place place) {
    auto own = std::make_shared<Rows>(rows.columns());
    own->adopt(rows, place, Buffer::main);
    return own;
}

}   // namespace

bool isKeptByScript(Presentation& presentation) {
    if (!platform::isUnprompted() || !presentation.rows->count()) return false;
    return std::ranges::any_of(allWithRowsOf(presentation),
                               [](const Held& each) { return each->view.window && each->notification; });
}

KeptPlaces::KeptPlaces(Presentation& presentation) {
    if (!platform::isUnprompted()) return;
    for (const Held& each : allWithRowsOf(presentation)) {
        const View& view = each->view;
        const Place place = each->rows->placeOf(view.row);
        if (!view.window || place == no_place) continue;
        all_.push_back({each, keyOf(*each, place), view.typed, itemOf(*each, place), view.row, view.top,
                        view.toldRow == place, isTypedIn(*each, place) ? alone(*each->rows, place) : nullptr});
        if (!view.selectedCount()) continue;
        for (const Place other : each->rows->list(Buffer::main))
            if (view.isSelected(other)) all_.back().selected.insert(keyOf(*each, other));
    }
    // Whoever types brings the row back in which others that show the rows may be, too.
    std::ranges::stable_partition(all_, [](const Kept& kept) { return kept.own != nullptr; });
}

Place KeptPlaces::findOrAdd(const Kept& kept) {
    Rows& rows = *kept.presentation->rows;
    for (const Place place : rows.list(Buffer::main))
        if (keyOf(*kept.presentation, place) == kept.key) return place;
    if (!kept.own || !std::ranges::equal(kept.own->columns(), rows.columns(), {}, &ColumnType::type, &ColumnType::type))
        return no_place;
    rows.adopt(*kept.own, kept.own->placeOf(1), Buffer::main);
    return rows.list(Buffer::main).back();
}

void KeptPlaces::goBack() const {
    for (const Kept& kept : all_) {
        const Place found = findOrAdd(kept);
        const bool isThere = found != no_place;
        const std::vector<Place>& places = kept.presentation->rows->list(Buffer::main);
        if (places.empty()) continue;
        View& view = kept.presentation->view;
        view.row =
            isThere ? kept.presentation->rows->rowOf(found) : std::min(kept.row, static_cast<uint32_t>(places.size()));
        view.isRowChosen = true;
        view.top = kept.top;
        if (isThere) {
            view.typed = kept.typed;
            if (kept.typed) keepItem(*kept.presentation, found, kept.item);
            if (kept.selected.contains(kept.key)) view.selectedFrom = found;
            if (kept.isTold) view.toldRow = found;
            fieldOf(*kept.presentation).comesAlong(found);
        } else if (hasKeys(*kept.presentation) || fieldWindow(*kept.presentation)) {   // or he comes back to it
            view.column = 0;
        }
        if (!kept.selected.empty())
            for (const Place place : places)
                if (kept.selected.contains(keyOf(*kept.presentation, place))) view.select(place, true);
        view.repaint();
    }
}

}   // namespace presentation
