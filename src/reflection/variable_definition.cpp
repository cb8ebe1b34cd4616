/*
 * Answers what can be asked about a described variable, such as its name, type, array bounds,
 * access and initial value. A description keeps ids and an index instead of pointers into class
 * data, so questions walk again from the session through group, class or routine to the table
 * entry or argument. Where that walk finds nothing, as after the end of the session, the answer is
 * mostly definition_missing with an empty value. The base class builds the type and cardinality
 * descriptions from declaredType() and bounds(), which the derived classes supply, and keeps them
 * for later calls.
 */
#include "reflection/variable_definition.h"

#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/field_places.h"
#include "objmgr/groups/groups.h"
#include "objmgr/values/types.h"
#include "reflection/script_definition.h"

using classes::ClassPlace;

namespace reflection {

// ---- bounds

HRESULT ArrayBoundsDefinition::getLowerBound(int32_t& out) const {
    out = lower_;
    return S_OK;
}
HRESULT ArrayBoundsDefinition::getUpperBound(int32_t& out) const {
    out = upper_;
    return S_OK;
}

// Without bounds it stays a scalar with no items. An unbounded array gets one placeholder from 0
// to 0 and the loop doesn't run; a bounded one gets an item for each dimension, in declared order.
CardinalityDefinition::CardinalityDefinition(TypeInfoSession& types, uint16_t group, uint16_t ownerGroup,
                                             const OB_ARRAY_DEF* bounds)
    : Definition(types), group_(group), ownerGroup_(ownerGroup) {
    if (!bounds) return;
    kind_ = bounds->isBounded() ? cardinality_bounded : cardinality_unbounded;
    if (kind_ == cardinality_unbounded) bounds_.emplace_back(new ArrayBoundsDefinition(types, 0, 0));
    for (uint16_t i = 0; kind_ == cardinality_bounded && i < bounds->dimensions(); ++i) {
        const OB_ARRAY_DIM& one = const_cast<OB_ARRAY_DEF*>(bounds)->bounds()[i];
        bounds_.emplace_back(new ArrayBoundsDefinition(types, one.lower, one.upper));
    }
}

HRESULT CardinalityDefinition::getCardinality(int32_t& out) const {
    out = kind_;
    return S_OK;
}
HRESULT CardinalityDefinition::getDimensions(int32_t& out) const {
    out = kind_ == cardinality_scalar ? -1 : static_cast<int32_t>(bounds_.size());
    return S_OK;
}
HRESULT CardinalityDefinition::getBounds(int32_t index, ArrayBoundsDefinition*& out) {
    return giveItem(bounds_, index, out);
}

HRESULT CardinalityDefinition::getItem(int32_t index, ArrayBoundsDefinition*& out) {
    // Only index 1 of an unbounded array is redirected: 0 and 1 give the same item, while 2
    // reaches getBounds unchanged.
    return getBounds(kind_ == cardinality_unbounded && index == 1 ? 0 : index, out);
}

// ---- any variable

HRESULT VariableDefinition::getType(TypeDefinition*& out) {
    // Made at the first question and then kept, so it can still be given after the session has
    // ended. If it can't be made, nothing is kept and the next call tries again.
    if (!type_ && runtime())
        if (TypeDefinition* made = TypeDefinition::make(types(), declaredType())) type_ = Kept(made);
    out = type_.get();
    return out ? S_OK : definition_missing;
}

HRESULT VariableDefinition::getCardinality(CardinalityDefinition*& out) {
    // A variable that isn't found has null bounds too, so while the session lives it is described
    // as a scalar and not refused.
    if (!cardinality_ && runtime())
        cardinality_ = Kept(new CardinalityDefinition(types(), group(), ownerGroup(), bounds()));
    out = cardinality_.get();
    return out ? S_OK : definition_missing;
}

HRESULT VariableDefinition::getKind(int32_t& out) const {
    out = kind_;
    return S_OK;
}
HRESULT VariableDefinition::getIsLocallyDefined(int32_t& out) const {
    out = kind_ == variable_instance && runtime() && scopeOf(declaredType().handle) == scope_group;
    return kind_ == variable_instance ? S_OK : definition_not_applicable;
}
HRESULT VariableDefinition::refuse(int32_t& out) {
    out = 0;
    return definition_unsupported;
}
HRESULT VariableDefinition::getIsUserDefined(int32_t& out) const {
    out = runtime() && place_.group != runtime()->typedef_group_id;
    return S_OK;
}

// ---- members

const OB_LOOKSYM* MemberVariableDefinition::table() const {
    // The kind decides which table index_ counts in: a routine's names, a class's fields or, for
    // shared and global variables alike, the group's shared variables. So kind_ and index_ are
    // only meaningful together.
    obThis* session = runtime();
    if (!session) return nullptr;
    if (kind_ == variable_local) {
        const ob_routine* routine = routineOf(session, prototypeAt(session, place_, prototype_));
        return routine ? &routine->names : nullptr;
    }
    if (kind_ == variable_instance) {
        const ob_class_entry* entry = classes::entryOf(classes::definitionOf(session, place_));
        return entry ? &entry->fields : nullptr;
    }
    const OB_GROUP* group = groupOf(session, place_.group);
    return group ? &group->sharedVariables : nullptr;
}

const OB_LOOKUP_ENTRY* MemberVariableDefinition::entry() const {
    const OB_LOOKSYM* names = table();
    return names ? names->at(index_) : nullptr;
}

ob_group_class_id MemberVariableDefinition::declaredType() const {
    const OB_LOOKUP_ENTRY* found = entry();
    // The type handle in the cell counts within the declaring group, so both are given as a pair.
    return found ? ob_group_class_id{place_.group, found->cell.type} : no_class_id;
}

const OB_ARRAY_DEF* MemberVariableDefinition::bounds() const {
    const OB_LOOKSYM* names = table();
    const OB_LOOKUP_ENTRY* found = names ? names->at(index_) : nullptr;
    return found ? classes::boundsOf(*names, *found) : nullptr;
}

HRESULT MemberVariableDefinition::getName(std::string& out) const {
    const OB_LOOKSYM* names = table();
    const OB_LOOKUP_ENTRY* found = names ? names->at(index_) : nullptr;
    out = found ? names->names->textAt(found->name) : "";
    return found ? S_OK : definition_missing;
}

HRESULT MemberVariableDefinition::getOverridesAncestorValue(int32_t& out) const {
    out = first_ != no_group;
    return kind_ == variable_instance ? S_OK : definition_not_applicable;
}

HRESULT MemberVariableDefinition::getIsUserDefined(int32_t& out) const {
    // A field that overrides an ancestor's value is judged by the group in first_. If a user's
    // class gives a new value to a field that the system group declares, place_ alone would answer
    // 1, but first_ makes it 0.
    if (first_ == no_group) return VariableDefinition::getIsUserDefined(out);
    out = runtime() && first_ != runtime()->typedef_group_id;
    return S_OK;
}

// The declared access, unless reading or writing has a narrower one of its own.
HRESULT MemberVariableDefinition::getAccess(uint16_t special, int32_t& out) const {
    constexpr int32_t item_private = 0, item_public = 1, item_protected = 2, item_system = 3;
    // The row is the special access, the column the declared one. A public field (column 0) with
    // special access 2 gives items[2][0], protected; a private one (column 1) stays private. Row 3
    // gives system whatever was declared.
    constexpr int32_t items[4][4] = {{item_public, item_private, item_protected, item_system},
                                     {item_private, item_private, item_private, item_private},
                                     {item_protected, item_private, item_protected, item_system},
                                     {item_system, item_system, item_system, item_system}};
    out = 0;
    if (kind_ == variable_local) return definition_not_applicable;
    const OB_LOOKUP_ENTRY* found = entry();
    if (!found) return definition_missing;
    out = items[special][accessOf(found->cell)];
    return definition_answered;
}
HRESULT MemberVariableDefinition::getReadAccess(int32_t& out) const {
    const OB_LOOKUP_ENTRY* found = entry();
    // The 0 for a missing entry is never used as a row: getAccess looks the entry up itself and
    // returns first.
    return getAccess(found ? readAccessOf(found->declaration) : 0, out);
}
HRESULT MemberVariableDefinition::getWriteAccess(int32_t& out) const {
    const OB_LOOKUP_ENTRY* found = entry();
    return getAccess(found ? writeAccessOf(found->declaration) : 0, out);
}

HRESULT MemberVariableDefinition::getIsConstant(int32_t& out) const {
    const OB_LOOKUP_ENTRY* found = entry();
    out = found && found->declaration & field_constant;
    return found ? S_OK : definition_missing;
}

HRESULT MemberVariableDefinition::getInitialValue(OB_DATA_NODE& out, OB_GROUP*& group) const {
    const OB_LOOKUP_ENTRY* found = entry();
    group = found ? groupOf(runtime(), place_.group) : nullptr;
    if (!group) return definition_missing;
    if (found->declaration & field_indirect) return definition_unsupported;   // its value is computed
    out = found->cell;
    // Only a constant has data here. The word of a blob of a fixed length is that length.
    if (types::hasData(out) && out.style() != const_style) out.value = 0;
    return S_OK;
}

// A control is an object that its window declares with a class of its own.
HRESULT MemberVariableDefinition::getIsControl(int32_t& out) const {
    constexpr ob_class_hndl visual_class = system_classes::GraphicObject::class_code;
    out = 0;
    if (kind_ != variable_instance || !runtime()) return S_OK;
    const ClassPlace type = classes::definitionOf(runtime(), declaredType());
    const ob_class_entry* found = classes::entryOf(type);
    // Descent from GraphicObject isn't enough: a type whose definition has no_class in nested is
    // answered with 0 before the ancestry is asked.
    if (!found || !found->definition || found->definition->nested == no_class) return S_OK;
    int32_t status;
    out = ob_is_an_ancestor(runtime(), type.group, type.type, runtime()->typedef_group, visual_class, &status);
    return S_OK;
}

PropertyPairs MemberVariableDefinition::properties() const {
    return runtime() && kind_ == variable_instance ? propertiesOf(runtime(), place_, {}, {}, index_) : PropertyPairs();
}

// ---- arguments

ob_group_class_id ArgumentDefinition::declaredType() const {
    const PrototypePlace prototype = prototypeAt(runtime(), place_, prototype_);
    const OB_PROTO_ARG* argument = prototype.argument(index_);
    // The type counts in the group where the prototype was found, so the id comes from there and
    // not from place_.
    return argument ? ob_group_class_id{prototype.place.group->id, argument->type} : no_class_id;
}

const OB_ARRAY_DEF* ArgumentDefinition::bounds() const {
    // Static, because its address is returned and has to outlive the call. It stands for an array
    // argument that has no_position for its bounds.
    static constexpr OB_ARRAY_DEF unbounded = {1, 0};
    const PrototypePlace prototype = prototypeAt(runtime(), place_, prototype_);
    const OB_PROTO_ARG* argument = prototype.argument(index_);
    if (!argument || !argument->isArray() || argument->passMode() == pass_variable_list) return nullptr;
    if (argument->bounds == no_position) return &unbounded;
    return prototype.place.group->types->classTexts->at<OB_ARRAY_DEF>(argument->bounds);
}

HRESULT ArgumentDefinition::getName(std::string& out) const {
    out.clear();
    const PrototypePlace prototype = prototypeAt(runtime(), place_, prototype_);
    const OB_PROTO_ARG* argument = prototype.argument(index_);
    if (!argument) return definition_missing;
    // An argument without a name still gives S_OK, with empty text; definition_missing is for an
    // argument that isn't found.
    if (const char* name = prototype.text(argument->name)) out = name;
    return S_OK;
}

HRESULT ArgumentDefinition::getArgumentKind(int32_t& out) const {
    constexpr int32_t items[] = {1, 0, 3, 2};   // by value, by reference, a variable list, read-only
    const OB_PROTO_ARG* argument = prototypeAt(runtime(), place_, prototype_).argument(index_);
    // The pass mode is the index and must stay within 0 to 3. A variable list, at index 2, becomes
    // 3.
    out = argument ? items[argument->passMode()] : 1;
    return argument ? S_OK : definition_missing;
}

PropertyPairs ArgumentDefinition::properties() const {
    const PrototypePlace prototype = prototypeAt(runtime(), place_, prototype_);
    return prototype ? propertiesOf(runtime(), place_, prototype.record->vtable_id, index_) : PropertyPairs();
}

}   // namespace reflection
