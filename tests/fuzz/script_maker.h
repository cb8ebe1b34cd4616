// Writes applications that are random but valid: the same one for the same seed.
//
// Function Run of the class n_test calls the others and prints a trace of what happens. All loops and recursions end, and
// afterwards nothing is left but what had been there before, so that a call can be repeated.

#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

using Sources = std::vector<std::pair<std::string, std::string>>;   // name of the entry, text

Sources makeScripts(uint32_t seed);
