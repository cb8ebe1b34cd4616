// The connection of a presentation for one piece of work, and what is known of the last one.
//
// It is that of `sqlca`, as for SQL in scripts, unless SetTransObject names another transaction object. SetTrans copies only the values
// of one: then each piece of work has a connection of its own, which it commits and ends.
//
// Statements run on a block beside the transaction's own where the database allows that, so a script's results stay open meanwhile.
// Scripts that run for events may do anything, but the transaction can't be disconnected before the work has ended.

#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>

#include "database/driver.h"
#include "database/embedded/transaction_object.h"
#include "events.h"
#include "objmgr/instances/holders.h"
#include "presentation.h"

namespace presentation {

// Holds a transaction object, and is empty when a script destroys that. Its place lies where 32 bits reach.
struct FreeHeld {
    void operator()(HeldObject* held) const;
};
using HeldTransaction = std::unique_ptr<HeldObject, FreeHeld>;
HeldTransaction hold(obThis* session, ob_obinst* transaction);

// What a presentation keeps of its database.
struct DatabaseState final : PresentationPart {
    HeldTransaction transaction;   // of SetTransObject

    static constexpr size_t login_fields = 14;         // of a Transaction object, by their numbers
    std::array<std::string, login_fields + 1> login;   // of SetTrans
    bool hasLogin = false;
    bool isOwn = false;   // a script has named the connection; a child has that of its parent until then

    int32_t code = 0;   // of the last failure
    std::string message;
    std::string told;   // to a person, who needn't hear it from each timer until something works again

    struct Sent {   // the statement that is being sent, or has failed
        std::string preview;
        bool isReplaced = false;   // by SetSQLPreview
        Buffer buffer = Buffer::main;
        uint32_t row = 0;
    } sent;
    bool isAnnouncing = false;   // SqlSending runs

    std::string statement;   // of the last Retrieve, with its values, where some columns are of no table
    bool isCancelled = false;
    std::function<void()> later;   // what a timer wanted to retrieve while a script asked about the rows
};
DatabaseState& databaseState(Presentation& presentation);
// By DbError and, unless that objects, to a person.
void tellFailure(Presentation& presentation, const DatabaseState& state);
ob_obinst* transactionOf(Presentation& presentation);   // unless it has a connection of its own
// Null for `sqlca`. Children follow.
void setTransaction(Presentation& presentation, ob_obinst* transaction);
void setLogin(Presentation& presentation, ob_obinst* transaction);    // its values alone
bool giveLogin(Presentation& presentation, ob_obinst* transaction);   // puts these into the object; false without any

enum class Request : uint8_t { retrieve, refresh, update };    // the numbers of the enumeration `SqlRequest`
enum class Kind : uint8_t { select, insert, update, erase };   // of `SqlKind`

// What is sent, for SqlSending and DbError.
struct Sending {
    Request request;
    Kind kind;
    Buffer buffer = Buffer::main;
    uint32_t row = 0;
    std::function<std::string()> text;   // with its values written out; asked for only when somebody wants it
};

class Access {
public:
    // A failure has been told then.
    explicit Access(Presentation& presentation);
    ~Access();
    Access& operator=(Access&&) = delete;
    explicit operator bool() const { return transaction_ != nullptr; }

    DBI_TRANS_BLOCK* block() const { return working_.empty() ? transaction_ : working_[0]; }
    // For one more prepared statement; the same for all where the database has one connection for one statement.
    DBI_TRANS_BLOCK* furtherBlock();
    int32_t bindingStyle() const { return bindingStyle_; }
    // What compares a text in all its letters, with `$` for the marker.
    std::string_view exactText() const { return exactText_; }
    std::string_view rowLock() const { return rowLock_; }   // ends a query whose rows are to stay as they are read
    std::string_view defaultRow() const { return defaultRow_; }   // ends the statement for a row of defaults alone
    obThis* session() const;

    // Sends SqlSending: 0 to send the statement, 1 to stop, 2 to leave it out.
    int32_t announce(const Sending& sending);
    // After a failed request: the way back to `begin`, the status, and DbError. The message is the database's, unless one is given.
    void fail(const Sending& sending, std::string message = "", const DBI_TRANS_BLOCK* failed = nullptr);
    bool hasFailed() const;
    bool isEnd() const;   // no more rows
    void succeed(int32_t rows);
    void findNothing();   // which is no failure, as after `select`

    bool run(const char* text);   // a statement without values and rows; false after a failure

    // ---- a transaction within that of the script

    bool begin();
    bool end();      // false when the commit fails, and then nothing has changed
    void goBack();   // as it was at `begin`
    // What a script has made of it in an event: all since `begin` is saved for good, or gone. `begin` begins the next one.
    TransactionEnd endedByScript();

private:
    // "savepoint", or what becomes of it. One that works in an event has a savepoint of its own: MariaDB would replace the other's.
    bool atSavepoint(const char* what);
    void findConnection();
    void connectOwn(const DatabaseState& state);
    void cancelStatements();
    void close(TransactionEnd end);
    void tell(int32_t code, const std::string& message, int32_t sqlCode, int32_t rows);

    static inline thread_local int32_t open = 0;
    const int32_t level_ = ++open;
    Held presentation_;
    std::optional<DatabaseState::Sent> outer_;   // whose SqlSending asks for more
    HeldTransaction object_;                     // the transaction object; null for a connection of our own
    RTDB_TRANS_ENTRY* entry_ = nullptr;
    bool wasBusy_ = false;
    DBI_TRANS_BLOCK* transaction_ = nullptr;
    std::vector<DBI_TRANS_BLOCK*> working_;   // beside it, on the same connection
    bool hasFurther_ = false;
    int32_t bindingStyle_ = 0;
    std::string_view exactText_ = "$", rowLock_, defaultRow_ = "default values";
    bool commitsItself_ = false, isOpen_ = false;
    bool isWhole_ = false, hasSavepoint_ = false;   // `begin` began the script's transaction; or is in the middle of it
    TransactionEnd outerEnd_ = TransactionEnd::none;   // left for the one in whose event this one works
};

}   // namespace presentation
