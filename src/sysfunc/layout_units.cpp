#include "toolkit/layout_units.h"

#include "objmgr/handlers/call.h"

using namespace sysfunc;

namespace {

int32_t giveConverted(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const int32_t value = arguments.shortNumber();
    const int32_t kind = arguments.item();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return giveInteger(session, FN_ConvertUnits(value, kind));
}

}   // namespace

// The kind alone tells the direction.
SYSTEM_FUNCTION(fnPixelsToUnits) {
    return giveConverted(session, count);
}
SYSTEM_FUNCTION(fnUnitsToPixels) {
    return giveConverted(session, count);
}
