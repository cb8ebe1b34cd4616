// Finds the module that shows windows to a person, when there is a display.

#include "toolkit/presenter.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

#include "platform/late/machine_library.h"
#include "platform/module.h"
#include "toolkit/drawing/picture.h"
#include "toolkit/testing_screen.h"

namespace platform::presenting {

namespace {

constexpr char module_name[] = "display80.dll";   // companions/display

std::atomic<bool> display_is_hidden{false};
std::atomic<Presenter*> of_test{nullptr};
std::atomic<bool> display_is_lost{false};

// Null when DISPLAY is unset or empty, when the module or its entry point can't be had, or when
// opening fails. In the first case the module isn't even tried.
Presenter* findPresenter() {
    const char* display = std::getenv("DISPLAY");
    if (!display || !*display) return nullptr;
    const HMODULE module = LoadLibraryA(module_name);   // stays as long as the process
    const auto open = module ? reinterpret_cast<OpenPresenter>(GetProcAddress(module, "openPresenter")) : nullptr;
    Presenter* const found = open ? open(desk(), drawing::scaleSetting()) : nullptr;
    if (found) drawing::setDisplayScale(found->screen().scale);   // for the pictures that are made from now on
    return found;
}

}   // namespace

Presenter* presenter() {
    if (display_is_lost) return nullptr;
    if (display_is_hidden) return of_test;
    // Searched once, at the first call that gets here. A null is kept as well, so a DISPLAY set
    // later changes nothing.
    static Presenter* const found = findPresenter();
    return found;
}

bool isModuleUnusable() {
    // The first test makes any attempt to load the module, so the reason for a failure can be
    // asked for only after it.
    return isNobodyThere() && !whyNotOpened(module_name).empty();
}

bool isDisplayLost() {
    return display_is_lost;
}

void loseDisplay() {
    // The exchange lets one caller through, so the line is printed once however many threads
    // notice.
    if (!display_is_lost.exchange(true)) std::fputs("The display has gone, and the program ends.\n", stderr);
}

bool isNobodyThere() {
    return !display_is_hidden && !presenter();
}

}   // namespace platform::presenting

void testing_platform::hideDisplay() {
    platform::presenting::display_is_hidden = true;
}

void testing_platform::useDisplay() {
    platform::presenting::display_is_hidden = false;
}

void testing_platform::useDisplay(platform::presenting::Presenter& presenter) {
    // Kept by address: the presenter must outlive its use, and it stays set after a return to the
    // real display.
    hideDisplay();
    platform::presenting::of_test = &presenter;
}
