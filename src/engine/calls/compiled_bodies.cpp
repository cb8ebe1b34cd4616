// What compiled bodies of functions use besides the exported functions on values (native_code.h). They work on the place
// for the result of the call that runs.

#include "engine/calls/native_code.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/errors.h"
#include "objmgr/values/texts.h"
#include "objmgr/values/value_data.h"

namespace {

void give(obThis* session, void* data, uint16_t type) {
    if (session->return_cell)
        session->return_cell->value.set(nearAddress(data), styleFlags(ptr_style) | (data ? 0 : cell_null), type);
}

}   // namespace

int32_t otcg_string_cat(obThis* session, const char* a, int32_t aIsNull, const char* b, int32_t bIsNull) {
    char* text = aIsNull || bIsNull ? nullptr : ot_string_cat(session, a ? a : "", b);
    give(session, text, type_string);
    return text || aIsNull || bIsNull ? 1 : rt_error(session, error_string_too_long);
}

int32_t otcg_binary_cat(obThis* session, const OB_BLOB* a, int32_t aIsNull, const OB_BLOB* b, int32_t bIsNull) {
    OB_BLOB* blob = aIsNull || bIsNull ? nullptr : ot_binary_cat(session, a, b);
    give(session, blob, type_blob);
    return blob || aIsNull || bIsNull ? 1 : rt_error(session, error_no_memory);
}

void otcg_add_object_argument_reference(obThis*, OB_DATA_NODE* cell) {
    values::hold(cell);
}

OB_GROUP* otcg_embedded_group(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    ob_class_indirect(session, &group, &type);
    return group;
}
