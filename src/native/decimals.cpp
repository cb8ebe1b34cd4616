// Decimals as objects of the native interface.

#include <cstring>
#include <optional>

#include "foundation/decimals/decimal.h"
#include "foundation/formats/locale_settings.h"
#include "native/object.h"

using namespace native;

namespace {

class Decimal final : public Object<Decimal, IKZIDecimal, IKZIBlobForm<IKZIDecimal>, IKZITextForm<IKZIDecimal>,
                                    IKZIRawValue<IKZIDecimal>> {
public:
    explicit Decimal(const SH_DEC* record) {
        if (record) record_ = *record;
    }

    int32_t Clone(IKZIDecimal** out) override { return create<Decimal>(out, record_ ? &*record_ : nullptr); }
    int32_t IsNull(int32_t* out) override { return answer(!record_, out); }
    int32_t Compare(IKZIDecimal* other, int32_t* out) override {
        void* theirs = nullptr;
        const auto raw = query<IKZIRawValue<IKZIDecimal>>(other);
        if (!record_ || !raw || raw->GetRecordAddress(&theirs) < 0 || !theirs) return KZRESULT_FAIL;
        return answer(CompareDecimal(&*record_, static_cast<const SH_DEC*>(theirs)), out);
    }
    int32_t GetDouble(double* out) override {
        if (!record_ || !out) return KZRESULT_FAIL;
        return ConvDecToDouble(out, &*record_) ? 0 : KZRESULT_FAIL;
    }
    int32_t SetDouble(double value) override {
        SH_DEC converted = {};
        if (!ConvDoubleToDecimal(&converted, &value)) return KZRESULT_FAIL;
        record_ = converted;
        return 0;
    }

    int32_t ToBlob(IKZIBlob** out) override {
        return CreateKZIBlob(record_ ? sizeof(SH_DEC) : 0, record_ ? &*record_ : nullptr, out);
    }
    int32_t FromBlob(IKZIBlob* bytes) override {
        uint32_t length = 0;
        uint8_t* data = nullptr;
        if (!bytes || bytes->GetLength(&length) < 0 || bytes->GetData(&data) < 0 || length < sizeof(SH_DEC))
            return KZRESULT_FAIL;
        std::memcpy(&record_.emplace(), data, sizeof(SH_DEC));
        return 0;
    }

    int32_t ToText(IKZIString**) override { return KZRESULT_FAIL; }
    int32_t FromText(IKZIString* string) override {
        const char* text = nullptr;
        if (!string || string->GetText(&text) < 0) return KZRESULT_FAIL;
        SH_DEC value = {};
        ZeroDecimal(&value);
        record_ = value;
        char plain[100];
        if (!text || std::strlen(text) >= sizeof plain || !shIsValidReal(text)) return 0;
        shNormalizeReal(plain, text);
        if (ConvAsciiToDecimal(&value, plain)) record_ = value;
        return 0;
    }

    int32_t GetRecordAddress(void** out) override { return answer(record_ ? &*record_ : nullptr, out); }

private:
    std::optional<SH_DEC> record_;
};

}   // namespace

int32_t CreateKZIDecimal(IKZIDecimal** out) {
    return create<Decimal>(out, nullptr);
}
int32_t CreateKZIDecimalRuntime(const SH_DEC* record, IKZIRawValue<IKZIDecimal>** out) {
    return create<Decimal>(out, record);
}
