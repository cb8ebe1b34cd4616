// Lookup caches: what a thread has found lately in what classes declare, so that asking again costs no search.
//
// Each key has one place, by its hash, and the newest takes it. A key is a plain record without gaps between its members, and
// begins with an Asking.

#pragma once

#include <cstring>
#include <memory>
#include <new>

#include "objmgr/classes/code_generation.h"
#include "objmgr/session/session.h"

namespace classes {

// Each session has handles of its own, and what they lead to is the same until code changes anywhere.
struct Asking {
    uint32_t session, generation;
};
inline Asking asking(const obThis* session) {
    return {nearAddress(session), codeGeneration};
}

// A name as a part of a key. False for one that is too long.
struct ShortName {
    char text[36];

    bool set(const char* name) {
        const size_t length = strnlen(name, sizeof text);
        memset(text, 0, sizeof text);
        if (length < sizeof text) memcpy(text, name, length);
        return length < sizeof text;
    }
};

template <class Key, class Found>
class RecentFinds {
public:
    // What was found for the key, or null.
    static const Found* find(const Key& key) {
        const Place* place = placeOf(key);
        return place && !memcmp(&place->key, &key, sizeof key) ? &place->found : nullptr;
    }
    static void keep(const Key& key, const Found& found) {
        if (Place* place = placeOf(key)) *place = {key, found};
    }

private:
    static constexpr size_t bits = 5;
    struct Place {
        Key key{};
        Found found{};
    };
    static_assert(sizeof(Key) % sizeof(uint64_t) == 0);

    static Place* placeOf(const Key& key) {
        thread_local const std::unique_ptr<Place[]> places(new (std::nothrow) Place[1 << bits]);
        uint64_t hash = 0;
        for (size_t i = 0; i < sizeof key; i += sizeof hash) {
            uint64_t word;
            memcpy(&word, reinterpret_cast<const char*>(&key) + i, sizeof word);
            hash = (hash ^ word) * 0x9E3779B97F4A7C15;
            hash ^= hash >> 32;
        }
        return places ? &places[hash >> (64 - bits)] : nullptr;
    }
};

}   // namespace classes
