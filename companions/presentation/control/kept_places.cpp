#include "control/kept_places.h"

#include <algorithm>
#include <functional>
#include <iterator>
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

std::string keyOf(const Presentation& presentation, const Rows& rows, Place place) {
    std::string key;
    for (const uint32_t column : keyColumns(presentation)) key += keyItem(rows, place, column) + '\0';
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

std::set<std::string> otherKeys(const Presentation& presentation, Place place) {
    const Rows& rows = *presentation.rows;
    std::set<std::string> keys;
    if (!lacksKey(presentation, rows, place)) return keys;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered})
        for (const Place each : rows.list(buffer)) keys.insert(keyOf(presentation, rows, each));
    keys.erase(keyOf(presentation, rows, place));
    return keys;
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

// Also when a filter keeps it back. No place when there are several.
Place findOnly(const Rows& rows, const std::function<bool(Place place)>& isIt) {
    std::vector<Place> found;
    for (const Buffer buffer : {Buffer::main, Buffer::filtered})
        std::ranges::copy_if(rows.list(buffer), std::back_inserter(found), isIt);
    return found.size() == 1 ? found[0] : no_place;
}

// The only row with its other values that wasn't there before it got its key.
Place findSaved(const Presentation& presentation, const KeptRow& kept, Place wanted) {
    const Rows& rows = *presentation.rows;
    std::vector<std::pair<uint32_t, std::string>> items;
    for (uint32_t column = 1; column <= rows.columnCount(); ++column)
        if (!isToCome(presentation, *kept.was, wanted, column))
            items.emplace_back(column, keyItem(*kept.was, wanted, column));
    return findOnly(rows, [&](Place place) {
        const auto isThere = [&](const auto& item) { return keyItem(rows, place, item.first) == item.second; };
        return std::ranges::all_of(items, isThere) && !kept.others.contains(keyOf(presentation, rows, place));
    });
}

// In a list without a key: the row may have changed, and still lies between the same ones.
Place findBetweenSame(const Presentation& presentation, const KeptRow& kept) {
    if (hasKey(presentation)) return no_place;
    const Rows& rows = *presentation.rows;
    bool isBeside = false;
    for (const auto& [which, row] :
         {std::pair(beside, kept.row > 1 ? kept.row - 1 : kept.row + 1), std::pair(first_below, kept.row + 1)}) {
        const Place was = kept.was->placeOf(which), now = rows.placeOf(row);
        if (was == no_place) continue;
        if (now == no_place || keyOf(presentation, rows, now) != keyOf(presentation, *kept.was, was)) return no_place;
        isBeside = true;
    }
    return isBeside ? rows.placeOf(kept.row) : no_place;
}

// Where that row is now. Mostly it is where it was, but lines that wait to be filled are alike.
Place find(const Presentation& presentation, const KeptRow& kept, uint32_t which) {
    const Rows& rows = *presentation.rows;
    const Place wanted = kept.was->placeOf(which);
    if (wanted == no_place || !haveSameColumns(*kept.was, rows)) return no_place;
    const std::string key = keyOf(presentation, *kept.was, wanted);
    const bool isNewRow = kept.isHeld && isNew(kept.was->stateOf(wanted));   // else it may have been saved
    const bool lacks = lacksKey(presentation, *kept.was, wanted);
    if (which == his && (rows.rowOf(kept.place) || rows.rowOf(kept.place, Buffer::filtered))) return kept.place;
    const auto isIt = [&](Place place) {
        return (!isNewRow || isNew(rows.stateOf(place))) && keyOf(presentation, rows, place) == key;
    };
    if (const Place same = rows.placeOf(kept.row); !lacks && same != no_place && isIt(same)) return same;
    Place found = findOnly(rows, isIt);
    if (found == no_place && which == his) found = findBetweenSame(presentation, kept);
    const bool maybeSaved = lacks && !isNewRow && kept.was->stateOf(wanted) != State::added;
    return found == no_place && maybeSaved ? findSaved(presentation, kept, wanted) : found;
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
    if (isLeftOut && !areAllNew(presentation, *kept.was) && find(presentation, kept, beside) == no_place)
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
        if (kept.typed) standOver(presentation, kept, place, kept.column, *kept.typed);
        if (view.isSelected(place)) view.selectedFrom = place;
        if (view.told.name == keyOf(presentation, *kept.was, kept.was->placeOf(his)))
            view.told.name = nameOfRow(presentation, row);   // the database may have given it one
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

std::string nameOfRow(const Presentation& presentation, uint32_t row) {
    return keyOf(presentation, *presentation.rows, presentation.rows->placeOf(row));
}

KeptRow keepRow(const Presentation& presentation, Place place) {
    const Rows& rows = *presentation.rows;
    const auto was = std::make_shared<Rows>(rows.columns());
    was->adopt(rows, place, Buffer::main);
    return {was, place, rows.rowOf(place), otherKeys(presentation, place)};
}

Place findAgain(const Presentation& presentation, const KeptRow& kept, bool bringsBack) {
    Rows& rows = *presentation.rows;
    Place place = find(presentation, kept, his);
    if (!kept.isHeld) return place;
    if (place == no_place && bringsBack && haveSameColumns(*kept.was, rows)) {
        rows.adopt(*kept.was, kept.was->placeOf(his), Buffer::filtered);
        place = rows.list(Buffer::filtered).back();
    }
    if (place != no_place) keepShown(presentation, kept, place);
    return place;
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

Place FollowedRow::now(const Presentation& presentation) {
    if (place == no_place && kept) place = findAgain(presentation, *kept);
    return place;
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
    const bool isByPerson = !platform::isUnprompted();
    // A script that waits may have asked about the first row, to which nobody has gone.
    const bool isHis = isIn(presentation) || (presentation.session && markWithinScript(presentation.session)),
               isChosen = view.choice == View::Choice::open ? isHis : isByPerson;
    const uint32_t row = view.rowInPlace();
    const Place other = rows.placeOf(row > 1 ? row - 1 : row + 1);
    KeptRow kept = keepRow(presentation, place);
    kept.isHeld = isHeld(presentation, place);
    kept.row = row;
    kept.order = rows.list(Buffer::main);
    if (other != no_place) kept.was->adopt(rows, other, Buffer::main);
    for (uint32_t below = row + 1; other != no_place && below <= row + most_below; ++below)
        if (const Place each = rows.placeOf(below); each != no_place) kept.was->adopt(rows, each, Buffer::main);
    view.kept =
        std::make_shared<KeptPlace>(KeptPlace{std::move(kept), view.column, view.top, waitsOf(presentation),
                                              isChosen ? View::Choice::chosen : view.choice, isByPerson, view.typed});
    if (isByPerson && !view.isOnlySelected(place)) return;
    for (const Place each : rows.list(Buffer::main))
        if (view.isSelected(each)) view.kept->selected.insert(keyOf(presentation, rows, each));
}

namespace {

// With what stands around them for their groups.
void tellSeen(Presentation& presentation, const platform::TellSeen& tell) {
    const View& view = presentation.view;
    const uint32_t detail = presentation.description.bandOf(BandKind::detail);
    const RECT room = screenOf(presentation).rows;
    for (uint32_t row = rowAt(presentation, view.top); row && row <= presentation.rows->count(); ++row) {
        if (topOfRow(presentation, row) - view.top >= room.height()) break;
        for (const BandAt& each : bandsOfRow(presentation, row)) {
            const int32_t top = room.top + each.top - view.top;
            const std::string name =
                nameOfRow(presentation, row) + (each.band == detail ? "" : std::to_string(each.band));
            tell({room.left, top, room.right, top + each.height}, name);
        }
    }
}

}   // namespace

void keepAim(const Presentation& presentation) {
    const HWND window = presentation.view.window;
    const auto look = [window](const platform::TellSeen& tell) {
        const Held held = handles::find(window);
        if (!held) return;
        const RECT room = screenOf(*held).rows;
        tellSeen(*held, [&](const RECT& place, std::string_view name) { tell(place.within(room), name); });
    };
    // A row without a key has another name when it has changed.
    const auto hasLeft = [window](std::string_view name) {
        const Held held = handles::find(window);
        if (!held || hasKey(*held)) return true;
        const std::string_view row = name.substr(0, name.rfind('\0') + 1);   // also of a heading
        const auto isIt = [&](Place each) { return keyOf(*held, *held->rows, each) == row; };
        return std::ranges::any_of(all_buffers,
                                   [&](Buffer each) { return std::ranges::any_of(held->rows->list(each), isIt); });
    };
    platform::keepAim(window, look, hasLeft);
}

void keepSeen(Presentation& presentation) {
    View& view = presentation.view;
    const bool isKnown = view.rowHeight && (view.ends.empty() || view.ends.size() == presentation.rows->count());
    if (!view.window || !isKnown) return;
    const bool isLaidOut = std::exchange(view.isLaidOut, true);   // as he sees it: no function is called now
    if (view.seen.empty()) {
        view.pointedAt = platform::mapped(platform::pointerPlace(), 0, view.window);
        // Nobody is there at a board whose newest rows come first.
        const bool isBoard = platform::isUnprompted() && view.choice == View::Choice::open && !view.top &&
                             !screenOf(presentation).rows.contains(view.pointedAt);
        const auto note = [&](const RECT& place, std::string_view name) { view.seen.emplace(name, place); };
        if (!isBoard) tellSeen(presentation, note);
    }
    keepAim(presentation);
    view.isLaidOut = isLaidOut;
}

bool wasRowSeen(const Presentation& presentation) {
    const View& view = presentation.view;
    return view.rowInPlace() && view.seen.contains(nameOfRow(presentation, view.rowInPlace()));
}

bool bringSeen(Presentation& presentation) {
    View& view = presentation.view;
    if (!view.wasUnprompted) view.seen.clear();
    if (view.seen.empty()) return false;
    const RECT room = screenOf(presentation).rows;
    const bool isPointed = room.contains(view.pointedAt);
    const uint32_t count = presentation.rows->count(), his = isTyping(presentation) ? view.row() : 0,
                   first = std::max(1u, rowAt(presentation, view.top));
    uint32_t found = 0;
    int32_t line = 0;
    for (uint32_t i = 0; i <= count; ++i) {   // those that are seen now come first
        const uint32_t row = i ? (first + i - 2) % count + 1 : his;
        const auto seen = row ? view.seen.find(nameOfRow(presentation, row)) : view.seen.end();
        if (seen == view.seen.end()) continue;
        const bool isMeant = row == his || !isPointed || seen->second.contains(view.pointedAt);
        if (!found || isMeant) found = row, line = seen->second.top - room.top;
        if (isMeant) break;
    }
    const uint32_t detail = presentation.description.bandOf(BandKind::detail);
    if (found) {
        view.top = std::max(0, topOfBand(presentation, found, detail) - line);
        InvalidateRect(view.window, nullptr, 0);   // the script may have had it painted as it was
    }
    if (found || !view.kept) view.seen.clear();   // else the script goes on
    return found;
}

void goBack(Presentation& presentation, bool wereRetrieved) {
    if (wereRetrieved) presentation.rows->tell({RowsChange::retrieved});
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
