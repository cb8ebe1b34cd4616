// From p-code to instructions on registers (instructions.h).
//
// One pass runs the p-code on a stack of descriptions in place of values, by abstract interpretation: lies in a
// variable, is a constant, is still to be compared. So a push needs no instruction of its own. A value is brought into
// its entry of the expression stack only when somebody has to find it there: at the target of a jump, before its
// variable changes, and before a handler, since that may run scripts or look at the whole stack. A result that was just
// made is made where it is needed instead.
//
// Opcodes without an instruction of their own run by their handler. What the translator doesn't understand, such as a
// jump into the middle of an expression, leaves the whole routine to the plain form.

#include "engine/translator/translator.h"
#include "engine/loop/array_arguments.h"
#include "engine/loop/decimal_instructions.h"
#include "engine/loop/structures.h"

#include <algorithm>

#include "engine/machine/machine.h"
#include "engine/opcodes/effects.h"
#include "foundation/memory/skzheap.h"
#include "platform/lock.h"

namespace translation {

// ---- jumps

// Notes how high the stack is at the target.
void Translator::reach(uint32_t target) {
    const uint32_t word = target / 2;
    if (target % 2 || word > length_) throw Unknown();
    const auto depth = static_cast<int16_t>(stack_.size());
    if (start_[word] >= 0 ? depth_[word] != depth : depth_[word] >= 0 && depth_[word] != depth) throw Unknown();
    depth_[word] = depth;
}

void Translator::jumpIf(bool wanted, uint32_t target) {
    Value value = pop();
    if (value.form != cell) throw Unknown();
    const size_t index = stack_.size();
    for (size_t i = 0; i < stack_.size(); ++i) bring(i, true);
    if (value.kind == several && !wanted) {
        jumpOnAll(value, index, static_cast<int32_t>(target));
    } else if (value.kind == condition) {
        emit(comparisonLike(value.relation, wanted ? jumps_if : jumps_unless), value.a, value.b, value.value,
             static_cast<int32_t>(target));
    } else {
        if (value.kind != in_local) bringTo(value, entry(index), entry(index));
        emit(wanted ? do_ifTrue : do_notTrue, value.kind == in_local ? value.a : entry(index), 0, 0,
             static_cast<int32_t>(target));
    }
    reach(target);
}

void Translator::jumpOn(const Value& value, size_t index, bool wanted, int32_t target) {
    if (value.kind == condition)
        emit(comparisonLike(value.relation, wanted ? jumps_if : jumps_unless), value.a, value.b, value.value, target);
    else
        emit(wanted ? do_ifTrue : do_notTrue, value.kind == in_local ? value.a : entry(index), 0, 0, target);
}

// `if a and b` and `if a or b` test one after the other. Both have been worked out already, and null is not true.
bool Translator::jumpOnBoth(bool isEither) {
    if (next_ + 1 >= length_ || isTarget_[next_] || code_[next_] != SM_JUMPFALSE || stack_.size() < 2) return false;
    const size_t index = stack_.size() - 2;
    for (size_t i = index; i < stack_.size(); ++i) {
        if (stack_[i].form != cell) return false;
        const bool isListed = stack_[i].kind == several && !isEither;
        if (stack_[i].kind != condition && stack_[i].kind != in_local && !isListed) bring(i);
    }
    const auto target = static_cast<int32_t>(code_[next_ + 1]);
    take(2);
    const Value right = pop(), left = pop();
    for (size_t i = 0; i < stack_.size(); ++i) bring(i, true);
    if (isEither)
        jumpOn(left, index, true, ~(size() + 2));
    else
        jumpOnAll(left, index, target);
    jumpOnAll(right, index + 1, target);
    barrier_ = size();
    reach(static_cast<uint32_t>(target));
    return true;
}

// Unless all of them hold.
void Translator::jumpOnAll(const Value& value, size_t index, int32_t target) {
    if (value.kind != several) return jumpOn(value, index, false, target);
    for (const Value& one : conditions_[static_cast<size_t>(value.value)]) jumpOn(one, index, false, target);
}

// `a and b and c` isn't worked out when only a jump wants to know it: that tests one after the other. They wait in a list,
// unless something can change meanwhile that they need.
bool Translator::joinConditions() {
    if (stack_.size() < 2) return false;
    const size_t index = stack_.size() - 2;
    const Value left = top(2), right = top();
    if (!canList(left, index) || !canList(right, index + 1) || right.kind == in_place) return false;
    if (left.kind == several) {
        pop();
        conditions_[static_cast<size_t>(left.value)].push_back(right);
        return true;
    }
    pop(), pop();
    conditions_.push_back({left, right});
    push({.kind = several, .value = static_cast<int32_t>(conditions_.size() - 1)});
    return true;
}
bool Translator::canList(const Value& value, size_t index) const {
    if (value.form != cell || value.isAny) return false;
    if (value.kind == several) return index + 2 == stack_.size();
    if (value.kind == in_local) return routine_.initial[value.a].type == type_boolean && !value.copy;
    if (value.kind == in_place) return true;   // its entry stays
    return value.kind == condition && value.a < routine_.variableCells &&
           (hasConstant(value) || value.b < routine_.variableCells);
}
// Works them out after all, in an entry.
void Translator::bringConditions(Value& value, uint16_t to) {
    const std::vector<Value> all = conditions_[static_cast<size_t>(value.value)];
    const uint16_t free = std::max<uint16_t>(entry(stack_.size()), to + cells_of_entry);
    for (size_t i = 0; i < all.size(); ++i) {
        Value one = all[i];
        if (!i && one.kind == in_place) continue;   // it lies there
        bringTo(one, i ? free : to, i ? free : to);
        if (i) emit(do_logicalAnd, to, to, free);
    }
    value.made = size() - 1;
}

// A jump back to a loop's test becomes the test, turned round; and one instruction with a step of the counter before it.
void Translator::jump(int32_t target) {
    bringAll();
    reach(static_cast<uint32_t>(target));
    const int32_t first = start_[target / 2];
    int32_t test = first;
    while (test >= 0 && test < size() && test - first < 2 && familyOf(out_[test].go) == Family::whole) ++test;
    const uint32_t go = test >= 0 && test < size() ? out_[test].go : uint32_t{do_jump};
    const bool isTest = familyOf(go) == Family::comparison && comparisonOf(go).way == jumps_unless;
    if (!isTest) {
        emit(do_jump, 0, 0, 0, target);
        return;
    }
    for (int32_t i = first; i < test; ++i) {
        const Instruction copy = out_[i];
        emit(static_cast<int>(copy.go), copy.a, copy.b, copy.c, copy.d);
    }
    const Instruction back = out_[test];
    const int32_t exit = back.d, body = ~(test + 1);
    Instruction* step = size() > barrier_ && first == test ? &out_.back() : nullptr;
    const bool counts = step && step->go == do_addLongK && step->a == back.a && step->b == back.a;
    if (counts && go == do_notLongKLE && step->c == 1)
        *step = {do_countLEK, back.a, 0, back.c, body};
    else if (counts && go == do_notLongLE)
        *step = {do_countLE, back.a, back.b, step->c, body};
    else
        emit(comparisonLike(go, jumps_if), back.a, back.b, back.c, body);
    if (exit != static_cast<int32_t>(behind_)) emit(do_jump, 0, 0, 0, exit);
}

// ---- the whole

// Callers leave a decimal as results are, which don't tell to how many places their variable is rounded. Whoever gets its
// address looks for that in the cell.
void Translator::completeArguments() {
    std::sort(shown_.begin(), shown_.end());
    shown_.erase(std::unique(shown_.begin(), shown_.end()), shown_.end());
    for (const uint16_t index : shown_) {
        const OB_DATA_NODE* variable = simpleLocal(index);
        if (!variable || variable->type != type_decimal || variable->isArray() || variable->flags & cell_passing)
            continue;
        const uint16_t local = routine_.registers[index];
        emit(do_moveDecimal, local, local, 0, static_cast<int32_t>(headOfDecimal(local) & ~decimals::rounding_bits));
    }
}

const Instruction* Translator::run() {
    recordsFunctions_ = routine_.recording;
    isTarget_.resize(length_ + 1);
    for (uint32_t word = 0; word < length_;) {
        const uint16_t* at = code_ + word;
        if (*at >= opcode_count || word + opcode::operand_words[*at] >= length_) return nullptr;
        auto note = [&](uint16_t offset) {
            if (offset % 2 || offset / 2 > length_) throw Unknown();
            isTarget_[offset / 2] = true;
        };
        if (*at == SM_JUMP || *at == SM_JUMPTRUE || *at == SM_JUMPFALSE || *at == SM_GOSUB) note(at[1]);
        if (*at == SM_PUSH_TRY) note(at[1]), note(at[2]), hasTries_ = true;
        if ((*at == SM_PUSH_LOCAL_VAR_LV || *at == SM_PUSH_LOCAL_VAR_RP) && at[1] < routine_.argumentCount)
            shown_.push_back(at[1]);
        recordsFunctions_ |= *at >= SM_CLASS_CALL && *at <= SM_CLASS_CALL_ANY && at[1] == row_of_begin_trace;
        word += 1 + opcode::operand_words[*at];
    }
    emit(do_begin, callResult());
    if (routine_.recording) emit(do_recordBegin, 0);
    completeArguments();
    for (uint32_t word = 0; word < length_; word = next_) {
        words_ = code_ + word;
        if (isTarget_[word]) {
            if (isReachable_) {
                bringAll();
                reach(word * 2);
            } else {
                stack_.assign(static_cast<size_t>(std::max<int16_t>(depth_[word], 0)),
                              {.isWhole = true, .isAny = true});
                depth_[word] = static_cast<int16_t>(stack_.size());
                isReachable_ = true;
            }
            barrier_ = size();
        }
        next_ = word + 1 + opcode::operand_words[*words_];
        if (!isReachable_) continue;
        start_[word] = size();
        behind_ = next_ * 2;
        if (stack_.size() < opcode::countEntries(words_)) throw Unknown();   // code that never runs
        recordLine(word);
        step();
        recordLineAfterCall(word);
    }
    if (isTarget_[length_] && !isReachable_) {
        stack_.assign(static_cast<size_t>(std::max<int16_t>(depth_[length_], 0)), {.isWhole = true});
        isReachable_ = true;
    }
    behind_ = length_ * 2;
    bringAll();
    start_[length_] = size();
    emit(do_end, entry(stack_.size()));
    if (routine_.hasData || hasTries_) emit(do_release, entry(stack_.size()));
    leave(do_returnNothing, 0);
    return finish();
}

// ---- the instructions in one block, with all that they point to

namespace {

template <class Record>
size_t bytesOf(const std::vector<Record>& records) {
    return records.size() * sizeof(Record);
}

// Copies a list to the place, which then is after it.
template <class Record>
const Record* put(const std::vector<Record>& records, void*& place) {
    auto* first = static_cast<Record*>(place);
    place = std::copy(records.begin(), records.end(), first);
    return first;
}

}   // namespace

// Jumps, and what begins a try block, have their way in `d`. False for a jump to where no instruction begins.
bool Translator::setWay(Instruction& instruction, size_t index) const {
    auto wayTo = [index](int32_t to) {
        return (to - static_cast<int32_t>(index)) * static_cast<int32_t>(sizeof(Instruction));
    };
    if (instruction.go == do_beginTry) {
        const int32_t clauses = start_[instruction.words()[1] / 2];
        instruction.d = clauses < 0 ? 0 : wayTo(clauses);
    } else if (isJump(instruction.go)) {
        const int32_t to = instruction.d < 0 ? ~instruction.d : start_[static_cast<size_t>(instruction.d / 2)];
        if (to < 0) return false;
        instruction.d = wayTo(to);
    }
    return true;
}

const Instruction* Translator::finish() {
    if (routine_.cells > UINT16_MAX) return nullptr;
    const size_t first = !usesResult_;   // the first instruction clears that entry
    for (size_t i = first; i < out_.size(); ++i)
        if (!setWay(out_[i], i)) return nullptr;

    const size_t count = out_.size() - first;
    const size_t bytes = sizeof(Translation) + count * (sizeof(Instruction) + 2 * sizeof(uint16_t)) +
                         bytesOf(constants_) + bytesOf(sites_) + bytesOf(named_) + bytesOf(functions_) +
                         bytesOf(accesses_);
    auto* header = static_cast<Translation*>(KzHeap_malloc(static_cast<uint32_t>(bytes)));
    if (!header) return nullptr;
    auto* instructions = reinterpret_cast<Instruction*>(header + 1);
    void* place = instructions + count;
    const uint64_t* constants = put(constants_, place);
    const CallSite* sites = put(sites_, place);
    const NamedSite* named = put(named_, place);
    const SystemSite* functions = put(functions_, place);
    const AccessSite* accesses = put(accesses_, place);
    auto* offsets = static_cast<uint16_t*>(place);
    uint16_t* kinds = std::copy(offsets_.begin() + static_cast<ptrdiff_t>(first), offsets_.end(), offsets);
    *header = {static_cast<uint32_t>(count), offsets, kinds};

    auto operandOf = [&](const Instruction& instruction) {
        const int32_t index = instruction.c;
        switch (kindOf(instruction.go).c) {
        case Operand::constant: return nearAddress(constants + index);
        case Operand::access: return nearAddress(accesses + index);
        case Operand::call: return nearAddress(sites + index);
        case Operand::named: return nearAddress(named + index);
        case Operand::function: return nearAddress(functions + index);
        default: return static_cast<uint32_t>(index);
        }
    };
    for (size_t i = 0; i < count; ++i) {
        const Instruction& made = out_[first + i];
        kinds[i] = static_cast<uint16_t>(made.go);
        instructions[i] = {operations[made.go], made.a, made.b, static_cast<int32_t>(operandOf(made)), made.d};
    }
    machine::prepare(*header, instructions);
    return instructions;
}

}   // namespace translation

using namespace interpreter;

namespace {

constinit CRITICAL_SECTION deciding;

// Sessions that come here at the same time may know different classes, and so find different things. The first one decides
// for all, since open frames rely on it.
void learnUnchanged(obThis* session, frames::RoutineCode& code) {
    frames::Unchanged found = structures::findUnchanged(session, code);
    found.readArrays = array_arguments::onlyRead(session, code);
    found.isKnown = true;
    Locked locked(deciding);
    if (!code.isKnown) static_cast<frames::Unchanged&>(code) = found;
}

}   // namespace

bool interpreter::translate(obThis* session, frames::RoutineCode* code) {
    auto& start = reinterpret_cast<uint32_t&>(code->start);
    if (readShared(start)) return true;
    if (readShared(code->isPlain)) return false;
    learnUnchanged(session, *code);
    static const Outcome prepared = runInstructions(nullptr);
    (void)prepared;
    const Instruction* made = nullptr;
    try {
        made = translation::Translator(session, *code).run();
    } catch (const translation::Unknown&) {
    }
    if (!made) {
        writeShared(code->isPlain, true);
        return false;
    }
    // They hang on the p-code, with what stands before them. Another session may have made them at the same time.
    auto* block = const_cast<Translation*>(&translationOf(made));
    Locked locked(deciding);
    if (readShared(start)) {
        KzHeap_free(block);
        return true;
    }
    if (!code->recording && !code->isSecured)
        code->routine->pcode->owned[1] = block;   // the others are found through their routine
    writeShared(start, nearAddress(made));
    return true;
}

const Translation& interpreter::translationOf(const Instruction* start) {
    return reinterpret_cast<const Translation*>(start)[-1];
}

Operation interpreter::operationOf(const frames::RoutineCode& code, const Instruction* instruction) {
    const Instruction* start = code.start;
    return static_cast<Operation>(translationOf(start).operations[instruction - start]);
}

uint32_t interpreter::offsetBehind(const frames::RoutineCode& code, const Instruction* instruction) {
    const Instruction* start = code.start;
    return translationOf(start).offsets[instruction - start];
}

const Instruction* interpreter::instructionAt(const frames::RoutineCode& code, uint32_t offset) {
    const Instruction* start = code.start;
    const Translation& translation = translationOf(start);
    const uint16_t* offsets = translation.offsets;
    return start + (std::upper_bound(offsets, offsets + translation.count, offset) - offsets);
}
