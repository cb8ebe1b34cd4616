// Texts in registers. One of up to 15 characters lies right after its cell, in entries and in variables with room for
// it, like the data of a double; a longer one has a block of its own. So most texts need no memory.
//
// Handlers don't know of such results: the translator has them moved to a block first (`keepText`). In variables they
// know them from texts that begin empty.

#pragma once

#include <string_view>

#include "engine/loop/registers.h"
#include "engine/values/texts.h"
#include "engine/values/value_data.h"
#include "objmgr/groups/pool_records.h"

namespace interpreter::text_registers {

using namespace registers;

inline constexpr uint64_t text_head = headWord(pointer_flags, type_string);
inline constexpr size_t room_behind = 16;   // for the text and its end
// Where a result goes.
enum Place : uint16_t { to_entry, to_variable, to_variable_with_room };
// Whose a text is that a routine returns.
enum TextOwner : int32_t { of_entry, of_another, of_variable };   // the last of a variable that nobody reads any more

inline bool liesBehind(const OB_DATA_NODE& cell) {
    return cell.data == &cell + 1;
}
// Less than 16 bytes, which may overlap.
inline void copyFew(char* to, const char* from, size_t count) {
    if (count >= 8) {
        uint64_t first, last;
        memcpy(&first, from, 8);
        memcpy(&last, from + count - 8, 8);
        memcpy(to, &first, 8);
        memcpy(to + count - 8, &last, 8);
    } else if (count >= 4) {
        uint32_t first, last;
        memcpy(&first, from, 4);
        memcpy(&last, from + count - 4, 4);
        memcpy(to, &first, 4);
        memcpy(to + count - 4, &last, 4);
    } else if (count) {
        const char first = from[0], middle = from[count / 2], last = from[count - 1];
        to[0] = first;
        to[count / 2] = middle;
        to[count - 1] = last;
    }
}
inline char* putBehind(OB_DATA_NODE& cell, std::string_view text) {
    char* to = reinterpret_cast<char*>(&cell + 1);
    copyFew(to, text.data(), text.size());
    to[text.size()] = 0;
    return to;
}

// The text of a register that holds one by itself; "" when it has none, also for null.
inline const char* textIn(uint64_t word) {
    return low(word) ? nearPointer<const char>(low(word)) : "";
}
// A constant: its pool, and above it the position.
inline const char* pooledText(uint64_t constant) {
    return nearPointer<const OB_CONPOOL>(low(constant))->textAt(low(constant >> 32));
}
inline bool areEqual(const char* a, const char* b) {
    if (*a != *b) return false;
    if (!*a) return true;
    return a[1] == b[1] && (!a[1] || !strcmp(a + 2, b + 2));
}

// Constants are known by the frame that uses them, so that must be the newest one for everybody before data is freed.
inline void enterFrame(obThis* session, OB_DATA_NODE* frame, uint32_t top) {
    if (session->interpreter->registers != frame)
        frames::enter(session, frame, reinterpret_cast<EXPR_STACK_NODE*>(frame + top));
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
        now = putBehind(variable, text);
    else if (!(now = texts::replace(session, block, text)))
        return false;
    setWord(variable, 0, now);
    return true;
}

}   // namespace interpreter::text_registers
