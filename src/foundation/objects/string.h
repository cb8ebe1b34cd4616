// The string object: a text that never changes, shared by counting references.

#pragma once

#include "foundation/export.h"
#include "platform/com.h"

class IBlob;

inline constexpr GUID IID_IString = {0x7c1f4a10, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};
inline constexpr GUID IID_IReadableString = {
    0x7c1f4a11, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};
inline constexpr GUID IID_IPrintable = {0x7c1f4a12, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};

class IString : public IUnknown {
public:
    static constexpr GUID id = IID_IString;
    virtual HRESULT Compare(IString* other, int32_t* out) = 0;   // -1, 0, 1 by bytes
    virtual HRESULT CompareNoCase(IString* other, int32_t* out) = 0;
    virtual HRESULT GetText(const char** out) = 0;   // the object's own text; null when made from none
    virtual HRESULT GetLength(int32_t* out) = 0;     // counts the NUL
    virtual HRESULT GetCharAt(uint32_t index, uint8_t* out) = 0;
    virtual HRESULT Substring(uint32_t start, uint32_t count, IString** out) = 0;
    virtual HRESULT Concat(IString* other, IString** out) = 0;
    virtual HRESULT ToUpper(IString** out) = 0;
    virtual HRESULT ToLower(IString** out) = 0;
    virtual HRESULT Trim(char character, int32_t mode, IString** out) = 0;   // -1 start, 0 both ends, 1 end
    virtual HRESULT Find(uint32_t start, IString* pattern, int32_t* out) = 0;
};

class IReadableString : public IUnknown {
public:
    static constexpr GUID id = IID_IReadableString;
    virtual HRESULT GetBytes(IBlob** out) = 0;   // with the NUL
};

class IPrintable : public IUnknown {
public:
    static constexpr GUID id = IID_IPrintable;
    virtual HRESULT ToString(IString** out) = 0;
};

KZ_API HRESULT CreateString(const char* text, IString** out);
