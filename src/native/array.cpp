// Arrays of the native interface, and their bounds.

#include <vector>

#include "native/cells.h"
#include "native/lists.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/values.h"
#include "velmorandine/inspection.h"

using namespace native;

namespace {

class Bounds final : public Object<Bounds, IKZIArrayBounds> {
public:
    Bounds(int32_t lower, int32_t upper) : lower_(lower), upper_(upper) {}

    int32_t GetLowerBound(int32_t* out) override { return answer(lower_, out); }
    int32_t SetLowerBound(int32_t value) override { return lower_ = value, 0; }
    int32_t GetUpperBound(int32_t* out) override { return answer(upper_, out); }
    int32_t SetUpperBound(int32_t value) override { return upper_ = value, 0; }

    static constexpr bool is_shared = true;

private:
    int32_t lower_, upper_;
};

// An array and the bounds that go with it.
struct Contents {
    Place place;
    OB_DATA_NODE cell;
    Counted<IKZIArrayBoundsList> bounds;
    std::vector<OB_ARRAY_DIM> dimensions;   // the same bounds
};

class Array final : public Object<Array, IKZIArray, IKZIArrayCell>, Follower {
public:
    explicit Array(Contents contents) : Follower(contents.place.runtime), contents_(std::move(contents)) {}
    ~Array() { freeCell(contents_.place.runtime, &contents_.cell); }

    int32_t GetAt(const int32_t* subscripts, int32_t count, IKZIValue** out) override {
        const OB_DATA_NODE* item = out ? itemAt(subscripts, count) : nullptr;
        return item ? wrapValue(contents_.place, *item, contents_.cell.array->type.group, out) : KZRESULT_FAIL;
    }
    int32_t SetAt(const int32_t* subscripts, int32_t count, IKZIValue* value) override {
        OB_DATA_NODE* item = itemAt(subscripts, count);
        OB_DATA_NODE *from, copy;
        if (!item || !cellOf(value, &from)) return KZRESULT_FAIL;
        if (!takes(*from) || !copyCell(contents_.place.runtime, &copy, from)) return KZRESULT_FAIL;
        freeCell(contents_.place.runtime, item);
        if (copy.holdsObject() && copy.instance && !copy.isNull()) {
            ob_obinst* instance = copy.instance;
            item->set(0, copy.flags, copy.type);
            holdObject(contents_.place.runtime, item, instance);
            freeCell(contents_.place.runtime, &copy);
        } else {
            *item = copy;
        }
        return 0;
    }
    int32_t GetDimensionCount(int32_t* out) override { return answer(contents_.dimensions.size(), out); }
    int32_t GetBounds(IKZIArrayBoundsList** out) override { return handOut(contents_.bounds.get(), out); }
    int32_t GetSession(IKZISession** out) override { return handOut(contents_.place.session(), out); }
    int32_t Clone(IKZIArray** out) override;
    int32_t GetCell(OB_DATA_NODE** out) override { return answer(&contents_.cell, out); }

private:
    void sessionEnds() override {
        contents_.cell.set(0, array_flags | cell_null, contents_.cell.type);
        contents_.place.runtime = nullptr;
    }

    bool takes(const OB_DATA_NODE& value) const {
        const ob_group_class_id items = contents_.cell.array->type;
        if (value.isArray()) return false;
        if (items.handle == type_any) return true;
        if (!isClass(items.handle) || !value.holdsObject()) return value.type == items.handle;
        if (value.isNull() || !value.instance) return true;
        obThis* runtime = contents_.place.runtime;
        return ob_is_class_descendant(runtime, items, ob_get_obinst_class_hndl(runtime, value.instance));
    }

    OB_DATA_NODE* itemAt(const int32_t* subscripts, int32_t count) {
        const auto& dimensions = contents_.dimensions;
        if (!subscripts || count < 0 || static_cast<size_t>(count) != dimensions.size()) return nullptr;
        uint32_t index = 0, step = 1;   // the first subscript varies fastest
        for (size_t i = 0; i < dimensions.size(); ++i) {
            if (subscripts[i] < dimensions[i].lower || subscripts[i] > dimensions[i].upper) return nullptr;
            index += step * static_cast<uint32_t>(subscripts[i] - dimensions[i].lower);
            step *= static_cast<uint32_t>(dimensions[i].upper - dimensions[i].lower + 1);
        }
        ob_narray* array = contents_.cell.array;
        return array && index < array->itemCount() ? ot_array_index(contents_.place.runtime, array, index) : nullptr;
    }

    Contents contents_;
};

// Makes the object over a cell that is ready, and frees that otherwise.
template <class Interface>
int32_t finish(Contents contents, Interface** out) {
    OB_DATA_NODE cell = contents.cell;
    obThis* runtime = contents.place.runtime;
    const int32_t result = create<Array>(out, std::move(contents));
    if (result < 0) freeCell(runtime, &cell);
    return result;
}

// Another one over a copy. Its bounds are told by the array itself.
template <class Interface>
int32_t copyArray(const OB_DATA_NODE* cell, const Place& place, Interface** out) {
    return attempt([&]() -> int32_t {
        Contents contents;
        contents.place = place;
        if (!copyCell(place.runtime, &contents.cell, cell)) return KZRESULT_FAIL;
        OB_ARRAY_INFO* info = contents.cell.isArray() ? ob_get_array_info(place.runtime, &contents.cell) : nullptr;
        int32_t result = info ? CreateKZIArrayBoundsList(contents.bounds.out()) : KZRESULT_FAIL;
        for (uint32_t i = 0; result >= 0 && i < info->dimensions; ++i) {
            const OB_ARRAY_BOUNDS& one = info->bounds()[i];
            Counted<IKZIArrayBounds> bounds;
            result = create<Bounds>(bounds.out(), one.lower, one.upper);
            if (result >= 0) result = contents.bounds->Add(bounds.get());
            contents.dimensions.push_back({one.lower, one.upper});
        }
        ob_free_memory(place.runtime, info);
        if (result >= 0) return finish(std::move(contents), out);
        freeCell(place.runtime, &contents.cell);
        return result;
    });
}

int32_t Array::Clone(IKZIArray** out) {
    return out && contents_.place ? copyArray(&contents_.cell, contents_.place, out) : KZRESULT_FAIL;
}

// ---- new arrays

constexpr uint32_t most_items = 0x7FFFFFFF / sizeof(OB_DATA_NODE);

// Their product of items, or 0 for bounds that no array can have.
uint32_t readBounds(IKZIArrayBoundsList* list, std::vector<OB_ARRAY_DIM>& dimensions) {
    uint64_t items = 1;
    Counted<IKZIArrayBounds> one;
    for (int32_t found = list->First(one.out()); found >= 0 && one; found = list->Next(one.out())) {
        OB_ARRAY_DIM bounds;
        if (one->GetLowerBound(&bounds.lower) < 0 || one->GetUpperBound(&bounds.upper) < 0) return 0;
        if (bounds.upper < bounds.lower) return 0;
        dimensions.push_back(bounds);
        items *= static_cast<uint64_t>(int64_t{bounds.upper} - bounds.lower + 1);
        if (items > most_items) return 0;
    }
    return dimensions.empty() ? 0 : static_cast<uint32_t>(items);
}

int32_t makeArray(IKZIArrayBoundsList* bounds, ob_group_class_id type, const Place& place, bool isBounded,
                  IKZIArray** out) {
    return attempt([&]() -> int32_t {
        Contents contents;
        contents.place = place;
        uint32_t items = readBounds(bounds, contents.dimensions);
        int32_t count = 0;
        const bool isEmpty = !isBounded && bounds->GetCount(&count) >= 0 && count == 0;
        if (!items && !isEmpty) return KZRESULT_FAIL;

        obThis* runtime = place.runtime;
        ob_narray* array = isBounded ? ot_array_create_bounded(runtime, items, type, 0,
                                                               static_cast<uint16_t>(contents.dimensions.size()),
                                                               contents.dimensions.data())
                                     : ot_array_create_unbounded(runtime, type, 0);
        if (!array) return KZRESULT_FAIL;
        contents.cell.set(nearAddress(array), array_flags, type.handle);
        for (uint32_t i = 0; isBounded && i < items; ++i) ob_array_item_init_callback(runtime, array, array->cellAt(i));
        if (!isBounded) {
            ob_dynarray_grow(runtime, array->growing(), items, 1);
            // Such an array has one dimension from 1, whatever the bounds were.
            OB_DATA_NODE cell = contents.cell;
            const int32_t result = copyArray(&cell, place, out);
            freeCell(runtime, &cell);
            return result;
        }
        contents.bounds = Counted(bounds);
        return finish(std::move(contents), out);
    });
}

uint16_t itemType(int32_t type) {
    switch (type) {
    case kzi_char: return type_character;
    case kzi_int:
    case kzi_short: return type_integer;
    case kzi_uint:
    case kzi_ushort: return type_unsignedinteger;
    case kzi_long: return type_long;
    case kzi_ulong: return type_unsignedlong;
    case kzi_decimal: return type_decimal;
    case kzi_real: return type_real;
    case kzi_double: return type_double;
    case kzi_boolean: return type_boolean;
    case kzi_date: return type_date;
    case kzi_time: return type_time;
    case kzi_datetime: return type_datetime;
    case kzi_string: return type_string;
    case kzi_blob: return type_blob;
    default: return type_void;
    }
}

int32_t makeSimple(IKZIArrayBoundsList* bounds, int32_t type, IKZISession* session, bool isBounded, IKZIArray** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const uint16_t items = itemType(type);
    const Place place = bounds && items != type_void ? placeOf(session) : Place();
    return place ? makeArray(bounds, {no_group, items}, place, isBounded, out) : KZRESULT_FAIL;
}

int32_t makeOfObjects(IKZIArrayBoundsList* bounds, IKZIString* className, IKZISession* session, bool isBounded,
                      IKZIArray** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const char* name = textOf(className);
    const Place place = bounds && name ? placeOf(session) : Place();
    if (!place) return KZRESULT_FAIL;
    const ob_group_class_id type = ob_global_reference(place.runtime, name, nullptr);
    return isClass(type.handle) ? makeArray(bounds, type, place, isBounded, out) : KZRESULT_FAIL;
}

}   // namespace

int32_t CreateKZIArrayBounds(int32_t lower, int32_t upper, IKZISession* session, IKZIArrayBounds** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return placeOf(session) ? create<Bounds>(out, lower, upper) : KZRESULT_FAIL;
}
int32_t CreateKZIArrayBoundsList(IKZIArrayBoundsList** out) {
    return create<List<IKZIArrayBoundsList, IKZIArrayBounds>>(out);
}

int32_t CreateKZIArray(IKZIArrayBoundsList* bounds, int32_t type, IKZISession* session, IKZIArray** out) {
    return makeSimple(bounds, type, session, true, out);
}
int32_t CreateKZIUnboundedArray(IKZIArrayBoundsList* bounds, int32_t type, IKZISession* session, IKZIArray** out) {
    return makeSimple(bounds, type, session, false, out);
}
int32_t CreateKZIArrayOfObject(IKZIArrayBoundsList* bounds, IKZIString* className, IKZISession* session,
                               IKZIArray** out) {
    return makeOfObjects(bounds, className, session, true, out);
}
int32_t CreateKZIUnboundedArrayOfObject(IKZIArrayBoundsList* bounds, IKZIString* className, IKZISession* session,
                                        IKZIArray** out) {
    return makeOfObjects(bounds, className, session, false, out);
}

int32_t CreateKZIArrayRuntime(const OB_DATA_NODE* cell, IKZISession* session, IKZIArrayCell** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const Place place = cell && cell->isArray() ? placeOf(session) : Place();
    return place ? copyArray(cell, place, out) : KZRESULT_FAIL;
}
