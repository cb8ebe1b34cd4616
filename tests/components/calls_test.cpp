// Calls of a component: what a client can reach, and how values get there and back.

#include "fixture.h"

namespace {

TEST_F(ComponentTest, MethodsGetTheirArguments) {
    Component cart = make(R"(end type
public function string Repeat (long count, string text)
   return Fill(text, count)
end function
)");
    Call call = cart.call("Repeat", 4, "ab");
    EXPECT_EQ(call.status, corv_ok);
    EXPECT_EQ(call.text(), "abab");
    EXPECT_TRUE(call.isEmpty());
}

}   // namespace
