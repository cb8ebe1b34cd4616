#include "ole/values.h"

#include <cmath>
#include <cstring>
#include <exception>
#include <vector>

#include "engine/calls/routine_execution.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "ole/arrays.h"
#include "ole/dispatcher.h"
#include "ole/recordsets.h"
#include "ole/script_objects.h"
#include "ole/status.h"
#include "ole/system_classes.h"

using namespace ole;
using platform::Counted;

namespace {

constexpr uint16_t bytes_type = VT_ARRAY | VT_UI1;
constexpr uint8_t negative_sign = 0x80;

// ---- dates

constexpr int32_t first_of_1900 = 2;   // in days since 30 December 1899
constexpr int64_t microseconds_a_day = 86'400'000'000;

// ---- from the script

// A double holds as many digits of any decimal.
constexpr uint64_t first_with_too_many_digits = 1'000'000'000'000'000;

void setDecimal(const SH_DEC& decimal, VARIANT* out) {
    uint64_t low;
    std::memcpy(&low, decimal.words, sizeof low);
    if (low < first_with_too_many_digits && !decimal.words[4]) {
        out->type = VT_R8;
        ConvDecToDouble(&out->number, &decimal);
        return;
    }
    out->type = VT_DECIMAL;
    out->uint64 = low;
    out->high = decimal.words[4];
    out->scale = static_cast<uint8_t>(decimal.scale);
    out->sign = decimal.flags & 1 ? negative_sign : 0;
}

int32_t setBytes(const OB_BLOB* blob, VARIANT* out) {
    const SAFEARRAYBOUND bound = {blob ? blob->length : 0, 0};
    out->array = SafeArrayCreate(VT_UI1, 1, &bound);
    void* bytes = nullptr;
    if (SafeArrayAccessData(out->array, &bytes) < 0) return unsupported_value;
    if (bound.count) std::memcpy(bytes, const_cast<OB_BLOB*>(blob)->bytes(), bound.count);
    out->type = bytes_type;
    return done;
}

int32_t setObject(obThis* session, ob_obinst* instance, VARIANT* out, bool wrapObjects) {
    out->type = VT_DISPATCH;
    if (!instance) return done;
    if (const KZROIDISPATCHER* dispatcher = dispatcherOf(session, instance)) {
        out->dispatch = Counted(dispatcher->dispatch()).detach();
        if (!out->dispatch && dispatcher->object()) {   // it can only be handed on
            out->type = VT_UNKNOWN;
            out->unknown = Counted(dispatcher->object()).detach();
        }
        return done;
    }
    const ob_class_hndl type = systemClassOf(session, instance);
    const HRESULT result =
        type == system_classes::ResultSet::class_code || type == system_classes::RecordSetResult::class_code
            ? KZOLE_GetResultSetDispatch(session, instance, &out->dispatch)
        : wrapObjects ? wrapScriptObject(session, instance, &out->dispatch)
                      : E_NOTIMPL;
    return result < 0 ? int32_t{unsupported_value} : int32_t{done};
}

// What isn't null and no array. With `forWriting` the type is the largest that the variable may need.
int32_t setValue(obThis* session, OB_DATA_NODE& cell, VARIANT* out, bool wrapObjects, bool forWriting) {
    const auto set = [&](VARTYPE type) {
        out->type = type;
        return int32_t{done};
    };
    void* data = types::hasData(cell) ? ot_get_valptr(session, &cell) : nullptr;
    switch (cell.type) {
    case type_integer: out->int16 = cell.integer; return set(VT_I2);
    case type_unsignedinteger:
        out->int32 = cell.unsignedInteger;
        return set(cell.integer < 0 || forWriting ? VT_I4 : VT_I2);
    case type_long: out->int32 = cell.longValue; return set(VT_I4);
    case type_unsignedlong: out->int64 = cell.value; return set(cell.longValue < 0 || forWriting ? VT_I8 : VT_I4);
    case type_real: out->real = cell.real; return set(VT_R4);
    case type_double:
        if (data) std::memcpy(&out->number, data, sizeof out->number);
        return set(VT_R8);
    case type_decimal:
        if (!data) return set(VT_R8);
        setDecimal(*static_cast<const SH_DEC*>(data), out);
        return done;
    case type_string:
        out->text = SysAllocStringUtf8(data ? static_cast<const char*>(data) : "");
        return out->text ? set(VT_BSTR) : int32_t{out_of_memory};
    case type_boolean: out->boolean = cell.unsignedInteger ? VARIANT_TRUE : VARIANT_FALSE; return set(VT_BOOL);
    case type_character: out->uint8 = cell.character; return set(VT_UI1);
    case type_blob: return setBytes(static_cast<const OB_BLOB*>(data), out);
    case type_date:
    case type_time:
    case type_datetime:
        if (data) out->date = KZOLE_DateTimeToDate(static_cast<const SH_TIME*>(data));
        return set(VT_DATE);
    default: break;
    }
    if (!cell.isClassType()) return unsupported_value;
    if (cell.holdsObject()) return setObject(session, cell.instance, out, wrapObjects);
    out->int16 = cell.integer;   // an item of an enumeration
    return set(VT_I2);
}

// Null for a packet that leads nowhere.
OB_DATA_NODE* resolved(obThis* session, OB_DATA_NODE* cell) {
    return !cell->isReference() ? cell : cell->reference ? references::target(session, cell->reference) : nullptr;
}

int32_t convertOut(obThis* session, OB_DATA_NODE* cell, VARIANT* out, bool wrapObjects, bool forWriting) {
    *out = {};
    if (!cell) return unsupported_value;
    if (cell->isNull() || (cell->type == type_any && !cell->isArray())) {
        out->type = VT_NULL;
        return done;
    }
    if (cell->isArray()) return arrayToVariant(session, cell, out, wrapObjects);
    return setValue(session, *cell, out, wrapObjects, forWriting);
}

// ---- into the script

void put(OB_DATA_NODE* cell, uint32_t value, uint16_t flags, uint16_t type) {
    cell->set(value, flags, type);
}

int32_t putData(OB_DATA_NODE* cell, void* data, uint16_t type) {
    if (!data) return out_of_memory;
    put(cell, nearAddress(data), pointer_flags, type);
    return done;
}

int32_t putDouble(obThis* session, OB_DATA_NODE* cell, double value) {
    if (cell->type == type_decimal)
        if (SH_DEC decimal; ConvDoubleToDecimal(&decimal, &value))
            return putData(cell, ob_dup_dec(session, &decimal), type_decimal);
    return putData(cell, ob_dup_double(session, &value), type_double);
}

// A number that no integer of a script holds, or a decimal.
int32_t putExact(obThis* session, OB_DATA_NODE* cell, const VARIANT& value) {
    VARIANT text = {};
    if (VariantChangeType(&text, &value, VT_BSTR) < 0) return unsupported_value;
    char digits[64];
    const uint32_t length = SysStringToUtf8(text.text, digits, sizeof digits);
    VariantClear(&text);
    SH_DEC decimal;
    if (length < sizeof digits && ConvAsciiToDecimal(&decimal, digits))
        return putData(cell, ob_dup_dec(session, &decimal), type_decimal);
    VARIANT number = {};
    if (VariantChangeType(&number, &value, VT_R8) < 0) return unsupported_value;
    return putDouble(session, cell, number.number);
}

int32_t putText(obThis* session, OB_DATA_NODE* cell, BSTR text) {
    const uint32_t length = SysStringToUtf8(text, nullptr, 0);
    char* copy = static_cast<char*>(kzstg_alc(session->heap, length + 1, session->lvalue_pool));
    if (copy) SysStringToUtf8(text, copy, length + 1);
    return putData(cell, copy, type_string);
}

int32_t putBytes(obThis* session, OB_DATA_NODE* cell, SAFEARRAY* array) {
    void* bytes = nullptr;
    VARTYPE type;
    if (SafeArrayGetVartype(array, &type) < 0 || type != VT_UI1) return unsupported_value;
    SafeArrayAccessData(array, &bytes);
    uint32_t length = 1;
    for (uint32_t i = 1; i <= SafeArrayGetDim(array); ++i) {
        int32_t first = 0, last = -1;
        SafeArrayGetLBound(array, i, &first);
        SafeArrayGetUBound(array, i, &last);
        length *= static_cast<uint32_t>(last - first + 1);
    }
    OB_BLOB* blob = ob_alloc_blob(session, length);
    if (blob && length) std::memcpy(blob->bytes(), bytes, length);
    return putData(cell, blob, type_blob);
}

void putObject(OB_DATA_NODE* cell, ob_obinst* instance, uint16_t type) {
    put(cell, nearAddress(instance), instance ? pointer_flags : pointer_flags | cell_null, type);
}

int32_t putOutsideObject(obThis* session, OB_DATA_NODE* cell, IUnknown* object) {
    if (!object) {
        putObject(cell, nullptr, system_classes::VelObject::class_code);
        return done;
    }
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

int32_t putWhole(obThis* session, OB_DATA_NODE* cell, const VARIANT& value, int64_t number) {
    if (number >= INT32_MIN && number <= INT32_MAX)
        put(cell, static_cast<uint32_t>(number), long_flags, type_long);
    else if (number >= 0 && number <= UINT32_MAX)
        put(cell, static_cast<uint32_t>(number), long_flags, type_unsignedlong);
    else
        return putExact(session, cell, value);
    return done;
}

int32_t convertIn(obThis* session, const VARIANT& value, OB_DATA_NODE* cell, bool asBlob) {
    if (value.type & VT_ARRAY) {
        if (asBlob && value.type == bytes_type) return putBytes(session, cell, value.array);
        return variantToArray(session, value, cell);
    }
    switch (value.type) {
    case VT_EMPTY:
    case VT_NULL: putObject(cell, nullptr, system_classes::OleObject::class_code); return done;
    case VT_I1: put(cell, static_cast<uint16_t>(value.int8), short_flags, type_integer); return done;
    case VT_I2: put(cell, value.uint16, short_flags, type_integer); return done;
    case VT_UI1: put(cell, value.uint8, short_flags, type_character); return done;
    case VT_UI2: put(cell, value.uint16, short_flags, type_unsignedinteger); return done;
    case VT_BOOL: put(cell, value.boolean != 0, short_flags, type_boolean); return done;
    case VT_I4:
    case VT_INT:
    case VT_ERROR: put(cell, value.uint32, long_flags, type_long); return done;
    case VT_UI4:
    case VT_UINT: put(cell, value.uint32, long_flags, type_unsignedlong); return done;
    case VT_I8: return putWhole(session, cell, value, value.int64);
    case VT_UI8: return value.int64 < 0 ? putExact(session, cell, value) : putWhole(session, cell, value, value.int64);
    case VT_R4: put(cell, __builtin_bit_cast(uint32_t, value.real), float_flags, type_real); return done;
    case VT_R8: return putDouble(session, cell, value.number);
    case VT_CY: {
        const uint64_t magnitude = value.currency < 0 ? -value.uint64 : value.uint64;
        if (magnitude >= first_with_too_many_digits) return putExact(session, cell, value);
        return putDouble(session, cell, static_cast<double>(value.currency) / 10000);
    }
    case VT_DECIMAL: return putExact(session, cell, value);
    case VT_DATE: {
        SH_TIME time;
        if (!KZOLE_DateToDateTime(value.date, &time)) return unsupported_value;
        return putData(cell, ob_dup_time(session, &time), type_datetime);
    }
    case VT_BSTR: return putText(session, cell, value.text);
    case VT_DISPATCH:
    case VT_UNKNOWN: return putOutsideObject(session, cell, value.unknown);
    default: return unsupported_value;
    }
}

// A variable for the length of a call, and the argument by which a function writes to it.
int32_t makeReference(obThis* session, OB_DATA_NODE* cell) {
    auto* variable = static_cast<OB_DATA_NODE*>(kzstg_alc(session->heap, sizeof(OB_DATA_NODE), session->lvalue_pool));
    if (variable) {
        *variable = *cell;
        if (variable->holdsObject() && variable->instance)
            ob_insert_instance_ref(session, variable->instance, &variable->instance);
        const RT_REFERENCE_TARGET target = {nullptr, variable};
        if (rtReferenceArgCreate(session, cell, &target)) return done;
        *cell = *variable;
        kzstg_fee(session->heap, variable);
    }
    ot_free_out_node(session, cell);
    return out_of_memory;
}

}   // namespace

// ---- dates

int32_t KZOLE_DateToDateTime(double date, SH_TIME* out) {
    if (!(std::fabs(date) < 1e7)) return 0;
    const auto day = static_cast<int32_t>(date);
    const auto time = static_cast<int64_t>(std::fabs(date - day) * microseconds_a_day + 0.5);
    SH_TIME first;
    shdtBuildTime(&first, 1900, 1, 1, 0, 0, 0, 0);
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
    const int32_t days = value->year == no_date ? 0 : shdtDiffDate(value, &first) + first_of_1900;
    if (value->hour == no_time) return days;
    const int64_t seconds = (value->hour * 60 + value->minute) * 60 + value->second;
    const double fraction = static_cast<double>(seconds * 1'000'000 + value->microseconds) / microseconds_a_day;
    return days < 0 ? days - fraction : days + fraction;
}

// ---- types

VARTYPE ole::variantTypeOf(uint16_t type) {
    switch (type) {
    case type_integer: return VT_I2;
    case type_unsignedinteger:
    case type_long: return VT_I4;
    case type_unsignedlong: return VT_I8;
    case type_real: return VT_R4;
    case type_double:
    case type_decimal: return VT_R8;
    case type_string: return VT_BSTR;
    case type_boolean: return VT_BOOL;
    case type_any: return VT_VARIANT;
    case type_blob:
    case type_character: return VT_UI1;
    case type_date:
    case type_time:
    case type_datetime: return VT_DATE;
    case system_classes::OleStorage::class_code: return VT_STORAGE;
    case system_classes::OleStream::class_code: return VT_STREAM;
    default: return isClass(type) ? VT_DISPATCH : VT_NULL;
    }
}

uint16_t ole::valueTypeOf(VARTYPE type) {
    switch (type) {
    case VT_EMPTY:
    case VT_NULL:
    case VT_VARIANT: return type_any;
    case VT_I1:
    case VT_I2: return type_integer;
    case VT_INT:
    case VT_I4:
    case VT_ERROR:
    case VT_I8: return type_long;
    case VT_R4: return type_real;
    case VT_R8:
    case VT_CY: return type_double;
    case VT_DECIMAL: return type_decimal;
    case VT_DATE: return type_datetime;
    case VT_BSTR:
    case VT_LPSTR:
    case VT_LPWSTR: return type_string;
    case VT_DISPATCH:
    case VT_UNKNOWN: return system_classes::OleObject::class_code;
    case VT_BOOL:
    case VT_BLOB_OBJECT: return type_boolean;
    case VT_UI1: return type_character;
    case VT_UI2: return type_unsignedinteger;
    case VT_UI4:
    case VT_UINT:
    case VT_UI8: return type_unsignedlong;
    case VT_BLOB: return type_blob;
    case VT_STREAM:
    case VT_STREAMED_OBJECT: return system_classes::OleStream::class_code;
    case VT_STORAGE:
    case VT_STORED_OBJECT: return system_classes::OleStorage::class_code;
    default: return type_void;
    }
}

uint16_t ole::valueTypeOf(ITypeInfo* info, const TYPEDESC& type, bool* isReference, bool* isArray) {
    const auto base = static_cast<VARTYPE>(type.type & VT_TYPEMASK);
    if (isReference && (type.type & VT_BYREF || base == VT_PTR)) *isReference = true;
    if (isArray && (type.type & VT_ARRAY || base == VT_SAFEARRAY || base == VT_CARRAY)) *isArray = true;
    if ((base == VT_PTR || base == VT_SAFEARRAY || base == VT_CARRAY) && type.pointed)
        return valueTypeOf(info, *type.pointed, isReference, isArray);
    if (base != VT_USERDEFINED) return valueTypeOf(base);
    Counted<ITypeInfo> named;
    const TYPEATTR* attributes = nullptr;
    if (!info || info->GetRefTypeInfo(type.reference, named.out()) < 0 || named->GetTypeAttr(&attributes) < 0)
        return type_void;
    switch (attributes->kind) {
    case TKIND_ENUM: return type_integer;
    case TKIND_RECORD:
    case TKIND_DISPATCH:
    case TKIND_COCLASS: return system_classes::OleObject::class_code;
    case TKIND_ALIAS: return valueTypeOf(named.get(), attributes->alias.type, isReference, isArray);
    default: return type_void;
    }
}

// ---- the conversions

int32_t KZOLE_VariantToObData(obThis* session, const VARIANT* value, OB_DATA_NODE* cell, int32_t asBlob) try {
    if (!session || !value || !cell) return unsupported_value;
    if (!(value->type & VT_BYREF)) return convertIn(session, *value, cell, asBlob);
    VARIANT copy = {};
    if (VariantCopyInd(&copy, value) < 0) return unsupported_value;
    const int32_t result = convertIn(session, copy, cell, asBlob);
    VariantClear(&copy);
    return result ? result : makeReference(session, cell);
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_ObDataToVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, int32_t wrapObjects) try {
    if (!session || !cell || !out) return unsupported_value;
    const bool isReference = cell->isReference();
    const int32_t result = convertOut(session, resolved(session, cell), out, wrapObjects, isReference);
    if (!result && isReference) out->type |= VT_BYREF;
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_ObDataToTypedVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, const ELEMDESC* parameter,
                                   int32_t* byVariant) try {
    if (!session || !cell || !out || !parameter || !byVariant) return unsupported_value;
    const TYPEDESC* type = &parameter->type;
    bool isReference = parameter->flags & PARAMFLAG_FOUT || type->type & VT_BYREF;
    if (type->type == VT_PTR && type->pointed) {
        type = type->pointed;
        isReference |= type->type != VT_USERDEFINED;   // to an interface: that is the object itself
    }
    const auto wanted = static_cast<VARTYPE>(type->type & ~VT_BYREF);
    if (const int32_t result = convertOut(session, resolved(session, cell), out, true, isReference)) return result;
    if ((wanted == VT_I1 || wanted == VT_UI1) && out->type == VT_BSTR) {
        const uint8_t first = SysStringLen(out->text) ? static_cast<uint8_t>(*out->text) : uint8_t{0};
        VariantClear(out);
        out->type = VT_UI1;
        out->uint8 = first;
    }
    // What can't be converted goes as it is: the object may still take it.
    if (wanted != VT_VARIANT && wanted != out->type && out->type != VT_NULL && valueTypeOf(wanted) != type_void)
        VariantChangeType(out, out, wanted);
    if (isReference && wanted == VT_VARIANT) *byVariant = 1;
    if (isReference && wanted != VT_VARIANT) out->type |= VT_BYREF;
    return done;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t ole::giveResult(obThis* session, const VARIANT& value) {
    if (value.type == VT_R8) {
        ot_set_return_double(session, &value.number, 0);
        return done;
    }
    if (value.type & VT_BYREF) {
        VARIANT copy = {};
        if (VariantCopyInd(&copy, &value) < 0) return unsupported_value;
        const int32_t result = giveResult(session, copy);
        VariantClear(&copy);
        return result;
    }
    OB_DATA_NODE cell = {};
    const int32_t result = convertIn(session, value, &cell, value.type == bytes_type);
    if (!result) ot_set_return_val(session, &cell);
    return result;
}

// ---- arguments by reference

namespace {

// The packet's place takes the value over.
int32_t storeThrough(obThis* session, OT_REFPAK* packet, OB_DATA_NODE& value) {
    const bool null = value.isNull();
    if (value.isArray()) {
        ot_assign_ref_array(session, packet, value.array, null, value.type);
        return done;
    }
    switch (value.type) {
    case type_integer: ot_assign_ref_int(session, packet, value.integer, null); break;
    case type_unsignedinteger: ot_assign_ref_uint(session, packet, value.unsignedInteger, null); break;
    case type_long: ot_assign_ref_long(session, packet, value.longValue, null); break;
    case type_unsignedlong: ot_assign_ref_ulong(session, packet, value.value, null); break;
    case type_real: ot_assign_ref_float(session, packet, value.real, null); break;
    case type_boolean: ot_assign_ref_bool(session, packet, value.unsignedInteger, null); break;
    case type_character: ot_assign_ref_char(session, packet, value.character, null); break;
    case type_string: ot_assign_ref_string(session, packet, value.text, null); break;
    case type_blob: ot_assign_ref_blob(session, packet, value.blob, null); break;
    case type_decimal: ot_assign_ref_dec(session, packet, value.decimal, null); break;
    case type_date: ot_assign_ref_date(session, packet, value.time, null); break;
    case type_time: ot_assign_ref_time(session, packet, value.time, null); break;
    case type_datetime: ot_assign_ref_datetime(session, packet, value.time, null); break;
    case type_double:
        ot_assign_ref_double(session, packet, null ? 0 : *value.number, null);
        ot_free_out_node(session, &value);
        break;
    default: return ot_assign_ref_obinst(session, packet, value.instance, null, value.type) ? done : not_converted_back;
    }
    return done;
}

int32_t copyBack(obThis* session, const VARIANT& value, OT_REFPAK* packet) {
    OB_DATA_NODE* target = references::target(session, packet);
    if (!target) return not_converted_back;
    const uint16_t declared = packet->type;
    if (value.type & VT_ARRAY && target->isArray() && target->type != type_blob)
        return variantIntoArray(session, value, target);
    if (value.type == VT_EMPTY || value.type == VT_NULL) {
        OB_DATA_NODE null = {{0}, static_cast<uint16_t>(pointer_flags | cell_null), declared};
        return storeThrough(session, packet, null);
    }
    // An object in the variable drives the new one: whoever else has it sees the same.
    if ((value.type == VT_DISPATCH || value.type == VT_UNKNOWN) && value.unknown && target->holdsObject())
        if (KZROIDISPATCHER* dispatcher = dispatcherOf(session, target->instance))
            return value.unknown == dispatcher->dispatch() ? int32_t{done} : dispatcher->assign(value.unknown);

    VARIANT converted = {};
    const VARTYPE wanted = variantTypeOf(declared);
    const bool isExact = declared == type_decimal && (value.type == VT_DECIMAL || value.type == VT_CY);
    const bool staysSo = declared == type_any || declared == type_blob || isExact;
    if ((staysSo ? VariantCopy(&converted, &value) : VariantChangeType(&converted, &value, wanted)) < 0)
        return not_converted_back;
    OB_DATA_NODE cell = {};
    cell.type = declared;   // numbers become decimals for one
    int32_t result = convertIn(session, converted, &cell, declared == type_blob);
    VariantClear(&converted);
    if (result) return result;
    if (cell.type == type_datetime && (declared == type_date || declared == type_time)) {
        if (declared == type_date)
            cell.time->hour = no_time;
        else
            cell.time->year = no_date;
        cell.type = declared;
    }
    return storeThrough(session, packet, cell);
}

}   // namespace

int32_t KZOLE_CopyBackByRefArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument) try {
    if (!session || !value || !argument) return not_converted_back;
    const int32_t result =
        argument->isReference() && argument->reference ? copyBack(session, *value, argument->reference) : int32_t{done};
    VariantClear(value);
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_CleanUpOLEToKZCallArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument,
                                         int32_t wrapObjects) try {
    if (!session || !value || !argument || !argument->isReference() || !argument->reference) return done;
    OB_DATA_NODE* variable = references::target(session, argument->reference);
    rtReferenceArgFree(session, argument);
    if (!variable) return not_converted_back;
    VARIANT stored = {};
    int32_t result = convertOut(session, variable, &stored, wrapObjects, false);
    if (!result && VariantPutInd(value, &stored) < 0) result = not_converted_back;
    VariantClear(&stored);
    ot_free_out_node(session, variable);
    kzstg_fee(session->heap, variable);
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_CheckFuncConvertToBlob(obThis* session, ob_obinst* instance, const char* function, int32_t count,
                                     const VARIANT* arguments, int32_t* flags) try {
    bool hasBytes = false;
    for (int32_t i = 0; i < count; ++i) {
        const VARIANT* argument = &arguments[i];
        if (argument->type == (VT_BYREF | VT_VARIANT) && argument->variant) argument = argument->variant;
        flags[i] = (argument->type & ~VT_BYREF) == bytes_type;
        hasBytes |= flags[i] != 0;
    }
    if (!hasBytes) return done;

    uint16_t routines = 0, functions, events;
    int32_t found = 0;
    std::vector<bool> blobs(static_cast<size_t>(count));
    rtRoutineCount(session, no_class_id, instance, class_of_instance, 0, &routines, &functions, &events);
    for (uint16_t row = 0; row < routines; ++row) {
        RT_ROUTINE_INFO info;
        if (!rtRoutineInfo(session, no_class_id, instance, class_of_instance, 0, ob_vtable_id{row}, &info)) continue;
        if (!info.isEvent && info.argumentCount == static_cast<uint32_t>(count) && _stricmp(info.name, function) == 0) {
            ++found;
            for (uint32_t i = 0; i < info.argumentCount; ++i) blobs[i] = info.arguments[i].type == type_blob;
        }
        rt_free_call_info_values(session, &info);
    }
    for (int32_t i = 0; i < count; ++i) flags[i] = flags[i] && found == 1 && blobs[static_cast<size_t>(count - 1 - i)];
    return done;
} catch (const std::exception&) {
    return out_of_memory;
}

HRESULT KZOLE_GetDefaultValueString(obThis* session, ob_obinst* instance, char** out) {
    *out = nullptr;
    const KZROIDISPATCHER* dispatcher = dispatcherOf(session, instance);
    if (!dispatcher || !dispatcher->dispatch()) return E_FAIL;
    VARIANT object = {}, text = {};
    object.type = VT_DISPATCH;
    object.dispatch = dispatcher->dispatch();
    OB_DATA_NODE cell;
    if (VariantChangeType(&text, &object, VT_BSTR) < 0) return E_FAIL;
    const int32_t result = putText(session, &cell, text.text);
    VariantClear(&text);
    if (result) return E_FAIL;
    *out = cell.text;
    return S_OK;
}
