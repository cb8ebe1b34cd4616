// The interfaces of the module KtxSecurity, as C++ code calls them: the settings of secured connections, one that begins, certificates.
//
//     KtxSecurity::SSLSessionInfo session(reference);
//     const KtxSecurity::X509Certificate peer = session.getPeerCertificate();
//     if (peer.getNotAfter() < today) …
//
// Every operation is one call through the client library, which also has these objects (companions/corvane/client/security). What
// an operation declares is thrown as an exception of this module, all else as `CORBA::SystemException`. Results are the caller's. Dates
// are modified Julian days in UTC, with the time as a fraction.

#pragma once

#include <array>
#include <string>
#include <vector>

#include "appserver/client_library/exceptions.h"
#include "appserver/client_library/sequence.h"
#include "appserver/client_library/stub_call.h"

namespace KtxSecurity {

class Exception : public CORBA::UserException {
public:
    Exception(const char* name, const std::vector<std::string>& texts) : UserException(name), members(texts) {}
    std::vector<std::string> members;
};

// Each has one text, the last two have two.
#define KTX_EXCEPTIONS(ROW)                 \
    ROW(NoCertificateException, 1)          \
    ROW(CertificateParsingException, 1)     \
    ROW(CertificateEncodingException, 1)    \
    ROW(CertificateExpiredException, 1)     \
    ROW(CertificateNotYetValidException, 1) \
    ROW(NoSuchAlgorithmException, 1)        \
    ROW(InvalidKeyException, 1)             \
    ROW(SignatureException, 1)              \
    ROW(NoExtensionException, 1)            \
    ROW(NoSuchExtensionException, 1)        \
    ROW(InvalidPropertyException, 2)        \
    ROW(InvalidValueException, 2)
#define ROW(exception, count)                                                                                       \
    struct exception final : Exception {                                                                            \
        static constexpr char repository_id[] = "IDL:KtxSecurity/" #exception ":1.0";                               \
        static constexpr uint32_t text_count = count;                                                               \
        explicit exception(const std::vector<std::string>& texts) : Exception("KtxSecurity::" #exception, texts) {} \
    };
KTX_EXCEPTIONS(ROW)
#undef ROW
#undef KTX_EXCEPTIONS

// A question for which the application has no answer.
struct UserAbortedException final : Exception {
    UserAbortedException() : Exception("KtxSecurity::UserAbortedException", {}) {}
};

using OctetSeq = CorvSequence<uint8_t>;
struct Digest : OctetSeq {};
using BooleanSeq = CorvSequence<uint8_t>;
using StringSeq = CorvSequence<CorvString>;
using Date = double;
using CertInfo =
    std::array<CorvString, 28>;   // a certificate at a glance (client/security/certificate.cpp tells the order)

class Proxy {
public:
    Proxy() = default;   // of no object
    explicit Proxy(corvane::Reference object) : object_(std::move(object)) {}
    Proxy(const Proxy& other) : object_(other.object_.copy()) {}
    Proxy(Proxy&&) = default;
    Proxy& operator=(Proxy other) noexcept {
        object_ = std::move(other.object_);
        return *this;
    }
    virtual ~Proxy() = default;

    CorvObjectRef* get() const { return object_.get(); }
    CorvObjectRef** out() { return object_.out(); }
    CorvObjectRef* detach() { return object_.detach(); }

private:
    corvane::Reference object_;
};

class X509Certificate : public Proxy {
public:
    using Proxy::Proxy;
    static constexpr char name[] = "KtxSecurity::X509Certificate";

    void setCertificateData(const OctetSeq& encoding) const;
    void setCertificate(const X509Certificate& other) const;
    void checkCurrentValidity() const;
    void checkValidity(Date date) const;
    int32_t getVersion() const;
    OctetSeq getSerialNumber() const;
    CorvString getIssuerDN() const;
    CorvString getSubjectDN() const;
    Date getNotBefore() const;
    Date getNotAfter() const;
    OctetSeq getTBSCertificate() const;
    OctetSeq getSignature() const;
    CorvString getSigAlgName() const;
    CorvString getSigAlgOID() const;
    OctetSeq getSigAlgParams() const;
    OctetSeq getIssuerUniqueID() const;
    OctetSeq getSubjectUniqueID() const;
    BooleanSeq getKeyUsage() const;        // digitalSignature first; empty when the certificate is for anything
    int32_t getBasicConstraints() const;   // how many authorities may follow this one; -1 when it is none
    bool equals(const X509Certificate& other) const;
    int32_t hashCode() const;
    OctetSeq getEncoded() const;
    void verify(const X509Certificate& signer) const;
    CorvString toString() const;
    Digest getMD5Digest() const;
    Digest getSHA1Digest() const;
    OctetSeq getModulus() const;
    OctetSeq getPublicExponent() const;
    StringSeq getCriticalExtensionOIDs() const;
    StringSeq getNonCriticalExtensionOIDs() const;
    OctetSeq getExtensionValue(const char* identifier) const;
    bool hasUnsupportedCriticalExtension() const;
    CertInfo getCertInfo() const;
};
using X509Certificate_ptr = X509Certificate;   // holds a reference of its own
using X509CertificateChain = CorvSequence<X509Certificate_ptr>;

class SSLSessionInfo : public Proxy {
public:
    using Proxy::Proxy;
    static constexpr char name[] = "KtxSecurity::SSLSessionInfo";

    X509Certificate getCertificate() const;   // that of this end
    X509CertificateChain getCertificateChain() const;
    X509Certificate getPeerCertificate() const;
    X509CertificateChain getPeerCertificateChain() const;
    CorvString getProperty(const char* name) const;
};

class SSLServiceProvider : public Proxy {
public:
    using Proxy::Proxy;
    static constexpr char name[] = "KtxSecurity::SSLServiceProvider";
    static constexpr char repository_id[] = "IDL:KtxSecurity/SSLServiceProvider:1.0";

    CorvString setGlobalProperty(const char* name, const char* text) const;
    StringSeq getGlobalProperty(const char* name) const;
};

}   // namespace KtxSecurity
