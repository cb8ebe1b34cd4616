// Connecting, sharing a connection, transactions, and the end.

#include "link.h"
#include "requests.h"
#include "statement.h"

namespace odbc {

namespace {

void connect(DBI_TRANS_BLOCK& block) {
    if (block.connection)   // a clone has its parent's already
        linkOf(block).share();
    else
        block.connection = new Link(block);
    Connection& connection = connectionOf(block);
    block.wantsEndOfReading = connection.database().lockedError || connection.database().hasOnlyRead;
    if (const char quote = connection.text(SQL_IDENTIFIER_QUOTE_CHAR)[0]; quote != ' ') block.delimiter = quote;
}

void disconnect(DBI_TRANS_BLOCK& block) {
    dropStatement(block);
    if (block.connection) linkOf(block).release();
    block.connection = nullptr;
}

// What the last user has set goes with him. A connection that can't forget it is closed, and the next user gets another.
void keep(DBI_TRANS_BLOCK& block) {
    dropStatement(block);
    if (Connection* connection = linkOf(block).existing(block); connection && !connection->isEnlisted()) {
        connection->end(false);
        if (connection->forget()) return;
    }
    disconnect(block);
}
void reuse(DBI_TRANS_BLOCK& block) {
    if (block.connection && connectionOf(block).renew()) return;
    disconnect(block);
    connect(block);
}

void endTransaction(DBI_TRANS_BLOCK& block, bool commit) {
    if (Statement* statement = existingStatementOf(block)) statement->setRows(0);
    if (Connection* connection = linkOf(block).existing(block)) {
        const auto use = connection->use();
        connection->end(commit);
    }
}

void endReading(DBI_TRANS_BLOCK& block) {
    if (Connection* connection = linkOf(block).existing(block)) {
        const auto use = connection->use();
        connection->endReading(block.endsReadingSince);
    }
}

}   // namespace

bool handleConnection(DBI_TRANS_BLOCK& block) {
    switch (block.request) {
    case DBI_REQUEST::log_in:
    case DBI_REQUEST::prepare_cursor_connection:
    case DBI_REQUEST::cursor_connected:
    case DBI_REQUEST::connected:
    case DBI_REQUEST::apply_options:   // they are read where they count
        return true;
    case DBI_REQUEST::share_connection: return block.statementState = nullptr, true;
    case DBI_REQUEST::connect:
    case DBI_REQUEST::connect_dialog: return connect(block), true;
    case DBI_REQUEST::begin_transaction: return connectionOf(block).begin(), true;
    case DBI_REQUEST::end_reading: return endReading(block), true;
    case DBI_REQUEST::commit: return endTransaction(block, true), true;
    case DBI_REQUEST::roll_back: return endTransaction(block, false), true;
    case DBI_REQUEST::keep_connection: return keep(block), true;
    case DBI_REQUEST::reuse_connection: return reuse(block), true;
    case DBI_REQUEST::is_reusable: block.result = block.connection && !connectionOf(block).isDead(); return true;
    case DBI_REQUEST::connection_handle:
        if (block.argument1 == 0) block.argument2 = block.connection ? &connectionOf(block) : nullptr;
        return true;
    case DBI_REQUEST::driver_objects: return *static_cast<void**>(block.argument2) = nullptr, true;
    case DBI_REQUEST::disconnect: return disconnect(block), true;
    case DBI_REQUEST::release: return dropStatement(block), true;
    default: return false;
    }
}

}   // namespace odbc
