// An application as its folder holds it, and how it is compiled.
//
// A folder is a library: each source in it is an object of its own. The application's own folder has one source of the
// kind `.sra`, which bears the application's name. Folders in it that have sources are further libraries. What was
// compiled lies in the folder `build` in there, and is made anew when a source has changed.

#pragma once

#include <filesystem>
#include <string>
#include <vector>

struct obThis;

namespace project {

struct Library {
    std::filesystem::path folder;
    std::filesystem::path file;   // the compiled one
    std::vector<std::filesystem::path> sources;
};

struct Project {
    std::string name;   // of the application
    std::filesystem::path folder;
    std::vector<Library> libraries;               // the application's own comes first
    std::vector<std::filesystem::path> folders;   // all in its folder, also those without a source
};

// False after telling what is wrong. The folder becomes the current directory.
bool enter(const char* folder, Project& out);
bool compile(const Project& project);   // when something has changed; in its folder

// A session for the compiled libraries, as development tools have it. Null `session` when it can't be made.
class Session {
public:
    explicit Session(const std::vector<std::string>& libraries);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    obThis* session = nullptr;

private:
    struct Memory;
    Memory* memory_;
};

std::vector<std::string> filesOf(const Project& project);
std::string bytesOf(const std::filesystem::path& file);   // as many as can be read

}   // namespace project
