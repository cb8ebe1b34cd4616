// Assertions, and calls into other libraries with arguments that are put together at run time.

#pragma once

#include "foundation/containers/growblk.h"
#include "platform/types.h"

KZ_API int32_t osAssert(const char* message, const char* file, uint32_t line);   // 1 ignore, 0 after the debugger
// A fault of the system's own code: traced, and then as above. File and line are those under which the fault is known.
void internalError(const char* message, const char* file, uint32_t line);

KZ_API HMODULE os_openlib(const char* name, int32_t* ok, int32_t* loaded);
KZ_API int32_t os_closelib(HMODULE module);
KZ_API void* os_get_funcptr(const char* name, HMODULE module);

struct OS_VABUILD {
    SH_GRWBLK* bytes;
    STG_POOL* pool;
};
KZ_API int32_t os_vabuild_start(STG_CONTEXT* context, OS_VABUILD* builder, STG_POOL* pool);
// One argument each: a whole number, a floating-point one, an address. 0 when it has an impossible size.
KZ_API int32_t os_vabuild_add(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t size, const void* data);
KZ_API int32_t os_vabuild_floating(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t size, const void* data);
KZ_API int32_t os_vabuild_ptrarg(STG_CONTEXT* context, OS_VABUILD* builder, const void* pointer);
KZ_API void* os_vabuild_end(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t* size);   // freed by the caller

// 1 when the function was called. Whether it takes these arguments can't be told. Result sizes: 8 a double, 4, 2, 1.
KZ_API int32_t os_callc(const void* function, const void* arguments, uint32_t size, void* result, uint32_t resultSize);

// Programs of the system begin with this: addresses of what lies on the stack then fit into cells. 0 when there is no
// memory for such a stack, and nothing was called.
KZ_API int32_t os_call_near(void (*call)(void* argument), void* argument);
