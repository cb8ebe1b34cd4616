// Whose turn it is with an instance: one call at a time, and within it those that come back on the same thread.
//
// Two components that call each other for two clients would wait forever. So who would close such a circle isn't let in.

#pragma once

#include <condition_variable>
#include <cstdint>

namespace server {

class Turn {
public:
    bool begin();   // waits; false when that would never end
    void end();
    bool isOutermost() const { return depth_ == 1; }   // for who has it

private:
    struct Thread {
        const Turn* waitsFor = nullptr;
    };
    static thread_local Thread current;

    Thread* owner_ = nullptr;
    uint32_t depth_ = 0;
    std::condition_variable ended_;
};

}   // namespace server
