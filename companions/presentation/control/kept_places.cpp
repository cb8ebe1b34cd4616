#include "control/kept_places.h"

#include <algorithm>
#include <ranges>

#include "control/control.h"
#include "control/documents.h"
#include "control/field.h"
#include "control/screen.h"
#include "conversion.h"
#include "handles.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session.h"
#include "platform/within_memory.h"
#include "rows/entering.h"
#include "rows/items.h"
#include "rows/ordering.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/messages/dispatching.h"
#include "view/layout.h"

namespace presentation {

namespace {

bool hasKey(const Presentation& presentation) {
    return std::ranges::any_of(ownerOfRows(presentation).description.columnParts(), &Part::key);
}

std::vector<uint32_t> keyColumns(const Presentation& presentation) {   // all when none is a key
    const bool areAll = !hasKey(presentation);
    std::vector<uint32_t> columns;
    for (const Part& part : ownerOfRows(presentation).description.columnParts())
        if (part.key || areAll) columns.push_back(part.column);
    return columns;
}

// As it was read: a person may have changed it since. A new row has what stands there.
std::string keyItem(const Rows& rows, Place place, uint32_t column) {
    return dataText(isNew(rows.stateOf(place)) ? rows.item(place, column) : rows.retrievedItem(place, column));
}

std::vector<std::string> keyOf(const Presentation& presentation, const Rows& rows, Place place) {
    std::vector<std::string> key;
    for (const uint32_t column : keyColumns(presentation)) key.push_back(keyItem(rows, place, column));
    return key;
}

// The database gives a new row its key, and whatever else is empty when it is saved. Both are there when it has been read again.
bool isToCome(const Presentation& presentation, const Rows& rows, Place place, uint32_t column) {
    const bool isGiven = rows.originOf(place, column) != Origin::read ||
                         (isNew(rows.stateOf(place)) && std::ranges::count(keyColumns(presentation), column));
    return isGiven && keyItem(rows, place, column).empty();
}

bool lacksKey(const Presentation& presentation, const Rows& rows, Place place) {
    return std::ranges::any_of(keyColumns(presentation),
                               [&](uint32_t column) { return isToCome(presentation, rows, place, column); });
}

std::set<std::vector<std::string>> otherKeys(const Presentation& presentation, Place place) {
    const Rows& rows = *presentation.rows;
    std::set<std::vector<std::string>> keys;
    if (!lacksKey(presentation, rows, place)) return keys;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered})
        for (const Place each : rows.list(buffer)) keys.insert(keyOf(presentation, rows, each));
    keys.erase(keyOf(presentation, rows, place));
    return keys;
}

// The next one that has its key: so it is known whether it is there again.
Place besideOf(const Presentation& presentation, uint32_t row) {
    const Rows& rows = *presentation.rows;
    const uint32_t step = row > 1 ? -1 : 1;
    uint32_t next = row + step;
    while (rows.placeOf(next + step) != no_place && lacksKey(presentation, rows, rows.placeOf(next))) next += step;
    return rows.placeOf(next);
}

bool isIn(const Presentation& presentation) {   // a field, or he comes back to it
    return hasKeys(presentation) || fieldWindow(presentation);
}

bool isTyping(const Presentation& presentation) {   // or choosing, or in a document of another program
    const auto* const field = static_cast<const Field*>(presentation.control.get());
    if (presentation.documents && presentation.documents->inPlace) return true;
    return isIn(presentation) && (presentation.view.typed || (field && field->isChoosing()));
}

// Somebody works in the row. His own script may take one whose item is just being taken over, or was refused.
bool isHeld(const Presentation& presentation, Place place) {
    const View& view = presentation.view;
    if (!platform::isUnprompted()) return isTyping(presentation) && !view.isAccepting && !view.isRefused();
    return isTyping(presentation) || (isIn(presentation) && isNew(presentation.rows->stateOf(place)));
}

// In `KeptPlace::was`.
constexpr uint32_t his = 1, beside = 2, first_below = 3, most_below = 10;

bool haveSameColumns(const Rows& a, const Rows& b) {
    return std::ranges::equal(a.columns(), b.columns(), {}, &ColumnType::type, &ColumnType::type);
}

// The only row with its other values that wasn't there before it got its key.
Place findSaved(const Presentation& presentation, const KeptRow& kept, Place wanted) {
    const Rows& rows = *presentation.rows;
    std::vector<std::pair<uint32_t, std::string>> items;
    for (uint32_t column = 1; column <= rows.columnCount(); ++column)
        if (!isToCome(presentation, *kept.was, wanted, column))
            items.emplace_back(column, keyItem(*kept.was, wanted, column));
    Place found = no_place;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered})
        for (const Place place : rows.list(buffer)) {
            const auto isThere = [&](const auto& item) { return keyItem(rows, place, item.first) == item.second; };
            if (place < kept.next || !std::ranges::all_of(items, isThere) ||
                kept.others.contains(keyOf(presentation, rows, place)))
                continue;
            if (found != no_place) return no_place;
            found = place;
        }
    return found;
}

// Where that row is now, also when a filter keeps it back. Mostly it is where it was.
Place find(const Presentation& presentation, const KeptRow& kept, uint32_t which) {
    const Rows& rows = *presentation.rows;
    const Place wanted = kept.was->placeOf(which);
    if (wanted == no_place || !haveSameColumns(*kept.was, rows)) return no_place;
    const std::vector<uint32_t> columns = keyColumns(presentation);
    const std::vector<std::string> key = keyOf(presentation, *kept.was, wanted);
    const bool isNewRow = kept.isHeld && isNew(kept.was->stateOf(wanted));   // else it may have been saved
    const bool isAlike = kept.others.contains(key) && key == keyOf(presentation, *kept.was, kept.was->placeOf(his));
    const auto isIt = [&](Place place) {
        return (which == his && place == kept.place) ||
               (!isAlike && place >= kept.next && (!isNewRow || isNew(rows.stateOf(place))) &&
                std::ranges::equal(columns, key, {}, [&](uint32_t column) { return keyItem(rows, place, column); }));
    };
    if (const Place same = rows.placeOf(kept.row); same != no_place && isIt(same)) return same;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered}) {
        const std::vector<Place>& places = rows.list(buffer);
        if (const auto found = std::ranges::find_if(places, isIt); found != places.end()) return *found;
    }
    const bool maybeSaved = !isNewRow && kept.was->stateOf(wanted) != State::added;
    return maybeSaved && lacksKey(presentation, *kept.was, wanted) ? findSaved(presentation, kept, wanted) : no_place;
}

Place bringBack(const KeptRow& kept, Rows& rows) {
    if (!haveSameColumns(*kept.was, rows)) return no_place;
    rows.adopt(*kept.was, kept.was->placeOf(his), Buffer::filtered);
    return rows.list(Buffer::filtered).back();
}

// Where it was among the others, of which some may have gone, too.
uint32_t rowAmongOthers(const Presentation& presentation, const KeptRow& kept) {
    if (!kept.order.empty()) return rowAmong(presentation.rows->list(Buffer::main), kept.order, kept.row);
    for (uint32_t each = first_below; kept.was->placeOf(each) != no_place; ++each)
        if (const Place place = find(presentation, kept, each); place != no_place)
            if (const uint32_t row = presentation.rows->rowOf(place)) return row;
    return kept.row;
}

// Whatever the list is filtered by: the row goes with the next filter.
void keepShown(const Presentation& presentation, const KeptRow& kept, Place place) {
    Rows& rows = *presentation.rows;
    if (rows.rowOf(place)) return;
    std::vector<Place> shown = rows.list(Buffer::main), filtered = rows.list(Buffer::filtered);
    if (!std::erase(filtered, place)) return;
    // Tab leads out behind a new one at the end, and not into those that others have saved meanwhile.
    const bool isLast = isNew(rows.stateOf(place)) && kept.order.empty() && kept.was->placeOf(first_below) == no_place;
    const uint32_t row = isLast ? rows.count() + 1 : rowAmongOthers(presentation, kept);
    shown.insert(shown.begin() + std::min(std::max(row, 1u) - 1, rows.count()), place);
    rows.split(std::move(shown), std::move(filtered));
    const Presentation& owner = ownerOfRows(presentation);
    joinGroups(owner, place);
    for (const auto& each : owner.sharedWith)
        if (const Held other = each.lock(); other && other->rows == owner.rows) joinGroups(*other, place);
}

// Neither his row nor the one beside it has a key yet by which it could be told from the next order's. But lines that wait to be filled are alike.
bool areAllNew(const Presentation& presentation, const Rows& was) {
    const Place row = was.placeOf(his), other = was.placeOf(beside);
    const auto isSame = [&](uint32_t column) {
        return dataText(was.item(row, column)) == dataText(was.item(other, column));
    };
    return other != no_place && lacksKey(presentation, was, other) &&
           !std::ranges::all_of(std::views::iota(1u, was.columnCount() + 1), isSame);
}

// False when his row isn't there.
bool goTo(Presentation& presentation, const KeptPlace& kept, Place place) {
    View& view = presentation.view;
    const Rows& rows = *presentation.rows;
    const uint32_t row = place == no_place ? 0 : rows.rowOf(place);
    const bool isLeftOut = !row && kept.isByPerson;
    if (isLeftOut && !(isIn(presentation) && areAllNew(presentation, *kept.was)) &&
        find(presentation, kept, beside) == no_place)
        return false;   // these are other rows
    const bool beginsAnew = isLeftOut && !lacksKey(presentation, *kept.was, kept.was->placeOf(his));
    if (!beginsAnew) view.choose(row ? row : std::min(rowAmongOthers(presentation, kept), rows.count()));
    if (!beginsAnew && kept.place == no_place) {
        view.top = kept.top;
        if (!kept.selected.empty() && !view.selectedCount())
            for (const Place each : rows.list(Buffer::main))
                if (kept.selected.contains(keyOf(presentation, rows, each))) view.select(each, true);
    }
    if (row) {
        view.choose(row);
        view.column = kept.column;
        view.typed = kept.typed;
        if (kept.wasClicked) view.clickedRow = row;
        if (kept.typed) standOver(presentation, kept, place, kept.column, *kept.typed);
        if (view.isSelected(place)) view.selectedFrom = place;
        fieldOf(presentation).comesAlong(place);
    } else if (isIn(presentation)) {
        if (beginsAnew) view.column = 0;
        platform::endDragFrom(view.window);
    }
    const bool isNowhere = !row && !beginsAnew && kept.choice == View::Choice::chosen;
    view.choice = isNowhere ? View::Choice::gone : kept.choice;
    InvalidateRect(view.window, nullptr, 0);   // the list is following its rows, or will
    return row;
}

}   // namespace

KeptRow keepRow(const Presentation& presentation, Place place) {
    const Rows& rows = *presentation.rows;
    const auto was = std::make_shared<Rows>(rows.columns());
    was->adopt(rows, place, Buffer::main);
    return {was, place, rows.nextPlace(), rows.rowOf(place), otherKeys(presentation, place)};
}

static Place findAgain(const Presentation& presentation, const KeptRow& kept, bool wereRetrieved) {
    Place place = find(presentation, kept, his);
    if (!kept.isHeld) return place;
    if (place == no_place && wereRetrieved) place = bringBack(kept, *presentation.rows);
    if (place != no_place) keepShown(presentation, kept, place);
    return place;
}

Place findAgain(const Presentation& presentation, const KeptRow& kept) {
    return findAgain(presentation, kept, true);
}

// When all are read once more, the row is still the one that somebody saw first.
void FollowedRow::follow(const Presentation& presentation, const RowsChange& change) {
    withinMemory(false, [&] {
        if (change.kind == RowsChange::resetting && !kept && place != no_place)
            kept = std::make_shared<KeptRow>(keepRow(presentation, place));
        if (change.kind == RowsChange::retrieved && kept) place = findAgain(presentation, *kept);
        return true;
    });
    if (change.kind != RowsChange::reset) return;
    place = no_place;
    if (kept) kept->idsBeginAnew();
}

AskedRow::AskedRow(const Presentation& presentation, Place at)
    : FollowedRow{at}, presentation_(presentation), rows_(presentation.rows) {
    rows_->watch(this);
}

void standOver(Presentation& presentation, const KeptRow& kept, Place place, uint32_t column,
               const View::Typed& typed) {
    Rows& rows = *presentation.rows;
    if (isNew(rows.stateOf(place))) return;
    const Value before = kept.was->retrievedItem(kept.was->placeOf(his), column),
                now = rows.retrievedItem(place, column);
    // An earlier entry of his own may have been saved since.
    if (sameValue(now, before) || sameValue(now, kept.was->item(kept.was->placeOf(his), column))) return;
    const bool isSaved = presentation.view.isAccepting && isValueOf(presentation, place, column, typed);
    if (!isSaved) rows.setInitial(place, column, before);
}

std::vector<Place> heldRows(Presentation& presentation) {
    std::vector<Place> places;
    if (platform::isUnprompted()) return places;
    for (const Held& each : allWithRowsOf(presentation))
        if (const Place place = each->rows->placeOf(each->view.row()); isHeld(*each, place)) places.push_back(place);
    return places;
}

int32_t waitsOf(const Presentation& presentation) {
    return presentation.session ? presentation.session->depth_count : 0;
}

Held listOfScript(Presentation& presentation) {
    if (platform::cause() != platform::Cause::person && presentation.rows->count())
        for (const Held& each : allWithRowsOf(presentation))
            if (each->view.window && each->notification) return each;
    return {};
}

void keepPlace(Presentation& presentation, Place place) {
    View& view = presentation.view;
    if (view.kept) return;
    const Rows& rows = *presentation.rows;
    const bool isByPerson = !platform::isUnprompted(), isNewRow = isNew(rows.stateOf(place));
    // A script that waits may have asked about the first row, to which nobody has gone.
    const bool isHis = isIn(presentation) || (presentation.session && markWithinScript(presentation.session)),
               isChosen = view.choice == View::Choice::open ? isHis : isByPerson;
    const uint32_t row = view.rowInPlace();
    const Place neighbour = rows.placeOf(row > 1 ? row - 1 : row + 1), other = besideOf(presentation, row);
    const std::vector<std::string> key = keyOf(presentation, rows, place);
    KeptRow kept = keepRow(presentation, place);
    kept.isHeld = isHeld(presentation, place);
    kept.row = row;
    kept.order = rows.list(Buffer::main);
    // Lines that wait to be filled are alike: his isn't among the next ones.
    if (isByPerson && isNewRow && neighbour != no_place && key == keyOf(presentation, rows, neighbour))
        kept.others.insert(key);
    if (other != no_place) kept.was->adopt(rows, other, Buffer::main);
    for (uint32_t below = row + 1; other != no_place && below <= row + most_below; ++below)
        if (const Place each = rows.placeOf(below); each != no_place) kept.was->adopt(rows, each, Buffer::main);
    view.kept = std::make_shared<KeptPlace>(KeptPlace{std::move(kept), view.column, view.top, waitsOf(presentation),
                                                      isChosen ? View::Choice::chosen : view.choice, isByPerson,
                                                      view.clickedRow == row, view.typed});
}

void keepSelected(Presentation& presentation, Place place) {
    const View& view = presentation.view;
    if (!view.selectedCount() || (view.kept->isByPerson && !view.isOnlySelected(place))) return;
    const Rows& rows = *presentation.rows;
    for (const Place each : rows.list(Buffer::main))
        if (view.isSelected(each)) view.kept->selected.insert(keyOf(presentation, rows, each));
}

namespace {

// Below its group's heading: that may go to another row.
int32_t topOfDetail(Presentation& presentation, uint32_t row) {
    const uint32_t detail = presentation.description.bandOf(BandKind::detail);
    for (const BandAt& each : bandsOfRow(presentation, row))
        if (each.band == detail) return each.top;
    return topOfRow(presentation, row);
}

std::vector<View::Seen> rowsSeen(Presentation& presentation) {
    const View& view = presentation.view;
    const Rows& rows = *presentation.rows;
    const RECT room = screenOf(presentation).rows;
    const POINT pointer = platform::mapped(platform::pointerPlace(), 0, view.window);
    const bool isPointed = room.contains(pointer);
    std::vector<View::Seen> seen;
    // Nobody is there, as at a board whose newest rows come first.
    if (view.choice == View::Choice::open && !view.top && !isPointed) return seen;
    const uint32_t his = isTyping(presentation) ? view.row() : 0,
                   pointed = isPointed ? rowAt(presentation, pointer.y - room.top + view.top) : 0;
    for (uint32_t row = rowAt(presentation, view.top); rows.placeOf(row) != no_place; ++row) {
        const int32_t top = topOfDetail(presentation, row) - view.top;
        if (top >= room.height()) break;
        const bool isFirst = row == his || (row == pointed && !his);
        const Place place = rows.placeOf(row);
        seen.insert(isFirst ? seen.begin() : seen.end(), {place, top, keyOf(presentation, rows, place)});
    }
    return seen;
}

// With what stands around them for their groups.
void tellSeen(Presentation& presentation, const platform::TellSeen& tell) {
    const View& view = presentation.view;
    const Rows& rows = *presentation.rows;
    const RECT room = screenOf(presentation).rows;
    for (uint32_t row = rowAt(presentation, view.top); rows.placeOf(row) != no_place; ++row) {
        if (topOfRow(presentation, row) - view.top >= room.height()) break;
        std::string key;
        for (const std::string& item : keyOf(presentation, rows, rows.placeOf(row))) key += item + '\0';
        for (const BandAt& each : bandsOfRow(presentation, row)) {
            const int32_t top = room.top + each.top - view.top;
            tell(RECT{room.left, top, room.right, top + each.height}.within(room), key + std::to_string(each.band));
        }
    }
}

// The first one of `View::seen` that is there: at its place, or with its key when all have come anew. 0 for none.
uint32_t findSeen(const Presentation& presentation, size_t& which) {
    const std::vector<View::Seen>& seen = presentation.view.seen;
    const Rows& rows = *presentation.rows;
    for (which = 0; which < seen.size(); ++which)
        if (const uint32_t row = rows.rowOf(seen[which].place)) return row;
    uint32_t found = 0;
    for (uint32_t row = 1; row <= rows.count() && which > 0; ++row) {
        const std::vector<std::string> key = keyOf(presentation, rows, rows.placeOf(row));
        for (size_t each = 0; each < which; ++each)
            if (seen[each].key == key) found = row, which = each;
    }
    return found;
}

}   // namespace

void keepAim(const Presentation& presentation) {
    const HWND window = presentation.view.window;
    platform::keepAim(window, hasKey(presentation), [window](const platform::TellSeen& tell) {
        if (const Held held = handles::find(window)) tellSeen(*held, tell);
    });
}

void keepSeen(Presentation& presentation) {
    View& view = presentation.view;
    const bool isKnown = view.rowHeight && (view.ends.empty() || view.ends.size() == presentation.rows->count());
    if (!view.window || !isKnown || !platform::isUnprompted()) return;
    const bool isLaidOut = std::exchange(view.isLaidOut, true);   // as he sees it: no function is called now
    if (view.seen.empty()) view.seen = rowsSeen(presentation);
    keepAim(presentation);
    view.isLaidOut = isLaidOut;
}

bool bringSeen(Presentation& presentation) {
    View& view = presentation.view;
    if (view.seen.empty()) return false;
    size_t which = 0;
    const uint32_t found = findSeen(presentation, which);
    if (found) view.top = std::max(0, topOfDetail(presentation, found) - view.seen[which].top);
    if (found || !view.kept) view.seen.clear();   // else the script goes on
    return found;
}

static void goBack(Presentation& presentation, bool wereRetrieved) {
    if (!presentation.view.kept) return;
    std::vector<Held> all = allWithRowsOf(presentation);
    std::erase_if(all, [](const Held& each) { return !each->view.kept; });
    // Whoever types brings the row back in which others that show the rows may be, too.
    std::ranges::stable_partition(all, [](const Held& each) { return each->view.kept->isHeld; });
    for (const Held& each : all) {
        const std::shared_ptr<KeptPlace> kept = each->view.kept;
        const Place place = findAgain(*each, *kept, wereRetrieved && !kept->isByPerson);
        // The script may show a box or yield before it brings the rows again.
        if (goTo(*each, *kept, place) || wereRetrieved || waitsOf(*each) <= kept->waits) each->view.kept.reset();
    }
}

void goBack(Presentation& presentation) {
    goBack(presentation, false);
}

void rowsHaveCome(Presentation& presentation) {
    presentation.rows->tell({RowsChange::retrieved});
    goBack(presentation, true);
}

void goOn(Presentation& presentation) {
    std::shared_ptr<KeptPlace>& kept = presentation.view.kept;
    const bool isUnprompted = platform::isUnprompted();
    if (kept && !kept->isByPerson && !(isUnprompted && kept->isHeld)) goBack(presentation);
    if (!isUnprompted) kept.reset();
}

bool isTypedOn(const Presentation& presentation) {
    return platform::isUnprompted() && isTyping(presentation);
}

bool leaveField(Presentation& presentation) {
    if (!isTypedOn(presentation)) return acceptText(presentation) > 0;
    keepPlace(presentation, presentation.rows->placeOf(presentation.view.row()));
    presentation.view.typed.reset();
    return true;
}

}   // namespace presentation
