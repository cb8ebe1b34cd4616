// Reads a closed trace file, record after record (trace_format.h).
//
// Both models read with it, and scripts do through the class TraceFile. Damaged files end early: at a kind that nobody writes,
// or where the file does.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "debug/tracing/trace_input.h"

namespace tracing {

struct Record {
    OB_TRACE_KIND kind{};
    uint8_t phase = 0;
    uint64_t time = 0;    // in ticks; 0 in a trace without times
    uint16_t group = 0;   // of a routine or an object: the group, and the class in it
    uint16_t type = 0;
    uint16_t row = 0;     // of a routine, in its class's function table
    uint32_t value = 0;   // an object, a line, an opcode of SQL, the number of a message
    std::string text{};   // a message or a label

    bool isOfMarker() const { return group == no_group; }
};

struct TracedGroup {
    uint16_t id;   // in the session that was traced
    uint32_t modified;
    std::string name;   // with its extension
};

// The tables behind the records, as far as they can be read.
std::vector<TracedGroup> readGroups(Input& in, const Header& header);
std::vector<std::string> readLibraries(Input& in, const Header& header);

class Reader {
public:
    int32_t open(const char* name);   // `not_a_trace` also for one that was never closed
    void close() { input_.close(); }
    bool isOpen() const { return input_.isOpen(); }
    void reset() { input_.moveTo(sizeof header_); }   // to the first record

    const Header& header() const { return header_; }   // of the last file; empty if it was no trace
    std::string application() const { return {header_.application, strnlen(header_.application, 32)}; }

    std::optional<Record> next();
    std::vector<TracedGroup> groups() { return readGroups(input_, header_); }
    std::vector<std::string> libraries() { return readLibraries(input_, header_); }

private:
    Input input_;
    Header header_{};
};

// The record in words, for the debug trace.
std::string describe(const Record& record);

}   // namespace tracing
