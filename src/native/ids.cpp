// Ids as texts, and other small things that tools do with objects of the native interface.

#include <cstring>
#include <string>

#include "foundation/registries/tool_services.h"
#include "native/object.h"

using namespace native;

namespace {

// The same id in the form that the foundation has.
static_assert(sizeof(KZIID) == sizeof(GUID));

std::string nameOf(const std::string& path) {
    return path.substr(path.find_last_of("\\/:") + 1);   // from the start when there is none
}

}   // namespace

int32_t KZUtil_StringForKZIID(const KZIID* id, IKZIString** out) {
    if (out) *out = nullptr;
    if (!id) return KZRESULT_FAIL;
    GUID same;
    std::memcpy(&same, id, sizeof same);
    Counted<IString> text;
    const char* characters = nullptr;
    if (KZ_StringFromGUID(&same, text.out()) < 0 || text->GetText(&characters) < 0) return KZRESULT_FAIL;
    return CreateKZIString(characters, out);
}
int32_t KZUtil_StringForKZCLSID(const KZCLSID* id, IKZIString** out) {
    return KZUtil_StringForKZIID(id, out);
}

int32_t KZUtil_KZIIDForString(IKZIString* string, KZIID* out) {
    const char* text = textOf(string);
    Counted<IString> same;
    GUID id;
    if (!text || !out || CreateString(text, same.out()) < 0 || KZ_GUIDFromString(same.get(), &id) < 0)
        return KZRESULT_FAIL;
    std::memcpy(out, &id, sizeof id);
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
