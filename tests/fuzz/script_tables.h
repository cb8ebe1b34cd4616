// What random scripts consist of (script_maker.cpp): words for each type, and the variables that are always there.
//
// Types are letters:
//
//   i integer   l long    r real     m decimal      s text         c char      D date   T datetime   o, y n_base, n_child
//   u uint      w ulong   d double   q decimal(2)   k short text   b boolean   t time   B blob       p, P structures
//   a any       e enumeration        # some number        * something that String can show
//
// In a template, a letter behind `%` stands for an expression of that type, `%A` for one that may have any value, and `?` for a
// comparison. Choices are parted by bars.

#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace script_tables {

// The views point at string literals, which live as long as the program, so the tables can be
// constexpr and need no copies. No alternative may contain a bar itself, since a bar always begins
// the next one.
struct Choices {
    char type;
    std::string_view texts;
};

// The defaults let the tables below write {"n", 'l'} for a plain variable that is no array. None
// of them sets isConstant.
struct Variable {
    std::string name;
    char type;
    std::string shape = "";   // of an array: "[]", "[3]", "[2, 0 to 2]"
    bool isConstant = false;
};
using Variables = std::vector<Variable>;

// Both s and k are declared as "string": being short is a matter of the expressions chosen for k,
// not of the declared type. The template letters A, # and * have no entry, so they can't be looked
// up here as the type of a variable.
inline const std::map<char, std::string> type_names = {
    {'i', "integer"}, {'u', "uint"},       {'l', "long"},     {'w', "ulong"},  {'r', "real"}, {'d', "double"},
    {'m', "decimal"}, {'q', "decimal(2)"}, {'s', "string"},   {'k', "string"}, {'c', "char"}, {'b', "boolean"},
    {'D', "date"},    {'t', "time"},       {'T', "datetime"}, {'a', "any"},    {'B', "blob"}, {'o', "n_base"},
    {'y', "n_child"}, {'p', "s_inner"},    {'P', "s_outer"},  {'e', "colour"}};
// A letter that is repeated is likelier when one position is picked evenly: in `numbers`, l has 4
// of 13 places and q has 1. `all_types` holds each letter of type_names at least once, so a type
// added there has to be added here as well.
constexpr std::string_view numbers = "illllwuddrmmq", shown = "iulwrdmqssscbDtTa",
                           all_types = "iullwrddmmqsskkcbbDtTaaBooypPe";

// Many values lie at or just beyond a limit: 32767 and 32768 for signed 16 bits, 2147483647 and
// 2147483648 for signed 32 bits, 16777217 as the first whole number that a 32-bit float can't
// hold. Neighbouring raw strings are joined without anything between them, so a piece that goes on
// in the next line must end with a bar, or two choices become one. There is no row for k or a.
constexpr Choices literals[] = {
    {'i', R"(0|1|2|3|-1|7|255|32767|-32768)"},
    {'u', R"(0|1|5|32768|65535)"},
    {'l', R"(0|1|2|3|5|10|-1|-7|32768|70000|2147483647|-2147483647 - 1)"},
    {'w', R"(0|1|9|2147483648|4294967295)"},
    {'r', R"(0|0.5|-2.25|1e30|1e-30|16777217|3.4028234663852886e38)"},
    {'d', R"(0|1|0.5|-2.5|1e-300|1e300|-1e100|0.1|4294967296.0|3.9999999999|-0.0|1e15|-3|)"
          R"(1.7976931348623157e308|9.2150000000001e18)"},
    {'m', R"(0|1|0.01|2.5|-1.005|999999999999999999|0.000000000000000001|12345678.9|-3|)"
          R"(Dec("0.000000000000000000000000000001")|Dec("1.5000000000"))"},
    {'q', R"(0|0.01|2.5|-1.25|1234567.89)"},
    {'s', R"(""|"a"|"Bc"|" x y "|"fourteen signs"|"fifteen letters"|"sixteen letters!"|)"
          R"("a text that is longer than every register"|"12"|"-3.5"|"2026-02-28"|)"
          R"("Größe 日本"|"é")"},
    {'c', R"("a"|"B"|" "|Char(0)|Char(255))"},
    {'b', R"(true|false)"},
    {'D', R"(Date("2026-02-28")|Date("1900-01-01")|Date("2999-12-31"))"},
    {'t', R"(Time("00:00:00")|Time("23:59:59")|Time("10:20:30.5"))"},
    {'T', R"(DateTime(Date("2026-02-28"), Time("10:20:30")))"},
    {'B', R"(Blob("")|Blob("abc"))"},
    {'e', R"(Red|Green|Blue)"},
    {'o', R"(Made(0)|Made(1))"},
    {'y', R"(Made(1))"},
    {'p', R"(Inner(3))"},
    {'P', R"(Outer(4))"},
};

// With 3 and 7 for its parts, "Max(%l, %i)" becomes "Max(3, 7)". Every alternative holds at least
// one placeholder, so templates alone never come to an end: whoever expands them must at some
// depth take a literal or a variable instead. Repeated alternatives, such as "%l|%l", are
// likelier. Mod within Fill and Space keeps their counts below 30 and 20. A # without % belongs to
// a number format.
constexpr Choices templates[] = {
    {'i', R"(Asc(%s)|IntLow(%l)|IntHigh(%l)|Year(%D)|Month(%D)|Day(%D)|Hour(%t)|Integer(%s)|Integer(%a)|)"
          R"(Sign(%#)|%#|%l|%i|(%i + 1))"},
    {'u', R"(%#|%l|%u|(%u + %u))"},
    {'l', R"((%l + %l)|(%i + %i)|(%l - %i)|(%l - %l)|(%l * %l)|(%i * %u)|Mod(%l, %l)|Min(%l, %l)|Max(%l, %i)|)"
          R"(Abs(%l)|(- %l)|Len(%s)|Len(%B)|Pos(%s, %k)|Pos(%s, %s, %l)|Long(%s)|Long(%a)|LastPos(%s, %c)|)"
          R"(LenW(%s)|LenW(%B)|PosW(%s, %k)|PosW(%s, %s, %l)|)"
          R"(DaysAfter(%D, %D)|SecondsAfter(%t, %t)|%#|%l|%l|(%l + 1)|(%l - 1)|Abs(%i)|Mod(%i, %i)|Int(%l / %l))"},
    {'w', R"((%w + %w)|(%w - %w)|(%w * %w)|Mod(%w, %w)|Max(%w, %w)|Min(%w, %u)|%#|%l|%w)"},
    {'r', R"((%r + %r)|(%r * %i)|(- %r)|(%r / %r)|(%r - %r)|%#|%r)"},
    {'d', R"((%d + %d)|(%d - %d)|(%d * %d)|(%d / %d)|(%l / %l)|(%d ^ %d)|(%l ^ %i)|Sqrt(%d)|Int(%d)|)"
          R"(Ceiling(%d)|Mod(%d, %d)|Abs(%d)|Min(%d, %d)|Max(%d, %l)|Sin(%d)|Exp(%d)|Log(%d)|Double(%s)|)"
          R"(Double(%a)|(- %d)|Fact(%i)|Pi(%d)|%#|%d|(%d * %l)|(%d + %i)|(%w / %w)|Abs(%r)|Int(%m))"},
    {'m', R"((%m + %m)|(%m - %m)|(%m * %m)|(%m / %m)|(%m * %l)|(%m + %i)|(%m / %l)|(%l - %m)|Round(%m, %i)|)"
          R"(Truncate(%m, %i)|Mod(%m, %m)|Abs(%m)|Min(%m, %m)|Max(%m, %l)|Dec(%s)|Dec(%a)|(- %m)|(%m ^ %i)|%#|)"
          R"(%m|%q)"},
    {'q', R"((%q + %q)|(%q * %m)|(%q - %l)|(%m / 3)|%m|%q)"},
    {'s', R"((%s + %k)|(%k + %s)|(%k + %k)|(%s + %c)|(%c + %s)|Upper(%s)|Lower(%s)|Trim(%s)|LeftTrim(%s)|)"
          R"(RightTrim(%s)|Left(%s, %l)|Right(%s, %l)|Mid(%s, %l)|Mid(%s, %l, %l)|String(%*)|String(%*)|)"
          R"(LeftW(%s, %l)|RightW(%s, %l)|MidW(%s, %l)|MidW(%s, %l, %l)|)"
          R"(String(%#, "#,##0.00")|Replace(%s, %l, %l, %k)|Reverse(%s)|%c|%k|%s|Fill(%k, Mod(%l, 30))|)"
          R"(Space(Mod(%l, 20))|String(%D, "yyyy-mm-dd")|WordCap(%s)|String(%a))"},
    {'k', R"(Left(%s, 16)|Mid(%s, 2, 15)|String(%#)|%k|%c|Trim(%k)|Upper(%k)|String(%b))"},
    {'c', R"(Char(%i)|%s|Char(%s)|%c|Mid(%s, %l, 1))"},
    {'b', R"((%# ? %#)|(%l ? %l)|(%l ? %l)|(%i ? %i)|(%w ? %w)|(%d ? %d)|(%m ? %m)|(%q ? %l)|(%s ? %s)|)"
          R"((%s ? %k)|(%c ? %c)|(%c ? %s)|(%D ? %D)|(%t ? %t)|(%T ? %T)|(%b = %b)|(%A ? %#)|(%A ? %k)|)"
          R"((%A = %a)|(%b and %b)|(%b or %b)|(not %b)|(%b and %b)|IsNull(%*)|IsNull(%s)|IsValid(%o)|(%o = %o)|)"
          R"((%o <> %o)|IsNumber(%s)|IsDate(%s)|(%B = %B)|(%e = %e)|(%e <> %e)|%b|(%i ? 0)|(%l ? 1)|(%d ? 0)|(%m ? 0)|)"
          R"((Mod(%l, 2) ? 0))"},
    {'D', R"(Date(%i, %i, %i)|RelativeDate(%D, %i)|Date(%T)|Date(%s)|%D)"},
    {'t', R"(Time(%i, %i, %i)|RelativeTime(%t, %l)|Time(%T)|%t)"},
    {'T', R"(DateTime(%D, %t)|%T)"},
    {'e', R"(%e)"},
    {'a', R"(%*|%*|%e|%#|%l|%m|%#|%d|%s|%o|(%A + %#)|(%A - %#)|(%A * %#)|(%A / %#)|(%A + %k)|(- %A)|%a|Abs(%A)|)"
          R"(Max(%A, %#))"},
    {'A', R"((%A + %#)|(%A - %#)|(%A * %#)|(%A / %#)|(%# + %A)|(%# - %A)|(%# * %A)|(%A + %A)|(%A - %A)|)"
          R"((%A * %A)|(- %A)|Abs(%A)|(%A + %k)|(%k + %A)|Min(%A, %#)|Max(%#, %A)|((%A * %#) + %#)|)"
          R"(((%A - %A) - %A)|Mod(%A, %#))"},
    {'B', R"(Blob(%s)|(%B + Blob(%k))|BlobMid(%B, %w, %w)|%B)"},
    {'o', R"(%o|%y|Made(%l))"},
    {'y', R"(%y|%o)"},
    {'p', R"(%p|Inner(%l))"},
    {'P', R"(%P|Outer(%l))"},
};

// None of these is a structure or an object, so a path through members ends here.
inline const Variables inner_members = {{"n", 'l'}, {"t", 's'}, {"q", 'q'}, {"i", 'i'}};
inline const Variables outer_members = {{"p", 'p'}, {"d", 'd'}, {"ia", 'i', "[3]"}, {"sa", 's', "[]"},
                                        {"v", 'a'}, {"o", 'o'}, {"m", 'm'},         {"pa", 'p', "[2]"}};
// The field fo is an n_base again, so fo.fo.fo and so on has no natural end. Code that follows
// members through membersOf has to limit the depth itself. The second dimension of fda begins at
// 0, so its indexes are 0, 1 and 2.
inline const Variables base_fields = {
    {"fi", 'i'},        {"fu", 'u'}, {"fl", 'l'},        {"fw", 'w'},         {"fr", 'r'},
    {"fd", 'd'},        {"fm", 'm'}, {"fq", 'q'},        {"fs", 's'},         {"fk", 'k'},
    {"fc", 'c'},        {"fb", 'b'}, {"fdate", 'D'},     {"ft", 't'},         {"fa", 'a'},
    {"fo", 'o'},        {"fp", 'p'}, {"fla", 'l', "[]"}, {"fsa", 's', "[3]"}, {"fda", 'd', "[2, 0 to 2]"},
    {"foa", 'o', "[]"}, {"fe", 'e'}, {"faa", 'a', "[]"}};
// The beginnings s, g and f keep shared variables, global variables and fields from hiding each
// other. Of these three lists, only this one has a variable of the outer structure, sp.
inline const Variables shared_variables = {{"sl", 'l'}, {"ss", 's'}, {"so", 'o'}, {"sm", 'm'},       {"sda", 'd', "[]"},
                                           {"sv", 'a'}, {"sb", 'b'}, {"sp", 'P'}, {"sea", 'e', "[]"}};
// The bounds of gia are written out: index 0 is valid there, and 3 is the last one.
inline const Variables global_variables = {
    {"gl", 'l'}, {"gs", 's'}, {"go", 'o'}, {"gd", 'd'},        {"gia", 'i', "[0 to 3]"},
    {"gv", 'a'}, {"gp", 'p'}, {"gq", 'q'}, {"gsa", 's', "[]"}, {"gw", 'w'}};
// An object of its own, since membersOf returns a reference, which must not refer to a temporary.
inline const Variables no_members;

// An n_child is given just the fields of n_base. An `any` counts as having no members, whatever it
// may hold at run time. The references stay valid for the whole run, so callers needn't copy the
// lists.
inline const Variables& membersOf(char type) {
    switch (type) {
    case 'p': return inner_members;
    case 'P': return outer_members;
    case 'o':
    case 'y': return base_fields;
    default: return no_members;
    }
}

}   // namespace script_tables
