// The queue of a session: what others want of it, and the replies that it waits for.
//
// There is a list for each kind of request, because they are taken in the order of their kinds, not of their arrival:
// the call chain that is being executed comes first, then other callers who wait, then what was posted. Each list holds
// a reference to its requests. Everything lies in the process heap, since any thread may add to it.
//
// A session without a thread of its own is run by whoever sends it a synchronous request, one caller at a time. A second
// caller's request waits in the queue, and the caller who is inside executes it before leaving.
//
// Two sessions may call each other at once. Each would wait for ever, since a session that waits takes only requests of
// its own call chain. So the sessions that wait are listed, and whoever begins to wait last, and thereby closes a circle, looks
// for the call in it that hasn't begun. The session that got it carries it out while it waits, as if it belonged to the chain.

#include "sessions/request_queue.h"

#include <algorithm>
#include <deque>
#include <exception>
#include <new>
#include <utility>
#include <vector>

#include "foundation/process/trace.h"
#include "objmgr/session/session.h"
#include "platform/counted.h"
#include "platform/near.h"
#include "platform/thread.h"
#include "platform/wait.h"
#include "sessions/dispatch.h"
#include "sessions/lifetime.h"
#include "sessions/request_execution.h"
#include "toolkit/message.h"

namespace {

constexpr int32_t trace_queue = 38;
constexpr uint32_t forever = 0xFFFFFFFF, long_silence = 30'000;

enum RequestKind { nested, synchronous, posted_here, posted_elsewhere, upkeep, kind_count };

constexpr const char* added_lines[] = {
    "Queue(%08X) Add NESTED Request: (%08X)\n", "Queue(%08X) Add SYNC Request: (%08X)\n",
    "Queue(%08X) Add Local ASYNC Request: (%08X)\n", "Queue(%08X) Add Remote ASYNC Request: (%08X)\n",
    "Queue(%08X) Add Remote ASYNC Request: (%08X)\n"};
constexpr const char* taken_lines[] = {
    "Queue(%08X) Returning NESTED request: (%08X)\n", "Queue(%08X) Returning SYNC request: (%08X)\n",
    "Queue(%08X) Returning Local ASYNC request: (%08X)\n", "Queue(%08X) Returning Remote ASYNC request: (%08X)\n",
    "Queue(%08X) Returning Remote ASYNC request: (%08X)\n"};
static_assert(std::size(added_lines) == kind_count && std::size(taken_lines) == kind_count);

// Which kinds a wait looks for.
bool isWaitedFor(int32_t waitKind, int kind) {
    if (waitKind == wait_any) return true;
    return kind == nested || kind == upkeep || (waitKind == wait_own && kind == posted_here);
}

struct ReplyWait {
    uint32_t sequenceNumber;
    ob_request* reply;   // counted; null until it arrives
    bool ended;
    const void* answerer;   // the session object from which it comes; null: unknown
};

// ---- who waits for whom

class Queue;

// Whose script a call comes into the midst of, from the one that minds least.
enum class Disturbed { application, object_beside_shared, shared_object };

struct Waiting {   // a session whose thread waits for a reply
    const void* sessionObject;
    Queue* queue;
    const void* answerer;
    uint32_t sequenceNumber;   // of the request that it has sent there
    Waiting* next;
};

constinit CRITICAL_SECTION waiting_lock;   // taken before the lock of a queue
constinit Waiting* waiting_sessions = nullptr;

class Queue final : public ob_request_queue {
public:
    explicit Queue(obThis* session) : session_(session), event_(CreateEventA(0, 0)) { CoCreateGuid(&chainId_); }
    ~Queue() {
        {
            Locked locked(lock_);
            isClosed_ = true;
        }
        cancelAll();
        CloseHandle(event_);
        if (notifyWindow_) DestroyWindow(notifyWindow_);
        for (const ReplyWait& wait : replyWaits_)
            if (wait.reply) wait.reply->Release();
    }

    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    void setCurrentChainId(const GUID* id) override {
        Locked locked(lock_);
        chainId_ = *id;
    }
    void getCurrentChainId(GUID* out) override {
        Locked locked(lock_);
        *out = chainId_;
    }
    int32_t hasPending(int32_t waitKind) override {
        Locked locked(lock_);
        return hasPendingLocked(waitKind);
    }
    int32_t isBusy() override {
        if (hasPending(wait_any)) return 1;
        SessionLocked locked(session_);
        return session_->active_calls != 0;
    }
    int32_t isShuttingDown() override {
        Locked locked(lock_);
        return isShuttingDown_ || isClosed_;
    }

    int32_t wait(int32_t waitKind) override;
    HRESULT add(ob_request* request) override;
    HRESULT next(int32_t waitKind, ob_request** out) override;

    HRESULT markRequests() override {
        return withinMemory([&] {
            std::vector<ob_request*> requests;
            {
                Locked locked(lock_);
                requests.assign(lists_[posted_here].begin(), lists_[posted_here].end());
            }
            for (ob_request* request : requests) request->markReferences(session_);   // only this thread takes them out
            return S_OK;
        });
    }

    // ---- replies

    HRESULT pushReplyWait(uint32_t sequenceNumber) override {
        Locked locked(lock_);
        return withinMemory([&] {
            replyWaits_.push_back({sequenceNumber, nullptr, false, nullptr});
            return S_OK;
        });
    }
    // What is posted here already is held back; some of it by an outer script, so the answer is how much has been added.
    size_t holdPosted() {
        Locked locked(lock_);
        return lists_[posted_here].size() - std::exchange(heldBack_, lists_[posted_here].size());
    }
    void releasePosted(size_t added) {   // some of it may have been taken meanwhile
        Locked locked(lock_);
        heldBack_ -= std::min(heldBack_, added);
    }
    size_t countPostedSince() const {
        Locked locked(lock_);
        return lists_[posted_here].size() - heldBack_;
    }
    ob_request* nextPostedSince() {   // null for none; the reference is the caller's
        Locked locked(lock_);
        auto& posted = lists_[posted_here];
        if (posted.size() == heldBack_) return nullptr;
        const auto first = posted.begin() + static_cast<ptrdiff_t>(heldBack_);
        ob_request* const request = *first;
        posted.erase(first);
        return request;
    }
    void nameAnswerer(const void* sessionObject) {
        Locked locked(lock_);
        if (!replyWaits_.empty()) replyWaits_.back().answerer = sessionObject;
    }
    sessions::Source receiveFrom(sessions::Source source) { return std::exchange(source_, std::move(source)); }
    int32_t isReplyReady() override {
        Locked locked(lock_);
        return isReplyReadyLocked();
    }
    HRESULT popReply(ob_request** out) override {
        *out = nullptr;
        Locked locked(lock_);
        if (!isReplyReadyLocked()) return E_FAIL;
        const ReplyWait wait = replyWaits_.back();
        replyWaits_.pop_back();
        *out = wait.reply;
        return wait.reply ? S_OK : ob_wait_ended;
    }
    void endWaits() override {
        Locked locked(lock_);
        for (ReplyWait& wait : replyWaits_) wait.ended = true;
        signal();
    }

    // ---- the end

    HRESULT shutdown() override;
    bool beginShutdown(HANDLE done /* may be 0 */);   // false when it has begun already
    // Whoever waits for it may delete the queue at once, so the event is set last and outside of the lock.
    void signalShutdownDone() override {
        HANDLE done;
        {
            Locked locked(lock_);
            done = shutdownDone_;
        }
        if (done) SetEvent(done);
    }
    void cancelAll() override {
        ob_request* request = nullptr;
        while (next(wait_any, &request) == S_OK && request) {
            TRACE(trace_queue, "Queue(%08X) Cancel Request: (%08X)\n", nearAddress(this), nearAddress(request));
            request->cancel(session_);
            request->Release();
        }
    }

    int32_t setDispatchLoopRunning(int32_t running) override {
        Locked locked(lock_);
        return std::exchange(isLoopRunning_, running);
    }

    void onNotify() override {
        if (!ob_is_off_session_thread(session_)) ob_run_dispatch_loop(session_, 0, 1);
        Locked locked(lock_);
        isNotifyPosted_ = false;
    }
    void setExternalMessageLoop(int32_t on) override;

    // From any thread: nothing is there that would end the wait for a reply.
    bool isStuck() const {
        Locked locked(lock_);
        return !hasPendingLocked(wait_call_chain) && !isReplyReadyLocked();
    }
    void setShared(const ob_obinst* object) {
        Locked locked(lock_);
        isShared_ = true;
        sharedObject_ = object;
    }
    bool isShared() const {
        Locked locked(lock_);
        return isShared_;
    }
    // From any thread: the request of another chain is executed during the wait. False when it isn't there, or would disturb more.
    bool takeIntoChain(uint32_t sequenceNumber, Disturbed most);

private:
    bool hasPendingLocked(int32_t waitKind) const {
        for (int kind = 0; kind < kind_count; ++kind)
            if (isWaitedFor(waitKind, kind) && !lists_[kind].empty()) return true;
        return false;
    }
    Disturbed disturbedBy(ob_request* call) const;
    bool isReplyReadyLocked() const {
        return !replyWaits_.empty() && (replyWaits_.back().reply || replyWaits_.back().ended);
    }
    bool waitInCallChain();
    template <class Wait>
    bool sleep(Wait wait);
    bool takeReply(ob_request* reply);
    HRESULT executeAsGuest(ob_request* request);
    void signal();

    obThis* session_;
    std::deque<ob_request*> lists_[kind_count];
    size_t heldBack_ = 0;   // of those posted here, from the first one on
    GUID chainId_ = {};     // of the call that is being executed
    std::vector<ReplyWait> replyWaits_;
    bool isShuttingDown_ = false, isClosed_ = false, isNotifyPosted_ = false;
    bool isShared_ = false;
    const ob_obinst* sharedObject_ = nullptr;   // only compared
    int32_t isLoopRunning_ = 0;
    HANDLE event_;   // something was added, or the waits were ended
    HANDLE shutdownDone_ = 0;
    HWND notifyWindow_ = 0;
    uint32_t guest_ = 0;   // the thread that is inside a session without one
    // Of the session's thread:
    sessions::Source source_;    // where it receives while it waits
    bool isReceiving_ = false;   // what is added now is executed later

    mutable CRITICAL_SECTION lock_;
};

// With the lock held.
void Queue::signal() {
    SetEvent(event_);
    if (isLoopRunning_ || !notifyWindow_ || isNotifyPosted_) return;
    isNotifyPosted_ = PostMessageA(notifyWindow_, RegisterWindowMessageA(request_message), 0, 0);
}

// ---- adding

bool Queue::takeReply(ob_request* reply) {
    const uint32_t number = reply->getSequenceNumber();
    const auto wait = std::find_if(replyWaits_.rbegin(), replyWaits_.rend(),
                                   [number](const ReplyWait& one) { return one.sequenceNumber == number; });
    if (wait == replyWaits_.rend()) return false;
    reply->AddRef();
    if (wait->reply) wait->reply->Release();
    wait->reply = reply;
    wait->ended = false;
    return true;
}

HRESULT Queue::add(ob_request* request) {
    const bool isOff = ob_is_off_session_thread(session_) || isReceiving_;
    bool hasThread, isVisit = false;
    {
        SessionLocked locked(session_);
        hasThread = session_->thread_id != -1;
    }
    {
        Locked locked(lock_);
        if (isClosed_) {
            TRACE(trace_queue, "Queue(%08X) Ignoring Request: (%08X)\n", nearAddress(this), nearAddress(request));
            return E_FAIL;
        }
        if (request->isReply()) {
            TRACE(trace_queue, "Queue(%08X) Got Reply: (%08X) sequenceNo(%ld)\n", nearAddress(this),
                  nearAddress(request), request->getSequenceNumber());
            if (!takeReply(request)) return ob_unexpected_reply;
            signal();
            return S_OK;
        }
        const auto* known = dynamic_cast<const Request*>(request);
        int kind = request->isLocal() ? posted_here : known && known->isUpkeep() ? upkeep : posted_elsewhere;
        if (request->isSynchronous()) {
            GUID chain;
            request->getChainId(&chain);
            kind = chain == chainId_ || (known && known->isCallBack()) ? nested : synchronous;
            const bool isFree = hasThread ? !isOff : guest_ == 0 || guest_ == GetCurrentThreadId();
            if (kind == synchronous && isFree) kind = kind_count;   // executed at once
        }
        if (kind != kind_count) {
            const HRESULT added = withinMemory([&] {
                lists_[kind].push_back(request);
                return S_OK;
            });
            if (added < 0) return added;
            request->AddRef();
            TRACE(trace_queue, added_lines[kind], nearAddress(this), nearAddress(request));
            signal();
            return S_OK;
        }
        isVisit = !hasThread && !guest_;   // a call from inside belongs to the visit that is going on
        if (isVisit) guest_ = GetCurrentThreadId();
    }
    return isVisit ? executeAsGuest(request) : request_execution::execute(session_, this, request);
}

// The caller's thread is the session's until nobody else waits for it.
HRESULT Queue::executeAsGuest(ob_request* request) {
    const HRESULT result = request_execution::execute(session_, this, request);
    for (;;) {
        ob_request* waiting = nullptr;
        {
            Locked locked(lock_);
            if (lists_[synchronous].empty()) {
                guest_ = 0;
                return result;
            }
            waiting = lists_[synchronous].front();
            lists_[synchronous].pop_front();
        }
        request_execution::execute(session_, this, waiting);
        waiting->Release();
    }
}

// ---- taking and waiting

HRESULT Queue::next(int32_t waitKind, ob_request** out) {
    *out = nullptr;
    Locked locked(lock_);
    for (int kind = 0; kind < kind_count; ++kind) {
        if (!isWaitedFor(waitKind, kind) || lists_[kind].empty()) continue;
        *out = lists_[kind].front();
        lists_[kind].pop_front();
        if (kind == posted_here && heldBack_) --heldBack_;
        TRACE(trace_queue, taken_lines[kind], nearAddress(this), nearAddress(*out));
        break;
    }
    return S_OK;
}

const Waiting* waitingRecordOf(const void* sessionObject, const Waiting& newest) {
    if (sessionObject == newest.sessionObject) return &newest;
    const Waiting* at = sessionObject ? waiting_sessions : nullptr;
    while (at && at->sessionObject != sessionObject) at = at->next;
    return at;
}

// When the newest one closes a circle, one of the calls in it hasn't begun yet, since each of the others was sent from within
// the one before. Its session takes it into its chain. A shared object does so only where no other one can: its scripts
// count on being through before somebody else's call begins. Other objects of its session are there to be called back.
void breakCircle(const Waiting& newest) {
    constexpr int longest_circle = 10000;
    const Waiting* at = &newest;
    int length = 0;
    do {
        at = waitingRecordOf(at->answerer, newest);
        if (!at || !at->queue->isStuck() || ++length > longest_circle) return;
    } while (at != &newest);
    for (const Disturbed most : {Disturbed::application, Disturbed::object_beside_shared, Disturbed::shared_object}) {
        do {
            const Waiting* answerer = waitingRecordOf(at->answerer, newest);
            if (answerer->queue->takeIntoChain(at->sequenceNumber, most)) return;
            at = answerer;
        } while (at != &newest);
    }
}

Disturbed Queue::disturbedBy(ob_request* call) const {
    if (!isShared_) return Disturbed::application;
    const auto* known = dynamic_cast<const Request*>(call);
    return known && known->calledObject() != sharedObject_ ? Disturbed::object_beside_shared : Disturbed::shared_object;
}

bool Queue::takeIntoChain(uint32_t sequenceNumber, Disturbed most) {
    Locked locked(lock_);
    auto& calls = lists_[synchronous];
    const auto call = std::find_if(calls.begin(), calls.end(), [sequenceNumber](ob_request* request) {
        return request->getSequenceNumber() == sequenceNumber;
    });
    return call != calls.end() && disturbedBy(*call) <= most && withinMemory(false, [&] {
               lists_[nested].push_back(*call);
               calls.erase(call);
               signal();
               return true;
           });
}

// Until something has been added, or `wait` ends for a reason of its own. False when the wait failed.
template <class Wait>
bool Queue::sleep(Wait wait) {
    const platform::Counted source(source_.connection);
    HANDLE awaited[] = {event_, source ? source->BeginReceiving() : 0};
    if (!awaited[1]) return wait(1, awaited) != WAIT_FAILED;
    uint32_t reason;
    bool isOpen = true;
    while (isOpen && (reason = wait(2, awaited)) == WAIT_OBJECT_0 + 1) {
        isReceiving_ = true;
        isOpen = source->Receive() >= 0;
        isReceiving_ = false;
    }
    source->EndReceiving();
    if (!isOpen) source_.connection = {};
    return reason != WAIT_FAILED;
}

// False when the wait failed.
bool Queue::waitInCallChain() {
    Waiting own = {session_->session_object, this, nullptr, 0, nullptr};
    if (!replyWaits_.empty()) {   // only this thread changes them
        own.answerer = replyWaits_.back().answerer;
        own.sequenceNumber = replyWaits_.back().sequenceNumber;
    }
    {
        Locked locked(waiting_lock);
        breakCircle(own);
        own.next = std::exchange(waiting_sessions, &own);
    }
    sessions::SilenceWatch* const watch = source_.watch;
    bool isSilent = false;
    const bool hasWaited = sleep([&](uint32_t count, const HANDLE* objects) {
        const uint32_t reason = WaitForMultipleObjects(count, objects, watch ? long_silence : forever);
        isSilent = reason == WAIT_TIMEOUT;
        return reason;
    });
    {
        Locked locked(waiting_lock);
        Waiting** place = &waiting_sessions;
        while (*place != &own) place = &(*place)->next;
        *place = own.next;
    }
    if (isSilent) watch->onSilence();
    return hasWaited;
}

int32_t Queue::wait(int32_t waitKind) {
    if (hasPending(waitKind)) return 1;
    if (isShuttingDown()) return 0;
    if (waitKind == wait_call_chain) {
        if (waitInCallChain()) return 1;
        TRACE(trace_queue, "WaitForSingleObject WAIT_FAILED - GetLastError() returned: %d, %s", GetLastError(), "");
        return 0;
    }
    MSG message;
    if (PeekMessageA(&message, 0, 0, 0, 0)) return 1;
    if (sleep([](uint32_t count, const HANDLE* objects) { return MsgWaitForMultipleObjects(count, objects, forever); }))
        return 1;
    TRACE(trace_queue, "MsgWaitForMultipleObjects WAIT_FAILED - GetLastError() returned: %d, %s", GetLastError(), "");
    return 0;
}

// ---- ending

bool Queue::beginShutdown(HANDLE done) {
    Locked locked(lock_);
    TRACE(trace_queue, "Queue(%08X) Shutting Down...\n", nearAddress(this));
    isClosed_ = true;
    if (isShuttingDown_) return false;
    shutdownDone_ = done;
    isShuttingDown_ = true;
    signal();
    return true;
}

HRESULT Queue::shutdown() {
    if (!ob_is_off_session_thread(session_)) return beginShutdown(0) ? S_OK : E_FAIL;
    const HANDLE done = CreateEventA(0, 0);
    const bool isFirst = beginShutdown(done);
    if (isFirst) WaitForSingleObject(done, forever);   // the queue may be gone when it returns
    CloseHandle(done);
    return isFirst ? S_OK : E_FAIL;
}

// ---- a loop of the host's

intptr_t notifyProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_CREATE) {
        SetWindowLongA(window, 0, value);
        return 0;
    }
    if (message != RegisterWindowMessageA(request_message)) return DefWindowProcA(window, message, word, value);
    if (auto* queue = nearPointer<Queue>(static_cast<uint32_t>(GetWindowLongA(window, 0)))) queue->onNotify();
    return 0;
}

void Queue::setExternalMessageLoop(int32_t on) {
    if (!on || notifyWindow_ || ob_is_off_session_thread(session_)) return;
    const WNDCLASSA notify = {request_window_class, notifyProcedure, sizeof(void*)};
    RegisterClassA(&notify);
    const HWND window = CreateWindowA(request_window_class, request_window_title, 0, this);
    Locked locked(lock_);
    notifyWindow_ = window;
}

}   // namespace

ob_request_queue* sessions::makeRequestQueue(obThis* session) try {
    return new (std::nothrow) Queue(session);
} catch (const std::exception&) {
    return nullptr;
}

void sessions::beginShutdown(obThis* session) {
    static_cast<Queue*>(session->request_queue)->beginShutdown(0);
}

sessions::Source sessions::receiveFrom(obThis* session, Source source) {
    if (!session || !session->request_queue) return {};
    return static_cast<Queue*>(session->request_queue)->receiveFrom(std::move(source));
}

void sessions::nameAnswerer(obThis* session, const void* sessionObject) {
    static_cast<Queue*>(session->request_queue)->nameAnswerer(sessionObject);
}

void sessions::setShared(obThis* session, const ob_obinst* object) {
    static_cast<Queue*>(session->request_queue)->setShared(object);
}

bool sessions::isShared(obThis* session) {
    return session->request_queue && static_cast<Queue*>(session->request_queue)->isShared();
}

sessions::TurnOfOthers::TurnOfOthers(obThis* session)
    : session_(session),
      held_(session->request_queue ? static_cast<Queue*>(session->request_queue)->holdPosted() : 0) {}

sessions::TurnOfOthers::~TurnOfOthers() {
    if (session_->request_queue) static_cast<Queue*>(session_->request_queue)->releasePosted(held_);
}

bool sessions::TurnOfOthers::give() {
    Dispatched dispatched;
    do {
        givePosted();
        dispatched = dispatchOne(session_);
    } while (dispatched == Dispatched::one);
    return dispatched == Dispatched::none;
}

// An event may post itself again for ever: that comes at the next turn.
void sessions::TurnOfOthers::givePosted() {
    auto* const queue = static_cast<Queue*>(session_->request_queue);
    for (size_t left = queue ? queue->countPostedSince() : 0; left && session_->request_queue; --left) {
        ob_request* const request = queue->nextPostedSince();
        if (!request) break;
        request_execution::execute(session_, queue, request);
        request->Release();
    }
}

HRESULT ob_push_reply_wait(obThis* session, uint32_t sequenceNumber) {
    return session->request_queue->pushReplyWait(sequenceNumber);
}

HRESULT ob_get_request_chain_id(obThis* session, GUID* out) {
    session->request_queue->getCurrentChainId(out);
    return S_OK;
}

void ob_set_external_message_loop(obThis* session, int32_t on) {
    session->request_queue->setExternalMessageLoop(on);
}
