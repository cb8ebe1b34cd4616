// What the programs have in common that make applications at random: their words, settings and a date of their own, and the loop over
// seeds of those that look for crashes.

#pragma once

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "own_process.h"
#include "platform/near_stack.h"
#include "platform/testing.h"
#include "toolkit/testing_screen.h"

namespace fuzzer {

// `ROUNDS [SEED …]`, or `show SEED …`.
class Words {
public:
    Words(int count, char** words) : count_(count), words_(words) {}

    bool has(int index) const { return index < count_; }   // 1 is the first one
    std::string text(int index) const { return has(index) ? words_[index] : ""; }
    uint32_t number(int index, uint32_t usual) const {
        return has(index) ? static_cast<uint32_t>(std::strtoul(words_[index], nullptr, 10)) : usual;
    }
    uint32_t seed(uint32_t usual = 1) const { return number(2, usual); }

private:
    int count_;
    char** words_;
};

// The program's `main`.
template <class Work>
int run(int count, char** words, Work work) {
    testing_platform::hideDisplay();
    setenv("TMPDIR", "/dev/shm", 0);   // libraries wait for their disk
    int result = 1;
    onNearStack([&] {
        const testing_platform::TemporaryFolder settings;
        testing_platform::setSettingsRoot(settings.path());
        testing_platform::setClock(2026, 12, 24);
        result = work(Words(count, words));
    });
    return result;
}

// Makes so many applications, and tries each in so many ways. `make` gives what says whether it is sound; `killerOf` is given that, the
// seed and the number of the way, and answers with a signal, or 0.
template <class Make, class KillerOf>
int countCrashes(const Words& words, uint32_t ways, Make make, KillerOf killerOf) {
    uint32_t inputs = 0, crashes = 0, seed = words.seed();
    for (uint32_t left = words.number(1, 20); left > 0; ++seed) {
        auto application = make(seed);
        if (!application->isSound()) continue;   // some have numbers that are too large
        --left;
        for (uint32_t number = 0; number < ways; ++number, ++inputs)
            if (const int killer = killerOf(*application, seed, number)) {
                std::printf("crash: %s, show %u %u\n", strsignal(killer), seed, number);
                ++crashes;
            }
    }
    std::printf("%u applications, %u crashes\n", inputs, crashes);
    return !inputs || crashes;
}

}   // namespace fuzzer
