// Fields of objects, shared variables, and what arguments by reference stand for. An AccessSite that learns where its field
// lies only after the code was written is asked each time.

#include <algorithm>

#include "engine/machine/writer.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/local_instance.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr int32_t type_bits = static_cast<int32_t>(0xFFFF0000);
constexpr int32_t own_data = styleFlags(ptr_style);

}   // namespace

// ---- fields

void Writer::findField() {
    const Instruction& i = *at_;
    const HeldObject* held =
        std::find_if(std::begin(objects_), std::end(objects_), [&](const HeldObject& one) { return one.entry == i.b; });
    if (held != std::end(objects_)) {
        code_.move(rsi, held->place);
    } else {
        if (i.b == no_register) {
            code_.load(rsi, frame(offsetof(frames::Head, instance)));
        } else {
            needValue(i.b);
            code_.load(rsi, cell(i.b));
        }
        code_.jumpIf(rsi, equal, 0, otherwise());
    }
    if (const uint32_t index = siteOf(i).knownIndex(); index != AccessSite::unknown) {
        code_.jumpIf({rsi, OFFSET(OB_OBJECT, cellCount)}, not_above, static_cast<int32_t>(index), otherwise());
        code_.load(rdx, {rsi, OFFSET(OB_OBJECT, cells)});
        if (index) code_.calculate(add, rdx, static_cast<int32_t>(index * sizeof(OB_DATA_NODE)));
        return;
    }
    code_.constant(rcx, nearAddress(&siteOf(i)));
    code_.load(rcx, {rcx, OFFSET(AccessSite, index)});
    code_.jumpIf(rcx, not_below, {rsi, OFFSET(OB_OBJECT, cellCount)}, otherwise());
    code_.load(rdx, {rsi, OFFSET(OB_OBJECT, cells)});
    code_.address(rdx, {rdx, 0, rcx, 3});
}

// Whether the next instruction takes the object or the text in the entry `a`, and nothing else does.
bool Writer::isCellEnough() const {
    const uint32_t next = index_ + 1;
    if (next >= translation_.count || isTarget_[next]) return false;
    const Instruction& user = start_[next];
    const uint16_t operation = translation_.operations[next];
    if (familyOf(operation) == Family::field && writes(kindOf(operation).a)) return user.b == at_->a;
    if (familyOf(operation) == Family::comparison && comparisonOf(operation).type == Compared::Text &&
        isJump(operation))
        return user.a == at_->a || user.b == at_->a;
    switch (operation) {
    case do_assignObject: return !user.c && user.b == at_->a;
    case do_setFieldObject: return user.a == at_->a;
    case do_isValid: return user.b == at_->a;
    default: return false;
    }
}

// What an entry has besides the cell of a field.
void Writer::tagField(Register object) {
    code_.load(rcx, {object, OFFSET(OB_OBJECT, type)});
    code_.load(rcx, {rcx, OFFSET(OB_RUNTIME_CLASS, group)}, true);
    code_.loadShort(rcx, {rcx, OFFSET(OB_GROUP, id)});
    storeTag(at_->a, rcx);
}

// Leaves a cell to the loop that has no double or decimal of its own.
void Writer::findNumber(const Memory& cell, uint16_t type) {
    code_.load(rcx, {cell.base, cell.offset + 4});
    code_.calculate(bit_and, rcx, type_bits | cell_null | cell_style);
    code_.jumpIf(rcx, not_equal, own_data | type << 16, otherwise());
    code_.load(rcx, cell);
    code_.jumpIf(rcx, equal, 0, otherwise());
}

void Writer::takeNumber(const Memory& cell) {
    findNumber(cell);
    const Vector number = newVector();
    code_.load(number, {rcx});
    keepNumber(at_->a, number);
}
void Writer::takeDecimal(const Memory& cell) {
    findNumber(cell, type_decimal);
    copyDecimal(dataOf(at_->a), {rcx});
    changed(at_->a + 1u);
    changed(at_->a + 2u);
    keepNumberHead(at_->a, decimal_head);
}

// When the next instruction only wants the number in a cell, it gets that in eax. No register has the cell then.
bool Writer::passWord(const Memory& from, bool mayBeConstant) {
    if (!takesNext(at_->a, false)) return false;
    const Memory head = {from.base, from.offset + 4};
    code_.testByte(head, cell_null);
    code_.jumpIf(not_equal, otherwise());
    if (mayBeConstant) {
        code_.load(rcx, head);
        code_.calculate(bit_and, rcx, cell_style);
        code_.jumpIf(rcx, equal, styleFlags(const_style), otherwise());
    }
    code_.load(rax, from);
    passed_ = {at_->a, long_head};
    facts_[at_->a] = {.isValue = true};
    held_ = at_->a;
    return true;
}

// The cell itself, unless it stands for a constant.
void Writer::takeCell(const Memory& from) {
    code_.load(rax, from, true);
    held_ = -1;
    code_.load(rcx, {from.base, from.offset + 4});
    code_.calculate(bit_and, rcx, cell_style);
    code_.jumpIf(rcx, equal, styleFlags(const_style), otherwise());
    code_.store(cell(at_->a), rax, true);
    changed(at_->a);
    held_ = at_->a;
}
// The address of the cell, which is in rdx.
void Writer::takePlace() {
    code_.load(rax, {rdx, 4});
    code_.shift(shift_left, rax, 32, true);
    code_.calculate(bit_or, rax, rdx, true);
    code_.store(cell(at_->a), rax, true);
    changed(at_->a);
    held_ = -1;
}

// A null cell stays null, whatever is added.
void Writer::changeWord(const Memory& cell, uint32_t by, int32_t how) {
    code_.load(rax, cell);
    held_ = -1;
    calculateWord(how < 0 ? subtract : add, rax, by);
    if (how % 2 == 0) code_.widenShort(rax, rax, false);
    replaceWord(cell);
}
void Writer::addToWord(const Memory& cell, int32_t constant) {
    code_.load(rax, cell);
    code_.calculate(add, rax, constant);
    replaceWord(cell);
}
void Writer::replaceWord(const Memory& cell) {
    held_ = -1;
    code_.load(rcx, {cell.base, cell.offset + 4});
    code_.shift(shift_left, rcx, 32, true);
    code_.calculate(bit_or, rcx, rax, true);
    code_.store(cell, rcx, true);
}

// The bits of `mask` go to the cell, which is not null afterwards.
void Writer::storeWord(const Memory& cell, uint32_t mask) {
    if (mask != UINT32_MAX) code_.calculate(bit_and, rax, static_cast<int32_t>(mask));
    code_.load(rcx, {cell.base, cell.offset + 4});
    code_.calculate(bit_and, rcx, ~int32_t{cell_null});
    code_.shift(shift_left, rcx, 32, true);
    code_.calculate(bit_or, rcx, rax, true);
    code_.store(cell, rcx, true);
    if (mask != UINT32_MAX) held_ = -1;
}

void Writer::storeTag(uint32_t index, Register value) {
    code_.store(tagOf(index), value);
    changed(index + 3);
}

bool Writer::writeField() {
    const Instruction& i = *at_;
    const Memory place = {rdx, 0};
    switch (operation_) {
    case do_getField:
        findField();
        if (passWord(place, true)) return true;
        takeCell(place);
        if (!isCellEnough()) tagField(rsi);
        return true;
    case do_getFieldNumber:
        findField();
        takeNumber(place);
        return true;
    case do_getFieldDecimal:
        findField();
        takeDecimal(place);
        return true;
    case do_setFieldDecimal:
        needValue(i.a);
        findField();
        assignDecimal(i.a);
        return true;
    case do_changeFieldDecimal:
        needValue(i.a);
        findField();
        changeDecimal(i.a, i.d);
        return true;
    case do_setField:
        needValue(i.a);
        findField();
        load(i.a);
        storeWord(place, static_cast<uint32_t>(i.d));
        return true;
    case do_changeField:
        needValue(i.a);
        findField();
        changeWord(place, i.a, i.d);
        return true;
    case do_changeFieldK:
        findField();
        addToWord(place, i.d);
        return true;
    case do_setFieldNumber:
        needValue(i.a);
        findField();
        findNumber(place);
        code_.store({rcx}, numberOf(i.a));
        return true;
    case do_changeFieldNumber:
        needValue(i.a);
        findField();
        findNumber(place);
        changeNumberAt(rcx, i.a, i.d);
        return true;
    default: return false;
    }
}

// `how` is a Change. What is infinite or no number is left to the loop.
void Writer::changeNumberAt(Register address, uint32_t by, int32_t how) {
    code_.load(xmm0, {address});
    code_.calculate(how == by_adding        ? add_numbers
                    : how == by_subtracting ? subtract_numbers
                                            : multiply_numbers,
                    xmm0, dataOf(by));
    leaveUnlessFinite(xmm0);
    code_.store({address}, xmm0);
}

// ---- shared and global variables

bool Writer::writeVariable() {
    const Instruction& i = *at_;
    const Memory place = {rdx, 0};
    code_.constant(rdi, static_cast<uint32_t>(i.c));
    code_.constant(rcx, nearAddress(&codeGeneration));
    code_.load(rcx, {rcx});
    code_.jumpIf(rcx, not_equal, {rdi, OFFSET(VariableSite, generation)}, otherwise());
    code_.load(rdx, {rdi, OFFSET(VariableSite, found)}, true);
    code_.jumpIf(rdx, not_equal, rbp, otherwise());
    code_.shift(shift_right, rdx, 32, true);
    switch (operation_) {
    case do_getVariable:
        if (passWord(place, true)) return true;
        takeCell(place);
        break;
    case do_getVariableNumber: takeNumber(place); return true;
    case do_getVariableDecimal: takeDecimal(place); return true;
    case do_variablePlace: takePlace(); break;
    default: return false;
    }
    code_.load(rcx, {rdi, OFFSET(VariableSite, group)});
    if (operation_ == do_variablePlace) code_.calculate(bit_or, rcx, 1 << 16);
    storeTag(i.a, rcx);
    return true;
}

// ---- arguments by reference

void Writer::findReferred(uint32_t index, Register to) {
    const Label isField = code_.label(), found = code_.label();
    code_.load(to, cell(index));
    code_.jumpIf(to, equal, 0, otherwise());
    code_.calculate(compare, {to, OFFSET(OT_REFPAK, kind)}, reference_field);
    code_.jumpIf(equal, isField);
    code_.jumpIf(above, otherwise());
    code_.load(to, {to, OFFSET(OT_REFPAK, cell)});
    code_.jumpIf(to, equal, 0, otherwise());
    code_.jump(found);
    code_.bind(isField);
    code_.load(rcx, {to, OFFSET(OT_REFPAK, field)});
    code_.load(to, {to, OFFSET(OT_REFPAK, instance)});
    code_.jumpIf(to, equal, 0, otherwise());
    code_.jumpIf(rcx, not_below, {to, OFFSET(OB_OBJECT, cellCount)}, otherwise());
    code_.load(to, {to, OFFSET(OB_OBJECT, cells)});
    code_.address(to, {to, 0, rcx, 3});
    code_.bind(found);
}

// As the loop makes it.
void Writer::writeReference() {
    const Instruction& i = *at_;
    const bool isItem = operation_ == do_referItem;
    if (isItem) {
        const auto variable = static_cast<uint32_t>(i.d);
        const bool isReferred = routine_.initial[variable].isReference();
        if (isReferred) findReferred(variable, rsi);
        code_.load(rsi, isReferred ? Memory{rsi, 0} : cell(variable));
        code_.jumpIf(rsi, equal, 0, otherwise());
        code_.store(dataOf(i.b), rsi);
        changed(i.b + 1u);
        code_.load(rdx, headOf(i.b));
        code_.calculate(bit_and, rdx, static_cast<int32_t>(0xFFFF0000));
        if (routine_.initial[variable].isClassType()) {
            code_.loadShort(rcx, {rsi, OFFSET(ob_narray, type) + OFFSET(ob_group_class_id, group)});
            code_.calculate(bit_or, rdx, rcx);
        } else {
            code_.calculate(bit_or, rdx, no_group);
        }
        code_.shift(shift_left, rdx, 32, true);
    } else {
        code_.constant64(rdx, static_cast<uint64_t>(static_cast<uint32_t>(i.c)) << 32);
    }
    code_.load(rax, cell(i.b), true);
    if (isItem)
        code_.move(rsi, rax);
    else
        code_.address(rsi, cell(i.b));
    code_.shift(shift_right, rax, 32, true);
    code_.widenShort(rcx, rax, false);
    if (!isItem && static_cast<uint32_t>(i.c) >> 16 == type_any) {   // the type is that of the value
        const Label isObject = code_.label(), done = code_.label();
        code_.move(rdx, rax);
        code_.calculate(bit_and, rdx, static_cast<int32_t>(0xFFFF0000));
        code_.jumpIf(rdx, not_below, first_class_handle << 16, isObject);
        code_.calculate(bit_or, rdx, no_group);
        code_.jump(done);
        code_.bind(isObject);
        code_.calculate(bit_or, rdx, i.c & UINT16_MAX);
        code_.bind(done);
        code_.shift(shift_left, rdx, 32, true);
    }
    code_.store(dataOf(i.a), rdx, true);
    code_.calculate(bit_or, rcx, (isItem ? brief_item : 1) << 16);
    code_.store(dataOf(i.a + 1u), rcx);
    code_.store({rbx, dataOf(i.a + 1u).offset + 4}, rsi);
    code_.calculate(bit_and, rax, ~cell_passing);
    code_.calculate(bit_or, rax, cell_by_reference);
    code_.shift(shift_left, rax, 32, true);
    code_.address(rcx, dataOf(i.a));
    code_.calculate(bit_or, rax, rcx, true);
    code_.store(cell(i.a), rax, true);
    held_ = -1;
    for (uint32_t part = 0; part < frames::cells_of_argument; ++part) changed(i.a + part);
}

bool Writer::writeArgument() {
    const Instruction& i = *at_;
    if (operation_ == do_itemPacket) return false;
    if (operation_ == do_refer || operation_ == do_referItem) {
        writeReference();
        return true;
    }
    if (operation_ == do_argumentPlace) {
        code_.load(rsi, cell(i.b));
        code_.jumpIf(rsi, equal, 0, otherwise());
        code_.jumpIf({rsi, OFFSET(OT_REFPAK, kind)}, not_equal, reference_cell, otherwise());
        code_.load(rdx, {rsi, OFFSET(OT_REFPAK, cell)});
        code_.jumpIf(rdx, equal, 0, otherwise());
        code_.load(rcx, {rdx, 4});
        code_.calculate(bit_and, rcx, static_cast<int32_t>(0xFFFFu << 16 | cell_array));
        code_.jumpIf(rcx, not_equal, static_cast<int32_t>(static_cast<uint32_t>(i.c) << 16), otherwise());
        takePlace();
        code_.loadShort(rcx, {rsi, OFFSET(OT_REFPAK, group)});
        code_.calculate(bit_or, rcx, place_bit);
        storeTag(i.a, rcx);
        return true;
    }
    findReferred(i.b, rdx);
    if (operation_ == do_argumentNumber) {
        takeNumber({rdx});
        return true;
    }
    if (operation_ == do_argumentDecimal) {
        takeDecimal({rdx});
        return true;
    }
    if (passWord({rdx}, true)) return true;
    code_.load(rax, {rdx}, true);
    code_.store(cell(i.a), rax, true);
    changed(i.a);
    held_ = i.a;
    code_.load(rcx, cell(i.b));
    code_.loadShort(rcx, {rcx, OFFSET(OT_REFPAK, group)});
    storeTag(i.a, rcx);
    return true;
}

// ---- through the address that `itemPlace` has left in an entry, which may be that of a variable

bool Writer::writeThrough() {
    const Instruction& i = *at_;
    const Memory place = {rdx, 0};
    const bool hasConstant = operation_ == do_setThroughK || operation_ == do_changeThroughK;
    if (!hasConstant) needValue(i.b);
    code_.load(rdx, cell(i.a));
    switch (operation_) {
    case do_setThrough:
        load(i.b);
        storeWord(place, static_cast<uint32_t>(i.c));
        break;
    case do_setThroughK:
        code_.constant(rax, static_cast<uint32_t>(i.c));
        storeWord(place, UINT32_MAX);
        break;
    case do_changeThrough: changeWord(place, i.b, i.c); break;
    case do_changeThroughK: addToWord(place, i.c); break;
    case do_setThroughNumber:
        findNumber(place);
        code_.store({rcx}, numberOf(i.b));
        break;
    case do_changeThroughNumber:
        findNumber(place);
        changeNumberAt(rcx, i.b, i.c);
        break;
    case do_setThroughDecimal: assignDecimal(i.b); break;
    case do_changeThroughDecimal: changeDecimal(i.b, i.c); break;
    default: return false;
    }
    held_ = -1;
    return true;
}
