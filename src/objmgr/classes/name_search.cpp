// Finding what a name in a script stands for, and a function that is called without an object (name_search.h).

#include "objmgr/classes/name_search.h"

#include <algorithm>

#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/variables.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"

using namespace classes;

namespace {

// ---- the scopes around a routine

class SymbolSearch {
public:
    SymbolSearch(obThis* session, const char* name) : session_(session), name_(name) {}

    bool inVariables(OB_GROUP* group) {
        uint16_t type = 0, flags = 0, declaration = 0;
        OB_DATA_NODE* cell = nullptr;
        OB_ARRAY_DEF* bounds = nullptr;
        symbol = ob_shared_var_reference(session_, group, name_, &type, &flags, &declaration, &cell, &bounds);
        kind = symbol_shared;
        if (symbol != no_symbol) return true;
        uint16_t groupId = no_group;
        ob_class_hndl declaring = no_class;
        symbol = ob_global_decl_search(session_, name_, &groupId, &declaring);
        kind = symbol_global;
        return symbol != no_symbol;
    }

    // Among the fields of a class and of its ancestors.
    bool inFields(ClassPlace from, OB_SYMBOL_KIND found) {
        for (ClassPlace place : withAncestors(session_, from)) {
            uint16_t type = 0, index = 0;
            symbol = ob_type_field_search(session_, place.group, place.type, name_, &type, &index);
            if (symbol == no_symbol) continue;
            kind = found;
            isObject = isClass(type);
            return true;
        }
        return false;
    }

    uint16_t symbol = no_symbol;
    int32_t kind = 0;
    bool isObject = false;

private:
    obThis* session_;
    const char* name_;
};

bool search(obThis* session, ClassPlace place, bool fieldsOnly, bool fromAncestor, SymbolSearch& out) {
    if (!fieldsOnly && out.inVariables(place.group)) return true;
    if (!isOfKind(place, slot_class)) return false;
    if (out.inFields(fromAncestor ? ancestorOf(session, place) : place, symbol_instance)) return true;
    ClassPlace outer = definitionOf(session, place.group, entryOf(place)->definition->nested);
    if (out.inFields(outer, symbol_outer)) return true;
    ClassPlace primary = place;
    primary.type = ob_get_primary_class(session, &primary.group, place.type);
    return primary != outer && primary != place && out.inFields(primary, symbol_outer);
}

// ---- a function without an object

class FunctionSearch {
public:
    FunctionSearch(obThis* session, const char* name, const uint16_t* types, uint32_t count)
        : session_(session), name_(name), count_(static_cast<uint16_t>(count)) {
        arguments_ = newRecords<OB_ACTUAL_ARG>(session, count + 1, session->work_pool);
        for (uint32_t i = 0; arguments_ && i < count; ++i) arguments_[i] = {types[i], no_group, 0, 0, nullptr};
    }
    ~FunctionSearch() { kzstg_fee(session_->heap, arguments_); }
    FunctionSearch& operator=(FunctionSearch&&) = delete;

    bool run() {
        if (!arguments_) return false;
        const ob_group_class_id application = session_->appl_class;
        if (application.handle != no_class && match(groupOf(session_, application.group), application.handle)) {
            scope = function_external;
            if (kind == routine_dll || (kind == routine_system_dll && group != systemGroup(session_))) return true;
            status = match_no_name;   // the application's own functions need the object
        }
        uint16_t groupId = no_group;
        ob_class_hndl declaring = no_class;
        ob_global_func_decl_search(session_, name_, &groupId, &declaring);
        if (session_->last_status == status_too_old)
            status = match_group_missing;
        else if (groupId == no_group)
            status = match_no_name;
        else if (match(groupOf(session_, groupId), declaring)) {
            scope = function_global;
            return true;
        }
        if (status == match_group_missing) return false;
        scope = function_system;
        return match(systemGroup(session_), system_functions);
    }

    OB_GROUP* group = nullptr;
    ob_class_hndl type = no_class;
    uint16_t returnType = 0, module = no_symbol;
    int32_t kind = 0, status = match_no_name;
    const char* library = nullptr;
    OB_FUNCTION_SCOPE scope = function_system;

private:
    bool match(OB_GROUP* in, ob_class_hndl declaring) {
        group = in;
        type = declaring;
        uint16_t prototype = no_symbol;
        ob_vtable_id row = ob_vtable_id::none;
        int32_t result = match_no_name;
        module = ob_type_proto_ref(session_, &group, &type, name_, 0, relation_unchecked, arguments_, count_,
                                   &returnType, &kind, &library, &prototype, &row, &result);
        status = result == match_found ? match_found : ob_proto_error_upgrade(session_, status, result);
        return result == match_found;
    }

    obThis* session_;
    const char* name_;
    uint16_t count_;
    OB_ACTUAL_ARG* arguments_;
};

char* copyText(obThis* session, const char* text) {
    WorkText copy(session, text);
    return copy.detach();
}

}   // namespace

uint16_t ob_find_type_by_name(obThis* session, OB_GROUP* group, const char* name) {
    const int32_t simple = ot_type_srch(name);
    if (simple >= 0) return static_cast<uint16_t>(simple);
    LowerName stored(session, name);
    ob_class_hndl own = ob_type_reference(session, group, stored);
    if (own != no_class || !group || !group->types) return own;
    // A structure that came with an ancestor is known by the ancestor's name and its own.
    ob_class_hndl primary = ob_type_reference(session, group, LowerName(session, group->nameText()));
    for (ClassPlace ancestor : ancestorsOf(session, definitionOf(session, group, primary))) {
        if (ancestor.isSystem()) break;
        char* qualified = ob_build_qual_sec_class_name(session, nameOf(ancestor), stored);
        own = qualified ? ob_type_reference(session, group, qualified) : no_class;
        kzstg_fee(session->heap, qualified);
        if (own != no_class) return own;
    }
    int32_t status = 0;
    return ob_get_local_class(session, group, stored, usual_reference_level, &status);
}

// ---- a name in a routine

int32_t ob_symbol_search_extended(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name,
                                  int32_t fieldsOnly, int32_t fromAncestor, uint16_t* symbol, int32_t* kind,
                                  int32_t* isObject) {
    SymbolSearch found(session, name);
    ClassPlace place = definitionOf(session, group, type);
    if (!place || !search(session, place, fieldsOnly, fromAncestor, found)) return 0;
    *symbol = found.symbol;
    *kind = found.kind;
    *isObject = found.isObject;
    return 1;
}

int32_t ob_symbol_search(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name, int32_t fieldsOnly,
                         int32_t fromAncestor, uint16_t* symbol, int32_t* kind, int32_t* isObject) {
    return ob_symbol_search_extended(session, group, type, name, fieldsOnly, fromAncestor, symbol, kind, isObject);
}

// ---- a function that is called without an object

OB_FUNCCALL_INFO* ob_func_search(obThis* session, const char* name, const uint16_t* argumentTypes,
                                 uint32_t argumentCount, uint16_t* returnType, int32_t* status) {
    FunctionSearch found(session, name, argumentTypes, argumentCount);
    const bool exists = found.run();
    *status = found.status;
    auto* info = exists ? newRecord<OB_FUNCCALL_INFO>(session->heap, session->result_pool) : nullptr;
    if (!info) return nullptr;
    info->name = copyText(session, name);
    if (argumentCount) {
        const auto bytes = static_cast<uint32_t>(argumentCount * sizeof(uint16_t));
        info->argumentTypes = static_cast<uint16_t*>(kzstg_alc(session->heap, bytes, session->result_pool));
        if (info->argumentTypes) std::copy_n(argumentTypes, argumentCount, info->argumentTypes);
    }
    info->argumentCount = argumentCount;
    info->returnType = *returnType = found.returnType;
    info->moduleId = found.module;
    info->scope = found.scope;
    if (found.library && found.kind == routine_dll) info->library = copyText(session, found.library);
    info->groupId = found.group->id;
    info->type = found.type;
    return info;
}

void ob_del_funccall_info(obThis* session, OB_FUNCCALL_INFO* info) {
    if (!info) return;
    kzstg_fee(session->heap, info->name);
    kzstg_fee(session->heap, info->argumentTypes);
    kzstg_fee(session->heap, info->library);
    kzstg_fee(session->heap, info);
}
