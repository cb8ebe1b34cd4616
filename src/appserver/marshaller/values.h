// Values of scripts on the stream of a call, and back.
//
// Nothing on the stream says what comes next, so both ends go by what the routine, field or class declares (a `Place`):
//
//     numbers, texts, blobs   as the stream has them; a decimal as packed digits, dates and times as Modified Julian Days
//     an array                its number of items, unless that is declared, and the items
//     a structure             its fields
//     an enumeration          nothing
//     any other object        a reference, result sets, or a union (object_values.h)
//
// A value of another type is converted before it is written. A null travels as some value: operations that care send flags after
// the values (null_flags.h).

#pragma once

#include "appserver/client_library/stream.h"
#include "distrib/protocol/value_trace.h"
#include "objmgr/session/session.h"
#include "sessions/parcels.h"

namespace corvane {

using session_calls::Parcel;
using session_calls::Place;

inline constexpr HRESULT not_sendable = static_cast<HRESULT>(0x80042001);   // a type that no stream carries

struct ValueContext {
    obThis* session;
    CorvStream* stream;
    ob_session_link* link;   // through which references that were read are used; null: none may come
    SMI_TRACE_OPTIONS* trace;
};

Place placeOfArgument(OB_GROUP* group, const OB_PROTO_ARG& argument);

enum class ObjectKind { reference, structure, result_set, result_sets, variant };
ObjectKind objectKindOf(obThis* session, const Place& place);
bool isEnumeration(obThis* session, const Place& place);
std::string nameOf(obThis* session, const Place& place);   // of a class or an enumeration; empty for others
// False when nothing of a value, or of a field in it, would be on the stream: the other end would take an enumeration's first item.
bool canTravel(obThis* session, const Place& place);

class ValueWriter {
public:
    explicit ValueWriter(const ValueContext& context) : context_(context), trace_(context.trace) {}

    // `group` is that in which the cell's own type counts.
    HRESULT write(const OB_DATA_NODE& cell, uint16_t group, const Place& place);
    HRESULT writeFields(ob_obinst* instance, uint32_t first);
    std::vector<uint8_t> nulls;   // of items and fields, in the order in which they were written

private:
    HRESULT writeConverted(const OB_DATA_NODE& cell, uint16_t group, const Place& place);
    HRESULT simple(const OB_DATA_NODE& cell, uint16_t type);
    HRESULT array(const OB_DATA_NODE& cell, const Place& place);
    HRESULT structure(const OB_DATA_NODE& cell, const Place& place);

    const ValueContext& context_;
    ValueTrace trace_;
    int depth_ = 0;
};

class ValueReader {
public:
    explicit ValueReader(const ValueContext& context) : context_(context), trace_(context.trace) {}

    HRESULT read(const Place& place, Parcel& out);
    // A variable of the called end, for an argument by reference. What isn't sent begins with the value of its type.
    HRESULT readVariable(const Place& place, bool isSent, Parcel& out);

private:
    HRESULT simple(uint16_t type, Parcel& out);
    HRESULT array(const Place& place, Parcel& out);
    HRESULT structure(const Place& place, Parcel& out);
    HRESULT failed() { return E_FAIL; }

    const ValueContext& context_;
    ValueTrace trace_;
    int depth_ = 0;
    uint64_t valuesRead_ = 0;   // that have taken bytes
    uint32_t emptyItems_ = 0;   // items without any
};

// Makes a cell of this session; with `hold`, it is registered with its object. It fits the place.
HRESULT makeCell(obThis* session, const Parcel& parcel, const Place& place, bool hold, OB_DATA_NODE* out,
                 uint16_t* group);

// What a value of that type is in a new variable.
void beginWith(obThis* session, const Place& place, Parcel& out);

// Items of a bounded array travel with the last dimension varying fastest, and lie here with the first one. Where the next one lies:
inline size_t placeOfItem(const std::vector<OB_ARRAY_DIM>& bounds, size_t sent) {
    if (bounds.size() < 2) return sent;
    const auto sizeOf = [](const OB_ARRAY_DIM& one) { return static_cast<size_t>(int64_t{one.upper} - one.lower + 1); };
    size_t step = 1, place = 0;
    for (const OB_ARRAY_DIM& one : bounds) step *= sizeOf(one);
    for (size_t i = bounds.size(); i-- > 0;) {
        const size_t size = sizeOf(bounds[i]);
        step /= size;
        place += sent % size * step;
        sent /= size;
    }
    return place;
}

// Calls `work` with the cell or the parcel of each item and field, in the order in which the writer notes nulls.
template <class Work>
void forEachNested(Parcel& parcel, const Work& work) {
    if (!parcel.details) return;
    const bool isArray = parcel.kind == Parcel::array;
    const std::vector<OB_ARRAY_DIM>& bounds = parcel.details->bounds;
    std::vector<OB_DATA_NODE>& numbers = parcel.details->numbers;
    for (size_t i = 0; i < numbers.size(); ++i) work(&numbers[placeOfItem(bounds, i)], nullptr);
    if (!isArray && parcel.kind != Parcel::copied_object && parcel.kind != Parcel::reference) return;
    std::vector<Parcel>& items = parcel.details->items;
    for (size_t i = 0; i < items.size(); ++i) {
        Parcel& item = items[placeOfItem(bounds, i)];
        forEachNested(item, work);
        if (parcel.kind != Parcel::reference && !(isArray && item.kind == Parcel::copied_object)) work(nullptr, &item);
    }
}
void setNull(Parcel& parcel);   // structures have no null

}   // namespace corvane
