// Damages the templates of dialogs and opens them: `fuzz_dialogs ROUNDS [SEED]`.
//
// Whatever a template says, nothing beyond it is read, and what opens can be shown, used and closed without a trace.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <random>

#include "../known_leaks.h"
#include "toolkit/dialog.h"
#include "toolkit/input.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

std::mt19937 dice;

uint32_t upTo(size_t limit) {
    return dice() % static_cast<uint32_t>(limit);
}

void damage(std::vector<std::byte>& bytes) {
    constexpr uint16_t bad[] = {0, 1, 0x80, 0x82, 0x85, 0x7FFF, 0x8000, 0xFFFF};
    for (uint32_t times = 1 + upTo(3); times; --times) {
        const size_t at = upTo(bytes.size());
        switch (upTo(4)) {
        case 0: bytes[at] = static_cast<std::byte>(dice()); break;
        case 1: bytes[at] ^= static_cast<std::byte>(1 << upTo(8)); break;
        case 2: std::memcpy(&bytes[at & ~size_t{1}], &bad[upTo(std::size(bad))], 2); break;
        case 3:
            if (upTo(4) == 0) bytes.resize((at | 1) + 1);
            break;
        }
    }
}

intptr_t procedure(HWND, uint32_t message, uintptr_t, intptr_t) {
    return message == WM_INITDIALOG;
}

}   // namespace

int main(int count, char** words) {
    const int rounds = count > 1 ? std::atoi(words[1]) : 3000;
    dice.seed(count > 2 ? static_cast<uint32_t>(std::atoi(words[2])) : 1);
    testing_platform::hideDisplay();
    int opened = 0;
    testing_platform::LiveCounts first{};
    for (int round = 0; round < rounds; ++round) {
        alarm(20);
        const auto whole = platform::dialogResource(platform::atomName(static_cast<uint16_t>(100 + upTo(3))));
        std::vector<std::byte> damaged(whole.begin(), whole.end());
        if (round > 0) damage(damaged);
        // In a block of just this size, so that the sanitizer sees each byte that is read after its end.
        const auto copy = std::make_unique<std::byte[]>(damaged.size());
        std::memcpy(copy.get(), damaged.data(), damaged.size());
        if (const HWND dialog = platform::createDialog(nullptr, {copy.get(), damaged.size()}, 0, procedure, 0)) {
            ShowWindow(dialog, SW_SHOW);
            for (const int32_t key : {VK_TAB, VK_DOWN, VK_RETURN, int32_t{'S'}}) testing_platform::typeKey(key);
            MSG message;
            for (int i = 0; i < 100 && PeekMessageA(&message, 0, 0, 0, PM_REMOVE); ++i)
                if (!IsDialogMessageA(dialog, &message)) DispatchMessageA(&message);
            DestroyWindow(dialog);
            ++opened;
        }
        if (round == 0) first = testing_platform::liveCounts();
    }
    std::printf("%d templates, %d opened\n", rounds, opened);
    return testing_platform::liveCounts() != first;
}
