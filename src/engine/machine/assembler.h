// Writes instructions of x86-64 processors, as few kinds as the translator needs.
//
// What is written can lie anywhere: jumps are relative, and places outside are reached through a register.

#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

namespace machine {

// The values are the processor's own register numbers: `operation` puts the fourth bit into the
// extension byte, and the lower three go into the instruction. `no_index` is 16 and only marks an
// absent part of a `Memory`; passed as an operand, its low bits would read as rax.
enum Register : uint8_t { rax, rcx, rdx, rbx, rsp, rbp, rsi, rdi, r8, r9, r10, r11, r12, r13, r14, r15, no_index };
enum Vector : uint8_t { xmm0, xmm1, xmm15 = 15 };

// The address is base + (index << shift) + offset, and `shift` has two bits, so 0 to 3. rsp can't
// be the index, because its number there means that there is none; r12 can.
struct Memory {
    Register base = no_index;   // none: the address is `offset`, below 2 GB
    int32_t offset = 0;
    Register index = no_index;
    uint8_t shift = 0;   // the index counts `1 << shift` bytes
};

// After a comparison. The unsigned ones also serve for doubles, where `parity` means that one is no number.
enum Condition : uint8_t {
    overflow,
    no_overflow,
    below,
    not_below,
    equal,
    not_equal,
    not_above,
    above,
    negative,
    not_negative,
    parity,
    no_parity,
    less,
    not_less,
    not_greater,
    greater,
};
// Each condition and its contrary differ only in the lowest bit: `below` is 2 and `not_below` 3.
// New entries have to keep these pairs, and the values go straight into the instructions.
inline Condition opposite(Condition condition) {
    return static_cast<Condition>(condition ^ 1);
}

// One number serves two forms: shifted into the code when the source is a register or memory, and
// as the `reg` field when it is a constant. `subtract` gives 0x2B in the first and 5 in the
// second.
enum Calculation : uint8_t { add = 0, bit_or = 1, bit_and = 4, subtract = 5, exclusive_or = 6, compare = 7 };
enum Shift : uint8_t { shift_left = 4, shift_right = 5, shift_right_signed = 7 };
enum NumberCalculation : uint8_t {
    add_numbers = 0x58,
    multiply_numbers = 0x59,
    subtract_numbers = 0x5C,
    least_number = 0x5D,   // the second one when they can't be compared
    divide_numbers = 0x5E,
    greatest_number = 0x5F
};

struct Label {
    uint32_t number;
};

// Instructions are appended to `bytes_` as the methods are called. Jumps and label addresses leave
// four empty bytes and a note in `references_`, which `finish` fills in from `places_`. Until then
// the bytes aren't ready to run.
class Assembler {
public:
    const std::vector<uint8_t>& bytes() const { return bytes_; }
    uint32_t size() const { return static_cast<uint32_t>(bytes_.size()); }

    // ---- labels
    Label label() {
        places_.push_back(unbound);
        return {static_cast<uint32_t>(places_.size() - 1)};
    }
    // A label can be bound before or after the jumps to it, since the distance is only worked out
    // in `finish`.
    void bind(Label label) { places_[label.number] = size(); }
    // The four-byte form is used even for near targets. So the length is known before the label is
    // bound, and nothing has to move later.
    void jump(Label label) {
        byte(0xE9);
        refer(label);
    }
    void jumpIf(Condition condition, Label label) {
        byte(0x0F);
        byte(0x80 | condition);
        refer(label);
    }
    // Compares the two first.
    void jumpIf(Register one, Condition is, int32_t other, Label label, bool wide = false) {
        // Testing a register against itself leaves the same flags for these conditions as
        // comparing it with 0, and needs no constant.
        if (other)
            calculate(compare, one, other, wide);
        else
            test(one, one, wide);
        jumpIf(is, label);
    }
    void jumpIf(Register one, Condition is, Register other, Label label, bool wide = false) {
        calculate(compare, one, other, wide);
        jumpIf(is, label);
    }
    void jumpIf(Register one, Condition is, const Memory& other, Label label, bool wide = false) {
        calculate(compare, one, other, wide);
        jumpIf(is, label);
    }
    void jumpIf(const Memory& one, Condition is, int32_t other, Label label) {
        calculate(compare, one, other);
        jumpIf(is, label);
    }
    // Fills in the jumps. All labels that are jumped to are bound by then.
    const std::vector<uint8_t>& finish() {
        // The processor counts from the end of the four bytes. A jump written at 0 has its place
        // at 1; with the label at 20 the way is 20 - 5 = 15. Backwards the subtraction wraps to
        // the right negative number: a label at 0 gives -5.
        for (const Reference& reference : references_) {
            const uint32_t way = places_[reference.label] - (reference.place + 4);
            memcpy(&bytes_[reference.place], &way, sizeof way);
        }
        return bytes_;
    }

    // ---- whole numbers; `wide` is 64 bits. A load of 32 bits clears the rest
    void load(Register to, const Memory& from, bool wide = false) { encode(0, wide, 0x8B, to, from); }
    void store(const Memory& to, Register from, bool wide = false) { encode(0, wide, 0x89, from, to); }
    void store(const Memory& to, int32_t value, bool wide = false) {   // 64 bits get the sign
        encode(0, wide, 0xC7, 0, to);
        word(value);
    }
    void loadByte(Register to, const Memory& from) { encode(0, false, 0x0FB6, to, from); }
    void loadShort(Register to, const Memory& from) { encode(0, false, 0x0FB7, to, from); }
    void widenShort(Register to, Register from, bool isSigned) {
        encode(0, false, isSigned ? 0x0FBF : 0x0FB7, to, from);
    }
    // Mode 0 with 5 as base means relative to the next instruction, so the address is right
    // wherever the code lies. For r9 the bytes are 0x4C, 0x8D, 0x0D and then the distance.
    void address(Register to, Label label) {
        byte(0x48 | to >> 3 << 2);
        byte(0x8D);
        byte((to & 7) << 3 | 5);
        refer(label);
    }
    void address(Register to, const Memory& from) { encode(0, true, 0x8D, to, from); }
    void addressNear(Register to, const Memory& from) { encode(0, false, 0x8D, to, from); }   // in 32 bits
    void move(Register to, Register from, bool wide = false) { encode(0, wide, 0x8B, to, from); }
    // Writing 32 bits clears the upper half, which `constant64` relies on. The flags stay as they
    // were, so this may stand between a comparison and its jump.
    void constant(Register to, uint32_t value) {
        if (to >= r8) byte(0x41);
        byte(0xB8 | (to & 7));
        word(value);
    }
    void constant64(Register to, uint64_t value) {
        if (value >> 32 == 0) return constant(to, static_cast<uint32_t>(value));
        byte(0x48 | to >> 3);
        byte(0xB8 | (to & 7));
        word(value);
    }
    void calculate(Calculation what, Register to, Register from, bool wide = false) {
        encode(0, wide, what << 3 | 3, to, from);
    }
    void calculate(Calculation what, Register to, const Memory& from, bool wide = false) {
        encode(0, wide, what << 3 | 3, to, from);
    }
    // The code tells the processor how many bytes of constant follow, so it must be chosen by the
    // same test as in `constant`. 127 takes one byte, 128 takes four; both are extended with their
    // sign.
    void calculate(Calculation what, Register to, int32_t value, bool wide = false) {
        encode(0, wide, isByte(value) ? 0x83 : 0x81, what, to);
        constant(value);
    }
    void calculate(Calculation what, const Memory& to, int32_t value) {
        encode(0, false, isByte(value) ? 0x83 : 0x81, what, to);
        constant(value);
    }
    void multiply(Register to, const Memory& from) { encode(0, false, 0x0FAF, to, from); }
    void multiply(Register to, Register from, bool wide = false) { encode(0, wide, 0x0FAF, to, from); }
    void multiply(Register to, Register from, int32_t value, bool wide = false) {
        encode(0, wide, 0x69, to, from);
        word(value);
    }
    // Without sign. rdx is overwritten even if only the lower half is wanted.
    void multiplyWide(const Memory& by) { encode(0, true, 0xF7, 4, by); }   // rax; the result is in rdx:rax
    void multiplyWide(Register by) { encode(0, true, 0xF7, 4, by); }
    void shift(Shift what, Register to, uint8_t bits, bool wide = false) {
        encode(0, wide, 0xC1, what, to);
        byte(bits);
    }
    // The upper half of `to` is cleared even when the condition doesn't hold, as with other writes
    // of 32 bits.
    void moveIf(Condition condition, Register to, Register from) { encode(0, false, 0x0F40 | condition, to, from); }
    void negate(Register to, bool wide = false) { encode(0, wide, 0xF7, 3, to); }
    // edx must hold the sign of eax, as `spreadSign` leaves it. The quotient comes in eax and the
    // remainder in edx. A divisor of 0, or the lowest number divided by -1, raises a processor
    // exception.
    void divide(Register by) {   // edx:eax, with sign
        encode(0, false, 0xF7, 7, by);
    }
    // rdx is the upper half of the dividend and is cleared first, so the divisor can't be in rdx.
    // It receives the remainder.
    void divideUnsigned(Register by, bool wide = false) {   // rax
        calculate(exclusive_or, rdx, rdx);
        encode(0, wide, 0xF7, 6, by);
    }
    void spreadSign() { byte(0x99); }   // of eax over edx
    void widenLong() {                  // eax to rax, with its sign
        byte(0x48);
        byte(0x98);
    }
    // Gives the bit's position, 0 to 31. For 0 there is none: the zero flag is set and `to` holds
    // nothing useful.
    void highestBit(Register to, Register from) { encode(0, false, 0x0FBD, to, from); }
    // Without an extension byte the numbers 4 to 7 would mean ah to bh here, hence the limit. The
    // first instruction writes one byte only; the second clears the rest.
    void set(Condition condition, Register to) {   // rax to rdx; 0 or 1 in the whole register
        encode(0, false, 0x0F90 | condition, 0, to);
        encode(0, false, 0x0FB6, to, to);
    }
    void test(Register one, Register other, bool wide = false) { encode(0, wide, 0x85, one, other); }
    void testByte(const Memory& place, uint8_t bits) {
        encode(0, false, 0xF6, 0, place);
        byte(bits);
    }
    void compareByte(const Memory& place, uint8_t value) {
        encode(0, false, 0x80, 7, place);
        byte(value);
    }
    // The prefix 0x66 makes the operand 16 bits, so exactly two bytes of constant must follow, the
    // lower first.
    void compareShort(const Memory& place, uint16_t value) {
        encode(0x66, false, 0x81, 7, place);
        byte(value & 0xFF);
        byte(value >> 8);
    }

    // ---- doubles
    void load(Vector to, const Memory& from) { encode(0xF2, false, 0x0F10, to, from); }
    void store(const Memory& to, Vector from) { encode(0xF2, false, 0x0F11, from, to); }
    void calculate(NumberCalculation what, Vector to, const Memory& from) {
        encode(0xF2, false, 0x0F00 | what, to, from);
    }
    void calculate(NumberCalculation what, Vector to, Vector from) { encode(0xF2, false, 0x0F00 | what, to, from); }
    void root(Vector to, Vector from) { encode(0xF2, false, 0x0F51, to, from); }
    // If one is no number, `below`, `equal` and `parity` all hold. Either ask for `parity` first
    // or use `above` and `not_below`, which are then false.
    void compareNumbers(Vector one, const Memory& other) { encode(0x66, false, 0x0F2E, one, other); }
    void compareNumbers(Vector one, Vector other) { encode(0x66, false, 0x0F2E, one, other); }
    void toNumber(Vector to, Register from, bool wide = false) {
        encode(0, false, 0x0F57, to, to);   // cleared, or it would wait for what it was before
        encode(0xF2, wide, 0x0F2A, to, from);
    }
    // Between single and double precision.
    void widen(Vector to, const Memory& from) {
        encode(0, false, 0x0F57, to, to);
        encode(0xF3, false, 0x0F5A, to, from);
    }
    // The result is the bit pattern of the single-precision number, in a general register. What
    // was in xmm0 is lost.
    void narrow(Register to, Vector from) {   // through xmm0
        encode(0xF2, false, 0x0F5A, xmm0, from);
        encode(0x66, false, 0x0F7E, xmm0, to);
    }
    // A value that doesn't fit, or is no number, gives the lowest 64-bit integer.
    void toWhole(Register to, Vector from) { encode(0xF2, true, 0x0F2C, to, from); }   // of 64 bits, cut off
    // Written byte by byte, because its code is three bytes long and `operation` takes at most
    // two. 0xC0 names xmm0 as both source and target.
    void roundFirst(int how) {                                                         // xmm0: 1 down, 2 up
        for (const int part : {0x66, 0x0F, 0x3A, 0x0B, 0xC0, how}) byte(part);
    }
    void bitsOf(Register to, Vector from) { encode(0x66, true, 0x0F7E, from, to); }
    void move(Vector to, Vector from) { encode(0, false, 0x0F28, to, from); }
    // In extended precision, with the value on top of the processor's stack.
    void loadExtended(const Memory& from) { encode(0, false, 0xDD, 0, from); }
    // The low three bits of the four basic calculations are also their numbers here: dividing is
    // 0x5E, which gives 6. `least_number` and `greatest_number` have no such counterpart and can't
    // be used.
    void calculateExtended(NumberCalculation what, const Memory& by) { encode(0, false, 0xDC, what & 7, by); }
    // Also takes the value off the processor's stack, so each `loadExtended` needs one of these.
    void storeExtended(const Memory& to) { encode(0, false, 0xDD, 3, to); }   // rounded to a double

    // ---- the way
    void jump(Register to) { encode(0, false, 0xFF, 4, to); }
    void call(Register to) { encode(0, false, 0xFF, 2, to); }
    // The register is part of the code itself, so no operand byte follows. It is 64 bits without
    // asking for it; r12 gives 0x41, 0x54.
    void push(Register from) { operation(0, false, 0x50 | (from & 7), 0, 0, from); }
    void pop(Register to) { operation(0, false, 0x58 | (to & 7), 0, 0, to); }
    void leave() { byte(0xC3); }   // back to the caller

private:
    static constexpr uint32_t unbound = UINT32_MAX;
    struct Reference {
        uint32_t place, label;
    };

    // Keeps the low eight bits, which is what a short negative offset needs: -8 becomes 0xF8.
    void byte(int value) { bytes_.push_back(static_cast<uint8_t>(value)); }
    template <class Word>
    void word(Word value) {
        // Copied in the order of the machine this runs on, which has to be lowest byte first, as
        // x86-64 expects.
        const auto* from = reinterpret_cast<const uint8_t*>(&value);
        bytes_.insert(bytes_.end(), from, from + sizeof value);
    }
    static bool isByte(int32_t value) { return value == static_cast<int8_t>(value); }
    void constant(int32_t value) {   // in as many bytes as it needs
        if (isByte(value))
            byte(value);
        else
            word(value);
    }
    // The place is noted before the bytes are added. They must be the last of their instruction,
    // because `finish` counts from their end.
    void refer(Label label) {
        references_.push_back({size(), label.number});
        word(uint32_t{0});
    }
    // The order is fixed: prefix, extension, code. An extension byte that doesn't stand directly
    // before the code is ignored. A wide load to r9 from rbx needs 8 for the width and 4 for r9,
    // so 0x4C.
    void operation(int prefix, bool wide, int code, int reg, int index, int base) {
        if (prefix) byte(prefix);
        const int extension = (wide ? 8 : 0) | (reg >> 3 & 1) << 2 | (index >> 3 & 1) << 1 | (base >> 3 & 1);
        if (extension) byte(0x40 | extension);
        if (code >> 8) byte(code >> 8);
        byte(code & 0xFF);
    }
    // `reg` is a register or belongs to the operation.
    void encode(int prefix, bool wide, int code, int reg, uint8_t other) {
        operation(prefix, wide, code, reg, 0, other);
        byte(0xC0 | (reg & 7) << 3 | (other & 7));
    }
    void encode(int prefix, bool wide, int code, int reg, const Memory& at) {
        const bool hasIndex = at.index != no_index, hasBase = at.base != no_index;
        operation(prefix, wide, code, reg, hasIndex ? at.index : 0, hasBase ? at.base : 0);
        const int middle = (reg & 7) << 3;
        // Only the low three bits count from here on, so r13 has the same special case as rbp, and
        // r12 the same as rsp.
        const int base = hasBase ? at.base & 7 : 5;
        // The way to the place has no bytes, one or four; with the register 5 as base always some.
        const bool isShort = isByte(at.offset);
        // In mode 0 the base 5 means that there is none. So rbp and r13 with offset 0 take mode
        // 0x40 and a byte of 0.
        const int mode = !hasBase ? 0 : !at.offset && base != 5 ? 0 : isShort ? 0x40 : 0x80;
        // A base of 4 announces a second byte, so rsp and r12 always need one. Without a base it
        // is needed too, or the offset would count from the instruction.
        if (hasIndex || !hasBase || base == 4) {
            byte(mode | middle | 4);
            // 0x20 stands for no index. Loading ecx from rsp + 8 gives 0x8B, 0x4C, 0x24, 0x08.
            byte(at.shift << 6 | (hasIndex ? (at.index & 7) << 3 : 0x20) | base);
        } else {
            byte(mode | middle | base);
        }
        // Without a base the mode is 0, yet the processor still expects four bytes of offset.
        if (!hasBase || mode == 0x80)
            word(at.offset);
        else if (mode == 0x40)
            byte(at.offset);
    }

    std::vector<uint8_t> bytes_;
    std::vector<uint32_t> places_;   // by label
    std::vector<Reference> references_;
};

}   // namespace machine
