#include "probes.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>

namespace probes {

namespace {

std::string command(const std::string& arguments) {
    return "exec tclsh " TEST_DATA "/probe.tcl " + arguments;
}

}   // namespace

OtherProcess::OtherProcess(const std::function<void()>& run) {
    int input[2], output[2];
    if (pipe2(input, O_CLOEXEC) || pipe2(output, O_CLOEXEC)) std::abort();
    process_ = fork();
    if (process_ == 0) {
        dup2(input[0], 0), dup2(output[1], 1);
        close(input[1]);
        run();
        _exit(0);
    }
    close(input[0]), close(output[1]);
    input_ = input[1];
    FILE* lines = fdopen(output[0], "r");
    for (int next; (next = std::fgetc(lines)) != EOF && next != '\n';) reference += static_cast<char>(next);
    std::fclose(lines);
}

OtherProcess::~OtherProcess() {
    close(input_);
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
}

void serveByTcl(const std::string& options) {
    execl("/bin/sh", "sh", "-c", command(options + " serve").c_str(), nullptr);
}

void serveOwnProbe() {
    OwnProbe probe(nullptr, true);
    int32_t status;
    std::puts(corvane::library().CorvORB_object_to_string(&status, nullptr, probe.reference.get()));
    std::fflush(stdout);
    char any;
    while (read(0, &any, 1) > 0) {
    }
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
