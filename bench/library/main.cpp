// Small entries in a library beside the same in plain files of a folder.
//
// Each line does the same work in both, in turns, and prints the median of the rounds: microseconds an entry, and the
// ratio. Below 1 the library is the faster one. "Write safely" means that a crash of the machine leaves each entry whole,
// in its old or its new version: a file waits for the disk and then gets its name, a library waits once for all entries
// of a change. "One by one" each entry is a change of its own.

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <random>
#include <string>
#include <vector>

#include "../measure.h"
#include "objmgr/library/lmi.h"
#include "platform/testing.h"

namespace {

constexpr int entries = 3000, safe_entries = 200, rounds = 9;

struct Entry {
    std::string name, content;
};

std::vector<Entry> makeEntries(int count) {
    std::mt19937 random(1);
    std::vector<Entry> made;
    for (int i = 0; i < count; ++i)
        made.push_back({"w_object_" + std::to_string(random() % 100000) + "_" + std::to_string(i) + ".srw",
                        std::string(100 + random() % 3000, static_cast<char>('a' + i % 26))});
    return made;
}

STG_CONTEXT* context;
char buffer[4000];
size_t total;   // keeps the work from being left out

void writeLibrary(const std::string& path, std::vector<Entry>& made, bool asOne) {
    LMI_CreateLibrary(context, path.c_str(), nullptr);
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0);
    if (asOne) LMI_BeginChanges(library);
    for (Entry& entry : made) {
        LMI_OpenEntry(library, entry.name.data(), lmi_write, nullptr);
        LMI_WriteEntry(library, entry.content.data(), static_cast<int32_t>(entry.content.size()));
        LMI_CloseEntry(library);
    }
    if (asOne) LMI_EndChanges(library, 1);
    LMI_CloseLibrary(library);
}

void readLibrary(const std::string& path, std::vector<Entry>& made) {
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read, 0);
    for (Entry& entry : made) {
        LMI_OpenEntry(library, entry.name.data(), lmi_read, nullptr);
        total += static_cast<size_t>(LMI_ReadEntry(library, buffer, sizeof buffer));
        LMI_CloseEntry(library);
    }
    LMI_CloseLibrary(library);
}

void writeFiles(const std::string& folder, const std::vector<Entry>& made, bool safely) {
    mkdir(folder.c_str(), 0777);
    for (const Entry& entry : made) {
        const std::string path = folder + "/" + entry.name, first = safely ? path + ".new" : path;
        const int file = open(first.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0666);
        total += static_cast<size_t>(write(file, entry.content.data(), entry.content.size()));
        if (safely) fdatasync(file);
        close(file);
        if (safely) rename(first.c_str(), path.c_str());
    }
}

void readFiles(const std::string& folder, const std::vector<Entry>& made) {
    for (const Entry& entry : made) {
        const int file = open((folder + "/" + entry.name).c_str(), O_RDONLY);
        total += static_cast<size_t>(read(file, buffer, sizeof buffer));
        close(file);
    }
}

void print(const char* work, const Compared& times) {
    std::printf("%-16s %8.1f us %8.1f us %7.2f\n", work, times.ours / 1000, times.rival / 1000, times.ratio());
}

}   // namespace

int main() {
    context = kzstg_begin(0);
    std::vector<Entry> many = makeEntries(entries), few = makeEntries(safe_entries);
    const testing_platform::TemporaryFolder folder;
    std::printf("%-16s %11s %11s %7s\n", "", "library", "files", "ratio");
    int round = 0;   // each makes new files, since deleting many would count as well
    auto next = [&](const char* kind) { return folder.path() + "/" + std::to_string(++round) + kind; };
    std::string library, files;
    print("write", compareInTurns(
                       rounds, entries, [&] { writeLibrary(library = next(".tmp"), many, true); },
                       [&] { writeFiles(files = next(""), many, false); }));
    print("read", compareInTurns(
                      rounds, entries, [&] { readLibrary(library, many); }, [&] { readFiles(files, many); }));
    print("write safely", compareInTurns(
                              rounds, safe_entries, [&] { writeLibrary(next(".kzl"), few, true); },
                              [&] { writeFiles(next(""), few, true); }));
    print("... one by one", compareInTurns(
                                rounds, safe_entries, [&] { writeLibrary(next(".kzl"), few, false); },
                                [&] { writeFiles(next(""), few, true); }));
    kzstg_end(context);
    return total == 0;
}
