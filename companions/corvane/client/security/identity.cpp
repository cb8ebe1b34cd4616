/*
 * Reads certificates and private keys from PEM files, hands them to TLS connections or contexts,
 * and finds out for which hosts a certificate is meant. An Identity is filled in two steps:
 * readCertificates has to come first, as readKey compares the key with the certificate it finds
 * there. Expected failures are returned as values, and OpenSSL's list of errors is emptied after
 * reading, so that they don't surface in a later call on the same thread.
 */
#include "identity.h"

#include <arpa/inet.h>
#include <openssl/err.h>
#include <unistd.h>
#include <climits>

#include "platform/host_path.h"

namespace security {

std::string pathOfHost(const std::string& path) {
    // The first call tells the size that is needed, the second fills the string, and its result
    // cuts off what is too much.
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
    // The 1 lets these replace a certificate and key that were set before. OpenSSL also refuses a
    // key that doesn't fit the certificate.
    return SSL_use_cert_and_key(connection, certificate.get(), key.get(), authorities.get(), 1) == 1;
}
bool Identity::useFor(SSL_CTX* context) const {
    return SSL_CTX_use_cert_and_key(context, certificate.get(), key.get(), authorities.get(), 1) == 1;
}

namespace {

bool isWhole(const std::string& name) {   // and no pattern for several hosts
    return !name.empty() && name.find('*') == name.npos;
}

std::string addressIn(const ASN1_STRING* bytes) {
    const bool isLong = ASN1_STRING_length(bytes) == sizeof(in6_addr);
    char text[INET6_ADDRSTRLEN] = "";
    if (!isLong && ASN1_STRING_length(bytes) != sizeof(in_addr)) return "";
    inet_ntop(isLong ? AF_INET6 : AF_INET, ASN1_STRING_get0_data(bytes), text, sizeof text);
    return isLong ? "[" + std::string(text) + "]" : text;
}

}   // namespace

std::vector<std::string> hostsOf(X509* certificate) {
    const std::unique_ptr<GENERAL_NAMES, Frees<GENERAL_NAMES_free>> names(
        static_cast<GENERAL_NAMES*>(X509_get_ext_d2i(certificate, NID_subject_alt_name, nullptr, nullptr)));
    std::vector<std::string> hosts, addresses;
    // Without the extension, names is null and its count is -1, so the loop doesn't run.
    for (int i = 0; i < sk_GENERAL_NAME_num(names.get()); ++i) {
        int kind;
        const auto* value =
            static_cast<const ASN1_STRING*>(GENERAL_NAME_get0_value(sk_GENERAL_NAME_value(names.get(), i), &kind));
        if (kind == GEN_IPADD) addresses.push_back(addressIn(value));
        if (kind != GEN_DNS) continue;
        hosts.emplace_back(reinterpret_cast<const char*>(ASN1_STRING_get0_data(value)),
                           static_cast<size_t>(ASN1_STRING_length(value)));
    }
    hosts.insert(hosts.end(), addresses.begin(), addresses.end());
    std::erase_if(hosts, [](const std::string& host) { return !isWhole(host); });
    if (!hosts.empty()) return hosts;
    // Older certificates have the host as their owner's name. With a pattern, it is this machine's own name that counts.
    char owner[256] = "", machine[HOST_NAME_MAX + 1] = "";
    X509_NAME_get_text_by_NID(X509_get_subject_name(certificate), NID_commonName, owner, sizeof owner);
    gethostname(machine, sizeof machine);
    // If the owner is *.example.org and the machine a.example.org, the first is passed over as a
    // pattern, and the second is returned because the certificate covers it.
    for (const std::string name : {owner, machine})
        if (isWhole(name) && X509_check_host(certificate, name.c_str(), name.size(), 0, nullptr) == 1) return {name};
    return {};
}

Reading readCertificates(const std::string& path, Identity& out) {
    const File file = openFile(path);
    if (!file) return Reading::no_certificate;
    out.certificate.reset(PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr));
    out.authorities.reset(sk_X509_new_null());
    // The first certificate in the file is the own one, and those after it are its authorities.
    // The list takes over each that is added; one that couldn't be added is freed.
    while (X509* next = out.certificate ? PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr) : nullptr)
        if (!sk_X509_push(out.authorities.get(), next)) X509_free(next);
    ERR_clear_error();   // the end of the file is one
    return out.certificate ? Reading::done : Reading::no_certificate;
}

// OpenSSL asks for a PIN just when the key is encrypted, so wasAsked separates a wrong PIN from a
// file without a usable key. Other PEM blocks are skipped, so the key may share the file with the
// certificates.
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
    // A key that was read but doesn't belong to the certificate counts as no_key, since another
    // PIN wouldn't help. It is dropped, so that no unfit key stays in the Identity.
    const bool isUnreadable = !out.key;
    out.key.reset();
    return isUnreadable && question.wasAsked ? Reading::wrong_pin : Reading::no_key;
}

}   // namespace security
