// Tables of names (name_tables.h): the entries, and the table as a whole.
//
// The entries know the pool and the hash too, since a table of entries can be copied and used alone. The hash is made
// for the first search by name; groups that sessions share get it when they are loaded.

#include "objmgr/groups/name_tables.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <utility>
#include <vector>

#include "foundation/process/trace.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

// Keeps tables of names in three parts: a pool with the texts, a hash from name to index, and an
// array of entries found by that index. Declaring a name stores its text and a node first, then
// makes the entry with the node's index. Only sizes, pool and entries are written out; after
// reading, hasSymbols builds the hash when a name is first needed. Deleting a name leaves its
// entry in place, so the indexes of the others stay good. The hash and the entries both refer to
// the pool, so ob_looksym_free takes all three down together.
constexpr uint32_t entry_size = sizeof(OB_LOOKUP_ENTRY);
// Rounded down, so the casts of lengths to uint16_t below lose nothing. Were an entry 24 bytes,
// the limit would be 2730 entries, or 65520 bytes.
constexpr uint32_t most_entries = UINT16_MAX / entry_size;   // their length is stored in 16 bits

// False when the table is full or memory runs out.
bool makeRoom(obThis* session, OB_LOOKUP* table, uint32_t index) {
    if (index < table->capacity) return true;
    if (index >= most_entries) return false;
    // Grows by the step, but at least to the index and at most to the limit. With capacity 10 and
    // step 5, index 10 gives 15 and index 20 gives 21.
    const uint32_t capacity = std::min(std::max(table->capacity + table->growStep, index + 1), most_entries);
    void* entries = kzstg_realc(session->heap, table->entries, capacity * entry_size, table->pool);
    // The fields are unchanged so far, so the table stays as it was.
    if (!entries) return false;
    // The entries may have moved, so remembered addresses must be given up. A first allocation has
    // none to give up.
    if (table->entries) ++codeGeneration;   // scripts remember where shared variables lie
    table->entries = static_cast<OB_LOOKUP_ENTRY*>(entries);
    // makeEntry asks whether an entry is in use, so the new ones must not hold leftover bytes.
    std::memset(static_cast<void*>(table->entries + table->capacity), 0, (capacity - table->capacity) * entry_size);
    table->capacity = capacity;
    table->bytes = static_cast<uint16_t>(capacity * entry_size);
    return true;
}

// The entry of a declared name. When there is no room for it, the name is given up.
uint16_t makeEntry(obThis* session, OB_LOOKUP* table, const OB_SYM_NODE* node, int32_t* status) {
    // The status was already set by the hash, which also tells why there is no node.
    if (!node) return no_symbol;
    const uint16_t index = node->index;
    if (!makeRoom(session, table, index)) {
        // Otherwise the hash would lead to an index that has no entry. The name is deleted by
        // index, since older symbols may have the same name.
        ob_sym_delete_dup(session, table->symbols, table->names->textAt(node->name), index);
        *status = name_not_stored;
        return no_symbol;
    }
    // A known name comes back with its old index, so the count must not fall: index 2 leaves a
    // count of 5 as it is.
    table->count = std::max<uint32_t>(table->count, index + 1);
    OB_LOOKUP_ENTRY& entry = table->entries[index];
    // An entry in use belongs to a name that was declared before and keeps its cell, declaration
    // and bounds.
    if (!entry.isInUse()) entry = {0, 0, no_position, node->name, {{0}, cell_produced, type_none}};
    return index;
}

// Makes the hash of a table that was read. False when there is none to be had.
bool hasSymbols(obThis* session, OB_LOOKSYM* names) {
    // Without the pool there are no texts to compare, so no hash can be made.
    if (!names->lookup || !names->names) return false;
    if (!names->symbols) {
        // The entries may have a hash already, built for them alone; then it is taken over rather
        // than made twice.
        if (!names->lookup->symbols)
            ob_build_symtab(session, names->hashSize, names->lookup, names->names, names->lookup->pool);
        names->symbols = names->lookup->symbols;
    }
    return names->symbols;
}

const char* nameOf(const OB_LOOKSYM* names, const OB_LOOKUP_ENTRY* entry) {
    return names->names->textAt(entry->name);
}

// The common path of both ways to declare; `declareEntry` decides whether a name that is known may
// get a second symbol.
uint16_t declare(obThis* session, OB_LOOKSYM* names, const char* name, int32_t* status,
                 uint16_t (*declareEntry)(obThis*, OB_LOOKUP*, const char*, int32_t*)) {
    if (hasSymbols(session, names)) return declareEntry(session, names->lookup, name, status);
    *status = name_no_table;
    return no_symbol;
}

// Those of variables are told the other way round.
void setVariableStatus(int32_t status, int32_t* out) {
    // Any other status, such as name_no_table, leaves `*out` as the caller set it; the index
    // no_symbol then tells of the failure.
    if (status == name_declared) *out = 0;
    if (status == name_known) *out = 2;
    if (status == name_not_stored) *out = 1;
}

// Checks entries that were read: the name of each one in use must begin inside the used part of
// the pool, since textAt is later called with it. The mask takes the position out of the stored
// value.
bool areNamesSound(const OB_LOOKUP* table, const OB_CONPOOL* names) {
    return std::all_of(table->entries, table->entries + table->count, [&](const OB_LOOKUP_ENTRY& entry) {
        return !entry.isInUse() || (entry.name & position_bits) < names->dataUsed;
    });
}

}   // namespace

// ---- entries

OB_LOOKUP* name_tables::ob_init_lookup(obThis* session, uint32_t growStep, OB_CONPOOL* names, OB_SYMTAB* symbols,
                                       STG_POOL* pool) {
    // No entries are allocated yet; makeRoom does that for the first name.
    auto* table = newRecord<OB_LOOKUP>(session->heap, pool);
    if (table) *table = {0, nullptr, growStep * entry_size, 0, growStep, 0, symbols, names, pool};
    return table;
}

// Frees neither the pool of names nor the hash, which the entries merely refer to.
void name_tables::ob_del_lookup(obThis* session, OB_LOOKUP* table) {
    if (!table) return;
    kzstg_fee(session->heap, table->entries);
    kzstg_fee(session->heap, table);
}

// A name that is known gives its old index while the session's declare_flag is off; with the flag
// on the result is no_symbol and the status name_known.
uint16_t name_tables::ob_lookup_declare(obThis* session, OB_LOOKUP* table, const char* name, int32_t* status) {
    return makeEntry(session, table, ob_sym_declare(session, table->symbols, name, status), status);
}

// Makes a new symbol even for a known name; ob_lookup_declare finds the older one first, as it has
// the lower index.
uint16_t name_tables::ob_dup_lookup_declare(obThis* session, OB_LOOKUP* table, const char* name, int32_t* status) {
    return makeEntry(session, table, ob_dup_sym_declare(session, table->symbols, name, status), status);
}

int32_t name_tables::ob_lookup_rename(obThis* session, OB_LOOKUP* table, const char* name, const char* newName) {
    if (!table->symbols) return name_no_table;
    int32_t status;
    const OB_SYM_NODE* node = ob_sym_rename(session, table->symbols, name, newName, &status);
    // The index stays the same, but the new text lies elsewhere in the pool, so the entry has to
    // follow the node. Of several symbols with that name only the first is renamed.
    if (node) table->entries[node->index].name = node->name;
    return status;
}

// Copies the entries byte by byte, while the pool of names and the hash stay shared with the
// original. Whatever the cells point to is shared too, so only one of the two tables may free the
// values.
OB_LOOKUP* ob_lookup_copy(obThis* session, OB_LOOKUP* table, STG_POOL* pool) {
    auto* copy = newRecord<OB_LOOKUP>(session->heap, pool);
    if (!copy) return nullptr;
    *copy = *table;
    copy->pool = pool;
    // The copy has no spare room, so the next new name makes it grow.
    copy->capacity = table->count;
    copy->entries = nullptr;
    if (table->count == 0) return copy;
    const uint32_t length = table->count * entry_size;
    copy->entries = static_cast<OB_LOOKUP_ENTRY*>(kzstg_alc(session->heap, length, pool));
    if (copy->entries) {
        std::memcpy(static_cast<void*>(copy->entries), table->entries, length);
        return copy;
    }
    kzstg_fee(session->heap, copy);
    return nullptr;
}

// Writes the length in bytes and then the entries up to `count`; the spare capacity is left out,
// which is why `bytes` is set anew first.
int32_t name_tables::ob_lookup_write(obThis* session, OB_LOOKUP* table) {
    table->bytes = static_cast<uint16_t>(table->count * entry_size);
    const int32_t status = ob_write(session, &table->bytes, sizeof table->bytes);
    return status ? status : ob_write(session, table->entries, table->bytes);
}

// Reads what ob_lookup_write wrote. The table has no pool and no hash yet; ob_build_symtab sets
// both.
OB_LOOKUP* name_tables::ob_lookup_read(obThis* session, uint32_t growStep, STG_POOL* pool) {
    EntryReader reader(session, io_symbols);
    const auto length = reader.read<uint16_t>();
    OB_LOOKUP* table = ob_init_lookup(session, growStep, nullptr, nullptr, pool);
    // A length that isn't a whole number of entries is refused: at 24 bytes each, 72 would be 3
    // entries and 70 an error.
    if (!table || length % entry_size) return nullptr;
    table->bytes = length;
    table->count = table->capacity = length / entry_size;
    table->entries = reader.readArray<OB_LOOKUP_ENTRY>(table->count, pool);
    // One test at the end covers the length as well as the entries.
    return reader.failed() ? nullptr : table;
}

// A deleted name is not found again.
void name_tables::ob_build_symtab(obThis* session, uint32_t buckets, OB_LOOKUP* table, OB_CONPOOL* names,
                                  STG_POOL* pool) {
    table->names = names;
    // At least one bucket for two entries, so chains stay short: 100 entries with 16 buckets asked
    // for get 50.
    OB_SYMTAB* symbols = ob_init_symtab(session, std::max(buckets, table->count / 2), names, pool);
    if (!symbols) return;
    // New names go on behind all entries, those of deleted names included, so no index is given
    // out twice.
    symbols->nextIndex = table->count;
    for (uint32_t i = 0; i < table->count; ++i)
        if (table->entries[i].isInUse())
            ob_build_symtab_node(session, symbols, table->entries[i].name, static_cast<uint16_t>(i));
    // Attached only when filled; until then the table counts as having no hash.
    table->symbols = symbols;
}

// ---- tables

void name_tables::ob_looksym_init(obThis* session, OB_LOOKSYM* names, uint16_t hashSize, uint16_t lookupSize,
                                  uint16_t poolSize, STG_POOL* pool) {
    *names = {lookupSize, poolSize, hashSize, nullptr, ob_init_conpool(session, poolSize, pool), nullptr};
    // The pool was made first because hash and entries both take it. There is no status: what
    // couldn't be made is left null, and hasSymbols tests for that.
    names->symbols = ob_init_symtab(session, hashSize, names->names, pool);
    names->lookup = ob_init_lookup(session, lookupSize, names->names, names->symbols, pool);
}

void name_tables::ob_looksym_clear(obThis* session, OB_LOOKSYM* names) {
    // The storage pool is known only through the entries, so it is fetched before they are freed.
    // The three sizes outlive the freeing and serve for the new table.
    STG_POOL* pool = names->lookup ? names->lookup->pool : nullptr;
    ob_looksym_free(session, names);
    ob_looksym_init(session, names, names->hashSize, names->lookupSize, names->poolSize, pool);
}

// Doesn't free what the cells own, so ob_looksym_free_values has to run before, while the entries
// exist.
void name_tables::ob_looksym_free(obThis* session, OB_LOOKSYM* names) {
    // A hash built for the entries alone may be known only to them; when both know it, it is the
    // same one and is freed once.
    OB_SYMTAB* symbols = names->symbols ? names->symbols : names->lookup ? names->lookup->symbols : nullptr;
    ob_del_symtab(session, symbols);
    ob_del_lookup(session, std::exchange(names->lookup, nullptr));
    ob_del_conpool(session, std::exchange(names->names, nullptr));
    names->symbols = nullptr;
}

// A variable that stands for another place owns nothing. A read-only argument owns what was made for it: an object's
// reference, a double or a decimal.
void name_tables::ob_looksym_free_values(obThis* session, OB_LOOKSYM* names) {
    if (!names->lookup) return;
    // Deleted entries are visited too, since ob_looksym_delete leaves their value in the cell.
    for (uint32_t i = 0; i < names->lookup->count; ++i) {
        OB_DATA_NODE* cell = &names->lookup->entries[i].cell;
        const uint16_t passing = cell->flags & cell_passing;
        const bool isMade = !cell->isArray() && ((cell->type >= 0x4000 && cell->style() == ptr_style) ||
                                                 cell->type == type_double || cell->type == type_decimal);
        // A read-only double is freed, a read-only integer is not, and a cell with any other
        // passing flag is skipped whatever its type.
        if (passing && !(passing == cell_readonly && isMade)) continue;
        if (ot_type_loc(session, cell) == 1) ot_free_out_node(session, cell);
    }
}

int32_t name_tables::ob_looksym_write(obThis* session, OB_LOOKSYM* names) {
    // Writes the first three fields of OB_LOOKSYM, the sizes, straight from memory, so moving them
    // or putting a field before them changes the stored form. The reader expects the same order:
    // sizes, pool, entries.
    int32_t status = ob_write(session, names, 3 * sizeof(uint16_t));
    if (!status) status = ob_const_write(session, names->names);
    return status ? status : ob_lookup_write(session, names->lookup);
}

// Returns 0 or 1. After a failure `names` may hold the parts read so far, which ob_looksym_free
// can take down.
int32_t name_tables::ob_looksym_read(obThis* session, OB_LOOKSYM* names, STG_POOL* pool) {
    EntryReader reader(session, io_symbols);
    *names = {};
    reader.read(names, 3 * sizeof(uint16_t));
    if (reader.failed()) return 1;
    names->names = ob_const_read(session, names->poolSize, pool, 1);
    if (!names->names) return 1;
    names->lookup = ob_lookup_read(session, names->lookupSize, pool);
    // Only now are both the entries and the pool there to be compared.
    return names->lookup && areNamesSound(names->lookup, names->names) ? 0 : 1;
}

// ---- names

uint16_t name_tables::ob_looksym_declare(obThis* session, OB_LOOKSYM* names, const char* name, int32_t* status) {
    return declare(session, names, name, status, ob_lookup_declare);
}

uint16_t name_tables::ob_looksym_dup_declare(obThis* session, OB_LOOKSYM* names, const char* name, int32_t* status) {
    return declare(session, names, name, status, ob_dup_lookup_declare);
}

uint16_t ob_looksym_reference(obThis* session, OB_LOOKSYM* names, const char* name) {
    return hasSymbols(session, names) ? ob_sym_reference(session, names->symbols, name) : no_symbol;
}

// The caller keeps the place of the search: for a name at 2, 5 and 9, `after` 2 gives 5, and
// `after` 9 gives no_symbol.
uint16_t name_tables::ob_looksym_next_reference(obThis* session, OB_LOOKSYM* names, const char* name, uint16_t after) {
    return hasSymbols(session, names) ? ob_sym_next_reference(session, names->symbols, name, after) : no_symbol;
}

int32_t name_tables::ob_looksym_rename(obThis* session, OB_LOOKSYM* names, const char* name, const char* newName) {
    return hasSymbols(session, names) ? ob_lookup_rename(session, names->lookup, name, newName) : name_no_table;
}

void ob_looksym_delete(obThis* session, OB_LOOKSYM* names, uint16_t index) {
    OB_LOOKUP_ENTRY* entry = names->at(index);
    if (!entry || !entry->isInUse()) return;
    // Deletes by index, so other symbols of the same name stay. This comes before the flag is
    // cleared, and the entry still supplies the name.
    if (hasSymbols(session, names)) ob_sym_delete_dup(session, names->symbols, nameOf(names, entry), index);
    // Without this flag a hash that is built later leaves the name out, and makeEntry would treat
    // the entry as new.
    entry->cell.flags &= static_cast<uint16_t>(~cell_produced);
}

// ---- variables

uint16_t name_tables::ob_var_declare(obThis* session, OB_LOOKSYM* names, const char* name, uint16_t flags,
                                     uint16_t declaration, uint16_t type, int32_t* status) {
    int32_t declared = name_declared;
    const uint16_t index = ob_looksym_declare(session, names, name, &declared);
    setVariableStatus(declared, status);
    if (index == no_symbol) return no_symbol;
    // Fetched only after the declaration, which may have moved the entries.
    OB_LOOKUP_ENTRY& entry = *names->at(index);
    // This also resets the cell of a name that was known and accepted again.
    ot_init_data_node(session, &entry.cell, type, flags | cell_produced);
    entry.declaration = declaration;
    return index;
}

uint16_t name_tables::ob_array_declare(obThis* session, OB_LOOKSYM* names, const char* name, uint16_t flags,
                                       uint16_t declaration, uint16_t type, const OB_ARRAY_DEF* bounds,
                                       int32_t* status) try {
    int32_t declared = name_declared;
    const uint16_t index = ob_looksym_declare(session, names, name, &declared);
    setVariableStatus(declared, status);
    if (index == no_symbol) return no_symbol;

    // The definition is a header followed by one record per dimension, so two dimensions take the
    // header and two records.
    const uint32_t length = sizeof(OB_ARRAY_DEF) + bounds->dimensions() * sizeof(OB_ARRAY_DIM);
    // `bounds` is const and its flags must differ, so a copy is changed and stored in the pool.
    std::vector<uint8_t> definition(length);
    std::memcpy(definition.data(), bounds, length);
    reinterpret_cast<OB_ARRAY_DEF*>(definition.data())->flags = flags & static_cast<uint16_t>(~cell_array);
    const uint32_t position =
        ob_add_const_data(session, names->names, definition.data(), constant_array_definition, 1, length);
    if (position == no_position) {
        // The name was declared already; without its bounds it must not remain as an array.
        ob_looksym_delete(session, names, index);
        *status = 1;
        return no_symbol;
    }
    OB_LOOKUP_ENTRY& entry = *names->at(index);
    entry.cell = {{0}, static_cast<uint16_t>(flags | cell_produced), type};
    entry.cell.setStyle(ptr_style);
    entry.declaration = declaration;
    // A position in the pool, not a pointer.
    entry.bounds = position;
    return index;
} catch (const std::exception&) {
    *status = 1;
    return no_symbol;
}

uint16_t name_tables::ob_var_reference(obThis* session, OB_LOOKSYM* names, const char* name, uint16_t* type,
                                       uint16_t* flags) {
    const uint16_t index = ob_looksym_reference(session, names, name);
    // `*type` and `*flags` stay as they were when the name isn't found.
    if (index == no_symbol) return no_symbol;
    *type = names->at(index)->cell.type;
    *flags = names->at(index)->cell.flags;
    return index;
}
