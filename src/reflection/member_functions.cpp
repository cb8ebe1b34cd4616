// What scripts ask of functions, events, variables and their arrays.

#include "class_fields.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"
#include "reflection/answers.h"

using namespace reflection;
using namespace sysfunc;

namespace {

// These codes name the script class of a result and stand beside the C++ type in the template
// argument. The two must describe the same kind of thing, as VariableDefinition does with
// variable_definition and ArrayBoundsDefinition with bounds_definition.
constexpr ob_class_hndl type_definition = system_classes::TypeDefinition::class_code,
                        variable_definition = system_classes::VariableDefinition::class_code,
                        bounds_definition = system_classes::ArrayBounds::class_code,
                        cardinality_definition = system_classes::VariableCardinalityDefinition::class_code;

}   // namespace

// ---- functions and events

SYSTEM_FUNCTION(ScriptDef_GetName) {
    return answerText(session, &ScriptDefinition::getName);
}
SYSTEM_FUNCTION(ScriptDef_GetReturnType) {
    // The script definition keeps this type description after the first successful request, so the
    // pointer is borrowed and must not be deleted here.
    return answerObject<TypeDefinition>(session, &ScriptDefinition::getReturnType, type_definition);
}
SYSTEM_FUNCTION(ScriptDef_GetKind) {
    // A plain number leaves here, not an enumerated item as from ScriptDef_GetAccess.
    return answerUnsigned<int32_t>(session, &ScriptDefinition::getKind);
}
SYSTEM_FUNCTION(ScriptDef_GetSource) {
    return answerText(session, &ScriptDefinition::getSource);
}
SYSTEM_FUNCTION(ScriptDef_GetIsScripted) {
    return answerBoolean(session, &ScriptDefinition::getIsScripted);
}
SYSTEM_FUNCTION(ScriptDef_GetIsLocallyScripted) {
    return answerBoolean(session, &ScriptDefinition::getIsLocallyScripted);
}
SYSTEM_FUNCTION(ScriptDef_GetIsLocallyDefined) {
    return answerBoolean(session, &ScriptDefinition::getIsLocallyDefined);
}
SYSTEM_FUNCTION(ScriptDef_GetExternalUserFunction) {
    // Functions of another kind than routine_dll give an empty text and still count as answered.
    return answerText(session, &ScriptDefinition::getExternalUserFunction);
}
SYSTEM_FUNCTION(ScriptDef_GetSystemFunction) {
    return answerText(session, &ScriptDefinition::getSystemFunction);
}
SYSTEM_FUNCTION(ScriptDef_GetIsRPCFunction) {
    return answerBoolean(session, &ScriptDefinition::getIsRPCFunction);
}
SYSTEM_FUNCTION(ScriptDef_GetAliasName) {
    return answerText(session, &ScriptDefinition::getAliasName);
}
SYSTEM_FUNCTION(ScriptDef_GetEventIdName) {
    return answerText(session, &ScriptDefinition::getEventIdName);
}
SYSTEM_FUNCTION(ScriptDef_GetEventId) {
    // A script without an event id and a prototype that is gone both put -1 in the number; the
    // getter's result code tells them apart.
    return answerLong(session, &ScriptDefinition::getEventId);
}
SYSTEM_FUNCTION(ScriptDef_GetIsExternalEvent) {
    return answerBoolean(session, &ScriptDefinition::getIsExternalEvent);
}
SYSTEM_FUNCTION(ScriptDef_GetAccess) {
    // getAccess has already turned the stored access into a position among the items, so the order
    // of member_access_items and the table in getAccess must change together.
    return answerItem(session, &ScriptDefinition::getAccess, member_access_items);
}
SYSTEM_FUNCTION(ScriptDef_GetArgument) {
    return answerListItem<VariableDefinition>(session, count, &ScriptDefinition::getArgument, variable_definition);
}
SYSTEM_FUNCTION(ScriptDef_GetArgumentList) {
    // The count and the getter must belong to the same list, since the getter takes indexes from 0
    // up to that count.
    return answerList<VariableDefinition>(session, &ScriptDefinition::getArgumentCount, &ScriptDefinition::getArgument,
                                          variable_definition);
}
SYSTEM_FUNCTION(ScriptDef_ArgsUpperBound) {
    // getArgumentCount reports a missing prototype as -1 with S_OK, so the number and not the
    // result code carries that case.
    return answerUpperBound(session, count, &ScriptDefinition::getArgumentCount);
}
SYSTEM_FUNCTION(ScriptDef_GetLocalVariable) {
    return answerListItem<VariableDefinition>(session, count, &ScriptDefinition::getLocal, variable_definition);
}
SYSTEM_FUNCTION(ScriptDef_GetLocalVariableList) {
    // Both getters load the locals when that hasn't been done, so it doesn't matter which of them
    // runs first.
    return answerList<VariableDefinition>(session, &ScriptDefinition::getLocalCount, &ScriptDefinition::getLocal,
                                          variable_definition);
}
SYSTEM_FUNCTION(ScriptDef_LocsUpperBound) {
    return answerUpperBound(session, count, &ScriptDefinition::getLocalCount);
}

// ---- variables

SYSTEM_FUNCTION(VariableDef_GetName) {
    return answerText(session, &VariableDefinition::getName);
}
SYSTEM_FUNCTION(VariableDef_GetTypeInfo) {
    return answerObject<TypeDefinition>(session, &VariableDefinition::getType, type_definition);
}
SYSTEM_FUNCTION(VariableDef_GetCardinality) {
    return answerObject<CardinalityDefinition>(session, &VariableDefinition::getCardinality, cardinality_definition);
}
SYSTEM_FUNCTION(VariableDef_GetOverridesAncestorValue) {
    return answerBoolean(session, &VariableDefinition::getOverridesAncestorValue);
}
SYSTEM_FUNCTION(VariableDef_GetReadAccess) {
    return answerItem(session, &VariableDefinition::getReadAccess, member_access_items);
}
SYSTEM_FUNCTION(VariableDef_GetWriteAccess) {
    return answerItem(session, &VariableDefinition::getWriteAccess, member_access_items);
}
SYSTEM_FUNCTION(VariableDef_GetIsConstant) {
    return answerBoolean(session, &VariableDefinition::getIsConstant);
}
SYSTEM_FUNCTION(VariableDef_GetArgumentKind) {
    return answerItem(session, &VariableDefinition::getArgumentKind, argument_passing_items);
}
SYSTEM_FUNCTION(VariableDef_GetKind) {
    return answerItem(session, &VariableDefinition::getKind, variable_kind_items);
}
SYSTEM_FUNCTION(VariableDef_GetIsUserDefined) {
    return answerBoolean(session, &VariableDefinition::getIsUserDefined);
}
SYSTEM_FUNCTION(VariableDef_GetIsLocallyDefined) {
    return answerBoolean(session, &VariableDefinition::getIsLocallyDefined);
}
SYSTEM_FUNCTION(VariableDef_GetIsControl) {
    return answerBoolean(session, &VariableDefinition::getIsControl);
}

// A value of its own, since the constant belongs to the group. An array gives no value, nor does a variable of any type.
SYSTEM_FUNCTION(VariableDef_GetInitialValue) {
    VariableDefinition* described = bound_objects::current<VariableDefinition>(session);
    OB_DATA_NODE value = {};
    OB_GROUP* group = nullptr;
    const bool hasValue = described && described->getInitialValue(value, group) >= 0;
    // A null integer answers two cases: nothing could be read, for instance because no description
    // is bound, and the value has type void.
    if (!hasValue || value.type == type_void) return giveInteger(session, 0, true);
    if (value.isArray() || value.type == type_any) {
        // The call succeeds with no value set, which differs from the null integer above.
        ot_no_return_val(session);
        return 1;
    }
    // These flags tell about the variable's cell: its access, how it is passed and whether it was
    // initialised. The result is no such cell, so they go. The enumeration mark has to survive,
    // because it is read just below.
    value.flags &= static_cast<uint16_t>(~(cell_access | cell_passing | cell_initialised));
    if (value.isClassType()) {
        // A variable of a class gives a null object. A system class keeps its own type, while
        // another goes as type_any, since its number means something only together with a group.
        if (!(value.flags & cell_enum))
            return giveObject(session, nullptr, scopeOf(value.type) == scope_system ? value.type : uint16_t{type_any});
        // The group's id counts in the description's runtime. If that is another session, the id
        // could stand for a different group here, so the bare number of the item is given instead.
        if (described->runtime() != session) return giveInteger(session, value.unsignedInteger, value.isNull());
        types::noteGroup(value, group->id);
        ot_set_return_val(session, &value);
        return 1;
    }
    // A value in constant style still points into the group's storage. Without this copy the
    // return below would hand that storage to the script.
    if (value.style() == const_style) ot_copy_const_to_owned(session, group, &value);
    // Types whose data lies behind a pointer have none in this case, so the empty value of the
    // type is built: no characters for a string, no bytes for a blob, 0 for a decimal or a double.
    // Types with data that aren't listed go on to the last return as they are.
    if (types::hasData(value) && !value.value) {   // declared without a value
        if (value.type == type_string) return giveText(session, "");
        if (value.type == type_blob) return giveBlob(session, "", 0);
        if (value.type == type_decimal) {
            ot_set_return_dec(session, ZeroDecimal(made(ob_alloc_dec(session))), 0);
            return 1;
        }
        if (value.type == type_double) return giveReal(session, 0);
        if (value.type == type_date || value.type == type_time || value.type == type_datetime)
            return giveTime(session, {}, value.type);
    }
    ot_set_return_val(session, &value);
    return 1;
}

// ---- arrays

SYSTEM_FUNCTION(VariableCardinalityDef_GetCardinality) {
    return answerItem(session, &CardinalityDefinition::getCardinality, cardinality_items);
}
SYSTEM_FUNCTION(VariableCardinalityDef_GetArrayDefn) {
    return answerListItem<ArrayBoundsDefinition>(session, count, &CardinalityDefinition::getItem, bounds_definition);
}
SYSTEM_FUNCTION(VariableCardinalityDef_GetArrayDefns) {
    return answerList<ArrayBoundsDefinition>(session, &CardinalityDefinition::getDimensions,
                                             &CardinalityDefinition::getBounds, bounds_definition);
}
SYSTEM_FUNCTION(VariableCardinalityDef_UpperBound) {
    // This bounds the list of dimension descriptions, not the described array. The limits of a
    // single dimension come from the ArrayBounds functions.
    return answerUpperBound(session, count, &CardinalityDefinition::getDimensions);
}
SYSTEM_FUNCTION(ArrayBounds_getLowerbound) {
    return answerLong(session, &ArrayBoundsDefinition::getLowerBound);
}
SYSTEM_FUNCTION(ArrayBounds_getUpperbound) {
    return answerLong(session, &ArrayBoundsDefinition::getUpperBound);
}
