// An application as its folder holds it.
//
// A folder is a library: each source in it is an object of its own. The application's own folder has one source of the
// kind `.sra`, which bears the application's name. Folders in it that have sources are further libraries. What was
// compiled lies in the folder `build` in there, and is made anew when a source has changed (compile.cpp).

#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "platform/module.h"

struct obThis;

namespace project {

struct Source {
    std::filesystem::path file;
    std::string object;   // what it defines, in lower case
    const char* kind;     // of the entry that it is compiled to, such as ".apl" for the application
};

// Presentations and the definitions of pipelines are no classes, so one of these may have the same name.
inline constexpr char presentation_kind[] = ".rso", pipeline_kind[] = ".srp";
inline bool isPresentation(const Source& source) {
    return source.kind == std::string_view(presentation_kind);
}
inline bool isPipeline(const Source& source) {
    return source.kind == std::string_view(pipeline_kind);
}

struct Library {
    std::filesystem::path folder;
    std::filesystem::path file;   // the compiled one
    std::vector<Source> sources;
};

struct Project {
    std::string name;   // of the application
    std::filesystem::path folder;
    std::vector<Library> libraries;               // the application's own comes first
    std::vector<std::filesystem::path> folders;   // all in its folder, also those without a source
    int64_t entered = 0;                          // when it was looked at, in nanoseconds since 1970
};

// False after telling what is wrong. The folder becomes the current directory.
bool enter(const char* folder, Project& out);
bool compile(const Project& project);   // compile.cpp: when something has changed; in its folder

bool isMadeOfSource(const std::filesystem::path& entry);    // of a library
std::vector<std::string> filesOf(const Project& project);   // of the compiled libraries
std::string programFolder();                                // this program's, with a slash at its end

// A function of the engine of presentations; null when that is missing.
template <class Function>
Function* engineEntry(const char* name) {
    static HMODULE const engine = LoadLibraryA("vezuv80.dll");
    return engine ? reinterpret_cast<Function*>(GetProcAddress(engine, name)) : nullptr;
}

// A session for compiled libraries, as development tools have it. Null `session` when it can't be made.
class Session {
public:
    explicit Session(const std::vector<std::string>& libraries);
    ~Session();
    Session& operator=(Session&&) = delete;

    obThis* session = nullptr;

private:
    struct Memory;
    Memory* memory_;
};

}   // namespace project
