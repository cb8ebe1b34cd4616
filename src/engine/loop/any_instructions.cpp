// Values of any type within the loop: copies for the stack, operators, conversions, and what a variable gets.
//
// A variable of any type that is read stays where it is until somebody needs a value of its own. Operators read both operands
// where these lie, and do what is usual themselves: numbers that a double holds, and texts. All else goes through the handler
// of the opcode, with operands of its own in their entries.
//
// A double or a short text lies beside the cell of a variable, as it does in an entry.

#include <cmath>
#include <functional>

#include "engine/loop/exceptions.h"
#include "engine/loop/function_calls.h"
#include "engine/opcodes/opcodes.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/operators.h"

using namespace interpreter;
using namespace interpreter::text_registers;

namespace {

constexpr uint64_t kind_bits = headWord(cell_style | cell_array | cell_passing, 0xFFFF);

// The expected word has no bits for null, array or passing, and the mask looks at them all. So a
// null, an array or an argument with a passing mark fits no kind here and goes another way.
bool isOf(uint64_t cell, OB_STORAGE_STYLE style, uint16_t type) {
    return (cell & (kind_bits | null_bit)) == headWord(styleFlags(style), type);
}
bool isText(uint64_t cell) {
    return isOf(cell, ptr_style, type_string);
}
bool isDouble(uint64_t cell) {   // handlers leave it with the style of entries
    return isOf(cell, ptr_style, type_double) || isOf(cell, stack_style, type_double);
}
bool isDecimal(uint64_t cell) {
    return isOf(cell, ptr_style, type_decimal) || isOf(cell, stack_style, type_decimal);
}
bool isMoment(uint64_t cell) {
    return moments::isMoment(static_cast<uint16_t>(cell >> 48)) &&
           isOf(cell, ptr_style, static_cast<uint16_t>(cell >> 48));
}
// The address may still be zero, so whoever wants to read the data tests low(cell) as well, as
// assignAny and staysAny do.
bool hasOwnData(uint64_t cell) {
    return isText(cell) || isDouble(cell) || isDecimal(cell) || isMoment(cell);
}
// Whether the whole value lies in the cell. It is not null.
bool isWord(uint64_t cell) {
    const uint64_t style = cell >> 32 & (cell_style | cell_array | cell_passing | cell_null);
    return style == styleFlags(long_style) || style == styleFlags(short_style) || style == styleFlags(float_style);
}

// What a cell says of its value. An argument that may only be read is a value like any other.
uint64_t valueIn(uint64_t cell) {
    // Another passing mark than read-only stays in the cell, so that isOf and isWord refuse it and
    // the quick ways leave it alone.
    return (cell >> 32 & cell_passing) == cell_readonly ? cell & ~headWord(cell_passing, 0) : cell;
}
uint64_t valueIn(const OB_DATA_NODE& cell) {
    return valueIn(load(cell));
}

// A handler that returned 1 may still have left an exception or a halt in the session. work_quiet
// is kept for the case where neither is pending.
int32_t ended(const obThis* session, int32_t result) {
    if (result != 1) return work_failed;
    return session->exception || session->halt ? work_done : work_quiet;
}

// In a variable of any type a decimal keeps all its places.
void putDecimal(OB_DATA_NODE& variable, const void* data) {
    storeDecimal(&variable, 0, data);
    variable.flags |= cell_qualifier;
}

// ---- values of their own

// A text that stays where it is too. Constants have no block that could be held once more.
char* copyOf(obThis* session, const OB_DATA_NODE& from, bool isConstant) {
    // A text beside a cell lies within the frames and goes when its cells do. It can't be shared,
    // so it gets a block of its own.
    const bool hasBlock = !isConstant && from.text && !frames::contains(session, from.text);
    return hasBlock ? texts::share(session, from.text) : values::newText(session, textIn(load(from)));
}

// Fills only the value of the entry; group and lvalue are left to the caller. Numbers go beside
// the entry's cell, texts and moments into blocks, the rest through ot_duplicate_any. False means
// that there was no memory for a text or a moment, and the entry then has what it had before.
bool giveCopy(obThis* session, EXPR_STACK_NODE& entry, const OB_DATA_NODE& from, bool isConstant) {
    const uint64_t cell = valueIn(from);
    OB_DATA_NODE& to = entry.value;
    if (cell & null_bit || isWord(cell)) {
        store(to, cell);
    } else if (isDouble(cell)) {
        storeNumber(&to, 0, low(cell) ? numberAt(from.data) : 0);
    } else if (isDecimal(cell)) {
        const SH_DEC zero = zeroDecimal();
        storeDecimal(&to, 0, low(cell) ? from.data.get() : &zero);
    } else if (isText(cell)) {
        char* text = copyOf(session, from, isConstant);
        if (!text) return false;
        store(to, text_head | nearAddress(text));
    } else if (isMoment(cell) && low(cell)) {
        void* moment = values::copyBytes(session, from.data, sizeof(SH_TIME));
        if (!moment) return false;
        store(to, headWord(pointer_flags, from.type) | nearAddress(moment));
    } else {
        OB_DATA_NODE copy;
        store(copy, cell);
        ot_duplicate_any(session, &copy);
        store(to, load(copy));
    }
    return true;
}

// What is in an entry goes to another place. A number or a short text that lies there moves along.
void moveValue(OB_DATA_NODE& to, const OB_DATA_NODE& from) {
    // A cell whose data lie elsewhere is copied as it stands, and the block goes with it: `from`
    // must not be freed afterwards. Data beside `from` would be lost with its entry, so they are
    // written anew beside `to`, with an address that fits.
    const uint64_t cell = load(from);
    if (!liesBehind(from) || cell & null_bit)
        store(to, cell);
    else if (isDouble(cell))
        storeNumber(&to, 0, numberAt(from.data));
    else if (from.type == type_decimal)
        storeDecimal(&to, 0, from.data);
    else if (isMoment(cell))
        putMoment(to, headLike(from), from.time);
    else
        store(to, text_head | nearAddress(putBehind(to, fewIn(from, wholeTextOf(from)))));
}

// ---- the handler's way

// Each operand gets an entry, and the handler leaves the result in the first one.
int32_t byHandler(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, const SystemSite& site) {
    const frames::RoutineCode& code = *frames::headOf(registers).code;
    enterFrame(session, registers, site.first);
    for (uint32_t i = 0; i < site.count; ++i) {
        const uint32_t place = site.first + i * frames::cells_of_entry;
        EXPR_STACK_NODE& entry = *entryAt(registers, place);
        const bool isConstant = site.pooled >> i & 1;
        // A temporary is expected in its entry already and only needs its data in a block. What a
        // variable holds is copied, because handlers free their operands and the variable must
        // keep its own.
        if (site.at[i] == no_register)
            store(entry.value, site.constants[i]);
        else if (!(site.temporary >> i & 1 ? keepInBlock(session, entry.value)
                                           : giveCopy(session, entry, registers[site.at[i]], isConstant)))
            return raise(session, registers, instruction, error_no_memory);
        if (!isClass(entry.value.type)) entry.group = no_group;
        entry.lvalue = 0;
    }
    const auto top = static_cast<uint16_t>(site.first + site.count * frames::cells_of_entry);
    const Instruction alone{0, top, site.first, static_cast<int32_t>(nearAddress(site.words.get())),
                            static_cast<int32_t>(offsetBehind(code, instruction))};
    const int32_t result = runAlone(session, registers, &alone);
    // After an error a variable keeps its value, except in a finally block, which goes on.
    const RT_TRY_RECORD* record = session->exception ? rt_top_try_record(session) : nullptr;
    // With an exception pending, the result is delivered only if the newest try record is in its
    // finally block or past it. Otherwise the target stays untouched and ended() reports the
    // exception.
    const bool goesOn = !session->exception || (record && record->state >= in_finally);
    if (result == 1 && goesOn && instruction->b != to_entry)
        handText(session, registers[instruction->a], registers[site.first], instruction->b);
    else if (result == 1 && goesOn && instruction->a != site.first)   // an argument, where the called routine has it
        moveValue(registers[instruction->a], registers[site.first]);
    return ended(session, result);
}

// ---- operators

struct Operands {
    // The cells are copies, but an address in them still points to the operand's data. They may be
    // read until the temporaries are freed, and not later.
    uint64_t left, right;

    Operands(const OB_DATA_NODE* registers, const SystemSite& site)
        : left(valueIn(argumentOf(registers, site, 0))), right(valueIn(argumentOf(registers, site, 1))) {}
};

// `value` is set in either case and counts only when the answer is true. An integer keeps its sign
// from 16 bits: 0xFFFF becomes -1. A boolean has the short style too, but its type is refused.
bool readWhole(uint64_t cell, int32_t& value) {
    const bool isLong = isOf(cell, long_style, type_long);
    value = isLong ? toInt(cell) : static_cast<int16_t>(cell);
    return isLong || isOf(cell, short_style, type_integer);
}
bool readNumber(uint64_t cell, double& value) {
    int32_t whole;
    if (readWhole(cell, whole)) return value = whole, true;
    const bool isThere = isDouble(cell) && low(cell);
    if (isThere) value = numberAt(nearPointer<const void>(low(cell)));
    return isThere;
}

// Two whole numbers are computed in 64 bits, and the low 32 are kept as a long, even for two
// integers: 30000 + 30000 gives 60000, which 16 bits with a sign couldn't hold, and 2147483647 + 1
// wraps to -2147483648. If either side is a double, both are computed as doubles.
template <class Plain>
bool compute(const Operands& operands, OB_DATA_NODE& result) {
    int32_t a, b;
    double x, y;
    if (readWhole(operands.left, a) && readWhole(operands.right, b)) {
        store(result, long_head | low(static_cast<uint64_t>(Plain()(int64_t{a}, int64_t{b}))));
        return true;
    }
    if (!readNumber(operands.left, x) || !readNumber(operands.right, y)) return false;
    const double number = Plain()(x, y);
    // Written with a negation so that NaN, for which the comparison is false, is refused together
    // with infinity. Nothing has been stored yet, and the handler computes it again.
    if (!(std::fabs(number) < largest_double)) return false;
    storeNumber(&result, 0, number);
    return true;
}
template <class Relation>
bool compare(obThis* session, const Operands& operands, OB_DATA_NODE& result) {
    double x, y;
    bool holds;
    if (isText(operands.left) && isText(operands.right)) {
        const char *a = textIn(operands.left), *b = textIn(operands.right);
        constexpr bool isEquality =
            std::is_same_v<Relation, std::equal_to<>> || std::is_same_v<Relation, std::not_equal_to<>>;
        // For equality no order is needed, and areEqual is enough. Its negation stands in for the
        // order: equal texts give 0, so equal_to(0, 0) holds, and different ones give 1, so
        // not_equal_to(1, 0) holds.
        holds = Relation()(isEquality ? !areEqual(a, b) : texts::order(session, a, b), 0);
    } else {
        if (!readNumber(operands.left, x) || !readNumber(operands.right, y)) return false;
        holds = Relation()(x, y);
    }
    store(result, boolean_head | holds);
    return true;
}

// As the text instruction does, which finds both operands where they lie.
bool join(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, const SystemSite& site) {
    const int32_t frees = (site.temporary & 1 ? frees_left : 0) | (site.temporary & 2 ? frees_right : 0);
    return joinTexts(session, registers, {0, instruction->a, site.at[0], site.at[1], frees});
}

// False means that neither the result nor an operand has been touched, so byHandler can begin from
// the start. Two texts to be added don't get here, as operate deals with them before.
bool doUsual(obThis* session, const Operands& operands, uint16_t opcode, OB_DATA_NODE& result) {
    switch (opcode) {
    case SM_ADD_ANY: return compute<std::plus<>>(operands, result);
    case SM_SUB_ANY: return compute<std::minus<>>(operands, result);
    case SM_MULT_ANY: return compute<std::multiplies<>>(operands, result);
    case SM_EQ_ANY: return compare<std::equal_to<>>(session, operands, result);
    case SM_NE_ANY: return compare<std::not_equal_to<>>(session, operands, result);
    case SM_GT_ANY: return compare<std::greater<>>(session, operands, result);
    case SM_LT_ANY: return compare<std::less<>>(session, operands, result);
    case SM_GE_ANY: return compare<std::greater_equal<>>(session, operands, result);
    case SM_LE_ANY: return compare<std::less_equal<>>(session, operands, result);
    default: return false;
    }
}

int32_t operate(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const uint16_t opcode = *site.words;
    const Operands operands(registers, site);
    if (opcode == SM_ADD_ANY && isText(operands.left) && isText(operands.right)) {
        if (site.at[0] == no_register || site.at[1] == no_register)
            return byHandler(session, registers, instruction, site);
        return join(session, registers, instruction, site)
                   ? work_quiet
                   : raise(session, registers, instruction, error_string_too_long);
    }
    OB_DATA_NODE result[3];   // with its data: it may lie over an operand that is still to be freed
    if (!doUsual(session, operands, opcode, result[0])) return byHandler(session, registers, instruction, site);
    // If this came after the store, it could free the result instead, when the target is the entry
    // of an operand.
    if (site.temporary) freeTemporary(session, registers, site);
    OB_DATA_NODE& to = registers[instruction->a];
    // storeNumber has put the number behind result[0], within this local array. An address into it
    // would die with this function, so the number is stored again beside the target.
    if (result[0].type == type_double)
        storeNumber(&to, 0, numberAt(&result[1]));
    else
        store(to, load(result[0]));
    return work_quiet;
}

// ---- conversions

int32_t toLong(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    int32_t value;
    if (!readWhole(valueIn(registers[site.at[0]]), value)) return byHandler(session, registers, instruction, site);
    // The cast to 32 bits without a sign keeps the head intact: -5 would otherwise be extended to
    // 64 bits and set every bit of the type and flags.
    store(registers[instruction->a], long_head | static_cast<uint32_t>(value));
    return work_quiet;
}
int32_t toNumber(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    double value;
    if (!readNumber(valueIn(registers[site.at[0]]), value)) return byHandler(session, registers, instruction, site);
    storeNumber(&registers[instruction->a], 0, value);
    return work_quiet;
}
int32_t toBoolean(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const uint64_t cell = valueIn(registers[site.at[0]]);
    if (!isOf(cell, short_style, type_boolean)) return byHandler(session, registers, instruction, site);
    store(registers[instruction->a], cell);
    return work_quiet;
}
// A temporary text is taken over.
int32_t toText(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const OB_DATA_NODE& from = registers[site.at[0]];
    if (!isText(valueIn(from))) return byHandler(session, registers, instruction, site);
    const Instruction move{0, instruction->a, site.at[0], instruction->b, of_another};
    bool done;
    // An entry gets its text through passText, a variable through assignText or copyText,
    // depending on whether the text may be taken. A false from any of them is reported as lack of
    // memory.
    if (instruction->b == to_entry)
        done = passText(session, registers, {0, instruction->a, site.at[0], site.temporary ? of_entry : of_another, 0});
    else
        done = site.temporary ? assignText(session, registers, move) : copyText(session, registers, move);
    return done ? work_quiet : raise(session, registers, instruction, error_no_memory);
}

}   // namespace

int32_t interpreter::ownAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    EXPR_STACK_NODE& entry = *entryAt(registers, instruction->a);
    if (!giveCopy(session, entry, registers[site.at[0]], false))
        return raise(session, registers, instruction, error_no_memory);
    // With has_own_tag the group that the entry has is left alone; otherwise the site's first
    // constant is the group.
    if (site.constants[0] != has_own_tag) entry.group = static_cast<uint16_t>(site.constants[0]);
    entry.lvalue = 0;
    return work_quiet;
}

namespace {

// A copy of what a variable or an item has. A short text, a date or a time lies beside it.
bool copyValue(obThis* session, OB_DATA_NODE& to, const OB_DATA_NODE& from) {
    const uint64_t cell = valueIn(from);
    if (isMoment(cell) && low(cell)) {
        putMoment(to, headLike(from), from.time);
        return true;
    }
    if (isText(cell)) {
        // A view as long as room_behind may be only the start of a longer text, so just a shorter
        // one counts as whole and fits beside the cell.
        const std::string_view text = beginningOf(from, room_behind);
        if (text.size() < room_behind) {
            store(to, text_head | nearAddress(putBehind(to, fewIn(from, text))));
            return true;
        }
    }
    // A double or decimal copied here lies beside the local entry, which ends with this function.
    // moveValue brings it beside `to`, while a longer text passes on its block.
    EXPR_STACK_NODE copy;
    if (!giveCopy(session, copy, from, false)) return false;
    moveValue(to, copy.value);
    return true;
}

}   // namespace

int32_t interpreter::passAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    OB_DATA_NODE& argument = registers[instruction->a];
    const OB_DATA_NODE& from = registers[site.at[0]];
    // Either way the argument has data of its own afterwards. A temporary has given its data away
    // and must not be freed again.
    if (site.temporary)
        moveValue(argument, from);
    else if (!copyValue(session, argument, from))
        return raise(session, registers, instruction, error_no_memory);
    return work_quiet;
}

// Looks through `resume` at the call that the routine goes back to. Only if its site says
// takesShort may a short text or a moment lie beside the entry. For other calls, and where there
// is none, such data are put in a block, by ownAny or keepInBlock.
int32_t interpreter::resultAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const Instruction* call = frames::headOf(registers).resume;
    const bool takesShort = call && call->record<const CallSite>().takesShort;
    if (!takesShort) {
        if (!site.temporary) return ownAny(session, registers, instruction);
        if (keepInBlock(session, registers[site.at[0]])) return work_quiet;
        return raise(session, registers, instruction, error_no_memory);
    }
    if (const int32_t end = passAny(session, registers, instruction); end != work_quiet) return end;
    EXPR_STACK_NODE& entry = *entryAt(registers, instruction->a);
    if (site.constants[0] != has_own_tag) entry.group = static_cast<uint16_t>(site.constants[0]);
    entry.lvalue = 0;
    return work_quiet;
}

namespace {

// Objects, arrays and all that is rare.
int32_t assignOther(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, const SystemSite& site,
                    OB_DATA_NODE& target) {
    // The destructor of an object that was there may run, and throw. Nobody looks at the entries: they may not be in their place.
    standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
    EXPR_STACK_NODE value{};
    if (site.at[0] == no_register) {
        store(value.value, site.constants[0]);
    } else if (site.temporary) {
        if (!keepInBlock(session, registers[site.at[0]]))
            return raise(session, registers, instruction, error_no_memory);
        store(value.value, load(registers[site.at[0]]));
    } else if (!giveCopy(session, value, registers[site.at[0]], site.pooled)) {
        return raise(session, registers, instruction, error_no_memory);
    }
    ot_assign_lvalue_any(session, &target, &value.value, type_any);
    // The assignment's own answer isn't used: an error shows itself by the exception or halt in
    // the session, which ended() looks for.
    return ended(session, 1);
}

}   // namespace

// Words and values with data are stored right here, provided that the old value is as simple. A
// null, an object, an array, or a target that holds something rare goes to assignOther.
int32_t interpreter::assignAny(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const bool hasRoom = instruction->b == to_variable_with_room;
    // With room, register a is the variable's cell itself, and short data may lie beside it.
    // Otherwise the register has the address of a cell elsewhere, and data need a block.
    OB_DATA_NODE* target = hasRoom ? &registers[instruction->a] : registers[instruction->a].variable.get();
    const OB_DATA_NODE* from = site.at[0] == no_register ? nullptr : &registers[site.at[0]];
    if (!target) {   // a finally block goes on after an error, which has left no place to store in
        standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
        if (site.temporary) freeTemporary(session, registers, site);
        return ended(session, 1);
    }
    const uint64_t old = load(*target), cell = from ? valueIn(*from) : site.constants[0];
    // A null passes neither test, nor do data without an address. Further down only a word may
    // come without a register, because for all else `from` is dereferenced.
    const bool isUsual = isWord(cell) || (hasOwnData(cell) && low(cell)), hadData = hasOwnData(old);
    const bool wasUsual = isWord(old) || old & null_bit || liesBehind(*target) || hadData;
    if (!isUsual || !wasUsual) return assignOther(session, registers, instruction, site, *target);
    // Storing a variable in itself changes nothing, and setText would otherwise be given a text
    // that lies in the very block it writes to.
    if (from == target) return work_quiet;
    char* block = hadData ? blockOf(*target) : nullptr;
    const std::string_view text = isText(cell) ? beginningOf(*from, room_behind) : "";
    const bool isShort = isText(cell) && text.size() < room_behind;
    if (isShort && block && isText(old) && !hasRoom) {   // in the block that is there
        // The old block is kept and written over, so this way out skips the freeing at the end.
        if (!setText(session, *target, text, to_variable))
            return raise(session, registers, instruction, error_no_memory);
        if (site.temporary) freeText(session, registers, site.at[0]);
        return work_quiet;
    }
    if (isWord(cell)) {
        store(*target, cell);
    } else if (isDouble(cell) && hasRoom) {
        storeNumber(target, 0, numberAt(from->data));
    } else if (isDecimal(cell) && hasRoom) {
        // The number is taken out first, because freeTemporary may do away with the place that
        // `from` shows. The moment and the short text below are saved for the same reason.
        const SH_DEC value = *from->decimal;
        if (site.temporary) freeTemporary(session, registers, site);
        putDecimal(*target, &value);
    } else if (isMoment(cell) && hasRoom) {
        const SH_TIME moment = *from->time;
        if (site.temporary) freeTemporary(session, registers, site);
        putMoment(*target, headWord(pointer_flags, static_cast<uint16_t>(cell >> 48)), &moment);
    } else if (isShort && hasRoom) {
        const Few few = fewIn(*from, text);
        if (site.temporary) freeText(session, registers, site.at[0]);
        store(*target, text_head | nearAddress(putBehind(*target, few)));
    } else {
        // A temporary with a block hands it to the variable and isn't freed. Doubles, decimals and
        // data beside a cell are copied, since the entry's own room can't be given away.
        const bool isTaken = site.temporary && !isDouble(cell) && !isDecimal(cell) && !liesBehind(*from);
        const uint32_t size = isDouble(cell) ? sizeof(double) : isDecimal(cell) ? sizeof(SH_DEC) : sizeof(SH_TIME);
        void* now = isTaken        ? from->data.get()
                    : isText(cell) ? copyOf(session, *from, site.pooled)
                                   : values::copyBytes(session, from->data, size);
        // Up to here neither the target's cell nor its old block has been touched, so without
        // memory the variable keeps its value.
        if (!now) return raise(session, registers, instruction, error_no_memory);
        const uint16_t places = isDecimal(cell) ? cell_qualifier : 0;
        store(*target, headWord(pointer_flags | places, from->type) | nearAddress(now));
    }
    // Words and short data come here too: when 5 replaces a long text, the cell has been
    // overwritten above, and the text's block goes now.
    if (block) kzstg_fee(session->heap, block);
    return work_quiet;
}

// More than a question: a double is stored beside the argument, and a decimal too, with all its
// places, before the answer is given. True means that the cell can serve as the variable as it is.
// A null is refused, and so is a moment in a block.
bool interpreter::staysAny(const OB_DATA_NODE& declared, OB_DATA_NODE& argument) {
    if (declared.type != type_any || declared.flags & (cell_array | cell_passing)) return false;
    const uint64_t cell = load(argument);
    if (isDouble(cell) && low(cell)) storeNumber(&argument, 0, numberAt(argument.data));
    if (isDecimal(cell) && low(cell)) putDecimal(argument, argument.data);
    return isWord(cell) || (hasOwnData(cell) && low(cell) && (!isMoment(cell) || liesBehind(argument)));
}

// A nullptr tells the caller that there is no quick way for the opcode. The operators share one
// function, which reads the opcode again from its site. One that is listed here but not in doUsual
// would still work, through byHandler.
Function interpreter::quickAny(uint16_t opcode) {
    switch (opcode) {
    case SM_ADD_ANY:
    case SM_SUB_ANY:
    case SM_MULT_ANY:
    case SM_EQ_ANY:
    case SM_NE_ANY:
    case SM_GT_ANY:
    case SM_LT_ANY:
    case SM_GE_ANY:
    case SM_LE_ANY: return operate;
    case SM_CNV_ANY_TO_LONG: return toLong;
    case SM_CNV_ANY_TO_DOUBLE: return toNumber;
    case SM_CNV_ANY_TO_BOOL: return toBoolean;
    case SM_CNV_ANY_TO_STRING: return toText;
    default: return nullptr;
    }
}
