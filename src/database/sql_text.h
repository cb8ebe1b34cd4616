// Reading SQL as text, and the DBParm texts that carry a connection's options.
//
// How words are found in a text is told in sql_scan.h.

#pragma once

#include "database/driver.h"
#include "database/sql_scan.h"

// A name of up to three parts. In and out of `DBI_ParseIdentifier`.
struct DBI_IDENTIFIER {
    static constexpr uint32_t most_characters = 138;
    char name[most_characters * 4 + 1], table[most_characters * 4 + 1], owner[most_characters * 4 + 1];
    const char* cursor;   // in: what to read; out: behind the identifier and its blanks
    bool isTable;         // in: it names a table, not a column
    bool isWrong;         // out
};

// All return 0. Places count from the text's beginning.
KZ_API int32_t DBI_LookForKeyWord(DBI_TRANS_BLOCK* block, const char* keyword, const char* text, int32_t* found,
                                  int32_t* position, int32_t* length);
KZ_API int32_t DBI_ParseKeyWords(DBI_TRANS_BLOCK* block, const char* text,
                                 int32_t* result);   // 1: groups or aggregates
KZ_API int32_t DBI_ParseBasicSelect(DBI_TRANS_BLOCK* block, const char* text, const char** clause);   // behind FROM
KZ_API int32_t DBI_ParseIdentifier(DBI_TRANS_BLOCK* block, DBI_IDENTIFIER* identifier, const char** cursor);
KZ_API int32_t DBI_SquishSyntax(STG_CONTEXT* storage, STG_POOL* pool, const char* text, char** out);

// `DBI_DoCompare` looks at the character before `text`: callers have one there.
KZ_API int32_t DBI_DoCompare(const char* text, const char* keyword);
KZ_API int32_t DBI_DoCompareFirst(const char* text, const char* keyword);
KZ_API int32_t DBI_DoCompareFirstWithSkip(const char* text, const char* keyword);

// ---- DBParm: a list such as  ConnectString='Driver=…;Database=…',SQLCache=20

KZ_API int32_t DBI_ParseParms(DBI_TRANS_BLOCK* block, SH_LIST** list);   // of `DBI_PARAMETER`; null for an empty text
KZ_API int32_t DBI_GetParm(DBI_TRANS_BLOCK* block, SH_LIST* list, const char* name, DBI_PARAMETER** out);
KZ_API int32_t DBI_FreeParmList(DBI_TRANS_BLOCK* block, SH_LIST** list);
KZ_API int32_t DBI_ReplaceDbParm(DBI_TRANS_BLOCK* block, const char* name, const char* value);
KZ_API int32_t DBI_YesTrue1(const DBI_PARAMETER* parameter);   // yes, true, or a number other than 0
