/*
 * Hands the state, line and places of items that have gone to those that come under the same name.
 * `miss` files them by the name's hash; `take` finds the match and writes its number into the
 * places. Once `take` has run, the next `miss` starts afresh.
 */
#include "toolkit/refill.h"

#include <utility>

#include "platform/within_memory.h"
#include "toolkit/held_keys.h"
#include "toolkit/message.h"

namespace platform {

bool Refill::isOn() const {
    return isOn_ && after_ == lastInput();
}

void Refill::miss(const std::function<void(const Note& note)>& tell) {
    if (!isUnprompted()) return forget();
    if (!isOn() || hasBegun_) forget();
    isOn_ = true;
    after_ = lastInput();
    withinMemory(false, [&] {
        if (!gone_) gone_ = std::make_unique<Gone>();
        tell([&](std::string_view text, Item item) {
            const size_t name = std::hash<std::string_view>()(text);
            const int32_t above = gone_->count[name + item.key]++;
            if (item.key) ++gone_->count[name];
            if (item.state || item.line >= 0 || !item.places.empty())
                missed_.emplace(name, Missed{above, std::move(item)});
        });
        return true;
    });
}

std::optional<Refill::Item> Refill::take(std::string_view text, int32_t number, size_t key) {
    hasBegun_ = true;
    const size_t name = std::hash<std::string_view>()(text);
    const auto [from, to] = missed_.equal_range(name);
    auto found = to;
    // Each arrival counts down all that share its name and key: of three with 0, 1 and 2 above,
    // the first is found and the others keep 0 and 1.
    for (auto each = from; each != to; ++each)
        if (each->second.item.key == key && each->second.above-- == 0) found = each;
    const bool isSure = found != to;
    if (!isSure && from != to && gone_->count[name] == 1 && from->second.item.taker < 0) found = from;
    if (found == to) return std::nullopt;
    Item item = found->second.item;
    found->second.item.taker = number;
    // A match by name alone stays filed, so that one with the right key can still claim it.
    if (isSure) missed_.erase(found);
    for (int32_t* place : item.places) *place = number;
    if (item.line >= 0 && (seen < 0 || item.taker >= 0)) {
        seen = number;
        line = item.line;
    }
    return item;
}

}   // namespace platform
