/*
 * Starts the processes at the other end of the tests' calls and opens the server of this one. The
 * two serve functions replace the process that calls them, by a Tcl script or by this program
 * again, while callByTcl waits for the script and returns its output. The environment object opens
 * the server before the first test runs and keeps the port, which the disabled test at the end
 * prints as part of its address.
 */
#include "probes.h"

#include <unistd.h>

#include <gtest/gtest.h>

namespace probes {

namespace {

std::string command(const std::string& arguments) {
    // With exec the shell gives way to tclsh, so the process that was started is the script itself
    // and no shell stays between.
    return "exec tclsh " TEST_DATA "/probe.tcl " + arguments;
}

}   // namespace

void serveByTcl(const std::string& options) {
    // This returns only if the shell cannot be started, so it must be called in a child process.
    execl("/bin/sh", "sh", "-c", command(options + " serve").c_str(), nullptr);
}

void serveOwnProbe() {
    execl("/proc/self/exe", "test_broker", "--gtest_also_run_disabled_tests", "--gtest_filter=Probe.DISABLED_Serves",
          nullptr);
}

std::string callByTcl(const std::string& options, const std::string& arguments) {
    std::string output;
    FILE* lines = popen(command(options + " call " + arguments + " 2>&1").c_str(), "r");
    char piece[4096];
    while (const size_t size = std::fread(piece, 1, sizeof piece, lines)) output.append(piece, size);
    pclose(lines);
    return output;
}

}   // namespace probes

namespace {

// A server opens before anybody uses the broker.
class OpenServer : public testing::Environment {
    void SetUp() override {
        CorvServerSettings settings = {};
        if (const char* seconds = std::getenv("CALL_SECONDS"))
            settings.callSeconds = static_cast<uint32_t>(atoi(seconds));
        // The port in the settings is 0 before, and the call fills in the one that the server got.
        ASSERT_EQ(SERVED(CorvServer_open)(&settings, [](const char* line) { std::fprintf(stderr, "%s\n", line); }),
                  corv_ok);
        ASSERT_GT(settings.port, 0);
        probes::OwnProbe::port = settings.port;
    }
};
testing::Environment* const opened = testing::AddGlobalTestEnvironment(new OpenServer);

}   // namespace

// No test, but what another process of this program does.
TEST(Probe, DISABLED_Serves) {
    probes::OwnProbe probe("Probe"), single(nullptr, true);
    // The other probe must be set before the address is printed, since "other" and "state" follow
    // this pointer without a check.
    probe.other = &single;
    std::printf("iiop://127.0.0.1:%d/Probe\n", probes::OwnProbe::port);
    std::fflush(stdout);
    char any;
    // The bytes do not matter. read gives 0 once the other end of the input is closed, and then
    // the probes are removed and the process ends.
    while (read(0, &any, 1) > 0) {
    }
}
