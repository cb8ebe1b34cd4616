// What all parts of the parser stand on: looking ahead, expecting, reporting.
//
// A fault is reported where it is found and thrown as `Misunderstood`. Whoever can go on after the fault
// catches it with `attempt`: a statement at its line's end, a block at its next line. So one fault in a line
// gives one message, and the rest of the file is still read.

#pragma once

#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>

#include "scanner.h"
#include "syntax_tree.h"

namespace compiler {

class TokenReader {
protected:
    struct Misunderstood {};

    TokenReader(std::string_view text, std::string_view file, Diagnostics& diagnostics)
        : scanner_(text), file_(file), diagnostics_(diagnostics) {}

    const Token& peek(size_t ahead = 0) {
        while (tokens_.size() <= ahead) tokens_.push_back(scanner_.next());
        return tokens_[ahead];
    }
    Token take() {
        Token token = peek();
        tokens_.pop_front();
        lastEnd_ = token.end;
        lastLine_ = token.at.line;
        return token;
    }
    void goOnAt(size_t offset) {
        tokens_.clear();
        scanner_.goOnAt(offset);
        lastEnd_ = offset;
    }

    bool atWord(std::string_view word, size_t ahead = 0) { return peek(ahead).is(word); }
    bool atSign(std::string_view sign, size_t ahead = 0) { return peek(ahead).isSign(sign); }
    bool atName(size_t ahead = 0) { return peek(ahead).kind == TokenKind::word; }
    bool atAnyOf(std::initializer_list<std::string_view> words, size_t ahead = 0) {
        for (std::string_view word : words)
            if (atWord(word, ahead)) return true;
        return false;
    }
    bool takeWord(std::string_view word) { return atWord(word) && (take(), true); }
    bool takeSign(std::string_view sign) { return atSign(sign) && (take(), true); }

    // `where` says what stands before: "after the condition".
    void expectWord(std::string_view word, std::string_view where) {
        if (!takeWord(word)) expected("'" + std::string(word) + "' " + std::string(where));
    }
    void expectSign(std::string_view sign, std::string_view where) {
        if (!takeSign(sign)) expected("'" + std::string(sign) + "' " + std::string(where));
    }
    std::string expectName(std::string_view what) {
        if (!atName()) expected(what);
        return take().spelling;
    }
    void expectStatementEnd() {
        if (!peek().endsStatement()) expected("the end of the statement");
        if (peek().kind != TokenKind::text_end) take();
    }

    [[noreturn]] void expected(std::string_view what) {
        fail(peek().at, "expected " + std::string(what) + ", found " + shown(peek()));
    }
    // Where a name could stand. Who calls a variable `step` learns why that can't be.
    [[noreturn]] void expectedNoWord(std::string_view what) {
        const bool isLikeName = atWord("step") || atWord("to") || atWord("when");
        fail(peek().at, "expected " + std::string(what) + ", found " + shown(peek()) +
                            (isLikeName ? ", which can't be a name" : ""));
    }
    [[noreturn]] void fail(Position at, std::string message) {
        report(at, std::move(message));
        throw Misunderstood();
    }
    void report(Position at, std::string message) { diagnostics_.report(file_, at, std::move(message)); }

    // Counts what lies within each other, for as long as it is read. Whoever walks the tree later goes as deep.
    static constexpr int deepest = 500;
    class Nested {
    public:
        explicit Nested(TokenReader& reader) : reader_(reader) {
            if (reader.depth_ >= deepest) reader.fail(reader.peek().at, "this is nested too deeply");
            ++reader.depth_;
        }
        ~Nested() { --reader_.depth_; }
        Nested& operator=(Nested&&) = delete;

    private:
        TokenReader& reader_;
    };

    // False when what it reads was not understood. Then the rest of the line has been passed over, but not the next
    // one, where a statement that asks for more runs into what follows it.
    template <class Reading>
    bool attempt(Reading&& reading) {
        const size_t begin = peek().begin;
        try {
            reading();
            return true;
        } catch (const Misunderstood&) {
            if (peek().begin == begin || peek().at.line == lastLine_) skipLine();
            return false;
        }
    }
    void skipLine() {
        while (peek().kind != TokenKind::line_end && peek().kind != TokenKind::text_end) take();
        if (peek().kind == TokenKind::line_end) take();
    }

    static std::string shown(const Token& token) {
        switch (token.kind) {
        case TokenKind::line_end: return "the end of the line";
        case TokenKind::text_end: return "the end of the file";
        case TokenKind::text: return "a text";
        case TokenKind::unknown: return token.spelling.size() > 1 ? token.spelling : "'" + token.spelling + "'";
        default: return "'" + token.spelling + "'";
        }
    }

    Scanner scanner_;
    std::string file_;
    Diagnostics& diagnostics_;
    size_t lastEnd_ = 0;   // of the token taken last
    int lastLine_ = 1;

private:
    std::deque<Token> tokens_;   // read ahead
    int depth_ = 0;
};

}   // namespace compiler
