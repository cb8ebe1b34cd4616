// Reads whole texts and changes. Both are items with paths; a change finds what is there, where a whole text makes new parts.

#include "text/paths.h"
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
    template <class Owner>
    void take(Owner& owner, const Attribute<Owner>& attribute, const Token& value);
    void change(const std::string& path, const Token& name, const Token& value);
    void checkName(const Part* owner, const Token& value);
    void checkGroupName(const void* owner, const Token& value);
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
    if (opens && isSameName(name.text, "group")) {
        if (out_.groups.size() == most_groups) return fail(name, "There are too many groups"), false;
        return target = {Target::group, out_.addGroup() - 1, ""}, true;
    }
    if (opens && newPart(target, name, out_.bandOf(BandKind::detail))) return true;
    fail(name, "\"" + name.text + "\" is no part of a presentation");
    return false;
}

bool Reader::enter(Target& target, const Token& name, bool opens) {
    if (!isChange_ && target.kind == Target::whole && target.prefix.empty()) return enterWhole(target, name, opens);
    if (!isChange_ && target.kind == Target::whole && opens && target.prefix == "retrieve." &&
        isSameName(name.text, "arg")) {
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
    if (target.kind == Target::band && opens && target.prefix.empty() && newPart(target, name, target.index))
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
    take(owner, *found, value);
}

template <class Owner>
void Reader::take(Owner& owner, const Attribute<Owner>& attribute, const Token& value) {
    const std::string expected = setValue(owner, attribute, value.text);
    if (!expected.empty())
        fail(value, "\"" + std::string(attribute.name) + "\" is " + expected + ", not \"" + value.text + "\"");
}

// Parts and groups are found by their names. One of a group also begins an item, so it is none of those that others begin with.
void Reader::checkName(const Part* owner, const Token& value) {
    if (value.text.empty() && owner->kind == PartKind::column) fail(value, "A column needs a name");
    const Part* part = out_.findPart(value.text);
    if (part && part != owner) fail(value, "There are two parts \"" + value.text + "\"");
}
void Reader::checkGroupName(const void* owner, const Token& value) {
    for (const Group& group : out_.groups)
        if (&group != owner && isSameName(group.name, value.text))
            fail(value, "There are two groups \"" + value.text + "\"");
    for (const std::string_view taken :
         {"rowscape", "retrieve", "update", "sort", "filter", "header", "detail", "footer", "group", "column",
          "compute", "text", "line", "picture", "button", "graph", ""})
        if (isSameName(taken, value.text)) fail(value, "A group can't be named \"" + value.text + "\"");
}

// A change: the whole path tells what is meant.
void Reader::change(const std::string& path, const Token& name, const Token& value) {
    const bool isFound = visitAttribute(out_, path, [&](auto& owner, const auto& attribute) {
        using Owner = std::remove_cvref_t<decltype(owner)>;
        if constexpr (std::is_same_v<Owner, Part>) {
            if (attribute.name == "name") checkName(&owner, value);
            // The type of a column, on which its rows depend, stays as it is.
            if (owner.kind == PartKind::column && (attribute.name == "type" || attribute.name == "scale"))
                fail(name, "The type of a column can't be changed");
        }
        if constexpr (std::is_same_v<Owner, Group>)
            if (attribute.name == "name") checkGroupName(&owner, value);
        if (!failed()) take(owner, attribute, value);
    });
    if (!isFound) fail(name, "There is no \"" + path + "\" in this presentation");
}

void Reader::assign(const Target& target, const Token& name, const Token& value) {
    const std::string attribute = target.prefix + name.text;
    if (isChange_) return change(attribute, name, value);
    switch (target.kind) {
    case Target::whole: return assignTo(out_, attribute, name, value);
    case Target::band: return assignTo(out_.bands[target.index], attribute, name, value);
    case Target::group:
        if (isSameName(attribute, "name")) checkGroupName(&out_.groups[target.index], value);
        return assignTo(out_.groups[target.index], attribute, name, value);
    case Target::argument: return assignTo(out_.arguments[target.index], attribute, name, value);
    case Target::choice: return assignTo(out_.parts[target.index].values.back(), attribute, name, value);
    case Target::part: break;
    }
    Part& part = out_.parts[target.index];
    if (isSameName(attribute, "name")) checkName(&part, value);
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
    makeRoom(description, changed);
    description = std::move(changed);
    return {};
}

}   // namespace presentation
