// The language of expressions: reads a text into objects that work it out, and says what is wrong with it, and where.
//
// It is that of scripts. From weak to strong: or, and, not, comparisons, + and -, * and /, the minus sign, ^. A hyphen belongs to a name in
// scripts; here it ends that of a column, so `total-1` is a subtraction. The types of all parts are known from the beginning, but for
// functions of the application that nobody has looked up yet.
//
// Expressions may come from anywhere, so how deep they go is limited, and with it the stack that they need.

#include <algorithm>
#include <array>
#include <cctype>

#include "conversion.h"
#include "expressions/computed_parts.h"
#include "expressions/functions.h"
#include "expressions/operators.h"
#include "expressions/summaries.h"
#include "foundation/text/escapes.h"
#include "platform/blanks.h"
#include "rows/rows.h"
#include "text/attributes.h"
#include "text/scanner.h"

namespace presentation {

namespace {

constexpr uint32_t most_nested = 100;   // brackets and calls within each other, also over computed parts
constexpr uint32_t highest = 1500;      // of a chain such as `id = 1 or id = 2 or …`

class ColumnExpression final : public Expression {
public:
    ColumnExpression(uint32_t column, Type type) : column_(column), type_(type) {}

    Value value(const Moment& moment) override {
        if (moment.typed && moment.typedColumn == column_) return *moment.typed;
        if (!moment.rows) return Value::null(type_);
        const Place place = moment.place != no_place ? moment.place : moment.rows->placeOf(moment.row);
        const Value item = moment.rows->item(place, column_);
        return item.type == type_ ? item : Value::null(type_);
    }
    Type type() const override { return type_; }
    uint32_t column() const override { return column_; }

private:
    uint32_t column_;
    Type type_;
};

// A blob can't be compared or reckoned with, but an expression may ask whether there is one, and how long it is.
class BlobExpression final : public Expression {
public:
    explicit BlobExpression(uint32_t column) : blob_(column, Type::blob) {}
    Value value(const Moment& moment) override {
        return blob_.value(moment).isNull ? Value() : Value::of(std::string_view());
    }
    Type type() const override { return Type::text; }

private:
    ColumnExpression blob_;
};

class LengthOfBlob final : public Expression {
public:
    explicit LengthOfBlob(uint32_t column) : blob_(column, Type::blob) {}
    Value value(const Moment& moment) override {
        const Value blob = blob_.value(moment);
        return blob.isNull ? Value::null(Type::whole) : Value::of(int64_t{blob.length});
    }
    Type type() const override { return Type::whole; }

private:
    ColumnExpression blob_;
};

// Row, Page and PageCount. A row that a filter keeps back has no number, and a window no pages.
class NumberOfMoment final : public Expression {
public:
    explicit NumberOfMoment(int64_t (*read)(const Moment& moment)) : read_(read) {}
    Value value(const Moment& moment) override {
        const int64_t number = read_(moment);
        return number ? Value::of(number) : Value::null(Type::whole);
    }
    Type type() const override { return Type::whole; }

private:
    int64_t (*read_)(const Moment& moment);
};

class IsNull final : public Expression {
public:
    explicit IsNull(std::unique_ptr<Expression> of) : of_(std::move(of)) {}
    Value value(const Moment& moment) override { return Value::ofTruth(of_->value(moment).isNull); }
    Type type() const override { return Type::truth; }
    bool runsScripts() const override { return of_->runsScripts(); }

private:
    std::unique_ptr<Expression> of_;
};

// What it gave where it could be worked out.
class KeptExpression final : public Expression {
public:
    KeptExpression(std::shared_ptr<const KeptResults> kept, const KeptResults::Result& result)
        : kept_(std::move(kept)), result_(result) {}
    Value value(const Moment& moment) override {
        const Place place = moment.place != no_place ? moment.place
                            : moment.rows            ? moment.rows->placeOf(moment.row)
                                                     : no_place;
        return place < result_.values.size() ? result_.values[place] : Value::null(result_.type);
    }
    Type type() const override { return result_.type; }

private:
    std::shared_ptr<const KeptResults> kept_;
    const KeptResults::Result& result_;
};

// Knows for the whole expression which functions of the application it calls.
class WithFunctions final : public Expression {
public:
    WithFunctions(std::unique_ptr<Expression> of, std::vector<std::string> functions)
        : of_(std::move(of)), functions_(std::move(functions)) {}
    Value value(const Moment& moment) override { return of_->value(moment); }
    Type type() const override { return of_->type(); }
    std::vector<std::string> functionsOfApplication() const override { return functions_; }
    bool runsScripts() const override { return true; }

private:
    std::unique_ptr<Expression> of_;
    std::vector<std::string> functions_;
};

// A computed part that another one names: it gives what is seen in its own band. So a share of the group is `total / ofgroup`.
class InItsBand final : public Expression {
public:
    InItsBand(std::unique_ptr<Expression> of, uint32_t group) : of_(std::move(of)), group_(group) {}
    Value value(const Moment& moment) override {
        Moment own = moment;
        countGroup(own, group_);
        return of_->value(own);
    }
    Type type() const override { return of_->type(); }
    bool runsScripts() const override { return true; }   // that of the group may

private:
    std::unique_ptr<Expression> of_;
    uint32_t group_;
};

struct Fault {
    size_t place;
    std::string message;
};

// A part of the expression that has been read.
struct Read {
    std::unique_ptr<Expression> expression;
    bool isAny = false;   // its type isn't known yet
    uint32_t height = 1;
    uint32_t blob = 0;   // its column, when it is one
    Type type() const { return expression->type(); }
};

struct Sign {
    std::string_view spelling;
    Operator sign;
};
constexpr Sign disjunction[] = {{"or", Operator::either}};
constexpr Sign conjunction[] = {{"and", Operator::both}};
constexpr Sign comparisons[] = {{"<>", Operator::not_equal},     {"<=", Operator::less_equal},
                                {">=", Operator::greater_equal}, {"=", Operator::equal},
                                {"<", Operator::less},           {">", Operator::greater}};
constexpr Sign sums[] = {{"+", Operator::add}, {"-", Operator::subtract}};
constexpr Sign products[] = {{"*", Operator::multiply}, {"/", Operator::divide}};
constexpr std::span<const Sign> levels[] = {disjunction, conjunction, comparisons, sums, products};
constexpr size_t comparison_level = 2;

std::string_view wordFor(Type type) {
    switch (type) {
    case Type::text: return "a text";
    case Type::date: return "a date";
    case Type::time: return "a time";
    case Type::datetime: return "a date and time";
    case Type::truth: return "true or false";
    case Type::whole:
    case Type::decimal:
    case Type::real: return "a number";
    case Type::blob: return "a blob";
    }
    return "";
}

bool isLetter(char c) {
    return isOfName(c) || c == '%';
}
bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

// What computed parts share that an expression names, and that these name in turn.
struct Shared {
    const Description& description;
    const ExpressionRights& rights;
    std::vector<std::string> functions;       // of the application
    std::vector<const Part*> computedParts;   // that are being read
    uint32_t nested = 0;
    bool isInSummary = false;
    uint32_t summaries = 0;   // that have been read
};

class Reader {
public:
    Reader(std::string_view text, Shared& shared) : text_(text), shared_(shared) {}

    Read whole() {
        const std::shared_ptr<const KeptResults>& kept = shared_.rights.kept;
        if (const KeptResults::Result* result = kept ? kept->find(text_) : nullptr)
            return {std::make_unique<KeptExpression>(kept, *result)};
        Read read = expression();
        if (!isAtEnd()) unexpected("the end, or an operator such as + or =");
        return read;
    }
    std::vector<SortKey> keys() {
        std::vector<SortKey> keys;
        do {
            SortKey key;
            key.expression = expression().expression;
            key.isDescending = takeWord("desc");
            if (!key.isDescending) takeWord("asc");
            keys.push_back(std::move(key));
        } while (takeSign(","));
        if (!isAtEnd()) unexpected("a comma, asc or desc");
        return keys;
    }
    Read expression() {
        if (++shared_.nested > most_nested) fail(at_, "This goes too deep");
        Read read = binary(0);
        --shared_.nested;
        return read;
    }

private:
    [[noreturn]] void fail(size_t place, std::string message) const { throw Fault{place, std::move(message)}; }
    [[noreturn]] void unexpected(const std::string& expected) {
        skipBlanks();
        size_t end = at_;
        while (end < text_.size() && isLetter(text_[end])) ++end;
        if (end == at_ && end < text_.size()) ++end;
        const std::string found(text_.substr(at_, end - at_));
        fail(at_, "Expected " + expected + (found.empty() ? ", not the end" : ", not \"" + found + "\""));
    }

    bool mayCallApplication() const {
        const std::vector<std::string>* const known = shared_.rights.known;
        return shared_.rights.callsApplication || (known && std::ranges::find(*known, text_) != known->end());
    }

    // ---- signs and words

    void skipBlanks() {
        while (at_ < text_.size() && static_cast<uint8_t>(text_[at_]) <= ' ') ++at_;
    }
    bool isAtEnd() {
        skipBlanks();
        return at_ == text_.size();
    }
    bool takeSign(std::string_view sign) {
        skipBlanks();
        if (!text_.substr(at_).starts_with(sign)) return false;
        at_ += sign.size();
        return true;
    }
    bool takeWord(std::string_view word) {
        skipBlanks();
        const std::string_view rest = text_.substr(at_);
        if (!isSameName(rest.substr(0, word.size()), word) ||
            (rest.size() > word.size() && isLetter(rest[word.size()])))
            return false;
        at_ += word.size();
        return true;
    }
    const Sign* takeOne(std::span<const Sign> signs) {
        for (const Sign& sign : signs)
            if (std::isalpha(static_cast<uint8_t>(sign.spelling[0])) ? takeWord(sign.spelling)
                                                                     : takeSign(sign.spelling))
                return &sign;
        return nullptr;
    }

    Read binary(size_t level);
    Read unary();
    Read power();
    Read primary();
    Read number();
    Read text(char quote);
    Read name();
    Read column(uint32_t number) const;
    Read computed(const Part& part, size_t place);
    Read call(const std::string& name, size_t place);
    std::vector<Read> arguments();
    bool builtIn(const std::string& name, std::vector<Read>& arguments, size_t place, Read& out);
    Read combined(const Sign& sign, Read left, Read right, size_t place) const;

    std::string_view text_;
    size_t at_ = 0;
    Shared& shared_;
};

Read Reader::combined(const Sign& sign, Read left, Read right, size_t place) const {
    const bool hasTwo = right.expression != nullptr;
    const Type a = left.type(), b = hasTwo ? right.type() : a;
    Read read;
    read.isAny = (left.isAny || right.isAny) && sign.sign < Operator::equal;
    if (!left.isAny && !right.isAny && !resultType(sign.sign, a, b)) {
        const bool isLogical = sign.sign >= Operator::both;
        std::string what = std::string(wordFor(a));
        if (hasTwo && a != b) what += " and " + std::string(wordFor(b));
        fail(place, isLogical ? "On the sides of \"" + std::string(sign.spelling) + "\" stand conditions, not " + what
                              : "\"" + std::string(sign.spelling) + "\" doesn't fit " + what);
    }
    read.height = std::max(left.height, right.height) + 1;
    if (read.height > highest) fail(place, "This is too long");
    read.expression = operation(sign.sign, std::move(left.expression), std::move(right.expression));
    return read;
}

Read Reader::binary(size_t level) {
    if (level == std::size(levels)) return unary();
    skipBlanks();
    const size_t before = at_;
    if (level == comparison_level && takeWord("not")) {
        if (++shared_.nested > most_nested) fail(before, "This goes too deep");
        Read operand = binary(level);
        --shared_.nested;
        return combined({"not", Operator::opposite}, std::move(operand), {}, before);
    }
    Read left = binary(level + 1);
    for (;;) {
        skipBlanks();
        const size_t place = at_;
        const Sign* sign = takeOne(levels[level]);
        if (!sign) return left;
        if (level == comparison_level && takeSign("=")) fail(place, "Values are compared with =, not with ==");
        left = combined(*sign, std::move(left), binary(level + 1), place);
    }
}

Read Reader::unary() {
    skipBlanks();
    const size_t place = at_;
    if (takeSign("-")) {
        if (++shared_.nested > most_nested) fail(place, "This goes too deep");
        Read operand = unary();
        --shared_.nested;
        return combined({"-", Operator::negate}, std::move(operand), {}, place);
    }
    takeSign("+");
    return power();
}

Read Reader::power() {
    Read left = primary();
    for (;;) {
        skipBlanks();
        const size_t place = at_;
        if (!takeSign("^")) return left;
        skipBlanks();
        const bool hasSign = at_ < text_.size() && (text_[at_] == '-' || text_[at_] == '+');
        left = combined({"^", Operator::power}, std::move(left), hasSign ? unary() : primary(), place);
    }
}

Read Reader::primary() {
    if (isAtEnd()) unexpected("a value");
    const char c = text_[at_];
    if (isDigit(c) || (c == '.' && at_ + 1 < text_.size() && isDigit(text_[at_ + 1]))) return number();
    if (c == '"' || c == '\'') return text(c);
    if (takeSign("(")) {
        Read inside = expression();
        if (!takeSign(")")) unexpected("a closing bracket");
        return inside;
    }
    if (c == '#' || isLetter(c)) return name();
    unexpected("a value");
}

// Whole numbers, decimals with up to 18 digits, and others with an exponent.
Read Reader::number() {
    const size_t begin = at_;
    while (at_ < text_.size() && isDigit(text_[at_])) ++at_;
    bool isWhole = true, hasExponent = false;
    if (at_ + 1 < text_.size() && text_[at_] == '.' && isDigit(text_[at_ + 1])) {
        isWhole = false;
        for (++at_; at_ < text_.size() && isDigit(text_[at_]);) ++at_;
    }
    if (at_ < text_.size() && (text_[at_] == 'e' || text_[at_] == 'E')) {
        size_t digits = at_ + 1;
        if (digits < text_.size() && (text_[digits] == '-' || text_[digits] == '+')) ++digits;
        if (digits < text_.size() && isDigit(text_[digits])) {
            hasExponent = true;
            for (at_ = digits; at_ < text_.size() && isDigit(text_[at_]);) ++at_;
        }
    }
    const std::string_view digits = text_.substr(begin, at_ - begin);
    if (at_ < text_.size() && isLetter(text_[at_])) fail(begin, "This is neither a number nor a name");
    std::optional<Value> value;
    if (isWhole && !hasExponent) value = plainValue(digits, Type::whole);
    if (value && value->whole > UINT32_MAX) value.reset();
    if (!value && !hasExponent && digits.size() <= 19) value = plainValue(digits, Type::decimal);
    if (!value) value = plainValue(digits, Type::real);
    if (!value) fail(begin, "This number is too large");
    return {constant(*value)};
}

Read Reader::text(char quote) {
    const size_t begin = at_++;
    std::string value;
    while (at_ < text_.size() && text_[at_] != quote) {
        if (text_[at_] != '~' || at_ + 1 == text_.size())
            value += text_[at_++];
        else
            value += text::readEscaped(text_, at_);
    }
    if (at_ == text_.size()) fail(begin, "This text has no closing quote");
    ++at_;
    return {constant(Value::of(std::string_view(value)))};
}

// ---- names

Read Reader::column(uint32_t number) const {
    const Type type = shared_.description.columnPart(number).type;
    if (type == Type::blob) return {std::make_unique<BlobExpression>(number), false, 1, number};
    return {std::make_unique<ColumnExpression>(number, type)};
}

Read Reader::name() {
    const size_t begin = at_;
    if (text_[at_] == '#') ++at_;
    while (at_ < text_.size() && isLetter(text_[at_])) ++at_;
    const std::string_view first = text_.substr(begin, at_ - begin);
    const size_t afterFirst = at_;
    const Part* part = shared_.description.findPart(first);
    if (!part)   // a hyphen goes on with the name of a function
        while (at_ + 1 < text_.size() && text_[at_] == '-' && isLetter(text_[at_ + 1]))
            for (++at_; at_ < text_.size() && isLetter(text_[at_]);) ++at_;
    const std::string name(text_.substr(begin, at_ - begin));
    if (takeSign("(")) return call(name, begin);
    at_ = afterFirst;
    if (part && part->column) return column(part->column);
    if (part && part->kind == PartKind::compute) return computed(*part, begin);
    if (isSameName(first, "true") || isSameName(first, "false"))
        return {constant(Value::ofTruth(isSameName(first, "true")))};
    fail(begin,
         part ? "\"" + std::string(first) + "\" has no value" : "There is no column \"" + std::string(first) + "\"");
}

Read Reader::computed(const Part& part, size_t place) {
    if (std::ranges::find(shared_.computedParts, &part) != shared_.computedParts.end())
        fail(place, "\"" + part.name + "\" is computed from itself");
    shared_.computedParts.push_back(&part);
    const uint32_t before = shared_.summaries;
    Read read;
    try {
        read = Reader(part.value, shared_).whole();
    } catch (const Fault& fault) {
        fail(place, "In \"" + part.name + "\": " + fault.message);
    }
    shared_.computedParts.pop_back();
    if (shared_.summaries != before && !shared_.description.groups.empty())
        read.expression =
            std::make_unique<InItsBand>(std::move(read.expression), shared_.description.bands[part.band].group);
    return read;
}

std::vector<Read> Reader::arguments() {
    std::vector<Read> all;
    if (takeSign(")")) return all;
    do all.push_back(expression());
    while (takeSign(","));
    if (!takeSign(")")) unexpected("a comma or a closing bracket");
    return all;
}

// What functions can't do that get all their values before: those of the moment, of many rows, of one of two values.
bool Reader::builtIn(const std::string& name, std::vector<Read>& arguments, size_t place, Read& out) {
    struct OfMoment {
        std::string_view name;
        int64_t (*read)(const Moment& moment);
    };
    constexpr OfMoment ofMoment[] = {{"Row", [](const Moment& moment) { return int64_t{moment.row}; }},
                                     {"Page", [](const Moment& moment) { return int64_t{moment.page}; }},
                                     {"PageCount", [](const Moment& moment) { return int64_t{moment.pageCount}; }}};
    constexpr Sign ofNumbers[] = {{"Abs", Operator::absolute}, {"Ceiling", Operator::ceiling},
                                  {"Int", Operator::floor},    {"Mod", Operator::modulo},
                                  {"Min", Operator::smaller},  {"Max", Operator::larger}};
    const auto wants = [&](size_t count) {
        if (arguments.size() != count)
            fail(place,
                 name + " takes " + (count ? std::to_string(count) : "no") + (count == 1 ? " argument" : " arguments"));
    };
    for (const OfMoment& each : ofMoment)
        if (isSameName(each.name, name)) {
            wants(0);
            out = {std::make_unique<NumberOfMoment>(each.read)};
            return true;
        }
    if (const std::optional<Summary> kind = summaryNamed(name)) {
        wants(1);
        const Type type = arguments[0].type();
        if (kind <= Summary::average && !isNumber(type) && !arguments[0].isAny)
            fail(place, name + " takes a column with numbers, not " + std::string(wordFor(type)));
        out = {summary(*kind, std::move(arguments[0].expression)), arguments[0].isAny && kind != Summary::count,
               arguments[0].height + 1};
        return true;
    }
    for (const Sign& each : ofNumbers)
        if (isSameName(each.spelling, name)) {
            wants(each.sign == Operator::absolute || each.sign >= Operator::floor ? 1 : 2);
            for (const Read& argument : arguments)
                if (!argument.isAny && !isNumber(argument.type()))
                    fail(place, name + " takes numbers, not " + std::string(wordFor(argument.type())));
            out =
                combined(each, std::move(arguments[0]), arguments.size() > 1 ? std::move(arguments[1]) : Read(), place);
            return true;
        }
    if (isSameName(name, "Len") && arguments.size() == 1 && arguments[0].blob) {
        out = {std::make_unique<LengthOfBlob>(arguments[0].blob)};
        return true;
    }
    if (isSameName(name, "IsNull")) {
        wants(1);
        out = {std::make_unique<IsNull>(std::move(arguments[0].expression)), false, arguments[0].height + 1};
        return true;
    }
    if (!isSameName(name, "If")) return false;
    wants(3);
    const Type a = arguments[1].type(), b = arguments[2].type();
    if (!arguments[0].isAny && arguments[0].type() != Type::truth)
        fail(place, "If takes a condition first, not " + std::string(wordFor(arguments[0].type())));
    const bool isAny = arguments[1].isAny || arguments[2].isAny;
    if (!isAny && a != b && !(isNumber(a) && isNumber(b)))
        fail(place, "If gives one of two values of the same type, not " + std::string(wordFor(a)) + " or " +
                        std::string(wordFor(b)));
    out = {choice(std::move(arguments[0].expression), std::move(arguments[1].expression),
                  std::move(arguments[2].expression)),
           isAny, std::max({arguments[0].height, arguments[1].height, arguments[2].height}) + 1};
    return true;
}

Read Reader::call(const std::string& name, size_t place) {
    const bool isSummary = summaryNamed(name).has_value();
    if (isSummary && shared_.isInSummary) fail(place, name + " can't stand within another of its kind");
    shared_.isInSummary |= isSummary;
    shared_.summaries += isSummary;
    std::vector<Read> given = arguments();
    if (isSummary) shared_.isInSummary = false;
    Read read;
    if (builtIn(name, given, place, read)) return read;

    CallArguments handedOver;
    uint32_t height = 0;
    for (Read& each : given) {
        height = std::max(height, each.height);
        handedOver.push_back({std::move(each.expression), each.isAny});
    }
    std::string mistake;
    if (isSystemFunction(name)) {
        read.expression = systemCall(name, std::move(handedOver), shared_.rights.session, mistake);
    } else if (!mayCallApplication()) {
        mistake = "Here no function " + name + " can be called";
    } else {
        read.expression = applicationCall(name, std::move(handedOver), shared_.rights, read.isAny, mistake);
        if (std::ranges::find(shared_.functions, name) == shared_.functions.end()) shared_.functions.push_back(name);
    }
    if (!read.expression) fail(place, mistake);
    read.height = height + 1;
    return read;
}

std::unique_ptr<Expression> withFunctions(std::unique_ptr<Expression> expression, Shared& shared) {
    if (shared.functions.empty()) return expression;
    return std::make_unique<WithFunctions>(std::move(expression), std::move(shared.functions));
}

template <class Work>
auto reading(std::string_view text, const Description& description, const ExpressionRights& rights,
             std::string& mistake, Work work) -> decltype(work(std::declval<Reader&>(), std::declval<Shared&>())) {
    Shared shared{description, rights, {}, {}};
    Reader reader(text, shared);
    try {
        return work(reader, shared);
    } catch (const Fault& fault) {
        mistake = Scanner(text).placeOf({Token::fault, "", fault.place}) + ": " + fault.message;
        return {};
    }
}

}   // namespace

const KeptResults::Result* KeptResults::find(std::string_view expression) const {
    const auto found = std::ranges::find(results, expression, &Result::expression);
    return found == results.end() ? nullptr : &*found;
}

std::unique_ptr<Expression> compile(std::string_view text, const Description& description,
                                    const ExpressionRights& rights, std::string& mistake) {
    return reading(text, description, rights, mistake,
                   [](Reader& reader, Shared& shared) { return withFunctions(reader.whole().expression, shared); });
}

std::unique_ptr<Expression> compileCondition(std::string_view text, const Description& description,
                                             const ExpressionRights& rights, std::string& mistake) {
    if (platform::trimmed(text).empty()) return {};
    return reading(text, description, rights, mistake, [](Reader& reader, Shared& shared) {
        Read read = reader.whole();
        if (!read.isAny && read.type() != Type::truth)
            throw Fault{0, "A condition is true or false, not " + std::string(wordFor(read.type()))};
        return withFunctions(std::move(read.expression), shared);
    });
}

std::vector<SortKey> compileSort(std::string_view text, const Description& description, const ExpressionRights& rights,
                                 std::string& mistake) {
    if (platform::trimmed(text).empty()) return {};
    return reading(text, description, rights, mistake, [](Reader& reader, Shared& shared) {
        std::vector<SortKey> keys = reader.keys();
        keys[0].expression = withFunctions(std::move(keys[0].expression), shared);
        return keys;
    });
}

}   // namespace presentation
