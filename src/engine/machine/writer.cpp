#include "engine/machine/writer.h"

#include <algorithm>
#include <utility>

#include "objmgr/instances/local_instance.h"

using namespace machine;
using namespace interpreter::registers;

Writer::Writer(obThis* session, const frames::RoutineCode& code, const Writer* earlier)
    : session_(session),
      generation_(codeGeneration),
      routine_(code),
      translation_(translationOf(code.start)),
      start_(code.start),
      isTarget_(translation_.count + 1),
      entries_(translation_.count),
      isWritten_(translation_.count),
      facts_(code.cells + frames::cells_of_entry),
      meetings_(translation_.count + 1),
      effects_(translation_.count + 1),
      openAt_(translation_.count + 1),
      leave_(code_.label()) {
    for (uint32_t i = 0; i <= translation_.count; ++i) labels_.push_back(code_.label());
    for (uint32_t i = 0; i < translation_.count; ++i)
        if (isJump(translation_.operations[i])) isTarget_[targetOf(i)] = true;
    const bool beginsWithLoop = isTarget_[0];
    isTarget_[0] = true;
    expected_ = earlier ? earlier->meetings_ : std::vector<Meeting>(translation_.count + 1);
    if (!earlier && !beginsWithLoop) expected_[0].known = knownAtBeginning();
    chooseHomes();
    expectPlaces();
    if (earlier) planHomes(*earlier);
    if (earlier) std::copy(earlier->numberIn_ + first_home, std::end(earlier->numberIn_), numberIn_ + first_home);
}

void Writer::write() {
    writeBeginning();
    bool wasLeft = false;    // the instruction before: the loop comes back after it
    bool hasEnded = false;   // and no way leads on from there
    for (index_ = 0; index_ < translation_.count; ++index_) {
        at_ = start_ + index_;
        operation_ = static_cast<Operation>(translation_.operations[index_]);
        if (std::exchange(isDone_, false)) {
            code_.bind(labels_[index_]);
            isWritten_[index_] = true;
            followOthers(index_);
            continue;
        }
        if (isTarget_[index_] && !hasEnded) {
            openHomes(index_);
            meet(index_);
        }
        if (hasEnded && !isTarget_[index_]) forgetAll();   // a leap may lead here
        if (isTarget_[index_] || wasLeft || hasEnded) entries_[index_] = code_.size();
        code_.bind(labels_[index_]);
        if (isTarget_[index_]) beginAt(index_);
        forgetChangedObjects();
        taken_ = std::exchange(passed_, {});
        isWritten_[index_] = defersField() || writeInstruction();
        followOthers(index_);
        if (!isWritten_[index_]) {
            code_.jump(otherwise());
            entries_[index_] = 0;
        }
        if (field_ && familyOf(operation_) == Family::item) field_ = nullptr;
        const uint32_t taken = std::exchange(taken_, {}).index;
        if (taken != Passed::none && (taken != at_->a || !writes(kindOf(operation_).a))) changed(taken);
        wasLeft = !isWritten_[index_] || callsScript(operation_);
        hasEnded = !isWritten_[index_] || operation_ == do_jump || operation_ == do_leap ||
                   familyOf(operation_) == Family::returns;
        if (wasLeft) forgetAll();
        effects_[index_].ends = hasEnded;
    }
    code_.bind(labels_[translation_.count]);
    writeEntries();
    writeExits();
    code_.finish();
}

void Writer::forgetAll() {
    facts_.assign(facts_.size(), {});
    held_ = -1;
    forgetHomes();
}

// ---- where ways meet
//
// A routine is written twice. The first time, nothing is known where a jump leads to, and so at the beginning of each
// round of a loop. What is known at all jumps to a place, and on the way from above, then holds there the second time.
// The loop may come in there too: its way in looks whether all of that is so.

// Numbers that lie beside the cells of variables, from the first instruction on.
std::vector<Writer::Known> Writer::knownAtBeginning() const {
    std::vector<Known> known;
    for (const frames::Owner* owner = routine_.owners; owner < routine_.owners + routine_.ownerCount; ++owner) {
        const OB_DATA_NODE& variable = routine_.initial[owner->place];
        if (owner->beginning != frames::begins_beside || owner->place < routine_.argumentCells || variable.isNull())
            continue;
        if (variable.type != type_double && variable.type != type_decimal) continue;
        const auto head = static_cast<uint32_t>(registers::load(variable) >> 32);
        known.push_back({owner->place, {.numberHead = head, .isValue = true}});
    }
    return known;
}

// The present way leads to an instruction.
void Writer::meet(uint32_t target) {
    constexpr size_t most = 1000;   // in a larger frame it would take long
    isPlanned_ &= !(openAt_[target] & ~open_);
    Meeting& meeting = meetings_[target];
    if (facts_.size() > most) return;
    if (!meeting.isReached) {
        meeting.isReached = true;
        for (uint32_t i = 0; i < facts_.size(); ++i) {
            if (i == taken_.index) continue;
            Fact fact = facts_[i];
            if (fact.vector < first_home) fact.vector = 0;
            if (fact.isValue || fact.vector) meeting.known.push_back({i, fact});
        }
        return;
    }
    std::erase_if(meeting.known, [this](Known& known) {
        Fact &fact = known.fact, &other = facts_[known.index];
        if (fact.numberHead != other.numberHead) fact.numberHead = 0;
        if (fact.vector != other.vector) fact.vector = 0;
        fact.isValue &= other.isValue;
        return !fact.isValue && !fact.vector;
    });
}
void Writer::beginAt(uint32_t target) {
    facts_.assign(facts_.size(), {});
    held_ = -1;
    open_ = openAt_[target];
    forgetObjects();
    for (const Known& known : expected_[target].known) facts_[known.index] = known.fact;
}
bool Writer::isSound() const {
    if (!isPlanned_) return false;
    for (size_t i = 0; i < expected_.size(); ++i) {
        const std::vector<Known>& known = meetings_[i].known;
        for (const Known& one : expected_[i].known)
            if (std::none_of(known.begin(), known.end(), [&](const Known& other) {
                    return other.index == one.index && other.fact.isValue >= one.fact.isValue &&
                           (!one.fact.numberHead || other.fact.numberHead == one.fact.numberHead) &&
                           (!one.fact.vector || other.fact.vector == one.fact.vector);
                }))
                return false;
    }
    return true;
}
void Writer::writeEntries() {
    for (index_ = 0; index_ < translation_.count; ++index_) {
        const bool isPlain = expected_[index_].known.empty() && !openAt_[index_];
        if (!entries_[index_] || !isTarget_[index_] || isPlain) continue;
        at_ = start_ + index_;
        operation_ = static_cast<Operation>(translation_.operations[index_]);
        entries_[index_] = code_.size();
        open_ = 0;
        openHomes(index_);
        for (const Known& known : expected_[index_].known) {
            if (known.fact.vector) code_.load(static_cast<Vector>(known.fact.vector), cell(known.index));
            if (!known.fact.isValue) continue;
            if (known.fact.numberHead) {
                code_.constant64(rdx, static_cast<uint64_t>(known.fact.numberHead) << 32);
                Memory data = dataOf(known.index);
                data.index = rdx;
                code_.address(rax, data);
                code_.calculate(compare, rax, cell(known.index), true);
            } else {
                code_.testByte(headOf(known.index), cell_null);
            }
            code_.jumpIf(not_equal, otherwise());
        }
        code_.jump(labels_[index_]);
    }
}

// ---- ways out

Label Writer::exitTo(Operation operation) {
    const Label label = code_.label();
    exits_.push_back({label, nearAddress(at_) | static_cast<uint64_t>(operations[operation]) << 32, taken_});
    return label;
}
Label Writer::exitAfterwards() {
    const Label label = code_.label();
    const auto next = static_cast<Operation>(translation_.operations[index_ + 1]);
    exits_.push_back({label, nearAddress(at_ + 1) | static_cast<uint64_t>(operations[next]) << 32, {}});
    return label;
}
Label Writer::otherwise() {
    const Instruction* begin = field_ ? field_ : at_;
    const Operation operation = field_ ? do_getField : operation_;
    const uint64_t place = nearAddress(begin) | static_cast<uint64_t>(operations[operation]) << 32;
    if (!exits_.empty() && exits_.back().place == place) return exits_.back().label;
    const Label label = code_.label();
    exits_.push_back({label, place, taken_});
    return label;
}

void Writer::writeExits() {
    writeCorrections();
    writeGrowths();
    for (const Exit& exit : exits_) {
        code_.bind(exit.label);
        if (exit.passed.index != Passed::none) storeWhole(exit.passed.index, exit.passed.head);
        goTo(exit.place);
    }
    code_.bind(leave_);
    code_.constant(rdx, machine::leave);
    code_.jump(rdx);
}

// ---- registers

void Writer::needValue(uint32_t index) {
    if (facts_[index].isValue) return;
    code_.testByte(headOf(index), cell_null);
    code_.jumpIf(not_equal, otherwise());
    facts_[index].isValue = true;
}
void Writer::keep(uint32_t index, uint64_t head) {
    followWord(index);
    if (takesNext(index, true))
        passed_ = {index, head};
    else
        storeWhole(index, head);
    facts_[index] = {.isValue = true};
    held_ = static_cast<int32_t>(index);
}
void Writer::storeWhole(uint32_t index, uint64_t head) {
    code_.constant64(rdx, head);
    code_.calculate(bit_or, rax, rdx, true);
    code_.store(cell(index), rax, true);
}

// Whether the next instruction needs an entry only to take the number from there, before it changes eax. What lies in an
// entry is taken once. The cell may be asked for besides when all of it is known.
bool Writer::takesNext(uint32_t index, bool isWhole) const {
    const uint32_t next = index_ + 1 + isDone_;
    if (index < routine_.variableCells || next >= translation_.count || isTarget_[next]) return false;
    const Instruction& i = start_[next];
    const auto operation = static_cast<Operation>(translation_.operations[next]);
    const auto c = static_cast<uint32_t>(i.c), d = static_cast<uint32_t>(i.d);
    if (familyOf(operation) == Family::comparison) {
        const Comparison compared = comparison(operation, i);
        if (compared.of != Compared::Long && compared.of != Compared::Int) return false;
        const bool isRight = !compared.hasConstant && compared.right == index;
        return compared.of == Compared::Long ? (compared.left == index) != isRight : compared.left == index && !isRight;
    }
    switch (operation) {
    case do_ifTrue:
    case do_notTrue: return i.a == index;
    case do_returnCell: return i.a == index && isWhole;
    case do_addLongK:
    case do_multiplyLongK:
    case do_absoluteLong:
    case do_addIntK:
    case do_divideLongK:
    case do_floorLongK:
    case do_remainderLongK:
    case do_divideUlongK:
    case do_remainderUlongK:
    case do_moveWord:
    case do_convertWord:
    case do_longToNumber:
    case do_intToNumber:
    case do_ulongToNumber:
    case do_intToLong: return i.b == index;
    case do_addLong:
    case do_addInt:
    case do_multiplyLong:
    case do_multiplyInt:
    case do_subtractLong:
    case do_subtractInt:
    case do_leastLong:
    case do_greatestLong:
    case do_remainderLong:
    case do_quotientLong: return (i.b == index) != (c == index);
    case do_getItem:
    case do_getItemNumber:
    case do_getItemDecimal:
    case do_itemPlace: return d == index && i.b != index;
    case do_setItem: return d == index && i.b != index && i.a != index;
    case do_setItemK: return d == index && i.b != index;
    case do_setField: return i.a == index && i.b != index;
    case do_setThrough: return i.b == index && i.a != index;
    default: return false;
    }
}
void Writer::keepNumberHead(uint32_t index, uint32_t head) {
    if (held_ == static_cast<int32_t>(index)) held_ = -1;
    if (facts_[index].numberHead == head) return;
    held_ = -1;
    code_.constant64(rdx, static_cast<uint64_t>(head) << 32);
    Memory data = dataOf(index);
    data.index = rdx;
    code_.address(rax, data);
    code_.store(cell(index), rax, true);
    facts_[index] = {head, true};
}

// ---- instructions

bool Writer::writeInstruction() {
    switch (familyOf(operation_)) {
    case Family::frame: return writeFrame();
    case Family::argument: return writeArgument();
    case Family::objectStore: return writeObjectStore();
    case Family::structure:
    case Family::creation: return writeObject();
    case Family::check: return writeCheck();
    case Family::whole: return writeWhole();
    case Family::division: return writeDivision();
    case Family::numberMove: return writeNumberMove();
    case Family::number: return writeNumber();
    case Family::conversion: return writeConversion();
    case Family::decimal: return writeDecimal();
    case Family::logic: return writeLogic();
    case Family::comparison: return writeComparison();
    case Family::count: return writeCount();
    case Family::field: return writeField();
    case Family::dimension: return operation_ == do_dimension ? writeDimension() : writeDimensions();
    case Family::item: return writeItem();
    case Family::through: return writeThrough();
    case Family::variable: return writeVariable();
    case Family::text: return writeText();
    case Family::handler: return writeHandler();
    case Family::attempt: return writeTry();
    case Family::drop: return writeDrop();
    case Family::self: return writeSelf();
    case Family::call: return writeCall();
    case Family::namedCall: return writeNamedCall();
    case Family::release: return writeRelease();
    case Family::returns: return writeReturn();
    case Family::record: return writeRecord();
    case Family::loop: return false;
    }
    return false;
}

bool Writer::writeFrame() {
    const Instruction& i = *at_;
    const auto c = static_cast<uint32_t>(i.c), d = static_cast<uint32_t>(i.d);
    switch (operation_) {
    case do_begin:
        code_.constant64(rax, headWord(stack_flags, type_void));
        code_.store(cell(i.a), rax, true);
        held_ = -1;
        facts_[i.a] = {};
        return true;
    case do_cell:
        code_.constant64(rax, static_cast<uint64_t>(d) << 32 | c);
        code_.store(cell(i.a), rax, true);
        held_ = i.a;
        facts_[i.a] = {.isValue = !(d & cell_null)};
        followWord(i.a);
        return true;
    case do_move:
    case do_push:
        code_.load(rax, cell(i.b), true);
        code_.store(cell(i.a), rax, true);
        held_ = i.a;
        facts_[i.a] = {.isValue = facts_[i.b].isValue};
        followWord(i.a);
        if (operation_ == do_push) tag(i.a, i.c);
        return true;
    case do_moveWord:
    case do_convertWord:
        needValue(i.b);
        if (held_ == i.b && c == UINT32_MAX) code_.move(rax, rax);   // the head above the value goes
        load(i.b);
        if (c != UINT32_MAX) code_.calculate(bit_and, rax, i.c);
        keep(i.a, static_cast<uint64_t>(d) << 32);
        return true;
    case do_tag: tag(i.a, i.c); return true;
    case do_address:
        code_.load(rax, headOf(i.b));
        code_.shift(shift_left, rax, 32, true);
        code_.address(rcx, cell(i.b));
        code_.calculate(bit_or, rax, rcx, true);
        code_.store(cell(i.a), rax, true);
        changed(i.a);
        held_ = -1;
        tag(i.a, i.c);
        return true;
    default: return false;
    }
}

// Goes on when there is an object.
// A null is of any class.
void Writer::narrow() {
    const Label done = code_.label();
    needValue(at_->b);
    load(at_->b);
    code_.jumpIf(rax, equal, 0, done);
    code_.constant(rdx, nearAddress(&codeGeneration));
    code_.load(rdx, {rdx});
    code_.shift(shift_left, rdx, 32, true);
    code_.move(rcx, rax);   // whose upper half may have the head
    code_.load(rcx, {rcx, OFFSET(OB_OBJECT, type)});
    code_.calculate(bit_or, rcx, rdx, true);
    code_.constant(rdx, static_cast<uint32_t>(at_->c));
    code_.jumpIf(rcx, not_equal, {rdx, OFFSET(ClassSite, passed)}, otherwise(), true);
    code_.bind(done);
}

bool Writer::writeCheck() {
    if (operation_ == do_narrow) {
        narrow();
        return true;
    }
    if (operation_ == do_object) {
        needValue(at_->b);
        load(at_->b);
    } else if (operation_ == do_ownObject) {
        code_.load(rax, frame(offsetof(frames::Head, instance)));
        held_ = -1;
    } else {
        code_.load(rax, cell(at_->a - frames::cells_of_entry));
        held_ = -1;
    }
    code_.jumpIf(rax, equal, 0, otherwise());
    return true;
}
