// Settings as a tree of named keys, which hold values and further keys. A service context offers one to whoever reads settings.

#pragma once

#include "foundation/objects/string.h"

inline constexpr GUID IID_IRegistry = {0x7c1f4a70, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x07}};

class IRegistry : public IUnknown {
public:
    static constexpr GUID id = IID_IRegistry;
    // The access is a mask as that of registry.h. A name may lead through several keys.
    virtual HRESULT CreateKey(IString* name, uint32_t access, IRegistry** out) = 0;   // also one that is there
    virtual HRESULT OpenKey(IString* name, uint32_t access, IRegistry** out) = 0;
    virtual HRESULT DeleteKey(IString* name) = 0;   // with all below it
    virtual HRESULT EnumKeys(uint32_t index, IString** name) = 0;
    virtual HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) = 0;
    virtual HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) = 0;
    virtual HRESULT SetString(IString* name, IString* text) = 0;
    virtual HRESULT SetLong(IString* name, int32_t value) = 0;
    virtual HRESULT SetValue(IString* name, uint32_t type, const void* data, uint32_t size) = 0;
    virtual HRESULT QueryString(IString* name, IString** text) = 0;
    virtual HRESULT QueryLong(IString* name, int32_t* value) = 0;
    virtual HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) = 0;
    virtual HRESULT DeleteValue(IString* name) = 0;
};
