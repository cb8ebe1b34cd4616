#include "document/styles.h"

#include <algorithm>
#include <charconv>

#include "controls/choices/colors.h"
#include "foundation/text/names.h"

namespace richtext {

namespace {

std::optional<bool> flagOf(std::string_view value) {
    for (const std::string_view yes : {"yes", "true", "1"})
        if (text::isSameName(value, yes)) return true;
    for (const std::string_view no : {"no", "false", "0"})
        if (text::isSameName(value, no)) return false;
    return std::nullopt;
}

template <class Number>
std::optional<Number> numberOf(std::string_view value) {
    Number number{};
    const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
    if (error != std::errc() || end != value.data() + value.size()) return std::nullopt;
    return number;
}

std::optional<COLORREF> colorOf(std::string_view value) {
    if (text::isSameName(value, "none")) return automatic;
    const auto number = numberOf<uint32_t>(value);
    return number ? std::optional(FN_ResGetColor(*number)) : std::nullopt;
}

bool take(StyleChange& change, std::string_view name, std::string_view value) {
    constexpr std::pair<std::string_view, Style> styles[] = {
        {"bold", bold},           {"italic", italic},          {"underline", underlined}, {"strikeout", struck_out},
        {"subscript", subscript}, {"superscript", superscript}};
    for (const auto& [word, style] : styles) {
        if (!text::isSameName(name, word)) continue;
        const auto on = flagOf(value);
        if (!on) return false;
        change.styles |= style;
        change.format.set(style, *on);
        return true;
    }
    if (text::isSameName(name, "face")) {
        change.format.face = faceNumber(value);
        change.hasFace = true;
        return !value.empty();
    }
    if (text::isSameName(name, "size")) {
        const auto size = numberOf<double>(value);
        if (!size || *size < 1 || *size > 800) return false;
        change.format.halfPoints = static_cast<uint16_t>(*size * 2);
        change.hasSize = true;
        return true;
    }
    const bool isBack = text::isSameName(name, "background");
    if (!isBack && !text::isSameName(name, "color")) return false;
    const auto color = colorOf(value);
    if (!color) return false;
    (isBack ? change.format.back : change.format.color) = *color;
    (isBack ? change.hasBack : change.hasColor) = true;
    return true;
}

}   // namespace

std::optional<StyleChange> readStyle(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n,";
    StyleChange change;
    while (true) {
        text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
        if (text.empty()) return change;
        const size_t sign = text.find('=');
        if (sign == std::string_view::npos) return std::nullopt;
        std::string_view name = text.substr(0, sign);
        name = name.substr(0, name.find_last_not_of(blanks) + 1);
        text.remove_prefix(sign + 1);
        text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
        const char quote = text.empty() ? '\0' : text[0];
        const bool isQuoted = quote == '"' || quote == '\'';
        if (isQuoted) text.remove_prefix(1);
        const size_t end = isQuoted ? text.find(quote) : std::min(text.find_first_of(blanks), text.size());
        if (end == std::string_view::npos || !take(change, name, text.substr(0, end))) return std::nullopt;
        text.remove_prefix(std::min(end + isQuoted, text.size()));
    }
}

void StyleChange::apply(CharFormat& to) const {
    to.styles = static_cast<uint16_t>((to.styles & ~styles) | (format.styles & styles));
    if (hasFace) to.face = format.face;
    if (hasSize) to.halfPoints = format.halfPoints;
    if (hasColor) to.color = format.color;
    if (hasBack) to.back = format.back;
}

}   // namespace richtext
