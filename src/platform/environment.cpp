// The environment is the host's. Its names count without regard to case, as the system expects; a name as
// it is written wins. Reading a variable allocates nothing, since the heap asks for its own while it is made.

#include "platform/environment.h"

#include <strings.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "platform/hand_out.h"
#include "platform/lock.h"
#include "platform/types.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

CRITICAL_SECTION environment_lock;   // the host's own calls do not expect changes while they read

// The entry `NAME=value` of a variable; null when there is none.
const char* findEntry(const char* name) {
    size_t length = std::strlen(name);
    const char* found = nullptr;
    for (char** entry = environ; entry && *entry; ++entry) {
        if (strncasecmp(*entry, name, length) != 0 || (*entry)[length] != '=') continue;
        if (std::strncmp(*entry, name, length) == 0) return *entry;
        if (!found) found = *entry;
    }
    return found;
}

}   // namespace

uint32_t GetEnvironmentVariableA(const char* name, char* buffer, uint32_t size) {
    Locked guard(environment_lock);
    if (const char* entry = findEntry(name)) return handOut(entry + std::strlen(name) + 1, buffer, size);
    return refuse(ERROR_ENVVAR_NOT_FOUND);
}

bool platform::hasVariableLike(const char* beginning) {
    Locked guard(environment_lock);
    const size_t length = std::strlen(beginning);
    for (char** entry = environ; entry && *entry; ++entry)
        if (strncasecmp(*entry, beginning, length) == 0) return true;
    return false;
}

int32_t SetEnvironmentVariableA(const char* name, const char* value) {
    return withinMemory(0, [&] {
        Locked guard(environment_lock);
        const char* entry = findEntry(name);
        std::string known = entry ? std::string(entry, std::strlen(name)) : name;
        int result = value ? setenv(known.c_str(), value, 1) : unsetenv(known.c_str());
        if (result == 0) return 1;
        return refuse(ERROR_INVALID_PARAMETER);
    });
}

// 4.0 of the newer kind, whose highest bit is clear.
uint32_t GetVersion() {
    return 4;
}
