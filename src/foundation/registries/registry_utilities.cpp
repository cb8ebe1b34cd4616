// What is registered below "CLSID": components with their names, icons and modules (tool_services.h).

#include <cstdio>
#include <cstring>

#include "foundation/registries/registry_values.h"
#include "foundation/registries/tool_services.h"
#include "platform/hex_digits.h"
#include "platform/module.h"

using namespace registries;

namespace {

// Looks up components that are registered as keys named by their GUIDs, and reads what stands
// there about them. Each lookup starts in `openKey`, which gets a registry from the service
// context; opening a subkey, reading a text in it and turning that text into a GUID build on each
// other from there. `EnumComponents` collects the keys into a list of entries with name and image,
// and `GetEntryPoint` goes from a component to a function in its module. The two conversions at
// the end translate between GUIDs and the texts that serve as key names.
constexpr char components_key[] = "CLSID";

Counted<IString> string(const char* text) {
    Counted<IString> made;
    CreateString(text, made.out());
    return made;
}

class ComponentEntry final : public objects::CountedObject<ComponentEntry, IComponentEntry> {
public:
    ComponentEntry(const GUID& component, Counted<IString> name, int32_t image) noexcept
        : component_(component), name_(std::move(name)), image_(image) {}

    HRESULT GetInfo(GUID* component, IString** name, int32_t* image) override {
        if (component) *component = component_;
        if (image) *image = image_;
        return name ? objects::handOut(name_.get(), name) : S_OK;
    }

private:
    const GUID component_;
    const Counted<IString> name_;
    const int32_t image_;
};

class RegistryUtilities final : public objects::CountedObject<RegistryUtilities, IRegistryUtilities> {
public:
    // The image service is optional. Without it `images_` stays empty and `imageOf` gives the
    // icon's number from the registry.
    explicit RegistryUtilities(IServiceContext* services) noexcept : services_(services) {
        Counted<IUnknown> found;
        if (services->GetService(IImageService::id, found.out()) >= 0)
            images_ = objects::query<IImageService>(found.get());
    }

    HRESULT OpenSubKey(IString* key, IString* subKey, IRegistry** out) override {
        Counted<IRegistry> found;
        const HRESULT result = openKey(key, found.out());
        return result < 0 ? result : found->OpenKey(subKey, registry_read, out);
    }
    HRESULT QuerySubKeyString(IString* key, IString* subKey, IString* value, IString** out) override {
        Counted<IRegistry> found;
        const HRESULT result = OpenSubKey(key, subKey, found.out());
        return result < 0 ? result : found->QueryString(value, out);
    }
    HRESULT GetCLSID(IString* key, IString* subKey, GUID* out) override {
        Counted<IString> text;
        // Here "CLSID" names a value inside the subkey, whose text is the GUID; in `OpenCLSIDKey`
        // it names the key above all components.
        const HRESULT result = QuerySubKeyString(key, subKey, string(components_key).get(), text.out());
        return result < 0 ? result : KZ_GUIDFromString(text.get(), out);
    }
    HRESULT OpenCLSIDKey(const GUID* component, IRegistry** out) override {
        Counted<IString> text;
        const HRESULT result = KZ_StringFromGUID(component, text.out());
        return result < 0 ? result : OpenSubKey(string(components_key).get(), text.get(), out);
    }

    HRESULT EnumComponents(uint32_t, IUnknownEnumerator** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        Counted<IRegistry> components;
        Counted<IEnumerable> list;
        const HRESULT result = openKey(string(components_key).get(), components.out());
        if (result < 0) return result;
        if (CreateList(list.out()) < 0) return E_OUTOFMEMORY;
        Counted<IString> name;
        // Any failure ends the loop, not only the end of the keys, and the entries collected until
        // then are still given.
        for (uint32_t index = 0; components->EnumKeys(index, name.out()) >= 0; ++index) {
            Counted<IRegistry> key;
            Counted<IComponentEntry> entry;
            GUID component = {};
            // Keys that don't open or whose name is no GUID are passed over. The index moves on
            // all the same, since it counts keys and not entries.
            if (components->OpenKey(name.get(), registry_read, key.out()) < 0 ||
                KZ_GUIDFromString(name.get(), &component) < 0)
                continue;
            Counted<IString> shown;
            // A component whose name can't be read stays in the list.
            if (key->QueryString(string("").get(), shown.out()) < 0) shown = string("");
            if (objects::createObject<ComponentEntry>(entry.out(), component, std::move(shown), imageOf(*key.get())) <
                    0 ||
                list->AddTail(entry.get()) < 0)
                return E_OUTOFMEMORY;
        }
        return list->GetEnumerator(out);
    }

    HRESULT GetEntryPoint(const GUID* component, IString* value, void** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        Counted<IRegistry> key;
        Counted<IString> file, function;
        HRESULT result = OpenCLSIDKey(component, key.out());
        // Both texts come from the component's own key: the module's path first, then the
        // function's name from the value that the caller chose. The first failure is the result.
        if (result >= 0) result = key->QueryString(string("InProcServer32").get(), file.out());
        if (result >= 0) result = key->QueryString(value, function.out());
        if (result < 0) return result;
        constexpr size_t longest_name = 79;
        char name[longest_name + 1] = "";
        // At most 79 characters go into a zeroed array of 80, so the name ends in a zero even when
        // `strncpy` cuts it.
        std::strncpy(name, nameOf(function.get()), longest_name);
        const char* path = nameOf(file.get());
        // `GetModuleHandleA` neither loads the module nor adds a reference, so the function can be
        // called only as long as somebody else keeps the module loaded.
        const HMODULE module = *path ? GetModuleHandleA(path) : nullptr;
        *out = module ? GetProcAddress(module, name) : nullptr;
        return *out ? S_OK : E_FAIL;
    }
    HRESULT Reserved(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) override { return S_OK; }

private:
    // The registry is asked for anew on each call; the object itself holds on to the context only.
    // A service that doesn't offer `IRegistry` gives E_FAIL.
    HRESULT openKey(IString* name, IRegistry** out) {
        Counted<IUnknown> found;
        const HRESULT result = services_->GetService(IRegistry::id, found.out());
        if (result < 0) return result;
        const auto registry = objects::query<IRegistry>(found.get());
        return registry ? registry->OpenKey(name, registry_read, out) : E_FAIL;
    }

    // From "C:\x.dll,3". 0 for none, and the icon's own number when nobody knows better.
    int32_t imageOf(IRegistry& key) {
        Counted<IString> icon, file;
        if (key.QueryString(string("DefaultIcon").get(), icon.out()) < 0) return 0;
        const char* text = nameOf(icon.get());
        const char* comma = std::strchr(text, ',');
        if (!comma) return 0;
        int32_t index = 0;
        readNumber(comma + 1, &index);
        // For "C:\x.dll,3" the comma is at 8, so the file is the first 8 characters and the index
        // 3. `image` starts as 3 and keeps that when there is no image service to ask.
        int32_t image = index;
        if (images_ && icon->Substring(0, static_cast<uint32_t>(comma - text), file.out()) >= 0)
            images_->GetImageIndex(file.get(), index, &image);
        return image;
    }

    const Counted<IServiceContext> services_;
    Counted<IImageService> images_;
};

// Reads up to `count` hexadecimal digits, four bits each: "1A" gives 1 and then 1 * 16 + 10 = 26.
// Eight digits just fill the 32 bits.
uint32_t digitsAt(const char* text, size_t place, size_t count) {
    uint32_t value = 0;
    for (const char* digit = text + place; count-- && platform::hexDigit(*digit) >= 0; ++digit)
        value = value << 4 | static_cast<uint32_t>(platform::hexDigit(*digit));
    return value;
}

}   // namespace

HRESULT KZ_CreateRegistryUtilities(IServiceContext* services, IRegistryUtilities** out) {
    if (out) *out = nullptr;
    return services ? objects::createObject<RegistryUtilities>(out, services) : E_INVALIDARG;
}

HRESULT KZ_GUIDFromString(IString* string, GUID* out) {
    const char* text = nameOf(string);
    if (!text || !out) return E_FAIL;
    text += std::strspn(text, " ");
    // The length is tested first, so that the fixed places up to 37 can be read without running
    // past the end.
    if (std::strlen(text) < 38 || text[0] != '{' || text[9] != '-' || text[14] != '-' || text[19] != '-' ||
        text[24] != '-' || text[37] != '}')
        return E_FAIL;
    out->data1 = digitsAt(text, 1, 8);
    out->data2 = static_cast<uint16_t>(digitsAt(text, 10, 4));
    out->data3 = static_cast<uint16_t>(digitsAt(text, 15, 4));
    // The last eight bytes stand in two groups with a dash at 24 between them. Bytes 0 and 1 are
    // at 20 and 22; from byte 2 on the dash adds one, so they are at 25 to 35.
    for (size_t i = 0; i < 8; ++i) out->data4[i] = static_cast<uint8_t>(digitsAt(text, (i < 2 ? 20 : 21) + 2 * i, 2));
    return S_OK;
}

HRESULT KZ_StringFromGUID(const GUID* id, IString** out) {
    if (!id || !out) return E_INVALIDARG;
    // The text has 38 characters: 32 digits, 4 dashes and 2 braces. With the final zero it takes
    // 39 of the 40 bytes.
    char text[40];
    const uint8_t* last = id->data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id->data1, id->data2,
                  id->data3, last[0], last[1], last[2], last[3], last[4], last[5], last[6], last[7]);
    return CreateString(text, out);
}
