// Saving a table: the values of a grid, written to a file or to the clipboard in one of eleven formats.
//
// Each format has four functions. Begin announces the table, Column then names each column in order, Item hands in
// every value, row after row, and End completes the output. Column, Item and End return 1, or 0 on failure; a writer
// that has failed once stays failed, but must still be ended, which frees it. An old file stays until the new one is complete.

#pragma once

#include "foundation/export.h"
#include "foundation/memory/storage.h"

class OS_SAVE;

inline constexpr uint32_t save_with_names = 1;   // a first row with the column names, where the format has one

// Null on failure; nothing is left open then.
using SaveBegin = OS_SAVE*(STG_CONTEXT* context, STG_POOL* pool, const char* fileName, uint32_t rows, uint32_t columns,
                           uint32_t flags);
// Types: 1 text, 2 number, 3 date and time, 4 date, 5 time, 6 decimal. What the width means is the format's.
using SaveColumn = int32_t(OS_SAVE* writer, const char* name, uint32_t width, uint8_t type);
// By the column's type a text with a NUL, or the address of a double, an SH_TIME or an SH_DEC; null for a null value.
using SaveItem = int32_t(OS_SAVE* writer, const void* value);
using SaveEnd = int32_t(OS_SAVE* writer);

KZ_API SaveBegin osSaveClipBegin, osSaveCsvBegin, osSaveTextBegin, osSaveSqlBegin, osSaveDbase2Begin, osSaveDbase3Begin,
    osSaveDifBegin, osSaveSylkBegin, osSaveWkBegin, osSaveExcelBegin, osSaveExcel5Begin;
KZ_API SaveColumn osSaveClipColumn, osSaveCsvColumn, osSaveTextColumn, osSaveSqlColumn, osSaveDbase2Column,
    osSaveDbase3Column, osSaveDifColumn, osSaveSylkColumn, osSaveWkColumn, osSaveExcelColumn, osSaveExcel5Column;
KZ_API SaveItem osSaveClipItem, osSaveCsvItem, osSaveTextItem, osSaveSqlItem, osSaveDbase2Item, osSaveDbase3Item,
    osSaveDifItem, osSaveSylkItem, osSaveWkItem, osSaveExcelItem, osSaveExcel5Item;
KZ_API SaveEnd osSaveClipEnd, osSaveCsvEnd, osSaveTextEnd, osSaveSqlEnd, osSaveDbase2End, osSaveDbase3End, osSaveDifEnd,
    osSaveSylkEnd, osSaveWkEnd, osSaveExcelEnd, osSaveExcel5End;

struct SaveFunctions {
    SaveBegin* begin;
    SaveColumn* column;
    SaveItem* item;
    SaveEnd* end;
};
// All formats, as the enumeration `SaveFormat` numbers them.
inline constexpr SaveFunctions save_formats[] = {
    {osSaveTextBegin, osSaveTextColumn, osSaveTextItem, osSaveTextEnd},
    {osSaveCsvBegin, osSaveCsvColumn, osSaveCsvItem, osSaveCsvEnd},
    {osSaveClipBegin, osSaveClipColumn, osSaveClipItem, osSaveClipEnd},
    {osSaveSqlBegin, osSaveSqlColumn, osSaveSqlItem, osSaveSqlEnd},
    {osSaveDbase2Begin, osSaveDbase2Column, osSaveDbase2Item, osSaveDbase2End},
    {osSaveDbase3Begin, osSaveDbase3Column, osSaveDbase3Item, osSaveDbase3End},
    {osSaveDifBegin, osSaveDifColumn, osSaveDifItem, osSaveDifEnd},
    {osSaveSylkBegin, osSaveSylkColumn, osSaveSylkItem, osSaveSylkEnd},
    {osSaveWkBegin, osSaveWkColumn, osSaveWkItem, osSaveWkEnd},
    {osSaveExcelBegin, osSaveExcelColumn, osSaveExcelItem, osSaveExcelEnd},
    {osSaveExcel5Begin, osSaveExcel5Column, osSaveExcel5Item, osSaveExcel5End},
};
