// What scripts do with progress bars and track bars beside setting their fields.

#include "objmgr/instances/instance_fields.h"
#include "toolkit/bars.h"
#include "window/called_control.h"

using namespace sysfunc;
using namespace system_classes;

namespace {

// 1 when the bar is open and was told. Then its object has what the bar made of it.
int32_t tellProgress(obThis* session, const Arguments& arguments, uint32_t message, intptr_t word, intptr_t value) {
    const CalledControl bar(session);
    return bar.giveInteger(arguments, [&] {
        if (!bar.isOpen()) return -1;
        bar.send(message, word, value);
        if (ob_obinst* const object = calledObject(session)) {
            const auto keep = [&](uint32_t field, uint32_t question, intptr_t which) {
                ob_set_int_field(session, object, field, static_cast<int32_t>(bar.send(question, which)));
            };
            keep(HorizontalProgressBar::Minimum, PBM_GETRANGE, 1);
            keep(HorizontalProgressBar::Maximum, PBM_GETRANGE, 0);
            keep(HorizontalProgressBar::Position, PBM_GETPOS, 0);
        }
        return 1;
    });
}

}   // namespace

SYSTEM_FUNCTION(fnPRSetRange) {
    Arguments arguments(session, count);
    const int32_t minimum = arguments.shortNumber(), maximum = arguments.shortNumber();
    return tellProgress(session, arguments, PBM_SETRANGE, 0, platform::halves(minimum, maximum));
}

SYSTEM_FUNCTION(fnPRStepIt) {
    return tellProgress(session, Arguments(session, count), PBM_STEPIT, 0, 0);
}

SYSTEM_FUNCTION(fnPROffsetPos) {
    Arguments arguments(session, count);
    const int32_t offset = arguments.shortNumber();
    return tellProgress(session, arguments, PBM_DELTAPOS, offset, 0);
}

SYSTEM_FUNCTION(fnTRSetSelectionRange) {
    Arguments arguments(session, count);
    const int32_t start = arguments.shortNumber(), end = arguments.shortNumber();
    const CalledControl bar(session);
    return bar.giveInteger(
        arguments, [&] { return bar.isOpen() ? bar.send(TBM_SETSEL, 1, platform::halves(start, end)), 1 : -1; });
}
