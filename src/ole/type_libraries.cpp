/*
 * Turns the id of a class into its registered type library, and that into the description of a
 * dispatch interface. The id as text leads to the registry entries of the class, which name the
 * library and its version. With these the library is loaded in the first of four languages that
 * has it.
 */
#include "ole/type_libraries.h"

#include <cstdlib>
#include <string>

#include "ole/status.h"
#include "platform/components.h"
#include "toolkit/embedding/texts.h"

using namespace ole;
using platform::Counted;

int32_t KZOLE_LoadTypeLibOfClass(const char* classId, ITypeLib** out) {
    if (out) *out = nullptr;
    if (!classId) return status(no_type_library);
    return withinMemory(status(out_of_memory), [&] {
        const std::string key = "CLSID\\" + std::string(classId) + "\\";
        const std::string library = platform::classesText(key + "TypeLib");
        if (library.empty()) return status(no_type_library);
        std::string version = platform::classesText(key + "Version");
        if (version.empty()) version = "1.0";
        // The numbers before and after the point are read apart: "2.1" gives 2 and 1, and "3",
        // without a point, gives 3 and 0.
        const size_t point = version.find('.');
        const auto major = static_cast<uint16_t>(std::atoi(version.c_str()));
        const auto minor = static_cast<uint16_t>(point == version.npos ? 0 : std::atoi(version.c_str() + point + 1));

        GUID id;
        CLSIDFromString(platform::embedding::wideText(library).c_str(), &id);
        constexpr LCID english = 9;
        Counted<ITypeLib> loaded;
        for (const LCID language : {LOCALE_USER_DEFAULT, LOCALE_SYSTEM_DEFAULT, LOCALE_NEUTRAL, english})
            if (!loaded) LoadRegTypeLib(id, major, minor, language, loaded.out());
        if (!loaded) return status(type_library_not_loaded);
        // With a null `out` the library has been loaded all the same and is let go again, so 0
        // means that it can really be loaded.
        if (out) *out = loaded.detach();
        return 0;
    });
}

int32_t KZOLE_LoadRegTypeLibFromCLSID(const GUID& classId, ITypeLib** out) {
    return withinMemory(status(out_of_memory),
                        [&] { return KZOLE_LoadTypeLibOfClass(platform::idText(classId).c_str(), out); });
}

Counted<ITypeInfo> ole::describedClass(const GUID& classId) {
    Counted<ITypeLib> library;
    Counted<ITypeInfo> type;
    if (KZOLE_LoadRegTypeLibFromCLSID(classId, library.out()) < 0) return type;
    // Goes by the library's own order and takes the first dispatch interface in it.
    for (uint32_t i = 0; i < library->GetTypeInfoCount(); ++i) {
        const TYPEATTR* attributes = nullptr;
        if (library->GetTypeInfo(i, type.out()) >= 0 && type->GetTypeAttr(&attributes) >= 0 &&
            attributes->kind == TKIND_DISPATCH)
            return type;
    }
    return {};
}
