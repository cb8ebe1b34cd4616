// What the signs and the simplest functions of expressions do with values: as in scripts, but nothing here raises an error.
//
// Whole numbers have 64 bits. A result that doesn't exist is null: a division by zero, a number that is too large.

#pragma once

#include <memory>
#include <optional>

#include "expressions/expression.h"

namespace presentation {

enum class Operator : uint8_t {
    add,
    subtract,
    multiply,
    divide,
    power,
    modulo,   // from here on functions: Mod, Min, Max
    smaller,
    larger,
    negate,   // with one operand
    absolute,
    floor,   // Int
    ceiling,
    equal,
    not_equal,
    less,
    greater,
    less_equal,
    greater_equal,
    both,   // and
    either,
    opposite,   // not
};

// The type in which two numbers are computed.
Type commonType(Type a, Type b);
// What the operator gives for operands of these types; nothing when it doesn't take them. With one operand both are the same.
std::optional<Type> resultType(Operator sign, Type a, Type b);

Value calculated(Operator sign, const Value& a, const Value& b);   // of two numbers

// The second one is null for an operator with one operand.
std::unique_ptr<Expression> operation(Operator sign, std::unique_ptr<Expression> left,
                                      std::unique_ptr<Expression> right);
std::unique_ptr<Expression> constant(const Value& value);   // with a text of its own
std::unique_ptr<Expression> choice(std::unique_ptr<Expression> condition, std::unique_ptr<Expression> chosen,
                                   std::unique_ptr<Expression> other);   // If: only one of both is worked out

}   // namespace presentation
