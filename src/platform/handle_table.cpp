// Handles are indexes into one vector; numbers that were closed wait in another to be used again.

#include "platform/handle_table.h"

#include <vector>

#include "platform/lock.h"
#include "platform/wait.h"

namespace {

constexpr HANDLE first_handle = 3;

struct Table {
    std::vector<Object*> objects;   // null where the number is free
    std::vector<HANDLE>  free;
};

CRITICAL_SECTION table_lock;   // guards the table, never held while an object is destroyed

// Never destroyed: threads may still use handles while the process ends.
Table& table() {
    static Table& only = *new Table;
    return only;
}

Object** slotOf(HANDLE handle) {
    auto index = static_cast<size_t>(handle - first_handle);
    if (handle < first_handle || index >= table().objects.size()) return nullptr;
    return &table().objects[index];
}

}  // namespace

HANDLE handle_table::insert(Object* object) {
    Locked guard(table_lock);
    if (table().free.empty()) {
        table().objects.push_back(object);
        return static_cast<HANDLE>(table().objects.size()) - 1 + first_handle;
    }
    HANDLE handle = table().free.back();
    table().free.pop_back();
    *slotOf(handle) = object;
    return handle;
}

Held<Object> handle_table::find(HANDLE handle) {
    Locked guard(table_lock);
    Object** slot = slotOf(handle);
    if (!slot || !*slot) return {};
    (*slot)->retain();
    return Held<Object>(*slot);
}

bool handle_table::close(HANDLE handle) {
    Held<Object> object;   // released after the lock
    Locked guard(table_lock);
    Object** slot = slotOf(handle);
    if (!slot || !*slot) return false;
    object = Held<Object>(std::exchange(*slot, nullptr));
    table().free.push_back(handle);
    return true;
}

int32_t CloseHandle(HANDLE handle) {
    if (handle_table::close(handle)) return 1;
    SetLastError(ERROR_INVALID_HANDLE);
    return 0;
}
