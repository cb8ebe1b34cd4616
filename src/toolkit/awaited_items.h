// A script empties a list and fills it anew, mostly with the same. When nobody has called it, as with one of a timer, people go on where they were:
// what they have chosen there is chosen again as soon as it is back, and the list is scrolled as before. A script that somebody has called himself
// empties the list for good.
//
// An item is known by its name, with all that is seen of it, and of several that have the same one by its place among them.

#pragma once

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "toolkit/drawing.h"
#include "toolkit/message.h"

namespace platform {

class AwaitedItems {
public:
    // Before `all` items go. A state of 0 is that of one with which nobody has done anything.
    template <class Items, class NameOf, class StateOf>
    void keep(const Items& all, NameOf nameOf, StateOf stateOf, POINT scrolled) {
        if (all.empty() && isUnprompted()) return;   // emptied twice
        forget();
        if (!isUnprompted()) return;
        scrolled_ = scrolled;
        for (const auto& each : all)
            if (stateOf(each)) states_[std::string(nameOf(each))];
        if (states_.empty()) return;
        for (const auto& each : all)
            if (const auto found = states_.find(nameOf(each)); found != states_.end())
                found->second.push_back(stateOf(each));
    }
    bool areThere() const { return !states_.empty() && isUnprompted(); }
    uint32_t take(std::string_view name) {   // the state of an item that has come
        const auto found = areThere() ? states_.find(name) : states_.end();
        if (found == states_.end()) return 0;
        const uint32_t state = found->second.front();
        found->second.pop_front();
        if (found->second.empty()) states_.erase(found);
        return state;
    }
    POINT takeScrolled() { return std::exchange(scrolled_, {}); }   // once the list is seen again
    void forget() { *this = {}; }                                   // something else has been chosen

private:
    std::map<std::string, std::deque<uint32_t>, std::less<>> states_;
    POINT scrolled_;
};

}   // namespace platform
