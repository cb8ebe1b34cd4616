// Functions for scripts: one that works alone, and one that calls the object back which has called it.

#include <new>
#include <stdexcept>

#include "velmorandine/modules.h"
#include "velmorandine/native.h"

namespace {

// Two native functions for scripts: one returns its number plus 1, the other calls the method
// "fail" of the object whose script called it. Both read their argument with ot_get_longarg, leave
// the result in the session through give and return 1. A negative number keeps its bits when it is
// stored as unsigned.
int32_t give(obThis* session, int32_t number) {
    OB_DATA_NODE result;
    result.set(static_cast<uint32_t>(number), long_flags, type_long);
    ot_set_return_val(session, &result);
    return 1;
}

}   // namespace

KZ_API int32_t following(obThis* session, int32_t) {
    int32_t null;
    const int32_t number = ot_get_longarg(session, &null);
    // The two special numbers come before the general test, which would otherwise take them. They
    // throw an int and a std::bad_alloc, two kinds that a handler for std::runtime_error doesn't
    // catch.
    if (number == -2) throw number;
    if (number == -3) throw std::bad_alloc();
    if (number < 0) throw std::runtime_error("below 0");
    // A null argument gives a null result of type long; 7 gives 8.
    return null ? (ot_set_null_return_val(session, type_long), 1) : give(session, number + 1);
}

KZ_API int32_t callBack(obThis* session, int32_t) {
    int32_t null, number = ot_get_longarg(session, &null);
    ob_obinst* caller = nullptr;
    ot_get_curr_obinst_expr(session, &caller, &null);
    give(session, -1);   // for a call that fails

    IKZISessionRuntime* runtime = nullptr;
    IKZIInstance* instance = nullptr;
    IKZIValue *value = nullptr, *result = nullptr;
    IKZIArgument* argument = nullptr;
    IKZIString* name = nullptr;
    void* made = nullptr;
    CreateKZISessionRuntime(session, &runtime);
    runtime->QueryInterface(IKZISession::id, &made);
    // The session interface asked for above has its own reference, so the runtime can go at once.
    runtime->Release();
    auto* ours = static_cast<IKZISession*>(made);
    CreateKZIInstanceByID(caller, ours, &instance);
    CreateKZIValue(kzi_long, ours, &value);
    value->SetLong(number);
    CreateKZIArgument(value, argument_readonly, &argument);
    CreateKZIString("fail", &name);
    if (instance->InvokeByName(name, &argument, 1, &result, nullptr, nullptr) >= 0) {
        // A result is read and released only after a successful call; otherwise the -1 set earlier
        // stays.
        result->GetLong(&number);
        give(session, number);
        result->Release();
    }
    // The casts give the list one common type. The session comes last, since the others were made
    // with it.
    for (KZIObject* object :
         {static_cast<KZIObject*>(name), static_cast<KZIObject*>(argument), static_cast<KZIObject*>(value),
          static_cast<KZIObject*>(instance), static_cast<KZIObject*>(ours)})
        object->Release();
    return 1;
}
