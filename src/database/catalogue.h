// What a database consists of: its tables with columns, indexes and keys, its procedures, and the SQL that makes keys.
//
// The list of tables is kept in a file for some time when a tool has connected through a dialog (table_cache.cpp).

#pragma once

#include "database/driver.h"
#include "platform/types.h"

// ---- tables. Lists are taken over, and freed by `DBI_DeleteDir`

KZ_API int32_t DBI_DatabaseLoad(DBI_TRANS_BLOCK* block, SH_LIST** out);
KZ_API int32_t DBI_SystemDatabaseLoad(DBI_TRANS_BLOCK* block, SH_LIST* current, SH_LIST** out);
KZ_API int32_t DBI_TableLoad(DBI_TRANS_BLOCK* block, const char* name, SH_LIST** out);
// Fills in the table's columns and indexes; when `full` also its keys.
KZ_API int32_t DBI_TableExplode(DBI_TRANS_BLOCK* block, DBI_TABLE* table, int32_t full);
KZ_API int32_t DBI_DeleteDir(STG_CONTEXT* storage, SH_LIST* tables);

// ---- keys

KZ_API int32_t DBI_PrimaryKeyReferences(DBI_TRANS_BLOCK* block, const char* table, const char* owner, DBI_KEY* key,
                                        SH_LIST** out);
KZ_API int32_t DBI_CreatePrimaryKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, int32_t window, void** out);
KZ_API int32_t DBI_CreateNoLogPKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, const char* owner, int32_t window,
                                         intptr_t value);
KZ_API int32_t DBI_AlterPrimaryKeySyntax(DBI_TRANS_BLOCK* block, DBI_KEY* key, intptr_t value, int32_t window,
                                         void** out);
KZ_API int32_t DBI_CreateForeignKeySyntax(DBI_TRANS_BLOCK* block, DBI_FOREIGN_KEY* key, void** out);
KZ_API int32_t DBI_AlterForeignKeySyntax(DBI_TRANS_BLOCK* block, DBI_FOREIGN_KEY* key, intptr_t value, int32_t window,
                                         void** out);
KZ_API int32_t DBI_GetForeignKYOptions(DBI_TRANS_BLOCK* block, void* record);   // of 12 bytes

// ---- procedures

inline constexpr int32_t procedure_buffer_too_small = -9999, procedure_not_found = 999;
// Names, each with a line end. 0, a database code, or one of the above.
KZ_API int32_t DBI_PubProcList(DBI_TRANS_BLOCK* block, char* buffer, int32_t size);
// How a script declares the procedure.
KZ_API int32_t DBI_PubProcRPCSyntax(DBI_TRANS_BLOCK* block, const char* name, char* buffer, int32_t size);
KZ_API int32_t DBI_BuildRPCAlias(DBI_TRANS_BLOCK* block, const char* owner, DBI_PROCEDURE* procedure, char** text);
KZ_API int32_t DBI_DeleteProcDir(STG_CONTEXT* storage, SH_LIST* procedures);

// ---- generated SQL

KZ_API int32_t DBI_AddSyntaxLine(DBI_TRANS_BLOCK* block, char** text);   // a copy, to the block's `syntax`
KZ_API int32_t DBI_DeleteSyntaxList(DBI_TRANS_BLOCK* block);

// Generated SQL in lines of 120 characters, as a tool shows them. The caller writes at `position`, ends each line, and takes
// `buffer` at the end.
struct DBI_SYNTAX_LAYOUT {
    char *buffer, *position, *end;
    char *line, *lineEnd;
    HDC context;
    HWND window;
    int32_t margin, width;   // of ";", and of the widest line so far, in pixels
};
KZ_API int32_t DBI_StartSyntax(DBI_TRANS_BLOCK* block, int32_t lines, HWND window, int32_t width,
                               DBI_SYNTAX_LAYOUT** out);
KZ_API int32_t DBI_FinishLine(DBI_TRANS_BLOCK* block, int32_t last, DBI_SYNTAX_LAYOUT* layout);
KZ_API int32_t DBI_EndSyntax(DBI_TRANS_BLOCK* block, DBI_SYNTAX_LAYOUT* layout);
KZ_API int32_t DBI_FillBlanks(char* buffer, int32_t count);

namespace database {

void freeColumnTexts(STG_CONTEXT* storage, DBI_COLUMN* column);
void freeTable(STG_CONTEXT* storage, DBI_TABLE* table);   // with all that hangs on it
void deleteDefinitions(DBI_TRANS_BLOCK* block);           // formats, rules and styles

// ---- the file with the list of tables

void beginTableCache(DBI_TRANS_BLOCK* block);
void endTableCache(DBI_TRANS_BLOCK* block);
bool readTableCache(DBI_TRANS_BLOCK* block, bool systemTables, SH_LIST** out);
void writeTableCache(DBI_TRANS_BLOCK* block, bool systemTables, SH_LIST* tables);

}   // namespace database
