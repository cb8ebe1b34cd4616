// Which class descends from which (ancestry.h).

#include "objmgr/classes/ancestry.h"

#include "foundation/containers/growblk.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/errors.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/link.h"
#include "objmgr/session/session.h"

using namespace classes;

namespace {

constexpr int32_t error_missing_ancestor = 25002, error_missing_ancestor_in = 25003, error_conflicting_ancestor = 25004;

bool isAncestor(obThis* session, ClassPlace ancestor, ClassPlace place) {
    for (ClassPlace one : ancestorsOf(session, place))
        if (one == ancestor) return true;
    return false;
}

// Resolves two classes. *status tells whether that went well, of the first, then of the second.
bool resolveBoth(obThis* session, ClassPlace& a, ClassPlace& b, int32_t* status) {
    *status = ob_class_indirect(session, &a.group, &a.type);
    if (*status == 1) *status = ob_class_indirect(session, &b.group, &b.type);
    return *status == 1;
}

bool isAutoinstantiated(ClassPlace place) {
    return entryOf(place)->slot->flags & slot_autoinstantiate;
}

// ---- whether the classes of a group still fit their ancestors

class Validation {
public:
    explicit Validation(obThis* session)
        : session_(session), faults_(sh_new_grwblk(session->heap, 5, sizeof(OB_CLASS_FAULT), session->work_pool)) {}

    void check(ClassPlace place, int depth = 0) {
        if (!place || place.isSystem() || isValidated(place.group) || depth > AncestorWalk::longest_chain) return;
        ClassPlace ancestor = ancestorOf(session_, place);
        if (!ancestor.isSystem()) {
            for (ClassPlace one : ancestorsOf(session_, place)) {
                if (one.group == place.group) continue;
                check(one, depth + 1);
                break;
            }
            checkGroup(place.group);
        }
        if (faults_ && faults_->count == 0) session_->groups[place.group->id].validated = 1;
    }

    OB_CLASS_FAULT* detach(uint32_t* count) {
        *count = 0;
        if (faults_ && faults_->count)
            return static_cast<OB_CLASS_FAULT*>(sh_grwblk_close(session_->heap, faults_, count));
        sh_grwblk_delete(session_->heap, faults_);
        return nullptr;
    }

private:
    bool isValidated(const OB_GROUP* group) const {
        return group->id >= session_->group_count || session_->groups[group->id].validated;
    }

    void checkGroup(OB_GROUP* group) {
        for (uint32_t i = 0; i < group->types->descriptor->usedSlots; ++i) {
            const ob_class_slot slot = group->types->descriptor->slots[i];
            if (slot.isInUse() && slot.kind() == slot_class) checkClass({group, slot.handle});
        }
    }

    void checkClass(ClassPlace place) {
        ClassPlace below = place;
        if (entryOf(place) && entryOf(place)->definition->nested != no_class)
            for (ClassPlace one : withAncestors(session_, place)) {
                if (one.group != place.group) break;
                below = one;
            }
        for (int steps = 0; steps < AncestorWalk::longest_chain && hasAncestor(below); ++steps) {
            ClassPlace ancestor = ancestorOf(session_, below);
            if (!ancestor) return add(ancestor_missing, place, below.group);
            if (ancestor.isSystem()) return;
            if (ancestor.group != place.group && place.group->compiled < ancestor.group->modified &&
                conflicts(place, ancestor.group))
                return add(ancestor_conflicting, place, ancestor.group);
            below = ancestor;
        }
    }

    // Whether a group that the class descends from has another type of its name.
    bool conflicts(ClassPlace place, OB_GROUP* group) const {
        const ob_class_hndl type = ob_type_reference(session_, group, nameOf(place));
        const ClassPlace other = {group, type};
        if (type == no_class || (!isOfKind(other, slot_class) && !isOfKind(other, slot_enum))) return false;
        return !isAncestor(session_, other, place);   // a control that comes with an ancestor keeps its name
    }

    void add(uint32_t kind, ClassPlace place, OB_GROUP* other) {
        OB_CLASS_FAULT fault = {kind, place.group->nameText(), other->nameText(), nameOf(place)};
        if (faults_) sh_add_to_grwblk(session_->heap, faults_, &fault, session_->work_pool);
    }

    obThis* session_;
    SH_GRWBLK* faults_;
};

}   // namespace

// ---- two classes

int32_t ob_is_an_ancestor(obThis* session, OB_GROUP* groupA, ob_class_hndl a, OB_GROUP* groupB, ob_class_hndl b,
                          int32_t* status) {
    ClassPlace type = {groupA, a}, ancestor = {groupB, b};
    if (!resolveBoth(session, type, ancestor, status) || !isOfKind(type, slot_class)) return 0;
    return type == ancestor || isAncestor(session, ancestor, type);
}

int32_t ob_is_an_ancestor_excl(obThis* session, OB_GROUP* groupA, ob_class_hndl a, OB_GROUP* groupB, ob_class_hndl b,
                               int32_t* status) {
    ClassPlace type = {groupA, a}, ancestor = {groupB, b};
    if (!resolveBoth(session, type, ancestor, status) || !isOfKind(type, slot_class)) return 0;
    return isAncestor(session, ancestor, type);
}

int32_t ob_is_class_descendant(obThis* session, ob_group_class_id ancestor, ob_group_class_id type) {
    int32_t status = 0;
    OB_GROUP* group = groupOf(session, type.group);
    return ob_is_an_ancestor(session, group, type.handle, groupOf(session, ancestor.group), ancestor.handle, &status);
}

int32_t ob_find_type_ancestor(obThis* session, OB_GROUP* groupA, ob_class_hndl a, OB_GROUP* groupB, ob_class_hndl b) {
    ClassPlace first = {groupA, a}, second = {groupB, b};
    int32_t status = 0;
    if (!resolveBoth(session, first, second, &status)) return 0;
    if (first == second) return 1;
    if (!isOfKind(first, slot_class) || !isOfKind(second, slot_class)) return 0;
    int32_t relation = isAncestor(session, first, second) ? 1 : isAncestor(session, second, first) ? 2 : 0;
    return isAutoinstantiated(first) && isAutoinstantiated(second) ? -relation : relation;
}

int32_t ob_compare_class_relation(obThis* session, OB_GROUP* groupA, ob_class_hndl a, OB_GROUP* groupB,
                                  ob_class_hndl b) {
    int32_t relation = ob_find_type_ancestor(session, groupA, a, groupB, b);
    if (relation || a != b) return relation;
    ClassPlace first = {groupA, a}, second = {groupB, b};
    int32_t status = 0;
    return resolveBoth(session, first, second, &status) && first.group != second.group && first.type == second.type;
}

// ---- the ancestors of a class

ob_class_hndl ob_find_common_ancestor(obThis* session, OB_GROUP* groupA, ob_class_hndl a, OB_GROUP* groupB,
                                      ob_class_hndl b) {
    ClassPlace second = definitionOf(session, groupB, b);
    for (ClassPlace one : withAncestors(session, definitionOf(session, groupA, a)))
        if (isAncestor(session, one, second)) return one.type;
    return no_class;
}

ob_class_hndl ob_find_common_primary_ancestor(obThis* session, OB_GROUP** groupA, ob_class_hndl a, OB_GROUP* groupB,
                                              ob_class_hndl b) {
    ClassPlace other = definitionOf(session, groupB, b);
    for (ClassPlace one : ancestorsOf(session, definitionOf(session, *groupA, a))) {
        other = ancestorOf(session, other);
        if (one.isSystem()) break;
        if (one.group == other.group) continue;
        *groupA = one.group;
        return one.type;
    }
    return no_class;
}

ob_class_hndl ob_get_ancestor_system_class(obThis* session, OB_GROUP** group, ob_class_hndl type) {
    for (ClassPlace one : withAncestors(session, definitionOf(session, *group, type))) {
        if (!one.isSystem()) continue;
        *group = one.group;
        return one.type;
    }
    return no_class;
}

ob_class_hndl ob_find_nested_class_by_name(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name) {
    for (ClassPlace one : withAncestors(session, definitionOf(session, group, type))) {
        if (one.isSystem()) break;
        ob_class_hndl found = ob_type_reference(session, one.group, name);
        if (found != no_class && !ob_is_class_indirect(session, one.group, found)) return found;
    }
    return no_class;
}

// ---- whether a class still fits its ancestors

int32_t ob_is_ancestor_newer(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    for (ClassPlace one : withAncestors(session, definitionOf(session, group, type))) {
        if (one.isSystem() || !hasAncestor(one)) break;
        ClassPlace ancestor = ancestorOf(session, one);
        if (ancestor && ancestor.isSystem()) break;   // these don't change, whenever their group was loaded
        if (!ancestor || ancestor.group->modified > group->compiled) return 1;
    }
    return 0;
}

OB_CLASS_FAULT* ob_validate_class(obThis* session, ob_group_class_id type, uint32_t* count) {
    Validation validation(session);
    validation.check(definitionOf(session, type));
    return validation.detach(count);
}

int32_t ob_check_class_valid(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    uint32_t count = 0;
    OB_CLASS_FAULT* faults = group ? ob_validate_class(session, {group->id, type}, &count) : nullptr;
    if (!faults) return 1;
    const OB_CLASS_FAULT fault = faults[0];
    kzstg_fee(session->heap, faults);
    if (fault.kind == ancestor_conflicting)
        _rt_formatted_error(session, error_conflicting_ancestor, fault.className, fault.group, fault.otherGroup);
    else if (text::compareTextNoCase(fault.group, fault.otherGroup) == 0)
        ob_raise_missing(session, error_missing_ancestor, fault.className);
    else
        _rt_formatted_error(session, error_missing_ancestor_in, fault.className, fault.otherGroup);
    session->last_status = static_cast<int32_t>(fault.kind);   // last, since raising an error looks for classes
    return 0;
}
