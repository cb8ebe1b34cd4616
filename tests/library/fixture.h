// A folder, a storage context and short forms of the calls, for the tests of library files.

#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "objmgr/library/library.h"
#include "objmgr/library/lmi.h"
#include "platform/testing.h"

// The name is taken by value because LMI_OpenEntry wants a char pointer that it may write through;
// the caller's string stays as it was. The outcome is a text, so that a test can compare it in one
// line, with "written" or "error -11" for example.
inline std::string writeEntry(LMI_LIBRARY* library, std::string name, const std::string& content,
                              const char* comment = nullptr) {
    int32_t result = LMI_OpenEntry(library, name.data(), lmi_write, comment);
    // LMI_WriteEntry returns the number of bytes, 3 for "abc", so from here on a result that is
    // not negative means success. Empty content leaves the 0 of the opening, and the entry is
    // still closed.
    if (result == 0 && !content.empty())
        result = LMI_WriteEntry(library, content.data(), static_cast<int32_t>(content.size()));
    if (result >= 0) result = LMI_CloseEntry(library);
    return result < 0 ? "error " + std::to_string(result) : "written";
}

inline std::string readEntry(LMI_LIBRARY* library, std::string name) {
    int32_t result = LMI_OpenEntry(library, name.data(), lmi_read, nullptr);
    std::string content;
    char piece[1000];
    while (result >= 0 && (result = LMI_ReadEntry(library, piece, sizeof piece)) > 0) content.append(piece, result);
    // The result of the close is dropped: `result` holds either the 0 that ended the loop or the
    // first error, and that is what the caller gets.
    LMI_CloseEntry(library);
    return result < 0 ? "error " + std::to_string(result) : content;
}

inline std::vector<std::string> entryNames(LMI_LIBRARY* library, const char* pattern = ".*") {
    std::vector<std::string> names;
    LMI_ListEntries(
        library, pattern,
        [](const LMI_ENTRY_INFO* entry, void* list) {
            static_cast<std::vector<std::string>*>(list)->push_back(entry->name);
        },
        &names);
    return names;
}

// One line for each fault.
inline std::string faultsOf(LMI_LIBRARY* library) {
    std::string faults;
    int32_t count = LMI_CheckLibrary(
        library, [](const char* fault, void* list) { *static_cast<std::string*>(list) += std::string(fault) + "\n"; },
        &faults);
    return count < 0 ? "error " + std::to_string(count) : faults;
}

inline std::string bytesOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Bytes that differ from place to place.
inline std::string contentOf(size_t size, uint32_t seed) {
    std::string content(size, '\0');
    // A byte depends on its place and the seed but not on the size, so a shorter content is the
    // beginning of a longer one with the same seed.
    for (size_t i = 0; i < size; ++i) content[i] = static_cast<char>((i * 2654435761u + seed * 40503u) >> 13);
    return content;
}

class LibraryTest : public testing::Test {
protected:
    ~LibraryTest() override {
        // This body runs before the members are destroyed, so the context ends while the folder is
        // still there.
        testing_platform::releaseClock();
        kzstg_end(context);
    }

    std::string in(const std::string& name) const { return folder.path() + "/" + name; }

    std::string create(const std::string& name, const char* comment = "") const {
        EXPECT_EQ(LMI_CreateLibrary(context, in(name).c_str(), comment), 0);
        return in(name);
    }

    LMI_LIBRARY* open(const std::string& path, int32_t mode, int32_t bufferSize = 0) const {
        LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), mode, bufferSize);
        EXPECT_TRUE(library) << path;
        return library;
    }

    testing_platform::TemporaryFolder folder;
    STG_CONTEXT* context = kzstg_begin(0);
};
