/*
 * Finds out which array arguments a routine only reads, so that a call can lend it the caller's
 * array and save the copy. onlyRead goes through the routine's code once and keeps a bit for each
 * candidate; at every push of one, isOnlyRead follows the stack to the instruction that uses the
 * array. At a call, borrow marks a variable as lent where canBorrow allows it, and copy gives an
 * argument listed in the site's `uncopied` an array of its own after all.
 */
#include "engine/loop/array_arguments.h"

#include <algorithm>

#include "engine/opcodes/handlers.h"
#include "objmgr/values/array_conversions.h"

namespace {

bool isItem(uint16_t opcode) {
    return opcode == SM_INDEX || opcode == SM_INDEX_ERR_CHK || opcode == SM_INDEX_DOUBLE ||
           opcode == SM_INDEX_ERR_CHK_DBL || opcode == SM_INDEX_DEC || opcode == SM_INDEX_ERR_CHK_DEC;
}

}   // namespace

bool array_arguments::isOnlyRead(obThis* session, const frames::RoutineCode& code, OB_GROUP& group,
                                 const OB_DATA_NODE& array, const uint16_t* words, const uint16_t* end) {
    int32_t depth = 1;   // with the array
    for (; words < end; words = opcode::next(words)) {
        const int32_t change = opcode::changeOfDepth(words);
        if (depth == 1 && change <= 0)
            return (*words == SM_UPPERBOUND && words[1] == 1) || *words == SM_TRANSFORM_UNBOUNDED_TO_UNBOUNDED;
        // For one index, its push makes the depth 2, and an index opcode that changes it by -1
        // leads back to 1: that instruction takes the array. From a depth of 3 it would take more,
        // and the answer is no.
        if (depth + change <= 1)
            return depth == 2 && isItem(*words) &&
                   (!(array.flags & cell_autoinstantiate) ||
                    structures::isOnlyRead(session, code, group, array.type, words + 1, end));
        depth += change;
    }
    return false;
}

uint32_t array_arguments::onlyRead(obThis* session, const frames::RoutineCode& code) {
    // One bit for each argument in the result. Arguments from the 33rd on are never reported, so
    // they count as changed.
    constexpr uint32_t most = 32;
    uint32_t found = 0;
    for (uint32_t i = 0; i < std::min(code.argumentCount, most); ++i) {
        if (code.registers[i] == frames::no_register) continue;
        const OB_DATA_NODE& declared = code.initial[code.registers[i]];
        if (declared.isArray() && !(declared.flags & cell_passing)) found |= 1u << i;
    }
    const ob_pcode_blk& block = *code.routine->pcode;
    const uint16_t *words = block.code, *end = words + block.codeLength / sizeof(uint16_t);
    for (; found && words < end; words = opcode::next(words)) {
        const bool mayChange = opcode::mayChangeLocal(*words);
        if (*words != SM_PUSH_LOCAL_VAR && !mayChange) continue;   // the last one may have no operand
        const uint32_t index = words[1];
        if (index >= most || !(found >> index & 1)) continue;
        const OB_DATA_NODE& declared = code.initial[code.registers[index]];
        if (mayChange || !isOnlyRead(session, code, *code.group, declared, words + 2, end)) found &= ~(1u << index);
    }
    return found;
}

bool array_arguments::borrow(const frames::RoutineCode& code, const interpreter::CallSite& site, uint32_t argument,
                             OB_DATA_NODE& variable) {
    if (!canBorrow(code, site, argument, variable)) return false;
    const OB_DATA_NODE& declared = code.initial[code.registers[argument]];
    variable.set(variable.value, borrowedFlags(declared), declared.type);
    structures::isLent(variable) = 1;
    return true;
}

void array_arguments::copy(obThis* session, const interpreter::CallSite& site, uint32_t argument, OB_DATA_NODE& cell) {
    if (!(site.uncopied >> argument & 1)) return;
    const bool hasArray = cell.isArray() && !cell.isNull() && cell.array;
    cell.array = hasArray ? ot_convert_unbounded_to_unbounded(session, cell.array, cell.type) : nullptr;
    // Follows what the conversion returned, so a cell without an array becomes null here too.
    cell.setNull(!cell.value);
    cell.flags &= static_cast<uint16_t>(~cell_passing);   // the caller may have borrowed the array itself
}
