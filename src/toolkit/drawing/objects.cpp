/*
 * Gives objects their numbers, finds them again and decides when they go. `addThing` puts an
 * object into a place and builds the handle from it; later calls go through `placeOf`, which turns
 * down a handle whose count of uses no longer fits. Places emptied by `take` wait in a queue that
 * is threaded through the table itself. Handles below 64 are filled by `makeStock` when
 * `findThing` first meets them. Helpers that are passed the table expect the caller to hold its
 * lock.
 */
#include "toolkit/drawing/objects.h"

#include <cstring>
#include <vector>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/font.h"
#include "toolkit/window.h"

namespace platform::drawing {

namespace {

// A handle is the number of its place and how often that was used before. The first places are for what belongs to the
// system: the brushes of its colours, each at the colour's number plus 1, then the stock objects.
constexpr uint32_t place_bits = 20, most_places = 1u << place_bits, most_uses = 1u << (31 - place_bits);
constexpr uint32_t last_color = 29, first_stock = 32, first_place = 64;
constexpr size_t places_at_rest = 256;   // so many stay unused before the first of them is used again

// Growing the table moves the places, so a `Place*` is good only under the lock. The object stays
// where it is on the heap, and a `Thing*` outlives such a move.
struct Place {
    std::unique_ptr<Thing> thing;
    uint32_t uses = 0;
    uint32_t nextAtRest = 0;
};

struct Table {
    CRITICAL_SECTION lock;
    std::vector<Place> places;                  // empty until the first object is made
    // Both mean something only while `atRest` is above 0.
    uint32_t firstAtRest = 0, lastAtRest = 0;   // in the order in which they were given back
    size_t atRest = 0;
    Counts counts{};
};

Table& table() {
    return lasting<Table>();
}

int32_t& countOf(Table& all, const Thing& thing) {
    return thing.kind == kind_context ? all.counts.contexts : all.counts.objects;
}

void makeFirstPlaces(Table& all) {
    // Reserves the numbers below 64, so the first object added gets 64 and 0 is never a handle.
    if (all.places.empty()) all.places.resize(first_place);
}

Place* placeOf(Table& all, uint32_t handle) {
    const uint32_t index = handle & (most_places - 1);
    if (index >= all.places.size()) return nullptr;
    Place& place = all.places[index];
    // An empty place and one that was given to another object since both fail here.
    return place.thing && place.uses == handle >> place_bits ? &place : nullptr;
}

// Takes an object out of the table. It is destroyed by the caller, outside the lock: a context lets go of others then.
std::unique_ptr<Thing> take(Table& all, uint32_t handle) {
    Place* place = placeOf(all, handle);
    if (!place) return nullptr;
    // Objects of the system are not in the counts, so they must not be taken off again.
    if (!place->thing->system) --countOf(all, *place->thing);
    // Counted up at once, so the old handle is stale from now on. After 2048 uses the count begins
    // again at 0.
    place->uses = (place->uses + 1) % most_uses;
    const uint32_t index = handle & (most_places - 1);
    (all.atRest++ ? all.places[all.lastAtRest].nextAtRest : all.firstAtRest) = index;
    all.lastAtRest = index;
    return std::move(place->thing);
}

std::unique_ptr<Thing> stockFont(int32_t index) {
    LOGFONTA font{};
    const bool fixed = index == ANSI_FIXED_FONT || index == SYSTEM_FIXED_FONT;
    const bool gui = index == DEFAULT_GUI_FONT || index == ANSI_VAR_FONT;
    const bool message = index == stock_message_font;
    // By the rule of `LOGFONT`, a negative height is that of the characters and a positive one
    // that of the whole line cell.
    font.height = message ? -12 : gui ? -11 : fixed ? -13 : 16;
    font.weight = index == SYSTEM_FONT ? FW_BOLD : FW_NORMAL;
    font.pitchAndFamily = static_cast<uint8_t>(fixed ? FIXED_PITCH | FF_MODERN : VARIABLE_PITCH | FF_SWISS);
    std::strcpy(font.face, fixed                                     ? "Courier New"
                           : message || index == DEVICE_DEFAULT_FONT ? "Arial"
                           : gui                                     ? "MS Sans Serif"
                                                                     : "System");
    // The font is made the ordinary way and then taken out of its passing place, so that it can
    // move to its fixed number. If none was made, the handle 0 finds nothing and null is returned.
    const HFONT made = CreateFontIndirectA(&font);
    Locked locked(table().lock);
    return take(table(), made);
}

std::unique_ptr<Thing> makeStock(uint32_t handle) {
    // Handle 6, for example, becomes a brush of system colour 5, as that colour is when the brush
    // is made.
    if (handle <= last_color)
        return std::make_unique<Brush>(LOGBRUSH{BS_SOLID, GetSysColor(static_cast<int32_t>(handle) - 1), 0});
    // Handles 30 and 31 wrap around to -2 and -1 here and end in the default case, as do the
    // unused numbers up to 63.
    const int32_t index = static_cast<int32_t>(handle - first_stock);
    constexpr COLORREF grays[] = {0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0};
    switch (index) {
    case WHITE_BRUSH:
    case LTGRAY_BRUSH:
    case GRAY_BRUSH:
    case DKGRAY_BRUSH:
    case BLACK_BRUSH: return std::make_unique<Brush>(LOGBRUSH{BS_SOLID, grays[index], 0});
    case NULL_BRUSH: return std::make_unique<Brush>(LOGBRUSH{BS_NULL, 0, 0});
    case WHITE_PEN: return std::make_unique<Pen>(LOGPEN{PS_SOLID, {}, 0xFFFFFF});
    case BLACK_PEN: return std::make_unique<Pen>(LOGPEN{PS_SOLID, {}, 0});
    case NULL_PEN: return std::make_unique<Pen>(LOGPEN{PS_NULL, {}, 0});
    case ANSI_FIXED_FONT:
    case ANSI_VAR_FONT:
    case SYSTEM_FONT:
    case DEVICE_DEFAULT_FONT:
    case SYSTEM_FIXED_FONT:
    case DEFAULT_GUI_FONT:
    case stock_message_font: return stockFont(index);
    case DEFAULT_PALETTE: return std::make_unique<Palette>(standardColors(16));
    case stock_bitmap: return std::make_unique<Bitmap>(Picture::make(1, 1, 1, true), uint16_t{1});
    default: return nullptr;
    }
}

}   // namespace

int32_t Thing::describe(int32_t, void*) const {
    return 0;
}

int32_t describeAs(const void* record, int32_t recordSize, int32_t size, void* buffer) {
    if (!buffer) return recordSize;
    // A negative size writes nothing, and one beyond the record is cut to it.
    const int32_t written = std::clamp(size, 0, recordSize);
    std::memcpy(buffer, record, static_cast<size_t>(written));
    return written;
}

uint32_t addThing(std::unique_ptr<Thing> thing) {
    if (!thing) return 0;
    return withinMemory(0u, [&] {
        Table& all = table();
        Locked locked(all.lock);
        makeFirstPlaces(all);
        uint32_t index;
        // With 256 places at rest the table still grows; with 257 the one that has waited longest
        // is used. A full table takes any that rests, and fails only when there is none.
        if (all.atRest > places_at_rest || all.places.size() == most_places) {
            if (!all.atRest) return static_cast<uint32_t>(refuse(ERROR_NOT_ENOUGH_MEMORY));
            --all.atRest;
            index = all.firstAtRest;
            all.firstAtRest = all.places[index].nextAtRest;
        } else {
            index = static_cast<uint32_t>(all.places.size());
            all.places.emplace_back();
        }
        // Counted only when the place is there, so a failure to grow the table leaves the counts
        // right.
        ++countOf(all, *thing);
        all.places[index].thing = std::move(thing);
        return index | all.places[index].uses << place_bits;
    });
}

Thing* findThing(uint32_t handle) {
    Table& all = table();
    {
        Locked locked(all.lock);
        if (Place* place = placeOf(all, handle)) return place->thing.get();
    }
    // Only the fixed numbers from 1 to 63 are made on demand; any other unknown handle is simply
    // not there.
    if (!handle || handle >= first_place) return nullptr;
    return withinMemory(static_cast<Thing*>(nullptr), [&] {
        // Made without holding the lock, which `stockFont` takes for itself. If another thread
        // fills the place meanwhile, its object stays and this one is dropped after the lock is
        // released.
        std::unique_ptr<Thing> made = makeStock(handle);
        if (!made) return static_cast<Thing*>(nullptr);
        made->system = true;
        Locked locked(all.lock);
        makeFirstPlaces(all);
        Place& place = all.places[handle];   // another thread may have been quicker
        if (!place.thing) place.thing = std::move(made);
        return place.thing.get();
    });
}

HGDIOBJ stockObject(int32_t index) {
    return first_stock + static_cast<uint32_t>(index);
}

bool deleteThing(uint32_t handle, uint32_t kind) {
    // Declared before `locked`, so it is destroyed after the unlocking; the other way round the
    // destructor would run under the lock.
    std::unique_ptr<Thing> taken;
    Table& all = table();
    Locked locked(all.lock);
    Place* place = placeOf(all, handle);
    if (!place || place->thing->kind != kind) return refuse(ERROR_INVALID_HANDLE);
    Thing& thing = *place->thing;
    // Deleting an object of the system succeeds and changes nothing.
    if (thing.system) return true;
    if (thing.users) {
        if (kind == OBJ_BITMAP) return false;
        // The handle goes on working until `releaseThing` sees the last user leave.
        thing.deleted = true;
        return true;
    }
    taken = take(all, handle);
    return true;
}

void giveToSystem(uint32_t handle) {
    Table& all = table();
    Locked locked(all.lock);
    Place* place = placeOf(all, handle);
    // The exchange makes a second call harmless: the object leaves the counts only once.
    if (!place || std::exchange(place->thing->system, true)) return;
    --countOf(all, *place->thing);
}

void useThing(uint32_t handle) {
    Table& all = table();
    Locked locked(all.lock);
    // This does not make a stock object that nobody has looked at yet, so such a one is not
    // counted as used.
    if (Place* place = placeOf(all, handle)) ++place->thing->users;
}

void releaseThing(uint32_t handle) {
    std::unique_ptr<Thing> taken;
    Table& all = table();
    Locked locked(all.lock);
    Place* place = placeOf(all, handle);
    // The count never falls below 0. A deleted pen that is selected in two contexts survives the
    // first release and is taken out at the second.
    if (place && place->thing->users && --place->thing->users == 0 && place->thing->deleted) taken = take(all, handle);
}

Counts countThings() {
    Locked locked(table().lock);
    return table().counts;
}

}   // namespace platform::drawing

using namespace platform::drawing;

HGDIOBJ GetStockObject(int32_t index) {
    // The range keeps out the two private stock numbers, 20 and 21, which are reached through
    // `stockObject` only.
    const HGDIOBJ handle = index >= WHITE_BRUSH && index <= DEFAULT_GUI_FONT ? stockObject(index) : 0;
    return findThing(handle) ? handle : 0;
}

int32_t DeleteObject(HGDIOBJ object) {
    const Thing* thing = findThing(object);
    // Contexts and icons are refused here. `deleteThing` compares the kind again under the lock,
    // in case the handle changed hands in between.
    if (!thing || thing->kind == kind_context || thing->kind == kind_icon)
        return platform::refuse(ERROR_INVALID_HANDLE);
    return deleteThing(object, thing->kind);
}

int32_t GetObjectA(HGDIOBJ object, int32_t size, void* buffer) {
    const Thing* thing = findThing(object);
    return thing ? thing->describe(size, buffer) : platform::refuse(ERROR_INVALID_HANDLE);
}
