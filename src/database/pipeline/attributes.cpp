// How a table's columns are shown goes along with its rows, when the definition says so.
//
// A database may keep headings, display formats, validation rules and edit styles for its columns. Those of the query's columns are
// put into the record of the new table, of which the destination's driver makes SQL that stores them. Formats, rules and styles have
// names there: where the destination doesn't know such a name, its definition is copied too. A query without a table behind it, such
// as a procedure's call, has no attributes, and the table is made without them.

#include <cstring>
#include <set>

#include "database/catalogue.h"
#include "database/definitions.h"
#include "database/memory.h"
#include "database/pipeline/pipeline.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"

using namespace database;

namespace pipeline {

namespace {

bool isFilled(const char* text) {
    return text && *text;
}
void copyText(DBI_TRANS_BLOCK* block, char*& to, const char* from) {
    if (!isFilled(from)) return;
    kzstg_fee(block->storage, to);
    to = kzstg_strdup(block->storage, from, nullptr);
}

// The query's columns with all that the source's catalogue knows of them; false when it can't be described.
bool describeQuery(DP_INFO& info) {
    DBI_TRANS_BLOCK* block = info.source;
    const DP_TABLE& table = *info.sourceTable;
    const char* text = skipBlanks(table.statement.c_str());
    if (strncasecmp(text, "KZSELECT", 8) != 0 && strncasecmp(text, "SELECT", 6) != 0) return false;
    const DP_ARGVALUES values = defaultValues(table.arguments);
    const std::optional<std::string> statement = queryText(info, text, table.arguments, &values);
    info.fail(pipeline_done, Origin::none);
    if (!statement) return false;
    DBI_Prepare(block, statement->c_str(), 0);
    if (failed(block)) return false;
    DBI_CleanUpColumnList(block);
    SH_LIST* columns = nullptr;
    block->describesProcedure = true;   // formats keep their names
    DBI_Describe(block, 0, &columns);
    if (!failed(block)) DBI_DescribeExtra(block, statement->c_str(), &columns);
    block->describesProcedure = false;
    return !failed(block) && block->columns;
}

// Adds definitions that the destination lacks to its tables of them.
class Definitions {
public:
    explicit Definitions(DP_INFO& info) : source_(info.source), block_(info.destination) {
        const auto* owner = reinterpret_cast<const char*>(query(block_, DBI_REQUEST::catalogue_owner));
        if (isFilled(owner)) owner_ = delimited(block_, owner) + ".";
    }

    void addFormat(const char* name) {
        const DBI_DEFINITION* format = missing(name, source_->formats, block_->formats, DBI_FormatHash, formats_);
        if (format) add("kzcatfmt", *format, "");
    }
    void addRule(const char* name) {
        const DBI_DEFINITION* rule = missing(name, source_->rules, block_->rules, DBI_ValidHash, rules_);
        if (rule) add("kzcatvld", *rule, ", '" + doubled(rule->options ? rule->options : "", '\'') + "' ");
    }
    void addStyle(const char* name) {
        DBI_DEFINITION* row = missing(name, source_->styles, block_->styles, DBI_EditStyleHash, styles_);
        SH_LIST* rows = row ? shlist_new(block_->storage, nullptr) : nullptr;
        if (!rows) return;
        std::vector<DBI_DEFINITION> copies;   // their texts stay the source's
        for (; row; row = static_cast<DBI_DEFINITION*>(shhash_searchNext(source_->styles, name)))
            copies.push_back(*row);
        for (DBI_DEFINITION& copy : copies) {
            constexpr int32_t is_new = 1;
            copy.action = is_new;
            shlist_insert(rows, &copy);
        }
        block_->argument2 = rows;
        ask(block_, DBI_REQUEST::update_attributes_text);
        block_->argument2 = nullptr;
        shlist_delete(rows);
    }
    // What was added is read anew when it is needed.
    void forgetOld() {
        if (!formats_.empty()) DBI_FreeValidHash(block_, &block_->formats);
        if (!rules_.empty()) DBI_FreeValidHash(block_, &block_->rules);
        if (!styles_.empty()) DBI_FreeValidHash(block_, &block_->styles);
    }

private:
    // The source's definition, when the destination hasn't got it and it wasn't added before.
    DBI_DEFINITION* missing(const char* name, SH_HASH* from, SH_HASH*& to, int32_t (*load)(DBI_TRANS_BLOCK*),
                            std::set<std::string>& added) {
        if (!isFilled(name) || !from || added.contains(name)) return nullptr;
        if (!to) load(block_);
        if (to && shhash_search(to, name)) return nullptr;
        auto* found = static_cast<DBI_DEFINITION*>(shhash_search(from, name));
        if (found) added.insert(name);
        return found;
    }
    void add(const char* table, const DBI_DEFINITION& definition, const std::string& more) {
        std::string text = "insert into " + owner_ + table + " values('" + doubled(definition.name, '\'') + "', '" +
                           doubled(definition.value ? definition.value : "", '\'') + "', " +
                           std::to_string(static_cast<uint32_t>(definition.kind)) + ", 0" + more + ")";
        char* line = text.data();
        DBI_AddSyntaxLine(block_, &line);
    }

    DBI_TRANS_BLOCK *source_, *block_;
    std::string owner_;
    std::set<std::string> formats_, rules_, styles_;
};

}   // namespace

bool copyAttributes(DP_INFO& info, DBI_TABLE& table) {
    DBI_TRANS_BLOCK* block = info.source;
    bool isCopied = describeQuery(info) && shlist_get_count(block->columns) == shlist_get_count(table.columns);
    const auto* first = isCopied ? static_cast<DBI_COLUMN*>(shlist_get_first(block->columns)) : nullptr;
    isCopied = first && first->table;
    if (isCopied) {
        copyText(info.destination, table.remark, first->table->remark);
        for (size_t i = 0; i < std::size(table.attributeTexts); ++i)
            copyText(info.destination, table.attributeTexts[i], first->table->attributeTexts[i]);
        auto* target = static_cast<DBI_COLUMN*>(shlist_get_first(table.columns));
        int32_t place = 0;
        for (const auto* column : itemsOf<DBI_COLUMN>(block->columns)) {
            for (char* DBI_COLUMN::*text : {&DBI_COLUMN::formatName, &DBI_COLUMN::ruleName, &DBI_COLUMN::styleName})
                copyText(info.destination, target->*text, column->*text);
            for (size_t i = 0; i < std::size(target->attributeTexts); ++i)
                copyText(info.destination, target->attributeTexts[i], column->attributeTexts[i]);
            std::copy(std::begin(column->attributeValues), std::end(column->attributeValues), target->attributeValues);
            target->ordinal = ++place;
            target = static_cast<DBI_COLUMN*>(shlist_get_next(table.columns));
        }
    }
    DBI_CleanUpColumnList(block);
    succeed(block);
    return isCopied;
}

void addDefinitions(DP_INFO& info, const DBI_TABLE& table) {
    Definitions definitions(info);
    for (const auto* column : itemsOf<DBI_COLUMN>(table.columns)) {
        definitions.addFormat(column->formatName);
        definitions.addRule(column->ruleName);
        definitions.addStyle(column->styleName);
    }
    definitions.forgetOld();
}

}   // namespace pipeline
