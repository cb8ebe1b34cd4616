// An open key is a path: the tree may be read anew, or the key deleted, at any time. Keys that outside
// code hands in are looked up among the open ones, so a closed one is an error and no crash.

#include <cstring>
#include <memory>
#include <set>
#include <string>

#include "platform/hand_out.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/settings/registry_text.h"
#include "platform/within_memory.h"

using namespace platform;

// Serves registry calls from a tree that is kept in one text file. A key handed to callers is only
// a path, so its node is looked up again in the newest tree. Calls that touch the tree go through
// withKey(), which takes the lock, checks that the key is open and refreshes the tree; edits then
// pass through changeRegistry(), which writes them while the file is locked. Node and value
// pointers are good only within one such step, since a refresh or an edit may destroy what they
// point to.
struct RegistryKey {
    std::string path;
};

namespace {

// These are not in openKeys() and must not be deleted, so RegCloseKey() asks isPredefined() first.
RegistryKey classes_root{"HKEY_CLASSES_ROOT"}, current_user{"HKEY_CURRENT_USER"}, local_machine{"HKEY_LOCAL_MACHINE"},
    users{"HKEY_USERS"};

CRITICAL_SECTION registry_lock;   // guards all keys and values, and which are open

struct OpenKeys : std::set<HKEY> {};

OpenKeys& openKeys() {
    return lasting<OpenKeys>();
}

// Where a test has moved the settings root, another file is read.
RegistryText& registry() {
    static std::string& path = *new std::string;
    static RegistryText* text = nullptr;
    std::string wanted = settingsRoot() + "/registry.txt";
    // A new root frees the old tree. Open keys stay usable, as they hold paths and not nodes.
    if (!text || path != wanted) {
        delete text;
        path = wanted;
        text = new RegistryText(path);
    }
    return *text;
}

bool isPredefined(HKEY key) {
    return key == HKEY_CLASSES_ROOT || key == HKEY_CURRENT_USER || key == HKEY_LOCAL_MACHINE || key == HKEY_USERS;
}

// Compares addresses and reads nothing through the key, so it can be asked about a closed one.
bool isOpen(HKEY key) {
    return isPredefined(key) || openKeys().contains(key);
}

std::string below(HKEY key, const char* path) {
    return path && *path ? key->path + "\\" + path : key->path;
}

// Two calls for one path give two keys, and each needs its own RegCloseKey(). The unique_ptr lets
// go only after the insert, which may throw.
HKEY openPath(std::string path) {
    auto key = std::make_unique<RegistryKey>(std::move(path));
    openKeys().insert(key.get());
    return key.release();
}

// A predefined key is always there.
RegistryNode* nodeOf(HKEY key) {
    RegistryNode* node = registry().find(key->path);
    return node || !isPredefined(key) ? node : registry().create(key->path);
}

// Does `work` for an open key, with the newest tree.
template <class Work>
uint32_t withKey(HKEY key, Work work) {
    return withinMemory(ERROR_NOT_ENOUGH_MEMORY, [&]() -> uint32_t {
        Locked guard(registry_lock);
        if (!isOpen(key)) return ERROR_INVALID_HANDLE;
        // The answer is not looked at: after a failed read the tree is empty, so lookups find no
        // stored keys, and change() tries the read again before it edits.
        registry().refresh();
        return work();
    });
}

// `edit` changes the newest tree when it returns 0. The result is the same, unless the file cannot be written.
template <class Edit>
uint32_t changeRegistry(Edit edit) {
    // change() may return false without having run `edit`, so `result` can still be ERROR_SUCCESS
    // then. It may also re-read the file first, so `edit` must look up its nodes itself. An `edit`
    // that returns an error must leave the tree as it was, because that tree stays in use.
    uint32_t result = ERROR_SUCCESS;
    bool written = registry().change([&] {
        result = edit();
        return result == ERROR_SUCCESS;
    });
    return written ? result : ERROR_ACCESS_DENIED;
}

uint32_t handOutData(const RegistryValue& value, uint32_t* type, void* data, uint32_t* size) {
    if (type) *type = value.type;
    if (!size) return data ? ERROR_INVALID_PARAMETER : ERROR_SUCCESS;
    // The room is saved before `size` gets the length needed. A value of 4 bytes for a room of 2
    // gives 4 and ERROR_MORE_DATA, with `data` untouched.
    uint32_t room = *size;
    *size = value.data.size();
    if (!data) return ERROR_SUCCESS;
    if (room < value.data.size()) return ERROR_MORE_DATA;
    std::memcpy(data, value.data.data(), value.data.size());
    return ERROR_SUCCESS;
}

RegistryValue* valueOf(HKEY key, const char* name) {
    RegistryNode* node = nodeOf(key);
    return node ? node->value(name ? name : "") : nullptr;
}

}   // namespace

const HKEY HKEY_CLASSES_ROOT = &classes_root;
const HKEY HKEY_CURRENT_USER = &current_user;
const HKEY HKEY_LOCAL_MACHINE = &local_machine;
const HKEY HKEY_USERS = &users;

uint32_t RegCreateKeyA(HKEY parent, const char* path, HKEY* out) {
    return withKey(parent, [&]() -> uint32_t {
        if (!nodeOf(parent)) return ERROR_FILE_NOT_FOUND;
        std::string wanted = below(parent, path);
        // A key that exists is opened without locking or writing the file.
        if (!registry().find(wanted)) {
            uint32_t result =
                changeRegistry([&] { return registry().create(wanted) ? ERROR_SUCCESS : ERROR_INVALID_PARAMETER; });
            if (result != ERROR_SUCCESS) return result;
        }
        *out = openPath(std::move(wanted));
        return ERROR_SUCCESS;
    });
}

uint32_t RegOpenKeyA(HKEY parent, const char* path, HKEY* out) {
    return withKey(parent, [&] {
        std::string wanted = below(parent, path);
        // nodeOf() must come first: it adds the node of a predefined parent that the file does not
        // mention, and find() needs that node when `path` is empty.
        if (!nodeOf(parent) || !registry().find(wanted)) return ERROR_FILE_NOT_FOUND;
        *out = openPath(std::move(wanted));
        return ERROR_SUCCESS;
    });
}

uint32_t RegCloseKey(HKEY key) {
    Locked guard(registry_lock);
    if (isPredefined(key)) return ERROR_SUCCESS;
    // The key is erased by its address before anything is freed, so a second close finds nothing
    // and returns an error.
    if (openKeys().erase(key) == 0) return ERROR_INVALID_HANDLE;
    delete key;
    return ERROR_SUCCESS;
}

uint32_t RegDeleteKeyA(HKEY parent, const char* path) {
    // An empty path deletes the parent's own node. The key stays open, but later lookups through
    // it find nothing.
    return withKey(parent, [&] { return changeRegistry([&] { return registry().remove(below(parent, path)); }); });
}

uint32_t RegQueryValueExA(HKEY key, const char* name, uint32_t* type, void* data, uint32_t* size) {
    return withKey(key, [&] {
        const RegistryValue* value = valueOf(key, name);
        return value ? handOutData(*value, type, data, size) : ERROR_FILE_NOT_FOUND;
    });
}

uint32_t RegSetValueExA(HKEY key, const char* name, uint32_t type, const void* data, uint32_t size) {
    return withKey(key, [&] {
        RegistryValue wanted{name ? name : "", type, std::string(static_cast<const char*>(data), size)};
        // A text `ab` given with size 2 is stored as 3 bytes. The comparison below needs the same
        // form, or setting an equal text would write the file again.
        if ((type == REG_SZ || type == REG_EXPAND_SZ) && !wanted.data.ends_with('\0')) wanted.data += '\0';

        const RegistryValue* present = valueOf(key, name);
        if (present && present->type == type && present->data == wanted.data) return ERROR_SUCCESS;
        return changeRegistry([&] {
            // `present` may be dead by now, as change() can have replaced the tree.
            RegistryNode* newest = nodeOf(key);
            if (!newest) return ERROR_FILE_NOT_FOUND;
            // The name keeps its stored spelling; only type and data are replaced.
            if (RegistryValue* value = newest->value(wanted.name))
                *value = {value->name, type, wanted.data};
            else
                newest->values.push_back(wanted);
            return ERROR_SUCCESS;
        });
    });
}

uint32_t RegDeleteValueA(HKEY key, const char* name) {
    return withKey(key, [&] {
        return changeRegistry([&] {
            const RegistryValue* value = valueOf(key, name);
            if (!value) return ERROR_FILE_NOT_FOUND;
            std::vector<RegistryValue>& values = nodeOf(key)->values;
            // The pointer's distance from the start is the index: the third value is at 2. The
            // values after it move down by one, also for RegEnumValueA().
            values.erase(values.begin() + (value - values.data()));
            return ERROR_SUCCESS;
        });
    });
}

uint32_t RegEnumKeyA(HKEY key, uint32_t index, char* name, uint32_t size) {
    return withKey(key, [&] {
        RegistryNode* node = nodeOf(key);
        if (!node) return ERROR_FILE_NOT_FOUND;
        if (index >= node->subkeys.size()) return ERROR_NO_MORE_ITEMS;
        // A result equal to `size` is already too much: 8 needs a room of 9.
        return handOut(node->subkeys[index]->name, name, size) < size ? ERROR_SUCCESS : ERROR_MORE_DATA;
    });
}

uint32_t RegEnumValueA(HKEY key, uint32_t index, char* name, uint32_t* nameSize, uint32_t* type, void* data,
                       uint32_t* dataSize) {
    return withKey(key, [&] {
        RegistryNode* node = nodeOf(key);
        if (!node) return ERROR_FILE_NOT_FOUND;
        if (index >= node->values.size()) return ERROR_NO_MORE_ITEMS;
        const RegistryValue& value = node->values[index];
        // Data and name are both handed out before either error is returned, so the caller learns
        // both sizes in one call.
        uint32_t result = handOutData(value, type, data, dataSize);
        uint32_t room = *nameSize;
        *nameSize = value.name.size();
        return handOut(value.name, name, room) < room ? result : ERROR_MORE_DATA;
    });
}

uint32_t platform::storedValue(HKEY key, const char* name, RegistryValue* value) {
    return withKey(key, [&] {
        const RegistryValue* found = valueOf(key, name);
        if (found) *value = *found;
        return found ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND;
    });
}

std::string platform::storedText(HKEY key, const char* name) {
    RegistryValue value;
    // c_str() ends the text at its first zero. A missing value, another type or any error gives an
    // empty text.
    return !storedValue(key, name, &value) && value.type == REG_SZ ? value.data.c_str() : "";
}

uint32_t platform::storeText(HKEY key, const char* name, const std::string& text) {
    // The size leaves out the ending zero, which RegSetValueExA() adds.
    return RegSetValueExA(key, name, REG_SZ, text.data(), static_cast<uint32_t>(text.size()));
}
