/*
 * Joins the result sets of scripts with automation recordsets, in both directions. A Bridge is a
 * result set that reads each item from the recordset it holds, either one from outside or an
 * in-memory copy that copyOf makes from another result set. The functions at the end put bridges
 * into script objects or take the recordset out again; where the rows come from a bridge already,
 * its own recordset is given and nothing is copied. Reading through a bridge moves the current row
 * of the recordset, which other holders of it see.
 */
#include "ole/recordsets.h"

#include "class_fields.h"
#include "foundation/process/tasks.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/references.h"
#include "ole/dispatcher.h"
#include "ole/recordset.h"
#include "ole/value_types.h"
#include "ole/values.h"
#include "platform/components.h"

using namespace ole;
using namespace sysfunc;
using automation::Object;
using automation::Value;
using platform::Counted;

namespace {

// ---- types

uint16_t scriptTypeOf(int32_t fieldType) {   // type_void when there is none
    switch (fieldType) {
    case field_small_int:
    case field_tiny_int: return type_integer;
    case field_integer: return type_long;
    case field_single: return type_real;
    case field_double: return type_double;
    case field_currency:
    case field_decimal:
    case field_numeric: return type_decimal;
    case field_char:
    case field_wide_char:
    case field_var_char:
    case field_long_var_char:
    case field_var_wide_char:
    case field_long_var_wide_char: return type_string;
    case field_boolean: return type_boolean;
    case field_unsigned_tiny_int:
    case field_unsigned_small_int: return type_unsignedinteger;
    case field_unsigned_int: return type_unsignedlong;
    case field_binary: return type_blob;
    case field_date: return type_date;
    case field_time: return type_time;
    case field_timestamp: return type_datetime;
    default: return type_void;
    }
}

// Also those that no value of a script has.
bool isFieldType(int32_t type) {
    // Pairs of first and last, both included. They only decide which error itemAt gives: 12 is
    // known though no script type fits it, so it ends in E_INVALIDARG, while 50 is in no range and
    // ends in E_FAIL.
    constexpr std::pair<int32_t, int32_t> known[] = {{0, 0},   {2, 14},    {16, 21},  {64, 64},
                                                     {72, 72}, {128, 139}, {200, 205}};
    for (const auto& [first, last] : known)
        if (type >= first && type <= last) return true;
    return false;
}

struct Target {
    int32_t field;   // 0 when a recordset has no such values
    VARTYPE value;
};
// Not the reverse of scriptTypeOf: a decimal leaves as field_double, and would come back as
// type_double.
Target targetOf(uint16_t scriptType) {
    switch (scriptType) {
    case type_integer: return {field_small_int, VT_I2};
    case type_long: return {field_integer, VT_I4};
    case type_real:
    case type_double:
    case type_decimal: return {field_double, VT_R8};
    case type_string: return {field_char, VT_BSTR};
    case type_boolean: return {field_boolean, VT_BOOL};
    case type_unsignedinteger: return {field_unsigned_small_int, VT_UI2};
    case type_unsignedlong: return {field_unsigned_int, VT_UI4};
    // The column is kept although readItem fills it with Null only, so that the positions of the
    // others stay the same.
    case type_blob: return {field_binary, VT_ARRAY | VT_UI1};
    case type_date: return {field_date, VT_DATE};
    case type_time: return {field_time, VT_DATE};
    case type_datetime: return {field_timestamp, VT_DATE};
    // A field of 0 makes copyOf refuse the whole result set.
    default: return {0, VT_EMPTY};
    }
}

// ---- from a result set

template <class Moment>
Value dateOf(HRESULT result, const Counted<Moment>& moment, uint16_t type,
             HRESULT (*copy)(Moment* moment, SH_TIME* out)) {
    // The result of the getter is checked here for all three callers. Success without an object
    // means Null.
    automation::check(result);
    if (!moment) return Value::null();
    SH_TIME time = {};
    automation::check(copy(moment.get(), &time));
    return Value(automation::Date{automationDate(time, type)});
}

Value readItem(IResultSet& source, uint32_t row, uint32_t column, uint16_t type) {
    HRESULT result = S_OK;
    switch (type) {
    case type_string: {
        Counted<IString> text;
        automation::check(source.GetString(row, column, text.out()));
        return text ? Value(std::string(result_sets::textOf(text.get()))) : Value::null();
    }
    case type_decimal: {
        Counted<IDecimal> decimal;
        double number = 0;
        automation::check(source.GetDecimal(row, column, decimal.out()));
        if (!decimal) return Value::null();
        // Goes through a double because targetOf gives such columns VT_R8.
        automation::check(decimal->ToDouble(&number));
        return Value(number);
    }
    case type_date: {
        Counted<IDate> date;
        result = source.GetDate(row, column, date.out());
        return dateOf(result, date, type, CopyDateToPSH_TIME);
    }
    case type_time: {
        Counted<ITime> time;
        result = source.GetTime(row, column, time.out());
        return dateOf(result, time, type, CopyTimeToPSH_TIME);
    }
    case type_datetime: {
        Counted<IDateTime> moment;
        result = source.GetDateTime(row, column, moment.out());
        return dateOf(result, moment, type, CopyDateTimeToPSH_TIME);
    }
    case type_blob: return Value::null();   // a result set can't give them
    // All other numbers and booleans come as double, and setItem turns them into the type of the
    // column: a long 7 arrives as 7.0 and is stored as VT_I4.
    default: {
        double number = 0;
        int32_t isNull = 0;
        automation::check(source.GetNumber(row, column, &number, &isNull));
        return isNull ? Value::null() : Value(number);
    }
    }
}

// Describes the columns first, then fills row by row, and remembers the script types because the
// Recordset keeps only the field types. Any failure throws, and the half-filled copy is freed.
Object copyOf(IResultSet& source) {
    uint32_t rowCount = 0, columnCount = 0;
    automation::check(source.GetRowCount(&rowCount));
    automation::check(source.GetColumnCount(&columnCount));
    std::vector<Recordset::Column> columns;
    std::vector<uint16_t> types;
    // Result sets count rows and columns from 1, the Recordset from 0; hence column - 1 below.
    for (uint32_t column = 1; column <= columnCount; ++column) {
        Counted<IString> given;
        uint16_t type = type_void;
        uint32_t size = 0;
        automation::check(source.GetColumnInfo(column, given.out(), nullptr, &type, &size, nullptr));
        const std::string name = result_sets::textOf(given.get());
        const Target target = targetOf(type);
        if (!target.field) throw automation::Failure(E_FAIL);
        // A column without a name gets one from its position, so the third becomes col3 and can
        // still be found by name.
        columns.push_back({name.empty() ? "col" + std::to_string(column) : name, target.field, target.value,
                           static_cast<int32_t>(size)});
        types.push_back(type);
    }
    Counted<Recordset> made;
    *made.out() = new Recordset(std::move(columns));
    for (uint32_t row = 1; row <= rowCount; ++row) {
        // Makes the new row the current one, which is where setItem writes.
        made->addNew();
        for (uint32_t column = 1; column <= columnCount; ++column)
            made->setItem(column - 1, readItem(source, row, column, types[column - 1]));
    }
    // Adding has left the last row current, but a reader expects to start at the first. Without
    // rows this is position 0, where both BOF and EOF are true.
    made->moveFirst();
    return Object(made.get());
}

// ---- the bridge

class IRecordsetBridge : public IResultSet {
public:
    // Only a Bridge answers to it, which is how KZOLE_GetResultSetDispatch tells one from other
    // result sets.
    static constexpr GUID id = {0x6D1F0E53, 0x93C4, 0x4B7A, {0x8E, 0x21, 0x5A, 0x0B, 0x77, 0xC9, 0x14, 0xD3}};
    virtual HRESULT GetRecordset(IDispatch** inOut) = 0;   // what was there is released
    virtual HRESULT SetDispatch(IUnknown* object) = 0;
    virtual HRESULT GetDispatch(IDispatch** out) = 0;

protected:
    ~IRecordsetBridge() = default;
};

// Holds one recordset or none. Every access to its members runs inside tried, because that is
// where exceptions become results; the private helpers below throw freely and must not be called
// outside it.
class Bridge final : public platform::CountedObject<Bridge, IRecordsetBridge> {
public:
    HRESULT QueryInterface(const GUID& id, void** out) override {
        // Asked for as IUnknown, since the base class was given only IRecordsetBridge. The
        // interfaces derive from one another in a single line, so the same pointer serves for
        // IResultSet.
        return CountedObject::QueryInterface(id == IResultSet::id ? IID_IUnknown : id, out);
    }

    HRESULT GetRowCount(uint32_t* out) override {
        *out = 0;
        // A bridge without a recordset has no rows and no columns, and that is no error. Asking it
        // for a column or an item is one, E_POINTER.
        return tried([&] { *out = recordset_ ? rowCount() : 0; });
    }
    HRESULT GetColumnCount(uint32_t* out) override {
        *out = 0;
        return tried([&] { *out = recordset_ ? columnCount() : 0; });
    }
    HRESULT GetColumnInfo(uint32_t column, IString** name, IString** label, uint16_t* type, uint32_t* size,
                          uint32_t* reserved) override {
        if (name) *name = nullptr;
        if (label) *label = nullptr;
        if (reserved) *reserved = 0;
        return tried([&] {
            const Object field = fieldAt(column);
            if (type) *type = scriptTypeOf(field.get("Type").as<int32_t>());
            // Cut to 16 bits: a field that states 2147483647 gives 65535.
            if (size) *size = static_cast<uint16_t>(field.get("DefinedSize").as<int32_t>());
            // Comes last, because it is the only step that makes something the caller must
            // release: if an earlier one fails, no string is left over.
            if (name) automation::check(CreateString(field.get("Name").as<std::string>().c_str(), name));
        });
    }

    HRESULT GetString(uint32_t row, uint32_t column, IString** out) override {
        return give(row, column, type_string, out,
                    [&](const Value& value) { return CreateString(value.as<std::string>().c_str(), out); });
    }
    HRESULT GetDateTime(uint32_t row, uint32_t column, IDateTime** out) override {
        return give(row, column, type_datetime, out, [&](const Value& value) {
            const SH_TIME time = timeOf(value);
            return CreateDateTimeFromPSH_TIME(&time, out);
        });
    }
    HRESULT GetDate(uint32_t row, uint32_t column, IDate** out) override {
        return give(row, column, type_date, out, [&](const Value& value) {
            SH_TIME time = timeOf(value);
            // The moment may carry a time as well; this mark replaces its hour before the date is
            // made.
            time.hour = no_time;
            return CreateDateFromPSH_TIME(&time, out);
        });
    }
    HRESULT GetTime(uint32_t row, uint32_t column, ITime** out) override {
        return give(row, column, type_time, out, [&](const Value& value) {
            SH_TIME time = timeOf(value);
            // Likewise for the date, which an automation value always contains.
            time.year = no_date;
            return CreateTimeFromPSH_TIME(&time, out);
        });
    }
    HRESULT GetDecimal(uint32_t row, uint32_t column, IDecimal** out) override {
        // The decimal is made from the text of the value, not from a double, which could not hold
        // every decimal fraction exactly.
        return give(row, column, type_decimal, out,
                    [&](const Value& value) { return CreateDecimalFromLPTSTR(value.as<std::string>().c_str(), out); });
    }
    HRESULT GetNumber(uint32_t row, uint32_t column, double* out, int32_t* isNull) override {
        *out = 0;
        // Set beforehand, so that a failure leaves the same as Null does: 0 with the flag set.
        if (isNull) *isNull = 1;
        return tried([&] {
            const Value value = itemAt(row, column, [](uint16_t type) {
                // Decimals are refused here, as GetDecimal gives them.
                return (isNumber(type) && type != type_decimal) || type == type_boolean;
            });
            if (value.isNothing()) return;
            *out = value.as<double>();
            if (isNull) *isNull = 0;
        });
    }

    HRESULT CopyFrom(IResultSet* source) override {
        // The old recordset is taken out at once but released only at the end. If copying fails or
        // there is no source, the bridge stays empty instead of showing old rows.
        const Object before = std::exchange(recordset_, Object());
        return source ? tried([&] { recordset_ = copyOf(*source); }) : E_INVALIDARG;
    }
    void destroy(int32_t withMemory) override { platform::deleteObject(this, withMemory); }

    HRESULT GetRecordset(IDispatch** inOut) override {
        // The caller has this recordset already, so its reference stays as it is. Otherwise the
        // old one is released and a new reference handed over, or null from an empty bridge.
        if (*inOut == recordset_.get()) return S_OK;
        if (*inOut) (*inOut)->Release();
        *inOut = Counted(recordset_.get()).detach();
        return S_OK;
    }
    HRESULT SetDispatch(IUnknown* object) override {
        recordset_ = Object(platform::query<IDispatch>(object).get());
        // An object without IDispatch leaves the bridge empty; what it held before is gone in
        // either case.
        return recordset_ ? S_OK : E_NOINTERFACE;
    }
    HRESULT GetDispatch(IDispatch** out) override {
        *out = Counted(recordset_.get()).detach();
        return *out ? S_OK : E_POINTER;
    }

private:
    // The recordset may run scripts of others: afterwards the caller's session is the current one again.
    template <class Work>
    static HRESULT tried(Work work) {
        // Remembered before the work, since the scripts it may run can make another session
        // current.
        obThis* const session = rt_get_current_this();
        // No exception may pass through the interface, so each becomes a result in here: a Failure
        // gives its own, lack of memory gives E_OUTOFMEMORY.
        const HRESULT result = platform::callOutside(E_UNEXPECTED, [&]() -> HRESULT {
            try {
                work();
                return S_OK;
            } catch (const automation::Failure& failure) {
                return failure.result;
            } catch (const std::bad_alloc&) {
                return E_OUTOFMEMORY;
            }
        });
        if (session && rt_get_current_this() != session) rt_add_task(session);
        return result;
    }

    uint32_t rowCount() const {
        const int32_t count = recordset_.get("RecordCount").as<int32_t>();
        if (count < 0) throw automation::Failure(E_FAIL);   // it doesn't know before all were read
        return static_cast<uint32_t>(count);
    }
    Object fields() const {
        if (!recordset_) throw automation::Failure(E_POINTER);
        return recordset_.get("Fields").as<Object>();
    }
    uint32_t columnCount() const { return static_cast<uint32_t>(fields().get("Count").as<int32_t>()); }
    Object fieldAt(uint32_t column) const {
        const Object all = fields();
        // Unsigned, so one comparison refuses both ends: column 0 becomes 4294967295, which is as
        // much too large as a column behind the last.
        if (column - 1 >= static_cast<uint32_t>(all.get("Count").as<int32_t>()))
            throw automation::Failure(E_INVALIDARG);
        return all.get("Item", static_cast<int16_t>(column - 1)).as<Object>();
    }

    template <class Accepts>
    Value itemAt(uint32_t row, uint32_t column, Accepts accepts) const {
        // Everything is checked before the recordset is moved, so a refused request leaves the
        // current row alone. The field may be fetched before the move because it shows whichever
        // row is current.
        const Object field = fieldAt(column);
        if (row - 1 >= rowCount()) throw automation::Failure(E_INVALIDARG);
        const int32_t type = field.get("Type").as<int32_t>();
        if (!accepts(scriptTypeOf(type))) throw automation::Failure(isFieldType(type) ? E_INVALIDARG : E_FAIL);
        constexpr int16_t from_first = 1;
        // Counted from the first row, so it doesn't matter where a script or an earlier read has
        // left the recordset: row 3 is always a move by 2 from there.
        recordset_.call("Move", static_cast<int32_t>(row - 1), from_first);
        return field.get("Value");
    }
    template <class Result, class Make>
    HRESULT give(uint32_t row, uint32_t column, uint16_t type, Result** out, Make make) const {
        *out = nullptr;
        return tried([&] {
            // The type must match exactly: asking for the string of a long column gives
            // E_INVALIDARG and no conversion. Null is a success that leaves out at null.
            const Value value = itemAt(row, column, [&](uint16_t found) { return found == type; });
            if (!value.isNothing()) automation::check(make(value));
        });
    }
    static SH_TIME timeOf(const Value& value) {
        SH_TIME time = {};
        if (!KZOLE_DateToDateTime(value.as<automation::Date>().days, &time)) throw automation::Failure(E_FAIL);
        return time;
    }

    Object recordset_;
};

Counted<IRecordsetBridge> newBridge() {
    Counted<IRecordsetBridge> made;
    *made.out() = new Bridge;
    return made;
}

// Goes by the names alone: whatever knows these three is taken for a recordset, as they are the
// members that Bridge uses. Nothing is called on the object, and the numbers of the names are not
// kept.
bool isRecordset(IDispatch* object) {
    if (!object) return false;
    for (const char16_t* name : {u"RecordCount", u"Fields", u"Move"}) {
        DISPID member;
        if (platform::callOutside(E_UNEXPECTED, [&] {
                return object->GetIDsOfNames(IID_NULL, &name, 1, LOCALE_SYSTEM_DEFAULT, &member);
            }) < 0)
            return false;
    }
    return true;
}

constexpr int32_t succeeded = 1, failed = -1;

}   // namespace

HRESULT KZOLE_GetResultSetDispatch(obThis* session, ob_obinst* instance, IDispatch** out) {
    *out = nullptr;
    return withinMemory(E_OUTOFMEMORY, [&]() -> HRESULT {
        Counted<IResultSet> rows;
        *rows.out() = ob_get_result_set(session, instance);
        if (!rows) return E_FAIL;
        // The caller then shares the recordset with the script's object, including the current
        // row. Without a bridge it gets a copy, and changes to that don't reach the script's rows.
        if (const auto bridge = platform::query<IRecordsetBridge>(rows.get())) return bridge->GetDispatch(out);
        const Counted<IRecordsetBridge> copy = newBridge();
        const HRESULT result = copy->CopyFrom(rows.get());
        // The temporary bridge ends here; the copy lives on through the reference in out.
        return result < 0 ? result : copy->GetDispatch(out);
    });
}

ob_obinst* KZADO_CreateResultSetFromDISPATCH(obThis* session, IDispatch* recordset) {
    return withinMemory(static_cast<ob_obinst*>(nullptr), [&]() -> ob_obinst* {
        ob_obinst* instance = nullptr;
        // Tested before the instance is made, so that a wrong object costs nothing.
        if (!isRecordset(recordset)) return nullptr;
        Counted<IRecordsetBridge> bridge = newBridge();
        bridge->SetDispatch(recordset);
        if (!ob_instantiate_system_object(session, system_classes::ResultSet::class_code, &instance) || !instance)
            return nullptr;
        // detach gives the bridge's only reference away, so the bridge isn't touched afterwards.
        return ob_set_result_set(session, instance, bridge.detach()) ? instance : nullptr;
    });
}

// ---- functions of RecordSetResult: 1, or -1

SYSTEM_FUNCTION(KZADO_SetRecordSet) {
    ob_obinst* given = Arguments(session, count).object();
    ob_obinst* object = calledObject(session);
    if (!given || !object) return fail(session, error_null_object);
    const KZROIDISPATCHER* dispatcher = dispatcherOf(session, given);
    // Holds the recordset while it is questioned, since the code of the other side runs then and
    // could let the dispatcher lose it.
    const Counted<IDispatch> recordset(dispatcher ? dispatcher->dispatch() : nullptr);
    Counted<IRecordsetBridge> bridge = newBridge();
    const bool isDone = isRecordset(recordset.get()) && bridge->SetDispatch(recordset.get()) >= 0;
    // Set even if the recordset was refused: the object then has an empty bridge with 0 rows, and
    // not the rows from before. The script gets 1 only if both steps worked.
    const bool isKept = ob_set_result_set(session, object, bridge.detach());
    return giveInteger(session, isDone && isKept ? succeeded : failed);
}

SYSTEM_FUNCTION(KZADO_GetRecordSet) {   // (ref OleObject)
    const OT_REFPAK* variable = Arguments(session, count).variable();
    const OB_DATA_NODE* cell = variable ? references::target(session, variable) : nullptr;
    // The variable must hold a living OleObject already, as this function connects one and doesn't
    // create it.
    KZROIDISPATCHER* dispatcher =
        cell && cell->holdsObject() && !cell->isNull() ? dispatcherOf(session, cell->instance) : nullptr;
    Counted<IDispatch> recordset;
    // The order matters: without a dispatcher no recordset is fetched or copied, and assign runs
    // only once there is one.
    const bool isDone = dispatcher &&
                        KZOLE_GetResultSetDispatch(session, calledObject(session), recordset.out()) >= 0 &&
                        dispatcher->assign(recordset.get()) == 0;
    return giveInteger(session, isDone ? succeeded : failed);
}

SYSTEM_FUNCTION(KZADO_SetResultSet) {
    ob_obinst* given = Arguments(session, count).object();
    ob_obinst* object = calledObject(session);
    if (!given || !object) return fail(session, error_null_object);
    Counted<IResultSet> rows;
    *rows.out() = ob_get_result_set(session, given);
    Counted<IRecordsetBridge> bridge = newBridge();
    // Always a copy, even where the given object's rows come from a bridge, so the two objects
    // don't share a current row afterwards.
    const bool isDone = rows && bridge->CopyFrom(rows.get()) >= 0;
    const bool isKept = ob_set_result_set(session, object, bridge.detach());
    return giveInteger(session, isDone && isKept ? succeeded : failed);
}
