/*
 * Turns rows into INSERT and UPDATE statements for one table and counts those that the database
 * refuses. Where the driver binds, a group of rows goes first as one statement; what can't go that
 * way is written singly, by update or insert, and then its blobs follow by key. All of it shares
 * the destination's block, whose DB code tells each step whether to go on, and one prepared
 * statement, which is forgotten when another one runs there. DP_SetBlobs has to resolve the blobs'
 * keys and names before rows are written.
 */
#include "database/pipeline/row_writer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>
#include <utility>

#include "database/memory.h"
#include "database/request.h"
#include "database/sql_scan.h"
#include "database/statements.h"
#include "platform/within_memory.h"

using namespace database;

namespace pipeline {

namespace {

std::string joined(const std::vector<std::string>& parts, const char* separator) {
    std::string all;
    // The test is on the text so far, not on the position: "a" and "b" give "a, b", but an empty
    // first part would get no separator after it.
    for (const std::string& part : parts) all.append(all.empty() ? "" : separator).append(part);
    return all;
}

// Whether the literal of such a column stands in quotes.
bool isQuoted(int32_t type) {
    return type == dbi_char || type == dbi_varchar || type == dbi_string || type == dbi_date || type == dbi_time ||
           type == dbi_datetime;
}

// A column of dates takes no time of day, one of times no date.
DBI_TYPE_CODE partFor(const DP_COLUMN& column, int32_t kind) {
    // Only a datetime is narrowed; a date that goes into a datetime column keeps its own kind.
    const bool isPart = kind == dbi_datetime && (column.type == dbi_date || column.type == dbi_time);
    return static_cast<DBI_TYPE_CODE>(isPart ? column.type : kind);
}

}   // namespace

RowWriter::RowWriter(DP_INFO& info, size_t largest)
    : info_(info),
      block_(info.destination),
      table_(*info.destinationTable),
      rewritesDecimals_(query(block_, DBI_REQUEST::rewrites_decimals) != 0),
      rewritesNumbers_(query(block_, DBI_REQUEST::rewrites_numbers) != 0),
      bindingStyle_(static_cast<int32_t>(query(block_, DBI_REQUEST::row_binding_style))),
      parameters_(newList(block_->storage)) {
    // Either answer turns the markers on. Zero from both leaves literals, and only style 1 gets
    // numbered markers.
    if (!bindingStyle_) bindingStyle_ = static_cast<int32_t>(query(block_, DBI_REQUEST::binds_rows_itself));
    for (size_t i = 0; i < table_.columns.size(); ++i) {
        const DP_COLUMN& column = table_.columns[i];
        if (column.isKey) keys_.push_back(i);
        if (!isWritten(column)) continue;
        inserted_.push_back(i);
        // Columns beyond the source's have nothing but their initial value, so an update leaves
        // them alone in rows that exist, while an insert fills them.
        if (!column.isKey && i < info.sourceTable->columns.size()) updated_.push_back(i);
    }
    constexpr size_t most_markers = 900;   // what every database takes
    // valueOf gives out pointers into this vector, so it gets its full size here and isn't resized
    // later.
    today_.resize(table_.columns.size());
    // An update must learn for each row whether there was one, and blobs are written by the key of
    // each row, so neither goes in groups. The markers are shared out among the columns: 20
    // columns give 900 / 20 = 45 rows, if the blocks are that large; 500 columns give 1, which
    // counts as none.
    if (bindingStyle_ && info.type != Transfer::update && info.blobs.empty() && !inserted_.empty())
        rowsAtOnce_ = std::min(largest, most_markers / inserted_.size());
    if (rowsAtOnce_ < 2) rowsAtOnce_ = 0;
}

RowWriter::~RowWriter() {
    shlist_delete(parameters_);
}

// Takes the source's value if it isn't null, else the column's initial value, else null. An
// initial value that is present but empty stands for the current time, cut to the kind's part. The
// pointer leads into the row, the column's definition or today_, and is good only as long as that
// stays unchanged.
RowWriter::Bound RowWriter::valueOf(size_t place, const Value* row) {
    const DP_COLUMN& column = table_.columns[place];
    const bool hasSource = place < info_.sourceTable->columns.size();
    const int32_t kind = hasSource ? info_.sourceTable->columns[place].kind : column.kind;
    if (hasSource && row[place].indicator != indicator_null) return {row[place].data, row[place].indicator, kind};
    if (!column.initialBinding) return {nullptr, 0, kind};
    const std::string& initial = *column.initialBinding;
    if (!initial.empty()) return {initial.data(), static_cast<int32_t>(initial.size()), kind};
    SH_TIME& now = today_[place];
    shdtNow(&now);
    keepPart(now, kind);
    return {&now, 0, kind};
}

// ---- with markers

std::string RowWriter::preparedText(Statement statement, const std::vector<size_t>& columns, size_t rows) {
    std::vector<std::string> names, changes, conditions, values;
    // In an update the columns of updated_ come first and the keys after them, so the index tells
    // them apart: with 3 to change and 1 key, 0 to 2 are changes and 3 is the condition. An insert
    // doesn't use these two lists.
    for (size_t i = 0; i < columns.size(); ++i) {
        const std::string name = table_.columns[columns[i]].sqlName;
        names.push_back(name);
        (i < updated_.size() ? changes : conditions).push_back(name + " = " + records_[i].name);
    }
    if (statement == Statement::update)
        return "UPDATE " + table_.sqlName + " SET " + joined(changes, ", ") + " WHERE " + joined(conditions, " AND ");
    // The records lie row after row: with 3 columns, the second row has records 3 to 5.
    for (size_t row = 0; row < rows; ++row) {
        std::vector<std::string> markers;
        for (size_t i = 0; i < columns.size(); ++i) markers.push_back(records_[row * columns.size() + i].name);
        values.push_back("( " + joined(markers, ", ") + " )");
    }
    return "INSERT INTO " + table_.sqlName + " ( " + joined(names, ", ") + " ) VALUES " + joined(values, ", ");
}

// Writes one row or a group with a statement that stays prepared between calls. Only the kind of
// statement is compared before it is used again, so a kind must always come with the same columns
// and the same number of rows.
bool RowWriter::execute(Statement statement, const std::vector<size_t>& columns, const Value* row, size_t rows) {
    awaitTurn(block_);
    if (prepared_ != statement) {
        while (shlist_get_first(parameters_)) shlist_remove(parameters_);
        // The list is given the addresses of these records, so it is emptied before they are laid
        // out anew, and their number stays fixed until the next preparation.
        records_.assign(columns.size() * rows, {});
        for (size_t i = 0; i < records_.size(); ++i) {
            // A column's marker has its place in the table; those of the condition follow all columns.
            const bool isCondition = statement == Statement::update && i >= updated_.size();
            // The numbers go by the table's columns, not by the bound ones. In a table of 5 with
            // places 1 and 3 written, the second row's first marker has i = 2 and gets 1 * 5 + 1 =
            // 6, thus ":7". The first key of an update gets 5, thus ":6".
            const size_t number = isCondition
                                      ? table_.columns.size() + i - updated_.size()
                                      : i / columns.size() * table_.columns.size() + columns[i % columns.size()];
            std::snprintf(records_[i].name, sizeof records_[i].name, bindingStyle_ == 1 ? ":%zu" : "?", number + 1);
            shlist_insert(parameters_, &records_[i]);
        }
        preparedText_ = preparedText(statement, columns, rows);
        block_->statement = preparedText_.c_str();
        ask(block_, DBI_REQUEST::prepare_rows);
        if (failed(block_)) return false;
        prepared_ = statement;
    }
    for (size_t i = 0; i < records_.size(); ++i) {
        const size_t place = columns[i % columns.size()];
        const DP_COLUMN& column = table_.columns[place];
        // A step to the next row is the source's full number of columns, since RowBlock also keeps
        // those that aren't written.
        const Bound value = valueOf(place, row + i / columns.size() * info_.sourceTable->columns.size());
        DBI_PARAMETER_VALUE& record = records_[i];
        const bool isText = value.kind == dbi_char || value.kind == dbi_timestamp;
        record.type = isText ? dbi_varchar : partFor(column, value.kind);
        record.databaseType = column.databaseType;
        record.data = const_cast<void*>(value.data);
        // The indicator serves three ends: it marks a null, gives the length of a text, and is 0
        // for other values.
        record.indicator = !value.data ? indicator_null : isText ? value.length : 0;
        record.length = isText ? value.length : 0;
        record.precision = column.length;
        record.scale = column.scale;
    }
    block_->argument2 = parameters_;
    // The records stay where they are, but their data pointers change with the row, so they are
    // bound again each time.
    ask(block_, DBI_REQUEST::bind_rows);
    if (!failed(block_)) ask(block_, DBI_REQUEST::write_row);
    block_->argument2 = nullptr;
    // The next row then starts with a fresh preparation.
    if (failed(block_)) prepared_ = Statement::none;
    return !failed(block_);
}

// ---- with literals

std::string RowWriter::literal(const Bound& value, const DP_COLUMN& column) {
    if (!value.data) return "NULL";
    if (isNumber(value.kind)) {
        const std::string digits = numberOf(value.data, value.kind);
        // A number for a text or date column goes in quotes as it is; the driver's rewriting is
        // for bare numbers.
        if (isQuoted(column.type)) return "'" + digits + "'";
        char text[128];   // room for what the driver makes of it
        std::snprintf(text, sizeof text, "%s", digits.c_str());
        if (rewritesNumbers_) DBI_NumericString(block_, text, sizeof text, nullptr, 1, 0);
        if (rewritesDecimals_ && (column.type == dbi_decimal || column.type == dbi_money))
            DBI_DecimalString(block_, text);
        return text;
    }
    switch (value.kind) {
    case dbi_date:
    case dbi_time:
    case dbi_datetime: {
        SH_TIME moment;
        // Copying works whatever the alignment of the buffer.
        std::memcpy(&moment, value.data, sizeof moment);
        return literalOf(block_, moment, partFor(column, value.kind));
    }
    default:
        // The text is taken by its length, not up to a zero byte. Its quotes are doubled, so that
        // it's becomes 'it''s'.
        return "'" +
               doubled(std::string(static_cast<const char*>(value.data), static_cast<size_t>(value.length)), '\'') +
               "'";
    }
}

// Runs a complete statement. The text belongs to the caller and may be gone afterwards, so the
// block doesn't keep a pointer to it.
bool RowWriter::run(const std::string& text) {
    awaitTurn(block_);
    DBI_Prepare(block_, text.c_str(), 1);
    if (!failed(block_)) DBI_Execute(block_, 0, text.c_str());
    block_->statement = nullptr;
    prepared_ = Statement::none;
    return !failed(block_);
}

std::string RowWriter::insertText(const Value* row) {
    std::vector<std::string> names, values;
    for (const size_t place : inserted_) {
        const DP_COLUMN& column = table_.columns[place];
        const Bound value = valueOf(place, row);
        // Name and value are left out together, which keeps the two lists in step. A column that
        // doesn't allow null gets a written NULL.
        if (!value.data && column.nullRule == null_allowed) continue;   // the database has a default for it
        names.push_back(column.sqlName);
        values.push_back(literal(value, column));
    }
    return "INSERT INTO " + table_.sqlName + " ( " + joined(names, ", ") + " ) VALUES ( " + joined(values, ", ") + " )";
}

std::string RowWriter::keyCondition(const Value* row) {
    std::vector<std::string> conditions;
    for (const size_t place : keys_) {
        const DP_COLUMN& column = table_.columns[place];
        const Bound value = valueOf(place, row);
        // In SQL "= NULL" is true for no row, so a null key needs its own form.
        conditions.push_back(column.sqlName + (value.data ? " = " + literal(value, column) : " IS NULL"));
    }
    return joined(conditions, " AND ");
}

// ---- rows

bool RowWriter::insert(const Value* row) {
    // The single insert is another kind than insertMany because a prepared text has a fixed number
    // of rows; changing between them prepares again.
    return bindingStyle_ ? execute(Statement::insert, inserted_, row) : run(insertText(row));
}

// Counts the rows with this key by fetching them, and returns -1 when the database fails. The
// nonzero code that ends the rows is cleared, so that callers don't take it for a result of
// theirs.
int32_t RowWriter::find(const Value* row) {
    const std::string text = "SELECT '1' FROM " + table_.sqlName + " WHERE " + keyCondition(row);
    // The rows are only counted; what the block has bound stays.
    DBI_SELECT_ITEM* const items = std::exchange(block_->items, nullptr);
    const uint32_t itemCount = std::exchange(block_->itemCount, 0);
    const char* const cursorName = std::exchange(block_->cursorName, nullptr);
    block_->statement = text.c_str();
    ask(block_, DBI_REQUEST::execute_prepared);
    int32_t rows = 0;
    while (!block_->databaseCode) {
        DBI_RuntimeFetchNext(block_);
        // Two rows give the codes 0, 0 and then another one, which adds up to 2.
        rows += !block_->databaseCode;
    }
    block_->statement = nullptr;
    // Put back before the failure is looked at, so that the block gets its items and cursor name
    // again on either way out.
    block_->items = items;
    block_->itemCount = itemCount;
    block_->cursorName = cursorName;
    prepared_ = Statement::none;
    if (failed(block_)) return -1;
    block_->databaseCode = database_code_none;
    return rows;
}

int32_t RowWriter::update(const Value* row) {
    bool hasNullKey = false;
    // What valueOf gives is decisive: a key that is null in the source but has an initial value
    // isn't null here.
    for (const size_t place : keys_) hasNullKey |= !valueOf(place, row).data;
    bool done;
    // There is nothing to set, so the key is only looked for; 0 makes writeRow insert the row.
    if (updated_.empty()) return find(row);
    if (bindingStyle_ && !hasNullKey) {   // no marker is equal to a null
        std::vector<size_t> columns = updated_;
        // preparedText and the marker numbers in execute rely on the keys coming last.
        columns.insert(columns.end(), keys_.begin(), keys_.end());
        done = execute(Statement::update, columns, row);
    } else {
        std::vector<std::string> changes;
        for (const size_t place : updated_)
            changes.push_back(table_.columns[place].sqlName + " = " +
                              literal(valueOf(place, row), table_.columns[place]));
        done = run("UPDATE " + table_.sqlName + " SET " + joined(changes, ", ") + " WHERE " + keyCondition(row));
    }
    // That no row matched can come as this code; it means 0 rows and not a failure.
    if (block_->databaseCode == sql_code_no_more_rows) return block_->databaseCode = database_code_none, 0;
    if (!done) return -1;
    int32_t rows = 0;
    DBI_Rows(block_, &rows);
    block_->databaseCode = database_code_none;
    // The update has worked, so a negative count is taken as 1: with 0, writeRow would insert the
    // row as well.
    return rows < 0 ? 1 : rows;
}

// An update that finds no row turns into an insert. The blobs come last because they are written
// by key into a row that must already be there.
bool RowWriter::writeRow(const Value* row, const Value* origin) {
    bool isNew = info_.type != Transfer::update;
    if (!isNew) {
        const int32_t updated = update(row);
        if (updated < 0) return false;
        isNew = !updated;
    }
    if (isNew && !insert(row)) return false;
    if (info_.blobs.empty() || copyBlobs(row, origin)) return true;
    // A row that was there before the update mustn't be deleted.
    if (isNew) takeBack(row);
    return false;
}

// One that is refused for its blob would be there without it. Another row may have the same key where it isn't unique.
void RowWriter::takeBack(const Value* row) {
    // The statements below overwrite the code and message with which the row will be refused.
    const int32_t code = block_->databaseCode;
    const std::string message = block_->message;   // what has become of the blob
    // With two rows of this key it can't be told which one is new, so neither is deleted.
    if (find(row) == 1) run("DELETE FROM " + table_.sqlName + " WHERE " + keyCondition(row));
    block_->databaseCode = code;
    std::snprintf(block_->message, sizeof block_->message, "%s", message.c_str());
}

bool RowWriter::hasSourceFailed() const {   // a blob couldn't be read
    // A repair without blobs may have no source.
    return info_.source && failed(info_.source);
}

bool RowWriter::takesNoMore() const {   // the destination; asked after a failure
    return query(block_, DBI_REQUEST::takes_no_more) != 0;
}

void RowWriter::refuse(const std::string& message, const ShownRow& values) {
    // isLimitReached goes by this count, which also includes corrected rows that are refused
    // before they reach the database.
    ++failedRows_;
    ErrorGrid(info_).add(message, values);
}

// As the grid has it.
ShownRow RowWriter::shown(const Value* row) {
    // writeCorrected relies on this order: the destination's columns, the keys of each blob, and
    // the blobs' origin at the end. 4 columns and one blob with 2 keys make 4 + 2 + 1 = 7 values.
    ShownRow values;
    if (!info_.gridPlace) return values;
    for (size_t i = 0; i < table_.columns.size(); ++i) {
        const Bound value = valueOf(i, row);
        const DP_COLUMN& column = table_.columns[i];   // whose values a repair reads
        values.push_back(shownValue(value.data, value.length, partFor(column, value.kind), column.kind));
    }
    for (const DP_BLOB& blob : info_.blobs) {
        const std::optional<void*> data =
            readBlob(blob, row);   // one that isn't there has no key: a repair won't miss it
        // Only whether the blob is there matters here, so its data is given back at once.
        if (data) kzstg_fee(info_.source->storage, *data);
        for (const size_t place : blob.keys) {
            const Value& key = row[place];
            const bool isNull = !data || key.indicator == indicator_null;
            const int32_t kind = info_.sourceTable->columns[place].kind;
            values.push_back(shownValue(isNull ? nullptr : key.data, key.indicator, kind, kind));
        }
    }
    if (!info_.blobs.empty()) values.emplace_back(info_.blobOrigin);
    return values;
}

// The destination's DB code stays when this was one too many, or when no row can get there any more.
bool RowWriter::writeOrRefuse(const Value* row, const Value* origin, const ShownRow* corrected) {
    // After false, a cleared code means that the row was refused and the next one may follow; a
    // code that is still set, or a failed source, ends the writing.
    block_->databaseCode = database_code_none;
    if (writeRow(row, origin)) return true;
    if (hasSourceFailed() || takesNoMore()) return false;
    // Kept before shown reads the blobs again: if source and destination are one block, that would
    // change them.
    const int32_t code = block_->databaseCode;
    const std::string message = block_->message;
    const ShownRow values = corrected ? *corrected : shown(row);
    // Reading the blobs for the grid can fail too; then the run ends by that, and the row isn't
    // counted as refused.
    if (hasSourceFailed()) return false;
    refuse(message, values);
    // With a limit of 3, the first two refusals clear the code and the third leaves it set.
    block_->databaseCode = isLimitReached() ? code : int32_t{database_code_none};
    return false;
}

size_t RowWriter::writeSingly(const RowBlock& rows, size_t begin, size_t end) {
    size_t written = 0;
    for (size_t row = begin; row < end; ++row) {
        // Outside a repair, the row itself has the keys of its blobs.
        written += writeOrRefuse(rows.row(row), rows.row(row));
        if (hasSourceFailed() || failed(block_)) break;
    }
    return written;
}

void RowWriter::endRows() {
    if (bindingStyle_ && !failed(block_)) ask(block_, DBI_REQUEST::end_rows);   // a failure is still to be told
}

bool RowWriter::write(const Value* row, const Value* origin, const ShownRow& corrected) {
    // If the row is refused again, the grid gets the corrected values as they were given.
    const bool isWritten = writeOrRefuse(row, origin, &corrected);
    endRows();
    return isWritten;
}

size_t RowWriter::write(const RowBlock& rows, size_t count) {
    size_t written = 0;
    block_->databaseCode = database_code_none;
    for (size_t row = 0; row < count && !failed(block_) && !hasSourceFailed();) {
        // Without groups the step is 1, else the loop would stand still. 100 rows in groups of 45
        // go as 0 to 44, 45 to 89, and the last 10 singly, since the prepared statement has
        // markers for exactly 45 rows.
        const size_t next = std::min(row + std::max(rowsAtOnce_, size_t{1}), count);
        if (rowsAtOnce_ && next - row == rowsAtOnce_ &&
            execute(Statement::insertMany, inserted_, rows.row(row), rowsAtOnce_)) {
            written += rowsAtOnce_;
        } else if (failed(block_) && takesNoMore()) {
            break;   // with the first reason
        } else {
            // When a group fails but none of its rows is refused singly, the cause was the group
            // and not a row, so groups are given up for the rest of this writer.
            const int32_t failedBefore = failedRows_;
            const size_t done = writeSingly(rows, row, next);
            written += done;
            if (next - row == rowsAtOnce_ && failedRows_ == failedBefore) rowsAtOnce_ = 0;   // it can't do that
        }
        row = next;
    }
    endRows();
    return written;
}

bool RowWriter::emptyTable() {
    // Reset so that the test below sees only what the DELETE has left.
    block_->sqlCode = sql_code_success;
    run("DELETE FROM " + table_.sqlName);
    // A DB code of 100 passes even if sqlCode tells of an error; a negative one doesn't.
    const bool done = block_->databaseCode >= 0 && (block_->sqlCode != sql_code_error || block_->databaseCode == 100);
    if (done) block_->databaseCode = database_code_none;
    return done;
}

// ---- blobs: read and written beside the row, by its key

std::optional<void*> RowWriter::readBlob(const DP_BLOB& blob, const Value* origin) {
    // Gives nothing both when the row is missing and when the source fails; hasSourceFailed tells
    // the two apart. A row that is there may still give a null pointer. The caller frees the data
    // in the source's storage.
    std::vector<std::string> conditions;
    for (const size_t place : blob.keys) {
        const DP_COLUMN& column = info_.sourceTable->columns[place];
        const bool isNull = origin[place].indicator == indicator_null;
        const Bound value = {origin[place].data, origin[place].indicator, column.kind};
        conditions.push_back(column.sqlName + (isNull ? " IS NULL" : " = " + literal(value, column)));
    }
    const std::string from = blob.keyText + joined(conditions, " AND ");
    DBI_TRANS_BLOCK* source = info_.source;
    // The fetching of rows uses the same block, so its state and code are put back after the blob.
    // After a failure the new code stays, for hasSourceFailed to see.
    const int32_t state = source->pipelineState, code = source->databaseCode;
    void* data = nullptr;
    DBI_ReadBlob(source, source->storage, nullptr, blob.source.sqlName.c_str(), blob.sourceTable.c_str(), from.c_str(),
                 &data);
    if (failed(source)) return std::nullopt;
    const bool isThere = source->databaseCode != database_code_no_more_rows;
    source->databaseCode = code;
    source->pipelineState = state;
    return isThere ? std::optional(data) : std::nullopt;
}

// The blob is read by the keys in origin and written by those in row; the two are different rows
// only in a repair.
bool RowWriter::copyBlobs(const Value* row, const Value* origin) {
    for (const DP_BLOB& blob : info_.blobs) {
        const std::optional<void*> read = readBlob(blob, origin);
        if (hasSourceFailed()) return false;
        const auto hasKey = [&](size_t place) { return origin[place].indicator != indicator_null; };
        // In a run, a missing source row counts as a null blob. In a repair that would lose the
        // blob unnoticed, so it is an error, unless all the keys are null.
        if (!read && info_.notify.isRepair && std::ranges::any_of(blob.keys, hasKey)) {
            database::refuse(block_, ("The source no longer has the row with its " + blob.source.name).c_str());
            return false;
        }
        void* const data = read.value_or(nullptr);
        const std::string to = " FROM " + table_.sqlName + " WHERE " + keyCondition(row);
        if (data) {
            DBI_WriteBlob(block_, block_->storage, nullptr, blob.destination.sqlName.c_str(), table_.sqlName.c_str(),
                          to.c_str(), data);
            // Freed whether or not the write has worked; the failure is looked at below.
            kzstg_fee(info_.source->storage, data);
        } else if (info_.type == Transfer::update) {
            // The row may still have a blob from before the update.
            run("UPDATE " + table_.sqlName + " SET " + blob.destination.sqlName + " = NULL WHERE " + keyCondition(row));
        }
        prepared_ = Statement::none;
        if (failed(block_)) return false;
    }
    return true;
}

// Gives the same number for the same login within a process. The random part is made once, at the
// first call, so numbers of different processes can't be compared.
uint64_t databaseNumber(const DBI_TRANS_BLOCK* block) {
    static const std::string secret = [] {
        std::random_device random;
        return std::to_string(random()) + std::to_string(random());
    }();
    std::string login = secret;
    for (const char* said : std::initializer_list<const char*>{block->dbms, block->server, block->logId,
                                                               block->database, block->user, block->dbParm})
        login.append(said ? said : "").push_back(0);
    return std::hash<std::string>()(login);
}

}   // namespace pipeline

using namespace pipeline;

// Finds the places of each blob's keys among the source's columns and prepares the names and the
// text that readBlob completes with a row's keys. It stops at the first key that isn't a column.
KZ_API int32_t DP_SetBlobs(DP_INFO* pipeline) {
    return withinMemory(int32_t{pipeline_bad_blob_key}, [&] {
        DP_INFO& info = *pipeline;
        info.blobOrigin = std::to_string(databaseNumber(info.source));
        for (DP_BLOB& blob : info.blobs) {
            // A second call would otherwise add the same keys again.
            blob.keys.clear();
            // "id/line" gives "id" at 0 and "line" at 3, and ends with at = 8. Because of the <=,
            // an empty piece after a last slash is looked up too, not passed over.
            for (size_t at = 0; at <= blob.keyList.size();) {
                const size_t end = std::min(blob.keyList.find('/', at), blob.keyList.size());
                const std::string name = blob.keyList.substr(at, end - at);
                const std::vector<DP_COLUMN>& columns = info.sourceTable->columns;
                size_t place = 0;
                while (place < columns.size() && !isSameName(columns[place].name.c_str(), name.c_str())) ++place;
                if (place == columns.size()) return info.fail(pipeline_bad_blob_key, Origin::pipeline);
                blob.keys.push_back(place);
                at = end + 1;
            }
            blob.sourceTable = tableText(info.source, blob.name, blob.owner, "", true);
            blob.keyText = " FROM " + blob.sourceTable + " WHERE ";
            const char* table = blob.sourceTable.c_str();
            blob.source.sqlName = delimited(info.source, blob.source.name, table);
            // Other tables or columns in the same database thus make another origin, and
            // writeCorrected refuses rows that came from there.
            info.blobOrigin += blob.keyText + blob.source.sqlName;
            for (const size_t key : blob.keys) {
                DP_COLUMN& column = info.sourceTable->columns[key];
                // readBlob takes the key's name for its condition from the source's column, so it
                // is set there.
                column.sqlName = delimited(info.source, column.name, table);
            }
        }
        return int32_t{pipeline_done};
    });
}
