// Groups whose classes descend from those of another library, which may be another version than the one that they were compiled with.
//
// A class stores its rows and its image, in which those of its ancestors come first. While these are as they were, that is used as it
// is. Otherwise all is built anew from what the class declares.

#pragma once

#include "objmgr/groups/group_records.h"

struct obThis;

inline namespace groups {

bool descendsFromOtherLibrary(obThis* session, OB_GROUP* group);
// Whether objects begin with fields as their ancestors declare them: code that knows the ancestor alone relies on it. A damaged file may
// say otherwise of classes that stand in the same library, too.
bool hasFieldsOfAncestors(obThis* session, OB_GROUP* group);
// Makes the tables of such a group. False when an ancestor is missing, or declares a routine now that a class has with another result or
// other ways of passing arguments.
bool buildUponAncestors(obThis* session, OB_GROUP* group);
// Says why it was false: which ancestor is missing, or which routine doesn't fit.
void raiseOutOfDate(obThis* session, OB_GROUP* group);

}   // namespace groups
