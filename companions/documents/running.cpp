#include "running.h"

#include <dlfcn.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>
#include <utility>

#include "platform/within_memory.h"

using namespace documents;

namespace {

constexpr char office_programs[] = OFFICE_FOLDER "/program";

// Beside this module.
std::filesystem::path program() {
    Dl_info found{};
    dladdr(reinterpret_cast<const void*>(&missingPart), &found);
    return std::filesystem::absolute(found.dli_fname).replace_filename("documents80_office");
}

}   // namespace

const char* documents::missingPart() {
    return withinMemory<const char*>("There is no memory for an office.", []() -> const char* {
        std::error_code failure;
        if (!std::filesystem::exists(std::string(office_programs) + "/soffice.bin", failure))
            return "Documents are edited with LibreOffice. To install it: apt install libreoffice-calc "
                   "libreoffice-writer";
        if (!std::filesystem::exists(program(), failure))
            return "Documents are edited with the program documents80_office, which is missing beside this "
                   "application. "
                   "Velmorandine has it when the package libreofficekit-dev is there while it is built.";
        return nullptr;
    });
}

Running::Running(HWND listener, uint32_t message) : listener_(listener), message_(message) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends)) throw std::runtime_error("no connection");
    socket_ = ends[0];
    try {
        process_ = std::make_unique<office::Process>(
            [](const std::string& folder) {
                return std::vector<std::string>{program(), office_programs, folder, office::language()};
            },
            ends[1]);
        close(std::exchange(ends[1], -1));   // or nobody would notice the other side's end
        receiver_ = std::thread([this] { receiveAll(); });
    } catch (const std::exception&) {
        if (ends[1] >= 0) close(ends[1]);
        close(socket_);
        throw;
    }
}

Running::~Running() {
    shutdown(socket_, SHUT_RDWR);
    receiver_.join();
    close(socket_);
    for (const Message& message : told_)
        if (message.memory >= 0) close(message.memory);
}

void Running::receiveAll() {
    Message message;
    while (receive(socket_, &message)) {
        const std::lock_guard locked(lock_);
        if (message.head.kind == Kind::answer) {
            for (Question& question : questions_)
                if (question.number == message.head.number && !question.answer) {
                    question.answer = std::exchange(message, {});
                    eventfd_write(question.done, 1);
                    break;
                }
            if (message.memory >= 0) close(message.memory);   // nobody waits for it any longer
            continue;
        }
        told_.push_back(std::move(message));
        if (told_.size() == 1) PostMessageA(listener_, message_, 0, 0);
    }
    const std::lock_guard locked(lock_);
    isClosed_ = true;
    for (const Question& question : questions_) eventfd_write(question.done, 1);
    PostMessageA(listener_, message_, 0, 0);
}

HRESULT Running::ask(Head head, const std::string& text, Message* out) {
    *out = {};
    const int done = eventfd(0, EFD_CLOEXEC);
    if (done < 0) return E_OUTOFMEMORY;
    head.number = ++lastNumber_;
    std::list<Question>::iterator question;
    bool isClosed;
    {
        const std::lock_guard locked(lock_);
        question = questions_.insert(questions_.end(), {head.number, done, {}});
        isClosed = isClosed_;
    }
    HRESULT result = !isClosed && send(socket_, head, text) ? CoWaitForReply(done) : RPC_E_SERVER_DIED;
    const std::lock_guard locked(lock_);
    if (question->answer) {
        *out = std::move(*question->answer);
        if (result >= 0 && !out->head.values[0]) result = E_FAIL;
    } else if (result >= 0) {
        result = RPC_E_SERVER_DIED;
    }
    if (result < 0 && out->memory >= 0) close(std::exchange(out->memory, -1));
    questions_.erase(question);
    close(done);
    return result;
}

std::optional<Message> Running::next() {
    const std::lock_guard locked(lock_);
    if (told_.empty()) return {};
    Message message = std::move(told_.front());
    told_.pop_front();
    return message;
}

bool Running::hasEnded() {
    const std::lock_guard locked(lock_);
    return isClosed_ && told_.empty();
}
