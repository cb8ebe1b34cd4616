// Which fields have a place in objects, and where.
//
// The image of a class has its ancestors' fields before its own. So the index of an own field is the number of all
// fields above, which each class counts once and keeps, and its place among the class's own.

#pragma once

#include "foundation/containers/list.h"
#include "objmgr/classes/class_place.h"

namespace classes {

inline bool isInstanceVariable(const OB_LOOKUP_ENTRY& field) {
    return field.isInUse() && !(field.declaration & (field_indirect | field_constant | field_redeclared));
}
inline OB_ARRAY_DEF* boundsOf(const OB_LOOKSYM& fields, const OB_LOOKUP_ENTRY& field) {
    return field.cell.isArray() && field.bounds != no_position ? fields.names->at<OB_ARRAY_DEF>(field.bounds) : nullptr;
}

// Of definitions that have an entry.
int32_t inheritedFieldCount(obThis* session, ClassPlace place);
uint16_t imageIndexOf(obThis* session, ClassPlace place, uint16_t symbol);
// The field that has a place in the image of the class, where one of its ancestors may have declared it; null for none.
const OB_LOOKUP_ENTRY* fieldAt(obThis* session, ClassPlace place, uint16_t imageIndex, const OB_LOOKSYM** table);
void forgetFieldCounts();   // when fields of a class came or went

// The primary classes of the groups on the way up from a class: what a promoted class is named by.
class PrimaryNames {
public:
    explicit PrimaryNames(obThis* session);
    ~PrimaryNames();
    PrimaryNames& operator=(PrimaryNames&&) = delete;

    void enter(ClassPlace place);   // a class of a further group
    void leave();
    SH_LIST* list() const { return list_; }

private:
    obThis* session_;
    SH_LIST* list_;   // of the class tables' texts
};

}   // namespace classes
