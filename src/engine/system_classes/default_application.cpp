// The application that a session gets when its host names none.
//
// Like every application it has an object in each of the variables sqlca, sqlda, sqlsa, error and message. The group
// declares a class for each of them and keeps them in its shared variables, from the application's constructor to its
// destructor.

#include "engine/system_classes/compiled_body.h"
#include "engine/system_classes/group_scripts.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/assignment.h"

namespace {

constexpr char application_name[] = "__kz_default_application";
constexpr ob_class_hndl application_type = 0x8007;
constexpr uint32_t name_field = 0;

struct Variable {
    ob_class_hndl type;
    uint16_t index;
};
constexpr Variable variables[] = {{0x8005, 4}, {0x8001, 0}, {0x8002, 1}, {0x8003, 2}, {0x8004, 3}};
constexpr uint16_t variable_count = std::size(variables);

// A session without machine code has registered nothing, and finds the group by its name.
OB_GROUP* ownGroup(obThis* session) {
    OB_GROUP* group = group_scripts::registeredGroup(session, group_scripts::default_application);
    return group
               ? group
               : ob_group_data_srch(session, ob_group_reference(session, nullptr, application_name, kind_application));
}

}   // namespace

KZ_API int32_t DefaultApplication_create(obThis* session, int32_t) {
    OB_GROUP* group = ownGroup(session);
    CompiledBody body(session, group, application_type << 16);
    if (ob_obinst* application = body.object()) {
        FieldPlace name(session, application, name_field);
        ot_assign_ref_string(session, name.packet(), ob_dup_string(session, application_name), 0);
    } else if (!body.mayGoOn()) {
        return 0;
    }
    for (const auto& [type, index] : variables) {
        OB_DATA_NODE object;
        if (!ob_create_object(session, &object, group, type)) return 0;
        ot_assign_lvalue_obinst(session, ob_shared_lv(session, group, index), object.instance, 0);
    }
    ot_no_return_val(session);
    return 1;
}

KZ_API int32_t DefaultApplication_destroy(obThis* session, int32_t) {
    OB_GROUP* group = ownGroup(session);
    CompiledBody body(session, group, application_type << 16 | 1);
    for (uint16_t index = 0; index < variable_count; ++index) {
        const OB_DATA_NODE* variable = ob_shared_lv(session, group, index);
        if (variable && !variable->isNull() && variable->instance && !ob_destroy_rtinst(session, variable->instance))
            return 0;
    }
    ot_no_return_val(session);
    return 1;
}

namespace {

constexpr OB_VTABLE_INFO_ENTRY rows[] = {{0, nullptr}, {0, DefaultApplication_create}, {1, DefaultApplication_destroy}};
constexpr OB_VTABLE_CLASS_INFO classes[] = {{application_type, 2, 1, 3, 0}};

}   // namespace

constinit const OB_VTABLE_INFO group_scripts::default_application = {rows, classes};
