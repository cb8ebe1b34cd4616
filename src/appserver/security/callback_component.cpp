#include "appserver/security/callback_component.h"

#include "appserver/security/script_callbacks.h"
#include "appserver/security/ssl_provider.h"
#include "foundation/memory/skzheap.h"

using KtxSecurity::SSLSessionInfo;

namespace {

std::string readText(CorvStream* request) {
    corvane::ReceivedText text;
    request->readString(text.out());
    return text.get() ? text.get() : "";
}

// The count may be wrong: the texts end where the message does.
std::vector<std::string> readTexts(CorvStream* request) {
    uint32_t count = 0;
    request->readUnsignedLong(&count);
    std::vector<std::string> texts;
    while (texts.size() < count && request->isOk())
        if (std::string text = readText(request); request->isOk()) texts.push_back(std::move(text));
    return texts;
}

void throwAborted(CorvStream* request) {
    if (!request->beginUserException()) return;
    request->writeString("IDL:KtxSecurity/UserAbortedException:1.0");
    if (request->isOk()) request->status = corv_user_exception;
}

// Reads who asks, and lets `answer` read the rest, end the request and reply. Exceptions become the reply.
template <class Answer>
void reply(CorvStream* request, Answer answer) {
    try {
        SSLSessionInfo info;
        request->readObjectRef(info.out());
        answer(info);
    } catch (const KtxSecurity::UserAbortedException&) {
        throwAborted(request);
    } catch (const CORBA::Exception& exception) {
        request->status = exception.code;
    } catch (const std::exception&) {
        request->status = corv_no_memory;
    } catch (int) {   // the client library isn't there
        request->status = corv_internal;
    }
}

void getCertificateLabel(CorvStream* request, void*) {
    reply(request, [request](const SSLSessionInfo& info) {
        const std::vector<std::string> labels = readTexts(request);
        request->endRequest();
        if (request->isOk()) request->writeString(corvane::getCertificateLabel(info, labels).c_str());
    });
}

void trustVerify(CorvStream* request, void*) {
    reply(request, [request](const SSLSessionInfo& info) {
        int32_t reason = 0;
        request->readLong(&reason);
        request->endRequest();
        if (!request->isOk()) return;
        try {
            request->writeLong(corvane::trustVerify(info, reason));
        } catch (const KtxSecurity::UserAbortedException&) {   // this operation has no exceptions of its own
            request->writeLong(corvane::not_trusted);
        }
    });
}

void getPin(CorvStream* request, void*) {
    reply(request, [request](const SSLSessionInfo& info) {
        uint8_t wasWrong = 0;
        request->readBoolean(&wasWrong);
        request->endRequest();
        if (!request->isOk()) return;
        struct Pin {
            KtxSecurity::OctetSeq text;
            ~Pin() {
                if (text.buffer) explicit_bzero(text.buffer, text.maximum);
            }
        } pin;
        corvane::getPin(info, wasWrong != 0, pin.text);
        request->writeOctets(pin.text.buffer, pin.text.length);
    });
}

void getCredentialAttribute(CorvStream* request, void*) {
    reply(request, [request](const SSLSessionInfo& info) {
        int32_t attribute = 0;
        request->readLong(&attribute);
        const std::vector<std::string> values = readTexts(request);
        request->endRequest();
        if (request->isOk()) request->writeString(corvane::getCredentialAttribute(info, attribute, values).c_str());
    });
}

// The servant has nothing of its own: it stands for the registration of the script's class.
void create(CorvStream* request, void* out) {
    void* servant = KzHeap_malloc(1);
    if (!servant) request->status = corv_no_memory;
    *static_cast<void**>(out) = servant;
}

void destroy(CorvStream* request, void* servant) {
    try {
        if (corvane::forgetCallback()) kzsslsp_set_global_property(nullptr, "userData", "kzsslcbimpl::dtor");
    } catch (const std::exception&) {
        request->status = corv_no_memory;
    }
    KzHeap_free(servant);
}

}   // namespace

void _sk_kzsslcbpkg_kzsslcbpseudocomp(CorvCallbackRegistration* registration) {
    registration->add(registration, "getCertificateLabel", getCertificateLabel);
    registration->add(registration, "trustVerify", trustVerify);
    registration->add(registration, "getPin", getPin);
    registration->add(registration, "getCredentialAttribute", getCredentialAttribute);
    registration->add(registration, "_create", create);
    registration->add(registration, "_destroy", destroy);
}
