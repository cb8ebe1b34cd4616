// A library beside other archives of many small files: that of SQLite's command, and `ar`.
//
// All do the same work on the same 10,000 files of 2 KB, in turns; the others as one process for all files. Each line
// prints the median of the rounds and the ratio: below 1 the library is the faster one. A command that is not installed
// is left out.

#include <sys/stat.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "../measure.h"
#include "objmgr/library/lmi.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr int file_count = 10000, each_changed = 10, rounds = 5;
constexpr size_t file_size = 2048;

using Names = std::vector<std::string>;

STG_CONTEXT* context;
std::string folder;
int failures;

// Words of a small vocabulary, so that they can be packed as sources can.
Names makeFiles() {
    std::mt19937 random(1);
    Names words(2000), names;
    for (std::string& word : words)
        for (uint32_t i = 2 + random() % 8; i > 0; --i) word += static_cast<char>('a' + random() % 26);
    for (int i = 0; i < file_count; ++i) {
        std::string text;
        while (text.size() < file_size) (text += words[random() % words.size()]) += ' ';
        text.resize(file_size);
        names.push_back("w_object_" + std::to_string(i * 7919 % file_count) + ".srw");
        std::ofstream(folder + "/" + names.back()) << text;
    }
    return names;
}

Names eachTenth(const Names& names) {
    Names some;
    for (size_t i = 0; i < names.size(); i += each_changed) some.push_back(names[i]);
    return some;
}

// ---- the library

void expect(bool holds) {
    if (!holds) ++failures;
}

void store(const Names& names) {
    LMI_LIBRARY* library = LMI_OpenLibrary(context, (folder + "/a.kzl").c_str(), lmi_read_write, 0);
    expect(LMI_BeginChanges(library) == 0);
    for (std::string name : names) {
        std::ifstream file(folder + "/" + name, std::ios::binary);
        char content[file_size];
        file.read(content, sizeof content);
        LMI_OpenEntry(library, name.data(), lmi_write, nullptr);
        LMI_WriteEntry(library, content, sizeof content);
        expect(LMI_CloseEntry(library) == 0);
    }
    expect(LMI_EndChanges(library, 1) == 0);
    expect(LMI_CloseLibrary(library) == 0);
}

void create(const Names& names) {
    std::remove((folder + "/a.kzl").c_str());
    LMI_CreateLibrary(context, (folder + "/a.kzl").c_str(), nullptr);
    store(names);
}

void find(const Names& names) {
    LMI_LIBRARY* library = LMI_OpenLibrary(context, (folder + "/a.kzl").c_str(), lmi_read, 0);
    for (std::string name : names) {
        LMI_ENTRY_INFO info;
        expect(LMI_EntryInformation(library, name.data(), &info) == 0 && info.size == file_size);
    }
    LMI_CloseLibrary(library);
}

void readAll(const Names& names) {
    LMI_LIBRARY* library = LMI_OpenLibrary(context, (folder + "/a.kzl").c_str(), lmi_read, 0);
    for (std::string name : names) {
        char content[file_size];
        LMI_OpenEntry(library, name.data(), lmi_read, nullptr);
        expect(LMI_ReadEntry(library, content, sizeof content) == file_size);
        LMI_CloseEntry(library);
    }
    LMI_CloseLibrary(library);
}

// ---- the others

struct Archive {
    const char* program;
    const char *create, *find, *readAll, *replace;   // NAMES stands for the names of the files
};
constexpr Archive archives[] = {
    {"sqlite3", "rm -f a.sqlar; sqlite3 a.sqlar -A -c NAMES",
     "printf \"select sz from sqlar where name = '%s';\\n\" NAMES | sqlite3 a.sqlar",
     "sqlite3 a.sqlar 'select sqlar_uncompress(data, sz) from sqlar'", "sqlite3 a.sqlar -A -i NAMES"},
    {"ar", "rm -f a.a; ar rcS a.a NAMES", "ar t a.a NAMES", "ar p a.a", "ar rS a.a NAMES"},
};

void run(std::string command, const Names& names) {
    std::string list;
    for (const std::string& name : names) list += name + " ";
    if (const size_t place = command.find("NAMES"); place != std::string::npos) command.replace(place, 5, list);
    std::ofstream(folder + "/command") << command;   // too long for a line
    expect(std::system(("cd '" + folder + "' && sh ./command >/dev/null").c_str()) == 0);
}

template <class Ours>
void compare(const char* work, const Ours& ours, const char* theirs, const Names& names) {
    const Compared times = compareInTurns(
        rounds, 1e6, [&] { ours(names); }, [&] { run(theirs, names); });
    std::printf("  %-20s %9.1f ms %9.1f ms %7.2f\n", work, times.ours, times.rival, times.ratio());
}

}   // namespace

int main() {
    context = kzstg_begin(0);
    const testing_platform::TemporaryFolder temporary;
    folder = temporary.path();
    const Names all = makeFiles(), tenth = eachTenth(all);
    for (const Archive& archive : archives) {
        if (std::system(("command -v " + std::string(archive.program) + " >/dev/null").c_str()) != 0) continue;
        std::printf("%-22s %12s %12s %7s\n", archive.program, "library", "archive", "ratio");
        compare("write all", create, archive.create, all);
        compare("find each by name", find, archive.find, all);
        compare("read all", readAll, archive.readAll, all);
        compare("replace each tenth", store, archive.replace, tenth);
    }
    kzstg_end(context);
    if (failures) std::printf("%d failures\n", failures);
    return failures != 0;
}
