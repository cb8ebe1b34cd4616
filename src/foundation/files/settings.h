// Where the product keeps its settings, and paths relative to a directory.

#pragma once

#include "foundation/export.h"

#include <cstdint>

KZ_API char* UtilIniFile(char* buffer, int32_t size, int32_t create);
KZ_API char* OS_UtilGetInitPath(char* buffer, int32_t size, const char* fileName);
KZ_API int32_t OS_UtilPutInitPath(const char* directory);
KZ_API int32_t OS_UtilGetProfInt(const char* section, const char* key, int32_t fallback);
KZ_API int32_t OS_UtilGetProfStr(const char* section, const char* key, const char* fallback, char* buffer,
                                 int32_t size);
KZ_API int32_t OS_UtilPutProfStr(const char* section, const char* key, const char* value);

// The shared settings file on the network, when one is named.
KZ_API int32_t OS_NetworkSharedProfileAccessible();
KZ_API int32_t OS_NetworkGetProfInt(const char* section, const char* key, int32_t fallback);
KZ_API int32_t OS_NetworkGetProfStr(const char* section, const char* key, const char* fallback, char* buffer,
                                    int32_t size);
KZ_API int32_t OS_NetworkPutProfStr(const char* section, const char* key, const char* value);

// New heap texts, freed with KzHeap_free. A path may be a list separated by ";".
KZ_API char* KZ_GetPath(const char* path);
KZ_API char* KZ_GetRelativeName(const char* path, const char* base);
KZ_API char* KZ_GetAbsoluteName(const char* path, const char* base);
KZ_API int32_t KZ_BuildRelativeDirectory(const char* relative, const char* base);
