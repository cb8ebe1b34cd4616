/*
 * Carries whole values and call arguments between scripts and automation, on top of the tables in
 * value_types. Plain values pass through convertOut and convertIn, which hand arrays on and leave
 * single values to the table. An argument by reference needs a pair of calls. For a call into a
 * script, KZOLE_VariantToObData makes a variable that KZOLE_CleanUpOLEToKZCallArgument stores back
 * and frees; for a call out of one, KZOLE_CopyBackByRefArgument writes the changed variant into
 * the script's variable. DeclaredArguments then fits values to what a script's function declares,
 * where automation has fewer types.
 */
#include "ole/values.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <span>

#include "native/members.h"
#include "objmgr/classes/classes.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "ole/arrays.h"
#include "ole/dispatcher.h"
#include "ole/status.h"
#include "ole/system_classes.h"
#include "ole/value_types.h"

using namespace ole;
using platform::Counted;

namespace {

// Null for a packet that leads nowhere.
OB_DATA_NODE* resolved(obThis* session, OB_DATA_NODE* cell) {
    // A reference without a packet gives null too, so callers have to test the answer; convertOut
    // does it for them.
    return !cell->isReference() ? cell : cell->reference ? references::target(session, cell->reference) : nullptr;
}

int32_t putBytes(obThis* session, OB_DATA_NODE* cell, SAFEARRAY* array) {
    void* bytes = nullptr;
    VARTYPE type;
    // The variant's type was checked by the caller, but the array has a type of its own, and that
    // one decides how long its items are.
    if (SafeArrayGetVartype(array, &type) < 0 || type != VT_UI1) return unsupported_value;
    SafeArrayAccessData(array, &bytes);
    const uint32_t length = itemCount(array);
    OB_BLOB* blob = ob_alloc_blob(session, length);
    if (!blob) return out_of_memory;
    if (length) std::memcpy(blob->bytes(), bytes, length);
    cell->set(nearAddress(blob), pointer_flags, type_blob);
    return done;
}

int32_t convertIn(obThis* session, const VARIANT& value, OB_DATA_NODE* cell, bool asBlob) {
    // Bytes can be a blob or an array of characters, and the value itself doesn't tell which.
    // Without `asBlob` they take the next line, like other arrays.
    if (asBlob && value.type == bytes_type) return putBytes(session, cell, value.array);
    if (value.type & VT_ARRAY) return variantToArray(session, value, cell);
    const IncomingType type = incomingType(value.type);
    return type.take ? type.take(session, value, cell) : int32_t{unsupported_value};
}

// A variable rounds what is stored in it, unless it has all places.
void keepPlaces(OB_DATA_NODE& variable) {
    if (variable.type == type_decimal) variable.flags |= all_places << 1;
}

// A variable for the length of a call, and the argument by which a function writes to it.
int32_t makeReference(obThis* session, OB_DATA_NODE* cell) {
    // This memory outlives the function: KZOLE_CleanUpOLEToKZCallArgument gives it back after the
    // call, from the same heap.
    auto* variable = static_cast<OB_DATA_NODE*>(kzstg_alc(session->heap, sizeof(OB_DATA_NODE), session->lvalue_pool));
    if (variable) {
        *variable = *cell;
        keepPlaces(*variable);
        if (variable->holdsObject() && variable->instance)
            ob_insert_instance_ref(session, variable->instance, &variable->instance);
        // From here on the variable has the value, and the cell becomes the reference that leads
        // to it.
        const RT_REFERENCE_TARGET target = {nullptr, variable};
        if (rtReferenceArgCreate(session, cell, &target)) return done;
        *cell = *variable;
        // Only the variable's memory goes here. The value is back in the cell and is freed below,
        // just as when there was no memory for a variable.
        kzstg_fee(session->heap, variable);
    }
    ot_free_out_node(session, cell);
    return out_of_memory;
}

// Tells beside the type whether the value comes by reference, or in an array.
uint16_t valueTypeOf(ITypeInfo* info, const TYPEDESC& type, Parameter& parameter) {
    const auto base = static_cast<VARTYPE>(type.type & VT_TYPEMASK);
    const bool isArray = base == VT_SAFEARRAY || base == VT_CARRAY;
    // The marks are gathered over all levels, so they are added to and not set: a pointer to an
    // array of texts ends as type_string with both marks.
    parameter.isReference |= type.type & VT_BYREF || base == VT_PTR;
    parameter.isArray |= type.type & VT_ARRAY || isArray;
    if ((base == VT_PTR || isArray) && type.pointed) return valueTypeOf(info, *type.pointed, parameter);
    if (base != VT_USERDEFINED) return incomingType(base).type;

    // A type with a name has to be looked up in the description that mentions it. Without one, or
    // when the lookup fails, the type stays unknown.
    Counted<ITypeInfo> named;
    const TYPEATTR* attributes = nullptr;
    if (!info || info->GetRefTypeInfo(type.reference, named.out()) < 0 || named->GetTypeAttr(&attributes) < 0)
        return type_void;
    switch (attributes->kind) {
    case TKIND_ENUM: return type_integer;
    case TKIND_RECORD:
    case TKIND_DISPATCH:
    case TKIND_COCLASS: return system_classes::OleObject::class_code;
    // An alias may name further types, and their numbers hold in its own description. So the
    // search goes on with `named` and not with `info`.
    case TKIND_ALIAS: return valueTypeOf(named.get(), attributes->alias.type, parameter);
    default: return type_void;
    }
}

}   // namespace

Parameter ole::parameterOf(ITypeInfo* info, const ELEMDESC& declared) {
    const bool goesOut = declared.flags & PARAMFLAG_FOUT;
    Parameter parameter{type_void, goesOut};
    parameter.type = valueTypeOf(info, declared.type, parameter);
    // A type that scripts don't have is no reason to refuse the function: the parameter takes any
    // value.
    if (parameter.type == type_void) parameter.type = type_any;
    // VT_PTR has set the mark before the type behind it was known to be an object. It stays for a
    // parameter that goes out, since there the object itself may be exchanged.
    if (parameter.type == system_classes::OleObject::class_code && !goesOut)
        parameter.isReference = false;   // a pointer to an object is the object
    return parameter;
}

// ---- the conversions

int32_t ole::convertOut(obThis* session, OB_DATA_NODE* cell, VARIANT* out, bool wrapObjects, bool asDeclared) {
    *out = {};
    if (!cell) return unsupported_value;
    // A variable of type any that has been given nothing yet counts as null.
    if (cell->isNull() || (cell->type == type_any && !cell->isArray())) {
        out->type = VT_NULL;
        return done;
    }
    if (cell->isArray()) return arrayToVariant(session, cell, out, wrapObjects);
    const OutgoingType type = outgoingType(cell->type);
    if (!type.give) return unsupported_value;
    // Has to be set before the give function runs, which relies on it or replaces it.
    out->type = type.type;
    const void* data = types::hasData(*cell) ? ot_get_valptr(session, cell) : nullptr;
    if (const int32_t result = type.give(session, *cell, data, out, wrapObjects)) {
        // The function may have left a type without a value. VT_EMPTY keeps a later VariantClear
        // from freeing something that isn't there.
        out->type = VT_EMPTY;
        return result;
    }
    // Whoever writes to a variable needs the range of its declared type: an unsigned integer of 7
    // by reference stays VT_I4, so that 40000 can come back. A type that the give function has
    // chosen is left alone as well.
    if (!asDeclared && out->type == type.type && type.singleType != type.type)
        VariantChangeType(out, out, type.singleType);   // else it stays as it is
    return done;
}

int32_t KZOLE_VariantToObData(obThis* session, const VARIANT* value, OB_DATA_NODE* cell, int32_t asBlob) try {
    if (!session || !value || !cell) return unsupported_value;
    if (!(value->type & VT_BYREF)) return convertIn(session, *value, cell, asBlob);
    // VariantCopyInd follows the pointer, so the conversion sees a plain value. The result is then
    // put behind a reference of the script's kind.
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
    // The flag is a mark for the caller: *out still holds the value itself and no pointer to it.
    if (!result && isReference) out->type |= VT_BYREF;
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_ObDataToTypedVariant(obThis* session, OB_DATA_NODE* cell, VARIANT* out, const ELEMDESC* parameter,
                                   int32_t* byVariant) try {
    if (!session || !cell || !out || !parameter || !byVariant) return unsupported_value;
    const TYPEDESC* type = &parameter->type;
    // A parameter may be by reference in three ways: by its direction, by the flag in its type, or
    // as a pointer, which is looked at next.
    bool isReference = parameter->flags & PARAMFLAG_FOUT || type->type & VT_BYREF;
    if (type->type == VT_PTR && type->pointed) {
        type = type->pointed;
        isReference |= type->type != VT_USERDEFINED;   // to an interface: that is the object itself
    }
    const auto wanted = static_cast<VARTYPE>(type->type & ~VT_BYREF);
    if (const int32_t result = convertOut(session, resolved(session, cell), out, true, isReference)) return result;
    // A text for a parameter of one byte gives its first character: "Yes" becomes 89, and an empty
    // text 0. VariantChangeType would try to read a number in it. The character is taken before
    // VariantClear frees the text.
    if ((wanted == VT_I1 || wanted == VT_UI1) && out->type == VT_BSTR) {
        const uint8_t first = SysStringLen(out->text) ? static_cast<uint8_t>(*out->text) : uint8_t{0};
        VariantClear(out);
        out->type = VT_UI1;
        out->uint8 = first;
    }
    // What can't be converted goes as it is: the object may still take it.
    if (wanted != VT_VARIANT && wanted != out->type && out->type != VT_NULL && incomingType(wanted).type != type_void)
        VariantChangeType(out, out, wanted);
    // This is the only place that writes *byVariant, and only for a reference to a variant, so the
    // caller has to set it to 0 before the call.
    if (isReference && wanted == VT_VARIANT) *byVariant = 1;
    // Comes after the conversions, because they compare and change the plain type.
    if (isReference && wanted != VT_VARIANT) out->type |= VT_BYREF;
    return done;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t ole::giveResult(obThis* session, const VARIANT& value, ob_obinst** object) {
    // A double is passed on by its address and needs no copy on the session's heap.
    if (value.type == VT_R8) {
        ot_set_return_double(session, &value.number, 0);
        return done;
    }
    if (value.type & VT_BYREF) {
        VARIANT copy = {};
        if (VariantCopyInd(&copy, &value) < 0) return unsupported_value;
        // The copy is no reference any more, so this second pass goes on to the conversion below.
        const int32_t result = giveResult(session, copy, object);
        VariantClear(&copy);
        return result;
    }
    OB_DATA_NODE cell = {};
    // A result has no declaration to ask, so an array of bytes is taken as a blob.
    const int32_t result = convertIn(session, value, &cell, value.type == bytes_type);
    // *object is written for an object alone; a caller who looks at it has to put null there
    // first.
    if (cell.holdsObject()) *object = cell.instance;
    if (!result) ot_set_return_val(session, &cell);
    return result;
}

int32_t ole::convertFor(obThis* session, const VARIANT& value, uint16_t declared, OB_DATA_NODE* cell) {
    *cell = {};
    // putDouble reads this type and is the one that makes the decimal.
    cell->type = declared;   // a double becomes a decimal for one
    // For decimals the table says VT_R8, which would cut long numbers; VT_DECIMAL keeps their
    // digits.
    const VARTYPE wanted = declared == type_decimal ? VARTYPE{VT_DECIMAL} : outgoingType(declared).type;
    // These values go straight to convertIn. Others are first made into the type that the
    // declaration has outside: the number 7 for a string becomes the text "7", and what can't be
    // converted ends as not_converted_back.
    const bool staysSo = declared == type_any || declared == type_blob || value.type == wanted ||
                         (declared == type_decimal && value.type == VT_R8);
    VARIANT converted = {};
    if (!staysSo && VariantChangeType(&converted, &value, wanted) < 0) return not_converted_back;
    const int32_t result = convertIn(session, staysSo ? value : converted, cell, declared == type_blob);
    VariantClear(&converted);
    // Automation has one type for moments, which arrives as a datetime. A declared date or time
    // still has to be made of it.
    if (!result) settleMoment(session, *cell, declared);
    return result;
}

void ole::settleMoment(obThis* session, OB_DATA_NODE& cell, uint16_t declared) {
    // Works on a datetime in three shapes: behind a reference, as an array, or alone. Other values
    // stay as they are.
    if ((declared != type_date && declared != type_time) || cell.isNull()) return;
    if (cell.isReference()) {
        OB_DATA_NODE* variable = resolved(session, &cell);
        if (!variable || variable->type != type_datetime) return;
        settleMoment(session, *variable, declared);
        // The packet repeats the type of its variable, so both have to change together.
        cell.reference->type = variable->type;
    } else if (cell.type == type_datetime && cell.isArray()) {
        ob_narray* source = cell.array;
        const std::span<const OB_ARRAY_DIM> bounds(source->isBounded() ? source->bounds() : nullptr,
                                                   source->isBounded() ? source->dimensions : 0u);
        // The new array is made while the old one is still whole. If that fails, the cell keeps
        // its datetimes.
        ob_narray* made = values::converted(session, source, declared, bounds);
        if (!made) return;
        const uint32_t count = ot_array_num_items(session, made);
        for (uint32_t i = 0; i < count; ++i)
            if (OB_DATA_NODE* item = ot_array_index(session, made, i)) settleMoment(session, *item, declared);
        ot_free_out_node(session, &cell);
        cell.set(nearAddress(made), array_flags, declared);
    } else if (cell.type == type_datetime) {
        // Strikes out the half that the declared type doesn't have, in the record itself. No new
        // one is needed, as the three types share it.
        if (declared == type_date)
            cell.time->hour = no_time;
        else
            cell.time->year = no_date;
        cell.type = declared;
    }
}

// ---- arguments by reference

namespace {

// The packet's place takes the value over.
int32_t storeThrough(obThis* session, OT_REFPAK* packet, OB_DATA_NODE& value) {
    const bool null = value.isNull();
    // Has to come before the switch: the type of an array is that of its items and would lead to
    // the function for a single value.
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
        // The number is passed by value here, so the record it came from stays with this function
        // and is freed next. A null one has no number to read.
        ot_assign_ref_double(session, packet, null ? 0 : *value.number, null);
        ot_free_out_node(session, &value);
        break;
    // What is left are classes. The place may refuse an object, and then nothing has been copied
    // back.
    default: return ot_assign_ref_obinst(session, packet, value.instance, null, value.type) ? done : not_converted_back;
    }
    return done;
}

int32_t copyBack(obThis* session, const VARIANT& value, OT_REFPAK* packet) {
    OB_DATA_NODE* target = references::target(session, packet);
    if (!target) return not_converted_back;
    const uint16_t declared = packet->type;
    // An array is written into the one that the script has already, and isn't put in its place.
    // Bytes for a blob variable don't come this way, as that isn't an array; convertFor makes a
    // blob of them.
    if (value.type & VT_ARRAY && target->isArray() && target->type != type_blob)
        return variantIntoArray(session, value, target);
    if (value.type == VT_EMPTY || value.type == VT_NULL) {
        // The null has the declared type, because storeThrough chooses by it.
        OB_DATA_NODE null = {{0}, static_cast<uint16_t>(pointer_flags | cell_null), declared};
        return storeThrough(session, packet, null);
    }
    // An object in the variable drives the new one: whoever else has it sees the same.
    if ((value.type == VT_DISPATCH || value.type == VT_UNKNOWN) && value.unknown && target->holdsObject())
        if (KZROIDISPATCHER* dispatcher = dispatcherOf(session, target->instance))
            return value.unknown == dispatcher->dispatch() ? int32_t{done} : dispatcher->assign(value.unknown);

    OB_DATA_NODE cell;
    if (const int32_t result = convertFor(session, value, declared, &cell)) return result;
    return storeThrough(session, packet, cell);
}

}   // namespace

int32_t KZOLE_CopyBackByRefArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument) try {
    if (!session || !value || !argument) return not_converted_back;
    // An argument by value has nothing to bring back and counts as done.
    const int32_t result =
        argument->isReference() && argument->reference ? copyBack(session, *value, argument->reference) : int32_t{done};
    // The variant is used up in both cases, so the caller mustn't clear or read it again.
    VariantClear(value);
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

int32_t KZOLE_CleanUpOLEToKZCallArgument(obThis* session, VARIANT* value, OB_DATA_NODE* argument,
                                         int32_t wrapObjects) try {
    if (!session || !value || !argument || !argument->isReference() || !argument->reference) return done;
    // The variable is found through the packet, so this has to happen before the packet is freed.
    OB_DATA_NODE* variable = references::target(session, argument->reference);
    rtReferenceArgFree(session, argument);
    if (!variable) return not_converted_back;
    VARIANT stored = {};
    int32_t result = convertOut(session, variable, &stored, wrapObjects, false);
    if (!result && VariantPutInd(value, &stored) < 0) result = not_converted_back;
    VariantClear(&stored);
    // Ends what makeReference began: first what the variable holds, then its own memory. This is
    // done even when the value couldn't be stored.
    ot_free_out_node(session, variable);
    kzstg_fee(session->heap, variable);
    return result;
} catch (const std::exception&) {
    return out_of_memory;
}

// ---- arguments of others, for functions of scripts

namespace {

VARTYPE typeBehind(const VARIANT& value) {
    // Follows one step to a variant behind the value. With a null pointer there is nothing to
    // follow, and the outer type is used.
    const VARIANT& own = value.type == (VT_BYREF | VT_VARIANT) && value.variant ? *value.variant : value;
    return own.type & ~VT_BYREF;
}

uint16_t typeOf(const OB_DATA_NODE& declared) {
    // An array of blobs is no blob. Without this, isBlob would say yes, and the bytes would be
    // taken for a single one.
    return declared.isArray() && declared.type == type_blob ? uint16_t{type_void} : declared.type;
}

}   // namespace

DeclaredArguments::DeclaredArguments(const OB_DATA_NODE& field, uint16_t group) : types_{{{typeOf(field), group}}} {}

// A name may stand for several functions, so a position has a list of types, one from each
// function with this name and count. Events don't count, and upper and lower case are the same.
// When nothing matches, the lists stay empty and values aren't changed.
DeclaredArguments::DeclaredArguments(obThis* session, ob_obinst* instance, const char* function, uint32_t count)
    : types_(count) {
    native::eachRoutine(session, instance, [&](const RT_ROUTINE_INFO& info) {
        if (!info.isEvent && info.argumentCount == count && _stricmp(info.name, function) == 0)
            for (uint32_t i = 0; i < count; ++i) types_[i].push_back({typeOf(info.arguments[i]), info.groupId});
    });
}

bool DeclaredArguments::isBlob(uint32_t position) const {
    // With two functions to choose from, the answer is no even if both take a blob there.
    return types_[position].size() == 1 && types_[position][0].type == type_blob;
}

void DeclaredArguments::settle(obThis* session, OB_DATA_NODE& cell, uint32_t position, uint16_t* group) const {
    const std::vector<Type>& types = types_[position];
    const auto has = [&](uint16_t type) { return std::ranges::find(types, type, &Type::type) != types.end(); };
    // A datetime is cut down only if no function could take it whole. With one function for a date
    // and one for a datetime it stays; with one for a date and one for a time it becomes a date.
    if (!has(type_datetime) && !has(type_any) && (has(type_date) || has(type_time)))
        settleMoment(session, cell, has(type_date) ? type_date : type_time);

    OB_DATA_NODE* value = resolved(session, &cell);
    // The rest needs a single candidate, as a number alone doesn't tell which function is meant.
    if (types.size() != 1 || !value || value->isNull() || value->isArray() || !types::isNumeric(value->type)) return;
    const auto [type, typeGroup] = types[0];
    const bool isItem = isClass(type) && ob_is_class_enum(session, {typeGroup, type});
    // An item of an enumeration is made by value and by reference, a decimal only behind a
    // reference.
    if (!isItem && !(type == type_decimal && cell.isReference())) return;
    // The converter puts new data into the cell. This copy remembers the old data, which is freed
    // once the conversion has worked; if it fails, the value stays as it was.
    const OB_DATA_NODE old = *value;
    const uint16_t wanted = isItem ? uint16_t{type_integer} : type;
    if (value->type != wanted) {
        const OT_CONVERTER convert = ot_conversion_matrix[value->type][wanted];
        if (!convert || !convert(session, value)) return;
        ot_free_val_ptr(session, const_cast<OB_DATA_NODE*>(&old));
    }
    keepPlaces(*value);
    // An item is a short integer with a flag, and has the enumeration as its type. So a long of 2
    // is first converted to an integer and then renamed.
    if (isItem) value->set(value->unsignedInteger, short_flags | cell_enum, type);
    if (isItem && group) *group = typeGroup;
    if (cell.isReference()) cell.reference->type = type;
    if (cell.isReference() && isItem) cell.reference->group = typeGroup;
}

bool DeclaredArguments::matterFor(const VARIANT& value) {
    const VARTYPE type = typeBehind(value);
    // The mask takes the array flag off, so arrays of dates count as well as single ones.
    return type == bytes_type || (type & VT_TYPEMASK) == VT_DATE;
}

int32_t KZOLE_CheckFuncConvertToBlob(obThis* session, ob_obinst* instance, const char* function, int32_t count,
                                     const VARIANT* arguments, int32_t* flags) try {
    bool hasBytes = false;
    for (int32_t i = 0; i < count; ++i) {
        // A first mark for bytes; whether they are to be a blob is settled below.
        flags[i] = typeBehind(arguments[i]) == bytes_type;
        hasBytes |= flags[i] != 0;
    }
    // Spares the search through the functions of the object when no argument has bytes.
    if (!hasBytes) return done;
    const DeclaredArguments declared(session, instance, function, static_cast<uint32_t>(count));
    // Automation passes arguments last to first: of three, arguments[0] belongs to position 2.
    for (int32_t i = 0; i < count; ++i) flags[i] = flags[i] && declared.isBlob(static_cast<uint32_t>(count - 1 - i));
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
    // Lent for the conversion without a reference of its own, which is why `object` isn't cleared
    // afterwards.
    object.dispatch = dispatcher->dispatch();
    // Asked for a text, VariantChangeType reads the default property of the object.
    if (VariantChangeType(&text, &object, VT_BSTR) < 0) return E_FAIL;
    *out = newText(session, text.text);
    VariantClear(&text);
    return *out ? S_OK : E_FAIL;
}
