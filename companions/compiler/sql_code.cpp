// Embedded SQL: code for the statements of a database.
//
// A statement is left in the constant pool of its group as a record for the database layer: the text, where in it the
// variables stand, and what the results are stored into. The variables themselves are pushed. Most statements take a
// transaction object; a cursor or procedure that was declared for a staging object takes that in its place.

#include <algorithm>
#include <cctype>
#include <cstring>

#include "database/sql_scan.h"
#include "engine/embedded_sql_records.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/group_records.h"
#include "routine_code.h"

namespace compiler {

namespace {

// The words of a statement, outside of quotes and comments.
class Words {
public:
    explicit Words(const std::string& text) : text_(text) {}

    struct Word {
        std::string lower;
        size_t begin = 0, end = 0;
    };
    Word next() {
        database::SqlWalk sql(text_.c_str() + at_);
        while (sql && !isPart(*sql)) sql.next();
        at_ = static_cast<size_t>(sql.at() - text_.c_str());
        Word word;
        word.begin = at_;
        while (at_ < text_.size() && isPart(text_[at_])) ++at_;
        word.end = at_;
        word.lower = lowerCase(text_.substr(word.begin, word.end - word.begin));
        return word;
    }
    Word find(std::string_view wanted) {
        Word word = next();
        while (!word.lower.empty() && word.lower != wanted) word = next();
        return word;
    }
    void from(size_t at) { at_ = at; }

private:
    static bool isPart(char c) {
        return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '#' || c == '$' || c == '%' ||
               c == ':' || static_cast<unsigned char>(c) >= 128;
    }
    const std::string& text_;
    size_t at_ = 0;
};

}   // namespace

// One statement while its code is written.
class SqlWriter {
public:
    SqlWriter(RoutineCode& routine, Position at, const SqlStatement& statement)
        : routine_(routine),
          names_(routine.names_),
          checker_(routine.checker_),
          code_(routine.code_),
          values_(routine.values_),
          at_(at),
          statement_(statement),
          words_(statement.text),
          text_(statement.text) {}

    void write() {
        const std::string verb = words_.next().lower;
        if (verb == "select") return select(SM_DBSELECT);
        if (verb == "selectblob") return select(SM_DBSELECTBLOB);
        const Words::Word second = words_.next();
        if (verb == "connect") return ofTransaction(SM_DBSTART);
        if (verb == "disconnect") return ofTransaction(SM_DBSTOP);
        if (verb == "commit") return ofTransaction(SM_DBCOMMIT);
        if (verb == "rollback") return ofTransaction(SM_DBROLLBACK);
        if (verb == "insert") return change(SM_DBINSERT, 0);
        if (verb == "update") return change(SM_DBUPDATE, SM_DBUPDATEWITHCURS);
        if (verb == "delete") return change(SM_DBDELETE, SM_DBDELETEWITHCURS);
        if (verb == "updateblob") return updateBlob();
        if (verb == "declare") return declare(second.lower);
        if (verb == "fetch") return fetch(second);
        if (verb == "close") return close(second.lower);
        if (verb == "prepare") return prepare(second.lower);
        if (verb == "describe") return describe(second.lower);
        if (verb == "execute" && second.lower == "immediate") return executeImmediate(second);
        if (verb == "open" || verb == "execute") return begin(verb == "open", second.lower);
        names_.report(at_, "The SQL statement " + verb + " is unknown");
    }

private:
    using Cursor = RoutineCode::Cursor;

    // ---- operands

    bool push(ValuePtr value) {
        if (!value->type.isKnown()) return false;
        values_.push(*value);
        return true;
    }
    bool pushNamed(const std::string& name) {
        Expression expression;
        expression.at = at_;
        expression.what = Name{name};
        return push(checker_.check(expression));
    }
    bool pushTransaction(const SqlStatement& statement) {
        return statement.transaction ? push(checker_.check(*statement.transaction)) : pushNamed("sqlca");
    }
    // What a column can hold.
    bool isOneValue(const ValueType& type) {
        if (!type.isKnown()) return false;
        const bool isOne = !type.isObject() && (!type.isArray || type.isCharacters());
        if (!isOne) names_.report(at_, "A variable in SQL holds one value, not an object, a structure or an array");
        return isOne;
    }
    // Values of variables; the result is their number.
    uint16_t pushInputs(const std::vector<const HostVariable*>& hosts) {
        for (const HostVariable* host : hosts) {
            ValuePtr value = checker_.check(*host->variable);
            if (isOneValue(value->type)) push(std::move(value));
        }
        return static_cast<uint16_t>(hosts.size());
    }
    std::vector<const HostVariable*> hostsOf(const SqlStatement& statement) const {
        std::vector<const HostVariable*> hosts;
        for (const HostVariable& host : statement.hosts) hosts.push_back(&host);
        return hosts;
    }
    // References to the variables that get results, and the flags that tell the database layer about them.
    uint32_t pushOutputs(const std::vector<const HostVariable*>& hosts, std::vector<uint16_t>& flags) {
        for (const HostVariable* host : hosts) {
            ValuePtr place = checker_.checkPlace(*host->variable);
            if (!isOneValue(place->type)) continue;
            values_.pushReference(*place);
            if (host->isIndicator && !flags.empty()) {
                flags.back() |= output_has_indicator;
                continue;
            }
            const bool isArgument = place->kind == ValueKind::variable && place->storage == Storage::argument;
            flags.push_back((isArgument ? 0 : output_packet_is_ours) | (place->type.isAny() ? output_is_any : 0));
        }
        return static_cast<uint32_t>(hosts.size());
    }

    // ---- records

    uint32_t add(const void* data, uint16_t kind, size_t count, size_t length) {
        return ob_add_const_data(names_.session, names_.group->constants, data, kind, static_cast<uint16_t>(count),
                                 static_cast<uint32_t>(length));
    }
    uint32_t addText(const std::string& text) { return add(text.c_str(), constant_text, 1, text.size() + 1); }

    uint32_t addStatement(const std::vector<const HostVariable*>& inputs, const std::string& name = "",
                          uint32_t staging = 0) {
        RTDB_STATEMENT record{};
        std::vector<uint16_t> places;
        if (!inputs.empty() && text_.size() > UINT16_MAX)
            names_.report(at_, "The SQL statement is longer than 65,535 characters");
        for (const HostVariable* host : inputs) {
            places.push_back(static_cast<uint16_t>(static_cast<int64_t>(host->offset) - cutFrom(host->offset)));
            places.push_back(static_cast<uint16_t>(places.back() + host->length));
        }
        record.name = name.empty() ? 0 : addText(name);
        record.placeholders = places.empty() ? 0 : add(places.data(), constant_word, places.size(), places.size() * 2);
        record.text = addText(text_);
        record.staging = staging;
        record.inputCount = static_cast<uint16_t>(inputs.size());
        // No two records begin at the same place of a pool, and groups have names of their own.
        record.key = names_.group->constants->dataUsed ^
                     static_cast<uint32_t>(std::hash<std::string>{}(names_.group->nameText()) << 20);
        return add(&record, constant_db_statement, 1, sizeof record);
    }
    uint32_t addResult(const std::vector<uint16_t>& flags, uint32_t statement, uint16_t direction = 0) {
        RTDB_RESULT record{};
        record.flags = flags.empty() ? 0 : add(flags.data(), constant_db_out_variable, flags.size(), flags.size() * 2);
        record.statement = statement;
        record.direction = direction;
        record.count = static_cast<uint16_t>(flags.size());
        return add(&record, constant_db_statement, 1, sizeof record);
    }

    // Takes a part out of the text that is sent. Places after it move.
    void cut(size_t begin, size_t end) {
        cutBegin_ = begin;
        cutLength_ = static_cast<int64_t>(end - begin);
        text_.erase(begin, end - begin);
    }
    int64_t cutFrom(size_t offset) const { return offset > cutBegin_ ? cutLength_ : 0; }

    // ---- statements

    void ofTransaction(uint16_t opcode) {
        if (pushTransaction(statement_)) code_.emit(opcode);
    }

    // select … into :a, :b from …
    void select(uint16_t opcode) {
        const Words::Word into = words_.find("into");
        if (into.lower.empty()) return names_.report(at_, "A select statement puts its results 'into' variables");
        std::vector<const HostVariable*> outputs, inputs;
        size_t end = into.end;   // of the variables that get results, which follow each other
        for (const HostVariable& host : statement_.hosts) {
            const bool isNext = statement_.text.find_first_not_of(" \t\r\n,", end) == host.offset;
            const bool isIndicator = host.isIndicator && !outputs.empty() && outputs.back() == &host - 1;
            if (isNext || isIndicator) {
                outputs.push_back(&host);
                end = host.offset + host.length;
            } else {
                inputs.push_back(&host);
            }
        }
        if (outputs.empty()) return names_.report(at_, "Behind 'into' stand variables, each with a colon");
        cut(into.begin, end);
        std::vector<uint16_t> flags;
        const uint32_t outputCount = pushOutputs(outputs, flags);
        const uint16_t inputCount = pushInputs(inputs);
        if (!pushTransaction(statement_)) return;
        const uint32_t record = addResult(flags, addStatement(inputs));
        code_.emitWide(opcode, record, {inputCount, static_cast<uint16_t>(outputCount)});
    }

    // Also `update … where current of c`
    void change(uint16_t opcode, uint16_t atCursor) {
        const std::vector<const HostVariable*> inputs = hostsOf(statement_);
        const Words::Word current = words_.find("current");
        const bool isPositioned = atCursor && current.lower == "current" && words_.next().lower == "of";
        const uint16_t count = pushInputs(inputs);
        if (!isPositioned) {
            if (pushTransaction(statement_)) code_.emitWide(opcode, addStatement(inputs), {count});
            return;
        }
        const Cursor* cursor = find(words_.next().lower);
        if (!cursor || !pushCursor(*cursor)) return;
        code_.emitWide(atCursor, addStatement(inputs), {count});
    }

    void updateBlob() {
        const std::vector<const HostVariable*> hosts = hostsOf(statement_);
        if (hosts.empty()) return names_.report(at_, "An updateblob statement takes a blob variable");
        if (!push(checker_.check(*hosts[0]->variable, simpleType(type_blob)))) return;
        const uint16_t count = pushInputs({hosts.begin() + 1, hosts.end()});
        // The database layer takes `= ?` out of the text, by its length.
        const size_t sign = text_.rfind('=', hosts[0]->offset), end = hosts[0]->offset + hosts[0]->length;
        if (sign == std::string::npos) return names_.report(at_, "Expected 'set COLUMN = :variable'");
        text_.replace(sign + 1, end - sign - 1, " ? ");
        cutBegin_ = sign;
        cutLength_ = static_cast<int64_t>(end - sign - 1) - 3;
        if (pushTransaction(statement_)) code_.emitWide(SM_DBUPDATEBLOB, addStatement(hosts), {count});
    }

    // ---- cursors and procedures

    // declare c cursor for select …; declare p procedure for name …; declare c dynamic cursor for sqlsa
    void declare(const std::string& name) {
        Words::Word kind = words_.next();
        const bool isDynamic = kind.lower == "dynamic";
        if (isDynamic) kind = words_.next();
        const Words::Word word = words_.next();
        if ((kind.lower != "cursor" && kind.lower != "procedure") || word.lower != "for")
            return names_.report(at_, "Expected 'declare NAME cursor for' or 'declare NAME procedure for'");
        Cursor cursor;
        cursor.statement = &statement_;
        cursor.isProcedure = kind.lower == "procedure";
        if (isDynamic) cursor.staging = words_.next().lower;
        const size_t begin = statement_.text.find_first_not_of(" \t\r\n", word.end);
        if (begin == std::string::npos) return names_.report(at_, "The statement has no end");
        if (routine_.cursors_.count(name)) return names_.report(at_, "The name " + name + " is declared already");
        cut(0, begin);
        const uint32_t record = addStatement(hostsOf(statement_), name, isDynamic ? for_staging_object : 0);
        int32_t status = 0;
        cursor.record = record;
        cursor.index = ob_local_var_declare(names_.session, names_.group, routine_.storedName(name).c_str(),
                                            cell_produced | styleFlags(const_style), 0,
                                            cursor.isProcedure ? type_dbproc : type_cursor, &status);
        if (cursor.index == no_symbol) return names_.report(at_, "There is no room for " + name);
        ob_local_set_var(names_.session, names_.group, cursor.index, record | position_in_group);
        routine_.cursors_[name] = cursor;
    }

    const Cursor* find(const std::string& name) {
        auto found = routine_.cursors_.find(name);
        if (found != routine_.cursors_.end()) return &found->second;
        names_.report(at_, "The cursor or procedure " + name + " is not declared in this routine");
        return nullptr;
    }
    void pushDeclaration(const Cursor& cursor) { code_.emit(SM_PUSH_LOCAL_VAR, {cursor.index}); }
    bool pushConnection(const Cursor& cursor) {
        return cursor.staging.empty() ? pushTransaction(*cursor.statement) : pushNamed(cursor.staging);
    }
    bool pushCursor(const Cursor& cursor) {
        pushDeclaration(cursor);
        return pushConnection(cursor);
    }

    // open c; execute p; open dynamic c using :a, using descriptor d; execute sqlsa using :a
    void begin(bool opens, std::string name) {
        const bool saysDynamic = name == "dynamic";
        if (saysDynamic) name = words_.next().lower;
        const bool isDeclared = routine_.cursors_.count(name);
        if (!opens && !isDeclared) {
            // A prepared statement that gives no rows.
            if (!pushNamed(name)) return;
            const uint16_t count = pushInputs(hostsOf(statement_));
            code_.emitWide(SM_DBEXECUTEDYN, addStatement(hostsOf(statement_)), {count});
            return;
        }
        const Cursor* cursor = find(name);
        if (!cursor) return;
        if (cursor->staging.empty()) {
            if (!pushCursor(*cursor)) return;
            const uint16_t count = pushInputs(hostsOf(*cursor->statement));
            code_.emit(opens ? SM_DBOPEN : SM_DBEXECUTE, {count});
            return;
        }
        if (const std::string description = descriptor(); !description.empty()) {
            if (pushNamed(description) && pushCursor(*cursor))
                code_.emitWide(opens ? SM_DBOPENDYNWITHDESC : SM_DBEXECDYNWITHDESC,
                               addStatement({}, name, for_staging_object));
            return;
        }
        const std::vector<const HostVariable*> inputs = hostsOf(statement_);
        const uint16_t count = pushInputs(inputs);
        if (pushCursor(*cursor))
            code_.emitWide(opens ? SM_DBOPENDYN : SM_DBEXECDYNPROC, addStatement(inputs, name, for_staging_object),
                           {count});
    }

    // … using descriptor sqlda; empty without
    std::string descriptor() {
        words_.from(0);
        return words_.find("descriptor").lower.empty() ? "" : words_.next().lower;
    }

    void fetch(Words::Word name) {
        constexpr std::pair<std::string_view, uint16_t> directions[] = {
            {"next", 1}, {"first", 2}, {"prior", 3}, {"last", 4}};
        uint16_t direction = 1;
        for (const auto& [word, number] : directions) {
            if (name.lower != word || routine_.cursors_.count(name.lower)) continue;
            direction = number;
            name = words_.next();
            break;
        }
        if (name.lower == "from") name = words_.next();
        const Cursor* cursor = find(name.lower);
        if (!cursor) return;
        if (direction > fetches_next) names_.group->constants->at<RTDB_STATEMENT>(cursor->record)->scrolls = 1;
        if (const std::string description = descriptor(); !description.empty()) {
            if (pushNamed(description) && pushCursor(*cursor))
                code_.emitWide(SM_DBFETCHWITHDESC, addResult({}, 0, direction));
            return;
        }
        std::vector<uint16_t> flags;
        const uint32_t count = pushOutputs(hostsOf(statement_), flags);
        if (pushCursor(*cursor))
            code_.emitWide(SM_DBFETCH, addResult(flags, 0, direction), {static_cast<uint16_t>(count)});
    }

    void close(const std::string& name) {
        const Cursor* cursor = find(name);
        if (cursor && pushCursor(*cursor)) code_.emit(SM_DBCLOSE);
    }

    // ---- statements whose text is made at run time

    // All that stands behind the word.
    bool pushText(const Words::Word& word) {
        const std::string_view rest = std::string_view(statement_.text).substr(word.end);
        const std::vector<HostVariable>& hosts = statement_.hosts;
        const size_t begin = word.end + std::min(rest.find_first_not_of(" \t\r\n"), rest.size());
        if (hosts.size() == 1 && hosts[0].offset == begin && begin + hosts[0].length == statement_.text.size())
            return push(checker_.check(*hosts[0].variable, simpleType(type_string)));
        Scanner scanner(rest);
        const Token token = scanner.next();
        if (token.kind == TokenKind::text && scanner.next().kind == TokenKind::text_end) {
            Expression text;
            text.at = at_;
            text.what = TextLiteral{token.spelling};
            return push(checker_.check(text));
        }
        names_.report(at_, "The statement takes a text in quotes, or one variable with a colon");
        return false;
    }
    void prepare(const std::string& staging) {
        if (pushNamed(staging) && pushText(words_.find("from")) && pushTransaction(statement_))
            code_.emit(SM_DBPREPARE);
    }
    void describe(const std::string& staging) {
        words_.find("into");
        const std::string description = words_.next().lower;
        if (description.empty()) return names_.report(at_, "Expected 'describe NAME into NAME'");
        if (pushNamed(staging) && pushNamed(description)) code_.emit(SM_DBDESCRIBE);
    }
    void executeImmediate(const Words::Word& word) {
        if (pushText(word) && pushTransaction(statement_)) code_.emit(SM_DBEXECUTEIMMED);
    }

    RoutineCode& routine_;
    GroupNames& names_;
    Checker& checker_;
    CodeWriter& code_;
    ValueCode& values_;
    Position at_;
    const SqlStatement& statement_;
    Words words_;
    std::string text_;      // as it is sent
    size_t cutBegin_ = 0;   // of the part that was cut out, and how much shorter the text is
    int64_t cutLength_ = 0;
};

void RoutineCode::write(Position at, const SqlStatement& statement) {
    SqlWriter(*this, at, statement).write();
}

}   // namespace compiler
