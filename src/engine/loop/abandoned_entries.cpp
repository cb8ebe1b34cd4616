#include "engine/loop/abandoned_entries.h"

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <utility>

#include "engine/error_places.h"
#include "engine/loop/frames.h"
#include "engine/loop/interpreter.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/classes/class_records.h"
#include "objmgr/values/types.h"

using interpreter::CallsOwn;
using interpreter::OwnedEntries;

namespace {

enum class Gives : uint8_t {
    nothing,   // what may be on top now shows data of others
    top,       // its result has data of its own
    byDepth,   // the entry does that its first operand tells
};

struct Run {
    uint16_t first, last;
    Gives gives;
};
constexpr Run owners[] = {
    {SM_CNV_CHAR_TO_STRING, SM_CNV_CHARARRAY_TO_STRING, Gives::byDepth},
    {SM_PUSH_RESULT, SM_FREE_FREE, Gives::top},
    {SM_COPY_CONST_DOUBLE, SM_COPY_LVALUE_BINARY, Gives::byDepth},
    {SM_POP_N_TIMES, SM_POP_N_TIMES, Gives::top},
    {SM_CNV_ANY_TO_STRING, SM_CNV_ANY_TO_DATETIME, Gives::byDepth},
    {SM_PUSH_LOCAL_VAR_ANY, SM_NEGATE_ANY, Gives::top},
    {SM_DOT_ANY, SM_INDEX_ERR_CHK_ANY, Gives::top},
    {SM_BLOB, SM_BLOB, Gives::top},
    {SM_LEFTTRIM, SM_LEFTTRIM, Gives::top},
    {SM_LOWER, SM_LOWER, Gives::top},
    {SM_RIGHTTRIM, SM_RIGHTTRIM, Gives::top},
    {SM_TRIM, SM_UPPER, Gives::top},
    {SM_TRANSFORM_BOUNDED_TO_BOUNDED, SM_TRANSFORM_UNBOUNDED_TO_UNBOUNDED, Gives::top},
    {SM_BUILD_UNBOUNDED_ARRAYLIST, SM_BUILD_BOUNDED_ARRAYLIST, Gives::top},
    {SM_TRANSFORM_ANY_TO_UNBOUNDED, SM_TRANSFORM_ANY_TO_BOUNDED, Gives::top},
    {SM_COPY_LVALUE_ANY, SM_COPY_LVALUE_ANY, Gives::byDepth},
};
constexpr auto gives = [] {
    std::array<Gives, opcode_count> all{};
    for (const Run& run : owners)
        for (uint32_t opcode = run.first; opcode <= run.last; ++opcode) all[opcode] = run.gives;
    return all;
}();

// How many entries a call has on top, with its object: they are the call's own. None for what is no call.
std::optional<int32_t> operandsOfCall(const uint16_t* words) {
    switch (*words) {
    case SM_EVENTCALL:
    case SM_CLASS_CALL:
    case SM_CLASS_CALL_DEC:
    case SM_CLASS_CALL_DOUBLE:
    case SM_CLASS_CALL_ANY: return words[2];
    case SM_DOTFUNCCALL:
    case SM_DOTFUNCCALL_DEC:
    case SM_DOTFUNCCALL_DOUBLE:
    case SM_DOTFUNCCALL_ANY: return words[3] + 1;
    case SM_CREATE:
    case SM_CREATE_EXT_OBJ: return 1;   // the new object
    default: return std::nullopt;
    }
}

bool endsStatement(uint16_t opcode) {
    return opcode == SM_RETURN || opcode == SM_RETURN_SUB || opcode == SM_THROW_EXCEPTION || opcode::isSql(opcode);
}
bool jumps(uint16_t opcode) {
    return (opcode >= SM_JUMPTRUE && opcode <= SM_JUMP) || opcode == SM_PUSH_TRY || opcode == SM_GOSUB;
}

// Assignments push nothing. One to a hidden variable may stand in the middle of an expression.
bool stores(uint16_t opcode) {
    return (opcode >= SM_ASSIGN_ARRAY && opcode <= SM_ASSIGN_ENUM) || opcode == SM_ASSIGN_ANY ||
           (opcode >= SM_ADDASSIGN_INT && opcode <= SM_MULTASSIGN_DOUBLE);
}

// Copies that translated code makes only when somebody takes them.
bool mayWait(uint16_t opcode) {
    switch (opcode) {
    case SM_COPY_CONST_STRING:
    case SM_COPY_CONST_DATE:
    case SM_COPY_CONST_TIME:
    case SM_COPY_CONST_DATETIME:
    case SM_COPY_LVALUE_STRING:
    case SM_COPY_LVALUE_DATE:
    case SM_COPY_LVALUE_TIME:
    case SM_COPY_LVALUE_DATETIME:
    case SM_PUSH_LOCAL_VAR_ANY:
    case SM_INDEX_ANY:
    case SM_INDEX_ERR_CHK_ANY:
    case SM_TRANSFORM_UNBOUNDED_TO_UNBOUNDED: return true;
    default: return false;
    }
}

// Some of the entries. Those beyond the bits are never among them.
class EntrySet {
public:
    bool has(int32_t index) const { return index >= 0 && index < size && set_ >> index & 1; }
    void put(int32_t index, bool isIn) {
        if (index < 0 || index >= size) return;
        set_ = (set_ & ~(uint64_t{1} << index)) | static_cast<uint64_t>(isIn) << index;
    }
    void cut(int32_t depth) {
        if (depth < size) set_ &= (uint64_t{1} << std::max(depth, 0)) - 1;
    }
    void take(EntrySet& other) { set_ |= std::exchange(other.set_, 0); }
    uint64_t bits() const { return set_; }

private:
    static constexpr int32_t size = 64;
    uint64_t set_ = 0;
};

// The stack as the code makes it.
class Stack {
public:
    explicit Stack(bool isScattered) : isScattered_(isScattered) {}

    // False for code that jumps in the middle of an expression.
    bool run(const uint16_t* words) {
        const uint16_t opcode = *words;
        const int32_t change = opcode::changeOfDepth(words);
        depth_ = endsStatement(opcode) ? 0 : depth_ + change;
        if (jumps(opcode) && depth_) return false;
        // Translated code has made all copies when a script is called, but not before something else fails there.
        if (callsScript_) owners_.take(waiting_);
        owners_.cut(std::min(depth_, depth_ - change));
        waiting_.cut(std::min(depth_, depth_ - change));
        if (stores(opcode)) {
            untouched_ = depth_;
            callsScript_ = false;
            return true;
        }

        const int32_t place = depth_ - (gives[opcode] == Gives::byDepth ? words[1] : 1);
        const bool waits = isScattered_ && mayWait(opcode);
        owners_.put(place, gives[opcode] != Gives::nothing && !waits);
        waiting_.put(place, waits);
        if (opcode == SM_DUP_STACKED_LVALUE) owners_.put(depth_ - 2, false);

        const std::optional<int32_t> operands = operandsOfCall(words);
        untouched_ = operands ? depth_ - *operands : std::min(place, depth_ - change);
        callsScript_ = operands && !(opcode >= SM_CLASS_CALL && opcode <= SM_CLASS_CALL_ANY);
        return true;
    }

    int32_t depth() const { return depth_; }
    int32_t untouched() const { return untouched_; }   // entries below those with which the last instruction worked
    bool owns(int32_t index) const { return owners_.has(index); }
    uint64_t ownedBelow(int32_t depth) const {
        EntrySet owned = owners_;
        owned.cut(depth);
        return owned.bits();
    }

private:
    bool isScattered_, callsScript_ = false;
    int32_t depth_ = 0, untouched_ = 0;
    EntrySet owners_, waiting_;   // with data of their own; with a copy that may not have been made
};

// Whether an entry may own something, as far as its cell tells.
bool mayOwn(const OB_DATA_NODE& cell) {
    return cell.value && cell.style() == ptr_style && !cell.isNull() && !cell.isReference() &&
           (cell.isArray() || !cell.isClassType());
}
bool mayOwn(const EXPR_STACK_NODE& entry) {
    return mayOwn(entry.value) && entry.value.data != &entry.bytes;
}

// And not an expression in its frame.
bool runsRoutine(obThis* session) {
    OB_DATA_NODE* registers = session->interpreter->registers;
    return registers && frames::headOf(registers).code->routine->pcode == session->pcode_cell;
}

// What the code tells up to an instruction. Nothing is known of code that is not as the compiler writes it.
OwnedEntries readCode(const uint16_t* words, const uint16_t* next, bool isScattered) {
    Stack stack(isScattered);
    for (; words < next; words = opcode::next(words))
        if (*words >= opcode_count || next - words <= opcode::operand_words[*words] || !stack.run(words))
            return {0, 0, INT32_MAX, true};
    return {stack.ownedBelow(stack.untouched()), stack.depth(), stack.untouched(), true};
}

OwnedEntries ownedNow(obThis* session, const ob_pcode_blk& code) {
    const bool isScattered = session->interpreter->isScattered;
    errors::KnownPlace* known = errors::knownPlace(session);
    if (known && known->owned[isScattered].isKnown) return known->owned[isScattered];
    const OwnedEntries owned =
        readCode(code.code, code.code + programCounter(session) / sizeof *code.code, isScattered);
    if (known) known->owned[isScattered] = owned;
    return owned;
}

void releaseOwned(obThis* session, int32_t depth) {
    if (!runsRoutine(session)) return;
    const ob_pcode_blk* code = session->pcode_cell;
    const bool isScattered = session->interpreter->isScattered;
    const OwnedEntries owned = ownedNow(session, *code);
    EXPR_STACK_NODE* entries = session->expr_stack;
    for (uint64_t left = owned.set; left; left &= left - 1) {
        const int32_t place = std::countr_zero(left);
        if (place >= depth && mayOwn(entries[place])) interpreter::freeEntryValue(session, entries[place].value);
    }
    if (isScattered) return;
    // What the caller frees after a call.
    const uint16_t *next = code->code + programCounter(session) / sizeof *next,
                   *end = code->code + code->codeLength / sizeof *next;
    for (; next < end && (*next == SM_FREE_NODE_N || *next == SM_FREE_REF_PAK_N); next += 2) {
        const int32_t place = owned.depth - next[1];
        if (*next == SM_FREE_NODE_N && place >= depth && place >= owned.untouched && mayOwn(entries[place]))
            interpreter::freeEntryValue(session, entries[place].value);
    }
}

// The arguments of a call that belong to it.
uint64_t readArguments(const uint16_t* words, const uint16_t* call, const uint16_t* end, uint32_t count) {
    Stack stack(false);
    for (; words < call; words = opcode::next(words))
        if (*words >= opcode_count || call - words <= opcode::operand_words[*words] || !stack.run(words)) return 0;
    const int32_t first = stack.depth() - static_cast<int32_t>(count);
    uint64_t owned = 0;
    for (uint32_t i = 0; i < count; ++i) owned |= uint64_t{stack.owns(first + static_cast<int32_t>(i))} << i;
    // The code after the call frees the others, or else `abandonEntries`.
    for (words = opcode::next(words); words + 1 < end; words += 2) {
        if (*words != SM_FREE_NODE_N && *words != SM_FREE_REF_PAK_N) break;
        if (words[1] && words[1] <= count) owned &= ~(uint64_t{1} << (count - words[1]));
    }
    return owned;
}

}   // namespace

void interpreter::releaseArguments(obThis* session, const uint16_t* call, OB_DATA_NODE* arguments, uint32_t count,
                                   uint32_t distance) {
    const ob_pcode_blk* code = session->pcode_cell;
    const uint16_t *words = code->code, *end = words + code->codeLength / sizeof *words;
    if (call < words || call >= end) return;
    errors::KnownPlace* known = runsRoutine(session) ? errors::knownPlace(session) : nullptr;
    CallsOwn own = known ? known->arguments : CallsOwn{};
    if (!own.isKnown) own = {readArguments(words, call, end, std::min(count, 64u)), true};
    if (known) known->arguments = own;
    for (uint32_t i = 0; i < std::min(count, 64u); ++i, arguments += distance)
        if (own.set >> i & 1 && mayOwn(*arguments)) freeEntryValue(session, *arguments);
}

bool interpreter::mayOwnAny(const EXPR_STACK_NODE* first, const EXPR_STACK_NODE* end) {
    for (; first < end; ++first)
        if (mayOwn(*first)) return true;
    return false;
}

void interpreter::abandonEntries(obThis* session, uint32_t depth) {
    const EXPR_STACK_NODE* end = session->expr_top;
    if (session->interpreter->isScattered) end = session->expr_stack + session->expr_capacity;
    if (mayOwnAny(session->expr_stack + depth, end)) releaseOwned(session, static_cast<int32_t>(depth));
    cutStack(session, depth);
}
