// Edit masks: a short text such as "(###) ###-####" or "MM/DD/YYYY" that says how one value is shown and typed.
//
// Characters of a mask are places for input or literals; "~" makes the next one a literal. "[date]", "[time]", "[date] [time]"
// and "[currency(n)]" stand for what the user's regional settings say.

#pragma once

#include <memory>

#include "foundation/dates/datetime.h"
#include "foundation/memory/storage.h"
#include "platform/types.h"
#include "toolkit/rectangle.h"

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
    day,
    dayOfYear,   // the last one of a date
    hour,
    minute,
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
    STG_CONTEXT* context;       // what is handed out lies there
    STG_POOL* pool = nullptr;   // may be null
    uint32_t reserved = 0;
    const char* mask = nullptr;   // may be null, like the other texts
    int32_t type = mask_string;
    const char* text = nullptr;    // the first value, as a person would write it
    const char* range = nullptr;   // of the spin buttons: "minimum~maximum"
    int32_t increment = 1;
    const char* codes = nullptr;   // display text, tab, data text, "/", the next ones; "//" is a slash
    uint32_t style = 0;
};

inline constexpr uint32_t format_has_literals = 0x4000, format_literal_after_input = 0x8000;
struct KZE_FMTRESULT {   // the caller frees the text and the record
    char* text;
    uint32_t flags;   // bit 0 is always set
    int32_t caret;    // the first place for input, in bytes
};
// Without a value it shows what an empty control shows.
KZ_API KZE_FMTRESULT* KZE_FmtFormatData_NoWinHandle(const KZE_CREATEINFO* info, const void* value);
// What somebody has typed for it elsewhere, such as in a list or on a web page, read as in the control, and given as by `KZE_FmtGetData`: the caller
// frees it. Null: it is no value, or has no place there. But a number may have any digits.
KZ_API void* KZE_FmtUnformatData_NoWinHandle(const KZE_CREATEINFO* info, const char* text);

// ---- the control ------------------------------------------------------------------------------------------------------
//
// A window of the class "KZEDIT80", made with a KZE_CREATEINFO, is an edit control with a mask. It tells its parent by
// WM_COMMAND what an edit control tells, and:
inline constexpr uint16_t mask_wants_next = 0x0903,   // posted: it is full, and the next control should get the focus
    mask_was_stepped = 0x0904;                        // by its spin buttons; EN_CHANGE follows

KZ_API intptr_t KZE_SuperEditWndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
// For an edit control whose messages come to the procedure above. The spin buttons, or whether the mask was valid.
KZ_API uint32_t KZE_Init(HWND window, const KZE_CREATEINFO* info);

// The functions below do nothing for other windows. What they hand out lies in the control's storage; the caller frees it.
KZ_API int32_t KZE_FmtSetMask(HWND window, const char* mask,
                              int32_t type);      // 0: the usual one of the type replaced it
KZ_API int32_t KZE_FmtGetDataType(HWND window);   // 0 for another window
KZ_API KZE_FMTRESULT* KZE_FmtFormatData(HWND window, const void* value);
KZ_API void KZE_FmtSetData(HWND window, const void* value);        // null: no value
KZ_API void KZE_FmtSetDataString(HWND window, const char* text);   // as a person would write it
// A text for texts and numbers, an SH_TIME for the others; null: no value.
KZ_API void* KZE_FmtGetData(HWND window);
KZ_API void* KZE_FmtUnformatData(HWND window, const char* text);
// What a person has typed, as long as its text stands there. Good until the next key.
struct KZE_TYPED {
    // All keys, when they make a whole value, and the number with them where a sign has found no place. Null: they change a part of one, or none
    // has found a place.
    const char* alone;
    int32_t extent;
};
inline constexpr int32_t typed_in_part = 0, typed_whole = 1,   // a date or a time, with the caret behind it
    typed_too_much = 2;                                        // a letter, a digit or a sign has found no place
KZ_API void KZE_GetTyped(HWND window, KZE_TYPED* out);
// All keys stand there, and no other value, when the mask has no place for one of a whole value. 0: it has.
KZ_API int32_t KZE_ShowRefused(HWND window);
KZ_API int32_t KZE_IsEmpty(HWND window);   // only the mask stands there, whose zeros are neither 0 nor midnight
KZ_API int32_t KZE_SetAutoskip(HWND window, int32_t on);
KZ_API void KZE_UtilSetFormatRect(HWND window);   // keeps the text off the spin buttons

namespace masks {
bool holdsOneValue(HWND window);   // false for another window, and for any text that stands in a field without a mask
// For a person who has finished: a date that the mask completes, as 1 June for 06/00/26, and no zeros that an erased digit has left.
void showAsRead(HWND window);
// Shown so. But who comes back, as from another window, types on: 8: is 08:00 then, and 3 makes 08:03 of it.
void leave(HWND window, bool comesBack);

// What the next key means depends on those before. So a field that gets another window takes them there with its text.
using TypedKeys = std::shared_ptr<void>;
TypedKeys typedKeysOf(HWND window);   // null for another window
void goOnAfter(HWND window, const TypedKeys& keys);
}   // namespace masks

inline constexpr uint32_t spin_only_codes = 0x10000000, spin_uses_codes = 0x8000000;
KZ_API uint32_t KZE_SetSpin(HWND window, int32_t increment, const char* range, const char* codes, uint32_t flags);
KZ_API void KZE_CreateSpin(HWND window);
KZ_API void KZE_DestroySpin(HWND window);
KZ_API int32_t KZE_SetSpinBkColor(HWND window, COLORREF color);   // 0: that of the field
KZ_API int32_t KZE_GetSpinWidth(HWND window, const RECT* place);
KZ_API void KZE_PaintSpin(HWND window, HDC context, const RECT* place);   // null: where the buttons are
KZ_API void KZE_PaintSpinOnce(const RECT* place, HDC context);            // at its right edge, where no window is
KZ_API int32_t KZE_SpinDateRange(HWND window, SH_TIME* out, const char* text);    // 0 when it was understood
KZ_API int32_t KZE_SpinRangeCompare(HWND window, const void* a, const void* b);   // 1 when `a` lies after `b`
KZ_API intptr_t KZE_SpinWndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
