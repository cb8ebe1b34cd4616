// The log goes to a callback when one is set, else to the log file, else to the standard error stream.
//
// Texts are built on the stack and written with the C library's streams, which allocate nothing from this
// heap: a report must get out when the heap is damaged, or has nothing left.

#include "foundation/memory/heap/report.h"

#include <atomic>
#include <cstdarg>
#include <cstdlib>
#include <cstring>

#include "foundation/memory/heap/separate.h"
#include "foundation/memory/heap/settings.h"
#include "foundation/memory/skzheap.h"
#include "platform/lock.h"
#include "platform/memory.h"
#include "platform/user.h"

namespace heap {

namespace {

// Formats texts in stack buffers and sends them one by one through writeText, which picks the
// destination under a lock. The path through fail goes from the message to a dump of the block,
// then to a check of the whole heap, and ends the process. While that runs, reporting and
// underReport tell the checks about it; reporting is never reset. KzHeap_error and
// KzHeap_exception write the same kind of message but return to their caller. The switches at the
// end change the flags word that the heap's operations read.
constexpr uint32_t longest_line = 2000, longest_message = 399;

constinit CRITICAL_SECTION logLock;
constinit FILE* logFile;
void (*logCallback)(const char* line);
constinit uint32_t shownBytes = 200;
constinit std::atomic<bool> reporting;
constinit Block* underReport;

void writeText(const char* text) {
    Locked locked(logLock);
    if (logCallback) return logCallback(text);
    FILE* file = logFile ? logFile : stderr;
    std::fprintf(file, "%s\n", text);
    // Flushed after each text, because the process may be about to abort, and abort need not write
    // out what is still buffered.
    std::fflush(file);
}

void writeFormatted(const char* format, va_list values) {
    char text[longest_line];
    // A longer text is cut to 1999 characters and still ends properly.
    std::vsnprintf(text, sizeof text, format, values);
    writeText(text);
}

void writeMessage(const char* title, const char* format, va_list values) {
    char text[longest_message + 1];
    std::vsnprintf(text, sizeof text, format, values);
    writeLine("%s\n", rule);
    writeText(title);
    writeText(text);
}

// The names in a damaged header may be anything.
const char* shownText(const char* text) {
    return platform::isMapped(text) ? text : "?";
}

const char* shownName(const char* file) {
    file = shownText(file);
    if (flag(show_full_path)) return file;
    // Keeps what follows the last separator of either kind, so src\heap/pool.cpp gives pool.cpp.
    // The result points into the given text.
    for (const char* at = file; *at; ++at)
        if (*at == '\\' || *at == '/') file = at + 1;
    return file;
}

// ---- the report that ends the process ---------------------------------------------------------------

struct HeaderTitle {
    const char* kind;
    uint32_t size;
};

// The order matters. A freed block's word no longer tells its parts, so it comes first. A block
// may have several of the other bits at once, as a separate debug block has all three, so the
// largest header is tested first.
HeaderTitle headerOf(const Block* block) {
    if (isFreed(block)) return {" (Freed block)", cell_header_size};
    if (block->word & has_debug_part) return {" (Debug)", debug_header_size};
    if (block->word & has_large_part) return {" (Large)", large_header_size};
    if (block->word & has_links) return {" (Child)", sizeof(Block)};
    return {"", cell_header_size};
}

void writeSection(const char* title, const char* kind = "") {
    writeLine("\n----------------- %s%s\n", title, kind);
}

void writeBlock(Block* block) {
    auto* user = static_cast<char*>(block->user());
    auto [kind, size] = headerOf(block);
    writeSection("Block Header", kind);
    // The raw header comes out before sizeOf reads it, so its bytes are in the log even if the
    // rest of the report doesn't get far.
    writeHexDump(user - size, size);
    if (isFreed(block)) return;

    uint32_t bytes = sizeOf(block);
    // Under the address sanitizer the bytes beyond the size asked for may be closed, and the dump
    // would itself be reported for reading them.
    openBytes(block, bytes);
    writeSection("User Buffer");
    writeHexDump(user, std::min(bytes, shownBytes));
    // With 500 bytes and a limit of 200, the line tells of 300 omitted bytes.
    if (bytes > shownBytes) writeLine("                  ... [%u bytes omitted]", bytes - shownBytes);
    if (isDebug(block)) {
        writeSection("Guard Suffix");
        writeHexDump(user + bytes, guard_size);
    }
    writeSection("Data Type and Source File Information");
    writeBlockLine(block, nullptr);
}

void writeAdvice(Block* block) {
    if (block && isDebug(block) && debugPart(block)->file) {
        writeText("\nPlease check usage of heap blocks allocated at:\n");
        writeLine(" file: %.900s", shownName(debugPart(block)->file));
        writeLine(" line: %u", debugPart(block)->line);
    } else if (flag(debug_blocks)) {
        writeText("\nPlease check usage of heap blocks allocated using KzHeap_alloc.");
    } else {
        writeText("\nPlease set environment variable KZ_HEAP_DEBUG=true and re-test.");
    }
}

}   // namespace

void setLogFile(FILE* file) {
    logFile = file;
}

// The lock is made anew instead of released: after a fork it may be held by a thread that doesn't
// exist in the child, and nobody would ever release it.
void resetLogLock() {
    InitializeCriticalSection(&logLock);
}

bool hasLogOfItsOwn() {
    return logCallback || (logFile && logFile != stderr);
}

void writeLine(const char* format, ...) {
    va_list values;
    va_start(values, format);
    writeFormatted(format, values);
    va_end(values);
}

void writeBlockLine(Block* block, const char* word) {
    if (!word) word = block->owner ? "  child" : "parent";
    if (!isDebug(block)) return writeLine("%p  %s (size %u)", block->user(), word, sizeOf(block));
    DebugPart* debug = debugPart(block);
    // Only debug blocks name their operations. For others the line has been written above with the
    // word as given.
    if (std::strcmp(word, "alloc") == 0) word = debug->allocating;
    if (std::strcmp(word, "free") == 0) word = debug->freeing;
    writeLine("%p  %s %s (size %u, file %.800s, line %u)", block->user(), shownText(word), shownText(debug->type),
              sizeOf(block), shownName(debug->file), debug->line);
}

// Address, the bytes in hexadecimal digits from column 18, and as characters from column 59. Ends where there is no
// memory: a damaged header may tell any size.
void writeHexDump(const void* bytes, uint32_t count) {
    constexpr uint32_t in_line = 20, digits = 18, characters = 59;
    auto* from = static_cast<const unsigned char*>(bytes);
    for (uint32_t start = 0; start < count; start += in_line) {
        // Testing both ends is enough: 20 bytes touch at most two pages.
        if (!platform::isMapped(from + start) || !platform::isMapped(from + std::min(start + in_line, count) - 1))
            return;
        char line[characters + in_line + 1];
        std::memset(line, ' ', sizeof line);
        line[characters + in_line] = 0;
        // snprintf returns the place of its terminating zero, which becomes a space again so that
        // the line doesn't end after the address.
        line[std::snprintf(line, digits, "%p:", static_cast<const void*>(from + start))] = ' ';
        for (uint32_t i = 0; i < in_line && start + i < count; ++i) {
            // The test ignores the top bit, so 0x8A becomes a dot as 0x0A does, while 0xC4 is
            // written as it is.
            unsigned char byte = from[start + i], seven = byte & 0x7F;
            line[digits + 2 * i] = "0123456789ABCDEF"[byte >> 4];
            line[digits + 2 * i + 1] = "0123456789ABCDEF"[byte & 15];
            line[characters + i] = seven < 32 || seven == 127 ? '.' : static_cast<char>(byte);
        }
        writeText(line);
    }
}

uint32_t mostBytesShown() {
    return shownBytes;
}

// Message and block come first, since the check that follows may meet more damage and call this
// again. The nested call writes its own message, finds reporting already set and stops the process
// at once, so errors can't go round in circles through KzHeap_checkAll.
void fail(Block* block, const char* format, ...) {
    va_list values;
    va_start(values, format);
    writeMessage("KZ Heap Manager Error:\n", format, values);
    va_end(values);
    // A block that the check complains about again has been dumped already.
    if (block && block != underReport) writeBlock(block);
    if (!reporting.exchange(true)) {
        underReport = block;
        writeText(rule);
        writeText("Now checking all other heap blocks...");
        KzHeap_checkAll();
        writeAdvice(block);
    }
    stopProcess();
}

// The break lets a debugger take over; if execution continues, abort still ends the process, as
// callers count on no return.
void stopProcess() {
    DebugBreak();
    std::abort();
}

bool isReporting() {
    return reporting;
}

bool isUnderReport(const Block* block) {
    return reporting && block == underReport;
}

}   // namespace heap

using namespace heap;

// Replaces both destinations together: a null callback sends the log to the file, and with both
// null it goes to standard error. The file set before stays open.
FILE* KzHeap_log(FILE* file, void (*callback)(const char* line)) {
    Locked locked(logLock);
    logFile = file;
    logCallback = callback;
    return file;
}

// Unlike fail, this only writes the message and lets the caller go on.
void KzHeap_error(const char* format, ...) {
    va_list values;
    va_start(values, format);
    writeMessage("KZ Heap Manager Error:\n", format, values);
    va_end(values);
}

void KzHeap_exception(const char* format, ...) {
    va_list values;
    va_start(values, format);
    writeMessage("KZ Heap Manager Exception:\n", format, values);
    va_end(values);
}

uint32_t KzHeap_showBufferMaximumBytes(uint32_t bytes) {
    ensureInitialised();
    return shownBytes = bytes;
}

// ---- switches: switching on returns the new flags word, switching off the flag ------------------------

static uint32_t switchOn(uint32_t bit) {
    // With flags at 32, switching on bit 1 returns 33; switching it off again returns 1, not the
    // 32 that remain.
    return settings.flags |= bit;
}

static uint32_t switchOff(uint32_t bit) {
    settings.flags &= ~bit;
    return bit;
}

uint32_t KzHeap_showFullPath(int32_t on) {
    // The environment is read first. Otherwise the heap's first use could set the bit again after
    // it was switched off here.
    ensureInitialised();
    return on ? switchOn(show_full_path) : switchOff(show_full_path);
}

// This flag also closes the fast path for pools below the threshold, as isPlain is then false.
uint32_t KzHeap_checkOn() {
    return switchOn(check_always);
}
uint32_t KzHeap_checkOff() {
    return switchOff(check_always);
}
// Affects blocks made from now on; those in use keep the headers they have. Pools beyond the
// threshold stop cutting cells while it is set.
uint32_t KzHeap_debugOn() {
    return switchOn(debug_blocks);
}
uint32_t KzHeap_debugOff() {
    return switchOff(debug_blocks);
}
uint32_t KzHeap_traceOn() {
    return switchOn(trace_operations);
}
uint32_t KzHeap_traceOff() {
    return switchOff(trace_operations);
}
