// Reads a source text into its tree.

#pragma once

#include <string_view>

#include "syntax_tree.h"

namespace compiler {

// Always gives a tree, of what could be read. A statement that could not be understood is reported and left
// out, and reading goes on in the next line.
SourceFile parseFile(const std::string& text, std::string_view name, Diagnostics& diagnostics);

// A single expression: what a person asks for at a stop of the debugger. Null when it was reported.
ExpressionPtr parseExpression(const std::string& text, std::string_view name, Diagnostics& diagnostics);

// The parts that a file is stored and compiled in: a type, a block of variables or prototypes, a routine.
// They cover the file without gaps: what stands between two parts belongs to the later one. Lines count from 1.
enum class PartKind : unsigned { forward = 1, type, globals, shared, prototypes, externals, routine, rest };

struct FilePart {
    PartKind kind;
    int firstLine;
    int lastLine;
};

std::vector<FilePart> splitFile(std::string_view text);

}   // namespace compiler
