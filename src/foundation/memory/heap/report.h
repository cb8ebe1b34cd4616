// The heap's log, and the reports that it writes there.
//
// An error (misuse, a damaged block) ends in a report of the block and stops the process. An exception
// (no memory) is one report, and the operation returns null.

#pragma once

#include <cstdio>

#include "foundation/memory/heap/block.h"
#include "foundation/memory/heap/settings.h"

namespace heap {

inline constexpr char rule[] = "_______________________________________________________________________________";
static_assert(sizeof(rule) == 79 + 1);

void setLogFile(FILE* file);
bool hasLogOfItsOwn();   // other than the standard error stream

void resetLogLock();   // for a process that has just begun with one thread

// The text becomes one entry of the log, with an end of line after it.
void writeLine(const char* format, ...) __attribute__((format(printf, 1, 2)));

inline bool isTracing() {
    return flag(trace_operations);
}

// Address, size and, for a debug block, its type and origin. The words "alloc" and "free" stand for the
// operations that a debug block names; without a word the line tells parents from children.
void writeBlockLine(Block* block, const char* word);
inline void traceBlock(Block* block, const char* word) {
    if (isTracing()) writeBlockLine(block, word);
}
void writeHexDump(const void* bytes, uint32_t count);
uint32_t mostBytesShown();

[[noreturn]] void fail(Block* block, const char* format, ...) __attribute__((format(printf, 2, 3)));
[[noreturn]] void stopProcess();   // in the debugger, if there is one

// The block whose report is being written is not checked again, and what runs then takes no locks.
bool isReporting();
bool isUnderReport(const Block* block);

}   // namespace heap
