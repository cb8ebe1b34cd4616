#include "window/rich_text_access.h"

#include <tuple>
#include <utility>

#include "platform/near.h"
#include "platform/near_stack.h"
#include "toolkit/message.h"

namespace {

constexpr uint32_t line_count = 3007, line_length = 3008, selection = 3012, extend = 3022, current_line = 3028,
                   move = 3056, header = 3057, footer = 3058, body = 3059, current_band = 3117, char_format = 3119;

int32_t ask(HWND window, uint32_t message, int32_t word = 0, intptr_t value = 0) {
    return static_cast<int32_t>(SendMessageA(window, message, static_cast<uintptr_t>(word), value));
}

}   // namespace

intptr_t FNX_RteGetCharFormat(HWND window, FNX_CHARFORMAT* out) {
    return ask(window, char_format, 0, reinterpret_cast<intptr_t>(out));
}

int32_t FNX_RteGetCurrentBand(HWND window) {
    switch (ask(window, current_band)) {
    case 0: return 3;
    case 1: return 1;
    case 2: return 2;
    default: return -1;
    }
}

int32_t FNX_RteSetCurrentBand(HWND window, int32_t band) {
    constexpr uint32_t messages[] = {header, footer, body};
    if (band < 1 || band > 3) return -1;
    ask(window, messages[band - 1]);
    return 1;
}

int32_t FNX_RteLineCount(HWND window) {
    return ask(window, line_count);
}
int32_t FNX_RteLineLength(HWND window, int32_t line) {
    return ask(window, line_length, 0, line);
}

int32_t FNX_RteGetLine(HWND window, int32_t line, char* buffer, int32_t size) {
    if (!buffer || size <= 0) return 0;
    ask(window, move, 0, line);
    return ask(window, current_line, size, reinterpret_cast<intptr_t>(buffer));
}

int32_t FNX_RteGetSelection(HWND window, int32_t* line, int32_t* position, int32_t* lastLine, int32_t* lastPosition) {
    int32_t* const wanted[] = {line, position, lastLine, lastPosition};
    onNearStack([&] {   // the control takes addresses of 32 bits, and a caller's variables may lie anywhere
        int32_t values[4] = {};
        uint32_t record[5];
        for (size_t i = 0; i < 4; ++i) record[i] = nearAddress(&values[i]);
        record[4] = 4;
        ask(window, selection, 0, reinterpret_cast<intptr_t>(record));
        for (size_t i = 0; i < 4; ++i)
            if (wanted[i]) *wanted[i] = values[i];
    });
    return 1;
}

int32_t FNX_RteSetSelection(HWND window, int32_t line, int32_t position, int32_t lastLine, int32_t lastPosition) {
    if (line < 1 || position < 1 || lastLine < 0 || lastPosition < 0 || !lastLine != !lastPosition) return -1;
    if (!lastLine) return ask(window, move, position, line);
    if (std::tie(lastLine, lastPosition) < std::tie(line, position)) {
        std::swap(line, lastLine);
        std::swap(position, lastPosition);
    }
    if (ask(window, move, position, line) == -1) return -1;
    return line == lastLine ? ask(window, extend, lastPosition - position + 1)
                            : ask(window, extend, lastPosition, lastLine - line);
}
