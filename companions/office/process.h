// An office as a process, with a profile of its own. So it never touches a person's documents or those of another script.
//
// A shell stands between: it holds the other end of a pipe, and when that closes it ends the office and removes the profile. That
// happens also when this process is killed. Only an office that a person sees stays.

#pragma once

#include <sys/types.h>

#include <string>

namespace office {

class Process {
public:
    Process();   // throws when the office can't be started
    ~Process() { end(); }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    // Where it listens. The socket lies open to nobody else.
    std::string connection() const { return "pipe,name=" + folder_.substr(folder_.rfind('/') + 1); }
    bool hasDisplay() const { return hasDisplay_; }
    bool isRunning() const;
    void setSeen(bool isSeen);
    bool isSeen() const { return isSeen_; }
    void end();   // of an office that nobody sees; the other one is let go

private:
    const bool hasDisplay_;
    bool isSeen_ = false;
    std::string folder_;
    int pipe_ = -1;
    pid_t shell_ = -1;
};

}   // namespace office
