// Where the product keeps its settings.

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
