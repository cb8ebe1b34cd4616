// Connections that are secured with certificates: who gets one, and who doesn't.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <chrono>
#include <vector>

#include <gtest/gtest.h>

#include "../broker/probes.h"
#include "certificates.h"

using corvane::Reference;
using corvane::StubCall;

namespace {

// A process that serves a probe with that certificate, or in plain.
std::function<void()> server(const std::string& certificate = "", const std::string& key = "",
                             const std::string& authorities = "") {
    return [=] {
        setenv("CERTIFICATE", certificate.c_str(), 1);
        setenv("KEY", key.c_str(), 1);
        setenv("AUTHORITIES", authorities.c_str(), 1);
        execl("/proc/self/exe", "test_secure_connections", "--gtest_also_run_disabled_tests",
              "--gtest_filter=Probe.DISABLED_Serves", nullptr);
    };
}

std::string portOf(const OtherProcess& server) {
    return server.reference.substr(server.reference.rfind(':') + 1);
}

// What a call of that address ends with.
int32_t call(const std::string& address) {
    int32_t status;
    const Reference probe(corvane::library().CorvORB_string_to_object(&status, nullptr, address.c_str()));
    if (!probe) return status;
    StubCall made("Probe", "notes", probe.get());
    made.send();
    return made.stream()->status;
}

int32_t setProperty(const std::string& name, const std::string& value) {
    int32_t status;
    CorvORB* orb = corvane::library().new_CorvORB(&status, 0, nullptr);
    const Reference provider(corvane::library().CorvORB_string_to_object(&status, orb, "SSLServiceProvider"));
    corvane::library().CorvMemory__free(orb, 1);
    StubCall made("Provider", "setGlobalProperty", provider.get());
    made->writeString(name.c_str());
    made->writeString(value.c_str());
    made.send();
    return made.stream()->status;
}

bool isRefused(int32_t status) {
    return status == corv_comm_failure || status == corv_transient || status == corv_no_permission;
}

}   // namespace

TEST(SecureConnections, NeedACertificateThatIsGoodForTheHost) {
    const TestCertificates certificates;
    certificates.authority("stranger");
    const struct {
        const char *name, *names;
        int days;
        const char *by, *host;
        bool isGood;
    } cases[] = {
        {"right", "DNS:localhost", 30, "ca", "localhost", true},
        {"address", "IP:127.0.0.1", 30, "ca", "127.0.0.1", true},
        {"other", "DNS:shop.example", 30, "ca", "localhost", false},
        {"noaddress", "DNS:localhost", 30, "ca", "127.0.0.1", false},
        {"expired", "DNS:localhost", -1, "ca", "localhost", false},
        {"unknown", "DNS:localhost", 30, "stranger", "localhost", false},
    };
    ASSERT_EQ(setProperty("CAFile", certificates.file("ca")), corv_ok);
    for (const auto& each : cases) {
        certificates.issue(each.name, each.names, each.days, "", each.by);
        const OtherProcess probe(server(certificates.file(each.name), certificates.key(each.name)));
        const int32_t status = call("iiops://" + std::string(each.host) + ":" + portOf(probe) + "/Probe");
        EXPECT_TRUE(each.isGood ? status == corv_ok : isRefused(status)) << each.name << ": " << status;
    }
}

TEST(SecureConnections, DontMixWithPlainOnes) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    ASSERT_EQ(setProperty("CAFile", certificates.file("ca")), corv_ok);
    const OtherProcess secured(server(certificates.file("right"), certificates.key("right"))), plain(server());
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(isRefused(call("iiop://localhost:" + portOf(secured) + "/Probe")));
    EXPECT_TRUE(isRefused(call("iiops://localhost:" + portOf(plain) + "/Probe")));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    EXPECT_EQ(call("iiops://localhost:" + portOf(secured) + "/Probe"), corv_ok);
}

// References that a server hands out name the host of its certificate, so they lead back to it.
TEST(SecureConnections, CarryReferencesThatCanBeUsed) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    ASSERT_EQ(setProperty("CAFile", certificates.file("ca")), corv_ok);
    const OtherProcess secured(server(certificates.file("right"), certificates.key("right")));
    int32_t status;
    const Reference probe(corvane::library().CorvORB_string_to_object(
        &status, nullptr, ("iiops://localhost:" + portOf(secured) + "/Probe").c_str()));
    StubCall asksItself("Probe", "self", probe.get());
    asksItself.send();
    Reference itself;
    asksItself->readObjectRef(itself.out());
    asksItself.finish();
    StubCall notes("Probe", "notes", itself.get());
    notes.send();
    EXPECT_EQ(notes->status, corv_ok);
}

TEST(SecureConnections, AreNotHeldUpByStrangersWhoStop) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    ASSERT_EQ(setProperty("CAFile", certificates.file("ca")), corv_ok);
    const OtherProcess secured(server(certificates.file("right"), certificates.key("right")));
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(std::stoul(portOf(secured))));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    std::vector<int> strangers;
    for (int i = 0; i < 200; ++i) {
        strangers.push_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
        ASSERT_EQ(connect(strangers.back(), reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        if (i % 2) send(strangers.back(), "\x16\x03\x01\x02\x00\x01", 6, MSG_NOSIGNAL);   // the beginning of a hello
    }
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(call("iiops://localhost:" + portOf(secured) + "/Probe"), corv_ok);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
    for (const int stranger : strangers) close(stranger);
}

// No test, but what another process of this program does.
TEST(Probe, DISABLED_Serves) {
    const auto setting = [](const char* name) {
        const char* value = std::getenv(name);
        return value && *value ? value : nullptr;
    };
    CorvServerSettings settings = {};
    settings.certificate = setting("CERTIFICATE");
    settings.key = setting("KEY");
    settings.authorities = setting("AUTHORITIES");
    ASSERT_EQ(SERVED(CorvServer_open)(&settings, [](const char* line) { std::fprintf(stderr, "%s\n", line); }),
              corv_ok);
    probes::OwnProbe probe("Probe");
    std::printf("iiops://localhost:%d\n", settings.port);
    std::fflush(stdout);
    char any;
    while (read(0, &any, 1) > 0) {
    }
}
