/*
 * Opens shared libraries and turns each failure into a sentence for the terminal. openLibrary and
 * tellIncomplete both report through note, which keeps the sentence for whyNotOpened and prints it
 * unless the same one was printed before. One lock guards what the threads share here.
 * endWithoutLibrary prints no reason itself, so the failure must have been noted before.
 */
#include "platform/late/machine_library.h"

#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <set>
#include <string_view>

#include "platform/file_name.h"
#include "platform/files/gathered_writes.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/whole_library.h"
#include "platform/within_memory.h"

namespace platform {

namespace {

struct Package {
    std::string_view library, name;
};
constexpr Package packages[] = {
#define LIBRARY(file, package, use) {file, package},
#define FUNCTION(name)
#include "platform/late/functions.def"
#undef LIBRARY
#undef FUNCTION
    {"ld-linux-x86-64.so.2", "libc6"},
    {"ld-linux-aarch64.so.1", "libc6"},
    {"libc.so.6", "libc6"},
    {"libglib-2.0.so.0", "libglib2.0-0"},
    {"libgmime-3.0.so.0", "libgmime-3.0-0"},
    {"libgobject-2.0.so.0", "libglib2.0-0"},
    {"libodbc.so.2", "libodbc2"},
    {"libxcb-cursor.so.0", "libxcb-cursor0"},
    {"libxcb-icccm.so.4", "libxcb-icccm4"},
    {"libxcb-render.so.0", "libxcb-render0"},
    {"libxcb-shm.so.0", "libxcb-shm0"},
    {"libxcb-xkb.so.1", "libxcb-xkb1"},
    {"libxcb.so.1", "libxcb1"},
    {"libxkbcommon-x11.so.0", "libxkbcommon-x11-0"},
    {"libxkbcommon.so.0", "libxkbcommon0"},
};

struct Failures {
    CRITICAL_SECTION lock;
    std::map<std::string, std::string> reasons;   // by what was to be opened, without its folder
    // Holds whole sentences: two modules that lack the same library cause one line.
    std::set<std::string> told;
};

// The loader's own report begins with the library that it means, which may be one that the wanted one needs.
std::string sentenceFor(std::string_view report) {
    // "libxcb.so.1: cannot open..." gives "libxcb.so.1" and so the package "libxcb1". Without a
    // colon the whole report is taken as the name.
    const std::string library(paths::lastName(report.substr(0, report.find(':'))));
    const std::string package = packageOf(library);
    if (package.empty()) return std::string(report);
    return "This application needs " + library + ", which cannot be used here (package " + package + ").";
}

void note(const char* file, const char* report) {
    withinMemory(false, [&] {
        const std::string reason = sentenceFor(report);
        auto& failures = lasting<Failures>();
        const Locked guard(failures.lock);
        // The key is the file that was asked for, even where the sentence names another library
        // that it needs. A later failure replaces the reason.
        failures.reasons[std::string(paths::lastName(file))] = reason;
        if (failures.told.insert(reason).second) std::fprintf(stderr, "%s\n", reason.c_str());
        return true;
    });
}

}   // namespace

std::string packageOf(const std::string& library) {
    for (const Package& each : packages)
        if (each.library == library) return std::string(each.name);
    return "";
}

void* openLibrary(const char* file) {
    // The text has the loader's form, name before colon, so that sentenceFor can read it. The
    // comma then yields null.
    if (!isWholeLibrary(file))
        return withinMemory(false,
                            [&] { return note(file, (std::string(file) + ": " + part_is_missing).c_str()), true; }),
               nullptr;
    // RTLD_NOW makes an unresolved function fail here and not at some later call. dlerror has to
    // follow at once, before another dl call on this thread replaces its text.
    void* const handle = dlopen(file, RTLD_NOW | RTLD_LOCAL);
    if (!handle) note(file, dlerror());
    return handle;
}

void tellIncomplete(const char* file) {
    note(file, file);
}

void endWithoutLibrary() {
    // _Exit flushes no streams and runs no destructors or exit handlers, so output still in
    // buffers has to go out first.
    std::fflush(nullptr);
    writeOutGathered();
    std::_Exit(1);
}

std::string whyNotOpened(const std::string& module) {
    return withinMemory(std::string(), [&] {
        auto& failures = lasting<Failures>();
        const Locked guard(failures.lock);
        // A search through all, since sameName decides what matches and not the map's order. The
        // reason is copied while the lock is held.
        for (const auto& [name, reason] : failures.reasons)
            if (paths::sameName(name, module)) return reason;
        return std::string();
    });
}

}   // namespace platform
