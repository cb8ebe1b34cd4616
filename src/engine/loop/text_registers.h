// Texts in registers. One of up to 15 characters lies right after its cell, in entries and in variables with room for
// it, like the data of a double; a longer one has a block of its own. So most texts need no memory
// (the small-string optimisation).
//
// Dates and times (moments.h) are kept in the same way, and always lie beside the cells of variables and results.
//
// Handlers don't know of such results: the translator has them moved to a block first (`keepText`). In variables they
// know them from texts that begin empty.

#pragma once

#include <string_view>

#include "engine/loop/registers.h"
#include "objmgr/groups/pool_records.h"
#include "objmgr/values/moments.h"
#include "objmgr/values/texts.h"
#include "objmgr/values/value_data.h"

namespace interpreter::text_registers {

using namespace registers;

inline constexpr uint64_t text_head = headWord(pointer_flags, type_string);
inline constexpr size_t room_behind = 16;   // for the text and its end
// Where a result goes.
enum Place : uint16_t { to_entry, to_variable, to_variable_with_room };
// Whose a text is that a routine returns.
enum TextOwner : int32_t {
    of_entry,
    of_another,
    of_constant,
    of_variable,   // that nobody reads any more
};

inline bool liesBehind(const OB_DATA_NODE& cell) {
    return cell.data == &cell + 1;
}

// A short text as a number: its first character is the lowest, and after it there are zeros. So it is written and read in
// words of the same size: one that was written in parts would first have to leave the store buffer.
using Few = unsigned __int128;

inline Few fewOf(std::string_view text) {
    const char* from = text.data();
    const size_t count = text.size();
    // What is read twice is the same in both.
    if (count >= 8) {
        uint64_t first, last;
        memcpy(&first, from, 8);
        memcpy(&last, from + count - 8, 8);
        return first | static_cast<Few>(last) << 8 * (count - 8);
    }
    if (count >= 4) {
        uint32_t first, last;
        memcpy(&first, from, 4);
        memcpy(&last, from + count - 4, 4);
        return first | static_cast<uint64_t>(last) << 8 * (count - 4);
    }
    if (!count) return 0;
    auto letter = [from](size_t at) { return uint32_t{static_cast<uint8_t>(from[at])} << 8 * at; };
    return letter(0) | letter(count / 2) | letter(count - 1);
}
inline char* putBehind(OB_DATA_NODE& cell, Few text) {
    return static_cast<char*>(memcpy(static_cast<void*>(&cell + 1), &text, sizeof text));
}

// ---- dates and times

// The head of a cell that gets what another one has.
inline uint64_t headLike(const OB_DATA_NODE& from) {
    return moments::isMoment(from.type) ? headWord(pointer_flags, from.type) : text_head;
}
// In the pieces in which it is read.
inline void copyMoment(void* to, const void* from) {
    uint64_t first;
    uint32_t last;
    static_assert(sizeof first + sizeof last == sizeof(SH_TIME));
    memcpy(&first, from, sizeof first);
    memcpy(&last, static_cast<const char*>(from) + sizeof first, sizeof last);
    memcpy(to, &first, sizeof first);
    memcpy(static_cast<char*>(to) + sizeof first, &last, sizeof last);
}
// Of a cell that is not null.
inline const SH_TIME* momentIn(const OB_DATA_NODE& cell) {
    static constexpr SH_TIME none{};
    return cell.time ? cell.time.get() : &none;
}
inline void putMoment(OB_DATA_NODE& cell, uint64_t head, const SH_TIME* value) {
    copyMoment(&cell + 1, value);
    store(cell, head | nearAddress(&cell + 1));
}

// ---- texts

// The text of a register that holds one by itself; "" when it has none, also for null.
inline const char* textIn(uint64_t word) {
    return low(word) ? nearPointer<const char>(low(word)) : "";
}
inline std::string_view lengthened(const char* text) {
    return {text, texts::length(text)};
}
// The highest bit of the character that ends a text in a word of it is the lowest here. 0 when the text goes on.
inline uint64_t ends(uint64_t word) {
    constexpr uint64_t ones = 0x0101010101010101, highest = ones << 7;
    return (word - ones) & ~word & highest;
}
// The same with its length.
inline std::string_view wholeTextOf(const OB_DATA_NODE& cell) {
    if (!liesBehind(cell)) return lengthened(textIn(load(cell)));
    const auto* text = reinterpret_cast<const char*>(&cell + 1);
    const uint64_t end = ends(load((&cell)[1]));
    if (end) return {text, static_cast<size_t>(__builtin_ctzll(end)) / 8};
    return {text, 8 + static_cast<size_t>(__builtin_ctzll(ends(load((&cell)[2])))) / 8};
}
// The text, or as much of it.
inline std::string_view beginningOf(const OB_DATA_NODE& cell, size_t most) {
    if (liesBehind(cell)) return wholeTextOf(cell);
    const char* text = textIn(load(cell));
    return {text, strnlen(text, most)};
}
// Of a text that `wholeTextOf` has given.
inline Few fewIn(const OB_DATA_NODE& cell, std::string_view text) {
    if (!liesBehind(cell)) return fewOf(text);
    const Few whole = load((&cell)[1]) | static_cast<Few>(load((&cell)[2])) << 64;
    return whole & ((Few{1} << 8 * text.size()) - 1);
}
// A constant: its pool, and above it the position.
inline const char* pooledText(uint64_t constant) {
    return nearPointer<const OB_CONPOOL>(low(constant))->textAt(low(constant >> 32));
}
inline bool areEqual(const char* a, const char* b) {
    if (*a != *b) return false;
    if (!*a) return true;
#ifndef KZ_SANITIZE
    // Eight letters at once, where these can be read whatever comes after the text.
    constexpr uintptr_t page = 4096;
    constexpr uint64_t ones = 0x0101010101010101, highest = ones << 7;
    const auto x = reinterpret_cast<uintptr_t>(a), y = reinterpret_cast<uintptr_t>(b);
    if (x % page <= page - 8 && y % page <= page - 8) {
        uint64_t first, second;
        memcpy(&first, a, sizeof first);
        memcpy(&second, b, sizeof second);
        const uint64_t ends = (first - ones) & ~first & highest, differences = first ^ second;
        if (ends) return !(differences & (ends ^ (ends - 1)));   // up to the end, which is the lowest bit there
        if (differences) return false;
    }
#endif
    return !strcmp(a, b);
}

// Constants are known by the frame that uses them, so that must be the newest one for everybody before data is freed.
inline void enterFrame(obThis* session, OB_DATA_NODE* frame, uint32_t top) {
    if (session->interpreter->registers != frame)
        frames::enter(session, frame, reinterpret_cast<EXPR_STACK_NODE*>(frame + top));
}

// A temporary text that nobody needs any more.
inline void freeText(obThis* session, OB_DATA_NODE* registers, uint32_t index) {
    OB_DATA_NODE& cell = registers[index];
    if (liesBehind(cell) || !cell.value || cell.isNull()) return;
    if (!frames::contains(session, cell.text)) kzstg_fee(session->heap, cell.text);
    cell.value = 0;
}

// ---- what a variable gets

inline void setWord(OB_DATA_NODE& variable, uint64_t null, const char* text) {
    store(variable, (load(variable) & ~(null_bit | UINT32_MAX)) | null | nearAddress(text));
}
inline char* blockOf(const OB_DATA_NODE& variable) {
    return variable.isNull() || liesBehind(variable) ? nullptr : variable.text.get();
}
inline void makeNull(obThis* session, OB_DATA_NODE& variable) {
    if (char* block = blockOf(variable)) kzstg_fee(session->heap, block);
    setWord(variable, null_bit, nullptr);
}
// A copy. The text may be a part of the old one. False without memory.
inline bool setText(obThis* session, OB_DATA_NODE& variable, std::string_view text, Place place) {
    char* block = blockOf(variable);
    char* now;
    if (!block && place == to_variable_with_room && text.size() < room_behind)
        now = putBehind(variable, fewOf(text));
    else if (!(now = texts::replace(session, block, text)))
        return false;
    setWord(variable, 0, now);
    return true;
}
inline bool setMoment(obThis* session, OB_DATA_NODE& variable, const SH_TIME* value, Place place) {
    void* room = blockOf(variable);
    if (!room) room = place == to_variable_with_room ? &variable + 1 : values::newBytes(session, sizeof *value);
    if (!room) return false;
    copyMoment(room, value);
    setWord(variable, 0, static_cast<char*>(room));
    return true;
}

}   // namespace interpreter::text_registers
