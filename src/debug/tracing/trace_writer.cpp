/*
 * Records what happens in a session into a file, through one Writer that `session->trace_state`
 * owns from opening to closing. Each event is put together in a buffer: `begin` makes room and
 * writes kind, phase and time, `put` adds the values, and `end` takes the time spent off later
 * records. The header is written twice, first without tables and at closing with their places and
 * counts. A failed or full file closes the trace within the event that met it, so the writer is
 * gone after `write_failed`.
 */
#include "debug/tracing/trace_writer.h"

#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>
#include <utility>

#include "objmgr/groups/group_records.h"
#include "objmgr/session/session_state.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/path.h"

using namespace tracing;

namespace {

constexpr uint32_t bitOf(int32_t kind) {
    // The mask keeps the shift below 32, where it is defined for any kind.
    return 1u << (kind & 31);
}

// A text with its length before it.
struct CountedText {
    const char* text;
};

// Owns the file handle. The destructor closes it without flushing, so what is still in the buffer
// is lost unless `complete` has run. Deleting the move assignment rules out copies too, which
// would close the handle twice.
class Writer {
public:
    Writer(HANDLE file, int32_t timer) : file_(file), timer_(timer) {}
    ~Writer() { CloseHandle(file_); }
    Writer& operator=(Writer&&) = delete;

    uint32_t wanted = bitOf(trace_user);   // by kind

    bool hasFailed() const { return hasFailed_; }
    // Places in the file have 32 bits. There is still room for the tables then.
    bool isFull() const { return written_ > most_written; }

    // In ticks of the chosen timer, less the time spent writing so far. Without a timer it is 0,
    // and so the skew stays 0.
    uint64_t now() const {
        switch (timer_) {
        case timer_clock: return QueryPerformanceCounter() - skew_;
        case timer_process: return platform::timeOfProcess() - skew_;
        case timer_thread: return platform::timeOfThread() - skew_;
        default: return 0;
        }
    }

    void begin(uint32_t kind, uint32_t phase, uint64_t time) {
        ++records_;
        // Flushing here gives the fixed-size values of a record room without a check in each
        // `put`. Kind, phase and time take 10 of the 32 bytes, which leaves 22 for numbers and the
        // length of a text.
        if (used_ + room_for_few > sizeof buffer_) flush();
        put(static_cast<uint8_t>(kind));
        put(static_cast<uint8_t>(phase));
        if (timer_ != timer_none) put(time);
    }
    // Both times have the same old skew taken off, so their difference is the real time spent.
    // Begun at 1000 and done at 1030, the skew becomes 30, and an event at 1100 is recorded as
    // 1070.
    void end(uint64_t begun) { skew_ += now() - begun; }

    // Only after `begin`, and no more than a few.
    template <class Number>
    void put(Number number) {
        std::memcpy(buffer_ + used_, &number, sizeof number);
        used_ += sizeof number;
    }
    void put(CountedText counted) {
        // The text must not be null. Beyond 64 MiB it is cut, and the length written is that of
        // the cut text.
        const size_t length = std::min(std::strlen(counted.text), longest_text);
        put(static_cast<uint32_t>(length));
        write(counted.text, length);
    }
    // For any size: the bytes are copied in parts, with a flush whenever the buffer is full.
    void write(const void* bytes, size_t size) {
        for (const char* from = static_cast<const char*>(bytes); size;) {
            if (used_ == sizeof buffer_) flush();
            const size_t part = std::min(size, sizeof buffer_ - used_);
            std::memcpy(buffer_ + used_, from, part);
            used_ += part;
            from += part;
            size -= part;
        }
    }

    bool writeFirstHeader(const obThis* session);
    void complete(obThis* session);

private:
    static constexpr size_t room_for_few = 32;
    static constexpr size_t longest_text = 64 << 20;
    // That is 4026531839, which leaves 256 MiB below the limit of 32 bits for the last record and
    // the tables.
    static constexpr uint64_t most_written = UINT32_MAX - (256u << 20);

    uint32_t position() const { return static_cast<uint32_t>(written_ + used_); }
    void flush() {
        uint32_t done;
        if (used_ && !WriteFile(file_, buffer_, static_cast<uint32_t>(used_), &done)) hasFailed_ = true;
        // Emptied even after a failure: `write` would otherwise loop for ever on a full buffer.
        // The failure stays in `hasFailed_`.
        written_ += std::exchange(used_, 0);
    }
    void writeGroups(const obThis* session);
    void writeLibraries(const obThis* session);

    HANDLE file_;
    int32_t timer_;
    uint32_t records_ = 0;
    uint64_t skew_ = 0, written_ = 0;
    size_t used_ = 0;
    bool hasFailed_ = false;
    Header header_{};
    char buffer_[32 << 10];
};

Writer* writerOf(const obThis* session) {
    return static_cast<Writer*>(session->trace_state);
}

bool Writer::writeFirstHeader(const obThis* session) {
    std::memcpy(header_.magic, magic_text, sizeof magic_text);
    std::memcpy(header_.version, version_text, sizeof version_text);
    const std::string_view name = session->appl_name ? session->appl_name : "";
    // Copies up to the first dot, the end or the size of the field, whichever is least:
    // "orders.exe" gives "orders". The header began as zeros, so a shorter name is padded with
    // them.
    std::memcpy(header_.application, name.data(), std::min({name.find('.'), name.size(), sizeof header_.application}));
    header_.timer = timer_;
    header_.ticksPerSecond = timer_ == timer_clock                               ? QueryPerformanceFrequency()
                             : timer_ == timer_process || timer_ == timer_thread ? 10000000
                                                                                 : 0;
    write(&header_, sizeof header_);
    // Sent out at once, so a file that can't be written already fails at opening.
    flush();
    return !hasFailed_;
}

void Writer::writeGroups(const obThis* session) {
    for (uint32_t id = 0; id < session->group_count; ++id) {
        const OB_GROUP_SLOT& slot = session->groups[id];
        // Slots without a name are skipped, so ids may have gaps. That is why each entry carries
        // its id and is counted here instead of taking `group_count`.
        if (!slot.name) continue;
        if (used_ + room_for_few > sizeof buffer_) flush();
        put(static_cast<uint16_t>(id));
        put(slot.modified);
        put(CountedText{slot.name});
        ++header_.groupCount;
    }
}

// Libraries beside the executable may be known by their names alone.
const char* wholePath(const char* name, char (&path)[path_size]) {
    const uint32_t length = SearchPathA(nullptr, name, nullptr, sizeof path, path, nullptr);
    // The length is 0 when nothing was found, and at least the buffer's size when the path didn't
    // fit. Both fall back to the name as given.
    return length && length < sizeof path ? path : name;
}

// The one of the system classes is part of every session.
void Writer::writeLibraries(const obThis* session) {
    for (const OB_LIBLIST_NODE* library : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        if (library->kind == library_first) continue;
        if (used_ + room_for_few > sizeof buffer_) flush();
        char path[path_size];
        put(CountedText{wholePath(library->name, path)});
        ++header_.libraryCount;
    }
}

void Writer::complete(obThis* session) {
    // Groups and libraries must not change while they are counted and written.
    const SessionLocked locked(session);
    // Taken before the table is written: this is where the records end, and the reader stops
    // there.
    header_.groupTable = position();
    writeGroups(session);
    header_.libraryTable = position();
    writeLibraries(session);
    flush();
    header_.groupMaximum = session->group_count;
    header_.skew = skew_;
    header_.recordCount = records_;
    uint32_t done;
    // Last of all, once the tables are out. After a failure the first header stays, whose group
    // count of 0 makes the reader refuse the file.
    if (!hasFailed_ && !WriteFileAt(file_, 0, &header_, sizeof header_, &done)) hasFailed_ = true;
}

}   // namespace

// ---- opening and closing

int32_t ob_open_trace(obThis* session, const char* fileName, int32_t timer) {
    if (session->trace_state) return file_is_open;
    if (!fileName || !*fileName) return open_failed;
    const HANDLE file = CreateFileA(fileName, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    if (file == INVALID_HANDLE_VALUE) return open_failed;
    std::unique_ptr<Writer> writer(new (std::nothrow) Writer(file, timer));
    // Without a writer nobody owns the handle yet. If only the header fails, the writer's
    // destructor closes it.
    if (!writer) CloseHandle(file);
    if (!writer || !writer->writeFirstHeader(session)) return open_failed;
    session->trace_state = writer.release();
    session->tracing = 0;
    return done;
}

int32_t ob_close_trace(obThis* session) {
    // Ending comes first, as it still writes a record and needs the writer.
    if (session->tracing && ob_end_trace(session) == write_failed) return close_failed;   // which has closed it
    const std::unique_ptr<Writer> writer(writerOf(session));
    if (!writer) return file_not_open;
    session->trace_state = nullptr;
    if (!writer->hasFailed()) writer->complete(session);
    return writer->hasFailed() ? close_failed : done;
}

// ---- what is recorded, and when

int32_t ob_begin_trace(obThis* session, const char* label) {
    const Writer* writer = writerOf(session);
    if (!writer) return file_not_open;
    if (session->tracing) return trace_has_begun;
    // The label's bit is always set, so `tracing` isn't 0 even with all kinds disabled, and the
    // tests for a begun trace work. The kinds are copied here, which is why `want` refuses changes
    // until the end.
    session->tracing = static_cast<int32_t>(writer->wanted | bitOf(trace_label));
    // A null label becomes an empty one, since the writer measures the text.
    return _ob_trace_event(session, trace_label, trace_begin, label ? label : "");
}

int32_t ob_end_trace(obThis* session) {
    if (!session->trace_state) return file_not_open;
    if (!session->tracing) return trace_not_begun;
    const int32_t written = _ob_trace_event(session, trace_label, trace_end);
    session->tracing = 0;
    return written;
}

namespace {

int32_t want(obThis* session, uint32_t kinds, bool wanted) {
    Writer* writer = writerOf(session);
    if (!writer) return file_not_open;
    if (session->tracing) return trace_has_begun;
    writer->wanted = wanted ? writer->wanted | kinds : writer->wanted & ~kinds;
    return done;
}

}   // namespace

int32_t ob_enable_event_trace(obThis* session, int32_t kind) {
    return want(session, bitOf(kind) | (kind == trace_line ? bitOf(trace_routine) : 0), true);
}
int32_t ob_disable_event_trace(obThis* session, int32_t kind) {
    // Only this direction is coupled: disabling lines leaves routines on, and enabling routines
    // doesn't add lines.
    return want(session, bitOf(kind) | (kind == trace_routine ? bitOf(trace_line) : 0), false);
}

// ---- records

int32_t _ob_trace_event(obThis* session, uint32_t kind, uint32_t phase, ...) {
    // Doesn't look at `session->tracing`; the caller has to. The values after `phase` must match
    // the kind: a number and a text for messages, a text for a label that begins, otherwise as
    // many 32-bit words as `words_of_kind` says.
    Writer* writer = writerOf(session);
    if (!writer) return file_not_open;
    const uint64_t now = writer->now();
    writer->begin(kind, phase, now);
    va_list values;
    va_start(values, phase);
    if (hasMessage(kind)) {
        writer->put(va_arg(values, uint32_t));
        writer->put(CountedText{va_arg(values, const char*)});
    } else if (kind == trace_label) {
        if (phase == trace_begin) writer->put(CountedText{va_arg(values, const char*)});
    } else {
        for (uint32_t left = kind < kind_count ? words_of_kind[kind] : 0; left; --left)
            writer->put(va_arg(values, uint32_t));
    }
    va_end(values);
    if (writer->hasFailed() || writer->isFull()) {
        // Cleared first, or closing would end the trace with another event and come back here. A
        // file that is merely full still gets its tables and can be read, though the result is
        // `write_failed`.
        session->tracing = 0;
        ob_close_trace(session);
        return write_failed;
    }
    writer->end(now);
    return done;
}
