// Edit masks: a short text such as "(###) ###-####" or "MM/DD/YYYY" that says how one value is shown and typed.
//
// Characters of a mask are places for input or literals; "~" makes the next one a literal. "[date]", "[time]", "[date] [time]"
// and "[currency(n)]" stand for what the user's regional settings say.

#pragma once

#include "foundation/memory/storage.h"

// What a mask shows, and what its values are.
inline constexpr int32_t mask_string = 1,   // const char*
    mask_number = 2,                        // double
    mask_date = 3,                          // SH_TIME, like the next two
    mask_time = 4, mask_datetime = 5,
                         mask_decimal = 6,   // SH_DEC
    mask_any_type = 7;                       // in the table of characters

namespace masks {

// What a place takes.
enum class Input : uint8_t {
    literal,   // nothing
    digit,
    letterOrDigit,
    any,
    upper,
    lower,
    number,
    year,
    month,
    monthName,
    minute,
    day,
    dayOfYear,
    hour,
    second,
    fraction,
    halfDay
};

}   // namespace masks

struct KZE_MASK_CHAR {
    masks::Input input;
    char character;
    int32_t type;
};
// Letters count in both cases. Null: with this type the character is a literal.
KZ_API const KZE_MASK_CHAR* KZE_FindMaskChar(uint32_t character, int32_t type);

inline constexpr uint32_t mask_autoskip = 1, mask_spin = 2, mask_only_codes = 4, mask_uses_codes = 8;
struct KZE_CREATEINFO {
    STG_CONTEXT* context;   // what is handed out lies there
    STG_POOL* pool;         // may be null
    uint32_t reserved;
    const char* mask;   // may be null, like the other texts
    int32_t type;
    const char* text;    // the first value, as a person would write it
    const char* range;   // of the spin buttons: "minimum~maximum"
    int32_t increment;
    const char* codes;   // display text, tab, data text, "/", the next ones; "//" is a slash
    uint32_t style;
};

inline constexpr uint32_t format_has_literals = 0x4000, format_literal_after_input = 0x8000;
struct KZE_FMTRESULT {   // the caller frees the text and the record
    char* text;
    uint32_t flags;   // bit 0 is always set
    int32_t caret;    // the first place for input, in bytes
};
// Without a value it shows what an empty control shows.
KZ_API KZE_FMTRESULT* KZE_FmtFormatData_NoWinHandle(const KZE_CREATEINFO* info, const void* value);
