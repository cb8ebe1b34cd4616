// Expressions grow from templates (script_tables.h). Places are found by walking from a variable through members and items
// until the type fits. Texts grow by short ones only, and each loop and each function counts how often it runs, so that
// every script ends.

#include "script_maker.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <random>
#include <string_view>

#include "script_tables.h"

using namespace script_tables;

namespace {

using std::string;
using Texts = std::vector<string>;

// A routine that scripts can call, described once and shared by its definition and by call().
// `modes` runs parallel to `arguments`: an entry is empty for passing by value, or "ref " or
// "readonly " with the space that separates it from the type.
struct Function {
    string name;
    char result;
    Variables arguments;
    Texts modes;   // how each is passed
};

// Writes one set of script sources from a seed. Signatures are drawn first, then each class is
// written routine by routine: beginRoutine() fills variables_ with what is visible there,
// statement() and its helpers append lines to out_, and value(), place() and call() return pieces
// of expressions that mention only what variables_ and the signatures hold. Nesting ends because
// `depth` falls with each level. The writers share out_, variables_ and the flags below, so one
// routine must be finished and copied before the next one begins.
class Maker {
public:
    explicit Maker(uint32_t seed) : dice_(seed) {}

    Sources make() {
        // All signatures must exist before any body is written: every body may call the methods,
        // those of n_test the functions too, and oneOf() would divide by zero on an empty list.
        for (int i = 0; i < 5; ++i) functions_.push_back(signature("F" + std::to_string(i)));
        for (int i = 0; i < 3; ++i) methods_.push_back(signature("M" + std::to_string(i)));
        // A braced list is evaluated from left to right. That matters for testClass(), which sets
        // hasFunctions_ and clears canReturn_ without setting them back: a class written after it
        // would mention functions and shared variables as if it were n_test.
        return {{"n_app.sra", application()},
                {"colour.sru", "global type colour enumeration\n   Red\n   Green\n   Blue\nend type\n"},
                {"s_inner.srs", "global type s_inner structure\n" + declared(inner_members) + "end type\n"},
                {"s_outer.srs", "global type s_outer structure\n" + declared(outer_members) + "end type\n"},
                {"n_fault.sru", "global type n_fault from ApplicationException\nend type\n"},
                {"n_base.sru", baseClass()},
                {"n_child.sru", childClass()},
                {"n_test.sru", testClass()},
                {"show.srf",
                 "global function long Show (readonly string s)\n   if IsNull(s) then\n      print(\"null\")\n"
                 "   else\n      print(s)\n   end if\n   return 0\nend function\n"},
                {"made.srf",
                 "global function n_base Made (long n)\n   n_base made\n   if Mod(n, 2) = 0 then\n"
                 "      made = create n_base\n   else\n      made = create n_child\n   end if\n   return made\n"
                 "end function\n"},
                {"inner.srf",
                 "global function s_inner Inner (long n)\n   s_inner p\n   p.n = n\n"
                 "   p.t = \"a text in a structure\"\n   return p\nend function\n"},
                {"outer.srf",
                 "global function s_outer Outer (long n)\n   s_outer p\n   p.p.n = n\n   p.sa[2] = \"two\"\n"
                 "   return p\nend function\n"}};
    }

private:
    // Gives 0 to limit - 1. A limit of 0 is a division by zero, so whatever is chosen from must
    // have an item.
    uint32_t upTo(size_t limit) { return dice_() % static_cast<uint32_t>(limit); }
    // 0 never holds and 100 holds always, as upTo(100) ends at 99; constructor() relies on the
    // latter.
    bool chance(uint32_t percent) { return upTo(100) < percent; }
    template <class Items>
    const auto& oneOf(const Items& items) {
        // This refers to the item itself, not to a copy. An item that is listed several times is
        // chosen more often, which is how the tables and variables_ set their weights.
        return items[upTo(std::size(items))];
    }

    // Picks one of the alternatives that `|` separates in the first row for this type. The search
    // has no end mark, so a type without a row would run past the table.
    string oneOf(const Choices* table, char type) {
        while (table->type != type) ++table;
        // One more alternative than there are bars: "x|y|z" has two, so the number is 0 to 2, and
        // 2 drops "x|" and then "y|". After the last bar find() gives npos, and substr() takes all
        // that is left.
        uint32_t number = upTo(1 + static_cast<size_t>(std::ranges::count(table->texts, '|')));
        std::string_view rest = table->texts;
        for (; number; --number) rest.remove_prefix(rest.find('|') + 1);
        return string(rest.substr(0, rest.find('|')));
    }

    // ---- expressions

    string literal(char type) {
        // '#' stands for any type of number.
        if (type == '#') type = oneOf(numbers);
        // The last letter of `shown` is left out here, though value() may choose it.
        if (type == '*' || type == 'a') type = oneOf(shown.substr(0, shown.size() - 1));
        // Most fit every type: a constant that is too large for its place is a compile error.
        if (numbers.find(type) != string::npos && !chance(15)) return std::to_string(upTo(8));
        // A 'k' has no literals of its own and takes those of 's'.
        return oneOf(literals, type == 'k' ? 's' : type);
    }

    // An expression of the given type. '#' and '*' are first settled to a real type, so that
    // everything below sees one letter. Each way into a deeper expression, by template or by call,
    // lowers the depth, and at 0 only a place or a literal is left.
    string value(char type, int depth) {
        if (type == '#') type = oneOf(numbers);
        if (type == '*') type = oneOf(shown);
        if (type == 'A') {   // of that type while it is compiled, too
            if (depth > 0 && chance(25)) return filled(oneOf(templates, 'A'), depth - 1);
            const string found = depth > 0 && chance(30) ? call('a', depth) : place('a');
            // place() and call() give an empty text when they find nothing; the variable gv stands
            // in, since an empty operand would spoil the statement around it.
            return found.empty() ? "gv" : found;
        }
        // Even with depth left, about a third of the expressions stop here, so that short ones
        // occur at each level.
        if (depth <= 0 || chance(35)) {
            if (chance(75))
                if (string found = place(type); !found.empty()) return found;
            return literal(type);
        }
        // A call that finds no fitting routine falls through to a template.
        if (chance(12))
            if (string found = call(type, depth); !found.empty()) return found;
        return filled(oneOf(templates, type), depth - 1);
    }

    // Fills a template: '?' becomes a comparison, '%' and the letter after it a value of that
    // type, and the rest is copied. "Mod(%l, 4)" may become "Mod(5, 4)". A '%' needs a letter
    // behind it, as that letter is looked up in the tables.
    string filled(const string& text, int depth) {
        string out;
        for (size_t i = 0; i < text.size(); ++i)
            if (text[i] == '?')
                out += oneOf(comparisons_);
            else if (text[i] == '%')
                out += value(text[++i], depth);
            else
                out += text[i];
        return out;
    }

    // Writes one index for each dimension of a shape. In "[2, 0 to 2]" the loop runs for position
    // 0 and for the comma at 2, which gives two, such as "[1, 2]". Position 0 is the bracket and
    // only starts the first round.
    string index(const string& shape, bool writing) {
        const bool within = inIndex_;
        string out = "[";
        for (size_t comma = 0; comma != string::npos; comma = shape.find(',', comma + 1)) {
            if (comma) out += ", ";
            // Writing leaves out kinds 5 and 6. An arbitrary value as an index to write at could
            // make an open list huge, while reading there does no such harm. The flag is set after
            // the first draw, so the second and third dimensions are plain numbers as well.
            const uint32_t kind = inIndex_ ? 2 : upTo(writing ? 5 : 7);
            inIndex_ = true;   // one within another stays simple
            switch (kind) {
            case 0: out += filled("Mod(%l, 4)", 0); break;
            // The counter of the innermost for loop, when there is one. For writing it goes
            // through Mod with 5, as its bounds may be any value.
            case 1: out += counter_.empty() ? "2" : writing ? "Mod(" + counter_ + ", 5)" : counter_; break;
            case 5: out += upTo(3) ? "1" : value('l', 0); break;
            // Mostly 1 to 3, which the usual shapes have; one time in 14 it is 0 to 6, which may
            // lie outside.
            default: out += std::to_string(upTo(14) ? 1 + upTo(3) : upTo(7));
            }
        }
        // Put back rather than cleared: a nested call must leave the flag set for the index around
        // it.
        inIndex_ = within;
        return out + "]";
    }

    // Empty when none was found.
    string place(char type, std::string_view shape = "", bool writing = false) {
        // Each try starts at a random variable and takes at most five steps, where choosing an
        // item and choosing a member both count as one. With `codes` of shape "[]" and a wanted
        // 'l', the first step makes "codes[2]" and the second finds that it fits.
        for (int tries = 0; tries < 12; ++tries) {
            Variable at = oneOf(variables_);
            for (int steps = 0; steps < 5; ++steps) {
                // A 'k' may be read as an 's' but not written as one, because a long text must not
                // get into a place that counts as short.
                const bool fits = at.type == type || (!writing && type == 's' && at.type == 'k');
                if (fits && at.shape == shape && !(writing && at.isConstant) && (membersOf(type).empty() || chance(70)))
                    return at.name;
                // A list that does not fit as a whole is narrowed to one item, which has the same
                // type and no shape.
                if (!at.shape.empty()) {
                    at.name += index(at.shape, writing);
                    at.shape.clear();
                    continue;
                }
                const Variables& members = membersOf(at.type);
                if (members.empty()) break;
                const Variable& member = oneOf(members);
                if (steps && membersOf(member.type).size() > 15 && chance(80)) break;   // null, most of the time
                // Being constant passes on to a member only from 'p' and 'P', where the member is
                // part of the constant itself. A member of any other type may be written even when
                // the variable that leads to it may not.
                const bool isCopied = at.type == 'p' || at.type == 'P';
                at = {at.name + "." + member.name, member.type, member.shape, at.isConstant && isCopied};
            }
        }
        return "";
    }

    // Empty when no function fits, or no variable is there for an argument. Type 0 takes any result.
    string call(char type, int depth) {
        // Functions belong to n_test, so elsewhere the choice always falls on the methods, which
        // n_base declares and the other classes inherit.
        const bool isMethod = chance(50);
        const std::vector<Function>& known = isMethod || !hasFunctions_ ? methods_ : functions_;
        for (int tries = 0; tries < 6; ++tries) {
            const Function& one = oneOf(known);
            if (type && one.result != type) continue;
            // Three in four methods are called on some object. Where no object is found only the
            // dot remains, which the next line removes: the call then goes to the present object.
            string out = &known == &methods_ && chance(75) ? place('o') + "." : "";
            if (out == ".") out = "";
            out += one.name + "(";
            bool complete = true;
            for (size_t i = 0; i < one.arguments.size(); ++i) {
                const Variable& formal = one.arguments[i];
                // A ref argument needs a place that can be written, and a list needs a place of
                // the same shape; for the rest any expression will do. One argument that cannot be
                // had drops this try, and up to six are made.
                string argument = one.modes[i] == "ref " || !formal.shape.empty()
                                      ? place(formal.type, formal.shape, one.modes[i] == "ref ")
                                      : value(formal.type, depth - 1);
                complete = complete && !argument.empty();
                out += (i ? ", " : "") + argument;
            }
            if (complete) return out + ")";
        }
        return "";
    }

    // ---- statements

    void line(const string& text) { out_ += string(3 * indent_, ' ') + text + "\n"; }

    // Writes a head, an indented body and, if given, an end. The variables that the body declares
    // are forgotten afterwards by cutting variables_ to its old length, so a body may append to it
    // but never remove or reorder. `end` stays empty where a further clause follows, as after "if"
    // or "try".
    template <class Body>
    void block(const string& head, Body body, const string& end = "") {
        line(head);
        ++indent_;
        const size_t known = variables_.size();
        body();
        variables_.resize(known);
        --indent_;
        if (!end.empty()) line(end);
    }

    void statements(int depth) {
        for (uint32_t count = 1 + upTo(4); count; --count) statement(depth);
    }

    // Numbers go on through the whole routine and are not given back at the end of a block, so no
    // two names are alike, whatever their letters. counting() also relies on the digit at the end.
    string newName(char type) { return string(1, type) + std::to_string(++names_); }

    void declare(char type, string shape = "") {
        const string name = newName(type);
        const bool hasValue = shape.empty() && membersOf(type).empty() && chance(50);
        line(type_names.at(type) + " " + name + shape + (hasValue ? " = " + value(type, 1) : ""));
        // The other 15 percent stay without an object, so that using such a variable is tried too.
        if (shape.empty() && (type == 'o' || type == 'y') && chance(85))
            line(name + " = create " + (type == 'y' || chance(50) ? "n_child" : "n_base"));
        // Item 3 gives the open list some length, so that the usual indexes 1 to 3 find something.
        if (shape == "[]" && chance(80)) line(name + "[3] = " + value(type, 1));
        // Added last, so that the variable's own first value cannot mention it.
        variables_.push_back({name, type, std::move(shape)});
    }

    // The body of any loop. `turns` is one count for the whole routine, not one for each loop:
    // nested loops share the 12 passes, and once they are used up each further loop is left at its
    // first pass. The check comes first, so that no "continue" can skip it.
    void loop(int depth) {
        line("turns++");
        line("if turns > 12 then exit");
        inLoop_ += 1;
        statements(depth - 1);
        inLoop_ -= 1;
    }

    void counting(int depth) {
        const char type = oneOf(std::string_view("llllliuwdm"));
        string counter = place(type, "", true);
        // A name that ends in a digit and has no dot is a local or an argument such as arg0; an
        // item ends in a bracket. Other places are not used as counters: a new variable is
        // declared instead.
        const bool isLocal = !counter.empty() && isdigit(counter.back()) && counter.find('.') == string::npos;
        if (!isLocal || chance(50)) {
            counter = newName(type);
            line(type_names.at(type) + " " + counter);
            variables_.push_back({counter, type});
        }
        // Kept for after the loop, as index() uses the counter of the innermost one.
        const string before = std::exchange(counter_, counter);
        const bool isSigned = type != 'u' && type != 'w';
        // Unsigned types and 'i' get small constant bounds only. The others sometimes get any
        // value, and a step of any size; if such a loop does not end by itself, the count in
        // loop() ends it.
        const bool isSimple = !isSigned || type == 'i' || chance(70);
        const string from = isSimple ? std::to_string(upTo(4)) : value(type, 1);
        const string to = isSimple ? std::to_string(upTo(8)) : value(type, 1);
        constexpr const char* steps[] = {"", "", "", "", " step 2", " step -1", " step 1"};
        const string step = !isSigned ? "" : chance(10) ? " step " + value(type, 1) : oneOf(steps);
        block(
            "for " + counter + " = " + from + " to " + to + step, [&] { loop(depth); }, "end for");
        counter_ = before;
    }

    void choosing(int depth) {
        const char type = oneOf(std::string_view("lllisskcdmba"));
        const bool hasOrder = type != 'b';
        line("case " + value(type == 'a' ? 'A' : type, 1));
        for (uint32_t count = 1 + upTo(4); count; --count) {
            string choices = literal(type);
            if (chance(30)) choices += ", " + value(type, 0);
            // These two replace the list made above instead of adding to it, the later one last.
            // Both need an order, which 'b' lacks.
            if (hasOrder && chance(20)) choices = literal(type) + " to " + literal(type);
            // Begins at 1 to leave out "=", the first of comparisons_.
            if (hasOrder && chance(15)) choices = comparisons_[1 + upTo(5)] + " " + literal(type);
            block("when " + choices, [&] { statements(depth - 1); });
        }
        if (chance(50)) block("else", [&] { statements(depth - 1); });
        line("end case");
    }

    void guarded(int depth) {
        block("try", [&] { statements(depth - 1); });
        // None in 15 percent; the block then must have a "finally", which is why that one is
        // forced below.
        const uint32_t clauses = chance(85) ? 1 + upTo(2) : 0;
        constexpr const char* classes[] = {"RuntimeError", "RuntimeError", "RuntimeError", "DivideByZeroError"};
        if (clauses) {
            const string name = newName('e');
            block("catch (" + string(oneOf(classes)) + " " + name + ")", [&] {
                line("Show(\"error \" + String(" + name + ".Number) + \" in line \" + String(" + name + ".Line) + " +
                     name + ".GetText())");
                if (chance(40)) statements(depth - 1);
            });
        }
        // Catches what the throw in statement() creates; the clause above it takes only errors of
        // the runtime.
        if (clauses == 2) block("catch (n_fault " + newName('e') + ")", [&] { line("Show(\"fault\")"); });
        if (!clauses || chance(40))
            block("finally", [&] {
                // Nothing may jump out of a "finally", so exit, continue and return are switched
                // off for its statements. A loop inside it counts up from 0 again and may be left
                // as usual. Both values are put back afterwards, for the rest of the routine.
                const int loops = std::exchange(inLoop_, 0);
                const bool could = std::exchange(canReturn_, false);
                line("Show(\"finally\")");
                if (chance(50)) {   // after an error in it, such a block would go on in the middle of the statement
                    block("try", [&] { statements(depth - 1); });
                    const string name = newName('e');
                    block(
                        "catch (ThrownObject " + name + ")",
                        [&] { line("Show(\"caught \" + " + name + ".GetText())"); }, "end try");
                }
                inLoop_ = loops;
                canReturn_ = could;
            });
        line("end try");
    }

    // One gets what another one has, that of another type too, or a list. Any values get no lists of such, which would grow without end.
    void arrays(char type) {
        // The shape is drawn before the target, which must match it exactly. Whatever finds no
        // target or no source writes nothing.
        constexpr const char* shapes[] = {"[]", "[]", "[3]", "[2, 0 to 2]"};
        const string shape = oneOf(shapes), to = place(type, shape, true);
        const bool isNumber = numbers.find(type) != string::npos;
        char other = isNumber ? oneOf(numbers) : type == 'o' ? 'y' : type;
        string from;
        switch (upTo(6)) {
        case 0:
            // A list in braces has one dimension, so only "[]" and "[3]" take it; the longer shape
            // is passed over.
            if (shape.size() > 3) return;
            other = type == 'a' ? '*' : type;
            from = "{" + value(other, 1) + ", " + value(other, 0) + "}";
            break;
        case 1: from = place('a'); break;
        case 2:
            if (type == 'a') return;
            // The other direction: a variable of type 'a' receives a whole list.
            if (const string any = place('a', "", true), all = place(type, shape); !any.empty() && !all.empty())
                line(any + " = " + all);
            return;
        case 3: from = place(type == 'a' ? oneOf(all_types) : other, "[]"); break;
        default: from = place(type, shape);
        }
        if (!to.empty() && !from.empty()) line(to + " = " + from);
    }

    void assignment() {
        const char type = oneOf(all_types);
        if (chance(15)) return arrays(type);
        const string to = place(type, "", true);
        if (to.empty()) return;
        // Changes in place. With `chance(70) ? type : '#'` the right side is at times another type
        // of number, which makes the script convert.
        if (numbers.find(type) != string::npos && chance(40)) {
            constexpr const char* changes[] = {" += ", " += ", " -= ", " *= "};
            line(chance(40) ? to + (chance(60) ? "++" : "--")
                            : to + oneOf(changes) + value(chance(70) ? type : '#', 2));
        } else if (type == 's' && chance(40)) {
            // Only a 'k' is appended. With an 's' the text could be added to itself and would
            // double at each pass of a loop.
            line(to + " += " + value('k', 2));
        } else if ((type == 'o' || type == 'y') && chance(60)) {
            line(to + " = create " + (type == 'y' || chance(50) ? "n_child" : "n_base"));
        } else if (membersOf(type).empty() && chance(8)) {
            line("SetNull(" + to + ")");
        } else {
            line(to + " = " + value(type, 3));
        }
        if (chance(30)) show(to, type);
    }

    // Prints a value in a form that does not depend on where it lies: for objects whether they are
    // valid, for 'B' the length, for 'e' a comparison. Other types with members print nothing.
    void show(const string& from, char type) {
        if (type == 'o' || type == 'y')
            line("Show(\"valid \" + String(IsValid(" + from + ")))");
        else if (type == 'B')
            line("Show(String(Len(" + from + ")))");
        else if (type == 'e')
            line("Show(String(" + from + " = Green))");
        else if (membersOf(type).empty())
            line("Show(String(" + from + "))");
    }

    void statement(int depth) {
        // Numbers 0 to 9 are the statements with blocks inside; at depth 0 the draw starts at 10,
        // which ends the nesting. From 20 on it is an assignment, a third of all draws or half at
        // depth 0. Several cases write nothing when their condition fails, so a block may be
        // empty.
        switch (depth > 0 ? upTo(30) : 10 + upTo(20)) {
        case 0:
        case 1:
        case 2:
            block("if " + value('b', 2) + " then", [&] { statements(depth - 1); });
            if (chance(20)) block("elseif " + value('b', 1) + " then", [&] { statements(depth - 1); });
            if (chance(40)) block("else", [&] { statements(depth - 1); });
            line("end if");
            break;
        case 3:
        case 4:
        case 5: counting(depth); break;
        case 6:
            block(
                "while " + value('b', 2), [&] { loop(depth); }, "end while");
            break;
        case 7:
            block(
                "repeat", [&] { loop(depth); }, "until " + value('b', 2));
            break;
        case 8: choosing(depth); break;
        case 9: guarded(depth); break;
        case 10:
            if (inLoop_) line("if " + value('b', 1) + " then " + (chance(50) ? "exit" : "continue"));
            break;
        case 11:
            // Off in "finally" and in Run(), where an early return would skip the lines that reset
            // the variables.
            if (canReturn_ && chance(30)) line("if " + value('b', 1) + " then return " + value(result_, 1));
            break;
        case 12:
            if (chance(25)) line("if " + value('b', 1) + " then throw create n_fault");
            break;
        case 13:
            if (const string object = place('o'); !object.empty() && chance(40)) line("destroy " + object);
            break;
        case 14:
        case 15:
            if (const string text = call(0, 2); !text.empty()) line(text);
            break;
        case 16:
            // Told is called with a long and a string, as event() and baseClass() declare it; the
            // three must change together.
            if (const string object = place('o'); !object.empty())
                line(chance(50) ? "Show(String(dynamic " + object + ".Kind(" + value('#', 1) + ")))"
                                : "gl = event " + object + ".Told(" + value('l', 1) + ", " + value('s', 1) + ")");
            break;
        case 17: declare(oneOf(all_types)); break;
        case 18:
        case 19: {
            const char type = oneOf(shown);
            show(value(type, 3), type);
            break;
        }
        default: assignment();
        }
    }

    // ---- routines and classes

    Function signature(const string& name) {
        Function out{name, oneOf(all_types), {}, {}};
        constexpr const char* modes[] = {"", "", "ref ", "readonly "};
        constexpr const char* shapes[] = {"", "", "", "", "", "[]", "[3]"};
        for (uint32_t i = 0, count = upTo(4); i < count; ++i) {
            out.modes.push_back(oneOf(modes));
            out.arguments.push_back(
                {"arg" + std::to_string(i), oneOf(all_types), oneOf(shapes), out.modes.back() == "readonly "});
        }
        return out;
    }

    static string declared(const Variables& variables) {
        string out;
        for (const Variable& one : variables)
            out += "   " + type_names.at(one.type) + " " + one.name + one.shape + "\n";
        return out;
    }

    // Starts a routine whose head is already in out_: it sets what is visible and writes the first
    // declarations. The fields of n_base are there in each class, the shared variables only in
    // n_test. Arguments are entered four times to be chosen more often.
    void beginRoutine(const Variables& arguments, char result) {
        variables_ = global_variables;
        variables_.insert(variables_.end(), base_fields.begin(), base_fields.end());
        if (hasFunctions_) variables_.insert(variables_.end(), shared_variables.begin(), shared_variables.end());
        for (int i = 0; i < 4; ++i) variables_.insert(variables_.end(), arguments.begin(), arguments.end());
        result_ = result;
        indent_ = 1;
        names_ = 0;
        // Not entered in variables_, so no generated statement can change it and undo the limit on
        // loops.
        line("long turns");
        line("colour shade = Green");   // the names of its items are known then
        variables_.push_back({"shade", 'e'});
        if (chance(50)) return;
        line("long codes[] = {3, 100000, 2}");
        line("integer days[] = {31, 28, 32767}");
        line("double rates[] = {0.5, 100000, 2}");
        line("string names[] = {\"one\", \"\", \"a text that is too long for a cell\"}");
        // Marked constant, so they are only read and keep their contents.
        for (int i = 0; i < 6; ++i)
            variables_.insert(variables_.end(), {{"codes", 'l', "[]", true},
                                                 {"days", 'i', "[]", true},
                                                 {"rates", 'd', "[]", true},
                                                 {"names", 's', "[]", true}});
    }

    // Locals count several times: they are what scripts use most.
    void body(int count) {
        constexpr const char* shapes[] = {"", "", "", "", "", "", "[]", "[3]", "[2, 0 to 2]", "[2, 2, 2]"};
        // At least four declarations, each of which adds exactly one entry, so the last four
        // entries taken next are locals. They are copied out first, because a vector cannot insert
        // a range of itself.
        for (uint32_t i = 4 + upTo(5); i; --i) declare(oneOf(all_types), oneOf(shapes));
        const Variables locals(variables_.end() - 4, variables_.end());
        for (int i = 0; i < 6; ++i) variables_.insert(variables_.end(), locals.begin(), locals.end());
        for (int i = 0; i < count; ++i)
            if (chance(errorsCaught_))
                guarded(3);
            else
                statement(3);
    }

    // Writes a whole method or function; `before` is a line to run first, such as the call of the
    // inherited one.
    string routine(const Function& function, const string& before = "") {
        out_ = "public function " + type_names.at(function.result) + " " + function.name + " (";
        for (size_t i = 0; i < function.arguments.size(); ++i) {
            const Variable& one = function.arguments[i];
            out_ += (i ? ", " : "") + function.modes[i] + type_names.at(one.type) + " " + one.name + one.shape;
        }
        out_ += ") throws n_fault\n";
        beginRoutine(function.arguments, function.result);
        line("Calls++");
        // `Calls` is global and counts all routines together. From call 101 on each returns a
        // literal at once, so routines may call themselves and one another without running
        // forever.
        line("if Calls > 100 then return " + literal(function.result));
        if (!before.empty()) line(before);
        body(2 + static_cast<int>(upTo(8)));
        line("return " + value(function.result, 2));
        return out_ + "end function\n";
    }

    string constructor() {
        out_ = "event long Constructor ()\n";
        beginRoutine({}, 'l');
        line("Calls++");
        // Needed here too, since the body may create objects whose constructors run this same
        // code.
        line("if Calls > 100 then return 0");
        line("Show(\"Constructor \" + ClassName(this))");
        // Each statement of this body stands in a try block; afterwards the share goes back to the
        // 35 percent that other routines expect.
        errorsCaught_ = 100;
        if (chance(30)) body(2);
        errorsCaught_ = 35;
        line("return 0");
        return out_ + "end event\n";
    }

    string event() {
        out_ = "event long Told (long n, string s)\n";
        beginRoutine({{"n", 'l'}, {"s", 's'}}, 'l');
        line("Calls++");
        line("if Calls > 100 then return 0");
        body(3);
        line("return " + value('l', 2));
        return out_ + "end event\n";
    }

    // When an object ends that only a stack had is nobody's business: so this changes nothing.
    static string destructor() {
        return "event long Destructor ()\n   Show(\"Destructor \" + ClassName(this))\n   return 0\nend event\n";
    }

    string application() {
        return "global type n_app from Application\nend type\nglobal variables\n   long Calls\n" +
               declared(global_variables) +
               "end variables\nexternal prototypes\n   subroutine print (readonly string line) library \"libc.so.6\" "
               "alias "
               "for \"puts\"\nend prototypes\n";
    }

    // Kind exists for a long and for a double. The dynamic call in statement() passes any type of
    // number, and the text that comes back tells which of the two was taken.
    string baseClass() {
        string out = "global type n_base from NonVisualObject\n   event long Told (long n, string s)\n" +
                     declared(base_fields) + "end type\n";
        out +=
            "public function string Kind (long n)\n   return \"long\" + String(n)\nend function\n"
            "public function string Kind (double d)\n   return \"double\" + String(d)\nend function\n";
        for (const Function& one : methods_) out += routine(one);
        // Each of these starts out_ anew and returns a copy, so their results can be joined.
        return out + event() + constructor() + destructor();
    }

    // Overrides about three in five methods; two in five of these first call the inherited one
    // with their own arguments.
    string childClass() {
        string out = "global type n_child from n_base\nend type\n";
        for (const Function& one : methods_) {
            if (chance(40)) continue;
            string super = "super." + one.name + "(";
            for (size_t i = 0; i < one.arguments.size(); ++i) super += (i ? ", " : "") + one.arguments[i].name;
            out += routine(one, chance(40) ? super + ")" : "");
        }
        return out + (chance(50) ? event() : "") + (chance(50) ? destructor() : "");
    }

    // Must be written last, as it changes flags for good. Run() starts the whole script: it sets
    // the count of calls to 0, fills some variables, runs a long body in a try block that catches
    // whatever is thrown, and then resets the variables.
    string testClass() {
        hasFunctions_ = true;
        string out = "global type n_test from n_base\nend type\nshared variables\n" + declared(shared_variables) +
                     "end variables\n";
        for (const Function& one : functions_) out += routine(one);
        // A return inside the body would leave Run() before the variables are reset.
        canReturn_ = false;
        out_ = "public function long Run ()\n";
        beginRoutine({}, 'l');
        line("Calls = 0");
        line("gsa[3] = \"three\"");
        line("fla[4] = 4");
        for (const char* object : {"go", "so", "fo"})
            line(object + string(" = create n_") + (chance(50) ? "base" : "child"));
        errorsCaught_ = 90;
        block("try", [&] { body(12); });
        block("catch (RuntimeError e)",
              [&] { line("Show(\"ended by \" + String(e.Number) + \" in line \" + String(e.Line) + e.GetText())"); });
        block("catch (ThrownObject f)", [&] { line("Show(\"ended by \" + ClassName(f))"); });
        line("end try");
        // Nothing stays for the next call.
        for (const Variables* all : {&shared_variables, &global_variables})
            for (const Variable& one : *all) {
                // A fresh variable of the same type and shape holds the initial value, and
                // assigning it clears the old one, whatever its type.
                line(type_names.at(one.type) + " no_" + one.name + one.shape);
                line(one.name + " = no_" + one.name);
            }
        line("return 0");
        return out + out_ + "end function\n";
    }

    // "=" must stay first, since choosing() skips it by position.
    const Texts comparisons_ = {"=", "<>", "<", ">", "<=", ">="};
    std::mt19937 dice_;
    std::vector<Function> functions_, methods_;   // of the class n_test, and of all
    bool hasFunctions_ = false;                   // whether the present class is n_test

    // Of the routine that is being written.
    string out_, counter_;
    Variables variables_;
    size_t indent_ = 1;
    int names_ = 0, inLoop_ = 0;
    char result_ = 'l';
    uint32_t errorsCaught_ = 35;   // percent
    bool canReturn_ = true, inIndex_ = false;
};

}   // namespace

// Each call has a Maker of its own and the seed is the only source of chance, so one build gives
// the same scripts for the same seed.
Sources makeScripts(uint32_t seed) {
    return Maker(seed).make();
}
