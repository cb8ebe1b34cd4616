// Values and arguments of the native interface.
//
// A value has a cell of its own, and its getters and setters know the cell's type from one place, the table below.

#include <cstring>

#include "class_fields.h"
#include "engine/calls/calls.h"
#include "foundation/decimals/decimal.h"
#include "native/cells.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/texts.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"
#include "velmorandine/inspection.h"

using namespace native;

namespace {

// What a null real reads as. `CreateKZIValue` also puts its bits in the cell of a new real.
constexpr float greatest_real = 1e37F;
// The class of objects that no class is known of.
constexpr uint16_t any_object = system_classes::VelObject::class_code;

// A cell keeps a real as the bits of its word: 1.0F is 0x3F800000. Copying the bytes avoids
// reading a float through a pointer of another type.
uint32_t bitsOf(float value) {
    uint32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return bits;
}

// A new value of a type, by the type's number.
struct TypeRow {
    // The word beneath the null flag. It shows up as the value if `SetNull(0)` takes the flag away
    // before anything was set.
    uint32_t filler;
    uint16_t flags;
    uint16_t type;   // `type_void`: can't be made
};
constexpr uint16_t null_pointer = pointer_flags | cell_null, null_short = short_flags | cell_null,
                   null_long = long_flags | cell_null;
// A row's index is the type number that `CreateKZIValue` gets, so rows must not change places. Two
// types are made as `type_integer` and two as `type_unsignedinteger`; the cell doesn't remember
// which number it was made from. A boolean is the one type that starts as a value, false, and not
// as null.
const TypeRow new_cells[] = {
    {0, null_pointer, type_any},
    {0, null_pointer, type_any},
    {0, 0, type_void},
    {255, null_short, type_character},
    {0xFFFF, null_short, type_integer},
    {0xFFFF, null_short, type_unsignedinteger},
    {0x7FFF, null_short, type_integer},
    {0xFFFF, null_short, type_unsignedinteger},
    {0x7FFFFFFF, null_long, type_long},
    {0xFFFFFFFF, null_long, type_unsignedlong},
    {0, null_pointer | all_places << 1, type_decimal},
    {bitsOf(greatest_real), float_flags | cell_null, type_real},
    {0, null_pointer, type_double},
    {0, short_flags, type_boolean},
    {0, null_pointer, type_date},
    {0, null_pointer, type_time},
    {0, null_pointer, type_datetime},
    {0, null_pointer, type_string},
    {0, null_pointer, type_blob},
    {0, null_pointer, any_object},
    {0, array_flags | cell_null, type_any},
};
// Catches a missing or an extra row, but not two that were swapped.
static_assert(std::size(new_cells) == kzi_array + 1);

int32_t nativeType(const OB_DATA_NODE& cell) {
    // Arrays and objects must be told first, as the type alone doesn't show them: a new array has
    // `type_any` in its cell and would otherwise count as `kzi_any`.
    if (cell.isArray()) return kzi_array;
    if (cell.holdsObject()) return kzi_object;
    switch (cell.type) {
    case type_integer: return kzi_int;
    case type_long: return kzi_long;
    case type_real: return kzi_real;
    case type_double: return kzi_double;
    case type_decimal: return kzi_decimal;
    case type_string: return kzi_string;
    case type_boolean: return kzi_boolean;
    case type_any: return kzi_any;
    case type_unsignedinteger: return kzi_uint;
    case type_unsignedlong: return kzi_ulong;
    case type_blob: return kzi_blob;
    case type_date: return kzi_date;
    case type_time: return kzi_time;
    case type_datetime: return kzi_datetime;
    case type_character: return kzi_char;
    case type_objhandle: return kzi_handle;
    default: return kzi_none;
    }
}

// Such a value never has data of the session's, and needn't hear of its end.
constexpr uint32_t numbers = 1u << type_integer | 1u << type_long | 1u << type_boolean | 1u << type_unsignedinteger |
                             1u << type_unsignedlong | 1u << type_real | 1u << type_character;
bool isNumber(const OB_DATA_NODE& cell) {
    // The type is compared with the count first, because it can also be the code of a class, which
    // is no valid distance to shift by. The shift binds tighter than `&`, so this tests the bit of
    // the type.
    return cell.type < simple_type_count && numbers >> cell.type & 1 && !cell.isArray() && !cell.isReference();
}

// Just a single string that is there and isn't passed along: then the cell's word is the address
// of the text itself. `wrapResult` uses this to take a text over, and the destructor to free it
// directly.
bool hasText(const OB_DATA_NODE& cell) {
    return cell.type == type_string && cell.style() == ptr_style && cell.value && !cell.isNull() &&
           !(cell.flags & (cell_array | cell_passing));
}

// A number getter wants the cell's own type or null, and most setters want the own type or `any`.
// An `any` becomes what was set: after `SetLong` it is a long and refuses `SetInt`. Setters that
// replace data first get the new data and then free the old, so that a failure leaves the value as
// it was.
class Value final : public Object<Value, IKZIValue, IKZIValueCell, TypedCell>, Follower {
public:
    // No class is known yet, so the group is the one for any class until `SetObject` or `SetArray`
    // finds a better one.
    Value(const Place& place, const TypeRow& row)
        : Follower(place.runtime), place_(place), group_(calls::group_of_any_class) {
        cell_.set(row.filler, row.flags, row.type);
    }
    Value(const Place& place, const OB_DATA_NODE& cell, uint16_t group)
        : Follower(isNumber(cell) ? nullptr : place.runtime), place_(place), group_(group) {
        if (isNumber(cell)) {
            // The word is the whole value, so it is copied without the session's help. The flag
            // for passing is dropped, since this cell stands for itself.
            cell_.set(cell.value, static_cast<uint16_t>(cell.flags & ~cell_passing), cell.type);
            return;
        }
        // A constructor that throws is not followed by the destructor, so `cell_` isn't freed
        // after a failed copy.
        if (!copyCell(place_.runtime, &cell_, &cell)) throw std::bad_alloc();
    }
    // Tells the constructor that takes a text over from the one that copies a cell.
    struct Taken {
        OB_DATA_NODE& text;
    };
    Value(const Place& place, Taken taken, uint16_t group)
        : Follower(place.runtime), place_(place), group_(group), cell_(taken.text) {
        // `cell_` already has the address. The source must forget it and become null, or the same
        // block would be freed twice.
        taken.text.value = 0;
        taken.text.setNull(true);
    }
    ~Value() {
        // A text whose session has ended isn't freed here: `sessionEnds` has made the cell null,
        // so the null `runtime` isn't followed.
        if (hasText(cell_))
            kzstg_fee(place_.runtime->heap, cell_.text);   // always a block of its own
        else if (!isNumber(cell_))
            freeCell(place_.runtime, &cell_);
    }
    static void operator delete(Value* value, std::destroying_delete_t) {
        // With this kind of `operator delete` the language doesn't run the destructor, so it is
        // called by hand. The place is a member and ends with the value, hence the copy. The
        // memory then goes back to the place, where `makeValue` looks for it.
        const Place place = value->place_;
        value->~Value();
        place.keepSpare(value);
    }

    int32_t IsNull(int32_t* out) override { return answer(cell_.isNull(), out); }
    int32_t SetNull(int32_t null) override {
        if (null && place_.runtime && types::hasData(cell_))
            freeCell(place_.runtime, &cell_);   // also lets go of an object
        // A cell with data stays as it is when `null` is 0, and that counts as success. A number
        // only loses its flag and shows the word it has: a new long reads 2147483647.
        if (null || !types::hasData(cell_)) cell_.setNull(null);
        return 0;
    }
    int32_t GetType(int32_t* out) override { return answer(nativeType(cell_), out); }

    int32_t GetChar(char* out) override { return number(type_character, cell_.character, uint8_t{255}, out); }
    // `SetInt` keeps 16 bits, so INT32_MAX can't be confused with a stored number. `GetShort`
    // answers a null with 32767, which may also be a number; only `IsNull` tells these apart.
    int32_t GetInt(int32_t* out) override { return number(type_integer, cell_.integer, INT32_MAX, out); }
    int32_t GetUInt(uint32_t* out) override { return number(type_unsignedinteger, cell_.integer, UINT32_MAX, out); }
    int32_t GetShort(int16_t* out) override { return number(type_integer, cell_.integer, INT16_MAX, out); }
    int32_t GetUShort(uint16_t* out) override {
        return number(type_unsignedinteger, cell_.unsignedInteger, UINT16_MAX, out);
    }
    int32_t GetLong(int32_t* out) override { return number(type_long, cell_.longValue, INT32_MAX, out); }
    int32_t GetULong(uint32_t* out) override { return number(type_unsignedlong, cell_.value, UINT32_MAX, out); }
    int32_t GetReal(float* out) override { return number(type_real, cell_.real, greatest_real, out); }
    int32_t GetDouble(double* out) override {
        // The number lies behind a pointer, and arguments are evaluated before `number` makes its
        // own tests. So the pointer is only followed when all of this holds.
        const bool hasNumber = cell_.type == type_double && !cell_.isArray() && !cell_.isNull() && cell_.number;
        return number(type_double, hasNumber ? *cell_.number : 0, 1e37, out);
    }
    int32_t GetBoolean(int32_t* out) override {
        // Unlike the number getters, this one fails for a null. An integer is accepted too: 5
        // reads as 1.
        if (cell_.isNull() || cell_.isArray()) return KZRESULT_FAIL;
        if (cell_.type == type_integer) return answer(cell_.integer != 0, out);
        return cell_.type == type_boolean ? answer(cell_.unsignedInteger, out) : KZRESULT_FAIL;
    }

    int32_t GetDecimal(IKZIDecimal** out) override { return scalar(type_decimal, CreateKZIDecimalRuntime, out); }
    int32_t GetDate(IKZIDate** out) override { return scalar(type_date, CreateKZIDateRuntime, out); }
    int32_t GetTime(IKZITime** out) override { return scalar(type_time, CreateKZITimeRuntime, out); }
    int32_t GetDateTime(IKZIDateTime** out) override { return scalar(type_datetime, CreateKZIDateTimeRuntime, out); }
    int32_t GetBlob(IKZIBlob** out) override {
        // A blob that isn't null may still have no record, and then it is empty. `scalar` would
        // pass the missing record on and give a null blob instead.
        const bool isEmpty = is(type_blob) && !cell_.isNull() && !data<OB_BLOB>();
        return isEmpty && out ? CreateKZIBlob(0, nullptr, out) : scalar(type_blob, CreateKZIBlobRuntime, out);
    }
    int32_t GetString(IKZIString** out) override {
        // A null string succeeds and gives a null text, whereas `GetObject` and `GetArray` fail
        // for a null.
        return is(type_string) && out ? CreateKZIString(data<char>(), out) : KZRESULT_FAIL;
    }
    int32_t GetObject(IKZIInstance** out) override {
        const bool hasObject = cell_.holdsObject() && !cell_.isNull() && cell_.instance && out;
        return hasObject ? place_.runtimeOf()->WrapInstance(cell_.instance, out) : KZRESULT_FAIL;
    }
    int32_t GetArray(IKZIArray** out) override {
        if (!cell_.isArray() || cell_.isNull() || !out) return KZRESULT_FAIL;
        Counted<IKZIArrayCell> array;
        if (CreateKZIArrayRuntime(&cell_, place_.session(), array.out()) < 0) return KZRESULT_FAIL;
        // The array is made as an `IKZIArrayCell`, and the caller gets another interface of the
        // same object.
        return handOver(query<IKZIArray>(array.get()), out);
    }

    // Only the low 8 bits are kept: 0x141 is stored as 0x41.
    int32_t SetChar(int32_t value) override { return set(type_character, static_cast<uint8_t>(value), short_flags); }
    // Only the low 16 bits are kept, without an error: 70000 is stored as 4464, and -1 as 0xFFFF.
    int32_t SetInt(int32_t value) override { return set(type_integer, static_cast<uint16_t>(value), short_flags); }
    int32_t SetUInt(uint32_t value) override {
        return set(type_unsignedinteger, static_cast<uint16_t>(value), short_flags);
    }
    int32_t SetShort(int16_t value) override { return SetInt(value); }
    int32_t SetUShort(uint16_t value) override { return SetUInt(value); }
    int32_t SetLong(int32_t value) override { return set(type_long, static_cast<uint32_t>(value), long_flags); }
    int32_t SetULong(uint32_t value) override { return set(type_unsignedlong, value, long_flags); }
    int32_t SetReal(float value) override { return set(type_real, bitsOf(value), float_flags); }
    int32_t SetDouble(double value) override {
        // Asked before the number is duplicated, because nobody would free the copy if `set`
        // refused it afterwards.
        if (!takes(type_double)) return KZRESULT_FAIL;
        // Success is 1 here and 0 in other setters, so callers have to test for a negative result.
        return own(ob_dup_double(place_.runtime, &value), type_double) < 0 ? KZRESULT_FAIL : 1;
    }
    int32_t SetBoolean(int32_t value) override {
        // An integer stays an integer and gets 0 or 1. An `any` becomes a boolean.
        return set(is(type_integer) ? type_integer : type_boolean, value != 0, short_flags);
    }

    int32_t SetDecimal(IKZIDecimal* value) override {
        const int32_t result = setScalar<SH_DEC>(value, type_decimal, ob_dup_dec);
        // Both ways through `setScalar` write the flags anew, so the decimal places are put back
        // afterwards, for a null as well.
        if (result >= 0) cell_.flags |= all_places << 1;
        return result;
    }
    int32_t SetDate(IKZIDate* value) override { return setScalar<SH_TIME>(value, type_date, ob_dup_time); }
    int32_t SetTime(IKZITime* value) override { return setScalar<SH_TIME>(value, type_time, ob_dup_time); }
    int32_t SetDateTime(IKZIDateTime* value) override { return setScalar<SH_TIME>(value, type_datetime, ob_dup_time); }
    int32_t SetBlob(IKZIBlob* value) override { return setScalar<OB_BLOB>(value, type_blob, ob_dup_blob); }
    int32_t SetString(IKZIString* value) override {
        const char* text = nullptr;
        if (!value || !takes(type_string) || value->GetText(&text) < 0) return KZRESULT_FAIL;
        if (!text) return setNothing(type_string);
        // The old text is handed to `replace`, so the cell isn't freed here. It gets the new
        // address only when there is one.
        char* const now = texts::replace(place_.runtime, is(type_string) ? data<char>() : nullptr, text);
        if (!now) return KZRESULT_FAIL;
        cell_.set(nearAddress(now), pointer_flags, type_string);
        return 0;
    }

    int32_t SetObject(IKZIInstance* value) override {
        const auto theirs = query<IKZIInstanceRuntime>(value);
        int32_t isOurs = 0;
        ob_obinst* instance = nullptr;
        // All of these are tested before anything changes. The object must be of this value's
        // session, as the cell will refer to it directly.
        if (!place_.runtime || !cell_.holdsObject() || !theirs || theirs->IsInRuntime(place_.runtime, &isOurs) < 0 ||
            !isOurs || theirs->GetInstance(&instance) < 0)
            return KZRESULT_FAIL;
        // The same object again needs no change of the hold or of the class.
        if (instance == cell_.instance && instance) return 0;
        const OB_DATA_NODE old = cell_;
        // The reference is cleared at its place in the cell, and before the word is overwritten
        // below.
        if (old.instance) ob_clear_instance_ref(place_.runtime, &cell_.instance);
        group_ = calls::group_of_any_class;
        // Without an object the former class is forgotten too: the value becomes a null of
        // `any_object`.
        if (!instance) return setNothing(any_object);
        const ob_group_class_id type = ob_get_obinst_class_hndl(place_.runtime, instance);
        // A class handle counts only within its group, so both are taken from the object's own
        // class and stored together.
        group_ = type.group;
        cell_.set(0, pointer_flags, type.handle);
        // Has to follow `cell_.set`, which writes 0 over the instance.
        holdObject(place_.runtime, &cell_, instance);
        return 0;
    }
    int32_t SetArray(IKZIArray* value) override {
        const auto theirs = query<IKZIArrayCell>(value);
        OB_DATA_NODE* cell = nullptr;
        if (!place_.runtime || !cell_.isArray() || !theirs || theirs->GetCell(&cell) < 0 || !cell) return KZRESULT_FAIL;
        OB_DATA_NODE copy;
        // Copying comes before freeing, so a failed copy leaves the old array, and setting a
        // value's own array doesn't free what is being copied.
        if (!copyCell(place_.runtime, &copy, cell)) return KZRESULT_FAIL;
        freeCell(place_.runtime, &cell_);
        group_ = copy.array ? copy.array->type.group : no_group;
        cell_ = copy;   // objects are registered with the places in the array, which don't move
        return 0;
    }

    int32_t Set(IKZIValue* value) override;

    int32_t GetSession(IKZISession** out) override { return handOut(place_.session(), out); }
    // Passes on the group that was worked out, so that the copy keeps one that only the cell's
    // word knows.
    int32_t Clone(IKZIValue** out) override { return wrapValue(place_, cell_, groupOfType(), out); }
    int32_t GetCell(OB_DATA_NODE** out) override { return answer(&cell_, out); }
    uint16_t groupOfType() override {
        // An `any` has got this item from a script.
        if (types::isUsersItem(cell_) && cell_.value >> 16) return static_cast<uint16_t>((cell_.value >> 16) - 1);
        return group_;
    }

private:
    void sessionEnds() override {
        // The data goes with the session, so it is forgotten and not freed. Numbers stay readable.
        // With `runtime` null, `takes` is false and the setters that ask it fail.
        if (types::hasData(cell_)) {
            cell_.value = 0;
            cell_.setNull(true);
        }
        place_.runtime = nullptr;
    }

    bool is(uint16_t type) const { return !cell_.isArray() && cell_.type == type; }
    bool takes(uint16_t type) const { return place_.runtime && (is(type) || is(type_any)); }
    template <class Record>
    Record* data() const {
        return cell_.isNull() ? nullptr : static_cast<Record*>(cell_.data.get());
    }

    template <class Stored, class Filler, class Result>
    int32_t number(uint16_t type, Stored stored, Filler ofNull, Result* out) const {
        // Null is answered before the type is compared, so a null of another type succeeds as
        // well: `GetLong` on a null string gives INT32_MAX. An array fails even when it is null.
        if (cell_.isArray() || !out) return KZRESULT_FAIL;
        if (cell_.isNull()) return answer(ofNull, out);
        return cell_.type == type ? answer(stored, out) : KZRESULT_FAIL;
    }
    template <class Record, class Kind>
    int32_t scalar(uint16_t type, int32_t (*make)(const Record*, IKZIRawValue<Kind>**), Kind** out) const {
        Counted<IKZIRawValue<Kind>> raw;
        // `make` also gets a null record, for a null cell, and gives a null object then. So the
        // caller gets an object that tells `IsNull`, not a failure.
        if (!is(type) || !out || make(data<Record>(), raw.out()) < 0) return KZRESULT_FAIL;
        return handOver(query<Kind>(raw.get()), out);
    }

    int32_t set(uint16_t type, uint32_t word, uint16_t flags) {
        if (!takes(type)) return KZRESULT_FAIL;
        // Frees the old data, so `word` must not be an address within it. `own` is therefore given
        // fresh copies.
        freeCell(place_.runtime, &cell_);
        cell_.set(word, flags, type);
        return 0;
    }
    int32_t own(void* data, uint16_t type) {
        // Null means that the copy failed. The cell is left alone then.
        return data ? set(type, nearAddress(data), pointer_flags) : KZRESULT_FAIL;
    }
    int32_t setNothing(uint16_t type) {
        freeCell(place_.runtime, &cell_);
        cell_.set(0, null_pointer, type);
        return 0;
    }
    template <class Record, class Kind>
    int32_t setScalar(Kind* value, uint16_t type, Record* (*copy)(obThis*, const Record*)) {
        void* record = nullptr;
        const auto raw = query<IKZIRawValue<Kind>>(value);
        if (!takes(type) || !raw || raw->GetRecordAddress(&record) < 0) return KZRESULT_FAIL;
        // The record stays the other object's; this value gets a duplicate. No record means null,
        // which is set as a null of `type`.
        return record ? own(copy(place_.runtime, static_cast<const Record*>(record)), type) : setNothing(type);
    }

    // Through the other value's getter and this one's setter, which both know whether it fits.
    template <class Result>
    int32_t pass(IKZIValue* from, int32_t (IKZIValue::*get)(Result*), int32_t (IKZIValue::*set)(Result)) {
        Result value{};
        const int32_t result = (from->*get)(&value);
        return result < 0 ? result : (this->*set)(value);
    }
    template <class Kind>
    int32_t passObject(IKZIValue* from, int32_t (IKZIValue::*get)(Kind**), int32_t (IKZIValue::*set)(Kind*)) {
        Counted<Kind> value;
        const int32_t result = (from->*get)(value.out());
        // The setters copy or hold what they need, so the object from the getter can be released
        // on return.
        return result < 0 ? result : (this->*set)(value.get());
    }

    // A copy of its own, in which `sessionEnds` clears the runtime.
    Place place_;
    uint16_t group_;      // in which the type of the cell counts, if it is a class
    OB_DATA_NODE cell_;   // never moves: an object in it knows its address
};

// The type of this value decides and doesn't change, unless it is `any` or none. The other value
// must offer that type: a boolean takes an integer, since `GetBoolean` reads one, but a long
// doesn't.
int32_t Value::Set(IKZIValue* value) {
    if (!value) return KZRESULT_FAIL;
    const int32_t type = nativeType(cell_);
    if (type == kzi_none || type == kzi_any) {
        setNothing(type_any);
        return KZRESULT_FAIL;
    }
    int32_t theirType = 0, isNull = 0;
    if (value->GetType(&theirType) < 0 || value->IsNull(&isNull) < 0) return KZRESULT_FAIL;
    // Nulls are settled here, because a number getter would give its filler as if it were a
    // number: a null integer would arrive as INT32_MAX and be stored as 0xFFFF.
    if (isNull) return theirType == type ? SetNull(1) : KZRESULT_FAIL;
    switch (type) {
    // The getter gives a `char` and the setter takes an `int32_t`, so `pass`, which has one type
    // for both, doesn't fit.
    case kzi_char: {
        char character = 0;
        return value->GetChar(&character) < 0 ? KZRESULT_FAIL : SetChar(character);
    }
    case kzi_int: return pass(value, &IKZIValue::GetInt, &IKZIValue::SetInt);
    case kzi_uint: return pass(value, &IKZIValue::GetUInt, &IKZIValue::SetUInt);
    case kzi_long: return pass(value, &IKZIValue::GetLong, &IKZIValue::SetLong);
    case kzi_ulong: return pass(value, &IKZIValue::GetULong, &IKZIValue::SetULong);
    case kzi_decimal: return passObject(value, &IKZIValue::GetDecimal, &IKZIValue::SetDecimal);
    case kzi_real: return pass(value, &IKZIValue::GetReal, &IKZIValue::SetReal);
    case kzi_double: return pass(value, &IKZIValue::GetDouble, &IKZIValue::SetDouble);
    case kzi_boolean: return pass(value, &IKZIValue::GetBoolean, &IKZIValue::SetBoolean);
    case kzi_date: return passObject(value, &IKZIValue::GetDate, &IKZIValue::SetDate);
    case kzi_time: return passObject(value, &IKZIValue::GetTime, &IKZIValue::SetTime);
    case kzi_datetime: return passObject(value, &IKZIValue::GetDateTime, &IKZIValue::SetDateTime);
    case kzi_string: return passObject(value, &IKZIValue::GetString, &IKZIValue::SetString);
    case kzi_blob: return passObject(value, &IKZIValue::GetBlob, &IKZIValue::SetBlob);
    case kzi_object: return passObject(value, &IKZIValue::GetObject, &IKZIValue::SetObject);
    case kzi_array: return passObject(value, &IKZIValue::GetArray, &IKZIValue::SetArray);
    default: return KZRESULT_FAIL;
    }
}

// Holds its value by count, and keeps the address of that value's cell at hand if it has one.
class Argument final : public Object<Argument, OwnArgument> {
public:
    Argument(Counted<IKZIValue> value, int32_t mode) : Object(mode) {
        hold(std::move(value));
        isMade();
    }

    int32_t GetValue(IKZIValue** out) override { return handOut(value_.get(), out); }
    int32_t SetValue(IKZIValue* value) override {
        if (!value || mode_ == argument_readonly) return KZRESULT_FAIL;
        // By value, the new value is converted into the argument's own copy, whose type stays. By
        // reference, the argument holds the caller's object itself from now on, of whatever type,
        // and later changes show on both sides.
        if (mode_ == argument_by_value) return value_->Set(value);
        hold(Counted(value));
        return 0;
    }
    int32_t GetMode(int32_t* out) override { return answer(mode_, out); }
    int32_t GetSession(IKZISession** out) override { return out ? value_->GetSession(out) : KZRESULT_FAIL; }
    int32_t Clone(IKZIArgument** out) override {
        // The value is copied in every mode, so a clone of an argument by reference no longer
        // shares the caller's value.
        Counted<IKZIValue> copy;
        if (!out || value_->Clone(copy.out()) < 0) return KZRESULT_FAIL;
        return create<Argument>(out, std::move(copy), mode_);
    }

private:
    void hold(Counted<IKZIValue> value) {
        value_ = std::move(value);
        // The former value may be gone by now, and its cell with it. A value of another kind has
        // no `TypedCell`, and then this stays null.
        cell_ = nullptr;
        if (query<TypedCell>(value_.get())) cellOf(value_.get(), &cell_);
    }
};

}   // namespace

template <class From>
static int32_t makeValue(const Place& place, From&& from, uint16_t group, IKZIValue** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    // The place may have the memory of a value that has ended. Without one, `create` allocates.
    void* spare = place.takeSpare();
    if (!spare) return create<Value>(out, place, from, group);
    return attempt([&] {
        try {
            *out = new (spare) Value(place, from, group);
        } catch (...) {
            // If the constructor throws, the block is still unused and goes back to the place. The
            // error goes on to `attempt`.
            place.keepSpare(spare);
            throw;
        }
        return 0;
    });
}

int32_t native::wrapValue(const Place& place, const OB_DATA_NODE& cell, uint16_t group, IKZIValue** out) {
    return makeValue(place, cell, group, out);
}
int32_t native::wrapResult(const Place& place, OB_DATA_NODE& result, uint16_t group, IKZIValue** out) {
    // A text that the result owns changes hands without a copy, and the result is null afterwards.
    // Anything else, such as a text that belongs elsewhere, is copied and the result stays as it
    // was.
    if (hasText(result) && values::ownsData(place.runtime, &result))
        return makeValue(place, Value::Taken{result}, group, out);
    return makeValue(place, result, group, out);
}

int32_t CreateKZIValue(int32_t type, IKZISession* session, IKZIValue** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    // The range is tested first, as `type` is the index into the table. Type 2 has a row but can't
    // be made.
    if (type < 0 || type > kzi_array || new_cells[type].type == type_void) return KZRESULT_FAIL;
    const Place place = placeOf(session);
    return place ? create<Value>(out, place, new_cells[type]) : KZRESULT_FAIL;
}

int32_t CreateKZIValueRuntime(const OB_DATA_NODE* cell, IKZISession* session, IKZIValueCell** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const Place place = cell ? placeOf(session) : Place();
    if (!place) return KZRESULT_FAIL;
    // The cell's type, if a class, is taken to count in the group that is running now. With none
    // running there is no group.
    const OB_GROUP* running = place.runtime->current_group;
    return create<Value>(out, place, *cell, running ? running->id : no_group);
}

int32_t CreateKZIArgument(IKZIValue* value, int32_t mode, IKZIArgument** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    // Relies on the order of the modes, with by reference as the lowest and read-only as the
    // highest.
    if (!value || mode < argument_by_reference || mode > argument_readonly) return KZRESULT_FAIL;
    Counted<IKZIValue> held(value);
    // By value, the argument gets a copy, so a function or `SetValue` can't change the caller's
    // value. The other modes share it.
    if (mode == argument_by_value && value->Clone(held.out()) < 0) return KZRESULT_FAIL;
    return create<Argument>(out, std::move(held), mode);
}
