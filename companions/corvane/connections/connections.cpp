// The connections to databases that transactions of the server work with.
//
// A transaction is known by its number alone (client_library/serving.h). It gets a record with its first connection, and loses it when the
// server ends it. Logins are kept as a keyed hash: they have passwords, and the key is never written anywhere. Between transactions
// connections wait in one list, from which only the same login gets them.
//
// There is no common protocol by which all databases could agree to commit. So each is asked first whether it will be able to, and those
// that can't tell commit first: as long as none has committed, everything can still be rolled back.

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "appserver/transactions/connection_cache.h"
#include "appserver/transactions/transaction_number.h"
#include "platform/within_memory.h"

namespace {

using Clock = std::chrono::steady_clock;
using LoginHash = std::array<uint8_t, 32>;
using Readiness = EnlistedConnection::Readiness;
using Commit = EnlistedConnection::Commit;

TransactionNumber currentTransaction() {
    CorvCallContext context;
    CorvORB_getCallContext(&context);
    return TransactionNumber::of(context);
}

LoginHash hashOf(const char* login, size_t length) {
    static const LoginHash key = [] {
        LoginHash made;
        if (RAND_bytes(made.data(), made.size()) != 1) throw std::bad_alloc();   // then nothing is shared
        return made;
    }();
    LoginHash hash;
    if (!HMAC(EVP_sha256(), key.data(), key.size(), reinterpret_cast<const uint8_t*>(login), length, hash.data(),
              nullptr))
        throw std::bad_alloc();
    return hash;
}

struct Participant {
    LoginHash login;
    EnlistedConnection* connection;
    Readiness readiness = Readiness::unsure;
    Commit commit = Commit::rolled_back;
};

struct Transaction {
    std::mutex guard;   // held while a connection is made, so that two calls don't make two
    std::vector<Participant> participants;
};

struct Unused {
    LoginHash login;
    EnlistedConnection* connection;
    Clock::time_point since;
};
constexpr size_t most_unused = 100;
constexpr std::chrono::seconds longest_rest{60};

std::mutex guard;                                                 // of both; never held while databases work
std::vector<Unused> unused;                                       // the oldest first
std::map<TransactionNumber, std::shared_ptr<Transaction>>* all;   // made with the first one, and there until the end

// ---- between transactions

EnlistedConnection* takeUnused(const LoginHash& login) {
    const std::lock_guard lock(guard);
    const auto found = std::ranges::find(unused, login, &Unused::login);
    if (found == unused.end()) return nullptr;
    EnlistedConnection* connection = found->connection;
    unused.erase(found);
    return connection;
}

EnlistedConnection* resumed(const LoginHash& login) {
    while (EnlistedConnection* connection = takeUnused(login)) {
        if (connection->resume()) return connection;
        connection->release();
    }
    return nullptr;
}

void keepOrRelease(const Participant& participant) {
    const bool isKept = participant.connection->rest() && withinMemory(false, [&] {
                            const std::lock_guard lock(guard);
                            if (unused.size() >= most_unused) return false;
                            unused.push_back({participant.login, participant.connection, Clock::now()});
                            return true;
                        });
    if (!isKept) participant.connection->release();
}

// ---- within one

EnlistedConnection* connectionFor(Transaction& transaction, const LoginHash& login, ConnectionMaker* make,
                                  void* argument) {
    const std::lock_guard lock(transaction.guard);
    auto& participants = transaction.participants;
    const auto found = std::ranges::find(participants, login, &Participant::login);
    if (found != participants.end()) return found->connection;
    participants.reserve(participants.size() + 1);   // what is made must find its place
    EnlistedConnection* made = resumed(login);
    if (!made) made = make(argument);
    if (made) participants.push_back({login, made});
    return made;
}

// ---- the end

std::string namesOf(std::span<const Participant> participants, Commit commit) {
    std::string names;
    for (const Participant& each : participants)
        if (each.commit == commit) names.append(names.empty() ? "" : ", ").append(each.connection->database());
    return names.empty() ? "none" : names;
}

void tellFailure(const Participant& participant) {
    CorvORB_log("%s can't commit its transaction: %s", participant.connection->database(),
                participant.connection->failure());
}

TransactionOutcome rollBack(std::span<Participant> participants) {
    for (const Participant& each : participants) each.connection->rollBack();
    return TransactionOutcome::rolled_back;
}

TransactionOutcome commit(std::span<Participant> participants) {
    for (Participant& each : participants) {
        each.readiness = each.connection->prepare();
        if (each.readiness != Readiness::failed) continue;
        tellFailure(each);
        return rollBack(participants);
    }
    std::ranges::stable_sort(participants, std::greater(), &Participant::readiness);   // unsure ones first
    size_t committed = 0;
    for (size_t i = 0; i < participants.size(); ++i) {
        participants[i].commit = participants[i].connection->commit();
        if (participants[i].commit == Commit::done) {
            ++committed;
            continue;
        }
        tellFailure(participants[i]);
        if (committed) continue;   // what one has committed, all should
        rollBack(participants.subspan(i + 1));
        if (participants[i].commit == Commit::rolled_back) return TransactionOutcome::rolled_back;
        break;
    }
    if (committed == participants.size()) return TransactionOutcome::committed;
    CorvORB_log("A transaction has ended in parts. Committed: %s. Rolled back: %s. Not known: %s.",
                namesOf(participants, Commit::done).c_str(), namesOf(participants, Commit::rolled_back).c_str(),
                namesOf(participants, Commit::unknown).c_str());
    return committed ? TransactionOutcome::mixed : TransactionOutcome::unknown;
}

}   // namespace

void CorvCmCurrentTransaction(uint8_t out[16]) {
    std::ranges::copy(currentTransaction().bytes, out);
}

CacheWord CorvCmGetConnectionEx(CacheWord login, CacheWord length, CacheWord maker, CacheWord argument, CacheWord,
                                CacheWord, CacheWord, CacheWord) {
    return withinMemory(CacheWord{0}, [&]() -> CacheWord {
        const TransactionNumber number = currentTransaction();
        if (!number) return 0;
        const LoginHash hash = hashOf(reinterpret_cast<const char*>(login), length);
        std::shared_ptr<Transaction> transaction;
        {
            const std::lock_guard lock(guard);
            if (!all) all = new std::map<TransactionNumber, std::shared_ptr<Transaction>>;
            auto& place = (*all)[number];
            if (!place) place = std::make_shared<Transaction>();
            transaction = place;
        }
        return reinterpret_cast<CacheWord>(connectionFor(*transaction, hash, reinterpret_cast<ConnectionMaker*>(maker),
                                                         reinterpret_cast<void*>(argument)));
    });
}

TransactionOutcome CorvCmEndTransaction(const uint8_t bytes[16], int32_t commits) {
    TransactionNumber number;
    std::copy_n(bytes, number.bytes.size(), number.bytes.begin());
    std::shared_ptr<Transaction> transaction;
    {
        const std::lock_guard lock(guard);
        if (all) {
            const auto found = all->find(number);
            if (found != all->end()) transaction = std::move(found->second);
            if (transaction) all->erase(found);
        }
    }
    if (!transaction) return commits ? TransactionOutcome::committed : TransactionOutcome::rolled_back;
    auto& participants = transaction->participants;
    const TransactionOutcome outcome = withinMemory(
        TransactionOutcome::unknown, [&] { return commits ? commit(participants) : rollBack(participants); });
    for (const Participant& each : participants) keepOrRelease(each);
    return outcome;
}

void CorvCmCloseUnused(int32_t closesAll) {
    for (;;) {
        EnlistedConnection* oldest = nullptr;
        {
            const std::lock_guard lock(guard);
            if (unused.empty() || (!closesAll && Clock::now() - unused.front().since < longest_rest)) return;
            oldest = unused.front().connection;
            unused.erase(unused.begin());
        }
        oldest->release();
    }
}
