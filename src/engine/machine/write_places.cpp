// Fields of objects and items of arrays. An AccessSite may learn where its field lies only after the code was written, so
// it is asked each time.

#include "engine/machine/writer.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/local_instance.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr int32_t type_bits = static_cast<int32_t>(0xFFFF0000);
constexpr int32_t own_data = styleFlags(ptr_style);

const AccessSite& siteOf(const Instruction& instruction) {
    return *nearPointer<const AccessSite>(static_cast<uint32_t>(instruction.c));
}

}   // namespace

// ---- fields

void Writer::findField() {
    const Instruction& i = *at_;
    if (i.b == no_register) {
        code_.load(rsi, frame(offsetof(frames::Head, instance)));
    } else {
        needValue(i.b);
        code_.load(rsi, cell(i.b));
    }
    code_.test(rsi, rsi);
    code_.jumpIf(equal, otherwise());
    code_.constant(rcx, nearAddress(&siteOf(i)));
    code_.load(rcx, {rcx, OFFSET(AccessSite, index)});
    code_.calculate(compare, rcx, {rsi, OFFSET(OB_OBJECT, cellCount)});
    code_.jumpIf(not_below, otherwise());
    code_.load(rdx, {rsi, OFFSET(OB_OBJECT, cells)});
    code_.address(rdx, {rdx, 0, rcx, 3});
}

// Leaves a cell to the loop that has no double or decimal of its own.
void Writer::findNumber(const Memory& cell, uint16_t type) {
    code_.load(rcx, {cell.base, cell.offset + 4});
    code_.calculate(bit_and, rcx, type_bits | cell_null | cell_style);
    code_.calculate(compare, rcx, own_data | type << 16);
    code_.jumpIf(not_equal, otherwise());
    code_.load(rcx, cell);
    code_.test(rcx, rcx);
    code_.jumpIf(equal, otherwise());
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

// The cell itself, unless it stands for a constant.
void Writer::takeCell(const Memory& from) {
    code_.load(rax, from, true);
    held_ = -1;
    code_.load(rcx, {from.base, from.offset + 4});
    code_.calculate(bit_and, rcx, cell_style);
    code_.calculate(compare, rcx, styleFlags(const_style));
    code_.jumpIf(equal, otherwise());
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
    code_.calculate(how < 0 ? subtract : add, rax, Writer::cell(by));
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
        takeCell(place);
        code_.load(rcx, {rsi, OFFSET(OB_OBJECT, type)});
        code_.load(rcx, {rcx, OFFSET(OB_RUNTIME_CLASS, group)}, true);
        code_.loadShort(rcx, {rcx, OFFSET(OB_GROUP, id)});
        storeTag(i.a, rcx);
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

// How: 0 adds the register, 1 subtracts it, 2 multiplies by it. What is infinite or no number is left to the loop.
void Writer::changeNumberAt(Register address, uint32_t by, int32_t how) {
    code_.load(xmm0, {address});
    code_.calculate(how == 0 ? add_numbers : how == 1 ? subtract_numbers : multiply_numbers, xmm0, dataOf(by));
    leaveUnlessFinite(xmm0);
    code_.store({address}, xmm0);
}

// ---- shared and global variables

bool Writer::writeVariable() {
    const Instruction& i = *at_;
    const Memory place = {rdx, 0};
    code_.constant(rdi, static_cast<uint32_t>(i.c));
    code_.constant(rcx, nearAddress(&frames::codeGeneration));
    code_.load(rcx, {rcx});
    code_.calculate(compare, rcx, {rdi, OFFSET(VariableSite, generation)});
    code_.jumpIf(not_equal, otherwise());
    code_.load(rdx, {rdi, OFFSET(VariableSite, found)}, true);
    code_.calculate(compare, rdx, rbp);
    code_.jumpIf(not_equal, otherwise());
    code_.shift(shift_right, rdx, 32, true);
    switch (operation_) {
    case do_getVariable: takeCell(place); break;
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

bool Writer::writeArgument() {
    const Instruction& i = *at_;
    code_.load(rsi, cell(i.b));
    code_.test(rsi, rsi);
    code_.jumpIf(equal, otherwise());
    code_.calculate(compare, {rsi, OFFSET(OT_REFPAK, kind)}, reference_cell);
    code_.jumpIf(not_equal, otherwise());
    code_.load(rdx, {rsi, OFFSET(OT_REFPAK, cell)});
    code_.test(rdx, rdx);
    code_.jumpIf(equal, otherwise());
    if (operation_ == do_argumentNumber) {
        takeNumber({rdx});
        return true;
    }
    if (operation_ == do_argumentDecimal) {
        takeDecimal({rdx});
        return true;
    }
    code_.load(rax, {rdx}, true);
    code_.store(cell(i.a), rax, true);
    changed(i.a);
    held_ = i.a;
    code_.loadShort(rcx, {rsi, OFFSET(OT_REFPAK, group)});
    storeTag(i.a, rcx);
    return true;
}

// ---- items

// One of several subscripts: the loop tells when it is out of its bounds.
bool Writer::writeDimension() {
    const Instruction& i = *at_;
    const auto& of = *nearPointer<const Dimension>(static_cast<uint32_t>(i.c));
    if (of.upper < of.lower) return false;
    needValue(i.b);
    if (i.d >= 0) needValue(static_cast<uint32_t>(i.d));
    load(i.b);
    held_ = -1;
    code_.calculate(subtract, rax, of.lower);
    code_.calculate(compare, rax, of.upper - of.lower);
    code_.jumpIf(above, otherwise());
    if (of.stride != 1) code_.multiply(rax, rax, static_cast<int32_t>(of.stride));
    if (i.d >= 0) {
        code_.load(rcx, cell(static_cast<uint32_t>(i.d)));
        code_.calculate(compare, rcx, -1);   // there is no such item
        code_.jumpIf(equal, otherwise());
        code_.calculate(add, rax, rcx);
    }
    if (of.first) code_.calculate(add, rax, static_cast<int32_t>(of.first));
    keep(i.a, headWord(long_flags, type_unsignedlong));
    return true;
}

void Writer::findItem(bool grows) {
    const Instruction& i = *at_;
    const auto subscript = static_cast<uint32_t>(i.d);
    needValue(i.b);
    needValue(subscript);
    code_.load(rsi, cell(i.b));
    code_.test(rsi, rsi);
    code_.jumpIf(equal, otherwise());
    code_.load(rcx, cell(subscript));
    code_.calculate(subtract, rcx, 1);
    code_.load(rdx, {rsi, OFFSET(ob_narray, items)});
    const Label growing = code_.label(), found = code_.label();
    code_.compareShort({rsi, OFFSET(ob_narray, kind)}, array_bounded);
    code_.jumpIf(not_equal, growing);
    code_.calculate(compare, rcx, {rsi, OFFSET(ob_narray, count)});
    code_.jumpIf(not_below, otherwise());
    code_.address(rdx, {rdx, 0, rcx, 3});
    code_.jump(found);

    // The block in which it lies is told by the highest bit of its place (ob_dynarray::at).
    code_.bind(growing);
    const Label appended = grows ? code_.label() : otherwise();
    code_.calculate(compare, rcx, {rdx, OFFSET(ob_dynarray, used)});
    code_.jumpIf(not_below, appended);
    code_.loadShort(rsi, {rdx, OFFSET(ob_dynarray, blockSize)});
    code_.calculate(add, rcx, rsi, true);
    code_.highestBit(rsi, rcx);
    code_.flipBit(rcx, rsi);
    code_.loadByte(r8, {rdx, OFFSET(ob_dynarray, shift)});
    code_.calculate(subtract, rsi, r8);
    code_.load(rdx, {rdx, OFFSET(ob_dynarray, blocks)}, true);
    code_.load(rdx, {rdx, 0, rsi, 3}, true);
    code_.address(rdx, {rdx, 0, rcx, 3});
    if (grows) {
        code_.jump(found);
        // One more, when its block has room for it: it begins as all others.
        code_.bind(appended);
        code_.jumpIf(not_equal, otherwise());
        code_.compareByte({rdx, OFFSET(ob_dynarray, beginsPlain)}, 0);
        code_.jumpIf(equal, otherwise());
        code_.loadShort(rsi, {rdx, OFFSET(ob_dynarray, blockSize)});
        code_.calculate(add, rsi, rcx, true);
        code_.highestBit(r8, rsi);
        code_.flipBit(rsi, r8);
        code_.loadByte(r9, {rdx, OFFSET(ob_dynarray, shift)});
        code_.calculate(subtract, r8, r9);
        code_.calculate(compare, r8, {rdx, OFFSET(ob_dynarray, blockCount)});
        code_.jumpIf(not_below, otherwise());
        code_.calculate(add, rcx, 1);
        code_.store({rdx, OFFSET(ob_dynarray, used)}, rcx);
        code_.load(rcx, {rdx, OFFSET(ob_dynarray, plainItem)}, true);
        code_.load(rdx, {rdx, OFFSET(ob_dynarray, blocks)}, true);
        code_.load(rdx, {rdx, 0, r8, 3}, true);
        code_.address(rdx, {rdx, 0, rsi, 3});
        code_.store({rdx}, rcx, true);
    }
    code_.bind(found);
}

// Of an array that grows.
bool Writer::writeUpperBound() {
    const Instruction& i = *at_;
    needValue(i.b);
    code_.testByte({headOf(i.b).base, headOf(i.b).offset + 1}, cell_array >> 8);
    code_.jumpIf(equal, otherwise());
    code_.load(rsi, cell(i.b));
    code_.test(rsi, rsi);
    code_.jumpIf(equal, otherwise());
    code_.compareShort({rsi, OFFSET(ob_narray, kind)}, array_bounded);
    code_.jumpIf(equal, otherwise());
    code_.load(rsi, {rsi, OFFSET(ob_narray, items)});
    code_.load(rax, {rsi, OFFSET(ob_dynarray, used)});
    keep(i.a, long_head);
    return true;
}

bool Writer::writeItem() {
    if (operation_ == do_upperBound) return writeUpperBound();
    const Instruction& i = *at_;
    const AccessSite& site = siteOf(i);
    const Memory place = {rdx, 0};
    const bool tagsEntry = site.tag == AccessSite::tag_of_entry;
    switch (operation_) {
    case do_getItem:
        findItem(false);
        code_.load(rax, place, true);
        code_.store(cell(i.a), rax, true);
        changed(i.a);
        held_ = i.a;
        if (!tagsEntry) tag(i.a, static_cast<int32_t>(site.tag));
        return true;
    case do_getItemNumber:
        findItem(false);
        takeNumber(place);
        return true;
    case do_getItemDecimal:
        findItem(false);
        takeDecimal(place);
        return true;
    case do_itemPlace:
        findItem(true);
        takePlace();
        if (tagsEntry) {
            code_.load(rax, tagOf(i.a));
            code_.calculate(bit_or, rax, 1 << 16);
            storeTag(i.a, rax);
        } else {
            tag(i.a, static_cast<int32_t>(site.tag | 1u << 16));
        }
        return true;
    case do_setItem:
        needValue(i.a);
        findItem(true);
        load(i.a);
        storeWord(place, site.head);
        return true;
    case do_setItemK:
        findItem(true);
        held_ = -1;
        code_.constant(rax, site.value);
        storeWord(place, UINT32_MAX);
        return true;
    default: return false;
    }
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
    forgetAll();
    return true;
}
