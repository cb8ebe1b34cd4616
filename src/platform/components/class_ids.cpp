// Class ids, and the names that the registry has for them.

#include <cstdio>

#include "platform/components.h"
#include "platform/hex_digits.h"
#include "platform/registry.h"
#include "platform/text.h"

using namespace platform;

namespace {

// Turns class ids into text and back, and finds ids by name and names by id below
// HKEY_CLASSES_ROOT. Reading the registry goes through `classesText`, which gives an empty text
// for what is missing, so the lookups test for empty instead of for errors. A name that isn't
// found gets a second chance: CLSIDFromProgID calls the function set with `deliverClassesWith` and
// looks again.
constexpr size_t id_length = 38;

void (*enterDelivered)() = nullptr;

std::string idOfName(std::string name) {   // empty for none
    std::string id = classesText(name + "\\CLSID");
    // A name without an id may point to its current version, whose id is taken then. One step is
    // followed, not a chain.
    if (id.empty() && !(name = classesText(name + "\\CurVer")).empty()) id = classesText(name + "\\CLSID");
    return id;
}

}   // namespace

std::string platform::utf8Of(BSTR text) {
    // The first call measures, the second fills. The one byte more is for the zero at the end, for
    // which a string has room.
    std::string result(SysStringToUtf8(text, nullptr, 0), 0);
    if (!result.empty()) SysStringToUtf8(text, result.data(), static_cast<uint32_t>(result.size()) + 1);
    return result;
}

std::string platform::classesText(const std::string& path, const char* name) {
    return storedText(OpenKey(HKEY_CLASSES_ROOT, path), name);
}

bool platform::isClassesKey(const std::string& path) {
    return OpenKey(HKEY_CLASSES_ROOT, path) != nullptr;
}

std::vector<std::string> platform::classesKeys(const std::string& path) {
    std::vector<std::string> names;
    const OpenKey key(HKEY_CLASSES_ROOT, path);
    char name[256];
    // Starts as success to enter the loop, which ends at the first other result, such as that
    // after the last key.
    uint32_t result = ERROR_SUCCESS;
    for (uint32_t i = 0; result == ERROR_SUCCESS || result == ERROR_MORE_DATA; ++i)   // longer ones are passed over
        if ((result = RegEnumKeyA(key, i, name, sizeof name)) == ERROR_SUCCESS) names.emplace_back(name);
    return names;
}

void platform::deliverClassesWith(void (*enter)()) {
    enterDelivered = enter;
}

HRESULT CLSIDFromString(const char16_t* text, GUID* out) {
    if (!out) return E_INVALIDARG;
    *out = {};
    if (!text || wideLength(text) != id_length) return CO_E_CLASSSTRING;
    constexpr char form[] = "{########-####-####-####-############}";
    // Digits gather here first, so `out` stays all zero when the text turns out wrong halfway.
    uint8_t bytes[16];
    uint32_t digits = 0;
    for (size_t i = 0; i < id_length; ++i) {
        const char16_t character = text[i];
        if (form[i] != '#') {
            if (character != static_cast<char16_t>(form[i])) return CO_E_CLASSSTRING;
            continue;
        }
        // Tested before the cast, which would drop the upper byte: U+0141 would pass as "A".
        const int32_t digit = character < 0x80 ? platform::hexDigit(static_cast<char>(character)) : -1;
        if (digit < 0) return CO_E_CLASSSTRING;
        // The first digit of a pair sets the upper half and clears the lower: 4 gives 0x40, then E
        // makes it 0x4E.
        bytes[digits / 2] = static_cast<uint8_t>(digits % 2 ? bytes[digits / 2] | digit : digit << 4);
        ++digits;
    }
    // The first three groups are read as numbers with the highest byte first; the last two are
    // kept byte by byte.
    out->data1 = uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    out->data2 = static_cast<uint16_t>(bytes[4] << 8 | bytes[5]);
    out->data3 = static_cast<uint16_t>(bytes[6] << 8 | bytes[7]);
    std::memcpy(out->data4, bytes + 8, sizeof out->data4);
    return S_OK;
}

std::string platform::idText(const GUID& id) {
    // 32 digits, 4 hyphens and 2 braces, and the zero.
    char text[id_length + 1];
    const uint8_t* last = id.data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.data1, id.data2, id.data3,
                  last[0], last[1], last[2], last[3], last[4], last[5], last[6], last[7]);
    return text;
}

HRESULT StringFromCLSID(const GUID& id, BSTR* out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        *out = SysAllocStringUtf8(idText(id).c_str());
        return *out ? S_OK : E_OUTOFMEMORY;
    });
}

HRESULT CLSIDFromProgID(const char16_t* name, GUID* out) {
    if (!out) return E_INVALIDARG;
    *out = {};
    return withinMemory([&] {
        const std::string known = takeUtf8(SysAllocString(name));
        if (known.empty()) return CO_E_CLASSSTRING;
        std::string id = idOfName(known);
        // Done after a failed lookup, so names that are known already don't pay for it.
        if (id.empty() && enterDelivered) {
            enterDelivered();
            id = idOfName(known);
        }
        // When the name is still unknown the id is empty, and CLSIDFromString refuses it with
        // CO_E_CLASSSTRING.
        const BSTR text = SysAllocStringUtf8(id.c_str());
        const HRESULT result = CLSIDFromString(text, out);
        SysFreeString(text);
        return result;
    });
}

HRESULT ProgIDFromCLSID(const GUID& id, BSTR* out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        const std::string name = classesText("CLSID\\" + idText(id) + "\\ProgID");
        if (name.empty()) return REGDB_E_CLASSNOTREG;
        *out = SysAllocStringUtf8(name.c_str());
        return *out ? S_OK : E_OUTOFMEMORY;
    });
}
