// Connections that are secured with certificates: who gets one, and who doesn't.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <chrono>
#include <vector>

#include <gtest/gtest.h>

#include "fixture.h"

using namespace secured;
using corvane::Reference;
using corvane::StubCall;

// Calls a probe in another process of this same program and checks which connections come about
// and how the others end. A test that connects issues certificates, starts a server with serving()
// or servingInPlain(), and reaches it through the port that portOf() reads. CAFile is a global
// property, so a test sets it before it makes a secured call. The disabled test at the end is the
// server's half: it takes its settings from the environment, prints its address and serves until
// its input ends.
TEST(SecureConnections, NeedACertificateThatIsGoodForTheHost) {
    const TestCertificates certificates;
    certificates.authority("stranger");
    // Each bad case differs from a good one in a single point: the name, the kind of host, the end
    // of its days, or who issued it. An empty fault means that the call has to succeed.
    const struct {
        const char *name, *names;
        int days;
        const char *by, *host, *fault;
    } cases[] = {
        {"right", "DNS:localhost", 30, "ca", "localhost", ""},
        {"address", "IP:127.0.0.1", 30, "ca", "127.0.0.1", ""},
        {"other", "DNS:shop.example", 30, "ca", "localhost", "hostname mismatch"},
        {"noaddress", "DNS:localhost", 30, "ca", "127.0.0.1", "IP address mismatch"},
        {"expired", "DNS:localhost", -1, "ca", "localhost", "certificate has expired"},
        {"unknown", "DNS:localhost", 30, "stranger", "localhost", "unable to verify the first certificate"},
    };
    // Names one authority alone, so what "stranger" issues can't be verified.
    setProperty("CAFile", certificates.file("ca"));
    for (const auto& each : cases) {
        certificates.issue(each.name, each.names, each.days, "", each.by);
        // A server gets its certificate as it starts, so each case needs a process of its own.
        const OtherProcess probe(serving(certificates, each.name));
        const int32_t status = call("iiops://" + std::string(each.host) + ":" + portOf(probe) + "/Probe");
        EXPECT_TRUE(*each.fault ? isRefused(status) : status == corv_ok) << each.name << ": " << status;
        // EXPECT_STREQ tells a null pointer from an empty text, so null is turned into "" to match
        // the good cases.
        const char* const told = corvane::functionOfLibrary<const char*()>("CorvORB_refusal")();
        EXPECT_STREQ(told ? told : "", each.fault);
    }
}

TEST(SecureConnections, DontMixWithPlainOnes) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    setProperty("CAFile", certificates.file("ca"));
    const OtherProcess secured(serving(certificates, "right")), plain(servingInPlain);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(isRefused(call("iiop://localhost:" + portOf(secured) + "/Probe")));
    EXPECT_TRUE(isRefused(call("iiops://localhost:" + portOf(plain) + "/Probe")));
    // Each side here may wait for the other to say something it understands. The limit shows that
    // neither wrong pairing waits without end.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(20));
    // The plain call before must not have put the secured server out of service.
    EXPECT_EQ(call("iiops://localhost:" + portOf(secured) + "/Probe"), corv_ok);
}

// References that a server hands out name the host as its certificate does, so they lead back to it.
TEST(SecureConnections, CarryReferencesThatCanBeUsed) {
    const TestCertificates certificates;
    setProperty("CAFile", certificates.file("ca"));
    // A wildcard is no host to connect to, and names under .invalid never resolve. A server that
    // put the first name of its certificate into a reference would fail with the first list.
    for (const char* names : {"DNS:*.example,DNS:shop.invalid,DNS:localhost,IP:127.0.0.1", "IP:127.0.0.1"}) {
        certificates.issue("server", names);
        const OtherProcess secured(serving(certificates, "server"));
        const Reference probe = corvane::Broker().find(("iiops://127.0.0.1:" + portOf(secured) + "/Probe").c_str());
        StubCall asksItself("Probe", "self", probe.get());
        asksItself.send();
        Reference itself;
        asksItself->readObjectRef(itself.out());
        asksItself.finish();
        // This call goes to the host named in the reference that the server handed out, no longer
        // to the address used above.
        StubCall notes("Probe", "notes", itself.get());
        notes.send();
        EXPECT_EQ(notes->status, corv_ok) << names;
    }
}

TEST(SecureConnections, NeedAServersKeyThatIsOpen) {
    const TestCertificates certificates;
    certificates.issue("server", "DNS:localhost", 30, "4711");
    const std::string certificate = certificates.file("server"), key = certificates.key("server");
    CorvServerSettings settings = {};
    // The settings hold plain pointers, so both strings have to outlive the call.
    settings.certificate = certificate.c_str();
    settings.key = key.c_str();
    // Static, so that the lambda can use it without a capture and still become a plain function
    // pointer.
    static std::string log;
    EXPECT_EQ(SERVED(CorvServer_open)(&settings, [](const char* line) { log += line; }), corv_bad_param);
    EXPECT_EQ(log, "The key in " + key + " has a PIN, and nobody is there to give it.");
}

// Threads may still connect while the process ends, and so may what ends last.
TEST(SecureConnections, AreMadeUntilTheVeryEnd) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    const OtherProcess secured(serving(certificates, "right"));
    const int client = fork();
    if (client == 0) {
        // Static for the handler, which captures nothing. It is made before atexit() is called, so
        // it is destroyed after the handler has run.
        static const std::string address = "iiops://localhost:" + portOf(secured) + "/Probe";
        corvane::library();   // loaded before, so it ends after this
        // Handlers run in reverse order, so this comes before what the library registered while it
        // was loaded. The status of the call becomes the status of the process.
        std::atexit([] { _exit(call(address)); });
        setProperty("CAFile", certificates.file("ca"));
        // Stays a failure unless the handler gets to _exit(), so a 0 proves that the late call was
        // made.
        std::exit(EXIT_FAILURE);
    }
    int status = -1;
    waitpid(client, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST(SecureConnections, AreNotHeldUpByStrangersWhoStop) {
    const TestCertificates certificates;
    certificates.issue("right", "DNS:localhost");
    setProperty("CAFile", certificates.file("ca"));
    const OtherProcess secured(serving(certificates, "right"));
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(std::stoul(portOf(secured))));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    std::vector<int> strangers;
    for (int i = 0; i < 200; ++i) {
        strangers.push_back(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
        ASSERT_EQ(connect(strangers.back(), reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
        // Even ones say nothing at all, odd ones stop in the middle of a message. MSG_NOSIGNAL
        // keeps a hang-up by the server from ending this program.
        if (i % 2) send(strangers.back(), "\x16\x03\x01\x02\x00\x01", 6, MSG_NOSIGNAL);   // the beginning of a hello
    }
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(call("iiops://localhost:" + portOf(secured) + "/Probe"), corv_ok);
    // A server that waited for the 200 strangers one after the other would take longer.
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
    for (const int stranger : strangers) close(stranger);
}

// No test, but what another process of this program does.
TEST(Probe, DISABLED_Serves) {
    // An empty variable counts as unset, because serving() sets all five and leaves those empty
    // that aren't wanted.
    const auto setting = [](const char* name) {
        const char* value = std::getenv(name);
        return value && *value ? value : nullptr;
    };
    CorvServerSettings settings = {};
    settings.certificate = setting("CERTIFICATE");
    settings.key = setting("KEY");
    settings.authorities = setting("AUTHORITIES");
    const auto number = [&](const char* name) { return setting(name) ? std::atoi(setting(name)) : 0; };
    settings.callSeconds = static_cast<uint32_t>(number("CALL_SECONDS"));
    settings.port = static_cast<uint16_t>(number("PORT"));
    ASSERT_EQ(SERVED(CorvServer_open)(&settings, [](const char* line) { std::fprintf(stderr, "%s\n", line); }),
              corv_ok);
    probes::OwnProbe probe("Probe");
    // The port is read after the open: without PORT it went in as 0, and the caller needs the
    // number in use.
    std::printf("iiops://localhost:%d\n", settings.port);
    // Output into a pipe is buffered, and the other process waits for this line while this one
    // goes on to wait for input.
    std::fflush(stdout);
    char any;
    // Serves for as long as the other end keeps the input open.
    while (read(0, &any, 1) > 0) {
    }
}
