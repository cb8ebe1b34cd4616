// Writes the small functions of `fuzz_cases`: the same ones for the same seed. With seed 0 these need every instruction.
//
// A case is one template of script_tables.h. Each of its operands gets its value as an argument, and lies in a place of its own
// when it is used: a variable, an argument by value or by reference, a field, an item, a member of a structure, a shared or global
// variable; or it is the result of a call or of another operation. So does the result.

#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

struct SmallCase {
    std::string text;     // the function `c<number>`, with `#` for the number
    std::string calls;    // the statements that call it once, in round `i`, and add what it gives to `s`
    std::string locals;   // that these need
    size_t firstLine = 0, lastLine = 0;   // in its source, once that is written
};

std::vector<SmallCase> makeCases(uint32_t seed);
std::vector<std::pair<std::string, std::string>> applicationWith(std::vector<SmallCase>& cases, uint32_t calls);
