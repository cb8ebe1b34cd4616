#include "toolkit/messages/dispatching.h"

#include <atomic>
#include <map>
#include <string>
#include <utility>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/windows/window_record.h"

namespace {

thread_local const MSG* dispatched = nullptr;
thread_local platform::Cause current_cause = platform::Cause::person;

struct PostedTexts {
    CRITICAL_SECTION lock;
    std::map<intptr_t, std::string> byAddress;
    std::atomic<size_t> count{0};
};

}   // namespace

platform::Unprompted::Unprompted(Cause cause) : outer_(std::exchange(current_cause, cause)) {}

platform::Unprompted::~Unprompted() {
    current_cause = outer_;
}

platform::Cause platform::cause() {
    return current_cause;
}

bool platform::isUnprompted() {
    return current_cause == Cause::outside;
}

platform::Dispatching::Dispatching(const MSG& message)
    : isUnprompted_(message.message == WM_TIMER), outer_(std::exchange(dispatched, &message)), value_(message.value) {}

platform::Dispatching::~Dispatching() {
    dispatched = outer_;
    PostedTexts& texts = lasting<PostedTexts>();
    if (!texts.count.load(std::memory_order_relaxed)) return;
    const Locked lock(texts.lock);
    texts.byAddress.erase(value_);
    texts.count = texts.byAddress.size();
}

const MSG* platform::dispatchedMessage() {
    return dispatched;
}

bool platform::isPostedText(intptr_t value) {
    PostedTexts& texts = lasting<PostedTexts>();
    if (!texts.count.load(std::memory_order_relaxed)) return false;
    const Locked lock(texts.lock);
    return texts.byAddress.contains(value);
}

bool platform::postText(HWND window, uint32_t message, uintptr_t word, std::string_view text) {
    if (window == HWND_BROADCAST)   // a copy for each
        return windows::eachTopWindow([&](HWND each) { postText(each, message, word, text); });
    return withinMemory(false, [&] {
        PostedTexts& texts = lasting<PostedTexts>();
        std::string copy(text);
        copy.reserve(32);   // so that the characters lie outside of the record, which moves
        const auto address = reinterpret_cast<intptr_t>(copy.data());
        const Locked lock(texts.lock);
        texts.byAddress.emplace(address, std::move(copy));
        const bool isPosted = PostMessageA(window, message, word, address) != 0;
        if (!isPosted) texts.byAddress.erase(address);
        texts.count = texts.byAddress.size();
        return isPosted;
    });
}
