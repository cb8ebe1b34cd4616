// A thread's queue holds what others sent to its windows, what was posted, and its timers.
//
// Sent messages come first: their senders wait. Posted ones follow in order, then the wish to quit, then
// due timers, which are never stored as messages: a tick exists only at the moment it is taken, and so
// a late timer fires once. The lock of waitable.h guards all queues; procedures run outside it.
//
// A thread waits for one thing at a time, so the queue itself is what it waits for, and `interest` says
// what ends that wait.

#include "platform/message_queue.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <vector>

#include "platform/clock.h"
#include "platform/thread.h"
#include "platform/thread_end.h"
#include "platform/wait.h"

namespace {

constexpr uint32_t shortest_interval = 10;   // milliseconds; a timer of 0 must not keep its thread from sleeping

class MessageQueue;

// Kept by its sender and by the queue, because either may be gone before the other is done with it.
struct SentMessage final : Object {
    SentMessage(Held<MessageQueue> sender, const MSG& message) : sender(std::move(sender)), message(message) {}

    const Held<MessageQueue> sender;
    const MSG message;
    int32_t   result = 0;
    bool      answered = false;
};

struct Timer {
    HWND      window;
    uint32_t  id;
    uint32_t  interval = 0;
    uint64_t  due = 0;
    TIMERPROC procedure = nullptr;
};

struct Filter {
    HWND     window = 0;
    uint32_t first = 0, last = 0;

    bool admits(HWND target, uint32_t message) const {
        bool anyNumber = first == 0 && last == 0;
        return (window == 0 || window == target) && (anyNumber || (first <= message && message <= last));
    }
};

struct Interest {
    Filter filter{};
    const SentMessage* answer = nullptr;   // when set, only its answer and messages sent meanwhile
};

class MessageQueue final : public Waitable {
public:
    bool isSignalledFor(uint32_t) override;
    uint64_t dueAt() override;

    // All under the lock.
    bool take(const Filter& filter, bool remove, MSG* out);
    Timer* findTimer(HWND window, uint32_t id);
    void forget(HWND window);

    std::deque<Held<SentMessage>> sent;
    std::deque<MSG> posted;
    std::vector<Timer> timers;
    bool     quitting = false;
    int32_t  exitCode = 0;
    Interest interest;

private:
    std::deque<MSG>::iterator firstPosted(const Filter& filter);
    Timer* nextTimer(const Filter& filter);
};

std::deque<MSG>::iterator MessageQueue::firstPosted(const Filter& filter) {
    return std::ranges::find_if(posted, [&](const MSG& each) { return filter.admits(each.window, each.message); });
}

Timer* MessageQueue::nextTimer(const Filter& filter) {
    Timer* next = nullptr;
    for (Timer& timer : timers)
        if (filter.admits(timer.window, WM_TIMER) && (!next || timer.due < next->due)) next = &timer;
    return next;
}

Timer* MessageQueue::findTimer(HWND window, uint32_t id) {
    for (Timer& timer : timers)
        if (timer.window == window && timer.id == id) return &timer;
    return nullptr;
}

uint64_t MessageQueue::dueAt() {
    Timer* next = interest.answer ? nullptr : nextTimer(interest.filter);
    return next ? next->due : never;
}

bool MessageQueue::isSignalledFor(uint32_t) {
    if (!sent.empty()) return true;
    if (interest.answer) return interest.answer->answered;
    if (quitting || firstPosted(interest.filter) != posted.end()) return true;
    Timer* next = nextTimer(interest.filter);
    return next && next->due <= GetTickCount64();
}

bool MessageQueue::take(const Filter& filter, bool remove, MSG* out) {
    if (auto first = firstPosted(filter); first != posted.end()) {
        *out = *first;
        if (remove) posted.erase(first);
        return true;
    }
    if (quitting) {
        *out = {0, WM_QUIT, static_cast<uint32_t>(exitCode), 0, GetTickCount()};
        if (remove) quitting = false;
        return true;
    }
    Timer* timer = nextTimer(filter);
    if (!timer) return false;
    uint64_t now = GetTickCount64();
    if (timer->due > now) return false;
    *out = {timer->window, WM_TIMER, timer->id, reinterpret_cast<int32_t>(timer->procedure), GetTickCount()};
    if (!remove) return true;
    timer->due += timer->interval;
    if (timer->due <= now) timer->due = now + timer->interval;   // missed ticks are not made up for
    return true;
}

void MessageQueue::forget(HWND window) {
    std::erase_if(posted, [=](const MSG& each) { return each.window == window; });
    std::erase_if(timers, [=](const Timer& each) { return each.window == window; });
}

thread_local MessageQueue* own_queue;   // holds a reference

// By thread; each holds a reference. Never destroyed, since threads may outlive the end of `main`.
std::unordered_map<uint32_t, Held<MessageQueue>>& queues() {
    static auto& all = *new std::unordered_map<uint32_t, Held<MessageQueue>>;
    return all;
}

Held<MessageQueue> share(MessageQueue* queue) {
    queue->retain();
    return Held<MessageQueue>(queue);
}

MessageQueue& ownQueue() {
    if (own_queue) return *own_queue;
    own_queue = new MessageQueue;
    uint32_t thread = GetCurrentThreadId();
    WaitLock lock;
    queues()[thread] = share(own_queue);
    return *own_queue;
}

MessageQueue* queueOf(uint32_t thread) {   // under the lock
    auto found = queues().find(thread);
    return found == queues().end() ? nullptr : found->second.get();
}

void waitForOwnQueue(const Interest& interest) {
    MessageQueue& queue = ownQueue();
    queue.interest = interest;
    waitFor({}, false, INFINITE, &queue);
}

int32_t callWindow(const MSG& message) {
    auto procedure = reinterpret_cast<WNDPROC>(GetWindowLongA(message.window, GWL_WNDPROC));
    return procedure ? procedure(message.window, message.message, message.word, message.value) : 0;
}

// Answers a sent message when its procedure has returned, or was left by an exception.
struct Answer {
    ~Answer() {
        WaitLock lock;
        sent.result = result;
        sent.answered = true;
        lock.changed(*sent.sender);
    }
    SentMessage& sent;
    int32_t result = 0;
};

Held<SentMessage> nextSent(MessageQueue& queue) {
    WaitLock lock;
    if (queue.sent.empty()) return {};
    Held<SentMessage> first = std::move(queue.sent.front());
    queue.sent.pop_front();
    return first;
}

void serveSenders() {
    while (Held<SentMessage> sent = nextSent(ownQueue())) {
        Answer answer{*sent};
        answer.result = callWindow(sent->message);
    }
}

bool isAnswered(const SentMessage& sent) {
    WaitLock lock;
    return sent.answered;
}

int32_t sendToThread(uint32_t thread, const MSG& message) {
    Held<SentMessage> sent(new SentMessage(share(&ownQueue()), message));
    {
        WaitLock lock;
        MessageQueue* target = queueOf(thread);
        if (!target) return 0;
        sent->retain();
        target->sent.emplace_back(sent.get());
        lock.changed(*target);
    }
    do {
        waitForOwnQueue({.answer = sent.get()});
        serveSenders();
    } while (!isAnswered(*sent));
    return sent->result;
}

int32_t postTo(uint32_t thread, const MSG& message) {
    WaitLock lock;
    MessageQueue* queue = queueOf(thread);
    if (!queue) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    queue->posted.push_back(message);
    lock.changed(*queue);
    return 1;
}

// The procedure comes with the message, so only one that a timer of this thread has is called.
int32_t callTimer(const MSG& message) {
    TIMERPROC procedure;
    {
        WaitLock lock;
        Timer* timer = ownQueue().findTimer(message.window, message.word);
        if (!timer || reinterpret_cast<int32_t>(timer->procedure) != message.value) return 0;
        procedure = timer->procedure;
    }
    procedure(message.window, WM_TIMER, message.word, GetTickCount());
    return 0;
}

uint32_t newTimerId() {   // one for each timer without a window, in the whole process
    static uint32_t last;
    if (++last == 0) ++last;
    return last;
}

}  // namespace

Waitable& anyMessage() {
    MessageQueue& queue = ownQueue();
    queue.interest = {};
    return queue;
}

void forgetWindow(uint32_t thread, HWND window) {
    WaitLock lock;
    if (MessageQueue* queue = queueOf(thread)) queue->forget(window);
}

void closeQueue() {
    if (!own_queue) return;
    forgetWindows(GetCurrentThreadId());
    Held<MessageQueue> queue(std::exchange(own_queue, nullptr));
    WaitLock lock;
    queues().erase(GetCurrentThreadId());
    for (auto& sent : queue->sent) {
        sent->answered = true;
        lock.changed(*sent->sender);
    }
    queue->sent.clear();
}

int32_t PeekMessageA(MSG* message, HWND window, uint32_t first, uint32_t last, uint32_t remove) {
    serveSenders();
    WaitLock lock;
    return ownQueue().take({window, first, last}, remove & PM_REMOVE, message);
}

int32_t GetMessageA(MSG* message, HWND window, uint32_t first, uint32_t last) {
    while (!PeekMessageA(message, window, first, last, PM_REMOVE)) waitForOwnQueue({.filter = {window, first, last}});
    return message->message != WM_QUIT;
}

int32_t DispatchMessageA(const MSG* message) {
    return message->message == WM_TIMER && message->value ? callTimer(*message) : callWindow(*message);
}

int32_t PostThreadMessageA(uint32_t threadId, uint32_t message, uint32_t word, int32_t value) {
    return postTo(threadId, {0, message, word, value, GetTickCount()});
}

int32_t PostMessageA(HWND window, uint32_t message, uint32_t word, int32_t value) {
    ownQueue();
    uint32_t thread = window ? GetWindowThreadId(window) : GetCurrentThreadId();
    return postTo(thread, {window, message, word, value, GetTickCount()});
}

void PostQuitMessage(int32_t exitCode) {
    MessageQueue& queue = ownQueue();
    WaitLock lock;
    queue.quitting = true;
    queue.exitCode = exitCode;
}

int32_t SendMessageA(HWND window, uint32_t message, uint32_t word, int32_t value) {
    MSG sent{window, message, word, value, GetTickCount()};
    uint32_t thread = GetWindowThreadId(window);
    return thread == GetCurrentThreadId() ? callWindow(sent) : sendToThread(thread, sent);
}

uint32_t SetTimer(HWND window, uint32_t id, uint32_t milliseconds, TIMERPROC procedure) {
    if (window && GetWindowThreadId(window) != GetCurrentThreadId()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    MessageQueue& queue = ownQueue();
    uint32_t interval = std::max(milliseconds, shortest_interval);
    WaitLock lock;
    Timer* timer = queue.findTimer(window, id);
    if (!timer) timer = &queue.timers.emplace_back(Timer{.window = window, .id = window ? id : newTimerId()});
    timer->interval = interval;
    timer->due = GetTickCount64() + interval;
    timer->procedure = procedure;
    return window ? 1 : timer->id;
}

int32_t KillTimer(HWND window, uint32_t id) {
    MessageQueue& queue = ownQueue();
    WaitLock lock;
    Timer* timer = queue.findTimer(window, id);
    if (!timer) return 0;
    queue.timers.erase(queue.timers.begin() + (timer - queue.timers.data()));
    return 1;
}
