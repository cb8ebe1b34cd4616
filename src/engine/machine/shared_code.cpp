// Machine code that all routines call.

#include "engine/machine/code_memory.h"
#include "engine/machine/writer.h"
#include "objmgr/instances/local_instance.h"

using namespace machine;

namespace {

constexpr int32_t place_count = OFFSET(OB_OBJECT, holders) + HolderSet::offset_of_count;
constexpr int32_t first_place = OFFSET(OB_OBJECT, holders) + HolderSet::offset_of_places;

// A function of C++, with its arguments in place. It ends the code.
void finishBy(Assembler& code, uint32_t function) {
    code.move(r15, rsp, true);
    code.calculate(bit_and, rsp, -16, true);
    code.constant(rax, function);
    code.call(rax);
    code.move(rsp, r15, true);
    code.leave();
}

// Takes the place at rdi from the few of the object at rdx, which has rcx others. Changes rax and rsi.
void takeOut(Assembler& code, Label isMissing) {
    const Label isLast = code.label(), next = code.label();
    code.move(rsi, rcx);
    code.jumpIf(rdi, equal, {rdx, first_place, rcx, 2}, isLast);
    code.bind(next);
    code.calculate(subtract, rsi, 1);
    code.jumpIf(below, isMissing);
    code.jumpIf(rdi, not_equal, {rdx, first_place, rsi, 2}, next);
    code.load(rax, {rdx, first_place, rcx, 2});
    code.store({rdx, first_place, rsi, 2}, rax);
    code.bind(isLast);
    code.store({rdx, place_count}, rcx);
}

// How many places the object at rdx has without one, in ecx.
void countWithout(Assembler& code, Label nobody, Label many) {
    code.jumpIf(rdx, equal, 0, nobody);
    code.load(rcx, {rdx, place_count});
    code.calculate(subtract, rcx, 1);
    code.jumpIf(rcx, not_below, HolderSet::few, many);
}

// The old object loses the place, which most often is its last one.
void removePlace(Assembler& code, Label many) {
    const Label nobody = code.label();
    countWithout(code, nobody, many);
    takeOut(code, nobody);
    code.jumpIf(rcx, not_equal, 0, nobody);
    code.move(rax, rdx);
    code.leave();
    code.bind(nobody);
    code.calculate(exclusive_or, rax, rax);
    code.leave();
}

uint32_t removeAmongMany(OB_DATA_NODE& place, ob_obinst* old) {
    HolderSet& holders = baseOf(old)->holders;
    holders.remove(&place.instance);
    return holders.count() ? 0 : nearAddress(old);
}

// Neither the place nor the value is null, and the place was the last that its old object got.
void exchangeUsual(Assembler& code, Label hasNull, Label many, Label other) {
    const Label nobody = code.label(), isOther = code.label();
    code.load(rcx, {rdi, 4});
    code.calculate(bit_or, rcx, {rsi, 4});
    code.calculate(bit_and, rcx, cell_null);
    code.jumpIf(not_equal, hasNull);
    code.load(rax, Memory{rsi});
    code.load(rdx, Memory{rdi});
    code.jumpIf(rax, equal, 0, other);
    code.jumpIf(rax, equal, rdx, other);
    code.load(rcx, {rax, place_count});
    code.jumpIf(rcx, not_below, HolderSet::few, other);
    code.store({rax, first_place, rcx, 2}, rdi);
    code.calculate(add, {rax, place_count}, 1);
    code.store(Memory{rdi}, rax);
    countWithout(code, nobody, many);
    code.jumpIf(rdi, not_equal, {rdx, first_place, rcx, 2}, isOther);
    code.store({rdx, place_count}, rcx);
    code.jumpIf(rcx, not_equal, 0, nobody);
    code.move(rax, rdx);
    code.leave();
    code.bind(isOther);
    removePlace(code, many);
    code.bind(nobody);
    code.calculate(exclusive_or, rax, rax);
    code.leave();
}

}   // namespace

uint32_t machine::leaveCode() {
    static const uint32_t address = [] {
        Assembler code;
        const Label none = code.label();
        code.load(rdx, Memory{rdi});
        code.load(rcx, {rdx, place_count});
        code.calculate(subtract, rcx, 1);
        code.jumpIf(not_greater, none);
        code.jumpIf(rcx, not_below, HolderSet::few, none);
        takeOut(code, none);
        code.store(Memory{rdi}, 0);
        code.constant(rax, 1);
        code.leave();
        code.bind(none);
        code.calculate(exclusive_or, rax, rax);
        code.leave();
        return keepCode(code.finish());
    }();
    return address;
}

namespace {

// What a variable has is dropped: it may lie beside it, but nowhere else. Changes rdx.
void needNothingElsewhere(Assembler& code, Label other) {
    const Label isFree = code.label();
    code.load(rdx, {rdi, 4});
    code.calculate(bit_and, rdx, cell_style | cell_null);
    for (const OB_STORAGE_STYLE style : {long_style, short_style}) {
        code.jumpIf(rdx, equal, styleFlags(style), isFree);
    }
    code.address(rdx, {rdi, sizeof(OB_DATA_NODE)});
    code.jumpIf(rdx, equal, Memory{rdi}, isFree);
    code.testByte({rdi, 4}, cell_null);
    code.jumpIf(equal, other);
    code.bind(isFree);
}

uint32_t writeAnyCopy(AnyPlace place) {
    constexpr int32_t kind = cell_style | cell_array | cell_passing | cell_null;
    Assembler code;
    const Label other = code.label(), isWord = code.label(), isBeside = code.label(), isOther = code.label(),
                isTaken = code.label();
    if (place == AnyPlace::variable || place == AnyPlace::item) needNothingElsewhere(code, other);
    code.load(rax, Memory{rsi}, true);
    code.move(rcx, rax, true);
    code.shift(shift_right, rcx, 32, true);
    code.jumpIf(rcx, not_below, first_class_handle << 16, other);
    code.move(rdx, rcx);
    code.calculate(bit_and, rdx, kind);
    code.jumpIf(rdx, equal, styleFlags(long_style), isWord);
    code.jumpIf(rdx, equal, styleFlags(short_style), isWord);
    if (place != AnyPlace::item) {
        code.jumpIf(rdx, equal, styleFlags(ptr_style), isBeside);
    }
    code.bind(other);
    code.calculate(exclusive_or, rax, rax);
    code.leave();

    code.bind(isBeside);
    code.address(rdx, {rsi, sizeof(OB_DATA_NODE)});
    code.jumpIf(rdx, not_equal, rax, other);
    code.calculate(bit_and, rcx, static_cast<int32_t>(0xFFFF0000));
    code.jumpIf(rcx, not_equal, type_decimal << 16, isOther);
    code.calculate(bit_or, rcx, cell_qualifier);   // a decimal keeps all its places
    if (place == AnyPlace::handled) code.jump(isTaken);
    code.bind(isOther);
    if (place == AnyPlace::handled) {
        code.jumpIf(rcx, not_equal, type_double << 16, other);
    }
    code.bind(isTaken);
    code.calculate(bit_or, rcx, pointer_flags);
    code.shift(shift_left, rcx, 32, true);
    code.load(rdx, {rsi, sizeof(OB_DATA_NODE)}, true);   // both before either is written: the places may overlap
    code.load(rsi, {rsi, 2 * sizeof(OB_DATA_NODE)}, true);
    code.store({rdi, sizeof(OB_DATA_NODE)}, rdx, true);
    code.store({rdi, 2 * sizeof(OB_DATA_NODE)}, rsi, true);
    code.address(rax, {rdi, sizeof(OB_DATA_NODE)});
    code.calculate(bit_or, rax, rcx, true);
    code.bind(isWord);
    code.store(Memory{rdi}, rax, true);
    code.constant(rax, 1);
    code.leave();
    return keepCode(code.finish());
}

}   // namespace

uint32_t machine::copyAnyCode(AnyPlace place) {
    static const uint32_t codes[] = {writeAnyCopy(AnyPlace::entry), writeAnyCopy(AnyPlace::handled),
                                     writeAnyCopy(AnyPlace::variable), writeAnyCopy(AnyPlace::item)};
    return codes[static_cast<size_t>(place)];
}

namespace {

uint32_t writeNumberReader(bool isTemporary) {
    constexpr int32_t kind = cell_style | cell_array | cell_passing | cell_null;
    Assembler code;
    const Label isDouble = code.label(), isWhole = code.label(), isInt = code.label(), other = code.label();
    code.load(rcx, {rdi, 4});
    code.load(rax, Memory{rdi});
    code.calculate(bit_and, rcx, static_cast<int32_t>(0xFFFF0000) | kind);
    code.jumpIf(rcx, equal, type_double << 16 | styleFlags(ptr_style), isDouble);
    code.jumpIf(rcx, equal, type_long << 16 | styleFlags(long_style), isWhole);
    code.jumpIf(rcx, equal, type_integer << 16 | styleFlags(short_style), isInt);
    code.jumpIf(rcx, not_equal, type_double << 16 | styleFlags(stack_style), other);
    code.bind(isDouble);
    if (isTemporary) {
        code.address(rcx, {rdi, sizeof(OB_DATA_NODE)});
        code.jumpIf(rax, not_equal, rcx, other);
    }
    code.jumpIf(rax, equal, 0, other);
    code.load(xmm0, {rax});
    code.leave();
    code.bind(isInt);
    code.widenShort(rax, rax, true);
    code.bind(isWhole);
    code.toNumber(xmm0, rax);
    code.constant(rax, number_is_whole);
    code.leave();
    code.bind(other);
    code.calculate(exclusive_or, rax, rax);
    code.leave();
    return keepCode(code.finish());
}

}   // namespace

uint32_t machine::readNumberCode(bool isTemporary) {
    static const uint32_t ofAnother = writeNumberReader(false), ofEntry = writeNumberReader(true);
    return isTemporary ? ofEntry : ofAnother;
}

uint32_t machine::exchangeCode() {
    static const uint32_t address = [] {
        Assembler code;
        const Label becomesNull = code.label(), store = code.label(), many = code.label(), other = code.label();
        const Label hasNull = code.label();
        exchangeUsual(code, hasNull, many, other);
        code.bind(hasNull);
        code.load(rdx, Memory{rdi});
        code.load(rax, Memory{rsi}, true);
        code.testByte({rsi, 4}, cell_null);
        code.jumpIf(not_equal, becomesNull);
        code.move(rax, rax);
        code.jumpIf(rax, equal, rdx, other);
        code.jumpIf(rax, equal, 0, other);
        code.load(rcx, {rax, place_count});
        code.jumpIf(rcx, not_below, HolderSet::few, other);
        code.store({rax, first_place, rcx, 2}, rdi);
        code.calculate(add, rcx, 1);
        code.store({rax, place_count}, rcx);
        code.load(rcx, {rdi, 4});
        code.calculate(bit_and, rcx, ~int32_t{cell_null});
        code.bind(store);
        code.shift(shift_left, rcx, 32, true);
        code.calculate(bit_or, rcx, rax, true);
        code.store(Memory{rdi}, rcx, true);
        removePlace(code, many);

        code.bind(becomesNull);
        code.calculate(exclusive_or, rax, rax);
        code.load(rcx, {rdi, 4});
        code.calculate(bit_or, rcx, cell_null);
        code.jump(store);
        code.bind(many);
        code.move(rsi, rdx);
        finishBy(code, nearAddress(removeAmongMany));
        code.bind(other);
        finishBy(code, nearAddress(interpreter::exchangeObject));
        return keepCode(code.finish());
    }();
    return address;
}
