/*
 * Answers questions about system settings by writing into the caller's memory through an untyped
 * pointer and returning 1. A null pointer, an unknown question or a structure of the wrong size
 * goes to `refuse` with ERROR_INVALID_PARAMETER instead.
 */
#include "toolkit/parameters.h"

#include "toolkit/drawing.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

int32_t tellFrames(NONCLIENTMETRICSA& metrics) {
    // The caller has to fill in `size` beforehand; on a mismatch no field is written.
    if (metrics.size != sizeof metrics) return refuse(ERROR_INVALID_PARAMETER);
    const auto measure = GetSystemMetrics;
    metrics.borderWidth = measure(SM_CXBORDER);
    metrics.scrollWidth = measure(SM_CXVSCROLL);
    metrics.scrollHeight = measure(SM_CYHSCROLL);
    // With an SM_CYCAPTION of 23 both sides become 22.
    metrics.captionWidth = metrics.captionHeight = measure(SM_CYCAPTION) - 1;   // a caption's buttons, below its line
    metrics.smallCaptionWidth = metrics.smallCaptionHeight = measure(SM_CYSMCAPTION) - 1;
    metrics.menuWidth = metrics.menuHeight = measure(SM_CYMENU) - 1;
    LOGFONTA font;
    GetObjectA(messageFont(), sizeof font, &font);   // all of a frame is written in it
    for (LOGFONTA* each : {&metrics.captionFont, &metrics.smallCaptionFont, &metrics.menuFont, &metrics.statusFont,
                           &metrics.messageFont})
        *each = font;
    return 1;
}

}   // namespace

// The question alone decides which type `value` must point to; the two unnamed parameters have no
// effect.
int32_t SystemParametersInfoA(uint32_t question, uint32_t, void* value, uint32_t) {
    constexpr uint32_t lines_of_wheel = 3;
    if (!value) return refuse(ERROR_INVALID_PARAMETER);
    switch (question) {
    case SPI_GETNONCLIENTMETRICS: return tellFrames(*static_cast<NONCLIENTMETRICSA*>(value));
    case SPI_GETWORKAREA: *static_cast<RECT*>(value) = workArea(); return 1;
    case SPI_GETWHEELSCROLLLINES: *static_cast<uint32_t*>(value) = lines_of_wheel; return 1;
    default: return refuse(ERROR_INVALID_PARAMETER);
    }
}
