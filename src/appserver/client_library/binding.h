// The client library's functions as the run time calls them: found by name in `libcvcc.dll`, which the first caller loads.
//
//     CorvClientBinding* library;
//     if (CorvClientBinding_get(&library, 1) < 0) return E_FAIL;
//     library->CorvMemory__free(text, 1);
//
// One record for the process, never changed once it is there and never freed. A function that the module lacks is null.

#pragma once

#include "appserver/client_library/client_library.h"
#include "platform/com.h"
#include "platform/module.h"
#include "platform/types.h"

class IResultSet;
namespace TDS {
class Writer;
}

// Every function that is looked up, in the order in which it stands in the record.
#define CORV_FUNCTIONS(ENTRY)       \
    ENTRY(CorvMemory_log)           \
    ENTRY(CorvMemory__alloc)        \
    ENTRY(CorvMemory__free)         \
    ENTRY(CorvMemory_setParent)     \
    ENTRY(CorvMemory_size)          \
    ENTRY(CorvMemory_checkOn)       \
    ENTRY(CorvMemory_checkOff)      \
    ENTRY(CorvMemory_traceOn)       \
    ENTRY(CorvMemory_traceOff)      \
    ENTRY(CorvMemory_dump)          \
    ENTRY(CorvString_alloc)         \
    ENTRY(CorvString_dup)           \
    ENTRY(CorvORB_init)             \
    ENTRY(CorvORB_log)              \
    ENTRY(new_CorvObjectRef)        \
    ENTRY(CorvObjectRef_dup)        \
    ENTRY(CorvObjectRef_str)        \
    ENTRY(CorvObjectRef_isa)        \
    ENTRY(new_CorvStream)           \
    ENTRY(CorvBCD_BinaryToString)   \
    ENTRY(CorvBCD_StringToBinary)   \
    ENTRY(new_CorvORB)              \
    ENTRY(CorvORB_string_to_object) \
    ENTRY(CorvORB_object_to_string) \
    ENTRY(delete_CorvObjectRef)     \
    ENTRY(CorvObjectRef_narrow)     \
    ENTRY(default_CorvORB)          \
    ENTRY(CorvORB_async)            \
    ENTRY(CorvStream_getReplyAsync)

struct CorvClientBinding {
    int32_t mode;   // what the first caller asked for; it changes nothing else
    HMODULE library;
#define ENTRY(name) decltype(&::name) name;
    CORV_FUNCTIONS(ENTRY)
#undef ENTRY
    // Result sets on a stream (results/result_set_object.h).
    HRESULT (*readResultSet)(IResultSet** out, CorvStream* stream);
    HRESULT (*writeResultSet)(IResultSet* source, CorvStream* stream, TDS::Writer* writer);
    int32_t (*guardedCall)(int32_t (*function)(void*, void*), void* first, void* second, void* errorHandler);
};

// 0 and the process's record, or E_FAIL without memory. Throws -1 when the module can't be loaded, and the next call tries again.
HRESULT CorvClientBinding_get(CorvClientBinding** out, int32_t mode);
// What the function returns. The handler is never called.
int32_t CorvClientBinding_guardedCall(int32_t (*function)(void*, void*), void* first, void* second, void* errorHandler);

namespace corvane {

CorvClientBinding& library();   // as above; throws -1 in both cases

// A function that isn't in the record, since few need it (serving.h). Null when the module lacks it.
template <class Function>
Function* functionOfLibrary(const char* name) {
    const CorvClientBinding* binding = &library();
    return reinterpret_cast<Function*>(GetProcAddress(binding->library, name));
}

}   // namespace corvane
