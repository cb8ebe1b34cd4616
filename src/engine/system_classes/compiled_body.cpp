#include "engine/system_classes/compiled_body.h"

#include "foundation/process/trace.h"
#include "objmgr/errors.h"
#include "objmgr/instances/instances.h"

namespace {
constexpr int32_t trace_problems = 31;
}

ob_obinst* CompiledBody::object() {
    if (!session_->current_instance && !rt_error(session_, error_null_object)) mayGoOn_ = false;
    return session_->current_instance;
}

bool CompiledBody::call(uint16_t row, OB_DATA_NODE* result, OB_DATA_NODE* arguments, int32_t argumentCount,
                        OB_RUNTIME_CLASS* type) {
    *result = null_any;
    ob_obinst* called = object();
    if (!called) return mayGoOn_;
    if (ob_invoke_static(called, type, ob_vtable_id{row}, argumentCount, arguments, result) >= 0) return true;
    TRACE(trace_problems, "*** WE HAVE A PROBLEM HERE. Error = %lx ***\n", id_);
    return false;
}

FieldPlace::FieldPlace(obThis* session, ob_obinst* object, uint32_t field) : session_(session), cell_{} {
    ob_instance_fldupdate_refpkt(session, &cell_, object, field);
}
