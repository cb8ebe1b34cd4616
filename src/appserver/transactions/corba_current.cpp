// The functions of the class `CORBACurrent`: a script begins and ends transactions of an application server itself.
//
// The server's object "TransactionCurrent" does it. The transaction is the thread's: its number travels with all calls (transaction_number.h),
// also with those to that object, which knows by it what a call is about. Scripts have numbers for native objects, never addresses.
//
// What goes wrong is a result. None of the functions raises an error.

#include <sys/random.h>

#include <map>
#include <memory>
#include <string>

#include "appserver/client_library/stub_call.h"
#include "appserver/connection/connection.h"
#include "appserver/transactions/hosting_server.h"
#include "appserver/transactions/transaction_number.h"
#include "class_fields.h"
#include "distrib/connections/script_objects.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"

using namespace sysfunc;
using corvane::library;
using corvane::Reference;
using corvane::StubCall;

namespace {

// Current holds the key into the session's `currents`, 0 for none. Availability is set to 0 at
// creation, and nothing here changes it later.
constexpr uint32_t availability_field = system_classes::CORBACurrent::Availability,
                   current_field = system_classes::CORBACurrent::Current;

struct Current {
    Reference object;
    uint32_t seconds = 0;   // that the next transactions may take; 0 is as the server likes
};
struct Suspended {
    Reference control;
    TransactionNumber number;
};
// One counter serves both maps, so the handle of a suspended transaction differs from the numbers
// of the Current objects. It is raised before use: the first number is 1, which leaves 0 free to
// mean none.
struct Transactions {   // of a session; by the numbers that scripts have
    std::map<uint32_t, Current> currents;
    std::map<uint32_t, Suspended> suspended;
    uint32_t lastNumber = 0;
};

// ---- the thread's transaction

template <class Function>
Function* functionOf(const char* name) {
    // A missing function becomes a CORBA exception, so that codeOf can turn it into -1 like a
    // failed call.
    auto* found = corvane::functionOfLibrary<Function>(name);
    return found ? found : throw CORBA::SystemException(corv_no_implement);
}

TransactionNumber ofThread() {
    CorvCallContext context;
    functionOf<decltype(CorvORB_getCallContext)>("CorvORB_getCallContext")(&context);
    return TransactionNumber::of(context);
}
void setOfThread(const TransactionNumber& number) {
    const CorvCallContext context = number.context();
    functionOf<decltype(CorvORB_setCallContext)>("CorvORB_setCallContext")(&context);
}

// The random bytes must come first, because setSeconds then overwrites the last two. With 300
// seconds these become 1 and 44 (1 * 256 + 44); 70000 is cut to 65535.
TransactionNumber newNumber(uint32_t seconds) {
    TransactionNumber number;
    if (getrandom(number.bytes.data(), number.bytes.size(), 0) != ssize_t{number.bytes.size()})
        throw CORBA::SystemException(corv_no_resources);
    number.setSeconds(seconds);
    return number;
}

// ---- calls of the server's object

#define EXCEPTION(name)                                                                                    \
    DeclaredException {                                                                                    \
        "IDL:omg.org/CosTransactions/" #name ":1.0", 0,                                                    \
            [](const std::vector<std::string>&) { throw CORBA::UserException("CosTransactions::" #name); } \
    }
using corvane::DeclaredException;

// The result for an exception of that name; -1 for all others.
struct Code {
    // Without the prefix "CosTransactions::", which codeOf puts before it when comparing.
    const char* exception;
    int32_t result;
};

// Turns exceptions into the numbers that scripts get: 0 when `work` returns, the listed result for
// a listed name, and -1 for other CORBA exceptions. With an empty list it simply tells success
// from failure, which is how most callers here use it.
template <class Work>
int32_t codeOf(std::initializer_list<Code> codes, Work work) {
    try {
        work();
        return 0;
    } catch (const CORBA::Exception& exception) {
        for (const Code& code : codes)
            if (std::string("CosTransactions::") + code.exception == exception.name) return code.result;
    } catch (int) {   // the client library can't be loaded
    }
    return -1;
}

// For operations that take no arguments and return nothing. One list of exceptions serves both
// users: "begin" can be refused as a subtransaction, and "rollback_only" can find no transaction.
void call(const Current& current, const char* operation) {
    StubCall call("CosTransactions::Current", operation, current.object.get());
    call.send();
    call.finish({EXCEPTION(NoTransaction), EXCEPTION(SubtransactionsUnavailable)});
}

// After these calls the thread has no transaction any more, whatever has become of it: one that the server hasn't heard the end of is ended
// by time. Only a component still works in the one that it was called in, which it can't end.
template <class Call>
void endWith(Call call) {
    // The number comes off the thread after the call and not before, because the call has to carry
    // it for the server to know which transaction is meant. With corv_bad_inv_order it stays: the
    // transaction goes on, and later calls must still belong to it.
    try {
        call();
    } catch (const CORBA::Exception& exception) {
        if (exception.code != corv_bad_inv_order) setOfThread({});
        throw;
    }
    setOfThread({});
}

// ---- the script's object

Current* currentOf(obThis* session) {
    // Null for an object that was never initialised or whose Init failed: its field is 0, and no
    // entry has that number. The pointer leads into the map and is good until that entry is
    // erased; new entries don't move it.
    ob_obinst* called = calledObject(session);
    if (!called) return nullptr;
    auto& currents = partOf<Transactions>(session).currents;
    const auto found = currents.find(ob_get_ulong_field(session, called, current_field));
    return found == currents.end() ? nullptr : &found->second;
}

// Also fits an object without an entry, as erasing number 0 does nothing. Suspended transactions
// are left alone: they belong to the session, and another object of it can resume them.
void drop(obThis* session, ob_obinst* called) {
    partOf<Transactions>(session).currents.erase(ob_get_ulong_field(session, called, current_field));
    ob_set_ulong_field(session, called, current_field, 0);
}

enum InitResult : int32_t {
    init_done = 0,
    init_not_possible = -2,
    init_without_broker = -3,
    init_not_found = -4,
    init_not_transactional = -5,
};

// Three steps, each with its own result: make a broker, ask it for "TransactionCurrent", and
// narrow what came to the transaction interface. `out` is set in the last step alone. A null `url`
// makes a broker without options.
int32_t find(const std::string* url, Reference& out) {
    constexpr size_t longest_url = 492;
    if (url && url->size() > longest_url) return init_without_broker;
    CorvORB* broker = nullptr;
    const auto make = [&] {
        // The option has to be a named string, since the broker gets a pointer to its characters,
        // and they must last until new_CorvORB returns.
        std::string option = url ? "-ORBNameServiceURL " + *url : "";
        char* arguments[] = {option.data()};
        int32_t status = corv_ok;
        broker = library().new_CorvORB(&status, url ? 1 : 0, url ? arguments : nullptr);
        corba_raise_system_exception(status);
    };
    if (codeOf({}, make) || !broker) return init_without_broker;
    Reference found;
    const auto look = [&] {
        int32_t status = corv_ok;
        *found.out() = library().CorvORB_string_to_object(&status, broker, "TransactionCurrent");
        corba_raise_system_exception(status);
    };
    const int32_t notFound = codeOf({}, look);
    // Freed before the look's result is judged, so that the broker goes on every path. Whether
    // freeing works has no influence on the result.
    codeOf({}, [&] { library().CorvMemory__free(broker, 1); });
    if (notFound || !found) return init_not_found;
    // An exception and a null reference both mean that the object found is of another kind.
    const auto narrow = [&] { out = found.narrow("IDL:omg.org/CosTransactions/Current:1.0"); };
    return codeOf({}, narrow) || !out ? init_not_transactional : init_done;
}

// Where the server of a script's `Connection` is; nowhere without one. False for other objects.
bool placeOf(obThis* session, ob_obinst* instance, std::string& out) {
    // A `Connection` to something other than a Corvane server still gives true, but leaves `out`
    // empty. Init tells the two apart by that: false ends it without a result, an empty place
    // gives init_not_possible.
    const auto connection = script_objects::nativeOf(session, instance).connection;
    if (auto* toServer = dynamic_cast<CorvConnection*>(connection.get())) out = toServer->location();
    return static_cast<bool>(connection);
}

// Init has dropped the object's former entry by now, so the field can be overwritten without
// leaving one behind that nobody refers to.
int32_t keep(obThis* session, ob_obinst* called, Reference object) {
    auto& transactions = partOf<Transactions>(session);
    const uint32_t number = ++transactions.lastNumber;
    transactions.currents[number].object = std::move(object);
    ob_set_ulong_field(session, called, current_field, number);
    return init_done;
}

}   // namespace

SYSTEM_FUNCTION(fnCORBACurrentCreate) {
    if (ob_obinst* called = calledObject(session)) {
        ob_set_int_field(session, called, availability_field, 0);
        ob_set_ulong_field(session, called, current_field, 0);
    }
    return 1;
}

// The entry lives in the session and not in the script's object, so it has to be removed here or
// it would outlast the object.
SYSTEM_FUNCTION(fnCORBACurrentDestroy) {
    if (ob_obinst* called = calledObject(session)) drop(session, called);
    return 1;
}

SYSTEM_FUNCTION(fnCORBACurrentInit) {
    ob_obinst* called = calledObject(session);
    if (!called) return 0;
    // The former object goes before the arguments are looked at. After an Init that fails, the
    // script's object therefore has none, and its other functions answer with their failure
    // values.
    drop(session, called);
    std::string url;
    // An argument says where the server is: a string is taken as the URL itself, and a
    // `Connection` gives its server's place. Without one, the process must itself be a Corvane
    // server.
    if (count) {
        OB_DATA_NODE* argument = Arguments(session, count).cell();
        if (!argument || argument->isNull() || argument->isArray()) return 0;
        if (argument->type == type_string)
            url = bytesOf(session, argument);
        else if (!argument->isClassType() || !placeOf(session, argument->instance, url))
            return 0;
        else if (url.empty())
            return giveInteger(session, init_not_possible);
    } else if (KZROI_TxnServerWhich() != corvane_server) {
        return giveInteger(session, init_not_possible);
    }
    Reference found;
    const int32_t result = find(count ? &url : nullptr, found);
    return giveInteger(session, result ? result : keep(session, called, std::move(found)));
}

SYSTEM_FUNCTION(fnCORBACurrentBeginTransaction) {
    const Current* current = currentOf(session);
    return giveBoolean(session, current && !codeOf({}, [&] {
                                    const TransactionNumber before = ofThread();
                                    // The thread needs its number before the call, as "begin"
                                    // tells the server by it which transaction is meant. If there
                                    // is one already it stays, and the server refuses the call.
                                    if (!before) setOfThread(newNumber(current->seconds));
                                    try {
                                        call(*current, "begin");   // refused within another one
                                    } catch (...) {
                                        // After a failure the thread is as it was: without a
                                        // number if the new one was made here, otherwise with the
                                        // same one as before.
                                        setOfThread(before);
                                        throw;
                                    }
                                }));
}

SYSTEM_FUNCTION(fnCORBACurrentCommitTransaction) {
    const Current* current = currentOf(session);
    if (!current || count != 1) return giveInteger(session, -1);
    const bool reportsHeuristics = Arguments(session, count).shortNumber() != 0;
    constexpr Code codes[] = {
        {"NoTransaction", -2}, {"HeuristicRollback", -4}, {"HeuristicMixed", -5}, {"HeuristicHazard", -6}};
    // The codes are named one by one because codeOf takes an initializer_list, and an array
    // doesn't convert to that.
    return giveInteger(session, codeOf({codes[0], codes[1], codes[2], codes[3]}, [&] {
                           endWith([&] {
                               StubCall call("CosTransactions::Current", "commit", current->object.get());
                               call->writeBoolean(reportsHeuristics);
                               call.send();
                               // Goes with `codes` above: this list turns the server's answer into
                               // an exception, and `codes` turns the exception's name into a
                               // result. A new one has to be added to both.
                               call.finish({EXCEPTION(NoTransaction), EXCEPTION(HeuristicRollback),
                                            EXCEPTION(HeuristicMixed), EXCEPTION(HeuristicHazard)});
                           });
                       }));
}

SYSTEM_FUNCTION(fnCORBACurrentRollbackTransaction) {
    const Current* current = currentOf(session);
    if (!current) return giveInteger(session, -1);
    // Here -4 stands for HeuristicCommit, while from the commit function it means
    // HeuristicRollback.
    return giveInteger(session, codeOf({{"NoTransaction", -2}, {"HeuristicCommit", -4}}, [&] {
                           endWith([&] {
                               StubCall call("CosTransactions::Current", "rollback", current->object.get());
                               call.send();
                               call.finish({EXCEPTION(NoTransaction), EXCEPTION(HeuristicCommit)});
                           });
                       }));
}

SYSTEM_FUNCTION(fnCORBACurrentRollbackOnly) {
    const Current* current = currentOf(session);
    if (!current) return giveInteger(session, -1);
    // Not through endWith: a transaction that can only be rolled back still has to be ended, so
    // the thread keeps its number.
    return giveInteger(session, codeOf({{"NoTransaction", -2}}, [&] { call(*current, "rollback_only"); }));
}

SYSTEM_FUNCTION(fnCORBACurrentGetStatus) {
    const Current* current = currentOf(session);
    // Starts above all known values, so that it counts as a failure unless the server's answer
    // replaces it.
    uint32_t status = UINT32_MAX;
    const int32_t failed = !current || codeOf({}, [&] {
        StubCall call("CosTransactions::Current", "get_status", current->object.get());
        call.send();
        call->readUnsignedLong(&status);
        call.finish();
    });
    constexpr uint32_t no_transaction = 6;   // the last one that scripts know
    // Scripts count from 1 and the server from 0: active, 0, becomes 1, and 6 becomes 7. A 7 from
    // the server, which is preparing, gives -1.
    return giveInteger(session, failed || status > no_transaction ? -1 : static_cast<int32_t>(status) + 1);
}

SYSTEM_FUNCTION(fnCORBACurrentGetTransactionName) {
    const Current* current = currentOf(session);
    std::string name;
    const int32_t failed = !current || codeOf({}, [&] {
        StubCall call("CosTransactions::Current", "get_transaction_name", current->object.get());
        call.send();
        corvane::ReceivedText text;
        call->readString(text.out());
        call.finish();
        // Copied out, because `text` ends with the lambda. The script gets an empty name both for
        // a failure and for a transaction without one.
        if (text.get()) name = text.get();
    });
    return giveText(session, failed ? "" : name);
}

SYSTEM_FUNCTION(fnCORBACurrentSetTimeout) {
    Current* current = currentOf(session);
    if (!current || count != 1) return giveBoolean(session, false);
    Arguments arguments(session, count);
    const auto seconds = static_cast<uint32_t>(arguments.number());
    if (arguments.anyNull()) return giveBoolean(session, false);
    const int32_t failed = codeOf({}, [&] {
        StubCall call("CosTransactions::Current", "set_timeout", current->object.get());
        call->writeUnsignedLong(seconds);
        call.send();
        call.finish();
    });
    // Kept only when the server has taken it. Beginning a transaction later writes it into the new
    // number, so a refused value has no effect there either.
    if (!failed) current->seconds = seconds;
    return giveBoolean(session, !failed);
}

SYSTEM_FUNCTION(fnCORBACurrentSuspendTransaction) {
    const Current* current = currentOf(session);
    Suspended suspended;
    const int32_t failed = !current || codeOf({}, [&] {
        StubCall call("CosTransactions::Current", "suspend", current->object.get());
        call.send();
        call->readObjectRef(suspended.control.out());
        call.finish();
        // Read and taken off once the call has succeeded: the call itself needs the number, and
        // after a failure the thread is still in its transaction.
        suspended.number = ofThread();
        setOfThread({});
    });
    // A null control is how the standard's "suspend" answers a thread without a transaction.
    // Nothing is stored then, and 0 is no valid handle.
    if (failed || !suspended.control) return giveUnsignedLong(session, 0);
    auto& transactions = partOf<Transactions>(session);
    const uint32_t handle = ++transactions.lastNumber;
    transactions.suspended.emplace(handle, std::move(suspended));
    return giveUnsignedLong(session, handle);
}

SYSTEM_FUNCTION(fnCORBACurrentResumeTransaction) {
    const Current* current = currentOf(session);
    if (!current || count != 1) return giveInteger(session, -1);
    auto& suspended = partOf<Transactions>(session).suspended;
    const auto found = suspended.find(static_cast<uint32_t>(Arguments(session, count).number()));
    if (found == suspended.end()) return giveInteger(session, -1);
    const int32_t result = codeOf({{"InvalidControl", -2}}, [&] {
        // Setting the suspended number would overwrite the thread's present one. The exception
        // gives -1, and the suspended transaction stays for a later attempt.
        if (ofThread()) throw CORBA::SystemException(corv_bad_inv_order);   // nobody could end that one any more
        // Before the call, so that "resume" already travels with the number of the transaction it
        // is about.
        setOfThread(found->second.number);
        try {
            StubCall call("CosTransactions::Current", "resume", current->object.get());
            call->writeObjectRef(found->second.control.get());
            call.send();
            call.finish({EXCEPTION(InvalidControl)});
        } catch (...) {
            // Back to none, which is what the thread had: the check above has made sure of it.
            setOfThread({});
            throw;
        }
    });
    // Forgotten after success, and also after -2, since a control that the server calls invalid
    // won't become valid again. After -1 the handle can be used once more.
    if (result != -1) suspended.erase(found);
    return giveInteger(session, result);
}
