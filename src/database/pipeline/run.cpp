// A run of the pipeline, from its definition to its last commit; and the repair of rows that were refused.

#include <numeric>
#include <utility>

#include "database/connection.h"
#include "database/embedded/transaction_object.h"
#include "database/pipeline/row_writer.h"
#include "database/request.h"
#include "database/statements.h"
#include "objmgr/session/session.h"
#include "sessions/dispatch.h"
#include "toolkit/dialog.h"

using namespace database;

namespace pipeline {

namespace {

constexpr uint32_t text_too_many_errors = 206;

// The destination's transaction, where the pipeline has the word over it. A connection that commits by itself has one only while
// rows are written, so the first rows don't stand alone. A script of an event may end it, also by an update or another pipeline that
// writes there: then all that are writing hear what has become of their rows. What is taken back doesn't count as written.
class Transaction {
public:
    Transaction(DP_INFO& info, bool controls)
        : info_(info),
          block_(info.destination),
          end_(info.endOfDestination),
          controls_(controls),
          ownsIt_(controls && info.destinationAutoCommit),
          canBeTakenBack_(controls || !info.destinationAutoCommit) {
        if (ownsIt_) DBI_StartTran(block_);
        if (end_) outerEnd_ = std::exchange(*end_, TransactionEnd::none);
    }
    ~Transaction() {
        if (ownsIt_) {   // there is nothing of this one in it
            DBI_RollBack(block_);
            note(TransactionEnd::rolled_back);
        }
        if (end_) *end_ = outerEnd_;
    }
    Transaction& operator=(Transaction&&) = delete;

    bool controls() const { return controls_; }
    void hasWritten() { hasWork_ = canBeTakenBack_; }
    // False when a script of an event has taken back what was written since the last commit.
    bool isWhole() {
        const TransactionEnd end = end_ ? std::exchange(*end_, TransactionEnd::none) : TransactionEnd::none;
        if (end == TransactionEnd::none) return true;
        note(end);
        if (ownsIt_) DBI_StartTran(block_);
        if (end == TransactionEnd::committed) rowsKept_ = info_.notify.rowsWritten;
        return !std::exchange(hasWork_, false) || end == TransactionEnd::committed;
    }
    // False when the run has failed by that; then it is to be rolled back, since some databases leave it open.
    bool commit() {
        if (!controls_) return true;
        DBI_Commit(block_);
        if (!failed(block_)) {
            note(TransactionEnd::committed);
            hasWork_ = false;
            rowsKept_ = info_.notify.rowsWritten;
            DBI_StartTran(block_);
        }
        return !failed(block_) || (info_.fail(block_), false);
    }
    // What was written in a script's own transaction stays there, unless that is gone.
    void rollBack() {
        if (controls_) {
            DBI_RollBack(block_);
            note(TransactionEnd::rolled_back);
            DBI_StartTran(block_);
        }
        if (controls_ || (canBeTakenBack_ && info_.origin == Origin::destination)) info_.notify.rowsWritten = rowsKept_;
    }

private:
    void note(TransactionEnd end) {
        if (outerEnd_ == TransactionEnd::none) outerEnd_ = end;
    }
    DP_INFO& info_;
    DBI_TRANS_BLOCK* block_;
    TransactionEnd* const end_;
    TransactionEnd outerEnd_ =
        TransactionEnd::none;   // the first one: what became of the rows that were written before
    bool controls_, ownsIt_, canBeTakenBack_, hasWork_ = false;
    int32_t rowsKept_ = 0;   // of those that were written: up to the last commit
};

// Lets the person's input, timers and posted events through. Scripts that run here may cancel the pipeline.
void deliverMessages(DP_INFO& info) {
    if (info.status) return;   // an error of an event may wait for the script that has started the pipeline
    const platform::OtherLoop loop;
    if (!info.others->give()) info.isCancelled = true;
}

bool controlsTransaction(const DP_INFO& info) {
    const bool eachRowCommits =
        info.destinationAutoCommit && info.commit == 1 && query(info.destination, DBI_REQUEST::commits_each_row) != 0;
    return !eachRowCommits && info.commit != -1;
}

void checkWhole(DP_INFO& info, Transaction& transaction) {
    if (!transaction.isWhole())
        info.fail(database_code_of_run_time, Origin::destination, "A script has rolled back while rows were written");
}

size_t blockSize(const DP_INFO& info) {
    constexpr size_t largest_block = 100;
    return info.commit >= 1 ? std::min(static_cast<size_t>(info.commit), largest_block) : largest_block;
}

// Some databases read or write blobs on a connection beside that of the rows.
class BlobConnections {
public:
    explicit BlobConnections(const DP_INFO& info) : blocks_{info.source, info.destination} {
        if (info.blobs.empty()) return;
        open(info.source, DBI_REQUEST::source_blobs_need_connection);
        open(info.destination, DBI_REQUEST::destination_blobs_need_connection);
    }
    ~BlobConnections() {
        for (DBI_TRANS_BLOCK* block : blocks_)   // a repair without blobs has no source
            if (block) block->blobConnection = DBI_Disconnect(block->blobConnection);
    }
    BlobConnections& operator=(BlobConnections&&) = delete;

private:
    static void open(DBI_TRANS_BLOCK* block, DBI_REQUEST question) {
        const int32_t state = std::exchange(block->pipelineState, 0);
        if (query(block, question)) DBI_GetBlobConnect(block, &block->blobConnection);
        block->pipelineState = state;
    }
    DBI_TRANS_BLOCK* blocks_[2];
};

// Scripts run while rows are copied, such as those of a timer. What they ask the same connections mustn't end the rows that are read
// there, nor take the place of what writes them: so a run has statements of its own, in the same transactions.
class OwnStatements {
public:
    explicit OwnStatements(DP_INFO& info) : source_(info.source), destination_(info.destination) {
        const bool isOneConnection = info.source == info.destination;
        source_.open(isOneConnection);
        destination_.open(false);
        if (!isOneConnection || !source_.isOpen()) return;
        // Held in memory: neither a commit nor the new rows change them.
        info.source->cursorName = "pipeline";
        info.source->scrolls = true;
    }

private:
    class Block {
    public:
        explicit Block(DBI_TRANS_BLOCK*& used) : used_(used), given_(used) {}
        ~Block() {
            if (isOpen()) DBI_Disconnect(std::exchange(used_, given_));
        }
        Block& operator=(Block&&) = delete;
        void open(bool mayLogIn) {   // into another transaction, with some databases
            if (!given_ || (!mayLogIn && !query(given_, DBI_REQUEST::cursors_are_clones))) return;
            DBI_TRANS_BLOCK* own = nullptr;
            DBI_CursorConnect(given_, &own);
            if (own) used_ = own;
        }
        bool isOpen() const { return used_ != given_; }

    private:
        DBI_TRANS_BLOCK*& used_;
        DBI_TRANS_BLOCK* const given_;
    };
    Block source_, destination_;
};

// Blocks of rows until there are no more; true when all are committed.
bool copyRows(DP_INFO& info, Transaction& transaction, RowWriter& writer) {
    RowBlock rows(info.source, info.sourceTable->columns.size(), blockSize(info));
    const int32_t interval = std::max(info.commit, 0);
    int32_t commits = 0;
    DP_NOTIFY& counts = info.notify;
    while (!info.isCancelled) {
        info.source->databaseCode = database_code_none;
        const size_t count = rows.fetch();
        const bool isLast = info.source->databaseCode == database_code_no_more_rows;
        if (failed(info.source)) info.fail(info.source);   // scripts hear of it, and may change the block
        counts.rowsRead += static_cast<int32_t>(count);
        notify(info, notify_progress, progress_read);
        deliverMessages(info);
        checkWhole(info, transaction);
        if (ErrorGrid(info).wasClosed()) info.fail(pipeline_grid_closed, Origin::none);
        if (info.status || info.isCancelled) return false;
        if (count) {
            transaction.hasWritten();
            counts.rowsWritten += static_cast<int32_t>(writer.write(rows, count));
            counts.rowsInError = writer.failedRows();
            ErrorGrid(info).tell();
            if (failed(info.source))
                info.fail(info.source);
            else if (writer.isLimitReached())
                info.fail(pipeline_too_many_errors, Origin::pipeline, formatted(text_too_many_errors));
            else if (failed(info.destination))
                info.fail(info.destination);
            notify(info, notify_progress, progress_written);
            deliverMessages(info);
            checkWhole(info, transaction);
            if (info.status) return false;
        }
        const bool isDue = interval && counts.rowsWritten / interval > commits;
        if (isLast || isDue) {
            if (!transaction.commit()) return false;
            writer.prepareAgain();
            commits = interval ? counts.rowsWritten / interval : 0;
        }
        if (isLast) return true;
    }
    return false;
}

void copy(DP_INFO& info, Transaction& transaction) {
    if (ErrorGrid(info).wasClosed()) info.grid.reset();   // since the last run
    prepareNames(info);
    RowWriter writer(info, blockSize(info));
    if (info.type == Transfer::refresh &&
        !writer.emptyTable()) {   // the old rows go for good only with the first commit
        info.fail(info.destination);
        transaction.rollBack();
        notify(info, notify_end, ended_early);
    } else {
        const BlobConnections beside(info);
        if (info.type != Transfer::append && info.type != Transfer::update) transaction.hasWritten();
        notify(info, notify_start, 1);
        if (!copyRows(info, transaction, writer)) transaction.rollBack();
        notify(info, notify_end, info.isCancelled ? ended_early : ended);
    }
    DBI_Cancel(info.source);
    info.source->pipelineState = 0;
}

// ---- repair

// The rows come from the grid, with the values that the destination's columns have.
class FromGrid {
public:
    explicit FromGrid(DP_INFO& info) : info_(info), source_(std::move(info.sourceTable)), errors_(info.errors) {
        info.sourceTable = std::make_unique<DP_TABLE>(*info.destinationTable);
        std::vector<DP_COLUMN>& columns = info.sourceTable->columns;
        for (DP_COLUMN& column : info.destinationTable->columns)   // whose value for a null was of the source's kind
            if (column.initialBinding)
                column.initialBinding = initialBinding(kindTyped(column.kind), column.initialValue);
        for (size_t i = 0; source_ && i < source_->columns.size(); ++i)   // by which blobs are found
            if (i < columns.size())
                columns[i].sqlName = source_->columns[i].sqlName;
            else
                columns.push_back(source_->columns[i]);
        for (DP_COLUMN& column : columns) column.kind = kindTyped(column.kind);
        info.errors = 0;   // every row may fail again
        info.notify.isRepair = true;
    }
    ~FromGrid() {
        info_.sourceTable = std::move(source_);
        info_.errors = errors_;
        info_.notify.isRepair = false;
        if (info_.grid)
            info_.grid->repaired = 0;   // also when memory has run out: refused rows would be written over this one
    }
    FromGrid& operator=(FromGrid&&) = delete;

private:
    DP_INFO& info_;
    std::unique_ptr<DP_TABLE> source_;
    int32_t errors_;
};

// Writes a corrected row. What can't be a value of its column goes back into the grid at once.
bool writeCorrected(RowWriter& writer, const DP_INFO& info, const ShownRow& shown) {
    const std::vector<DP_COLUMN>& columns = info.sourceTable->columns;
    std::vector<size_t> places(info.destinationTable->columns.size());   // of its columns, then of the blobs' keys
    std::iota(places.begin(), places.end(), 0);
    const size_t firstKey = places.size();
    for (const DP_BLOB& blob : info.blobs) places.insert(places.end(), blob.keys.begin(), blob.keys.end());
    if (!info.blobs.empty() && shown.back() != info.blobOrigin)
        return writer.refuse(
                   "The " + info.blobs[0].source.name +
                       " of this row is in another source: a pipeline that has copied from there can repair it",
                   shown),
               false;
    std::vector<std::string> bytes(places.size());
    std::vector<RowBlock::Value> row(columns.size(), RowBlock::Value{indicator_null, 0, nullptr}), origin = row;
    for (size_t i = 0; i < places.size(); ++i) {
        const DP_COLUMN& column = columns[places[i]];
        if (!shown[i] || (shown[i]->empty() && column.kind != dbi_char)) continue;
        const int32_t kind = i < firstKey ? info.destinationTable->columns[i].kind : column.kind;
        std::optional<std::string> value = valueTyped(*shown[i], kind);
        if (!value) return writer.refuse("\"" + *shown[i] + "\" can't be a value of " + column.name, shown), false;
        bytes[i] = std::move(*value);
        const auto length = static_cast<int32_t>(bytes[i].size());
        (i < firstKey ? row : origin)[places[i]] = {length, length, bytes[i].data()};
    }
    return writer.write(row.data(), origin.data(), shown);
}

void repairRows(DP_INFO& info, Transaction& transaction) {
    ErrorGrid grid(info);
    int32_t left = grid.takeCorrections();
    if (!left) return;
    const FromGrid fromGrid(info);
    prepareNames(info);
    DP_NOTIFY& counts = info.notify;
    counts.rowsRead = counts.rowsWritten = counts.rowsInError = 0;
    RowWriter writer(info, 1);
    const BlobConnections beside(info);
    notify(info, notify_start, 1);
    std::vector<ShownRow> written;
    while (left-- > 0 && !info.isCancelled && !info.status) {
        ++counts.rowsRead;
        notify(info, notify_progress, progress_read);
        const std::optional<ShownRow> corrected = grid.nextCorrected();
        if (!corrected) break;
        const bool isWritten = writeCorrected(writer, info, *corrected);
        if (isWritten) {
            ++counts.rowsWritten;
            transaction.hasWritten();
            written.push_back(*corrected);
        } else {
            if (info.source && failed(info.source))
                info.fail(info.source);
            else if (failed(info.destination))
                info.fail(info.destination);
            if (info.status) grid.add(info.message, *corrected);   // one that was refused tells it already
        }
        grid.settle(isWritten);
        counts.rowsInError = writer.failedRows();
        notify(info, notify_progress, progress_written);
        deliverMessages(info);
        checkWhole(info, transaction);
        const bool isDue = info.commit > 0 && counts.rowsWritten && counts.rowsWritten % info.commit == 0;
        if (isDue && !info.status && transaction.commit()) writer.prepareAgain();
        if (grid.wasClosed()) info.fail(pipeline_grid_closed, Origin::none);
    }
    // Nothing else has the corrections: without the grid they are kept in the table, else what is taken back waits there for the next
    // repair.
    const bool isStopped = info.isCancelled || info.status;
    if ((isStopped && grid.isOpen()) || !transaction.commit()) {
        transaction.rollBack();
        for (auto i = static_cast<size_t>(counts.rowsWritten); i < written.size(); ++i)
            grid.add(info.message, written[i]);
    }
    notify(info, notify_end, ended);
}

// The definition's names and types, as the two databases know them.
void adjust(DP_INFO& info) {
    PDP_Adjusttypes(&info, typesOf(info.destination), info.destinationTable.get(), 0);
    PDP_Adjustnames(&info, info.destination, info.destinationTable.get());
    PDP_Adjustnames(&info, info.source, info.sourceTable.get());
    PDP_AdjustBlobtypes(&info, typesOf(info.destination), &info.blobs, 0);
    PDP_AdjustBlobnames(&info, info.destination, &info.blobs, 0);
    PDP_AdjustBlobnames(&info, info.source, &info.blobs, 1);
}

void run(DP_INFO& info) {
    adjust(info);
    const bool exists = DP_TableStatus(&info, info.destination, info.destinationTable.get()) != 0;
    const bool makesTable = info.type == Transfer::create || info.type == Transfer::replace;
    if (exists && info.type == Transfer::create) return void(info.fail(pipeline_table_exists, Origin::none));
    if (!exists && !makesTable) return void(info.fail(pipeline_table_missing, Origin::none));
    if (info.type == Transfer::update && !info.destinationTable->keyCount)
        return void(info.fail(pipeline_no_key, Origin::pipeline));
    if (DP_SetBlobs(&info)) return;
    if (ErrorGrid(info).hasOtherCorrections()) return void(info.fail(pipeline_grid_closed, Origin::none));
    const std::optional<std::string> query = sourceStatement(info);
    if (!query) return;
    const OwnStatements own(info);
    Transaction transaction(info, controlsTransaction(info));
    if (makesTable) {   // an old one goes only for a query that works, and needs no row of it
        if (exists && readsDestination(info, *query))
            return void(
                info.fail(database_code_of_run_time, Origin::source, "The query reads the table that it replaces"));
        const bool isKnown = !prepareSource(info, *query);
        DBI_Cancel(info.source);   // else it may keep the table from being dropped
        if (!isKnown) return;
        if (createTable(info, transaction.controls(), exists)) return;
    }
    if (openSource(info, *query)) {
        DBI_Cancel(info.source);
        if (makesTable) transaction.rollBack();   // the old table comes back
        return;
    }
    copy(info, transaction);
}

// Nothing stays of the definition before.
void readAnew(DP_INFO& info, const char* definition) {
    info.sourceTable.reset();
    info.destinationTable.reset();
    info.sourceConnect.clear();
    info.destinationConnect.clear();
    DP_TextToBlocks(&info, definition, 0);
}

// A database's failure has one of two results, and its own code and message are told.
int32_t tellResult(DP_INFO& info) {
    DP_NOTIFY& told = info.notify;
    told.result = info.status;
    if (!info.status || (info.origin != Origin::source && info.origin != Origin::destination)) return told.result;
    told.result = info.origin == Origin::source ? pipeline_source_failed : pipeline_destination_failed;
    told.databaseCode = info.status;
    told.message = info.message.c_str();
    notify(info, notify_failure);
    told.databaseCode = 0;
    told.message = nullptr;
    return told.result;
}

// A run or a repair, from its start to its result.
template <class Work>
int32_t atWork(DP_INFO& info, Work work) {
    if (info.isRunning()) return pipeline_is_running;
    TurnOfOthers others(info.session);
    info.others = &others;
    info.isCancelled = false;
    info.fail(pipeline_done, Origin::none);
    try {
        work();
    } catch (const std::exception&) {   // no memory
        info.origin = Origin::pipeline;
        info.status = database_code_of_run_time;
    }
    const int32_t result = tellResult(info);
    if (info.source) DBI_CleanUpColumnList(info.source);
    info.others = nullptr;
    return result;
}

}   // namespace

void awaitTurn(DBI_TRANS_BLOCK* block) {
    if (!block->wantsEndOfReading) return;
    block->endsReadingSince = {};
    ask(block, DBI_REQUEST::end_reading);
}

void notify(DP_INFO& info, DP_NOTIFICATION kind, int32_t detail) {
    info.notify.kind = kind;
    info.notify.detail = detail;
    const ob_obinst* const before = info.session->exception;
    if (info.notify.callback) info.notify.callback(&info.notify, info.notifyContext);
    const bool hasThrown = info.session->exception && info.session->exception != before;
    if (hasThrown || info.session->halt) info.fail(database_code_of_run_time, Origin::pipeline);   // an event's script
}

}   // namespace pipeline

using namespace pipeline;

KZ_API DP_INFO* DP_RTCreatePipe(obThis* session, void (*callback)(DP_NOTIFY*, void*)) {
    return withinMemory(static_cast<DP_INFO*>(nullptr), [&] {
        auto* info = new DP_INFO;
        info->session = session;
        info->notify.callback = callback;
        return info;
    });
}

KZ_API int32_t DP_RTRunPipe(DP_INFO* info, const char* definition) {
    return atWork(*info, [&] {
        info->notify.rowsRead = info->notify.rowsWritten = info->notify.rowsInError = 0;
        if (!info->source || !info->destination)
            info->status = pipeline_not_connected;
        else if (info->destination->dialogOption)
            info->status = pipeline_dialog_connection;
        else
            readAnew(*info, definition);
        if (!info->status) run(*info);
    });
}

KZ_API int32_t DP_RTRepairPipe(DP_INFO* info, DBI_TRANS_BLOCK* destination, int32_t autoCommit) {
    return atWork(*info, [&] {
        info->destination = destination;
        info->destinationAutoCommit = autoCommit;
        info->status = !destination || (!info->blobs.empty() && !info->source) ? pipeline_not_connected
                       : destination->dialogOption                             ? pipeline_dialog_connection
                       : !ErrorGrid(*info).isOpen()                            ? pipeline_grid_closed
                                                                               : pipeline_done;
        if (info->status) return;
        const OwnStatements own(*info);
        Transaction transaction(*info, controlsTransaction(*info));
        repairRows(*info, transaction);
    });
}

KZ_API int32_t DP_RTCancelPipe(DP_INFO* info) {
    info->isCancelled = true;
    return 0;
}

KZ_API int32_t DP_RTClosePipe(DP_INFO* info) {
    if (info->isRunning()) return info->notify.result = pipeline_still_running;
    notify(*info, notify_close);
    delete info;
    return 0;
}
