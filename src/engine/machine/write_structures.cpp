// Structures of numbers and short values, in machine code.
//
// Such a structure is made of one that waits (objmgr/instances/spare_objects.cpp), and waits again when it ends. The code
// knows what its class has in the fields as long as no code is freed anywhere. It looks at everything before it changes
// anything, so all unusual cases are left to the functions of write_objects.cpp.

#include "engine/machine/writer.h"
#include "foundation/process/trace.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/local_instance.h"

using namespace machine;

namespace {

constexpr int32_t holders = OFFSET(OB_OBJECT, holders), marks = OFFSET(OB_OBJECT, mark),
                  fields = sizeof(OB_OBJECT_LOCAL);
static_assert(OFFSET(OB_OBJECT, isEnding) == marks + 1 && OFFSET(OB_OBJECT, dataWords) == marks + 2);

Memory global(const void* place) {
    return {machine::no_index, static_cast<int32_t>(nearAddress(place))};
}
Memory spare(const OB_RUNTIME_CLASS* type, size_t member) {
    const size_t list = OFFSET(InterpreterState, spares) + (type->spareList() - 1) * sizeof(SpareObjects);
    return {rbp, static_cast<int32_t>(list + member)};
}
Memory fieldOf(Register object, uint32_t word) {
    return {object, fields + static_cast<int32_t>(word * sizeof(uint64_t))};
}

// Whether its objects have nothing but a few numbers and short values, and what others share.
bool isSmall(const OB_RUNTIME_CLASS* type) {
    constexpr uint32_t most_fields = 8;
    return type->spareList() && type->fields && !type->fields->madeCount && type->fields->fieldCount <= most_fields;
}

}   // namespace

// That of a variable with a structure of its own; null for all others.
OB_RUNTIME_CLASS* Writer::classOf(uint32_t variable) const {
    const OB_DATA_NODE& declared = routine_.initial[variable];
    if (!declared.holdsObject() || !(declared.flags & cell_autoinstantiate) || declared.flags & cell_passing)
        return nullptr;
    const KnownClass* known = findKnownClass(session_, {routine_.group->id, declared.type});
    return known && known->type->has(class_is_data) && isSmall(known->type) ? known->type.get() : nullptr;
}

// That of the objects which the instruction creates, when they have no constructor.
OB_RUNTIME_CLASS* Writer::createdClass() const {
    if (operation_ != do_create) return nullptr;
    const auto& site = *nearPointer<const CallSite>(static_cast<uint32_t>(at_->c));
    const uint64_t found = site.isCurrent() ? readShared(site.found[0]) : 0;
    auto* type = nearPointer<OB_RUNTIME_CLASS>(static_cast<uint32_t>(found));
    return type && !CallSite::codeIn(found) && type->has(class_no_constructor) && isSmall(type) ? type : nullptr;
}

// Nobody watches, and the class is as it was.
void Writer::needQuiet(Label other) {
    code_.calculate(compare, global(&frames::codeGeneration), static_cast<int32_t>(generation_));
    code_.jumpIf(not_equal, other);
    code_.load(rdi, {rbp, OFFSET(InterpreterState, session)}, true);
    code_.load(rax, {rdi, OFFSET(obThis, tracing)});
    code_.calculate(bit_or, rax, {rdi, OFFSET(obThis, check_menus)});
    code_.calculate(bit_or, rax, global(&traceListeners));
    code_.jumpIf(not_equal, other);
}

// What the routine's variable has as its only place: a whole HolderSet, but for places that don't count.
void Writer::onlyPlace(uint32_t variable, Register to) {
    code_.address(to, cell(variable));
    code_.shift(shift_left, to, 32, true);
    code_.calculate(bit_or, to, 1, true);
}

void Writer::keepStructure(uint32_t variable, Register structure) {
    const OB_DATA_NODE& declared = routine_.initial[variable];
    code_.constant64(rax, static_cast<uint64_t>((declared.flags & ~cell_null) | declared.type << 16) << 32);
    if (structure != machine::no_index) code_.calculate(bit_or, rax, structure, true);
    code_.store(cell(variable), rax, true);
    changed(variable);
    held_ = -1;
}

// Goes on when the first object that waits in the list of the class is one of it, as the class is now.
void Writer::needSpareOf(const OB_RUNTIME_CLASS* type, Register first, Label other) {
    code_.calculate(compare, {first, OFFSET(OB_OBJECT, type)}, static_cast<int32_t>(nearAddress(type)));
    code_.jumpIf(not_equal, other);
    code_.calculate(compare, spare(type, offsetof(SpareObjects, generation)), static_cast<int32_t>(generation_));
    code_.jumpIf(not_equal, other);
}

// Leaves an object that has waited in rdx, with the values of a new one.
void Writer::takeSpare(const OB_RUNTIME_CLASS* type, Label other) {
    const FieldPattern& pattern = *type->fields;
    needQuiet(other);
    code_.load(rdx, spare(type, offsetof(SpareObjects, first)), true);
    code_.test(rdx, rdx, true);
    code_.jumpIf(equal, other);
    needSpareOf(type, rdx, other);
    code_.load(rax, {rdx, OFFSET(OB_OBJECT_LOCAL, nextToFollow)});
    code_.store(spare(type, offsetof(SpareObjects, first)), rax, true);
    code_.calculate(subtract, spare(type, offsetof(SpareObjects, count)), 1);
    code_.load(rax, {rdi, OFFSET(obThis, objects.sweeping)});
    code_.calculate(bit_or, rax, static_cast<int32_t>((pattern.wordCount - pattern.fieldCount) << 16));
    code_.store({rdx, marks}, rax);
    for (uint32_t i = 0; i < pattern.plainCount; ++i) {
        code_.constant64(rax, pattern.words[pattern.plain[i]]);
        code_.store(fieldOf(rdx, pattern.plain[i]), rax, true);
    }
    for (const FieldPattern::Own* own = pattern.own; own < pattern.own + pattern.ownCount; ++own)
        for (uint32_t word = own->place; word < own->place + uint32_t{own->words}; ++word) {
            if (pattern.words[word]) {
                code_.constant64(rax, pattern.words[word]);
                code_.store(fieldOf(rdx, word), rax, true);
            } else {
                code_.store(fieldOf(rdx, word), 0, true);
            }
        }
}

// A local variable begins.
void Writer::openStructure(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other) {
    takeSpare(type, other);
    onlyPlace(variable, rax);
    code_.store({rdx, holders}, rax, true);
    keepStructure(variable, rdx);
}

// An object, in its entry and in rax.
void Writer::createObject(const OB_RUNTIME_CLASS* type, Label other) {
    takeSpare(type, other);
    const uint32_t entry = at_->a - frames::cells_of_entry;
    code_.constant64(rax, static_cast<uint64_t>(pointer_flags | type->handle << 16) << 32);
    code_.calculate(bit_or, rax, rdx, true);
    code_.store(cell(entry), rax, true);
    code_.store(tagOf(entry), type->group->id);
    code_.move(rax, rdx);
}

// Goes on when the structure at rsi, which nobody has but the variable, could wait for the next one.
void Writer::needRestful(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other) {
    const FieldPattern& pattern = *type->fields;
    const Label isFirst = code_.label();
    code_.calculate(compare, {rsi, OFFSET(OB_OBJECT, type)}, static_cast<int32_t>(nearAddress(type)));
    code_.jumpIf(not_equal, other);
    onlyPlace(variable, rcx);
    code_.calculate(compare, rcx, {rsi, holders}, true);
    code_.jumpIf(not_equal, other);
    needQuiet(other);
    code_.load(rax, {rsi, OFFSET(OB_OBJECT_LOCAL, parent)});
    code_.calculate(bit_or, rax, {rsi, OFFSET(OB_OBJECT, nativeObject)}, true);
    code_.jumpIf(not_equal, other);
    for (const FieldPattern::Own* own = pattern.own; own < pattern.own + pattern.ownCount; ++own) {
        Memory head = fieldOf(rsi, own->field);
        code_.addressNear(rax, fieldOf(rsi, own->place));
        code_.calculate(compare, rax, head);
        code_.jumpIf(not_equal, other);
        head.offset += 4;
        code_.calculate(compare, head, static_cast<int32_t>(pattern.words[own->field] >> 32));
        code_.jumpIf(not_equal, other);
    }
    code_.load(rdi, spare(type, offsetof(SpareObjects, first)), true);
    code_.test(rdi, rdi, true);
    code_.jumpIf(equal, isFirst);
    needSpareOf(type, rdi, other);
    code_.calculate(compare, spare(type, offsetof(SpareObjects, count)), most_waiting);
    code_.jumpIf(not_below, other);
    code_.bind(isFirst);
}

// After that, with the one that waits already at rdi.
void Writer::restStructure(const OB_RUNTIME_CLASS* type) {
    const FieldPattern& pattern = *type->fields;
    code_.store({rsi, OFFSET(OB_OBJECT_LOCAL, nextToFollow)}, rdi);
    code_.store(spare(type, offsetof(SpareObjects, first)), rsi, true);
    code_.calculate(add, spare(type, offsetof(SpareObjects, count)), 1);
    code_.store(spare(type, offsetof(SpareObjects, generation)), static_cast<int32_t>(generation_));
    code_.store({rsi, holders}, 0);
    code_.store({rsi, marks}, static_cast<int32_t>(1 << 8 | (pattern.wordCount - pattern.fieldCount) << 16));
    code_.store({rsi, OFFSET(OB_OBJECT, seenAt)}, 0);
}

// A local variable ends. What is no such structure any more goes to `other`.
void Writer::endStructure(uint32_t variable, const OB_RUNTIME_CLASS* type, Label other) {
    code_.load(rsi, cell(variable));
    needRestful(variable, type, other);
    restStructure(type);
    keepStructure(variable, machine::no_index);
}

// A variable gets what a routine has returned, and its old structure waits.
void Writer::replaceStructure(const OB_RUNTIME_CLASS* type, Label other) {
    const Instruction& i = *at_;
    code_.load(rdx, cell(i.b));
    code_.load(rcx, headOf(i.b));
    code_.calculate(compare, rcx, first_class_handle << 16);
    code_.jumpIf(below, other);
    code_.calculate(bit_and, rcx, cell_null | cell_array | cell_style | cell_passing);
    code_.calculate(compare, rcx, styleFlags(ptr_style));
    code_.jumpIf(not_equal, other);
    code_.test(rdx, rdx);
    code_.jumpIf(equal, other);
    code_.calculate(compare, {rdx, OFFSET(OB_OBJECT, type)}, static_cast<int32_t>(nearAddress(type)));
    code_.jumpIf(not_equal, other);
    code_.calculate(compare, {rdx, holders}, 0);
    code_.jumpIf(not_equal, other);
    code_.load(rsi, cell(i.a));
    code_.test(rsi, rsi);
    code_.jumpIf(equal, other);
    needRestful(i.a, type, other);
    code_.store({rdx, holders}, rcx, true);
    keepStructure(i.a, rdx);
    restStructure(type);
}

// What a routine returns is its variable's own structure.
void Writer::giveStructure(const OB_RUNTIME_CLASS* type, Label other) {
    const Instruction& i = *at_;
    code_.load(rsi, cell(i.b));
    code_.test(rsi, rsi);
    code_.jumpIf(equal, other);
    code_.calculate(compare, {rsi, OFFSET(OB_OBJECT, type)}, static_cast<int32_t>(nearAddress(type)));
    code_.jumpIf(not_equal, other);
    onlyPlace(i.b, rcx);
    code_.calculate(compare, rcx, {rsi, holders}, true);
    code_.jumpIf(not_equal, other);
    code_.store({rsi, holders}, 0);
    code_.load(rax, cell(i.b), true);
    code_.store(cell(i.a), rax, true);
    code_.store(tagOf(i.a), i.c & 0xFFFF);
    keepStructure(i.b, machine::no_index);
}
