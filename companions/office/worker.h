// The thread that speaks to an office, while the script's thread waits and keeps its windows alive.
//
// Only this thread waits for the office. When the script's time-out has passed, the connection is cut from the script's thread: that ends
// the call here, so what the job refers to may lie on the caller's stack.

#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "velmorandine/automation.h"

namespace office {

class Worker {
public:
    Worker() : thread_([this] { work(); }) {}
    ~Worker();
    Worker& operator=(Worker&&) = delete;

    // Returns when the job has ended. It throws nothing. `cut` makes it end early, and the result tells why.
    HRESULT run(const std::function<void()>& job, const std::function<void()>& cut);

private:
    struct Task {
        const std::function<void()>* job;   // null: the thread ends
        int done;                           // has input then
    };
    void add(Task task);
    void work();

    std::mutex lock_;
    std::condition_variable added_;
    std::deque<Task> tasks_;
    std::thread thread_;   // the last member, since it uses the others
};

}   // namespace office
