// Dynamic SQL: statements whose text is made at run time.
//
// PREPARE keeps the text in a staging object, with its connection; nothing is sent before it is used. A description object
// takes the values of its question marks and gives those of its columns, each in an array by type.

#include "class_fields.h"
#include "database/connection.h"
#include "database/embedded/description.h"
#include "database/embedded/execution.h"
#include "database/sql_scan.h"
#include "database/statements.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"

using namespace database;
using namespace embedded_sql;

namespace {

// Refusals: the inputs do not match the question marks in number, or a fetch with a description
// finds a cursor without described columns.
constexpr uint32_t text_wrong_count = 25713, text_no_descriptor = 25715;

// rtdb_prepare fills these three together; the text and the transaction are read again at each
// later use of the staging object.
enum StagingField : uint32_t {
    staging_text = system_classes::DynamicStaging::Statement,
    staging_count = system_classes::DynamicStaging::InCount,
    staging_transaction = system_classes::DynamicStaging::Connection
};

// The question marks outside quotes and comments: begin and end of each, as for variables. Double quotes stand around texts only
// where the database says so.
std::vector<uint32_t> questionMarks(const char* text, bool doubleQuotedTexts) {
    // Two numbers for each mark, so callers compare the size with twice the inputs or halve it. In
    // `id=? and s='?'` only the first mark counts, which gives {3, 4}.
    std::vector<uint32_t> places;
    for (SqlWalk sql(text, doubleQuotedTexts); sql; sql.next()) {
        if (*sql != '?') continue;
        const auto place = static_cast<uint32_t>(sql.at() - text);
        places.insert(places.end(), {place, place + 1});
    }
    return places;
}

// ---- the rows of a cursor, in the description object

// References to the items that take a cursor's columns.
class DescriptorOutputs {
public:
    // Made anew for each fetch from the cursor's present columns. The arrays are sized before the
    // references are built, because a reset may replace the array that a reference leads to. There
    // is one cell for each column, so the count that fetchRow compares agrees.
    DescriptorOutputs(obThis* session, ob_obinst* description, const RTDB_CURSOR* cursor)
        : session_(session), cells_(cursor->count), flags_(cursor->count, output_packet_is_ours) {
        resetArrays(session, description, out_types, out_types, cursor->count);
        resetArrays(session, description, first_out_value, first_out_value + value_types - 1, cursor->count);
        ob_set_int_field(session, description, out_count, static_cast<int32_t>(cursor->count));
        for (uint32_t i = 0; i < cursor->count; ++i) {
            const ParameterType type = parameterType(cursor->items[i].type);
            setType(session, description, i, type);
            const uint32_t field = first_out_value + type - 1;
            // The reference takes the type of the item that it leads to, or text when there is no
            // such item.
            const OB_DATA_NODE* item = itemOf(session, description, field, i);
            cells_[i].type = item ? item->type : uint16_t{type_string};
            cells_[i].flags = pointer_flags | cell_by_reference;
            cells_[i].reference = ot_build_field_item_refpak(session, 0, no_group, description,
                                                             static_cast<int32_t>(field), static_cast<int32_t>(i));
        }
    }
    // Releases the references built above, so the object has to outlive the fetch that writes
    // through them.
    ~DescriptorOutputs() { outputs().release(); }
    // Deleting this also rules out copies, so the references are released only once.
    DescriptorOutputs& operator=(DescriptorOutputs&&) = delete;

    // Points into the vectors of this object and must not be used after it.
    Outputs outputs() { return {session_, cells_.data(), flags_.data(), static_cast<uint32_t>(cells_.size())}; }

private:
    obThis* session_;
    std::vector<OB_DATA_NODE> cells_;
    std::vector<uint16_t> flags_;
};

// ---- staging objects

const char* stagedText(obThis* session, ob_obinst* staging) {
    // Null becomes an empty text, so callers can scan it without a check.
    const auto* text = static_cast<const char*>(ob_get_ptr_field(session, staging, staging_text));
    return text ? text : "";
}

// Finds the transaction that PREPARE stored and runs `work` on it. A staging object without one
// was not prepared, which is an error of its own, apart from a null object. Exceptions thrown by
// `work` end in withTransaction as the error for lack of memory.
template <class Work>
int32_t withStaging(obThis* session, ob_obinst* staging, Work work) {
    if (!staging) return rt_error(session, error_null_object);
    ob_obinst* transaction = transactionOf(session, staging);
    return transaction ? withTransaction(session, transaction, work) : rt_error(session, error_not_prepared);
}

// Changes give no rows, so there is nothing to describe.
bool isChange(const char* text) {
    text = skipBlanksAndComments(text);
    return strncasecmp(text, "insert", 6) == 0 || strncasecmp(text, "update", 6) == 0 ||
           strncasecmp(text, "delete", 6) == 0;
}

// Common path of the four functions that open a cursor or execute a procedure. Without a
// description the inputs come from the caller; with one they are replaced by its values.
int32_t open(obThis* session, Inputs inputs, ob_obinst* staging, ob_obinst* description,
             const RTDB_STATEMENT* declaration, RTDB_CURSOR_KIND kind) {
    return withStaging(session, staging, [&](RTDB_TRANS_ENTRY* entry) {
        if (isOpen(session, entry, declaration, kind)) return;
        // The places are offsets into this copy, so the same text has to go to the driver with
        // them.
        const std::string text = stagedText(session, staging);
        const std::vector<uint32_t> places = questionMarks(text.c_str(), entry->block->doubleQuotedTexts);
        // Declared outside the block below because `inputs` points into it until the statement has
        // run.
        std::vector<OB_DATA_NODE> described;
        if (description) {
            described = descriptorInputs(session, description);
            inputs = {described.data(), static_cast<uint32_t>(described.size())};
        }
        // Compared before the cursor is added, so a refusal leaves nothing to close. Two marks
        // give four places, which match two inputs.
        if (places.size() != 2 * inputs.count) return refuse(session, entry->object, text_wrong_count);
        RTDB_CURSOR* cursor = addCursor(session, entry, declaration, kind);
        // withTransaction catches this and raises the error for lack of memory.
        if (!cursor) throw std::bad_alloc();
        const Execution execution{session, entry, connectionOf(entry, cursor), cursor->name, kind == procedure_kind};
        // With a description the rows are described at once, even for a database that would wait
        // for the first fetch, because rtdb_fetchwithdesc refuses a cursor without items. A change
        // is executed right away and its cursor stays open without items, unless it fails.
        if (!isChange(text.c_str()))
            beginCursor(execution, cursor, text, Places(places), inputs, description != nullptr);
        else if (!execution.run(text, Places(places), inputs, When::now))
            closeCursor(session, entry, cursor);
    });
}

// Nobody fetches what it gives.
void runToItsEnd(const Execution& execution, std::string_view text, Places places, Inputs inputs) {
    const auto& [session, entry, block, cursorName, isProcedure] = execution;
    // Stays 0 when the statement fails, which skips the results below.
    int32_t columns = 0;
    if (execution.run(text, places, inputs, When::now)) DBI_GetSelectItems(block, &columns);
    if (columns > 0) {
        // Results are passed over to the end because an error may show only there, after the
        // statement itself has succeeded. Running out of rows is the normal end and is not
        // reported.
        DBI_PassOverResults(block);
        if (block->databaseCode && block->sqlCode != not_found) succeeded(session, block, entry->object, true);
    }
    // Done after success and failure alike, so that nothing stays pending on the transaction's
    // connection.
    DBI_Cancel(block);
}

}   // namespace

// Null until rtdb_prepare has stored a transaction.
ob_obinst* embedded_sql::transactionOf(obThis* session, ob_obinst* staging) {
    return ob_get_inst_field(session, staging, staging_transaction);
}

// Needs a connected transaction although nothing is sent, since the database decides whether
// double quotes enclose texts and thereby which question marks count. Without a connection the
// staging object keeps its earlier content.
int32_t rtdb_prepare(obThis* session, ob_obinst* staging, const char* text, ob_obinst* transaction) {
    if (!staging) return rt_error(session, error_null_object);
    return withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        // A null text is kept as a single blank.
        const char* statement = text ? text : " ";
        const auto count = questionMarks(statement, entry->block->doubleQuotedTexts).size() / 2;
        ob_set_int_field(session, staging, staging_count, static_cast<int32_t>(count));
        // The field gets its own copy, so the caller's text may change or go before the statement
        // is used.
        ob_set_ptr_field(session, staging, staging_text, ob_dup_string(session, statement));
        ob_set_obinst_field(session, staging, staging_transaction, transaction);
        setStatus(session, transaction, sql_code_success);
    });
}

// Question marks are not looked for here: the text goes out without places or inputs.
int32_t rtdb_executeimmed(obThis* session, const char* text, ob_obinst* transaction) {
    return withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        runToItsEnd({session, entry, entry->block}, text ? text : " ", Places(), {});
    });
}

// Executes on the transaction's own connection and without a cursor, so any rows are passed over.
// A wrong number of inputs is refused before anything is sent.
int32_t rtdb_executedyn(obThis* session, uint32_t, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* staging) {
    return withStaging(session, staging, [&](RTDB_TRANS_ENTRY* entry) {
        const std::string text = stagedText(session, staging);
        const std::vector<uint32_t> places = questionMarks(text.c_str(), entry->block->doubleQuotedTexts);
        if (places.size() != 2 * size_t{count}) return refuse(session, entry->object, text_wrong_count);
        runToItsEnd({session, entry, entry->block}, text, Places(places), {inputs, count});
    });
}

// The inputs come as cells and there is no description, so the columns may remain undescribed
// until the first fetch.
int32_t rtdb_opendyn(obThis* session, uint32_t, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* staging,
                     RTDB_STATEMENT* declaration) {
    return open(session, {inputs, count}, staging, nullptr, declaration, cursor_kind);
}
// Differs from rtdb_opendyn in the kind alone, which makes `open` run the text as a procedure.
int32_t rtdb_execdynproc(obThis* session, uint32_t, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* staging,
                         RTDB_STATEMENT* declaration) {
    return open(session, {inputs, count}, staging, nullptr, declaration, procedure_kind);
}
// Null has to be caught here, because `open` takes a null description to mean that the inputs were
// passed as cells.
int32_t rtdb_opendynwithdesc(obThis* session, uint32_t, ob_obinst* staging, ob_obinst* description,
                             RTDB_STATEMENT* declaration) {
    if (!description) return rt_error(session, error_null_object);
    return open(session, {}, staging, description, declaration, cursor_kind);
}
int32_t rtdb_execdynwithdesc(obThis* session, uint32_t, ob_obinst* staging, ob_obinst* description,
                             RTDB_STATEMENT* declaration) {
    if (!description) return rt_error(session, error_null_object);
    return open(session, {}, staging, description, declaration, procedure_kind);
}

// Has to come before the inputs are set: it sizes their arrays, without which fnSetDynamicParm
// gives -1, and it drops values that were stored earlier.
int32_t rtdb_describe(obThis* session, ob_obinst* staging, ob_obinst* description) {
    if (!description) return rt_error(session, error_null_object);
    return withStaging(session, staging, [&](RTDB_TRANS_ENTRY* entry) {
        DBI_TRANS_BLOCK* block = entry->block;
        const std::string text = stagedText(session, staging);
        const auto inputs = static_cast<uint32_t>(questionMarks(text.c_str(), block->doubleQuotedTexts).size() / 2);
        ob_set_int_field(session, description, in_count, static_cast<int32_t>(inputs));
        // One range covers the types and the twelve value arrays, which relies on these fields
        // being numbered without a gap.
        resetArrays(session, description, in_types, first_in_value + value_types - 1, inputs);
        // Cleared so that an earlier failure is not taken for one of this call.
        block->databaseCode = database_code_none;
        DBI_DescribeOutput(block, text.c_str());
        const bool works = succeeded(session, block, entry->object, true);
        // After a failure the description is emptied rather than left with the columns of another
        // statement. The driver's list is read here, before it is cleaned up.
        describeOutputs(session, description, works ? block->columns : nullptr);
        DBI_CleanUpColumnList(block);
        if (works) setStatus(session, entry->object, sql_code_success);
    });
}

// The direction is checked before the cursor is looked up, and the cursor has to have described
// columns before references to the items can be built.
int32_t rtdb_fetchwithdesc(obThis* session, uint32_t place, ob_obinst* staging, ob_obinst* description,
                           RTDB_STATEMENT* declaration) {
    if (!description) return rt_error(session, error_null_object);
    const uint16_t direction = CompiledResult(session, place)->direction;
    return withStaging(session, staging, [&](RTDB_TRANS_ENTRY* entry) {
        if (!knowsDirection(session, entry, direction)) return;
        RTDB_CURSOR* cursor = openCursor(session, entry, declaration, cursor_kind);
        if (!cursor) return;
        if (!cursor->items) return refuse(session, entry->object, text_no_descriptor);
        // Lives until fetchRow is done, then releases its references, also when the fetch fails.
        DescriptorOutputs targets(session, description, cursor);
        fetchRow(session, entry, cursor, direction, targets.outputs());
    });
}
