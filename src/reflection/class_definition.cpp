#include "reflection/class_definition.h"

#include "objmgr/library/open.h"

using classes::ClassPlace;

namespace reflection {

ClassPlace ClassDefinition::place() const {
    return runtime() ? classes::definitionOf(runtime(), type()) : classes::no_place;
}

ClassMembers* ClassDefinition::members() const {
    const ClassPlace found = place();
    return classes::entryOf(found) ? &types().membersOf(found) : nullptr;
}

// ---- relatives

HRESULT ClassDefinition::giveRelative(Kept<ClassDefinition>& kept, ClassPlace relative, ClassDefinition*& out) {
    out = nullptr;
    if (!relative) return definition_missing;
    if (!kept || kept->type() != relative.id()) kept = Kept(new ClassDefinition(types(), relative.id()));
    out = kept.get();
    return S_OK;
}

HRESULT ClassDefinition::getAncestor(ClassDefinition*& out) {
    const ClassPlace found = place();
    return giveRelative(ancestor_, found ? classes::ancestorOf(runtime(), found) : found, out);
}

HRESULT ClassDefinition::getWithinClass(ClassDefinition*& out) {
    const ClassPlace found = place();
    const ob_class_entry* entry = classes::entryOf(found);
    const ob_class_hndl outer = entry && entry->definition ? entry->definition->nested : no_class;
    return giveRelative(
        within_, outer == no_class ? classes::no_place : classes::definitionOf(runtime(), found.group, outer), out);
}

HRESULT ClassDefinition::getIsAutoinstantiate(int32_t& out) const {
    const ob_class_entry* entry = classes::entryOf(place());
    out = entry && entry->slot->flags & slot_autoinstantiate;
    return entry ? S_OK : definition_missing;
}

// ---- members

namespace {

template <class List>
HRESULT giveCount(ClassMembers* members, List list, int32_t& out) {
    out = members ? static_cast<int32_t>((members->*list)().size()) : 0;
    return members ? S_OK : definition_missing;
}

template <class List, class Kind>
HRESULT giveMember(ClassMembers* members, List list, int32_t index, Kind*& out) {
    out = nullptr;
    return members ? giveItem((members->*list)(), index, out) : definition_missing;
}

}   // namespace

HRESULT ClassDefinition::getVariableCount(int32_t& out) const {
    return giveCount(members(), &ClassMembers::variables, out);
}
HRESULT ClassDefinition::getScriptCount(int32_t& out) const {
    return giveCount(members(), &ClassMembers::scripts, out);
}
HRESULT ClassDefinition::getNestedClassCount(int32_t& out) const {
    return giveCount(members(), &ClassMembers::nestedClasses, out);
}
HRESULT ClassDefinition::getVariable(int32_t index, VariableDefinition*& out) const {
    return giveMember(members(), &ClassMembers::variables, index, out);
}
HRESULT ClassDefinition::getScript(int32_t index, ScriptDefinition*& out) const {
    return giveMember(members(), &ClassMembers::scripts, index, out);
}
HRESULT ClassDefinition::getNestedClass(int32_t index, TypeDefinition*& out) const {
    return giveMember(members(), &ClassMembers::nestedClasses, index, out);
}

// ---- others

HRESULT ClassDefinition::getEntryHexText(std::string& out) const {
    out.clear();
    std::string library, name;
    HRESULT found = getLibraryName(library);
    if (found >= 0) found = getName(name);
    if (found < 0) return found;
    obThis* session = runtime();
    name += ".bin";
    if (const library::OpenLibrary opened(LMI_OpenRuntimeLibrary(session, session->heap, library.c_str())); opened) {
        char* text = nullptr;
        LMI_GetHexAsciiForEntry(opened.get(), name.data(), session->heap, &text);
        if (text) out = text;
        kzstg_fee(session->heap, text);
    }
    return S_OK;
}

PropertyPairs ClassDefinition::properties() const {
    const ClassPlace found = place();
    return found ? propertiesOf(runtime(), found.id()) : PropertyPairs();
}

}   // namespace reflection
