// The controls that tests have over the platform: the clock, the roots, the answers, what was shown.
//
// They act on the whole process. Nothing outside `tests/` and `bench/` includes this header.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"

namespace testing_platform {

// The clock stands still from here on, until `releaseClock`. Ticks and calendar move together, and a wait
// or a sleep with a time limit ends only as the clock is moved.
void setClock(uint16_t year, uint16_t month, uint16_t day, uint16_t hour = 0, uint16_t minute = 0, uint16_t second = 0,
              uint16_t milliseconds = 0);
void setTicks(uint32_t ticks);
void advanceClock(uint32_t milliseconds);   // wakes the waits that this ends, and makes timers due
void releaseClock();

// Where profile files and the registry live; and where drive letters lead ("D" to a folder).
void setSettingsRoot(const std::string& folder);
void setDrive(char letter, const std::string& folder);   // no folder: no such drive; C stays `/`

// A new folder that is gone, with all in it, at the end of the block.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder& operator=(TemporaryFolder&&) = delete;

    const std::string& path() const { return path_; }   // as this machine writes it, without a slash at the end

private:
    std::string path_;
};

// What is done to files through their handles while `run` runs, in order. From it a test makes every state in which a
// crash can leave them.
struct DiskCall {
    enum Kind { write, cut, flush } kind;
    uint64_t position;   // for a cut, the new size
    std::string bytes;   // as many as were written
};
std::vector<DiskCall> diskCallsOf(const std::function<void()>& run);

// Message boxes take these answers in order, and after the last one their harmless answer again.
struct Box {
    std::string caption, text;
    uint32_t style;
};
void answerBoxes(std::vector<int32_t> answers);
std::vector<Box> takeBoxes();   // what was shown since the last call

// The next file dialog gives this result (an empty one cancels).
void answerFileDialog(const std::string& file);

void setInternetPatience(uint32_t seconds);   // until a silent server counts as gone

struct LoggedEvent {
    std::string source;
    uint32_t eventId;
    std::vector<std::string> strings;
};
std::vector<LoggedEvent> takeEvents();

}   // namespace testing_platform
