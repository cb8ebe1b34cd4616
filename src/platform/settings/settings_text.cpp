// The lock is on the file itself, so it also holds between processes that have different settings roots.
// It belongs to a file that is replaced under it: whoever gets the lock of a file that has lost its name
// meanwhile takes that of its successor.

#include "platform/settings/settings_text.h"

#include <fcntl.h>
#include <iconv.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "platform/code_page.h"
#include "platform/files/host_file.h"
#include "platform/path.h"
#include "platform/settings_mark.h"
#include "platform/testing.h"

using namespace platform;

namespace {

std::string chosenRoot() {
    if (const char* setting = secure_getenv("VELMORANDINE_HOME"); setting && *setting) return hostPath(setting);
    const char* home = secure_getenv("HOME");
    if (!home || !*home) {
        const passwd* user = getpwuid(getuid());
        home = user ? user->pw_dir : ".";
    }
    return (*home == '/' ? home : hostPath(home)) + "/.velmorandine";   // in full, wherever the process goes
}

std::string& root() {
    static std::string& only = *new std::string(chosenRoot());
    return only;
}

// With the old file's rights, and its owner where that is allowed.
Descriptor writeSuccessor(const std::string& path, std::string_view text, int old) {
    unlink(path.c_str());   // left by a writer that was killed
    Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600));
    struct stat status;
    if (!file || fstat(old, &status) != 0) return Descriptor();
    [[maybe_unused]] int owned = fchown(*file, status.st_uid, status.st_gid);
    if (fchmod(*file, status.st_mode & 0777) == 0 && writeAll(*file, text)) return file;
    unlink(path.c_str());
    return Descriptor();
}

bool convert(const char* to, const char* from, std::string& text) {
    std::string result(text.size() * 2, 0);   // more than any Unicode encoding takes beside another
    char *input = text.data(), *output = result.data();
    size_t size = text.size(), room = result.size();
    const iconv_t converter = iconv_open(to, from);
    const bool isConverted = iconv(converter, &input, &size, &output, &room) != static_cast<size_t>(-1);
    iconv_close(converter);
    result.resize(result.size() - room);
    if (isConverted) text = std::move(result);
    return isConverted;
}

}   // namespace

std::string platform::settingsRoot() {
    return root();
}

void platform::makeSettingsRoot() {
    std::error_code ignored;   // opening a file in the folder will fail then
    std::filesystem::create_directories(std::filesystem::path(root()).parent_path(), ignored);
    mkdir(root().c_str(), 0700);
}

void testing_platform::setSettingsRoot(const std::string& folder) {
    root() = folder;
    settingsChanged();
}

SettingsText::Stamp SettingsText::stampOf(int descriptor, const char* path) {
    struct stat status;
    if (fstatat(descriptor, path, &status, AT_EMPTY_PATH) != 0 || !S_ISREG(status.st_mode)) return {};
    return {status.st_dev, status.st_ino, static_cast<uint64_t>(status.st_size),
            int64_t{status.st_mtim.tv_sec} * 1000000000 + status.st_mtim.tv_nsec};
}

struct SettingsText::Encoding {
    std::string_view mark;
    const char* name;   // null for the one that lines have
};
constexpr SettingsText::Encoding SettingsText::encodings[] = {
    {"\xEF\xBB\xBF", nullptr}, {"\xFF\xFE", "UTF-16LE"}, {"\xFE\xFF", "UTF-16BE"}};

bool SettingsText::decode(std::string& text) {
    encoding_ = nullptr;
    for (const Encoding& encoding : encodings)
        if (text.starts_with(encoding.mark)) encoding_ = &encoding;
    isOld_ = !encoding_ && !isUtf8(text);
    if (isOld_) text = fromCodePage(text, CodePage::western);
    if (!encoding_) return true;
    text.erase(0, encoding_->mark.size());
    return !encoding_->name || convert("UTF-8", encoding_->name, text);
}

bool SettingsText::encode(std::string& text) const {
    if (isOld_)
        if (std::string old = inCodePage(text, CodePage::western); fromCodePage(old, CodePage::western) == text)
            text = std::move(old);
    if (!encoding_) return true;
    if (encoding_->name && !convert(encoding_->name, "UTF-8", text)) return false;
    text.insert(0, encoding_->mark);
    return true;
}

void SettingsText::parse(std::string_view text) {
    clear();
    lineEnd_ = text.find("\r\n") == std::string_view::npos ? "\n" : "\r\n";
    while (!text.empty()) {
        size_t end = std::min(text.find('\n'), text.size());
        std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        addLine(line);
    }
}

bool SettingsText::refresh() {
    if (isWhole_ && stampOf(AT_FDCWD, path_.c_str()) == stamp_) return true;
    isWhole_ = false;
    parse({});
    // Does not wait for the other end of a pipe.
    Descriptor file(open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (!file && errno != ENOENT && errno != ENOTDIR) return false;
    const Stamp stamp = file ? stampOf(*file) : Stamp{};
    if (stamp.size > INT32_MAX) return false;
    std::string text(static_cast<size_t>(stamp.size), 0);
    if (!readAll(*file, 0, text.data(), static_cast<uint32_t>(text.size()))) return false;
    if (!decode(text)) return false;
    parse(text);
    stamp_ = stamp;
    file_ = std::move(file);
    isWhole_ = true;
    return true;
}

Descriptor SettingsText::lockFile(const std::string& path) {
    for (;;) {
        Descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NONBLOCK, 0666));
        if (!file) return file;
        while (flock(*file, LOCK_EX) != 0)
            if (errno != EINTR) return Descriptor();
        Stamp held = stampOf(*file), named = stampOf(AT_FDCWD, path.c_str());
        if (held == Stamp{}) return Descriptor();   // not a file
        if (held.device == named.device && held.number == named.number) return file;
    }
}

bool SettingsText::change(const std::function<bool()>& edit) {
    if (path_.starts_with(root() + "/")) makeSettingsRoot();
    Descriptor held = lockFile(path_);
    if (!held || !refresh()) return false;
    isWhole_ = false;   // until the file holds what was changed, whatever happens on the way
    if (edit()) {
        const std::string path = withoutLinks(path_), successor = path + ".velmorandine-new";
        std::string text = print();
        if (!encode(text)) return false;
        Descriptor file = writeSuccessor(successor, text, *held);
        if (!file) return false;
        if (rename(successor.c_str(), path.c_str()) != 0) {
            unlink(successor.c_str());
            return false;
        }
        stamp_ = stampOf(*file);
        file_ = std::move(file);
        settingsChanged();
    }
    isWhole_ = true;
    return true;
}
