#include "control/kept_places.h"

#include <algorithm>

#include "control/control.h"
#include "control/field.h"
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

}   // namespace

KeptPlaces::KeptPlaces(Presentation& presentation) {
    if (!platform::isUnprompted()) return;
    for (const Held& each : allWithRowsOf(presentation)) {
        const View& view = each->view;
        const Place place = each->rows->placeOf(view.row);
        if (view.window && place != no_place)
            all_.push_back({each, keyOf(*each, place), view.typed, view.top, view.isOnlySelected(place)});
    }
}

void KeptPlaces::goBack() const {
    for (const Kept& kept : all_) {
        const std::vector<Place>& places = kept.presentation->rows->list(Buffer::main);
        const auto found =
            std::ranges::find_if(places, [&](Place place) { return keyOf(*kept.presentation, place) == kept.key; });
        if (found == places.end()) continue;
        View& view = kept.presentation->view;
        view.row = static_cast<uint32_t>(found - places.begin()) + 1;
        view.isRowChosen = true;
        view.typed = kept.typed;
        view.top = kept.top;
        if (kept.isSelected) view.selectOnly(*found);
        fieldOf(*kept.presentation).comesAlong(*found);
        view.repaint();
    }
}

}   // namespace presentation
