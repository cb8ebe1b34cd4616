#include "control/kept_places.h"

#include <algorithm>

#include "control/control.h"
#include "control/field.h"
#include "control/screen.h"
#include "conversion.h"
#include "objmgr/session/session.h"
#include "toolkit/input.h"
#include "toolkit/message.h"

namespace presentation {

namespace {

std::vector<uint32_t> keyColumns(const Presentation& presentation) {   // all when none is a key
    const auto parts = presentation.description.columnParts();
    const bool hasKey = std::ranges::any_of(parts, &Part::key);
    std::vector<uint32_t> columns;
    for (const Part& part : parts)
        if (part.key || !hasKey) columns.push_back(part.column);
    return columns;
}

// As it was read: a person may have changed it since. A new row has what stands there.
std::string keyItem(const Rows& rows, Place place, uint32_t column) {
    return dataText(isNew(rows.stateOf(place)) ? rows.item(place, column) : rows.retrievedItem(place, column));
}

std::vector<std::string> keyOf(const Presentation& presentation, Place place) {
    std::vector<std::string> key;
    for (const uint32_t column : keyColumns(presentation)) key.push_back(keyItem(*presentation.rows, place, column));
    return key;
}

std::string itemOf(const Presentation& presentation, Place place) {
    const uint32_t column = presentation.view.column;
    return column ? dataText(presentation.rows->retrievedItem(place, column)) : "";
}

void keepItem(Presentation& presentation, Place place, const std::string& item) {
    if (isNew(presentation.rows->stateOf(place)) || itemOf(presentation, place) == item) return;
    const Type type = presentation.rows->columns()[presentation.view.column - 1].type;
    const std::optional<Value> before = item.empty() ? Value::null(type) : plainValue(item, type);
    if (before) presentation.rows->setInitial(place, presentation.view.column, *before);
}

bool isIn(const Presentation& presentation) {   // a field, or he comes back to it
    return hasKeys(presentation) || fieldWindow(presentation);
}

std::shared_ptr<Rows> alone(const Rows& rows, Place place) {
    auto own = std::make_shared<Rows>(rows.columns());
    own->adopt(rows, place, Buffer::main);
    return own;
}

// `no_place` when it has gone. Without a reset, a row that was there before is another one, whatever stands in it. Mostly it is where it was.
Place find(const Presentation& presentation, const KeptPlace& kept, Buffer buffer = Buffer::main) {
    const Rows& rows = *presentation.rows;
    const bool wereReset = kept.resets != presentation.view.resets;
    const std::vector<uint32_t> columns = keyColumns(presentation);
    const auto isIt = [&](Place place) {
        if (!wereReset && place == kept.place) return true;
        const bool isKind = !kept.isNew || kept.isByPerson || isNew(rows.stateOf(place));   // he may have saved it
        return isKind && (wereReset || place >= kept.next) &&
               std::ranges::equal(columns, kept.key, {}, [&](uint32_t column) { return keyItem(rows, place, column); });
    };
    const std::vector<Place>& places = rows.list(buffer);
    if (const Place same = rows.placeOf(kept.row, buffer); same != no_place && isIt(same)) return same;
    const auto found = std::ranges::find_if(places, isIt);
    return found == places.end() ? no_place : *found;
}

Place bringBack(const KeptPlace& kept, Rows& rows) {
    if (!kept.own || !std::ranges::equal(kept.own->columns(), rows.columns(), {}, &ColumnType::type, &ColumnType::type))
        return no_place;
    rows.adopt(*kept.own, kept.own->placeOf(1), Buffer::main);
    return rows.list(Buffer::main).back();
}

void goTo(Presentation& presentation, const KeptPlace& kept, Place place) {
    View& view = presentation.view;
    const std::vector<Place>& places = presentation.rows->list(Buffer::main);
    if (kept.isByPerson) {
        if (place != no_place) {
            view.choose(presentation.rows->rowOf(place));
            view.top = kept.top;
            view.bringsRow = true;
            if (!kept.selected.empty()) view.selectOnly(place);
        } else if (hasKeys(presentation) &&
                   std::ranges::any_of(places, [&](Place each) { return keyOf(presentation, each) == kept.beside; })) {
            view.column = 0;
            view.choice = View::Choice::chosen;
        }
        return;
    }
    const bool wereReset = kept.resets != view.resets;
    if (wereReset) {
        view.choose(std::min(kept.row, static_cast<uint32_t>(places.size())));
        view.top = kept.top;
    }
    if (place != no_place) {
        view.choose(presentation.rows->rowOf(place));
        view.column = kept.column;
        view.typed = kept.typed;
        if (kept.typed) keepItem(presentation, place, kept.item);
        if (kept.selected.contains(kept.key)) view.selectedFrom = place;
        if (kept.isTold && view.toldRow == (wereReset ? no_place : kept.place)) view.toldRow = place;
        fieldOf(presentation).comesAlong(place);
    } else if (isIn(presentation)) {
        view.column = 0;
        // Else another one would be dropped. Scripts may hear of this, so it waits.
        if (GetCapture() == view.window) PostMessageA(view.window, WM_CANCELMODE, 0, 0);
    }
    view.choice = place == no_place && kept.choice == View::Choice::chosen ? View::Choice::gone : kept.choice;
    if (wereReset && !kept.selected.empty())
        for (const Place each : places)
            if (kept.selected.contains(keyOf(presentation, each))) view.select(each, true);
    view.repaint();
}

}   // namespace

int32_t waitsOf(const Presentation& presentation) {
    return presentation.session ? presentation.session->depth_count : 0;
}

Held listOfScript(Presentation& presentation) {
    if (platform::isUnprompted() && presentation.rows->count())
        for (const Held& each : allWithRowsOf(presentation))
            if (each->view.window && each->notification) return each;
    return {};
}

std::shared_ptr<KeptPlace> keepPlace(const Presentation& presentation, Place place) {
    const View& view = presentation.view;
    const Rows& rows = *presentation.rows;
    const bool isNewRow = isNew(rows.stateOf(place)),
               isChosen = view.choice == View::Choice::open && isIn(presentation);
    auto kept = std::make_shared<KeptPlace>(
        KeptPlace{keyOf(presentation, place), place, rows.nextPlace(), view.rowInPlace(), view.column, view.resets,
                  view.top, waitsOf(presentation), view.typed, itemOf(presentation, place), isNewRow,
                  view.toldRow == place, !platform::isUnprompted(), isChosen ? View::Choice::chosen : view.choice});
    if (kept->isByPerson) {
        if (view.isOnlySelected(place)) kept->selected = {kept->key};
        const Place beside = rows.placeOf(kept->row > 1 ? kept->row - 1 : kept->row + 1);
        if (beside != no_place) kept->beside = keyOf(presentation, beside);
        return kept;
    }
    if (view.typed || (isNewRow && isIn(presentation))) kept->own = alone(rows, place);
    if (view.isSelected(place)) kept->selected = {kept->key};
    return kept;
}

void keepSelected(const Presentation& presentation) {
    const View& view = presentation.view;
    if (!view.kept || view.kept->isByPerson || !view.selectedCount()) return;
    for (const Place each : presentation.rows->list(Buffer::main))
        if (view.isSelected(each)) view.kept->selected.insert(keyOf(presentation, each));
}

void goBack(Presentation& presentation, bool wereRetrieved) {
    if (!presentation.view.kept) return;
    std::vector<Held> all = allWithRowsOf(presentation);
    std::erase_if(all, [](const Held& each) { return !each->view.kept; });
    // Whoever types brings the row back in which others that show the rows may be, too.
    std::ranges::stable_partition(all, [](const Held& each) { return each->view.kept->own != nullptr; });
    for (const Held& each : all) {
        const std::shared_ptr<KeptPlace> kept = each->view.kept;
        if (kept->isByPerson && !wereRetrieved) {   // they are other rows
            each->view.kept.reset();
            continue;
        }
        Place place = find(*each, *kept);
        const bool isKeptBack = place == no_place && find(*each, *kept, Buffer::filtered) != no_place;
        if (place == no_place && wereRetrieved && !isKeptBack) place = bringBack(*kept, *each->rows);
        goTo(*each, *kept, place);
        // The script may show a box or yield before it brings the rows again.
        if (place != no_place || wereRetrieved || waitsOf(*each) <= kept->waits) each->view.kept.reset();
    }
}

}   // namespace presentation
