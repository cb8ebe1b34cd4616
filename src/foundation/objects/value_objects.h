// Values as objects that never change: exact decimals, and blocks of bytes.
//
// Every operation gives a new object. Both classes also implement IPrintable. An operation that takes another
// decimal reads its value directly, so that one must come from the factories here as well.

#pragma once

#include "foundation/decimals/decimal.h"
#include "foundation/objects/string.h"

inline constexpr GUID IID_IDecimal = {0x7c1f4a40, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x04}};
inline constexpr GUID IID_IBlob = {0x7c1f4a41, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x04}};

// What a decimal that cannot be represented is reported by, depending on the operation.
inline constexpr HRESULT decimal_product_failed =
    static_cast<HRESULT>(0x80042C40);                                             // round, truncate, abs, times, divide
inline constexpr HRESULT decimal_sum_failed = static_cast<HRESULT>(0x80042C41);   // negate, plus, minus, modulo, power

class IDecimal : public IUnknown {
public:
    static constexpr GUID id = IID_IDecimal;
    virtual HRESULT Compare(IDecimal* other, int32_t* out) = 0;   // -1, 0, 1
    virtual HRESULT ToDouble(double* out) = 0;
    virtual HRESULT Negate(IDecimal** out) = 0;
    virtual HRESULT Round(IDecimal** out, uint32_t digits) = 0;   // more than 18 digits count as 18
    virtual HRESULT Truncate(IDecimal** out, uint32_t digits) = 0;
    virtual HRESULT Abs(IDecimal** out) = 0;
    virtual HRESULT Precision(int32_t* out) = 0;   // digits after the point
    virtual HRESULT Add(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Subtract(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Multiply(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Divide(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Modulo(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Power(IDecimal* other, IDecimal** out) = 0;
};

class IBlob : public IUnknown {
public:
    static constexpr GUID id = IID_IBlob;
    virtual HRESULT GetLength(int32_t* out) = 0;
    virtual HRESULT GetData(uint8_t** out) = 0;   // the object's own bytes; null when there are none
    virtual HRESULT Mid(uint32_t start, uint32_t count, IBlob** out) = 0;
    virtual HRESULT InsertBytes(uint32_t position, const void* bytes, uint32_t count, IBlob** out) = 0;
    virtual HRESULT InsertBlob(uint32_t position, IBlob* other, IBlob** out) = 0;
};

KZ_API HRESULT CreateDecimal(IDecimal** out);   // zero
KZ_API HRESULT CreateDecimalFromPSH_DEC(const SH_DEC* value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromLong(int32_t value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromDouble(double value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromLPTSTR(const char* text, IDecimal** out);   // E_FAIL when the text is no number
KZ_API HRESULT CopyDecimalToPSH_DEC(IDecimal* decimal, SH_DEC* out);

KZ_API HRESULT CreateBlob(IBlob** out);
KZ_API HRESULT CreateBlobWithSize(uint32_t length, IBlob** out);   // the caller fills it through `GetData`
KZ_API HRESULT CreateBlobFromBytes(const void* bytes, uint32_t length, IBlob** out);
KZ_API HRESULT CreateBlobFromLPTSTR(const char* text, IBlob** out);   // without the NUL
