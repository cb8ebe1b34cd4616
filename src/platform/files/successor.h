// A file that is written anew. It has no name until it is whole, and only then comes in the place of the old one. So neither a full disk
// nor a process that ends on the way costs the old file or leaves a piece of the new one.

#pragma once

#include <cerrno>
#include <string>

#include "platform/files/descriptor.h"

namespace platform {

class Successor {
public:
    // Of a path of the host, where there need not be a file yet. Empty, with `errno` set, when its folder takes none. Whether the old one may be
    // replaced, the caller knows.
    explicit Successor(const std::string& path);
    ~Successor();
    Successor& operator=(Successor&&) = delete;

    int operator*() const { return *file_; }
    explicit operator bool() const { return static_cast<bool>(file_); }
    // Asked right after making one that is empty: its folder takes no new files, and an old one can only be written itself.
    static bool isFolderClosed() { return errno == EACCES || errno == EPERM; }

    // All are for the end, and give false with the last error set.
    bool replace();                           // comes in the old one's place, with its owner and rights
    bool reachDisk();                         // once, before `takeName`, which may have to be tried with several names
    bool takeName(const std::string& path);   // which no file may have yet, in the same folder

    Descriptor giveUp() { return std::move(file_); }   // after `replace`, for who goes on with it

private:
    template <class Make>
    bool makeNamed(Make make);
    bool hasName();

    std::string path_;
    std::string name_;   // until it has the one it is meant for; some file systems know no files without one
    Descriptor file_;
};

}   // namespace platform
