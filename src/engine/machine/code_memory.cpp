#include "engine/machine/code_memory.h"

#include <array>
#include <bit>
#include <cstring>

#include "platform/code_space.h"
#include "platform/lock.h"
#include "platform/near.h"
#include "platform/thread.h"

namespace {

constexpr uint32_t space_size = 64 << 20, smallest_bits = 8, largest_bits = 20;

platform::CodeSpace reserveLargeSpace() {
    return platform::reserveCodeSpace(space_size);
}

// A piece has a power of two of bytes. Free ones are chained by their first word, an offset in the space.
class CodeMemory {
public:
    constexpr explicit CodeMemory(platform::CodeSpace (*reserve)()) : reserve_(reserve) {}

    uint32_t keep(const std::vector<uint8_t>& code) {
        const uint32_t kind = kindOf(static_cast<uint32_t>(code.size()));
        Locked locked(lock_);
        if (!space_.size && !isRefused_) {
            space_ = reserve_();
            isRefused_ = !space_.size;
            used_ = 1 << smallest_bits;   // 0 stands for none
        }
        if (isRefused_ || kind > largest_bits) return 0;
        uint32_t offset = free_[kind];
        if (offset) {
            memcpy(&free_[kind], space_.run + offset, sizeof offset);
        } else {
            if (used_ + (1u << kind) > space_.size) return 0;
            offset = used_;
            used_ += 1u << kind;
        }
        return space_.write(offset, code.data(), code.size()) ? nearAddress(space_.run) + offset : 0;
    }

    void drop(uint32_t address, uint32_t size) {
        const uint32_t offset = address - nearAddress(space_.run), kind = kindOf(size);
        Locked locked(lock_);
        if (!isRefused_ && space_.write(offset, &free_[kind], sizeof offset)) free_[kind] = offset;
    }

    bool has(uint32_t address) const { return address - nearAddress(space_.run) < space_.size; }

    void beforeFork() {
        EnterCriticalSection(&lock_);
        if (space_.size) copyForChild_ = space_.copy(used_);
    }
    void inParent() {
        platform::CodeSpace::drop(copyForChild_);
        LeaveCriticalSection(&lock_);
    }
    void inChild() {
        isRefused_ = isRefused_ || (space_.size && !space_.changeTo(copyForChild_));
        LeaveCriticalSection(&lock_);
    }

private:
    static uint32_t kindOf(uint32_t size) {
        return std::max(static_cast<uint32_t>(std::bit_width(size - 1)), smallest_bits);
    }

    platform::CodeSpace (*reserve_)();
    CRITICAL_SECTION lock_{};
    platform::CodeSpace space_{};
    bool isRefused_ = false;
    uint32_t used_ = 0;
    std::array<uint32_t, largest_bits + 1> free_{};
    int copyForChild_ = -1;
};
// Most programs need no more than the first one has.
constinit CodeMemory first(platform::firstCodeSpace), others(reserveLargeSpace);

template <void (CodeMemory::*act)()>
void withBoth() {
    (first.*act)();
    (others.*act)();
}

struct ReadyForForks {
    ReadyForForks() {
        platform::aroundFork(withBoth<&CodeMemory::beforeFork>, withBoth<&CodeMemory::inParent>,
                             withBoth<&CodeMemory::inChild>);
    }
};

}   // namespace

uint32_t machine::keepCode(const std::vector<uint8_t>& code) {
    static const ReadyForForks ready;
    const uint32_t address = first.keep(code);
    return address ? address : others.keep(code);
}

void machine::dropCode(uint32_t address, uint32_t size) {
    (first.has(address) ? first : others).drop(address, size);
}
