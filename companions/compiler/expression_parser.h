// Expressions and names of types.

#pragma once

#include "token_reader.h"

namespace compiler {

class ExpressionParser : protected TokenReader {
protected:
    using TokenReader::TokenReader;

    ExpressionPtr expression();
    ExpressionPtr place();   // what can be assigned to, or called: a name with what follows it
    std::vector<ExpressionPtr> expressionsUntil(std::string_view closing, bool areArguments = false);

    bool atSpecialCall();   // event, dynamic or post before a call
    // Whether a type and a name follow, as in `decimal(2) price`.
    bool atTypedName(size_t ahead = 0);
    TypeName typeName(std::string_view what = "the name of a type");
    ArrayShape arrayShape();   // after a variable's name

private:
    int above(Position at, int left, int right = 0);
    ExpressionPtr binary(size_t level);
    ExpressionPtr unary();
    ExpressionPtr power();
    ExpressionPtr primary();
    ExpressionPtr withFollowers(ExpressionPtr expression);
    ExpressionPtr creation();
    ExpressionPtr specialCall();
    Dimension dimension();
    long wholeNumber(std::string_view what);
};

}   // namespace compiler
