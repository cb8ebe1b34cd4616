// Assertions, and calls into other libraries.

#include "foundation/process/oscall.h"

#include <cstdlib>
#include <cstring>

#include "foundation/process/trace.h"
#include "platform/module.h"
#include "platform/near_stack.h"
#include "platform/text.h"
#include "platform/user.h"
#include "platform/within_memory.h"
#include "toolkit/user.h"

// Traces first, so the message is on record even if the process then aborts. Abort doesn't return;
// Retry breaks into the debugger and, once continued, gives 0; other answers give 1.
int32_t osAssert(const char* message, const char* file, uint32_t line) {
    TRACE(0, "Assertion Failure: %s, file %s, line %u\n", message, file, line);
    // wsprintfA stops at 1,024 bytes, so a long message is cut and may lose the file and line.
    char text[1024 + 1];
    wsprintfA(text, "%s,\nfile %s, line %u\n\nAbort, Debug Break, Ignore?", message, file, line);
    int32_t answer = MessageBoxA(0, text, "Assertion Failure", MB_ICONHAND | MB_ABORTRETRYIGNORE);
    if (answer == IDABORT) std::abort();
    if (answer == IDRETRY) DebugBreak();
    return answer != IDRETRY;
}

// Returns once the user ignores the message or continues from the debugger, so callers must be
// able to go on after it.
void internalError(const char* message, const char* file, uint32_t line) {
    TRACE(0, "Internal Error: %s", message);
    osAssert(message, file, line);
}

// Both flags get the same value and are written without a test, so neither pointer may be null.
HMODULE os_openlib(const char* name, int32_t* ok, int32_t* loaded) {
    HMODULE module = LoadLibraryA(name);
    *ok = *loaded = module != nullptr;
    return module;
}

int32_t os_closelib(HMODULE module) {
    return FreeLibrary(module);
}

void* os_get_funcptr(const char* name, HMODULE module) {
    return GetProcAddress(module, name);
}

// ---- argument blocks ---------------------------------------------------------------------------------

int32_t os_vabuild_start(STG_CONTEXT* context, OS_VABUILD* builder, STG_POOL* pool) {
    *builder = {sh_new_grwblk(context, 10 * sizeof(platform::CallArgument), 1, pool), pool};
    // A failed allocation shows as a null block, and the result is 0.
    return builder->bytes != nullptr;
}

// Each argument takes one CallArgument whatever its kind, which lets `os_callc` find their number
// by division. The second field is 1 for floating-point values and 0 for the rest.
static int32_t add(STG_CONTEXT* context, OS_VABUILD* builder, const platform::CallArgument& argument) {
    return sh_append_to_grwblk(context, builder->bytes, &argument, sizeof argument, builder->pool) != 0;
}

int32_t os_vabuild_add(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t size, const void* data) {
    int64_t number = 0;
    // Must precede the copy, which would otherwise run past `number`.
    if (size > sizeof number) return 0;
    std::memcpy(&number, data, size);
    const uint32_t unused = 64 - 8 * size;
    // Extends the sign from the given size to 64 bits. The two bytes of 0xFFFE are shifted up by
    // 48 and back down, giving -2. Size 0 is left out because a shift by 64 is undefined; the
    // argument is then 0.
    if (size > 0) number = number << unused >> unused;
    return add(context, builder, {static_cast<uint64_t>(number), 0});
}

int32_t os_vabuild_floating(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t size, const void* data) {
    platform::CallArgument argument{0, 1};
    if (size != sizeof(float) && size != sizeof(double)) return 0;
    // A float keeps its own four bytes and isn't widened to a double; the other four stay zero.
    std::memcpy(&argument.bits, data, size);
    return add(context, builder, argument);
}

int32_t os_vabuild_ptrarg(STG_CONTEXT* context, OS_VABUILD* builder, const void* pointer) {
    return add(context, builder, {reinterpret_cast<uintptr_t>(pointer), 0});
}

void* os_vabuild_end(STG_CONTEXT* context, OS_VABUILD* builder, uint32_t* size) {
    SH_GRWBLK* bytes = builder->bytes;
    // The builder lets go of the block before it is closed, so it needs a new start before more
    // arguments are added.
    builder->bytes = nullptr;
    return sh_grwblk_close(context, bytes, size);
}

// The list must be a row of CallArgument as the builder makes it, with `size` in bytes. The result
// is copied before success is known, so it means something only when the return value isn't 0.
int32_t os_callc(const void* function, const void* arguments, uint32_t size, void* result, uint32_t resultSize) {
    // Sizes above 4 select the floating-point result, which is copied at its full size. Sizes 4
    // and 2 copy that many bytes of the integer result and what remains copies one, so `result`
    // needs room for at least a byte.
    const bool floating = resultSize > 4;
    std::span list(static_cast<const platform::CallArgument*>(arguments), size / sizeof(platform::CallArgument));
    const platform::CallResult called = platform::callWithArguments(function, list, floating);
    if (floating)
        std::memcpy(result, &called.floating, sizeof called.floating);
    else
        std::memcpy(result, &called.integer, resultSize == 4 || resultSize == 2 ? resultSize : 1);
    return called.called;
}

int32_t os_call_near(void (*call)(void* argument), void* argument) {
    // The inner lambda runs `call` on the near stack; what `onNearStack` reports becomes the
    // result, not anything from `call`, which has to answer through its argument.
    return withinMemory(0, [&] { return int32_t{onNearStack([&] { call(argument); })}; });
}
