// Every insertion goes next to the cursor, so an empty list is the only one that accepts an item without
// being positioned. Nodes come from the list's own pool and usually go with it.

#include "foundation/containers/list.h"
#include "foundation/containers/sorting.h"

#include "platform/text.h"

namespace {

SH_NODE* newNode(SH_LIST* list, void* item) {
    auto* node = newRecord<SH_NODE>(list->context, list->pool);
    if (node) node->item = item;
    return node;
}

// A list with items loses its position when a walk passes either end or its last node is removed;
// insertion at the cursor is then refused.
bool acceptsAtCursor(const SH_LIST* list) {
    return list && (list->current || list->count == 0);
}

// Closes the ring around the node; `before` is null in an empty list.
void link(SH_LIST* list, SH_NODE* node, SH_NODE* before) {
    // Behind the last node and before the first are the same place in the ring, so in a list with
    // items the caller must set `first` or `last` itself.
    if (before) {
        node->prev = before;
        node->next = before->next;
    } else {
        node->prev = node->next = node;
        list->first = list->last = node;
    }
    // The new node's own pointers must be set by now, since its neighbours are reached through
    // them. A lone node is its own neighbour.
    node->prev->next = node;
    node->next->prev = node;
    list->current = node;
    ++list->count;
}

// Goes by the count, since a ring has no null at its end. The list itself remains usable and
// empty.
void freeNodes(SH_LIST* list) {
    SH_NODE* node = list->first;
    for (uint32_t left = list->count; left; --left) {
        SH_NODE* next = node->next;
        kzstg_fee(list->context, node);
        node = next;
    }
    list->first = list->last = list->current = nullptr;
    list->count = 0;
}

void* moveTo(SH_LIST* list, SH_NODE* node) {
    list->current = node;
    return node ? node->item : nullptr;
}

// The order used when the caller gives no comparison; the items must then be texts.
int32_t compareAsText(void*, void* a, void* b) {
    return lstrcmpA(static_cast<const char*>(a), static_cast<const char*>(b));
}

// The caller's two-argument comparison travels in the parameter, so that both forms of sorting
// share one path.
int32_t compareWithoutParameter(void* compare, void* a, void* b) {
    return reinterpret_cast<SH_COMPARE>(compare)(a, b);
}

}   // namespace

SH_LIST* shlist_new(STG_CONTEXT* context, STG_POOL* pool) {
    auto* list = newRecord<SH_LIST>(context, pool);
    if (!list) return nullptr;
    list->context = context;
    list->pool = pool;
    return list;
}

int32_t shlist_delete(SH_LIST* list) {
    if (!list) return 0;
    freeNodes(list);
    kzstg_fee(list->context, list);
    return 1;
}

// The items must come from the storage of the list's context. Freeing them during the walk is
// possible because it reads only the nodes to move on. The result is 0 in every case.
int32_t shlist_deleteFree(SH_LIST* list) {
    for (void* item : itemsOf<void>(list)) kzstg_fee(list->context, item);
    shlist_delete(list);
    return 0;
}

int32_t shlist_insert(SH_LIST* list, void* item) {
    if (!list) return 0;
    // In an empty list this sets null, which acceptsAtCursor allows at a count of 0.
    list->current = list->last;
    return shlist_addafter(list, item);
}

int32_t shlist_insert_at_curr(SH_LIST* list, void* item) {
    return shlist_addafter(list, item);
}

int32_t shlist_addafter(SH_LIST* list, void* item) {
    // Asked before the node is allocated, so a refusal costs no memory.
    if (!acceptsAtCursor(list)) return 0;
    return shlist_putafter(list, newNode(list, item));
}

int32_t shlist_putafter(SH_LIST* list, SH_NODE* node) {
    if (!node) return 0;
    if (!acceptsAtCursor(list)) {
        // The list may be null here, so its context cannot be used.
        kzstg_fee(nullptr, node);
        return 0;
    }
    // Must be asked before link, which moves the cursor to the new node. In an empty list both are
    // null and the answer is true.
    bool atEnd = list->current == list->last;
    link(list, node, list->current);
    if (atEnd) list->last = node;
    return 1;
}

int32_t shlist_addbefore(SH_LIST* list, void* item) {
    if (!acceptsAtCursor(list)) return 0;
    SH_NODE* node = newNode(list, item);
    if (!node) return 0;
    bool atStart = list->current == list->first;
    // For the first node, `prev` is the last one: with the cursor on A in A B C, the new node goes
    // between C and A and then becomes `first`.
    link(list, node, list->current ? list->current->prev : nullptr);
    if (atStart) list->first = node;
    return 1;
}

void* shlist_remove(SH_LIST* list) {
    SH_NODE* node = shlist_curr_node(list);
    if (!node) return nullptr;
    // The cursor moves on to the successor: removing B from A B C leaves it on C, and removing C
    // leaves the list unpositioned. A shlist_get_next after removing B would therefore step past
    // C.
    list->current = node == list->last ? nullptr : node->next;
    if (list->count == 1) {
        list->first = list->last = nullptr;
    } else {
        if (node == list->first) list->first = node->next;
        if (node == list->last) list->last = node->prev;
        node->prev->next = node->next;
        node->next->prev = node->prev;
    }
    --list->count;
    void* item = node->item;
    kzstg_fee(list->context, node);
    return item;
}

void* shlist_get_first(SH_LIST* list) {
    return list ? moveTo(list, list->first) : nullptr;
}

void* shlist_get_last(SH_LIST* list) {
    return list ? moveTo(list, list->last) : nullptr;
}

// Stepping past the last node unpositions the list instead of going round the ring, and further
// calls keep returning null. A null item looks the same as the end; shlist_curr_node tells them
// apart.
void* shlist_get_next(SH_LIST* list) {
    SH_NODE* node = shlist_curr_node(list);
    return node ? moveTo(list, node == list->last ? nullptr : node->next) : nullptr;
}

void* shlist_get_prev(SH_LIST* list) {
    SH_NODE* node = shlist_curr_node(list);
    return node ? moveTo(list, node == list->first ? nullptr : node->prev) : nullptr;
}

void* shlist_get_curr(SH_LIST* list) {
    SH_NODE* node = shlist_curr_node(list);
    return node ? node->item : nullptr;
}

void shlist_update(SH_LIST* list, void* item) {
    if (SH_NODE* node = shlist_curr_node(list)) node->item = item;
}

uint32_t shlist_get_count(SH_LIST* list) {
    return list ? list->count : 0;
}

SH_NODE* shlist_curr_node(SH_LIST* list) {
    return list ? list->current : nullptr;
}

SH_NODE* shlist_get_handle(SH_LIST* list) {
    return shlist_curr_node(list);
}

// The node must belong to this list, which is not checked; null unpositions it.
SH_LIST* shlist_set_current(SH_LIST* list, SH_NODE* node) {
    if (list) list->current = node;
    return list;
}

// Returns the last visitor's answer, 1 for an empty list and 0 for a null one. The cursor is not
// moved. A visitor must not remove the node after its own, as that one is already held.
int32_t shlist_traversal(SH_LIST* list, void* argument, int32_t (*visit)(void* item, void* argument)) {
    if (!list) return 0;
    int32_t result = 1;
    // The next node is taken before the call, so that a visitor may remove the node it was called for.
    for (SH_NODE* node = list->first; node && result;) {
        SH_NODE* next = node == list->last ? nullptr : node->next;
        result = visit(node->item, argument);
        node = next;
    }
    return result;
}

void** shlist_sort(SH_LIST* list, int32_t (*compare)(void* a, void* b), uint32_t flags) {
    return shlist_sort_param(list, reinterpret_cast<void*>(compare), compare ? compareWithoutParameter : nullptr,
                             flags);
}

// The sorted array belongs to the caller unless shlist_sort_free_array is set. Null comes back for
// an empty list, for lack of memory and with that flag, so it does not tell failure from success.
// If the array cannot be allocated, the list is unchanged whatever the flags.
void** shlist_sort_param(SH_LIST* list, void* parameter, int32_t (*compare)(void* parameter, void* a, void* b),
                         uint32_t flags) {
    if (!shlist_get_count(list)) return nullptr;
    auto** sorted = static_cast<void**>(kzstg_alc(list->context, list->count * sizeof(void*), list->pool));
    if (!sorted) return nullptr;
    uint32_t count = 0;
    for (void* item : itemsOf<void>(list)) sorted[count++] = item;
    sh_heapsort_param(parameter, sorted, count, compare ? compare : compareAsText);

    // Rebuilding wins when shlist_sort_empty is set too. With neither flag the list keeps its old
    // order and only the array is sorted.
    if (flags & shlist_sort_rebuild) {
        // The nodes stay and take the items in their new order: nothing here can run out of memory.
        SH_NODE* node = list->first;
        for (uint32_t i = 0; i < count; ++i, node = node->next) node->item = sorted[i];
        list->current = list->last;
    } else if (flags & shlist_sort_empty) {
        // Only the nodes go; the items live on in the array.
        freeNodes(list);
    }
    // Flags 1 + 2 = 3 thus sort the list in place and return null.
    if (!(flags & shlist_sort_free_array)) return sorted;
    kzstg_fee(list->context, sorted);
    return nullptr;
}
