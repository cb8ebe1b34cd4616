// Display formats, validation rules and edit styles that a database keeps for its columns.

#pragma once

#include "database/driver.h"

// They load the hash of that kind anew into the block; with `noAttributes` there is none.
KZ_API int32_t DBI_ValidHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FormatHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_EditStyleHash(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FreeValidHash(DBI_TRANS_BLOCK* block, SH_HASH** table);   // of any of the three
