// The functions of the classes `TransactionServer` and `ErrorLogging`: what a component asks of the server that runs it.
//
// Corvane and a component server (COM+) answer the same questions where they can. Outside any server there are fixed answers. None of the
// functions raises an error.

#include <strings.h>

#include "appserver/connection/connection.h"
#include "appserver/server_libraries.h"
#include "appserver/transactions/hosting_server.h"
#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/classes.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "platform/components.h"
#include "platform/user.h"
#include "sessions/context_services.h"
#include "sessions/process_manager.h"

using namespace sysfunc;
using namespace hosting_server;

namespace {

// The form in which scripts get success here: 1 or -1, and not 1 or 0. Votes and the HRESULTs of
// the security calls both end in it.
int32_t giveDone(obThis* session, bool isDone) {
    return giveInteger(session, isDone ? 1 : -1);
}

}   // namespace

// ---- the transaction

SYSTEM_FUNCTION(fn_txnservice_srvobj_create) {
    return giveInteger(session, 0);
}
SYSTEM_FUNCTION(fn_txnservice_srvobj_destroy) {
    return 1;
}
SYSTEM_FUNCTION(fn_txnservice_which_server) {
    return giveInteger(session, KZROI_TxnServerWhich());
}
SYSTEM_FUNCTION(fn_txnservice_set_complete) {
    return giveDone(session, KZROI_TxnServerSetComplete() == 1);
}
SYSTEM_FUNCTION(fn_txnservice_set_abort) {
    return giveDone(session, KZROI_TxnServerSetAbort() == 1);
}
SYSTEM_FUNCTION(fn_txnservice_enable_commit) {
    return giveDone(session, KZROI_TxnServerEnableCommit() == 1);
}
SYSTEM_FUNCTION(fn_txnservice_disable_commit) {
    return giveDone(session, KZROI_TxnServerDisableCommit() == 1);
}
SYSTEM_FUNCTION(fn_txnservice_is_in_txn) {
    return giveBoolean(session, KZROI_TxnServerIsInTxn() != 0);
}
// Outside any server this is true while is_in_txn is false, because KZROI_TxnServerIsTxnDoomed
// answers 1 when it has nobody to ask.
SYSTEM_FUNCTION(fn_txnservice_is_txn_aborted) {
    return giveBoolean(session, KZROI_TxnServerIsTxnDoomed() != 0);
}
SYSTEM_FUNCTION(fn_txnservice_get_local_connection) {   // no server has one
    return 0;
}

// ---- the log

namespace {

constexpr uint32_t log_field = system_classes::ErrorLogging::LogHandle;
// The log functions read the handle by one field number for objects of both classes, so the
// classes must have it in the same place.
static_assert(log_field == system_classes::TransactionServer::LogHandle);

HANDLE logOf(obThis* session, ob_obinst* instance) {
    return instance ? static_cast<HANDLE>(ob_get_ulong_field(session, instance, log_field)) : HANDLE{};
}

}   // namespace

// Returns the handle without storing it in the object; closing and reporting later read it from
// the LogHandle field. It is 0 except in a component server.
SYSTEM_FUNCTION(fn_txnservice_log_create) {
    const HANDLE log = KZROI_TxnServerWhich() == component_server ? RegisterEventSourceA("KZ UserObject") : HANDLE{};
    return giveLong(session, log);
}

SYSTEM_FUNCTION(fn_txnservice_log_close) {
    // Elsewhere no event source was registered, so there is nothing to close and that counts as
    // success.
    if (KZROI_TxnServerWhich() != component_server) return 1;
    ob_obinst* called = calledObject(session);
    if (!called) return 0;
    if (const HANDLE log = logOf(session, called)) DeregisterEventSource(log);
    return 1;
}

// Where the text goes depends on the server: Corvane's own log, the system's event log, or the
// trace when there is no server. A null text is dropped without a failure, and so is one for which
// no log can be found.
SYSTEM_FUNCTION(fn_txnservice_log_report) {
    const char* text = Arguments(session, count).textOrNull();
    if (!text) return 1;
    switch (KZROI_TxnServerWhich()) {
    case corvane_server:
        if (auto* log = functionOf<decltype(CorvLog)>("libcvdispatch.dll", "CorvLog"))
            log(1, (std::string(text) + "\n").c_str());
        break;
    case component_server:
        if (const HANDLE log = logOf(session, calledObject(session))) {
            constexpr uint16_t error_entry = 1;
            ReportEventA(log, error_entry, 0, 0, 1, &text);
        }
        break;
    // The text is passed as an argument and not as the format, so a percent sign in it is printed
    // as it is.
    default: TRACE(0, "%s\n", text);
    }
    return 1;
}

// ---- who calls

namespace {

// The order of the virtual functions is the binary layout by which COM finds them. QueryBlanket
// isn't called here, but without it the ones after it would move up and the wrong functions would
// run.
class CallSecurity : public IUnknown {   // of the call that a component server has passed on
public:
    static constexpr GUID id = automation::interfaceId(0x0000013E);
    virtual HRESULT QueryBlanket(uint32_t* authentication, uint32_t* authorisation, char16_t** server, uint32_t* level,
                                 uint32_t* impersonation, void** privileges, uint32_t* abilities) = 0;
    virtual HRESULT ImpersonateClient() = 0;
    virtual HRESULT RevertToSelf() = 0;
    virtual int32_t IsImpersonating() = 0;

protected:
    // Not virtual, as it would take a place in that layout. Such an object is given back by
    // Release and not deleted.
    ~CallSecurity() = default;
};

// What `ask` returns of the call; the other value without one.
template <class Answer, class Ask>
Answer askCall(Answer without, Ask ask) {
    // COM has this object only while the thread serves a call. If ole32.dll isn't loaded there
    // can't be such a call, so it isn't loaded for the question.
    auto* get = functionOf<HRESULT(const GUID&, void**)>("ole32.dll", "CoGetCallContext");
    void* found = nullptr;
    if (!get || get(CallSecurity::id, &found) < 0 || !found) return without;
    // The pointer is already the one for the interface asked for by `id`, so a cast from void* is
    // right.
    auto* security = static_cast<CallSecurity*>(found);
    const Answer answer = ask(security);
    security->Release();
    return answer;
}

}   // namespace

SYSTEM_FUNCTION(fn_txnservice_is_security_enabled) {
    return giveBoolean(session, askContext([](ObjectContext* context) { return context->IsSecurityEnabled(); }) != 0);
}
// Without a call the answer is E_FAIL, which is negative and becomes -1. After success the thread
// works under the caller's identity until RevertToSelf, or until COM reverts it at the end of the
// call.
SYSTEM_FUNCTION(fn_txnservice_impersonate_client) {
    return giveDone(session, askCall(E_FAIL, [](CallSecurity* call) { return call->ImpersonateClient(); }) >= 0);
}
SYSTEM_FUNCTION(fn_txnservice_revert_to_self) {
    return giveDone(session, askCall(E_FAIL, [](CallSecurity* call) { return call->RevertToSelf(); }) >= 0);
}
SYSTEM_FUNCTION(fn_txnservice_is_impersonating) {
    return giveBoolean(session, askCall(0, [](CallSecurity* call) { return call->IsImpersonating(); }) != 0);
}

SYSTEM_FUNCTION(fn_txnservice_is_caller_in_role) {
    const char* role = Arguments(session, count).textOrNull();
    // A null role gives a null answer, not a plain false.
    if (!role) return giveBoolean(session, false, true);
    // Room for one unit per byte and the terminator, so "Clerk" gets 6. Text with longer
    // characters fills less, which is why c_str is passed on below and not the size.
    std::u16string wide(std::strlen(role) + 1, u'\0');
    platform::widenText(wide.data(), role, static_cast<uint32_t>(wide.size()));
    // The role counts only if the question itself succeeded. Without a context the answer is
    // false.
    return giveBoolean(session, askContext([&](ObjectContext* context) {
                                    int32_t isInRole = 0;
                                    return context->IsCallerInRole(wide.c_str(), &isInRole) >= 0 && isInRole;
                                }) != 0);
}

// ---- other components

namespace {

// "Sales/" for a component of that package; empty where nobody tells.
std::string ownPackage(obThis* session) {
    // The component's own name comes from the "Keyword" service of the context it runs in. Each
    // step may find nothing, and the package is then empty, so that lookup goes on with the bare
    // class name.
    ob_obinst* const made = context::serviceFrom(*context::providerOf(session), session, "Keyword", nullptr);
    if (!made) return "";
    const HeldObject service(session, made);
    auto* keywords =
        static_cast<context::Keywords*>(ob_get_ptr_field(session, service, system_classes::ContextKeyword::HostObject));
    ob_narray* values = nullptr;
    if (!keywords || keywords->getKeywords(session, "com.talvex.corvane.component.name", &values) < 0 || !values)
        return "";
    // Items are counted from 1. The text is copied into a string here because the array and its
    // values are freed next.
    const std::string name(ot_array_num_items(session, values) ? bytesOf(session, ob_array_item(session, values, 1))
                                                               : std::string_view());
    ob_narray_free_with_values(session, values);
    // "Sales/Order" gives "Sales/", and "Sales/Europe/Order" gives "Sales/Europe/". Without a
    // slash rfind returns npos, which plus 1 is 0, so the result is empty.
    return name.substr(0, name.rfind('/') + 1);
}

std::string withoutHome(const std::string& className) {
    constexpr std::string_view home = "home";
    // Where the last four characters begin: 5 for "OrderHome", which becomes "Order". For names
    // shorter than four it is 0 and not below, so that the whole name is compared and kept.
    const size_t length = className.size() - std::min(home.size(), className.size());
    return strcasecmp(className.c_str() + length, home.data()) == 0 ? className.substr(0, length) : className;
}

std::string declaredClass(obThis* session, const OT_REFPAK* variable) {
    const char* name = ob_class_name(session, {variable->group, variable->type});
    return name ? name : "";
}

// Puts the object that `make` gives into the variable. 0, or -1 when there is none.
template <class Make>
int32_t makeInto(obThis* session, OT_REFPAK* variable, Make make) {
    // A call that succeeds but gives no object counts as a failure too. The variable is assigned
    // only after this check, so after -1 it still has its old value.
    ob_obinst* made = nullptr;
    if (make(&made) < 0 || !made) return -1;
    ot_assign_ref_obinst(session, variable, made, 0, ob_get_obinst_class_and_group(session, made, nullptr));
    return 0;
}

}   // namespace

SYSTEM_FUNCTION(fn_txnservice_lookup) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const char* name = arguments.hasMore() ? arguments.textOrNull() : nullptr;
    const char* home = arguments.hasMore() ? arguments.textOrNull() : nullptr;
    // Tells a name that was left out from one that is null. Left out, it is derived from the
    // variable's class below; null makes the answer null.
    const bool isNull = count > 1 && !name;
    ob_session_object* const own = ob_get_session_object(session);
    if (KZROI_TxnServerWhich() != corvane_server || !variable || isNull || !own)
        return giveLong(session, -1, !variable || isNull);
    // A variable of class "OrderHome" in a component of package "Sales" looks for "Sales/Order". A
    // name that the script gives is used as it stands, without a package.
    const std::string className = declaredClass(session, variable),
                      component = name ? name : ownPackage(session) + withoutHome(className);
    return giveLong(session, makeInto(session, variable, [&](ob_obinst** out) {
                        return CorvConnection_LookupInServer(own, className.c_str(), component.c_str(), out, home);
                    }));
}

SYSTEM_FUNCTION(fn_txnservice_create_instance) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const char* name = arguments.textOrNull();
    if (arguments.anyNull() || !variable) return giveLong(session, -1);
    return giveLong(session, makeInto(session, variable, [&](ob_obinst** out) -> HRESULT {
                        // Corvane alone needs the session object, so a component server can create
                        // instances without one.
                        ob_session_object* const own = ob_get_session_object(session);
                        switch (KZROI_TxnServerWhich()) {
                        case corvane_server:
                            // Corvane is told the variable's declared class besides the
                            // component's name; a component server gets the name alone.
                            return own ? CorvConnection_CreateInstanceInServer(
                                             own, name, declaredClass(session, variable).c_str(), out)
                                       : E_FAIL;
                        case component_server:
                            // Asked before anything is created, as the object comes from outside
                            // the run time. A refusal reaches the script as -1, like other
                            // failures.
                            if (refuses(session, "CreateInstance")) return E_FAIL;
                            return upper_layers::createOutsideObject(session, name, out);
                        default: return E_FAIL;
                        }
                    }));
}
