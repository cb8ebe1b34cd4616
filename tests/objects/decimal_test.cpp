// Decimal objects.

#include <gtest/gtest.h>

#include "fixture.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

Counted<IDecimal> decimal(const char* digits) {
    Counted<IDecimal> made;
    CreateDecimalFromLPTSTR(digits, made.out());
    return made;
}

}   // namespace

TEST(DecimalObject, EveryOperationReachesItsOwnFunction) {
    struct {
        const char *a, *b;
        std::function<HRESULT(IDecimal*, IDecimal*, IDecimal**)> operation;
        HRESULT result;
        const char* expected;
    } cases[] = {
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Add(b, out); }, S_OK, "9.5"},
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Subtract(b, out); }, S_OK, "5.5"},
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Multiply(b, out); }, S_OK, "15"},
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Divide(b, out); }, S_OK, "3.75"},
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Modulo(b, out); }, S_OK, "1.5"},
        {"7.5", "2", [](auto* a, auto* b, auto** out) { return a->Power(b, out); }, S_OK, "56.25"},
        {"7.5", "0", [](auto* a, auto*, auto** out) { return a->Negate(out); }, S_OK, "-7.5"},
        {"-7.5", "0", [](auto* a, auto*, auto** out) { return a->Abs(out); }, S_OK, "7.5"},
        {"-7.567", "0", [](auto* a, auto*, auto** out) { return a->Round(out, 2); }, S_OK, "-7.57"},
        {"-7.567", "0", [](auto* a, auto*, auto** out) { return a->Truncate(out, 2); }, S_OK, "-7.56"},
        {"2.345", "0", [](auto* a, auto*, auto** out) { return a->Round(out, 100); }, S_OK, "2.345"},
        {"7.5", "0", [](auto* a, auto* b, auto** out) { return a->Divide(b, out); }, decimal_product_failed, nullptr},
        {"9000000000000000000", "9000000000000000000", [](auto* a, auto* b, auto** out) { return a->Add(b, out); },
         decimal_sum_failed, nullptr},
    };
    for (auto& row : cases) {
        Counted<IDecimal> result;
        int32_t order = 9;
        EXPECT_EQ(row.operation(decimal(row.a).get(), decimal(row.b).get(), result.out()), row.result) << row.a;
        ASSERT_EQ(static_cast<bool>(result), row.expected != nullptr) << row.a;
        if (!result) continue;
        EXPECT_EQ(result->Compare(decimal(row.expected).get(), &order), S_OK);
        EXPECT_EQ(order, 0) << printed(result.get()) << " for " << row.expected;
    }
}

TEST(DecimalObject, ReadsAndPrintsText) {
    EXPECT_EQ(printed(decimal(" 1.50 ").get()), "1.50");
    Counted<IDecimal> zero;
    SH_DEC value;
    EXPECT_EQ(CreateDecimal(zero.out()), S_OK);
    IDecimal* refused = zero.get();
    EXPECT_EQ(CreateDecimalFromLPTSTR("one", &refused), E_FAIL);
    EXPECT_EQ(refused, nullptr);
    EXPECT_EQ(printed(zero.get()), "0.00");
    EXPECT_EQ(CopyDecimalToPSH_DEC(zero.get(), &value), S_OK);
    EXPECT_EQ(TestSignDecimal(&value), 0);
    value.scale = 99;   // as a damaged record may have it
    EXPECT_EQ(CreateDecimalFromPSH_DEC(&value, zero.out()), S_OK);
    EXPECT_EQ(printed(zero.get()), "(null)");
}
