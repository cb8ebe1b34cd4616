/*
 * Puts cells on a call's stream in the form that the declared place asks for. ValueWriter::write()
 * is the way in: it follows a reference, then hands the cell on as an array, a structure, another
 * object or a simple value, and array() and writeFields() come back to it for each item and field.
 * A simple value of the wrong type takes a detour through writeConverted(). Nulls are written as
 * ordinary values, while `nulls` collects the flags in the order of writing. A failure ends the
 * whole write, as nothing takes back the bytes already written.
 */
#include "appserver/marshaller/object_values.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace corvane {

namespace {

constexpr double first_day = 15020;   // 1900-01-01, which stands for a null
// Stops the recursion through structures within structures: the hundredth level is still written,
// the next one fails.
constexpr int deepest_nesting = 100;

// Bounds include both ends, so 1 to 3 by 0 to 4 gives 3 * 5 = 15. Without bounds the product is 1
// and not 0, so callers check for bounds first.
uint32_t itemCountOf(const Place& place) {
    uint64_t count = 1;
    // Subtracting in 64 bits keeps a range from the lowest to the highest 32-bit number from
    // overflowing.
    for (const OB_ARRAY_DIM& one : place.bounds) count *= static_cast<uint64_t>(int64_t{one.upper} - one.lower + 1);
    return static_cast<uint32_t>(count);
}

}   // namespace

HRESULT ValueWriter::write(const OB_DATA_NODE& cell, uint16_t group, const Place& place) {
    // One step only: a reference that leads to another reference fails. The target's type counts
    // in the group of the reference, which therefore replaces `group`.
    if (cell.isReference()) {
        const ValueTrace::Nested nested(trace_);
        const OB_DATA_NODE* target = references::target(context_.session, cell.reference);
        return target && !target->isReference() ? write(*target, cell.reference->group, place) : E_FAIL;
    }
    if (place.isArray) return array(cell, place);
    if (cell.isArray() && !cell.isNull()) return E_FAIL;
    if (!isClass(place.type)) {
        // Object handles and unsigned longs are written alike, so one may stand in the place of
        // the other without conversion.
        const auto kindOf = [](uint16_t type) { return type == type_objhandle ? uint16_t{type_unsignedlong} : type; };
        // A null needs no conversion either, since simple() goes by the type of the place and not
        // by that of the cell.
        const bool fits = cell.isNull() || place.type == type_void || kindOf(cell.type) == kindOf(place.type);
        return fits ? simple(cell, place.type) : writeConverted(cell, group, place);
    }
    // Succeeds without writing a byte; canTravel() is there for callers who must know beforehand.
    if (isEnumeration(context_.session, place)) return S_OK;
    if (!cell.isNull() && !cell.holdsObject()) return E_FAIL;
    const ObjectKind kind = objectKindOf(context_.session, place);
    if (kind == ObjectKind::structure) return structure(cell, place);
    return writeObject(context_, *this, kind, cell.isNull() ? nullptr : cell.instance.get(), cell.isNull());
}

// Works on a copy made by packing and unpacking, so that converting it leaves the caller's cell as
// it was. An integer 5 for a long place is copied, conformed to long and then written by simple().
HRESULT ValueWriter::writeConverted(const OB_DATA_NODE& cell, uint16_t group, const Place& place) {
    obThis* session = context_.session;
    // These have no form on the stream. The test relies on the listed types lying next to each
    // other in the numbering.
    if (place.type >= type_cursor && place.type <= type_basictype) return not_sendable;
    if (place.type == type_any) return not_sendable;
    Parcel copy;
    OB_DATA_NODE value = {};
    HRESULT result = session_calls::pack(session, &cell, {nullptr, false, group}, &copy);
    if (result >= 0) result = session_calls::unpack(session, copy, false, &value);
    if (result < 0) return result;
    result = session_calls::conform(session, value, group, place) ? simple(value, place.type) : E_FAIL;
    ot_free_out_node(session, &value);
    return result;
}

HRESULT ValueWriter::simple(const OB_DATA_NODE& cell, uint16_t type) {
    CorvStream* stream = context_.stream;
    const bool isNull = cell.isNull();
    if (isNull) trace_.line("Write Simple: type(%d) NULL", type);
    // For a null the fields are read from a zeroed cell, so numbers go out as 0 and booleans as
    // false, whatever the null cell still contains.
    const OB_DATA_NODE value = isNull ? OB_DATA_NODE{} : cell;
    OB_DATA_NODE located = cell;
    // Types with a data size keep their value outside the cell and need its address. A type beyond
    // the table is looked up as entry 0 instead of past the end.
    const void* data = isNull || !types::table[type < simple_type_count ? type : 0].dataSize
                           ? nullptr
                           : ot_get_valptr(context_.session, &located);
    const auto line = [&](const char* format, auto... values) {
        if (!isNull) trace_.line(format, values...);
    };
    switch (type) {
    case type_void: line("Write NO TYPE:"); break;
    case type_integer:
        stream->writeShort(value.integer);
        line("Write INT: value(%d)", value.integer);
        break;
    case type_unsignedinteger:
        stream->writeUnsignedShort(value.unsignedInteger);
        line("Write UINT: value(%u)", value.unsignedInteger);
        break;
    case type_long:
        stream->writeLong(value.longValue);
        line("Write LONG: value(%d)", value.longValue);
        break;
    case type_unsignedlong:
    case type_objhandle:
        stream->writeUnsignedLong(value.value);
        line("Write ULONG: value(%u)", value.value);
        break;
    case type_real:
        stream->writeFloat(value.real);
        line("Write FLOAT:");
        break;
    case type_double:
        stream->writeDouble(data ? *static_cast<const double*>(data) : 0);
        line("Write DOUBLE:");
        break;
    case type_boolean:
        stream->writeBoolean(value.unsignedInteger != 0);
        line("Write BOOL: value(%s)", value.unsignedInteger ? "TRUE" : "FALSE");
        break;
    case type_character: {
        const uint8_t letter = isNull ? ' ' : value.character;
        stream->writeChar(static_cast<char>(letter));
        line("Write CHAR: value(%c), ordinal(%d)", letter < ' ' ? ' ' : letter, letter);
        break;
    }
    case type_string: {
        // A null is sent as one blank, whereas a string without data is sent empty.
        const char* text = isNull ? " " : data ? static_cast<const char*>(data) : "";
        stream->writeString(text);
        line("Write STRING: value(%.30s)", text);
        break;
    }
    case type_blob: {
        auto* blob = static_cast<OB_BLOB*>(const_cast<void*>(data));
        const uint32_t length = blob ? blob->length : 0;
        stream->writeOctets(blob ? blob->bytes() : nullptr, length);
        line("Write BLOB: length(%ld)", static_cast<long>(length));
        break;
    }
    case type_decimal: {
        const SH_DEC zero = {};
        uint8_t digits[40];
        uint32_t count = 0;
        shDecToBCD(digits, &count, data ? static_cast<const SH_DEC*>(data) : &zero);
        stream->writeOctets(digits, count);
        break;
    }
    case type_date:
    case type_time:
    case type_datetime: {
        const auto* time = static_cast<const SH_TIME*>(data);
        // A date sends the day, a time the fraction, a datetime both with the day first. Noon on
        // 1900-01-02 goes out as 15021 and 0.5; a null datetime as 15020 and 0.
        double day = first_day, fraction = 0;
        if (time) shdtToMJDTimestamp(time, &day, &fraction);
        if (type != type_time) stream->writeDouble(day);
        if (type != type_date) stream->writeDouble(fraction);
        break;
    }
    default: return not_sendable;
    }
    return stream->isOk() ? S_OK : E_FAIL;
}

HRESULT ValueWriter::array(const OB_DATA_NODE& cell, const Place& place) {
    obThis* session = context_.session;
    ob_narray* array = values::holdsArray(cell) ? cell.array.get() : nullptr;
    if (!array && !cell.isNull() && !cell.isArray()) return E_FAIL;
    const bool isBounded = !place.bounds.empty();
    const uint32_t found = !array               ? 0
                           : array->isBounded() ? ob_narray_element_count(session, array)
                                                : array->itemCount();
    // The declared count rules for a bounded array, as the reader is sent none. A null for bounds
    // 1 to 5 is written as five null items; an unbounded null is just the count 0.
    const uint32_t count = isBounded ? itemCountOf(place) : found;
    if (array && isBounded && found != count) return E_FAIL;
    if (isClass(place.type))
        trace_.line("Write Array: type(%s), asType(%s), %s, numItems(%u)", nameOf(session, place).c_str(), "",
                    isBounded ? "Bounded" : "Unbounded", count);
    else
        trace_.line("Write Array: type(%d), %s, numItems(%u)", place.type, isBounded ? "Bounded" : "Unbounded", count);
    const ValueTrace::Nested nested(trace_);
    if (!isBounded) context_.stream->writeUnsignedLong(count);
    // Without the bounds, so that write() takes each item as a single value and not as an array
    // again.
    const Place item = {place.group, place.type};
    const bool isStructure =
        isClass(place.type) && !isEnumeration(session, item) && objectKindOf(session, item) == ObjectKind::structure;
    OB_DATA_NODE none = {};
    none.setNull(true);
    // What follows an item that can't be written could not be read.
    for (uint32_t i = 0; i < count; ++i) {
        // The two orders differ from two dimensions on. For sizes 2 by 3, the second item sent is
        // the one at index 2, and the fourth is the one at index 1.
        const OB_DATA_NODE* one =
            array ? ot_array_index(session, array, static_cast<uint32_t>(placeOfItem(place.bounds, i))) : &none;
        const HRESULT result = one ? write(*one, array ? array->type.group : no_group, item) : E_FAIL;
        if (result < 0) return result;
        // Noted after the item, so flags from within it come first, as forEachNested() expects. An
        // item that is a structure gets no flag of its own.
        if (!isStructure) nulls.push_back(one->isNull());
    }
    return context_.stream->isOk() ? S_OK : E_FAIL;
}

HRESULT ValueWriter::structure(const OB_DATA_NODE& cell, const Place& place) {
    obThis* session = context_.session;
    // The reader expects every field, so a null structure is sent as a newly created one with the
    // initial values of its fields.
    if (!cell.isNull() && cell.instance) return writeFields(cell.instance, 0);
    const HeldObject empty(session, ob_create_obinst(session, {place.group->id, place.type}));
    return empty ? writeFields(empty, 0) : E_FAIL;
}

// `first` lets a caller leave out leading fields. They are then neither written nor flagged.
HRESULT ValueWriter::writeFields(ob_obinst* instance, uint32_t first) {
    obThis* session = context_.session;
    const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(instance);
    if (!type || depth_ == deepest_nesting) return E_FAIL;
    const uint32_t count = ob_get_no_fields(session, instance);
    trace_.line("Write Structure: name(%s), numFields(%u)", type->name, count);
    const ValueTrace::Nested nested(trace_);
    ++depth_;
    HRESULT result = S_OK;
    for (uint32_t i = first; result >= 0 && i < count; ++i) {
        const OB_DATA_NODE* field = ob_instance_lv(session, instance, i);
        result = field ? write(*field, type->group->id, Place::ofField(session, *type, i)) : E_FAIL;
        // Unlike array items, fields that are structures get a flag too; forEachNested() makes the
        // same distinction.
        if (result >= 0) nulls.push_back(field->isNull());
    }
    // The loop ends by its condition and not by a return, so the depth is counted down after a
    // failure as well.
    --depth_;
    return result;
}

}   // namespace corvane
