// The controls that tests have over windows: injected input, recorded messages, the tree, pixels, live counts.
//
// They need no display. Nothing outside `tests/` and `bench/` includes this header.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/types.h"
#include "toolkit/presenter.h"
#include "toolkit/rectangle.h"

namespace testing_platform {

// The messages that arrive at `window` and its children (0: at all windows) while `run` runs, in the order in which they
// began.
struct SeenMessage {
    HWND window;
    uint32_t message;
    uintptr_t word;
    intptr_t value, answer;
};
std::vector<SeenMessage> messagesOf(HWND window, const std::function<void()>& run);
std::string nameOfMessage(uint32_t message);   // "WM_SIZE"; a number for one without a name

// The window with all below it, a line each, indented: class, title, id, rectangle, styles, focus and capture.
std::string treeOf(HWND window);

// Input as a person makes it, at a point on the screen. It is queued like that of a display; `serveMessages` lets the
// calling thread take, translate and dispatch all that waits.
void moveMouse(POINT point);
void pressButton(POINT point, int32_t button = 1);   // 1 left, 2 middle, 3 right
void releaseButton(POINT point, int32_t button = 1);
void click(POINT point, int32_t button = 1);
void rest();   // so long that the next press is no double click, and somebody has seen what has opened
void turnWheel(POINT point, int32_t steps);
void pressKey(int32_t key, const std::string& text = "");   // a VK_ number; the text, in UTF-8, that the key makes
void releaseKey(int32_t key);
void typeKey(int32_t key);                // pressed and released, with the keys that are held down meanwhile
void typeText(const std::string& text);   // UTF-8
void serveMessages();

// What a top-level window shows inside its frame, or a part of it.
struct Shot {
    int32_t width, height;          // in pixels of the picture: `scale` times those of the window
    std::vector<uint32_t> pixels;   // 0x00RRGGBB, rows from the top
    uint32_t at(int32_t x, int32_t y) const {
        return pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
};
Shot shotOf(HWND window);
void writePng(const Shot& shot, const std::string& file);
void setScreenScale(int32_t scale);   // for windows and bitmaps that are made from now on

// What exists in the process. Leaks are the commonest fault of programs with windows.
struct LiveCounts {
    int32_t windows, contexts, objects, menus;   // objects: pens, brushes, fonts, bitmaps, regions, palettes, icons
    bool operator==(const LiveCounts&) const = default;
};
LiveCounts liveCounts();

// From here on windows have an input method, which is closed at first, or none. `reading` is what was last written with it.
void setInputMethod(bool present, const std::string& reading = "");
void answerColorDialog(uint32_t color);                              // the next one; 0xFFFFFFFF cancels
void answerPrintDialog(const std::string& device, int16_t copies);   // an empty name cancels
void answerPrinterSettings(int16_t paperSize, int16_t quality);      // a paper of 0 cancels
void showBoxes(bool show);   // message boxes open as windows, which input can answer

// Test programs begin with the first; after the second a display is used, if there is one.
void hideDisplay();
void useDisplay();
void useDisplay(platform::presenting::Presenter& presenter);   // the test's own
int32_t beepsSoFar();

}   // namespace testing_platform
