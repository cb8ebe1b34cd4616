// The door to database drivers: one record that carries each request to them and their answer back.
//
// A driver is a module with a single entry, `KZ_DB_Rout`. Whoever asks something of it fills the arguments of a
// connection's block, sets `request` and calls the entry with the block. Status and results then stand in the block. An
// argument that a request doesn't set keeps what it held before, and a driver reads only those of its request. The names of
// the requests below tell which members are arguments (in) and results (out).
//
// Memory: what hangs on a block is allocated one piece at a time in its `storage` (`kzstg_alc`, `shlist_new`), whoever made
// it, since the run time frees it so. Texts in `result` are the exception: they stay the driver's and hold until its next
// request. Texts are UTF-8. A block is used by one thread at a time.
//
// Run time and drivers are built from this file alone, so the records have plain pointers and no fixed layout.

#pragma once

#include <chrono>

#include "foundation/containers/hash_table.h"
#include "foundation/containers/list.h"
#include "foundation/memory/storage.h"

struct obThis;

struct DBI_TRANS_BLOCK;
struct DBI_COLUMN;
struct DBI_TABLE;
struct DBI_SELECT_ITEM;

// The single entry of a driver, and that of the trace driver, which is named apart. Only `DBI_DatabaseInfo` and
// `DBI_AttrInfo` pass on what it returns.
using DBI_ENTRY = int32_t(DBI_TRANS_BLOCK* block);
inline constexpr char driver_entry_name[] = "KZ_DB_Rout", trace_driver_entry_name[] = "TraceMainDispatcher";

// ---- requests -------------------------------------------------------------------------------------------------------

enum class DBI_REQUEST : int32_t {
    none = 0,

    // Connection
    log_in = 35,           // in: logId, server, logPassword, dbParm
    connect = 3,           // in: database, user, password, lock; out: connection
    connect_dialog = 67,   // the same, asking the person for what is missing; in: argument2, the tool's record
    prepare_cursor_connection = 52,
    share_connection = 116,   // to a new clone; in: argument2, its parent block
    cursor_connected = 113,
    connected = 171,           // after a connection that embedded SQL has made
    reuse_connection = 342,    // taken out of the pool: as after its login, or a new one
    keep_connection = 343,     // given back to it
    is_reusable = 294,         // in: argument5, the DB code of what failed
    apply_options = 170,       // in: argument2, a list of `DBI_PARAMETER`
    connection_handle = 226,   // in: argument1, the kind; in and out: argument2
    driver_objects = 57,       // in: argument5, the kind; argument2, where they go
    begin_transaction = 58,
    end_reading = 400,   // only for a driver that has set `wantsEndOfReading`
    commit = 1,
    roll_back = 6,
    disconnect = 4,
    release = 219,

    // Statements
    prepare_step = 2,
    execute_step = 5,                // in: statement
    prepare = 21,                    // in: statement, argument1
    prepare_with_parameters = 224,   // in: statement, argument2 (`DBI_PARAMETER_VALUE`s), cursorName
    prepare_procedure = 75,
    parse = 76,              // in: statement
    execute_text = 88,       // in: statement, cursorName, isProcedure
    execute_prepared = 26,   // in: cursorName
    bind_columns = 25,
    execute_bound = 102,   // in: columns with their values; statement
    describe = 22,         // in: argument1; out: columns
    count_items = 53,      // out: result
    describe_items = 54,
    bind_items = 55,   // in: itemCount, items
    fetch_next = 56,
    fetch_next_own = 117,   // into the bound items
    fetch_columns = 23,     // into the values of columns
    fetch_first = 164,
    fetch_prior = 165,
    fetch_last = 168,
    fetch_random = 166,
    fetch_relative = 167,   // in: argument1
    next_result_set = 96,
    row_count = 38,
    cancel = 71,
    read_blob = 120,
    write_blob = 121,   // in: statement, argument3 column, argument4 table, 5 storage, 7 pool, 2 the blob
    // The key that the last new row got. in: argument3, the table as SQL names it; argument4, its column; both may be null; argument1,
    // 1 for a key only if the database counts it; out: result, or 0
    identity_value = 276,
    describe_parameters_next = 176,
    describe_columns_next = 177,
    described_parameters = 178,
    described_columns = 179,
    parameter_text = 180,   // in: argument1, its number, argument2, a buffer of 80 bytes; out: result
    prepare_rows = 243,
    bind_rows = 244,
    write_row = 245,
    end_rows = 246,         // the pipeline's
    discard_cached = 247,   // in: argument2, the entry of the statement cache
    note = 241,             // in: argument2, a text for the driver's log; changes no status

    // Procedures
    procedures = 73,             // in: argument2, the kind; out: result, a list of `DBI_PROCEDURE`
    procedure_arguments = 30,    // in: argument2, the procedure; out: columns, `DBI_PROCEDURE_ARGUMENT`s
    procedure_text = 74,         // in: argument2; out: result
    call_procedure = 248,        // in: argument3 name, argument2 (`DBI_CALL_ARGUMENT`s), argument4 (`DBI_CALL_RESULT`)
    procedure_abilities = 249,   // in: argument2, a `DBI_CALL_ABILITIES`; out: result, whether there are procedures

    // Texts; what is changed stands in argument2
    date_text = 49,
    decimal_text = 222,
    double_text = 251,
    numeric_text = 291,     // in: argument5 width, argument6 flag
    delimit_word = 172,     // in: statement, the word; argument2, a buffer
    is_expression = 19,     // in: argument2, a part of a name; out: databaseCode, not 0 when it isn't a name
    outer_join_text = 84,   // in: statement, a list of `DBI_JOIN`s, or one of them when joins don't stand in FROM
    view_text = 97,
    plan_text = 98,
    server_time = 99,

    // Catalogue
    tables = 7,
    system_tables = 106,
    tables_named = 8,
    table_columns = 9,
    table_indexes = 10,
    index_columns = 11,
    has_primary_key = 182,
    primary_key = 199,
    foreign_keys = 200,
    foreign_key_options = 201,
    referencing_tables = 210,
    unique_key = 61,
    table_attributes = 70,
    column_attributes = 64,
    match_columns = 110,     // in: statement, a hash of `DBI_MATCH`s by name; argument2, the tables of the FROM clause
    column_of_table = 111,   // in: statement, the column; argument2, the table; out: result, whether it has the column
    display_formats = 89,
    validation_rules = 90,
    edit_styles = 215,
    catalogue_owner = 94,

    // Generated SQL, which goes to `syntax`
    create_table_text = 139,
    drop_table_text = 148,
    create_index_text = 140,
    drop_attributes_text = 60,
    write_attributes_text = 45,
    update_attributes_text = 217,
    create_primary_key_text = 205,
    alter_primary_key_text = 206,
    create_foreign_key_text = 208,
    alter_foreign_key_text = 209,

    // Queries: nothing in, the answer in result, 0 for "no"
    cursors_are_clones = 112,
    needs_result_connection = 203,
    result_connection_is_clone = 204,
    has_positioned_updates = 95,
    prepares_first = 175,
    describes_at_fetch = 157,
    query_86 = 86,
    text_length = 169,
    binding_style = 223,
    procedure_binding_style = 297,
    row_binding_style = 253,   // 0 literals, 1 ":n", else "?"
    has_fetch_first = 158,
    has_fetch_prior = 159,
    has_fetch_last = 163,
    rewrites_decimals = 221,
    rewrites_numbers = 250,
    commits_each_row = 240,
    binds_rows_itself = 242,
    creates_in_transaction = 132,
    leaves_owner_out = 267,
    key_is_constraint = 195,
    query_269 = 269,
    query_274 = 274,
    source_blobs_need_connection = 277,   // beside that of the rows
    destination_blobs_need_connection = 278,
    types = 252,   // a list of `DBI_TYPE`, the driver's own
    joins_server_transaction = 296,
    may_begin_anew = 401,   // the transaction: nothing would be lost by rolling all of it back
    // What stands behind `=` to tell Anna from anna, with `$` for the marker; what ends a query whose rows nobody else is to change
    // until the transaction ends; and what stands behind the table for a new row of defaults alone. 0 for what is usual.
    exact_text = 402,
    row_lock = 403,
    default_row = 404,
    takes_no_more = 405,   // after a failure: the connection is lost, or others keep the whole database locked
    keeps_case = 101,
    matches_columns = 109,
    builds_columns = 190,
    analyses_where = 238,
    tells_system_procedures = 344,
    joins_in_from = 207,
    joins_need_owner = 239,
    joins_need_outer = 272,
    words_after_from = 184,
    table_hints = 185,
    words_before_table = 186,   // arrays of texts, ended by an empty one
};

// ---- the block --------------------------------------------------------------------------------------------------------

// Status after a request. `databaseCode` 0, 1 and 2 are no errors; of them 1 is the end of the rows.
inline constexpr int32_t database_code_none = 0, database_code_no_more_rows = 1;
inline constexpr int32_t database_code_of_run_time = 999;   // the run time itself refused
inline constexpr int32_t sql_code_success = 0, sql_code_no_more_rows = 100, sql_code_error = -1;

// Flags of a login.
inline constexpr uint32_t login_dialog = 0x4, login_own_driver = 0x1000;
// For a secured session: the driver loads no library and writes no file that its script names.
inline constexpr uint32_t login_secured = 0x2000;

struct DBI_TRANS_BLOCK {
    // What is asked, and what became of it.
    DBI_REQUEST request;
    int32_t databaseCode, sqlCode;
    char message[255];
    intptr_t result;   // a number, or the address of what the request's name tells

    // Arguments.
    const void* statement;   // a text, or a table
    int32_t argument1;
    void* argument2;
    const void *argument3, *argument4;
    intptr_t argument5;
    int32_t argument6;
    void* argument7;
    const char* cursorName;
    bool isProcedure;    // the statement is what a script declares as one: "name @a = ?"
    bool scrolls;        // the cursor is also fetched from first, prior or last
    const char* owner;   // of tables
    SH_LIST* columns;    // `DBI_COLUMN`s; for a procedure `DBI_PROCEDURE_ARGUMENT`s
    uint32_t itemCount;
    DBI_SELECT_ITEM* items;
    SH_LIST* syntax;   // generated statements, a text each

    // Who is connected to what. The texts are copies.
    char dbms[128];
    char *server, *logId, *logPassword;
    char *database, *user, *password, *lock;
    char* dbParm;
    uint32_t loginFlags;
    bool isPooled;   // others will use the connection after its session
    // Out of `connect`: what a transaction has only read keeps others from writing. So the driver hears when the outermost script is
    // over, and a person may take any time.
    bool wantsEndOfReading;
    // In `end_reading`: a transaction with older work belongs to a script that waits, and goes on.
    std::chrono::steady_clock::time_point endsReadingSince;
    // In every request: when the event came that runs while a script waits; zero outside such events.
    std::chrono::steady_clock::time_point eventBegun;
    void* connection;       // the driver's, counted; clones share it. Null while not connected
    void* statementState;   // the driver's, this block's own; freed by it at `release`

    // The driver.
    DBI_ENTRY* entry;
    void* module;   // null when it is released, or was never loaded

    // Memory, and what lives in it.
    STG_CONTEXT* storage;
    STG_POOL* statementPool;
    DBI_TRANS_BLOCK* parent;   // of a clone
    obThis* session;           // that has connected it
    char* returnData;          // what the driver leaves for the transaction object's field of that name
    struct DBI_STATEMENT_CACHE* statementCache;
    SH_HASH *formats, *rules, *styles;   // `DBI_DEFINITION`s
    SH_LIST* types;                      // the answer of that query, asked once
    DBI_TRANS_BLOCK* blobConnection;     // the pipeline's

    // How it behaves.
    bool commitOnDisconnect, useContextObject, noDelimiting, noAttributes, dialogOption;
    bool startsTransactions;   // outside a transaction server: `begin_transaction` isn't sent within one
    bool outcomeDeferred;      // a transaction server has the word: disconnecting neither commits nor rolls back
    bool describesProcedure;   // while a procedure's declaration is made
    // While names are delimited, what they stand in, as SQL names it: `orders` for its columns, `shop.` for the tables of a schema, and
    // an empty text for tables that need none. Null where nobody knows.
    const char* namesOf;
    bool runsToDescribe;      // a query, where the database tells types of computed columns only then
    bool rawSyntax;           // generated lines are not laid out
    bool doubleQuotedTexts;   // double quotes stand around texts in SQL, like single ones
    char delimiter;           // around names; 0 is the double quote
    int32_t pipelineState;    // 3 after the pipeline's SELECT has run

    // Lists of tables that are kept in a file for some time.
    struct {
        char* file;
        uint32_t lifetime, written;   // seconds; lifetime 0 keeps nothing
        bool holdsAll, holdsSystemTables;
    } tableCache;
};

// ---- values -------------------------------------------------------------------------------------------------------------

// How values lie in buffers. Numbers of databases that have 64 bits are decimals.
enum DBI_TYPE_CODE : int32_t {
    dbi_char = 1,
    dbi_varchar = 2,
    dbi_string = 14,   // text with its NUL
    dbi_double = 3,
    dbi_real = 21,   // 8 and 4 bytes
    dbi_decimal = 4,
    dbi_money = 17,   // SH_DEC
    dbi_long = 5,
    dbi_long_cell = 22,
    dbi_ulong = 20,   // 4 bytes
    dbi_short = 6,
    dbi_small = 11,
    dbi_ushort = 19,
    dbi_bit = 16,   // 2 bytes
    dbi_date = 7,
    dbi_time = 8,
    dbi_datetime = 9,    // SH_TIME: hour 255 for a date, year 0x8001 for a time
    dbi_blob = 15,       // a length of 32 bits, then the bytes
    dbi_timestamp = 18   // the database's own mark of a row's state
};
inline constexpr int32_t indicator_null = -1;
inline constexpr int32_t null_allowed = 20, null_refused = 21;   // `DBI_COLUMN::nullRule`

// A column of a result set with the buffer that fetching fills. A driver may replace a buffer by a longer one.
struct DBI_SELECT_ITEM {
    void* data;
    int32_t* indicator;   // -1 for null, else the length of texts and blobs
    int32_t length;       // of the buffer
    DBI_TYPE_CODE type;
    char name[130];
    bool holdsNumbers;   // as described; the type becomes that of the variable
    int32_t scale;       // as described: the places to which the column rounds decimals, or `scale_of_short_floats`
};
inline constexpr int32_t scale_of_short_floats = -1;   // the column keeps the first digits, wherever the point is

// A value that is bound to a marker in a statement.
struct DBI_PARAMETER_VALUE {
    void* data;
    int32_t indicator;   // -1 for null, else the length of texts and blobs
    int32_t length;
    DBI_TYPE_CODE type;
    int32_t databaseType;   // the column's, when the pipeline knows it
    char name[46];          // ":1" or "?"
    int32_t precision, scale;
};

// What a driver told of one column. Texts are pieces of their own in the block's storage, freed with it.
struct DBI_COLUMN {
    char* name;
    char* label;      // another name for it
    int32_t length;   // describing a statement counts the NUL, describing a table doesn't
    int32_t databaseType;
    DBI_TYPE_CODE type;
    int32_t scale, nullRule, ordinal;
    bool hasLength;
    char* defaultText;
    DBI_TABLE* table;   // several columns may share it
    char* tableName;
    char *formatName, *ruleName, *styleName;   // of definitions that show and check it
    char* attributeTexts[4];                   // how tools show it: copied with the table, read by drivers alone
    int32_t attributeValues[7];
    struct {   // where `fetch_columns` and `execute_bound` find its value
        int32_t indicator, capacity;
        void* data;
    } value;
};

// ---- catalogue ------------------------------------------------------------------------------------------------------------

struct DBI_KEY {   // a primary key
    char *name, *owner;
    uint32_t columnCount;
    int32_t columns[32];   // their positions in the table, from 1
    DBI_TABLE* table;
};

struct DBI_INDEX {
    char *name, *owner;
    uint32_t columnCount;
    int32_t columns[32];
    bool unique, ofPrimaryKey;
};

struct DBI_FOREIGN_KEY {
    char *name, *owner, *table;             // the table that it refers to
    SH_LIST *columns, *referencedColumns;   // texts
};

// A column of a SELECT, for a driver that knows best which table it is from.
struct DBI_MATCH {
    char *name, *table, *owner;   // in capitals unless the database keeps case; the table as the statement names it
    DBI_COLUMN* column;
};

struct DBI_TABLE {
    char *name, *owner;
    char* remark;
    SH_LIST* columns;   // `DBI_COLUMN`
    SH_LIST* indexes;   // `DBI_INDEX`
    DBI_KEY* primaryKey;
    SH_LIST* foreignKeys;   // `DBI_FOREIGN_KEY`
    uint32_t columnCount, indexCount;
    bool hasNoKeys;   // nor indexes: no further question is worth it
    bool hasPrimaryKey;
    char* attributeTexts[4];   // fonts and a comment, for tools
    int32_t driverValues[4];   // the driver's own, kept with the table list
};

// A type that columns of this database can have.
struct DBI_TYPE {
    char name[130];   // as the database spells it
    int32_t databaseType;
    DBI_TYPE_CODE type;
    bool hasLength, hasScale;
};

// A display format, a validation rule, or a row of an edit style. Rows with the same name follow each other.
struct DBI_DEFINITION {
    char *name, *value, *options;
    int32_t kind;     // of an edit style: 85 to 90
    int32_t action;   // for `update_attributes_text`: 1 when it is new
    uint32_t flags;
};

// An entry of DBParm: NAME=value or NAME='text'.
struct DBI_PARAMETER {
    char *name, *text;   // text is null for a number
    int32_t number;
};

// ---- procedures -------------------------------------------------------------------------------------------------------------

struct DBI_PROCEDURE {
    char *name, *owner;
    DBI_TYPE_CODE returnType;
    bool returnsValue;
};

struct DBI_PROCEDURE_ARGUMENT {
    char* name;
    DBI_TYPE_CODE type;
    bool isOutput;
};

struct DBI_CALL_ABILITIES {
    bool arrays, nullArrays, lengthArrays, blobs, limitsBlobs, limitsArrays;
    uint32_t maximumBlob, maximumArray;         // bytes
    uint32_t nullIndicatorWidth, lengthWidth;   // of one item: 1, 2 or 4 bytes
};

struct DBI_CALL_ARGUMENT {
    void* data;          // a value, a text, a blob, or the items of an array one after the other
    int32_t indicator;   // -1 for null
    int32_t length;      // of a text with its NUL, of a blob, of an array's item
    int32_t precision;
    DBI_TYPE_CODE type;
    bool byReference, isArray;
    void* target;   // the run time's note where an output goes
    uint32_t itemCount;
    void *nulls, *lengths;   // one for each item, or null
};

struct DBI_CALL_RESULT {
    void* data;   // of the block's storage; the driver puts a larger piece in its place for a long text
    int32_t indicator, size;
    DBI_TYPE_CODE type;
};
