// A class by the place that defines it.
//
// A handle means something only beside a group, and in each group that knows a class it has another one. So whoever
// asks about classes first goes to the definition; two of these places are equal when they are the same class. A place
// has addresses in it: it is good until the session gives the group up.

#pragma once

#include "objmgr/groups/group_records.h"

struct obThis;

namespace classes {

struct ClassPlace {
    OB_GROUP* group;   // null for no class
    ob_class_hndl type;

    explicit operator bool() const { return group != nullptr; }
    bool operator==(const ClassPlace&) const = default;
    bool isSystem() const { return scopeOf(type) == scope_system; }
    ob_group_class_id id() const { return {group ? group->id : no_group, group ? type : no_class}; }
};

inline constexpr ClassPlace no_place = {nullptr, no_class};

OB_GROUP* systemGroup(obThis* session);   // of the system classes; null before it is open

// Where the class of a handle is defined. May load a group.
ClassPlace definitionOf(obThis* session, OB_GROUP* group, ob_class_hndl type);
ClassPlace definitionOf(obThis* session, ob_group_class_id type);
ClassPlace ancestorOf(obThis* session, ClassPlace place);   // no place at the end, and for one that is missing
bool hasAncestor(ClassPlace place);                         // also one that is missing

// How the group's own table names a type: 0, `symbol_external` or `symbol_inherited`.
uint16_t formOf(const OB_GROUP* group, ob_class_hndl type);

// Of a definition. Null when the type was deleted.
ob_class_entry* entryOf(ClassPlace place);
const char* nameOf(ClassPlace place);   // the class tables'
bool isOfKind(ClassPlace place, OB_SLOT_KIND kind);

// The class and its ancestors, the nearest first. A damaged library could make a ring of them: the walk ends anyway.
//     for (ClassPlace place : withAncestors(session, place))
class AncestorWalk {
public:
    AncestorWalk(obThis* session, ClassPlace place) : session_(session), place_(place) {}
    ClassPlace operator*() const { return place_; }
    AncestorWalk& operator++() {
        place_ = ++steps_ < longest_chain ? ancestorOf(session_, place_) : no_place;
        return *this;
    }
    bool operator!=(decltype(nullptr)) const { return static_cast<bool>(place_); }

    AncestorWalk begin() const { return *this; }
    decltype(nullptr) end() const { return nullptr; }

    static constexpr int longest_chain = 1000;

private:
    obThis* session_;
    ClassPlace place_;
    int steps_ = 0;
};

inline AncestorWalk withAncestors(obThis* session, ClassPlace place) {
    return {session, place};
}
inline AncestorWalk ancestorsOf(obThis* session, ClassPlace place) {
    return {session, ancestorOf(session, place)};
}

}   // namespace classes
