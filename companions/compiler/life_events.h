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

// Adds the routines to the file. Its types are declared, their members are not. The routines have no text.
void addLifeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types);

}   // namespace compiler
