// Finds the part of an application's sources that matters: drops lines and blocks, takes heads and ends of blocks away, and
// puts parts of expressions in place of the whole, as long as `stays` says that what is looked for is still there.

#pragma once

#include <functional>

#include "script_maker.h"

Sources makeSmaller(Sources sources, const std::function<bool(const Sources&)>& stays);
