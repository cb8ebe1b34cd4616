// Variables of scripts in SQL statements: bound to markers, and filled by results.
//
// A variable never becomes part of the SQL, so nothing in it can change what the statement does. Only for a driver that binds
// nothing it is written as a literal: texts in single quotes, which are doubled inside; numbers with a point, whatever the
// person's settings say.

#pragma once

#include <string>
#include <vector>

#include "database/driver.h"
#include "database/embedded/transactions.h"
#include "engine/embedded_sql_records.h"

namespace embedded_sql {

// Where the variables stand in a statement's text: begin and end of each, as the compiler has stored them or as they were found.
class Places {
public:
    explicit Places(const uint16_t* compiled = nullptr) : compiled_(compiled) {}
    explicit Places(const std::vector<uint32_t>& found) : found_(found.data()) {}

    bool isEmpty() const { return !compiled_ && !found_; }
    size_t operator[](size_t i) const { return compiled_ ? compiled_[i] : found_[i]; }

private:
    const uint16_t* compiled_ = nullptr;
    const uint32_t* found_ = nullptr;
};

// A statement as it lies in the constant pool of the running group.
class Compiled {
public:
    Compiled(obThis* session, const RTDB_STATEMENT* record);
    Compiled(obThis* session, uint32_t place);   // an instruction's operand

    const RTDB_STATEMENT* operator->() const { return record_; }
    operator const RTDB_STATEMENT*() const { return record_; }
    const char* text() const { return at<char>(record_->text); }
    const char* name() const { return record_->name ? at<char>(record_->name) : ""; }
    // Begin and end of each variable in the text.
    const uint16_t* places() const { return record_->placeholders ? at<uint16_t>(record_->placeholders) : nullptr; }

private:
    const void* part(uint32_t position) const;
    template <class Part>
    const Part* at(uint32_t position) const {
        return static_cast<const Part*>(part(position));
    }

    obThis* session_;
    const RTDB_STATEMENT* record_;
    OB_GROUP* group_;
};

// What a SELECT or FETCH fills.
class CompiledResult {
public:
    CompiledResult(obThis* session, uint32_t place);   // an instruction's operand
    const RTDB_RESULT* operator->() const { return record_; }
    const uint16_t* flags() const { return flags_; }

private:
    const RTDB_RESULT* record_;
    const uint16_t* flags_;
};

// SQL with its values. What they name must stay until the driver has been asked.
class BoundStatement {
public:
    // `places` has a pair for each input. The binding style is that of the driver (0: literals).
    BoundStatement(obThis* session, DBI_TRANS_BLOCK* block, std::string_view text, Places places,
                   const OB_DATA_NODE* inputs, uint32_t count, int32_t bindingStyle);
    ~BoundStatement();
    BoundStatement& operator=(BoundStatement&&) = delete;

    const char* text() const { return text_.c_str(); }
    SH_LIST* values() const { return values_; }   // null without any

private:
    void bind(OB_DATA_NODE* input, const std::string& name);
    std::string literal(OB_DATA_NODE* input);

    obThis* session_;
    DBI_TRANS_BLOCK* block_;
    std::string text_;
    SH_LIST* values_ = nullptr;
    std::vector<DBI_PARAMETER_VALUE> records_;
    std::vector<char*> ownTexts_;   // of characters
};

// The variables behind INTO, with their indicators.
class Outputs {
public:
    Outputs(obThis* session, OB_DATA_NODE* cells, const uint16_t* flags, uint32_t count)
        : session_(session), cells_(cells), flags_(flags), count_(count) {}

    uint32_t count() const { return count_; }   // without the indicators
    void setTypes(DBI_SELECT_ITEM* items) const;
    void assign(DBI_SELECT_ITEM* items) const;
    void release() const;   // the packets that the statement has made

private:
    void assignOne(OB_DATA_NODE& cell, const DBI_SELECT_ITEM& item, bool isNull, bool isAny) const;

    obThis* session_;
    OB_DATA_NODE* cells_;
    const uint16_t* flags_;
    uint32_t count_;
};

DBI_TYPE_CODE typeOf(uint16_t scriptType);
// Whether columns can hold them; else the status tells. The compiler knows it of all variables but those of any type.
bool areValues(obThis* session, ob_obinst* transaction, const OB_DATA_NODE* inputs, uint32_t count);
int32_t sizeOf(DBI_TYPE_CODE type);   // of a value in a buffer; 0 for texts and blobs
bool isNumber(DBI_TYPE_CODE type);

}   // namespace embedded_sql
