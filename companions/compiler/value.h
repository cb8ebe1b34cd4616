// Expressions whose names and types are known: what the checker makes of the syntax tree, and the code generator
// turns into instructions.
//
// Every conversion is a node of its own, so an operation finds its operands in the type that it works in. Constants are
// converted and computed while the tree is made.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "diagnostics.h"
#include "engine/opcodes/opcodes.h"
#include "foundation/decimals/decimal.h"
#include "objmgr/classes/class_records.h"
#include "objmgr/classes/members.h"
#include "value_type.h"

namespace compiler {

struct Value;
using ValuePtr = std::unique_ptr<Value>;

enum class ValueKind {
    literal,
    variable,       // `storage` and `index`
    self,           // this
    outer,          // `index` objects up from this; 0xFFFF: the outermost
    field,          // of operand 0: `name`, and `index` in the object's image
    item,           // of the array operand 0, with a subscript for each dimension
    operation,      // `opcode` on the operands
    join,           // of two texts or blobs
    conversion,     // of operand 0
    call,           // `call`; operand 0 is the object, if the call has one
    creation,       // of the class `type`
    creationFrom,   // operand 0 is the name of the class
    list,           // an array of the operands
};

enum class Storage { local, argument /* by reference */, shared, global };

struct Literal {
    uint32_t word = 0;   // what the cell's word holds
    double number = 0;
    SH_DEC decimal{};
    SH_TIME time{};
    std::string text;                  // of an item of an enumeration, its name there
    uint16_t doubleFrom = type_none;   // of a double: the type it had before, whose word or decimal is still here
    bool hasDecimal = false;           // of a double as the source has it: `decimal` is the same number
    bool isTooLong = false;            // a whole number with more digits than a decimal
};

enum class CallKind {
    ofClass,   // a function without an object: system, global and external ones
    ofObject,
    ofAncestor,   // its routine on the present object
};

struct CallTarget {
    CallKind kind = CallKind::ofObject;
    uint16_t row = 0;
    ob_class_hndl type = no_class;   // the class with the function, or the ancestor
    uint16_t selector = 0;           // of a function without an object: the symbol of its script
    std::string name;                // of an event without its "+"
    // As the routine is declared, unless it is the system's: so it is found again in another version of its library.
    uint16_t member = member_routine;   // an OB_MEMBER_KIND
    std::string declaredName, signature;
    uint16_t flags = 0;   // call_posted and the like
    std::vector<OB_PASS_MODE> passing;
    bool runsScripts = true;   // or may: an event, a destructor
    // Of a function that reads a field: it stands for the field, and this one writes it. Empty when none does.
    bool readsField = false;
    std::string writer;
    // Of an array: the functions that give one item and the bounds, so that nobody needs the whole. Empty when there are none.
    std::string itemReader, lowerBound, upperBound;
    std::string itemWriter;
    ob_class_hndl namesIn =
        no_class;   // of a name that is looked up while the program runs: what it gives may be of this class
};

struct Value {
    ValueKind kind;
    Position at;
    ValueType type;
    std::vector<ValuePtr> operands;
    Literal literal;
    Storage storage = Storage::local;
    uint16_t index = 0;
    std::string name;
    uint16_t opcode = 0;
    // How many of the opcode's words tell that an operand's data is to be freed, the last operand's first.
    uint8_t releaseWords = 0;
    bool isConstant = false;   // of a variable or field: may not be assigned to
    bool comesToBe = false;    // an item that is changed: an array without bounds grows to have it before it is read
    bool goesByReference = false;   // an item of a list of arguments, which stands for the variable itself
    std::unique_ptr<CallTarget> call;
};

inline ValuePtr makeValue(ValueKind kind, Position at, ValueType type) {
    auto value = std::make_unique<Value>();
    value->kind = kind;
    value->at = at;
    value->type = std::move(type);
    return value;
}

// A field that is read and written through functions.
inline bool isProperty(const Value& value) {
    return value.kind == ValueKind::call && value.call->readsField;
}

// Whether it names a place that can be assigned to.
inline bool isPlace(const Value& value) {
    switch (value.kind) {
    case ValueKind::variable:
    case ValueKind::field: return true;
    case ValueKind::item: return isPlace(*value.operands[0]);
    default: return false;
    }
}

}   // namespace compiler
