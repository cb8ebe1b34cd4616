#include "toolkit/layout_units.h"

#include "objmgr/handlers/same_function.h"

using namespace sysfunc;

// The kind alone tells the direction.
SYSTEM_FUNCTION(fnPixelsToUnits) {
    Arguments arguments(session, count);
    const int32_t value = arguments.shortNumber();
    const int32_t kind = arguments.item();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    return giveInteger(session, FN_ConvertUnits(value, kind));
}
SAME_FUNCTION(fnUnitsToPixels, fnPixelsToUnits);
