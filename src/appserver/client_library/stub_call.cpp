/*
 * Copies and narrows broker references, and carries one outgoing call from its stream's creation
 * to its checked reply. The stream passes through a single owner at a time: the constructor ends
 * it before throwing, since no destructor runs then, `finish` hands it to `corba_check_reply`, and
 * the destructor ends whatever is left.
 */
#include "appserver/client_library/stub_call.h"

namespace corvane {

Reference Reference::copy() const {
    if (!object_) return {};
    int32_t status = corv_ok;
    Reference made(library().CorvObjectRef_dup(&status, object_));
    corba_raise_system_exception(status);
    return made;
}

Reference Reference::narrow(const char* repositoryId) const {
    int32_t status = corv_ok;
    Reference made(library().CorvObjectRef_narrow(&status, object_, repositoryId));
    corba_raise_system_exception(status);
    return made;
}

StubCall::StubCall(const char* interface, const char* operation, CorvObjectRef* target)
    : interface_(interface), operation_(operation) {
    int32_t status = corv_ok;
    stream_ = library().new_CorvStream(&status, target, 0, operation);
    // A null stream with an ok status would pass the next check and be used by the first write.
    if (!stream_ && status == corv_ok) status = corv_no_memory;
    if (status == corv_ok) return;
    if (stream_) stream_->end(stream_);
    throw CORBA::SystemException(status);
}

StubCall::~StubCall() {
    if (stream_) stream_->end(stream_);
}

void StubCall::finish(std::initializer_list<DeclaredException> declared) {
    if (stream_->status == corv_user_exception) {
        // Nothing is read while a status is set, so it is cleared before the id and texts are
        // read.
        stream_->status = corv_ok;
        ReceivedText id;
        stream_->readString(id.out());
        const std::string name = id.get() ? id.get() : "";
        for (const DeclaredException& each : declared) {
            if (name != each.repositoryId) continue;
            std::vector<std::string> texts;
            while (texts.size() < each.textCount) {
                ReceivedText text;
                stream_->readString(text.out());
                texts.emplace_back(text.get() ? text.get() : "");
            }
            // `raise` leaves by throwing, so the stream is handed over first, and the null keeps
            // the destructor off it.
            corba_check_reply(std::exchange(stream_, nullptr));
            each.raise(texts);
        }
        library().CorvORB_log("%s::%s -- unknown user exception '%.100s'", interface_, operation_, name.c_str());
        stream_->status = corv_unknown;
    }
    corba_check_reply(std::exchange(stream_, nullptr));
}

}   // namespace corvane
