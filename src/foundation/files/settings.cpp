// Where the product keeps its settings.
//
// The program that uses the library decides which product this is: the one whose module is loaded gives the settings
// file its name. The file lies in a directory that the user may choose ("InitPath", in the registry), else beside the
// program. Its path is worked out once and kept, under a lock, until another directory is chosen.

#include "foundation/files/settings.h"

#include <string>
#include <string_view>

#include "foundation/files/osfile.h"
#include "foundation/text/multibyte.h"
#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/lock.h"
#include "platform/module.h"
#include "platform/profile.h"
#include "platform/registry.h"
#include "platform/resources.h"
#include "platform/within_memory.h"

namespace {

constexpr uint32_t first_product_text = 29, last_product_text = 31;
constexpr char init_path[] = "InitPath", init_path_in_profile[] = "InitPath80";

// The first one that is loaded counts.
constexpr struct {
    const char *module, *shortName;
} hosts[] = {{"kz80.exe", "kz"}, {"ql80.exe", "ql"}, {"vq80.exe", "ql"}, {"rs80.exe", "rs"}};

struct Product {
    std::string shortName;   // of the settings file
    std::string name;
    std::string hostDirectory;   // without a separator at its end
};

std::string productName(const std::string& shortName) {
    for (uint32_t number = first_product_text; number <= last_product_text; ++number) {
        std::string_view text = platform::findString(number);   // the short name, a blank, the name
        size_t blank = text.find(' ');
        if (text::compareTextNoCase(std::string(text.substr(0, blank)).c_str(), shortName.c_str()) == 0)
            return std::string(text.substr(blank + 1));
    }
    return {};
}

Product thisProduct() {
    HMODULE module = nullptr;
    const char* shortName = hosts[0].shortName;
    for (const auto& host : hosts) {
        module = GetModuleHandleA(host.module);
        if (!module) continue;
        shortName = host.shortName;
        break;
    }
    char file[path_size] = "";
    GetModuleFileNameA(module, file, sizeof file);
    return {shortName, productName(shortName), std::string(paths::directoryOf(file))};
}

std::string registryKey(const Product& product) {
    return "Software\\Talvex\\" + product.name + "\\8.0";
}

std::string profileText(const char* section, const char* key, const char* fallback, const char* file) {
    char text[path_size];
    GetPrivateProfileStringA(section, key, fallback, text, sizeof text, file);
    return text;
}

// Ends in a separator, so that a file name can follow.
std::string initPath(const Product& product) {
    std::string path = platform::storedText(platform::OpenKey(HKEY_CURRENT_USER, registryKey(product)), init_path);
    if (path.empty()) path = profileText(product.name.c_str(), init_path_in_profile, "", nullptr);
    if (path.empty()) path = profileText(product.name.c_str(), init_path, product.hostDirectory.c_str(), nullptr);
    return path.ends_with(':') ? path : paths::joinPath(path, "");
}

// An empty directory takes the setting back.
bool storeInitPath(const Product& product, const std::string& directory) {
    const platform::OpenKey key(HKEY_CURRENT_USER, registryKey(product), platform::OpenKey::creates);
    if (!key)
        return WriteProfileStringA(product.name.c_str(), init_path_in_profile,
                                   directory.empty() ? nullptr : directory.c_str());
    const uint32_t error =
        directory.empty() ? RegDeleteValueA(key, init_path) : platform::storeText(key, init_path, directory);
    return error == ERROR_SUCCESS || error == ERROR_FILE_NOT_FOUND;
}

uint32_t roomOf(int32_t size) {
    return size > 0 ? static_cast<uint32_t>(size) : 0;
}

// All of the first text that fits, else of the second, else nothing: a part of a path would name another file.
char* handOutPath(std::string_view path, std::string_view otherwise, char* buffer, int32_t size) {
    uint32_t room = roomOf(size);
    if (path.size() >= room) path = otherwise.size() < room ? otherwise : "";
    platform::handOutCut(path, buffer, room);
    return buffer;
}

int32_t handOutDefault(const char* text, char* buffer, int32_t size) {
    return static_cast<int32_t>(platform::handOutCut(text ? text : "", buffer, roomOf(size)));
}

// ---- the path of the settings file

CRITICAL_SECTION settingsLock;
char keptPath[path_size];   // empty until it is asked for; guarded by the lock

// The folder that was chosen may have gone since. Then what is to be written goes beside the program.
bool isInPlace(const char* file) {
    const std::string folder(paths::directoryOf(file));
    return folder.empty() || osFileExists(folder.c_str());
}

std::string settingsFile(bool create) {
    Locked locked(settingsLock);
    if (*keptPath && (!create || isInPlace(keptPath))) return keptPath;
    Product product = thisProduct();
    std::string name = product.shortName + ".ini";
    handOutPath(initPath(product) + name, name, keptPath, path_size);
    if (!create || osFileExists(keptPath)) return keptPath;
    storeInitPath(product, "");
    *keptPath = 0;
    return paths::joinPath(product.hostDirectory, name);
}

std::string sharedFile() {
    return profileText("kz", "sharedIni", "", settingsFile(false).c_str());
}

}   // namespace

char* UtilIniFile(char* buffer, int32_t size, int32_t create) {
    return withinMemory<char*>(handOutPath("", "", buffer, size), [&]() -> char* {
        std::string path = settingsFile(create);
        return handOutPath(path, paths::lastName(path), buffer, size);
    });
}

char* OS_UtilGetInitPath(char* buffer, int32_t size, const char* fileName) {
    return withinMemory<char*>(handOutPath("", "", buffer, size), [&]() -> char* {
        std::string name = fileName ? fileName : "";
        return handOutPath(initPath(thisProduct()) + name, name, buffer, size);
    });
}

int32_t OS_UtilPutInitPath(const char* directory) {
    return withinMemory<int32_t>(0, [&]() -> int32_t {
        std::string_view text = directory ? directory : "";
        while (text.starts_with(' ')) text.remove_prefix(1);
        while (text.ends_with(' ')) text.remove_suffix(1);
        std::string chosen(text);
        Product product = thisProduct();
        std::string file = paths::joinPath(chosen, product.shortName + ".ini");
        if (!chosen.empty() && (file.size() >= path_size - 1 || !osFileExists(file.c_str()))) return 0;
        Locked locked(settingsLock);
        *keptPath = 0;
        return storeInitPath(product, chosen);
    });
}

// ---- the product's settings ----------------------------------------------------------------------------

int32_t OS_UtilGetProfInt(const char* section, const char* key, int32_t fallback) {
    return withinMemory<int32_t>(fallback, [&]() -> int32_t {
        return GetPrivateProfileIntA(section, key, fallback, settingsFile(false).c_str());
    });
}

int32_t OS_UtilGetProfStr(const char* section, const char* key, const char* fallback, char* buffer, int32_t size) {
    return withinMemory<int32_t>(handOutDefault(fallback, buffer, size), [&]() -> int32_t {
        return static_cast<int32_t>(
            GetPrivateProfileStringA(section, key, fallback, buffer, roomOf(size), settingsFile(false).c_str()));
    });
}

int32_t OS_UtilPutProfStr(const char* section, const char* key, const char* value) {
    return withinMemory<int32_t>(
        0, [&]() -> int32_t { return WritePrivateProfileStringA(section, key, value, settingsFile(true).c_str()); });
}

// ---- the shared settings -------------------------------------------------------------------------------

int32_t OS_NetworkSharedProfileAccessible() {
    return withinMemory<int32_t>(0, [&]() -> int32_t { return static_cast<int32_t>(sharedFile().size()); });
}

int32_t OS_NetworkGetProfInt(const char* section, const char* key, int32_t fallback) {
    return withinMemory<int32_t>(fallback, [&]() -> int32_t {
        std::string file = sharedFile();
        return file.empty() ? fallback : GetPrivateProfileIntA(section, key, fallback, file.c_str());
    });
}

int32_t OS_NetworkGetProfStr(const char* section, const char* key, const char* fallback, char* buffer, int32_t size) {
    return withinMemory<int32_t>(handOutDefault(fallback, buffer, size), [&]() -> int32_t {
        std::string file = sharedFile();
        return static_cast<int32_t>(
            file.empty() ? platform::handOutCut(fallback ? fallback : "", buffer, roomOf(size))
                         : GetPrivateProfileStringA(section, key, fallback, buffer, roomOf(size), file.c_str()));
    });
}

int32_t OS_NetworkPutProfStr(const char* section, const char* key, const char* value) {
    return withinMemory<int32_t>(0, [&]() -> int32_t {
        std::string file = sharedFile();
        return !file.empty() && WritePrivateProfileStringA(section, key, value, file.c_str());
    });
}
