// What programs that talk by messages need: names as atoms, and values of a message that are packed into one.
//
// Atoms are those of `AddAtomA` (message.h). They and the packed values travel in the value of a message: some kinds have
// two halves there, others the number of a global block with two whole values. Whoever gets such a message frees it.

#pragma once

#include "platform/types.h"

inline constexpr uint32_t WM_DDE_INITIATE = 0x03E0, WM_DDE_TERMINATE = 0x03E1, WM_DDE_ADVISE = 0x03E2,
                          WM_DDE_UNADVISE = 0x03E3, WM_DDE_ACK = 0x03E4, WM_DDE_DATA = 0x03E5, WM_DDE_REQUEST = 0x03E6,
                          WM_DDE_POKE = 0x03E7, WM_DDE_EXECUTE = 0x03E8;

uint16_t GlobalAddAtomA(const char* name);                                // above 0xBFFF; 0 on failure
uint16_t GlobalDeleteAtom(uint16_t atom);                                 // 0, or the atom itself when there is none
uint32_t GlobalGetAtomNameA(uint16_t atom, char* buffer, int32_t size);   // the length; 0 when there is none

intptr_t PackDDElParam(uint32_t message, uintptr_t low, uintptr_t high);                      // 0 when there is no room
int32_t UnpackDDElParam(uint32_t message, intptr_t value, uintptr_t* low, uintptr_t* high);   // either may be null
int32_t FreeDDElParam(uint32_t message, intptr_t value);
