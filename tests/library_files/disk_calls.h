// Every state in which a crash can leave a file, without crashing.
//
// A function runs once in a process of its own, which is stopped at each call of the host that writes to a file, cuts
// it or waits for the disk. From this list the file is made as it is when the process is killed in one of the calls, or
// when the machine loses its power: then everything up to the last wait is there, and of what came later any part.

#pragma once

#include <cstdint>
#include <functional>
#include <random>
#include <string>
#include <vector>

struct DiskCall {
    enum Kind { write, cut, flush } kind;
    size_t position;   // for a cut, the new size
    std::string bytes;
};

// None when the host lets no process watch another. The function must write to one file only.
std::vector<DiskCall> diskCallsOf(const std::function<void()>& run);

// The calls before `call`, and so many bytes of that one if it writes.
std::string afterKill(std::string file, const std::vector<DiskCall>& calls, size_t call, size_t part);

std::string afterPowerLoss(std::string file, const std::vector<DiskCall>& calls, size_t call, std::mt19937& random);
