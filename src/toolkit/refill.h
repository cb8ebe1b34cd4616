// A timer's script fills a list, a list view or a tree anew.
//
// Nobody has asked it to take the items away, and mostly it brings all again. Until somebody does anything, or the script selects or scrolls, an
// item that comes with the name of one that has gone is the same one: it is chosen as before, and stays in its line of the window. Namesakes are
// told apart by their keys, and by their order where these are the same. A name that only one had is enough, until one comes with its key, too.
//
// Nobody takes the place of one that doesn't come: whoever was there is at no item then, until he chooses one. Arrow keys lead on from that place.

#pragma once

#include <functional>
#include <memory>
#include <memory_resource>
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
        size_t key = 0;                      // of what it stands for; 0: unknown
        std::vector<int32_t*> places = {};   // of the control, which know the item by its number
        int32_t taker = -1;                  // a namesake that had it meanwhile, by its number then
    };
    using Note = std::function<void(std::string_view name, Item item)>;

    // Before items go: `tell` notes each of them, in their order. Those that go before any has come belong to the same refill.
    void miss(const std::function<void(const Note& note)>& tell);

    bool isOn() const;
    // Of the one that has come, or has got its key just now.
    std::optional<Item> take(std::string_view name, int32_t number, size_t key = 0);
    void forget() { *this = {}; }

    // One that has come back and was seen, and its line then: the others lie around it. The control changes its number as that of any item.
    int32_t seen = -1, line = 0;

private:
    struct Missed {
        int32_t above;   // so many with this name and key come before
        Item item;
    };
    struct Gone {
        std::pmr::monotonic_buffer_resource room;
        std::pmr::unordered_map<size_t, int32_t> count{
            &room};   // by the hash of the name, and by those of name and key
    };
    bool isOn_ = false, hasBegun_ = false;             // `hasBegun_`: something has come
    uint64_t after_ = 0;                               // `lastInput`
    std::unordered_multimap<size_t, Missed> missed_;   // by the hash of the name
    std::unique_ptr<Gone> gone_;
};

}   // namespace platform
