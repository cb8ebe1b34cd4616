// Presentations by their names, as libraries have them, and the children that a column's choices come from.

#pragma once

#include <string>

#include "presentation.h"

namespace presentation {

// From the first library that has it. Where none has, or its text has a mistake, an empty one that knows why (`whyEmpty`): it tells so when
// somebody wants rows of it.
Held loadPresentation(const std::string& name, const std::vector<std::string>& libraries, obThis* session);
// "library(object)", as a window of class "kzrs80" may have it for its text. Empty for other texts.
Held presentationNamed(std::string_view name);
// Where others are looked up that it names: where it comes from itself, else in those of the application, as for rows from a server or a file.
std::vector<std::string> librariesFor(const Presentation& presentation);
bool savePresentation(const Presentation& presentation, const char* library, const char* entry);

// That of `list.object`, made when it is first asked for, with a number of its own. Empty for a column without one.
Held childOf(Presentation& presentation, uint32_t column);
// Gives it rows when these are first needed, unless a script has done so. It asks once, but for `mayFail`: then there will be another time.
void retrieveChild(Presentation& presentation, const Held& child, bool mayFail = false);
void tellUnread(Presentation& presentation);   // for `unread_message`
// When somebody goes to the column: rows that its child couldn't get, as while the server was away, are asked for once more.
void askChildAgain(Presentation& presentation, uint32_t column);
void endChildren(Presentation& presentation);

}   // namespace presentation
