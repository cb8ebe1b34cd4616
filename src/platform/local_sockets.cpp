// Local sockets: files that stand for a listener.
//
// A listener that is killed leaves its file behind. So the name belongs to whoever holds the lock on a second file, which ends with its
// process. A new listener gets a name beside the wanted one, and takes that when it listens: nobody meets one that doesn't answer yet.
//
// An address has room for 107 bytes, which a folder's path alone may exceed. So it names the folder by its descriptor.

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include <cstdlib>
#include <cstring>

#include "platform/files/host_file.h"
#include "platform/settings/settings_text.h"
#include "platform/socket_errors.h"
#include "platform/sockets.h"

using platform::Descriptor;

namespace sockets {

namespace {

Descriptor openFolder(const std::string& path) {
    return Descriptor(open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
}

bool addressOf(const Descriptor& folder, const std::string& name, sockaddr_un& address) {
    address = {};
    address.sun_family = AF_UNIX;
    const std::string path = "/proc/self/fd/" + std::to_string(*folder) + "/" + name;
    if (path.size() < sizeof address.sun_path) {
        std::memcpy(address.sun_path, path.data(), path.size());
        return true;
    }
    errno = ENAMETOOLONG;
    return false;
}

Descriptor newSocket(int flags) {
    return Descriptor(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | flags, 0));
}

}   // namespace

std::string localFolder() {
    const char* const wanted = std::getenv("VELMORANDINE_PIPES");
    if (wanted && *wanted) return wanted;
    platform::makeSettingsRoot();
    std::string own = platform::settingsRoot() + "/pipes";
    mkdir(own.c_str(), S_IRWXU);
    return own;
}

Descriptor connectToLocal(const std::string& folderPath, const std::string& name, uint32_t milliseconds) {
    const Descriptor folder = openFolder(folderPath);
    Descriptor line = newSocket(0);
    sockaddr_un address;
    // It waits only while too many others do.
    const timeval patience{static_cast<time_t>(milliseconds / 1000),
                           static_cast<suseconds_t>(milliseconds % 1000 * 1000)};
    if (folder && line && addressOf(folder, name, address) &&
        setsockopt(*line, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience) == 0 &&
        platform::uninterrupted(
            [&] { return connect(*line, reinterpret_cast<const sockaddr*>(&address), sizeof address); }) == 0)
        return line;
    if (errno == ENOENT || errno == ENOTDIR || errno == ECONNREFUSED)
        SetLastError(error_refused);
    else if (errno == EAGAIN)
        SetLastError(error_timed_out);
    else
        setError(errno);
    return Descriptor();
}

Descriptor listenUnder(const std::string& folderPath, const std::string& name) {
    const std::string hidden = "." + name;
    const Descriptor folder = openFolder(folderPath);
    unlinkat(*folder, hidden.c_str(), 0);   // of one that was killed before it had its name
    Descriptor door = newSocket(SOCK_NONBLOCK);
    sockaddr_un address;
    if (folder && door && addressOf(folder, hidden, address) &&
        bind(*door, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
        // Who may connect is told by the folder's rights alone.
        fchmodat(*folder, hidden.c_str(), 0666, 0) == 0 && listen(*door, SOMAXCONN) == 0 &&
        renameat(*folder, hidden.c_str(), *folder, name.c_str()) == 0)
        return door;
    setError(errno);
    unlinkat(*folder, hidden.c_str(), 0);
    return Descriptor();
}

LocalListener::LocalListener(const std::string& folder, const std::string& name)
    : folder_(openFolder(folder)), name_(name) {
    if (folder_)
        lock_ = Descriptor(openat(*folder_, ("." + name + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW,
                                  S_IRUSR | S_IWUSR));
    if (!lock_) {
        setError(errno);
        return;
    }
    if (flock(*lock_, LOCK_EX | LOCK_NB) != 0) {
        const int error = errno;
        lock_ = Descriptor();
        setError(error == EWOULDBLOCK ? EADDRINUSE : error);
        return;
    }
    socket_ = listenUnder(folder, name);
    hasName_ = static_cast<bool>(socket_);
}

LocalListener::~LocalListener() {
    if (hasName_) unlinkat(*folder_, name_.c_str(), 0);
}

}   // namespace sockets
