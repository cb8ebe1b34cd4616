#include "ole/server/host_functions.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "engine/calls/routine_execution.h"
#include "native/subject.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session.h"
#include "ole/arrays.h"
#include "ole/dispatcher.h"
#include "ole/script_objects.h"
#include "ole/values.h"
#include "platform/components.h"
#include "velmorandine/inspection.h"

namespace {

// The items of an array of VARIANTs; null when it is none.
VARIANT* itemsOf(const VARIANT* arguments, uint32_t* count) {
    if (!arguments || (arguments->type & ~VT_BYREF) != (VT_ARRAY | VT_VARIANT)) return nullptr;
    SAFEARRAY* array = arguments->type & VT_BYREF ? *static_cast<SAFEARRAY**>(arguments->reference) : arguments->array;
    VARTYPE type;
    void* items = nullptr;
    if (!array || SafeArrayGetVartype(array, &type) < 0 || type != VT_VARIANT || SafeArrayAccessData(array, &items) < 0)
        return nullptr;
    *count = ole::itemCount(array);
    return static_cast<VARIANT*>(items);
}

}   // namespace

HRESULT KZOLE_InvokeKZFunction(obThis* session, ob_obinst* instance, int32_t, int32_t isEvent, const char16_t* name,
                               int32_t count, VARIANT* arguments, VARIANT* result) {
    if (!session || !instance || !name || count < 0) return DISP_E_EXCEPTION;
    uint32_t available = 0;
    VARIANT* const items = count ? itemsOf(arguments, &available) : nullptr;
    if (count && !items) return DISP_E_EXCEPTION;
    HRESULT answer = DISP_E_EXCEPTION;
    onNearStack([&] {
        answer = withinMemory(DISP_E_EXCEPTION, [&] {
            const std::string function = platform::takeUtf8(SysAllocString(name));
            const auto passed = std::min(static_cast<uint32_t>(count), available);
            // Each is a variable of its own, which the function may change: as a reference to a copy, it comes back by itself.
            const auto cells = std::make_unique<OB_DATA_NODE[]>(static_cast<size_t>(count));
            const auto references = std::make_unique<VARIANT[]>(passed);
            bool isSound = true;
            for (uint32_t i = 0; i < static_cast<uint32_t>(count); ++i) cells[i] = null_any;
            std::optional<ole::DeclaredArguments> declared;
            if (!isEvent) declared.emplace(session, instance, function.c_str(), static_cast<uint32_t>(count));
            uint32_t converted = 0;
            for (; converted < passed && isSound; ++converted) {
                references[converted].type = VT_BYREF | VT_VARIANT;
                references[converted].variant = &items[converted];
                const VARIANT& given = items[converted].type & VT_BYREF ? items[converted] : references[converted];
                isSound = !KZOLE_VariantToObData(session, &given, &cells[converted], 0);
                if (isSound && declared) declared->settle(session, cells[converted], converted, nullptr);
            }
            int32_t status = call_failed;
            if (isSound) {
                const WholeCall call(session);
                status = rtRoutineExecByName(session, function.c_str(), no_class_id, instance, class_of_instance, 0,
                                             cells.get(), count, isEvent != 0, 1);
                if (status == call_done) {
                    if (OB_DATA_NODE* returned = rtReturnValGet(session); returned && result && session->return_set)
                        KZOLE_ObDataToVariant(session, returned, result, 0);
                    rtReturnValFree(session);
                }
            }
            for (uint32_t i = 0; i < converted; ++i) {
                VARIANT& target = items[i].type & VT_BYREF ? items[i] : references[i];
                KZOLE_CleanUpOLEToKZCallArgument(session, &target, &cells[i], 0);
            }
            return status == call_done ? S_OK : DISP_E_EXCEPTION;
        });
    });
    return answer;
}

int32_t KZOLE_InvokeKZTimer(obThis* session, ob_obinst* window, int32_t, int32_t interval) {
    if (!session || !window) return -1;
    int32_t status = call_failed;
    onNearStack([&] {
        const ob_group_class_id functions = ob_global_reference(session, "SystemFunctions", nullptr);
        OB_DATA_NODE cells[2];
        cells[0].set(static_cast<uint32_t>(interval), long_flags, type_long);
        cells[1].set(nearAddress(window), pointer_flags, ob_get_obinst_class_and_group(session, window, nullptr));
        const WholeCall call(session);
        status = rtRoutineExecByName(session, "Timer", functions, nullptr, class_function, 0, cells, 2, 0, 1);
        if (status == call_done) rtReturnValFree(session);
    });
    return status == call_done ? 1 : -1;
}

int32_t KZOLE_ObGlobalRefInLib(obThis* session, const char* name, const char* const* libraries, int32_t count) {
    for (int32_t i = 0; session && name && libraries && i < count; ++i)
        if (ob_global_reference_in_lib(session, name, libraries[i], nullptr, kind_application).handle != no_class)
            return 1;
    return 0;
}

int32_t KZOLE_InitContextInfo(obThis* session, int32_t, ob_obinst** instance, int32_t number, uint32_t host) {
    constexpr uint32_t host_field = 1, number_field = 2;
    if (!session || !instance || !*instance) return 0;
    ob_set_int_field(session, *instance, number_field, number);
    ob_set_ulong_field(session, *instance, host_field, host);
    return 0;
}

HRESULT KZOLE_InitContextKeyword(obThis*, void*, void*, void*) {
    return E_FAIL;
}
HRESULT KZOLE_InitContextInet(obThis*, void*, void*, void*) {
    return E_FAIL;
}

uint64_t KZOLE_AccessErrCallBack(obThis* session, uint64_t value, int32_t isSet) {
    if (!session) return 0;
    if (!isSet) return reinterpret_cast<uint64_t>(session->error_hook);
    session->error_hook = reinterpret_cast<decltype(session->error_hook)>(value);
    return 0;
}

int32_t KZOLE_SetSecureMode(obThis* session, int32_t on) {
    constexpr uint32_t all_but_two = ~(3u << 5);
    constexpr int32_t is_on = -97;
    if (!session) return 0;
    session->secured = on ? all_but_two : 0;
    return on ? is_on : 0;
}

HRESULT KZOLE_CreateHostObject(obThis* session, ob_obinst** out, IDispatch* object) {
    if (!session || !out) return E_FAIL;
    *out = nullptr;
    if (!object) return E_FAIL;
    onNearStack([&] { *out = withinMemory<ob_obinst*>(nullptr, [&] { return ole::newOleObject(session, object); }); });
    return *out ? S_OK : E_FAIL;
}
