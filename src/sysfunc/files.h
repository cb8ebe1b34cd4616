// The open files of a session.
//
// Scripts know their files by small numbers. A number is the place in a table that the window layer's record keeps,
// and a closed file's place is the next one taken. The table ends with the session, and closes what is still open.

#pragma once

#include "objmgr/values/cell.h"
#include "platform/types.h"

struct FN_FILEENTRY {
    HANDLE handle;   // 0 for a free place
    bool isStream;   // read and written as it is; else line by line
    bool isWritten;
    bool othersWrite;   // at the same time: then nothing is kept
    char* ahead;        // what was read after the last line; the session's, or null
    uint32_t aheadUsed;
    uint32_t aheadSize;
};

// Its position is where the script stands. -1 when there is no such file.
KZ_API HANDLE FN_FileGetHandle(obThis* session, int32_t file);
KZ_API void FN_FileCloseAll(obThis* session);
