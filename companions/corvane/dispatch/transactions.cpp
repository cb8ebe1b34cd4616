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
    if (!hasEnded_) {
        voteRollback();
        end(corv_internal);
    }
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
        open_transactions::leave(transaction_);
        return status;
    }
    // Errors have voted, too, as far as they should. An exception that the component throws says nothing against its work.
    const open_transactions::End ended = open_transactions::end(transaction_, !wantsRollback_, 1);
    setOfThread({});
    // The component knows what it has rolled back itself.
    return wantsRollback_ || ended == open_transactions::End::committed ? status : statusOf(ended);
}

// ---- votes

void TransactionWork::voteComplete() {
    isDone_ = true;
    open_transactions::allowCommit(ofThread(), instance_, true);
}
void TransactionWork::voteRollback() {
    isDone_ = true;
    wantsRollback_ = true;
    open_transactions::setRollbackOnly(transaction_);
    open_transactions::setRollbackOnly(ofThread());   // which the component may have begun itself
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
