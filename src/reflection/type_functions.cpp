// What scripts ask of types, classes and enumerations, and how they find them.

#include "class_fields.h"
#include "objmgr/values/assignment.h"
#include "reflection/answers.h"
#include "reflection/lookups.h"
#include "velmorandine/inspection.h"

using namespace reflection;
using namespace sysfunc;

namespace {

// A result's script class need not follow its C++ type: nested classes are held as TypeDefinition
// but reach the script under class_definition.
constexpr ob_class_hndl script_definition = system_classes::ScriptDefinition::class_code,
                        type_definition = system_classes::TypeDefinition::class_code,
                        class_definition = system_classes::ClassDefinition::class_code,
                        variable_definition = system_classes::VariableDefinition::class_code,
                        item_definition = system_classes::EnumerationItemDefinition::class_code;

}   // namespace

// Builds a script array from descriptions and sets it as the return value. Items keep their
// positions from 0, and a null description becomes a null element instead of being left out. An
// empty vector gives an array without elements.
int32_t reflection::giveList(obThis* session, const std::vector<Definition*>& items, ob_class_hndl type) {
    ob_narray* array = made(ot_array_create_unbounded(session, {session->typedef_group_id, type}, 0));
    for (uint32_t i = 0; i < items.size(); ++i) {
        // The script object is acquired for the calling session, which may differ from the runtime
        // that the description reads.
        ob_obinst* object = items[i] ? items[i]->acquireScriptObject(session) : nullptr;
        ot_assign_lvalue_obinst(session, ot_array_index(session, array, i), object, !object);
    }
    // The node says merely that it holds an array; the class of the elements was fixed when the
    // array was created.
    OB_DATA_NODE result = {{nearAddress(array)}, array_flags, type_any};
    ot_set_return_val(session, &result);
    return 1;
}

// ---- types

SYSTEM_FUNCTION(TypeDefinition_GetName) {
    return answerText(session, &TypeDefinition::getName);
}
SYSTEM_FUNCTION(TypeDefinition_GetLibraryName) {
    return answerText(session, &TypeDefinition::getLibraryName);
}
SYSTEM_FUNCTION(TypeDefinition_GetDataTypeOf) {
    return answerText(session, &TypeDefinition::getDataTypeOf);
}
SYSTEM_FUNCTION(TypeDefinition_GetCategory) {
    return answerItem(session, &TypeDefinition::getCategory, type_category_items);
}
SYSTEM_FUNCTION(TypeDefinition_GetIsVariableLength) {
    return answerBoolean(session, &TypeDefinition::getIsVariableLength);
}
SYSTEM_FUNCTION(TypeDefinition_GetIsSystemType) {
    return answerBoolean(session, &TypeDefinition::getIsSystemType);
}
SYSTEM_FUNCTION(TypeDefinition_GetIsVisualType) {
    return answerBoolean(session, &TypeDefinition::getIsVisualType);
}
SYSTEM_FUNCTION(TypeDefinition_GetIsStructure) {
    return answerBoolean(session, &TypeDefinition::getIsStructure);
}
SYSTEM_FUNCTION(TypeDefinition_GetClassType) {
    // The class description is made anew from the type's id, within the same TypeInfoSession, so
    // it sees the same libraries. The described type doesn't keep it.
    TypeDefinition* described = bound_objects::current<TypeDefinition>(session);
    return giveDefinition(session,
                          described ? TypeDefinition::make(described->types(), described->dataType()) : nullptr,
                          class_definition);
}

// ---- classes

SYSTEM_FUNCTION(ClassDef_GetAncestor) {
    return answerObject<ClassDefinition>(session, &ClassDefinition::getAncestor, class_definition);
}
SYSTEM_FUNCTION(ClassDef_GetWithInClass) {
    return answerObject<ClassDefinition>(session, &ClassDefinition::getWithinClass, class_definition);
}
SYSTEM_FUNCTION(ClassDef_GetIsAutoinstantiate) {
    return answerBoolean(session, &ClassDefinition::getIsAutoinstantiate);
}

SYSTEM_FUNCTION(ClassDef_GetRoutine) {
    return answerListItem<ScriptDefinition>(session, count, &ClassDefinition::getScript, script_definition);
}
SYSTEM_FUNCTION(ClassDef_GetRoutineList) {
    return answerList<ScriptDefinition>(session, &ClassDefinition::getScriptCount, &ClassDefinition::getScript,
                                        script_definition);
}
SYSTEM_FUNCTION(ClassDef_GetNumScripts) {
    // Tested before the arguments are used, so a call without a bound class gives -1 whichever
    // dimension it names.
    if (!bound_objects::current<ClassDefinition>(session)) return giveLong(session, -1);
    return answerUpperBound(session, count, &ClassDefinition::getScriptCount);
}
SYSTEM_FUNCTION(ClassDef_GetNestedClass) {
    // getNestedClass works with TypeDefinition, hence the template argument differs from the
    // class_definition that the script receives.
    return answerListItem<TypeDefinition>(session, count, &ClassDefinition::getNestedClass, class_definition);
}
SYSTEM_FUNCTION(ClassDef_GetNestedClassList) {
    return answerList<TypeDefinition>(session, &ClassDefinition::getNestedClassCount, &ClassDefinition::getNestedClass,
                                      class_definition);
}
SYSTEM_FUNCTION(ClassDef_GetNumNstClasses) {
    return answerUpperBound(session, count, &ClassDefinition::getNestedClassCount);
}
SYSTEM_FUNCTION(ClassDef_GetVariable) {
    return answerListItem<VariableDefinition>(session, count, &ClassDefinition::getVariable, variable_definition);
}
SYSTEM_FUNCTION(ClassDef_GetVariableList) {
    return answerList<VariableDefinition>(session, &ClassDefinition::getVariableCount, &ClassDefinition::getVariable,
                                          variable_definition);
}
SYSTEM_FUNCTION(ClassDef_GetNumVariables) {
    return answerUpperBound(session, count, &ClassDefinition::getVariableCount);
}

namespace {

// The texts of an array. False when one of them is null.
bool readTexts(obThis* session, OB_DATA_NODE* cell, std::vector<std::string>& out) {
    // When the cell holds no array the loop doesn't run and the result is true, so a missing array
    // counts as an empty one. On false, out keeps what was read before: "a", null, "b" leaves "a"
    // in it. Callers must then ignore the list.
    ob_narray* array = arrayIn(session, cell);
    for (uint32_t i = 0; array && i < array->itemCount(); ++i) {
        OB_DATA_NODE* item = array->cellAt(i);
        if (item->isNull()) return false;
        out.emplace_back(bytesOf(session, item));
    }
    return true;
}

}   // namespace

SYSTEM_FUNCTION(ClassDef_FindMatchingFunction) {
    // Arguments are taken in order, the name before the array, and both must be taken before
    // anyNull is asked. A null in either place, a null element or an unbound object skips the
    // search. Then found stays null, just as when nothing matches.
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    std::vector<std::string> types;
    const bool areTexts = readTexts(session, arguments.cell(), types);
    ClassDefinition* described = bound_objects::current<ClassDefinition>(session);
    ScriptDefinition* found = nullptr;
    if (described && areTexts && !arguments.anyNull()) described->findMatchingFunction(name.c_str(), types, found);
    return giveDefinition(session, found, script_definition);
}

// ---- enumerations

SYSTEM_FUNCTION(EnumerationDefinition_EnumUpperBound) {
    return answerUpperBound(session, count, &EnumerationDefinition::getItemCount);
}
SYSTEM_FUNCTION(EnumerationDefinition_GetEnumeration) {
    return answerListItem<EnumerationItemDefinition>(session, count, &EnumerationDefinition::getItem, item_definition);
}
SYSTEM_FUNCTION(EnumerationDefinition_GetEnumerationList) {
    return answerList<EnumerationItemDefinition>(session, &EnumerationDefinition::getItemCount,
                                                 &EnumerationDefinition::getItem, item_definition);
}
SYSTEM_FUNCTION(EnumerationItemDefinition_getName) {
    return answerText(session, &EnumerationItemDefinition::getName);
}
SYSTEM_FUNCTION(EnumerationItemDefinition_getValue) {
    // Values are read as unsigned, so a high one isn't turned negative on the way.
    return answerUnsigned<uint32_t>(session, &EnumerationItemDefinition::getValue);
}

// ---- what all of them have

SYSTEM_FUNCTION(fn1DLowerBound) {   // of each property that is an array
    Arguments arguments(session, count);
    // The dimension may be left out and is then 1. Thus no argument or 1 gives 1, and 2 gives -1,
    // as these arrays have one dimension. A null argument makes the answer null.
    const int32_t dimension = arguments.hasMore() ? arguments.number() : 1;
    return giveLong(session, dimension == 1 ? 1 : -1, arguments.anyNull());
}

SYSTEM_FUNCTION(ClassDefinitionObject_destroyObject) {
    // Gives up the tie between the script object and its description. A call without an object
    // does nothing and still succeeds.
    if (ob_obinst* instance = calledObject(session)) bound_objects::release(session, instance);
    ot_no_return_val(session);
    return 1;
}

// ---- finding them

namespace {

// Compares the names as written, apart from case: "Main.lib" matches "MAIN.LIB", but another path
// to the same library doesn't match.
bool isOwnLibrary(obThis* session, const std::string& name) {
    for (const OB_LIBLIST_NODE* own : itemsOf<OB_LIBLIST_NODE>(session->liblist))
        if (lstrcmpiA(own->name, name.c_str()) == 0) return true;
    return false;
}

// The common course of the three searches below: read the name and the optional list of libraries,
// ask leave for foreign libraries, then search in the session for that list. Find receives that
// session and the name, and its result goes to the script as the class given in type.
template <class Find>
int32_t find(obThis* session, int32_t count, const char* function, ob_class_hndl type, Find find) {
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    std::vector<std::string> libraries;
    // lastWasNull speaks of the name, so it has to be asked before the next argument is taken. A
    // null name or a null library gives a null object without any search.
    if (arguments.lastWasNull() || (arguments.hasMore() && !readTexts(session, arguments.cell(), libraries)))
        return giveObject(session, nullptr, type);
    // Libraries from the session's own list need no leave. For another one refuses decides, and a
    // refusal ends the call with 0 before a session for these libraries is requested.
    for (const std::string& library : libraries)
        if (!isOwnLibrary(session, library) && refuses(session, function)) return 0;
    // Without a second argument the list is empty, which asks for the session that stands for no
    // extra libraries.
    return giveDefinition(session, find(sessionFor(session, libraries), name.c_str()), type);
}

}   // namespace

SYSTEM_FUNCTION(fnFindClass) {
    // The text is the function name passed to refuses; it plays no part in the search.
    return find(session, count, "FindClassDefinition", class_definition, findClass);
}
SYSTEM_FUNCTION(fnFindType) {
    return find(session, count, "FindTypeDefinition", type_definition, findType);
}
SYSTEM_FUNCTION(fnFindFunctionDefinition) {
    return find(session, count, "FindFunctionDefinition", script_definition, findFunction);
}

SYSTEM_FUNCTION(VelObject_getClassDefinition) {
    // The class comes from the instance at run time, so a variable declared as an ancestor still
    // yields the descendant's class. The handle no_class leads to a null result without requesting
    // a session.
    const ob_group_class_id type = ob_get_obinst_class_hndl(session, calledObject(session));
    TypeInfoSession* types = type.handle == no_class ? nullptr : sessionFor(session, {});
    return giveDefinition(session, types ? TypeDefinition::make(*types, type) : nullptr, class_definition);
}
