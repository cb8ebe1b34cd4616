// The system functions that work on their arguments alone, by how they treat these (simple_functions.h).

#include "engine/calls/simple_functions.h"

#include <algorithm>
#include <span>

#include "engine/calls/system_functions.h"

namespace {

#define X(name) name,
constexpr OB_NATIVE_FUNC only_read[] = {FUNCTIONS_ONLY_READ(X)};
constexpr OB_NATIVE_FUNC may_keep[] = {FUNCTIONS_MAY_KEEP(X)};
#undef X

bool isIn(std::span<const OB_NATIVE_FUNC> functions, OB_NATIVE_FUNC function) {
    return std::ranges::find(functions, function) != functions.end();
}

}   // namespace

bool simple_functions::onlyReads(OB_NATIVE_FUNC function) {
    return isIn(only_read, function);
}

bool simple_functions::isAlone(OB_NATIVE_FUNC function) {
    return onlyReads(function) || isIn(may_keep, function);
}

bool simple_functions::isRound(OB_NATIVE_FUNC function) {
    return function == fnRound;
}

bool simple_functions::isTruncate(OB_NATIVE_FUNC function) {
    return function == fnTruncate;
}
