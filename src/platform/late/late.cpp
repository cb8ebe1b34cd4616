// The functions that are loaded late: a jump and a slot for each.
//
//   name:   index -> scratch register, jump to what slot `index` holds
//
// At first every slot holds `loadOnFirstCall`, which keeps all registers that can hold arguments, has the library loaded,
// and jumps to where the slot leads now. The names are hidden in this library: what Cairo itself calls in FreeType does
// not pass through here. Slots are filled once, under a lock, and a thread that reads an old one only takes the longer way.

#include "platform/late/late.h"

#include <dlfcn.h>

#include <atomic>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <mutex>

#include "platform/late/machine_library.h"

extern "C" {
__attribute__((visibility("hidden"))) void loadOnFirstCall();
__attribute__((visibility("hidden"), used)) void loadLibraryOf(uint32_t index);
__attribute__((visibility("hidden"))) extern std::atomic<void (*)()> lateSlots[];
}

// A library's own line takes a number too, so that its functions are those up to the next library.
#define LIBRARY(file, package, use) loadOnFirstCall,
#define FUNCTION(name) loadOnFirstCall,
std::atomic<void (*)()> lateSlots[] = {
#include "platform/late/functions.def"
};
#undef LIBRARY
#undef FUNCTION

#ifdef __x86_64__
asm(R"(
    .text
    .macro late name
    .p2align 4
    .globl \name
    .hidden \name
    .type \name, @function
\name:
    movl $late_index, %r11d
    jmp *(lateSlots + 8 * late_index)(%rip)
    .size \name, . - \name
    .set late_index, late_index + 1
    .endm

    .p2align 4
    .globl loadOnFirstCall
    .type loadOnFirstCall, @function
loadOnFirstCall:                        # the function's number in r11; the caller's return address on the stack
    .cfi_startproc
    pushq %rbp
    .cfi_def_cfa_offset 16
    .cfi_offset %rbp, -16
    movq %rsp, %rbp
    .cfi_def_cfa_register %rbp
    subq $192, %rsp
    movq %rax, (%rsp)                   # how many vector registers a variable argument list uses
    movq %rdi, 8(%rsp)
    movq %rsi, 16(%rsp)
    movq %rdx, 24(%rsp)
    movq %rcx, 32(%rsp)
    movq %r8, 40(%rsp)
    movq %r9, 48(%rsp)
    movq %r11, 56(%rsp)
    movups %xmm0, 64(%rsp)
    movups %xmm1, 80(%rsp)
    movups %xmm2, 96(%rsp)
    movups %xmm3, 112(%rsp)
    movups %xmm4, 128(%rsp)
    movups %xmm5, 144(%rsp)
    movups %xmm6, 160(%rsp)
    movups %xmm7, 176(%rsp)
    movl %r11d, %edi
    call loadLibraryOf
    movq (%rsp), %rax
    movq 8(%rsp), %rdi
    movq 16(%rsp), %rsi
    movq 24(%rsp), %rdx
    movq 32(%rsp), %rcx
    movq 40(%rsp), %r8
    movq 48(%rsp), %r9
    movq 56(%rsp), %r11
    movups 64(%rsp), %xmm0
    movups 80(%rsp), %xmm1
    movups 96(%rsp), %xmm2
    movups 112(%rsp), %xmm3
    movups 128(%rsp), %xmm4
    movups 144(%rsp), %xmm5
    movups 160(%rsp), %xmm6
    movups 176(%rsp), %xmm7
    leave
    .cfi_def_cfa %rsp, 8
    leaq lateSlots(%rip), %r10
    jmp *(%r10, %r11, 8)
    .cfi_endproc
    .size loadOnFirstCall, . - loadOnFirstCall
)");
#else
asm(R"(
    .text
    .macro late name
    .p2align 4
    .globl \name
    .hidden \name
    .type \name, %function
\name:
    mov w17, #late_index
    adrp x16, lateSlots + 8 * late_index
    add x16, x16, #:lo12:(lateSlots + 8 * late_index)
    ldr x16, [x16]
    br x16
    .size \name, . - \name
    .set late_index, late_index + 1
    .endm

    .p2align 4
    .globl loadOnFirstCall
    .type loadOnFirstCall, %function
loadOnFirstCall:                        // the function's number in x17
    .cfi_startproc
    stp x29, x30, [sp, #-224]!
    .cfi_def_cfa_offset 224
    .cfi_offset 29, -224
    .cfi_offset 30, -216
    stp x0, x1, [sp, #16]
    stp x2, x3, [sp, #32]
    stp x4, x5, [sp, #48]
    stp x6, x7, [sp, #64]
    stp x8, x17, [sp, #80]
    stp q0, q1, [sp, #96]
    stp q2, q3, [sp, #128]
    stp q4, q5, [sp, #160]
    stp q6, q7, [sp, #192]
    mov w0, w17
    bl loadLibraryOf
    ldp x0, x1, [sp, #16]
    ldp x2, x3, [sp, #32]
    ldp x4, x5, [sp, #48]
    ldp x6, x7, [sp, #64]
    ldp x8, x17, [sp, #80]
    ldp q0, q1, [sp, #96]
    ldp q2, q3, [sp, #128]
    ldp q4, q5, [sp, #160]
    ldp q6, q7, [sp, #192]
    ldp x29, x30, [sp], #224
    .cfi_def_cfa_offset 0
    adrp x16, lateSlots
    add x16, x16, #:lo12:lateSlots
    ldr x16, [x16, x17, lsl #3]
    br x16
    .cfi_endproc
    .size loadOnFirstCall, . - loadOnFirstCall
)");
#endif

// clang-format off
#define LIBRARY(file, package, use) "    .set late_index, late_index + 1\n"
#define FUNCTION(name) "    late " #name "\n"
asm("    .set late_index, 0\n"
#include "platform/late/functions.def"
    "    .purgem late\n");
#undef LIBRARY
#undef FUNCTION
// clang-format on

namespace {

enum Use { for_windows, for_some };

struct Line {
    const char* name;      // of the function, or of the library's file
    const char* package;   // null for a function
    Use use;
};
#define LIBRARY(file, package, use) {file, package, use},
#define FUNCTION(name) {#name, nullptr, for_windows},
constexpr Line lines[] = {
#include "platform/late/functions.def"
};
#undef LIBRARY
#undef FUNCTION

std::mutex loading;

// Fills the slots of the library at that line. The library stays loaded until the process ends.
bool load(size_t library) {
    std::lock_guard lock(loading);
    if (lateSlots[library].load() != loadOnFirstCall) return true;
    void* handle = platform::openLibrary(lines[library].name);
    if (!handle) return false;
    for (size_t i = library + 1; i < std::size(lines) && !lines[i].package; i++) {
        void* function = dlsym(handle, lines[i].name);
        if (!function) {
            platform::tellIncomplete(lines[library].name);
            return false;
        }
        lateSlots[i].store(reinterpret_cast<void (*)()>(function));
    }
    lateSlots[library].store(nullptr);   // it has all its functions
    return true;
}

}   // namespace

void loadLibraryOf(uint32_t index) {
    size_t library = index;
    while (!lines[library].package) library--;
    if (!load(library)) platform::endWithoutLibrary();
}

bool platform::drawingIsThere() {
    for (size_t i = 0; i < std::size(lines); i++) {
        if (lines[i].package && lines[i].use == for_windows && !load(i)) return false;
    }
    return true;
}

bool platform::libraryIsThere(const char* file) {
    for (size_t i = 0; i < std::size(lines); i++) {
        if (lines[i].package && std::strcmp(lines[i].name, file) == 0) return load(i);
    }
    return false;
}
