// What a class has, its ancestors' members first: descriptions of its variables, its functions and events, and the classes that
// are declared within it. Going through all tables of a class takes long, so the session of types keeps the lists.

#pragma once

#include "reflection/script_definition.h"

namespace reflection {

class ClassMembers {
public:
    ClassMembers(TypeInfoSession& types, classes::ClassPlace place) : types_(types), place_(place) {}

    // A variable that a descendant declares anew stands once, where the ancestor has it. Shared and global variables of the
    // class's entry come last.
    const std::vector<Kept<VariableDefinition>>& variables();
    // Functions, then events. One that a descendant writes anew stands where the ancestor has it.
    const std::vector<Kept<ScriptDefinition>>& scripts();
    // With the structures of the entry, when the class is its main one.
    const std::vector<Kept<TypeDefinition>>& nestedClasses();

private:
    void addFields();
    void addSharedVariables();
    void addScripts(int32_t what);

    TypeInfoSession& types_;
    const classes::ClassPlace place_;
    std::vector<Kept<VariableDefinition>> variables_;
    std::vector<Kept<ScriptDefinition>> scripts_;
    std::vector<Kept<TypeDefinition>> nested_;
    bool hasVariables_ = false, hasScripts_ = false, hasNested_ = false;
};

}   // namespace reflection
