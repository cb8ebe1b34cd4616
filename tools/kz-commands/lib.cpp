// `kz lib`: makes library files, and lists, checks, reads, writes, copies and exports their entries.
//
// The table at the end is all there is to know about the commands; the help is made from it.

#include "commands.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "console.h"
#include "objmgr/library/open.h"

namespace {

using Arguments = std::span<char*>;

constexpr struct {
    int32_t code;
    const char* text;
} reasons[] = {
    {lmi_not_written, "there is no room left on the disk, or it fails"},
    {lmi_exists, "it exists already"},
    {lmi_file_error, "the file cannot be read or written, or is damaged"},
    {lmi_bad_name, "the name cannot be used"},
    {lmi_bad_pattern, "the pattern is no regular expression"},
    {lmi_no_entry, "there is no such entry"},
    {lmi_disk_full, "there is no room left on the disk"},
    {lmi_bad_node, "the library is damaged"},
    {lmi_short_bitmap, "the library is damaged"},
};

std::string reason(int32_t code) {
    for (const auto& known : reasons)
        if (known.code == code) return known.text;
    return "error " + std::to_string(code);
}

// ---- libraries

// A plain name means a file in this folder, never one on a search path.
std::string pathOf(const char* name) {
    return std::strpbrk(name, "/\\:") ? name : std::string("./") + name;
}

class Library {
public:
    Library(const char* name, int32_t mode) : path_(pathOf(name)), opened_(memory(), path_.c_str(), mode) {
        if (!opened_) explain(name, mode);
    }

    LMI_LIBRARY* get() const { return opened_.get(); }

    // The library says the same when the disk is full and when it would need addresses that there are none of.
    std::string reasonNotWritten(int32_t code, uint64_t size) const {
        std::error_code ignored;
        const uint64_t present = std::filesystem::file_size(path_, ignored);
        return code == lmi_disk_full && present + size > largest_library ? "a library holds at most 2 GB"
                                                                         : reason(code);
    }

    explicit operator bool() const { return static_cast<bool>(opened_); }

private:
    static void explain(const char* name, int32_t mode) {
        if (mode != lmi_read) {
            if (Library(name, lmi_read))
                failed(inQuotes(name) + " cannot be written: it is protected, or someone else is writing to it.");
            return;
        }
        FILE* file = std::fopen(pathOf(name).c_str(), "rb");
        if (file)
            failed(inQuotes(name) + " is no library, or is damaged.");
        else if (errno == ENOENT)
            failed("There is no library " + inQuotes(name) + ".");
        else
            failed(inQuotes(name) + " cannot be read: " + std::strerror(errno) + ".");
        if (file) std::fclose(file);
    }

    std::string path_;
    library::OpenLibrary opened_;
};

struct Entry {
    std::string name, comment;
    uint32_t size;
    std::time_t modified;
};

constexpr char all_entries[] = ".*";

// Sorted by name. Returns a code.
int32_t listEntries(LMI_LIBRARY* library, const char* pattern, std::vector<Entry>& entries) {
    auto add = [](const LMI_ENTRY_INFO_EXTENDED* entry, void* list) {
        static_cast<std::vector<Entry>*>(list)->push_back(
            {entry->name, entry->comment, entry->size, static_cast<std::time_t>(entry->modified)});
    };
    const int32_t result = LMI_ListEntriesExtended(library, pattern, add, &entries);
    std::ranges::sort(entries, {}, &Entry::name);
    // What cannot be read is left out: a library that has lost all of its entries looks like an empty one.
    auto ignore = [](const char*, void*) {};
    const bool isEmpty = result == 0 && entries.empty() && std::strcmp(pattern, all_entries) == 0;
    return isEmpty && LMI_CheckLibrary(library, ignore, nullptr) ? int32_t{lmi_bad_node} : result;
}

// ---- entries and files

// Says what went wrong; the file is called `title` then.
bool readEntry(LMI_LIBRARY* library, const std::string& name, FILE* file, const std::string& title) {
    std::string content;
    if (const int32_t result = library::readWhole(library, name, content); result < 0)
        return failed("Entry " + inQuotes(shown(name)) + " cannot be read: " + reason(result) + ".") == 0;
    const bool isWritten =
        std::fwrite(content.data(), 1, content.size(), file) == content.size() && std::fflush(file) == 0;
    return isWritten || cannotWrite(title) == 0;
}

// `before` bytes have been written in the same change.
bool writeEntry(const Library& target, const std::string& name, const std::string& content, uint64_t before = 0) {
    const int32_t result = library::writeWhole(target.get(), name, content, nullptr);
    if (result < 0)
        failed("Entry " + inQuotes(shown(name)) +
               " cannot be written: " + target.reasonNotWritten(result, before + content.size()) + ".");
    return result >= 0;
}

// An entry's name may be a path or anything else. As a file's name it must not lead out of the folder.
std::string fileNameFor(const std::string& entry) {
    std::string name = shown(entry);
    std::ranges::replace_if(
        name, [](char byte) { return std::strchr("/\\:?*", byte) != nullptr; }, '_');
    return name.find_first_not_of('.') == std::string::npos ? "_" + name : name;
}

// Entries whose names can be files' names have them; "a/b" beside "a_b" becomes "a_b_2".
std::vector<std::string> fileNamesFor(const std::vector<Entry>& entries) {
    std::set<std::string> taken;
    for (const Entry& entry : entries)
        if (fileNameFor(entry.name) == entry.name) taken.insert(entry.name);
    std::vector<std::string> names;
    for (const Entry& entry : entries) {
        const std::string wanted = fileNameFor(entry.name);
        std::string name = wanted;
        if (wanted != entry.name)
            for (int number = 2; !taken.insert(name).second; ++number) {
                const std::filesystem::path path = wanted;
                name = path.stem().string() + "_" + std::to_string(number) + path.extension().string();
            }
        names.push_back(name);
    }
    return names;
}

// A file that is there already is never overwritten.
bool exportEntry(LMI_LIBRARY* library, const std::string& name, const std::string& path) {
    FILE* file = std::fopen(path.c_str(), "wbx");
    if (!file) {
        cannotWrite(inQuotes(path));
        return false;
    }
    const bool written = readEntry(library, name, file, inQuotes(path));
    std::fclose(file);
    if (!written) std::remove(path.c_str());
    return written;
}

// ---- commands

int create(Arguments arguments) {
    const std::string comment = arguments.size() > 1 ? arguments[1] : "";
    const int32_t result = LMI_CreateLibrary(memory(), pathOf(arguments[0]).c_str(), comment.c_str());
    if (result == 0) return 0;
    const std::string why = result == lmi_bad_name     ? "the name must end in .kzl, .kzd or .tmp"
                            : result == lmi_file_error ? "its folder is missing or protected"
                                                       : reason(result);
    return failed("Library " + inQuotes(arguments[0]) + " cannot be made: " + why + ".");
}

void print(const Entry& entry) {
    char modified[20];
    std::strftime(modified, sizeof modified, "%Y-%m-%d %H:%M", std::localtime(&entry.modified));
    std::printf("%10u  %s  %s%s%s\n", entry.size, modified, shown(entry.name).c_str(),
                entry.comment.empty() ? "" : "  ", shown(entry.comment).c_str());
}

int list(Arguments arguments) {
    const Library library(arguments[0], lmi_read);
    if (!library) return 1;
    std::vector<Entry> entries;
    const int32_t result = listEntries(library.get(), arguments.size() > 1 ? arguments[1] : all_entries, entries);
    if (result < 0) return failed("The entries cannot be listed: " + reason(result) + ".");
    LMI_LIBRARY_INFO info;
    if (LMI_LibraryInformation(library.get(), &info) == 0 && *info.comment) std::puts(shown(info.comment).c_str());
    for (const Entry& entry : entries) print(entry);
    return 0;
}

int check(Arguments arguments) {
    const Library library(arguments[0], lmi_read);
    if (!library) return 1;
    auto tell = [](const char* fault, void*) { std::fprintf(stderr, "%s\n", shown(fault).c_str()); };
    const int32_t faults = LMI_CheckLibrary(library.get(), tell, nullptr);
    if (faults < 0) return failed(inQuotes(arguments[0]) + " cannot be checked: " + reason(faults) + ".");
    if (faults > 0) return failed(inQuotes(arguments[0]) + " has faults.");
    std::printf("All entries of %s can be read.\n", inQuotes(arguments[0]).c_str());
    return 0;
}

int read(Arguments arguments) {
    const Library library(arguments[0], lmi_read);
    return library && readEntry(library.get(), arguments[1], stdout, "The output") ? 0 : 1;
}

int write(Arguments arguments) {
    const std::optional<std::string> content = contentOf(arguments.size() > 2 ? arguments[2] : nullptr);
    if (!content) return 1;
    const Library library(arguments[0], lmi_read_write);
    return library && writeEntry(library, arguments[1], *content) ? 0 : 1;
}

// All files or none: without the end of the changes, closing the library takes them back.
int importFiles(Arguments arguments) {
    const Library library(arguments[0], lmi_read_write);
    if (!library) return 1;
    LMI_BeginChanges(library.get());
    uint64_t size = 0;
    for (const char* path : arguments.subspan(1)) {
        const std::string name = std::filesystem::path(path).filename().string();
        const std::optional<std::string> content = contentOf(path);
        if (!content || !writeEntry(library, name, *content, size)) return 1;
        size += content->size();
    }
    const int32_t result = LMI_EndChanges(library.get(), 1);
    return result < 0 ? failed("The files cannot be stored: " + reason(result) + ".") : 0;
}

int exportEntries(Arguments arguments) {
    const Library library(arguments[0], lmi_read);
    if (!library) return 1;
    const std::filesystem::path folder = arguments[1];
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error) return failed("Folder " + inQuotes(arguments[1]) + " cannot be made: " + error.message() + ".");
    std::vector<Entry> entries;
    const int32_t result = listEntries(library.get(), arguments.size() > 2 ? arguments[2] : all_entries, entries);
    if (result < 0) return failed("The entries cannot be listed: " + reason(result) + ".");
    bool complete = true;
    const std::vector<std::string> files = fileNamesFor(entries);
    for (size_t i = 0; i < entries.size(); ++i)
        complete = exportEntry(library.get(), entries[i].name, (folder / files[i]).string()) && complete;
    return complete ? 0 : 1;
}

int copy(Arguments arguments) {
    std::string name = arguments[1], newName = arguments.size() > 3 ? arguments[3] : "";
    const std::string source = pathOf(arguments[0]), target = pathOf(arguments[2]);
    if (!Library(arguments[0], lmi_read) || !Library(arguments[2], lmi_read_write)) return 1;   // they say why
    std::error_code ignored;
    const bool isSame = std::filesystem::equivalent(source, target, ignored);
    const int32_t result =
        LMI_CopyEntry(memory(), name.data(), newName.data(), source.c_str(), isSame ? nullptr : target.c_str());
    if (result == 0) return 0;
    const bool needsName = isSame && result == lmi_bad_name;
    const std::string why = needsName ? "within one library it needs another name" : reason(result);
    return failed("Entry " + inQuotes(shown(name)) + " cannot be copied: " + why + ".");
}

int removeEntries(Arguments arguments) {
    const Library library(arguments[0], lmi_read_write);
    if (!library) return 1;
    int status = 0;
    for (const char* argument : arguments.subspan(1)) {
        std::string name = argument;
        if (const int32_t result = LMI_DeleteEntry(library.get(), name.data()); result < 0)
            status = failed("Entry " + inQuotes(shown(name)) + " cannot be deleted: " + reason(result) + ".");
    }
    return status;
}

struct Command {
    const char *name, *arguments, *purpose;
    size_t fewest, most;   // arguments
    int (*run)(Arguments);
};
constexpr size_t any = SIZE_MAX;
constexpr Command commands[] = {
    {"create", "LIBRARY [COMMENT]", "makes an empty library: .kzl to develop, .kzd to deploy", 1, 2, create},
    {"list", "LIBRARY [PATTERN]", "lists the entries by name: size, last change, name, comment", 1, 2, list},
    {"check", "LIBRARY", "looks whether all entries can be read, not what is in them", 1, 1, check},
    {"read", "LIBRARY ENTRY", "writes an entry to the output", 2, 2, read},
    {"write", "LIBRARY ENTRY [FILE]", "stores a file, or the input, as an entry", 2, 3, write},
    {"import", "LIBRARY FILE...", "stores files as entries of their names: all of them, or none", 2, any, importFiles},
    {"export", "LIBRARY FOLDER [PATTERN]", "writes entries as files into a folder", 2, 3, exportEntries},
    {"copy", "LIBRARY ENTRY TARGET [NAME]", "copies an entry to another library, or under another name", 3, 4, copy},
    {"delete", "LIBRARY ENTRY...", "deletes entries", 2, any, removeEntries},
};

void printHelp(FILE* out) {
    std::fputs("Usage: kz lib COMMAND ...\n\n", out);
    for (const Command& command : commands)
        std::fprintf(out, "  %-6s %-28s %s\n", command.name, command.arguments, command.purpose);
    std::fputs(
        "\n"
        "A library is a file that holds the parts of an application as named entries. Libraries inside\n"
        "executables work too, once there is one. Names of entries are kept in lower case. A PATTERN\n"
        "is a regular expression that fits a part of the name: '^w_', '[.]srw$'.\n",
        out);
}

// In the first place, or alone after a command: further on it may be the name of a file or an entry.
bool asksForHelp(Arguments arguments) {
    return !arguments.empty() && arguments.size() <= 2 && isHelp(arguments.back());
}

int notUnderstood(const std::string& what) {
    failed(what + " `kz lib --help` tells more.");
    return misunderstood;
}

}   // namespace

int libraryCommand(int count, char** arguments) {
    const Arguments all(arguments, static_cast<size_t>(count));
    if (asksForHelp(all)) {
        printHelp(stdout);
        return 0;
    }
    if (all.empty()) {
        printHelp(stderr);
        return misunderstood;
    }
    const auto* command =
        std::ranges::find_if(commands, [&](const Command& c) { return std::strcmp(c.name, all[0]) == 0; });
    if (command == std::end(commands)) return notUnderstood("There is no command " + inQuotes(all[0]) + ".");
    const Arguments rest = all.subspan(1);
    if (rest.size() < command->fewest || rest.size() > command->most)
        return notUnderstood("Usage: kz lib " + std::string(command->name) + " " + command->arguments + ".");
    return command->run(rest);
}
