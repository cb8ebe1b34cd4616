#include "identity.h"

#include <openssl/err.h>

#include "platform/host_path.h"

namespace security {

std::string pathOfHost(const std::string& path) {
    std::string found(GetHostPathA(path.c_str(), 0, nullptr), '\0');
    found.resize(GetHostPathA(path.c_str(), static_cast<uint32_t>(found.size()), found.data()));
    return found;
}

File openFile(const std::string& path) {
    File opened(BIO_new_file(pathOfHost(path).c_str(), "r"));
    ERR_clear_error();
    return opened;
}

bool Identity::useFor(SSL* connection) const {
    return SSL_use_cert_and_key(connection, certificate.get(), key.get(), authorities.get(), 1) == 1;
}
bool Identity::useFor(SSL_CTX* context) const {
    return SSL_CTX_use_cert_and_key(context, certificate.get(), key.get(), authorities.get(), 1) == 1;
}

Reading readCertificates(const std::string& path, Identity& out) {
    const File file = openFile(path);
    if (!file) return Reading::no_certificate;
    out.certificate.reset(PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr));
    out.authorities.reset(sk_X509_new_null());
    while (X509* next = out.certificate ? PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr) : nullptr)
        if (!sk_X509_push(out.authorities.get(), next)) X509_free(next);
    ERR_clear_error();   // the end of the file is one
    return out.certificate ? Reading::done : Reading::no_certificate;
}

Reading readKey(const std::string& path, const AskPin& askPin, Identity& out) {
    struct Question {
        const AskPin& ask;
        bool wasAsked;
    } question = {askPin, false};
    const auto pinOf = [](char* pin, int size, int, void* asked) {
        auto& question = *static_cast<Question*>(asked);
        question.wasAsked = true;
        return question.ask(pin, size);
    };
    const File file = openFile(path);
    if (!file) return Reading::no_key;
    out.key.reset(PEM_read_bio_PrivateKey(file.get(), nullptr, pinOf, &question));
    const bool fits = out.key && X509_check_private_key(out.certificate.get(), out.key.get()) == 1;
    ERR_clear_error();
    if (fits) return Reading::done;
    const bool isUnreadable = !out.key;
    out.key.reset();
    return isUnreadable && question.wasAsked ? Reading::wrong_pin : Reading::no_key;
}

}   // namespace security
