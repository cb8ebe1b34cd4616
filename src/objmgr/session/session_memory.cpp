// What cells own lies in the pool of variable values. Its blocks are counted for the trace alone, over all sessions.

#include "objmgr/session/session_memory.h"

#include <cstring>

#include "foundation/process/trace.h"

namespace {

constexpr int32_t trace_blocks = 3, trace_value_count = 6;

constinit std::atomic<int32_t> valueBlocks{0};

template <class Value>
Value* allocate(obThis* session) {
    return static_cast<Value*>(kzstg_alc(session->heap, sizeof(Value), session->lvalue_pool));
}

template <class Value>
Value* copy(obThis* session, const Value* value) {
    auto* out = value ? allocate<Value>(session) : nullptr;
    if (out) *out = *value;
    return out;
}

uint32_t sizeOfBlob(uint32_t length) {
    constexpr uint32_t around = sizeof(OB_BLOB) + 1;   // the length, and a spare byte after the data
    return length <= UINT32_MAX - around ? length + around : 0;
}

}   // namespace

// ---- blocks

KZ_API char* ob_alloc_string(obThis* session, uint32_t size) {
    return static_cast<char*>(kzstg_alc(session->heap, size, session->lvalue_pool));
}

KZ_API OB_BLOB* ob_alloc_blob(obThis* session, uint32_t length) {
    return obAllocBlobDebug(session, length, session->lvalue_pool);
}

KZ_API SH_DEC* ob_alloc_dec(obThis* session) {
    return allocate<SH_DEC>(session);
}

KZ_API double* ob_alloc_double(obThis* session) {
    return allocate<double>(session);
}

KZ_API SH_TIME* ob_alloc_time(obThis* session) {
    return allocate<SH_TIME>(session);
}

KZ_API char* ob_realloc_string(obThis* session, char* text, uint32_t size) {
    return static_cast<char*>(obReallocDebug(session, text, size, session->lvalue_pool));
}

KZ_API OB_BLOB* ob_realloc_blob(obThis* session, OB_BLOB* blob, uint32_t length) {
    uint32_t size = sizeOfBlob(length);
    auto* out = size ? static_cast<OB_BLOB*>(obReallocDebug(session, blob, size, session->lvalue_pool)) : nullptr;
    if (out) out->length = length;
    return out;
}

// ---- copies

KZ_API char* ob_dup_string(obThis* session, const char* text) {
    return ob_strdup(session, text, session->lvalue_pool);
}

KZ_API OB_BLOB* ob_dup_blob(obThis* session, const OB_BLOB* blob) {
    OB_BLOB* out = blob ? ob_alloc_blob(session, blob->length) : nullptr;
    if (out) std::memcpy(out, blob, sizeof(OB_BLOB) + blob->length);
    return out;
}

KZ_API SH_DEC* ob_dup_dec(obThis* session, const SH_DEC* value) {
    return copy(session, value);
}

KZ_API double* ob_dup_double(obThis* session, const double* value) {
    return copy(session, value);
}

KZ_API SH_TIME* ob_dup_time(obThis* session, const SH_TIME* value) {
    return copy(session, value);
}

KZ_API char* ob_strdup(obThis* session, const char* text, STG_POOL* pool) {
    if (!text) return nullptr;
    size_t size = std::strlen(text) + 1;
    auto* out = static_cast<char*>(kzstg_alc(session->heap, static_cast<uint32_t>(size), pool));
    return out ? static_cast<char*>(std::memcpy(out, text, size)) : nullptr;
}

KZ_API char* ob_heap_strdup(const char* text) {
    if (!text) return nullptr;
    size_t size = std::strlen(text) + 1;
    void* out = KzHeap_malloc(static_cast<uint32_t>(size));
    return out ? static_cast<char*>(std::memcpy(out, text, size)) : nullptr;
}

KZ_API void ob_free_value(obThis* session, void* value) {
    kzstg_fee(session->heap, value);
}

KZ_API void ob_free_memory(obThis* session, void* block) {
    kzstg_fee(session->heap, block);
}

// ---- with a trace

KZ_API void* obAllocDebug(obThis* session, void* block, uint32_t length, STG_POOL* pool) {
    TRACE(trace_blocks, "Allocation  : SP = %4ld, Addr = %#08lX, Len = %6ld\n", pool, block, length);
    if (pool && pool == session->lvalue_pool) {
        int32_t count = ++valueBlocks;
        TRACE(trace_value_count, "Lvalue subpool count = %ld\n", count);
    }
    return block;
}

KZ_API void obFreeDebug(obThis*, [[maybe_unused]] void* block) {
    TRACE(trace_blocks, "Free        :            Addr = %#08lX\n", block);
}

KZ_API void* obReallocDebug(obThis* session, void* block, uint32_t length, STG_POOL* pool) {
    void* out = kzstg_realc(session->heap, block, length, pool);
    TRACE(trace_blocks,
          "Reallocation:\n%IFree        :            Addr = %#08lX\n%IAllocation  : SP = %4ld, Addr = %#08lX, "
          "Len = %6ld\n",
          block, pool, out, length);
    return out;
}

KZ_API OB_BLOB* obAllocBlobDebug(obThis* session, uint32_t length, STG_POOL* pool) {
    uint32_t size = sizeOfBlob(length);
    auto* out = static_cast<OB_BLOB*>(obAllocDebug(session, kzstg_alc(session->heap, size, pool), size, pool));
    if (out) out->length = length;
    return out;
}

KZ_API char* obStrdupDebug(obThis* session, const char* text, STG_POOL* pool) {
    char* out = ob_strdup(session, text, pool);
    if (out) obAllocDebug(session, out, static_cast<uint32_t>(std::strlen(out) + 1), pool);
    return out;
}

KZ_API STG_POOL* obGetSubPoolDebug(obThis* session) {
    STG_POOL* pool = kzstg_new_pool_nofast(session->heap);
    TRACE(trace_blocks, "GetSubPool  : SP = %4ld\n", pool);
    return pool;
}

KZ_API void obFreeSubPoolDebug(obThis* session, STG_POOL* pool) {
    TRACE(trace_blocks, "Free Subpool: SP = %4ld\n", pool);
    if (pool && pool == session->lvalue_pool) valueBlocks = 0;
    kzstg_free_pool(session->heap, pool);
}
