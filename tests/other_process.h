// A process that serves something until the object ends. It writes a reference to that, and ends with its input.

#pragma once

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <string>

class OtherProcess {
public:
    explicit OtherProcess(const std::function<void()>& run) {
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
            if (std::strncmp(line, "IOR:", 4) == 0 || std::strncmp(line, "iiop", 4) == 0) {
                reference.assign(line, std::strcspn(line, "\n"));
                break;
            }
        std::fclose(lines);
    }
    ~OtherProcess() {
        close(input_);
        kill(process, SIGTERM);
        waitpid(process, nullptr, 0);
    }
    OtherProcess& operator=(OtherProcess&&) = delete;

    std::string reference;
    int process;

private:
    int input_;
};
