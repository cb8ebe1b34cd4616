#include "transaction_current.h"

#include <string>
#include <string_view>

#include "appserver/client_library/serving.h"
#include "client.h"
#include "open_transactions.h"
#include "platform/within_memory.h"
#include "transactions.h"

namespace {

using open_transactions::End;
using open_transactions::State;

enum Status : uint32_t { status_active = 0, status_marked_rollback = 1, status_no_transaction = 6 };

void raise(CorvStream* stream, const char* exception) {
    char id[80];
    std::snprintf(id, sizeof id, "IDL:omg.org/CosTransactions/%s:1.0", exception);
    stream->beginUserException();
    stream->writeString(id);
    stream->status = corv_user_exception;
}

// How often the caller itself uses a transaction: once, when he is a component that has begun it within its call.
struct Caller {
    TransactionNumber number;
    const TransactionWork* work = TransactionWork::current();   // null for a client

    Caller() {
        CorvCallContext context;
        CorvORB_getCallContext(&context);
        number = TransactionNumber::of(context);
    }
    // Whoever has begun a transaction ends it: a component can't end the one that it was called in.
    bool isOwner() const { return !work || work->transaction() != number; }
    uint32_t uses() const { return work && isOwner(); }
};

void begin(CorvStream* stream, const Caller& caller) {
    if (!caller.number) {
        stream->status = corv_invalid_transaction;   // of a client that can't carry it on
    } else if (!open_transactions::begin(caller.number, open_transactions::Limit::time)) {
        raise(stream, "SubtransactionsUnavailable");
    } else if (caller.uses()) {
        open_transactions::enter(caller.number);
    }
}

void end(CorvStream* stream, const Caller& caller, bool commits, bool reportsHeuristics) {
    if (!caller.isOwner()) {
        stream->status = corv_bad_inv_order;   // only then the caller stays in it
        return;
    }
    switch (open_transactions::end(caller.number, commits, caller.uses())) {
    case End::none: return raise(stream, "NoTransaction");
    case End::committed: return;
    case End::rolled_back:
        if (commits) stream->status = corv_transaction_rolledback;
        return;
    case End::mixed:
        if (reportsHeuristics) return raise(stream, "HeuristicMixed");
        break;
    case End::unknown:
        if (reportsHeuristics) return raise(stream, "HeuristicHazard");
        break;
    }
    stream->status = corv_unknown;   // but never a success
}

// The number tells which one is meant, so nobody looks at the `Control` that a stranger may have made.
void resume(CorvStream* stream, const Caller& caller) {
    const bool isThere = caller.uses() ? open_transactions::enter(caller.number)
                                       : open_transactions::stateOf(caller.number) != State::none;
    if (!isThere) raise(stream, "InvalidControl");
}

std::string nameOf(const TransactionNumber& number) {
    std::string name;   // of the first bytes alone: who reads it can't take part
    for (size_t i = 0; i < 6; ++i)
        for (const int shift : {4, 0}) name += "0123456789abcdef"[number.bytes[i] >> shift & 15];
    return name;
}

struct Control : CorvServant {
    CorvObjectRef* reference = nullptr;

    Control() : CorvServant{} {
        repositoryId = "IDL:omg.org/CosTransactions/Control:1.0";
        call = [](CorvServant*, CorvStream* stream, const char* operation) {
            const std::string_view name = operation;
            stream->endRequest();
            stream->status = corv_bad_operation;
            if (name != "get_terminator" && name != "get_coordinator") return;
            stream->status = corv_ok;
            raise(stream, "Unavailable");
        };
    }
};
Control& control() {   // of any transaction
    static auto* made = new Control;
    return *made;
}

void serve(CorvStream* stream, const char* operation) {
    if (!server::Client::isAtCaller()) {
        stream->status = corv_no_permission;
        return;
    }
    const Caller caller;
    const std::string_view name = operation;
    const State state = open_transactions::stateOf(caller.number);
    uint8_t flag = 0;
    if (name == "commit") stream->readBoolean(&flag);
    if (!stream->isOk()) return;
    stream->endRequest();

    if (name == "begin") {
        begin(stream, caller);
    } else if (name == "commit") {
        end(stream, caller, true, flag);
    } else if (name == "rollback") {
        end(stream, caller, false, true);
    } else if (name == "rollback_only") {
        if (!open_transactions::setRollbackOnly(caller.number)) raise(stream, "NoTransaction");
    } else if (name == "get_status") {
        stream->writeUnsignedLong(state == State::none     ? status_no_transaction
                                  : state == State::active ? status_active
                                                           : status_marked_rollback);
    } else if (name == "get_transaction_name") {
        stream->writeString(state == State::none ? "" : nameOf(caller.number).c_str());
    } else if (name == "get_control" || name == "suspend") {
        stream->writeObjectRef(state == State::none ? nullptr : control().reference);
        if (name == "suspend" && caller.uses()) open_transactions::leave(caller.number);
    } else if (name == "resume") {
        resume(stream, caller);
    } else if (name != "set_timeout") {   // the time stands in the next number
        stream->status = corv_bad_operation;
    }
}

}   // namespace

void offerTransactionCurrent() {
    static CorvServant current = {.repositoryId = "IDL:omg.org/CosTransactions/Current:1.0",
                                  .call =
                                      [](CorvServant*, CorvStream* stream, const char* operation) {
                                          if (!withinMemory(false, [&] { return serve(stream, operation), true; }))
                                              stream->status = corv_no_memory;
                                      },
                                  .isA = nullptr,
                                  .clientIsDone = nullptr,
                                  .clientLives = nullptr,
                                  .removed = nullptr,
                                  .mostBytes = 64 * 1024,
                                  .reserved = nullptr};
    int32_t status = corv_ok;
    delete_CorvObjectRef(CorvServer_addObject(&status, &current, "TransactionCurrent"));
    control().reference = CorvServer_addObject(&status, &control(), nullptr);
    if (status) CorvORB_log("Clients can't begin transactions: %d", status);
}
