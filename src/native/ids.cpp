// Ids as texts, and other small things that tools do with objects of the native interface.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "native/object.h"

using namespace native;

namespace {

// From the hexadecimal digits at a place, up to the first character that is none.
uint32_t digitsAt(const char* text, size_t place, size_t count) {
    char digits[9] = "";
    std::memcpy(digits, text + place, count);
    uint32_t value = 0;
    for (const char* digit = digits; std::isxdigit(static_cast<unsigned char>(*digit)); ++digit)
        value = value << 4 | static_cast<uint32_t>((*digit & 0x0F) + (*digit > '9' ? 9 : 0));
    return value;
}

std::string nameOf(const std::string& path) {
    return path.substr(path.find_last_of("\\/:") + 1);   // from the start when there is none
}

}   // namespace

int32_t KZUtil_StringForKZIID(const KZIID* id, IKZIString** out) {
    if (out) *out = nullptr;
    if (!id) return KZRESULT_FAIL;
    char text[40];
    const uint8_t* last = id->Data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id->Data1, id->Data2,
                  id->Data3, last[0], last[1], last[2], last[3], last[4], last[5], last[6], last[7]);
    return CreateKZIString(text, out);
}
int32_t KZUtil_StringForKZCLSID(const KZCLSID* id, IKZIString** out) {
    return KZUtil_StringForKZIID(id, out);
}

int32_t KZUtil_KZIIDForString(IKZIString* string, KZIID* out) {
    const char* text = textOf(string);
    if (!text || !out) return KZRESULT_FAIL;
    text += std::strspn(text, " ");
    if (std::strlen(text) < 38 || text[0] != '{' || text[9] != '-' || text[14] != '-' || text[19] != '-' ||
        text[24] != '-' || text[37] != '}')
        return KZRESULT_FAIL;
    out->Data1 = digitsAt(text, 1, 8);
    out->Data2 = static_cast<uint16_t>(digitsAt(text, 10, 4));
    out->Data3 = static_cast<uint16_t>(digitsAt(text, 15, 4));
    for (size_t i = 0; i < 8; ++i) out->Data4[i] = static_cast<uint8_t>(digitsAt(text, (i < 2 ? 20 : 21) + 2 * i, 2));
    return 0;
}
int32_t KZUtil_KZCLSIDForString(IKZIString* text, KZCLSID* out) {
    return KZUtil_KZIIDForString(text, out);
}

int32_t KZUtil_IsEqualKZIID(const KZIID* a, const KZIID* b) {
    return a && b && *a == *b;
}
int32_t KZUtil_IsEqualKZCLSID(const KZCLSID* a, const KZCLSID* b) {
    return KZUtil_IsEqualKZIID(a, b);
}
int32_t KZUtil_CopyKZIID(KZIID* to, const KZIID* from) {
    if (!to || !from) return KZRESULT_FAIL;
    *to = *from;
    return 0;
}
int32_t KZUtil_CopyKZCLSID(KZCLSID* to, const KZCLSID* from) {
    return KZUtil_CopyKZIID(to, from);
}

int32_t KZUtil_DescriptionFor(int32_t, IKZIString** out) {
    return CreateKZIString("KZRESULT_FAIL", out);
}

int32_t KZUtil_ReplaceLibraryPathsIn(IKZIString* libraries, IKZIString* folder, IKZIString** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const char* list = textOf(libraries);
    const char* directory = textOf(folder);
    if (!list || !directory) return KZRESULT_FAIL;
    return attempt([&] {
        std::string joined;
        for (const char* entry = list;;) {
            const size_t length = std::strcspn(entry, ";");
            const std::string name = nameOf({entry, length});
            joined += std::string(directory) + "\\" + name + (name.find('.') == std::string::npos ? "." : "");
            if (!entry[length]) return CreateKZIString(joined.c_str(), out);
            joined += ';';
            entry += length + 1;
        }
    });
}
