/*
 * Gathers an instance's public fields and functions into one numbered list and looks members up in
 * it. Members::of places the direct fields by their index in the object, appends the fields behind
 * accessor functions, and then has eachRoutine bring in the functions. The order of these steps
 * fixes the numbers, which at and numberOf turn into entries and back.
 */
#include "native/members.h"

#include <algorithm>

#include "objmgr/classes/member_lists.h"
#include "objmgr/instances/instance_fields.h"

namespace native {

namespace {

bool isPublic(const OB_VAR_INFO& field) {
    return field.access == access_public && (field.readAccess == access_public || field.writeAccess == access_public);
}

Member fieldOf(const OB_VAR_INFO& info) {
    Member member;
    member.name = info.name;
    member.isField = true;
    member.isReadable = info.readAccess == access_public;
    member.isWritable = info.writeAccess == access_public && !(info.attributes & field_is_constant);
    member.hasAccessors = info.attributes & field_is_indirect;
    if (member.hasAccessors) {
        if (info.functions[0]) member.writer = info.functions[0];
        if (info.functions[1]) member.reader = info.functions[1];
    }
    return member;
}

}   // namespace

Members Members::of(obThis* session, ob_obinst* instance) {
    Members found;
    std::vector<Member>& members = found.members_;
    std::vector<Member> others;   // without a place in the object
    const uint32_t first = ob_get_first_user_field(session, instance);
    for (const OB_VAR_INFO& field : classes::listFields(session, instance, false)) {
        if (!isPublic(field)) continue;
        if (field.attributes & field_is_indirect) {
            others.push_back(fieldOf(field));
        } else if (field.index != no_symbol && field.index >= first) {
            // The list grows to the field's index, and skipped places stay nameless. With an empty
            // list, index 5 makes six entries and the field gets number 6; a number whose place
            // stays empty gives null in `at`.
            members.resize(std::max<size_t>(members.size(), field.index + size_t{1}));
            members[field.index] = fieldOf(field);
        }
    }
    members.insert(members.end(), others.begin(), others.end());

    eachRoutine(session, instance, [&](const RT_ROUTINE_INFO& info) {
        if (info.isEvent || info.access != access_public || !info.name) return;
        // A function whose name is in the list already marks that entry, so overloads share one
        // number.
        int32_t number = found.numberOf(info.name);
        if (!number) {
            members.emplace_back().name = info.name;
            number = static_cast<int32_t>(members.size());
        }
        members[static_cast<size_t>(number) - 1].isMethod = true;
    });
    return found;
}

const Member* Members::at(int32_t number) const {
    const size_t place = static_cast<size_t>(number) - 1;
    return number > 0 && place < members_.size() && !members_[place].name.empty() ? &members_[place] : nullptr;
}

int32_t Members::numberOf(const char* name) const {
    const auto found =
        std::find_if(members_.begin(), members_.end(), [&](const Member& one) { return one.name == name; });
    // Gaps have empty names too, so an empty name must not count as found.
    return found == members_.end() || !*name ? 0 : static_cast<int32_t>(found - members_.begin()) + 1;
}

}   // namespace native
