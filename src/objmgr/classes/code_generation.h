// A number that grows whenever code or a declaration that running code may have found goes or changes.
//
// Calls, shared variables, events and classes are found by name once, and whoever asked remembers where: routines in their
// instructions, threads and sessions in small caches. Together with the place they keep this number, and look again when it
// is another one. So whatever frees p-code, a table of names or a class, or adds what hides another one, raises it.

#pragma once

#include <atomic>
#include <cstdint>

inline std::atomic<uint32_t> codeGeneration{1};
