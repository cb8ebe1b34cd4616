// The file level: types, variables, prototypes and routines.

#include "parser.h"

#include "statement_parser.h"

namespace compiler {

namespace {

bool isAccessWord(const Token& token) {
    return token.is("public") || token.is("protected") || token.is("private") || token.is("system");
}

Access accessOf(const Token& word) {
    if (word.is("public")) return Access::public_access;
    if (word.is("protected")) return Access::protected_access;
    return word.is("private") ? Access::private_access : Access::system_access;
}

class FileParser : StatementParser {
public:
    FileParser(std::string_view text, std::string_view file, Diagnostics& diagnostics)
        : StatementParser(text, file, diagnostics) {}

    SourceFile file() {
        SourceFile out;
        out.name = file_;
        while (peek().kind != TokenKind::text_end) {
            if (peek().endsStatement())
                take();
            else
                attempt([&] { part(out); });
        }
        return out;
    }

    ExpressionPtr singleExpression() {
        ExpressionPtr out;
        attempt([&] {
            out = expression();
            if (peek().kind == TokenKind::line_end) take();
            if (peek().kind != TokenKind::text_end) {
                out = nullptr;
                expected("the end of the expression");
            }
        });
        return out;
    }

private:
    void part(SourceFile& out) {
        if (atWord("forward") && atWord("prototypes", 1)) {
            out.prototypeOwners.push_back(prototypes(out.prototypes, false));
            return;
        }
        if (atWord("external") && atWord("prototypes", 1)) {
            prototypes(out.externals, true);
            return;
        }
        if (atWord("forward")) return forwards(out.forwards);
        if (atAnyOf({"global", "shared"}) && atWord("variables", 1)) {
            auto& target = atWord("global") ? out.globals : out.shared;
            return variableBlock(target);
        }
        if (atWord("type") || (atWord("global") && atWord("type", 1))) {
            out.types.push_back(type(true));
            return;
        }
        size_t word = 0;
        while (isAccessWord(peek(word)) || atWord("global", word)) ++word;
        if (!atAnyOf({"function", "subroutine", "event"}, word))
            expected("a type, variables, prototypes, a function or an event");
        out.routines.push_back(routine());
    }

    template <class Reading>
    void eachLine(Reading reading) {   // of a block
        while (!atWord("end") && peek().kind != TokenKind::text_end)
            if (peek().endsStatement())
                take();
            else
                attempt(reading);
    }

    void forwards(std::vector<Type>& out) {
        const Position begin = take().at;
        const Open open(*this, "forward");
        eachLine([&] { out.push_back(type(false)); });
        blockEnd("forward", begin);
    }

    // ---- types

    // Among the forward declarations a type has no members, and may do without its end.
    Type type(bool hasMembers) {
        Type out;
        out.at = peek().at;
        const size_t begin = peek().begin;
        out.isGlobal = takeWord("global");
        expectWord("type", out.isGlobal ? "after 'global'" : "at the beginning of a type");
        out.name = expectName("the name of the type");
        const Open open(*this, "type");
        attempt([&] {
            typeHead(out);
            expectStatementEnd();
        });
        while (peek().endsStatement() && peek().kind != TokenKind::text_end) take();
        if (hasMembers) members(out);
        if (hasMembers || (atWord("end") && atWord("type", 1))) blockEnd("type", out.at);
        out.text = {begin, lastEnd_};
        return out;
    }

    void typeHead(Type& out) {
        for (;;) {
            if (takeWord("from"))
                out.ancestor = typeName("the name of the ancestor");
            else if (takeWord("within"))
                out.within = expectName("the name of the class around it");
            else if (takeWord("autoinstantiate"))
                out.autoinstantiate = true;
            else if (takeWord("structure"))
                out.kind = TypeKind::structure;
            else if (takeWord("enumeration"))
                out.kind = TypeKind::enumeration;
            else
                return;
        }
    }

    void members(Type& out) {
        Access heading = Access::unstated;
        while (!atWord("end") && peek().kind != TokenKind::text_end) {
            if (peek().endsStatement()) {
                take();
                continue;
            }
            const bool isNextType = atWord("type") && atName(1) && (atWord("from", 2) || atWord("within", 2));
            if (isNextType || (atRoutineHead() && !atWord("event"))) return;   // the type's end is missing
            attempt([&] {
                if (out.kind == TypeKind::enumeration) {
                    const Position at = peek().at;
                    out.items.push_back({at, expectName("the name of an item")});
                } else if (isAccessWord(peek()) && atSign(":", 1)) {
                    heading = accessOf(take());
                    take();
                    return;
                } else if (takeWord("event")) {
                    out.events.push_back(eventHead());
                } else {
                    for (Variable& one : field(heading)) out.fields.push_back(std::move(one));
                }
                expectStatementEnd();
            });
        }
    }

    std::vector<Variable> field(Access heading) {
        Variable common;
        common.access = heading;
        const auto atField = [&] { return (atName() && atName(1)) || atTypedName(); };   // also `integer Step`
        while (!atField() || isAccessWord(peek()) || peek().lower == "constant" || isSplitAccess(peek().lower)) {
            const Token word = peek();
            if (word.kind == TokenKind::word && atSign("=", 1))
                fail(word.at, "the type is missing before '" + word.spelling + "', as in 'string Title = \"Orders\"'");
            if (isAccessWord(word))
                common.access = accessOf(word);
            else if (word.is("constant"))
                common.isConstant = true;
            else if (!splitAccess(word.lower, common))
                expected("the type and the name of a variable");
            take();
        }
        return variables(common);
    }

    static bool isSplitAccess(const std::string& word) {
        Variable unused;
        return splitAccess(word, unused);
    }

    static bool splitAccess(const std::string& word, Variable& out) {
        if (word == "privateread")
            out.reading = Access::private_access;
        else if (word == "protectedread")
            out.reading = Access::protected_access;
        else if (word == "systemread")
            out.reading = Access::system_access;
        else if (word == "privatewrite")
            out.writing = Access::private_access;
        else if (word == "protectedwrite")
            out.writing = Access::protected_access;
        else if (word == "systemwrite")
            out.writing = Access::system_access;
        else
            return false;
        return true;
    }

    // ---- variables of a file

    void variableBlock(std::optional<VariableBlock>& out) {
        const Token first = take();
        take();
        const Open open(*this, "variables");
        if (!out) out.emplace();
        expectStatementEnd();
        out->text.begin = peek().begin;
        eachLine([&] {
            Variable common;
            common.isConstant = takeWord("constant");
            for (Variable& one : variables(common)) out->variables.push_back(std::move(one));
            expectStatementEnd();
        });
        out->text.end = peek().begin;
        blockEnd("variables", first.at);
    }

    // ---- routines

    // The type that the last line names, if any.
    std::string prototypes(std::vector<Prototype>& out, bool areExternal) {
        const Position begin = take().at;
        take();
        const Open open(*this, "prototypes");
        Access heading = Access::unstated;
        std::string owner;
        eachLine([&] {
            if (isAccessWord(peek()) && atSign(":", 1)) {
                heading = accessOf(take());
                take();
                return;
            }
            owner.clear();
            Prototype one = head(owner);
            if (one.access == Access::unstated) one.access = heading;
            if (areExternal) origin(one);
            if (owner.empty()) out.push_back(std::move(one));   // other types of the file have their routines alone
            expectStatementEnd();
        });
        blockEnd("prototypes", begin);
        return owner;
    }

    void origin(Prototype& out) {
        for (;;) {
            if (atWord("library") || atWord("native")) {
                out.isNative = take().is("native");
                out.library = text("the name of the library");
            } else if (takeWord("rpcfunc"))
                out.isRemote = true;
            else if (takeWord("alias")) {
                expectWord("for", "after 'alias'");
                out.alias = text("the name in the library");
            } else
                break;
        }
        if (out.library.empty() && !out.isRemote) expected("'library', 'native' or 'rpcfunc'");
    }

    std::string text(std::string_view what) {
        if (peek().kind != TokenKind::text) expected(what);
        return take().spelling;
    }

    Routine routine() {
        Routine out;
        const Position begin = peek().at;
        const size_t beginsAt = peek().begin;
        std::string_view word = "function";
        if (!attempt([&] {
                out.head = head(out.owner);
                expectStatementEnd();
            }))
            out.head.at = begin;
        if (out.head.kind == RoutineKind::subroutine) word = "subroutine";
        if (out.head.kind == RoutineKind::event) word = "event";
        const Open open(*this, word);
        while (peek().kind == TokenKind::line_end) take();
        isIndented_ = peek().at.column > 1;
        out.body = block();
        out.end = peek().at;
        blockEnd(word, begin);
        out.text = {beginsAt, lineEndAfter(lastEnd_)};
        return out;
    }

    size_t lineEndAfter(size_t place) const {
        const size_t end = scanner_.source().find('\n', place);
        return end == std::string_view::npos ? scanner_.source().size() : end + 1;
    }

    Prototype head(std::string& owner) {
        Access access = Access::unstated;
        bool isGlobal = false;
        for (; isAccessWord(peek()) || atWord("global"); take())
            if (atWord("global"))
                isGlobal = true;
            else
                access = accessOf(peek());
        Prototype out;
        if (takeWord("event")) {
            out = eventHead(&owner);
        } else {
            out.kind = takeWord("subroutine") ? RoutineKind::subroutine : RoutineKind::function;
            if (out.kind == RoutineKind::function) {
                expectWord("function", "or 'subroutine'");
                out.result = typeName("the type of the result");
            }
            ownedName(out, &owner);
            argumentsAndExceptions(out);
        }
        out.access = access;
        out.isGlobal = isGlobal;
        return out;
    }

    Prototype eventHead(std::string* owner = nullptr) {
        Prototype out;
        out.kind = RoutineKind::event;
        if (atWord("type") && peek(1).kind == TokenKind::word && peek(2).kind == TokenKind::word) take();
        if (atTypedName()) out.result = typeName();
        ownedName(out, owner);
        if (atSign("(")) argumentsAndExceptions(out);
        if (takeWord("for")) out.token = expectName("the name of a system event");
        return out;
    }

    void ownedName(Prototype& out, std::string* owner) {
        out.at = peek().at;
        out.name = expectName("a name");
        if (!owner || !takeSign(".")) return;
        *owner = std::move(out.name);
        out.at = peek().at;
        out.name = expectName("a name after the point");
    }

    void argumentsAndExceptions(Prototype& out) {
        expectSign("(", "after the name");
        if (!takeSign(")")) {
            do {
                if (takeSign("...")) {
                    out.takesMore = true;
                    break;
                }
                out.arguments.push_back(argument());
            } while (takeSign(","));
            if (!takeSign(")")) expected(out.takesMore ? "')' after '...'" : "',' or ')'");
        }
        if (takeWord("throws")) do
                out.throwing.push_back(typeName("the class of an exception"));
            while (takeSign(","));
    }

    Argument argument() {
        Argument out;
        if (atTypedName(1)) {
            if (takeWord("ref"))
                out.passing = Passing::by_reference;
            else if (takeWord("readonly"))
                out.passing = Passing::read_only;
        }
        out.type = typeName("the type of an argument");
        out.at = peek().at;
        out.name = expectName("the name of the argument");
        out.shape = arrayShape();
        return out;
    }
};

// Where a part begins and what ends it; a routine ends with its own word.
struct PartHead {
    std::string_view first, second;
    PartKind kind;
    std::string_view end;
};
constexpr PartHead part_heads[] = {
    {"forward", "prototypes", PartKind::prototypes, "prototypes"},
    {"external", "prototypes", PartKind::externals, "prototypes"},
    {"forward", "", PartKind::forward, "forward"},
    {"global", "variables", PartKind::globals, "variables"},
    {"shared", "variables", PartKind::shared, "variables"},
    {"global", "type", PartKind::type, "type"},
    {"type", "", PartKind::type, "type"},
};

}   // namespace

SourceFile parseFile(const std::string& text, std::string_view name, Diagnostics& diagnostics) {
    return FileParser(text, name, diagnostics).file();
}

ExpressionPtr parseExpression(const std::string& text, std::string_view name, Diagnostics& diagnostics) {
    return FileParser(text, name, diagnostics).singleExpression();
}

std::vector<FilePart> splitFile(std::string_view text) {
    std::vector<FilePart> parts;
    Scanner scanner(text);
    int nextLine = 1;
    std::string end;   // of the part that is open
    PartKind kind = PartKind::rest;
    Token first = scanner.next();
    while (first.kind != TokenKind::text_end) {
        Token second = scanner.next();
        if (end.empty()) {
            for (const PartHead& head : part_heads)
                if (end.empty() && first.is(head.first) && (head.second.empty() || second.is(head.second)))
                    kind = head.kind, end = head.end;
            for (std::string_view word : {"function", "subroutine", "event"})
                if (end.empty() && first.is(word)) kind = PartKind::routine, end = word;
        } else if (first.is("end") && second.is(end)) {
            parts.push_back({kind, nextLine, first.at.line});
            nextLine = first.at.line + 1;
            end.clear();
            second = scanner.next();
        }
        first = std::move(second);
    }
    const int lastLine = first.at.line - (first.at.column == 1 ? 1 : 0);
    if (nextLine <= lastLine) parts.push_back({end.empty() ? PartKind::rest : kind, nextLine, lastLine});
    return parts;
}

}   // namespace compiler
