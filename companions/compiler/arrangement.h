// What a source leaves out of its windows and menus: sizes, places, the order of the tab key, shortcuts.
//
// The fields get their values as if they stood in the text. What stands there counts, and so does what an ancestor has.
//  - A control is as large as its class and its text want.
//  - It stands below the one before it; where its X alone is given, beside that one.
//  - The tab key goes through the controls as they are declared, and passes over texts and pictures.
//  - A window has room for all of its controls, and opens in the middle of the screen.
//  - A menu item has the shortcut that its text names after a tab.

#pragma once

#include "life_events.h"

namespace compiler {

// Before the fields of the types are declared.
void completeFields(GroupNames& names, const std::vector<DeclaredType>& types);

}   // namespace compiler
