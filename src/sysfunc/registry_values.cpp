// Reading and writing the registry. A script names a key in one text: the root, a backslash, and the path below it.

#include <cstring>

#include "foundation/text/multibyte.h"
#include "objmgr/handlers/call.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "platform/registry.h"

using namespace platform;
using namespace sysfunc;

namespace {

constexpr int32_t done = 1, failed = -1;
constexpr uint32_t longest_name = 260;
constexpr uint32_t REG_DWORD_BIG_ENDIAN = 5, REG_LINK = 6;

struct Root {
    const char* name;
    const HKEY* key;   // null for those that exist on no machine of this kind
};
const Root roots[] = {
    {"HKEY_CLASSES_ROOT", &HKEY_CLASSES_ROOT},
    {"HKEY_LOCAL_MACHINE", &HKEY_LOCAL_MACHINE},
    {"HKEY_USERS", &HKEY_USERS},
    {"HKEY_CURRENT_USER", &HKEY_CURRENT_USER},
    {"HKEY_PERFORMANCE_DATA", nullptr},
    {"HKEY_CURRENT_CONFIG", nullptr},
    {"HKEY_DYN_DATA", nullptr},
};

// The first root whose name begins with the text before the backslash. 0 when there is none.
int32_t FN_RegistryParseKey(const char* text, HKEY* root, const char** path) {
    const char* separator = fjstrchr(text, '\\');
    const size_t length = separator ? static_cast<size_t>(separator - text) : std::strlen(text);
    *path = separator ? separator + 1 : "";
    for (const Root& candidate : roots) {
        if (length > std::strlen(candidate.name) || _strnicmp(candidate.name, text, static_cast<uint32_t>(length)) != 0)
            continue;
        *root = candidate.key ? *candidate.key : nullptr;
        return *root != nullptr;
    }
    return 0;
}

// The key that a script names.
OpenKey keyOf(const char* text, OpenKey::Mode mode = OpenKey::opens) {
    HKEY root = nullptr;
    const char* path = "";
    FN_RegistryParseKey(text, &root, &path);
    return OpenKey(root, path, mode);
}

bool write(const char* keyText, const char* name, uint32_t type, const std::string& bytes) {
    return RegSetValueExA(keyOf(keyText, OpenKey::creates), name, type, bytes.data(),
                          static_cast<uint32_t>(bytes.size())) == 0;
}

std::string withoutEnd(const std::string& bytes) {
    return bytes.substr(0, bytes.find('\0'));
}

// Each ends with a NUL, and the last byte is a further one. So an empty text is one of them, and not their end.
std::vector<std::string> textsIn(const std::string& bytes) {
    std::vector<std::string> texts;
    const size_t end = bytes.size() - bytes.ends_with('\0');
    for (size_t at = 0; at < end; at += texts.back().size() + 1) texts.push_back(withoutEnd(bytes.substr(at)));
    return texts;
}

bool isNumberType(uint32_t type) {
    return type == REG_DWORD || type == REG_DWORD_BIG_ENDIAN;
}

bool isTextType(uint32_t type) {
    return type == REG_SZ || type == REG_EXPAND_SZ || type == REG_LINK;
}

bool isKnownType(uint32_t type) {
    return isTextType(type) || isNumberType(type) || type == REG_BINARY || type == REG_MULTI_SZ;
}

void assign(obThis* session, OT_REFPAK* variable, const RegistryValue& value) {
    if (value.type == REG_MULTI_SZ) {
        assignTexts(session, variable, textsIn(value.data));
    } else if (value.type == REG_BINARY) {
        assignBlob(session, variable, value.data.data(), static_cast<uint32_t>(value.data.size()));
    } else if (isNumberType(value.type)) {
        uint32_t number = 0;
        value.data.copy(reinterpret_cast<char*>(&number), sizeof number);
        ot_assign_ref_ulong(session, variable, number, 0);
    } else {
        assignText(session, variable, withoutEnd(value.data));
    }
}

// The items of an array, each with its NUL, and one more at the end.
std::string joined(obThis* session, ob_narray* array) {
    std::string bytes;
    for (uint32_t i = 0; i < ot_array_num_items(session, array); ++i)
        (bytes += bytesOf(session, ot_array_index(session, array, i))) += '\0';
    return bytes + '\0';
}

// Names of subkeys or values, from the first until there are no more.
template <class Enumerate>
int32_t giveNames(obThis* session, int32_t count, Enumerate enumerate) {
    Arguments arguments(session, count);
    const char* keyText = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    OT_REFPAK* variable = arguments.variable();
    const OpenKey key = keyOf(keyText);
    if (!key || !variable) return giveInteger(session, failed);
    std::vector<std::string> names;
    char name[longest_name];
    for (uint32_t index = 0; enumerate(key, index, name) == 0; ++index) names.emplace_back(name);
    assignTexts(session, variable, names);
    return giveInteger(session, done);
}

}   // namespace

SYSTEM_FUNCTION(fnRegistryGet) {
    Arguments arguments(session, count);
    const char* keyText = arguments.text().data();
    const char* name = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    OT_REFPAK* variable = arguments.variable();
    RegistryValue value;
    if (!variable || storedValue(keyOf(keyText), name, &value) || (value.type != REG_SZ && value.type != REG_EXPAND_SZ))
        return giveInteger(session, failed);
    assignText(session, variable, withoutEnd(value.data));
    return giveInteger(session, done);
}

SYSTEM_FUNCTION(fnRegistryGet2) {
    Arguments arguments(session, count);
    const char* keyText = arguments.text().data();
    const char* name = arguments.text().data();
    const auto type = static_cast<uint32_t>(arguments.item());
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    OT_REFPAK* variable = arguments.variable();
    RegistryValue value;
    if (!variable || !isKnownType(type) || storedValue(keyOf(keyText), name, &value) || value.type != type)
        return giveInteger(session, failed);
    assign(session, variable, value);
    return giveInteger(session, done);
}

SYSTEM_FUNCTION(fnRegistrySet) {
    Arguments arguments(session, count);
    const char* key = arguments.text().data();
    const char* name = arguments.text().data();
    const std::string value(arguments.text());
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    return giveInteger(session, write(key, name, REG_SZ, value + '\0') ? done : failed);
}

SYSTEM_FUNCTION(fnRegistrySet2) {
    Arguments arguments(session, count);
    const char* key = arguments.text().data();
    const char* name = arguments.text().data();
    const auto type = static_cast<uint32_t>(arguments.item());
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    if (!isKnownType(type)) return giveInteger(session, failed);

    std::string bytes;
    if (isNumberType(type)) {
        const int32_t number = arguments.number();
        bytes.assign(reinterpret_cast<const char*>(&number), sizeof number);
    } else {
        OB_DATA_NODE* cell = arguments.cell();
        if (type == REG_MULTI_SZ && !arguments.anyNull()) {
            ob_narray* array = arrayIn(session, cell);
            if (!array) return giveInteger(session, failed);
            if (array->dimensions != 1) return giveInteger(session, failed, true);
            bytes = joined(session, array);
        } else {
            bytes = bytesOf(session, cell);
            if (isTextType(type)) bytes += '\0';
        }
    }
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    return giveInteger(session, !bytes.empty() && write(key, name, type, bytes) ? done : failed);
}

// A value; or the key itself when no value is named.
SYSTEM_FUNCTION(fnRegistryDelete) {
    Arguments arguments(session, count);
    const char* keyText = arguments.text().data();
    const char* name = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    if (*name) return giveInteger(session, RegDeleteValueA(keyOf(keyText), name) == 0 ? done : failed);
    HKEY root = nullptr;
    const char* path = nullptr;
    const bool isDeleted = FN_RegistryParseKey(keyText, &root, &path) && *path && RegDeleteKeyA(root, path) == 0;
    return giveInteger(session, isDeleted ? done : failed);
}

SYSTEM_FUNCTION(fnRegistryKeys) {
    return giveNames(session, count,
                     [](HKEY key, uint32_t index, char* name) { return RegEnumKeyA(key, index, name, longest_name); });
}

SYSTEM_FUNCTION(fnRegistryValues) {
    return giveNames(session, count, [](HKEY key, uint32_t index, char* name) {
        uint32_t nameSize = longest_name, dataSize = 0;
        return RegEnumValueA(key, index, name, &nameSize, nullptr, nullptr, &dataSize);
    });
}
