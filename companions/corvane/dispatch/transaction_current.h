// The object "TransactionCurrent", by which clients and components begin and end transactions themselves.
//
// It has the interface `CosTransactions::Current`, and keeps nothing: which transaction a call means tells the number that comes with it. So
// whoever begins one makes the number first (transaction_number.h), and a client's time limit stands in that.

#pragma once

void offerTransactionCurrent();   // once, when the server listens
