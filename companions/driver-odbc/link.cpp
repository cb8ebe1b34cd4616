#include "link.h"

#include "appserver/transactions/connection_cache.h"
#include "connection_string.h"
#include "objmgr/upper_layers.h"
#include "platform/module.h"
#include "statement.h"

namespace odbc {

namespace {

// A connection as the server's manager has it, for one transaction.
class Participant final : public EnlistedConnection {
public:
    explicit Participant(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) { begin(); }
    const std::shared_ptr<Connection>& connection() const { return connection_; }

    const char* database() const override { return connection_->name().c_str(); }

    Readiness prepare() override {
        const char* statement = connection_->database().beforeCommit;
        if (!statement) return Readiness::unsure;
        return tried([&] {
            connection_->checkWhole();
            Statement asked(*connection_);
            asked.prepare(statement);
            asked.execute();
        })
                   ? Readiness::ready
                   : Readiness::failed;
    }

    Commit commit() override {
        const bool wasDead = connection_->isDead();
        if (tried([&] { connection_->end(true); })) return Commit::done;
        if (!wasDead && (connection_->isDead() || std::strncmp(failure_, "08", 2) == 0)) return Commit::unknown;
        rollBack();
        return Commit::rolled_back;
    }
    void rollBack() override {
        try {
            const auto use = connection_->use();
            connection_->end(false);
        } catch (const std::exception&) {   // then the database has done so, or will when the connection is gone
        }
    }

    const char* failure() const override { return failure_; }

    bool rest() override {
        connection_->setEnlisted(false);
        const bool isUsed = connection_.use_count() > 1;   // by a component that stays connected
        return !isUsed && !connection_->hasWork() && tried([&] {
            if (!connection_->forget()) refuse("This database can't forget what was set");
        });
    }
    bool resume() override {
        return tried([&] {
            if (!connection_->renew()) refuse("The connection is lost");
            begin();
        });
    }
    void release() override {
        connection_->setEnlisted(false);
        delete this;
    }

private:
    ~Participant() = default;

    void begin() {
        connection_->begin();
        connection_->setEnlisted(true);
    }

    template <class Work>
    bool tried(Work work) {
        try {
            const auto use = connection_->use();
            work();
            return true;
        } catch (const std::exception& failure) {
            std::snprintf(failure_, sizeof failure_, "%s", failure.what());
            return false;
        }
    }

    std::shared_ptr<Connection> connection_;
    char failure_[400] = "";   // the beginning is enough
};

}   // namespace

bool isInCorvane() {
    constexpr int32_t corvane_server = 1;
    return KZROI_TxnServerWhich() == corvane_server;
}

Link::Link(const DBI_TRANS_BLOCK& block) : isInServer_(isInCorvane()) {
    transaction_ = now();
    current_ = transaction_ == Transaction{} ? own(block) : ofTransaction(block);
}

Link::Transaction Link::now() const {
    Transaction found = {};
    if (!isInServer_) return found;
    static auto* const ask = [] {
        const HMODULE manager = LoadLibraryA("libcvcm.dll");
        return manager ? reinterpret_cast<decltype(&CorvCmCurrentTransaction)>(
                             GetProcAddress(manager, "CorvCmCurrentTransaction"))
                       : nullptr;
    }();
    if (ask) ask(found.data());
    return found;
}

Connection& Link::connection(const DBI_TRANS_BLOCK& block) {
    if (!isInServer_) return *current_;
    if (const Transaction wanted = now(); wanted != transaction_) {
        current_ = wanted == Transaction{} ? own(block) : ofTransaction(block);
        transaction_ = wanted;
    }
    return *current_;
}

Connection* Link::existing(const DBI_TRANS_BLOCK& block) {
    const Transaction wanted = now();
    if (wanted == transaction_) return current_.get();
    return wanted == Transaction{} && own_ && !own_->isEnlisted() ? &connection(block) : nullptr;
}

std::shared_ptr<Connection> Link::own(const DBI_TRANS_BLOCK& block) {
    if (!own_ || own_->isEnlisted()) own_ = std::make_shared<Connection>(block);
    if (block.startsTransactions) own_->begin();
    return own_;
}

// ---- within a transaction

struct Link::Enlistment {
    Link& link;
    const DBI_TRANS_BLOCK& block;
    std::exception_ptr failure = nullptr;

    static EnlistedConnection* make(void* argument) {
        auto& [link, block, failure] = *static_cast<Enlistment*>(argument);
        try {
            std::shared_ptr<Connection> taken = link.own_;
            if (!taken || taken->isEnlisted() || taken->hasWork()) taken = std::make_shared<Connection>(block);
            if (!link.own_) link.own_ = taken;
            return new Participant(std::move(taken));
        } catch (...) {
            failure = std::current_exception();
            return nullptr;
        }
    }
};

std::shared_ptr<Connection> Link::ofTransaction(const DBI_TRANS_BLOCK& block) {
    ConnectionString login(block, environment());
    if (block.loginFlags & login_secured) login.add("secured");   // its connection refuses more
    Enlistment enlistment{*this, block};
    const CacheWord found = KZROI_TxnServerGetConnection(
        reinterpret_cast<CacheWord>(login.text().c_str()), login.text().size(),
        reinterpret_cast<CacheWord>(&Enlistment::make), reinterpret_cast<CacheWord>(&enlistment), 0, 0, 0, 0);
    if (enlistment.failure) std::rethrow_exception(enlistment.failure);
    if (!found) refuse("The server has no connection for this transaction");
    return static_cast<Participant*>(reinterpret_cast<EnlistedConnection*>(found))->connection();
}

}   // namespace odbc
