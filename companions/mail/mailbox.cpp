#include "mailbox.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>

namespace mail {

namespace {

std::string newId() {
    static std::atomic<uint32_t> count{0};
    timeval now{};
    gettimeofday(&now, nullptr);
    char host[65] = "";
    gethostname(host, sizeof host - 1);
    std::replace_if(
        host, host + std::strlen(host), [](char each) { return each == '/' || each == ':'; }, '_');
    char id[160];
    std::snprintf(id, sizeof id, "%lld.M%06ldP%dQ%u.%s", static_cast<long long>(now.tv_sec),
                  static_cast<long>(now.tv_usec), static_cast<int>(getpid()), ++count, host);
    return id;
}

void readFolder(const std::string& folder, std::vector<Mailbox::Entry>& entries) {
    DIR* files = opendir(folder.c_str());
    if (!files) return;
    while (const dirent* file = readdir(files)) {
        const std::string name = file->d_name;
        if (name.starts_with('.')) continue;
        entries.push_back({name.substr(0, name.find(':')), folder, name});
    }
    closedir(files);
}

}   // namespace

bool isOlder(const std::string& a, const std::string& b) {
    return strverscmp(a.c_str(), b.c_str()) < 0;
}

bool Mailbox::Entry::isUnread() const {
    const size_t flags = file.find(":2,");
    return flags == std::string::npos || file.find('S', flags + 3) == std::string::npos;
}

std::vector<Mailbox::Entry> Mailbox::entries() const {
    std::vector<Entry> found;
    readFolder(folder_ + "new/", found);
    readFolder(folder_ + "cur/", found);
    std::ranges::sort(found, isOlder, &Entry::id);
    return found;
}

std::optional<Mailbox::Entry> Mailbox::find(std::string_view id) const {
    for (Entry& each : entries())
        if (each.id == id) return std::move(each);
    return {};
}

void Mailbox::makeFolders() const {
    for (const char* each : {"", "tmp", "new", "cur"}) mkdir((folder_ + each).c_str(), 0700);
}

bool Mailbox::write(const std::string& id, const std::string& content, const std::string& place) const {
    makeFolders();
    const std::string written = folder_ + "tmp/" + id;
    if (!writeFile(written, content)) return false;
    if (std::rename(written.c_str(), place.c_str()) == 0) return true;
    unlink(written.c_str());
    return false;
}

std::string Mailbox::add(const std::string& content, bool isUnread) const {
    const std::string id = newId();
    return write(id, content, folder_ + (isUnread ? "new/" + id : "cur/" + id + ":2,S")) ? id : "";
}

bool Mailbox::replace(const Entry& entry, const std::string& content) const {
    return write(newId(), content, entry.path());
}

bool Mailbox::markRead(const Entry& entry) const {
    if (!entry.isUnread()) return true;
    makeFolders();
    const std::string name = entry.file.find(":2,") == std::string::npos ? entry.id + ":2,S" : entry.file + "S";
    return std::rename(entry.path().c_str(), (folder_ + "cur/" + name).c_str()) == 0;
}

bool Mailbox::remove(const Entry& entry) const {
    return unlink(entry.path().c_str()) == 0;
}

bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = ::write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        content.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

bool writeFile(const std::string& path, std::string_view content) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) return false;
    const bool isWritten = writeAll(file, content) && fsync(file) == 0;
    close(file);
    if (!isWritten) {
        const int reason = errno;
        unlink(path.c_str());
        errno = reason;
    }
    return isWritten;
}

std::optional<std::string> readFile(const std::string& path, size_t most) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);   // a pipe would wait for its writer
    struct stat status {};
    if (file < 0) return {};
    std::optional<std::string> content;
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode)) {
        content.emplace();
        char piece[1 << 16];
        ssize_t length;
        do {
            length = read(file, piece, std::min(sizeof piece, most - content->size()));
            if (length > 0) content->append(piece, static_cast<size_t>(length));
        } while (length > 0);
        if (length < 0) content.reset();
    }
    close(file);
    return content;
}

}   // namespace mail
