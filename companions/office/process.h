// An office as a process, with a profile of its own. So it never touches a person's documents or those of another script.
//
// A shell stands between: it holds the other end of a pipe, and when that closes it ends the office and removes the profile. That
// happens also when this process is killed. Only an office that a person sees stays. The module for documents (companions/documents/)
// has this class, too.

#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace office {

// Whose numbers an office reads and writes: that of the application's settings, whatever the machine speaks.
std::string language();

class Process {
public:
    // What is started, for the profile in that folder.
    using Command = std::function<std::vector<std::string>(const std::string& folder)>;

    // The program gets the descriptor as its number 3, and nobody else has it open. Throws when it can't be started.
    explicit Process(const Command& command, int handedOver = -1);
    ~Process() { end(); }
    Process& operator=(Process&&) = delete;

    // Where it listens. The socket lies open to nobody else.
    std::string connection() const { return std::string(connection_begin) + folder_.substr(folder_.rfind('/') + 1); }
    // Whether an office listens there already. Throws when the socket is another user's: it would be told all that a script does.
    static bool isListening(const std::string& connection);
    const std::string& folder() const { return folder_; }   // is removed with the profile in it
    static bool hasDisplay();
    bool isRunning() const;
    void setSeen(bool isSeen);
    bool isSeen() const { return isSeen_; }
    void end();   // of an office that nobody sees; the other one is let go

private:
    static constexpr std::string_view connection_begin = "pipe,name=";

    bool isSeen_ = false;
    std::string folder_;
    int pipe_ = -1;
    pid_t shell_ = -1;
};

}   // namespace office
