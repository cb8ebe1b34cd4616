#include "distrib/protocol/items.h"
#include "distrib/protocol/value_trace.h"
#include "distrib/protocol/values.h"

using session_calls::Parcel;

namespace {

template <class Record>
Record recordOf(const Parcel& value) {
    Record record = {};
    std::memcpy(&record, value.bytes.data(), std::min(sizeof record, value.bytes.size()));
    return record;
}

class Writer {
public:
    Writer(const ValueContext& context, SMIMSG* message) : context_(context), trace_(context.trace), items_(message) {}

    HRESULT value(const Parcel& value) {
        switch (value.kind) {
        case Parcel::plain:
        case Parcel::data: return simple(value);
        case Parcel::enumeration: return enumeration(value);
        case Parcel::array: return array(value);
        case Parcel::copied_object: return structure(value, false);
        case Parcel::object: return object(value);
        case Parcel::reference: return reference(value);
        }
        return smi_internal;
    }

private:
    template <class... Values>
    HRESULT fail(HRESULT code, Values... values) {
        if (context_.connection) context_.connection->SetError(code, values..., 0);
        return code;
    }

    HRESULT simple(const Parcel& value);
    HRESULT enumeration(const Parcel& value);
    HRESULT array(const Parcel& value);
    HRESULT structure(const Parcel& value, bool isItem);
    HRESULT object(const Parcel& value);
    HRESULT reference(const Parcel& value);
    void number(const OB_DATA_NODE& cell);

    const ValueContext& context_;
    ValueTrace trace_;
    ItemWriter items_;
};

void Writer::number(const OB_DATA_NODE& cell) {
    const uint16_t word = cell.unsignedInteger;
    switch (cell.type) {
    case type_integer:
        items_.word(word);
        trace_.line("Write INT: value(%d)", cell.integer);
        break;
    case type_unsignedinteger:
        items_.word(word);
        trace_.line("Write UINT: value(%u)", word);
        break;
    case type_long:
        items_.number(cell.value);
        trace_.line("Write LONG: value(%d)", cell.longValue);
        break;
    case type_unsignedlong:
    case type_objhandle:
        items_.number(cell.value);
        trace_.line("Write ULONG: value(%u)", cell.value);
        break;
    case type_real:
        items_.number(cell.value);
        trace_.line("Write FLOAT:");
        break;
    case type_boolean:
        items_.boolean(word);
        trace_.line("Write BOOL: value(%s)", word ? "TRUE" : "FALSE");
        break;
    case type_character:
        items_.byte(cell.character);
        trace_.line("Write CHAR: value(%c), ordinal(%d)", cell.character < ' ' ? ' ' : cell.character, cell.character);
        break;
    default: break;
    }
}

HRESULT Writer::simple(const Parcel& value) {
    const uint16_t type = value.cell.type;
    const bool isNull = value.cell.isNull();
    items_.byte(static_cast<uint8_t>((type & 0x7F) | (isNull ? value_tags::null_flag : 0)));
    if (type >= simple_type_count || type == type_cursor || type == type_dbproc || type == type_basictype)
        return fail(smi_internal);
    if (isNull) {
        trace_.line("Write Simple: type(%d) NULL", type);
        return items_.result();
    }
    switch (type) {
    case type_void: trace_.line("Write NO TYPE:"); break;
    case type_any: trace_.line("Write ANY: (EMPTY)"); break;
    case type_double:
        items_.wide(recordOf<double>(value));
        trace_.line("Write DOUBLE:");
        break;
    case type_decimal:
        items_.decimal(recordOf<SH_DEC>(value));
        if (trace_) trace_.line("Write DECIMAL: value(%s)", ValueTrace::textOf(recordOf<SH_DEC>(value)).c_str());
        break;
    case type_string:
        items_.text(value.bytes);
        trace_.line("Write STRING: value(%.30s)", value.bytes.c_str());
        break;
    case type_blob: {
        const uint32_t length = recordOf<uint32_t>(value);
        if (value.bytes.size() < sizeof length + length) return fail(smi_internal);
        items_.number(length).bytes(value.bytes.data() + sizeof length, length);
        trace_.line("Write BLOB: length(%ld)", static_cast<long>(length));
        break;
    }
    case type_date:
    case type_time:
    case type_datetime:
        items_.time(recordOf<SH_TIME>(value));
        if (trace_) trace_.line("Write DATETIME: value(%s)", ValueTrace::textOf(recordOf<SH_TIME>(value)).c_str());
        break;
    default: number(value.cell); break;
    }
    return items_.result();
}

HRESULT Writer::enumeration(const Parcel& value) {
    if (value.cell.isNull()) {
        items_.byte(value_tags::enumeration | value_tags::null_flag);
        trace_.line("Write Enum: NULL");
        return items_.result();
    }
    items_.byte(value_tags::enumeration);
    const std::string& name = value.details->className;
    if (name.empty()) return fail(smi_unknown_enumeration, "");
    items_.text(name).word(value.cell.unsignedInteger);
    trace_.line("Write Enum: name(%s), value(%d)", name.c_str(), value.cell.integer);
    return items_.result();
}

HRESULT Writer::array(const Parcel& value) {
    const Parcel::Details& details = *value.details;
    const uint16_t type = value.cell.type;
    const bool isBounded = !details.bounds.empty();
    const uint32_t count = details.itemCount();
    uint8_t kind = static_cast<uint8_t>(type);
    if (isClass(type))
        kind = details.itemKind == Parcel::enumeration     ? value_tags::enumeration
               : details.itemKind == Parcel::copied_object ? value_tags::structure
                                                           : value_tags::object;
    items_.byte(value_tags::array).byte(kind | (isBounded ? value_tags::null_flag : 0));
    const char* shape = isBounded ? "Bounded" : "Unbounded";
    if (isClass(type)) {
        items_.text(details.className).text(details.asClassName);
        trace_.line("Write Array: type(%s), asType(%s), %s, numItems(%u)", details.className.c_str(),
                    details.asClassName.c_str(), shape, count);
    } else {
        trace_.line("Write Array: type(%d), %s, numItems(%u)", type, shape, count);
    }
    items_.word(value.cell.flags);
    if (isBounded) items_.word(static_cast<uint16_t>(details.bounds.size()));
    for (const OB_ARRAY_DIM& bounds : details.bounds) {
        items_.number(static_cast<uint32_t>(bounds.lower)).number(static_cast<uint32_t>(bounds.upper));
        trace_.line("Dimension[%d]: low(%d), high(%d)", static_cast<int>(&bounds - details.bounds.data()), bounds.lower,
                    bounds.upper);
    }
    items_.number(count);
    const ValueTrace::Nested nested(trace_);
    for (const OB_DATA_NODE& item : details.numbers) {
        items_.byte(static_cast<uint8_t>(type | (item.isNull() ? value_tags::null_flag : 0)));
        OB_DATA_NODE typed = item;
        typed.type = type;
        if (!item.isNull()) number(typed);
    }
    for (const Parcel& item : details.items)
        for (uint32_t i = 0; i < item.count; ++i) {
            const HRESULT result = item.kind == Parcel::copied_object && kind == value_tags::structure
                                       ? structure(item, true)
                                       : this->value(item);
            if (result < 0) return result;   // what follows could not be read
        }
    return items_.result();
}

HRESULT Writer::structure(const Parcel& value, bool isItem) {
    const Parcel::Details& details = *value.details;
    const auto count = static_cast<uint32_t>(details.items.size());
    if (!isItem) items_.byte(value_tags::structure).text(details.className);
    items_.number(count);
    trace_.line("Write Structure: name(%s), numFields(%u)", details.className.c_str(), count);
    const ValueTrace::Nested nested(trace_);
    for (const Parcel& field : details.items)
        if (const HRESULT result = this->value(field); result < 0) return result;
    return items_.result();
}

HRESULT Writer::object(const Parcel& value) {
    if (!value.details) {
        const bool isNull = value.cell.isNull();
        items_.byte(value_tags::no_object | (isNull ? value_tags::null_flag : 0));
        trace_.line(isNull ? "Write Object Reference: NULL" : "Write Object Reference: UNDEFINED");
        return items_.result();
    }
    const Parcel::Details& details = *value.details;
    if (!details.handle) return fail(smi_internal);
    ob_obinst* instance = details.handle->getInstance();
    auto* proxy = instance && instance->isRemote() ? static_cast<ob_remote_instance*>(instance) : nullptr;
    const bool goesHome = proxy && context_.link && proxy->getLink() == context_.link;
    items_.byte(value_tags::object).byte(goesHome);
    items_.number(goesHome ? static_cast<uint32_t>(proxy->getRemoteId()) : context_.session);
    // The connection keeps it for the other side, until that lets go of it or the connection ends.
    if (context_.connection)
        if (const HRESULT held = context_.connection->AddObject(details.handle); held < 0) return held;
    const uint32_t id = details.handle->getId();
    items_.number(id).text(details.className).text(details.asClassName);
    trace_.line("Write Object Reference: class(%s), asClass(%s), id(%u), session(%u)", details.className.c_str(),
                details.asClassName.c_str(), id, context_.session);
    return items_.result();
}

HRESULT Writer::reference(const Parcel& value) {
    const Parcel::Details& details = *value.details;
    items_.byte(value_tags::reference).text(details.asClassName).word(value.cell.flags);
    trace_.line("Write Reference:");
    const ValueTrace::Nested nested(trace_);
    trace_.line("asClassName(%s):", details.asClassName.c_str());
    return details.items.empty() ? fail(smi_internal) : this->value(details.items[0]);
}

}   // namespace

HRESULT writeValue(const ValueContext& context, SMIMSG* message, const Parcel& value) {
    return withinMemory([&] { return Writer(context, message).value(value); });
}

const char* nextArgumentClassName(const char** signature, std::string* className) {
    const char* at = *signature;
    if (*at == 'R' || *at == 'X') ++at;
    const char* found = nullptr;
    if (*at == 'C') {
        const char* end = std::strchr(at, '.');
        className->assign(at + 1, end ? static_cast<size_t>(end - at - 1) : std::strlen(at + 1));
        found = className->c_str();
        at = end ? end : at + std::strlen(at) - 1;
    }
    if (*at) ++at;
    // The bounds of an array.
    if (*at == '[') {
        while (*at && *at != ']') ++at;
        if (*at) ++at;
    }
    *signature = at;
    return found;
}
