// Routine lists and p-code (routines.h): making bodies, storing and reading them, and activations.
//
// Headers are an array of their own, because they are stored as they lie. Both arrays move together when the list grows,
// and each routine is then pointed at its header anew.

#include "objmgr/classes/routines.h"

#include <cstring>
#include <utility>

#include "foundation/process/trace.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/interpreter.h"

namespace {

constexpr int32_t trace_lists = 20, trace_stored = 21;
constexpr uint32_t usual_code_size = 100, usual_line_count = 32;
constexpr uint16_t no_body = 0, has_body = 1;

void connectHeaders(ob_routlist* list) {
    for (uint32_t i = 0; i < list->capacity; ++i) list->routines[i].header = list->headers + i;
}

template <class Record>
bool resize(obThis* session, Record*& records, uint32_t& bytes, uint32_t count, STG_POOL* pool) {
    const auto length = count * static_cast<uint32_t>(sizeof(Record));
    void* resized = kzstg_realc(session->heap, records, length, pool);
    if (!resized) return false;
    records = static_cast<Record*>(resized);
    if (length > bytes) std::memset(static_cast<char*>(resized) + bytes, 0, length - bytes);
    bytes = length;
    return true;
}

void makeBody(obThis* session, ob_routine* routine, uint16_t prototype, STG_POOL* pool, bool withCode) {
    *routine->header = {has_body, prototype};
    if (withCode) routine->pcode = ob_init_pcode_blk(session, usual_code_size, usual_line_count, pool);
    ob_looksym_init(session, &routine->names, 8, 16, 100, pool);
    routine->constants = ob_init_conpool(session, 100, pool);
}

void freeBody(obThis* session, ob_routine* routine, bool withCode) {
    if (routine->header->hasBody == no_body) return;
    if (withCode) ob_del_pcode_blk(session, std::exchange(routine->pcode, nullptr));
    ob_looksym_free(session, &routine->names);
    ob_del_conpool(session, std::exchange(routine->constants, nullptr));
    routine->header->hasBody = no_body;
}

void clearCode(obThis* session, ob_pcode_blk* code) {
    kzstg_fee(session->heap, std::exchange(code->code, nullptr));
    kzstg_fee(session->heap, std::exchange(code->lines, nullptr));
    if (code->owned[0]) ++codeGeneration;
    forgetMade(*code);
    code->codeLength = code->lineCount = 0;
}

}   // namespace

void routines::forgetMade(ob_pcode_blk& code) {
    if (code.owned[0]) recording::forget(*static_cast<frames::RoutineCode*>(code.owned[0]));
    if (code.owned[1]) machine::forget(*static_cast<const interpreter::Translation*>(code.owned[1]));
    for (void*& area : code.owned) KzHeap_free(std::exchange(area, nullptr));
}

// ---- activations

ob_routine* ob_new_routine_activation(obThis* session, OB_GROUP* group, ob_routine* routine, STG_POOL* pool) {
    auto* activation = newRecord<ob_routine>(session->heap, pool);
    if (!activation) return nullptr;
    *activation = *routine;
    activation->names.lookup = ob_lookup_copy(session, routine->names.lookup, pool);
    if (!activation->names.lookup) {
        kzstg_fee(session->heap, activation);
        return nullptr;
    }
    ob_init_symtab_vars(session, group, &activation->names, activation);
    return activation;
}

int32_t ob_free_routine_activation(obThis* session, ob_routine* activation) {
    ob_looksym_free_values(session, &activation->names);
    ob_del_lookup(session, activation->names.lookup);
    kzstg_fee(session->heap, activation);
    return 1;
}

ob_pcode_blk* ob_get_current_routine_info(obThis* session) {
    return session->current_routine ? session->current_routine->pcode : nullptr;
}

// ---- lists

ob_routlist* ob_init_routlist(obThis* session, uint32_t step, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_init_routlist");
    auto* list = newRecord<ob_routlist>(session->heap, pool);
    if (!list) return nullptr;
    list->step = step;
    list->routineStepBytes = step * sizeof(ob_routine);
    list->headerStepBytes = step * sizeof(ob_routine_header);
    return list;
}

void ob_del_routlist(obThis* session, ob_routlist* list) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_del_routlist");
    if (!list) return;
    for (uint32_t i = 0; i < list->used; ++i) ob_del_routine(session, list->routines + i);
    kzstg_fee(session->heap, list->routines);
    kzstg_fee(session->heap, list->headers);
    kzstg_fee(session->heap, list);
}

uint32_t ob_reserve_routines(obThis* session, ob_routlist* list, uint32_t count, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_reserve_routines");
    const uint32_t first = list->used;
    if (uint64_t{first} + count > 0x7FFF) return no_symbol;   // an id has 15 bits for it
    if (first + count > list->capacity) {
        const bool resized = resize(session, list->routines, list->routineBytes, first + count, pool) &&
                             resize(session, list->headers, list->headerBytes, first + count, pool);
        if (resized) list->capacity = static_cast<uint16_t>(first + count);
        connectHeaders(list);
        if (!resized) return no_symbol;
    }
    list->used += count;
    return first;
}

ob_routine_id ob_add_routine(obThis* session, ob_routlist* list, int32_t isEvent, uint16_t prototype, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_add_routine");
    const uint32_t index = ob_reserve_routines(session, list, 1, pool);
    if (index == no_symbol) return ob_routine_id::none;
    makeBody(session, list->routines + index, prototype, pool, true);
    return routineId(index, isEvent);
}

void ob_reuse_routine(obThis* session, ob_routlist* list, ob_routine_id id, uint16_t prototype, STG_POOL* pool,
                      int32_t withCode) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_reuse_routine");
    if (routineIndexOf(id) >= list->used) return;
    ob_routine* routine = list->routines + routineIndexOf(id);
    freeBody(session, routine, withCode);
    makeBody(session, routine, prototype, pool, withCode);
}

void ob_del_routine(obThis* session, ob_routine* routine) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_del_routine");
    freeBody(session, routine, true);
    kzstg_fee(session->heap, std::exchange(routine->source, nullptr));
    routine->sourceLength = 0;
}

uint16_t ob_search_routlist(obThis* session, ob_routlist* list, uint16_t prototype) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_search_routlist");
    for (uint32_t i = 0; i < list->used; ++i)
        if (list->headers[i].prototype == prototype) return static_cast<uint16_t>(i + 1);
    return no_symbol;
}

int32_t ob_clear_routlist_pcode(obThis* session, ob_routlist* list) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_clear_routlist_pcode");
    for (uint32_t i = 0; i < list->used; ++i)
        if (list->routines[i].pcode) clearCode(session, list->routines[i].pcode);
    return 1;
}

// ---- p-code

ob_pcode_blk* ob_init_pcode_blk(obThis* session, uint32_t size1, uint32_t size2, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_init_pcode_blk");
    auto* code = newRecord<ob_pcode_blk>(session->heap, pool);
    if (!code) return nullptr;
    code->sizes[0] = size1;
    code->sizes[1] = size2;
    return code;
}

void ob_del_pcode_blk(obThis* session, ob_pcode_blk* code) {
    TraceBlock trace(session->trace_ctx, trace_lists, "ob_del_pcode_blk");
    if (!code) return;
    clearCode(session, code);
    kzstg_fee(session->heap, code);
}

// ---- stored form

int32_t ob_pcode_write(obThis* session, ob_pcode_blk* code) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_pcode_write");
    if (code->codeLength > UINT16_MAX || code->lineCount > UINT16_MAX) return status_not_written;
    code->storedLength = static_cast<uint16_t>(code->codeLength);
    code->storedLineCount = static_cast<uint16_t>(code->lineCount);
    int32_t status = ob_write(session, code, 3 * sizeof(uint16_t));
    if (status || code->codeLength == 0) return status;
    status = ob_write(session, code->code, code->codeLength);
    return status ? status : ob_write(session, code->lines, code->lineCount * sizeof(ob_line_row));
}

ob_pcode_blk* ob_pcode_read(obThis* session, uint32_t size1, uint32_t size2, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_pcode_read");
    EntryReader reader(session, io_pcode);
    ob_pcode_blk* code = ob_init_pcode_blk(session, size1, size2, pool);
    if (!code || !reader.read(code, 3 * sizeof(uint16_t))) return nullptr;
    if (code->storedLength == 0) return code;
    if (code->storedLength % sizeof(uint16_t)) return nullptr;
    code->code = reader.readArray<uint16_t>(code->storedLength / sizeof(uint16_t), pool);
    code->lines = reader.readArray<ob_line_row>(code->storedLineCount, pool);
    code->codeLength = code->storedLength;
    code->lineCount = code->storedLineCount;
    return reader.failed() ? nullptr : code;
}

int32_t ob_routlist_write(obThis* session, ob_routlist* list) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_routlist_write");
    const auto count = static_cast<uint16_t>(list->used);
    int32_t status = ob_write(session, &count, sizeof count);
    if (!status) status = ob_write(session, list->headers, count * sizeof(ob_routine_header));
    for (uint32_t i = 0; !status && i < count; ++i) {
        ob_routine& routine = list->routines[i];
        if (routine.header->hasBody == no_body) continue;
        status = ob_pcode_write(session, routine.pcode);
        if (!status) status = ob_looksym_write(session, &routine.names);
        if (!status) status = ob_const_write(session, routine.constants);
    }
    return status;
}

ob_routlist* ob_routlist_read(obThis* session, uint32_t step, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_routlist_read");
    EntryReader reader(session, io_routines);
    const uint32_t count = reader.read<uint16_t>();
    ob_routlist* list = ob_init_routlist(session, step, pool);
    if (!list) return nullptr;
    list->headers = reader.readArray<ob_routine_header>(count, pool);
    if (reader.failed()) return nullptr;
    list->headerBytes = count * sizeof(ob_routine_header);
    if (count == 0) return list;
    if (!resize(session, list->routines, list->routineBytes, count, pool)) return nullptr;
    list->capacity = static_cast<uint16_t>(count);
    list->used = count;
    connectHeaders(list);
    for (uint32_t i = 0; i < count; ++i) {
        ob_routine& routine = list->routines[i];
        if (routine.header->hasBody > has_body) return nullptr;
        if (routine.header->hasBody == no_body) continue;
        routine.pcode = ob_pcode_read(session, usual_code_size, usual_line_count, pool);
        if (!routine.pcode || ob_looksym_read(session, &routine.names, pool)) return nullptr;
        routine.constants = ob_const_read(session, 100, pool, 1);
        if (!routine.constants) return nullptr;
    }
    return list;
}
