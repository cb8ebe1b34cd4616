// The table of everything that is drawn with and on: pens, brushes, fonts, bitmaps, regions, palettes, icons, contexts.
//
// Handles are numbers of one space, and a number that was given back comes again late, so that a stale one is noticed. A
// kind of object derives from `Thing`. The table owns all; one lock guards it, while an object itself is used by one thread
// at a time. The numbers of stock objects are fixed, and each is made when it is first looked at.
//
// An object that is selected into a context is kept: deleting it then takes effect when the last context lets it go. A
// bitmap refuses to be deleted meanwhile.

#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "toolkit/drawing.h"

namespace platform::drawing {

inline constexpr uint32_t kind_context = 3, kind_icon = 32;   // beside the OBJ_ kinds

struct Thing {
    explicit Thing(uint32_t kind) : kind(kind) {}
    Thing(const Thing& other) : kind(other.kind) {}   // the copy is the program's, and nothing uses it yet
    virtual ~Thing() = default;
    // What `GetObjectA` tells: the bytes written, or without a buffer those that are needed.
    virtual int32_t describe(int32_t size, void* buffer) const;

    const uint32_t kind;
    int32_t users = 0;      // contexts, and their saved states, that it is selected in
    bool system = false;    // never deleted
    bool deleted = false;   // by the program, while it was in use
};

// Copies a record into the buffer of `describe`, as much as fits.
int32_t describeAs(const void* record, int32_t recordSize, int32_t size, void* buffer);

template <class Values, uint32_t kind_of_values>   // a thing that is what its record says
struct Described : Thing {
    static constexpr uint32_t its_kind = kind_of_values;
    explicit Described(const Values& values) : Thing(its_kind), values(values) {}
    int32_t describe(int32_t size, void* buffer) const override {
        return describeAs(&values, sizeof values, size, buffer);
    }

    const Values values;
};

uint32_t addThing(std::unique_ptr<Thing> thing);   // its handle; 0 for null and when all numbers are in use
Thing* findThing(uint32_t handle);                 // null, without an error, when there is none
bool deleteThing(uint32_t handle, uint32_t kind);
void giveToSystem(uint32_t handle);   // from here on it stays, whoever deletes it
void useThing(uint32_t handle);
void releaseThing(uint32_t handle);
HGDIOBJ stockObject(int32_t index);           // its handle, without making it
inline constexpr int32_t stock_bitmap = 20;   // of one pixel: what a new memory context draws on
inline constexpr int32_t stock_message_font = 21;

template <class Kind>   // has a constant `its_kind`
Kind* findAs(uint32_t handle) {
    Thing* thing = findThing(handle);
    if (thing && thing->kind == Kind::its_kind) return static_cast<Kind*>(thing);
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

// Makes an object of the kind; 0 when there is no memory.
template <class Kind, class... Values>
uint32_t add(Values&&... values) {
    return addThing(std::make_unique<Kind>(std::forward<Values>(values)...));
}

struct Counts {
    int32_t contexts, objects;   // without those of the system
};
Counts countThings();

}   // namespace platform::drawing
