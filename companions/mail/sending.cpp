#include "sending.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "mailbox.h"
#include "velmorandine/mail.h"

extern char** environ;

namespace mail {

namespace {

std::string findProgram(const std::string& name) {
    std::string folders = std::getenv("PATH") ? std::getenv("PATH") : "";
    folders += ":/usr/sbin:/usr/lib";   // where `sendmail` lies, which people don't call themselves
    for (size_t start = 0; start < folders.size();) {
        const size_t end = std::min(folders.find(':', start), folders.size());
        const std::string file = folders.substr(start, end - start) + "/" + name;
        if (file[0] == '/' && end > start && access(file.c_str(), X_OK) == 0 && !std::filesystem::is_directory(file))
            return file;
        start = end + 1;
    }
    return "";
}

// The exit code; -1 when it can't be run. No shell sees the words.
int32_t run(const std::vector<std::string>& words, int input) {
    std::vector<char*> arguments;
    for (const std::string& each : words) arguments.push_back(const_cast<char*>(each.c_str()));
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (input >= 0)
        posix_spawn_file_actions_adddup2(&files, input, 0);
    else
        posix_spawn_file_actions_addopen(&files, 0, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&files, 1, "/dev/null", O_WRONLY, 0);
    pid_t process = 0;
    const int failure = posix_spawn(&process, arguments[0], &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    if (failure) return -1;
    int status = 0;
    while (waitpid(process, &status, 0) < 0)
        if (errno != EINTR) return -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string inUri(const std::string& text) {
    std::string result;
    for (const char each : text) {
        char escaped[4];
        std::snprintf(escaped, sizeof escaped, "%%%02X", static_cast<uint8_t>(each));
        result += isalnum(static_cast<uint8_t>(each)) || strchr("@.-_", each) ? std::string(1, each) : escaped;
    }
    return result;
}

}   // namespace

bool canSend() {
    return !findProgram("sendmail").empty();
}

uint32_t send(const std::string& content, const std::vector<Person>& recipients) {
    std::vector<std::string> words{findProgram("sendmail"), "-i"};   // a line with a dot doesn't end the message
    if (words[0].empty()) return mapi_failure;
    for (const Person& each : recipients) words.push_back(each.address);
    const int input = memfd_create("mail", MFD_CLOEXEC);
    if (input < 0) return mapi_no_memory;
    const bool isWritten = writeAll(input, content) && lseek(input, 0, SEEK_SET) == 0;
    const int32_t code = isWritten ? run(words, input) : -1;
    close(input);
    constexpr int32_t unknown_user = 67, unknown_host = 68;   // as `sendmail` has them everywhere
    if (code == 0) return mapi_success;
    return code == unknown_user || code == unknown_host ? mapi_unknown_recipient : mapi_failure;
}

bool openComposer(const Letter& letter, const std::vector<std::string>& files) {
    const std::string program = findProgram("xdg-email");
    const auto isSet = [](const char* name) { return std::getenv(name) && *std::getenv(name); };
    if (program.empty() || !(isSet("DISPLAY") || isSet("WAYLAND_DISPLAY"))) return false;
    std::vector<std::string> words{program, "--utf8"};
    const auto add = [&](const char* option, const std::string& value) {
        if (value.empty()) return;
        words.push_back(option);
        words.push_back(value);
    };
    add("--subject", letter.subject);
    add("--body", letter.text);
    std::string to;
    for (const Person& each : letter.recipients) {
        if (!isAddress(each.address)) continue;
        if (each.kind == mapi_to)
            to += (to.empty() ? "" : ",") + inUri(each.address);
        else
            add(each.kind == mapi_copy ? "--cc" : "--bcc", each.address);
    }
    for (const std::string& file : files) add("--attach", file);
    words.push_back("mailto:" + to);
    return run(words, -1) == 0;
}

}   // namespace mail
