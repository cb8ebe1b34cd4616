// Threads that carry out work items.
//
// There are always `minimum` of them, and more when all are busy, up to `maximum`; those end again when they have been idle for a
// while. An item is accepted only when a thread is free for it, so none waits behind another one that may take long.

#pragma once

#include <deque>
#include <vector>

#include "platform/lock.h"
#include "platform/types.h"

struct DKZ_WORK_ITEM {
    virtual void Run() = 0;   // once for each time that it is posted

protected:
    ~DKZ_WORK_ITEM() = default;
};

class DKZ_WORKER_POOL {
public:
    DKZ_WORKER_POOL(int32_t minimum, int32_t maximum, uint32_t idleTime /* in ms */);
    ~DKZ_WORKER_POOL();   // waits for the items that run; those that wait are dropped
    DKZ_WORKER_POOL& operator=(DKZ_WORKER_POOL&&) = delete;

    int32_t Post(DKZ_WORK_ITEM* item);   // the caller's; 0 when all threads are busy: it may be posted again later

private:
    static uint32_t runWorker(void* pool);
    bool addWorker();   // with the lock held
    void work();
    bool retire();

    const int32_t minimum_, maximum_;
    const uint32_t idleTime_;
    const HANDLE shutdown_, work_;   // an event, and a semaphore with one count for each waiting item
    CRITICAL_SECTION lock_;
    std::deque<DKZ_WORK_ITEM*> items_;
    struct Worker {
        uint32_t id;
        HANDLE thread;
    };
    std::vector<Worker> workers_;
    size_t idle_ = 0;   // those that no item has been accepted for
};
