#include "control/kept_places.h"

#include <algorithm>

#include "control/control.h"
#include "control/field.h"
#include "control/screen.h"
#include "conversion.h"
#include "toolkit/message.h"

namespace presentation {

namespace {

// All columns when none is a key.
std::vector<std::string> keyOf(const Presentation& presentation, Place place) {
    const auto parts = presentation.description.columnParts();
    const bool hasKey = std::ranges::any_of(parts, &Part::key);
    std::vector<std::string> key;
    for (const Part& part : parts)
        if (part.key || !hasKey) key.push_back(dataText(presentation.rows->item(place, part.column)));
    return key;
}

std::string itemOf(const Presentation& presentation, Place place) {
    const uint32_t column = presentation.view.column;
    return column ? dataText(presentation.rows->item(place, column)) : "";
}

void keepItem(Presentation& presentation, Place place, const std::string& item) {
    if (itemOf(presentation, place) == item) return;
    const Type type = presentation.rows->columns()[presentation.view.column - 1].type;
    const std::optional<Value> before = item.empty() ? Value::null(type) : plainValue(item, type);
    if (before) presentation.rows->setInitial(place, presentation.view.column, *before);
}

}   // namespace

KeptPlaces::KeptPlaces(Presentation& presentation) {
    if (!platform::isUnprompted()) return;
    for (const Held& each : allWithRowsOf(presentation)) {
        const View& view = each->view;
        const Place place = each->rows->placeOf(view.row);
        if (view.window && place != no_place)
            all_.push_back({each, keyOf(*each, place), view.typed, itemOf(*each, place), view.row, view.top,
                            view.isOnlySelected(place)});
    }
}

void KeptPlaces::goBack() const {
    for (const Kept& kept : all_) {
        const std::vector<Place>& places = kept.presentation->rows->list(Buffer::main);
        const auto found =
            std::ranges::find_if(places, [&](Place place) { return keyOf(*kept.presentation, place) == kept.key; });
        if (places.empty()) continue;
        View& view = kept.presentation->view;
        const bool isThere = found != places.end();
        view.row = isThere ? static_cast<uint32_t>(found - places.begin()) + 1
                           : std::min(kept.row, static_cast<uint32_t>(places.size()));
        view.isRowChosen = true;
        view.top = kept.top;
        if (isThere) {
            view.typed = kept.typed;
            if (kept.typed) keepItem(*kept.presentation, *found, kept.item);
            if (kept.isSelected) view.selectOnly(*found);
            fieldOf(*kept.presentation).comesAlong(*found);
        } else if (hasKeys(*kept.presentation)) {
            view.column = 0;
        }
        view.repaint();
    }
}

}   // namespace presentation
