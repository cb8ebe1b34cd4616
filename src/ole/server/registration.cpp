/*
 * Writes the registry entries that let COM find the automation server and its type library, and
 * Windows find the programs, or else those that tie report files to their viewer. The entries are
 * tables of rows with placeholders in their texts. KZROI_OLEUpdateRegistry settles the two folders
 * first, picks one table, and for each row creates the key and stores the value, both with the
 * placeholders filled in.
 */
#include "ole/server/registration.h"

#include <span>
#include <string>

#include "ole/delivered.h"
#include "platform/components.h"
#include "platform/module.h"
#include "platform/registry.h"

namespace {

// Only key and value go through expanded(); name is stored as it stands, so a placeholder there
// would stay literal.
struct Row {
    HKEY root;
    const char* key;
    const char* name;   // null: the key's own value
    const char*
        value;   // in both texts %1 is the folder of the programs, %2 that of the libraries, %A the server's class, %T its types
};

const Row of_server[] = {
    {HKEY_CLASSES_ROOT, "Velmorandine.Application", nullptr, "Velmorandine Automation"},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application\\CLSID", nullptr, "%A"},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application\\CurVer", nullptr, "Velmorandine.Application.8"},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application\\NotInsertable", nullptr, ""},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application.8", nullptr, "Velmorandine 8.0 Automation"},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application.8\\CLSID", nullptr, "%A"},
    {HKEY_CLASSES_ROOT, "Velmorandine.Application.8\\NotInsertable", nullptr, ""},
    {HKEY_CLASSES_ROOT, "CLSID\\%A", nullptr, "Velmorandine Automation"},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\ProgID", nullptr, "Velmorandine.Application.8"},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\VersionIndependentProgID", nullptr, "Velmorandine.Application"},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\InProcServer32", nullptr, "%2\\rari80.dll"},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\InProcServer32", "ThreadingModel", "Apartment"},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\NotInsertable", nullptr, ""},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\Programmable", nullptr, ""},
    {HKEY_CLASSES_ROOT, "CLSID\\%A\\TypeLib", nullptr, "%T"},
    {HKEY_CLASSES_ROOT, "TYPELIB\\%T\\1.0", nullptr, "Velmorandine Automation Type Library"},
    {HKEY_CLASSES_ROOT, "TYPELIB\\%T\\1.0\\0\\Win32", nullptr, "%2\\KZAEN80.TLB"},
    {HKEY_CLASSES_ROOT, "TYPELIB\\%T\\1.0\\9\\Win32", nullptr, "%2\\KZAEN80.TLB"},
    {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\KZ80.EXE", nullptr, "%1\\KZ80.EXE"},
};
// Only %1 occurs here, yet the function wants the folder of the libraries for these rows, too.
const Row of_reports[] = {
    {HKEY_CLASSES_ROOT, ".kwr", nullptr, "Kestrawin.Report.8"},
    {HKEY_CLASSES_ROOT, "Kestrawin.Report", nullptr, "Kestrawin Report"},
    {HKEY_CLASSES_ROOT, "Kestrawin.Report\\CurVer", nullptr, "Kestrawin.Report.8"},
    {HKEY_CLASSES_ROOT, "Kestrawin.Report.8", nullptr, "Kestrawin Report"},
    {HKEY_CLASSES_ROOT, "Kestrawin.Report.8\\Shell\\Open\\command", nullptr, "\"%1\\QL80.EXE\" %%1"},
    {HKEY_LOCAL_MACHINE, "Software\\Microsoft\\Windows\\CurrentVersion\\App Paths\\QL80.EXE", nullptr, "%1\\QL80.EXE"},
};

// Stands for %T both under the server's class and under TYPELIB, so that the one entry leads to
// the other.
constexpr GUID types_of_server = {0x4E1B7C23, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x01}};

// A given folder wins over the module, even an empty one. Otherwise the module's path is cut
// before its last separator: "C:\Apps\KZ80.EXE" gives "C:\Apps". The rows bring their own
// backslash, so a given folder should come without one at its end.
std::string folderOf(const char* given, HMODULE module) {   // empty when it isn't known
    if (given || !module) return given ? given : "";
    char name[260] = "";
    GetModuleFileNameA(module, name, sizeof name);
    const std::string path = name;
    return path.substr(0, path.find_last_of("\\/"));
}

// Goes through the form once and doesn't look again at what it puts in, so a percent sign in a
// folder's name stays.
std::string expanded(const char* form, const std::string& programs, const std::string& libraries) {
    std::string text;
    for (; *form; ++form) {
        // A percent sign at the very end has no letter after it and is kept as text.
        if (*form != '%' || !form[1]) {
            text += *form;
            continue;
        }
        switch (*++form) {
        case '1': text += programs; break;
        case '2': text += libraries; break;
        case 'A': text += platform::idText(ole::application_class); break;
        case 'T': text += platform::idText(types_of_server); break;
        // An unknown letter stands for itself, without the percent sign. So "%%1" becomes "%1":
        // the second sign is added here, and the 1 follows as plain text. The open command needs
        // that, as the shell puts the file's name there.
        default: text += *form;
        }
    }
    return text;
}

}   // namespace

int32_t KZROI_OLEUpdateRegistry(const char* programs, const char* libraries, HMODULE program, HMODULE library,
                                int32_t isForReports) {
    return withinMemory(-1, [&] {
        const std::string ofPrograms = folderOf(programs, program), ofLibraries = folderOf(libraries, library);
        // Tested before the first row, so that a missing folder leaves the registry untouched.
        if (ofPrograms.empty() || ofLibraries.empty()) return -1;
        for (const Row& row : isForReports ? std::span<const Row>(of_reports) : std::span<const Row>(of_server)) {
            const platform::OpenKey key(row.root, expanded(row.key, ofPrograms, ofLibraries),
                                        platform::OpenKey::creates);
            platform::storeText(key, row.name, expanded(row.value, ofPrograms, ofLibraries));
        }
        return 0;
    });
}
