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
        std::unordered_map<size_t, int32_t> soFar;
        tell([&](std::string_view name, Item item) {
            const size_t key = std::hash<std::string_view>()(name);
            const int32_t above = soFar[key]++;
            states_ |= item.state;
            if (item.state || item.line >= 0 || !item.places.empty())
                missed_.emplace(key, Missed{above, std::move(item)});
        });
        return true;
    });
}

std::optional<Refill::Item> Refill::take(std::string_view name, int32_t number) {
    hasBegun_ = true;
    const auto [from, to] = missed_.equal_range(std::hash<std::string_view>()(name));
    auto found = to;
    for (auto each = from; each != to; ++each)
        if (each->second.above-- == 0) found = each;
    if (found == to) return std::nullopt;
    Item item = std::move(found->second.item);
    missed_.erase(found);
    for (int32_t* place : item.places) *place = number;
    if (seen < 0 && item.line >= 0) {
        seen = number;
        line = item.line;
    }
    return item;
}

}   // namespace platform
