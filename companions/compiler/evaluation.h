// Works out an expression where a script has stopped: a condition of a breakpoint, or what a person wants to see.

#pragma once

#include "compiler_context.h"

namespace compiler {

// 1 with the value, which is the caller's; 0 after a message or an error of the expression.
int64_t evaluate(CompilerContext& compiler, const char* text, OB_DATA_NODE* result);

}   // namespace compiler
