// The transaction in which a component's call runs.
//
// A transaction is a number that travels with the calls of a thread (`CorvORB_getCallContext`). Whoever begins it ends it: a component that
// requires one and got none, or a client through "TransactionCurrent".

#pragma once

#include <cstdint>

#include "appserver/transactions/transaction_number.h"

enum class TransactionDemand : uint8_t { none, required };

// On the stack of the thread that runs the call. Votes of that thread reach the innermost one.
class TransactionWork {
public:
    // Begins a transaction where none came and one is required. The instance that is called stands for itself: what it forbids, it may
    // allow in a later call.
    TransactionWork(TransactionDemand demand, const void* instance);
    ~TransactionWork();   // rolls back what it began and nobody ended
    TransactionWork& operator=(TransactionWork&&) = delete;

    int32_t status() const { return status_; }   // not 0: there can be no such work, and the component isn't called
    // Before the reply leaves: ends what it began. The status for the client, which is another one when the commit failed.
    int32_t end(int32_t status);
    // The component said that its work is complete or to be rolled back. It is deactivated then.
    bool isDone() const { return isDone_; }

    // A vote to roll back stays, whatever else is said later.
    void voteComplete();
    void voteRollback();
    void voteContinue();
    void disallowCommit();
    bool isInTransaction() const;
    bool isRollbackOnly() const;

    static TransactionWork* current();   // null outside a component's call
    // The one that the call runs in, not one that the component has begun itself.
    const TransactionNumber& transaction() const { return transaction_; }

private:
    TransactionWork* const outer_;
    const void* const instance_;
    TransactionNumber transaction_;
    int32_t status_ = 0;
    bool hasBegun_ = false, hasEnded_ = false, isDone_ = false, wantsRollback_ = false;
};

void offerTransactions();      // as the object "TransactionCurrent"; once, when the server listens
void rollBackTransactions();   // all that are open, when it ends
