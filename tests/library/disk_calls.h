// Every state in which a crash can leave a file, without crashing.
//
// From the list of what was done to a file (platform/testing.h) it is made as it is when the process is killed in one
// of the calls, or when the machine loses its power: then everything up to the last wait for the disk is there, and of
// what came later any part.

#pragma once

#include <random>
#include <string>
#include <vector>

#include "platform/testing.h"

using testing_platform::DiskCall;

// The calls before `call`, and so many bytes of that one if it writes.
std::string afterKill(std::string file, const std::vector<DiskCall>& calls, size_t call, size_t part);

std::string afterPowerLoss(std::string file, const std::vector<DiskCall>& calls, size_t call, std::mt19937& random);
