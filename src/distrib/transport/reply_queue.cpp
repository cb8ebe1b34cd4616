// Those who wait for replies stand in a row, the innermost call last. Its reply comes first, whenever the others' arrive.

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <new>
#include <vector>

#include "distrib/transport/connection.h"
#include "platform/counted.h"

namespace {

class ReplyQueue final : public platform::CountedObject<ReplyQueue, SMI_REPLY_QUEUE> {
public:
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    HRESULT RegisterWaiter(uint32_t sequenceNumber) override {
        return withinMemory([&] {
            std::lock_guard locked(lock_);
            waiters_.push_back({sequenceNumber, false, {}});
            return S_OK;
        });
    }

    HRESULT PostReply(uint32_t sequenceNumber, int32_t more, SMIMSG* message) override {
        return withinMemory([&] {
            std::lock_guard locked(lock_);
            const auto waiter = std::find_if(waiters_.rbegin(), waiters_.rend(),
                                             [&](const Waiter& one) { return one.sequenceNumber == sequenceNumber; });
            if (waiter == waiters_.rend()) return HRESULT{smi_no_waiter};
            if (message)
                waiter->replies.push_back({platform::Counted(message), more != 0});
            else if (waiter->replies.empty())
                waiter->isEnded = true;
            else
                waiter->replies.back().more = false;
            changed_.notify_all();
            return S_OK;
        });
    }

    HRESULT WaitReply(uint32_t sequenceNumber, SMIMSG** out) override {
        *out = nullptr;
        std::unique_lock locked(lock_);
        for (;;) {
            const auto isWanted = [&](const Waiter& one) { return one.sequenceNumber == sequenceNumber; };
            if (std::none_of(waiters_.begin(), waiters_.end(), isWanted)) return E_FAIL;
            Waiter& innermost = waiters_.back();
            if (isWanted(innermost) && (innermost.isEnded || !innermost.replies.empty())) break;
            changed_.wait(locked);
        }
        Waiter& waiter = waiters_.back();
        bool isLast = true;
        if (!waiter.replies.empty()) {
            *out = waiter.replies.front().message.detach();
            isLast = !waiter.replies.front().more;
            waiter.replies.erase(waiter.replies.begin());
        }
        if (isLast) {
            waiters_.pop_back();
            changed_.notify_all();   // the next one may have its reply already
        }
        return *out ? S_OK : E_FAIL;
    }

private:
    struct Reply {
        platform::Counted<SMIMSG> message;
        bool more;
    };
    struct Waiter {
        uint32_t sequenceNumber;
        bool isEnded;
        std::vector<Reply> replies;
    };

    std::mutex lock_;
    std::condition_variable changed_;
    std::vector<Waiter> waiters_;
};

}   // namespace

SMI_REPLY_QUEUE* makeReplyQueue() {
    return new (std::nothrow) ReplyQueue;
}
