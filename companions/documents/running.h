// The office's process for a document, and the connection to it.
//
// Questions wait for their answer, while the message filter keeps the application's windows alive. All else that the process tells is
// kept in its order, and the window is told by a message that something is there. When the process has ended, whatever the reason, the
// last thing in that order is `hasEnded`.

#pragma once

#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "../office/process.h"
#include "messages.h"
#include "toolkit/message.h"
#include "velmorandine/automation.h"

namespace documents {

// What a person reads who wants to edit a document here. Null when nothing is missing.
const char* missingPart();

class Running {
public:
    Running(HWND listener, uint32_t message);   // throws when it can't be started
    ~Running();
    Running& operator=(Running&&) = delete;

    HRESULT ask(Head head, const std::string& text, Message* out);   // RPC_E_SERVER_DIED; E_FAIL when it couldn't do it
    void tell(Head head, const std::string& text = {}) { send(socket_, head, text); }

    std::optional<Message> next();   // what it has told
    bool hasEnded();                 // and everything was taken

    const std::string& folder() const { return process_->folder(); }   // ends with the process
    std::string address() const { return process_->connection(); }     // of the connection for scripts

private:
    struct Question {
        uint32_t number;
        int done;   // has input then
        std::optional<Message> answer;
    };
    void receiveAll();

    const HWND listener_;
    const uint32_t message_;
    int socket_ = -1;
    std::unique_ptr<office::Process> process_;
    uint32_t lastNumber_ = 0;

    std::mutex lock_;   // guards what follows
    std::list<Question> questions_;
    std::deque<Message> told_;
    bool isClosed_ = false;
    std::thread receiver_;   // the last member, since it uses the others
};

}   // namespace documents
