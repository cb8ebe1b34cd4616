// Cuts a source text into words, numbers, texts and signs.
//
// A token is read when somebody asks for it, so that the text of an SQL statement, which has rules of its own,
// never has to make sense here: the parser takes it as it stands and goes on after it.
//
// A line's end is a token too, since it ends a statement. It is left out where the statement goes on: after an
// operator, a comma, an opening bracket or `&`, and before a closing bracket.

#pragma once

#include <string>
#include <string_view>

#include "diagnostics.h"

namespace compiler {

enum class TokenKind { word, number, text, sign, line_end, text_end, unknown };

struct Token {
    TokenKind kind = TokenKind::text_end;
    std::string spelling;   // as written; of a text: its value
    std::string lower;      // of a word, for comparing
    Position at;
    size_t begin = 0;   // in the source text
    size_t end = 0;

    bool is(std::string_view word) const { return kind == TokenKind::word && lower == word; }
    bool isSign(std::string_view sign) const { return kind == TokenKind::sign && spelling == sign; }
    bool endsStatement() const { return kind == TokenKind::line_end || kind == TokenKind::text_end || isSign(";"); }
};

class Scanner {
public:
    explicit Scanner(std::string_view source) : source_(source) {}

    Token next();
    void goOnAt(size_t offset);   // after a part that was read otherwise
    Position positionOf(size_t offset) const;
    std::string_view source() const { return source_; }

private:
    char at(size_t offset) const { return offset < source_.size() ? source_[offset] : '\0'; }
    bool skipBlanks();    // whether a line ended on the way
    bool skipComment();   // false for one without an end
    bool goesOn() const;
    void readWord(Token& token);
    void readNumber(Token& token);
    void readText(Token& token);
    void readSign(Token& token);

    std::string_view source_;
    size_t position_ = 0;
    size_t lineBegin_ = 0;
    int line_ = 1;
    bool continued_ = true;   // whether what was read last asks for more
};

std::string lowerCase(std::string_view text);

}   // namespace compiler
