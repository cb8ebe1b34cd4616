// The file of a library that a running application has.
//
// Another version may take the library's place at any time. Its file gets the name then, and the old one stays for as long as somebody has
// it open. So an application opens the files of its libraries when it learns their names, and whatever it needs later comes from these. All
// sessions of a loader share them (groups/group_loader.h).
//
// A file that is written over instead is lost. The application goes on with the classes and texts that it has, and gets nothing more from
// there: it needn't fit them.

#pragma once

#include <atomic>
#include <map>
#include <optional>
#include <string>

#include "platform/file.h"
#include "platform/lock.h"

namespace library {

class HeldFile {
public:
    explicit HeldFile(const std::string& name)
        : file_(CreateFileA(name.c_str(), 0, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING)) {}
    ~HeldFile() {
        if (file_ != INVALID_HANDLE_VALUE) CloseHandle(file_);
    }
    HeldFile& operator=(HeldFile&&) = delete;

    bool isHeld() const { return file_ != INVALID_HANDLE_VALUE && !isLetGo_; }
    void letGo() { isLetGo_ = true; }   // the application makes the library anew itself
    std::string path() const { return platform::pathOfOpenFile(file_); }

    // Whether the library that was made at that time is the one that was read first.
    bool isStill(uint32_t created) {
        uint32_t first = 0;
        return created_.compare_exchange_strong(first, created) || first == created;
    }

    std::optional<std::string> text(const std::string& entry) {
        const Locked locked(lock_);
        const auto known = texts_.find(entry);
        return known == texts_.end() ? std::nullopt : std::optional(known->second);
    }
    void keep(const std::string& entry, const std::string& text) {
        const Locked locked(lock_);
        texts_.emplace(entry, text);
    }

private:
    const HANDLE file_;   // keeps nobody from anything
    std::atomic<bool> isLetGo_ = false;
    std::atomic<uint32_t> created_ = 0;
    CRITICAL_SECTION lock_;
    std::map<std::string, std::string> texts_;   // those that were read, by their entries
};

}   // namespace library
