// The queue of a session: who is served first, what is refused, and how a wait for a reply ends.

#include <atomic>
#include <thread>

#include "../session_fixture.h"
#include "platform/near_stack.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/process_manager.h"
#include "sessions/request_queue.h"
#include "sessions/session_calls.h"

namespace {

// Queues requests of four kinds from the session's own thread and from others, then reads the
// order of service from a shared log. A request adds its letter when executed and a dash when
// cancelled, so a test compares strings such as NLLSR. The counter is atomic because one thread
// raises it while another reads it.
std::atomic<int> served = 0;

// The order matters: isSynchronous() picks the first two by comparison, and execute() uses the
// value as an index into its letters.
enum Kind { nested, other_caller, posted_here, posted_elsewhere };

class Noted final : public Request {
public:
    Noted(Kind kind, std::string& log) : kind_(kind), log_(log) {}
    HRESULT execute(obThis*) override {
        log_ += "NSLR"[kind_];
        ++served;
        return 7;
    }
    void cancel(obThis*) override { log_ += '-'; }
    int32_t isSynchronous() override { return kind_ <= other_caller; }
    int32_t isLocal() override { return kind_ == posted_here; }

private:
    Kind kind_;
    std::string& log_;
};

class RequestsTest : public ForBothKinds {
protected:
    RequestsTest() { session->thread_id = static_cast<int32_t>(GetCurrentThreadId()); }

    HRESULT add(Kind kind) {
        auto* request = new Noted(kind, log);
        // Keeps the request alive until the Release() below, whatever the queue does with its own
        // reference.
        request->AddRef();
        GUID chain{};
        // Only this id sets a nested request apart from other_caller; both are synchronous and not
        // local.
        if (kind == nested) ob_get_request_chain_id(session, &chain);
        request->setChainId(&chain);
        const HRESULT result = ob_add_request(session, request);
        request->Release();
        return result;
    }
    static void elsewhere(auto work) {
        // Joining at once keeps what the lambdas capture by reference alive, and the log in one
        // thread at a time.
        std::thread([&] { onNearStack(work); }).join();
    }
    HRESULT reply(uint32_t number) { return session_calls::reply(ob_get_session_object(session), number); }

    // Declared before the session and so destroyed after it, since requests hold a reference to
    // it.
    std::string log;
    TestSession session;
    ob_request_queue* queue = session->request_queue;
};

INSTANTIATE_TEST_SUITE_P(All, RequestsTest, both_kinds, nameOfKind);

TEST_P(RequestsTest, AreServedByKindAndThenInTheirOrder) {
    EXPECT_EQ(add(other_caller), 7);   // on the session's own thread: at once
    EXPECT_EQ(std::exchange(log, ""), "S");
    elsewhere([&] {
        for (Kind kind : {posted_elsewhere, posted_here, other_caller, nested, posted_here}) EXPECT_EQ(add(kind), 0);
        int32_t more = 1;
        EXPECT_EQ(ob_run_dispatch_loop(session, 0, 1), E_FAIL);   // not its thread
        EXPECT_EQ(ob_execute_single_message(session, 0, 1, &more), E_FAIL);
    });
    EXPECT_EQ(queue->isBusy(), 1);
    // Queued were R, L, S, N, L: N goes first though it came fourth, then both L, while S and R
    // stay.
    EXPECT_EQ(ob_run_dispatch_loop(session, 1, 1), 7);   // the session's own alone
    EXPECT_EQ(log, "NLL");
    EXPECT_EQ(ob_run_dispatch_loop(session, 0, 1), 7);
    EXPECT_EQ(log, "NLLSR");
    EXPECT_EQ(ob_run_dispatch_loop(session, 0, 1), 0);   // nothing waits: it doesn't either
    EXPECT_EQ(queue->isBusy(), 0);
    session->active_calls = 1;
    EXPECT_EQ(queue->isBusy(), 1);
    session->active_calls = 0;
}

TEST_P(RequestsTest, AReplyEndsTheWaitWithItsNumber) {
    ob_request* answer = nullptr;
    EXPECT_EQ(reply(1), ob_unexpected_reply);
    ob_push_reply_wait(session, 1);
    ob_push_reply_wait(session, 2);
    EXPECT_EQ(queue->popReply(&answer), E_FAIL);
    // Answers the inner wait; number 1 stays open for the second ob_wait_for_reply().
    EXPECT_EQ(reply(2), 0);
    elsewhere([&] { add(other_caller), add(nested); });
    EXPECT_EQ(ob_wait_for_reply(session, &answer), 0);
    ASSERT_NE(answer, nullptr);
    EXPECT_EQ(answer->getSequenceNumber(), 2u);
    answer->Release();

    std::thread sender([&] {   // while the session waits, it serves its call chain and nobody else
        onNearStack([&] {
            while (!served) Sleep(1);
            ob_end_session_waits(session);
        });
    });
    EXPECT_EQ(ob_wait_for_reply(session, &answer), ob_wait_ended);
    // The pointer still held the reply released above, so the call itself must clear it.
    EXPECT_EQ(answer, nullptr);
    sender.join();
    EXPECT_EQ(log, "N");
}

TEST_P(RequestsTest, HaveNoThreadOfTheirOwnWithoutAWindowLayer) {
    session->thread_id = -1;
    EXPECT_EQ(ob_activate_session(session), E_FAIL);
}

TEST_P(RequestsTest, AClosedQueueRefusesThem) {
    elsewhere([&] { add(other_caller), add(posted_here); });
    EXPECT_EQ(queue->shutdown(), 0);
    EXPECT_EQ(queue->shutdown(), E_FAIL);
    EXPECT_EQ(add(posted_here), E_FAIL);
    queue->cancelAll();
    // One dash for each of the two queued requests; the refused third is not cancelled.
    EXPECT_EQ(log, "--");
}

}   // namespace
