#include "text/scanner.h"

#include <algorithm>
#include <cctype>
#include <cstddef>

namespace presentation {

bool isOfName(char c) {
    return std::isalnum(static_cast<uint8_t>(c)) || c == '_' || c == '$' || static_cast<int8_t>(c) < 0;
}

namespace {

bool isOfValue(char c) {
    return isOfName(c) || c == '.' || c == '-' || c == '+';
}

}   // namespace

void Scanner::skipBlanks() {
    while (at_ < text_.size()) {
        const char c = text_[at_];
        if (c == '/' && text_.substr(at_).starts_with("//")) {
            at_ = std::min(text_.find('\n', at_), text_.size());
        } else if (c == ',' || std::isspace(static_cast<uint8_t>(c))) {
            ++at_;
        } else {
            return;
        }
    }
}

Token Scanner::next() {
    skipBlanks();
    const size_t begin = at_;
    if (begin == text_.size()) return {Token::end, "", begin};
    const char c = text_[at_++];
    switch (c) {
    case '(': return {Token::open, "(", begin};
    case ')': return {Token::close, ")", begin};
    case '=': return {Token::equals, "=", begin};
    case '.': return {Token::point, ".", begin};
    default: break;
    }
    if (c != '#' && !isOfName(c)) return {Token::fault, "a name", begin};
    while (at_ < text_.size() && isOfName(text_[at_])) ++at_;
    return {Token::name, std::string(text_.substr(begin, at_ - begin)), begin};
}

Token Scanner::quoted() {
    const size_t begin = at_;
    const char quote = text_[at_++];
    std::string value;
    while (at_ < text_.size() && text_[at_] != quote) {
        const bool isEscape = text_[at_] == '~' && at_ + 1 < text_.size() &&
                              (text_[at_ + 1] == '~' || text_[at_ + 1] == '"' || text_[at_ + 1] == '\'');
        at_ += isEscape;
        value += text_[at_++];
    }
    if (at_ == text_.size()) return {Token::fault, "the quote that ends this text", begin};
    ++at_;
    return {Token::value, std::move(value), begin};
}

Token Scanner::nextValue() {
    skipBlanks();
    const size_t begin = at_;
    if (begin < text_.size() && (text_[begin] == '"' || text_[begin] == '\'')) return quoted();
    while (at_ < text_.size() && isOfValue(text_[at_])) ++at_;
    if (at_ == begin) return {Token::fault, "a value", begin};
    return {Token::value, std::string(text_.substr(begin, at_ - begin)), begin};
}

std::string Scanner::placeOf(const Token& token) const {
    const std::string_view before = text_.substr(0, token.place);
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const size_t begin = before.rfind('\n') + 1;   // also 0 for the first line
    const auto isFirstByte = [](char c) { return (static_cast<uint8_t>(c) & 0xC0) != 0x80; };   // of a character
    const auto place =
        std::count_if(before.begin() + static_cast<std::ptrdiff_t>(begin), before.end(), isFirstByte) + 1;
    return "Line " + std::to_string(line) + ", place " + std::to_string(place);
}

std::string quoted(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) out.append(c == '"' || c == '~' ? "~" : "") += c;
    return out + '"';
}

size_t endOfExpression(std::string_view text, char wanted) {
    int32_t depth = 0;
    char quote = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (quote) {
            if (c == '~') ++i;
            if (c == quote) quote = 0;
            continue;
        }
        if (c == '"' || c == '\'') quote = c;
        if (c == '(') ++depth;
        if (c == ')' && --depth == 0 && wanted == ')') return i;
        if (c == ',' && depth == 0 && wanted == ',') return i;
    }
    return text.size();
}

std::string_view takeExpression(std::string_view& list) {
    const std::string_view first = list.substr(0, endOfExpression(list));
    list.remove_prefix(std::min(first.size() + 1, list.size()));
    return first;
}

}   // namespace presentation
