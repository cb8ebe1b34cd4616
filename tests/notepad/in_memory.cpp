// Runs the notepad without a display, with the input that `on_a_display.sh` gives it on one, and looks whether a window then
// shows the same as there.
//
//   notepad_in_memory text|menu|box PICTURE
//
// PICTURE is a file that `xwd` wrote. The notepad gets the size of its picture. The caret blinks, so the picture is right that
// has it, and so is the one without it. What is in memory instead is written to PICTURE.png.

#include <cstdlib>
#include <fstream>
#include <functional>
#include <iterator>
#include <stdexcept>
#include <string>

#include "notepad.h"
#include "toolkit/drawing/picture.h"
#include "toolkit/input.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

std::string wantedStep, pictureFile;

Shot readPicture(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    // The header is made of words with the highest byte first; then come colours of 12 bytes, then the rows.
    const auto word = [&](size_t index) {
        uint32_t value = 0;
        for (size_t at = index * 4; at < index * 4 + 4; ++at) value = value << 8 | static_cast<uint8_t>(bytes.at(at));
        return value;
    };
    const uint32_t width = word(4), height = word(5), highestFirst = word(7), bits = word(11), rowBytes = word(12);
    if (bits != 32 || highestFirst) throw std::runtime_error(file + " has pixels of another form");
    Shot shot{static_cast<int32_t>(width), static_cast<int32_t>(height), {}};
    const size_t first = word(0) + size_t{word(19)} * 12;
    for (size_t y = 0; y < height; ++y) {
        for (size_t x = 0; x < width; ++x) {
            uint32_t pixel;
            bytes.copy(reinterpret_cast<char*>(&pixel), sizeof pixel, first + y * rowBytes + x * sizeof pixel);
            shot.pixels.push_back(pixel & 0xFFFFFF);
        }
    }
    return shot;
}

void giveSize(HWND window, const Shot& wanted) {
    const Shot now = shotOf(window);
    RECT place;
    GetWindowRect(window, &place);
    const int32_t scale = platform::drawing::screenScale();
    SetWindowPos(window, 0, 0, 0, place.width() + (wanted.width - now.width) / scale,
                 place.height() + (wanted.height - now.height) / scale, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    UpdateWindow(notepad::editOf(window));
}

void compare(const char* className, const std::string& step) {
    if (step != wantedStep) return;
    const HWND window = FindWindowA(className, nullptr);
    const Shot wanted = readPicture(pictureFile);
    if (step == "text") giveSize(window, wanted);
    const Shot shown = shotOf(window);
    HideCaret(0);
    if (shown.pixels == wanted.pixels || shotOf(window).pixels == wanted.pixels) std::exit(0);
    writePng(shown, pictureFile + ".png");
    std::exit(1);
}

void selectAll() {
    pressKey(VK_CONTROL);
    typeKey('A');
    releaseKey(VK_CONTROL);
}

// What a person does, and what there is to be seen. Each step comes when nothing else is left to do.
const std::function<void()> steps[] = {
    [] { typeText("Hello, \"World\" (1+1=2)"); },
    selectAll,
    [] { typeText("Grüße\rfrom elsewhere!"); },
    selectAll,
    [] { compare("Notepad", "text"); },
    [] {
        pressKey(VK_MENU);
        typeText("e");
        releaseKey(VK_MENU);
    },
    [] { compare("#Menu", "menu"); },
    [] { typeKey(VK_RIGHT); },
    [] { typeText("a"); },
    [] { compare("#32770", "box"); },
};

void takeStep(HWND, uint32_t, uint32_t, uint32_t) {
    static size_t next = 0;
    if (next == std::size(steps)) std::exit(2);   // there is no such picture
    steps[next++]();
}

}   // namespace

int main(int count, char** arguments) {
    if (count != 3) return 2;
    wantedStep = arguments[1];
    pictureFile = arguments[2];
    hideDisplay();
    showBoxes(true);
    SetTimer(0, 0, 10, takeStep);
    return notepad::run();
}
