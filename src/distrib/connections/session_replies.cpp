#include "distrib/connections/session_replies.h"

#include <new>

#include "distrib/protocol/call_object.h"
#include "platform/counted.h"

namespace {

// Carries a reply into the session's queue; without a message it only ends the wait.
class ReplyRequest final : public Request {
public:
    ReplyRequest(uint32_t sequenceNumber, SMIMSG* message) : holder_(*this), message_(message) {
        setSequenceNumber(sequenceNumber);
    }

    HRESULT QueryInterface(const GUID& id, void** out) override { return holder_.QueryInterface(id, out); }
    HRESULT execute(obThis*) override { return E_FAIL; }
    int32_t isSynchronous() override { return 1; }
    int32_t isReply() override { return 1; }

private:
    struct Holder final : DkzMessageHolder {   // lives and counts with the request
        explicit Holder(ReplyRequest& owner) : owner(owner) {}
        HRESULT QueryInterface(const GUID& id, void** out) override {
            *out = id == DkzMessageHolder::id ? this : nullptr;
            if (*out) AddRef();
            return *out ? S_OK : E_NOINTERFACE;
        }
        uint32_t AddRef() override { return owner.AddRef(); }
        uint32_t Release() override { return owner.Release(); }
        HRESULT GetMessage(SMIMSG** out) override {
            *out = platform::Counted(owner.message_).detach();
            return *out ? S_OK : ob_wait_ended;
        }

        ReplyRequest& owner;
    };

    Holder holder_;
    const platform::Counted<SMIMSG> message_;
};

class Replies final : public platform::CountedObject<Replies, SMI_REPLY_QUEUE> {
public:
    explicit Replies(ob_session_object* session) : CountedObject(0), session_(session) {}
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    HRESULT RegisterWaiter(uint32_t sequenceNumber) override { return session_->pushReplyWait(sequenceNumber); }
    HRESULT PostReply(uint32_t sequenceNumber, int32_t, SMIMSG* message) override {
        const platform::Counted<ob_request> reply(new (std::nothrow) ReplyRequest(sequenceNumber, message));
        return reply ? session_->postRequest(reply.get()) : session_->endWaits();   // nobody must wait for ever
    }
    HRESULT WaitReply(uint32_t, SMIMSG** out) override {
        *out = nullptr;
        platform::Counted<ob_request> reply;
        const HRESULT result = session_->waitForReply(reply.out());
        if (result < 0) return result == ob_wait_ended ? HRESULT{smi_wait_ended} : result;
        const auto holder = platform::query<DkzMessageHolder>(reply.get());
        return holder && holder->GetMessage(out) >= 0 ? S_OK : HRESULT{smi_wait_ended};
    }

private:
    platform::Counted<ob_session_object> session_;
};

}   // namespace

SMI_REPLY_QUEUE* makeSessionReplies(ob_session_object* session) {
    return new (std::nothrow) Replies(session);
}
