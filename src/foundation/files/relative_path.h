// Paths relative to a directory, as library lists keep them.

#pragma once

#include "foundation/export.h"

#include <cstdint>

// New heap texts, freed with KzHeap_free. A path may be a list separated by ";".
KZ_API char* KZ_GetPath(const char* path);
KZ_API char* KZ_GetRelativeName(const char* path, const char* base);
KZ_API char* KZ_GetAbsoluteName(const char* path, const char* base);
KZ_API int32_t KZ_BuildRelativeDirectory(const char* relative, const char* base);
