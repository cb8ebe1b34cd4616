/*
 * Serves the facts of one connection to the component that answers questions. The facts are moved
 * in when the object is made and are not changed later, so calls need no lock. An operation's name
 * selects this end or the other, and one certificate or the whole chain; certificates go out as
 * references to objects made for that reply.
 */
#include "session_info.h"

#include <cstring>

#include "../references.h"
#include "certificate.h"
#include "replies.h"

namespace security {

namespace {

void writeCertificate(CorvStream& call, X509* certificate) {
    // The stream keeps a copy of the reference, so the one made here must be given up again.
    CorvObjectRef* reference = references::make(makeCertificateObject(certificate));
    call.writeObjectRef(reference);   // a copy
    delete_CorvObjectRef(reference);
}

class SessionInfo final : public LocalObject {
public:
    explicit SessionInfo(SessionFacts facts) : facts_(std::move(facts)) {}

    bool isA(const char* repositoryId) const override {
        return std::strcmp(repositoryId, "IDL:KtxSecurity/SSLSessionInfo:1.0") == 0;
    }

    void call(CorvStream& stream, const char* operation) override {
        const std::string name = operation;
        if (name == "getProperty") return writeProperty(stream);
        const bool isPeers = name.starts_with("getPeer"), isChain = name.ends_with("Chain");
        // The only name that fits both flags is put together and compared.
        // "getPeerCertificateChain" passes; "getPeerChain" sets the same flags but differs from
        // that name, and is refused.
        if (name != std::string(isPeers ? "getPeer" : "get") + "Certificate" + (isChain ? "Chain" : "")) {
            stream.status = corv_bad_operation;
            return;
        }
        STACK_OF(X509)* const found = (isPeers ? facts_.peers : facts_.own).get();
        const int count = found ? sk_X509_num(found) : 0;   // -1 for none, too
        if (count <= 0) return throwException(stream, "NoCertificateException", {"This end has shown no certificate"});
        if (!isChain) return writeCertificate(stream, sk_X509_value(found, 0));
        // The chain starts with the certificate itself: with two authorities the count is 3.
        stream.writeUnsignedLong(static_cast<uint32_t>(count));
        for (int i = 0; i < count; ++i) writeCertificate(stream, sk_X509_value(found, i));
    }

private:
    void writeProperty(CorvStream& stream) const {
        const std::string name = takeText(stream);
        stream.endRequest();
        // Names must match exactly, in upper and lower case, too.
        const auto found = facts_.properties.find(name);
        if (found == facts_.properties.end())
            return throwException(stream, "InvalidPropertyException", {"Unknown property", name});
        stream.writeString(found->second.c_str());
    }

    SessionFacts facts_;
};

}   // namespace

std::shared_ptr<LocalObject> makeSessionInfo(SessionFacts facts) {
    return std::make_shared<SessionInfo>(std::move(facts));
}

}   // namespace security
