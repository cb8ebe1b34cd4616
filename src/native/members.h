// What an instance offers to programs: its public fields and functions, each with a number.

#pragma once

#include <string>
#include <vector>

#include "engine/calls/repeated_call.h"
#include "objmgr/values/cell.h"
#include "velmorandine/native.h"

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

}   // namespace native
