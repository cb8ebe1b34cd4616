// The application that a session gets when its host names none (engine/system_classes/default_application.cpp).
//
// Its functions name classes and variables by number, so the order of the declarations counts: the classes of the
// variables have the numbers 1 to 5, and the application has 7.

#include "default_application.h"

#include <cstring>

#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"

namespace {

constexpr char application[] = "__kz_default_application";
// The references below take 0x8000 to 0x8006, one for each of the seven names, so the
// application's own class is the next, 0x8007.
constexpr ob_class_hndl application_kind = 16488, application_type = 0x8007;
constexpr const char* classes[] = {"application", "transaction", "dynamicdescription", "dynamicstaging",
                                   "error",       "message",     "velobject"};
constexpr struct {
    const char* name;
    ob_class_hndl type;
} variables[] = {{"sqlca", 0x8001}, {"sqlda", 0x8002},   {"sqlsa", 0x8003},
                 {"error", 0x8004}, {"message", 0x8005}, {application, application_type}};

bool declareClasses(obThis* session, OB_GROUP* group) {
    // Each reference must get the number that its place in the list implies, as the variables name
    // their types by it: transaction is second and thus 0x8001, the type of sqlca. A different
    // number ends the making.
    ob_class_hndl expected = 0x8000;
    for (const char* name : classes) {
        int32_t status = 0;
        const ob_class_hndl definition = ob_type_reference(session, session->typedef_group, name);
        if (ob_add_external_class_ref(session, name, group, session->typedef_group_id, definition, 0, &status) !=
            expected++)
            return false;
    }
    int32_t notStored = 0;
    return ob_type_declare(session, group, application, scope_group, slot_class, application_kind, no_class, 0,
                           &notStored) == application_type;
}

// Declares an event without arguments or result that is carried out by a function in rari80.dll,
// not by a script.
bool declareEvent(obThis* session, OB_GROUP* group, const char* name, const char* handler) {
    int32_t status = 0;
    const uint16_t index = ob_type_proto_decl(session, group, application_type, name, 1, type_void, no_symbol, nullptr,
                                              0, routine_system_dll, "rari80.dll", handler, 0, 0, access_public, 0, 0,
                                              0xFFFF, 0, nullptr, 0, &status);
    return index != no_symbol;
}

bool declareVariables(obThis* session, OB_GROUP* group) {
    uint16_t expected = 0;
    for (const auto& [name, type] : variables) {
        int32_t status = 0;
        // The usual flags for the type, and null besides: the variables start without an object.
        const uint16_t flags = ot_default_node_flags(session, {group->id, type}) | cell_null;
        const uint16_t index = ob_global_var_declare(session, group, name, flags, 0, type, &status);
        // Variables are numbered from 0 in the order of the list, so sqlca has to get 0 and the
        // application 5.
        if (index != expected++) return false;
        ob_add_glbsym_var(session, group, name, global_declaration, type, index);
    }
    // Comes after the loop, so that all six variables are in what is converted.
    return ob_convert_vars_to_const(session, group) == 1;
}

}   // namespace

bool storeDefaultApplication(obThis* session, const char* library) {
    const uint16_t id = ob_group_declare(session, library, application, application_kind);
    OB_GROUP* group = ob_group_data_srch(session, id);
    if (!group || !declareClasses(session, group)) return false;
    // Both events have to be declared between this call and ob_type_process_protos, which works on
    // the prototypes collected so far.
    ob_type_init_process(session, group, application_type, nullptr);
    if (!declareEvent(session, group, "create", "DefaultApplication_create") ||
        !declareEvent(session, group, "destroy", "DefaultApplication_destroy"))
        return false;
    ob_type_process_protos(session, group, application_type);
    // Stops at the first step that fails, so that an incomplete group is never saved. Mind the
    // results: the conversions report success with 1, the instance image with 0.
    return declareVariables(session, group) && ob_convert_fields_to_const(session, group, application_type) == 1 &&
           ob_build_instance_image(session, group, application_type) == 0 && ob_group_save(session, id, library, "");
}
