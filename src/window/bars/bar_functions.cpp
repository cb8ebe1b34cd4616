// What scripts do with progress bars and track bars beside setting their fields.

#include "toolkit/bars.h"
#include "window/called_control.h"

using namespace sysfunc;

namespace {

// 1 when the bar is open and was told.
int32_t tell(obThis* session, const Arguments& arguments, uint32_t message, intptr_t word, intptr_t value) {
    const CalledControl bar(session);
    return bar.giveInteger(arguments, [&] {
        if (!bar.isOpen()) return -1;
        bar.send(message, word, value);
        return 1;
    });
}

}   // namespace

SYSTEM_FUNCTION(fnPRSetRange) {
    Arguments arguments(session, count);
    const int32_t minimum = arguments.shortNumber(), maximum = arguments.shortNumber();
    return tell(session, arguments, PBM_SETRANGE, 0, platform::halves(minimum, maximum));
}

SYSTEM_FUNCTION(fnPRStepIt) {
    return tell(session, Arguments(session, count), PBM_STEPIT, 0, 0);
}

SYSTEM_FUNCTION(fnPROffsetPos) {
    Arguments arguments(session, count);
    const int32_t offset = arguments.shortNumber();
    return tell(session, arguments, PBM_DELTAPOS, offset, 0);
}

SYSTEM_FUNCTION(fnTRSetSelectionRange) {
    Arguments arguments(session, count);
    const int32_t start = arguments.shortNumber(), end = arguments.shortNumber();
    return tell(session, arguments, TBM_SETSEL, 1, platform::halves(start, end));
}
