// What an instance offers to programs: its public fields and functions, each with a number.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/calls/repeated_call.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/values/cell.h"

namespace native {

struct Member {
    std::string name;   // empty: the number is no member's
    bool isField = false;
    bool isMethod = false;
    bool hasAccessors = false;   // functions read and write the field
    bool isReadable = false, isWritable = false;
    std::string reader, writer;
    mutable calls::RepeatedCall repeated;   // of the function
};

// A member's number is its place, from 1: that of a field in the object, then the others.
class Members {
public:
    static Members of(obThis* session, ob_obinst* instance);   // throws without memory

    const Member* at(int32_t number) const;
    int32_t numberOf(const char* name) const;   // 0 when there is none of exactly this name
    int32_t count() const { return static_cast<int32_t>(members_.size()); }

private:
    std::vector<Member> members_;
};

// Every function and event of an object: `see` gets what is known of it until it returns. False when it can't be told.
template <class See>
bool eachRoutine(obThis* session, ob_obinst* instance, See see) {
    uint16_t routines = 0, functions, events;
    if (!rtRoutineCount(session, no_class_id, instance, class_of_instance, 0, &routines, &functions, &events))
        return false;
    const auto end = [session](RT_ROUTINE_INFO* info) { rt_free_call_info_values(session, info); };
    for (uint16_t row = 0; row < routines; ++row) {
        RT_ROUTINE_INFO info = {};
        if (!rtRoutineInfo(session, no_class_id, instance, class_of_instance, 0, ob_vtable_id{row}, &info)) continue;
        const std::unique_ptr<RT_ROUTINE_INFO, decltype(end)> held(&info, end);
        see(info);
    }
    return true;
}

}   // namespace native
