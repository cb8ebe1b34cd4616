// Events, semaphores, and the one way to wait.
//
// An auto-reset event wakes one wait and is remembered until a wait takes it. A wait that also looks
// for messages or for input on a file descriptor loses no wake-up between looking and sleeping.

#pragma once

#include "platform/types.h"

inline constexpr uint32_t WAIT_OBJECT_0 = 0;   // + index of the object that ended the wait
inline constexpr uint32_t WAIT_TIMEOUT = 258;
inline constexpr uint32_t WAIT_FAILED = 0xFFFFFFFF;

HANDLE CreateEventA(int32_t manualReset, int32_t signalled);   // 0 on failure
int32_t SetEvent(HANDLE event);
HANDLE CreateSemaphoreA(int32_t initial, int32_t maximum);
int32_t ReleaseSemaphore(HANDLE semaphore, int32_t count, int32_t* previous);

// For the first of at most 64 objects.
uint32_t WaitForSingleObject(HANDLE object, uint32_t milliseconds);
uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* objects, uint32_t milliseconds);

namespace platform {

// An object that is signalled while the file descriptor has input. It does not own the descriptor.
HANDLE watchDescriptor(int descriptor);

}   // namespace platform

int32_t CloseHandle(HANDLE handle);   // closes a handle of any kind; 1, or 0 for none that is open
