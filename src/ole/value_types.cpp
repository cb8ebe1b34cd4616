/*
 * Moves single values between the cells of scripts and automation variants. Two tables,
 * outgoingType and incomingType, pick the function that fills the other side. convertOut clears
 * the variant and puts the row's type in it before a give function runs, which replaces that type
 * when it doesn't suit the value. A take function sets the cell with flags and type together, and
 * looks at the type the cell had before just to learn whether a decimal is wanted. Dates pass
 * through two functions near the end, which count from the same day in both directions.
 */
#include "ole/value_types.h"

#include <cmath>
#include <cstring>

#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "ole/dispatcher.h"
#include "ole/recordsets.h"
#include "ole/script_objects.h"
#include "ole/status.h"
#include "ole/system_classes.h"
#include "ole/values.h"

using namespace ole;
using platform::Counted;

namespace {

// The sign byte of an automation decimal below zero; 0 stands for the others.
constexpr uint8_t negative_sign = 0x80;
// A double holds as many digits of any decimal.
constexpr uint64_t first_with_too_many_digits = 1'000'000'000'000'000;

// 31 December 1899 is day 1, so 1 January 1900 is day 2.
constexpr int32_t first_of_1900 = 2;   // in days since 30 December 1899
// 24 * 3600 * 1'000'000. Times of day are reckoned in whole microseconds, the finest part that
// SH_TIME has.
constexpr int64_t microseconds_a_day = 86'400'000'000;

// ---- from scripts

template <auto word, auto member>
int32_t giveWord(obThis*, const OB_DATA_NODE& cell, const void*, VARIANT* out, bool) {
    out->*member = cell.*word;
    return done;
}

int32_t giveBoolean(obThis*, const OB_DATA_NODE& cell, const void*, VARIANT* out, bool) {
    // Automation's true has all bits set, so the 1 of a script can't simply be copied.
    out->boolean = cell.unsignedInteger ? VARIANT_TRUE : VARIANT_FALSE;
    return done;
}

int32_t giveDouble(obThis*, const OB_DATA_NODE&, const void* data, VARIANT* out, bool) {
    // Without data the number stays 0, as convertOut has cleared *out.
    if (data) std::memcpy(&out->number, data, sizeof out->number);
    return done;
}

int32_t giveDecimal(obThis*, const OB_DATA_NODE&, const void* data, VARIANT* out, bool) {
    if (!data) return done;
    const SH_DEC& decimal = *static_cast<const SH_DEC*>(data);
    uint64_t low;
    std::memcpy(&low, decimal.words, sizeof low);
    // The number has 80 bits: 64 in the first four words and 16 in the fifth.
    unsigned __int128 digits = static_cast<unsigned __int128>(decimal.words[4]) << 64 | low;
    // Zeros at the end of the decimal places don't count as digits. 1.500 is 1500 with scale 3 and
    // shrinks to 15, so it goes out as a double. Zeros before the point do count: 10^15 with scale
    // 0 isn't shortened, reaches the limit and stays a decimal.
    for (int32_t places = decimal.scale; places && digits && digits % 10 == 0; --places) digits /= 10;
    if (digits < first_with_too_many_digits) {
        ConvDecToDouble(&out->number, &decimal);
        return done;
    }
    // Replaces the VT_R8 of the table. The digits go out as they were before the zeros were taken
    // off, because they belong to the unchanged scale.
    out->type = VT_DECIMAL;
    out->uint64 = low;
    out->high = decimal.words[4];
    out->scale = static_cast<uint8_t>(decimal.scale);
    out->sign = decimal.flags & 1 ? negative_sign : 0;
    return done;
}

int32_t giveBytes(obThis*, const OB_DATA_NODE&, const void* data, VARIANT* out, bool) {
    auto* blob = static_cast<OB_BLOB*>(const_cast<void*>(data));
    const SAFEARRAYBOUND bound = {blob ? blob->length : 0, 0};
    out->array = SafeArrayCreate(VT_UI1, 1, &bound);
    void* bytes = nullptr;
    if (SafeArrayAccessData(out->array, &bytes) < 0) return unsupported_value;
    // The count is 0 for a null blob, too, which mustn't be asked for its bytes. Such a value goes
    // out as an empty array.
    if (bound.count) std::memcpy(bytes, blob->bytes(), bound.count);
    // The table gives VT_UI1, the type of one item; from here on the value is an array of them.
    out->type = bytes_type;
    return done;
}

int32_t giveText(obThis*, const OB_DATA_NODE&, const void* data, VARIANT* out, bool) {
    // A missing text goes out as an empty one, so that a null BSTR can mean lack of memory.
    out->text = SysAllocStringUtf8(data ? static_cast<const char*>(data) : "");
    return out->text ? done : out_of_memory;
}

int32_t giveMoment(obThis*, const OB_DATA_NODE& cell, const void* data, VARIANT* out, bool) {
    // The type of the cell decides which half of the record counts: a date drops the time of day,
    // a time drops the date.
    if (data) out->date = automationDate(*static_cast<const SH_TIME*>(data), cell.type);
    return done;
}

int32_t giveObject(obThis* session, const OB_DATA_NODE& cell, const void*, VARIANT* out, bool wrapObjects) {
    if (!cell.holdsObject()) {   // an item of an enumeration
        out->type = VT_I2;
        out->int16 = cell.integer;
        return done;
    }
    // Also replaces the VT_STORAGE or VT_STREAM which the rows of those two classes have for
    // declarations.
    out->type = VT_DISPATCH;
    ob_obinst* instance = cell.instance;
    if (!instance) return done;
    if (const KZROIDISPATCHER* dispatcher = dispatcherOf(session, instance)) {
        // Passing through Counted leaves *out a reference of its own, which the receiver gives
        // back; the dispatcher keeps its one.
        out->dispatch = Counted(dispatcher->dispatch()).detach();
        if (!out->dispatch && dispatcher->object()) {   // it can only be handed on
            out->type = VT_UNKNOWN;
            out->unknown = Counted(dispatcher->object()).detach();
        }
        return done;
    }
    const ob_class_hndl type = systemClassOf(session, instance);
    // Result sets have a dispatch interface made for them, whatever `wrapObjects` says. Other
    // objects of scripts go out only when the caller allows it; otherwise E_NOTIMPL ends as
    // unsupported_value.
    const HRESULT result =
        type == system_classes::ResultSet::class_code || type == system_classes::RecordSetResult::class_code
            ? KZOLE_GetResultSetDispatch(session, instance, &out->dispatch)
        : wrapObjects ? wrapScriptObject(session, instance, &out->dispatch)
                      : E_NOTIMPL;
    return result < 0 ? unsupported_value : done;
}

// ---- from others

int32_t putData(OB_DATA_NODE* cell, void* data, uint16_t type) {
    // The data is a copy just made for the cell, so null means that there was no memory for it.
    if (!data) return out_of_memory;
    cell->set(nearAddress(data), pointer_flags, type);
    return done;
}

template <auto member, uint16_t type>
int32_t takeShort(obThis*, const VARIANT& value, OB_DATA_NODE* cell) {
    // The widening keeps the sign: an int8 of -1 becomes 0xFFFF and is still -1 as an integer,
    // while a uint8 of 255 becomes 0x00FF.
    cell->set(static_cast<uint16_t>(value.*member), short_flags, type);
    return done;
}
template <auto member, uint16_t type>
int32_t takeLong(obThis*, const VARIANT& value, OB_DATA_NODE* cell) {
    cell->set(static_cast<uint32_t>(value.*member), long_flags, type);
    return done;
}

int32_t takeBoolean(obThis*, const VARIANT& value, OB_DATA_NODE* cell) {
    // The comparison turns automation's -1 into 1.
    cell->set(value.boolean != 0, short_flags, type_boolean);
    return done;
}

int32_t takeReal(obThis*, const VARIANT& value, OB_DATA_NODE* cell) {
    // The cell keeps the bits of the number, not its whole part: 1.0 is stored as 0x3F800000.
    cell->set(__builtin_bit_cast(uint32_t, value.real), float_flags, type_real);
    return done;
}

int32_t putDouble(obThis* session, OB_DATA_NODE* cell, double value) {
    // The type that convertFor has left in the cell is a wish. When the number can't be made a
    // decimal, it is stored as a double after all.
    if (cell->type == type_decimal)
        if (SH_DEC decimal; ConvDoubleToDecimal(&decimal, &value))
            return putData(cell, ob_dup_dec(session, &decimal), type_decimal);
    return putData(cell, ob_dup_double(session, &value), type_double);
}

int32_t takeDouble(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    return putDouble(session, cell, value.number);
}

// As a decimal.
int32_t takeExact(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    // The way through text keeps digits that a double would lose. A double is the last resort, for
    // a number that SH_DEC can't take.
    VARIANT text = {};
    if (VariantChangeType(&text, &value, VT_BSTR) < 0) return unsupported_value;
    char digits[64];
    const uint32_t length = SysStringToUtf8(text.text, digits, sizeof digits);
    VariantClear(&text);
    SH_DEC decimal;
    // A text that fills the buffer may have been cut, so it isn't read as a number.
    if (length < sizeof digits && ConvAsciiToDecimal(&decimal, digits))
        return putData(cell, ob_dup_dec(session, &decimal), type_decimal);
    VARIANT number = {};
    if (VariantChangeType(&number, &value, VT_R8) < 0) return unsupported_value;
    return putDouble(session, cell, number.number);
}

int32_t takeAmount(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    // An amount counts ten-thousandths: 12.34 arrives as 123400. From 10^15 of these, which is
    // 100'000'000'000, a double could lose digits. Negating the unsigned member also works for the
    // lowest int64, whose magnitude no int64 can hold.
    const uint64_t magnitude = value.currency < 0 ? -value.uint64 : value.uint64;
    if (magnitude >= first_with_too_many_digits) return takeExact(session, value, cell);
    return putDouble(session, cell, static_cast<double>(value.currency) / 10000);
}

int32_t takeMoment(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    SH_TIME time;
    if (!KZOLE_DateToDateTime(value.date, &time)) return unsupported_value;
    return putData(cell, ob_dup_time(session, &time), type_datetime);
}

int32_t takeText(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    return putData(cell, newText(session, value.text), type_string);
}

void putObject(OB_DATA_NODE* cell, ob_obinst* instance, uint16_t type) {
    // A null object still gets its class; the flag alone marks it as null.
    cell->set(nearAddress(instance), instance ? pointer_flags : pointer_flags | cell_null, type);
}

int32_t takeNothing(obThis*, const VARIANT&, OB_DATA_NODE* cell) {
    putObject(cell, nullptr, system_classes::OleObject::class_code);
    return done;
}

int32_t takeObject(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    // An IDispatch is an IUnknown, so this member serves VT_DISPATCH as well.
    IUnknown* const object = value.unknown;
    if (!object) {
        putObject(cell, nullptr, system_classes::VelObject::class_code);
        return done;
    }
    // An object of scripts that comes back is unwrapped: the script gets its own instance again,
    // not an OleObject around it. If instanceIn knows none for this session, the object is treated
    // like a foreign one.
    if (const auto own = platform::query<IScriptObject>(object))
        if (ob_obinst* instance = own->instanceIn(session)) {
            putObject(cell, instance, system_classes::VelObject::class_code);
            return done;
        }
    ob_obinst* instance = newOleObject(session, object);
    if (!instance) return out_of_memory;
    putObject(cell, instance, system_classes::OleObject::class_code);
    return done;
}

// Whole numbers of 64 bits, most of which need fewer.
int32_t takeLongest(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    // 3'000'000'000 is too large for a long but fits an unsigned long. -5 equals its lower half
    // read with a sign and becomes a long. 2^40 fits neither and goes on to takeExact.
    if (value.int64 > INT32_MAX && value.int64 <= UINT32_MAX)
        cell->set(value.uint32, long_flags, type_unsignedlong);
    else if (value.int64 == value.int32)
        cell->set(value.uint32, long_flags, type_long);
    else
        return takeExact(session, value, cell);
    return done;
}
int32_t takeLongestUnsigned(obThis* session, const VARIANT& value, OB_DATA_NODE* cell) {
    if (value.uint64 != value.uint32) return takeExact(session, value, cell);
    cell->set(value.uint32, long_flags, type_unsignedlong);
    return done;
}

}   // namespace

OutgoingType ole::outgoingType(uint16_t type) {
    // Storages and streams are classes themselves, so they have to be asked for before isClass
    // catches them.
    if (type == system_classes::OleStorage::class_code) return {VT_STORAGE, VT_STORAGE, giveObject};
    if (type == system_classes::OleStream::class_code) return {VT_STREAM, VT_STREAM, giveObject};
    if (isClass(type)) return {VT_DISPATCH, VT_DISPATCH, giveObject};
    switch (static_cast<OB_SIMPLE_TYPE>(type)) {
    case type_integer: return {VT_I2, VT_I2, giveWord<&OB_DATA_NODE::integer, &VARIANT::int16>};
    // 1000 goes out as VT_I2, but 40000 doesn't fit there and stays VT_I4. An unsigned long is
    // narrowed from VT_I8 to VT_I4 in the same way.
    case type_unsignedinteger: return {VT_I4, VT_I2, giveWord<&OB_DATA_NODE::unsignedInteger, &VARIANT::int32>};
    case type_long: return {VT_I4, VT_I4, giveWord<&OB_DATA_NODE::longValue, &VARIANT::int32>};
    case type_unsignedlong: return {VT_I8, VT_I4, giveWord<&OB_DATA_NODE::value, &VARIANT::int64>};
    case type_real: return {VT_R4, VT_R4, giveWord<&OB_DATA_NODE::real, &VARIANT::real>};
    case type_double: return {VT_R8, VT_R8, giveDouble};
    case type_decimal: return {VT_R8, VT_R8, giveDecimal};
    case type_string: return {VT_BSTR, VT_BSTR, giveText};
    case type_boolean: return {VT_BOOL, VT_BOOL, giveBoolean};
    case type_character: return {VT_UI1, VT_UI1, giveWord<&OB_DATA_NODE::character, &VARIANT::uint8>};
    case type_blob: return {VT_UI1, VT_UI1, giveBytes};
    case type_date:
    case type_time:
    case type_datetime: return {VT_DATE, VT_DATE, giveMoment};
    case type_any: return {VT_VARIANT, VT_VARIANT, nullptr};   // one with a value has the type of that
    case type_void:
    case type_cursor:
    case type_dbproc:
    case type_basictype:
    case type_objhandle:
    case simple_type_count:
    case type_none: break;
    }
    // Without a give function convertOut refuses the value.
    return {VT_NULL, VT_NULL, nullptr};
}

IncomingType ole::incomingType(VARTYPE type) {
    constexpr uint16_t object = system_classes::OleObject::class_code;
    switch (static_cast<AutomationType>(type)) {
    // The declared type is `type_any`, but a value becomes a null OleObject.
    case VT_EMPTY:
    case VT_NULL: return {type_any, takeNothing};
    case VT_VARIANT: return {type_any, nullptr};   // one with a value has the type of that
    case VT_I1: return {type_integer, takeShort<&VARIANT::int8, type_integer>};
    case VT_I2: return {type_integer, takeShort<&VARIANT::int16, type_integer>};
    case VT_UI1: return {type_character, takeShort<&VARIANT::uint8, type_character>};
    case VT_UI2: return {type_unsignedinteger, takeShort<&VARIANT::uint16, type_unsignedinteger>};
    case VT_BOOL: return {type_boolean, takeBoolean};
    case VT_I4:
    case VT_INT:
    case VT_ERROR: return {type_long, takeLong<&VARIANT::int32, type_long>};
    case VT_UI4:
    case VT_UINT: return {type_unsignedlong, takeLong<&VARIANT::uint32, type_unsignedlong>};
    case VT_I8: return {type_long, takeLongest};
    case VT_UI8: return {type_unsignedlong, takeLongestUnsigned};
    case VT_R4: return {type_real, takeReal};
    case VT_R8: return {type_double, takeDouble};
    case VT_CY: return {type_double, takeAmount};
    case VT_DECIMAL: return {type_decimal, takeExact};
    case VT_DATE: return {type_datetime, takeMoment};
    case VT_BSTR: return {type_string, takeText};
    case VT_DISPATCH:
    case VT_UNKNOWN: return {object, takeObject};
    // Only in descriptions.
    case VT_LPSTR:
    case VT_LPWSTR: return {type_string, nullptr};
    case VT_BLOB: return {type_blob, nullptr};
    case VT_BLOB_OBJECT: return {type_boolean, nullptr};
    case VT_STREAM:
    case VT_STREAMED_OBJECT: return {system_classes::OleStream::class_code, nullptr};
    case VT_STORAGE:
    case VT_STORED_OBJECT: return {system_classes::OleStorage::class_code, nullptr};
    case VT_VOID:
    case VT_HRESULT:
    case VT_PTR:
    case VT_SAFEARRAY:
    case VT_CARRAY:
    case VT_USERDEFINED:
    case VT_FILETIME:
    case VT_CLSID: break;
    }
    // `type_void` has two readers in values.cpp: parameterOf turns it into `type_any`, and
    // KZOLE_ObDataToTypedVariant then doesn't try to convert.
    return {type_void, nullptr};
}

// ---- dates

int32_t KZOLE_DateToDateTime(double date, SH_TIME* out) {
    // Written with a negation so that NaN, which fails each comparison, is turned away as well.
    // The limit also keeps the day within an int32.
    if (!(std::fabs(date) < 1e7)) return 0;
    // The cast cuts towards zero, and the fraction counts forward from midnight even on negative
    // days: -1.25 is day -1, 29 December 1899, at 6:00.
    const auto day = static_cast<int32_t>(date);
    // Rounds to the nearest microsecond, since a fraction of a day is seldom exact in binary.
    const auto time = static_cast<int64_t>(std::fabs(date - day) * microseconds_a_day + 0.5);
    SH_TIME first;
    shdtBuildTime(&first, 1900, 1, 1, 0, 0, 0, 0);
    // Rounding may fill up the whole day. The quotient is then 1 and moves the date on, while the
    // remainder gives 0:00.
    const auto days = day - first_of_1900 + static_cast<int32_t>(time / microseconds_a_day);
    if (!shdtRelativeDate(out, &first, days)) return 0;
    const auto seconds = static_cast<int32_t>(time % microseconds_a_day / 1'000'000);
    out->hour = static_cast<uint8_t>(seconds / 3600);
    out->minute = static_cast<uint8_t>(seconds / 60 % 60);
    out->second = static_cast<uint8_t>(seconds % 60);
    out->microseconds = static_cast<int32_t>(time % 1'000'000);
    return 1;
}

double KZOLE_DateTimeToDate(const SH_TIME* value) {
    SH_TIME first;
    shdtBuildTime(&first, 1900, 1, 1, 0, 0, 0, 0);
    // A time alone gets day 0, so that nothing but its fraction is left.
    const int32_t days = value->year == no_date ? 0 : shdtDiffDate(value, &first) + first_of_1900;
    if (value->hour == no_time) return days;
    const int64_t seconds = (value->hour * 60 + value->minute) * 60 + value->second;
    const double fraction = static_cast<double>(seconds * 1'000'000 + value->microseconds) / microseconds_a_day;
    // Mirrors KZOLE_DateToDateTime: 6:00 on day -1 becomes -1.25. Adding the fraction would give
    // -0.75, which is 18:00 on day 0.
    return days < 0 ? days - fraction : days + fraction;
}

char* ole::newText(obThis* session, BSTR text) {
    // The first pass only measures; the second writes, with one byte more for the end of the text.
    const uint32_t length = SysStringToUtf8(text, nullptr, 0);
    char* copy = static_cast<char*>(kzstg_alc(session->heap, length + 1, session->lvalue_pool));
    if (copy) SysStringToUtf8(text, copy, length + 1);
    return copy;
}

double ole::automationDate(const SH_TIME& value, uint16_t type) {
    // The half that doesn't count is struck out in a copy, as the record belongs to the caller.
    SH_TIME own = value;
    if (type == type_date) own.hour = no_time;
    if (type == type_time) own.year = no_date;
    return KZOLE_DateTimeToDate(&own);
}
