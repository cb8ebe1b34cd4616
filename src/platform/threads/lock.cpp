// The lock is the usual futex with three states: free, held, and held with waiters. A thread that finds it held
// sets the third state and sleeps; a thread that releases a lock in that state wakes one sleeper.

#include "platform/lock.h"

#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "platform/thread.h"

namespace {

constexpr uint32_t free_lock = 0, held = 1, contended = 2;

void sleepWhile(std::atomic<uint32_t>& word, uint32_t value) {
    syscall(SYS_futex, &word, FUTEX_WAIT_PRIVATE, value, nullptr, nullptr, 0);
}

void wakeOne(std::atomic<uint32_t>& word) {
    syscall(SYS_futex, &word, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

bool enterAgain(CRITICAL_SECTION* lock, uint32_t self) {
    if (lock->owner.load(std::memory_order_relaxed) != self) return false;
    ++lock->depth;
    return true;
}

void taken(CRITICAL_SECTION* lock, uint32_t self) {
    lock->owner.store(self, std::memory_order_relaxed);
    lock->depth = 1;
}

}   // namespace

void InitializeCriticalSection(CRITICAL_SECTION* lock) {
    lock->state.store(free_lock, std::memory_order_relaxed);
    lock->owner.store(0, std::memory_order_relaxed);
    lock->depth = 0;
}

void DeleteCriticalSection(CRITICAL_SECTION*) {}

int32_t TryEnterCriticalSection(CRITICAL_SECTION* lock) {
    uint32_t self = GetCurrentThreadId();
    uint32_t expected = free_lock;
    if (lock->state.compare_exchange_strong(expected, held, std::memory_order_acquire)) {
        taken(lock, self);
        return 1;
    }
    return enterAgain(lock, self);
}

void EnterCriticalSection(CRITICAL_SECTION* lock) {
    if (TryEnterCriticalSection(lock)) return;
    while (lock->state.exchange(contended, std::memory_order_acquire) != free_lock) sleepWhile(lock->state, contended);
    taken(lock, GetCurrentThreadId());
}

void LeaveCriticalSection(CRITICAL_SECTION* lock) {
    if (--lock->depth != 0) return;
    lock->owner.store(0, std::memory_order_relaxed);
    if (lock->state.exchange(free_lock, std::memory_order_release) == contended) wakeOne(lock->state);
}
