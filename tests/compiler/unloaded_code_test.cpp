// Machine code ends with the classes that it was made for: a process that has had many sessions still has room for more.

#include "engine/machine/code_memory.h"
#include "engine/machine/machine.h"
#include "fixture.h"

namespace {

void codeGivesItsPlaceBack() {
    const Compiled::Sources sources = {{"n_sum.sru",
                                        "global type n_sum from NonVisualObject\nend type\n"
                                        "forward prototypes\npublic:\n   function long Sum ()\nend prototypes\n"
                                        "public function long Sum ()\n   long i, sum\n   for i = 1 to 5000\n"
                                        "      sum += Mod(i, 7)\n   end for\n   return sum\nend function\n"}};
    const std::vector<uint8_t> code(512);
    uint32_t places[4];
    for (uint32_t& place : places) {
        Compiled application(sources);
        ASSERT_EQ(application.messages, "");
        EXPECT_EQ(application.call("n_sum", "Sum"), "14997");
        place = machine::keepCode(code);
    }
    EXPECT_EQ(places[3] - places[2], code.size());   // nothing else stays
}

// In a process of its own: places that other classes have given back would be taken first.
TEST(UnloadedCode, GivesItsPlaceBack) {
    if (!machine::warmth) GTEST_SKIP() << "no machine code in this form";
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT((codeGivesItsPlaceBack(), std::exit(testing::Test::HasFailure())), testing::ExitedWithCode(0), "");
}

}   // namespace
