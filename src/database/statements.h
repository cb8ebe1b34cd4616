// Requests on statements: preparing, executing, fetching, describing, procedures, blobs, and the texts of values.
//
// Each function fills the arguments of the block, asks the driver and hands out the result. All return 0 unless they say
// more; what became of it stands in the block.

#pragma once

#include <string>

#include "database/driver.h"
#include "platform/com.h"
#include "velmorandine/dates.h"

// ---- preparing and executing

KZ_API int32_t DBI_Prepare(DBI_TRANS_BLOCK* block, const char* text, int16_t number);
KZ_API int32_t DBI_PrepareWithParms(DBI_TRANS_BLOCK* block, const char* text, SH_LIST* parameters,
                                    const char* cursorName);
KZ_API int32_t DBI_Execute(DBI_TRANS_BLOCK* block, int32_t bindFirst,
                           const char* text);   // null: the text that is there
KZ_API int32_t DBI_DynamicBind(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_Step(DBI_TRANS_BLOCK* block, const char* text);   // prepares and executes
KZ_API int32_t DBI_RuntimeExecute(DBI_TRANS_BLOCK* block, const char* cursorName, int32_t isProcedure,
                                  const char* text);
KZ_API int32_t DBI_Parse(DBI_TRANS_BLOCK* block, const char* text);
KZ_API int32_t DBI_Cancel(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_Rows(DBI_TRANS_BLOCK* block, int32_t* out);

// ---- results

KZ_API int32_t DBI_Describe(DBI_TRANS_BLOCK* block, int16_t number, SH_LIST** out);
KZ_API int32_t DBI_GetSelectItems(DBI_TRANS_BLOCK* block, int32_t* count);
KZ_API int32_t DBI_GetSelectInfo(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count);
KZ_API int32_t DBI_BindSelectBuffer(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count);
KZ_API int32_t DBI_FetchNext(DBI_TRANS_BLOCK* block, SH_LIST** out);
KZ_API int32_t DBI_FetchFirst(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FetchPrev(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FetchRandom(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FetchRelative(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_FetchLast(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_RuntimeFetchNext(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_NerovaFetchNext(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_GetNextResultSet(DBI_TRANS_BLOCK* block);
// Behind the rows that are wanted: a procedure may fail after its first ones, which the database tells only there. The block has the end or
// the failure then.
KZ_API void DBI_PassOverResults(DBI_TRANS_BLOCK* block);

// They write the text with the driver's markers in place of "?" and describe it; the answer is in `columns`.
KZ_API int32_t DBI_DescribeInput(DBI_TRANS_BLOCK* block, const char* text);
KZ_API int32_t DBI_DescribeOutput(DBI_TRANS_BLOCK* block, const char* text);

// ---- blobs: the column of the row that the condition, "from … where …", finds

KZ_API int32_t DBI_ReadBlob(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage, STG_POOL* pool, const char* column,
                            const char* table, const char* condition, void** out);   // taken over; null for null
KZ_API int32_t DBI_WriteBlob(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage, STG_POOL* pool, const char* column,
                             const char* table, const char* condition, const void* blob);

// ---- texts of values and names

KZ_API int32_t DBI_DateString(DBI_TRANS_BLOCK* block, const void* moment, const char** out);
KZ_API int32_t DBI_DecimalString(DBI_TRANS_BLOCK* block, char* text);
KZ_API int32_t DBI_DoubleString(DBI_TRANS_BLOCK* block, char* text);
KZ_API int32_t DBI_NumericString(DBI_TRANS_BLOCK* block, char* text, int16_t width, const char* separator,
                                 int32_t convert, int32_t flag);
KZ_API int32_t DBI_DelimitReservedWord(DBI_TRANS_BLOCK* block, const char* word,
                                       char* out);   // "" when it needs nothing
KZ_API int32_t DBI_OuterJoinSyntax(DBI_TRANS_BLOCK* block, const void* join, const char** out);
KZ_API int32_t DBI_ExecPlan(DBI_TRANS_BLOCK* block, const char* text, const char** out);
KZ_API int32_t DBI_GetTimestamp(DBI_TRANS_BLOCK* block, const char** out);
KZ_API int32_t DBI_ViewText(DBI_TRANS_BLOCK* block, const char* owner, const char* view, const char** out);
KZ_API int32_t DBI_UniqueKey(DBI_TRANS_BLOCK* block, const char* table, const char* owner, char** out);   // taken over
KZ_API int32_t DBI_GetIdentityValue(DBI_TRANS_BLOCK* block, void* a, intptr_t b, int32_t c, const void* d,
                                    const void* e, int16_t f, intptr_t* out);

// ---- procedures

KZ_API int32_t DBI_ProcPrepare(DBI_TRANS_BLOCK* block, const char* text, int16_t number);
KZ_API int32_t DBI_ProcDescribe(DBI_TRANS_BLOCK* block, DBI_PROCEDURE* procedure, SH_LIST** out);
KZ_API int32_t DBI_ProcInfo(DBI_TRANS_BLOCK* block, SH_LIST** out, intptr_t kind);
KZ_API int32_t DBI_ProcText(DBI_TRANS_BLOCK* block, DBI_PROCEDURE* procedure, const char** out);
KZ_API int32_t DBI_CanIdentifySystemProcs(DBI_TRANS_BLOCK* block, int32_t* out);
// With a list of `DBI_CALL_ARGUMENT`s. The result goes into the buffer, if there is one. 1
KZ_API int32_t DBI_RPC_DoCall(DBI_TRANS_BLOCK* block, const char* name, SH_LIST* arguments, DBI_TYPE_CODE resultType,
                              void* result, int32_t resultSize);

// ---- the rest

KZ_API HRESULT DBI_GetDriverObjects(DBI_TRANS_BLOCK* block, intptr_t kind, void** out);
KZ_API int32_t DBI_GetKZTypeString(DBI_TRANS_BLOCK* block);   // argument1: a text's number; result: the text
KZ_API int32_t DBI_FreeMem(DBI_TRANS_BLOCK* block, void* piece);
KZ_API int32_t DBI_CleanUpColumnList(DBI_TRANS_BLOCK* block);
KZ_API int32_t DBI_ReleaseInputParms(DBI_TRANS_BLOCK* block,
                                     SH_LIST** list);   // `DBI_PARAMETER_VALUE`s with their data

namespace database {

// The name in its delimiters, if the database needs them there.
inline std::string delimitedWord(DBI_TRANS_BLOCK* block, const std::string& name, const char* namesOf = nullptr) {
    std::string room(2 * name.size() + 3, '\0');
    block->namesOf = namesOf;
    DBI_DelimitReservedWord(block, name.c_str(), room.data());
    block->namesOf = nullptr;
    return room[0] ? room.c_str() : name;
}
// Of a date the time of day goes, and of a time the date, whatever stands there.
inline void keepPart(SH_TIME& moment, int32_t type) {
    if (type == dbi_date) moment.hour = no_time, moment.minute = moment.second = 0, moment.microseconds = 0;
    if (type == dbi_time) moment.year = no_date, moment.month = moment.day = 0;
}
std::string literalOf(DBI_TRANS_BLOCK* block, SH_TIME moment, int32_t type);

void freeColumns(DBI_TRANS_BLOCK* block, SH_LIST*& columns);   // and the tables that they name
// `result` may be null. Its buffer is of the block's storage, and the driver may replace it by a longer one.
void callProcedure(DBI_TRANS_BLOCK* block, const char* name, SH_LIST* arguments, DBI_CALL_RESULT* result);

}   // namespace database
