/*
 * Checks that a file is a finished trace and takes it apart into records and tables. `open` keeps
 * the header, `next` gives one record at a time up to the group table, and the two table functions
 * jump behind the records. All of them share one position in the input, so after reading a table
 * `next` finds nothing until `reset`. `describe` turns a record into a line of text.
 */
#include "debug/tracing/trace_reader.h"

#include <cinttypes>
#include <cstdio>
#include <cstring>

using namespace tracing;

int32_t Reader::open(const char* name) {
    if (!name || !*name) return open_failed;
    if (isOpen()) return file_is_open;
    // Emptied before the file is tried, so a failed open doesn't leave the header of an earlier
    // trace. A second open while one is open changes nothing.
    header_ = {};
    if (!input_.open(name)) return open_failed;
    Header header{};
    // The writer puts a header without groups first and counts them only at closing, so
    // `groupCount` is 0 in a trace that was never closed.
    const bool isTrace = input_.read(&header, sizeof header) &&
                         !std::strncmp(header.magic, magic_text, sizeof header.magic) &&
                         !std::strncmp(header.version, version_text, sizeof header.version) && header.groupCount;
    if (!isTrace) {
        input_.close();
        return not_a_trace;
    }
    header_ = header;
    return done;
}

std::optional<Record> Reader::next() {
    if (!isOpen() || input_.position() >= header_.groupTable || input_.isAtEnd()) return {};
    Record record;
    record.kind = OB_TRACE_KIND{input_.number<uint8_t>()};
    // Records carry no length, so behind an unknown kind the next one can't be found. Moving to
    // the table makes later calls give nothing too.
    if (!record.kind || record.kind >= kind_count || record.kind == kind_instruction) {
        input_.moveTo(header_.groupTable);   // nothing more can be understood
        return {};
    }
    record.phase = input_.number<uint8_t>();
    // Without a timer the writer leaves the eight bytes out, so reading them would shift all that
    // follows.
    if (header_.timer != timer_none) record.time = input_.number<uint64_t>();
    switch (record.kind) {
    case trace_routine:
    case trace_create:
    case trace_destroy:
        record.group = input_.number<uint16_t>();
        record.type = input_.number<uint16_t>();
        // The row takes 32 bits in the file but 16 here. A routine thus has 2+2+4+4 = 12 bytes
        // after its time, an object 8.
        if (record.kind == trace_routine) record.row = static_cast<uint16_t>(input_.number<uint32_t>());
        record.value = input_.number<uint32_t>();
        break;
    case trace_line:
    case trace_sql: record.value = input_.number<uint32_t>(); break;
    case trace_user:
    case trace_error:
        record.value = input_.number<uint32_t>();
        record.text = input_.text();
        break;
    case trace_label:
        if (record.phase == trace_begin) record.text = input_.text();
        break;
    case trace_collection: break;
    }
    // A record cut off by the end of the file is dropped whole.
    if (input_.hasFailed()) return {};
    return record;
}

std::vector<TracedGroup> tracing::readGroups(Input& in, const Header& header) {
    std::vector<TracedGroup> groups;
    in.moveTo(header.groupTable);
    for (uint32_t left = header.groupCount; left; --left) {
        const auto id = in.number<uint16_t>();
        const auto modified = in.number<uint32_t>();
        std::string name = in.text();
        // A count that is too high ends here; the entries before it are kept.
        if (in.hasFailed()) break;
        groups.push_back({id, modified, std::move(name)});
    }
    return groups;
}

std::vector<std::string> tracing::readLibraries(Input& in, const Header& header) {
    std::vector<std::string> libraries;
    in.moveTo(header.libraryTable);
    for (uint32_t left = header.libraryCount; left; --left) {
        std::string name = in.text();
        if (in.hasFailed()) break;
        libraries.push_back(std::move(name));
    }
    return libraries;
}

std::string tracing::describe(const Record& record) {
    char text[128];
    std::snprintf(text, sizeof text, "%s %s %016" PRIX64, nameOfKind(record.kind), nameOfPhase(record.phase),
                  record.time);
    std::string all = text;
    *text = 0;
    // Only numbers go through the buffer, which was emptied so that kinds without any don't repeat
    // the first part. The message is appended later and may be longer than 128.
    switch (record.kind) {
    case trace_routine:
        std::snprintf(text, sizeof text, " %d %04X %d %08X", record.group, record.type, record.row, record.value);
        break;
    case trace_line:
    case trace_sql: std::snprintf(text, sizeof text, " %d", static_cast<int32_t>(record.value)); break;
    case trace_create:
    case trace_destroy:
        std::snprintf(text, sizeof text, " %d %04X %08X %s", record.group, record.type, record.value,
                      record.kind == trace_create ? "Create" : "Destroy");
        break;
    case trace_user:
    case trace_error: std::snprintf(text, sizeof text, " %d ", static_cast<int32_t>(record.value)); break;
    case trace_label:
        if (record.phase == trace_begin) all += " ";
        break;
    case trace_collection: break;
    }
    return all + text + record.text;
}
