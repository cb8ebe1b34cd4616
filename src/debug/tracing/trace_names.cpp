/*
 * Turns the group, class and routine numbers of a trace into names, with the help of the libraries
 * that the trace lists. Names::of opens a type session on them and fills groups_ from the group
 * table of the trace. The lookups go through find, which leads from a traced number to a loaded
 * group; those for routines go on through prototype. What can't be found gives an empty text, or
 * `<unknown>` for a routine, so callers need no error path.
 */
#include "debug/tracing/trace_names.h"

#include "foundation/files/osfile.h"
#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"
#include "reflection/type_session.h"

using namespace tracing;
using reflection::PrototypePlace;

namespace {

constexpr char system_entry[] = "_typedef.grp", unknown_routine[] = "<unknown>";

// A std::string must not be made from a null pointer, which the lookups here may return.
std::string textOr(const char* text, const char* other = "") {
    return text ? text : other;
}

std::string boundsOf(obThis* session, OB_ARRAY_DEF* definition) {
    if (!definition) return "[]";
    // The text is the session's memory: it is copied before it is freed.
    char* text =
        ob_get_array_bounds_text(session, definition->dimensions(), definition->bounds(), !definition->isBounded());
    std::string copy = textOr(text, "[]");
    ob_free_memory(session, text);
    return copy;
}

// An example: an array of long without bounds, passed by reference, becomes `Ref long[]`. A
// variable list has no type to name and ends at once.
std::string argumentText(obThis* session, OB_GROUP* group, const OB_PROTO_ARG& argument) {
    if (argument.passMode() == pass_variable_list) return "...";
    std::string text = argument.passMode() == pass_readonly    ? "ReadOnly "
                       : argument.passMode() == pass_reference ? "Ref "
                                                               : "";
    text += textOr(ot_get_class_name(session, group, argument.type));
    if (argument.isArray())
        text += boundsOf(session, argument.bounds == no_position
                                      ? nullptr
                                      : group->types->classTexts->at<OB_ARRAY_DEF>(argument.bounds));
    return text;
}

}   // namespace

// One missing library is enough to give up, so a Names has either all libraries of the trace or
// does not exist. The caller must set the reader back afterwards, as both tables are read through
// it.
std::unique_ptr<Names> Names::of(obThis* session, Reader& reader) {
    const std::vector<std::string> libraries = reader.libraries();
    for (const std::string& library : libraries)
        if (!osFileExists(library.c_str())) return nullptr;
    // These pointers lead into the strings of libraries, which must outlive the call below.
    const std::vector<const char*> names = pointersTo(libraries);
    TypeInfoSession* types = ob_get_typeinfo_session(session, names.data(), static_cast<uint32_t>(names.size()));
    if (!types) return nullptr;
    // Held for the life of the Names and given back in its destructor.
    types->addReference();
    std::unique_ptr<Names> made(new Names(types));
    for (TracedGroup& group : reader.groups()) {
        // The traced number is the index. Numbers the trace leaves out become entries with an
        // empty name, which find refuses: groups 0 and 3 make four entries, with 1 and 2 empty.
        if (group.id >= made->groups_.size()) made->groups_.resize(group.id + 1u);
        made->groups_[group.id] = {std::move(group.name), group.modified};
    }
    return made;
}

Names::~Names() {
    types_->release();
}

obThis* Names::runtime() const {
    return types_->runtime();
}

// Loads a group when it is first needed and then keeps its id, so later calls skip the search. A
// failure is not kept, and the next call tries again. A result other than null also means that
// runtime() is not null, on which the callers rely.
OB_GROUP* Names::find(uint16_t number) {
    obThis* session = runtime();
    if (!session || number >= groups_.size() || groups_[number].name.empty()) return nullptr;
    Group& group = groups_[number];
    if (group.id != no_group) return groupOf(session, group.id);
    if (group.name == system_entry) return session->typedef_group;
    const char* library = ob_find_library_of_entry(session, group.name.c_str());
    if (!library) {
        TRACE(0, "TraceGroupMapGroup::GetGroupId, Could not find group '%s'\n", group.name.c_str());
        return nullptr;
    }
    OB_GROUP* found = ob_load_group(session, library, group.name.c_str(), group_unlocked, 0);
    // Class and routine numbers hold only for the group as it was when traced. If it has been
    // modified since, the same numbers could name something else, so no name is given rather than
    // a wrong one.
    if (!found || found->modified != group.modified) {
        TRACE(0, "TraceGroupMapGroup::GetGroupId, Could not load group '%s'\n", group.name.c_str());
        return nullptr;
    }
    group.id = found->id;
    return found;
}

// ---- names

std::string Names::library(uint16_t number) {
    const OB_GROUP* group = find(number);
    return group && group != runtime()->typedef_group ? textOr(ob_get_group_lib(runtime(), group->id)) : "";
}

std::string Names::group(uint16_t number) {
    const OB_GROUP* group = find(number);
    return group ? textOr(ob_get_group_name(runtime(), group->id)) : "";
}

std::string Names::classOf(uint16_t number, uint16_t type) {
    const OB_GROUP* group = find(number);
    return group ? textOr(ob_class_name(runtime(), {group->id, type})) : "";
}

// A class with the name of its group, or one of the system, stands alone; others get the group
// before them. Class w_main in group w_main stays `w_main`, while cb_ok in it becomes
// "w_main`cb_ok". Case makes no difference in the comparison.
std::string Names::qualifiedClass(uint16_t number, uint16_t type) {
    const std::string entry = group(number), name = classOf(number, type);
    const bool isMain =
        !text::compareTextNoCase(entry.c_str(), "_typedef") || !text::compareTextNoCase(entry.c_str(), name.c_str());
    return isMain || name.empty() ? name : entry + "`" + name;
}

PrototypePlace Names::prototype(uint16_t number, uint16_t type, uint16_t row) {
    OB_GROUP* group = find(number);
    if (!group) return {};
    // The search takes group and type by address and may change them. The prototype must therefore
    // be taken from what they hold afterwards, and group is tested once more.
    const uint16_t index = ob_type_vtable_module_srch(runtime(), &group, &type, static_cast<ob_vtable_id>(row));
    return index == no_symbol || !group ? PrototypePlace{}
                                        : reflection::prototypeAt(runtime(), {group->id, type}, index);
}

bool Names::isEvent(uint16_t group, uint16_t type, uint16_t row) {
    const PrototypePlace found = prototype(group, type, row);
    // The stored name of an event begins with a plus sign, so the raw text is needed here and not
    // the plain name.
    return found && *found.text(found.record->name) == '+';
}

std::string Names::routine(uint16_t group, uint16_t type, uint16_t row, bool isPlain) {
    const PrototypePlace found = prototype(group, type, row);
    return found ? textOr(isPlain ? found.name() : found.text(found.record->name)) : unknown_routine;
}

// Builds a text such as `of_add(long, Ref string) long`. Type numbers belong to the group in which
// the prototype was found, which need not be the one the record names, so found.place.group is
// used for the arguments and the result.
std::string Names::signature(uint16_t group, uint16_t type, uint16_t row, bool isPlain) {
    const PrototypePlace found = prototype(group, type, row);
    if (!found) return unknown_routine;
    std::string text = routine(group, type, row, isPlain) + "(";
    for (uint32_t i = 0; const OB_PROTO_ARG* argument = found.argument(i); ++i)
        text += (i ? ", " : "") + argumentText(runtime(), found.place.group, *argument);
    text += ")";
    const uint16_t result = found.record->return_type;
    // A routine without a result ends at the bracket, with no type after it.
    return result == type_void ? text : text + " " + textOr(ot_get_class_name(runtime(), found.place.group, result));
}
