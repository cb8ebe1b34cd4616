// What the expression stack owns when an exception ends an expression in the middle.
//
// Compiled code frees the data of an entry, or gives it away, when it is done with it. So entries bear no mark that
// tells whose data they show, and running code pays nothing. After an exception nobody comes to free them: then the
// routine's code is read once more, from its start to the instruction that failed, to see which entries got data of
// their own. That is remembered with the place (engine/error_places.h). Reference packets are known to the session
// (`references::releaseFrom`), and objects to the collector.
//
// Translated code has everything in its entries when it calls a script or a handler. When another instruction fails, its
// values are scattered: a text that is to be copied may still wait for that. What may not have been copied counts as
// borrowed.

#pragma once

#include "objmgr/session/session.h"

namespace interpreter {

// Which entries are freed when an instruction fails.
struct OwnedEntries {
    uint64_t set;          // a bit for each
    int32_t depth;         // of the stack after the instruction
    int32_t firstOfCall;   // of the entries that a call has found on top. The depth for what is no call
    bool isKnown;
};
// Which arguments a call frees.
struct CallsOwn {
    uint64_t set;
    bool isKnown;
};

// Drops the entries of the newest frame above a depth. The program counter stands after the instruction that failed.
void abandonEntries(obThis* session, uint32_t depth);
// Whether there is an entry that may own something, as far as the cells tell.
bool mayOwnAny(const EXPR_STACK_NODE* first, const EXPR_STACK_NODE* end);
// Frees what the arguments of a call owned that had no object, so that no routine took them. Their cells lie `distance`
// cells apart.
void releaseArguments(obThis* session, const uint16_t* call, OB_DATA_NODE* arguments, uint32_t count,
                      uint32_t distance);

// For the length of a statement of SQL that has taken its operands from the stack. What they own is freed then: values of any type are copies.
class TakenOperands {
public:
    TakenOperands(obThis* session, const uint16_t* statement);
    ~TakenOperands();
    TakenOperands& operator=(TakenOperands&&) = delete;

private:
    obThis* session_;
    OB_DATA_NODE own_[64];
    uint32_t count_ = 0;
};

}   // namespace interpreter
