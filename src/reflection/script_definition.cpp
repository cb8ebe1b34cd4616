/*
 * Answers questions about a function or event by reading its prototype record in the class tables.
 * A description holds ids and indexes instead of pointers to records, and looks the prototype up
 * again for each question about it, so it can outlive a group that is read anew. When the lookup
 * fails, most getters set a neutral result and return definition_missing, but counts and access
 * report success. Descriptions of the return type, arguments, locals and exceptions are made on
 * request and then belong to the ScriptDefinition that made them.
 */
#include "reflection/script_definition.h"

#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/events.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/upper_layers.h"

using classes::ClassPlace;

namespace reflection {

// ---- prototypes and routines

const char* PrototypePlace::text(uint32_t position) const {
    return position == no_position ? nullptr : place.group->types->classTexts->textAt(position);
}
const char* PrototypePlace::name() const {
    // Event names are stored with a leading plus sign, so "+clicked" becomes "clicked". The record
    // must be present and must have a name.
    const char* name = text(record->name);
    return *name == '+' ? name + 1 : name;
}
const OB_PROTO_ARG* PrototypePlace::argument(uint32_t index) const {
    // The record is tested first, so an empty place gives null as well. With two arguments,
    // indexes 0 and 1 have an entry and 2 gives null.
    return record && index < record->argumentCount() ? &place.group->types->formalsOf(*record)[index] : nullptr;
}

// Finds the record by its index in the class's own prototypes. A missing session, class or
// definition, or an index at or beyond prototypeCount, gives an empty place. The result points
// into the group's tables, so it must not be used after the group may have been loaded again.
PrototypePlace prototypeAt(obThis* session, ob_group_class_id type, uint16_t index) {
    if (!session) return {};
    const ClassPlace place = classes::definitionOf(session, type);
    const ob_class_entry* entry = classes::entryOf(place);
    if (!entry || !entry->definition || index >= entry->definition->prototypeCount) return {};
    return {entry->protoRecords + index, place};
}

// The fetch also reports whether the routine is an event, which isn't needed here. A routine whose
// header has no body counts as none.
const ob_routine* routineOf(obThis* session, const PrototypePlace& prototype) {
    if (!prototype) return nullptr;
    int32_t isEvent;
    const ob_routine* routine =
        ob_fetch_routine(session, classes::entryOf(prototype.place), prototype.record->routine_id, &isEvent);
    return routine && routine->header->hasBody ? routine : nullptr;
}

// The index belongs to the declaring class. With owner_, which may be a descendant, it would
// select another record or none.
PrototypePlace ScriptDefinition::prototype() const {
    return prototypeAt(runtime(), declaring_, prototype_);
}

// ---- texts

namespace {

// A null text means that the prototype exists but has no such text, so the answer is empty and
// still S_OK. giveNothing is for a prototype that is gone.
HRESULT give(std::string& out, const char* text) {
    out = text ? text : "";
    return S_OK;
}
HRESULT giveNothing(std::string& out) {
    out.clear();
    return definition_missing;
}

}   // namespace

HRESULT ScriptDefinition::getName(std::string& out) const {
    const PrototypePlace found = prototype();
    return found ? give(out, found.name()) : giveNothing(out);
}
HRESULT ScriptDefinition::getSignature(std::string& out) const {
    const PrototypePlace found = prototype();
    // Signatures lie in the table of argument texts, not in the class texts that
    // PrototypePlace::text reads.
    return found ? give(out, found.place.group->types->argumentTexts->textAt(found.record->signature))
                 : giveNothing(out);
}
HRESULT ScriptDefinition::getExternalUserFunction(std::string& out) const {
    const PrototypePlace found = prototype();
    if (!found) return giveNothing(out);
    return give(out, found.record->kind() == routine_dll ? found.text(found.record->library) : nullptr);
}
HRESULT ScriptDefinition::getSystemFunction(std::string& out) const {
    const PrototypePlace found = prototype();
    if (!found) return giveNothing(out);
    return give(out, found.record->kind() == routine_system_dll ? found.text(found.record->library) : nullptr);
}
HRESULT ScriptDefinition::getAliasName(std::string& out) const {
    const PrototypePlace found = prototype();
    // A prototype without an alias has no position there, so text gives null and the answer is
    // empty.
    return found ? give(out, found.text(found.record->alias)) : giveNothing(out);
}
HRESULT ScriptDefinition::getEventIdName(std::string& out) const {
    const PrototypePlace found = prototype();
    if (!found) return giveNothing(out);
    return give(out, found.record->token_id == 0xFFFF ? nullptr : FN_SysEvtName(found.record->token_id));
}

// Libraries may come without sources. Then the text is empty.
HRESULT ScriptDefinition::getSource(std::string& out) const {
    out.clear();
    PrototypePlace found = prototype();
    if (!found) return definition_missing;
    // Without a body there is no source to load, and the empty text is a proper answer.
    if (!routineOf(runtime(), found)) return S_OK;
    ob_load_group_source(runtime(), found.place.group->id);
    found = prototype();   // the group may have been read anew
    const ob_routine* routine = routineOf(runtime(), found);
    // The length is an upper limit: with a sourceLength of 10 and a zero byte at position 7, seven
    // characters are copied.
    if (routine && routine->source) out.assign(routine->source, strnlen(routine->source, routine->sourceLength));
    return S_OK;
}

// ---- numbers and marks

HRESULT ScriptDefinition::getEventId(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = found && found.record->token_id != 0xFFFF ? found.record->token_id : -1;
    return found ? S_OK : definition_missing;
}
HRESULT ScriptDefinition::getKind(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = found && !found.record->isEvent();
    return found ? S_OK : definition_missing;
}

bool ScriptDefinition::hasOwnScript(ob_group_class_id type) const {
    // The row in the function table identifies the event across the classes of a family, which a
    // prototype index can't do.
    return ob_does_event_script_exist(runtime(), type, row_);
}

// An event is when the class or an ancestor has a script for it.
HRESULT ScriptDefinition::getIsScripted(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = 0;
    if (!found) return definition_missing;
    // A function counts as scripted at once. For an event this starts at 0, and the loop looks for
    // scripts from the owner upwards; once one is found, the short circuit spares further lookups.
    out = !found.record->isEvent();
    for (ClassPlace place : classes::withAncestors(runtime(), classes::definitionOf(runtime(), owner_)))
        out = out || hasOwnScript(place.id());
    return S_OK;
}

HRESULT ScriptDefinition::getIsLocallyScripted(int32_t& out) const {
    const PrototypePlace found = prototype();
    // Functions pass wherever they are declared. An event passes when the owner itself holds the
    // prototype, without a look at whether a script exists.
    out = found && (!found.record->isEvent() || found.place == classes::definitionOf(runtime(), owner_));
    return found ? S_OK : definition_missing;
}

HRESULT ScriptDefinition::getIsLocallyDefined(int32_t& out) const {
    const PrototypePlace found = prototype();
    // Stricter than getIsLocallyScripted: a function inherited from an ancestor gives 1 there but
    // 0 here. An event needs both the prototype and a script in the owner.
    out = found && found.place == classes::definitionOf(runtime(), owner_) &&
          (!found.record->isEvent() || hasOwnScript(owner_));
    return found ? S_OK : definition_missing;
}

HRESULT ScriptDefinition::getIsRPCFunction(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = found && found.record->kind() == routine_remote;
    return found ? S_OK : definition_missing;
}
HRESULT ScriptDefinition::getIsExternalEvent(int32_t& out) const {
    const PrototypePlace found = prototype();
    // The bitwise operator binds before the logical one, so the result is 0 or 1 and not the bit
    // mask.
    out = found && found.record->attrs & proto_external;
    return found ? S_OK : definition_missing;
}
HRESULT ScriptDefinition::getAccess(int32_t& out) const {
    constexpr int32_t items[] = {1, 0, 2, 3};   // public, private, protected, the system's
    const PrototypePlace found = prototype();
    // The stored access is an index and must lie in 0 to 3: a stored 0 gives item 1, a stored 1
    // gives item 0. A missing prototype is answered as public.
    out = found ? items[found.record->access()] : 1;
    return definition_answered;
}
HRESULT ScriptDefinition::getArgumentCount(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = found ? found.record->argumentCount() : -1;
    return S_OK;
}
HRESULT ScriptDefinition::getExceptionCount(int32_t& out) const {
    const PrototypePlace found = prototype();
    out = found ? found.record->throwsCount() : -1;
    return S_OK;
}

// ---- other descriptions

HRESULT ScriptDefinition::getReturnType(TypeDefinition*& out) {
    const PrototypePlace found = prototype();
    // The type number counts within the declaring class's group, so that group goes with it. If no
    // description can be made, nothing is kept and the next call tries again. Once kept, it is
    // given even when the prototype is gone.
    if (!returnType_ && found)
        if (TypeDefinition* made = TypeDefinition::make(types(), {found.place.group->id, found.record->return_type}))
            returnType_ = Kept(made);
    out = returnType_.get();
    return out ? S_OK : definition_missing;
}

HRESULT ScriptDefinition::getCardinality(CardinalityDefinition*& out) {
    if (!cardinality_) cardinality_ = Kept(new CardinalityDefinition(types(), group(), ownerGroup(), nullptr));
    out = cardinality_.get();
    return S_OK;
}

HRESULT ScriptDefinition::getArgument(int32_t index, VariableDefinition*& out) {
    const PrototypePlace found = prototype();
    // The first call describes the whole argument list, not just the wanted item, so positions in
    // the vector equal argument indexes. With three arguments i runs through 0, 1 and 2, and later
    // calls find the list full.
    for (uint16_t i = 0; found && arguments_.size() < found.record->argumentCount(); ++i)
        arguments_.emplace_back(new ArgumentDefinition(types(), declaring_, prototype_, i, ownerGroup()));
    return giveItem(arguments_, index, out);
}

// A routine's table of names begins with its arguments. Names that stand for global variables are none of its own.
void ScriptDefinition::loadLocals() {
    const PrototypePlace found = prototype();
    const ob_routine* routine = hasLocals_ ? nullptr : routineOf(runtime(), found);
    // Set before the routine is tested, so a script without a body leaves an empty list and isn't
    // looked for again.
    hasLocals_ = true;
    if (!routine) return;
    // The index handed on is the position in the routine's table, not in locals_. With two
    // arguments, a local at 2, a global at 3 and a local at 4, locals_[0] gets 2 and locals_[1]
    // gets 4.
    for (uint16_t i = found.record->argumentCount(); const OB_LOOKUP_ENTRY* entry = routine->names.at(i); ++i) {
        const bool isGlobal = (entry->cell.flags & cell_passing) == cell_global;
        if (entry->isInUse() && !isGlobal && *routine->names.names->textAt(entry->name) != 1)
            locals_.emplace_back(new MemberVariableDefinition(types(), declaring_, prototype_, i, ownerGroup()));
    }
}
HRESULT ScriptDefinition::getLocalCount(int32_t& out) {
    loadLocals();
    // Without a routine this is 0, whereas getArgumentCount gives -1 for a missing prototype.
    out = static_cast<int32_t>(locals_.size());
    return S_OK;
}
HRESULT ScriptDefinition::getLocal(int32_t index, VariableDefinition*& out) {
    loadLocals();
    return giveItem(locals_, index, out);
}

HRESULT ScriptDefinition::getException(int32_t index, TypeDefinition*& out) {
    const PrototypePlace found = prototype();
    for (uint16_t i = 0; found && exceptions_.size() < found.record->throwsCount(); ++i) {
        // The class texts also hold the list of thrown classes, as throwsCount handles in a row at
        // this position. They are numbered in the declaring class's group.
        const auto* list = found.place.group->types->classTexts->at<ob_class_hndl>(found.record->throws);
        TypeDefinition* made = TypeDefinition::make(types(), {found.place.group->id, list[i]});
        if (!made) break;
        exceptions_.emplace_back(made);
    }
    return giveItem(exceptions_, index, out);
}

PropertyPairs ScriptDefinition::properties() const {
    return runtime() ? propertiesOf(runtime(), declaring_, row_) : PropertyPairs();
}

}   // namespace reflection
