// Services for tools, which find them in a service context: named values, the registered components, and icons as numbers in the
// host's list of images.

#pragma once

#include "foundation/registries/registry.h"
#include "platform/types.h"
#include "velmorandine/utilities.h"

constexpr GUID toolServiceId(uint8_t number) {
    return {0x7c1f4a80, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, number}};
}

// ---- named values, each with a second one if anybody sets it. Case counts

class IPropertySet : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(1);
    virtual HRESULT GetProperty(IString* name, IUnknown** value) = 0;
    virtual HRESULT SetProperty(IString* name, IUnknown* value) = 0;
    virtual HRESULT RemoveProperty(IString* name) = 0;
    virtual HRESULT GetPropertyNames(IUnknownEnumerator** out) = 0;   // as IString objects
    virtual HRESULT GetLong(IString* name,
                            int32_t* value) = 0;   // of a text; E_FAIL when more than a number stands there
    virtual HRESULT SetLong(IString* name, int32_t value) = 0;       // as a text
    virtual HRESULT GetExtra(IString* name, IUnknown** value) = 0;   // an empty text when none is set
    virtual HRESULT SetExtra(IString* name, IUnknown* value) = 0;    // only beside a value
};
KZ_API HRESULT KZ_CreatePropertySet(IPropertySet** out);

// ---- images. The host offers the two services that this one needs

class IImageListService : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(2);
    virtual HRESULT Reserved3() = 0;
    virtual HRESULT Reserved4() = 0;
    virtual HRESULT Reserved5() = 0;
    virtual HRESULT Reserved6() = 0;
    virtual HRESULT Reserved7() = 0;
    virtual HRESULT Reserved8() = 0;
    virtual HRESULT Reserved9() = 0;
    virtual HRESULT Reserved10() = 0;
    virtual HRESULT AddIcons(HICON large, HICON small, int32_t* index) = 0;
};
class ISystemImageService : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(3);
    virtual HRESULT GetImageIndex(int32_t icon, int32_t* index) = 0;
};
class IImageService : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(4);
    // Of an icon in a file, or of one of the system's when the file is "system". Each is asked for once.
    virtual HRESULT GetImageIndex(IString* file, int32_t icon, int32_t* index) = 0;
};
KZ_API HRESULT KZ_CreateRegistryImageService(IServiceContext* services, IImageService** out);

// ---- registered components: keys below "CLSID" in the registry that the context offers

class IComponentEntry : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(5);
    virtual HRESULT GetInfo(GUID* component, IString** name, int32_t* image) = 0;
};
class IRegistryUtilities : public IUnknown {
public:
    static constexpr GUID id = toolServiceId(6);
    virtual HRESULT OpenSubKey(IString* key, IString* subKey, IRegistry** out) = 0;
    virtual HRESULT QuerySubKeyString(IString* key, IString* subKey, IString* value, IString** out) = 0;
    virtual HRESULT GetCLSID(IString* key, IString* subKey, GUID* out) = 0;
    virtual HRESULT OpenCLSIDKey(const GUID* component, IRegistry** out) = 0;
    virtual HRESULT EnumComponents(uint32_t unused, IUnknownEnumerator** out) = 0;   // of IComponentEntry
    // Of a component's module, which must be loaded: the function whose name is in that value.
    virtual HRESULT GetEntryPoint(const GUID* component, IString* value, void** out) = 0;
    virtual HRESULT Reserved(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) = 0;   // S_OK
};
KZ_API HRESULT KZ_CreateRegistryUtilities(IServiceContext* services, IRegistryUtilities** out);

// ---- ids as texts: "{7C1F4A80-3D5B-4E62-9A01-5B0E2D661001}"

KZ_API HRESULT KZ_GUIDFromString(IString* text, GUID* out);   // blanks may stand before it
KZ_API HRESULT KZ_StringFromGUID(const GUID* id, IString** out);
