// A server of its own: the program `corvane` with a folder in which the component Sales/Cart lies.

#pragma once

#include <fstream>
#include <string>

#include "../compiler/fixture.h"

class Server {
public:
    explicit Server(const std::string& settings = "");
    ~Server();
    Server(const Server&) = delete;
    Server& operator=(const Server&) = delete;

    void start();         // returns when it listens, or has ended
    int end();            // asks for it; the exit code
    int wait();           // the exit code
    int worker() const;   // the process that works, or 0

    std::string tell(const std::string& commands) const;   // what a client writes that does these (client.tcl)
    int32_t buy(int32_t count) const;                      // the same through the client library: a total, or 0
    long state(const std::string& name) const;             // of the process that works: "VmRSS" in KB, "Threads"
    std::string log() const;
    bool logs(const std::string& text, int seconds = 10) const;   // waits for it
    void write(const std::string& file, const std::string& text) const;

private:
    testing_platform::TemporaryFolder place_;

public:
    const std::string folder;
    const int port;

private:
    int process_ = 0;
};
