// The program is a row of codes in the caller's buffer, bytes for ANSI text and 16-bit units for wide text:
// a literal is followed by its character, a class by its length and contents, a repetition by the repeated
// item and an end code.
//
// To match, the program becomes a row of states, each of which consumes one unit of the subject. All ways
// through the program are followed at once, in the order in which a greedy search that goes back on failure
// would try them, so the first to arrive is the match that such a search finds. The time for a match stays
// proportional to program and subject, and no pattern or subject is too long for the stack.

#include "foundation/text/regexpr.h"

#include <algorithm>
#include <vector>

#include "platform/text.h"
#include "platform/within_memory.h"

namespace {

enum Code : uint8_t {
    literal = 1,
    subject_start,
    subject_end,
    any_character,
    character_class,
    negated_class,
    zero_or_more,
    one_or_more,
    zero_or_one,
    range,         // inside a class: the low and the high character follow
    end_of_item,   // also of the program
};

// ---- compiling

template <class Unit>
class Compiler {
public:
    Compiler(Unit* program, const Unit* pattern, uint32_t room) : program_(program), pattern_(pattern), room_(room) {}

    int32_t compile() {
        int32_t error = 0;
        while (*pattern_ && !error) error = next();
        if (error) return error;
        put(end_of_item);
        put(0);
        return size_ > room_ ? regexpr_too_large : 0;
    }

private:
    // `size_` runs on when the room is used up; only what fits is written.
    void put(Unit unit) {
        if (size_ < room_) program_[size_] = unit;
        ++size_;
    }

    int32_t next() {
        Unit character = *pattern_++;
        switch (character) {
        case '^': return assertion(subject_start);
        case '$': return assertion(subject_end);
        case '*': return repeat(zero_or_more);
        case '+': return repeat(one_or_more);
        case '?': return repeat(zero_or_one);
        case '.':
            beginItem();
            put(any_character);
            return 0;
        case '[': beginItem(); return characterClass();
        case '\\':
            if (*pattern_) character = *pattern_++;   // a last backslash stands for itself
            break;
        }
        beginItem();
        const Unit* rest = pattern_;
        putLiteral(character);
        if constexpr (sizeof(Unit) == 1)   // a longer character is repeated as a whole
            for (const auto* end = rest + sizeAt(rest - 1) - 1; pattern_ < end;) putLiteral(*pattern_++);
        return 0;
    }

    void beginItem() {
        item_ = size_;
        repeatable_ = true;
    }

    void putLiteral(Unit character) {
        put(literal);
        put(character);
    }

    static uint32_t sizeAt(const uint8_t* text) {
        return platform::characterAt(reinterpret_cast<const char*>(text)).size;
    }

    int32_t assertion(Code code) {
        put(code);
        repeatable_ = false;
        return 0;
    }

    int32_t repeat(Code code) {
        if (!repeatable_) return regexpr_nothing_to_repeat;
        repeatable_ = false;
        put(end_of_item);   // makes room for the code in front of the item
        if (size_ < room_) {
            std::copy_backward(program_ + item_, program_ + size_, program_ + size_ + 1);
            program_[item_] = code;
        }
        ++size_;
        return 0;
    }

    int32_t characterClass() {
        bool negated = *pattern_ == '^';
        if (negated) ++pattern_;
        if (*pattern_ == ']') return regexpr_empty_class;
        put(negated ? negated_class : character_class);
        uint32_t length = size_;
        put(0);
        while (*pattern_ != ']')
            if (!classMember()) return regexpr_open_class;
        ++pattern_;
        uint32_t units = size_ - length;   // the length counts itself
        if (units > static_cast<Unit>(-1)) return regexpr_class_too_long;
        if (length < room_) program_[length] = static_cast<Unit>(units);
        return 0;
    }

    // A character or a range; a character of several bytes stands for each of them. False at the end of the pattern.
    bool classMember() {
        Unit low, high;
        if (!classCharacter(low)) return false;
        bool isRange = pattern_[0] == '-' && pattern_[1] && pattern_[1] != ']';
        high = low;
        if (isRange) {
            ++pattern_;
            if (!classCharacter(high)) return false;
        }
        // A line feed has the value of the range code, so it is written as a range of its own.
        if (isRange || low == range) put(range), put(low);
        put(high);
        return true;
    }

    bool classCharacter(Unit& character) {
        if (*pattern_ == '\\') ++pattern_;
        character = *pattern_;
        if (!character) return false;
        ++pattern_;
        return true;
    }

    Unit* program_;
    const Unit* pattern_;
    uint32_t room_;
    uint32_t size_ = 0;
    uint32_t item_ = 0;   // where the last item begins
    bool repeatable_ = false;
};

// ---- matching

template <class Unit>
bool inClass(Unit character, const Unit* contents, uint32_t length) {
    for (const Unit* end = contents + length; contents < end; ++contents) {
        if (*contents != range) {
            if (*contents == character) return true;
            continue;
        }
        if (character >= contents[1] && character <= contents[2]) return true;
        contents += 2;
    }
    return false;
}

inline constexpr uint32_t none = 0xFFFFFFFF;

template <class Unit>
class Matcher {
public:
    Matcher(const Unit* subject, const Unit* program) : subject_(subject) {
        while (*program != end_of_item) program = addItem(program);
        reached_.resize(states_.size() + 1);
    }

    int32_t count() {
        int32_t matches = 0;
        size_t position = 0;
        while (Match match = find(position)) {
            ++matches;
            if (match.end == match.start) break;
            position = match.end;
        }
        return matches;
    }

private:
    struct State {
        const Unit* code;
        uint32_t after;   // the state that follows when the subject's unit fits
        uint32_t skip;    // the state that may be taken instead, without consuming anything
    };

    struct Path {
        uint32_t state;
        size_t start;
    };

    struct Match {
        size_t start = 0, end = 0;
        bool found = false;
        explicit operator bool() const { return found; }
    };

    uint32_t size() const { return static_cast<uint32_t>(states_.size()); }

    const Unit* addState(const Unit* code) {
        states_.push_back({code, size() + 1, none});
        switch (*code) {
        case literal: return code + 2;
        case character_class:
        case negated_class: return code + 1 + code[1];
        default: return code + 1;
        }
    }

    const Unit* addItem(const Unit* code) {
        if (*code < zero_or_more || *code > zero_or_one) return addState(code);
        Unit repetition = *code++;
        if (repetition == one_or_more) addStates(code);
        uint32_t first = size();
        const Unit* end = addStates(code);
        if (repetition != zero_or_one) states_.back().after = first;
        states_[first].skip = size();
        return end + 1;
    }

    const Unit* addStates(const Unit* code) {
        while (*code != end_of_item) code = addState(code);
        return code;
    }

    bool fits(const State& state, Unit character) const {
        const Unit* code = state.code;
        switch (*code) {
        case literal: return character == code[1];
        case any_character: return true;
        case character_class: return inClass(character, code + 2, code[1] - 1u);
        case negated_class: return !inClass(character, code + 2, code[1] - 1u);
        default: return false;
        }
    }

    // Adds the state and those that it leads to without consuming anything. Whoever comes first to a state
    // has the better claim, and what follows from there is the same for all.
    void follow(std::vector<Path>& paths, uint32_t state, size_t position, size_t start) {
        while (state != none && reached_[state] != step_) {
            reached_[state] = step_;
            if (state < size() && *states_[state].code == subject_start) {
                if (position != 0) return;
                ++state;
            } else if (state < size() && *states_[state].code == subject_end) {
                if (subject_[position]) return;
                ++state;
            } else {
                paths.push_back({state, start});
                state = state < size() ? states_[state].skip : none;
            }
        }
    }

    // The first match that starts at a character from `position` on.
    Match find(size_t position) {
        Match match;
        paths_.clear();
        ++step_;
        for (;; ++position) {
            Unit character = subject_[position];
            if (!match && character) follow(paths_, 0, position, position);
            if (paths_.empty() && (match || !character)) return match;
            ++step_;
            next_.clear();
            for (const Path& path : paths_) {
                if (path.state == size()) {
                    match = {path.start, position, true};
                    break;   // the later paths have lower priority
                }
                const State& state = states_[path.state];
                if (character && fits(state, character)) follow(next_, state.after, position + 1, path.start);
            }
            std::swap(paths_, next_);
            if (!character) return match;
        }
    }

    const Unit* subject_;
    std::vector<State> states_;
    std::vector<Path> paths_, next_;
    std::vector<uint64_t> reached_;   // for each state the step that last came to it
    uint64_t step_ = 0;
};

// Without memory there is no match, and the thread's last error says why.
template <class Unit>
int32_t countMatches(const Unit* subject, const Unit* program) {
    return withinMemory<int32_t>(0, [&] { return Matcher<Unit>(subject, program).count(); });
}

}   // namespace

int32_t shregExprCmpl(uint8_t* program, const char* pattern, uint32_t size) {
    return Compiler<uint8_t>(program, reinterpret_cast<const uint8_t*>(pattern), size).compile();
}

int32_t shregExprCmplW(uint16_t* program, const char16_t* pattern, uint32_t units) {
    return Compiler<uint16_t>(program, reinterpret_cast<const uint16_t*>(pattern), units).compile();
}

int32_t shregExprMatch(const char* subject, const uint8_t* program) {
    return countMatches(reinterpret_cast<const uint8_t*>(subject), program);
}

int32_t shregExprMatchW(const char16_t* subject, const uint16_t* program) {
    return countMatches(reinterpret_cast<const uint16_t*>(subject), program);
}
