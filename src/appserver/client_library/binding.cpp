/*
 * Makes the process's one record of library functions on the first request and hands the same
 * pointer to later callers. Once the record is there, a single atomic load finds it, and only
 * callers that see null take the mutex. The record is stored after its last field is set, so no
 * reader gets it half filled.
 */
#include "appserver/client_library/binding.h"

#include <atomic>
#include <mutex>

#include "appserver/results/result_set_object.h"
#include "foundation/memory/skzheap.h"
#include "platform/module.h"

namespace {

std::atomic<CorvClientBinding*> binding;
std::mutex making;

}   // namespace

HRESULT CorvClientBinding_get(CorvClientBinding** out, int32_t mode) {
    *out = binding.load(std::memory_order_acquire);
    if (*out) return S_OK;
    std::lock_guard lock(making);
    // Another thread may have stored the record while this one waited for the lock; a second
    // record must not replace it.
    if ((*out = binding.load())) return S_OK;

    auto* const made = static_cast<CorvClientBinding*>(KzHeap_calloc(1, sizeof(CorvClientBinding)));
    if (!made) return E_FAIL;
    made->mode = mode;
    made->library = LoadLibraryA("libcvcc.dll");
    if (!made->library) {
        KzHeap_free(made);
        throw -1;
    }
#define ENTRY(name) made->name = reinterpret_cast<decltype(made->name)>(GetProcAddress(made->library, #name));
    CORV_FUNCTIONS(ENTRY)
#undef ENTRY
    made->readResultSet = ResultSetObject_read;
    made->writeResultSet = ResultSetObject_write;
    made->guardedCall = CorvClientBinding_guardedCall;
    // Release pairs with the acquire load above, which makes the fields visible along with the
    // pointer.
    binding.store(made, std::memory_order_release);
    *out = made;
    return S_OK;
}

int32_t CorvClientBinding_guardedCall(int32_t (*function)(void*, void*), void* first, void* second, void*) {
    return function(first, second);
}

namespace corvane {

CorvClientBinding& library() {
    CorvClientBinding* found;
    if (CorvClientBinding_get(&found, 1) < 0) throw -1;
    return *found;
}

}   // namespace corvane
