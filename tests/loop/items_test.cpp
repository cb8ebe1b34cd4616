// Opcodes of arrays.

#include "script.h"

namespace {

Words bounds(int32_t lower, int32_t upper) {
    return std::vector<uint16_t>{SM_ARRAY_BOUND_INFO, static_cast<uint16_t>(upper), 0, static_cast<uint16_t>(lower), 0};
}

TEST(Items, AreFoundByAllTheirSubscripts) {
    Script s;
    // (2, 3) in an array [1 to 2, 1 to 3]: the first dimension varies fastest
    check({{{L(2), bounds(1, 2), SM_CALC_COMPLEX_ARRAY_BOUND, 1, 0, 0, L(3), bounds(1, 3), SM_CALC_COMPLEX_ARRAY_BOUND,
             2, 0, 1},
            "ulong 5"},
           {{L(7), SM_CALC_UNBOUNDED_ARRAY_BOUND}, "ulong 6"},
           {{L(3), SM_CALC_SIMPLE_ARRAY_BOUND, 3, 0}, "ulong 2"}},
          s);
}

}   // namespace
