// The transaction in which a component's call runs.
//
// A transaction is a number that travels with the calls of a thread (`CorvORB_getCallContext`). Whoever begins it ends it: a component that
// requires one and got none, or a client through "TransactionCurrent".

#pragma once

#include <cstdint>

enum class TransactionDemand : uint8_t { none, required };

// On the stack of the thread that runs the call. Votes of that thread reach the innermost one.
class TransactionWork {
public:
    explicit TransactionWork(TransactionDemand demand);   // begins one where none came and it is required
    ~TransactionWork();                                   // rolls back what it began and nobody ended
    TransactionWork(const TransactionWork&) = delete;
    TransactionWork& operator=(const TransactionWork&) = delete;

    int32_t status() const { return status_; }   // not 0: there can be no such work, and the component isn't called
    // Before the reply leaves: ends what it began. The status for the client, which is another one when the commit failed.
    int32_t end(int32_t status);
    // The component said that its work is complete or to be rolled back. It is deactivated then.
    bool isDone() const { return isDone_; }

    void voteComplete();
    void voteRollback();
    void voteContinue();
    void disallowCommit();
    bool isInTransaction() const;
    bool isRollbackOnly() const;

    static TransactionWork* current();   // null outside a component's call

private:
    TransactionWork* outer_;
    int32_t status_ = 0;
    bool isDone_ = false, mayCommit_ = true, hasBegun_ = false;
};

void offerTransactions();      // as the object "TransactionCurrent"; once, when the server listens
void rollBackTransactions();   // all that are open, when it ends
