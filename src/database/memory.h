// Memory of the database layer: pieces in a storage context, and texts that are wiped before they are freed.

#pragma once

#include <cstring>
#include <memory>
#include <new>
#include <string>

#include "foundation/containers/list.h"
#include "foundation/memory/storage.h"
#include "foundation/text/storage_text.h"

namespace database {

template <class Record>
Record* newPiece(STG_CONTEXT* storage, STG_POOL* pool) {   // zeroed; null when there is no memory
    void* block = kzstg_alc(storage, sizeof(Record), pool);
    return block ? static_cast<Record*>(std::memset(block, 0, sizeof(Record))) : nullptr;
}

// These throw when there is none.
template <class Record>
Record* piece(STG_CONTEXT* storage, STG_POOL* pool = nullptr) {
    auto* const made = newPiece<Record>(storage, pool);
    return made ? made : throw std::bad_alloc();
}
inline char* copied(STG_CONTEXT* storage, const std::string& text, STG_POOL* pool = nullptr) {
    char* const copy = kzstg_strdup(storage, text.c_str(), pool);
    return copy ? copy : throw std::bad_alloc();
}
inline SH_LIST* newList(STG_CONTEXT* storage) {
    SH_LIST* const list = shlist_new(storage, nullptr);
    return list ? list : throw std::bad_alloc();
}

inline void removeFrom(SH_LIST* list, const void* item) {
    for (void* each = shlist_get_first(list); each && each != item;) each = shlist_get_next(list);
    shlist_remove(list);
}

// Passwords, and texts that may hold one. The variable is null afterwards.
inline void freeSecret(STG_CONTEXT* storage, char*& text) {
    if (text) explicit_bzero(text, std::strlen(text));
    kzstg_fee(storage, text);
    text = nullptr;
}

// A thread's own room for a text that is answered, made when it is first needed: of memory for threads a library has little.
template <size_t room>
class TextOfThread {
public:
    char* get() const { return text_ ? text_.get() : without_memory_; }
    static constexpr size_t size = room;

private:
    static inline char without_memory_[room];
    std::unique_ptr<char[]> text_{new (std::nothrow) char[room]};
};

}   // namespace database
