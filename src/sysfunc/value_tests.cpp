// Functions that look at values without using them: tests, bounds of arrays, and making a variable null.

#include "foundation/dates/datetime.h"
#include "foundation/formats/locale_settings.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"

using namespace sysfunc;

namespace {

// Answers script calls that look at a value: whether text reads as a date, time or number, whether
// a variable is null or holds an object, and where an array begins and ends. One call changes its
// variable instead and makes it null. Each function takes its arguments through Arguments in the
// order of the call and hands its answer to a give function, whose last flag makes the answer
// itself null. Dates and times share one helper, and so do the two bounds.
enum ParsedKind : int32_t { parsed_date = 2, parsed_time = 3 };

int32_t giveParses(obThis* session, int32_t count, ParsedKind kind) {
    Arguments arguments(session, count);
    const char* text = arguments.text().data();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    SH_TIME parsed;
    return giveBoolean(session, shdtParse(&parsed, text, kind) == 0);
}

// The dimension counts from 1 and is 1 when the script names none. An array without bounds runs
// from 1 to its number of items, so five items give 1 and 5; no array, or a dimension that it
// lacks, gives -1.
int32_t giveBound(obThis* session, int32_t count, bool upper) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    const int32_t dimension = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    ob_narray* array = arrayIn(session, cell);
    if (!array || dimension < 1 || dimension > array->dimensions) return giveLong(session, -1);
    if (!array->isBounded()) return giveLong(session, upper ? ot_array_num_items(session, array) : 1);
    const OB_ARRAY_DIM& bounds = array->bounds()[dimension - 1];
    return giveLong(session, upper ? bounds.upper : bounds.lower);
}

}   // namespace

SYSTEM_FUNCTION(fnIsDate) {
    return giveParses(session, count, parsed_date);
}

SYSTEM_FUNCTION(fnIsTime) {
    return giveParses(session, count, parsed_time);
}

SYSTEM_FUNCTION(fnIsNumber) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    // Empty text is no number, whatever the parser would say of it.
    return giveBoolean(session, !text.empty() && shIsValidReal(text.data()));
}

SYSTEM_FUNCTION(fnIsNull) {
    const OB_DATA_NODE* cell = Arguments(session, count).cell();
    // A missing cell counts as null, and the answer is a plain yes or no.
    return giveBoolean(session, !cell || cell->isNull());
}

SYSTEM_FUNCTION(fnIsValid) {
    const OB_DATA_NODE* cell = Arguments(session, count).cell();
    if (!cell || cell->isNull()) return giveBoolean(session, false, true);
    return giveBoolean(session, cell->holdsObject() && cell->instance);
}

SYSTEM_FUNCTION(fnSetNull) {
    OT_REFPAK* variable = Arguments(session, count).variable();
    const OB_DATA_NODE* target = variable ? references::target(session, variable) : nullptr;
    if (!target) return giveInteger(session, -1);
    // Arrays and objects are let go by assigning a null reference; any other value gets a cell
    // that keeps its type and flags and adds cell_null.
    if (target->isArray()) {
        ot_assign_ref_array(session, variable, nullptr, 1, target->type);
    } else if (target->holdsObject()) {
        ot_assign_ref_obinst(session, variable, nullptr, 1, target->type);
    } else {
        OB_DATA_NODE null = {{0}, static_cast<uint16_t>(target->flags | cell_null), target->type};
        ot_assign_ref_any(session, variable, &null, variable->type);
    }
    return giveInteger(session, 1);
}

// Sizes of values mean nothing to scripts any more.
SYSTEM_FUNCTION(fnSizeOf) {
    const OB_DATA_NODE* cell = Arguments(session, count).cell();
    return giveLong(session, 0, !cell || cell->isNull());
}

SYSTEM_FUNCTION(fnLowerBound) {
    return giveBound(session, count, false);
}

SYSTEM_FUNCTION(fnUpperBound) {
    return giveBound(session, count, true);
}
