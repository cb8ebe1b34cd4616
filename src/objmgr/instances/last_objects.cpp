#include "objmgr/instances/last_objects.h"

#include "objmgr/classes/array_records.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/instances/collector.h"

namespace {

bool hasDestructor(obThis* session, const OB_RUNTIME_CLASS& type) {
    OB_GROUP* group = type.group;
    ob_class_hndl handle = type.handle;
    return !type.has(class_no_destructor) &&
           ob_type_vtable_module_srch(session, &group, &handle, destructor_row) != no_symbol &&
           group != session->typedef_group;
}

// Without one, nobody can tell in which order objects end.
bool hasDestructors(obThis* session) {
    for (uint32_t id = 0; id < session->group_count; ++id) {
        const OB_GROUP_SLOT& slot = session->groups[id];
        const OB_GROUP* group = slot.liveInstances && slot.reference ? slot.reference->group : nullptr;
        const ob_type_descript* types = group && group->types ? group->types->descriptor : nullptr;
        for (uint32_t i = 0; types && group != session->typedef_group && i < types->usedSlots; ++i)
            if (const OB_RUNTIME_CLASS* type = types->entries[i].runtimeClass; type && hasDestructor(session, *type))
                return true;
    }
    return false;
}

// Each step runs scripts, so the variable is looked up anew for it.
OB_DATA_NODE* variableAt(obThis* session, uint32_t group, uint32_t index) {
    const OB_LOOKSYM* variables = group < session->group_count ? session->groups[group].sharedVariables : nullptr;
    return variables && variables->lookup && index < variables->lookup->count ? &variables->lookup->entries[index].cell
                                                                              : nullptr;
}

ob_narray* arrayIn(const OB_DATA_NODE& variable) {
    ob_narray* array = variable.style() == ptr_style ? variable.array.get() : nullptr;
    return array && array->holdsCells && array->items ? array : nullptr;
}

uint32_t countIn(const OB_DATA_NODE* variable) {
    if (!variable || variable->isNull() || variable->isReference()) return 0;
    if (!variable->isArray()) return variable->holdsObject();
    ob_narray* array = arrayIn(*variable);
    return array && (isClass(array->type.handle) || array->isMixed) ? array->itemCount() : 0;
}

void endItem(const OB_DATA_NODE* variable, uint32_t item) {
    if (item >= countIn(variable)) return;
    const OB_DATA_NODE& cell = variable->isArray() ? *arrayIn(*variable)->cellAt(item) : *variable;
    if (!cell.isNull() && cell.holdsObject() && cell.instance) cell.instance->destroy(1, 1);
}

}   // namespace

void instances::endVariables(obThis* session) {
    if (!hasDestructors(session)) return;
    ob_run_garbage_collection(session, 1);   // what nobody can reach any more may use all the rest
    for (uint32_t group = session->group_count; group-- > 0;) {
        const OB_LOOKSYM* variables = session->groups[group].sharedVariables;
        for (uint32_t i = variables && variables->lookup ? variables->lookup->count : 0; i-- > 0;)
            for (uint32_t item = countIn(variableAt(session, group, i)); item-- > 0;)
                endItem(variableAt(session, group, i), item);
    }
}
