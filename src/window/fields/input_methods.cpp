// Input methods, by which people write scripts that have more characters than a keyboard has keys: their mode in a window, and
// the one that a control is to have. Modes are numbers from 0 to 11, where 0 leaves it to the person.

#include <algorithm>

#include "controls/input_modes.h"
#include "objmgr/instances/instance_fields.h"
#include "window/called_control.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

constexpr int32_t failed = -1, last_mode = 11;

bool keep(obThis* session, const FN_CTLDATA& control, int32_t mode) {   // false for a mode that there isn't
    if (mode < 0 || mode > last_mode) return false;
    if (const uint32_t field = control.controlClass->inputMethodField)
        ob_set_int_field(session, control.instance, field, mode);
    return true;
}

HWND windowOf(Arguments& arguments) {
    return static_cast<HWND>(arguments.number());
}

}   // namespace

SYSTEM_FUNCTION(fnIMEGetMode) {
    Arguments arguments(session, count);
    const HWND window = windowOf(arguments);
    return giveInteger(session, arguments.anyNull() ? failed : GetIMEModeFromIMM(window));
}

SYSTEM_FUNCTION(fnIMESetMode) {   // answers the mode before
    Arguments arguments(session, count);
    const HWND window = windowOf(arguments);
    const int32_t mode = arguments.shortNumber();
    const FN_CTLDATA* control = arguments.anyNull() ? nullptr : FN_CtlFromHwnd(window);
    if (!control || !control->instance) return giveInteger(session, failed);
    const int32_t before = GetIMEModeFromIMM(window);
    if (!keep(session, *control, mode)) return giveInteger(session, failed);
    if (mode) SetIMEModeToIMM(window, mode);
    return giveInteger(session, before);
}

SYSTEM_FUNCTION(fnIMEGetCompositionText) {
    Arguments arguments(session, count);
    const HWND window = windowOf(arguments);
    char text[256];
    const int32_t length = arguments.anyNull() ? 0 : GetComposionString(window, text, sizeof text);
    return giveText(session, std::string_view(text, static_cast<size_t>(std::max(length, 0))));
}

SYSTEM_FUNCTION(fnSetIMEModeProp) {
    Arguments arguments(session, count);
    const int32_t mode = arguments.shortNumber();
    const CalledControl control(session);
    if (control.isNull() || arguments.anyNull()) return 0;
    if (!control.isOpen() || !keep(session, *control, mode)) return giveInteger(session, 0);
    return giveInteger(session, mode ? SetIMEModeToIMM(control.window(), mode) : 1);
}

SYSTEM_FUNCTION(fnGetIMEModeProp) {
    const CalledControl control(session);
    if (!control.isOpen()) return giveInteger(session, failed);
    const uint32_t field = control->controlClass->inputMethodField;
    return giveInteger(session, field ? ob_get_int_field(session, control->instance, field) : 1);
}
