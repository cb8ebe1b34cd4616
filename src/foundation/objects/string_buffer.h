// The string buffer: a text that changes in place, and gives copies of itself as strings or bytes.
//
// It also implements IReadableString and IPrintable. Positions and lengths count the NUL, as those of strings do.

#pragma once

#include "foundation/objects/string.h"

inline constexpr GUID IID_IStringBuffer = {
    0x7c1f4a13, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};

class IStringBuffer : public IUnknown {
public:
    static constexpr GUID id = IID_IStringBuffer;
    virtual HRESULT Clone(IStringBuffer** out) = 0;
    virtual HRESULT GetText(const char** out) = 0;   // the buffer's own text, valid until the next change
    virtual HRESULT GetLength(int32_t* out) = 0;
    virtual HRESULT Compare(IStringBuffer* other, int32_t* out) = 0;   // -1, 0, 1 by bytes
    virtual HRESULT CompareNoCase(IStringBuffer* other, int32_t* out) = 0;
    virtual HRESULT GetCharAt(uint32_t index, uint8_t* out) = 0;
    virtual HRESULT SetCharAt(uint32_t index, uint8_t character) = 0;   // never in place of the NUL
    virtual HRESULT Substring(uint32_t start, uint32_t count, IString** out) = 0;
    virtual HRESULT Append(IString* other) = 0;
    virtual HRESULT Insert(uint32_t position, IString* other) = 0;
    virtual HRESULT Delete(uint32_t start, uint32_t count) = 0;
    virtual HRESULT Replace(uint32_t start, uint32_t count, IString* other) = 0;
    virtual HRESULT ToUpper() = 0;
    virtual HRESULT ToLower() = 0;
    virtual HRESULT Trim(char character, int32_t mode) = 0;   // -1 start, 0 both ends, 1 end
    virtual HRESULT Find(uint32_t start, IString* pattern, int32_t* out) = 0;
    virtual HRESULT SetText(const char* text) = 0;
    virtual HRESULT Assign(IString* other) = 0;
};

KZ_API HRESULT CreateStringBuffer(IStringBuffer** out);
KZ_API HRESULT CreateStringBufferFromLPTSTR(const char* text, IStringBuffer** out);
