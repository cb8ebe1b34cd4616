// Threads and their private slots.

#pragma once

#include "platform/types.h"

// 32 bits, never 0 and never -1.
uint32_t GetCurrentThreadId();

namespace platform {

// Starts a thread with a stack of 1 MB. The handle is signalled when the thread has ended and is
// closed with `CloseHandle`; 0 when no thread could be started.
HANDLE beginThread(uint32_t (*run)(void* argument), void* argument, uint32_t* threadId = nullptr);

}   // namespace platform
int32_t GetExitCodeThread(HANDLE thread, uint32_t* exitCode);   // 259 while the thread runs

namespace platform {

// Functions to call whenever the process divides by `fork`: before it, and after it in each of the two.
void aroundFork(void (*before)(), void (*inParent)(), void (*inChild)());

}   // namespace platform

void Sleep(uint32_t milliseconds);   // 0 only yields the processor

// Slots hold null on every thread until they are set.
inline constexpr uint32_t TLS_OUT_OF_INDEXES = 0xFFFFFFFF;
uint32_t TlsAlloc();
int32_t TlsFree(uint32_t slot);
void* TlsGetValue(uint32_t slot);
int32_t TlsSetValue(uint32_t slot, void* value);
