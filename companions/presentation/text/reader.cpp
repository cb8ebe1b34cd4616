// Reads whole texts and changes. Both are items with paths; a change finds what is there, where a whole text makes new parts.

#include <algorithm>
#include <charconv>

#include "text/attributes.h"
#include "text/scanner.h"
#include "text/text.h"

namespace presentation {

namespace {

constexpr size_t most_parts = 10'000, most_choices = 100'000, most_groups = 32;

// What the next names belong to.
struct Target {
    enum Kind : uint8_t { whole, band, group, part, argument, choice } kind = whole;
    uint32_t index = 0;   // of its list; a choice is the last one of its part
    std::string prefix;   // "edit." after `edit(`
};

class Reader {
public:
    Reader(std::string_view text, Description& out, bool isChange) : scanner_(text), out_(out), isChange_(isChange) {}

    Mistake run() {
        items({}, false);
        return {std::move(mistake_)};
    }

private:
    bool failed() const { return !mistake_.empty(); }
    void fail(const Token& token, const std::string& message) {
        if (!failed()) mistake_ = scanner_.placeOf(token) + ": " + message;
    }
    void expect(const Token& token, const std::string& what) {
        const bool isEnd = token.kind == Token::end;
        fail(token, what + " is expected here" + (isEnd ? ", where the text ends" : ""));
    }

    void items(const Target& target, bool inBrackets);
    void item(Target target, Token name);
    bool enter(Target& target, const Token& name, bool opens);
    bool enterWhole(Target& target, const Token& name, bool opens);
    bool newPart(Target& target, const Token& name, uint32_t band);
    void assign(const Target& target, const Token& name, const Token& value);
    template <class Owner>
    void assignTo(Owner& owner, const std::string& attribute, const Token& name, const Token& value);
    void check(const Target& target, const Token& name);

    Scanner scanner_;
    Description& out_;
    const bool isChange_;
    size_t choices_ = 0;
    std::string mistake_;
};

void Reader::items(const Target& target, bool inBrackets) {
    while (!failed()) {
        Token token = scanner_.next();
        if (token.kind == (inBrackets ? Token::close : Token::end)) return;
        if (token.kind != Token::name) return expect(token, inBrackets ? "A name or \")\"" : "A name");
        item(target, std::move(token));
    }
}

// path "(" … ")" or path "=" value; `name` is the first one of the path.
void Reader::item(Target target, Token name) {
    while (!failed()) {
        const Token sign = scanner_.next();
        switch (sign.kind) {
        case Token::point: {
            if (!enter(target, name, false)) return;
            name = scanner_.next();
            if (name.kind != Token::name) return expect(name, "A name");
            continue;
        }
        case Token::open: {
            const Token opened = name;
            if (!enter(target, name, true)) return;
            items(target, true);
            return check(target, opened);
        }
        case Token::equals: {
            const Token value = scanner_.nextValue();
            if (value.kind == Token::fault)
                return expect(value, value.text == "a value" ? "A value" : "The quote that ends this text");
            return assign(target, name, value);
        }
        default: return expect(sign, "\"=\" or \"(\" after \"" + name.text + "\"");
        }
    }
}

bool Reader::newPart(Target& target, const Token& name, uint32_t band) {
    for (uint32_t kind = 0; kind <= static_cast<uint32_t>(PartKind::graph); ++kind) {
        if (!isSameName(nameOf(static_cast<PartKind>(kind)), name.text)) continue;
        if (out_.parts.size() == most_parts) return fail(name, "There are too many parts"), false;
        Part part;
        part.kind = static_cast<PartKind>(kind);
        part.band = band;
        target = {Target::part, static_cast<uint32_t>(out_.parts.size()), ""};
        out_.parts.push_back(std::move(part));
        return true;
    }
    return false;
}

bool Reader::enterWhole(Target& target, const Token& name, bool opens) {
    for (const std::string_view section : {"rowscape", "retrieve", "update", "sort", "filter"})
        if (isSameName(section, name.text)) return target.prefix = std::string(section) + ".", true;
    const auto enterBand = [&](BandKind kind) { return target = {Target::band, out_.bandOf(kind), ""}, true; };
    if (isSameName(name.text, "header")) return enterBand(BandKind::header);
    if (isSameName(name.text, "detail")) return enterBand(BandKind::detail);
    if (isSameName(name.text, "footer")) return enterBand(BandKind::footer);

    for (uint32_t i = 0; i < out_.groups.size(); ++i)
        if (isSameName(out_.groups[i].name, name.text)) return target = {Target::group, i, ""}, true;
    if (isChange_) {
        if (const Part* part = out_.findPart(name.text))
            return target = {Target::part, static_cast<uint32_t>(part - out_.parts.data()), ""}, true;
        return fail(name, "There is no part \"" + name.text + "\""), false;
    }
    if (opens && isSameName(name.text, "group")) {
        if (out_.groups.size() == most_groups) return fail(name, "There are too many groups"), false;
        return target = {Target::group, out_.addGroup() - 1, ""}, true;
    }
    if (opens && newPart(target, name, out_.bandOf(BandKind::detail))) return true;
    fail(name, "\"" + name.text + "\" is no part of a presentation");
    return false;
}

bool Reader::enter(Target& target, const Token& name, bool opens) {
    if (target.kind == Target::whole && target.prefix.empty()) return enterWhole(target, name, opens);
    if (target.kind == Target::whole && opens && target.prefix == "retrieve." && isSameName(name.text, "arg")) {
        if (out_.arguments.size() == most_parts) return fail(name, "There are too many arguments"), false;
        target = {Target::argument, static_cast<uint32_t>(out_.arguments.size()), ""};
        out_.arguments.emplace_back();
        return true;
    }
    if (target.kind == Target::group && target.prefix.empty()) {
        const bool isHeader = isSameName(name.text, "header");
        if (isHeader || isSameName(name.text, "footer")) {
            const BandKind kind = isHeader ? BandKind::group_header : BandKind::group_footer;
            return target = {Target::band, out_.bandOf(kind, target.index + 1), ""}, true;
        }
    }
    if (target.kind == Target::band && opens && !isChange_ && target.prefix.empty() &&
        newPart(target, name, target.index))
        return true;
    if (target.kind == Target::part && opens && target.prefix.empty() && isSameName(name.text, "value")) {
        Part& part = out_.parts[target.index];
        if (part.kind != PartKind::column) return fail(name, "Only columns have values to choose from"), false;
        if (++choices_ > most_choices) return fail(name, "There are too many values"), false;
        part.values.emplace_back();
        target.kind = Target::choice;
        return true;
    }
    if (target.prefix.size() > 64) return fail(name, "There are too many names within each other"), false;
    target.prefix += name.text + ".";
    return true;
}

template <class Owner>
void Reader::assignTo(Owner& owner, const std::string& attribute, const Token& name, const Token& value) {
    const Attribute<Owner>* found = findAttribute(owner, attribute);
    if (!found) return fail(name, "There is no attribute \"" + attribute + "\" here");
    const std::string expected = setValue(owner, *found, value.text);
    if (!expected.empty()) fail(value, "\"" + attribute + "\" is " + expected + ", not \"" + value.text + "\"");
}

void Reader::assign(const Target& target, const Token& name, const Token& value) {
    const std::string attribute = target.prefix + name.text;
    switch (target.kind) {
    case Target::whole: return assignTo(out_, attribute, name, value);
    case Target::band: return assignTo(out_.bands[target.index], attribute, name, value);
    case Target::group: return assignTo(out_.groups[target.index], attribute, name, value);
    case Target::argument: return assignTo(out_.arguments[target.index], attribute, name, value);
    case Target::choice: return assignTo(out_.parts[target.index].values.back(), attribute, name, value);
    case Target::part: break;
    }
    Part& part = out_.parts[target.index];
    if (isSameName(attribute, "name")) {
        const Part* other = out_.findPart(value.text);
        if (other && other != &part) return fail(value, "There are two parts \"" + value.text + "\"");
    }
    // The type of a column, on which its rows depend, stays as it is.
    if (isChange_ && part.kind == PartKind::column && (isSameName(attribute, "type") || isSameName(attribute, "scale")))
        return fail(name, "The type of a column can't be changed");
    assignTo(part, attribute, name, value);
}

// After the bracket that ends something new.
void Reader::check(const Target& target, const Token& name) {
    if (failed()) return;
    if (target.kind == Target::part && out_.parts[target.index].kind == PartKind::column &&
        out_.parts[target.index].name.empty())
        fail(name, "This column needs a name");
    if (target.kind == Target::argument && out_.arguments[target.index].name.empty())
        fail(name, "This argument needs a name");
}

}   // namespace

Mistake read(std::string_view text, Description& out) {
    Description description;
    Mistake mistake = Reader(text, description, false).run();
    if (mistake) return mistake;
    arrange(description);
    out = std::move(description);
    return {};
}

bool setAttribute(Description& description, std::string_view name, std::string_view value) {
    const Attribute<Description>* attribute = findAttribute(description, name);
    return attribute && setValue(description, *attribute, value).empty();
}

Mistake modify(Description& description, std::string_view text) {
    Description changed = description;
    Mistake mistake = Reader(text, changed, true).run();
    if (mistake) return mistake;
    arrange(changed);
    description = std::move(changed);
    return {};
}

}   // namespace presentation
