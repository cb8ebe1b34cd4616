// The members of the office's objects, by name. All functions run on the office's thread.

#pragma once

#include <span>

#include "office.h"

namespace office {

using Arguments = std::span<const Any>;   // the first one first

DISPID findMember(Office& office, const Target& object, const OUString& name);   // 0 for none
// What stands for the object: its value, or with arguments one of its items.
DISPID defaultMember(Office& office, const Target& object, bool hasArguments);
OUString nameOf(Office& office, const Target& object, DISPID member);   // as the office writes it
// Calls a method or reads a property. DISPID_VALUE is the object's default member.
Any use(Office& office, const Target& object, DISPID member, Arguments arguments);
void put(Office& office, const Target& object, DISPID member, const Any& value);
Target objectIn(const Any& value);   // refuses what is none

Any use(Office& office, const Any& object, const char* name, Arguments arguments = {});
void put(Office& office, const Any& object, const char* name, const Any& value);

}   // namespace office
