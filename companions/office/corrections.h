// The uses of members that do something else in the office than scripts expect, mostly without an error.
//
// `corrections.cpp` has a table of them, with the reason of each. Their functions stand with what they are about: documents,
// letters, sheets, charts … All run on the office's thread.

#pragma once

#include "members.h"
#include "velmorandine/automation.h"

namespace office {

// A member's call or reading, or else what is written to it.
struct Use {
    Office& office;
    const Target& object;
    DISPID member;
    OUString name;
    Arguments arguments = {};   // of a call
    Any* result = nullptr;      // of a call or a reading; empty before
    Any value = {};             // that is written, and how the script gave it
    const VARIANT* written = nullptr;

    Any self() const { return Any(object.object); }
    Any asUsual() const { return use(office, object, member, arguments); }   // what the office makes of it
    // What an argument says. The number may be a text.
    sal_Int32 number(size_t argument, sal_Int32 otherwise) const;
    OUString text(size_t argument) const;
    bool isTrue() const;   // what is written; scripts write numbers, too
};

// Uses the member as scripts expect it, whatever that takes.
Any useCorrected(Office& office, const Target& object, DISPID member, Arguments arguments);
void putCorrected(Office& office, const Target& object, DISPID member, const VARIANT& value);

}   // namespace office
