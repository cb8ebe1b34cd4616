// What a debugger asks for while a script stands still: here in a function of this test that the script calls.

#include "fixture.h"
#include "foundation/export.h"

namespace {

std::string asked;
OB_DATA_NODE answered;
int64_t result;

}   // namespace

KZ_API int32_t standStill() {
    ob_free_compiler_messages(rt_get_current_this());
    result = ob_cm_evaluate_expression(rt_get_current_this(), asked.c_str(), &answered);
    return result ? answered.longValue : -1;
}

namespace {

TEST(EvaluationTest, KnowsWhatTheStoppedScriptKnows) {
    Compiled application(Compiled::Sources{{"n_stop.sru", R"(global type n_stop from NonVisualObject
   long Count = 7
end type
external prototypes
   function long standStill () library "rari80.dll"
end prototypes
public function long Half (long n)
   return n / 2
end function
public function long Run ()
   long a[], n = 5
   string s = "text"
   n_stop nobody
   a[2] = 30
   return standStill() * 1000 + n
end function
)"}});
    ASSERT_EQ(application.messages, "");
    const std::pair<const char*, const char*> cases[] = {
        {"n * 2 + Count", "17005"}, {"a[2]", "30005"},          {"Half(a[2])", "15005"},
        {"s = \"text\"", "1005"},   {"this.Count - 1", "6005"}, {"missing + 1", "-995"},
    };
    for (const auto& [expression, value] : cases) {
        asked = expression;
        EXPECT_EQ(application.call("n_stop", "Run"), value) << expression;
    }
    const std::pair<const char*, const char*> faulty[] = {
        {"missing + 1", "the name missing is unknown"},
        {"n / (n - 5)", "Divide by zero"},
        {"Half(n / (n - 5))", "Divide by zero"},
        {"nobody.Count", "Null object reference"},
    };
    for (const auto& [expression, why] : faulty) {
        asked = expression;
        EXPECT_EQ(application.call("n_stop", "Run"), "-995") << expression;   // the script goes on
        CM_ERROR message;
        ASSERT_EQ(ob_get_compiler_message(application.session(), 0, &message), 1);
        EXPECT_TRUE(std::string(message.message).starts_with(why)) << message.message;
    }
}

}   // namespace
