// Library entries as a session reads and writes them (entry_io.h), on top of the library files (library/lmi.h).
//
// The buffer of the entry that is read belongs to the session, in `work_pool`, until the entry is closed.

#include "objmgr/groups/entry_io.h"

#include <atomic>
#include <exception>
#include <string>

#include "foundation/process/trace.h"
#include "objmgr/library/library.h"
#include "objmgr/library/lmi.h"
#include "platform/items.h"

namespace {

constexpr int32_t trace_failures = 0, trace_library = 21, trace_statistics = 29;

int32_t openLibrary(obThis* session, const char* library, int32_t mode) {
    TRACE(trace_library, "Library: %s\n", library);
    session->current_lib = mode == lmi_read ? LMI_OpenRuntimeLibrary(session, session->heap, library)
                                            : LMI_OpenLibrary(session->heap, library, mode, 0);
    if (session->current_lib) return status_done;
    TRACE(trace_failures, "Failure opening library %s\n", library);
    return status_not_opened;
}

// The library may change the case of the name that it is given.
int32_t openEntry(obThis* session, std::string entry, int32_t mode, const char* comment = nullptr) {
    return LMI_OpenEntry(session->current_lib, entry.data(), mode, comment);
}

int32_t openEntryToRead(obThis* session, const char* entry) {
    int32_t result = openEntry(session, entry, lmi_read);
    if (result >= 0) return status_done;
    if (result == lmi_no_entry) return status_missing;
    TRACE(trace_failures, "Failure opening library entry for read\n");
    return status_not_opened;
}

void forgetBuffers(obThis* session) {
    session->read_buffer = session->read_aux = nullptr;
    session->read_pos = session->read_length = 0;
}

// ---- statistics: one table for the process, as its traces are

struct ReadRecords {
    std::atomic<uint32_t> count, bytes;
};
constexpr int32_t kind_count = platform::rowsFor<OB_IO_KIND>();
constinit ReadRecords readRecords[kind_count] = {};

// Null for a kind that nobody counts. In the order in which they are shown.
constexpr const char* statistics_lines[] = {
    "Group               %6u  %12lu  %2u%%\n",
    "Global Symtab       %6u  %12lu  %2u%%\n",
    "Conpool\t\t\t\t%6u  %12lu  %2u%%\n",
    "Symbol Table\t\t%6u  %12lu  %2u%%\n",
    nullptr,
    "Typedef             %6u  %12lu  %2u%%\n",
    "Class               %6u  %12lu  %2u%%\n",
    "VTable              %6u  %12lu  %2u%%\n",
    "Instance image      %6u  %12lu  %2u%%\n",
    "Routine             %6u  %12lu  %2u%%\n",
    "Pcode               %6u  %12lu  %2u%%\n",
    "Event Lookup        %6u  %12lu  %2u%%\n",
};
static_assert(std::size(statistics_lines) == kind_count);

}   // namespace

int32_t entries::ob_open_lib_for_read(obThis* session, const char* library) {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_open_lib_for_read");
    return openLibrary(session, library, lmi_read);
}

int32_t entries::ob_open_lib_for_write(obThis* session, const char* library) {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_open_lib_for_write");
    return openLibrary(session, library, lmi_read_write);
}

void entries::ob_close_lib(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_close_lib");
    if (session->current_lib) LMI_CloseLibrary(session->current_lib);
    session->current_lib = nullptr;
}

int32_t entries::ob_open_entry_for_read(obThis* session, const char* entry) try {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_open_entry_for_read");
    TRACE(trace_library, "Entry: %s\n", entry);
    forgetBuffers(session);
    LMI_ENTRY_INFO info = {};
    LMI_EntryInformation(session->current_lib, std::string(entry).data(), &info);
    if (int32_t status = openEntryToRead(session, entry)) return status;
    if (info.size == 0) return status_done;

    auto* buffer = static_cast<uint8_t*>(kzstg_alc(session->heap, info.size, session->work_pool));
    const auto length = static_cast<int32_t>(info.size);
    if (!buffer || LMI_ReadEntry(session->current_lib, buffer, length) != length) {
        kzstg_fee(session->heap, buffer);
        TRACE(trace_failures, "Failure on pre-read of opened library entry\n");
        return status_not_opened;
    }
    session->read_buffer = buffer;
    session->read_length = info.size;
    return status_done;
} catch (const std::exception&) {
    return status_not_opened;
}

int32_t entries::ob_open_entry_header_for_read(obThis* session, const char* entry, void* first8Bytes) try {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_open_entry_header_for_read");
    TRACE(trace_library, "Entry: %s\n", entry);
    if (int32_t status = openEntryToRead(session, entry)) return status;
    return LMI_ReadEntry(session->current_lib, first8Bytes, 8) == 8 ? status_done : status_not_opened;
} catch (const std::exception&) {
    return status_not_opened;
}

int32_t entries::ob_open_entry_for_write(obThis* session, const char* entry, const char* comment) try {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_open_entry_for_write");
    TRACE(trace_library, "Entry: %s\n", entry);
    if (openEntry(session, entry, lmi_write, comment) >= 0) return status_done;
    TRACE(trace_failures, "Failure opening library entry for write\n");
    return status_not_opened;
} catch (const std::exception&) {
    return status_not_opened;
}

void entries::giveUpEntry(obThis* session) {
    if (session->current_lib && !session->current_lib->failure) session->current_lib->failure = lmi_not_written;
}

int32_t entries::ob_close_entry(obThis* session) {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_close_entry");
    const int32_t result = session->current_lib ? LMI_CloseEntry(session->current_lib) : 0;
    kzstg_fee(session->heap, session->read_buffer ? session->read_buffer : session->read_aux);
    forgetBuffers(session);
    if (result >= 0 || result == lmi_none_open) return status_done;
    TRACE(trace_failures, "Failure writing library entry\n");
    return status_not_written;
}

int32_t entries::ob_write(obThis* session, const void* bytes, uint32_t length) {
    TRACE(trace_library, "Record length = %ld\n", length);
    if (length == 0) return status_done;
    if (length <= INT32_MAX &&
        LMI_WriteEntry(session->current_lib, bytes, static_cast<int32_t>(length)) == static_cast<int32_t>(length))
        return status_done;
    TRACE(trace_failures, "Failure writing library entry\n");
    return status_not_written;
}

int32_t entries::ob_lib_entry_delete(obThis* session, const char* entry) {
    TraceBlock trace(session->trace_ctx, trace_library, "ob_lib_entry_delete");
    TRACE(trace_library, "Entry: %s\n", entry);
    if (LMI_DeleteEntry(session->current_lib, std::string(entry).data()) >= 0) return 1;
    TRACE(trace_failures, "Failure deleting library entry %s\n", entry);
    return 0;
}

void* entries::ob_read_entry(obThis* session, uint32_t length, STG_POOL* pool) {
    TRACE(trace_library, "Record length = %ld\n", length);
    void* block = length <= INT32_MAX ? kzstg_alc(session->heap, length, pool) : nullptr;
    if (block &&
        LMI_ReadEntry(session->current_lib, block, static_cast<int32_t>(length)) == static_cast<int32_t>(length))
        return block;
    kzstg_fee(session->heap, block);
    TRACE(trace_failures, "Failure reading library entry\n");
    return nullptr;
}

uint32_t entries::ob_read_entry_into_buff(obThis* session, void* buffer, uint32_t length) {
    int32_t got = length <= INT32_MAX ? LMI_ReadEntry(session->current_lib, buffer, static_cast<int32_t>(length)) : 0;
    if (got < 0) got = 0;
    TRACE(trace_library, "Bytes read = %ld\n", got);
    return static_cast<uint32_t>(got);
}

void entries::ob_io_stat_reset(obThis*) {
    for (ReadRecords& kind : readRecords) kind.count = kind.bytes = 0;
}

int32_t entries::ob_io_stat_count(obThis*, int32_t kind, uint32_t bytes) {
    if (kind < 0 || kind >= kind_count) return 0;
    ++readRecords[kind].count;
    readRecords[kind].bytes += bytes;
    return 0;
}

void entries::ob_io_stat_print(obThis*) {
    uint32_t count = 0, bytes = 0;
    for (const ReadRecords& kind : readRecords) count += kind.count, bytes += kind.bytes;
    TRACE(trace_statistics, "IO Source           Count   Size           PCT\n\n");
    for (int32_t i = 0; i < kind_count; ++i) {
        if (!statistics_lines[i]) continue;
        const uint32_t ofKind = readRecords[i].bytes;
        const uint32_t percent = bytes ? static_cast<uint32_t>(ofKind * uint64_t{100} / bytes) : 0;
        TRACE(trace_statistics, statistics_lines[i], readRecords[i].count.load(), ofKind, percent);
    }
    TRACE(trace_statistics, "\n");
    TRACE(trace_statistics, "Total               %6lu  %12lu\n\n\n", count, bytes);
}
