/*
 * Turns an application's folder into a Project and opens engine sessions on its compiled
 * libraries. Entering makes the folder current, lists its sources and those of its direct
 * subfolders as libraries, then rejects clashing names and looks for the one application source.
 * The application's own library stays first throughout, and callers index it as such. A Session
 * takes the compiled files' paths, so compiling has to come before it.
 */
#include "project.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <optional>

#include "console.h"
#include "engine/run_control.h"
#include "foundation/process/trace.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/library_list.h"
#include "sessions/lifetime.h"
#include "window/runtime.h"

namespace fs = std::filesystem;

namespace project {

namespace {

// Kinds of sources, and of the entries that are made of them.
constexpr struct {
    const char* source;
    const char* compiled;
} kinds[] = {{".sra", ".apl"},       {".sru", ".udo"}, {".srx", ".xxy"}, {".srw", ".win"},
             {".srm", ".men"},       {".srs", ".str"}, {".srf", ".fun"}, {".srd", presentation_kind},
             {".srp", pipeline_kind}};

std::optional<Source> sourceIn(const fs::path& file) {
    const std::string extension = lowerCase(file.extension());
    for (const auto& kind : kinds)
        if (extension == kind.source) return Source{file, lowerCase(file.stem()), kind.compiled};
    return std::nullopt;
}

// Its sources, and the folders in it if they are wanted. What is hidden belongs to other programs.
std::vector<Source> sourcesIn(const fs::path& folder, std::vector<fs::path>* folders = nullptr) {
    std::vector<Source> sources;
    for (const auto& entry : fs::directory_iterator(folder)) {
        const fs::path& path = entry.path();
        if (path.filename().c_str()[0] == '.') continue;
        // A folder may be named like a source, so the name alone doesn't decide.
        if (std::optional<Source> source = sourceIn(path); source && entry.is_regular_file())
            sources.push_back(std::move(*source));
        if (folders && entry.is_directory() && path.filename() != "build") folders->push_back(path);
    }
    // A directory is iterated in no particular order; sorting makes the result the same each time.
    std::ranges::sort(sources, {}, &Source::file);
    return sources;
}

// A folder in the application's may have the same name as that.
void addLibrary(Project& project, const fs::path& folder, std::vector<Source> sources) {
    std::string name = lowerCase(folder.filename());
    // The folder Shop inside an application's folder shop gets build/shop_.kzl, as build/shop.kzl
    // is taken.
    auto isTaken = [&](const Library& other) { return other.file.stem() == name; };
    while (std::ranges::any_of(project.libraries, isTaken)) name += '_';
    project.libraries.push_back({folder, project.folder / "build" / (name + ".kzl"), std::move(sources)});
}

// Two sources for one name: nobody could tell which object a script means. Presentations have names of their own.
const Source* sameObjectAs(const Source& source, const std::vector<Source>& all) {
    // Stops at the source's own address, so it must be an element of `all`, not a copy. Looking
    // only at earlier ones reports a pair once. main.sru clashes with main.srw, but not with
    // main.srd.
    for (const Source* other = all.data(); other != &source; ++other)
        if (other->object == source.object && isPresentation(*other) == isPresentation(source) &&
            isPipeline(*other) == isPipeline(source))
            return other;
    return nullptr;
}

}   // namespace

// Expects a fresh Project: libraries are appended, and an empty name means that no application has
// been found yet.
bool enter(const char* folder, Project& out) {
    auto refuse = [](const std::string& what) { return failed(what) == 0; };
    std::error_code failure;
    fs::current_path(folder, failure);
    if (failure) return refuse("The folder " + inQuotes(folder) + " cannot be used: " + failure.message() + ".");
    // Taken before the listing; a later moment would hide changes made while that went on.
    out.entered = std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count();
    out.folder = fs::current_path();   // with its own name, whatever leads there
    addLibrary(out, out.folder, sourcesIn(out.folder, &out.folders));
    // Fixes the order of the libraries, and with it which of two equal names gets the underscore.
    std::ranges::sort(out.folders);
    for (const fs::path& one : out.folders)
        if (std::vector<Source> sources = sourcesIn(one); !sources.empty()) addLibrary(out, one, std::move(sources));

    // Names must differ only within a library; two libraries may define the same object.
    for (const Library& library : out.libraries)
        for (const Source& source : library.sources)
            if (const Source* other = sameObjectAs(source, library.sources))
                return refuse(inQuotes(other->file) + " and " + inQuotes(source.file) + " have the same name.");
    for (const Source& source : out.libraries[0].sources) {
        if (std::string_view(source.kind) != ".apl") continue;
        if (!out.name.empty())
            return refuse("The folder has two applications: " + inQuotes(out.name) + " and " + inQuotes(source.object) +
                          ".");
        out.name = source.object;
    }
    return !out.name.empty() ||
           refuse("The folder " + inQuotes(out.folder) + " has no application: a source whose name ends in .sra.");
}

// Letter case counts here, unlike for sources.
bool isMadeOfSource(const fs::path& entry) {
    return std::ranges::any_of(kinds, [&](const auto& kind) { return entry.extension() == kind.compiled; });
}

std::vector<std::string> filesOf(const Project& project) {
    std::vector<std::string> files;
    for (const Library& library : project.libraries) files.push_back(library.file);
    return files;
}

std::string programFolder() {
    std::error_code missing;
    // When the link can't be read, the path and thus the result are empty.
    return fs::read_symlink("/proc/self/exe", missing).parent_path() / "";
}

// The trace is made from the context, so the context has to be declared first.
struct Session::Memory {
    STG_CONTEXT* context = kzstg_begin(0);
    SH_DBG* trace = sh_dbg_init(context);
};

Session::Session(const std::vector<std::string>& libraries) : memory_(new Memory) {
    session = ob_mgr_init(memory_->trace, memory_->context);
    // The destructor still runs then, and releases the trace and the context.
    if (!session) return;
    rt_init(session, memory_->context);
    FN_Init(session, memory_->context, nullptr, 1);
    std::vector<const char*> names;
    for (const std::string& library : libraries) names.push_back(library.c_str());
    ob_set_liblist(session, names.data(), static_cast<int32_t>(names.size()));
    if (ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0)) return;
    failed("The system classes cannot be loaded.");
    // Ends the whole process, so no caller sees a session without system classes.
    std::exit(1);
}

// Undoes the constructor backwards: the session goes before the trace and context that it was made
// with.
Session::~Session() {
    if (session) {
        FN_Uninit(session);
        ob_mgr_terminate(session);
    }
    sh_dbg_term(memory_->trace);
    kzstg_end(memory_->context);
    delete memory_;
}

}   // namespace project
