// The tree of storages and streams, as it stands in memory while a compound file is open.
//
// A storage owns its members. Whoever has opened an element holds it as well, so it outlives being
// destroyed: it is then marked, and every further use of it is refused.

#pragma once

#include <string>
#include <string_view>

#include "platform/com.h"
#include "platform/compound/content.h"

namespace compound {

struct Element {
    bool isStorage = false;
    bool isOpen = false;   // an element is open once at a time
    bool isRemoved = false;
    uint8_t depth = 0;   // how many storages it lies in
    std::u16string name;
    Content content;                                 // of a stream
    std::vector<std::shared_ptr<Element>> members;   // of a storage, ordered by nameBefore

    // Kept as other programs left them; the system itself uses only the class id.
    GUID classId = {};
    uint32_t state = 0;
    uint64_t created = 0;
    uint64_t modified = 0;

    using MemberAt = std::vector<std::shared_ptr<Element>>::iterator;
    MemberAt find(std::u16string_view name);     // members.end() when there is none
    void add(std::shared_ptr<Element> member);   // at its place in the order
    void remove(MemberAt member);
    void rename(MemberAt member, std::u16string name);
    std::shared_ptr<Element> copyAt(uint8_t depth) const;   // with its members; null when these would lie too deep
};

// The order of the directory: shorter names first, then by letters without regard to case.
bool nameBefore(std::u16string_view a, std::u16string_view b);

}   // namespace compound
