/*
 * Runs posted items on threads that come and go with the load. `Post` queues an item and raises
 * the semaphore; a worker in `work` wakes, takes the oldest and runs it. `idle_` is lowered when
 * an item is accepted, not when it starts, and raised after its run, which keeps the queue no
 * longer than the threads free for it. Queue, workers and `idle_` are shared under `lock_`.
 */
#include "distrib/transport/worker_pool.h"

#include <algorithm>

#include "platform/thread.h"
#include "platform/wait.h"
#include "platform/within_memory.h"

DKZ_WORKER_POOL::DKZ_WORKER_POOL(int32_t minimum, int32_t maximum, uint32_t idleTime)
    : minimum_(minimum),
      maximum_(maximum),
      idleTime_(idleTime),
      shutdown_(CreateEventA(1, 0)),
      work_(CreateSemaphoreA(0, maximum)) {
    Locked locked(lock_);
    for (int32_t count = 0; count < minimum && addWorker(); ++count)
        ;
}

DKZ_WORKER_POOL::~DKZ_WORKER_POOL() {
    std::vector<Worker> workers;
    {
        Locked locked(lock_);
        // With the list empty, `retire` can't close a handle that is waited for below.
        workers.swap(workers_);
        SetEvent(shutdown_);
    }
    for (const Worker& worker : workers) {
        WaitForSingleObject(worker.thread, INFINITE);
        CloseHandle(worker.thread);
    }
    CloseHandle(work_);
    CloseHandle(shutdown_);
}

bool DKZ_WORKER_POOL::addWorker() {
    return withinMemory(false, [&] {
        // The entry comes first, so that `beginThread` can write the id into it.
        workers_.push_back({});
        Worker& worker = workers_.back();
        worker.thread = platform::beginThread(runWorker, this, &worker.id);
        if (worker.thread)
            ++idle_;
        else
            workers_.pop_back();
        return worker.thread != 0;
    });
}

int32_t DKZ_WORKER_POOL::Post(DKZ_WORK_ITEM* item) {
    Locked locked(lock_);
    if (idle_ == 0 && (workers_.size() >= static_cast<size_t>(maximum_) || !addWorker())) return 0;
    return withinMemory(0, [&] {
        // Queued before anything is counted: if memory fails here, `idle_` is still right.
        items_.push_back(item);
        --idle_;
        ReleaseSemaphore(work_, 1, nullptr);
        return 1;
    });
}

uint32_t DKZ_WORKER_POOL::runWorker(void* pool) {
    static_cast<DKZ_WORKER_POOL*>(pool)->work();
    return 0;
}

void DKZ_WORKER_POOL::work() {
    // When both are signalled the lower index is reported, so shutdown goes before waiting items.
    const HANDLE awaited[] = {shutdown_, work_};
    for (;;) {
        const uint32_t reason = WaitForMultipleObjects(2, awaited, idleTime_);
        if (reason == WAIT_OBJECT_0) return;
        if (reason != WAIT_OBJECT_0 + 1) {
            if (retire()) return;
            continue;
        }
        DKZ_WORK_ITEM* item;
        {
            Locked locked(lock_);
            item = items_.front();
            items_.pop_front();
        }
        // Run without the lock, so that others can post meanwhile.
        item->Run();
        Locked locked(lock_);
        ++idle_;
    }
}

// Only one that no accepted item counts on may go.
bool DKZ_WORKER_POOL::retire() {
    Locked locked(lock_);
    // An item may be accepted just as the wait times out; `idle_` is then 0 and the thread stays
    // for it.
    if (idle_ == 0 || workers_.size() <= static_cast<size_t>(minimum_)) return false;
    const auto own = std::ranges::find(workers_, GetCurrentThreadId(), &Worker::id);
    if (own == workers_.end()) return false;   // the pool is ending, and waits for this thread
    CloseHandle(own->thread);
    workers_.erase(own);
    --idle_;
    return true;
}
