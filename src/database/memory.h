// Memory of the database layer: pieces in a storage context, and texts that are wiped before they are freed.

#pragma once

#include <cstring>
#include <memory>
#include <new>

#include "foundation/memory/storage.h"

namespace database {

template <class Record>
Record* newPiece(STG_CONTEXT* storage, STG_POOL* pool) {   // zeroed; null when there is no memory
    void* block = kzstg_alc(storage, sizeof(Record), pool);
    return block ? static_cast<Record*>(std::memset(block, 0, sizeof(Record))) : nullptr;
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
