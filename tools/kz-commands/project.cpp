#include "project.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <functional>
#include <map>

#include "../kz/made.h"
#include "engine/run_control.h"
#include "foundation/process/trace.h"
#include "objmgr/development/compile.h"
#include "objmgr/development/compiler_library.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/lifetime.h"
#include "window/runtime.h"

namespace fs = std::filesystem;

namespace project {

namespace {

// Kinds of sources, and of the objects that are made of them.
constexpr struct {
    const char* source;
    const char* compiled;
} kinds[] = {{".sra", ".apl"}, {".sru", ".udo"}, {".srw", ".win"},
             {".srm", ".men"}, {".srs", ".str"}, {".srf", ".fun"}};

bool tell(const std::string& what) {
    std::fprintf(stderr, "kz: %s\n", what.c_str());
    return false;
}

std::string lower(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

const char* compiledExtension(const fs::path& source) {
    const std::string extension = lower(source.extension().string());
    for (const auto& kind : kinds)
        if (extension == kind.source) return kind.compiled;
    return nullptr;
}

// Its sources, and the folders in it if they are wanted.
std::vector<fs::path> sourcesIn(const fs::path& folder, std::vector<fs::path>* folders = nullptr) {
    std::vector<fs::path> sources;
    for (const auto& entry : fs::directory_iterator(folder)) {
        if (entry.is_regular_file() && compiledExtension(entry.path())) sources.push_back(entry.path());
        if (folders && entry.is_directory() && entry.path().filename() != "build") folders->push_back(entry.path());
    }
    std::sort(sources.begin(), sources.end());
    return sources;
}

// The compiler lies beside this program.
bool isUpToDate(const Project& project) {
    std::error_code missing;
    const fs::path compiler = fs::read_symlink("/proc/self/exe", missing).parent_path() / "rodod80.dll";
    made::Record record;
    return record.read() && record.isCurrent(compiler.c_str()) &&
           std::ranges::all_of(project.libraries, [&](const Library& one) { return fs::exists(one.file, missing); });
}

bool writeRecord(const Project& project, fs::file_time_type begin) {
    std::string names = project.name + '\0';
    const auto add = [&](const fs::path& path) { names += path.lexically_relative(project.folder).string() + '\0'; };
    for (const Library& library : project.libraries) add(library.file);
    names += '\0';
    add(project.folder);
    for (const fs::path& folder : project.folders) add(folder);
    for (const Library& library : project.libraries)
        for (const fs::path& source : library.sources) add(source);

    const std::string written = std::string(made::file_name) + ".new";
    std::FILE* file = std::fopen(written.c_str(), "wb");
    std::error_code failure;
    if (file && (std::fwrite(names.data(), names.size(), 1, file) == 1) & (std::fclose(file) == 0)) {
        fs::last_write_time(written, begin, failure);
        if (!failure) fs::rename(written, made::file_name, failure);
        if (!failure) return true;
    }
    return tell(written + " can't be written");
}

// A new library with everything that `fill` stores in it, or none.
bool makeLibrary(STG_CONTEXT* memory, const std::string& file, const std::function<bool(LMI_LIBRARY*)>& fill) {
    std::remove(file.c_str());
    LMI_LIBRARY* library = nullptr;
    if (LMI_CreateLibrary(memory, file.c_str(), "") == 0)
        library = LMI_OpenLibrary(memory, file.c_str(), lmi_read_write, 0);
    const bool isDone = library && LMI_BeginChanges(library) == 0 && fill(library) && LMI_EndChanges(library, 1) == 0;
    if (library) LMI_CloseLibrary(library);
    return isDone || tell(file + " can't be written");
}

bool storeEntry(LMI_LIBRARY* library, std::string name, const std::string& bytes) {
    return LMI_OpenEntry(library, name.data(), lmi_write, "") == 0 &&
           (bytes.empty() || LMI_WriteEntry(library, bytes.data(), static_cast<int32_t>(bytes.size())) >= 0) &&
           LMI_CloseEntry(library) >= 0;
}

bool storeSources(STG_CONTEXT* memory, const Library& library, const std::string& file) {
    return makeLibrary(memory, file, [&](LMI_LIBRARY* target) {
        return std::ranges::all_of(library.sources, [&](const fs::path& source) {
            return storeEntry(target, lower(source.filename().string()), bytesOf(source));
        });
    });
}

bool copyEntries(STG_CONTEXT* memory, const std::string& from, const std::string& to) {
    LMI_LIBRARY* source = LMI_OpenLibrary(memory, from.c_str(), lmi_read, 0);
    if (!source) return tell(from + " can't be read");
    std::map<std::string, std::string> entries;   // the bytes by the name
    const auto add = [](const LMI_ENTRY_INFO* entry, void* list) {
        (*static_cast<std::map<std::string, std::string>*>(list))[entry->name].resize(entry->size);
    };
    LMI_ListEntries(source, ".*", add, &entries);
    const bool isDone = makeLibrary(memory, to, [&](LMI_LIBRARY* target) {
        return std::ranges::all_of(entries, [&](auto& entry) {
            const auto size = static_cast<int32_t>(entry.second.size());
            return LMI_OpenEntry(source, std::string(entry.first).data(), lmi_read, nullptr) == 0 &&
                   LMI_ReadEntry(source, entry.second.data(), size) == size && LMI_CloseEntry(source) >= 0 &&
                   storeEntry(target, entry.first, entry.second);
        });
    });
    LMI_CloseLibrary(source);
    return isDone;
}

// The compiler knows a source by the name of its entry.
std::string sourceNamed(const Project& project, const std::string& entry) {
    for (const Library& library : project.libraries)
        for (const fs::path& source : library.sources)
            if (lower(source.filename().string()) == lower(fs::path(entry).filename().string())) return source.string();
    return entry;
}

bool tellMessages(const Project& project, obThis* session) {
    CM_ERROR message;
    uint32_t count = 0;
    for (; ob_get_compiler_message(session, count, &message); ++count)
        std::fprintf(stderr, "%s:%d: %s\n", sourceNamed(project, message.file).c_str(), message.line, message.message);
    ob_free_compiler_messages(session);
    return count > 0;
}

// Types refer to each other, so those of all sources are known before a script is compiled.
bool compileSources(const Project& project, const std::vector<std::string>& files, obThis* session) {
    auto forEach = [&](auto&& compileOne) {
        bool isDone = true;
        for (size_t i = 0; i < files.size(); ++i)
            for (const fs::path& source : project.libraries[i].sources) {
                const std::string entry = lower(source.stem().string()) + compiledExtension(source);
                isDone &= compileOne(files[i].c_str(), entry.c_str(), source) != 0;
            }
        return isDone;
    };
    for (int32_t round = 0; round < 2; ++round) {
        forEach([&](const char* library, const char* entry, const fs::path&) {
            return ob_compile_lib_typedefs(session, library, entry);
        });
        if (round == 0) ob_free_compiler_messages(session);
    }
    if (tellMessages(project, session)) return false;
    return forEach([&](const char* library, const char* entry, const fs::path& source) {
        if (ob_compile_lib_entry(session, library, entry, 1)) return 1;
        if (!tellMessages(project, session)) tell(source.string() + " can't be compiled");
        return 0;
    });
}

}   // namespace

bool enter(const char* folder, Project& out) {
    std::error_code failure;
    fs::current_path(folder, failure);
    if (failure) return tell("there is no folder '" + std::string(folder) + "'");
    out.folder = fs::current_path();   // with its own name, whatever leads there
    const auto add = [&](const fs::path& one, std::vector<fs::path> sources) {
        out.libraries.push_back(
            {one, out.folder / "build" / (lower(one.filename().string()) + ".kzl"), std::move(sources)});
    };
    add(out.folder, sourcesIn(out.folder, &out.folders));
    std::sort(out.folders.begin(), out.folders.end());
    for (const fs::path& one : out.folders)
        if (std::vector<fs::path> sources = sourcesIn(one); !sources.empty()) add(one, std::move(sources));
    for (const fs::path& source : out.libraries[0].sources)
        if (std::string(compiledExtension(source)) == ".apl") {
            if (!out.name.empty())
                return tell("the folder has two applications: " + out.name + " and " + source.stem().string());
            out.name = lower(source.stem().string());
        }
    return !out.name.empty() || tell("'" + out.folder.string() + "' has no application, which is a source named .sra");
}

std::string bytesOf(const fs::path& file) {
    std::string bytes;
    std::FILE* opened = std::fopen(file.c_str(), "rb");
    if (!opened) return bytes;
    char piece[4096];
    while (const size_t length = std::fread(piece, 1, sizeof piece, opened)) bytes.append(piece, length);
    std::fclose(opened);
    return bytes;
}

std::vector<std::string> filesOf(const Project& project) {
    std::vector<std::string> files;
    for (const Library& library : project.libraries) files.push_back(library.file.string());
    return files;
}

// The compiler stores each object by itself. It does so in temporary libraries, which never wait for the disk; what they
// hold in the end is stored at once.
bool compile(const Project& project) {
    if (isUpToDate(project)) return true;
    std::error_code failure;
    fs::create_directories(project.folder / "build", failure);
    const fs::file_time_type begin = fs::file_time_type::clock::now();
    std::vector<std::string> temporary, made;
    for (const Library& library : project.libraries) {
        temporary.push_back(fs::path(library.file).replace_extension(".tmp").string());
        made.push_back(fs::path(library.file).replace_extension(".new.kzl").string());
    }
    STG_CONTEXT* memory = kzstg_begin(0);
    bool isDone = true;
    for (size_t i = 0; i < made.size(); ++i)
        isDone = isDone && storeSources(memory, project.libraries[i], temporary[i]);
    if (isDone) {
        Session session(temporary);
        if (session.session) ob_set_default_appl(session.session, temporary[0].c_str(), project.name.c_str());
        isDone = session.session && compileSources(project, temporary, session.session);
    }
    for (size_t i = 0; i < made.size(); ++i) isDone = isDone && copyEntries(memory, temporary[i], made[i]);
    kzstg_end(memory);
    // The old libraries stay until all of the new ones are whole.
    for (size_t i = 0; i < made.size(); ++i) {
        if (isDone) fs::rename(made[i], project.libraries[i].file, failure);
        fs::remove(made[i], failure);
        fs::remove(temporary[i], failure);
    }
    return isDone && writeRecord(project, begin);
}

struct Session::Memory {
    STG_CONTEXT* context = kzstg_begin(0);
    SH_DBG* trace = sh_dbg_init(context);
};

Session::Session(const std::vector<std::string>& libraries) : memory_(new Memory) {
    session = ob_mgr_init(memory_->trace, memory_->context);
    if (!session) return;
    rt_init(session, memory_->context);
    FN_Init(session, memory_->context, nullptr, 1);
    std::vector<const char*> names;
    for (const std::string& library : libraries) names.push_back(library.c_str());
    ob_set_liblist(session, names.data(), static_cast<int32_t>(names.size()));
    if (ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0)) return;
    tell("the system classes can't be loaded");
    std::exit(1);
}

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
