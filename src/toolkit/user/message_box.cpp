// Message boxes and the beep.
//
// The heap asks through a box what to do when memory has run out, so nothing here allocates from it: the
// boxes that tests read afterwards are copied with the C library, and only the last ones are kept.

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <span>
#include <utility>

#include "platform/lock.h"
#include "platform/testing.h"
#include "platform/text.h"
#include "platform/user.h"
#include "platform/user/terminal.h"
#include "toolkit/presenter.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"

using namespace platform;

namespace {

// The buttons by the low bits of the style, as they stand from left to right.
constexpr int32_t buttons[][3] = {
    {IDOK}, {IDOK, IDCANCEL}, {IDABORT, IDRETRY, IDIGNORE}, {IDYES, IDNO, IDCANCEL}, {IDYES, IDNO}, {IDRETRY, IDCANCEL},
};
constexpr const char* words[] = {"", "OK", "Cancel", "Abort", "Retry", "Ignore", "Yes", "No"};   // by answer
constexpr const char* labels[] = {"", "OK", "Cancel", "&Abort", "&Retry", "&Ignore", "&Yes", "&No"};
constexpr int32_t most_harmless_first[] = {IDCANCEL, IDNO, IDIGNORE, IDOK};

std::span<const int32_t> buttonsOf(uint32_t style) {
    uint32_t kind = style & 0xF;
    const auto& row = buttons[kind < std::size(buttons) ? kind : MB_OK];
    return {row, std::find(std::begin(row), std::end(row), 0)};
}

int32_t harmlessAnswer(std::span<const int32_t> choices) {
    return *std::ranges::find_if(most_harmless_first,
                                 [&](int32_t answer) { return std::ranges::find(choices, answer) != choices.end(); });
}

// What closing a box means: nothing while there is a choice without Cancel.
int32_t answerOfClosing(std::span<const int32_t> choices) {
    if (choices.size() == 1) return choices[0];
    return std::ranges::find(choices, IDCANCEL) == choices.end() ? 0 : IDCANCEL;
}

// ---- what tests say and see

struct Shown {
    char *caption, *text;
    uint32_t style;
};

CRITICAL_SECTION boxes_lock;   // guards what was shown and the answers given
Shown shown[32];
uint32_t shown_count;   // of all boxes; the last ones are in `shown`
int32_t given_answers[32];
uint32_t given_count, given_used;

char* copyOf(const char* text) {
    return strdup(text ? text : "");
}

// Returns the answer that a test has given, or 0.
int32_t record(const char* text, const char* caption, uint32_t style) {
    Locked guard(boxes_lock);
    Shown& place = shown[shown_count++ % std::size(shown)];
    std::free(place.caption);
    std::free(place.text);
    place = {copyOf(caption), copyOf(text), style};
    return given_used < given_count ? given_answers[given_used++] : 0;
}

// ---- the person

CRITICAL_SECTION conversation_lock;   // one box at a time

void ask(std::span<const int32_t> choices) {
    const char* before = "[";
    for (int32_t choice : choices) {
        writeToPerson(std::exchange(before, " / "));
        writeToPerson(words[choice]);
    }
    writeToPerson("] ");
}

// The choice that a line begins to spell, 0 for none. With a single choice, any line will do.
int32_t understand(const char* line, std::span<const int32_t> choices) {
    if (choices.size() == 1) return choices[0];
    uint32_t length = std::strlen(line);
    auto meant = [&](int32_t choice) { return length > 0 && _strnicmp(line, words[choice], length) == 0; };
    auto found = std::ranges::find_if(choices, meant);
    return found == choices.end() ? 0 : *found;
}

int32_t answerOfPerson(std::span<const int32_t> choices) {
    char line[16];
    for (;;) {
        ask(choices);
        if (!readFromPerson(line, sizeof line)) return harmlessAnswer(choices);
        if (int32_t answer = understand(line, choices)) return answer;
    }
}

std::atomic<int32_t> beeps{0};

int32_t answerAtWindow(HWND owner, const char* text, const char* caption, uint32_t style,
                       std::span<const int32_t> choices) {
    if (worksUnseen() || !canShowBoxes()) return 0;
    BoxButton row[std::size(buttons[0])];
    for (size_t i = 0; i < choices.size(); ++i) row[i] = {choices[i], labels[choices[i]]};
    MessageBeep(style);   // who types without looking goes on in it
    const int32_t answer =
        showBox(owner, text, caption, style, std::span(row, choices.size()), answerOfClosing(choices));
    return answer == box_has_gone ? harmlessAnswer(choices) : answer;
}

}   // namespace

int32_t MessageBoxA(HWND owner, const char* text, const char* caption, uint32_t style) {
    if (int32_t answer = record(text, caption, style)) return answer;
    const std::span<const int32_t> choices = buttonsOf(style);
    if (int32_t answer = answerAtWindow(owner, text, caption, style, choices)) return answer;
    Locked guard(conversation_lock);
    if (caption && *caption) {
        writeToPerson(caption);
        writeToPerson("\n");
    }
    writeToPerson(text);
    writeToPerson("\n");
    // Whoever has boxes on the screen doesn't look there: they would answer no more.
    return isSomeoneThere() && !isBoxSeen() ? answerOfPerson(choices) : harmlessAnswer(choices);
}

void MessageBeep(uint32_t) {
    ++beeps;
    if (presenting::Presenter* display = presenting::presenter()) return display->beep();
    if (isatty(STDERR_FILENO)) [[maybe_unused]]
        ssize_t written = write(STDERR_FILENO, "\a", 1);
}

int32_t testing_platform::beepsSoFar() {
    return beeps;
}

void testing_platform::answerBoxes(std::vector<int32_t> answers) {
    Locked guard(boxes_lock);
    given_used = 0;
    given_count = std::min(answers.size(), std::size(given_answers));
    std::copy_n(answers.begin(), given_count, given_answers);
}

std::vector<testing_platform::Box> testing_platform::takeBoxes() {
    Locked guard(boxes_lock);
    std::vector<Box> boxes;
    uint32_t kept = std::min<uint32_t>(shown_count, std::size(shown));
    for (uint32_t i = shown_count - kept; i < shown_count; ++i) {
        const Shown& box = shown[i % std::size(shown)];
        boxes.push_back({box.caption ? box.caption : "", box.text ? box.text : "", box.style});
    }
    shown_count = 0;
    return boxes;
}
