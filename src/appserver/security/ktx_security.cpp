#include "appserver/security/ktx_security.h"

namespace KtxSecurity {

namespace {

using corvane::StubCall;

// ---- arguments

void write(CorvStream* call, const char* text) {
    call->writeString(text);
}
void write(CorvStream* call, const OctetSeq& bytes) {
    call->writeOctets(bytes.buffer, bytes.length);
}
void write(CorvStream* call, Date date) {
    call->writeDouble(date);
}
void write(CorvStream* call, const X509Certificate& certificate) {
    call->writeObjectRef(certificate.get());
}

// ---- results

void read(CorvStream* call, int32_t& out) {
    call->readLong(&out);
}
void read(CorvStream* call, bool& out) {
    uint8_t value = 0;
    call->readBoolean(&value);
    out = value != 0;
}
void read(CorvStream* call, uint8_t& out) {   // one of several
    call->readBoolean(&out);
}
void read(CorvStream* call, Date& out) {
    call->readDouble(&out);
}
void read(CorvStream* call, CorvString& out) {
    call->readString(out.out());
}
void read(CorvStream* call, X509Certificate& out) {
    call->readObjectRef(out.out());
}
void readBytes(CorvStream* call, OctetSeq& out) {
    uint8_t* bytes = nullptr;
    uint32_t count = 0;
    if (call->readOctets(&bytes, &count)) out.adopt(bytes, count);
}
void read(CorvStream* call, CertInfo& out) {
    for (CorvString& text : out) read(call, text);
}
// What a message announces isn't there yet, so the items are made as they come.
template <class Item>
void readItems(CorvStream* call, CorvSequence<Item>& out) {
    uint32_t count = 0;
    call->readUnsignedLong(&count);
    for (uint32_t i = 0; i < count && call->isOk(); ++i) {
        Item item{};
        read(call, item);
        if (!call->isOk()) return;
        if (out.length == out.maximum) {
            const uint32_t length = out.length;
            out.resize(2 * length);
            out.length = length;
        }
        out[out.length++] = std::move(item);
    }
}

using Declared = std::initializer_list<corvane::DeclaredException>;

// One whole call. `readResult` has its own way with each kind.
template <class Result, class Interface, class Read, class... Arguments>
Result ask(const Interface& proxy, const char* operation, Declared declared, Read readResult,
           const Arguments&... arguments) {
    StubCall call(Interface::name, operation, proxy.get());
    (write(call.stream(), arguments), ...);
    call.send();
    Result result{};
    if (call.stream()->isOk()) readResult(call.stream(), result);
    call.finish(declared);
    return result;
}

struct None {};
constexpr auto nothing = [](CorvStream*, None&) {};
constexpr auto value = [](CorvStream* call, auto& out) { read(call, out); };
constexpr auto octets = [](CorvStream* call, OctetSeq& out) {
    out = OctetSeq(1);   // stays when there are none
    readBytes(call, out);
};
constexpr auto items = [](CorvStream* call, auto& out) {
    out = std::remove_reference_t<decltype(out)>(1);
    readItems(call, out);
};

// As a call declares it.
template <class Thrown>
constexpr corvane::DeclaredException thrown = {Thrown::repository_id, Thrown::text_count,
                                               [](const std::vector<std::string>& texts) { throw Thrown(texts); }};
constexpr corvane::DeclaredException parsing = thrown<CertificateParsingException>,
                                     encoding = thrown<CertificateEncodingException>,
                                     expired = thrown<CertificateExpiredException>,
                                     notYetValid = thrown<CertificateNotYetValidException>,
                                     noCertificate = thrown<NoCertificateException>,
                                     noExtension = thrown<NoExtensionException>,
                                     invalidProperty = thrown<InvalidPropertyException>;

}   // namespace

void X509Certificate::setCertificateData(const OctetSeq& bytes) const {
    ask<None>(*this, "setCertificateData", {parsing, encoding}, nothing, bytes);
}
void X509Certificate::setCertificate(const X509Certificate& other) const {
    ask<None>(*this, "setCertificate", {parsing, encoding}, nothing, other);
}
void X509Certificate::checkCurrentValidity() const {
    ask<None>(*this, "checkCurrentValidity", {expired, notYetValid}, nothing);
}
void X509Certificate::checkValidity(Date date) const {
    ask<None>(*this, "checkValidity", {expired, notYetValid}, nothing, date);
}
int32_t X509Certificate::getVersion() const {
    return ask<int32_t>(*this, "getVersion", {}, value);
}
OctetSeq X509Certificate::getSerialNumber() const {
    return ask<OctetSeq>(*this, "getSerialNumber", {}, octets);
}
CorvString X509Certificate::getIssuerDN() const {
    return ask<CorvString>(*this, "getIssuerDN", {}, value);
}
CorvString X509Certificate::getSubjectDN() const {
    return ask<CorvString>(*this, "getSubjectDN", {}, value);
}
Date X509Certificate::getNotBefore() const {
    return ask<Date>(*this, "getNotBefore", {}, value);
}
Date X509Certificate::getNotAfter() const {
    return ask<Date>(*this, "getNotAfter", {}, value);
}
OctetSeq X509Certificate::getTBSCertificate() const {
    return ask<OctetSeq>(*this, "getTBSCertificate", {encoding}, octets);
}
OctetSeq X509Certificate::getSignature() const {
    return ask<OctetSeq>(*this, "getSignature", {}, octets);
}
CorvString X509Certificate::getSigAlgName() const {
    return ask<CorvString>(*this, "getSigAlgName", {}, value);
}
CorvString X509Certificate::getSigAlgOID() const {
    return ask<CorvString>(*this, "getSigAlgOID", {}, value);
}
OctetSeq X509Certificate::getSigAlgParams() const {
    return ask<OctetSeq>(*this, "getSigAlgParams", {}, octets);
}
OctetSeq X509Certificate::getIssuerUniqueID() const {
    return ask<OctetSeq>(*this, "getIssuerUniqueID", {}, octets);
}
OctetSeq X509Certificate::getSubjectUniqueID() const {
    return ask<OctetSeq>(*this, "getSubjectUniqueID", {}, octets);
}
BooleanSeq X509Certificate::getKeyUsage() const {
    return ask<BooleanSeq>(*this, "getKeyUsage", {}, items);
}
int32_t X509Certificate::getBasicConstraints() const {
    return ask<int32_t>(*this, "getBasicConstraints", {}, value);
}
bool X509Certificate::equals(const X509Certificate& other) const {
    return ask<bool>(*this, "equals", {}, value, other);
}
int32_t X509Certificate::hashCode() const {
    return ask<int32_t>(*this, "hashCode", {}, value);
}
OctetSeq X509Certificate::getEncoded() const {
    return ask<OctetSeq>(*this, "getEncoded", {encoding}, octets);
}
void X509Certificate::verify(const X509Certificate& signer) const {
    ask<None>(*this, "verify",
              {expired, notYetValid, encoding, thrown<NoSuchAlgorithmException>, thrown<InvalidKeyException>,
               thrown<SignatureException>},
              nothing, signer);
}
CorvString X509Certificate::toString() const {
    return ask<CorvString>(*this, "toString", {}, value);
}
Digest X509Certificate::getMD5Digest() const {
    return ask<Digest>(*this, "getMD5Digest", {}, octets);
}
Digest X509Certificate::getSHA1Digest() const {
    return ask<Digest>(*this, "getSHA1Digest", {}, octets);
}
OctetSeq X509Certificate::getModulus() const {
    return ask<OctetSeq>(*this, "getModulus", {}, octets);
}
OctetSeq X509Certificate::getPublicExponent() const {
    return ask<OctetSeq>(*this, "getPublicExponent", {}, octets);
}
StringSeq X509Certificate::getCriticalExtensionOIDs() const {
    return ask<StringSeq>(*this, "getCriticalExtensionOIDs", {noExtension}, items);
}
StringSeq X509Certificate::getNonCriticalExtensionOIDs() const {
    return ask<StringSeq>(*this, "getNonCriticalExtensionOIDs", {noExtension}, items);
}
OctetSeq X509Certificate::getExtensionValue(const char* identifier) const {
    return ask<OctetSeq>(*this, "getExtensionValue", {thrown<NoSuchExtensionException>}, octets, identifier);
}
bool X509Certificate::hasUnsupportedCriticalExtension() const {
    return ask<bool>(*this, "hasUnsupportedCriticalExtension", {}, value);
}
CertInfo X509Certificate::getCertInfo() const {
    return ask<CertInfo>(*this, "getCertInfo", {}, value);
}

X509Certificate SSLSessionInfo::getCertificate() const {
    return ask<X509Certificate>(*this, "getCertificate", {noCertificate}, value);
}
X509CertificateChain SSLSessionInfo::getCertificateChain() const {
    return ask<X509CertificateChain>(*this, "getCertificateChain", {noCertificate}, items);
}
X509Certificate SSLSessionInfo::getPeerCertificate() const {
    return ask<X509Certificate>(*this, "getPeerCertificate", {noCertificate}, value);
}
X509CertificateChain SSLSessionInfo::getPeerCertificateChain() const {
    return ask<X509CertificateChain>(*this, "getPeerCertificateChain", {noCertificate}, items);
}
CorvString SSLSessionInfo::getProperty(const char* name) const {
    return ask<CorvString>(*this, "getProperty", {invalidProperty}, value, name);
}

CorvString SSLServiceProvider::setGlobalProperty(const char* name, const char* text) const {
    return ask<CorvString>(*this, "setGlobalProperty", {invalidProperty, thrown<InvalidValueException>}, value, name,
                           text);
}
StringSeq SSLServiceProvider::getGlobalProperty(const char* name) const {
    return ask<StringSeq>(*this, "getGlobalProperty", {invalidProperty}, items, name);
}

}   // namespace KtxSecurity
