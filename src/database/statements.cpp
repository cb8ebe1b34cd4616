/*
 * Turns calls into requests to the driver. A function puts its arguments into fields of the
 * transaction block and sends the request with `ask` or `query`; the answer comes back in
 * `block->result`, in `block->columns` or in a buffer whose address was handed over. Requests
 * share these fields, and the meaning of a field depends on the request, so its values must be set
 * before the request, and several functions clear addresses afterwards. A returned 0 doesn't mean
 * success: errors show in the block, through `failed` or `databaseCode`.
 */
#include "database/statements.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "database/catalogue.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "platform/resources.h"
#include "platform/within_memory.h"

using namespace database;

namespace {

// `block->result` is one integer for addresses and numbers alike: a pointer is cast back from it,
// a number is converted to the width of `Result`.
template <class Result>
int32_t give(DBI_TRANS_BLOCK* block, Result* out) {
    if constexpr (std::is_pointer_v<Result>)
        *out = reinterpret_cast<Result>(block->result);
    else
        *out = static_cast<Result>(block->result);
    return 0;
}

int32_t simply(DBI_TRANS_BLOCK* block, DBI_REQUEST request) {
    ask(block, request);
    return 0;
}

template <class Result>
int32_t answer(DBI_TRANS_BLOCK* block, DBI_REQUEST request, Result* out) {
    // Cleared first, so that a request that sets no result gives 0 or null and not the answer to
    // an earlier one.
    block->result = 0;
    ask(block, request);
    return give(block, out);
}

// Leaves `argument1` and `statement` as they are.
void clearArguments(DBI_TRANS_BLOCK* block) {
    block->argument2 = nullptr;
    block->argument3 = block->argument4 = nullptr;
    block->argument5 = 0;
    block->argument6 = 0;
    block->argument7 = nullptr;
}

// The blob requests share this layout, with the condition in place of a statement. `argument2`
// isn't set here, because `DBI_WriteBlob` alone uses it, for the blob.
void setBlob(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage, STG_POOL* pool, const char* column, const char* table,
             const char* condition) {
    block->argument5 = reinterpret_cast<intptr_t>(storage);
    block->argument7 = pool;
    block->argument3 = column;
    block->argument4 = table;
    block->statement = condition;
}

// The statement with the driver's own markers in place of each "?" that stands outside quotes and comments.
std::string withMarkers(DBI_TRANS_BLOCK* block, const char* text) {
    // Markers are numbered from 1. With a driver that answers `:1` and `:2`, the text `a = ? and b
    // = '?' and c = ?` becomes `a = :1 and b = '?' and c = :2`. Without an answer the question
    // mark stays.
    std::string out;
    int32_t number = 0;
    for (SqlWalk sql(text); sql; sql.next()) {
        if (*sql != '?') {
            out.append(sql.at(), sql.end());
            continue;
        }
        // A new buffer for each marker. The answer is copied into `out` before the buffer ends
        // with this turn of the loop.
        char marker[80] = "";
        block->argument1 = ++number;
        block->argument2 = marker;
        const auto* given = reinterpret_cast<const char*>(query(block, DBI_REQUEST::parameter_text));
        out += given ? given : "?";
    }
    // Would otherwise still hold the address of the last `marker`, which is gone.
    block->argument2 = nullptr;
    return out;
}

// Prepares `text` with its markers replaced, then sends `described`. It stops before that when the
// driver answers `able` with 0, when nothing is left of the text, or when a step sets
// `databaseCode`.
int32_t describe(DBI_TRANS_BLOCK* block, const char* text, DBI_REQUEST able, DBI_REQUEST described) {
    return withinMemory(0, [&] {
        if (!query(block, able)) return 0;
        const std::string marked = withMarkers(block, text);
        if (marked.empty()) return 0;
        block->statement = marked.c_str();
        ask(block, DBI_REQUEST::prepare_step);
        // A driver that answers 0 to `prepares_first` gets the statement executed too, so
        // describing can have the statement's effects.
        if (!block->databaseCode && !query(block, DBI_REQUEST::prepares_first)) ask(block, DBI_REQUEST::execute_step);
        // `marked` ends with this function. Its address is taken out before the error test, so
        // that it leaves the block on both paths.
        block->statement = nullptr;
        if (block->databaseCode) return 0;
        // `withMarkers` has left the last marker's number here.
        block->argument1 = 0;
        return simply(block, described);
    });
}

}   // namespace

// ---- preparing and executing

KZ_API int32_t DBI_Prepare(DBI_TRANS_BLOCK* block, const char* text, int16_t number) {
    block->statement = text;
    block->argument1 = number;
    return simply(block, DBI_REQUEST::prepare);
}

KZ_API int32_t DBI_PrepareWithParms(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* parameters,
                                    const char* cursorName) {
    block->statement = text;
    block->argument2 = parameters;
    // Null keeps the cursor name already in the block, unlike `DBI_RuntimeExecute`, which stores
    // whatever it is given.
    if (cursorName) block->cursorName = cursorName;
    return simply(block, DBI_REQUEST::prepare_with_parameters);
}

KZ_API int32_t DBI_Execute(DBI_TRANS_BLOCK* block, int32_t bindFirst, const char* text) {
    // Without a text, the statement already in the block is used, such as the one set by
    // `DBI_Prepare`.
    if (text) block->statement = text;
    if (bindFirst) {
        ask(block, DBI_REQUEST::bind_columns);
        // Nothing is executed after a failed bind. The return value is 0 either way, so the caller
        // has to look at the block.
        if (failed(block)) return 0;
    }
    return simply(block, DBI_REQUEST::execute_bound);
}

KZ_API int32_t DBI_DynamicBind(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::bind_columns);
}

KZ_API int32_t DBI_Step(DBI_TRANS_BLOCK* block, const char* text) {
    block->statement = text;
    ask(block, DBI_REQUEST::prepare_step);
    return failed(block) ? 0 : simply(block, DBI_REQUEST::execute_step);
}

KZ_API int32_t DBI_RuntimeExecute(DBI_TRANS_BLOCK* block, const char* cursorName, int32_t isProcedure,
                                  const char* text) {
    block->cursorName = cursorName;
    block->isProcedure = isProcedure != 0;
    block->statement = text;
    return simply(block, DBI_REQUEST::execute_text);
}

KZ_API int32_t DBI_Parse(DBI_TRANS_BLOCK* block, const char* text) {
    block->statement = text;
    return simply(block, DBI_REQUEST::parse);
}
KZ_API int32_t DBI_Cancel(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::cancel);
}
KZ_API int32_t DBI_Rows(DBI_TRANS_BLOCK* block, int32_t* out) {
    return answer(block, DBI_REQUEST::row_count, out);
}

// ---- results

KZ_API int32_t DBI_Describe(DBI_TRANS_BLOCK* block, int16_t number, SH_LIST** out) {
    // `out` receives the block's own list, not a copy. `DBI_CleanUpColumnList` frees it and clears
    // the block's pointer, but the caller's pointer is then stale. The same holds for
    // `DBI_FetchNext`.
    block->argument1 = number;
    ask(block, DBI_REQUEST::describe);
    *out = block->columns;
    return 0;
}
KZ_API int32_t DBI_GetSelectItems(DBI_TRANS_BLOCK* block, int32_t* count) {
    return answer(block, DBI_REQUEST::count_items, count);
}
KZ_API int32_t DBI_GetSelectInfo(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count) {
    // The block keeps the address of the caller's array and nothing here clears it, so the array
    // must outlive the requests that use it. `DBI_BindSelectBuffer` does the same.
    block->items = items;
    block->itemCount = count;
    return simply(block, DBI_REQUEST::describe_items);
}
KZ_API int32_t DBI_BindSelectBuffer(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count) {
    block->items = items;
    block->itemCount = count;
    return simply(block, DBI_REQUEST::bind_items);
}
KZ_API int32_t DBI_FetchNext(DBI_TRANS_BLOCK* block, SH_LIST** out) {
    ask(block, DBI_REQUEST::fetch_columns);
    *out = block->columns;
    return 0;
}
KZ_API int32_t DBI_FetchFirst(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_first);
}
KZ_API int32_t DBI_FetchPrev(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_prior);
}
KZ_API int32_t DBI_FetchRandom(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_random);
}
KZ_API int32_t DBI_FetchRelative(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_relative);
}
KZ_API int32_t DBI_FetchLast(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_last);
}
KZ_API int32_t DBI_RuntimeFetchNext(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_next);
}
KZ_API int32_t DBI_NerovaFetchNext(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::fetch_next_own);
}
KZ_API int32_t DBI_GetNextResultSet(DBI_TRANS_BLOCK* block) {
    return simply(block, DBI_REQUEST::next_result_set);
}
KZ_API void DBI_PassOverResults(DBI_TRANS_BLOCK* block) {
    // The 1 merely lets the loop begin. If result sets of 3 and 2 columns follow, the counts are
    // 3, 2 and then 0, which ends it. A count the driver doesn't set is 0 as well, through
    // `answer`, so the loop ends then too.
    for (int32_t columns = 1; columns > 0;) {
        DBI_GetNextResultSet(block);
        if (block->databaseCode) return;
        DBI_GetSelectItems(block, &columns);
    }
}

KZ_API int32_t DBI_DescribeInput(DBI_TRANS_BLOCK* block, const char* text) {
    // Differs from `DBI_DescribeOutput` in its two requests alone; the steps are those of
    // `describe`.
    return describe(block, text, DBI_REQUEST::describe_parameters_next, DBI_REQUEST::described_parameters);
}
KZ_API int32_t DBI_DescribeOutput(DBI_TRANS_BLOCK* block, const char* text) {
    return describe(block, text, DBI_REQUEST::describe_columns_next, DBI_REQUEST::described_columns);
}

// ---- blobs

KZ_API int32_t DBI_ReadBlob(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage, STG_POOL* pool, const char* column,
                            const char* table, const char* condition, void** out) {
    setBlob(block, storage, pool, column, table, condition);
    answer(block, DBI_REQUEST::read_blob, out);
    // Takes the caller's pool, storage and names out of the block, which may be used again after
    // they are gone.
    clearArguments(block);
    return 0;
}
KZ_API int32_t DBI_WriteBlob(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage, STG_POOL* pool, const char* column,
                             const char* table, const char* condition, const void* blob) {
    setBlob(block, storage, pool, column, table, condition);
    block->argument2 = const_cast<void*>(blob);
    ask(block, DBI_REQUEST::write_blob);
    clearArguments(block);
    return 0;
}

// ---- texts of values and names

KZ_API int32_t DBI_DateString(DBI_TRANS_BLOCK* block, const void* moment, const char** out) {
    block->argument2 = const_cast<void*>(moment);
    return answer(block, DBI_REQUEST::date_text, out);
}
KZ_API int32_t DBI_DecimalString(DBI_TRANS_BLOCK* block, char* text) {
    block->argument2 = text;
    return simply(block, DBI_REQUEST::decimal_text);
}
KZ_API int32_t DBI_DoubleString(DBI_TRANS_BLOCK* block, char* text) {
    block->argument2 = text;
    return simply(block, DBI_REQUEST::double_text);
}
KZ_API int32_t DBI_NumericString(DBI_TRANS_BLOCK* block, char* text, int16_t width, const char* separator,
                                 int32_t convert, int32_t flag) {
    // Changes the first comma in the caller's own text, even when `convert` is 0 and the driver
    // isn't asked: `3,14` becomes `3.14`.
    if (separator && std::strcmp(separator, ",") == 0)
        if (char* comma = std::strchr(text, ',')) *comma = '.';
    if (!convert) return 0;
    block->argument2 = text;
    block->argument5 = width;
    block->argument6 = flag != 0;
    return simply(block, DBI_REQUEST::numeric_text);
}
KZ_API int32_t DBI_DelimitReservedWord(DBI_TRANS_BLOCK* block, const char* word, char* out) {
    *out = 0;
    // With delimiting turned off the driver isn't asked, and `out` stays the empty text set above.
    if (block->noDelimiting) return 0;
    block->statement = word;
    block->argument2 = out;
    return simply(block, DBI_REQUEST::delimit_word);
}
KZ_API int32_t DBI_OuterJoinSyntax(DBI_TRANS_BLOCK* block, const void* join, const char** out) {
    // `statement` serves as a plain address here: `join` is untyped and goes to the driver as it
    // is.
    block->statement = join;
    return answer(block, DBI_REQUEST::outer_join_text, out);
}
KZ_API int32_t DBI_ExecPlan(DBI_TRANS_BLOCK* block, const char* text, const char** out) {
    block->statement = text;
    return answer(block, DBI_REQUEST::plan_text, out);
}
KZ_API int32_t DBI_GetTimestamp(DBI_TRANS_BLOCK* block, const char** out) {
    return answer(block, DBI_REQUEST::server_time, out);
}
KZ_API int32_t DBI_ViewText(DBI_TRANS_BLOCK* block, const char* owner, const char* view, const char** out) {
    // A null owner leaves the block's own in force, and the line after the request then doesn't
    // touch it either.
    if (owner) block->owner = owner;
    block->statement = view;
    answer(block, DBI_REQUEST::view_text, out);
    if (owner) block->owner = nullptr;
    return 0;
}
KZ_API int32_t DBI_UniqueKey(DBI_TRANS_BLOCK* block, const char* table, const char* owner, char** out) {
    block->statement = table;
    // Here the user stands in for a missing owner. Unlike in `DBI_ViewText`, the field is null
    // afterwards in either case, whatever it held before.
    block->owner = owner ? owner : block->user;
    answer(block, DBI_REQUEST::unique_key, out);
    block->owner = nullptr;
    return 0;
}
KZ_API int32_t DBI_GetIdentityValue(DBI_TRANS_BLOCK* block, void* a, intptr_t b, int32_t c, const void* d,
                                    const void* e, int16_t f, intptr_t* out) {
    // The slots don't follow the order of the parameters, and the last one, `f`, goes into
    // `argument1`. The driver sees slots alone, so the pairing has to stay.
    block->argument2 = a;
    block->argument5 = b;
    block->argument6 = c;
    block->argument3 = d;
    block->argument4 = e;
    block->argument1 = f;
    return answer(block, DBI_REQUEST::identity_value, out);
}

// ---- procedures

KZ_API int32_t DBI_ProcPrepare(DBI_TRANS_BLOCK* block, const char* text, int16_t number) {
    block->statement = text;
    block->argument1 = number;
    return simply(block, DBI_REQUEST::prepare_procedure);
}
KZ_API int32_t DBI_ProcDescribe(DBI_TRANS_BLOCK* block, DBI_PROCEDURE* procedure, SH_LIST** out) {
    block->argument2 = procedure;
    ask(block, DBI_REQUEST::procedure_arguments);
    *out = block->columns;
    return 0;
}
KZ_API int32_t DBI_ProcInfo(DBI_TRANS_BLOCK* block, SH_LIST** out, intptr_t kind) {
    // A number in a pointer's slot. It is cleared afterwards, so that no later request takes it
    // for an address.
    block->argument2 = reinterpret_cast<void*>(kind);
    answer(block, DBI_REQUEST::procedures, out);
    block->argument2 = nullptr;
    return 0;
}
KZ_API int32_t DBI_ProcText(DBI_TRANS_BLOCK* block, DBI_PROCEDURE* procedure, const char** out) {
    block->argument2 = procedure;
    return answer(block, DBI_REQUEST::procedure_text, out);
}
KZ_API int32_t DBI_CanIdentifySystemProcs(DBI_TRANS_BLOCK* block, int32_t* out) {
    return answer(block, DBI_REQUEST::tells_system_procedures, out);
}
KZ_API int32_t DBI_RPC_DoCall(DBI_TRANS_BLOCK* block, const char* name, SH_LIST* arguments, DBI_TYPE_CODE resultType,
                              void* result, int32_t resultSize) {
    DBI_CALL_RESULT own = {nullptr, 0, resultSize, resultType};
    // The driver gets a buffer from the block's storage and not `result` itself, since it may make
    // more than `resultSize` bytes. Without a buffer, the call is made with no place for a result.
    if (result && resultSize > 0) own.data = kzstg_alc(block->storage, static_cast<uint32_t>(resultSize), nullptr);
    // If the driver writes less than `resultSize` bytes into this buffer, the rest reaches the
    // caller as zeros.
    if (own.data) std::memset(own.data, 0, static_cast<size_t>(resultSize));
    callProcedure(block, name, arguments, own.data ? &own : nullptr);
    if (own.size > resultSize) refuse(block, "The procedure's result has no room");   // the driver has made more
    // Copies `resultSize` bytes even when the driver has made more, so `result` isn't overrun:
    // with room for 4 and a result of 8, at most 4 are written.
    if (own.data) std::memcpy(result, own.data, static_cast<size_t>(resultSize));
    kzstg_fee(block->storage, own.data);
    // Returns 1 where its neighbours return 0, and does so after a refusal too.
    return 1;
}

// ---- the rest

KZ_API HRESULT DBI_GetDriverObjects(DBI_TRANS_BLOCK* block, intptr_t kind, void** out) {
    // The one function here that checks its block. S_OK means that the request was sent; `out`
    // isn't set beforehand, so its content is up to the driver.
    if (!block || !out) return E_INVALIDARG;
    block->argument5 = kind;
    block->argument2 = out;
    ask(block, DBI_REQUEST::driver_objects);
    return S_OK;
}

KZ_API int32_t DBI_GetKZTypeString(DBI_TRANS_BLOCK* block) {
    // The text belongs to the thread and is overwritten by its next call. The number of the string
    // resource is taken from `argument1`; if there is no such resource, the text stays empty.
    thread_local const TextOfThread<50> room;
    char* text = room.get();
    text[0] = 0;
    LoadStringA(static_cast<uint32_t>(block->argument1), text, room.size);
    block->result = reinterpret_cast<intptr_t>(text);
    return 0;
}

KZ_API int32_t DBI_FreeMem(DBI_TRANS_BLOCK* block, void* piece) {
    kzstg_fee(block->storage, piece);
    return 0;
}

KZ_API int32_t DBI_CleanUpColumnList(DBI_TRANS_BLOCK* block) {
    // `freeColumns` takes the pointer by reference, so `block->columns` is null afterwards. It
    // collects tables in a vector, which needs memory of its own.
    return withinMemory(0, [&] { return freeColumns(block, block->columns), 0; });
}

KZ_API int32_t DBI_ReleaseInputParms(DBI_TRANS_BLOCK* block, SH_LIST** list) {
    // The caller's pointer is cleared before anything is freed, so it doesn't show a half-released
    // list.
    SH_LIST* parameters = *list;
    *list = nullptr;
    for (auto* parameter : itemsOf<DBI_PARAMETER_VALUE>(parameters)) kzstg_fee(block->storage, parameter->data);
    if (parameters) shlist_deleteFree(parameters);
    return 0;
}

namespace database {

std::string literalOf(DBI_TRANS_BLOCK* block, SH_TIME moment, int32_t type) {
    // `moment` came by value, so the caller's own isn't changed.
    keepPart(moment, type);
    const char* text = nullptr;
    DBI_DateString(block, &moment, &text);
    // A missing or empty text becomes NULL. One that begins with a quote is taken as a finished
    // literal. Others are quoted, with inner quotes doubled: `12:30` becomes `'12:30'`.
    return !text || !*text ? "NULL" : *text == '\'' ? text : "'" + doubled(text, '\'') + "'";
}

void freeColumns(DBI_TRANS_BLOCK* block, SH_LIST*& columns) {
    std::vector<DBI_TABLE*> tables;   // several columns may share one
    for (auto* column : itemsOf<DBI_COLUMN>(columns)) {
        // Each table is noted once, or two columns of the same table would free it twice. The
        // tables are freed after the loop, when no column is read any more.
        if (column->table && std::find(tables.begin(), tables.end(), column->table) == tables.end())
            tables.push_back(column->table);
        freeColumnTexts(block->storage, column);
    }
    for (DBI_TABLE* table : tables) freeTable(block->storage, table);
    if (columns) shlist_deleteFree(columns);
    columns = nullptr;
}

void callProcedure(DBI_TRANS_BLOCK* block, const char* name, SH_LIST* arguments, DBI_CALL_RESULT* result) {
    block->argument3 = name;
    block->argument2 = arguments;
    block->argument4 = result;
    ask(block, DBI_REQUEST::call_procedure);
    // `result` may be a local of the caller, as in `DBI_RPC_DoCall`, so its address must not stay
    // in the block after the call.
    block->argument2 = nullptr;
    block->argument3 = block->argument4 = nullptr;
}

}   // namespace database
