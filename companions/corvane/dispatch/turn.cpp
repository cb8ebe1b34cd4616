#include "turn.h"

#include <mutex>

namespace server {

namespace {
std::mutex guard;   // of all turns, since a circle has several
}

thread_local Turn::Thread Turn::current;

bool Turn::begin() {
    std::unique_lock lock(guard);
    if (owner_ != &current) {
        for (const Turn* turn = this; turn && turn->owner_; turn = turn->owner_->waitsFor)
            if (turn->owner_ == &current) return false;
        current.waitsFor = this;
        ended_.wait(lock, [this] { return !owner_; });
        current.waitsFor = nullptr;
        owner_ = &current;
    }
    ++depth_;
    return true;
}

void Turn::end() {
    std::lock_guard lock(guard);
    if (--depth_) return;
    owner_ = nullptr;
    ended_.notify_one();
}

}   // namespace server
