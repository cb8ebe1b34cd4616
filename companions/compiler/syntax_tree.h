// A source text as a tree: what the parser writes and the checker reads.
//
// The nodes say only what stands in the text. No name is looked up and no type is known yet: `Account` in an
// expression is a name, whether it turns out to be a variable or a class. Names keep the case they were
// written in. Every node that a message can speak of has its position; a block that is stored as text has its
// extent in the file.

#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "diagnostics.h"

namespace compiler {

// From the first byte to the one after the last, in the text given to `parseFile`.
struct Extent {
    size_t begin = 0;
    size_t end = 0;
};

// ---- types ------------------------------------------------------------------------------------------

// string, decimal(2), blob(100), Account
struct TypeName {
    Position at;
    std::string name;
    int places = -1;   // of a decimal; -1: as many as the value has
    int length = 0;    // of a blob; 0: any
};

// [5] is 1 to 5; [0 to 5, 3] has two dimensions
struct Dimension {
    long lower = 1;
    long upper = 0;
};

struct ArrayShape {
    bool isArray = false;
    std::vector<Dimension> dimensions;   // none: [] grows
};

// ---- expressions --------------------------------------------------------------------------------------

struct Expression;
using ExpressionPtr = std::unique_ptr<Expression>;

enum class Operator {
    add,
    subtract,
    multiply,
    divide,
    power,
    equal,
    not_equal,
    less,
    less_equal,
    greater,
    greater_equal,
    logical_and,
    logical_or,
    logical_not,   // one operand
    negate,        // one operand
};

struct NumberLiteral {
    std::string digits;   // as written: 12, 1.5, 2e3
};

struct TextLiteral {
    std::string value;   // without quotes, with ~n and the like resolved
};

struct BooleanLiteral {
    bool value;
};

// A variable, a class or an enumerated value; also this, parent and super, in lower case.
struct Name {
    std::string name;
};

struct Member {   // object.name
    ExpressionPtr object;
    std::string name;
};

struct Index {   // array[i, j]
    ExpressionPtr array;
    std::vector<ExpressionPtr> positions;
};

// f(x), o.f(x), event o.Changed(5), dynamic o.f(x), post o.f(x); also Date("2026-12-23") and the like.
struct Call {
    ExpressionPtr object;   // null: without one. super.f(x) has the name super.
    std::string name;
    std::vector<ExpressionPtr> arguments;
    bool isEvent = false;
    bool isDynamic = false;
    bool isPosted = false;
};

struct Unary {
    Operator op;
    ExpressionPtr operand;
};

struct Binary {
    Operator op;
    ExpressionPtr left;
    ExpressionPtr right;
};

struct Create {   // create Account, create using name
    TypeName type;
    ExpressionPtr className;   // not null for `using`; `type` is empty then
};

struct ArrayValue {   // {1, 2, 3}
    std::vector<ExpressionPtr> items;
};

struct Expression {
    Position at;   // of an operator: the operator itself; of a call and a member: the name
    std::variant<NumberLiteral, TextLiteral, BooleanLiteral, Name, Member, Index, Call, Unary, Binary, Create,
                 ArrayValue>
        what;
    int height = 1;             // of the tree below it
    bool isReference = false;   // an argument after `ref`, which an outside object may change
};

// ---- embedded SQL ---------------------------------------------------------------------------------------

// A variable with a colon within the text of an SQL statement.
struct HostVariable {
    size_t offset = 0;   // of the colon in `SqlStatement::text`
    size_t length = 0;   // with the colon
    ExpressionPtr variable;
    bool isIndicator = false;   // follows another one directly: :name:isNull, :name indicator :isNull
};

struct SqlStatement {
    std::string text;                  // from the first word on, without `using sqlca` at the end and the `;`
    std::vector<HostVariable> hosts;   // in the order of the text
    ExpressionPtr transaction;         // after the last `using`; null: sqlca
};

// ---- statements -----------------------------------------------------------------------------------------

struct Statement;
using Block = std::vector<Statement>;

enum class Access { unstated, public_access, protected_access, private_access, system_access };

// A variable wherever it stands: a local one, a global or shared one, a field.
struct Variable {
    Position at;
    TypeName type;
    std::string name;
    ArrayShape shape;
    ExpressionPtr initial;   // null: the type's own start value
    bool isConstant = false;
    // Only for fields. `access` is the heading's or the variable's own word.
    Access access = Access::unstated;
    Access reading = Access::unstated;   // privateread and the like
    Access writing = Access::unstated;
};

struct Declaration {   // long i, total = 5
    std::vector<Variable> variables;
};

enum class Assigning { plain, add, subtract, multiply };

struct Assignment {   // target = value, += and the like
    ExpressionPtr target;
    Assigning how = Assigning::plain;
    ExpressionPtr value;
};

struct Step {   // i++, i--
    ExpressionPtr target;
    bool up = true;
};

struct CallStatement {
    ExpressionPtr call;
};

struct Branch {
    ExpressionPtr condition;
    Block body;
};

struct If {
    std::vector<Branch> branches;   // if, then each elseif
    Block otherwise;
};

struct For {
    ExpressionPtr variable;
    ExpressionPtr from;
    ExpressionPtr to;
    ExpressionPtr step;   // null: 1
    Block body;
};

struct While {
    ExpressionPtr condition;
    Block body;
};

struct Repeat {   // until the condition holds
    Block body;
    ExpressionPtr condition;
};

struct Choice {   // 1 — 3 to 9 — > 100
    Operator compared = Operator::equal;
    ExpressionPtr value;
    ExpressionPtr upper;   // not null for `to`
};

struct When {
    Position at;
    std::vector<Choice> choices;   // none: else
    Block body;
};

struct Case {
    ExpressionPtr value;
    std::vector<When> branches;
};

struct Catch {
    Position at;
    TypeName type;
    std::string name;
    Block body;
};

struct Try {
    Block body;
    std::vector<Catch> clauses;
    bool hasFinally = false;
    Block finally;
    Position finallyAt;
};

struct Exit {};
struct Continue {};

struct Return {
    ExpressionPtr value;   // null: none
};

struct Throw {
    ExpressionPtr exception;
};

struct Destroy {
    ExpressionPtr object;
};

struct Halt {
    bool now = false;   // without the application's Close event
};

struct Statement {
    Position at;
    int lastLine = 0;   // of `end if` and the like; the statement's own line when it has no end
    std::variant<Declaration, Assignment, Step, CallStatement, If, For, While, Repeat, Case, Try, Exit, Continue,
                 Return, Throw, Destroy, Halt, SqlStatement>
        what;
};

// ---- routines ---------------------------------------------------------------------------------------------

enum class Passing { by_value, by_reference, read_only };

struct Argument {
    Position at;
    Passing passing = Passing::by_value;
    TypeName type;
    std::string name;
    ArrayShape shape;
};

enum class RoutineKind { function, subroutine, event };

// The head of a routine, as it stands before a body, among the prototypes, or in a type.
struct Prototype {
    Position at;
    RoutineKind kind = RoutineKind::function;
    Access access = Access::unstated;   // its own word or the heading's
    bool isGlobal = false;              // global function
    TypeName result;                    // empty name: none
    std::string name;
    std::vector<Argument> arguments;
    bool takesMore = false;   // ...
    std::vector<TypeName> throwing;
    // Only among external prototypes.
    std::string library;
    bool isNative = false;   // it gets its arguments from the session, like the system's own functions
    bool isRemote = false;   // rpcfunc
    std::string alias;
    // Only of events in a type: `event open for kzm_open` has the token of a system event.
    std::string token;
};

struct Routine {
    Prototype head;
    std::string owner;   // `event ok.Clicked` and `function long ok.f()` belong to a type of the same file
    Block body;
    Position end;           // of `end function` and the like
    Extent text;            // from the head's first word to the line end after `end function`
    bool isAdded = false;   // by the compiler
};

// ---- a file -----------------------------------------------------------------------------------------------

enum class TypeKind { class_type, structure, enumeration };

struct EnumerationItem {
    Position at;
    std::string name;
};

struct Type {
    Position at;
    TypeKind kind = TypeKind::class_type;
    bool isGlobal = false;
    std::string name;
    TypeName ancestor;   // after `from`
    std::string within;
    bool autoinstantiate = false;
    std::vector<Variable> fields;   // of structures too
    std::vector<Prototype> events;
    std::vector<EnumerationItem> items;
    Extent text;
};

struct VariableBlock {
    std::vector<Variable> variables;
    Extent text;   // between the first and the last line
};

struct SourceFile {
    std::string name;   // for messages
    std::vector<Type> forwards;
    std::vector<Type> types;
    std::optional<VariableBlock> globals;
    std::optional<VariableBlock> shared;
    std::vector<Prototype> prototypes;
    std::vector<std::string> prototypeOwners;   // by block: the type that its lines name; empty for the main one
    std::vector<Prototype> externals;
    std::vector<Routine> routines;
};

}   // namespace compiler
