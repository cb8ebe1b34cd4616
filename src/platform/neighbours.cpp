#include "platform/neighbours.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "platform/clock.h"
#include "platform/files/host_file.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/settings/settings_text.h"
#include "platform/sockets.h"
#include "platform/thread.h"
#include "platform/within_memory.h"

namespace platform {

namespace {

constexpr uint32_t patience = 100;   // milliseconds, with one that has many callers already

struct Listening {
    CRITICAL_SECTION lock;
    std::string path;   // empty while nobody listens
    Descriptor socket;
    void (*answer)(Neighbour& caller) = nullptr;
};

bool isOwnFolder(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
}

// Empty when there is none that is the user's alone. Who becomes another user may still have the first one's variable.
std::string meetingFolder() {
    const char* const ofSession = std::getenv("XDG_RUNTIME_DIR");
    const bool hasSession = ofSession && *ofSession == '/' && isOwnFolder(ofSession);
    if (!hasSession) makeSettingsRoot();
    const std::string folder = (hasSession ? ofSession : settingsRoot()) + "/velmorandine-links";
    mkdir(folder.c_str(), S_IRWXU);
    return isOwnFolder(folder) ? folder : "";
}

bool isSameUser(int socket) {
    ucred other{};
    socklen_t size = sizeof other;
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &other, &size) == 0 && other.uid == geteuid();
}

// ---- being called

uint32_t answerCaller(void* socket) {
    const std::unique_ptr<Descriptor> own(static_cast<Descriptor*>(socket));
    withinMemory(0, [&] {
        Neighbour caller(std::move(*own));
        lasting<Listening>().answer(caller);
        return 0;
    });
    return 0;
}

uint32_t awaitCallers(void*) {
    const int listener = *lasting<Listening>().socket;
    for (;;) {
        Descriptor caller(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
        if (!caller) {
            if (errno != EAGAIN) Sleep(100);   // too many open files, perhaps: they get fewer
            pollfd wanted{listener, POLLIN, 0};
            poll(&wanted, 1, -1);
        } else if (isSameUser(*caller)) {
            auto* const given = new (std::nothrow) Descriptor(std::move(caller));
            const HANDLE thread = given ? beginThread(answerCaller, given) : 0;
            if (!thread) delete given;
            CloseHandle(thread);
        }
    }
}

bool beginToListen(Listening& listening) {
    const std::string folder = meetingFolder();
    if (folder.empty()) return false;
    const std::string name = std::to_string(getpid()) + "-" + std::to_string(GetTickCount());
    listening.socket = sockets::listenUnder(folder, name);
    if (!listening.socket) return false;
    listening.path = folder + "/" + name;
    std::atexit([] { unlink(lasting<Listening>().path.c_str()); });
    return CloseHandle(beginThread(awaitCallers, nullptr));
}

}   // namespace

void listenToNeighbours(void (*answer)(Neighbour& caller)) {
    withinMemory(false, [&] {
        Listening& listening = lasting<Listening>();
        const Locked guard(listening.lock);
        if (!listening.path.empty()) return true;
        listening.answer = answer;
        return beginToListen(listening);
    });
}

// ---- calling

std::vector<std::unique_ptr<Neighbour>> callNeighbours() {
    std::vector<std::unique_ptr<Neighbour>> neighbours;
    const std::string folder = meetingFolder();
    std::string own;
    {
        Listening& listening = lasting<Listening>();
        const Locked guard(listening.lock);
        own = listening.path;
    }
    std::error_code failure;
    for (const auto& entry : std::filesystem::directory_iterator(folder, failure)) {
        const std::string path = entry.path(), name = entry.path().filename();
        if (path == own || name.starts_with('.')) continue;
        Descriptor line = sockets::connectToLocal(folder, name, patience);
        if (!line && GetLastError() == sockets::error_refused) unlink(path.c_str());
        if (line && isSameUser(*line)) neighbours.push_back(std::make_unique<Neighbour>(std::move(line)));
    }
    return neighbours;
}

// ---- a line. A message follows its length.

Neighbour::Neighbour(Descriptor socket) : socket_(std::move(socket)), arrival_(watchDescriptor(*socket_)) {}

Neighbour::~Neighbour() {
    CloseHandle(arrival_);
}

void Neighbour::takeIn() {
    char piece[16384];
    while (!hasGone_) {
        const ssize_t count = uninterrupted([&] { return recv(*socket_, piece, sizeof piece, MSG_DONTWAIT); });
        if (count < 0 && errno == EAGAIN) return;
        if (count <= 0)
            hasGone_ = true;
        else
            received_.append(piece, static_cast<size_t>(count));
    }
}

// The other one may be sending, too: what comes is taken in meanwhile, or both would wait for ever.
bool Neighbour::send(const std::string& message) {
    const auto size = static_cast<uint32_t>(message.size());
    std::string bytes(reinterpret_cast<const char*>(&size), sizeof size);
    bytes += message;
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t count = uninterrupted(
            [&] { return ::send(*socket_, bytes.data() + sent, bytes.size() - sent, MSG_DONTWAIT | MSG_NOSIGNAL); });
        if (count >= 0) {
            sent += static_cast<size_t>(count);
            continue;
        }
        if (errno != EAGAIN) return false;
        pollfd ready{*socket_, POLLIN | POLLOUT, 0};
        poll(&ready, 1, -1);
        if (ready.revents & POLLIN) takeIn();
        if (hasGone_) return false;
    }
    return true;
}

std::optional<std::string> Neighbour::receive() {
    takeIn();
    uint32_t size;
    if (received_.size() < sizeof size) return {};
    std::memcpy(&size, received_.data(), sizeof size);
    if (received_.size() - sizeof size < size) return {};
    std::string message = received_.substr(sizeof size, size);
    received_.erase(0, sizeof size + size);
    return message;
}

}   // namespace platform
