#include "worker.h"

#include <sys/eventfd.h>
#include <unistd.h>

using namespace office;

Worker::~Worker() {
    add({nullptr, -1});
    thread_.join();
}

void Worker::add(Task task) {
    const std::lock_guard locked(lock_);
    tasks_.push_back(task);
    added_.notify_one();
}

void Worker::work() {
    while (true) {
        std::unique_lock locked(lock_);
        added_.wait(locked, [this] { return !tasks_.empty(); });
        const Task task = tasks_.front();
        tasks_.pop_front();
        locked.unlock();
        if (!task.job) return;
        (*task.job)();
        eventfd_write(task.done, 1);
    }
}

HRESULT Worker::run(const std::function<void()>& job, const std::function<void()>& cut) {
    const int done = eventfd(0, EFD_CLOEXEC);
    if (done < 0) return E_OUTOFMEMORY;
    add({&job, done});
    const HRESULT result = CoWaitForReply(done);
    if (result < 0) cut();
    eventfd_t count;
    eventfd_read(done, &count);
    close(done);
    return result;
}
