// The ways through a routine: wherever two of them meet, the stack is empty and the same try blocks have begun. So nothing is ever
// forgotten of an entry, and each instruction is looked at once, from the first to the last.
//
// Under the strict rules a finally block runs to its end, and ends no try block in which it was called: else the record of its call would
// stay, with an address of code. Code that nothing reaches but other such code is translated all the same, so the strict rules hold there
// too, but for the try blocks, of which nobody knows how many have begun.

#pragma once

#include <map>
#include <utility>
#include <vector>

#include "engine/opcodes/known_values.h"
#include "engine/opcodes/opcodes.h"

namespace opcode {

class CodeWays {
public:
    CodeWays(const uint16_t* code, uint32_t bytes, bool isStrict)
        : length_(bytes / sizeof(uint16_t)), isStrict_(isStrict), ways_(length_ + 1) {
        require(bytes % sizeof(uint16_t) == 0);
        for (uint32_t word = 0; word < length_; word += 1 + operand_words[code[word]]) {
            require(code[word] < opcode_count && word + operand_words[code[word]] < length_);
            ways_[word].tries = begins;
        }
        ways_[length_].tries = begins;
        for (const uint16_t* words = code; isStrict && words < code + length_; words = next(words)) {
            hasTries_ |= *words == SM_PUSH_TRY;
            for (uint32_t i = 0; i < operand_words[*words]; ++i)
                if (operands[*words][i] == static_cast<char>(Operand::offset) && words[i + 1] / 2u <= length_)
                    ways_[words[i + 1] / 2].isTarget = true;
        }
    }

    uint32_t length() const { return length_; }   // in words
    bool isReachable() const { return isReachable_; }
    bool isDead() const { return isDead_; }   // only such code leads here

    // Before each instruction, and after the last one. True when the stack begins anew.
    bool arrive(uint32_t word, bool isEmpty) {
        word_ = word;
        Way& way = ways_[word];
        const bool isLive = isReachable_ && !isDead_, isJoined = way.tries >= 0;
        if (isJoined || (!isLive && way.isTarget)) {
            require(isEmpty && (!isLive || way == here()));
            isReachable_ = true;
            isDead_ = !isJoined;
            if (isJoined) tries_ = way.tries, block_ = way.block;
            return true;
        }
        if (isLive) way = isEmpty ? here() : Way{.tries = within_expression};
        return false;
    }

    // After each instruction.
    void follow(const uint16_t* words, bool isEmpty) {
        switch (*words) {
        case SM_JUMP: jump(words[1]), isReachable_ = false; return;
        case SM_JUMPTRUE:
        case SM_JUMPFALSE: return jump(words[1]);
        case SM_PUSH_TRY: require(++tries_ < INT16_MAX), jump(words[1]), jump(words[2]); return;
        case SM_POP_TRY: return require(isDead_ || --tries_ >= triesOfCaller());
        case SM_GOSUB: return callFinally(words[1]);
        case SM_RETURN_SUB:
            require(!isStrict_ || isDead_ || (block_ && tries_ == triesOfCaller()));
            isReachable_ = false;
            return;
        case SM_THROW_EXCEPTION:   // a finally block goes on after it
            if (tries_ && !isDead_) return require(isEmpty);
            isReachable_ = isDead_ = hasTries_;
            return;
        case SM_RETURN: leave(), isReachable_ = false; return;
        default: return;
        }
    }
    // The routine ends. The records of try blocks would stay.
    void leave() const { require(isDead_ || (!tries_ && (!isStrict_ || !block_))); }

private:
    static constexpr int16_t within_instruction = -3, within_expression = -2, begins = -1;   // no jump goes there yet

    struct Way {
        int16_t tries = within_instruction;   // that have begun
        uint16_t block : 15 = 0;              // the innermost finally block, by its first word; 0 outside
        bool isTarget : 1 = false;            // of a jump anywhere; only the strict rules ask
        bool operator==(const Way& other) const { return tries == other.tries && block == other.block; }
    };
    struct Called {
        uint16_t outer;   // the block in which it is called
        int16_t tries;    // that have begun then
        bool operator==(const Called&) const = default;
    };

    void jump(uint16_t offset) {
        if (isDead_) return;
        Way& way = ways_[offset / 2];
        // What lies before this instruction and was never reached has not been checked either.
        require(way == here() || (way.tries == begins && offset / 2u > word_));
        way.tries = tries_, way.block = here().block;
    }
    void callFinally(uint16_t offset) {
        if (isDead_) return;
        const uint16_t outer = std::exchange(block_, static_cast<uint16_t>(offset / 2));
        const Called called{outer, tries_};
        const auto [known, isNew] = called_.emplace(block_, called);
        require(!isStrict_ || (tries_ && (isNew || known->second == called)));
        jump(offset);
        block_ = outer;
    }

    Way here() const { return {.tries = tries_, .block = isStrict_ ? block_ : uint16_t{0}}; }
    // Of the blocks that have begun, those may end in a finally block that it has begun itself.
    int16_t triesOfCaller() const { return isStrict_ && block_ ? called_.at(block_).tries : int16_t{0}; }

    uint32_t length_;
    const bool isStrict_;
    std::vector<Way> ways_;               // by word
    std::map<uint32_t, Called> called_;   // the finally blocks, by their first word
    uint32_t word_ = 0;
    uint16_t block_ = 0;
    int16_t tries_ = 0;
    bool isReachable_ = true, isDead_ = false, hasTries_ = false;
};

}   // namespace opcode
