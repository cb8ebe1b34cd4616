// Marks what the library exports: plain C names and the C calling convention.
//
// The names are the system's outside face; companion modules, drivers and applications find them by
// name. Everything else stays inside the library.

#pragma once

#define KZ_API extern "C" __attribute__((visibility("default")))
