// Windows for presentations, and what the run time asks of them by the number of a window or an object.

#include "control/control.h"
#include "handles.h"
#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "printing/printing.h"

using namespace presentation;

KZ_API HWND rsCreateWindowEx(uint32_t extendedStyle, const char*, const char* text, uint32_t style, int32_t x,
                             int32_t y, int32_t width, int32_t height, HWND parent, uint32_t id, HMODULE instance,
                             uint32_t object) {
    return withinMemory<HWND>(0, [&] {
        return createWindow(object, extendedStyle, text, style, {x, y, x + width, y + height}, parent, id, instance);
    });
}

KZ_API HWND rsCreateWindow(const char* windowClass, const char* text, uint32_t style, int32_t x, int32_t y,
                           int32_t width, int32_t height, HWND parent, uint32_t id, HMODULE instance, uint32_t object) {
    return rsCreateWindowEx(0, windowClass, text, style, x, y, width, height, parent, id, instance, object);
}

KZ_API void rsStyleChange(HWND window, uint32_t style) {
    withinMemory(0, [&] {
        if (const Held found = handles::find(window)) {
            found->view.style = style;
            found->view.changed();
        }
        return 0;
    });
}

KZ_API intptr_t rsSendMessage(uint32_t handle, uint32_t request, uintptr_t word, intptr_t value) {
    return withinMemory<intptr_t>(-1, [&]() -> intptr_t {
        const Held found = handles::find(handle);
        return found ? handleRequest(*found, request, word, value) : -1;
    });
}

KZ_API int16_t rsSetCurrentRowCol(uint32_t handle, int32_t row, int32_t column) {   // 0, or -1
    return withinMemory<int16_t>(-1, [&]() -> int16_t {
        const Held found = handles::find(handle);
        if (!found || row < 1) return -1;
        const int32_t done = column > 0 ? goTo(*found, static_cast<uint32_t>(row), static_cast<uint32_t>(column))
                                        : goToRow(*found, static_cast<uint32_t>(row));
        return done < 0 ? -1 : 0;
    });
}

namespace {

constexpr uint32_t name_size = 256;

int32_t handOut(HWND window, char* out, std::string Under::*what) {
    if (!out) return 0;
    *out = '\0';
    return withinMemory(0, [&]() -> int32_t {
        const Held found = handles::find(window);
        if (!found) return 0;
        platform::handOutCut(underPointer(*found).*what, out, name_size);
        return 1;
    });
}

}   // namespace

KZ_API int32_t rsGetBandUnderMouse(HWND window, char* out) {
    return handOut(window, out, &Under::band);
}
KZ_API int32_t rsGetObjectUnderMouse(HWND window, char* out) {
    return handOut(window, out, &Under::part);
}

// The part at that place of the window, as an object for a script, and the row. 1 when there is one.
KZ_API int32_t rsDragObjectCreate(HWND window, int32_t x, int32_t y, ob_obinst** part, int32_t* row) {
    return withinMemory(0, [&]() -> int32_t {
        const Held found = handles::find(window);
        if (!found || !part || !row) return 0;
        const Under under = partAt(*found, {x, y});
        *row = static_cast<int32_t>(under.row);
        *part = objectFor(*found, under.part);
        return *part != nullptr;
    });
}

// It goes with the last one that holds it, which may be a variable of the script.
KZ_API void rsDragObjectDestroy(HWND, ob_obinst*) {}

KZ_API int32_t rsPrintObject(uint32_t object, int32_t job, HDC context) {
    return withinMemory(-1, [&] {
        const Held found = handles::find(object);
        return found ? printInto(*found, job, context) : -1;
    });
}
