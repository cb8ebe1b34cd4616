/*
 * Answers calls on an X.509 certificate that lives in this process. A call arrives with a stream
 * and an operation's name; the name is looked up in a table, and the entry found there reads its
 * arguments from the stream and writes the reply to the same stream. The functions ahead of the
 * class turn OpenSSL's structures into strings and byte vectors for these replies. The certificate
 * can be exchanged while other threads use the object, so a mutex guards it and a call works on a
 * reference of its own. Failures go back as named exceptions or as a status of the stream.
 */
#include "certificate.h"

#include <openssl/core_names.h>
#include <openssl/err.h>
#include <climits>
#include <cstring>
#include <ctime>
#include <mutex>
#include <new>
#include <vector>

#include "../references.h"
#include "replies.h"

namespace security {

namespace {

using Bytes = std::vector<uint8_t>;

// ---- what OpenSSL tells, as values

template <class Encode>
Bytes encoded(Encode encode) {   // by one of its functions i2d_…
    // The functions i2d_… tell the size when they get null and write when they get the address of
    // a pointer. They move that pointer past what they wrote, so they are given a copy of it. With
    // an empty vector the second call has to be left out: its pointer may be null, and then
    // OpenSSL would allocate a buffer itself, which nobody here would free.
    const int size = encode(nullptr);
    Bytes made(size > 0 ? static_cast<size_t>(size) : 0);
    uint8_t* end = made.data();
    if (!made.empty()) encode(&end);
    return made;
}

// Integers, bit strings and octet strings share one structure in OpenSSL, so this serves for
// serial numbers, signatures and extensions alike. Null, as for a part that the certificate lacks,
// becomes an empty vector.
Bytes bytesOf(const ASN1_STRING* text) {
    if (!text) return {};
    const uint8_t* data = ASN1_STRING_get0_data(text);
    return Bytes(data, data + ASN1_STRING_length(text));
}

std::string textOf(const ASN1_OBJECT* object) {
    char text[128];
    const int size = OBJ_obj2txt(text, sizeof text, object, 1);
    return size > 0 && size < static_cast<int>(sizeof text) ? text : "";
}

// Collects what one of OpenSSL's printing functions writes. The data belong to the BIO and have no
// terminating zero, so they are copied by their length before the BIO goes.
template <class Print>
std::string printed(Print print) {
    const File memory(BIO_new(BIO_s_mem()));
    if (!memory) throw std::bad_alloc();
    print(memory.get());
    const char* text;
    const long size = BIO_get_mem_data(memory.get(), &text);
    return std::string(text, static_cast<size_t>(size));
}

std::string nameOf(const X509_NAME* name) {
    // RFC 2253 puts the last part first: a name stored as C=DE, CN=Müller becomes
    // "CN=Müller,C=DE". Without ESC_MSB removed from the flags, the ü would come out as escaped
    // bytes rather than as UTF-8.
    return printed([&](BIO* out) { X509_NAME_print_ex(out, name, 0, XN_FLAG_RFC2253 & ~ASN1_STRFLGS_ESC_MSB); });
}

std::string partOf(const X509_NAME* name, int part) {
    // Searching from -1 begins with the first entry. If a name has several entries of this kind,
    // such as two organizational units, the first one counts.
    const int place = X509_NAME_get_index_by_NID(name, part, -1);
    if (place < 0) return "";
    uint8_t* text = nullptr;
    // OpenSSL allocates the text, whatever the encoding in the certificate was, and it has to be
    // freed here. On failure the size is negative and the result is empty.
    const int size = ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, place)));
    const std::string found(reinterpret_cast<const char*>(text), size > 0 ? static_cast<size_t>(size) : 0);
    OPENSSL_free(text);
    return found;
}

std::string hexadecimal(const Bytes& bytes) {
    std::string text;
    for (const uint8_t byte : bytes) {
        text += "0123456789ABCDEF"[byte >> 4];
        text += "0123456789ABCDEF"[byte & 15];
    }
    return text;
}

constexpr double seconds_of_day = 86400, first_day_of_unix = 40587;

// Days come with their fraction: 1970-01-02 12:00 UTC is 129600 seconds, or 1.5 days, and so
// 40588.5. It has to be timegm, since mktime would take the parts for local time and shift the day
// by the zone's offset.
double dayOf(const ASN1_TIME* time) {
    tm parts = {};
    ASN1_TIME_to_tm(time, &parts);
    return static_cast<double>(timegm(&parts)) / seconds_of_day + first_day_of_unix;
}
// The same moment for people to read, in UTC too. A time that can't be read gives "".
std::string textOf(const ASN1_TIME* time) {
    tm parts = {};
    char text[32] = "";
    if (ASN1_TIME_to_tm(time, &parts)) std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &parts);
    return text;
}

// The digest covers the whole encoded certificate, signature included. It is empty if it can't be
// made.
Bytes digestOf(const X509* certificate, const EVP_MD* kind) {
    uint8_t digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (!X509_digest(certificate, kind, digest, &size)) return {};
    return Bytes(digest, digest + size);
}

Bytes numberOfKey(X509* certificate, const char* name) {   // "" for keys that aren't of the kind RSA
    BIGNUM* number = nullptr;
    // OpenSSL allocates the number because the pointer is null, so it is freed below. Keys without
    // a parameter of this name give an empty vector.
    if (!EVP_PKEY_get_bn_param(X509_get0_pubkey(certificate), name, &number)) return {};
    Bytes bytes(static_cast<size_t>(BN_num_bytes(number)));
    // The highest byte comes first, with neither a sign byte nor leading zeros: the exponent 65537
    // becomes 01 00 01.
    BN_bn2bin(number, bytes.data());
    BN_free(number);
    return bytes;
}

// ---- what replies consist of

void write(CorvStream& call, const std::string& text) {
    call.writeString(text.c_str());
}
void write(CorvStream& call, const Bytes& bytes) {
    call.writeOctets(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

// The buffer that readOctets hands out belongs to the caller. It is copied and released here, so
// that the operations needn't care about it.
Bytes takeBytes(CorvStream& call) {
    uint8_t* bytes = nullptr;
    uint32_t count = 0;
    call.readOctets(&bytes, &count);
    const Bytes taken(bytes, bytes + count);
    CorvMemory__free(bytes, 1);
    return taken;
}

// Holds a reference of its own to the certificate, which use() exchanges and current() shares.
// Both may run on several threads at once.
class CertificateObject final : public LocalObject {
public:
    explicit CertificateObject(X509* certificate) { use(certificate); }

    bool isA(const char* repositoryId) const override {
        return std::strcmp(repositoryId, "IDL:KtxSecurity/X509Certificate:1.0") == 0;
    }
    void call(CorvStream& stream, const char* operation) override;

private:
    struct Request {
        CertificateObject& self;
        // Held by call() for as long as the operation runs. It stays valid even when the
        // operation, or another thread, gives the object a different certificate meanwhile.
        X509* certificate;   // its own
        CorvStream& call;
    };
    struct Operation {
        const char* name;
        // A plain function pointer, so the entries can't capture anything: whatever they need has
        // to come with the Request.
        void (*answer)(Request on);
    };
    static const Operation operations[];

    void use(X509* certificate) {
        // The new reference is made before the lock is taken, and the old one goes after the lock
        // is released, since replaced is declared first and so destroyed last. Keep this order, so
        // that freeing a certificate doesn't happen under the lock.
        Certificate replaced = shared(certificate);
        std::lock_guard lock(guard_);
        certificate_.swap(replaced);
    }
    Certificate current() const {
        // The reference has to be added under the lock. Otherwise use() on another thread could
        // free the certificate between reading the pointer and sharing it.
        std::lock_guard lock(guard_);
        return shared(certificate_.get());
    }
    // The certificate that is an argument. It must be one of this library's.
    static Certificate takeCertificate(CorvStream& call) {
        CorvObjectRef* reference = nullptr;
        call.readObjectRef(&reference);
        // A nil reference, an object behind the broker and a local object of another class all end
        // up as null here.
        const auto* object = reference ? dynamic_cast<CertificateObject*>(reference->local.get()) : nullptr;
        Certificate taken = object ? object->current() : nullptr;
        // The certificate has its own reference by now, so the argument can go. An error that
        // reading has already left in the stream is kept and not replaced by corv_bad_param.
        delete_CorvObjectRef(reference);
        if (!taken && call.isOk()) call.status = corv_bad_param;
        return taken;
    }
    // X509_cmp_time gives a negative result for equal times as well. So a certificate is valid
    // from the very second of notBefore, and counts as expired from the very second of notAfter.
    static void checkValidity(X509* certificate, CorvStream& call, time_t when) {
        if (X509_cmp_time(X509_get0_notBefore(certificate), &when) > 0)
            throwException(call, "CertificateNotYetValidException", {textOf(X509_get0_notBefore(certificate))});
        else if (X509_cmp_time(X509_get0_notAfter(certificate), &when) < 0)
            throwException(call, "CertificateExpiredException", {textOf(X509_get0_notAfter(certificate))});
    }
    static void verify(X509* certificate, CorvStream& call);
    static void writeExtensions(X509* certificate, CorvStream& call, bool critical);
    static void writeExtension(X509* certificate, CorvStream& call);
    static void writeSummary(X509* certificate, CorvStream& call);

    // Guards certificate_. It is mutable because current() is const and has to lock it.
    mutable std::mutex guard_;
    Certificate certificate_;
};

// Checks this certificate against the one in the argument, whose key should have signed it. The
// dates come first, then the algorithm, the kind of key and last the signature, and the first
// check that fails determines the exception.
void CertificateObject::verify(X509* certificate, CorvStream& call) {
    const Certificate signer = takeCertificate(call);
    call.endRequest();
    // Nothing to report here: takeCertificate has set the status.
    if (!signer) return;
    checkValidity(certificate, call, std::time(nullptr));
    if (!call.isOk()) return;
    int digest, key;
    EVP_PKEY* signersKey = X509_get0_pubkey(signer.get());
    // The signature's algorithm tells the kind of key it needs. If it needs RSA and the signer has
    // an elliptic curve key, the answer is InvalidKeyException, not a signature that doesn't
    // match. X509_verify can also return negative values when it couldn't check at all, hence the
    // comparison with 1.
    if (!X509_get_signature_info(certificate, &digest, &key, nullptr, nullptr))
        throwException(call, "NoSuchAlgorithmException", {textOf(X509_get0_tbs_sigalg(certificate)->algorithm)});
    else if (!signersKey || !EVP_PKEY_is_a(signersKey, OBJ_nid2sn(key)))
        throwException(call, "InvalidKeyException", {nameOf(X509_get_subject_name(signer.get()))});
    else if (X509_verify(certificate, signersKey) != 1)
        throwException(call, "SignatureException", {nameOf(X509_get_subject_name(signer.get()))});
}

void CertificateObject::writeExtensions(X509* certificate, CorvStream& call, bool critical) {
    // The number of names goes ahead of them in the reply, so they are collected first. A
    // certificate with extensions, but none of the wanted sort, gives a count of 0; one without
    // extensions gives the exception.
    std::vector<std::string> names;
    const int count = X509_get_ext_count(certificate);
    if (count <= 0) return throwException(call, "NoExtensionException", {"The certificate has no extensions"});
    for (int i = 0; i < count; ++i) {
        X509_EXTENSION* extension = X509_get_ext(certificate, i);
        if (X509_EXTENSION_get_critical(extension) == critical)
            names.push_back(textOf(X509_EXTENSION_get_object(extension)));
    }
    call.writeUnsignedLong(static_cast<uint32_t>(names.size()));
    for (const std::string& name : names) write(call, name);
}

void CertificateObject::writeExtension(X509* certificate, CorvStream& call) {
    const std::string wanted = takeText(call);
    call.endRequest();
    // The wanted name is the dotted form that writeExtensions hands out. The reply has the content
    // of the extension's octet string, which is itself encoded, and comes from the first extension
    // with that name.
    for (int i = 0; i < X509_get_ext_count(certificate); ++i) {
        X509_EXTENSION* extension = X509_get_ext(certificate, i);
        if (textOf(X509_EXTENSION_get_object(extension)) == wanted)
            return write(call, bytesOf(X509_EXTENSION_get_data(extension)));
    }
    throwException(call, "NoSuchExtensionException", {wanted});
}

// 28 texts: what a person wants to see at a glance.
void CertificateObject::writeSummary(X509* certificate, CorvStream& call) {
    // The texts have no labels, so their positions tell what they are, and a missing one has to be
    // written as "". The sum is 6 texts, then 8 each for subject and issuer, 2 about the key, 3
    // digests and 1 for authorities: 28.
    const ASN1_INTEGER* number = X509_get0_serialNumber(certificate);
    EVP_PKEY* key = X509_get0_pubkey(certificate);
    // OpenSSL counts versions from 0, so version 3 is stored as 2.
    write(call, std::to_string(X509_get_version(certificate) + 1));
    write(call, hexadecimal(bytesOf(number)));
    write(call, OBJ_nid2ln(X509_get_signature_nid(certificate)));
    write(call, textOf(X509_get0_tbs_sigalg(certificate)->algorithm));
    write(call, textOf(X509_get0_notBefore(certificate)));
    write(call, textOf(X509_get0_notAfter(certificate)));
    for (const X509_NAME* name : {X509_get_subject_name(certificate), X509_get_issuer_name(certificate)}) {
        write(call, nameOf(name));
        for (const int part : {NID_commonName, NID_organizationName, NID_organizationalUnitName, NID_localityName,
                               NID_stateOrProvinceName, NID_countryName, NID_pkcs9_emailAddress})
            write(call, partOf(name, part));
    }
    write(call, key ? OBJ_nid2ln(EVP_PKEY_get_base_id(key)) : "");
    write(call, key ? std::to_string(EVP_PKEY_get_bits(key)) : "");
    write(call, hexadecimal(digestOf(certificate, EVP_md5())));
    write(call, hexadecimal(digestOf(certificate, EVP_sha1())));
    write(call, hexadecimal(digestOf(certificate, EVP_sha256())));
    // X509_check_ca also recognizes authorities by other signs than basic constraints, such as a
    // self-signed certificate of version 1. So "CA" can stand here while getBasicConstraints
    // answers -1.
    write(call, X509_check_ca(certificate) ? "CA" : "");
}

// The names are what callers send, so they must stay as they are. Entries with arguments read them
// before they write, because requests and replies share the stream.
const CertificateObject::Operation CertificateObject::operations[] = {
    {"setCertificateData",
     [](Request on) {
         const Bytes bytes = takeBytes(on.call);
         on.call.endRequest();
         // d2i_X509 moves the pointer it gets, hence a separate one. The object takes its own
         // reference in use(), and the one read here is released at the end.
         const uint8_t* end = bytes.data();
         const Certificate read(d2i_X509(nullptr, &end, static_cast<long>(bytes.size())));
         if (read)
             on.self.use(read.get());
         else
             throwException(on.call, "CertificateParsingException", {"These bytes are no on.certificate"});
     }},
    {"setCertificate",
     [](Request on) {
         // If the argument is unusable, the object keeps its certificate and the status tells of
         // the error.
         if (const Certificate taken = takeCertificate(on.call)) on.self.use(taken.get());
     }},
    {"checkCurrentValidity", [](Request on) { checkValidity(on.certificate, on.call, std::time(nullptr)); }},
    {"checkValidity",
     [](Request on) {
         // The reverse of dayOf: 40588.5 becomes 1.5 days after the start of 1970, or 129600
         // seconds.
         double day = 0;
         if (on.call.readDouble(&day))
             checkValidity(on.certificate, on.call, static_cast<time_t>((day - first_day_of_unix) * seconds_of_day));
     }},
    {"getVersion", [](Request on) { on.call.writeLong(static_cast<int32_t>(X509_get_version(on.certificate)) + 1); }},
    {"getSerialNumber", [](Request on) { write(on.call, bytesOf(X509_get0_serialNumber(on.certificate))); }},
    {"getIssuerDN", [](Request on) { write(on.call, nameOf(X509_get_issuer_name(on.certificate))); }},
    {"getSubjectDN", [](Request on) { write(on.call, nameOf(X509_get_subject_name(on.certificate))); }},
    {"getNotBefore", [](Request on) { on.call.writeDouble(dayOf(X509_get0_notBefore(on.certificate))); }},
    {"getNotAfter", [](Request on) { on.call.writeDouble(dayOf(X509_get0_notAfter(on.certificate))); }},
    {"getTBSCertificate",
     [](Request on) { write(on.call, encoded([&](uint8_t** out) { return i2d_re_X509_tbs(on.certificate, out); })); }},
    {"getSignature",
     [](Request on) {
         const ASN1_BIT_STRING* signature;
         X509_get0_signature(&signature, nullptr, on.certificate);
         write(on.call, bytesOf(signature));
     }},
    {"getSigAlgName", [](Request on) { write(on.call, OBJ_nid2ln(X509_get_signature_nid(on.certificate))); }},
    {"getSigAlgOID", [](Request on) { write(on.call, textOf(X509_get0_tbs_sigalg(on.certificate)->algorithm)); }},
    {"getSigAlgParams",
     [](Request on) {
         // Parameters may be missing, as with ECDSA, and the reply is empty then. That differs
         // from an explicit NULL, as RSA signatures often have it, which is encoded as 05 00.
         const ASN1_TYPE* parameters = X509_get0_tbs_sigalg(on.certificate)->parameter;
         write(on.call, parameters ? encoded([&](uint8_t** out) { return i2d_ASN1_TYPE(parameters, out); }) : Bytes());
     }},
    {"getIssuerUniqueID",
     [](Request on) {
         // Null if the certificate has no such field; bytesOf makes it empty.
         const ASN1_BIT_STRING* id;
         X509_get0_uids(on.certificate, &id, nullptr);
         write(on.call, bytesOf(id));
     }},
    {"getSubjectUniqueID",
     [](Request on) {
         const ASN1_BIT_STRING* id;
         X509_get0_uids(on.certificate, nullptr, &id);
         write(on.call, bytesOf(id));
     }},
    {"getKeyUsage",
     [](Request on) {   // digitalSignature, nonRepudiation, keyEncipherment, … decipherOnly
         constexpr uint32_t uses[] = {KU_DIGITAL_SIGNATURE, KU_NON_REPUDIATION, KU_KEY_ENCIPHERMENT,
                                      KU_DATA_ENCIPHERMENT, KU_KEY_AGREEMENT,   KU_KEY_CERT_SIGN,
                                      KU_CRL_SIGN,          KU_ENCIPHER_ONLY,   KU_DECIPHER_ONLY};
         // Without the extension, the key's use isn't limited, and the reply is an empty sequence
         // rather than nine times false. With it there are nine values, whose order callers depend
         // on. The flag has to be asked for, as X509_get_key_usage sets all bits when the
         // extension is missing.
         const bool isLimited = X509_get_extension_flags(on.certificate) & EXFLAG_KUSAGE;
         on.call.writeUnsignedLong(isLimited ? std::size(uses) : 0);
         for (const uint32_t use : uses)
             if (isLimited) on.call.writeBoolean(X509_get_key_usage(on.certificate) & use);
     }},
    {"getBasicConstraints",
     [](Request on) {   // how many authorities may follow an authority; -1 for others
         // The length is -1 if the certificate sets no limit. So an authority with limit 0 gives
         // 0, one without a limit gives 2147483647, and a server's certificate gives -1.
         const long length = X509_get_pathlen(on.certificate);
         const bool isAuthority = X509_get_extension_flags(on.certificate) & EXFLAG_CA;
         on.call.writeLong(!isAuthority ? -1 : length < 0 ? INT32_MAX : static_cast<int32_t>(length));
     }},
    {"equals",
     [](Request on) {
         const Certificate other = takeCertificate(on.call);
         on.call.writeBoolean(other && X509_cmp(on.certificate, other.get()) == 0);
     }},
    {"hashCode",
     [](Request on) {
         // The first four bytes of the digest, in the machine's byte order. Certificates that are
         // equal for equals have the same encoding and so the same code.
         int32_t code = 0;
         const Bytes digest = digestOf(on.certificate, EVP_sha256());
         if (digest.size() >= sizeof code) std::memcpy(&code, digest.data(), sizeof code);
         on.call.writeLong(code);
     }},
    {"getEncoded",
     [](Request on) { write(on.call, encoded([&](uint8_t** out) { return i2d_X509(on.certificate, out); })); }},
    {"verify", [](Request on) { verify(on.certificate, on.call); }},
    {"toString", [](Request on) { write(on.call, printed([&](BIO* out) { X509_print(out, on.certificate); })); }},
    {"getMD5Digest", [](Request on) { write(on.call, digestOf(on.certificate, EVP_md5())); }},
    {"getSHA1Digest", [](Request on) { write(on.call, digestOf(on.certificate, EVP_sha1())); }},
    {"getModulus", [](Request on) { write(on.call, numberOfKey(on.certificate, OSSL_PKEY_PARAM_RSA_N)); }},
    {"getPublicExponent", [](Request on) { write(on.call, numberOfKey(on.certificate, OSSL_PKEY_PARAM_RSA_E)); }},
    {"getCriticalExtensionOIDs", [](Request on) { writeExtensions(on.certificate, on.call, true); }},
    {"getNonCriticalExtensionOIDs", [](Request on) { writeExtensions(on.certificate, on.call, false); }},
    {"getExtensionValue", [](Request on) { writeExtension(on.certificate, on.call); }},
    {"hasUnsupportedCriticalExtension",
     [](Request on) { on.call.writeBoolean(X509_get_extension_flags(on.certificate) & EXFLAG_CRITICAL); }},
    {"getCertInfo", [](Request on) { writeSummary(on.certificate, on.call); }},
};

void CertificateObject::call(CorvStream& stream, const char* name) {
    for (const Operation& operation : operations) {
        if (std::strcmp(operation.name, name) != 0) continue;
        // Taken once, so that the whole operation sees the same certificate.
        const Certificate certificate = current();
        operation.answer({*this, certificate.get(), stream});
        // OpenSSL's list of errors belongs to the thread. What an operation left there could
        // otherwise be taken for an error of the next TLS call on this thread.
        ERR_clear_error();
        return;
    }
    stream.status = corv_bad_operation;
}

}   // namespace

std::shared_ptr<LocalObject> makeCertificateObject(X509* certificate) {
    return std::make_shared<CertificateObject>(certificate);
}

}   // namespace security
