// Connections: finding a database's driver, logging in, transactions, further connections beside one, and the end.
//
// What every function of the database layer owes its caller: it returns 0 unless it says more, and statuses are in the block, which one thread
// at a time uses. Only embedded/ and pipeline/ run scripts, and raise errors. `DBI_Disconnect` frees a block, `DBI_TerminateSQL` one whose login
// failed. Cursors may need a connection of their own: a clone shares that of its parent, and with it the transaction.

#pragma once

#include "database/driver.h"

// ---- drivers

// The file's name, such as "kzODB80.dll", made of the first three characters of the DBMS; `out` holds 12 bytes.
KZ_API int32_t DBI_LibraryName(STG_CONTEXT* storage, uint32_t flags, char* out, const char* dbms, const char* dbParm);
KZ_API DBI_ENTRY* KZGetDBIProc(char* name, void* module);   // the name is put into lower case
KZ_API void* DBI_LoadDBInterface(const char* name, uint32_t* flags);
KZ_API int32_t DBI_FreeDBInterface(void* module, uint32_t flags);
KZ_API int32_t DBI_DatabaseInfo(DBI_TRANS_BLOCK* block);   // asks what stands in the block; returns the driver's answer
KZ_API int32_t DBI_AttrInfo(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_ErrorSQL(const DBI_TRANS_BLOCK* block);   // whether the last request failed
KZ_API const char* DBI_LoadString(uint32_t id);              // the thread's, until its next call

// ---- the life of a connection

KZ_API int32_t DBI_LogIn(STG_CONTEXT* storage, const char* dbms, const char* server, const char* logId,
                         const char* logPassword, const char* dbParm, uint32_t flags, DBI_TRANS_BLOCK** out);
// Null arguments leave what is there.
KZ_API int32_t DBI_Connect(DBI_TRANS_BLOCK* block, const char* database, const char* user, const char* password,
                           const char* lock);
KZ_API DBI_TRANS_BLOCK* DBI_Disconnect(DBI_TRANS_BLOCK* block);   // null
KZ_API int32_t DBI_TerminateSQL(DBI_TRANS_BLOCK* block);

struct DBI_DIALOG_CONNECT {   // what a tool knows of a connection before the person is asked for the rest
    const char *dbms, *server, *logId, *logPassword, *database, *user, *password, *lock, *dbParm;
    STG_CONTEXT* storage;
    bool dialogOption, noAttributes;
};
KZ_API int32_t DBI_DialogConnect(DBI_DIALOG_CONNECT* record, uint32_t flags, DBI_TRANS_BLOCK** out);

// ---- transactions

KZ_API int32_t DBI_StartTran(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_Commit(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_RollBack(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_Command_Tran(DBI_TRANS_BLOCK* block,
                                const char* text);   // one statement in a transaction of its own

// ---- further connections; null when none is needed or could be made

KZ_API int32_t DBI_CursorConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out);
KZ_API int32_t DBI_RSCursorConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out);   // of a DataStore
KZ_API int32_t DBI_GetBlobConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out);
KZ_API int32_t DBI_DummyConnect(STG_CONTEXT* storage, uint32_t flags, const char* dbms, const char* dbParm,
                                DBI_TRANS_BLOCK** out);   // has a driver, but isn't logged in

// ---- options and handles

KZ_API int32_t DBI_NewDBParm(DBI_TRANS_BLOCK* block, const char* text);
KZ_API int32_t DBI_ThreadSafeEnabled(int32_t* out);
// Kind 0 is the database's own handle, 100 the block.
KZ_API int32_t DBI_DBHandle(DBI_TRANS_BLOCK* block, int16_t kind, void** out);
