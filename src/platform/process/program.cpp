// An intermediate process starts the program and ends at once, so that no finished program waits to be looked after.
// Between the division of the process and the start, nothing may allocate: another thread may have held the heap.

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>

#include "platform/file_name.h"
#include "platform/module.h"
#include "platform/path.h"
#include "platform/process.h"

using namespace platform;

namespace {

std::string programPath(const std::string& name) {
    if (paths::firstSeparator(name) < name.size()) return hostPath(name);
    return findCode(name, X_OK);
}

// Applications split `C:\data\x.ini` at its backslashes.
bool isApplication(const std::string& program) {
    return paths::matchesPattern(program, "*.exe");
}

// Other programs don't know `C:\data\x.ini`, as dialogs tell the place of a file.
std::string handedOver(const std::string& word) {
    const bool isFullPath = word.size() > 2 && paths::driveOf(word).size() == 2 && word[2] == '\\';
    const std::string path = isFullPath ? hostPath(word) : "";
    return path.empty() ? word : path;
}

}   // namespace

std::vector<std::string> platform::commandWords(std::string_view commandLine) {
    std::vector<std::string> words;
    bool isQuoted = false, isInWord = false;
    for (size_t i = 0; i < commandLine.size(); ++i) {
        const char character = commandLine[i];
        const bool isEscaped = character == '\\' && i + 1 < commandLine.size() && commandLine[i + 1] == '"';
        if (!isEscaped && !isQuoted && (character == ' ' || character == '\t')) {
            isInWord = false;
            continue;
        }
        if (!isInWord) words.emplace_back();
        isInWord = true;
        if (isEscaped)
            words.back() += commandLine[++i];
        else if (character == '"')
            isQuoted = !isQuoted;
        else
            words.back() += character;
    }
    return words;
}

bool platform::startProgram(const std::vector<std::string>& words) {
    if (words.empty() || words[0].empty()) return false;
    const std::string program = programPath(words[0]);
    if (program.empty()) return false;
    std::vector<std::string> handed = words;
    if (!isApplication(program)) std::ranges::transform(words, handed.begin(), handedOver);
    std::vector<char*> arguments;
    for (std::string& word : handed) arguments.push_back(word.data());
    arguments.push_back(nullptr);

    int result[2];   // carries a byte when the program can't be started
    if (pipe2(result, O_CLOEXEC) != 0) return false;
    const pid_t child = fork();
    if (child == 0) {
        if (fork() == 0) {
            setsid();
            execvp(program.c_str(), arguments.data());
            while (write(result[1], "", 1) < 0) {
            }
        }
        _exit(0);
    }
    close(result[1]);
    char failed;
    const bool isStarted = child > 0 && read(result[0], &failed, 1) == 0;
    close(result[0]);
    if (child > 0) waitpid(child, nullptr, 0);
    return isStarted;
}
