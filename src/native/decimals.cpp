// Decimals as objects of the native interface.

#include <cstring>

#include "foundation/decimals/decimal.h"
#include "foundation/formats/locale_settings.h"
#include "native/record_value.h"

using namespace native;

namespace {

class Decimal final
    : public RecordValue<Decimal, SH_DEC, IKZIDecimal, IKZIBlobForm<IKZIDecimal>, IKZITextForm<IKZIDecimal>> {
public:
    using RecordValue::RecordValue;

    static int32_t compare(const SH_DEC& a, const SH_DEC& b) { return CompareDecimal(&a, &b); }

    int32_t GetDouble(double* out) override {
        if (!record_ || !out) return KZRESULT_FAIL;
        return ConvDecToDouble(out, &*record_) ? 0 : KZRESULT_FAIL;
    }
    int32_t SetDouble(double value) override {
        // Converted into a local first, so a double that doesn't fit leaves the old record as it
        // was.
        SH_DEC converted = {};
        if (!ConvDoubleToDecimal(&converted, &value)) return KZRESULT_FAIL;
        record_ = converted;
        return 0;
    }

    int32_t ToText(IKZIString**) override { return KZRESULT_FAIL; }
    // Only a missing string or a failing GetText is an error. Text that isn't a number still
    // succeeds and leaves zero, because the zero is stored before the text is looked at.
    int32_t FromText(IKZIString* string) override {
        const char* text = nullptr;
        if (!string || string->GetText(&text) < 0) return KZRESULT_FAIL;
        SH_DEC value = {};
        ZeroDecimal(&value);
        record_ = value;
        char plain[100];
        // The buffer has room for 99 characters and the terminator: a text of 99 goes on to the
        // validity check, one of 100 ends here as zero.
        if (!text || std::strlen(text) >= sizeof plain || !shIsValidReal(text)) return 0;
        shNormalizeReal(plain, text);
        if (ConvAsciiToDecimal(&value, plain)) record_ = value;
        return 0;
    }
};

}   // namespace

int32_t CreateKZIDecimal(IKZIDecimal** out) {
    return create<Decimal>(out, nullptr);
}
int32_t CreateKZIDecimalRuntime(const SH_DEC* record, IKZIRawValue<IKZIDecimal>** out) {
    return create<Decimal>(out, record);
}
