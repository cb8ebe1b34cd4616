// Finding classes, types and global functions by name, for whoever wants their description.
//
// A class within another one is named with it: "main`settings". Without a list, the asking session's own libraries are searched.

#pragma once

#include "reflection/class_definition.h"

namespace reflection {

// New descriptions, which nobody uses yet. Null when nothing has the name, and for a list that can't be opened.
TypeDefinition* findClass(TypeInfoSession* types, const char* name);   // no enumerations
TypeDefinition* findType(TypeInfoSession* types, const char* name);
ScriptDefinition* findFunction(TypeInfoSession* types, const char* name);

TypeInfoSession* sessionFor(obThis* session, const std::vector<std::string>& libraries);

}   // namespace reflection
