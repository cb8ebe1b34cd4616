// Recursive locks that cost twelve bytes, and interlocked counts.
//
// The heap alone has hundreds of locks, so one is three words and needs no preparation: a lock of
// zeros is free, also before any constructor has run. Taking a free lock is one atomic instruction;
// a thread sleeps in the kernel only while another one holds the lock.

#pragma once

#include <atomic>
#include <cstdint>

struct CRITICAL_SECTION {
    std::atomic<uint32_t> state{0};   // 0 free, 1 held, 2 held and someone may be sleeping
    std::atomic<uint32_t> owner{0};   // the holder's thread id
    uint32_t depth = 0;               // how often the holder has entered; only the holder touches it
};
static_assert(sizeof(CRITICAL_SECTION) == 12);

void InitializeCriticalSection(CRITICAL_SECTION* lock);
void DeleteCriticalSection(CRITICAL_SECTION* lock);
void EnterCriticalSection(CRITICAL_SECTION* lock);
int32_t TryEnterCriticalSection(CRITICAL_SECTION* lock);   // 1 when the lock is held now, else 0
void LeaveCriticalSection(CRITICAL_SECTION* lock);

// Holds a lock for the length of a block. Tries a few times before it sleeps, as the system's own
// short critical regions want it.
class Locked {
public:
    explicit Locked(CRITICAL_SECTION& lock) : lock_(lock) {
        for (int attempt = 0; attempt < 10; ++attempt)
            if (TryEnterCriticalSection(&lock_)) return;
        EnterCriticalSection(&lock_);
    }
    ~Locked() { LeaveCriticalSection(&lock_); }
    Locked& operator=(Locked&&) = delete;

private:
    CRITICAL_SECTION& lock_;
};

// Both return the new value.
inline int32_t InterlockedIncrement(int32_t* count) {
    return __atomic_add_fetch(count, 1, __ATOMIC_SEQ_CST);
}
inline int32_t InterlockedDecrement(int32_t* count) {
    return __atomic_sub_fetch(count, 1, __ATOMIC_SEQ_CST);
}
