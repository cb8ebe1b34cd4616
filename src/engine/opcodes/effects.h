// What instructions take from the expression stack and leave there: the column of `opcodes.def` in its parts. The verifier judges by it, and
// the translator counts by it.

#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "engine/opcodes/opcodes.h"

namespace opcode {

inline constexpr std::array<const char*, opcode_count> entries = {
#define OPCODE(number, name, operands, stackEffect, entries, handler) entries,
#include "engine/opcodes/opcodes.def"
#undef OPCODE
};

// Whether the entries' kinds alone tell what an instruction does, or else what it does beside.
enum class Way : char {
    plain = 0,
    variable = '=',
    item = '[',
    field = '.',
    store = '<',
    change = '^',
    changeBy = '+',
    convert = '@',
    call = '(',
    join = '&',
    result = ')',
    bound = '|',
    again = '%',
    never = '!',
};

// The same in its parts. A row with a letter that nobody knows doesn't build.
struct Effect {
    Way way = Way::plain;
    bool isForeign = false;              // no compiler of this system writes it
    char constant = 0;                   // what lies at the position that it names
    char taken[7] = {}, given[3] = {};   // the newest entry first

    consteval explicit Effect(std::string_view column) {
        const auto begins = [&](std::string_view signs) {
            const bool has = !column.empty() && signs.find(column[0]) != signs.npos;
            column.remove_prefix(has);
            return has;
        };
        isForeign = begins("~");
        if (const char sign = column[0]; begins("=[.<^+@(&)|%!")) way = Way{sign};
        if (begins("#")) constant = column[0], column.remove_prefix(1);
        if (column.find_first_not_of("witbzdmovxyalegfcsnruqp?-*TBZALSG:") != column.npos)
            throw "a letter that nobody knows";
        const size_t colon = std::min(column.find(':'), column.size());
        std::reverse_copy(column.begin(), column.begin() + colon, taken);
        if (colon < column.size()) std::copy(column.begin() + colon + 1, column.end(), given);
    }
};
inline constexpr std::array<Effect, opcode_count> effects = {
#define OPCODE(number, name, operands, stackEffect, entries, handler) Effect(entries),
#include "engine/opcodes/opcodes.def"
#undef OPCODE
};

// Each `*` and capital has an operand of its own that tells how many, or whether.
static_assert([] {
    for (uint32_t opcode = 0; opcode < opcode_count; ++opcode) {
        int left = 0;
        for (const char* kind = operands[opcode]; *kind; ++kind) left += *kind == '#' || *kind == 'b';
        for (const char* letter = effects[opcode].taken; *letter; ++letter)
            left -= *letter == '*' || (*letter >= 'A' && *letter <= 'Z');
        if (left < 0) return false;
    }
    return true;
}());

// Calls `work` with the kind of each entry that an instruction finds, from the top one downwards, and with whether it is freed.
template <class Work>
void forEachEntry(const uint16_t* words, Work work) {
    uint32_t operand = 0;
    const auto next = [&] {   // the next number of entries, or mark
        char kind;
        do kind = operands[*words][operand++];
        while (kind != static_cast<char>(Operand::count) && kind != static_cast<char>(Operand::flag));
        return words[operand];
    };
    for (const char* letter = effects[*words].taken; *letter; ++letter) {
        if (*letter >= 'a' && *letter != 'n') {
            work(*letter, false);
            continue;
        }
        const uint32_t count = *letter == '*' ? ++letter, next() : 1u;
        const bool isFreed = *letter >= 'A' && *letter <= 'Z' && next();
        const char kind = *letter == 'n' ? 'w' : *letter == '?' ? '?' : static_cast<char>(*letter | 0x20);
        for (uint32_t i = *letter == 'n' ? 2 * count : count; i > 0; --i) work(kind, isFreed);
    }
}
uint32_t countEntries(const uint16_t* words);

}   // namespace opcode
