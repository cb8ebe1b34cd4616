// What a class has, as the exported functions list it. A list is freed at the end.

#pragma once

#include "objmgr/classes/fields.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/session/session.h"
#include "velmorandine/inspection.h"

namespace classes {

template <class Member>
class MemberList {
public:
    template <class Count>
    MemberList(obThis* session, Member* members, Count count)
        : session_(session), members_(members), count_(members ? static_cast<size_t>(count) : 0) {}
    ~MemberList() { kzstg_fee(session_->heap, members_); }
    MemberList& operator=(MemberList&&) = delete;

    const Member* begin() const { return members_; }
    const Member* end() const { return members_ + count_; }

private:
    obThis* const session_;
    Member* const members_;
    const size_t count_;
};

// None without a group, as of an object whose library has gone.
inline MemberList<OB_FIELD_INFO> listFields(obThis* session, OB_GROUP* group, ob_class_hndl type, bool onlyInObject) {
    uint32_t count = 0;
    int32_t status = 0;
    OB_FIELD_INFO* fields =
        group ? ob_get_type_field_info(session, group, type, &count, &status, onlyInObject) : nullptr;
    return {session, fields, count};
}

inline MemberList<OB_VAR_INFO> listFields(obThis* session, ob_obinst* instance, bool onlyInObject) {
    uint32_t count = 0;
    OB_VAR_INFO* fields = ob_get_obinst_field_info(session, instance, &count, onlyInObject);
    return {session, fields, count};
}

inline MemberList<OB_PROTO_NAME> listRoutines(obThis* session, OB_GROUP* group, ob_class_hndl type, int32_t what,
                                              bool withAncestors) {
    int32_t count = 0, error = 0;
    OB_PROTO_NAME* routines = ob_get_type_proto_names(session, group, type, what, withAncestors, 0, &count, &error);
    return {session, routines, error ? 0 : count};
}

}   // namespace classes
