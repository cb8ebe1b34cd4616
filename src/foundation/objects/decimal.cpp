// Decimal numbers as objects; each operation makes a new one.

#include <algorithm>

#include "foundation/objects/text_parts.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

// Wraps the foundation's decimal functions in immutable objects. Those functions write into a
// result supplied by the caller and return a pointer to it, or null on failure. The private
// helpers provide that result on the stack, one helper for each shape of function, and `create`
// turns the returned pointer into a new object or an error code. The factories at the end go
// through `create` as well.
constexpr uint32_t most_places = 18;

class Decimal final : public CountedObject<Decimal, IDecimal, IPrintable> {
public:
    explicit Decimal(const SH_DEC& value) noexcept : value_(value) {}

    // The cast is unchecked, so an operand must be an object made by the factories below and not
    // another implementation of IDecimal.
    static const SH_DEC& valueOf(IDecimal* decimal) { return static_cast<Decimal*>(decimal)->value_; }

    // Takes what an operation of the foundation returned: its result, or null on failure.
    static HRESULT create(const SH_DEC* result, HRESULT failure, IDecimal** out) {
        // The operation has already run when this test is made. That is harmless, because its
        // result lies on the caller's stack and is copied only into a new object.
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        return result ? createObject<Decimal>(out, *result) : failure;
    }

    HRESULT Compare(IDecimal* other, int32_t* out) override {
        if (!other || !out) return E_INVALIDARG;
        int32_t order = CompareDecimal(&value_, &valueOf(other));
        // Only -1, 0 and 1 are orders. Any other number differs from its own sign, as 2 does from
        // 1, and is reported as a failure with `*out` left untouched.
        if (order != signOf(order)) return E_FAIL;
        *out = order;
        return S_OK;
    }

    HRESULT ToDouble(double* out) override {
        if (!out) return E_INVALIDARG;
        return ConvDecToDouble(out, &value_) ? S_OK : E_FAIL;
    }

    // Narrowed to a signed 16-bit number before it is widened, so that the bits 0xFFFF come out as
    // -1 and not as 65535.
    HRESULT Precision(int32_t* out) override { return give(static_cast<int16_t>(DecimalPrecision(&value_)), out); }

    // The failure codes do not follow the names: Negate, Modulo and Power share the code of the
    // sums, while Abs, Round and Truncate share that of the products. Callers can see the
    // difference.
    HRESULT Negate(IDecimal** out) override { return change(ChangeSignDecimal, decimal_sum_failed, out); }
    HRESULT Abs(IDecimal** out) override { return change(AbsoluteDecimal, decimal_product_failed, out); }
    HRESULT Round(IDecimal** out, uint32_t digits) override { return shorten(RoundDecimal, digits, out); }
    HRESULT Truncate(IDecimal** out, uint32_t digits) override { return shorten(TruncateDecimal, digits, out); }

    HRESULT Add(IDecimal* other, IDecimal** out) override {
        return combine(AddDecimal, other, decimal_sum_failed, out);
    }
    HRESULT Subtract(IDecimal* other, IDecimal** out) override {
        return combine(SubtractDecimal, other, decimal_sum_failed, out);
    }
    HRESULT Multiply(IDecimal* other, IDecimal** out) override {
        return combine(MultiplyDecimal, other, decimal_product_failed, out);
    }
    HRESULT Divide(IDecimal* other, IDecimal** out) override {
        return combine(DivideDecimal, other, decimal_product_failed, out);
    }
    HRESULT Modulo(IDecimal* other, IDecimal** out) override {
        return combine(ModuloDecimal, other, decimal_sum_failed, out);
    }
    HRESULT Power(IDecimal* other, IDecimal** out) override {
        return combine(PowerDecimal, other, decimal_sum_failed, out);
    }

    HRESULT ToString(IString** out) override {
        char text[32];
        ConvDecimalToAscii(text, &value_);   // writes a text for a damaged value too
        return CreateString(text, out);
    }

private:
    HRESULT change(SH_DEC* (*operation)(SH_DEC*, const SH_DEC*), HRESULT failure, IDecimal** out) {
        SH_DEC result;
        return create(operation(&result, &value_), failure, out);
    }

    HRESULT shorten(SH_DEC* (*operation)(SH_DEC*, const SH_DEC*, int16_t), uint32_t digits, IDecimal** out) {
        SH_DEC result;
        // The limit has to be applied before the cast. 40000 digits would otherwise turn into
        // -25536, and 70000 into 4464; both become 18.
        return create(operation(&result, &value_, static_cast<int16_t>(std::min(digits, most_places))),
                      decimal_product_failed, out);
    }

    HRESULT combine(SH_DEC* (*operation)(SH_DEC*, const SH_DEC*, const SH_DEC*), IDecimal* other, HRESULT failure,
                    IDecimal** out) {
        // Tested before the call, since valueOf would read through the null pointer.
        if (!other) return E_INVALIDARG;
        SH_DEC result;
        return create(operation(&result, &value_, &valueOf(other)), failure, out);
    }

    const SH_DEC value_;
};

}   // namespace

HRESULT CreateDecimal(IDecimal** out) {
    SH_DEC value;
    return Decimal::create(ZeroDecimal(&value), E_FAIL, out);
}

HRESULT CreateDecimalFromPSH_DEC(const SH_DEC* value, IDecimal** out) {
    // A null value travels the same way as a failed operation, which is why the failure code here
    // is E_INVALIDARG.
    return Decimal::create(value, E_INVALIDARG, out);
}

HRESULT CreateDecimalFromLong(int32_t number, IDecimal** out) {
    SH_DEC value;
    return Decimal::create(ConvLongToDecimal(&value, number), E_FAIL, out);
}

HRESULT CreateDecimalFromDouble(double number, IDecimal** out) {
    SH_DEC value;
    return Decimal::create(ConvDoubleToDecimal(&value, &number), E_FAIL, out);
}

HRESULT CreateDecimalFromLPTSTR(const char* text, IDecimal** out) {
    if (!text || !out) return E_INVALIDARG;
    *out = nullptr;
    // Working on a copy keeps the caller's text unchanged and lets it be a literal. The copy is
    // needed only until the conversion has returned.
    HeapArray<char> copy = joinText({text});   // the conversion writes into its text
    if (!copy) return E_OUTOFMEMORY;
    SH_DEC value;
    return Decimal::create(ConvAsciiToDecimal(&value, copy.data()), E_FAIL, out);
}

HRESULT CopyDecimalToPSH_DEC(IDecimal* decimal, SH_DEC* out) {
    // A null object is an error here, unlike in the copying functions for dates and times, where
    // it succeeds.
    if (!decimal || !out) return E_INVALIDARG;
    *out = Decimal::valueOf(decimal);
    return S_OK;
}
