// A trace file as text, for people who want to see each record.

#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <exception>

#include "debug/tracing/trace_reader.h"
#include "debug/tracing/trace_writer.h"
#include "platform/file.h"

using namespace tracing;

namespace {

// Gathers text in memory and writes it in large pieces. A failed write is only remembered in
// hasFailed_, so the caller has to ask for it. The destructor closes the handle but does not write
// what still waits: without finish the tail of the text is lost.
class TextFile {
public:
    explicit TextFile(const char* name) : file_(CreateFileA(name, GENERIC_WRITE, FILE_SHARE_READ, CREATE_SUCCESSOR)) {}
    ~TextFile() {
        if (isOpen()) CloseHandle(file_);
    }
    TextFile& operator=(TextFile&&) = delete;

    bool isOpen() const { return file_ != INVALID_HANDLE_VALUE; }
    bool hasFailed() const { return hasFailed_; }

    void add(std::string_view text) {
        constexpr size_t enough = 1 << 16;
        waiting_ += text;
        if (waiting_.size() >= enough) flush();
    }
    // A line longer than 255 characters is cut by snprintf. Names and messages from the trace have
    // no such limit, so they go through add instead. In the attribute, 2 is the place of the
    // format, as `this` counts as 1, and 0 leaves the values unchecked.
    template <class... Values>
    [[gnu::format(printf, 2, 0)]] void print(const char* format, Values... values) {
        char line[256];
        std::snprintf(line, sizeof line, format, values...);
        add(line);
    }
    void finish() {
        flush();
        hasFailed_ = hasFailed_ || !FinishFile(file_);
    }
    void flush() {
        uint32_t done;
        if (!waiting_.empty() && !WriteFile(file_, waiting_.data(), static_cast<uint32_t>(waiting_.size()), &done))
            hasFailed_ = true;
        // The text is dropped after a failed write too, so the buffer does not grow while the
        // caller goes on.
        waiting_.clear();
    }

private:
    HANDLE file_;
    bool hasFailed_ = false;
    std::string waiting_;
};

// A field that is filled to its last byte has no NUL, so the search ends at its size.
std::string textOf(const char* field, size_t size) {
    return {field, strnlen(field, size)};
}

void dumpHeader(const Header& header, TextFile& out) {
    out.add("Magic:           " + textOf(header.magic, sizeof header.magic) + "\n");
    out.add("Version:         " + textOf(header.version, sizeof header.version) + "\n");
    out.add("Application Name:" + textOf(header.application, sizeof header.application) + "\n");
    out.print("Time stamp:      %s\n", nameOfTimer(header.timer));
    out.print("Platform:        %s\n", header.platform ? "INVALID" : "WINTEL32");
    out.print("Group count:     %d\n", static_cast<int32_t>(header.groupCount));
    out.print("Group max:\t\t%d\n", static_cast<int32_t>(header.groupMaximum));
    out.print("Group table:     %d\n", static_cast<int32_t>(header.groupTable));
    out.print("Total Time Skew: %" PRId64 "\n", static_cast<int64_t>(header.skew));
    out.print("Ticks Per Sec:   %" PRId64 "\n", static_cast<int64_t>(header.ticksPerSecond));
    out.print("Num Activities:  %" PRId64 "\n", int64_t{header.recordCount});
    out.add("\n");
}

// False when the file ends before they do. Its records can be read all the same.
bool dumpTables(Input& in, const Header& header, TextFile& out) {
    // The tables lie behind the records but are printed before them. The place of the first record
    // is kept here, and moveTo brings the input back to it.
    const uint32_t records = in.position();
    out.add("\nGroup Table:\n\n");
    for (const TracedGroup& group : readGroups(in, header)) {
        out.print("Group ID:%4d   Mod Time: %08X   Name: ", group.id, group.modified);
        out.add(group.name + "\n");
    }
    out.add("\n\n");
    // Failures are collected after each table, because moveTo clears the flag of the input and the
    // last one here would hide them.
    bool isWhole = !in.hasFailed();
    for (const std::string& name : readLibraries(in, header)) out.add("Library Name: " + name + "\n");
    out.add("\n\n");
    isWhole = isWhole && !in.hasFailed();
    in.moveTo(records);
    return isWhole;
}

// The kind must be below kind_count, since it is an index into words_of_kind; dumpRecord has
// checked that. What is read here must match the kind exactly, or the next record would begin at
// the wrong byte.
void dumpPayload(Input& in, uint32_t kind, uint32_t phase, TextFile& out) {
    if (hasMessage(kind)) {
        out.print("%08X ", in.number<uint32_t>());
        out.add(in.text());
    } else if (kind == trace_label) {
        // The end of a label has nothing after its time. The beginning has a text, printed with
        // its length: "ab" gives `00000002 ab`.
        if (phase != trace_begin) return;
        const std::string label = in.text();
        out.print("%08X ", static_cast<uint32_t>(label.size()));
        out.add(label);
    } else {
        for (uint32_t left = words_of_kind[kind]; left; --left) out.print("%08X ", in.number<uint32_t>());
    }
}

void dumpRecord(Input& in, const Header& header, TextFile& out) {
    const auto kind = in.number<uint8_t>();
    // One byte has been read by now, so the loop in dump still moves forward, and the next byte is
    // taken as a kind.
    if (kind >= kind_count) return;
    const auto phase = in.number<uint8_t>();
    const std::string name = std::string(nameOfKind(kind)) + " " + nameOfPhase(phase);
    out.print("%-14s ", name.c_str());
    // A trace without a timer has no time in its records. Reading one would take eight bytes of
    // what follows.
    if (header.timer != timer_none) out.print("%016" PRIX64, in.number<uint64_t>());
    out.add("   ");
    dumpPayload(in, kind, phase, out);
    out.add("\n");
}

int32_t dump(const char* traceName, const char* textName) {
    // On the heap, because Input has a buffer of 32 KB inside.
    const auto in = std::make_unique<Input>();
    if (!in->open(traceName)) return open_failed;
    TextFile out(textName);
    if (!out.isOpen()) return open_failed;
    Header header;
    if (!in->read(&header, sizeof header)) return read_failed;
    dumpHeader(header, out);
    const bool hasTables = dumpTables(*in, header, out);
    // The group table marks the end of the records. The test for the end of the file stops the
    // loop when that place lies beyond it.
    while (in->position() < header.groupTable && !in->isAtEnd() && !in->hasFailed() && !out.hasFailed())
        dumpRecord(*in, header, out);
    out.finish();
    return in->hasFailed() || !hasTables ? read_failed : out.hasFailed() ? write_failed : done;
}

}   // namespace

// Refuses while the session has a trace state of its own. The try block surrounds the whole
// function, so a standard exception, such as one for lack of memory, becomes a result and does not
// reach the caller; the destructors have closed both files by then.
int32_t ob_dump_trace(obThis* session, const char* traceName, const char* textName) try {
    if (session->trace_state) return file_is_open;
    return traceName && textName ? dump(traceName, textName) : int32_t{open_failed};
} catch (const std::exception&) {
    return write_failed;
}
