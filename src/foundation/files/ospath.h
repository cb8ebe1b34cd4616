// File names: their parts, path records, long names.

#pragma once

#include "foundation/containers/list.h"
#include "platform/path.h"
#include "platform/types.h"

// Each returns the length, or -1 when it does not fit.
KZ_API int32_t osFileGetDirectory(const char* path, char* buffer, int32_t size);
KZ_API int32_t osFileGetFileName(const char* path, char* buffer, int32_t size);
KZ_API int32_t osFileMakePath(const char* directory, const char* name, char* buffer, int32_t size);
KZ_API int32_t osFileGetLongName(const char* path, char* buffer, int32_t size);
KZ_API int32_t osIsApplication(const char* path);
KZ_API int32_t osIsApplicationOrLibrary(const char* path);
KZ_API SH_LIST* osMakeFileList(STG_CONTEXT* context, STG_POOL* pool, const char* selection);

struct OS_PATH {
    STG_CONTEXT* context;
    STG_POOL* pool;
    char fullPath[long_path_size];   // of less than `path_size` characters
    char fileName[long_path_size];
    char extension[13];   // of at most 3
    void* attributes;     // a pooled copy of the caller's data, or null
    char separator;
    int32_t valid;
};

KZ_API OS_PATH* osPathCreate(STG_CONTEXT* context, STG_POOL* pool, const char* path);
KZ_API int32_t osPathAddExtension(OS_PATH* path, const char* extension);
KZ_API int32_t osPathRemExtension(OS_PATH* path);
KZ_API void* osPathGetAttrs(OS_PATH* path);
KZ_API uint32_t osPathGetAttrSize(OS_PATH* path);
KZ_API int32_t osPathSetAttrs(OS_PATH* path, const void* data, uint32_t length);
KZ_API int32_t osPathResolve(OS_PATH* path);
KZ_API void osPathDestroy(OS_PATH* path);
