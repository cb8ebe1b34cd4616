// Questions that only the application can answer: whether to trust a server, which certificate to show, and its PIN.

#include <gtest/gtest.h>

#include "appserver/security/callback_component.h"
#include "fixture.h"

using namespace secured;
using KtxSecurity::SSLSessionInfo;

namespace {

// A component of this program that answers as a test wants it, and notes what it is asked.
struct Answers {
    // With 1 a doubt is accepted. The tests try 0, 2 and -1 as refusals.
    int32_t trust = 1;
    std::string label;
    // getPin() takes the first one each time, and aborts when none is left.
    std::vector<std::string> pins;   // one after the other
    // One line for each question, so a comparison covers their number and their order too.
    std::string asked;
    // Runs within each question, while the session is at hand. The default does nothing, because
    // calling an empty function would throw.
    std::function<void(const SSLSessionInfo&)> look = [](const SSLSessionInfo&) {};
} answers;

// The session is the first argument of all three questions. Handlers that have no use for it must
// still call this, or their next read would begin at the wrong place in the stream.
SSLSessionInfo sessionIn(CorvStream* request) {
    SSLSessionInfo session;
    request->readObjectRef(session.out());
    answers.look(session);
    return session;
}

void trustVerify(CorvStream* request, void*) {
    const SSLSessionInfo session = sessionIn(request);
    int32_t reason = 0;
    request->readLong(&reason);
    // For example "trust 1 localhost": the reason as a number, then the host that was asked for.
    answers.asked += "trust " + std::to_string(reason) + " " + session.getProperty("host").get() + "\n";
    request->writeLong(answers.trust);
}

void getCertificateLabel(CorvStream* request, void*) {
    sessionIn(request);
    uint32_t count = 0;
    request->readUnsignedLong(&count);
    answers.asked += "label";
    // Reads as many labels as the count says, which gives a line like "label anna bert".
    while (count--) {
        CorvString label;
        request->readString(label.out());
        answers.asked += std::string(" ") + label.get();
    }
    answers.asked += "\n";
    request->writeString(answers.label.c_str());
}

void getPin(CorvStream* request, void*) {
    sessionIn(request);
    // Neither true nor false, so a flag that didn't arrive would show up as "pin 9".
    uint8_t wasWrong = 9;
    request->readBoolean(&wasWrong);
    answers.asked += "pin " + std::to_string(wasWrong) + "\n";
    // Stands for a person who cancels: the id of the exception is written in place of a result,
    // and the status says how to read it.
    if (answers.pins.empty()) {
        request->beginUserException();
        request->writeString("IDL:KtxSecurity/UserAbortedException:1.0");
        request->status = corv_user_exception;
        return;
    }
    // A copy, since the erase below ends the item that front() refers to.
    const std::string pin = answers.pins.front();
    answers.pins.erase(answers.pins.begin());
    // Written as counted bytes, without a closing zero.
    request->writeOctets(reinterpret_cast<const uint8_t*>(pin.data()), static_cast<uint32_t>(pin.size()));
}

// Sets up what the tests share. The answers are global, so the constructor puts them back to their
// defaults, and the destructor clears both properties so that later tests in this process don't
// ask this component or offer these certificates.
class Questions : public testing::Test {
protected:
    Questions() {
        answers = {};
        setProperty("CAFile", certificates_.file("ca"));
        setProperty("callbackImpl", "rari80.dll/test/answers");
    }
    ~Questions() override {
        for (const char* name : {"callbackImpl", "Certificates"}) setProperty(name, "");
    }

    // Destroyed after the destructor's body, so it still exists while the properties that lead to
    // it are cleared.
    TestCertificates certificates_;
};

}   // namespace

// Ties the questions to their handlers by name. A new question needs an entry here as well as a
// function above.
KZ_API void _sk_test_answers(CorvCallbackRegistration* registration) {
    registration->add(registration, "trustVerify", trustVerify);
    registration->add(registration, "getCertificateLabel", getCertificateLabel);
    registration->add(registration, "getPin", getPin);
}

TEST_F(Questions, OfTrustAreAskedAboutEachDoubt) {
    certificates_.authority("stranger");
    // Doubtful in two ways: the authority is not the one in CAFile, and the name is not localhost.
    certificates_.issue("server", "DNS:shop.example", 30, "", "stranger");
    const OtherProcess server(serving(certificates_, "server"));
    const std::string address = "iiops://localhost:" + portOf(server) + "/Probe";

    setProperty("callbackImpl", "");
    EXPECT_TRUE(isRefused(call(address)));   // nobody is there to trust it
    setProperty("callbackImpl", "rari80.dll/test/answers");
    // The full question comes again in each round, so a refusal isn't remembered for the next
    // call.
    for (const int32_t refusal : {0, 2, -1}) {
        answers.trust = refusal;
        answers.asked = "";
        EXPECT_TRUE(isRefused(call(address))) << refusal;
        // The first refusal ends it, and the second doubt isn't asked about.
        EXPECT_EQ(answers.asked, "trust 1 localhost\n") << refusal;
    }
    answers.trust = 1;
    answers.asked = "";
    EXPECT_EQ(call(address), corv_ok);
    // Accepting the unknown authority (1) doesn't cover the wrong host (4), which gets a question
    // of its own.
    EXPECT_EQ(answers.asked, "trust 1 localhost\ntrust 4 localhost\n");
}

TEST_F(Questions, TellAllOfTheCertificate) {
    certificates_.authority("stranger");
    // The name fits, so the authority is the one doubt. It brings about the question in which the
    // checks below run.
    certificates_.issue("server", "DNS:localhost", 30, "", "stranger");
    const OtherProcess server(serving(certificates_, "server"));
    // Without this the test would pass even if the question never came and none of the checks ran.
    bool hasLooked = false;
    answers.look = [&](const SSLSessionInfo& session) {
        hasLooked = true;
        // The client has been given no certificate of its own.
        EXPECT_THROW(session.getCertificate(), KtxSecurity::NoCertificateException);
        EXPECT_STREQ(session.getProperty("port").get(), portOf(server).c_str());
        EXPECT_THROW(session.getProperty("colour"), KtxSecurity::InvalidPropertyException);
        EXPECT_EQ(session.getPeerCertificateChain().length, 1u);

        const KtxSecurity::X509Certificate peer = session.getPeerCertificate(), same = session.getPeerCertificate();
        EXPECT_STREQ(peer.getSubjectDN().get(), "CN=server");
        EXPECT_STREQ(peer.getIssuerDN().get(), "CN=Authority stranger");
        EXPECT_EQ(peer.getVersion(), 3);
        // Dates are counted in days, so the tolerance of 0.001 is about 86 seconds.
        EXPECT_NEAR(peer.getNotAfter() - peer.getNotBefore(), 30, 0.001);
        EXPECT_NO_THROW(peer.checkCurrentValidity());
        EXPECT_THROW(peer.checkValidity(peer.getNotAfter() + 1), KtxSecurity::CertificateExpiredException);
        EXPECT_THROW(peer.checkValidity(peer.getNotBefore() - 1), KtxSecurity::CertificateNotYetValidException);
        EXPECT_TRUE(peer.equals(same));
        EXPECT_EQ(peer.hashCode(), same.hashCode());
        EXPECT_EQ(peer.getMD5Digest().length, 16u);
        EXPECT_EQ(peer.getSHA1Digest().length, 20u);
        // This is ECDSA with SHA-256.
        EXPECT_STREQ(peer.getSigAlgOID().get(), "1.2.840.10045.4.3.2");
        EXPECT_EQ(peer.getModulus().length, 0u);   // it isn't of that kind
        EXPECT_EQ(peer.getBasicConstraints(), -1);
        EXPECT_EQ(peer.getKeyUsage().length, 0u);
        EXPECT_EQ(peer.getCriticalExtensionOIDs().length, 0u);
        // The alternative names of the subject, where DNS:localhost stands. The extension asked
        // for next holds those of the issuer, and there are none.
        EXPECT_GT(peer.getExtensionValue("2.5.29.17").length, 0u);
        EXPECT_THROW(peer.getExtensionValue("2.5.29.18"), KtxSecurity::NoSuchExtensionException);
        EXPECT_FALSE(peer.hasUnsupportedCriticalExtension());
        EXPECT_STREQ(peer.getCertInfo()[7].get(), "server");

        // It becomes another one: that of its authority.
        KtxSecurity::X509Certificate other = session.getPeerCertificate();
        const std::string authority = certificates_.bytes("stranger");
        KtxSecurity::OctetSeq bytes(static_cast<uint32_t>(authority.size()));
        std::memcpy(bytes.buffer, authority.data(), authority.size());
        bytes.length = static_cast<uint32_t>(authority.size());
        other.setCertificateData(bytes);
        EXPECT_NO_THROW(peer.verify(other));
        // The certificate wasn't signed with its own key, so it can't vouch for itself.
        EXPECT_THROW(peer.verify(peer), KtxSecurity::SignatureException);
        // An authority without a limit on the length of the chain, where the server's certificate
        // gave -1 for being none.
        EXPECT_EQ(other.getBasicConstraints(), INT32_MAX);
        EXPECT_EQ(other.getEncoded().length, authority.size());
        EXPECT_EQ(other.getCriticalExtensionOIDs().length, 1u);
        // Keeps the buffer but shortens it to five bytes, which is no whole certificate.
        bytes.length = 5;
        EXPECT_THROW(other.setCertificateData(bytes), KtxSecurity::CertificateParsingException);
    };
    EXPECT_EQ(call("iiops://localhost:" + portOf(server) + "/Probe"), corv_ok);
    EXPECT_TRUE(hasLooked);
}

TEST_F(Questions, OfTheCertificateAndItsPin) {
    certificates_.issue("server", "DNS:localhost");
    certificates_.issue("anna", "DNS:anna", 30, "4711");
    certificates_.issue("bert", "DNS:bert");
    const std::string folder = certificates_.folderOf({"anna", "bert"});
    setProperty("Certificates", folder);
    const std::string labels = "label anna bert\n";
    // The flag of a PIN question is 0 at first and 1 after a wrong PIN. There are three tries, so
    // the right PIN in fourth place is never fetched. The certificate "bert" has no PIN and leads
    // to no such question. An empty label or one that wasn't offered ends in a refusal, since this
    // server wants a certificate.
    const struct {
        const char* label;
        std::vector<std::string> pins;
        bool isGood;
        std::string asked;
    } cases[] = {
        {"anna", {"4711"}, true, labels + "pin 0\n"},
        {"anna", {"1234", "4711"}, true, labels + "pin 0\npin 1\n"},
        {"anna", {"1234", "1235", "1236", "4711"}, false, labels + "pin 0\npin 1\npin 1\n"},
        {"anna", {}, false, labels + "pin 0\n"},
        {"bert", {}, true, labels},
        {"", {}, false, labels},
        {"../ca.pem", {}, false, labels},
    };
    for (const auto& each : cases) {
        answers.label = each.label;
        answers.pins = each.pins;
        answers.asked = "";
        // A new server for each case, so that the questions are asked anew.
        const OtherProcess server(serving(certificates_, "server", {.authority = "ca"}));
        const int32_t status = call("iiops://localhost:" + portOf(server) + "/Probe");
        EXPECT_TRUE(each.isGood ? status == corv_ok : isRefused(status)) << each.label << ": " << status;
        EXPECT_EQ(answers.asked, each.asked);
    }
}

// A person takes his time. The server has given up by then, and is called once more.
TEST_F(Questions, MayTakeLong) {
    certificates_.issue("server", "DNS:localhost");
    certificates_.issue("anna", "DNS:anna", 30, "4711");
    setProperty("Certificates", certificates_.folderOf({"anna"}));
    const OtherProcess server(serving(certificates_, "server", {.authority = "ca", .callSeconds = 1}));
    answers.label = "anna";
    answers.pins = {"4711"};
    // Label and PIN take 1.3 seconds each, while the server waits for one second.
    answers.look = [](const SSLSessionInfo&) { std::this_thread::sleep_for(std::chrono::milliseconds(1300)); };
    EXPECT_EQ(call("iiops://localhost:" + portOf(server) + "/Probe"), corv_ok);
    // Each question stands here once, so the second attempt used the answers of the first.
    EXPECT_EQ(answers.asked, "label anna\npin 0\n");
}

// Connections come and go, and nobody wants to type his PIN for each.
TEST_F(Questions, AreAskedOnceForEachServer) {
    certificates_.authority("stranger");
    certificates_.issue("server", "DNS:localhost", 30, "", "stranger");
    certificates_.issue("anna", "DNS:anna", 30, "4711");
    setProperty("Certificates", certificates_.folderOf({"anna"}));
    answers.label = "anna";
    answers.pins = {"4711"};
    // A plain server is started just to learn a free port. It is a temporary and ends before the
    // address is put together, so the port can be used again.
    const std::string port = portOf(OtherProcess(servingInPlain)), address = "iiops://localhost:" + port + "/Probe";
    // The fixed port keeps the address the same over all three servers.
    const ServerOptions options = {.authority = "ca", .port = port};
    auto server = std::make_unique<OtherProcess>(serving(certificates_, "server", options));
    // Held across the restarts, while each call() makes and drops a reference of its own.
    const corvane::Reference kept = corvane::Broker().find(address.c_str());
    EXPECT_EQ(call(address), corv_ok);
    const std::string asked = answers.asked;
    EXPECT_EQ(asked, "trust 1 localhost\nlabel anna\npin 0\n");

    // The old process has to be gone before the new one can take over its port.
    server.reset();
    server = std::make_unique<OtherProcess>(serving(certificates_, "server", options));
    // Begins as a refusal so that the loop is entered.
    int32_t status = corv_comm_failure;
    for (int i = 0; i < 3 && isRefused(status); ++i)
        status = call(address);   // the first call may find the old connection
    EXPECT_EQ(status, corv_ok);
    // Same address and same certificate: neither trust nor PIN is asked for again.
    EXPECT_EQ(answers.asked, asked);

    // Another certificate is another server, whatever its address is.
    server.reset();
    certificates_.issue("server", "DNS:localhost", 30, "", "stranger");
    server = std::make_unique<OtherProcess>(serving(certificates_, "server", options));
    status = corv_comm_failure;
    for (int i = 0; i < 3 && isRefused(status); ++i) status = call(address);
    // Trust was given to the old certificate and is asked for again. The label and the PIN are
    // still remembered.
    EXPECT_EQ(answers.asked, asked + "trust 1 localhost\n");
}
