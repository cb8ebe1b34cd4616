#include "objmgr/groups/compiler_library.h"

#include <map>
#include <mutex>
#include <string>

#include "objmgr/interpreter.h"
#include "platform/within_memory.h"

namespace {

constexpr char library[] = "rodod80.dll";

template <class Function>
Function bound(obThis* session, const char* name) {
    return reinterpret_cast<Function>(compiler::function(session, name));
}

}   // namespace

void* compiler::function(obThis* session, const char* name) {
    // The library stays loaded once it was opened, so an address is good for the process.
    static std::mutex lock;
    static std::map<std::string, void*>* addresses = nullptr;   // never destroyed: sessions may end later
    return withinMemory<void*>(nullptr, [&] {
        std::lock_guard guard(lock);
        if (!addresses) addresses = new std::map<std::string, void*>;
        void*& address = (*addresses)[name];
        if (!address) address = ot_get_dll_funcptr_by_name(session, library, name);
        return address;
    });
}

void compiler::endSession(obThis* session) {
    if (!session->compiler_ctx && !session->scan_state) return;
    if (auto end = bound<CM_END_SESSION>(session, "cm_end_session")) end(session);
}

void compiler::report(obThis* session, int32_t message, const char* text) {
    auto context = bound<CM_GET_CURR_THIS>(session, "cm_get_curr_this");
    auto tell = bound<CM_COMPILER_ERROR>(session, "_cm_compiler_error");
    if (context && tell) tell(context(session), message, text);
}

int32_t ob_get_compiler_message(obThis* session, uint32_t index, CM_ERROR* out) {
    auto get = session->compiler_ctx ? bound<CM_GET_ERROR>(session, "cm_get_error") : nullptr;
    return get ? get(session->compiler_ctx, index, out) : 0;
}

void ob_free_compiler_messages(obThis* session) {
    auto discard = session->compiler_ctx ? bound<CM_FREE_ERROR_LIST>(session, "cm_free_error_list") : nullptr;
    if (discard) discard(session->compiler_ctx);
}

int64_t ob_cm_evaluate_expression(obThis* session, const char* expression, OB_DATA_NODE* result) {
    auto context = bound<CM_GET_CURR_THIS>(session, "cm_get_curr_this");
    auto evaluate = bound<CM_EVALUATE_EXPRESSION>(session, "cm_evaluate_expression");
    return context && evaluate ? evaluate(context(session), expression, result) : 0;
}
