// The registry: a tree of keys with typed values, kept as plain text under the settings root.
//
// Key and value names count without regard to case and keep the case of their first writing. A null or
// empty value name means the key's unnamed value. Enumeration follows the order of creation. Results are
// 0 or an error number.

#pragma once

#include <string>

#include "platform/types.h"

struct RegistryKey;
using HKEY = RegistryKey*;

extern const HKEY HKEY_CLASSES_ROOT;
extern const HKEY HKEY_CURRENT_USER;
extern const HKEY HKEY_LOCAL_MACHINE;
extern const HKEY HKEY_USERS;

inline constexpr uint32_t REG_SZ = 1, REG_EXPAND_SZ = 2, REG_BINARY = 3, REG_DWORD = 4, REG_MULTI_SZ = 7;

uint32_t RegCreateKeyA(HKEY parent, const char* path, HKEY* out);   // opens the key, making what is missing
uint32_t RegOpenKeyA(HKEY parent, const char* path, HKEY* out);     // a null or empty path opens the key itself
uint32_t RegCloseKey(HKEY key);
uint32_t RegDeleteKeyA(HKEY parent, const char* path);   // ERROR_ACCESS_DENIED while it has subkeys
// `size` holds the room and receives the size; null data only measures; ERROR_MORE_DATA when it does not fit.
uint32_t RegQueryValueExA(HKEY key, const char* name, uint32_t* type, void* data, uint32_t* size);
// A text is stored with its NUL, whether or not `size` counts it.
uint32_t RegSetValueExA(HKEY key, const char* name, uint32_t type, const void* data, uint32_t size);
uint32_t RegDeleteValueA(HKEY key, const char* name);
uint32_t RegEnumKeyA(HKEY key, uint32_t index, char* name, uint32_t size);   // ERROR_NO_MORE_ITEMS at the end
// Sizes hold the rooms. They receive the name's length and the data's size, also with ERROR_MORE_DATA.
uint32_t RegEnumValueA(HKEY key, uint32_t index, char* name, uint32_t* nameSize, uint32_t* type, void* data,
                       uint32_t* dataSize);

namespace platform {

// A key that is open as long as this. Where it can't be opened it is null, which the functions above answer with an error.
class OpenKey {
public:
    enum Mode { opens, creates };
    OpenKey(HKEY parent, const std::string& path, Mode mode = opens) {
        if ((mode == creates ? RegCreateKeyA : RegOpenKeyA)(parent, path.c_str(), &key_)) key_ = nullptr;
    }
    ~OpenKey() { RegCloseKey(key_); }
    OpenKey& operator=(OpenKey&&) = delete;
    operator HKEY() const { return key_; }

private:
    HKEY key_ = nullptr;
};

struct RegistryValue {
    std::string name;
    uint32_t type;
    std::string data;   // a text with its NUL
};

uint32_t storedValue(HKEY key, const char* name, RegistryValue* value);
std::string storedText(HKEY key, const char* name);   // empty for none, and for a value that is no text
uint32_t storeText(HKEY key, const char* name, const std::string& text);

}   // namespace platform
