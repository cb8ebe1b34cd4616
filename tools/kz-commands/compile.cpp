// Compiling an application: its sources go into libraries, and the compiler makes an object of each.
//
// The compiler stores each object by itself. It does so in temporary libraries, which never wait for the disk; what they
// hold in the end is stored at once, and replaces the old libraries when all of the new ones are whole.

#include <fcntl.h>
#include <sys/file.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>
#include <string_view>
#include <utility>

#include "../kz/made.h"
#include "commands.h"
#include "console.h"
#include "database/pipeline/pipeline.h"
#include "development/compile.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/compiler_library.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_state.h"
#include "platform/module.h"
#include "project.h"

namespace fs = std::filesystem;

namespace project {

namespace {

bool refuse(const std::string& what) {
    failed(what);
    return false;
}

// ---- what was compiled before

// The compiler lies beside this program.
bool isUpToDate(const Project& project) {
    std::error_code missing;
    const fs::path compiler = fs::read_symlink("/proc/self/exe", missing).parent_path() / "rodod80.dll";
    made::Record record;
    return record.read() && record.isCurrent(compiler.c_str()) &&
           std::ranges::all_of(project.libraries, [&](const Library& one) { return fs::exists(one.file, missing); });
}

// Documents that a window begins with lie beside its source, which names them: string DataEntry = "prices.ods".
std::vector<fs::path> documentsOf(const Source& source) {
    std::vector<fs::path> documents;
    const std::string text = contentOf(source.file.c_str()).value_or(""), lower = lowerCase(text);
    constexpr std::string_view field = "dataentry";
    for (size_t at = 0; (at = lower.find(field, at)) != std::string::npos;) {
        at = text.find_first_not_of(" \t=", at + field.size());
        const size_t end = at == std::string::npos ? at : text.find_first_of("\"\n", at + 1);
        if (end == std::string::npos) break;
        const fs::path file = source.file.parent_path() / text.substr(at + 1, end - at - 1);
        std::error_code missing;
        if (text[at] == '"' && fs::is_regular_file(file, missing)) documents.push_back(file);
    }
    return documents;
}

bool writeRecord(const Project& project, fs::file_time_type begin) {
    std::string names = project.name + '\0';
    const auto add = [&](const fs::path& path) { names += path.lexically_relative(project.folder).string() + '\0'; };
    for (const Library& library : project.libraries) add(library.file);
    names += '\0';
    add(project.folder);
    for (const fs::path& folder : project.folders) add(folder);
    for (const Library& library : project.libraries)
        for (const Source& source : library.sources) {
            add(source.file);
            for (const fs::path& document : documentsOf(source)) add(document);
        }

    const std::string written = std::string(made::file_name) + ".new";
    std::FILE* file = std::fopen(written.c_str(), "wb");
    std::error_code failure;
    if (file && (std::fwrite(names.data(), names.size(), 1, file) == 1) & (std::fclose(file) == 0)) {
        fs::last_write_time(written, begin, failure);
        if (!failure) fs::rename(written, made::file_name, failure);
        if (!failure) return true;
    }
    return refuse(inQuotes(made::file_name) + " cannot be written.");
}

// ---- libraries

// A new library with everything that `fill` stores in it, or none.
bool makeLibrary(const std::string& file, const std::function<bool(LMI_LIBRARY*)>& fill) {
    std::remove(file.c_str());
    LMI_LIBRARY* library = nullptr;
    if (LMI_CreateLibrary(memory(), file.c_str(), "") == 0)
        library = LMI_OpenLibrary(memory(), file.c_str(), lmi_read_write, 0);
    const bool isDone = library && LMI_BeginChanges(library) == 0 && fill(library) && LMI_EndChanges(library, 1) == 0;
    if (library) LMI_CloseLibrary(library);
    return isDone || refuse(inQuotes(file) + " cannot be written.");
}

bool storeEntry(LMI_LIBRARY* library, std::string name, std::string_view bytes) {
    return LMI_OpenEntry(library, name.data(), lmi_write, "") == 0 &&
           (bytes.empty() || LMI_WriteEntry(library, bytes.data(), static_cast<int32_t>(bytes.size())) >= 0) &&
           LMI_CloseEntry(library) >= 0;
}

// Some editors begin a text with a mark that it is UTF-8.
std::string_view withoutMark(std::string_view text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    return text.substr(text.starts_with(mark) ? mark.size() : 0);
}

bool storeSources(const Library& library, const std::string& file) {
    std::map<std::string, std::string> texts;   // by the name of the entry
    for (const Source& source : library.sources) {
        std::optional<std::string> text = contentOf(source.file.c_str());
        if (!text) return false;
        if (isPresentation(source)) texts[source.object + source.kind] = *text;   // it is used as it was written
        texts[lowerCase(source.file.filename())] = std::move(*text);
    }
    return makeLibrary(file, [&](LMI_LIBRARY* target) {
        return std::ranges::all_of(
            texts, [&](const auto& entry) { return storeEntry(target, entry.first, withoutMark(entry.second)); });
    });
}

bool copyEntries(const std::string& from, const std::string& to) {
    LMI_LIBRARY* source = LMI_OpenLibrary(memory(), from.c_str(), lmi_read, 0);
    if (!source) return refuse(inQuotes(from) + " cannot be read.");
    std::map<std::string, std::string> entries;   // the bytes by the name
    const auto add = [](const LMI_ENTRY_INFO* entry, void* list) {
        (*static_cast<std::map<std::string, std::string>*>(list))[entry->name].resize(entry->size);
    };
    LMI_ListEntries(source, ".*", add, &entries);
    const bool isDone = makeLibrary(to, [&](LMI_LIBRARY* target) {
        return std::ranges::all_of(entries, [&](auto& entry) {
            const auto size = static_cast<int32_t>(entry.second.size());
            return LMI_OpenEntry(source, std::string(entry.first).data(), lmi_read, nullptr) == 0 &&
                   (size == 0 || LMI_ReadEntry(source, entry.second.data(), size) == size) &&
                   LMI_CloseEntry(source) >= 0 && storeEntry(target, entry.first, entry.second);
        });
    });
    LMI_CloseLibrary(source);
    return isDone;
}

// ---- the compiler

// The compiler knows a source by the name of its entry.
std::string sourceNamed(const Project& project, const std::string& entry) {
    for (const Library& library : project.libraries)
        for (const Source& source : library.sources)
            if (lowerCase(source.file.filename()) == lowerCase(fs::path(entry).filename())) return source.file;
    return entry;
}

// False when there were none.
bool tellMessages(const Project& project, obThis* session) {
    CM_ERROR message;
    uint32_t count = 0;
    for (; ob_get_compiler_message(session, count, &message); ++count) {
        const std::string line = message.line ? ":" + std::to_string(message.line) : "";
        std::fprintf(stderr, "%s%s: %s\n", sourceNamed(project, message.file).c_str(), line.c_str(),
                     shown(message.message).c_str());
    }
    ob_free_compiler_messages(session);
    return count > 0;
}

struct Entry {
    std::string library, object;
    const Source* source;
};

// Ancestors stand before their descendants. They are known when the types of all entries have been compiled.
void sortByAncestors(std::vector<Entry>& entries, obThis* session) {
    int32_t count = 0, found = 0;
    OB_COMPILE_ITEM* items = ob_build_ordered_compile_list(session, 1, &count, &found);
    std::map<std::pair<std::string, std::string>, int32_t> places;
    for (int32_t i = 0; i < count; ++i) places[{items[i].library, items[i].entry}] = i;
    ob_free_ordered_compile_list(session, items, count);
    std::ranges::stable_sort(entries, {}, [&](const Entry& entry) {
        const auto place = places.find({entry.library, lowerCase(entry.source->file.filename())});
        return place == places.end() ? count : place->second;
    });
}

// "type alpha from beta" in a source's text, with the line; nothing when it descends from no other source's.
struct Descent {
    std::string ancestor;
    size_t line;
};
std::optional<Descent> descentOf(const Entry& entry) {
    std::ifstream text(entry.source->file);
    std::string line;
    for (size_t number = 1; std::getline(text, line); ++number) {
        std::istringstream words(lowerCase(std::string(withoutMark(line))));
        std::string type, name, from, ancestor;
        words >> type;
        if (type == "global") words >> type;
        if (type == "type" && words >> name >> from >> ancestor && name == entry.source->object && from == "from")
            return Descent{ancestor, number};
    }
    return std::nullopt;
}

// Each of these classes only lacks its ancestor, so the compiler calls that unknown. True when one was found.
bool tellCircle(const std::vector<Entry>& entries) {
    std::map<std::string, Descent> descents;
    for (const Entry& entry : entries)
        if (std::optional<Descent> found = descentOf(entry)) descents[entry.source->object] = *found;
    for (const Entry& entry : entries) {
        std::string through, next = entry.source->object;
        for (size_t i = 0; i < entries.size() && descents.contains(next); ++i) {
            next = descents[next].ancestor;
            if (next == entry.source->object) {
                std::fprintf(stderr, "%s:%zu: the type %s can't descend from itself%s\n", entry.source->file.c_str(),
                             descents[next].line, next.c_str(), through.c_str());
                return true;
            }
            through += (through.empty() ? ", through " : " and ") + next;
        }
    }
    return false;
}

// The engine of presentations tells what is wrong with one, and in which line.
bool checkPresentation(const Source& source, obThis* session) {
    using Compile = uint32_t(const char* text, char* error, obThis* session, uint32_t);
    using Free = void(uint32_t object);
    auto* const make = engineEntry<Compile>("rsCompile");
    auto* const free = engineEntry<Free>("rsFree");
    if (!make || !free) return refuse("vezuv80.dll is missing, which presentations need.");
    const std::optional<std::string> text = contentOf(source.file.c_str());
    if (!text) return false;
    char message[256] = "";
    if (const uint32_t object = make(std::string(withoutMark(*text)).c_str(), message, session, 0)) {
        free(object);
        if (*message) std::fprintf(stderr, "%s: %s\n", source.file.c_str(), shown(message).c_str());
        return true;
    }
    std::string_view what = message;
    std::string line;
    if (constexpr std::string_view word = "line "; what.starts_with(word)) {   // "line 3, place 12: …"
        const size_t end = what.find_first_not_of("0123456789", word.size()), colon = what.find(": ");
        line = ":" + std::string(what.substr(word.size(), end - word.size()));
        if (colon != what.npos) what.remove_prefix(colon + 2);
    }
    std::fprintf(stderr, "%s%s: %s\n", source.file.c_str(), line.c_str(), shown(std::string(what)).c_str());
    return false;
}

bool hasPresentation(const Project& project, const std::string& name) {
    return std::ranges::any_of(project.libraries, [&](const Library& library) {
        return std::ranges::any_of(library.sources, [&](const Source& source) {
            return isPresentation(source) && source.object == lowerCase(name);
        });
    });
}

// A Rowscape or DataStore would stay empty without a word. A name with a point is that of a file.
bool checkObjectNames(const Project& project, const Source& source, obThis* session) {
    constexpr ob_class_hndl rowscape = 16494, data_store = 16495;
    uint16_t id = no_group;
    ob_search_class_in_liblist(session, source.object.c_str(), &id);
    OB_GROUP* const group = id == no_group ? nullptr : groupOf(session, id);
    std::vector<ob_class_hndl> types;
    ob_class_hndl type = no_class;
    int32_t kind = 0;
    for (const char* name = group ? ob_get_first_type(session, group, &type, &kind) : nullptr; name;
         name = ob_get_next_type(session, &type, &kind))
        if (kind == slot_class && !ob_is_class_indirect(session, group, type)) types.push_back(type);
    bool isGood = true;
    for (const ob_class_hndl each : types) {
        OB_GROUP* systemGroup = group;
        const ob_class_hndl system = ob_get_ancestor_system_class(session, &systemGroup, each);
        if (system != rowscape && system != data_store) continue;
        uint32_t count = 0;
        int32_t status = 0;
        OB_FIELD_INFO* const fields = ob_get_type_field_info(session, group, each, &count, &status, 1);
        for (uint32_t i = 0; fields && i < count; ++i) {
            const bool isSystem = fields[i].attributes & field_is_system;
            if (!isSystem || std::string_view(fields[i].name) != "objectname" || !fields[i].value) continue;
            const std::string name = nearPointer<const char>(fields[i].value);
            if (name.empty() || name.find('.') != name.npos || hasPresentation(project, name)) continue;
            std::fprintf(stderr, "%s: there is no presentation %s\n", source.file.c_str(), shown(name).c_str());
            isGood = false;
        }
        ob_free_memory(session, fields);
    }
    return isGood;
}

bool checkPipeline(const Source& source, obThis* session) {
    const std::optional<std::string> text = contentOf(source.file.c_str());
    DP_INFO* const pipeline = text ? DP_RTCreatePipe(session, nullptr) : nullptr;
    if (!pipeline) return false;
    pipeline->name = source.object;
    DP_TextToBlocks(pipeline, std::string(withoutMark(*text)).c_str(), 0);
    const bool isGood = pipeline->status == 0;
    if (!isGood)
        std::fprintf(
            stderr, "%s: %s\n", source.file.c_str(),
            pipeline->message.empty() ? "this is no definition of a pipeline" : shown(pipeline->message).c_str());
    DP_RTClosePipe(pipeline);
    return isGood;
}

// Types refer to each other, so those of all sources are known before a script is compiled. A class needs its ancestor, which
// may come later: so those that failed are tried again as long as some succeed. What still fails then is at fault.
bool compileSources(const Project& project, const std::vector<std::string>& files, obThis* session) {
    std::vector<Entry> entries;
    std::vector<const Source*> texts;   // which are only checked
    for (size_t i = 0; i < files.size(); ++i)
        for (const Source& source : project.libraries[i].sources)
            if (isPresentation(source) || isPipeline(source))
                texts.push_back(&source);
            else
                entries.push_back({files[i], source.object + source.kind, &source});
    const auto hasTypes = [&](const Entry& entry) {
        return ob_compile_lib_typedefs(session, entry.library.c_str(), entry.object.c_str()) != 0;
    };
    const SessionMode compiling(session, mode_compiling);
    std::vector<Entry> left = entries;
    for (size_t before = left.size() + 1; left.size() < before && !left.empty();) {
        ob_free_compiler_messages(session);
        before = left.size();
        std::erase_if(left, hasTypes);
    }
    if (!left.empty() && tellCircle(left)) return false;
    // A class whose ancestor is at fault has no messages of its own yet.
    const auto isDescendant = [&](const Entry& entry) {
        const std::optional<Descent> descent = descentOf(entry);
        return descent &&
               std::ranges::any_of(left, [&](const Entry& other) { return other.source->object == descent->ancestor; });
    };
    if (std::ranges::any_of(left, isDescendant)) {
        ob_free_compiler_messages(session);
        for (const Entry& entry : left)
            if (!isDescendant(entry)) hasTypes(entry);
    }
    if (tellMessages(project, session)) return false;

    sortByAncestors(entries, session);
    for (const Entry& entry : entries) hasTypes(entry);   // now with all that they refer to
    if (tellMessages(project, session)) return false;
    bool isDone = true;
    for (const Entry& entry : entries) {
        if (ob_compile_lib_entry(session, entry.library.c_str(), entry.object.c_str(), 1)) continue;
        if (!tellMessages(project, session)) failed(inQuotes(entry.source->file) + " cannot be compiled.");
        isDone = false;
    }
    if (isDone)
        for (const Entry& entry : entries) isDone &= checkObjectNames(project, *entry.source, session);
    // Expressions of presentations may call global functions.
    for (const Source* source : texts)
        isDone &= isPipeline(*source) ? checkPipeline(*source, session) : checkPresentation(*source, session);
    return isDone;
}

bool compileIn(const std::vector<std::string>& files, const Project& project) {
    for (size_t i = 0; i < files.size(); ++i)
        if (!storeSources(project.libraries[i], files[i])) return false;
    const Session opened(files);
    if (!opened.session) return false;
    ob_set_default_appl(opened.session, files[0].c_str(), project.name.c_str());
    for (size_t i = 0; i < files.size(); ++i)
        ob_set_source_folder(opened.session, files[i].c_str(), project.libraries[i].folder.c_str());
    return compileSources(project, files, opened.session);
}

}   // namespace

// One process compiles an application at a time. Whoever waits finds it compiled then. The lock ends with the process: so the
// libraries also stay as they are while `kz build` reads them.
bool compile(const Project& project) {
    const fs::path folder = project.folder / "build";
    std::error_code failure;
    fs::create_directories(folder, failure);
    if (failure) return refuse("The folder " + inQuotes(folder) + " cannot be made: " + failure.message() + ".");
    const int lock = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    while (lock >= 0 && flock(lock, LOCK_EX) != 0 && errno == EINTR) {
    }
    if (isUpToDate(project)) return true;
    const fs::file_time_type begin = fs::file_time_type::clock::now();
    std::vector<std::string> temporary, made;
    for (const Library& library : project.libraries) {
        temporary.push_back(fs::path(library.file).replace_extension(".tmp"));
        made.push_back(fs::path(library.file).replace_extension(".new.kzl"));
    }
    bool isDone = compileIn(temporary, project);
    for (size_t i = 0; i < made.size(); ++i) isDone = isDone && copyEntries(temporary[i], made[i]);
    for (size_t i = 0; i < made.size(); ++i) {
        if (isDone) fs::rename(made[i], project.libraries[i].file, failure);
        fs::remove(made[i], failure);
        fs::remove(temporary[i], failure);
    }
    return isDone && writeRecord(project, begin);
}

}   // namespace project

int compileCommand(int count, char** arguments) {
    if (count != 1) return misunderstood;
    project::Project application;
    return !(project::enter(arguments[0], application) && project::compile(application));
}
