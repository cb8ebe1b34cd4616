// Small writes to one file, which reach it together: a script that writes line by line needs no system call for each.
//
// Nobody may notice but by the clock. Room on the disk is reserved before anything is taken, so the very write that doesn't fit fails.
// What has been taken is in the file after `longest_delay`, whatever the program does meanwhile, and at once when anybody asks for the
// file's position or size.

#pragma once

#include <cstdint>
#include <string>

namespace platform {

void writeOutGathered();   // of all files

class GatheredWrites {
public:
    explicit GatheredWrites(int descriptor) : descriptor_(descriptor) {}
    ~GatheredWrites();   // gives back what is left of the room
    GatheredWrites& operator=(GatheredWrites&&) = delete;

    bool take(const void* data, uint32_t size);   // false: the caller has to write it, after `finish`
    bool finish();                                // false once something could not be written

private:
    void writeOut();   // with the lock held
    friend struct Gatherers;

    const int descriptor_;
    std::string bytes_;
    int64_t reservedEnd_ = 0;
    bool isListed_ = false, hasFailed_ = false;
};

}   // namespace platform
