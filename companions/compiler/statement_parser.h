// Statements, and variables wherever they are declared.

#pragma once

#include "expression_parser.h"

namespace compiler {

class StatementParser : protected ExpressionParser {
protected:
    using ExpressionParser::ExpressionParser;

    // What is being read, from its head to its end. So a misplaced `end` or `else` is told from a missing one.
    class Open {
    public:
        Open(StatementParser& parser, std::string_view word) : parser_(parser) { parser.open_.push_back(word); }
        ~Open() { parser_.open_.pop_back(); }
        Open& operator=(Open&&) = delete;

    private:
        StatementParser& parser_;
    };

    // Up to a word that ends or divides something open, which stays: `end`, `else`, `when` and the like.
    Block block();
    // `end` and the word that belongs to it. Returns its line. A missing end is reported, and nothing is taken.
    int blockEnd(std::string_view word, Position begin);
    bool atRoutineHead();
    bool isIndented_ = false;   // the script that is being read
    // One line: `long i, total = 5`. The start of a field may have said more about all of them.
    std::vector<Variable> variables(const Variable& common);

private:
    void statementInto(Block& block);
    void statementOfLineInto(Block& block);
    Statement statement();
    bool atBlockEnd();
    bool atForeignEnd();
    bool isOpen(std::string_view word) const;
    bool isMisplaced();
    bool atEventAtEdge();
    bool atEmbeddedSql();
    bool atSelectOfSigns();
    bool atDeclaration();

    bool isInLine(std::string_view word);
    bool hasStatementInLine(size_t condition) const;
    If conditional(int& lastLine);
    For counting();
    While whileLoop();
    While foreignLoop();
    Repeat repeatLoop();
    Case choosing();
    When branchOfCase();
    Choice choice();
    Try trying();
    Declaration declaration();
    SqlStatement embeddedSql();
    void changeOrCall(Statement& out);

    std::vector<std::string_view> open_;
    std::string counter_;   // of the innermost `for`
};

}   // namespace compiler
