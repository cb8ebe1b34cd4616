// Runs random scripts in all ways in which a script can run: by handlers, in the loop, as machine code from the first call
// on, and as machine code that begins in the middle. They must print the same, fail in the same way and leave nothing.
//
//   fuzz_scripts ROUNDS [SEED]      seeds from SEED on; the first script that differs is made as small as it gets
//   fuzz_scripts show SEED          its sources, and what each way prints
//   fuzz_scripts read FILE [slow]   the same for sources in a file, as they are printed
//
// Several at once, with seeds far apart, find more: for i in 1 2 3 4; do fuzz_scripts 100000 ${i}000000 & done

#include <chrono>
#include <fstream>

#include "../compiler/strict_check.h"
#include "../loop/bodies.h"
#include "engine/loop/interpreter.h"
#include "engine/machine/machine.h"
#include "fuzzer.h"
#include "script_maker.h"
#include "smaller_scripts.h"

namespace {

struct Way {
    const char* name;
    bool onlyPlain;
    uint32_t warmth;
};
constexpr Way ways[] = {
    {"handlers", true, 0}, {"loop", false, 0}, {"machine code", false, 1}, {"late machine code", false, 4}};

constexpr unsigned seconds_for_a_run = 20;

using Clock = std::chrono::steady_clock;
Clock::time_point end = Clock::time_point::max();   // no script begins later, and none runs in a further way
bool isOver() {
    return Clock::now() >= end;
}

constexpr std::string_view blocks_left = "blocks left by each call: ";

void callRepeatedly(Compiled& application) {
    constexpr uint32_t calls = 3;
    for (uint32_t i = 0; i < calls; ++i) std::printf("call: %s\n", application.call("n_test", "run").c_str());
    // Some things come to be once, whenever that is.
    uint32_t left = UINT32_MAX, blocks = blocksInUse(application.session());
    for (uint32_t i = 0; i < calls; ++i) {
        application.call("n_test", "run");
        const uint32_t before = std::exchange(blocks, blocksInUse(application.session()));
        left = std::min(left, blocks > before ? blocks - before : 0);
    }
    std::printf("%s%u\n", blocks_left.data(), left);
}

// Without what may differ from way to way.
std::string comparable(std::string text) {
    // What only a stack had may end at once or with the next collection.
    size_t ended = 0;
    for (size_t at; (at = text.find("Destructor ")) != std::string::npos; ++ended)
        text.erase(at, text.find('\n', at) + 1 - at);
    text += std::to_string(ended) + " destructors\n";
    // An error in the middle of an expression may leave some of its values.
    auto mentions = [&text](const char* part) { return text.find(part) != std::string::npos; };
    if (const size_t left = text.find(blocks_left);
        left != std::string::npos && (mentions(" at line ") || mentions("caught") || mentions("fault")))
        text.replace(left + blocks_left.size(), text.find('\n', left) - left - blocks_left.size(), "0");
    return text;
}

// What the script prints, and how it ends. In a process of its own, since it may end that.
std::string run(Compiled& application, const Way& way) {
    const auto [output, status] = inOwnProcess(seconds_for_a_run, [&] {
        interpreter::onlyPlain = way.onlyPlain;
        machine::warmth = way.warmth;
        callRepeatedly(application);
    });
    std::string text = comparable(output);
    if (WIFSIGNALED(status)) text += std::string("\nkilled by ") + strsignal(WTERMSIG(status)) + "\n";
    if (WIFEXITED(status) && WEXITSTATUS(status)) text += "ended with " + std::to_string(WEXITSTATUS(status)) + "\n";
    return text;
}

struct Difference {
    std::string kind;     // which way differs from the first one, and in what; empty when all agree
    std::string reason;   // the end of what that way has printed; or why the script doesn't compile
};

// With `known`, only the ways that it names are run.
Difference compare(const Sources& sources, bool shows = false, const std::string& known = "") {
    Compiled application(sources);
    if (!application.messages.empty()) return {"", application.messages};
    const std::string refused = refusedStrictly(application.library(), sources);
    if (!refused.empty()) return {"refused in a secured session", refused};
    std::string first;
    Difference found;
    for (const Way& way : ways) {
        if (isOver()) return {};
        if (&way != ways && !known.empty() && !known.starts_with(std::string(way.name) + ":")) continue;
        const std::string text = run(application, way);
        if (shows) std::printf("---- %s\n%s", way.name, text.c_str());
        auto has = [&text](const char* part) { return text.find(part) != std::string::npos; };
        // By this program or the system, on a machine that is busy.
        if (has("killed by Alarm clock") || has("killed by Killed")) return {};
        // Each way needs other blocks, so it runs out of memory elsewhere.
        if (has("KZ Heap Manager Exception")) return {};
        // Only while a script gets smaller. How deep an endless recursion gets is another matter.
        if (has("Function doesn't return value") || has("call each other without end")) return {};
        if (&way == ways) first = text;
        const bool leavesBlocks = has(blocks_left.data()) && !has("left by each call: 0");
        const char* kind = has("\nkilled by ") ? "crash" : leavesBlocks ? "blocks" : text != first ? "trace" : nullptr;
        if (!kind || !found.kind.empty()) continue;
        constexpr size_t enough = 1500;
        found = {std::string(way.name) + ": " + kind, text.substr(text.size() > enough ? text.size() - enough : 0)};
    }
    return found;
}

void print(const Sources& sources) {
    for (const auto& [name, text] : sources) std::printf("==== %s\n%s", name.c_str(), text.c_str());
}

Sources readBack(const std::string& path) {
    Sources sources;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line) && !line.starts_with("----");)
        if (line.starts_with("==== "))
            sources.emplace_back(line.substr(5), "");
        else if (!sources.empty())
            sources.back().second += line + "\n";
    return sources;
}

int work(const fuzzer::Words& words) {
    uint32_t seed = words.seed();
    // Every other application is compiled slowly: so its first classes call later ones by name.
    auto chooseSpeed = [](uint32_t of) { Compiled::secondsForEntry = of % 2; };
    if (words.text(1) == "show" || words.text(1) == "read") {
        const bool isMade = words.text(1) == "show";
        chooseSpeed(isMade ? seed : words.has(3));
        const Sources sources = isMade ? makeScripts(seed) : readBack(words.text(2));
        print(sources);
        const Difference found = compare(sources, true);
        std::printf("%s\n", found.kind.empty() ? found.reason.c_str() : found.kind.c_str());
        return 0;
    }
    if (words.has(3)) end = Clock::now() + std::chrono::seconds(words.number(3, 0));
    int valid = 0;
    for (const uint32_t last = seed + words.number(1, 300); seed < last && !isOver(); ++seed) {
        chooseSpeed(seed);
        const Sources sources = makeScripts(seed);
        const Difference found = compare(sources);
        valid += found.reason.empty();
        if (found.kind.empty()) continue;
        std::printf("The script of seed %u differs: %s\n%s\n", seed, found.kind.c_str(), found.reason.c_str());
        std::fflush(stdout);
        end = Clock::time_point::max();   // making it smaller takes its time
        const Sources smaller = makeSmaller(
            sources, [&](const Sources& some) { return compare(some, false, found.kind).kind == found.kind; });
        print(smaller);
        compare(smaller, true);
        return 1;
    }
    std::printf("%d valid scripts\n", valid);
    return valid == 0 && !isOver();
}

}   // namespace

int main(int count, char** words) {
    return fuzzer::run(count, words, work);
}
