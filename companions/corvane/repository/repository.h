// The server's repository: a folder for each component below $CORVANE/Repository/Component, with the file "properties" in it.

#pragma once

#include <string>
#include <vector>

#include "velmorandine/export.h"

// The name as its folders are written, since scripts keep names in lower case. An empty text when there is no such component: to be freed
// with `KzHeap_free`, null without memory.
KZ_API char* CorvRepository_find(const char* component);
// One after the other, each with a NUL, and an empty one at the end. To be freed alike.
KZ_API char* CorvRepository_list();
