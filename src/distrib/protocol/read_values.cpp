#include "distrib/protocol/session_protocol.h"
#include "distrib/protocol/value_trace.h"
#include "distrib/protocol/values.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/groups/stored_values.h"
#include "objmgr/values/types.h"

using session_calls::Parcel;
using session_protocol::readText;
using stored_values::isSound;

namespace {

constexpr int deepest_nesting = 100;
constexpr uint8_t code_bits = 0x7F;

class Reader {
public:
    Reader(const ValueContext& context, DataIter& reader) : context_(context), trace_(context.trace), reader_(reader) {}

    HRESULT value(Parcel& out, bool mayBeReference);

private:
    template <class... Values>
    HRESULT fail(HRESULT code, Values... values) {
        if (context_.connection) context_.connection->SetError(code, values..., 0);
        return code;
    }
    uint32_t left() const { return reader_.GetSize() - std::min(reader_.GetSize(), reader_.GetCurrentPosition()); }

    HRESULT coded(uint8_t tag, Parcel& out);
    HRESULT simple(uint8_t tag, Parcel& out);
    HRESULT number(uint16_t type, bool isNull, uint16_t flags, OB_DATA_NODE& out);
    HRESULT text(Parcel& out);
    HRESULT blob(Parcel& out);
    template <class Record, class Get>
    HRESULT record(Parcel& out, Get get);
    HRESULT enumeration(bool isNull, Parcel& out);
    HRESULT array(Parcel& out);
    HRESULT bounds(Parcel::Details& details, uint32_t* product);
    HRESULT items(uint8_t kind, uint32_t count, Parcel& out);
    HRESULT fields(Parcel& out);
    HRESULT object(Parcel& out);
    HRESULT reference(Parcel& out);

    const ValueContext& context_;
    ValueTrace trace_;
    DataIter& reader_;
    int depth_ = 0;
};

uint16_t flagsOf(uint16_t type, bool isNull) {
    return static_cast<uint16_t>(cell_produced | styleFlags(types::table[type].style) | (isNull ? cell_null : 0));
}

template <class Record, class Get>
HRESULT Reader::record(Parcel& out, Get get) {
    Record value = {};
    const HRESULT result = get(value);
    out.kind = Parcel::data;
    out.bytes.assign(reinterpret_cast<const char*>(&value), sizeof value);
    return result;
}

HRESULT Reader::text(Parcel& out) {
    bool isNull = false;
    const HRESULT result = readText(&reader_, &out.bytes, &isNull);
    if (result < 0) return result;
    if (isNull) {
        out.cell.setNull(true);
        trace_.line("Read STRING: NULL");
        return S_OK;
    }
    out.kind = Parcel::data;
    trace_.line("Read STRING: value(%.30s)", out.bytes.c_str());
    out.bytes.push_back(0);
    return S_OK;
}

// With one byte after the last, as blobs have it in memory.
HRESULT Reader::blob(Parcel& out) {
    uint32_t length = 0;
    if (const HRESULT result = reader_.GetULong(&length); result < 0) return result;
    if (length > left()) return blob_too_short;
    out.kind = Parcel::data;
    out.bytes.reserve(sizeof length + length + 1);
    out.bytes.assign(reinterpret_cast<const char*>(&length), sizeof length);
    out.bytes.append(reinterpret_cast<const char*>(reader_.GetBlockPointer()), length);
    out.bytes.push_back(0);
    trace_.line("Read BLOB: %slength(%ld)", "", static_cast<long>(length));
    if (!length) return S_OK;
    uint8_t last;   // a reader can't be moved to its end, but reads up to it
    if (length > 1)
        if (const HRESULT result = reader_.Advance(length - 1); result < 0) return result;
    return reader_.GetByte(&last);
}

// Those whose value lies in the cell.
HRESULT Reader::number(uint16_t type, bool isNull, uint16_t flags, OB_DATA_NODE& out) {
    const char* null = isNull ? "NULL " : "";
    uint32_t word = 0;
    uint16_t half = 0;
    uint8_t byte = 0;
    int32_t truth = 0;
    HRESULT result = S_OK;
    if (!isNull) switch (type) {
        case type_integer:
        case type_unsignedinteger:
            result = reader_.GetUShort(&half);
            word = half;
            break;
        case type_boolean:
            result = reader_.GetBool(&truth);
            word = truth != 0;
            break;
        case type_character:
            result = reader_.GetByte(&byte);
            word = byte;
            break;
        default: result = reader_.GetULong(&word); break;
        }
    if (result < 0) return result;
    out.set(word, flags | (isNull ? cell_null : 0), type);
    if (!trace_) return S_OK;
    switch (type) {
    case type_integer: trace_.line("Read INT: %svalue(%d)", null, out.integer); break;
    case type_unsignedinteger: trace_.line("Read UINT: %svalue(%u)", null, out.unsignedInteger); break;
    case type_long: trace_.line("Read LONG: %svalue(%d)", null, out.longValue); break;
    case type_unsignedlong: trace_.line("Read ULONG: %svalue(%u)", null, out.value); break;
    case type_real: trace_.line("Read FLOAT: %s", null); break;
    case type_boolean: trace_.line("Read BOOL: %svalue(%s)", null, word ? "TRUE" : "FALSE"); break;
    case type_character: trace_.line("Read CHAR: %svalue(%d)", null, static_cast<int>(word)); break;
    default: break;
    }
    return S_OK;
}

HRESULT Reader::simple(uint8_t tag, Parcel& out) {
    uint16_t type = tag & code_bits;
    const bool isNull = tag & value_tags::null_flag;
    if (type >= simple_type_count || type == type_cursor || type == type_dbproc || type == type_basictype)
        return fail(smi_internal);
    if (type == type_objhandle) type = type_unsignedlong;
    out.kind = Parcel::plain;
    if (isPlainNumber(type)) return number(type, isNull, flagsOf(type, false), out.cell);
    if (type == type_any || type == type_void) {
        trace_.line(type == type_any ? "Read ANY: EMPTY" : "Read NO_TYPE:");
        out.cell = {{0}, short_flags, type};
        if (isNull) out.cell.setNull(true);
        return S_OK;
    }
    out.cell.set(0, flagsOf(type, isNull), type);
    if (isNull) {
        const char* format = type == type_double    ? "Read DOUBLE: %s"
                             : type == type_decimal ? "Read DECIMAL: %s"
                             : type == type_string  ? "Read STRING: %s"
                             : type == type_blob    ? "Read BLOB: %slength(0)"
                                                    : "Read DATETIME: %s";
        trace_.line(format, type == type_blob ? "NULL " : "NULL");
        return S_OK;
    }
    switch (type) {
    case type_string: return text(out);
    case type_blob: return blob(out);
    case type_double:
        trace_.line("Read DOUBLE: %s", "");
        return record<double>(out, [&](double& value) { return reader_.GetDouble(&value); });
    case type_decimal:
        out.cell.flags |= cell_qualifier;   // with all its places
        return record<SH_DEC>(out, [&](SH_DEC& value) {
            const HRESULT result = reader_.GetDecimal(&value);
            if (result < 0 || !isSound(value)) return result < 0 ? result : smi_bad_message;
            if (trace_) trace_.line("Read DECIMAL: value(%s)", ValueTrace::textOf(value).c_str());
            return result;
        });
    default:
        return record<SH_TIME>(out, [&](SH_TIME& value) {
            const HRESULT result = reader_.GetDateTime(&value);
            if (result < 0 || !isSound(value)) return result < 0 ? result : smi_bad_message;
            if (trace_) trace_.line("Read DATETIME: value(%s)", ValueTrace::textOf(value).c_str());
            return result;
        });
    }
}

HRESULT Reader::enumeration(bool isNull, Parcel& out) {
    out.kind = Parcel::enumeration;
    out.cell.set(0, short_flags | cell_enum | (isNull ? cell_null : 0), no_class);
    if (isNull) {
        trace_.line("Read Enum: NULL");
        return S_OK;
    }
    uint16_t item = 0;
    HRESULT result = readText(&reader_, &out.more().className);
    if (result >= 0) result = reader_.GetUShort(&item);
    out.cell.value = item;
    trace_.line("Read Enum: name(%s), value(%d)", out.details->className.c_str(), out.cell.integer);
    return result;
}

HRESULT Reader::bounds(Parcel::Details& details, uint32_t* product) {
    constexpr uint32_t size_of_pair = 8;
    uint16_t dimensions = 0;
    HRESULT result = reader_.GetUShort(&dimensions);
    if (result < 0) return result;
    if (!dimensions) return smi_bad_message;
    if (dimensions > left() / size_of_pair) return blob_too_short;
    uint64_t count = 1;
    for (uint16_t i = 0; i < dimensions; ++i) {
        OB_ARRAY_DIM& pair = details.bounds.emplace_back();
        result = reader_.GetLong(&pair.lower);
        if (result >= 0) result = reader_.GetLong(&pair.upper);
        if (result < 0) return result;
        const int64_t size = int64_t{pair.upper} - pair.lower + 1;
        if (size <= 0) return smi_bad_message;
        count *= static_cast<uint64_t>(size);
        if (count > reader_.GetSize()) return smi_bad_message;   // each item takes a byte at least
        trace_.line("Dimension[%d]: low(%d), high(%d)", i, pair.lower, pair.upper);
    }
    *product = static_cast<uint32_t>(count);
    return S_OK;
}

HRESULT Reader::array(Parcel& out) {
    out.kind = Parcel::array;
    Parcel::Details& details = out.more();
    uint8_t tag = 0;
    HRESULT result = reader_.GetByte(&tag);
    if (result < 0) return result;
    const bool isBounded = tag & value_tags::null_flag;
    const uint8_t kind = tag & code_bits;
    uint16_t type = kind == type_objhandle ? uint16_t{type_unsignedlong} : kind;
    const char* shape = isBounded ? "Bounded" : "Unbounded";
    switch (kind) {
    case value_tags::structure: details.itemKind = Parcel::copied_object; break;
    case value_tags::enumeration: details.itemKind = Parcel::enumeration; break;
    case value_tags::object: details.itemKind = Parcel::object; break;
    default:
        if (kind >= simple_type_count || kind == type_cursor || kind == type_dbproc || kind == type_basictype ||
            kind == type_void)
            return fail(smi_internal);
    }
    if (kind >= simple_type_count) {
        type = first_class_handle;   // the names say which
        result = readText(&reader_, &details.className);
        if (result >= 0) result = readText(&reader_, &details.asClassName);
        if (result < 0) return result;
        trace_.line("Read Array: type(%s), asType(%s)%s", details.className.c_str(), details.asClassName.c_str(),
                    shape);
    } else {
        trace_.line("Read Array: type(%d), %s", kind, shape);
    }
    uint16_t flags = 0;
    uint32_t count = 0, product = 0;
    result = reader_.GetUShort(&flags);
    if (result >= 0 && isBounded) result = bounds(details, &product);
    if (result >= 0) result = reader_.GetULong(&count);
    if (result < 0) return result;
    if (isBounded && count != product) return smi_bad_message;
    if (count > left()) return blob_too_short;
    trace_.line("NumItems(%u)", count);
    out.cell.type = type;
    // The flags follow from the type, but for the places of decimals, which nobody else knows.
    const uint16_t taken = type == type_decimal ? cell_produced | cell_qualifier : cell_produced;
    out.cell.flags =
        isClass(type) ? uint16_t{0} : static_cast<uint16_t>(styleFlags(types::table[type].style) | (flags & taken));
    const ValueTrace::Nested nested(trace_);
    return items(kind, count, out);
}

HRESULT Reader::items(uint8_t kind, uint32_t count, Parcel& out) {
    Parcel::Details& details = *out.details;
    const uint16_t type = out.cell.type;
    if (isPlainNumber(type)) {
        const uint16_t flags = styleFlags(types::table[type].style);
        details.numbers.resize(count);
        for (OB_DATA_NODE& item : details.numbers) {
            uint8_t tag = 0;
            HRESULT result = reader_.GetByte(&tag);
            if (result >= 0 && (tag & code_bits) != kind) return smi_bad_message;
            if (result >= 0) result = number(type, tag & value_tags::null_flag, flags, item);
            if (result < 0) return result;
        }
        return S_OK;
    }
    for (uint32_t i = 0; i < count; ++i) {   // the list grows with what has come
        Parcel& item = details.items.emplace_back();
        HRESULT result;
        const uint8_t first = left() ? *reader_.GetBlockPointer() : 0;
        if (kind == value_tags::structure && (first & code_bits) != value_tags::no_object) {
            item.more().className = details.className;
            result = ++depth_ > deepest_nesting ? smi_bad_message : fields(item);
            --depth_;
        } else {
            result = value(item, false);
        }
        if (result < 0) return result;
        const bool isKind = kind == type_any              ? true
                            : kind < simple_type_count    ? item.cell.type == type && item.kind <= Parcel::data
                            : item.kind == Parcel::object ? kind != value_tags::enumeration
                                                          : item.kind == details.itemKind;
        if (!isKind) return smi_bad_message;
        if (i && item.isSameCellAs((&item)[-1])) {   // a null takes one byte of the message
            ++(&item)[-1].count;
            details.items.pop_back();
        }
    }
    return S_OK;
}

HRESULT Reader::fields(Parcel& out) {
    out.kind = Parcel::copied_object;
    uint32_t count = 0;
    if (const HRESULT result = reader_.GetULong(&count); result < 0) return result;
    if (count > left()) return blob_too_short;
    Parcel::Details& details = *out.details;
    trace_.line("Read Structure: name(%s), numFields(%u)", details.className.c_str(), count);
    const ValueTrace::Nested nested(trace_);
    for (uint32_t i = 0; i < count; ++i)
        if (const HRESULT result = value(details.items.emplace_back(), false); result < 0) return result;
    return S_OK;
}

HRESULT Reader::object(Parcel& out) {
    out.kind = Parcel::object;
    out.cell.set(0, pointer_flags, first_class_handle);
    Parcel::Details& details = out.more();
    details.link = context_.link;
    uint8_t comesHome = 0;
    uint32_t session = 0;
    HRESULT result = reader_.GetByte(&comesHome);
    if (result >= 0) result = reader_.GetULong(&session);
    if (result >= 0) result = reader_.GetULong(&details.remoteId);
    if (result >= 0) result = readText(&reader_, &details.className);
    if (result >= 0) result = readText(&reader_, &details.asClassName);
    if (result >= 0)
        trace_.line("Read Object Reference: class(%s), asClass(%s), id(%u), session(%u)", details.className.c_str(),
                    details.asClassName.c_str(), details.remoteId, session);
    if (result < 0 || comesHome != 1 || !context_.own || !context_.connection) return result;
    // Only what the other side was given here.
    platform::Counted<ob_instance_handle> home;
    if (context_.own->findInstanceHandle(session, home.out()) < 0 || !context_.connection->HoldsObject(home.get()))
        return result;
    details.owner = platform::Counted(context_.own).detach();
    details.handle = home.detach();
    return result;
}

HRESULT Reader::reference(Parcel& out) {
    out.kind = Parcel::reference;
    Parcel::Details& details = out.more();
    uint16_t flags = 0;
    trace_.line("Read Reference:");
    const ValueTrace::Nested nested(trace_);
    HRESULT result = readText(&reader_, &details.asClassName);
    if (result >= 0) result = reader_.GetUShort(&flags);
    if (result < 0) return result;
    trace_.line("asClassName(%s):", details.asClassName.c_str());
    Parcel& target = details.items.emplace_back();
    result = value(target, false);
    if (target.cell.type == type_decimal && target.kind != Parcel::array)   // to which what is stored is rounded
        target.cell.flags = static_cast<uint16_t>((target.cell.flags & ~cell_qualifier) | (flags & cell_qualifier));
    return result;
}

HRESULT Reader::coded(uint8_t tag, Parcel& out) {
    const bool isNull = tag & value_tags::null_flag;
    switch (tag & code_bits) {
    case value_tags::array: return isNull ? smi_bad_message : array(out);
    case value_tags::enumeration: return enumeration(isNull, out);
    case value_tags::invalid: return fail(smi_internal);
    case value_tags::structure: {
        if (isNull) return smi_bad_message;
        const HRESULT result = readText(&reader_, &out.more().className);
        return result < 0 ? result : fields(out);
    }
    case value_tags::no_object:
        out.kind = Parcel::object;
        out.cell.set(0, pointer_flags | (isNull ? cell_null : 0), first_class_handle);
        trace_.line("Read Object Reference: %s", isNull ? "NULL" : "UNDEFINED");
        return S_OK;
    case value_tags::object: return isNull ? smi_bad_message : object(out);
    default: return simple(tag, out);
    }
}

HRESULT Reader::value(Parcel& out, bool mayBeReference) {
    uint8_t tag = 0;
    if (const HRESULT result = reader_.GetByte(&tag); result < 0) return result;
    if (depth_ >= deepest_nesting) return smi_bad_message;
    ++depth_;
    const HRESULT result = tag != value_tags::reference ? coded(tag, out)
                           : mayBeReference             ? reference(out)
                                                        : HRESULT{smi_bad_message};
    --depth_;
    return result;
}

}   // namespace

HRESULT readValue(const ValueContext& context, DataIter* reader, bool isArgument, Parcel* out) {
    return withinMemory([&] { return Reader(context, *reader).value(*out, isArgument); });
}
