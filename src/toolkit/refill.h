// A timer's script fills a list, a list view or a tree anew.
//
// Nobody has asked it to take the items away, and mostly it brings all again. Until somebody does anything, or the script selects or scrolls, an
// item that comes with the name of one that has gone is the same one: it is chosen as before, and stays in its line of the window. Items that
// have one name are told apart by their order.

#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/types.h"

namespace platform {

class Refill {
public:
    struct Item {
        uint32_t state = 0;                  // the control's own
        int32_t line = -1;                   // below the first one that was seen; -1 also where nothing was scrolled
        std::vector<int32_t*> places = {};   // of the control, which know the item by its number
    };
    using Note = std::function<void(std::string_view name, Item item)>;

    // Before items go: `tell` notes each of them, in their order. Those that go before any has come belong to the same refill.
    void miss(const std::function<void(const Note& note)>& tell);
    bool misses(uint32_t state) const { return states_ & state; }   // an item that had it

    bool isOn() const;
    std::optional<Item> take(std::string_view name, int32_t number);   // of the one that has come by that name
    void forget() { *this = {}; }

    // One that has come back and was seen, and its line then: the others lie around it. The control changes its number as that of any item.
    int32_t seen = -1, line = 0;

private:
    struct Missed {
        int32_t above;   // so many with this name come before
        Item item;
    };
    bool isOn_ = false, hasBegun_ = false;   // `hasBegun_`: something has come
    uint64_t after_ = 0;                     // `lastInput`
    uint32_t states_ = 0;
    std::unordered_multimap<size_t, Missed> missed_;   // by the hash of the name
};

}   // namespace platform
