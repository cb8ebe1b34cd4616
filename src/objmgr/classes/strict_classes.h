// Whether a class of strangers keeps to what its ancestors say.
//
// Scripts know an object by the class of their variable, and the object may be of any descendant of that. So they go by the ancestor's
// word: what each field holds, and what the routine of a row takes and gives. Libraries store both for each class once more, and a forged
// one may say something else there. Secured sessions ask here before they make the first object of a class, or run one of its routines;
// ordinary ones trust the compiler, and look only whether an ancestor has changed (groups/other_ancestors.h).

#pragma once

#include "objmgr/session/session.h"

struct OB_CONPOOL;
struct OB_LOOKSYM;
struct OB_LOOKUP_ENTRY;
struct OB_RUNTIME_CLASS;

// Whether a session runs scripts of strangers, and checks them strictly.
inline bool isStrict(const obThis* session) {
    return session->secured && !session->design_time;
}

namespace classes {

// Asks for all classes of a group at once, which keeps the answer. May load other groups.
bool isSoundForStrangers(obThis* session, const OB_RUNTIME_CLASS* type);

// Whether a cell is marked as an item of an enumeration when its type is one, and begins with an item that is there; and as a variable
// with an object of its own only when its class is copied like a value. Everybody goes by these marks.
bool isKindSound(obThis* session, uint16_t groupId, const OB_DATA_NODE& cell);
// The same of a variable that a group declares, and of what its array begins with.
bool isVariableSound(obThis* session, const OB_GROUP& group, const OB_LOOKSYM& table, const OB_LOOKUP_ENTRY& variable,
                     const OB_CONPOOL* ownConstants = nullptr);

}   // namespace classes
