// Display formats, validation rules and edit styles that a database keeps for its columns.

#include "database/definitions.h"
#include "database/catalogue.h"
#include "database/memory.h"
#include "database/request.h"

using namespace database;

namespace {

// The old hash goes first, so definitions from an earlier load don't outlive a new request. The
// table is a reference to the block's own member.
int32_t load(DBI_TRANS_BLOCK* block, DBI_REQUEST request, SH_HASH*& table) {
    DBI_FreeValidHash(block, &table);
    if (block->noAttributes) {
        // The driver isn't asked here, so the status of a success is set by hand, or that of an
        // earlier request would remain.
        block->result = 0;
        block->databaseCode = database_code_none;
        return 0;
    }
    table = reinterpret_cast<SH_HASH*>(query(block, request));
    return 0;
}

}   // namespace

KZ_API int32_t DBI_ValidHash(DBI_TRANS_BLOCK* block) {
    return load(block, DBI_REQUEST::validation_rules, block->rules);
}
KZ_API int32_t DBI_FormatHash(DBI_TRANS_BLOCK* block) {
    return load(block, DBI_REQUEST::display_formats, block->formats);
}
KZ_API int32_t DBI_EditStyleHash(DBI_TRANS_BLOCK* block) {
    return load(block, DBI_REQUEST::edit_styles, block->styles);
}

KZ_API int32_t DBI_FreeValidHash(DBI_TRANS_BLOCK* block, SH_HASH** table) {
    if (!*table) return 0;
    // The hash is deleted only after the walk, which still needs it to find the next item.
    for (void* item = shhash_get_first(*table); item; item = shhash_get_next(*table)) {
        auto* definition = static_cast<DBI_DEFINITION*>(item);
        for (char* text : {definition->name, definition->value, definition->options}) kzstg_fee(block->storage, text);
        kzstg_fee(block->storage, definition);
    }
    shhash_delete(*table);
    *table = nullptr;
    return 0;
}

// Needs the block's storage, so DBI_TerminateSQL calls it before wiping the block.
void database::deleteDefinitions(DBI_TRANS_BLOCK* block) {
    DBI_FreeValidHash(block, &block->rules);
    DBI_FreeValidHash(block, &block->styles);
    DBI_FreeValidHash(block, &block->formats);
}
