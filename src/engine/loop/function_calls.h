// What built-in functions share that the loop does itself: reading their arguments where these lie, and giving a number.

#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include "engine/loop/instructions.h"
#include "engine/loop/text_registers.h"

namespace interpreter {

using namespace text_registers;

// An argument as it lies there, and whether it is what such functions mostly get.
inline uint64_t argumentOf(const OB_DATA_NODE* registers, const SystemSite& site, uint32_t index) {
    return site.at[index] == no_register ? site.constants[index] : load(registers[site.at[index]]);
}
inline constexpr uint64_t usual_kind = headWord(cell_style | cell_array | cell_null, 0xFFFF);
inline bool isUsualText(uint64_t cell) {
    return !((cell ^ text_head) & usual_kind);
}

// Reads the arguments, and gives the text that a function makes a place until it is stored.
class Call {
public:
    Call(obThis* session, OB_DATA_NODE* registers, const SystemSite& site)
        : session_(session), registers_(registers), site_(site) {}

    ~Call() {
        if (made_) kzstg_fee(session_->heap, made_);
    }
    Call& operator=(Call&&) = delete;

    uint32_t count() const { return site_.count; }
    bool isNull() const { return isNull_; }
    bool isOther() const { return isOther_; }
    obThis* session() const { return session_; }

    // The function may say how much of it counts.
    [[gnu::always_inline]] std::string_view text(uint32_t index, size_t most = SIZE_MAX) {
        const uint64_t cell = argument(index);
        if (!isUsualText(cell)) [[unlikely]]
            if (!has(cell, type_string, ptr_style) || cell & null_bit) return "";
        const char* text = textIn(cell);
        if (most == 1) return {text, size_t{*text != 0}};
        if (low(cell) == nearAddress(&at(index) + 1)) return wholeTextOf(at(index)).substr(0, most);
        return {text, texts::lengthUpTo(text, most)};
    }
    // A date, a time or a datetime.
    const SH_TIME& moment(uint32_t index) {
        static constexpr SH_TIME none{};
        const uint64_t cell = argument(index);
        const auto type = static_cast<uint16_t>(cell >> 48);
        const bool isThere = has(cell, moments::isMoment(type) ? type : uint16_t{type_date}, ptr_style);
        return isThere && !(cell & null_bit) && low(cell) ? *nearPointer<const SH_TIME>(low(cell)) : none;
    }
    int32_t number(uint32_t index) {
        const uint64_t cell = argument(index);
        return has(cell, type_long, long_style) ? toInt(cell) : 0;
    }
    int32_t integer(uint32_t index) {
        const uint64_t cell = argument(index);
        return has(cell, type_integer, short_style) ? static_cast<int16_t>(cell) : 0;
    }
    uint64_t argument(uint32_t index) {
        const uint64_t cell = argumentOf(registers_, site_, index);
        isNull_ |= (cell & null_bit) != 0;
        return cell;
    }
    void isNotMine() { isOther_ = true; }

    // Room for a text of that length. Null without memory.
    char* make(size_t length) {
        char* text = few_;
        if (length >= sizeof few_) text = made_ = static_cast<char*>(values::newBytes(session_, size32(length)));
        if (text) text[length] = 0;
        return text;
    }
    // For a text that is written before its length is known.
    static constexpr size_t room_for_few = 64;
    char* room() { return few_; }
    char* takeMade() { return std::exchange(made_, nullptr); }

private:
    const OB_DATA_NODE& at(uint32_t index) const { return registers_[site_.at[index]]; }
    static uint32_t size32(size_t length) { return static_cast<uint32_t>(std::min<size_t>(length + 1, UINT32_MAX)); }
    bool has(uint64_t cell, uint16_t type, OB_STORAGE_STYLE style) {
        // What is null may have any form. An opcode's operand has its type by the code.
        const bool fits = cell & null_bit || !site_.function ||
                          (cell >> 48 == type && (cell >> 32 & (cell_style | cell_array)) == styleFlags(style));
        isOther_ |= !fits;
        return fits;
    }

    obThis* session_;
    OB_DATA_NODE* registers_;
    const SystemSite& site_;
    bool isNull_ = false, isOther_ = false;
    char* made_ = nullptr;
    char few_[room_for_few];
};

inline void freeTemporary(obThis* session, OB_DATA_NODE* registers, const SystemSite& site) {
    for (uint32_t i = 0; i < site.count; ++i) {
        if (!(site.temporary >> i & 1)) continue;
        OB_DATA_NODE& cell = registers[site.at[i]];
        if (cell.style() != ptr_style || liesBehind(cell) || cell.isNull() || !cell.value) continue;
        enterFrame(session, registers, site.at[i]);
        ot_free_val_ptr(session, &cell);
    }
}

// The function gives the cell of a number.
template <auto function>
int32_t giveNumber(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    Call call(session, registers, site);
    const uint64_t result = function(call);
    if (call.isOther()) [[unlikely]]
        return callAlone(session, registers, instruction);
    if (site.temporary) freeTemporary(session, registers, site);
    store(registers[instruction->a], result | (call.isNull() ? null_bit : 0));
    return work_quiet;
}

// ClassName (text_functions.cpp), and the names that it gives at once: 0 for all other types.
const std::array<Few, simple_type_count>& namesOfTypes();
int32_t giveTypeName(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction);

// Those on dates and times (moment_functions.cpp). Null when there is none. `givesMoment`: into its entry or a variable.
Function quickMomentFunction(OB_NATIVE_FUNC function, bool* givesMoment);
// A date or a time of three constants is worked out at once. Null for all else.
Function knownMoment(obThis* session, SystemSite& site);
Function momentComparison(uint16_t opcode);

}   // namespace interpreter
