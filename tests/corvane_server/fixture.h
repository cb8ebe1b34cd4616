// A server of its own: the program `corvane` with a folder in which the component Sales/Cart lies.

#pragma once

#include <fstream>
#include <string>

#include "../compiler/fixture.h"
#include "appserver/client_library/stub_call.h"

class Server {
public:
    explicit Server(const std::string& settings = "");
    ~Server();
    Server& operator=(Server&&) = delete;

    void start();         // returns when it listens, or has ended
    int end();            // asks for it; the exit code
    int wait();           // the exit code
    int worker() const;   // the process that works, or 0

    std::string tell(const std::string& commands) const;   // what a client writes that does these (client.tcl)
    // The same through the client library. They throw, but for the last one, whose result is 0 then.
    corvane::Reference cart(int reachedAt) const;   // a new one, at a port that leads to the server's
    static int32_t add(const corvane::Reference& cart, int32_t count);   // a total
    int32_t buy(int32_t count) const;                                    // in a cart of its own
    long state(const std::string& name) const;   // of the process that works: "VmRSS" in KB, "Threads"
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
