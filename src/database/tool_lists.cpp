// Lists of words that tools show in combo boxes: yes and no, alignments, types, kinds of edit styles.
//
// A combo box is known by its control's number. The words are texts of the string table, and a tool keeps their numbers.

#include <cstring>
#include <string>

#include "database/tool_services.h"
#include "foundation/text/storage_text.h"
#include "platform/com.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/controls/control.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

namespace {

// Fills combo boxes with fixed words and translates between a word and its number in the string
// table. Everything starts from `rows`, which gives each control a run of consecutive text
// numbers; `rowOf` finds the run, and the functions walk it to add, list, join or compare the
// words. Some work on a live dialog, others only on texts, so that a caller without a window gets
// the same words.
struct ComboRow {
    uint32_t first, last;   // texts
    int32_t control;
};
// Both ends of a run belong to it, and runs may overlap: control 6109 offers texts 23 and 24,
// control 6116 offers 25 as well.
constexpr ComboRow rows[] = {{20, 21, 6604}, {20, 21, 6609}, {20, 21, 6614}, {20, 21, 6619}, {20, 21, 6624},
                             {20, 21, 6629}, {20, 21, 6634}, {20, 21, 6639}, {20, 21, 6112}, {23, 24, 6109},
                             {23, 25, 6116}, {23, 25, 6110}, {26, 28, 6113}, {80, 84, 6902}, {130, 135, 113}};

const ComboRow* rowOf(int32_t control) {
    for (const ComboRow& row : rows)
        if (row.control == control) return &row;
    return nullptr;
}

// The number of the text that equals this one, or 0.
uint32_t numberOf(const ComboRow& row, const char* text) {
    // The comparison is exact, including case, and the first equal text wins.
    for (uint32_t number = row.first; number <= row.last; ++number)
        if (std::strcmp(platform::findString(number), text) == 0) return number;
    // 0 is free to mean "none", as the lowest text number in `rows` is 20.
    return 0;
}

}   // namespace

KZ_API int32_t DBI_ComboList(int32_t control, HWND dialog) {
    if (const ComboRow* row = rowOf(control))
        for (uint32_t number = row->first; number <= row->last; ++number)
            SendMessageA(GetDlgItem(dialog, control), CB_ADDSTRING, 0,
                         reinterpret_cast<intptr_t>(platform::findString(number)));
    return 0;
}

// A control without a row gives null, not an empty list. A word that can't be copied is left out
// and the rest still follow.
KZ_API SH_LIST* DBI_BuildComboList(STG_CONTEXT* storage, int32_t control) {
    const ComboRow* row = rowOf(control);
    SH_LIST* list = row ? shlist_new(storage, nullptr) : nullptr;
    for (uint32_t number = row ? row->first : 0; list && number <= row->last; ++number)
        if (char* copy = kzstg_strdup(storage, platform::findString(number), nullptr)) shlist_insert(list, copy);
    return list;
}

// For control 6113 with texts 26 to 28 the result is "Count=3", a tab, "Items=" and the three
// words with "|" between them. An unknown control is no error here: S_OK with a null text.
KZ_API HRESULT DBI_DataTypeListString(int32_t control, char** out) {
    if (!out) return E_FAIL;
    *out = nullptr;
    const ComboRow* row = rowOf(control);
    if (!row) return S_OK;
    return withinMemory([&] {
        std::string text = "Count=" + std::to_string(row->last - row->first + 1) + "\tItems=";
        for (uint32_t number = row->first; number <= row->last; ++number)
            text.append(number > row->first ? "|" : "").append(platform::findString(number));
        *out = kzstg_strdup_malloc(text.c_str());
        return *out ? S_OK : E_OUTOFMEMORY;
    });
}

KZ_API int32_t DBI_FindComboString(int32_t control, uint32_t number, HWND dialog) {
    const ComboRow* row = rowOf(control);
    if (!row) return 0;
    const HWND combo = GetDlgItem(dialog, control);
    // An index of -1 takes the selection away, so a number outside the run shows as nothing
    // chosen.
    if (number < row->first || number > row->last) return SendMessageA(combo, CB_SETCURSEL, ~uintptr_t{0}, 0), 0;
    const intptr_t place =
        SendMessageA(combo, CB_FINDSTRING, ~uintptr_t{0}, reinterpret_cast<intptr_t>(platform::findString(number)));
    // If the box doesn't hold the word, its present selection stays.
    if (place >= 0) SendMessageA(combo, CB_SETCURSEL, static_cast<uintptr_t>(place), 0);
    return 0;
}

// Unlike DBI_DataTypeListString, this fails for an unknown control. A number outside the run gives
// S_OK and null.
KZ_API HRESULT DBI_FindComboListString(int32_t control, uint32_t number, char** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    const ComboRow* row = rowOf(control);
    if (!row) return E_FAIL;
    if (number >= row->first && number <= row->last) *out = kzstg_strdup_malloc(platform::findString(number));
    return S_OK;
}

// Without a selection or a row the answer is 0. A selected word that is not in the run leaves
// `out` as the caller set it, while DBI_MatchString writes 0 then.
KZ_API int32_t DBI_MatchCombo(int32_t control, HWND dialog, uint32_t* out) {
    const HWND combo = GetDlgItem(dialog, control);
    const intptr_t chosen = SendMessageA(combo, CB_GETCURSEL, 0, 0);
    const ComboRow* row = rowOf(control);
    if (chosen < 0 || !row) return *out = 0, 0;
    return withinMemory(0, [&] {
        const std::string text = platform::controls::textOfItem(combo, chosen, true);
        if (const uint32_t number = numberOf(*row, text.c_str())) *out = number;
        return 0;
    });
}

KZ_API int32_t DBI_MatchString(int32_t control, const char* text, uint32_t* out) {
    const ComboRow* row = rowOf(control);
    *out = row ? numberOf(*row, text) : 0;
    return 0;
}
