// Trace states, and the lines that are written by them.
//
// A line is put together from a copy of its state, then appended to the file in one piece: so lines of several
// threads stay whole. The file is opened and closed for every line, unless the state holds it open.
//
// One lock guards all states, and only records are read and changed under it. Memory is never asked for then: the
// heap may be writing its own log, by way of a trace line, in the middle of another thread's request. For the same
// reason a line that arises while its own thread writes another one is left out. A state's record is never freed but
// used again, since a thread may be writing a line with it when it ends.

#include "foundation/process/trace.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "foundation/objects/text_parts.h"
#include "foundation/process/debug_console.h"
#include "foundation/process/trace_format.h"
#include "platform/file.h"
#include "platform/path.h"
#include "velmorandine/utilities.h"

namespace {

constexpr uint32_t most_ids = 50;
constexpr int32_t any_id = 0;       // on whenever the state is active
constexpr int32_t echo_id = 1;      // stands for the echo on the debug console
constexpr int32_t reopen_id = -1;   // lets no line rely on a file that is held open
constexpr HANDLE closed = 0, standard_output = 1, standard_error = 2;

}   // namespace

struct SH_DBG {
    SH_DBG* nextSpare;
    char path[long_path_size];   // of the output file; empty for a stream
    HANDLE handle;               // a stream, a file that is held open, or closed
    int32_t openCount;
    bool isNewFile;   // the first opening of all empties the file
    bool isOn;
    bool isActive;   // on, with an id: counted in `traceListeners`
    bool hasHeader;
    bool isIndented;
    bool hasEcho;
    int32_t depth;
    uint32_t idCount;
    int32_t ids[most_ids];   // ascending
};

namespace {

CRITICAL_SECTION traceLock;
SH_DBG* current;
SH_DBG* spare;

// ---- the record; all under the lock

template <class Operation>
int32_t withState(SH_DBG* trace, Operation operation) {
    if (!trace) return 0;
    Locked locked(traceLock);
    current = trace;
    return operation(*trace);
}

SH_DBG copyOf(SH_DBG* trace) {
    SH_DBG seen{};
    withState(trace, [&](const SH_DBG& state) { return seen = state, 1; });
    return seen;
}

void updateActive(SH_DBG& trace) {
    bool active = trace.isOn && trace.idCount > 0;
    if (active != trace.isActive) traceListeners.fetch_add(active ? 1 : -1, std::memory_order_relaxed);
    trace.isActive = active;
}

int32_t switchTrace(SH_DBG& trace, bool on) {
    traceSwitches.fetch_add(on - trace.isOn, std::memory_order_relaxed);
    trace.isOn = on;
    updateActive(trace);
    return 1;
}

// Other modules' lines are written whatever the switches are.
bool hasListeners() {
    return traceListeners.load(std::memory_order_relaxed) != 0;
}

bool isWanted(const SH_DBG& trace, int32_t id) {
    return trace.isActive && (id == any_id || std::binary_search(trace.ids, trace.ids + trace.idCount, id));
}

int32_t setFlag(SH_DBG* trace, bool SH_DBG::*flag, int32_t on) {
    withState(trace, [&](SH_DBG& state) { return state.*flag = on != 0; });
    return on;
}

// ---- the output

bool isFile(HANDLE handle) {
    return handle > standard_error;
}

HANDLE streamNamed(const char* name) {
    if (std::strcmp(name, "stdout") == 0) return standard_output;
    return std::strcmp(name, "stderr") == 0 ? standard_error : closed;
}

HANDLE openOutput(SH_DBG* trace, const char* path) {
    HANDLE file = CreateFileA(path, GENERIC_WRITE | FILE_APPEND_DATA, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_ALWAYS);
    if (file == INVALID_HANDLE_VALUE) return closed;
    Locked locked(traceLock);
    if (std::exchange(trace->isNewFile, false)) SetEndOfFile(file);
    return file;
}

// `seen` is the copy of the state that the line was made from.
int32_t append(SH_DBG* trace, const SH_DBG& seen, const char* line) {
    uint32_t length = std::strlen(line), written;
    if (!(isFile(seen.handle) && isWanted(seen, reopen_id))) {
        Locked locked(traceLock);   // nobody closes the file meanwhile
        if (trace->handle != closed) return WriteFile(trace->handle, line, length, &written);
    }
    if (!*seen.path) return 1;
    HANDLE file = openOutput(trace, seen.path);
    int32_t done = file != closed && WriteFile(file, line, length, &written);
    if (file != closed) CloseHandle(file);
    return done;
}

int32_t writeLine(SH_DBG* trace, const SH_DBG& seen, int32_t id, const char* text) {
    char header[16] = "";
    if (seen.hasHeader) std::snprintf(header, sizeof header, "(%d) ", id);
    int32_t headerWidth = seen.hasHeader ? trace_format::trace_header_width : 0;
    int32_t margin = seen.isIndented ? trace_format::trace_indent_width * std::max(seen.depth, 0) : 0;
    objects::HeapArray<char> line(sizeof header + static_cast<uint32_t>(margin) + std::strlen(text) + 1);
    if (!line) return 0;
    std::snprintf(line.data(), line.size(), "%-*s%*s%s", headerWidth, header, margin, "", text);
    if (seen.hasEcho) os_dbg_console_write(line.data());
    return append(trace, seen, line.data());
}

int32_t writeCall(SH_DBG* trace, const SH_DBG& seen, int32_t id, const char* what, const char* name) {
    objects::HeapArray<char> text = objects::joinText({what, name ? name : "", "\r\n"});
    return text && writeLine(trace, seen, id, text.data());
}

// ---- the system log, which gets trace lines too

objects::Counted<ILog> systemLog() {
    ILogManager* manager = nullptr;
    objects::Counted<IString> name;
    objects::Counted<ILog> log;
    if (GetGlobalLM(&manager) >= 0 && manager && CreateString(trace_log_name, name.out()) >= 0)
        manager->GetLog(name.get(), log.out());
    return log;
}

objects::Counted<ILog> systemLogFor(int32_t id) {
    objects::Counted<ILog> log = systemLog();
    int32_t enabled = 0;
    if (log) log->IsEnabled(static_cast<uint32_t>(id), &enabled);
    return enabled ? log : objects::Counted<ILog>();
}

int32_t moveDepth(SH_DBG* trace, int32_t levels) {
    return withState(trace, [=](SH_DBG& state) { return state.depth += levels, 1; });
}

// Tells whether a line may be written: somebody listens, and this thread is not writing one already.
class Turn {
public:
    Turn() : given_(hasListeners() && !busy) {
        if (given_) busy = true;
    }
    ~Turn() {
        if (given_) busy = false;
    }
    Turn& operator=(Turn&&) = delete;
    explicit operator bool() const { return given_; }

private:
    static thread_local bool busy;
    bool given_;
};

thread_local bool Turn::busy;

}   // namespace

// ---- states ------------------------------------------------------------------------------------------

SH_DBG* sh_dbg_init(STG_CONTEXT*) {
    SH_DBG* trace;
    {
        Locked locked(traceLock);
        trace = spare;
        if (spare) spare = spare->nextSpare;
    }
    if (!trace) trace = static_cast<SH_DBG*>(KzHeap_malloc(sizeof(SH_DBG)));
    if (!trace) return nullptr;
    withState(trace, [](SH_DBG& state) {
        state = {};
        state.isNewFile = state.hasHeader = state.isIndented = true;
        return 1;
    });
    return trace;
}

int32_t sh_dbg_term(SH_DBG* trace) {
    if (!trace) return 0;
    HANDLE held;
    {
        Locked locked(traceLock);
        switchTrace(*trace, false);
        held = std::exchange(trace->handle, closed);
        trace->nextSpare = std::exchange(spare, trace);
        if (current == trace) current = nullptr;
    }
    if (isFile(held)) CloseHandle(held);
    return 1;
}

SH_DBG* sh_dbg_this() {
    Locked locked(traceLock);
    return current;
}

SH_DBG* sh_dbg_set_this(SH_DBG* trace) {
    Locked locked(traceLock);
    return current = trace;
}

int32_t sh_dbg_on(SH_DBG* trace) {
    return withState(trace, [](SH_DBG& state) { return switchTrace(state, true); });
}

int32_t sh_dbg_off(SH_DBG* trace) {
    return withState(trace, [](SH_DBG& state) { return switchTrace(state, false); });
}

int32_t sh_dbg_header(SH_DBG* trace, int32_t on) {
    return setFlag(trace, &SH_DBG::hasHeader, on);
}

int32_t sh_dbg_indent(SH_DBG* trace, int32_t on) {
    return setFlag(trace, &SH_DBG::isIndented, on);
}

int32_t sh_dbg_is_hdr_on(SH_DBG* trace) {
    return copyOf(trace).hasHeader;
}

int32_t sh_dbg_is_indent_on(SH_DBG* trace) {
    return copyOf(trace).isIndented;
}

// ---- ids ---------------------------------------------------------------------------------------------

int32_t sh_dbg_set(SH_DBG* trace, int32_t id) {
    if (id == any_id) return 1;
    if (id == echo_id) return setFlag(trace, &SH_DBG::hasEcho, 1);
    return withState(trace, [id](SH_DBG& state) {
        int32_t* end = state.ids + state.idCount;
        int32_t* place = std::lower_bound(state.ids, end, id);
        if (place != end && *place == id) return 1;
        if (state.idCount == most_ids) return 0;
        std::copy_backward(place, end, end + 1);
        *place = id;
        ++state.idCount;
        updateActive(state);
        return 1;
    });
}

int32_t sh_dbg_del(SH_DBG* trace, int32_t id) {
    if (id == any_id) return 1;
    if (id == echo_id) return setFlag(trace, &SH_DBG::hasEcho, 0);
    return withState(trace, [id](SH_DBG& state) {
        int32_t* end = state.ids + state.idCount;
        int32_t* place = std::lower_bound(state.ids, end, id);
        if (place == end || *place != id) return 0;
        std::copy(place + 1, end, place);
        --state.idCount;
        updateActive(state);
        return 1;
    });
}

int32_t sh_dbg_query(SH_DBG* trace, int32_t id) {
    return hasListeners() && (isWanted(copyOf(trace), id) || systemLogFor(id));
}

// ---- the output --------------------------------------------------------------------------------------

int32_t sh_dbg_outfile(SH_DBG* trace, const char* name) {
    if (!name) return 0;
    HANDLE stream = streamNamed(name);
    char path[sizeof trace->path] = "";
    if (stream == closed) {
        uint32_t length = GetFullPathNameA(name, sizeof path, path, nullptr);
        if (length == 0 || length >= sizeof path) return 0;
    }
    HANDLE held = closed;
    int32_t result = withState(trace, [&](SH_DBG& state) {
        held = std::exchange(state.handle, stream);
        std::memcpy(state.path, path, sizeof path);
        if (stream == closed || isFile(held)) state.openCount = 0;
        return stream == closed ? 1 : ++state.openCount;
    });
    if (isFile(held)) CloseHandle(held);
    return result;
}

int32_t sh_dbg_open(SH_DBG* trace) {
    SH_DBG seen = copyOf(trace);
    HANDLE file = seen.handle == closed && *seen.path ? openOutput(trace, seen.path) : closed;
    if (file == closed && seen.handle == closed) return 0;
    return withState(trace, [&](SH_DBG& state) {
        if (file != closed) state.handle = file;
        return ++state.openCount;
    });
}

int32_t sh_dbg_close(SH_DBG* trace) {
    HANDLE held = closed;
    int32_t result = withState(trace, [&](SH_DBG& state) {
        if (state.openCount > 0) --state.openCount;
        if (state.openCount == 0 && isFile(state.handle)) held = std::exchange(state.handle, closed);
        return 1;
    });
    if (held != closed) CloseHandle(held);
    return result;
}

int32_t sh_dbg_read_input(SH_DBG* trace, const char* path) {
    HANDLE file = CreateFileA(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) return 0;
    char name[sizeof trace->path] = "";
    uint32_t length;
    int32_t done = ReadFile(file, name, sizeof name - 1, &length);
    CloseHandle(file);
    name[std::strcspn(name, " \r\n")] = 0;
    if (*name) done = done && sh_dbg_outfile(trace, name);
    return done && sh_dbg_on(trace);
}

// ---- lines -------------------------------------------------------------------------------------------

int32_t _sh_dbg_out(int32_t id, const char* format, ...) {
    Turn turn;
    if (!turn) return 1;
    SH_DBG* trace = sh_dbg_this();
    SH_DBG seen = copyOf(trace);
    bool isOwn = isWanted(seen, id);
    objects::Counted<ILog> log = systemLogFor(id);
    if (!isOwn && !log) return 1;

    char text[2 * trace_format::longest_trace_text + 1];
    va_list arguments;
    va_start(arguments, format);
    trace_format::formatTraceText(text, format, arguments, seen.depth);
    va_end(arguments);
    int32_t done = isOwn ? writeLine(trace, seen, id, text) : 1;
    if (log) log->Log(static_cast<uint32_t>(id), "DEV_DBG_EVENT", "SHDEBUG", "MSG", text);
    return done;
}

int32_t sh_dbg_enter(SH_DBG* trace, int32_t id, const char* name) {
    Turn turn;
    if (!turn) return 1;
    SH_DBG seen = copyOf(trace);
    int32_t done = 1;
    if (isWanted(seen, id)) {
        done = writeCall(trace, seen, id, "Entering ", name);
        moveDepth(trace, 1);
    }
    if (objects::Counted<ILog> log = systemLogFor(id)) {
        log->Log(static_cast<uint32_t>(id), "BEGINNING", name, "", nullptr);
        log->Indent();
    }
    return done;
}

int32_t sh_dbg_leave(SH_DBG* trace, int32_t id, const char* name) {
    Turn turn;
    if (!turn) return 1;
    SH_DBG seen = copyOf(trace);
    int32_t done = 1;
    if (isWanted(seen, id)) {
        moveDepth(trace, -1);
        --seen.depth;
        done = writeCall(trace, seen, id, "Leaving ", name);
    }
    if (objects::Counted<ILog> log = systemLogFor(id)) {
        log->Outdent();
        log->Log(static_cast<uint32_t>(id), "END", name, "", nullptr);
    }
    return done;
}

int32_t sh_dbg_start_indent(SH_DBG* trace) {
    if (objects::Counted<ILog> log = hasListeners() ? systemLog() : objects::Counted<ILog>()) log->Indent();
    return moveDepth(trace, 1);
}

int32_t sh_dbg_end_indent(SH_DBG* trace) {
    if (objects::Counted<ILog> log = hasListeners() ? systemLog() : objects::Counted<ILog>()) log->Outdent();
    return moveDepth(trace, -1);
}
