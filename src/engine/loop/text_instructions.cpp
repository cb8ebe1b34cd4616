// Texts in translated code (instructions.h): joining, appending to a variable, and what a variable takes over.
//
// A text on the stack is borrowed from a variable or a constant, or temporary: then the p-code frees it after use. A
// temporary text grows instead, and so does the variable's own in `s = s + …`: building a text piece by piece costs no
// copy of what is there already (objmgr/values/texts.h).

#include "engine/loop/instructions.h"
#include "engine/loop/text_registers.h"

using namespace interpreter;
using namespace interpreter::text_registers;

namespace {

// Both texts one after the other, in place of the first one when that has a block of its own. A new one may get room for
// what is joined to it next.
char* joined(obThis* session, char* block, std::string_view left, std::string_view right, bool grows = false) {
    if (block) return texts::append(session, block, right.data(), static_cast<uint32_t>(right.size()));
    // The extra one is for the zero at the end. With `grows`, texts of 20 and 10 characters give a
    // size of 31 and a room of 47, because half of 31 is less than `room_behind`.
    const size_t size = left.size() + right.size() + 1,
                 room = grows ? size + std::max<size_t>(size / 2, room_behind) : size;
    auto* text =
        room < UINT32_MAX ? static_cast<char*>(values::newBytes(session, static_cast<uint32_t>(room))) : nullptr;
    if (!text) return nullptr;
    memcpy(text, left.data(), left.size());
    // One more than the size, so the zero at the end comes along. `right` must therefore be a
    // whole text, while `left` may be any piece.
    memcpy(text + left.size(), right.data(), right.size() + 1);
    return text;
}

// What another cell gets of a text that stays where it is. Constants have no block that could be held once more.
char* copyOf(obThis* session, const OB_DATA_NODE& from, bool isConstant) {
    char* text = from.text;
    if (moments::isMoment(from.type))
        return static_cast<char*>(values::copyBytes(session, momentIn(from), sizeof(SH_TIME)));
    // A block of its own is held once more instead of copied. A text inside the frames lies behind
    // some cell and has no block, so it falls through to a real copy, as constants do.
    if (text && !isConstant && !frames::contains(session, text)) return texts::share(session, text);
    return values::newText(session, textIn(load(from)));
}

}   // namespace

// Texts of up to seven characters that both lie after their cells. False for all others.
static bool joinFew(const OB_DATA_NODE& left, const OB_DATA_NODE& right, OB_DATA_NODE& result) {
    // Neither operand has to be freed after success, since neither has a block. That is why
    // `joinTexts` can return at once.
    if (!liesBehind(left) || !liesBehind(right) || left.isNull() || right.isNull()) return false;
    const uint64_t first = load((&left)[1]), second = load((&right)[1]);
    // A zero here means that the first eight bytes have no end in them, so the text has eight
    // characters or more and the general path must take it.
    const uint64_t firstEnd = ends(first), secondEnd = ends(second);
    if (!firstEnd || !secondEnd) return false;
    constexpr int to_first_bit = 7;
    // Eight times the length of the first text: for "abc" the mark is bit 31, which gives 24.
    const int bits = __builtin_ctzll(firstEnd) - to_first_bit;
    // Whatever comes after the end of the second text is cut off, so that only zeros follow the
    // joined one.
    const uint64_t text = second & ((uint64_t{1} << (__builtin_ctzll(secondEnd) - to_first_bit)) - 1);
    // `high` gets what no longer fits into `low`. After seven letters `bits` is 56, so one letter
    // goes into the top byte of `low` and up to six into `high`. Shifting by 1 and then by 63 -
    // `bits` keeps each shift below 64 even when the first text is empty.
    const uint64_t low = (first & ((uint64_t{1} << bits) - 1)) | text << bits, high = text >> 1 >> (63 - bits);
    store((&result)[1], low);
    store((&result)[2], high);
    store(result, text_head | nearAddress(&result + 1));
    return true;
}

// Null if either side is null; otherwise the left block grows, or the result goes behind its cell,
// or a new block is made. Operands are freed as the bits in `d` say, and false means that there
// was no memory.
bool interpreter::joinTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& join) {
    if (joinFew(registers[join.b], registers[join.c], registers[join.a])) return true;
    const uint64_t left = load(registers[join.b]), right = load(registers[join.c]);
    const bool freesLeft = join.d & frees_left, freesRight = join.d & frees_right;
    OB_DATA_NODE& result = registers[join.a];
    bool done = true;
    uint64_t word = text_head | null_bit;
    Few few = 0;
    bool isShort = false, isTaken = false;
    if (!((left | right) & null_bit)) {
        char* block = nullptr;
        // Only a temporary left text with a block of its own may grow. One behind a cell or
        // elsewhere in the frames can't be extended as a block.
        if (freesLeft && low(left) && !frames::contains(session, registers[join.b].text))
            block = registers[join.b].text;
        const std::string_view first = block ? "" : wholeTextOf(registers[join.b]),
                               second = wholeTextOf(registers[join.c]);
        // Up to 15 characters in all, as the zero at the end needs the sixteenth byte.
        isShort = !block && first.size() + second.size() < room_behind;
        if (isShort) {
            // Both texts are taken into a number while they still exist, so the operands can be
            // freed before it is written. With "Hello" on the left, the right one is shifted by 40
            // bits.
            few = fewIn(registers[join.b], first) | fewIn(registers[join.c], second) << 8 * first.size();
        } else {
            char* text = joined(session, block, first, second, join.d & is_joined_again);
            done = text;
            isTaken = text && block;
            word = text ? text_head | nearAddress(text) : word;
        }
    }
    if (freesRight) freeText(session, registers, static_cast<uint32_t>(join.c));
    // A block that became the result must not be freed here. If appending fails, `isTaken` stays
    // false and the left operand is freed like any other.
    if (freesLeft && !isTaken) freeText(session, registers, join.b);
    if (isShort) word = text_head | nearAddress(putBehind(result, few));
    // Stored last, because the result may be the cell of the left operand: `freeText` reads the
    // old pointer there and then clears it.
    store(result, word);
    return done;
}

// The variable keeps its old text when there is no memory. The right operand is freed at the end
// if it is temporary, except on the quick path, where it lies behind its cell and has nothing to
// free.
bool interpreter::appendText(obThis* session, OB_DATA_NODE* registers, const Instruction& append) {
    OB_DATA_NODE& variable = registers[append.a];
    const uint64_t right = load(registers[append.b]);
    // Mostly a few letters come behind a text that has room for them.
    if (!((load(variable) | right) & null_bit) && liesBehind(registers[append.b]) && blockOf(variable)) {
        const std::string_view more = wholeTextOf(registers[append.b]);
        // The room asked for includes the end of the text. Without enough of it, nothing has
        // changed yet and the general path below does the work.
        if (char* end = texts::endWithRoom(variable.text, static_cast<uint32_t>(more.size() + 1))) {
            memcpy(end, more.data(), more.size() + 1);
            return true;
        }
    }
    bool done = true;
    if (variable.isNull() || right & null_bit) {
        makeNull(session, variable);
    } else {
        const std::string_view more = wholeTextOf(registers[append.b]);
        char* block = blockOf(variable);
        const std::string_view old = block ? "" : wholeTextOf(variable);
        char* now;
        // Only a variable with room has cells after it that may be written. For others even a
        // short result needs a block.
        if (!block && append.c == to_variable_with_room && old.size() + more.size() < room_behind) {
            now = putBehind(variable, fewIn(variable, old) | fewIn(registers[append.b], more) << 8 * old.size());
        } else {
            // Asks for spare room in a new block, so that the next pieces can take the quick path
            // above.
            now = joined(session, block, old, more, true);
        }
        if (now)
            setWord(variable, 0, now);
        else
            done = false;
    }
    if (append.d & frees_right) freeText(session, registers, append.b);
    return done;
}

bool interpreter::equalTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& comparison) {
    const uint64_t left = load(registers[comparison.b]), right = load(registers[comparison.c]);
    const uint64_t null = (left | right) & null_bit;
    // Null on either side makes the result null, for the negated comparison too, and the texts are
    // then not compared.
    const bool holds = !null && areEqual(textIn(left), textIn(right)) == !(comparison.d & is_negated);
    if (comparison.d & frees_right) freeText(session, registers, static_cast<uint32_t>(comparison.c));
    if (comparison.d & frees_left) freeText(session, registers, comparison.b);
    // After the frees, as the result may take the place of an operand that `freeText` still has to
    // read.
    store(registers[comparison.a], boolean_head | null | holds);
    return true;
}

// ---- entries

static bool ownCopy(obThis* session, OB_DATA_NODE& entry, const OB_DATA_NODE& from, bool isConstant = false) {
    // `entry` and `from` may be the same cell, as in `keepInBlock`, so everything is read before
    // the store. A null is copied without a block and counts as success.
    const uint64_t word = load(from);
    char* copy = word & null_bit ? nullptr : copyOf(session, from, isConstant);
    store(entry, headLike(from) | (word & null_bit) | nearAddress(copy));
    return copy || word & null_bit;
}

bool interpreter::constantText(obThis*, OB_DATA_NODE* registers, const Instruction& constant) {
    const auto* pool = pointerIn<const OB_CONPOOL>(constant.c);
    // The entry only borrows the text from the pool, so it must not be freed as a temporary one.
    store(registers[constant.a],
          headWord(pointer_flags, constant.b) | nearAddress(pool->textAt(static_cast<uint32_t>(constant.d))));
    return true;
}

bool interpreter::ownText(obThis* session, OB_DATA_NODE* registers, const Instruction& own) {
    return ownCopy(session, registers[own.a], registers[own.b], own.c);
}

bool interpreter::keepText(obThis* session, OB_DATA_NODE* registers, const Instruction& keep) {
    return keepInBlock(session, registers[keep.a]);
}

bool interpreter::keepInBlock(obThis* session, OB_DATA_NODE& cell) {
    const bool isKept = (cell.type == type_string || moments::isMoment(cell.type)) && !cell.isArray();
    // Longer texts have a block already and stay as they are; only data right after the cell has
    // to move.
    const bool isShort = isKept && cell.style() == ptr_style && liesBehind(cell);
    return !isShort || ownCopy(session, cell, cell);
}

bool interpreter::passText(obThis* session, OB_DATA_NODE* registers, const Instruction& pass) {
    const OB_DATA_NODE& from = registers[pass.b];
    OB_DATA_NODE& argument = registers[pass.a];
    const uint64_t word = load(from);
    // A text of an entry with its own block moves over with its word, and the argument then has
    // that block. One that lies behind its cell can't move so, since its address would still lead
    // to the old cell.
    if (word & null_bit || (pass.c == of_entry && !liesBehind(from))) {
        store(argument, word & null_bit ? headLike(from) | null_bit : word);
        return true;
    }
    if (moments::isMoment(from.type)) {
        putMoment(argument, headLike(from), momentIn(from));
        return true;
    }
    // Looks at 16 characters at most, so a long text isn't measured in full. A size of 16 means
    // that it doesn't fit behind the argument; 15 still do.
    const std::string_view text = beginningOf(from, room_behind);
    if (text.size() >= room_behind) return ownCopy(session, argument, from, pass.c == of_constant);
    store(argument, text_head | nearAddress(putBehind(argument, fewIn(from, text))));
    return true;
}

bool interpreter::resultText(obThis* session, OB_DATA_NODE* registers, const Instruction& result) {
    OB_DATA_NODE& from = registers[result.b];
    // Nobody reads such a variable again, so its block becomes the result without a copy. The
    // variable is made null, or the block would have two owners with one hold.
    char* block = result.c == of_variable ? blockOf(from) : nullptr;
    if (block) {
        store(registers[result.a], headLike(from) | nearAddress(block));
        setWord(from, null_bit, nullptr);
        return true;
    }
    const Instruction* call = frames::headOf(registers).resume;
    const bool takesShort = call && call->record<const CallSite>().takesShort;
    // This caller can take a text behind the result cell, so a short one needs no block. All
    // others below get one.
    if (takesShort) return passText(session, registers, result);
    // `keepText` looks at register `a` alone, so a result of this kind must be there already.
    if (result.c == of_entry) return keepText(session, registers, result);
    const bool isGivenBlock = !call && from.flags & cell_passing && frames::enteredOf(registers).givesBlocks;
    return ownCopy(session, registers[result.a], from, result.c == of_constant && !isGivenBlock);
}

// ---- variables

bool interpreter::handText(obThis* session, OB_DATA_NODE& variable, const OB_DATA_NODE& value, uint16_t place) {
    // What lies behind the value's cell is copied, because a pointer to it would last only as long
    // as that register.
    if (!value.isNull() && liesBehind(value) && moments::isMoment(value.type))
        return setMoment(session, variable, momentIn(value), static_cast<Place>(place));
    if (!value.isNull() && liesBehind(value))
        return setText(session, variable, wholeTextOf(value), static_cast<Place>(place));
    // The block of the value passes to the variable without a new hold, so the caller must not
    // free the value afterwards.
    if (char* block = blockOf(variable)) kzstg_fee(session->heap, block);
    setWord(variable, load(value) & null_bit, value.text);
    return true;
}

bool interpreter::assignText(obThis* session, OB_DATA_NODE* registers, const Instruction& assignment) {
    return handText(session, registers[assignment.a], registers[assignment.b], static_cast<uint16_t>(assignment.c));
}

bool interpreter::putCopy(obThis* session, OB_DATA_NODE& variable, const OB_DATA_NODE& value, uint16_t place,
                          int32_t owner) {
    if (value.isNull()) {
        makeNull(session, variable);
        return true;
    }
    if (moments::isMoment(value.type)) return setMoment(session, variable, momentIn(value), static_cast<Place>(place));
    const std::string_view text = beginningOf(value, room_behind);
    if (text.size() < room_behind) return setText(session, variable, text, static_cast<Place>(place));
    // A long constant has no block to be held once more, so its characters are copied.
    if (owner == of_constant) return setText(session, variable, wholeTextOf(value), static_cast<Place>(place));
    char* block = copyOf(session, value, false);
    if (!block) return false;
    // The new hold is taken before the old one is given up. So a variable can be assigned its own
    // text, and it keeps its old one when there is no memory.
    if (char* old = blockOf(variable)) kzstg_fee(session->heap, old);
    setWord(variable, 0, block);
    return true;
}

OB_DATA_NODE interpreter::textForHandler(obThis* session, const OB_DATA_NODE& text, int32_t owner) {
    OB_DATA_NODE given = text;
    // Only an entry's text with its own block is given as it is; everything else gets a block or a
    // hold of its own first.
    if (owner != of_entry || liesBehind(text)) ownCopy(session, given, text, owner == of_constant);
    return given;
}

bool interpreter::copyText(obThis* session, OB_DATA_NODE* registers, const Instruction& copy) {
    return putCopy(session, registers[copy.a], registers[copy.b], static_cast<uint16_t>(copy.c), copy.d);
}
