// The events `create` and `destroy`, with which every object begins and ends.
//
// Both belong to the system, and nobody writes them: a class gets them when there is something to do in them.
//  - A class with others in it makes an object of each, which lies in a field of the same name and, for whoever shows it, in
//    the array of controls or items. They are created by name, so a descendant that changes one gets its own.
//  - Values that it declares for fields behind functions, as those of a Connection, are written through these.
//  - A window creates the menu that it names, and a menu puts itself into the variable of its name.
//  - Objects that nobody sees fire Constructor and Destructor. Windows and controls get these from the window layer.

#pragma once

#include "group_names.h"

namespace compiler {

struct DeclaredType {
    Type* type;
    ob_class_hndl handle;
};

// A field that stands in the text, by its name in lower case; null for none.
inline Variable* fieldIn(Type& type, std::string_view name) {
    const auto found =
        std::ranges::find_if(type.fields, [&](const Variable& one) { return lowerCase(one.name) == name; });
    return found == type.fields.end() ? nullptr : &*found;
}
// Its value becomes this one, as if that stood in the text.
template <class Value>
void setField(Type& type, const char* valueType, const char* name, Value value) {
    Variable* field = fieldIn(type, lowerCase(name));
    if (!field) {
        field = &type.fields.emplace_back();
        field->at = field->type.at = type.at;
        field->type.name = valueType;
        field->name = name;
    }
    if (!field->initial) field->initial = std::make_unique<Expression>();
    field->initial->at = field->at;
    field->initial->what = std::move(value);
}

// Adds the routines to the file. Its types are declared, their members are not. The routines have no text.
void addLifeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types);

}   // namespace compiler
