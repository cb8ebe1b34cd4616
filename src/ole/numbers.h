// Numbers that script fields hold for C++ objects: dispatchers, storages, streams.
//
// Scripts can write any number to such a field. So it is no address, but looked up here, and whoever has found something still asks
// whether it belongs to the script's object. A number isn't given again soon after its object has gone.
//
// A subject has such a list as a part of the session (objmgr/session/session_parts.h), and what is left in it ends with the session.

#pragma once

#include <cstdint>
#include <vector>

namespace ole {

template <class Kind>
class Numbers {
public:
    Numbers() = default;
    Numbers& operator=(Numbers&&) = delete;

    uint32_t add(Kind* object) {   // from 1; throws without memory
        if (free_.empty()) {
            free_.reserve(places_.size() + 1);   // so that `remove` needs no memory
            places_.push_back({});
            free_.push_back(static_cast<uint32_t>(places_.size()));
        }
        const uint32_t index = free_.back();
        free_.pop_back();
        Place& place = places_[index - 1];
        place.object = object;
        return index | place.uses << index_bits;
    }
    Kind* find(uint32_t number) const {   // null for a number that stands for nothing
        const uint32_t index = (number & index_mask) - 1;
        if (index >= places_.size() || places_[index].uses != number >> index_bits) return nullptr;
        return places_[index].object;
    }
    void remove(uint32_t number) {
        if (!find(number)) return;
        Place& place = places_[(number & index_mask) - 1];
        place = {nullptr, (place.uses + 1) & (INT32_MAX >> index_bits)};
        free_.push_back(number & index_mask);
    }
    template <class Visit>
    void forEach(Visit visit) const {
        for (const Place& place : places_)
            if (place.object) visit(place.object);
    }

private:
    static constexpr uint32_t index_bits = 20, index_mask = (1u << index_bits) - 1;
    struct Place {
        Kind* object = nullptr;
        uint32_t uses = 0;
    };
    std::vector<Place> places_;
    std::vector<uint32_t> free_;
};

}   // namespace ole
