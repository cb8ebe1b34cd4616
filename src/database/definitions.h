// Display formats, validation rules and edit styles that a database keeps for its columns.

#pragma once

#include "database/driver.h"

// They load the hash of that kind anew into the block; with `noAttributes` there is none.
KZ_API int32_t DBI_ValidHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FormatHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_EditStyleHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FreeValidHash(DBI_TRANS_BLOCK* block, SH_HASH** table);   // of any of the three

// An edit style, put together from its rows. Which members count depends on its kind.
struct DBI_EDIT_STYLE {
    static constexpr int32_t most_characters = 30;
    char name[most_characters * 4 + 1];   // cut there
    uint32_t flags;
    char* codeTable;   // display value, tab, data value; "/" between the pairs, and doubled within a value
    char *text1, *text2, *text3, *text4;
    int32_t number1, number2, number3;
    int32_t maskKind;
    bool flag;
    char option;
};
inline constexpr uint32_t style_has_third_state = 0x40000000, style_has_spin_range = 0x20000000,
                          style_has_code_table = 0x8000000;
enum DBI_EDIT_STYLE_KIND : int32_t {
    style_check_box = 85,
    style_radio_buttons = 86,
    style_list = 87,
    style_presentation_list = 88,
    style_text = 89,
    style_mask = 90,
};

struct DBI_EDIT_STYLE_REQUEST {
    STG_CONTEXT* storage;
    STG_POOL* pool;
    DBI_EDIT_STYLE* style;   // out; null when there is no such style, or it lacks a row. The caller's, with its texts
};
KZ_API int32_t DBI_EditStyleInfo(DBI_TRANS_BLOCK* block, DBI_EDIT_STYLE_REQUEST* request, const char* name);

// Stores `DBI_DEFINITION`s in the database, in one transaction.
KZ_API int32_t DBI_EditUpdate(DBI_TRANS_BLOCK* block, SH_LIST* entries, int32_t value);
// Adds to the described columns what the catalogue knows of them: their tables, formats, rules and styles.
KZ_API int32_t DBI_DescribeExtra(DBI_TRANS_BLOCK* block, const char* text, SH_LIST** out);
