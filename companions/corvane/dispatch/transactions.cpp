#include "transactions.h"

#include "appserver/client_library/stream.h"
#include "common/log.h"

namespace {
thread_local TransactionWork* current_work = nullptr;
}

TransactionWork::TransactionWork(TransactionDemand demand) : outer_(current_work) {
    current_work = this;
    if (demand == TransactionDemand::none) return;
    status_ = corv_no_implement;
    server_log::write("A component requires a transaction, which this server can't begin yet.");
}
TransactionWork::~TransactionWork() {
    current_work = outer_;
}
TransactionWork* TransactionWork::current() {
    return current_work;
}

int32_t TransactionWork::end(int32_t status) {
    return status;
}

void TransactionWork::voteComplete() {
    isDone_ = mayCommit_ = true;
}
void TransactionWork::voteRollback() {
    isDone_ = true, mayCommit_ = false;
}
void TransactionWork::voteContinue() {
    isDone_ = false, mayCommit_ = true;
}
void TransactionWork::disallowCommit() {
    isDone_ = mayCommit_ = false;
}
bool TransactionWork::isInTransaction() const {
    return false;
}
bool TransactionWork::isRollbackOnly() const {
    return !mayCommit_;
}

void offerTransactions() {}
void rollBackTransactions() {}
