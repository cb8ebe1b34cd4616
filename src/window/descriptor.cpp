#include "window/descriptor.h"

#include "objmgr/instances/instance_fields.h"
#include "sessions/runtime_data.h"
#include "window/controls/filling.h"

inline namespace application {

int32_t FN_CtlDescInit(obThis* session, ob_obinst* instance, uint32_t type, FN_CTLDATA* control) {
    *control = FN_CTLDATA();
    control->instance = instance;
    const auto systemClass = static_cast<FN_SYSCLASS>(type & 0xFFFF);
    control->controlClass = control_classes::find(systemClass);
    if (!control->controlClass) return 0;   // what other programs show
    control->systemClass = systemClass;
    return FN_CtlFill(session, control);
}

int32_t FN_CtlFill(obThis* session, FN_CTLDATA* control) {
    filling::Fields fields(session, *control);
    control->controlClass->fill(fields);
    return 1;
}

int32_t FN_CtlRefill(obThis* session, FN_CTLDATA* control) {
    return FN_CtlFill(session, control);   // the state is made only when there is none
}

void FN_CtlFreeExtra(obThis* session, FN_CTLDATA* control) {
    const auto release = control->controlClass ? control->controlClass->release : nullptr;
    if (release && control->state) release(session, *control);
    control->windowClass.clear();
    control->data.reset();
    control->state.reset();
}

}   // namespace application

int32_t FN_FieldGetCtl(obThis* session, ob_obinst* instance, uint32_t type, FN_CTLDATA* control) {
    return withinMemory(0, [&] { return FN_CtlDescInit(session, instance, type, control); });
}

int32_t FN_FieldGetUO(obThis* session, ob_obinst* instance, FN_CTLDATA* control) {
    return FN_FieldGetCtl(session, instance, class_user_object, control);
}

int32_t FN_FieldGetWN(obThis* session, ob_obinst* instance, FN_CTLDATA* control) {
    return FN_FieldGetCtl(session, instance, class_window, control);
}

const char* FN_FieldGetAppString(obThis* session, uint32_t field) {
    const FN_RUNTIME_DATA* data = session->window_data;
    if (!data || !data->isActive || !data->application) return nullptr;
    return static_cast<const char*>(ob_get_ptr_field(session, data->application, field));
}
