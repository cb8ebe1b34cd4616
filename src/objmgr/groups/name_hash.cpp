// From a name to its index: the hash of a table of names (name_tables.h).
//
// A node lies in the hash for each declared name. Its key is its text in the pool of names. Loaded tables are shared by
// threads, so a search changes nothing in them, and who wants the next symbol of a name says which one he has.

#include <cstring>

#include "foundation/containers/hash_table.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/name_tables.h"

namespace {

// Of several symbols with that name the one with the lowest index above `after`; with -1 the first of all.
OB_SYM_NODE* findAfter(const OB_SYMTAB* symbols, const char* name, int32_t after) {
    OB_SYM_NODE* first = nullptr;
    for (OB_SYM_NODE* node : itemsOf<OB_SYM_NODE>(hash_table::chainOf(symbols->nodes, name)))
        if (node->index > after && (!first || node->index < first->index) &&
            std::strcmp(symbols->names->textAt(node->name), name) == 0)
            first = node;
    return first;
}

uint16_t indexOf(const OB_SYM_NODE* node) {
    return node ? node->index : no_symbol;
}

// The hash, to be changed. That of a group from the library's image doesn't know where the key routine lies.
SH_HASH* nodesOf(const obThis* session, const OB_SYMTAB* symbols) {
    symbols->nodes->key = session->symtab_keyfn;
    return symbols->nodes;
}

OB_SYM_NODE* insert(obThis* session, OB_SYMTAB* symbols, uint32_t name, uint16_t index) {
    auto* node = newRecord<OB_SYM_NODE>(session->heap, symbols->pool);
    if (!node) return nullptr;
    *node = {index, name};
    SH_HASH* nodes = nodesOf(session, symbols);
    if (nodes->count >= 4u * static_cast<uint32_t>(nodes->bucketCount))
        hash_table::addBuckets(nodes, nodes->bucketCount * 8 + 1);
    if (shhash_insert(nodes, node)) return node;
    kzstg_fee(session->heap, node);
    return nullptr;
}

uint32_t store(obThis* session, OB_SYMTAB* symbols, const char* name) {
    return ob_add_const_data(session, symbols->names, name, constant_text, 1,
                             static_cast<uint32_t>(std::strlen(name)) + 1);
}

// Takes the node out of the hash, which then stands on its place.
bool unlink(obThis* session, OB_SYMTAB* symbols, const char* name, const OB_SYM_NODE* node) {
    SH_HASH* nodes = nodesOf(session, symbols);
    void* item = shhash_search(nodes, name);
    while (item && item != node) item = shhash_searchNext(nodes, name);
    return item && shhash_remove(nodes);
}

void remove(obThis* session, OB_SYMTAB* symbols, const char* name, OB_SYM_NODE* node) {
    if (node && unlink(session, symbols, name, node)) ob_sym_node_del(session, node);
}

}   // namespace

void* name_tables::ob_looksym_keyfunc(void* node, void* names) {
    return static_cast<OB_CONPOOL*>(names)->at<char>(static_cast<OB_SYM_NODE*>(node)->name);
}

OB_SYMTAB* name_tables::ob_init_symtab(obThis* session, uint32_t buckets, OB_CONPOOL* names, STG_POOL* pool) {
    auto* symbols = names ? newRecord<OB_SYMTAB>(session->heap, pool) : nullptr;
    if (!symbols) return nullptr;
    const uint32_t count = buckets ? buckets : 1;
    *symbols = {shhash_new_arg(static_cast<int32_t>(count), session->symtab_keyfn, 0, 0, session->heap, pool, names),
                count, 0, names, pool};
    if (symbols->nodes) return symbols;
    kzstg_fee(session->heap, symbols);
    return nullptr;
}

void name_tables::ob_del_symtab(obThis* session, OB_SYMTAB* symbols) {
    if (!symbols) return;
    shhash_traversal(symbols->nodes, session, [](void* node, void* owner) {
        ob_sym_node_del(static_cast<obThis*>(owner), static_cast<OB_SYM_NODE*>(node));
        return 1;
    });
    shhash_delete(symbols->nodes);
    kzstg_fee(session->heap, symbols);
}

void ob_sym_node_del(obThis* session, OB_SYM_NODE* node) {
    kzstg_fee(session->heap, node);
}

OB_SYM_NODE* name_tables::ob_sym_declare(obThis* session, OB_SYMTAB* symbols, const char* name, int32_t* status) {
    *status = name_declared;
    OB_SYM_NODE* known = findAfter(symbols, name, -1);
    if (!known) return ob_dup_sym_declare(session, symbols, name, status);
    if (!session->declare_flag) return known;
    *status = name_known;
    return nullptr;
}

OB_SYM_NODE* name_tables::ob_dup_sym_declare(obThis* session, OB_SYMTAB* symbols, const char* name, int32_t* status) {
    const uint32_t position = symbols->nextIndex < no_symbol ? store(session, symbols, name) : no_position;
    OB_SYM_NODE* node = position == no_position
                            ? nullptr
                            : insert(session, symbols, position, static_cast<uint16_t>(symbols->nextIndex));
    *status = node ? name_declared : name_not_stored;
    if (node) ++symbols->nextIndex;
    return node;
}

uint16_t name_tables::ob_sym_reference(obThis*, OB_SYMTAB* symbols, const char* name) {
    return indexOf(findAfter(symbols, name, -1));
}

uint16_t name_tables::ob_sym_next_reference(obThis*, OB_SYMTAB* symbols, const char* name, uint16_t after) {
    return indexOf(findAfter(symbols, name, after));
}

void name_tables::ob_sym_delete(obThis* session, OB_SYMTAB* symbols, const char* name) {
    remove(session, symbols, name, findAfter(symbols, name, -1));
}

void name_tables::ob_sym_delete_dup(obThis* session, OB_SYMTAB* symbols, const char* name, uint16_t index) {
    OB_SYM_NODE* node = findAfter(symbols, name, index - 1);
    if (node && node->index == index) remove(session, symbols, name, node);
}

OB_SYM_NODE* name_tables::ob_sym_rename(obThis* session, OB_SYMTAB* symbols, const char* name, const char* newName,
                                        int32_t* status) {
    OB_SYM_NODE* node = findAfter(symbols, name, -1);
    *status = name_no_table;
    if (!node) return nullptr;
    *status = name_not_stored;
    const uint32_t position = store(session, symbols, newName);
    if (position == no_position || !unlink(session, symbols, name, node)) return nullptr;
    node->name = position;
    if (!shhash_insert(symbols->nodes, node)) return nullptr;
    *status = name_declared;
    return node;
}

void name_tables::ob_build_symtab_node(obThis* session, OB_SYMTAB* symbols, uint32_t name, uint16_t index) {
    insert(session, symbols, name, index);
}
