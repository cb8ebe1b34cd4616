// The transactions that are open in this server.
//
// Components begin one for the length of a call. Clients begin them as they like, and may vanish: then time ends them. Nobody ends a
// transaction in which calls still run: it can only be rolled back from then on, and is when the last of them leaves. One that no call ever
// came for has cost nothing but its entry here, and gives way when there are too many.

#pragma once

#include "appserver/transactions/connection_cache.h"
#include "appserver/transactions/transaction_number.h"

namespace open_transactions {

TransactionNumber newNumber();

// False for a number that is taken. Who begins one that has no time limit ends it in any case.
enum class Limit : uint8_t { none, time };
bool begin(const TransactionNumber& number, Limit limit);

bool enter(const TransactionNumber& number);   // a call begins to run in it; false when there is no such transaction
void leave(const TransactionNumber& number);

enum class State : uint8_t { none, active, rollback_only };
State stateOf(const TransactionNumber& number);
bool setRollbackOnly(const TransactionNumber& number);   // false when there is none
// While somebody forbids it, a transaction can't be committed.
void allowCommit(const TransactionNumber& number, const void* instance, bool isAllowed);

// For who has entered it as often as `ownUses` says; then he has left it. When others are in it, it is rolled back once they leave.
enum class End : uint8_t { none, committed, rolled_back, mixed, unknown };   // none: there is no such transaction
End end(const TransactionNumber& number, bool commit, uint32_t ownUses);

void endOverdue();   // runs until `endAll`
void endAll();

}   // namespace open_transactions
