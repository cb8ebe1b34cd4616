// What the run time reads and sets by itself: items and rows, by numbers alone.
//
// `handle` is the number of a window or of an object (handles.h). A failure is negative.

#include "conversion.h"
#include "handles.h"
#include "platform/hand_out.h"
#include "platform/within_memory.h"

using namespace presentation;

namespace {

constexpr int16_t failed = -1, null_item = -6;

Value itemOf(const Held& presentation, int32_t row, int32_t column) {
    const Rows& rows = *presentation->rows;
    return rows.item(rows.placeOf(static_cast<uint32_t>(row)), static_cast<uint32_t>(column));
}

template <class Work>
auto with(uint32_t handle, Work work) -> decltype(work(Held())) {
    using Result = decltype(work(Held()));
    return withinMemory<Result>(failed, [&]() -> Result {
        const Held found = handles::find(handle);
        return found ? work(found) : Result{failed};
    });
}

}   // namespace

KZ_API int16_t rsGetColumnType(uint32_t handle, int32_t column) {   // 0 for none
    const Held found = handles::find(handle);
    if (!found || column < 1 || static_cast<uint32_t>(column) > found->rows->columnCount()) return 0;
    switch (found->rows->columns()[static_cast<uint32_t>(column) - 1].type) {
    case Type::text: return 1;
    case Type::real: return 2;
    case Type::datetime: return 3;
    case Type::date: return 4;
    case Type::time: return 5;
    case Type::decimal: return 10;
    case Type::blob: return 0;   // no type that these functions read
    case Type::whole:
    case Type::truth: break;
    }
    return 11;
}

KZ_API int16_t rsGetItemString(uint32_t handle, int32_t row, int32_t column, char* out, int32_t size, int32_t,
                               int32_t) {
    if (!out || size <= 0) return failed;
    *out = '\0';
    return with(handle, [&](const Held& found) -> int16_t {
        const Value value = itemOf(found, row, column);
        if (value.isNull) return null_item;
        platform::handOutCut(plainText(value), out, static_cast<uint32_t>(size));
        return 0;
    });
}

KZ_API int16_t rsGetItemDouble(uint32_t handle, int32_t row, int32_t column, double* out, int32_t, int32_t) {
    return with(handle, [&](const Held& found) -> int16_t {
        std::string memory;
        const std::optional<Value> value = converted(itemOf(found, row, column), Type::real, memory);
        if (!out || !value) return failed;
        if (value->isNull) return null_item;
        *out = value->real;
        return 0;
    });
}

KZ_API int16_t rsGetItemDateTime(uint32_t handle, int32_t row, int32_t column, SH_TIME* out, int32_t, int32_t) {
    return with(handle, [&](const Held& found) -> int16_t {
        const Value value = itemOf(found, row, column);
        if (!out || !isTime(value.type)) return failed;
        if (value.isNull) return null_item;
        *out = value.time;
        return 0;
    });
}

KZ_API int32_t rsGetItemLength(uint32_t handle, int32_t row, int32_t column, int32_t, int32_t) {
    return with(handle,
                [&](const Held& found) { return static_cast<int32_t>(plainText(itemOf(found, row, column)).size()); });
}

namespace {

int32_t set(uint32_t handle, int32_t row, int32_t column, const Value& value) {
    return with(handle, [&](const Held& found) -> int32_t {
        const Place place = found->rows->placeOf(static_cast<uint32_t>(row));
        const auto number = static_cast<uint32_t>(column);
        if (number - 1 >= found->rows->columnCount()) return failed;
        std::string memory;
        const std::optional<Value> fitting = converted(value, found->rows->columns()[number - 1].type, memory);
        return fitting && found->rows->set(place, number, *fitting) ? 1 : failed;
    });
}

}   // namespace

KZ_API int32_t rsSetItemString(uint32_t handle, int32_t row, int32_t column, const char* text) {
    return set(handle, row, column, text ? Value::of(std::string_view(text)) : Value::null(Type::text));
}
KZ_API int32_t rsSetItemDouble(uint32_t handle, int32_t row, int32_t column, const double* value) {
    return set(handle, row, column, value ? Value::of(*value) : Value::null(Type::real));
}

KZ_API int32_t rsSetItemStatus(uint32_t handle, int32_t row, int32_t column, int32_t buffer,
                               int32_t state) {   // column 0: the row
    return with(handle, [&](const Held& found) -> int32_t {
        const Place place = found->rows->placeOf(static_cast<uint32_t>(row), bufferOf(buffer));
        if (state < 0 || state > 3) return failed;
        const auto wanted = static_cast<State>(state);
        return (column ? found->rows->setState(place, static_cast<uint32_t>(column), wanted)
                       : found->rows->setState(place, wanted))
                   ? 1
                   : failed;
    });
}

KZ_API int32_t rsGetNextModifiedRow(uint32_t handle, int32_t row, int32_t buffer) {   // after that one; 0 for none
    const Held found = handles::find(handle);
    return found && row >= 0
               ? static_cast<int32_t>(found->rows->nextChanged(static_cast<uint32_t>(row), bufferOf(buffer)))
               : 0;
}

KZ_API int32_t rsRowsDiscard(uint32_t handle, int32_t first, int32_t last, int32_t buffer) {
    return with(handle, [&](const Held& found) -> int32_t {
        return found->rows->discard(static_cast<uint32_t>(first), static_cast<uint32_t>(last), bufferOf(buffer))
                   ? 1
                   : failed;
    });
}
