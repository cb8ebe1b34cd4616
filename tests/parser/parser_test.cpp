/*
 * Checks the parser by writing its results as short texts or by looking into its tree. Expressions
 * are printed with a bracket around each operation, so that precedence shows in a plain
 * comparison. One sample source is both parsed whole and split into parts, and its line numbers
 * are part of what is expected. The remaining tests feed in broken scripts and compare the full
 * list of messages with their places, then count the routines to see that parsing went on after
 * the fault.
 */
#include "parser.h"

#include <gtest/gtest.h>

using namespace compiler;

namespace {

// An expression with a bracket around each operation: "(a + (b * c))".
std::string shown(const ExpressionPtr& expression);

// Calls `shown` for each item, which calls this again for indexes, arguments and array values; so
// the two go down the tree together. An empty list gives an empty text, as in "f()".
std::string listed(const std::vector<ExpressionPtr>& all) {
    std::string out;
    for (const ExpressionPtr& one : all) out += (out.empty() ? "" : ", ") + shown(one);
    return out;
}

std::string shown(const ExpressionPtr& expression) {
    // Indexed by the number of the operator, so the order must be that of the operator's
    // enumeration. "-" stands here twice: second as subtraction and last as the sign before a
    // single value.
    static constexpr const char* signs[] = {"+",  "-", "*",  "/",   "^",  "=",   "<>", "<",
                                            "<=", ">", ">=", "and", "or", "not", "-"};
    // std::visit needs an overload for each kind of expression, so a new kind doesn't compile
    // until it is given a text here.
    struct Show {
        std::string operator()(const NumberLiteral& it) { return it.digits; }
        std::string operator()(const TextLiteral& it) { return '"' + it.value + '"'; }
        std::string operator()(const BooleanLiteral& it) { return it.value ? "true" : "false"; }
        std::string operator()(const Name& it) { return it.name; }
        std::string operator()(const Member& it) { return shown(it.object) + "." + it.name; }
        std::string operator()(const Index& it) { return shown(it.array) + "[" + listed(it.positions) + "]"; }
        std::string operator()(const Call& it) {
            return std::string(it.isPosted ? "post " : "") + (it.isDynamic ? "dynamic " : "") +
                   (it.isEvent ? "event " : "") + (it.object ? shown(it.object) + "." : "") + it.name + "(" +
                   listed(it.arguments) + ")";
        }
        std::string operator()(const Unary& it) {
            return "(" + std::string(signs[int(it.op)]) + " " + shown(it.operand) + ")";
        }
        std::string operator()(const Binary& it) {
            return "(" + shown(it.left) + " " + signs[int(it.op)] + " " + shown(it.right) + ")";
        }
        std::string operator()(const Create& it) {
            return it.className ? "create using " + shown(it.className) : "create " + it.type.name;
        }
        std::string operator()(const ArrayValue& it) { return "{" + listed(it.items) + "}"; }
    };
    return std::visit(Show(), expression->what);
}

TEST(Parser, BindsOperatorsAndCalls) {
    // "-a ^ 2" shows that the power binds tighter than the sign before it, while "2 ^ -1" takes a
    // sign in the exponent. "a-b" without spaces is one name; only "- c" subtracts. In the text,
    // ~" is a quote, ~t a tab, ~065 the character with code 65, "A", and ~~ a single tilde. A line
    // break may stand inside brackets and braces.
    const std::pair<const char*, const char*> cases[] = {
        {"a + b * c ^ 2 - 1", "((a + (b * (c ^ 2))) - 1)"},
        {"-a ^ 2", "(- (a ^ 2))"},
        {"2 ^ -1 * 3", "((2 ^ (- 1)) * 3)"},
        {"a = 1 or b <> 2 and not c > 3", "((a = 1) or ((b <> 2) and (not (c > 3))))"},
        {"a-b - c", "(a-b - c)"},
        {"o.parts[i, 2].f(x, \"~\"~t~065~~\").size", "o.parts[i, 2].f(x, \"\"\tA~\").size"},
        {"post event o.part.Changed(5)", "post event o.part.Changed(5)"},
        {"Post(1) + Date(\"2026-12-23\")", "(Post(1) + Date(\"2026-12-23\"))"},
        {"create using name + \"x\"", "create using (name + \"x\")"},
        {"{1,\n 2 // two\n}", "{1, 2}"},
        {"(a +\nb)", "(a + b)"},
    };
    for (const auto& [text, tree] : cases) {
        Diagnostics diagnostics;
        const ExpressionPtr expression = parseExpression(text, "x", diagnostics);
        // A failed parse gives no expression to print, so the test stops here and shows the first
        // message instead.
        ASSERT_TRUE(expression) << text << ": " << (diagnostics.empty() ? "" : diagnostics.all()[0].message);
        EXPECT_EQ(shown(expression), tree);
    }
}

constexpr char whole_file[] = R"(forward
   global type Account from NonVisualObject
end forward

global type Account from NonVisualObject
   private string Owner = "nobody"
public:
   constant long Limit = 100
   privatewrite decimal(2) Balance, Old
   integer Marks[0 to 5, 3]
   event long Changed (decimal amount)
   event Closed () for kzm_close
end type
type ok from PushButton within Account
end type
shared variables
   long Count
end variables
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
public function decimal Pay (ref decimal amount, string notes[], ...) throws NoMoney, Closed
   if amount > Balance then throw create NoMoney else Balance -= amount
   for i = 1 to 10 step 2
      case i
      when 1, 3 to 5, > 9
         continue
      else
         exit
      end case
   end for
   repeat
      select name, id into :name:isNull, :o.id from customer
         where note = 'a; :b' using sqlca;
      i++; i--
   until done
   return Balance
end function
event ok.Clicked ()
   try
      event Changed(1)
   catch (Error e)
      halt now
   finally
      Clear()
   end try
end event
)";

TEST(Parser, ReadsAWholeFile) {
    Diagnostics diagnostics;
    const SourceFile file = parseFile(whole_file, "account.sru", diagnostics);
    // Reports each message before the checks below, which may stop the test and would hide the
    // cause.
    for (const Diagnostic& fault : diagnostics.all())
        ADD_FAILURE() << fault.at.line << ":" << fault.at.column << " " << fault.message;
    ASSERT_EQ(file.types.size(), 2u);
    // `Balance, Old` is one declaration but two fields, which makes five. `Old` is at index 3 and
    // must have got the `privatewrite` and the two places that are written once for both.
    ASSERT_EQ(file.types[0].fields.size(), 5u);
    EXPECT_EQ(file.types[0].fields[0].access, Access::private_access);
    EXPECT_EQ(file.types[0].fields[2].access, Access::public_access);
    EXPECT_EQ(file.types[0].fields[3].writing, Access::private_access);
    EXPECT_EQ(file.types[0].fields[3].type.places, 2);
    EXPECT_EQ(file.types[0].fields[4].shape.dimensions[0].lower, 0);
    EXPECT_EQ(file.types[0].events[1].token, "kzm_close");
    EXPECT_EQ(file.types[1].within, "Account");
    EXPECT_EQ(file.externals.at(0).alias, "puts");
    ASSERT_EQ(file.routines.size(), 2u);
    const Routine& pay = file.routines[0];
    EXPECT_TRUE(pay.head.takesMore && pay.head.arguments[1].shape.isArray && pay.head.throwing.size() == 2);
    EXPECT_EQ(pay.end.line, 38);
    ASSERT_EQ(pay.body.size(), 4u);
    // The `if` on one line has its `else` there too, without an `end if`.
    EXPECT_EQ(std::get<If>(pay.body[0].what).otherwise.size(), 1u);
    const Case& cases = std::get<Case>(std::get<For>(pay.body[1].what).body.at(0).what);
    EXPECT_EQ(cases.branches.at(0).choices.size(), 3u);
    // The `else` of a `case` is kept as a branch without choices.
    EXPECT_TRUE(cases.branches.at(1).choices.empty());
    const Repeat& loop = std::get<Repeat>(pay.body[2].what);
    const SqlStatement& sql = std::get<SqlStatement>(loop.body.at(0).what);
    EXPECT_EQ(shown(sql.transaction), "sqlca");
    // The hosts are :name, :isNull and :o.id. The second follows the first without a space and so
    // is its indicator. The ":b" inside the quoted text is no host, and the semicolon there
    // doesn't end the statement.
    ASSERT_EQ(sql.hosts.size(), 3u);
    EXPECT_TRUE(!sql.hosts[0].isIndicator && sql.hosts[1].isIndicator && !sql.hosts[2].isIndicator);
    // A host's offset counts from the start of the statement's text, not of the file.
    EXPECT_EQ(sql.text.substr(sql.hosts[2].offset, sql.hosts[2].length), ":o.id");
    // The `using` clause is kept apart as the transaction and is no longer in the text.
    EXPECT_TRUE(sql.text.ends_with("'a; :b'"));
    EXPECT_EQ(file.routines[1].owner, "ok");
}

TEST(Parser, SplitsAFileIntoItsParts) {
    std::string parts;
    for (const FilePart& part : splitFile(whole_file))
        parts += std::to_string(int(part.kind)) + ":" + std::to_string(part.firstLine) + "-" +
                 std::to_string(part.lastLine) + " ";
    EXPECT_EQ(parts, "1:1-3 2:4-13 2:14-15 4:16-18 6:19-21 7:22-38 7:39-47 ");
}

std::string repeated(int count, const char* text) {
    std::string all;
    while (count--) all += text;
    return all;
}

// An event that is called looks like the beginning of the next script.
TEST(Parser, TellsAMissingEndFromACall) {
    const std::pair<const char*, const char*> cases[] = {
        {" x = 1\n\nevent ok.Clicked ()\n x = 2\n", "4: expected 'end event' for line 1, found 'event'"},
        {" if a then\n  x = 1\nevent Typed (character key)\n x = 2\n",
         "4: expected 'end if' for line 2, found 'event'"},
        {" x = 1\n event ok.Clicked ()\n", ""},
        {" x = 1\nevent super.Open()\nevent ok.Moved(x, 1)\n", ""},
        {"event ok.Clicked()\nx = 1\nevent ok.Clicked()\n", ""},
    };
    for (const auto& [body, wanted] : cases) {
        Diagnostics diagnostics;
        const SourceFile file = parseFile(std::string("event Open ()\n") + body + "end event\n", "x", diagnostics);
        std::string found;
        for (const Diagnostic& fault : diagnostics.all())
            found += (found.empty() ? "" : "\n") + std::to_string(fault.at.line) + ": " + fault.message;
        EXPECT_EQ(found, wanted) << body;
        // Where a message is expected, the second event counts as a routine of its own; otherwise
        // it is a statement within the first.
        EXPECT_EQ(file.routines.size(), *wanted ? 2u : 1u) << body;
    }
}

TEST(Parser, TellsEachFaultOnceAndGoesOn) {
    // Depth and length have limits, which keep recursion from using up the stack. With "x = " in
    // front, column 504 is the 500th bracket; in the sum, column 8003 is the 2000th plus sign. The
    // rows below point into these two strings, so they must live as long as `cases`.
    const std::string brackets = "x = " + repeated(100000, "(") + "1" + repeated(100000, ")"),
                      sum = "x = 1" + repeated(100000, " + 1");
    const std::pair<const char*, const char*> cases[] = {
        {"if a > then\n x = 1\nend if", "2:8 expected a value, found 'then'"},
        {"if a > b\n x = 1\nend if", "2:9 expected 'then' after the condition, found the end of the line"},
        {"x = 5 y = 6", "2:7 expected the end of the statement, found 'y'"},
        {"x = f(1, 2", "2:11 expected ',' or ')', found the end of the line"},
        {"while true\n x = 1\n", "5:1 expected 'end while' for line 2, found 'end function'"},
        {"x = 1\nend if\nx = 2", "3:1 there is nothing that 'end if' could end"},
        {"else\nx = 1", "2:1 'else' doesn't belong here"},
        {"x = \"abc\ny = 2", "2:5 expected a value, found a text without its closing quote"},
        {"x = 'abc'", "2:5 expected a value, found a single quote (texts stand in double ones)"},
        {"x = 1 /* one\ny = 2", "2:7 expected the end of the statement, found a comment without its end"},
        {"x = 1 @ 2\nz = (", "2:7 expected the end of the statement, found '@'\n4:1 expected a value, found 'end'"},
        {"try\n x = 1\nend try", "4:1 expected 'catch' or 'finally', found 'end'"},
        {"long a[5 to 2]", "2:8 the upper bound lies below the lower one"},
        {"5 = x", "2:1 expected a statement, found '5'"},
        {brackets.c_str(), "2:504 this is nested too deeply"},
        {sum.c_str(), "2:8003 the expression is too long"},
    };
    for (const auto& [body, wanted] : cases) {
        Diagnostics diagnostics;
        // `g` stands behind the faulty function so that the count of two routines proves that the
        // parser found its way again.
        const std::string text =
            std::string("function long f ()\n") + body + "\nend function\nfunction long g ()\nend function";
        const SourceFile file = parseFile(text, "x", diagnostics);
        std::string found;
        for (const Diagnostic& fault : diagnostics.all())
            found += (found.empty() ? "" : "\n") + std::to_string(fault.at.line) + ":" +
                     std::to_string(fault.at.column) + " " + fault.message;
        EXPECT_EQ(found, wanted) << body;
        EXPECT_EQ(file.routines.size(), 2u) << body;
    }
}

}   // namespace

int main(int count, char** arguments) {
    // Takes the options meant for the test library out of the arguments, which is why it gets the
    // count by address.
    testing::InitGoogleTest(&count, arguments);
    return RUN_ALL_TESTS();
}
