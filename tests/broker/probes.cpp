#include "probes.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>
#include <csignal>
#include <cstring>

namespace probes {

namespace {

std::string command(const std::string& arguments) {
    return "exec tclsh " TEST_DATA "/probe.tcl " + arguments;
}

}   // namespace

OtherProcess::OtherProcess(const std::function<void()>& run) {
    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) || pipe2(output, O_CLOEXEC)) std::abort();
    process = fork();
    if (process == 0) {
        dup2(input[0], 0), dup2(output[1], 1);
        close(input[1]);
        run();
        _exit(0);
    }
    close(input[0]), close(output[1]);
    input_ = input[1];
    FILE* lines = fdopen(output[0], "r");
    char line[4096];
    while (std::fgets(line, sizeof line, lines))   // a test's process says more
        if (std::strncmp(line, "IOR:", 4) == 0 || std::strncmp(line, "iiop:", 5) == 0) {
            reference.assign(line, std::strcspn(line, "\n"));
            break;
        }
    std::fclose(lines);
}

OtherProcess::~OtherProcess() {
    close(input_);
    kill(process, SIGTERM);
    waitpid(process, nullptr, 0);
}

void serveByTcl(const std::string& options) {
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
    probe.other = &single;
    std::printf("iiop://127.0.0.1:%d/Probe\n", probes::OwnProbe::port);
    std::fflush(stdout);
    char any;
    while (read(0, &any, 1) > 0) {
    }
}
