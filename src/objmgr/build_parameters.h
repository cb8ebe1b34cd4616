// What development tools say about a library or an executable to be built. They fill the record, and the compiler
// library gets all of it, also the words without a name here.

#pragma once

#include "foundation/containers/list.h"
#include "platform/types.h"

struct KZ_BUILD_PARAMETERS {
    uint32_t reserved1[2];
    int32_t machineCode;   // not 0: through the compiler library
    uint32_t reserved2[2];
    int32_t stubSelector;   // which stub an executable begins with
    uint32_t reserved3[3];
    const char* target;   // the file to make
    const char* source;   // the library to build from
    SH_LIST* deployList;
    uint32_t reserved4;
    HWND window;
    int32_t compilerMessage;   // to report when the compiler library fails
    int32_t compilerArgument;
    int32_t phase;   // 0 at the start, 1 for an entry
    const char* entry;
    const char* library;
    int32_t (*progress)(KZ_BUILD_PARAMETERS* build);   // 0 cancels
};
