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

TEST(Items, ComeFromListsOfValues) {
    Script s;
    const std::vector<Words> three = {L(10), L(20), L(30), SM_BUILD_UNBOUNDED_ARRAYLIST, type_long, long_flags, 3};
    const std::vector<Words> five = {L(10), L(20), SM_BUILD_BOUNDED_ARRAYLIST, type_long, long_flags, 2, 5, 0};
    const std::vector<Words> cut = {L(10), L(20), L(30), SM_BUILD_BOUNDED_ARRAYLIST, type_long, long_flags, 3, 2, 0};
    auto then = [](std::vector<Words> list, const std::vector<Words>& more) {
        list.insert(list.end(), more.begin(), more.end());
        return list;
    };
    check({{then(three, {L(2), SM_CALC_UNBOUNDED_ARRAY_BOUND, SM_INDEX_ERR_CHK}), "long 20"},
           {then(three, {SM_UPPERBOUND, 1}), "long 3"},
           {then(three, {SM_LOWERBOUND, 1}), "long 1"},
           {then(three, {I(2), SM_UPPERBOUND, 2}), "long -1"},
           {then(five, {L(2), SM_CALC_SIMPLE_ARRAY_BOUND, 5, 0, SM_INDEX}), "long 20"},
           {then(five, {L(5), SM_CALC_SIMPLE_ARRAY_BOUND, 5, 0, SM_INDEX}), "long 0"},
           {then(five, {SM_UPPERBOUND, 1}), "long 5"},
           {then(cut, {L(2), SM_CALC_SIMPLE_ARRAY_BOUND, 2, 0, SM_INDEX}), "long 20"},
           {{L(5), SM_UPPERBOUND, 1}, "long -1"}},
          s);
}

TEST(Items, GrowWhereTheyAreStored) {
    Script s;
    const int a = s.unboundedArray(type_long, long_flags);
    const std::vector<Words> store = {SM_PUSH_LOCAL_VAR, a,    L(5),           SM_CALC_UNBOUNDED_ARRAY_BOUND,
                                      SM_INDEX_LV,       L(7), SM_ASSIGN_LONG, 0};
    auto then = [&store](const std::vector<Words>& more) {
        std::vector<Words> code = store;
        code.insert(code.end(), more.begin(), more.end());
        return code;
    };
    check({{then({SM_PUSH_LOCAL_VAR, a, SM_UPPERBOUND, 1}), "long 5"},
           {then({SM_PUSH_LOCAL_VAR, a, L(5), SM_CALC_UNBOUNDED_ARRAY_BOUND, SM_INDEX_ERR_CHK}), "long 7"},
           {then({SM_PUSH_LOCAL_VAR, a, L(3), SM_CALC_UNBOUNDED_ARRAY_BOUND, SM_INDEX_ERR_CHK}), "long 0"},
           {{SM_PUSH_LOCAL_VAR, a, SM_UPPERBOUND, 1}, "long 0"}},   // each call has an array of its own
          s);
}

}   // namespace
