// What the compiler takes, and nobody can have meant: values in types that have no effect. Somebody who begins would look for the
// reason in vain, since nothing fails.

#pragma once

#include <vector>

#include "parts.h"

namespace project {

// Of a source whose classes have been compiled. False after telling of a list that names no presentation. A name that is nearly that of a
// field of the class is only told: it might be meant.
bool checkFields(const Project& project, const std::vector<Part>& parts, const Part& part, obThis* session);

}   // namespace project
