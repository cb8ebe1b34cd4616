/*
 * Finds and loads a database's driver, then takes a block through logging in, connecting,
 * transactions, further connections and its end. newBlock makes the block and binds it to a
 * driver; after that nearly every step is a request to that driver, and databaseCode is tested
 * before a step that depends on the one before. Inside a transaction server the outcome of a
 * shared transaction is a vote to that server instead of a request to the driver. DBI_TerminateSQL
 * undoes what newBlock and cloneOf have set up, so these three have to change together.
 */
#include "database/connection.h"

#include <strings.h>

#include <atomic>
#include <cstring>

#include "database/catalogue.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "database/statement_cache.h"
#include "foundation/text/storage_text.h"
#include "objmgr/upper_layers.h"
#include "platform/late/machine_library.h"
#include "platform/module.h"
#include "platform/resources.h"
#include "platform/text.h"

using namespace database;

namespace {

constexpr uint32_t text_unsupported_dbms = 137, text_context_object = 178, text_no_server_support = 179;

// Shared by all blocks of the process. A block whose options ask for it switches it on, and
// nothing here switches it off again, not even the end of that block.
std::atomic<bool> threadSafe{false};

void refuse(DBI_TRANS_BLOCK* block, uint32_t text) {
    char message[250];
    // The resource text is itself the format and gets the DBMS name as its one argument, so it may
    // hold one text placeholder at most. A longer message is cut to 249 characters.
    std::snprintf(message, sizeof message, platform::findString(text), block->dbms);
    database::refuse(block, message);
}

// ---- a transaction server in whose process we run

bool inServer() {
    return KZROI_TxnServerWhich() != 0;
}
bool inServerTransaction() {
    return inServer() && KZROI_TxnServerIsInTxn();
}
// Without `UseContextObject` the run time has the word over the server's transaction.
void disableServerCommit(const DBI_TRANS_BLOCK* block) {
    if (!block->useContextObject && inServerTransaction()) KZROI_TxnServerDisableCommit();
}

// ---- drivers

// Names come from scripts: a driver is never sought elsewhere than other modules are.
bool isDriverName(const char* name) {
    // Judges the finished file name, not the DBMS: "SQLite" becomes "kzSQL80.dll" and is refused
    // whatever its case, and "a/b" becomes "kza/b80.dll" and is refused for its slash.
    return strncasecmp(name, "kzsql", 5) != 0 && !std::strpbrk(name, "/\\:");
}

// The module is stored in the block only once its entry is found. A null module thus tells
// DBI_TerminateSQL that there is no driver to release.
bool loadDriver(DBI_TRANS_BLOCK* block, const char* dbParm) {
    char name[12];
    DBI_LibraryName(block->storage, block->loginFlags, name, block->dbms, dbParm);
    if (!isDriverName(name)) return false;
    // The flags go by address because loading may clear login_own_driver, and DBI_FreeDBInterface
    // must later decide by the same flags.
    void* module = DBI_LoadDBInterface(name, &block->loginFlags);
    if (!module) return false;
    block->entry = KZGetDBIProc(name, module);
    if (!block->entry) {
        DBI_FreeDBInterface(module, block->loginFlags);
        return false;
    }
    block->module = module;
    return true;
}

// The driver may be there, but not a library that it needs.
void tellWhatIsMissing(DBI_TRANS_BLOCK* block) {
    char driver[12];
    DBI_LibraryName(block->storage, block->loginFlags, driver, block->dbms, block->dbParm);
    // An empty reason leaves the general refusal that newBlock has already put into the block.
    if (const std::string reason = platform::whyNotOpened(driver); !reason.empty())
        database::refuse(block, reason.c_str());
}

// ---- making a block

char* copied(const DBI_TRANS_BLOCK* block, const char* text) {
    return kzstg_strdup(block->storage, text, nullptr);
}

// The copy is made before the old text is freed, so the new text may point into the old one.
// Passing the very same pointer, or null, changes nothing.
void replace(DBI_TRANS_BLOCK* block, char*& old, const char* text) {
    if (!text || text == old) return;
    char* copy = copied(block, text);
    freeSecret(block->storage, old);
    old = copy;
}

void readOptions(DBI_TRANS_BLOCK* block) {
    SH_LIST* options = nullptr;
    DBI_ParseParms(block, &options);
    const auto option = [&](const char* name) {
        DBI_PARAMETER* found = nullptr;
        DBI_GetParm(block, options, name, &found);
        return found;
    };
    const DBI_PARAMETER* commits = option("commitondisconnect");
    // This option counts as yes when it is missing; the two below count only when they are given
    // and say yes.
    block->commitOnDisconnect = !commits || DBI_YesTrue1(commits);
    const DBI_PARAMETER* context = option("UseContextObject");
    block->useContextObject = context && DBI_YesTrue1(context);
    const DBI_PARAMETER* safe = option("ThreadSafe");
    if (safe && DBI_YesTrue1(safe)) threadSafe = true;
    block->doubleQuotedTexts = false;
    DBI_FreeParmList(block, &options);
}

struct Login {
    const char *dbms, *server, *logId, *logPassword, *dbParm;
};

// Null only when there is no memory. Without a driver the block tells that.
DBI_TRANS_BLOCK* newBlock(STG_CONTEXT* storage, const Login& login, uint32_t flags) {
    auto* block = newPiece<DBI_TRANS_BLOCK>(storage, nullptr);
    if (!block) return nullptr;
    block->storage = storage;
    block->loginFlags = flags;
    platform::handOutCut(login.dbms ? login.dbms : "", block->dbms, sizeof block->dbms);
    if (login.dbParm) {
        block->dbParm = copied(block, login.dbParm);
        // Must come before the driver is loaded: if that fails, disableServerCommit already
        // depends on useContextObject.
        readOptions(block);
    }
    // A null DBMS has become an empty text by now, which gives the file name "kz80.dll".
    if (!loadDriver(block, login.dbParm)) {
        refuse(block, text_unsupported_dbms);
        tellWhatIsMissing(block);
        disableServerCommit(block);
        return block;
    }
    // A block without a driver never gets here and has no pool, which is why DBI_TerminateSQL
    // tests for one.
    block->statementPool = kzstg_new_pool(storage);
    block->logPassword = copied(block, login.logPassword);
    block->logId = copied(block, login.logId);
    block->server = copied(block, login.server);
    return block;
}

// Null when it has failed.
DBI_TRANS_BLOCK* unlessFailed(DBI_TRANS_BLOCK* block) {
    // A failed block is freed here together with its message, so the caller learns only that there
    // is none. No disconnect is sent for it.
    if (!block || !block->databaseCode) return block;
    DBI_TerminateSQL(block);
    return nullptr;
}

// Repeats the login with the texts kept in the block. The result has no parent and isn't connected
// yet; the callers do that with connectLike.
DBI_TRANS_BLOCK* loggedInAgain(const DBI_TRANS_BLOCK* block) {
    DBI_TRANS_BLOCK* made = nullptr;
    DBI_LogIn(block->storage, block->dbms, block->server, block->logId, block->logPassword, block->dbParm,
              block->loginFlags, &made);
    if (made) made->session = block->session;
    return unlessFailed(made);
}

void connectLike(DBI_TRANS_BLOCK* block, const DBI_TRANS_BLOCK* parent) {
    DBI_Connect(block, parent->database, parent->user, parent->password, parent->lock);
}

// A block that shares its parent's connection. What belongs to one block alone is left out; texts are copied.
DBI_TRANS_BLOCK* cloneOf(DBI_TRANS_BLOCK* parent) {
    auto* clone = newPiece<DBI_TRANS_BLOCK>(parent->storage, nullptr);
    if (!clone) return nullptr;
    std::memcpy(clone->dbms, parent->dbms, sizeof clone->dbms);
    clone->storage = parent->storage;
    clone->statementPool = kzstg_new_pool(parent->storage);
    clone->loginFlags = parent->loginFlags;
    clone->entry = parent->entry;
    clone->module = parent->module;
    // DBI_TerminateSQL frees the module of a block with this flag, so a clone that merely copied
    // the pointer would release its parent's reference. Loading a loaded library again adds a
    // reference and yields the same module, so the parent's entry still fits.
    if (clone->module && (clone->loginFlags & login_own_driver)) {   // a reference of its own
        char name[12];
        DBI_LibraryName(clone->storage, clone->loginFlags, name, clone->dbms, clone->dbParm);
        clone->module = DBI_LoadDBInterface(name, &clone->loginFlags);
    }
    clone->connection = parent->connection;
    clone->parent = parent;
    clone->session = parent->session;
    // These are the same eight texts that DBI_TerminateSQL frees. A text added to one list belongs
    // in the other too, and a pointer shared with the parent would be freed twice.
    for (char* DBI_TRANS_BLOCK::*text :
         {&DBI_TRANS_BLOCK::lock, &DBI_TRANS_BLOCK::user, &DBI_TRANS_BLOCK::password, &DBI_TRANS_BLOCK::logPassword,
          &DBI_TRANS_BLOCK::logId, &DBI_TRANS_BLOCK::server, &DBI_TRANS_BLOCK::database, &DBI_TRANS_BLOCK::dbParm})
        clone->*text = copied(clone, parent->*text);
    clone->types = parent->types;
    clone->commitOnDisconnect = parent->commitOnDisconnect;
    clone->useContextObject = parent->useContextObject;
    clone->startsTransactions = parent->startsTransactions;
    clone->outcomeDeferred = parent->outcomeDeferred;
    clone->noDelimiting = parent->noDelimiting;
    clone->noAttributes = parent->noAttributes;
    clone->doubleQuotedTexts = parent->doubleQuotedTexts;
    clone->delimiter = parent->delimiter;
    // The driver counts the users of a connection, so the copied pointer isn't enough: the clone
    // is announced to it, with the parent as the argument.
    clone->argument2 = parent;
    ask(clone, DBI_REQUEST::share_connection);
    return clone;
}

// Runs after the login and again after connecting. The second call keeps the cache that exists and
// only sets its size anew.
void startCache(DBI_TRANS_BLOCK* block) {
    if (!block->statementCache) DBI_SQLCacheBegin(block, 0, &block->statementCache);
    DBI_SQLCacheSetSelectCacheSize(block);
}

// The outcome of a transaction: the server's business when one has the word.
void finish(DBI_TRANS_BLOCK* block, DBI_REQUEST request, int32_t (*vote)()) {
    block->startsTransactions = false;   // until the next one is
    // All three must hold for a vote: a server, a driver that joins its transaction, and a
    // transaction that is open. Otherwise the driver gets the plain commit or rollback.
    if (inServer() && query(block, DBI_REQUEST::joins_server_transaction) == 1 && inServerTransaction()) {
        // With UseContextObject the script votes through the context object itself, so a commit or
        // rollback from here is refused.
        if (block->useContextObject) return refuse(block, text_context_object);
        vote();
        // From here on disconnecting neither commits nor rolls back. As no request was sent for
        // the outcome, succeed sets the status.
        block->outcomeDeferred = true;
        return succeed(block);
    }
    ask(block, request);
}

}   // namespace

// ---- drivers

KZ_API int32_t DBI_LibraryName(STG_CONTEXT*, uint32_t, char* out, const char* dbms, const char*) {
    // The longest name is 2 + 3 + 6 = 11 characters and a NUL, exactly the 12 bytes that callers
    // provide. A shorter DBMS is taken whole: "O9" gives "kzO980.dll".
    const int32_t length = static_cast<int32_t>(strnlen(dbms, 3));
    std::snprintf(out, 12, "kz%.*s80.dll", length, dbms);
    return 0;
}

KZ_API DBI_ENTRY* KZGetDBIProc(char* name, void* module) {
    // Changes the caller's buffer, which must be writable. The comparison then ignores case: DBMS
    // "TRACE" gives "kzTRA80.dll", here "kztra80.dll", and so the trace driver's entry.
    CharLowerA(name);
    const char* entry = std::strcmp(name, "kztra80.dll") == 0 ? trace_driver_entry_name : driver_entry_name;
    return reinterpret_cast<DBI_ENTRY*>(GetProcAddress(static_cast<HMODULE>(module), entry));
}

KZ_API void* DBI_LoadDBInterface(const char* name, uint32_t* flags) {
    if (inServer()) *flags &= ~login_own_driver;
    // Without a reference of its own, a module that is already loaded is used as it is. With
    // login_own_driver the lookup is skipped, so that LoadLibraryA counts one more reference.
    HMODULE module = *flags & login_own_driver ? HMODULE{} : GetModuleHandleA(name);
    if (!module) module = LoadLibraryA(name);
    return module;
}

KZ_API int32_t DBI_FreeDBInterface(void* module, uint32_t flags) {
    // Mirrors DBI_LoadDBInterface: only a reference taken for this block is given back. Other
    // modules stay loaded.
    if (!inServer() && (flags & login_own_driver)) FreeLibrary(static_cast<HMODULE>(module));
    return 0;
}

KZ_API int32_t DBI_DatabaseInfo(DBI_TRANS_BLOCK* block) {
    return ask(block, block->request);
}
KZ_API int32_t DBI_AttrInfo(DBI_TRANS_BLOCK* block) {
    return ask(block, block->request);
}
KZ_API int32_t DBI_ErrorSQL(const DBI_TRANS_BLOCK* block) {
    return failed(block);
}

KZ_API const char* DBI_LoadString(uint32_t id) {
    thread_local const TextOfThread<251> room;
    char* text = room.get();
    // Cleared first, so that an unknown id gives an empty text and not the one from the thread's
    // previous call.
    text[0] = 0;
    LoadStringA(id, text, room.size);
    return text;
}

// ---- the life of a connection

KZ_API int32_t DBI_LogIn(STG_CONTEXT* storage, const char* dbms, const char* server, const char* logId,
                         const char* logPassword, const char* dbParm, uint32_t flags, DBI_TRANS_BLOCK** out) {
    // The caller gets the block even when the login fails, since the status and message are in it,
    // and then has to end it with DBI_TerminateSQL.
    DBI_TRANS_BLOCK* block = newBlock(storage, {dbms, server, logId, logPassword, dbParm}, flags);
    *out = block;
    if (!block || block->databaseCode) return 0;
    if (inServer()) {
        const bool joins = query(block, DBI_REQUEST::joins_server_transaction) != 0;
        const bool open = inServerTransaction();
        // Holds back the server's commit while the login is under way. Only a successful login
        // enables it again below; the early returns leave it disabled.
        disableServerCommit(block);
        // The driver can't take part in a transaction that is already open, so no login is tried.
        if (!joins && open) return refuse(block, text_no_server_support), 0;
        if (open && block->useContextObject) block->outcomeDeferred = true;
    }
    ask(block, DBI_REQUEST::log_in);
    if (block->databaseCode) return 0;
    if (!block->useContextObject && inServerTransaction()) KZROI_TxnServerEnableCommit();
    startCache(block);
    return 0;
}

KZ_API int32_t DBI_Connect(DBI_TRANS_BLOCK* block, const char* database, const char* user, const char* password,
                           const char* lock) {
    replace(block, block->database, database);
    replace(block, block->user, user);
    replace(block, block->password, password);
    replace(block, block->lock, lock);
    ask(block, DBI_REQUEST::connect);
    if (!block->databaseCode) startCache(block);
    return 0;
}

KZ_API int32_t DBI_DialogConnect(DBI_DIALOG_CONNECT* record, uint32_t flags, DBI_TRANS_BLOCK** out) {
    DBI_TRANS_BLOCK* block = newBlock(
        record->storage, {record->dbms, record->server, record->logId, record->logPassword, record->dbParm}, flags);
    *out = block;
    if (!block || block->databaseCode) return 0;
    replace(block, block->database, record->database);
    replace(block, block->user, record->user);
    replace(block, block->password, record->password);
    replace(block, block->lock, record->lock);
    // Either the flag or the record is enough to ask for the dialog.
    block->dialogOption = (flags & login_dialog) || record->dialogOption;
    block->noAttributes = record->noAttributes;
    block->argument2 = record;
    // This one request both logs in and connects, so DBI_LogIn and DBI_Connect aren't needed for
    // such a block.
    ask(block, DBI_REQUEST::connect_dialog);
    if (block->databaseCode) return 0;
    startCache(block);
    beginTableCache(block);
    return 0;
}

KZ_API DBI_TRANS_BLOCK* DBI_Disconnect(DBI_TRANS_BLOCK* block) {
    if (!block) return nullptr;
    // The cached statements go while the block is still connected. The block is freed below even
    // if the disconnect request fails.
    DBI_SQLCacheEnd(block, block->statementCache);
    block->statementCache = nullptr;
    endTableCache(block);
    ask(block, DBI_REQUEST::disconnect);
    DBI_TerminateSQL(block);
    return nullptr;
}

KZ_API int32_t DBI_TerminateSQL(DBI_TRANS_BLOCK* block) {
    if (!block) return 0;
    if (block->module) {
        // Has to precede the unloading, because the entry that answers it lies in the module.
        ask(block, DBI_REQUEST::release);
        DBI_FreeDBInterface(block->module, block->loginFlags);
        block->module = nullptr;
    }
    // Kept aside because the block is wiped before it is freed, and freeing needs the storage.
    STG_CONTEXT* storage = block->storage;
    for (char** text : {&block->database, &block->user, &block->password, &block->logId, &block->logPassword,
                        &block->server, &block->lock, &block->dbParm})
        freeSecret(storage, *text);
    deleteDefinitions(block);
    if (block->statementPool) kzstg_free_pool(storage, block->statementPool);
    // Unlike a memset just before freeing, this can't be dropped by the compiler, so nothing of
    // the connection stays in the released memory.
    explicit_bzero(block, sizeof *block);
    kzstg_fee(storage, block);
    return 0;
}

// ---- transactions

KZ_API int32_t DBI_StartTran(DBI_TRANS_BLOCK* block) {
    block->startsTransactions = true;
    // Within a server's transaction the work simply joins it, and a begin of its own isn't sent.
    if (!inServerTransaction()) ask(block, DBI_REQUEST::begin_transaction);
    return 0;
}
KZ_API int32_t DBI_Commit(DBI_TRANS_BLOCK* block) {
    finish(block, DBI_REQUEST::commit, KZROI_TxnServerSetComplete);
    return 0;
}
KZ_API int32_t DBI_RollBack(DBI_TRANS_BLOCK* block) {
    finish(block, DBI_REQUEST::roll_back, KZROI_TxnServerSetAbort);
    return 0;
}

KZ_API int32_t DBI_Command_Tran(DBI_TRANS_BLOCK* block, const char* text) {
    for (const DBI_REQUEST step :
         {DBI_REQUEST::begin_transaction, DBI_REQUEST::prepare_step, DBI_REQUEST::execute_step, DBI_REQUEST::commit}) {
        // Only the pointer is stored, so the text must live until the last step.
        if (step != DBI_REQUEST::begin_transaction) block->statement = text;
        ask(block, step);
        // A failure ends the sequence: commit isn't sent after a statement that failed, and the
        // block keeps the status of the failed step.
        if (failed(block)) break;
    }
    return 0;
}

// ---- further connections

KZ_API int32_t DBI_CursorConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out) {
    *out = nullptr;
    ask(block, DBI_REQUEST::prepare_cursor_connection);
    // The refusal then stands in the block that was passed in, and the caller gets null.
    if (block->databaseCode) return 0;
    *out = query(block, DBI_REQUEST::cursors_are_clones) ? cloneOf(block) : loggedInAgain(block);
    if (!*out) return 0;
    connectLike(*out, block);
    ask(*out, DBI_REQUEST::cursor_connected);
    return 0;
}

KZ_API int32_t DBI_RSCursorConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out) {
    *out = nullptr;
    // Null without an error here means that the result set can use the connection of the block
    // itself.
    if (!query(block, DBI_REQUEST::needs_result_connection)) return 0;
    *out = query(block, DBI_REQUEST::result_connection_is_clone) ? cloneOf(block) : loggedInAgain(block);
    if (*out) connectLike(*out, block);
    return 0;
}

// Never a clone: the new login has a connection of its own and so stands outside the transaction
// of the block.
KZ_API int32_t DBI_GetBlobConnect(DBI_TRANS_BLOCK* block, DBI_TRANS_BLOCK** out) {
    *out = loggedInAgain(block);
    if (!*out) return 0;
    connectLike(*out, block);
    // A block that couldn't connect is ended at once, so the caller gets either a connected block
    // or null.
    if ((*out)->databaseCode) *out = DBI_Disconnect(*out);
    return 0;
}

KZ_API int32_t DBI_DummyConnect(STG_CONTEXT* storage, uint32_t flags, const char* dbms, const char* dbParm,
                                DBI_TRANS_BLOCK** out) {
    *out = unlessFailed(newBlock(storage, {dbms, nullptr, nullptr, nullptr, dbParm}, flags));
    return 0;
}

// ---- options and handles

KZ_API int32_t DBI_NewDBParm(DBI_TRANS_BLOCK* block, const char* text) {
    // An empty text stands in for null, since replace would take null as a wish to keep the old
    // options.
    replace(block, block->dbParm, text ? text : "");
    SH_LIST* options = nullptr;
    DBI_ParseParms(block, &options);
    if (options) {
        block->argument2 = options;
        ask(block, DBI_REQUEST::apply_options);
        // The list is freed next, and arguments keep their values between requests, so the pointer
        // mustn't stay behind.
        block->argument2 = nullptr;
        DBI_FreeParmList(block, &options);
    }
    DBI_SQLCacheSetSelectCacheSize(block);
    return 0;
}

KZ_API int32_t DBI_ThreadSafeEnabled(int32_t* out) {
    *out = threadSafe;
    return 0;
}

KZ_API int32_t DBI_DBHandle(DBI_TRANS_BLOCK* block, int16_t kind, void** out) {
    constexpr int16_t kind_block = 100;
    // The driver may replace this value. If it leaves it alone, the caller gets the connection for
    // kind 0 and the block for other kinds.
    block->argument2 = kind == 0 ? block->connection : block;
    block->argument1 = kind;
    if (kind != kind_block) ask(block, DBI_REQUEST::connection_handle);
    *out = block->argument2;
    return 0;
}
