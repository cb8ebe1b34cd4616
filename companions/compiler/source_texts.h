// Leaves the source beside what was compiled from it: each type, block and routine keeps its text, as development tools
// edit them one by one.

#pragma once

#include <string_view>

#include "declarations.h"
#include "parser.h"

namespace compiler {

void keepTexts(GroupNames& names, std::string_view text, const Declarations& declarations);

}   // namespace compiler
