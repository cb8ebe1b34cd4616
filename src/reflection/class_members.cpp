/*
 * Collects what a class has from its ancestry and its entry, into one list each for variables,
 * routines and nested classes. A list is filled when it is first asked for and handed out as it is
 * afterwards. Variables and routines are merged on the way: a redeclared one takes over the
 * position of the one that it replaces, so positions follow the oldest declaration. The lists own
 * their descriptions through Kept, but a description that still has users outlives them.
 */
#include "reflection/class_members.h"

#include <algorithm>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/object_names.h"
#include "reflection/class_definition.h"

using classes::ClassPlace;

namespace reflection {

// ---- variables

const std::vector<Kept<VariableDefinition>>& ClassMembers::variables() {
    // The flag is set before the filling, so a class without variables isn't walked again for each
    // question.
    if (!std::exchange(hasVariables_, true)) {
        // Must come first: addFields uses positions in known as positions in variables_, which
        // only agree while the list starts empty.
        addFields();
        addSharedVariables();
    }
    return variables_;
}

// What strangers may not use is only listed for the class itself, unless an application declares it.
void ClassMembers::addFields() {
    const TraceBlock traced(types_.runtime()->trace_ctx, 20, "KZClassDefLocal::type_field_info");
    std::vector<ClassPlace> line;
    for (ClassPlace place : classes::withAncestors(types_.runtime(), place_)) line.push_back(place);
    struct Declared {
        const char* name;
        uint16_t group;
    };
    // known[i] belongs to variables_[i], so both grow together. The names point into the name
    // tables and aren't copied.
    std::vector<Declared> known;   // as variables_
    // withAncestors begins with the class itself, so taking from the back lists the oldest
    // ancestor first.
    for (; !line.empty(); line.pop_back()) {
        const ClassPlace place = line.back();
        const OB_LOOKSYM& fields = classes::entryOf(place)->fields;
        // i counts skipped rows as well, because the description is given the field's row in the
        // table, not its rank in the list.
        for (uint16_t i = 0; const OB_LOOKUP_ENTRY* field = fields.at(i); ++i) {
            const bool isHidden = place.isSystem() && place != place_ && accessOf(field->cell) == access_private;
            if (!field->isInUse() || isHidden || field->cell.type == no_class) continue;
            const char* name = fields.names->textAt(field->name);
            const bool redeclares = field->declaration & field_redeclared;
            const auto above =
                redeclares
                    ? std::find_if(known.begin(), known.end(),
                                   [name](const Declared& one) { return !text::compareTextNoCase(one.name, name); })
                    : known.end();
            // What it redeclares was left out before, as a hidden private field is, so there is no
            // position to take.
            if (redeclares && above == known.end()) continue;
            Kept<VariableDefinition> made(new MemberVariableDefinition(
                types_, variable_instance, place.id(), i, place_.id().group, redeclares ? above->group : no_group));
            if (redeclares) {
                // With x at position 0 from an ancestor, a descendant's x lands at 0 again. The
                // assignment swaps, so the older description ends with made. known keeps the first
                // declarer's group for later redeclarations.
                variables_[static_cast<size_t>(above - known.begin())] = std::move(made);
            } else {
                variables_.push_back(std::move(made));
                known.push_back({name, place.id().group});
            }
        }
    }
}

// The entry's main class has them. Global variables belong to the application.
void ClassMembers::addSharedVariables() {
    obThis* session = types_.runtime();
    OB_GROUP* group = place_.group;
    const ob_class_entry* entry = classes::entryOf(place_);
    if (!entry->definition || entry->definition->nested != no_class || place_.isSystem()) return;
    // A copy, because the call below can move the pointer, while group must go on meaning the
    // class's entry.
    OB_GROUP* ancestor = group;
    const bool isApplication = ob_get_ancestor_system_class(session, &ancestor, place_.type) == kind_application;
    for (uint16_t i = 0; const OB_LOOKUP_ENTRY* variable = group->sharedVariables.at(i); ++i) {
        const char* name = group->sharedVariables.names->textAt(variable->name);
        const bool isGlobal = ob_glbsym_decl_search(session, group, name, global_variable);
        const bool isElsewhere = (variable->cell.flags & cell_passing) == cell_global;
        if (!variable->isInUse() || *name == 1 || !text::compareTextNoCase(name, group->nameText())) continue;
        if ((isGlobal || isElsewhere) && !isApplication) continue;
        variables_.emplace_back(new MemberVariableDefinition(types_, isGlobal ? variable_global : variable_shared,
                                                             place_.id(), i, group->id));
    }
}

// ---- functions and events

const std::vector<Kept<ScriptDefinition>>& ClassMembers::scripts() {
    if (!std::exchange(hasScripts_, true)) {
        addScripts(list_functions);
        addScripts(list_events);
    }
    return scripts_;
}

void ClassMembers::addScripts(int32_t what) {
    std::unordered_map<uint16_t, size_t> places;   // by row: a routine that is written anew keeps it
    for (const OB_PROTO_NAME& one : classes::listRoutines(types_.runtime(), place_.group, place_.type, what, true)) {
        Kept made(new ScriptDefinition(types_, {one.groupId, one.type}, one.index, one.row, place_.id()));
        // The size is the position that a push would get. If row 7 first comes when there are 3
        // scripts, it is noted as 3, and a later routine of row 7 replaces scripts_[3].
        const auto [known, isNew] = places.try_emplace(static_cast<uint16_t>(one.row), scripts_.size());
        // Routines without a row have nothing to replace and are all appended, though they share
        // one key in places.
        if (isNew || one.row == ob_vtable_id::none)
            scripts_.push_back(std::move(made));
        else
            scripts_[known->second] = std::move(made);
    }
}

// ---- classes within it

// The structures of its entry count as nested in the main class, and follow its own.
const std::vector<Kept<TypeDefinition>>& ClassMembers::nestedClasses() {
    if (std::exchange(hasNested_, true)) return nested_;
    obThis* session = types_.runtime();
    // Goes from the class upwards, so its own nested classes come before those of its ancestors,
    // and the first system class ends the walk.
    for (ClassPlace outer : classes::withAncestors(session, place_)) {
        if (outer.isSystem()) break;
        uint32_t count = 0;
        OB_GROUP_CLASS* all = ob_get_group_class_list(session, outer.group, &count);
        const bool isMain = classes::entryOf(outer)->definition->nested == no_class;
        std::vector<ClassPlace> structures;
        for (uint32_t i = 0; i < count; ++i) {
            const ClassPlace inner = classes::definitionOf(session, outer.group, all[i].type);
            const ob_class_entry* entry = classes::entryOf(inner);
            if (!entry || !entry->definition || inner.group != outer.group || inner == outer) continue;
            int32_t status;
            const bool isWithin = entry->definition->nested != no_class &&
                                  classes::definitionOf(session, inner.group, entry->definition->nested) == outer;
            const bool isStructure =
                isMain && entry->definition->nested == no_class &&
                ob_is_an_ancestor(session, inner.group, inner.type, session->typedef_group, kind_structure, &status);
            if (isStructure) structures.push_back(inner);
            if (isWithin) nested_.emplace_back(new ClassDefinition(types_, inner.id()));
        }
        for (ClassPlace inner : structures) nested_.emplace_back(new ClassDefinition(types_, inner.id()));
        kzstg_fee(session->heap, all);
    }
    return nested_;
}

}   // namespace reflection
