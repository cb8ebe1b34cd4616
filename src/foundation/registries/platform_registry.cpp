// Registries over keys of the platform's registry (registry.h).

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>

#include "foundation/registries/registry_values.h"

using namespace registries;

namespace {

HRESULT resultOf(uint32_t error) {
    switch (error) {
    case 0: return S_OK;
    case ERROR_FILE_NOT_FOUND:
    case ERROR_PATH_NOT_FOUND: return registry_not_found;
    case ERROR_NO_MORE_ITEMS: return registry_no_more_items;
    case ERROR_MORE_DATA: return registry_buffer_too_small;
    case ERROR_ACCESS_DENIED: return E_ACCESSDENIED;
    default: return static_cast<HRESULT>(error | 0x80000000);
    }
}

constexpr uint32_t usual_room = 2048, most_room = 1 << 24;

// Asks with more room until the name fits.
uint32_t nameAt(HKEY key, uint32_t index, std::string& name) {
    for (uint32_t room = usual_room;; room *= 4) {
        name.assign(room, '\0');
        const uint32_t error = RegEnumKeyA(key, index, name.data(), room);
        if (error == ERROR_MORE_DATA && room < most_room) continue;
        name.resize(std::strlen(name.c_str()));
        return error;
    }
}

// With all below it. A key that has others can't be deleted at once.
uint32_t deleteTree(HKEY parent, const char* name) {
    const uint32_t error = RegDeleteKeyA(parent, name);
    if (error != ERROR_ACCESS_DENIED) return error;
    const platform::OpenKey key(parent, name);
    std::string below;
    while (!nameAt(key, 0, below) && !deleteTree(key, below.c_str())) {
    }
    return RegDeleteKeyA(parent, name);
}

class PlatformRegistry final : public objects::CountedObject<PlatformRegistry, IRegistry> {
public:
    PlatformRegistry(HKEY key, bool isOwner) noexcept : key_(key), isOwner_(isOwner) {}
    ~PlatformRegistry() {
        if (isOwner_) RegCloseKey(key_);
    }

    HRESULT CreateKey(IString* name, uint32_t, IRegistry** out) override { return open(RegCreateKeyA, name, out); }
    HRESULT OpenKey(IString* name, uint32_t, IRegistry** out) override { return open(RegOpenKeyA, name, out); }
    HRESULT DeleteKey(IString* name) override {
        const char* text = nameOf(name);
        if (!text || !*text) return E_INVALIDARG;
        return withinMemory([&] { return resultOf(deleteTree(key_, text)); });
    }

    HRESULT EnumKeys(uint32_t index, IString** out) override {
        if (!out) return E_INVALIDARG;
        return withinMemory([&] {
            std::string name;
            const uint32_t error = nameAt(key_, index, name);
            return error ? resultOf(error) : giveText(name, out);
        });
    }
    HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) override {
        if (!name || !text) return E_INVALIDARG;
        return withinMemory([&] {
            std::string found, data;
            uint32_t type = 0, size = 0;
            const uint32_t error = valueAt(index, found, &type, data, &size);
            if (error) return resultOf(error);
            if (type != REG_SZ) return registry_no_text;
            Counted<IString> made;
            const HRESULT result = giveText(found, made.out());
            if (result < 0 || giveText(data.c_str(), text) < 0) return E_OUTOFMEMORY;
            *name = made.detach();
            return S_OK;
        });
    }
    HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) override {
        if (!name || !size) return E_INVALIDARG;
        return withinMemory([&] {
            std::string found, value;
            uint32_t foundType = 0, length = 0;
            if (const uint32_t error = valueAt(index, found, &foundType, value, &length)) return resultOf(error);
            if (type) *type = foundType;
            if (!data) *size = length;   // who only asks for the size
            const HRESULT result = giveValue(value.data(), length, data, size);
            return result < 0 ? result : giveText(found, name);
        });
    }

    HRESULT SetString(IString* name, IString* text) override {
        const char* value = nameOf(text);
        return value ? set(name, REG_SZ, value, static_cast<uint32_t>(std::strlen(value)) + 1) : E_INVALIDARG;
    }
    HRESULT SetLong(IString* name, int32_t value) override {   // as a text, which a person can read
        char text[12];
        return set(name, REG_SZ, text, static_cast<uint32_t>(std::snprintf(text, sizeof text, "%d", value)) + 1);
    }
    HRESULT SetValue(IString* name, uint32_t type, const void* data, uint32_t size) override {
        return set(name, type, data, size);
    }

    HRESULT QueryString(IString* name, IString** text) override {
        const char* key = nameOf(name);
        if (!key || !text) return E_INVALIDARG;
        return withinMemory([&] {
            platform::RegistryValue value;
            if (const uint32_t error = platform::storedValue(key_, key, &value)) return resultOf(error);
            return value.type == REG_SZ || value.type == REG_EXPAND_SZ ? giveText(value.data.c_str(), text)
                                                                       : registry_no_text;
        });
    }
    HRESULT QueryLong(IString* name, int32_t* out) override {
        const char* key = nameOf(name);
        if (!key || !out) return E_INVALIDARG;
        char value[41] = "";   // with a NUL in any case
        uint32_t type = 0, size = 40;
        if (const uint32_t error = RegQueryValueExA(key_, key, &type, value, &size)) return resultOf(error);
        if (type != REG_DWORD) return readNumber(value, out);
        if (size != sizeof *out) return registry_no_number;
        std::memcpy(out, value, sizeof *out);
        return S_OK;
    }
    HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) override {
        const char* key = nameOf(name);
        return key ? resultOf(RegQueryValueExA(key_, key, type, data, size)) : E_INVALIDARG;
    }
    HRESULT DeleteValue(IString* name) override {
        const char* key = nameOf(name);
        return key ? resultOf(RegDeleteValueA(key_, key)) : E_INVALIDARG;
    }

private:
    HRESULT open(uint32_t (*way)(HKEY, const char*, HKEY*), IString* name, IRegistry** out) {
        const char* text = nameOf(name);
        if (!text || !out) return E_INVALIDARG;
        *out = nullptr;
        HKEY key;
        if (const uint32_t error = way(key_, text, &key)) return resultOf(error);
        const HRESULT result = objects::createObject<PlatformRegistry>(out, key, true);
        if (result < 0) RegCloseKey(key);
        return result;
    }
    HRESULT set(IString* name, uint32_t type, const void* data, uint32_t size) {
        const char* key = nameOf(name);
        return key ? resultOf(RegSetValueExA(key_, key, type, data, size)) : E_INVALIDARG;
    }

    uint32_t valueAt(uint32_t index, std::string& name, uint32_t* type, std::string& value, uint32_t* size) const {
        for (uint32_t nameRoom = usual_room, room = usual_room;;) {
            name.assign(nameRoom, '\0');
            value.assign(room, '\0');
            uint32_t length = nameRoom;
            *size = room;
            const uint32_t error = RegEnumValueA(key_, index, name.data(), &length, type, value.data(), size);
            if (error != ERROR_MORE_DATA || (length < nameRoom && *size <= room)) {
                name.resize(std::strlen(name.c_str()));
                return error;
            }
            nameRoom = std::max(nameRoom, length + 1);
            room = std::max(room, *size);
        }
    }

    const HKEY key_;
    const bool isOwner_;
};

}   // namespace

HRESULT KZ_CreateNTRegistry(HKEY root, IString* name, uint32_t access, IRegistry** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    const char* text = name ? nameOf(name) : "";
    if (!text) return E_FAIL;
    HKEY key = root;
    if (*text && (access & registry_create_keys ? RegCreateKeyA : RegOpenKeyA)(root, text, &key)) return E_FAIL;
    const HRESULT result = objects::createObject<PlatformRegistry>(out, key, *text != 0);
    if (result < 0 && *text) RegCloseKey(key);
    return result;
}

HRESULT registries::readNumber(const char* text, int32_t* out) {
    while (std::isspace(static_cast<unsigned char>(*text))) ++text;
    const bool isNegative = *text == '-';
    if (isNegative || *text == '+') ++text;
    int64_t value = 0;
    for (; *text >= '0' && *text <= '9'; ++text)
        value = std::min<int64_t>(value * 10 + (*text - '0'), INT64_C(1) << 32);
    *out = static_cast<int32_t>(std::clamp<int64_t>(isNegative ? -value : value, INT32_MIN, INT32_MAX));
    return *text ? registry_no_number : S_OK;
}

HRESULT registries::giveValue(const void* value, uint32_t length, void* data, uint32_t* size) {
    const uint32_t room = std::exchange(*size, length);
    if (room < length) return registry_buffer_too_small;
    if (data) std::memcpy(data, value, length);
    return S_OK;
}
