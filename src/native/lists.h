// Lists of objects with a cursor, of which the native interface has several kinds.

#pragma once

#include <algorithm>
#include <vector>

#include "native/object.h"

namespace native {

// The operations of every kind, in the order that they all have.
template <class Interface, class Item>
class List final : public Object<List<Interface, Item>, Interface> {
public:
    static constexpr bool is_shared = true;

    int32_t QueryInterface(const KZIID& id, void** out) override {
        if constexpr (requires { Interface::common_id; })
            if (id == Interface::common_id) return this->give(static_cast<Interface*>(this), out);
        return Object<List, Interface>::QueryInterface(id, out);
    }

    int32_t Add(Item* item) override {
        if (!item) return KZRESULT_FAIL;
        return attempt([&] {
            items_.emplace_back(item);
            cursor_ = items_.size() - 1;
            return 0;
        });
    }
    int32_t Remove(Item* item) override {
        const auto found =
            std::find_if(items_.begin(), items_.end(), [&](const Counted<Item>& one) { return one.get() == item; });
        if (found == items_.end()) return KZRESULT_FAIL;
        const auto index = static_cast<size_t>(found - items_.begin());
        const Counted<Item> removed = std::move(*found);   // may end, and then this list is whole again
        items_.erase(found);
        // From a removed item the cursor goes to the next one, and from the last to the first.
        if (cursor_ != none && index < cursor_) --cursor_;
        if (cursor_ != none && cursor_ >= items_.size()) cursor_ = items_.empty() ? none : 0;
        return 0;
    }
    int32_t GetCount(int32_t* out) override { return answer(items_.size(), out); }
    int32_t First(Item** out) override { return moveTo(0, out); }
    int32_t Next(Item** out) override { return moveTo(cursor_ == none ? none : cursor_ + 1, out); }
    int32_t Last(Item** out) override { return moveTo(items_.size() - 1, out); }
    int32_t Prev(Item** out) override { return moveTo(cursor_ == none ? none : cursor_ - 1, out); }

private:
    static constexpr size_t none = SIZE_MAX;

    int32_t moveTo(size_t index, Item** out) {
        if (!out) return KZRESULT_FAIL;
        cursor_ = index < items_.size() ? index : none;
        return handOut(cursor_ == none ? nullptr : items_[cursor_].get(), out);
    }

    std::vector<Counted<Item>> items_;
    size_t cursor_ = none;
};

}   // namespace native
