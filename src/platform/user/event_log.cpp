// The machine's event log: `events.log` in the settings root, a line for each entry.
//
// A line is written in one piece, so entries of several processes do not mix, and no text in it holds a
// line end, so none can pass for another entry.

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <deque>
#include <string>

#include "platform/clock.h"
#include "platform/files/descriptor.h"
#include "platform/handle_table.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/settings/settings_text.h"
#include "platform/testing.h"
#include "platform/text.h"
#include "platform/user.h"
#include "platform/user/terminal.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

// At the 101st event remember() drops the oldest, so a process that logs for days does not grow by
// it.
constexpr size_t most_remembered = 100;

// What a handle from RegisterEventSourceA stands for: just the name that its entries carry.
struct EventSource : Object {
    explicit EventSource(const char* name) : name(name) {}

    const std::string name;
};

// Guards latestEvents(). The file is written without it, since each line goes out in one write.
CRITICAL_SECTION events_lock;

struct LatestEvents : std::deque<testing_platform::LoggedEvent> {};

LatestEvents& latestEvents() {
    return lasting<LatestEvents>();
}

void remember(testing_platform::LoggedEvent event) {
    Locked guard(events_lock);
    latestEvents().push_back(std::move(event));
    if (latestEvents().size() > most_remembered) latestEvents().pop_front();
}

// Line feeds at the end go and those within become blanks: "a\r\nb\r\n" loses its carriage returns
// in ReadableText and ends as "a b".
std::string onOneLine(const std::string& text) {
    std::string line;
    ReadableText readable(text.c_str());
    for (std::string_view piece = readable.next(); !piece.empty(); piece = readable.next()) line += piece;
    while (line.ends_with('\n')) line.pop_back();
    std::ranges::replace(line, '\n', ' ');
    return line;
}

// After the time, source "Disk" with event 7 and the texts "full" and "sda" gives "Disk 7: full |
// sda". Without texts the line ends at the colon.
std::string lineFor(const testing_platform::LoggedEvent& event) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    char time[1025];
    wsprintfA(time, "%04d-%02d-%02d %02d:%02d:%02d ", now.year, now.month, now.day, now.hour, now.minute, now.second);
    std::string line = time + onOneLine(event.source) + " " + std::to_string(event.eventId) + ":";
    // The first text is known by its address, not its content, so an equal text later on still
    // gets its separator.
    for (const std::string& text : event.strings) line += (&text == &event.strings[0] ? " " : " | ") + onOneLine(text);
    return line + "\n";
}

bool append(const std::string& line) {
    makeSettingsRoot();
    std::string path = settingsRoot() + "/events.log";
    // O_APPEND puts each write at the end of the file as it is then, whatever other processes have
    // added. A write that falls short counts as failure.
    Descriptor file(open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600));
    return file && write(*file, line.data(), line.size()) == static_cast<ssize_t>(line.size());
}

}   // namespace

HANDLE RegisterEventSourceA(const char* source) {
    if (!source || !*source) return 0;
    return withinMemory(0, [&] { return handle_table::insert(new EventSource(source)); });
}

int32_t DeregisterEventSource(HANDLE source) {
    // The kind is checked first, so a handle of another kind gives 0 and stays open.
    return handle_table::findAs<EventSource>(source) && handle_table::close(source);
}

int32_t ReportEventA(HANDLE source, uint16_t, uint16_t, uint32_t eventId, uint16_t count, const char* const* strings) {
    Held<EventSource> known = handle_table::findAs<EventSource>(source);
    if (!known) return 0;
    return withinMemory(0, [&] {
        testing_platform::LoggedEvent event{known->name, eventId, {}};
        // A null text counts as an empty one and keeps its place in the line.
        for (uint16_t i = 0; i < count; ++i) event.strings.emplace_back(strings[i] ? strings[i] : "");
        // The line is made first, because remember() takes the event away. The event is remembered
        // even when the file can't be written.
        std::string line = lineFor(event);
        remember(std::move(event));
        return append(line);
    });
}

std::vector<testing_platform::LoggedEvent> testing_platform::takeEvents() {
    // Copying and clearing under one lock loses no event that another thread logs meanwhile.
    Locked guard(events_lock);
    std::vector<LoggedEvent> events(latestEvents().begin(), latestEvents().end());
    latestEvents().clear();
    return events;
}
