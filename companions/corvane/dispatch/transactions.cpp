#include "transactions.h"

#include <thread>

#include "appserver/client_library/stream.h"
#include "open_transactions.h"
#include "transaction_current.h"

namespace {

thread_local TransactionWork* innermost = nullptr;

TransactionNumber ofThread() {
    CorvCallContext context;
    CorvORB_getCallContext(&context);
    return TransactionNumber::of(context);
}
void setOfThread(const TransactionNumber& number) {
    const CorvCallContext context = number.context();
    CorvORB_setCallContext(&context);
}

// After these nobody knows how much of the component's work was done.
bool hasBrokenOff(int32_t status) {
    return status == corv_internal || status == corv_no_memory || status == corv_unknown;
}

int32_t statusOf(open_transactions::End end) {
    switch (end) {
    case open_transactions::End::committed: return corv_ok;
    case open_transactions::End::none:
    case open_transactions::End::rolled_back: return corv_transaction_rolledback;
    case open_transactions::End::mixed:
    case open_transactions::End::unknown: break;
    }
    return corv_unknown;   // "rolled back" would make clients try again what is partly done
}

}   // namespace

TransactionWork* TransactionWork::current() {
    return innermost;
}

TransactionWork::TransactionWork(TransactionDemand demand, const void* instance)
    : outer_(innermost), instance_(instance), transaction_(ofThread()) {
    if (!transaction_ && demand == TransactionDemand::required) {
        const TransactionNumber made = open_transactions::newNumber();
        if (open_transactions::begin(made, open_transactions::Limit::none)) {
            hasBegun_ = true;
            transaction_ = made;
            setOfThread(made);
        } else {
            status_ = corv_transient;   // the server ends
        }
    }
    if (transaction_ && !open_transactions::enter(transaction_)) {
        status_ = corv_invalid_transaction;   // another server's, or one that took too long
        transaction_ = {};
    }
    innermost = this;
}

TransactionWork::~TransactionWork() {
    if (!hasEnded_) end(corv_internal);
    innermost = outer_;
}

int32_t TransactionWork::end(int32_t status) {
    hasEnded_ = true;
    if (status_) return status;
    if (const TransactionNumber left = ofThread(); left != transaction_) {
        // The component has begun one itself, or laid its caller's aside.
        setOfThread(transaction_);
        if (left && open_transactions::end(left, false, 1) != open_transactions::End::none) {
            CorvORB_log("A component has begun a transaction and not ended it. It was rolled back.");
            if (status == corv_ok) status = corv_transaction_rolledback;
        }
    }
    if (!transaction_) return status;
    if (!hasBegun_) {
        if (hasBrokenOff(status)) open_transactions::setRollbackOnly(transaction_);
        open_transactions::leave(transaction_);
        return status;
    }
    const bool commits = status == corv_ok && !wantsRollback_;
    const open_transactions::End ended = open_transactions::end(transaction_, commits, 1);
    setOfThread({});
    return commits ? statusOf(ended) : status;   // the component knows what it has rolled back itself
}

// ---- votes

void TransactionWork::voteComplete() {
    isDone_ = true;
    open_transactions::allowCommit(ofThread(), instance_, true);
}
void TransactionWork::voteRollback() {
    isDone_ = true;
    const TransactionNumber number = ofThread();
    wantsRollback_ |= number == transaction_;
    open_transactions::setRollbackOnly(number);
}
void TransactionWork::voteContinue() {
    isDone_ = false;
    open_transactions::allowCommit(ofThread(), instance_, true);
}
void TransactionWork::disallowCommit() {
    isDone_ = false;
    open_transactions::allowCommit(ofThread(), instance_, false);
}
bool TransactionWork::isInTransaction() const {
    return open_transactions::stateOf(ofThread()) != open_transactions::State::none;
}
bool TransactionWork::isRollbackOnly() const {
    return open_transactions::stateOf(ofThread()) == open_transactions::State::rollback_only;
}

// ---- the server's life

void offerTransactions() {
    offerTransactionCurrent();
    std::thread(open_transactions::endOverdue).detach();
}
void rollBackTransactions() {
    open_transactions::endAll();
}
