// Items of arrays.
//
// Before an item can be found, its array has to be: a variable's, or the one that an argument by reference stands for. Those
// that are used most stay in registers of the processor (homes.cpp).

#include "engine/machine/writer.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/instances/local_instance.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

bool getsField(Operation operation) {
    return familyOf(operation) == Family::field && writes(kindOf(operation).a);
}

bool isItemOf(uint32_t operation, const Instruction& access, uint32_t array) {
    switch (operation) {
    case do_getItem:
    case do_getItemNumber:
    case do_getItemDecimal:
    case do_itemPlace: return access.b == array && access.a == array;
    case do_setItem: return access.b == array && access.a != array;
    case do_setItemK: return access.b == array;
    default: return false;
    }
}

// The address of a new item after the last one. 0 when the loop has to make it.
uint32_t growByOne(ob_dynarray* items, uint32_t subscript) {
    if (!items->session) return 0;
    return nearAddress(extendArray(items->session, *static_cast<ob_narray*>(items->initData), subscript - 1));
}

}   // namespace

// ---- arrays

// Whether the accessed array is declared as one that grows.
bool Writer::growsAt(const Instruction& access) {
    const uint16_t* subscript = siteOf(access).subscript;
    return subscript && *subscript == SM_CALC_UNBOUNDED_ARRAY_BOUND;
}

// Leaves the array of a variable in a register: what holds the items of one that grows, else the array itself.
void Writer::findArray(uint32_t index, bool grows, Register to) {
    Memory variable = cell(index);
    if (index < routine_.variableCells && routine_.initial[index].isReference()) {
        findReferred(index, to);
        variable = {to, 0};
    }
    code_.testByte({variable.base, variable.offset + 4}, cell_null);
    code_.jumpIf(not_equal, otherwise());
    if (index >= routine_.variableCells || !routine_.initial[index].isArray()) {   // an any value may hold none
        code_.testByte({variable.base, variable.offset + 5}, cell_array >> 8);
        code_.jumpIf(equal, otherwise());
    }
    code_.load(to, variable);
    code_.jumpIf(to, equal, 0, otherwise());
    code_.compareShort({to, OFFSET(ob_narray, kind)}, grows ? array_unbounded : array_bounded);
    code_.jumpIf(not_equal, otherwise());
    if (grows) code_.load(to, {to, OFFSET(ob_narray, items)});
}

// The same for the present instruction. In its home, or in rsi.
Register Writer::findArray(bool grows) {
    if (field_) return findFieldArray(grows);
    for (const Home& home : homes_) {
        if (home.index != at_->b || home.isWord || home.grows != grows) continue;
        if (!(open_ & bitOf(home))) findArray(home.index, grows, home.place);
        openHome(home);
        return home.place;
    }
    findArray(at_->b, grows, rsi);
    return rsi;
}

// ---- arrays in fields
//
// Code such as `Keys[i + 1]` asks for the array before it works out the subscript. Where nothing but that comes between, the
// array is only looked for with the item, and needs no entry. When anything is unusual, the loop begins again with the field.

bool Writer::defersField() {
    if (operation_ != do_getField || field_) return false;
    const uint32_t array = at_->a, object = at_->b;
    for (uint32_t next = index_ + 1; next < translation_.count && !isTarget_[next]; ++next) {
        const Instruction& i = start_[next];
        const uint32_t operation = translation_.operations[next];
        const auto c = static_cast<uint32_t>(i.c), d = static_cast<uint32_t>(i.d);
        if (isItemOf(operation, i, array) && d != array) {
            field_ = at_;
            changed(array);
            return true;
        }
        const bool isPlain = operation == do_moveWord || operation == do_convertWord || operation == do_intToLong ||
                             familyOf(operation) == Family::whole || familyOf(operation) == Family::division;
        if (!isPlain || i.a < routine_.variableCells || i.a == array || i.a == object || i.b == array || c == array)
            return false;
    }
    return false;
}

// For the present instruction; leaves it in rsi.
Register Writer::findFieldArray(bool grows) {
    const Instruction* access = std::exchange(at_, field_);
    findField();
    at_ = access;
    const bool isNumber = operation_ == do_getItemNumber || operation_ == do_getItemDecimal;
    const bool isStore = operation_ == do_setItem || operation_ == do_setItemK;
    if (!isNumber && !isStore && !(operation_ == do_getItem && takesNext(at_->a, false))) tagField(rsi);
    code_.load(rcx, {rdx, 4});
    code_.calculate(bit_and, rcx, cell_array | cell_null | cell_style);
    code_.jumpIf(rcx, not_equal, cell_array | styleFlags(ptr_style), otherwise());
    code_.load(rsi, {rdx});
    code_.jumpIf(rsi, equal, 0, otherwise());
    code_.compareShort({rsi, OFFSET(ob_narray, kind)}, grows ? array_unbounded : array_bounded);
    code_.jumpIf(not_equal, otherwise());
    if (grows) code_.load(rsi, {rsi, OFFSET(ob_narray, items)});
    return rsi;
}

// ---- items

// Leaves the address of its cell in rdx. With `extends`, the array may get one more.
void Writer::findItem(bool extends) {
    const auto subscript = static_cast<uint32_t>(at_->d);
    needValue(subscript);
    const Register array = findArray(growsAt(*at_));
    load(subscript);
    code_.addressNear(rcx, {rax, -1});
    if (!growsAt(*at_)) {
        code_.jumpIf(rcx, not_below, {array, OFFSET(ob_narray, count)}, otherwise());
        code_.load(rdx, {array, OFFSET(ob_narray, items)});
        code_.address(rdx, {rdx, 0, rcx, 3});
        return;
    }
    const Memory used = {array, OFFSET(ob_dynarray, used)};
    // Its block is told by the highest bit of the subscript (ob_dynarray::at).
    auto findCell = [&] {
        code_.highestBit(rdx, rax);
        code_.load(rdx, {array, OFFSET(ob_dynarray, origins), rdx, 2});
        code_.addressNear(rdx, {rdx, 0, rax, 3});
    };
    code_.calculate(compare, rcx, used);
    if (extends) {
        const Label isThere = code_.label();
        Growth growth{code_.label(), code_.label(), otherwise(), array, heldNumbers()};
        code_.jumpIf(below, isThere);
        // The next one, when its block is there already. It begins as all others.
        code_.jumpIf(not_equal, otherwise());
        code_.compareByte({array, OFFSET(ob_dynarray, beginsPlain)}, 0);
        code_.jumpIf(equal, growth.label);
        code_.jumpIf(rcx, not_below, {array, OFFSET(ob_dynarray, room)}, growth.label);
        code_.store(used, rax);
        findCell();
        code_.load(rcx, {array, OFFSET(ob_dynarray, plainItem)}, true);
        code_.store({rdx}, rcx, true);
        code_.bind(isThere);
        findCell();
        code_.bind(growth.back);
        growths_.push_back(std::move(growth));
        return;
    } else {
        code_.jumpIf(not_below, otherwise());
    }
    findCell();
}

// With the subscript in eax. All registers stay as they are but those that `findItem` changes.
void Writer::writeGrowths() {
    for (const Growth& growth : growths_) {
        code_.bind(growth.label);
        code_.push(rax);
        code_.move(rdi, growth.array);
        code_.move(rsi, rax);
        callKeeping(nearAddress(growByOne), growth.numbers);
        code_.move(rdx, rax);
        code_.pop(rax);
        code_.jumpIf(rdx, equal, 0, growth.other);
        code_.jump(growth.back);
    }
}

// One of several subscripts, from 0: the loop tells when it is out of its bounds.
void Writer::subscript(uint32_t index, const Dimension& of, Register to) {
    if (to == rax)
        load(index), held_ = -1;
    else
        loadWord(to, index);
    if (of.lower) code_.calculate(subtract, to, of.lower);
    code_.jumpIf(to, above, of.upper - of.lower, otherwise());
    if (of.stride != 1) code_.multiply(to, to, static_cast<int32_t>(of.stride));
}

bool Writer::writeDimensions() {
    const Instruction& i = *at_;
    const auto& of = i.record<const TwoDimensions>();
    const auto other = static_cast<uint32_t>(i.d);
    if (of.one.upper < of.one.lower || of.other.upper < of.other.lower) return false;
    needValue(i.b);
    needValue(other);
    subscript(i.b, of.one, rax);
    subscript(other, of.other, rcx);
    code_.addressNear(rax, {rax, static_cast<int32_t>(of.other.first), rcx});
    keep(i.a, headWord(long_flags, type_unsignedlong));
    return true;
}

bool Writer::writeDimension() {
    const Instruction& i = *at_;
    const auto& of = i.record<const Dimension>();
    if (of.upper < of.lower) return false;
    needValue(i.b);
    if (i.d >= 0) needValue(static_cast<uint32_t>(i.d));
    subscript(i.b, of, rax);
    if (i.d >= 0) {
        loadWord(rcx, static_cast<uint32_t>(i.d));
        code_.jumpIf(rcx, equal, -1, otherwise());   // there is no such item
        code_.calculate(add, rax, rcx);
    }
    if (of.first) code_.calculate(add, rax, static_cast<int32_t>(of.first));
    keep(i.a, headWord(long_flags, type_unsignedlong));
    return true;
}

// Of an array that grows.
bool Writer::writeUpperBound() {
    const Instruction& i = *at_;
    if (!i.c) {
        code_.testByte({headOf(i.b).base, headOf(i.b).offset + 1}, cell_array >> 8);
        code_.jumpIf(equal, otherwise());
    }
    const Register array = findArray(true);
    code_.load(rax, {array, OFFSET(ob_dynarray, used)});
    keep(i.a, long_head);
    return true;
}

// What an entry has besides the cell of an item, or of its place.
void Writer::tagItem(uint32_t flag) {
    const uint32_t tag = siteOf(*at_).tag;
    if (tag != AccessSite::tag_of_entry && tag != AccessSite::tag_of_reference)
        return Writer::tag(at_->a, static_cast<int32_t>(tag | flag));
    if (tag == AccessSite::tag_of_entry && !flag) return;
    if (tag == AccessSite::tag_of_entry) {
        code_.load(rcx, tagOf(at_->a));
    } else {
        code_.load(rcx, cell(at_->b));
        code_.loadShort(rcx, {rcx, OFFSET(OT_REFPAK, group)});
    }
    if (flag) code_.calculate(bit_or, rcx, static_cast<int32_t>(flag));
    storeTag(at_->a, rcx);
}

bool Writer::writeItem() {
    if (operation_ == do_upperBound) return writeUpperBound();
    const Instruction& i = *at_;
    const AccessSite& site = siteOf(i);
    const Memory place = {rdx, 0};
    switch (operation_) {
    case do_getItem:
        if (writeFieldOfItem()) return true;
        findItem(false);
        if (passWord(place, false)) return true;
        code_.load(rax, place, true);
        code_.store(cell(i.a), rax, true);
        changed(i.a);
        held_ = i.a;
        tagItem(0);
        if (HeldObject* held = heldObject(i.b, static_cast<uint32_t>(i.d))) held->entry = i.a;
        return true;
    case do_getItemAny:
        findItem(false);
        code_.load(rax, place, true);
        code_.store(cell(i.a), rax, true);
        changed(i.a);
        held_ = -1;
        tagItem(0);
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
        tagItem(1 << 16);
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

// ---- fields of items
//
// Code such as `all[i].X += all[i].Speed` asks for the same object again and again. The last two of them stay in registers
// of the processor until the array or the subscript may have changed.

void Writer::forgetObjects() {
    for (HeldObject& held : objects_) held.array = held.entry = HeldObject::none;
}

// Before an instruction that may write to the register `a`.
void Writer::forgetChangedObjects() {
    const bool onlyReads = !writes(kindOf(operation_).a);
    for (HeldObject& held : objects_) {
        if (held.entry == at_->a) held.entry = HeldObject::none;
        if (held.subscript == at_->a && !onlyReads) held.array = held.entry = HeldObject::none;
    }
}

Writer::HeldObject* Writer::heldObject(uint32_t array, uint32_t subscript) {
    for (HeldObject& held : objects_)
        if (held.array == array && held.subscript == subscript) return &held;
    return nullptr;
}

// An item and one of its fields at once, when that is all that the object is needed for. Also the next instruction is done
// then; the loop does both when anything is unusual.
bool Writer::writeFieldOfItem() {
    const Instruction &i = *at_, &field = at_[1];
    const uint32_t next = index_ + 1;
    if (next >= translation_.count || isTarget_[next] || i.b >= routine_.variableCells) return false;
    const auto operation = static_cast<Operation>(translation_.operations[next]);
    if (!getsField(operation) || field.b != i.a || field.a != i.a || siteOf(field).knownIndex() == AccessSite::unknown)
        return false;

    const auto subscript = static_cast<uint32_t>(i.d);
    HeldObject* held = heldObject(i.b, subscript);
    if (!held) {
        findItem(false);
        held = &objects_[nextObject_++ % std::size(objects_)];
        held->array = HeldObject::none;
        code_.testByte({rdx, 4}, cell_null);
        code_.jumpIf(not_equal, otherwise());
        code_.load(held->place, {rdx});
        code_.jumpIf(held->place, equal, 0, otherwise());
        *held = {held->place, i.b, subscript, HeldObject::none};
    }
    const uint32_t index = siteOf(field).knownIndex();
    code_.jumpIf({held->place, OFFSET(OB_OBJECT, cellCount)}, not_above, static_cast<int32_t>(index), otherwise());
    code_.load(rdx, {held->place, OFFSET(OB_OBJECT, cells)});
    const Memory place = {rdx, static_cast<int32_t>(index * sizeof(OB_DATA_NODE))};
    if (operation == do_getFieldNumber) {
        takeNumber(place);
    } else if (operation == do_getFieldDecimal) {
        takeDecimal(place);
    } else if (isDone_ = true; !passWord(place, true)) {
        takeCell(place);
        tagField(held->place);
    }
    isDone_ = true;
    return true;
}
