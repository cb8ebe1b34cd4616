// The words and signs of a presentation's text.

#pragma once

#include <string>
#include <string_view>

namespace presentation {

struct Token {
    enum Kind : uint8_t { end, name, value, open, close, equals, point, fault } kind = end;
    std::string text;   // without quotes; of a fault what is wrong
    size_t place = 0;   // where it begins
};

bool isOfName(char c);

class Scanner {
public:
    explicit Scanner(std::string_view text) : text_(text) {}

    Token next();        // a name, also "#3"
    Token nextValue();   // after "=": it may be quoted, and a bare one has more signs than a name

    std::string placeOf(const Token& token) const;   // "Line 3, place 12"

private:
    void skipBlanks();
    Token quoted();

    std::string_view text_;
    size_t at_ = 0;
};

// In a list of expressions the place of the next comma outside brackets and quotes, or of the bracket that closes the first one.
size_t endOfExpression(std::string_view text, char wanted = ',');
std::string_view takeExpression(std::string_view& list);   // the first one, with which `list` no longer begins

std::string quoted(std::string_view text);   // as a value is written, so that it is read as this text

}   // namespace presentation
