/*
 * Turns what a CorvStream brings into parcels, led by the declared Place, as no types are read
 * from the stream. ValueReader::read passes each place to array, simple, structure or readObject,
 * and arrays and structures come back to it for their items and fields. The counters valuesRead_,
 * emptyItems_ and depth_ run through that whole recursion and let it refuse input that goes too
 * deep or has too many empty items. beginWith builds parcels of the same form from initial values,
 * without a stream. makeCell then turns a finished parcel into a cell and checks it against its
 * place.
 */
#include <algorithm>
#include <cmath>

#include "appserver/client_library/stub_call.h"
#include "appserver/marshaller/object_values.h"
#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/field_places.h"
#include "objmgr/groups/groups.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace corvane {

namespace {

// Counts structures that are open within each other, whether directly or through arrays: 100 may
// be open, and one more within them fails.
constexpr int deepest_nesting = 100;
constexpr uint32_t most_empty_items = 100000;   // nobody sends that many; a number alone must not take the memory
// Modified Julian Days, whose day 0 is 17 November 1858, hence the negative start.
constexpr double earliest_day = -678575, latest_day = 2973483;   // of the years 1 to 9999
constexpr int most_places = 28;

ob_group_class_id idOf(const Place& place) {
    return {place.group ? place.group->id : no_group, place.type};
}
// The type is an index into the table, so callers must have ruled out classes and numbers beyond
// it.
uint16_t flagsOf(uint16_t type) {
    return static_cast<uint16_t>(cell_produced | styleFlags(types::table[type].style) |
                                 (type == type_decimal ? cell_qualifier : 0));
}
// Copies the value's memory as it is, which suits only records without pointers, such as double,
// SH_DEC and SH_TIME here.
template <class Record>
void setRecord(Parcel& out, const Record& value) {
    out.kind = Parcel::data;
    out.bytes.assign(reinterpret_cast<const char*>(&value), sizeof value);
}
void setBytes(Parcel& out, const uint8_t* bytes, uint32_t count) {   // with one more, as blobs have it in memory
    out.kind = Parcel::data;
    // The count stands in front and leaves out the extra byte: three bytes of content make 4 + 3 +
    // 1 = 8.
    out.bytes.assign(reinterpret_cast<const char*>(&count), sizeof count);
    if (count) out.bytes.append(reinterpret_cast<const char*>(bytes), count);
    out.bytes.push_back(0);
}

// What an array's parcel says of its items.
void describeItems(obThis* session, const Place& place, Parcel& out) {
    out.kind = Parcel::array;
    // Items of a class have no flags here, because their kind and class name in the details
    // describe them instead.
    out.cell.set(0, isClass(place.type) ? 0u : flagsOf(place.type), place.type);
    Parcel::Details& details = out.more();
    details.bounds = place.bounds;
    if (!isClass(place.type)) return;
    details.className = nameOf(session, place);
    // The same type without the array, so that the tests below judge a single item.
    const Place item = {place.group, place.type};
    details.itemKind = isEnumeration(session, item)                           ? Parcel::enumeration
                       : objectKindOf(session, item) == ObjectKind::structure ? Parcel::copied_object
                                                                              : Parcel::object;
}
bool countOf(const std::vector<OB_ARRAY_DIM>& bounds, uint32_t* out) {
    // Bounds of 1 to 3 and 0 to 1 give 3 * 2 = 6. The arithmetic has 64 bits, and the product is
    // checked after each factor, so it can't overflow before it is refused. Without any bounds the
    // result would be 1, which is why callers test for that first.
    uint64_t count = 1;
    for (const OB_ARRAY_DIM& one : bounds) {
        const int64_t size = int64_t{one.upper} - one.lower + 1;
        if (size <= 0 || (count *= static_cast<uint64_t>(size)) > INT32_MAX) return false;
    }
    *out = static_cast<uint32_t>(count);
    return true;
}

template <class Item>
void arrange(std::vector<Item>& items, const std::vector<OB_ARRAY_DIM>& bounds) {
    // With one dimension the order in the stream is already that in memory. An empty list also
    // ends here, which lets array call this for both of its lists.
    if (bounds.size() < 2 || items.empty()) return;
    std::vector<Item> arranged(items.size());
    // Item i of the stream moves to its place in memory. placeOfItem has to give each i a
    // different place, or items would overwrite each other.
    for (size_t i = 0; i < items.size(); ++i) arranged[placeOfItem(bounds, i)] = std::move(items[i]);
    items.swap(arranged);
}

OB_RUNTIME_CLASS* runtimeClassOf(obThis* session, const Place& place) {
    // The runtime class is looked up under the group and type of the definition, which may differ
    // from those by which the place names the class.
    const classes::ClassPlace definition = classes::definitionOf(session, place.group, place.type);
    return definition ? ob_get_runtime_class(session, definition.group, definition.type) : nullptr;
}

// A structure may have an array of its own kind, hence those that were `seen`.
bool canTravel(obThis* session, const Place& place, std::vector<const OB_RUNTIME_CLASS*>& seen) {
    if (!isClass(place.type))
        return place.type != type_any && (place.type < type_cursor || place.type > type_basictype);
    // Enumerations have no form in the stream: read leaves them at zero without taking anything
    // from it.
    if (isEnumeration(session, place)) return false;
    if (objectKindOf(session, place) != ObjectKind::structure) return true;
    const OB_RUNTIME_CLASS* type = runtimeClassOf(session, place);
    // A class met again is already being checked or has been, and a field of it that can't travel
    // makes the outer call fail anyway. Without this a structure with an array of its own kind
    // would recurse without end.
    if (!type || std::ranges::find(seen, type) != seen.end()) return true;
    seen.push_back(type);
    for (uint32_t i = 0; i < type->imageCount; ++i)
        if (!canTravel(session, Place::ofField(session, *type, i), seen)) return false;
    return true;
}

}   // namespace

// ---- declarations

Place placeOfArgument(OB_GROUP* group, const OB_PROTO_ARG& argument) {
    Place place = {group, argument.type, argument.isArray()};
    // Bounds are copied only for arrays declared with them. Empty bounds later tell array to take
    // the count from the stream.
    if (place.isArray && argument.bounds != no_position) {
        auto* bounds = group->types->classTexts->at<OB_ARRAY_DEF>(argument.bounds);
        if (bounds->isBounded()) place.bounds.assign(bounds->bounds(), bounds->bounds() + bounds->dimensions());
    }
    return place;
}

std::string nameOf(obThis* session, const Place& place) {
    const char* name = isClass(place.type) ? ob_class_name(session, idOf(place)) : nullptr;
    return name ? name : "";
}

bool isEnumeration(obThis* session, const Place& place) {
    return isClass(place.type) && ob_is_class_enum(session, idOf(place));
}

bool canTravel(obThis* session, const Place& place) {
    std::vector<const OB_RUNTIME_CLASS*> seen;
    return canTravel(session, place, seen);
}

ObjectKind objectKindOf(obThis* session, const Place& place) {
    // Asked first, so a class that instantiates itself counts as a structure whatever its ancestor
    // is.
    if (obIsClassAutoinstantiate(session, idOf(place))) return ObjectKind::structure;
    OB_GROUP* group = place.group;
    // The call gets the group's address and may change it, so it works on a copy and not on the
    // place's own.
    switch (ob_get_ancestor_system_class(session, &group, place.type)) {
    case system_classes::ResultSet::class_code:
    case system_classes::RecordSetResult::class_code: return ObjectKind::result_set;
    case system_classes::ResultSets::class_code: return ObjectKind::result_sets;
    case system_classes::CORBAUnionValue::class_code: return ObjectKind::variant;
    default: return ObjectKind::reference;
    }
}

// ---- reading

HRESULT ValueReader::read(const Place& place, Parcel& out) {
    // Has to come first, as the type of an array's place is that of its items.
    if (place.isArray) return array(place, out);
    if (!isClass(place.type)) {
        const HRESULT result = simple(place.type, out);
        // Counts what really took something from the stream, which array uses to notice empty
        // items. Enumerations aren't counted, and structures count only through their fields.
        if (result >= 0 && place.type != type_void) ++valuesRead_;
        return result;
    }
    if (isEnumeration(context_.session, place)) {
        out.kind = Parcel::enumeration;
        out.cell.set(0, short_flags | cell_enum, place.type);
        out.more().className = nameOf(context_.session, place);
        return S_OK;
    }
    const ObjectKind kind = objectKindOf(context_.session, place);
    if (kind == ObjectKind::structure) return structure(place, out);
    ++valuesRead_;
    return readObject(context_, *this, kind, place, out);
}

HRESULT ValueReader::simple(uint16_t type, Parcel& out) {
    CorvStream* stream = context_.stream;
    if (type == type_any) return E_FAIL;
    if (type >= simple_type_count || type == type_cursor || type == type_dbproc || type == type_basictype)
        return not_sendable;
    // A handle travels as its number, and the cell says unsigned long from here on.
    if (type == type_objhandle) type = type_unsignedlong;
    out.kind = Parcel::plain;
    out.cell.set(0, type == type_void ? short_flags : flagsOf(type), type);
    // Numbers are read straight into the parcel's cell. Types that need more room go into `bytes`
    // and change the kind to data.
    OB_DATA_NODE& cell = out.cell;
    switch (type) {
    case type_void: trace_.line("Read NO_TYPE:"); return S_OK;
    case type_integer:
        if (!stream->readShort(&cell.integer)) return E_FAIL;
        trace_.line("Read INT: %svalue(%d)", "", cell.integer);
        return S_OK;
    case type_unsignedinteger:
        if (!stream->readUnsignedShort(&cell.unsignedInteger)) return E_FAIL;
        trace_.line("Read UINT: %svalue(%u)", "", cell.unsignedInteger);
        return S_OK;
    case type_long:
        if (!stream->readLong(&cell.longValue)) return E_FAIL;
        trace_.line("Read LONG: %svalue(%d)", "", cell.longValue);
        return S_OK;
    case type_unsignedlong:
        if (!stream->readUnsignedLong(&cell.value)) return E_FAIL;
        trace_.line("Read ULONG: %svalue(%u)", "", cell.value);
        return S_OK;
    case type_real:
        if (!stream->readFloat(&cell.real)) return E_FAIL;
        trace_.line("Read FLOAT: %s", "");
        return S_OK;
    case type_boolean: {
        uint8_t value = 0;
        if (!stream->readBoolean(&value)) return E_FAIL;
        // Any value but zero becomes 1, so the cell holds nothing else.
        cell.unsignedInteger = value != 0;
        trace_.line("Read BOOL: %svalue(%s)", "", value ? "TRUE" : "FALSE");
        return S_OK;
    }
    case type_character: {
        char value = 0;
        if (!stream->readChar(&value)) return E_FAIL;
        // Through uint8_t, so that a character above 127 doesn't become a negative number.
        cell.character = static_cast<uint8_t>(value);
        trace_.line("Read CHAR: %svalue(%d)", "", cell.character);
        return S_OK;
    }
    case type_double: {
        double value = 0;
        if (!stream->readDouble(&value)) return E_FAIL;
        setRecord(out, value);
        trace_.line("Read DOUBLE: %s", "");
        return S_OK;
    }
    case type_string: {
        ReceivedText text;
        if (!stream->readString(text.out())) return E_FAIL;
        out.kind = Parcel::data;
        // A null text becomes an empty one. Null itself is told by the flags that follow the
        // values.
        out.bytes = text.get() ? text.get() : "";
        trace_.line("Read STRING: value(%.30s)", out.bytes.c_str());
        // The terminating zero is part of the data, so "abc" has four bytes.
        out.bytes.push_back(0);
        return S_OK;
    }
    case type_blob: {
        Received<uint8_t> bytes;
        uint32_t count = 0;
        if (!stream->readOctets(bytes.out(), &count)) return E_FAIL;
        setBytes(out, bytes.get(), count);
        trace_.line("Read BLOB: %slength(%ld)", "", static_cast<long>(count));
        return S_OK;
    }
    case type_decimal: {
        Received<uint8_t> digits;
        uint32_t count = 0;
        SH_DEC value = {};
        constexpr uint32_t most_bytes = 20;
        // The length is checked before the conversion and the scale after it, since the scale is
        // known only then.
        if (!stream->readOctets(digits.out(), &count) || count > most_bytes) return E_FAIL;
        if (!shBCDToDec(digits.get(), count, &value) || value.scale < 0 || value.scale > most_places) return E_FAIL;
        setRecord(out, value);
        // Tested here so that the text isn't made when nobody traces.
        if (trace_) trace_.line("Read DECIMAL: value(%s)", ValueTrace::textOf(value).c_str());
        return S_OK;
    }
    default: {
        double day = 0, fraction = 0;
        // A date sends only the day, a time only the fraction, and a timestamp both, day first. A
        // part that isn't sent stays 0, which passes the check below. A fraction of 0.5 is noon.
        if (type != type_time && !stream->readDouble(&day)) return E_FAIL;
        if (type != type_date && !stream->readDouble(&fraction)) return E_FAIL;
        // Put as the negation of what is allowed, because every comparison with a NaN is false and
        // it is thus refused too.
        if (!(day >= earliest_day && day <= latest_day + 1) || !(fraction >= 0 && fraction < 1)) return E_FAIL;
        SH_TIME value = {};
        if (type == type_date)
            shMJDDateTodt(&value, day);
        else if (type == type_time)
            shMJDTimeTodt(&value, fraction);
        else
            shMJDTimestampTodt(&value, day, fraction);
        setRecord(out, value);
        if (trace_) trace_.line("Read DATETIME: value(%s)", ValueTrace::textOf(value).c_str());
        return S_OK;
    }
    }
}

HRESULT ValueReader::array(const Place& place, Parcel& out) {
    if (!isClass(place.type) && (place.type == type_void || place.type == type_any)) return E_FAIL;
    if (!isClass(place.type) && place.type >= simple_type_count) return not_sendable;
    describeItems(context_.session, place, out);
    uint32_t count = 0;
    // An array with declared bounds has no count in the stream, so both sides must know the same
    // bounds. Otherwise the count comes first.
    if (place.bounds.empty() ? !context_.stream->readUnsignedLong(&count) : !countOf(place.bounds, &count))
        return E_FAIL;
    trace_.line("NumItems(%u)", count);
    const ValueTrace::Nested nested(trace_);
    const Place item = {place.group, place.type};
    Parcel::Details& details = *out.details;
    for (uint32_t i = 0; i < count; ++i) {   // the list grows with what has come
        const uint64_t before = valuesRead_;
        HRESULT result = S_OK;
        // Plain numbers are kept as bare cells, which takes far less than a parcel for each.
        if (isPlainNumber(place.type)) {
            Parcel number;
            result = read(item, number);
            details.numbers.push_back(number.cell);
        } else {
            // The new parcel is filled in place. Nothing else is added to this list until read
            // returns, so the reference stays good.
            result = read(item, details.items.emplace_back());
        }
        if (result < 0) return result;
        // Items such as enumerations or structures without fields take nothing from the stream, so
        // its end would never stop the loop. They are counted over all arrays of this reader:
        // 100000 pass, and the next one fails.
        if (valuesRead_ == before && ++emptyItems_ > most_empty_items) return E_FAIL;
    }
    // Only one of the two lists has items, and arrange leaves the empty one alone.
    arrange(details.numbers, place.bounds);
    arrange(details.items, place.bounds);
    return S_OK;
}

HRESULT ValueReader::structure(const Place& place, Parcel& out) {
    const OB_RUNTIME_CLASS* type = runtimeClassOf(context_.session, place);
    if (!type || depth_ == deepest_nesting) return E_FAIL;
    out.kind = Parcel::copied_object;
    Parcel::Details& details = out.more();
    details.className = nameOf(context_.session, place);
    trace_.line("Read Structure: name(%s), numFields(%u)", type->name, type->imageCount);
    const ValueTrace::Nested nested(trace_);
    ++depth_;
    HRESULT result = S_OK;
    // Neither the number of fields nor their names are read, so both sides need the same
    // definition of the class. The loop ends by `result` and not by a return, so that depth_ is
    // always counted down again.
    for (uint32_t i = 0; result >= 0 && i < type->imageCount; ++i)
        result = read(Place::ofField(context_.session, *type, i), details.items.emplace_back());
    --depth_;
    return result;
}

HRESULT ValueReader::readVariable(const Place& place, bool isSent, Parcel& out) {
    out.kind = Parcel::reference;
    Parcel::Details& details = out.more();
    details.className = nameOf(context_.session, place);
    // A variable passed by reference is a parcel around exactly one other, its value.
    Parcel& value = details.items.emplace_back();
    // Nothing of it is in the stream then, so reading here would take the next argument's bytes.
    if (!isSent) {
        beginWith(context_.session, place, value);
        return S_OK;
    }
    trace_.line("Read Reference:");
    const ValueTrace::Nested nested(trace_);
    return read(place, value);
}

// ---- cells

void beginWith(obThis* session, const Place& place, Parcel& out) {
    if (place.isArray) {
        describeItems(session, place, out);
        uint32_t count = 0;
        // An array without bounds begins empty and gets its items later.
        if (place.bounds.empty() || !countOf(place.bounds, &count)) return;
        for (uint32_t i = 0; i < count; ++i) {
            Parcel item;
            beginWith(session, {place.group, place.type}, item);
            if (isPlainNumber(place.type))
                out.details->numbers.push_back(item.cell);
            else
                out.details->items.push_back(std::move(item));
        }
        return;
    }
    if (!isClass(place.type)) {
        const uint16_t type = place.type == type_objhandle ? uint16_t{type_unsignedlong} : place.type;
        out.cell.set(0, type == type_void ? short_flags : flagsOf(type), type);
        switch (type) {
        case type_double: return setRecord(out, 0.0);
        case type_decimal: return setRecord(out, SH_DEC{});
        // An empty text is its terminating zero alone, as simple would leave it.
        case type_string: out.kind = Parcel::data, out.bytes.assign(1, 0); return;
        case type_blob: return setBytes(out, nullptr, 0);
        case type_date:
        case type_time:
        case type_datetime: {
            // Day 15020 is 1 January 1900, with which dates and timestamps begin. Times begin at
            // midnight.
            constexpr double first_day = 15020;
            SH_TIME value = {};
            type == type_date   ? shMJDDateTodt(&value, first_day)
            : type == type_time ? shMJDTimeTodt(&value, 0)
                                : shMJDTimestampTodt(&value, first_day, 0);
            return setRecord(out, value);
        }
        default: return;
        }
    }
    out.more().className = nameOf(session, place);
    if (isEnumeration(session, place)) {
        out.kind = Parcel::enumeration;
        out.cell.set(0, short_flags | cell_enum, place.type);
    } else if (const OB_RUNTIME_CLASS* type =
                   objectKindOf(session, place) == ObjectKind::structure ? runtimeClassOf(session, place) : nullptr) {
        out.kind = Parcel::copied_object;
        for (uint32_t i = 0; i < type->imageCount; ++i)
            beginWith(session, Place::ofField(session, *type, i), out.details->items.emplace_back());
    } else {
        out.kind = Parcel::object;
        // Drops the class name set above too: an object parcel without details is a null
        // reference. A structure whose runtime class isn't found also ends here.
        out.details.reset();
    }
}

void setNull(Parcel& parcel) {
    // A structure is always there and can't be null itself, though its fields can be marked one by
    // one.
    if (parcel.kind == Parcel::copied_object) return;
    // The null is told by the cell, so the parcel must no longer be taken for one whose value is
    // in `bytes`.
    if (parcel.kind == Parcel::data) parcel.kind = Parcel::plain;
    // Also ends the items within an array, so pointers to them must not be used afterwards.
    // NullFlags::read marks inner ones first for this reason.
    if (parcel.kind == Parcel::object || parcel.kind == Parcel::array) parcel.details.reset();
    parcel.cell.value = 0;
    parcel.cell.setNull(true);
}

HRESULT makeCell(obThis* session, const Parcel& parcel, const Place& place, bool hold, OB_DATA_NODE* out,
                 uint16_t* group) {
    const HRESULT result = session_calls::unpack(session, parcel, hold, out, group);
    // A reference goes back as unpacked, without being fitted to the place.
    if (result < 0 || parcel.kind == Parcel::reference) return result;
    if (session_calls::conform(session, *out, *group, place)) return S_OK;
    // The value didn't fit its place. It is freed and the cell emptied, so a caller that cleans up
    // after the failure doesn't free it again.
    ot_free_out_node(session, out);
    *out = {};
    return E_FAIL;
}

}   // namespace corvane
