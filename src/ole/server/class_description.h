// Making a class of scripts one that every program can create: an id, a registry script that names class and libraries, and a type library
// with its members.
//
//     cat stock.reg >> ~/.velmorandine/registry.txt
//
// registers it. The numbers in the type library are those by which `IDispatch` knows the members (script_objects.h).
//
// Results are 0 or a negative number of the function's own.

#pragma once

#include <string>

#include "ole/script_objects.h"

namespace ole {

struct DescribedClass {
    std::string id, className, description;
    int32_t major = 1, minor = 0;
};

struct RegistryScript {
    DescribedClass of;
    std::string programName, libraries;
    bool isMachineCode;
};
int32_t writeRegistryScript(const RegistryScript& script, const std::string& path);

struct TypeLibraryFile {
    DescribedClass of;
    std::string id, path, registryScript;   // to which its registration is added
    LCID language;
    uint32_t helpContext;
    std::string helpFile;
};
int32_t writeTypeLibrary(const TypeLibraryFile& file, native::Subject& object);

}   // namespace ole

KZ_API int32_t KZOLE_GenGUID(char (&out)[40]);   // a new id in braces. 0, or -6272
