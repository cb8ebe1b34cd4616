// Data that should not stay in memory: blocks in a temporary file, read back by their handle.

#pragma once

#include "foundation/memory/storage.h"

struct KZ_FILE_STORE;

KZ_API KZ_FILE_STORE* kzfstg_begin(STG_CONTEXT* context, STG_POOL* pool);
// Returns a handle, the entry's offset in the file + 1; 0 on failure.
KZ_API uint32_t kzfstg_alloc(KZ_FILE_STORE* store, const void* data, uint32_t length);
KZ_API void* kzfstg_get(KZ_FILE_STORE* store, uint32_t handle);   // a copy in the store's pool
KZ_API int16_t kzfstg_free(KZ_FILE_STORE* store, uint32_t handle);
KZ_API int16_t kzfstg_end(KZ_FILE_STORE* store);
