// Functions that expressions call: those of the system for texts, numbers, dates and values, and the application's own.
//
// What reaches files, programs, settings or the screen isn't in the table of the system's functions, so no expression can call it.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "expressions/expression.h"

namespace presentation {

struct CallArgument {
    std::unique_ptr<Expression> expression;
    bool isAny = false;   // its type isn't known before it runs
};
using CallArguments = std::vector<CallArgument>;

bool isSystemFunction(std::string_view name);
// `mistake` tells what doesn't fit.
std::unique_ptr<Expression> systemCall(std::string_view name, CallArguments arguments, obThis* session,
                                       std::string& mistake);

// A global function that the application's scripts have. Without a session it is looked up when it first runs, and `isAny` says that
// its type isn't known.
std::unique_ptr<Expression> applicationCall(const std::string& name, CallArguments arguments,
                                            const ExpressionRights& rights, bool& isAny, std::string& mistake);

}   // namespace presentation
