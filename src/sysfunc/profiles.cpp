// Reading and writing settings in profile files. A file that isn't there is never made.

#include <string>

#include "foundation/files/osfile.h"
#include "objmgr/handlers/call.h"
#include "platform/profile.h"

using namespace sysfunc;

namespace {

// The full path of a file, which is searched for like a program.
bool find(const char* name, OS_OPEN& found) {
    return osOpenFile(name, &found, os_exist) != INVALID_HANDLE_VALUE;
}

}   // namespace

SYSTEM_FUNCTION(fnProfileInt) {
    Arguments arguments(session, count);
    const char* file = arguments.text().data();
    const char* section = arguments.text().data();
    const char* key = arguments.text().data();
    const int32_t fallback = arguments.shortNumber();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    OS_OPEN found;
    return giveInteger(session,
                       find(file, found) ? GetPrivateProfileIntA(section, key, fallback, found.path) : fallback);
}

SYSTEM_FUNCTION(fnProfileString) {
    Arguments arguments(session, count);
    const char* file = arguments.text().data();
    const char* section = arguments.text().data();
    const char* key = arguments.text().data();
    const std::string_view fallback = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    OS_OPEN found;
    if (!find(file, found)) return giveText(session, fallback);
    std::string value(4096, '\0');
    for (;;) {
        const auto size = static_cast<uint32_t>(value.size());
        const uint32_t length = GetPrivateProfileStringA(section, key, fallback.data(), value.data(), size, found.path);
        if (length + 2 < size) return giveText(session, {value.data(), length});
        value.resize(value.size() * 4);   // it was cut
    }
}

SYSTEM_FUNCTION(fnSetProfileString) {
    Arguments arguments(session, count);
    const char* file = arguments.text().data();
    const char* section = arguments.text().data();
    const char* key = arguments.text().data();
    const char* value = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    OS_OPEN found;
    const bool isWritten = find(file, found) && WritePrivateProfileStringA(section, key, value, found.path);
    return giveInteger(session, isWritten ? 1 : -1);
}
