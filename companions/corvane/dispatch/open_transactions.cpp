/*
 * Keeps the open transactions by number and decides who ends each one. Calls are counted in and
 * out by enter and leave; end finishes a transaction at once, or leaves that to the last call in
 * it. Whoever takes an entry out of the table under the lock is the one to end it, and tells the
 * databases after releasing the lock. So two threads can't end the same transaction. One thread in
 * endOverdue cares for the abandoned ones until endAll stops it.
 */
#include "open_transactions.h"

#include <sys/random.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <utility>

#include "platform/within_memory.h"

namespace open_transactions {

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds usual_time{60};
constexpr size_t most_unused = 1000;

// Without a time limit overdue is empty. A place of 0 means that the transaction isn't in
// `unused`. With endsWhenLeft set nobody can enter any more, and the last to leave rolls it back.
// The set holds the instances that forbid a commit at present.
struct Transaction {
    std::optional<Clock::time_point> overdue;
    uint64_t place = 0;   // in the order in which those that nobody has used yet were begun
    uint32_t uses = 0;
    bool isRollbackOnly = false;
    bool endsWhenLeft = false;
    std::set<const void*> forbidding;
};

std::mutex guard;   // of all here; never held while databases work
// Wakes endOverdue before its second is over, when the server ends.
std::condition_variable changed;
std::atomic<bool> isEnding = false;
std::map<TransactionNumber, Transaction> all;
std::map<uint64_t, TransactionNumber> unused;   // only of those with a time limit
uint64_t lastPlace = 0;

// Takes the transaction out of the list: then it is the caller's to end.
void takeOut(std::map<TransactionNumber, Transaction>::iterator found) {
    // Both maps must agree: begin looks up the oldest unused number in `all` and relies on finding
    // it.
    if (found->second.place) unused.erase(found->second.place);
    all.erase(found);
}

void rollBack(const TransactionNumber& number) {
    CorvCmEndTransaction(number.bytes.data(), 0);
}

}   // namespace

TransactionNumber newNumber() {
    TransactionNumber number;
    // getrandom may be interrupted or give fewer bytes, so it is asked again until one call fills
    // the whole number.
    while (getrandom(number.bytes.data(), number.bytes.size(), 0) != ssize_t{number.bytes.size()}) {
    }
    // The seconds are part of the number, and random ones would be taken for a time limit. Zero
    // stands for the usual time.
    number.setSeconds(0);
    return number;
}

bool begin(const TransactionNumber& number, Limit limit) {
    const std::lock_guard lock(guard);
    if (isEnding || !number) return false;
    const auto [place, isNew] = all.try_emplace(number);
    if (!isNew) return false;
    if (limit == Limit::none) return true;
    Transaction& made = place->second;
    // A number that carries 90 seconds is overdue after 90, one that carries 0 after 60.
    made.overdue = Clock::now() + (number.seconds() ? std::chrono::seconds(number.seconds()) : usual_time);
    made.place = ++lastPlace;
    // Without its place in `unused` the entry mustn't stay, so a failure here undoes the first
    // insertion.
    try {
        unused.emplace(made.place, number);
    } catch (...) {
        all.erase(place);
        throw;
    }
    // Places only grow, so the first is the oldest: the 1001st unused transaction pushes out the
    // one begun earliest, not itself. No database is told, since no call ever entered it.
    if (unused.size() > most_unused) takeOut(all.find(unused.begin()->second));
    return true;
}

bool enter(const TransactionNumber& number) {
    const std::lock_guard lock(guard);
    const auto found = all.find(number);
    if (found == all.end() || found->second.endsWhenLeft) return false;
    ++found->second.uses;
    // The first call takes it off the unused list for good; it isn't put back when that call
    // leaves.
    if (found->second.place) unused.erase(std::exchange(found->second.place, 0));
    return true;
}

void leave(const TransactionNumber& number) {
    {
        const std::lock_guard lock(guard);
        const auto found = all.find(number);
        // Of two calls in a marked transaction, the first to leave brings uses from 2 to 1 and
        // returns; the second brings it to 0 and rolls back. Each leave needs an enter before it,
        // as the count is unsigned. An entry that has gone was ended by somebody else.
        if (found == all.end() || --found->second.uses || !found->second.endsWhenLeft) return;
        takeOut(found);
    }
    rollBack(number);
}

State stateOf(const TransactionNumber& number) {
    const std::lock_guard lock(guard);
    const auto found = all.find(number);
    return found == all.end()                                           ? State::none
           : found->second.isRollbackOnly || found->second.endsWhenLeft ? State::rollback_only
                                                                        : State::active;
}

bool setRollbackOnly(const TransactionNumber& number) {
    const std::lock_guard lock(guard);
    const auto found = all.find(number);
    // The single equals sign is meant: it sets the mark and makes the result true.
    return found != all.end() && (found->second.isRollbackOnly = true);
}

void allowCommit(const TransactionNumber& number, const void* instance, bool isAllowed) {
    const std::lock_guard lock(guard);
    const auto found = all.find(number);
    if (found == all.end()) return;
    if (isAllowed)
        found->second.forbidding.erase(instance);
    else if (!withinMemory(false, [&] { return found->second.forbidding.insert(instance), true; }))
        found->second.isRollbackOnly = true;
}

End end(const TransactionNumber& number, bool commit, uint32_t ownUses) {
    {
        const std::lock_guard lock(guard);
        const auto found = all.find(number);
        if (found == all.end()) return End::none;
        Transaction& transaction = found->second;
        // With 3 uses of which 1 is the caller's, 2 remain and the last of them rolls back in
        // leave. The answer is given already now, as the outcome is settled.
        if (transaction.uses > ownUses) {
            transaction.uses -= ownUses;
            transaction.endsWhenLeft = true;
            return End::rolled_back;
        }
        // Worked out before takeOut, which destroys the entry that `transaction` refers to.
        commit = commit && !transaction.isRollbackOnly && !transaction.endsWhenLeft && transaction.forbidding.empty();
        takeOut(found);
    }
    switch (CorvCmEndTransaction(number.bytes.data(), commit)) {
    case TransactionOutcome::committed: return End::committed;
    case TransactionOutcome::rolled_back: return End::rolled_back;
    case TransactionOutcome::mixed: return End::mixed;
    case TransactionOutcome::unknown: return End::unknown;
    }
    return End::unknown;
}

// ---- those that nobody ends

namespace {

// The first one that `isMeant`; false when there is none. Takes no memory, so that it works when nothing else does.
template <class IsMeant>
bool rollBackOne(IsMeant isMeant) {
    TransactionNumber number;
    {
        const std::lock_guard lock(guard);
        const auto found = std::ranges::find_if(all, isMeant);
        if (found == all.end()) return false;
        // Copied first, since the key goes with its entry.
        number = found->first;
        takeOut(found);
    }
    rollBack(number);
    return true;
}

}   // namespace

void endOverdue() {
    // This test also changes what it looks at: an overdue transaction is marked even while calls
    // run in it, so that no further ones enter and the last to leave ends it.
    const auto isOver = [](auto& each) {
        if (each.second.overdue && *each.second.overdue <= Clock::now()) each.second.endsWhenLeft = true;
        return each.second.endsWhenLeft && !each.second.uses;
    };
    while (!isEnding) {
        // Overdue ones are ended one after another without a pause; the wait comes when none is
        // left.
        if (rollBackOne(isOver)) continue;
        CorvCmCloseUnused(0);
        std::unique_lock lock(guard);
        changed.wait_for(lock, std::chrono::seconds(1), [] { return isEnding.load(); });
    }
}

// Calls that still run are left behind: their databases roll back when the process is gone.
void endAll() {
    {
        const std::lock_guard lock(guard);
        // Set under the lock, so that begin adds nothing after this point and endOverdue can't
        // miss the wake-up between its check and its wait.
        isEnding = true;
    }
    changed.notify_all();
    while (rollBackOne([](const auto& each) { return !each.second.uses; })) {
    }
    CorvCmCloseUnused(1);
}

}   // namespace open_transactions
