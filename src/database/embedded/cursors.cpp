#include "database/embedded/cursors.h"

#include <cstring>

#include "database/connection.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"

using namespace database;

namespace embedded_sql {

namespace {

constexpr uint32_t text_cursor_open = 25703, text_procedure_executed = 25704, text_cursor_closed = 25012,
                   text_procedure_not_executed = 25013;

RTDB_CURSOR* search(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration) {
    const Compiled compiled(session, declaration);
    for (auto* cursor : itemsOf<RTDB_CURSOR>(entry->cursors))
        if (cursor->key == declaration->key && std::strcmp(cursor->name, compiled.name()) == 0) return cursor;
    return nullptr;
}

}   // namespace

RTDB_CURSOR* openCursor(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration,
                        RTDB_CURSOR_KIND kind) {
    RTDB_CURSOR* cursor = search(session, entry, declaration);
    if (!cursor) refuse(session, entry->object, kind == cursor_kind ? text_cursor_closed : text_procedure_not_executed);
    return cursor;
}

bool isOpen(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration, RTDB_CURSOR_KIND kind) {
    if (!search(session, entry, declaration)) return false;
    refuse(session, entry->object, kind == cursor_kind ? text_cursor_open : text_procedure_executed);
    return true;
}

RTDB_CURSOR* addCursor(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration,
                       RTDB_CURSOR_KIND kind) {
    if (!entry->cursors) entry->cursors = shlist_new(session->heap, nullptr);
    auto* cursor = newPiece<RTDB_CURSOR>(session->heap, nullptr);
    char* name = cursor ? kzstg_strdup(session->heap, Compiled(session, declaration).name(), nullptr) : nullptr;
    if (!name || !entry->cursors || !shlist_insert(entry->cursors, cursor)) {
        kzstg_fee(session->heap, name);
        kzstg_fee(session->heap, cursor);
        return nullptr;
    }
    cursor->kind = kind;
    cursor->name = name;
    cursor->key = declaration->key;
    DBI_CursorConnect(entry->block, &cursor->connection);
    connectionOf(entry, cursor)->scrolls = declaration->scrolls != 0;
    return cursor;
}

void closeCursor(obThis* session, RTDB_TRANS_ENTRY* entry, RTDB_CURSOR* cursor) {
    removeFrom(entry->cursors, cursor);
    freeItems(connectionOf(entry, cursor), cursor->items, cursor->count);
    DBI_Cancel(connectionOf(entry, cursor));
    if (cursor->connection) DBI_Disconnect(cursor->connection);
    kzstg_fee(session->heap, cursor->name);
    kzstg_fee(session->heap, cursor);
    if (shlist_get_count(entry->cursors)) return;
    shlist_delete(entry->cursors);
    entry->cursors = nullptr;
}

void closeAllCursors(obThis* session, RTDB_TRANS_ENTRY* entry) {
    while (entry->cursors) closeCursor(session, entry, static_cast<RTDB_CURSOR*>(shlist_get_first(entry->cursors)));
}

// ---- buffers

DBI_SELECT_ITEM* describeRows(obThis* session, RTDB_TRANS_ENTRY* entry, DBI_TRANS_BLOCK* block, const char* cursorName,
                              uint32_t* count, bool quiet) {
    constexpr int32_t least_buffer = 40;   // every type but texts and blobs fits
    *count = 0;
    int32_t columns = 0;
    DBI_GetSelectItems(block, &columns);
    if (columns <= 0) {
        if (!quiet) succeeded(session, block, entry->object, false);
        return nullptr;
    }
    *count = static_cast<uint32_t>(columns);
    DBI_SELECT_ITEM* const items = newItems(block, *count);
    DBI_GetSelectInfo(block, items, *count);
    for (uint32_t i = 0; i < *count; ++i) {
        items[i].length = std::max(items[i].length, least_buffer);
        items[i].holdsNumbers = isNumber(items[i].type);
    }
    addBuffers(block, items, *count);
    if (entry->preparesFirst) {
        block->cursorName = cursorName;
        ask(block, DBI_REQUEST::execute_prepared);
        if (!quiet) succeeded(session, block, entry->object, false);
        if (block->databaseCode) {
            freeItems(block, items, *count);
            *count = 0;
            return nullptr;
        }
    }
    return items;
}

DBI_SELECT_ITEM* newItems(DBI_TRANS_BLOCK* block, uint32_t count) {
    const auto size = static_cast<uint32_t>(count * sizeof(DBI_SELECT_ITEM));
    void* const items = kzstg_alc(block->storage, size, nullptr);
    return items ? static_cast<DBI_SELECT_ITEM*>(std::memset(items, 0, size)) : throw std::bad_alloc();
}

void addBuffers(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
        items[i].data = kzstg_alc(block->storage, static_cast<uint32_t>(items[i].length), nullptr);
        items[i].indicator = newPiece<int32_t>(block->storage, nullptr);
        if (items[i].data && items[i].indicator) continue;
        freeItems(block, items, count);
        throw std::bad_alloc();
    }
}

void freeItems(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count) {
    if (!items) return;
    for (uint32_t i = 0; i < count; ++i) {
        kzstg_fee(block->storage, items[i].data);
        kzstg_fee(block->storage, items[i].indicator);
    }
    if (block->items == items) block->items = nullptr;
    kzstg_fee(block->storage, items);
}

}   // namespace embedded_sql
