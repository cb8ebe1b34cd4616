// `kz lib`: makes library files, and lists, checks, reads, writes, copies and exports their entries.
//
// The table at the end is all there is to know about the commands; the help is made from it.
//
// People write UTF-8 here, and the system knows entries by names in its code page. So names, comments and patterns go
// through `systemText` on their way to the library and through `shown` on their way back.

#include "commands.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <new>
#include <optional>
#include <set>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "foundation/text/storage_text.h"
#include "objmgr/library/lmi.h"

namespace {

using Arguments = std::span<char*>;

// ---- telling

int failed(const std::string& what) {
    std::fprintf(stderr, "kz: %s\n", what.c_str());
    return 1;
}

// Whoever reads the output may have seen enough and close it, as `head` does. That is no news to anyone.
int cannotWrite(const std::string& title) {
    return errno == EPIPE ? 1 : failed(title + " cannot be written: " + std::strerror(errno) + ".");
}

std::string quoted(const std::string& name) {
    return "'" + name + "'";
}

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

STG_CONTEXT* context() {
    static STG_CONTEXT* only = kzstg_begin(0);
    return only;
}

// ---- text

// None for a text that is damaged.
template <class To, class From>
std::optional<To> converted(const char* to, const char* from, const From& text) {
    To result(text.size() * 3 + 1, 0);
    char *input = reinterpret_cast<char*>(const_cast<typename From::value_type*>(text.data())),
         *output = reinterpret_cast<char*>(result.data());
    size_t size = text.size() * sizeof text[0], room = result.size() * sizeof result[0];
    const iconv_t converter = iconv_open(to, from);
    const bool isConverted = iconv(converter, &input, &size, &output, &room) != static_cast<size_t>(-1);
    iconv_close(converter);
    result.resize(result.size() - room / sizeof result[0]);
    return isConverted ? std::optional(std::move(result)) : std::nullopt;
}

// What the code page lacks stays as it is.
std::string systemText(const std::string& text) {
    const auto wide = converted<std::u16string>("UTF-16LE", "UTF-8", text);
    char* narrow = wide ? kzstg_unicodetostrdup(context(), wide->c_str(), nullptr) : nullptr;
    const std::string result = narrow ? narrow : text;
    kzstg_fee(context(), narrow);
    return result;
}

std::string hostText(const std::string& text) {
    if (converted<std::u16string>("UTF-16LE", "UTF-8", text)) return text;
    char16_t* wide = kzstg_strtounicodedup(context(), text.c_str(), nullptr);
    const auto result = converted<std::string>("UTF-8", "UTF-16LE", std::u16string(wide ? wide : u""));
    kzstg_fee(context(), wide);
    return wide && result ? *result : text;
}

// Names and comments come from files: what would steer a terminal is not printed.
std::string printable(std::string text) {
    for (char& byte : text)
        if (static_cast<unsigned char>(byte) < ' ' || byte == 0x7F) byte = '?';
    return text;
}

std::string shown(const std::string& text) {
    return printable(hostText(text));
}

// ---- libraries

// A plain name means a file in this folder, never one on a search path.
std::string pathOf(const char* name) {
    return std::strpbrk(name, "/\\:") ? name : std::string("./") + name;
}

constexpr uint64_t largest_library = INT32_MAX / 512 * 502;   // of each block, so much is data

class Library {
public:
    Library(const char* name, int32_t mode)
        : path_(pathOf(name)), handle_(LMI_OpenLibrary(context(), path_.c_str(), mode, 0)) {
        if (!handle_) explain(name, mode);
    }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;
    ~Library() {
        if (handle_) LMI_CloseLibrary(handle_);
    }

    LMI_LIBRARY* get() const { return handle_; }

    // The library says the same when the disk is full and when it would need addresses that there are none of.
    std::string reasonNotWritten(int32_t code, uint64_t size) const {
        std::error_code ignored;
        const uint64_t present = std::filesystem::file_size(path_, ignored);
        return code == lmi_disk_full && present + size > largest_library ? "a library holds at most 2 GB"
                                                                         : reason(code);
    }

    explicit operator bool() const { return handle_ != nullptr; }

private:
    static void explain(const char* name, int32_t mode) {
        if (mode != lmi_read) {
            if (Library(name, lmi_read))
                failed(quoted(name) + " cannot be written: it is protected, or someone else is writing to it.");
            return;
        }
        FILE* file = std::fopen(pathOf(name).c_str(), "rb");
        if (file)
            failed(quoted(name) + " is no library, or is damaged.");
        else if (errno == ENOENT)
            failed("There is no library " + quoted(name) + ".");
        else
            failed(quoted(name) + " cannot be read: " + std::strerror(errno) + ".");
        if (file) std::fclose(file);
    }

    std::string path_;
    LMI_LIBRARY* handle_;
};

struct Entry {
    std::string name, comment;
    uint32_t size;
    std::time_t modified;
};

// Sorted by name. Returns a code.
int32_t listEntries(LMI_LIBRARY* library, const char* pattern, std::vector<Entry>& entries) {
    auto add = [](const LMI_ENTRY_INFO_EXTENDED* entry, void* list) {
        static_cast<std::vector<Entry>*>(list)->push_back(
            {entry->name, entry->comment, entry->size, static_cast<std::time_t>(entry->modified)});
    };
    const int32_t result = LMI_ListEntriesExtended(library, pattern, add, &entries);
    std::ranges::sort(entries, {}, &Entry::name);
    return result;
}

// ---- entries and files

bool copyToFile(LMI_LIBRARY* library, FILE* file, int32_t& result) {
    char piece[16384];
    while ((result = LMI_ReadEntry(library, piece, sizeof piece)) > 0)
        if (std::fwrite(piece, 1, static_cast<size_t>(result), file) != static_cast<size_t>(result)) return false;
    return std::fflush(file) == 0;
}

// Says what went wrong; the file is called `title` then.
bool readEntry(LMI_LIBRARY* library, std::string name, FILE* file, const std::string& title) {
    int32_t result = LMI_OpenEntry(library, name.data(), lmi_read, nullptr);
    bool written = true;
    if (result == 0) {
        written = copyToFile(library, file, result);
        LMI_CloseEntry(library);
    }
    if (result < 0)
        failed("Entry " + quoted(shown(name)) + " cannot be read: " + reason(result) + ".");
    else if (!written)
        cannotWrite(title);
    return result == 0 && written;
}

// All of a file, or of the input when there is no path. It is read before the library is written to, so an entry never
// gets half of it, and nobody waits for the library meanwhile.
std::optional<std::string> contentOf(const char* path) {
    std::error_code none;   // of a pipe
    if (const uint64_t size = path ? std::filesystem::file_size(path, none) : 0; !none && size > largest_library) {
        failed(quoted(path) + " is too large: a library holds at most 2 GB.");
        return std::nullopt;
    }
    FILE* file = path ? std::fopen(path, "rb") : stdin;
    std::string content;
    char piece[16384];
    while (const size_t length = file ? std::fread(piece, 1, sizeof piece, file) : 0) content.append(piece, length);
    const bool isRead = file && !std::ferror(file);
    if (!isRead) failed((path ? quoted(path) : "The input") + " cannot be read: " + std::strerror(errno) + ".");
    if (path && file) std::fclose(file);
    return isRead ? std::optional(std::move(content)) : std::nullopt;
}

// `before` bytes have been written in the same change.
bool writeEntry(const Library& target, std::string name, const std::string& content, uint64_t before = 0) {
    LMI_LIBRARY* library = target.get();
    int32_t result = LMI_OpenEntry(library, name.data(), lmi_write, nullptr);
    if (result == 0 && content.size() > INT32_MAX) result = lmi_disk_full;
    if (result == 0 && !content.empty())
        result = LMI_WriteEntry(library, content.data(), static_cast<int32_t>(content.size()));
    if (result >= 0) result = LMI_CloseEntry(library);
    if (result < 0)
        failed("Entry " + quoted(shown(name)) +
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
        if (fileNameFor(entry.name) == hostText(entry.name)) taken.insert(hostText(entry.name));
    std::vector<std::string> names;
    for (const Entry& entry : entries) {
        const std::string wanted = fileNameFor(entry.name);
        std::string name = wanted;
        if (wanted != hostText(entry.name))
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
        cannotWrite(quoted(path));
        return false;
    }
    const bool written = readEntry(library, name, file, quoted(path));
    std::fclose(file);
    if (!written) std::remove(path.c_str());
    return written;
}

// ---- commands

int create(Arguments arguments) {
    const std::string comment = arguments.size() > 1 ? systemText(arguments[1]) : "";
    const int32_t result = LMI_CreateLibrary(context(), pathOf(arguments[0]).c_str(), comment.c_str());
    if (result == 0) return 0;
    const std::string why = result == lmi_bad_name     ? "the name must end in .kzl, .kzd or .tmp"
                            : result == lmi_file_error ? "its folder is missing or protected"
                                                       : reason(result);
    return failed("Library " + quoted(arguments[0]) + " cannot be made: " + why + ".");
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
    const int32_t result =
        listEntries(library.get(), arguments.size() > 1 ? systemText(arguments[1]).c_str() : ".*", entries);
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
    if (faults < 0) return failed(quoted(arguments[0]) + " cannot be checked: " + reason(faults) + ".");
    if (faults > 0) return failed(quoted(arguments[0]) + " has faults.");
    std::printf("%s is sound.\n", quoted(arguments[0]).c_str());
    return 0;
}

int read(Arguments arguments) {
    const Library library(arguments[0], lmi_read);
    return library && readEntry(library.get(), systemText(arguments[1]), stdout, "The output") ? 0 : 1;
}

int write(Arguments arguments) {
    const std::optional<std::string> content = contentOf(arguments.size() > 2 ? arguments[2] : nullptr);
    if (!content) return 1;
    const Library library(arguments[0], lmi_read_write);
    return library && writeEntry(library, systemText(arguments[1]), *content) ? 0 : 1;
}

// All files or none: without the end of the changes, closing the library takes them back.
int importFiles(Arguments arguments) {
    const Library library(arguments[0], lmi_read_write);
    if (!library) return 1;
    LMI_BeginChanges(library.get());
    uint64_t size = 0;
    for (const char* path : arguments.subspan(1)) {
        const std::string name = systemText(std::filesystem::path(path).filename().string());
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
    if (error) return failed("Folder " + quoted(arguments[1]) + " cannot be made: " + error.message() + ".");
    std::vector<Entry> entries;
    const int32_t result =
        listEntries(library.get(), arguments.size() > 2 ? systemText(arguments[2]).c_str() : ".*", entries);
    if (result < 0) return failed("The entries cannot be listed: " + reason(result) + ".");
    bool complete = true;
    const std::vector<std::string> files = fileNamesFor(entries);
    for (size_t i = 0; i < entries.size(); ++i)
        complete = exportEntry(library.get(), entries[i].name, (folder / files[i]).string()) && complete;
    return complete ? 0 : 1;
}

int copy(Arguments arguments) {
    std::string name = systemText(arguments[1]), newName = arguments.size() > 3 ? systemText(arguments[3]) : "";
    const std::string source = pathOf(arguments[0]), target = pathOf(arguments[2]);
    if (!Library(arguments[0], lmi_read) || !Library(arguments[2], lmi_read_write)) return 1;   // they say why
    std::error_code ignored;
    const bool isSame = std::filesystem::equivalent(source, target, ignored);
    const int32_t result =
        LMI_CopyEntry(context(), name.data(), newName.data(), source.c_str(), isSame ? nullptr : target.c_str());
    if (result == 0) return 0;
    const bool needsName = isSame && result == lmi_bad_name;
    const std::string why = needsName ? "within one library it needs another name" : reason(result);
    return failed("Entry " + quoted(shown(name)) + " cannot be copied: " + why + ".");
}

int removeEntries(Arguments arguments) {
    const Library library(arguments[0], lmi_read_write);
    if (!library) return 1;
    int status = 0;
    for (const char* argument : arguments.subspan(1)) {
        std::string name = systemText(argument);
        if (const int32_t result = LMI_DeleteEntry(library.get(), name.data()); result < 0)
            status = failed("Entry " + quoted(shown(name)) + " cannot be deleted: " + reason(result) + ".");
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
    {"check", "LIBRARY", "looks whether anything is damaged", 1, 1, check},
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
bool askForHelp(Arguments arguments) {
    if (arguments.empty() || arguments.size() > 2) return false;
    return std::strcmp(arguments.back(), "--help") == 0 || std::strcmp(arguments.back(), "-h") == 0;
}

int run(const Command& command, Arguments arguments) {
    try {
        const int status = command.run(arguments);
        const bool isWritten = std::fflush(stdout) == 0 && !std::ferror(stdout);
        return status != 0 || isWritten ? status : cannotWrite("The output");
    } catch (const std::bad_alloc&) {
    } catch (const std::length_error&) {   // a file that no memory holds
    }
    return failed("There is not enough memory.");
}

int misunderstood(const std::string& what) {
    failed(what + " `kz lib --help` tells more.");
    return 2;
}

}   // namespace

int libraryCommand(int count, char** arguments) {
    const Arguments all(arguments, static_cast<size_t>(count));
    if (askForHelp(all)) {
        printHelp(stdout);
        return 0;
    }
    if (all.empty()) {
        printHelp(stderr);
        return 2;
    }
    const auto* command =
        std::ranges::find_if(commands, [&](const Command& c) { return std::strcmp(c.name, all[0]) == 0; });
    if (command == std::end(commands)) return misunderstood("There is no command " + quoted(all[0]) + ".");
    const Arguments rest = all.subspan(1);
    if (rest.size() < command->fewest || rest.size() > command->most)
        return misunderstood("Usage: kz lib " + std::string(command->name) + " " + command->arguments + ".");
    return run(*command, rest);
}
