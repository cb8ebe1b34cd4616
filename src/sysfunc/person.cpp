// The person at the machine: beeps, keys that are held down, the pointer's shape, the clipboard; and colours as numbers.

#include <algorithm>
#include <atomic>
#include <cstring>

#include "class_fields.h"
#include "objmgr/handlers/call.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/pictures.h"
#include "toolkit/user.h"

using namespace sysfunc;

namespace {

constexpr uint16_t pointer_shape = system_enumerations::PointerShape;

constinit std::atomic<int32_t> pointer = 0;   // its shape, as a script last set it; all sessions share the one mouse

uint32_t cursorFor(int32_t shape) {
    switch (shape) {
    case 1: return IDC_CROSS;
    case 2: return IDC_IBEAM;
    case 3: return IDC_SIZENESW;
    case 4: return IDC_SIZENS;
    case 5: return IDC_SIZENWSE;
    case 6: return IDC_SIZEWE;
    case 7: return IDC_UPARROW;
    case 8: return IDC_WAIT;
    case 10: return IDC_SIZEALL;
    default: return IDC_ARROW;
    }
}

}   // namespace

SYSTEM_FUNCTION(fnBeep) {
    constexpr int32_t most_beeps = 10;
    Arguments arguments(session, count);
    const int32_t wanted = arguments.number();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    for (int32_t i = 0; i < std::min(wanted, most_beeps); ++i) MessageBeep(MB_OK);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnKeyDown) {
    Arguments arguments(session, count);
    const int32_t key = arguments.item();
    return giveBoolean(session, !arguments.anyNull() && GetKeyState(key) < 0, arguments.anyNull());
}

SYSTEM_FUNCTION(fnRgb) {
    Arguments arguments(session, count);
    const int32_t red = arguments.number(), green = arguments.number(), blue = arguments.number();
    return giveLong(session, (red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16, arguments.anyNull());
}

// Until the pointer moves to a window that has a shape of its own.
SYSTEM_FUNCTION(fnSetPointer) {
    Arguments arguments(session, count);
    const int32_t shape = arguments.item();
    if (arguments.anyNull()) return giveNull(session, pointer_shape);
    SetCursor(LoadCursorA(nullptr, platform::atomName(static_cast<uint16_t>(cursorFor(shape)))));
    return giveItem(session, pointer.exchange(shape), pointer_shape);
}

// What it held before.
SYSTEM_FUNCTION(fnClipboardSys) {
    Arguments arguments(session, count);
    const bool isChanged = arguments.hasMore();
    const std::string_view text = isChanged ? arguments.text() : std::string_view();
    if (arguments.anyNull()) return giveNullText(session);
    std::string before;
    if (OpenClipboard(0)) {
        before = platform::takeClipboardText();
        if (isChanged) {
            EmptyClipboard();
            platform::putClipboardText(text);
        }
        CloseClipboard();
    }
    return giveText(session, before);
}
