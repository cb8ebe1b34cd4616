// Handles number the slots of one array, which takes memory only as far as it is used: nothing here
// allocates, and closing cannot fail. The slots are dealt out in turn to several groups, each with a lock
// and a chain of free slots of its own, so threads that use different handles seldom meet.

#include "platform/handle_table.h"

#include "platform/lock.h"
#include "platform/memory.h"
#include "platform/wait.h"

using namespace platform;

namespace {

constexpr HANDLE first_handle = 3;
constexpr uint32_t slot_count = 1 << 20, group_count = 16;

struct Slot {
    Object* object;   // null where the number is free
    HANDLE nextFree;
};

struct alignas(64) Group {   // a cache line each
    CRITICAL_SECTION lock;   // guards its slots too; never held while an object is destroyed
    uint32_t taken;          // how many of its slots have ever been in use
    HANDLE firstFree;        // the chain of those that were closed; 0 ends it
};

constinit Slot firstSlots[256];   // most programs need no more: they share pages with other variables
LARGE_TABLE constinit Slot slots[slot_count];
constinit Group groups[group_count];

bool isHandle(HANDLE handle) {
    return handle >= first_handle && handle < first_handle + static_cast<HANDLE>(slot_count);
}

Slot& slotOf(HANDLE handle) {
    const auto index = static_cast<uint32_t>(handle - first_handle);
    return index < std::size(firstSlots) ? firstSlots[index] : slots[index];
}

Group& groupOf(HANDLE handle) {
    return groups[(handle - first_handle) % group_count];
}

HANDLE takeNumber(uint32_t index) {   // under the lock of that group; 0 when all of its slots are in use
    Group& group = groups[index];
    if (group.firstFree) return std::exchange(group.firstFree, slotOf(group.firstFree).nextFree);
    if (group.taken == slot_count / group_count) return 0;
    return first_handle + static_cast<HANDLE>(group.taken++ * group_count + index);
}

}   // namespace

HANDLE handle_table::insert(Object* object) {
    static std::atomic<uint32_t> turn;
    if (!object) return refuse(ERROR_NOT_ENOUGH_MEMORY);
    for (uint32_t attempt = 0; attempt < group_count; ++attempt) {
        uint32_t index = turn++ % group_count;
        Locked guard(groups[index].lock);
        HANDLE handle = takeNumber(index);
        if (!handle) continue;
        slotOf(handle).object = object;
        return handle;
    }
    object->release();
    return refuse(ERROR_TOO_MANY_OPEN_FILES);
}

Held<Object> handle_table::find(HANDLE handle) {
    if (!isHandle(handle)) return {};
    Locked guard(groupOf(handle).lock);
    Object* object = slotOf(handle).object;
    if (object) object->retain();
    return Held<Object>(object);
}

bool handle_table::close(HANDLE handle) {
    if (!isHandle(handle)) return false;
    Held<Object> object;   // released after the lock
    Group& group = groupOf(handle);
    Locked guard(group.lock);
    Slot& slot = slotOf(handle);
    if (!slot.object) return false;
    object = Held<Object>(std::exchange(slot.object, nullptr));
    slot.nextFree = std::exchange(group.firstFree, handle);
    return true;
}

int32_t CloseHandle(HANDLE handle) {
    if (handle_table::close(handle)) return 1;
    return refuse(ERROR_INVALID_HANDLE);
}
