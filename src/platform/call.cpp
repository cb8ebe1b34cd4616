// Calls a function with arguments that were put together at run time.
//
// The block is copied to the stack as if it had been pushed. Functions of outside modules remove their
// arguments themselves; how much one removed shows whether the caller was right about them. Room is left
// above the block, since a function that expects more arguments than it got may write to its own copies.
//
// This is written in the processor's language because no compiler knows such a call. The frame is
// described to the unwinder, so an exception that the function throws passes through to our caller.

#include <cstddef>

#include "platform/module.h"

static_assert(offsetof(CallResult, integer) == 0);
static_assert(offsetof(CallResult, floating) == 8);
static_assert(offsetof(CallResult, argumentsRemoved) == 16);

asm(R"(
    .text
    .p2align 4
    .type callWithBlock, @function
callWithBlock:                          # function, block, size, floating, result
    .cfi_startproc
    pushl %ebp
    .cfi_def_cfa_offset 8
    .cfi_offset %ebp, -8
    movl %esp, %ebp
    .cfi_def_cfa_register %ebp
    pushl %ebx
    pushl %esi
    pushl %edi
    .cfi_offset %ebx, -12
    .cfi_offset %esi, -16
    .cfi_offset %edi, -20

    movl 12(%ebp), %esi
    movl 16(%ebp), %ecx
    subl $128, %esp                     # room above the block
    subl %ecx, %esp
    andl $-16, %esp
    movl %esp, %edi
    movl %esp, %ebx
    rep movsb
    call *8(%ebp)

    subl %esp, %ebx                     # minus the bytes that the function removed
    leal -12(%ebp), %esp
    addl 16(%ebp), %ebx
    movl 24(%ebp), %esi
    sete 16(%esi)
    movl %eax, (%esi)
    movl %edx, 4(%esi)
    cmpl $0, 20(%ebp)
    je 1f
    fstpl 8(%esi)
    jmp 2f
1:  emms                                # a floating-point result that nobody expected must not stay
2:  popl %edi
    popl %esi
    popl %ebx
    popl %ebp
    .cfi_restore %edi
    .cfi_restore %esi
    .cfi_restore %ebx
    .cfi_restore %ebp
    .cfi_def_cfa %esp, 4
    ret
    .cfi_endproc
    .size callWithBlock, . - callWithBlock
)");

extern "C" __attribute__((visibility("hidden"))) void callWithBlock(const void* function, const void* block,
                                                                    uint32_t size, uint32_t floating,
                                                                    CallResult* result);

CallResult callWithArguments(const void* function, const void* block, uint32_t size, bool floating) {
    CallResult result = {};
    callWithBlock(function, block, size, floating, &result);
    return result;
}
