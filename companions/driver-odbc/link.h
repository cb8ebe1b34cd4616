// What the blocks of one login share: the connection that each request goes to.
//
// That is always the same one, except in an application server. There a login works with the connection that the calling thread's
// transaction has for it, and shares that with other components; what it does outside any transaction stays on a connection of its own.
// Since a component may stay connected from one call to the next, each request asks whether the transaction is still the same.

#pragma once

#include <array>

#include "connection.h"

namespace odbc {

bool isInCorvane();

class Link {
public:
    explicit Link(const DBI_TRANS_BLOCK& block);   // connects
    Link& operator=(Link&&) = delete;

    void share() { ++references_; }
    void release() {
        if (!--references_) delete this;
    }

    Connection& connection(const DBI_TRANS_BLOCK& block);   // connects where it must
    Connection* existing(const DBI_TRANS_BLOCK& block);     // null when it would have to: then there is nothing to end

private:
    struct Enlistment;
    using Transaction = std::array<uint8_t, 16>;

    ~Link() = default;
    Transaction now() const;
    std::shared_ptr<Connection> own(const DBI_TRANS_BLOCK& block);
    std::shared_ptr<Connection> ofTransaction(const DBI_TRANS_BLOCK& block);

    uint32_t references_ = 1;
    const bool isInServer_;
    Transaction transaction_ = {};                // that `current_` works in; all bytes 0 for none
    std::shared_ptr<Connection> current_, own_;   // may be the same; the second one is made when it is needed
};

inline Link& linkOf(const DBI_TRANS_BLOCK& block) {
    if (!block.connection) refuse("There is no connection to a database");
    return *static_cast<Link*>(block.connection);
}
inline Connection& connectionOf(const DBI_TRANS_BLOCK& block) {
    return linkOf(block).connection(block);
}

}   // namespace odbc
