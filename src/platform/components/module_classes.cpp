// Classes of modules: what the registry has of them, and how their members are known.
//
// A module tells itself what its classes offer (`DllGetTypeLib`), so the registry names it where others have the file of a type library.

#include "platform/components.h"
#include "platform/components/type_library_text.h"
#include "platform/module.h"
#include "platform/registry.h"
#include "velmorandine/type_descriptions.h"

#include <dlfcn.h>

#include <climits>
#include <cstdlib>
#include <sstream>

using namespace platform;

namespace {

bool enter(const std::string& path, const std::string& value) {
    HKEY key;
    if (RegCreateKeyA(HKEY_CLASSES_ROOT, path.c_str(), &key) != ERROR_SUCCESS) return false;
    const uint32_t result =
        RegSetValueExA(key, nullptr, REG_SZ, value.c_str(), static_cast<uint32_t>(value.size()) + 1);
    RegCloseKey(key);
    return result == ERROR_SUCCESS;
}

void removeKey(const std::string& path) {   // with all below it
    for (const std::string& name : classesKeys(path)) removeKey(path + "\\" + name);
    RegDeleteKeyA(HKEY_CLASSES_ROOT, path.c_str());
}

std::string moduleWith(const void* address) {
    Dl_info found;
    char path[PATH_MAX];
    return dladdr(address, &found) && found.dli_fname && realpath(found.dli_fname, path) ? path : "";
}

std::string placeOf(const CLASSENTRY& entry) {
    return "CLSID\\" + idText(entry.id);
}

}   // namespace

HRESULT EnterClassOfModule(const CLASSENTRY* entry) {
    if (!entry || !entry->name || !*entry->name || !entry->title) return E_INVALIDARG;
    return withinMemory([&] {
        const std::string module = moduleWith(entry->inModule), place = placeOf(*entry), name = entry->name;
        if (module.empty()) return E_FAIL;
        const std::string library = idText(entry->library);
        const bool isEntered = enter("TypeLib\\" + library + "\\1.0\\0\\Win32", module) && enter(place, entry->title) &&
                               enter(place + "\\ProgID", name) && enter(place + "\\InProcServer32", module) &&
                               enter(place + "\\TypeLib", library) && enter(place + "\\Version", "1.0") &&
                               enter(place + (entry->isControl ? "\\Control" : "\\Programmable"), "") &&
                               enter(place + "\\MiscStatus", std::to_string(entry->status)) &&
                               enter(name, entry->title) && enter(name + "\\CLSID", idText(entry->id));
        return isEntered ? S_OK : E_ACCESSDENIED;
    });
}

HRESULT RemoveClassOfModule(const CLASSENTRY* entry) {
    if (!entry || !entry->name || !*entry->name) return E_INVALIDARG;
    return withinMemory([&] {
        const std::string place = placeOf(*entry);
        if (classesText(place + "\\InProcServer32") != moduleWith(entry->inModule)) return S_FALSE;
        removeKey(place);
        removeKey(entry->name);
        removeKey("TypeLib\\" + idText(entry->library));
        return S_OK;
    });
}

HRESULT LoadTypeLibText(const char* text, ITypeLib** out) {
    if (!text || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        TypeLibrary library;
        std::istringstream lines(text);
        return readTypeLibrary(lines, &library) ? openTypeLibrary(std::move(library), out) : TYPE_E_CANTLOADLIBRARY;
    });
}

HRESULT platform::typeLibraryOfModule(const std::string& path, ITypeLib** out) {
    const HMODULE loaded = LoadLibraryA(path.c_str());
    auto* const give =
        reinterpret_cast<DllGetTypeLibFunction*>(loaded ? GetProcAddress(loaded, "DllGetTypeLib") : nullptr);
    if (!give) return TYPE_E_CANTLOADLIBRARY;
    expectExceptions();
    return callOutside(E_UNEXPECTED, [&] { return give(out); });
}
