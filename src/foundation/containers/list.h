// The list with a cursor.
//
// A list is a ring of nodes with one cursor that all positional operations move. Its items are opaque
// pointers that stay the caller's.

#pragma once

#include "foundation/memory/storage.h"

struct SH_NODE {
    SH_NODE* prev;
    SH_NODE* next;
    void* item;
};

struct SH_LIST {
    SH_NODE* first;
    SH_NODE* last;
    SH_NODE* current;   // null when not positioned
    STG_CONTEXT* context;
    STG_POOL* pool;
    uint32_t count;
};

KZ_API SH_LIST* shlist_new(STG_CONTEXT* context, STG_POOL* pool);
KZ_API int32_t shlist_delete(SH_LIST* list);
KZ_API int32_t shlist_deleteFree(SH_LIST* list);           // the items too
KZ_API int32_t shlist_insert(SH_LIST* list, void* item);   // at the end
KZ_API int32_t shlist_insert_at_curr(SH_LIST* list, void* item);
KZ_API int32_t shlist_addafter(SH_LIST* list, void* item);
KZ_API int32_t shlist_putafter(SH_LIST* list, SH_NODE* node);   // takes the node over, frees it on refusal
KZ_API int32_t shlist_addbefore(SH_LIST* list, void* item);
KZ_API void* shlist_remove(SH_LIST* list);   // at the cursor; returns the item
KZ_API void* shlist_get_first(SH_LIST* list);
KZ_API void* shlist_get_last(SH_LIST* list);
KZ_API void* shlist_get_next(SH_LIST* list);
KZ_API void* shlist_get_prev(SH_LIST* list);
KZ_API void* shlist_get_curr(SH_LIST* list);
KZ_API void shlist_update(SH_LIST* list, void* item);
KZ_API uint32_t shlist_get_count(SH_LIST* list);
KZ_API SH_NODE* shlist_curr_node(SH_LIST* list);
KZ_API SH_NODE* shlist_get_handle(SH_LIST* list);
KZ_API SH_LIST* shlist_set_current(SH_LIST* list, SH_NODE* node);
KZ_API int32_t shlist_traversal(SH_LIST* list, void* argument, int32_t (*visit)(void* item, void* argument));

inline constexpr uint32_t shlist_sort_rebuild = 1, shlist_sort_free_array = 2, shlist_sort_empty = 4;
KZ_API void** shlist_sort(SH_LIST* list, int32_t (*compare)(void* a, void* b), uint32_t flags);
KZ_API void** shlist_sort_param(SH_LIST* list, void* parameter, int32_t (*compare)(void* parameter, void* a, void* b),
                                uint32_t flags);

// Walks a list without its cursor: `for (auto* name : itemsOf<char>(list))`. A null list is empty.
template <class Item>
class ListItems {
public:
    class Position {
    public:
        Position(SH_LIST* list, SH_NODE* node) : list_(list), node_(node) {}
        Item* operator*() const { return static_cast<Item*>(node_->item); }
        Position& operator++() {
            node_ = node_ == list_->last ? nullptr : node_->next;
            return *this;
        }
        bool operator!=(const Position& other) const { return node_ != other.node_; }

    private:
        SH_LIST* list_;
        SH_NODE* node_;
    };

    explicit ListItems(SH_LIST* list) : list_(list) {}
    Position begin() const { return {list_, list_ ? list_->first : nullptr}; }
    Position end() const { return {list_, nullptr}; }

private:
    SH_LIST* list_;
};

template <class Item>
ListItems<Item> itemsOf(SH_LIST* list) {
    return ListItems<Item>(list);
}
