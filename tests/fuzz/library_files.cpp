// Damages valid libraries and does everything to them that the exported functions can do.
//
// Whatever a file says, no call may crash, hang or take memory without an end. Errors are expected and not looked at.
// The damage aims at what holds a library together: addresses that point elsewhere, counts, lengths and blocks that are
// copied over others. Some files also have a whole journal that says wrong things.

#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

#include "objmgr/library/journal.h"
#include "objmgr/library/lmi.h"
#include "objmgr/library/new_library.h"
#include "platform/testing.h"

using namespace library;

namespace {

constexpr unsigned seconds_for_a_round = 20;
#ifdef KZ_SANITIZE
constexpr long most_memory = 1'000'000;   // kilobytes; the sanitizer keeps what has been freed
#else
constexpr long most_memory = 100'000;
#endif

struct Sample {
    std::string extension;
    std::string bytes;
};

std::mt19937 dice;
STG_CONTEXT* context;

uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

std::string read(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void write(const std::string& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary).write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
}

// ---- what libraries are used for

std::string someName() {
    return "entry " + std::to_string(upTo(60)) + std::string(upTo(4) ? 3 : 700, 'n');
}

void writeEntry(LMI_LIBRARY* library, std::string name, size_t size) {
    const std::string content(size + 1, 'c');
    if (LMI_OpenEntry(library, name.data(), lmi_write, upTo(2) ? "a comment" : nullptr) < 0) return;
    LMI_WriteEntry(library, content.data(), static_cast<int32_t>(content.size()));
    LMI_CloseEntry(library);
}

void readEntry(LMI_LIBRARY* library, std::string name) {
    char piece[3000];
    LMI_ENTRY_INFO_EXTENDED info;
    LMI_EntryInfoExtended(library, name.data(), &info);
    if (LMI_OpenEntry(library, name.data(), lmi_read, nullptr) < 0) return;
    while (LMI_ReadEntry(library, piece, sizeof piece) > 0) continue;
    LMI_CloseEntry(library);
}

void collectName(const LMI_ENTRY_INFO_EXTENDED* entry, void* names) {
    static_cast<std::vector<std::string>*>(names)->push_back(entry->name);
}

void lookAtAll(const std::string& path) {
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read, upTo(2) ? 0 : 512);
    if (!library) return;
    std::vector<std::string> names;
    LMI_ListEntriesExtended(library, ".*", collectName, &names);
    for (const std::string& name : names) readEntry(library, name);
    readEntry(library, someName());
    LMI_LIBRARY_INFO info;
    if (LMI_LibraryInformation(library, &info) == 0 && info.registryLength < 1 << 20) {
        std::vector<char> registry(info.registryLength + 1);
        LMI_GetCheckOutEntries(library, registry.data());
    }
    char user[260], status, other[260];
    std::string name = someName();
    LMI_IsEntryCheckedOut(library, name.data(), user, &status, other);
    char* text = nullptr;
    LMI_GetHexAsciiForEntry(library, name.data(), context, &text);
    kzstg_fee(context, text);
    LMI_CheckLibrary(library, nullptr, nullptr);
    LMI_CloseLibrary(library);
}

void change(LMI_LIBRARY* library) {
    std::string name = someName();
    switch (upTo(6)) {
    case 0:
    case 1: return writeEntry(library, name, upTo(4000));
    case 2:
    case 3: LMI_DeleteEntry(library, name.data()); return;
    case 4: LMI_ModifyEntry(library, name.data(), "changed"); return;
    default: readEntry(library, name);
    }
}

void changeMuch(const std::string& path) {
    if (LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0)) {
        const bool isOne = upTo(3) == 0 && LMI_BeginChanges(library) == 0;
        for (int i = 0; i < 12; ++i) change(library);
        if (isOne) LMI_EndChanges(library, static_cast<int32_t>(upTo(4)));
        LMI_CheckLibrary(library, nullptr, nullptr);
        LMI_CloseLibrary(library);
    }
    if (LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_write, 0)) {
        LMI_LIBRARY_INFO info = {0, 0, "another comment"};
        LMI_ModifyLibrary(library, &info);
        LMI_CloseLibrary(library);
    }
    std::string name = someName(), other = someName();
    LMI_MoveEntry(context, name.data(), other.data(), path.c_str(), nullptr);
    LMI_CopyEntrySequential(context, name.data(), other.data(), path.c_str(), nullptr);
    LMI_CheckRegisterEntry(context, path.c_str(), name.data());
    LMI_CheckClearRegEntry(context, path.c_str(), other.data());
}

// ---- samples and their damage

std::string makeLibrary(const std::string& path, const std::string& firstBytes, int entries) {
    if (!firstBytes.empty())
        write(path, firstBytes);
    else
        LMI_CreateLibrary(context, path.c_str(), "sample");
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0);
    for (int i = 0; i < entries; ++i) writeEntry(library, someName(), upTo(3000));
    LMI_CloseLibrary(library);
    std::string name = someName();
    LMI_CheckOutWithMode(context, path.c_str(), name.data(), "someone", 'd');
    return read(path);
}

std::string oldLibrary() {
    NewLibrary old = newLibrary(type_temporary, "old");
    std::memcpy(old.header.version, "0100", 4);
    old.bitmap.bits[0] = 0xF0;
    old.root.freeBytes = 992;
    return std::string(reinterpret_cast<const char*>(&old), 2048);
}

std::vector<Sample> makeSamples(const std::string& folder) {
    std::vector<Sample> samples = {
        {".tmp", makeLibrary(folder + "/small.tmp", "", 5)},
        {".tmp", makeLibrary(folder + "/large.tmp", "", 120)},
        {".tmp", makeLibrary(folder + "/old.tmp", oldLibrary(), 120)},
    };
    std::string full = samples[0].bytes;   // the next block needs a second bitmap
    std::fill_n(full.begin() + bitmap_offset + 8, sizeof(BitmapBlock::bits), '\xFF');
    samples.push_back({".tmp", full});
    write(folder + "/a.exe", std::string(3000, 's'));
    LMI_AppendExecutable(context, (folder + "/a.exe").c_str(), (folder + "/large.tmp").c_str());
    samples.push_back({".exe", read(folder + "/a.exe")});
    return samples;
}

template <class Word>
void put(std::string& bytes, size_t at, Word word) {
    if (at + sizeof word <= bytes.size()) std::memcpy(&bytes[at], &word, sizeof word);
}

// A number as damaged files have them.
uint32_t strangeNumber(size_t fileSize) {
    constexpr uint32_t numbers[] = {0, 1, 502, 503, 1024, 3072, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
    switch (upTo(3)) {
    case 0: return numbers[upTo(std::size(numbers))];
    case 1: return upTo(fileSize / block_size + 1) * block_size;
    default: return dice();
    }
}

// The beginning of a block, where its links are, or a field of an entry's record.
size_t placeOfMeaning(const std::string& bytes) {
    const size_t block = upTo(bytes.size() / block_size) * block_size;
    if (upTo(2)) return block + upTo(32);
    const size_t record = bytes.find(entry_magic, block);
    return record == std::string::npos ? block : record + upTo(30);
}

void damage(std::string& bytes) {
    const size_t blocks = bytes.size() / block_size;
    switch (upTo(8)) {
    case 0: bytes[upTo(bytes.size())] = static_cast<char>(dice()); break;
    case 1: bytes.resize(upTo(bytes.size()) + block_size); break;
    case 2: bytes.resize(bytes.size() + upTo(5000)); break;
    case 3:
        bytes.replace(upTo(blocks) * block_size, block_size, bytes.substr(upTo(blocks) * block_size, block_size));
        break;
    case 4: put(bytes, placeOfMeaning(bytes), static_cast<uint16_t>(strangeNumber(bytes.size()))); break;
    default: put(bytes, placeOfMeaning(bytes), strangeNumber(bytes.size()));
    }
}

Journal wrongJournal(const std::string& bytes) {
    Journal journal;
    for (uint32_t i = upTo(5); i > 0; --i) {
        const uint32_t from = upTo(bytes.size() / block_size) * block_size;
        const std::string block = bytes.substr(from, block_size);
        const uint32_t to = upTo(3) ? upTo(bytes.size() / block_size) * block_size : strangeNumber(bytes.size());
        journal.changes.push_back({to, {block.begin(), block.end()}});
    }
    journal.end = upTo(2) ? static_cast<uint32_t>(bytes.size()) : strangeNumber(bytes.size());
    return journal;
}

void appendJournal(std::string& bytes) {
    const std::vector<uint8_t> encoded = encodeJournal(wrongJournal(bytes), 0, journal_magic);
    bytes.append(encoded.begin(), encoded.end());
}

long memoryUsed() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

}   // namespace

int main(int count, char** arguments) {
    const long rounds = count > 1 ? std::atol(arguments[1]) : 1000;
    const uint32_t seed = count > 2 ? static_cast<uint32_t>(std::atol(arguments[2])) : 1;
    const testing_platform::TemporaryFolder folder;
    context = kzstg_begin(0);
    dice.seed(seed);
    const std::vector<Sample> samples = makeSamples(folder.path());
    for (long round = 0; round < rounds; ++round) {
        dice.seed(seed * 1'000'003 + static_cast<uint32_t>(round));   // so each round can be repeated alone
        const Sample& sample = samples[upTo(samples.size())];
        const std::string path = folder.path() + "/damaged" + sample.extension;
        std::string bytes = sample.bytes;
        for (uint32_t i = 1 + upTo(6); i > 0; --i) damage(bytes);
        if (upTo(8) == 0) appendJournal(bytes);
        write(path, bytes);
        alarm(seconds_for_a_round);
        lookAtAll(path);
        changeMuch(path);
        lookAtAll(path);
    }
    kzstg_end(context);
    std::printf("%ld damaged libraries, at most %ld MB of memory\n", rounds, memoryUsed() / 1024);
    return memoryUsed() > most_memory;
}
