// Folders, and whole files by name.

#include "objmgr/handlers/call.h"
#include "platform/file.h"
#include "platform/path.h"

using namespace sysfunc;

namespace {

constexpr int32_t failed = -1;

// What the work on a name or two answers: 1, or -1 when it failed.
template <class Work>
int32_t doWithName(obThis* session, int32_t count, Work work) {
    Arguments arguments(session, count);
    const char* name = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    return giveInteger(session, work(name) ? 1 : failed);
}

}   // namespace

SYSTEM_FUNCTION(fnGetCurrentDirectory) {
    char folder[long_path_size] = "";
    GetCurrentDirectoryA(sizeof folder, folder);
    return giveText(session, folder);
}

SYSTEM_FUNCTION(fnDirectoryExists) {
    Arguments arguments(session, count);
    const char* name = arguments.text().data();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    const uint32_t attributes = GetFileAttributesA(name);
    return giveBoolean(session, attributes != ~uint32_t{0} && attributes & FILE_ATTRIBUTE_DIRECTORY);
}

SYSTEM_FUNCTION(fnChangeDirectory) {
    return doWithName(session, count, SetCurrentDirectoryA);
}
SYSTEM_FUNCTION(fnCreateDirectory) {
    return doWithName(session, count, CreateDirectoryA);
}
SYSTEM_FUNCTION(fnRemoveDirectory) {
    return doWithName(session, count, RemoveDirectoryA);
}

SYSTEM_FUNCTION(fnFileCopy) {
    Arguments arguments(session, count);
    const char* source = arguments.text().data();
    const char* target = arguments.text().data();
    const bool replaces = arguments.hasMore() && arguments.item();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    return giveInteger(session, CopyFileA(source, target, !replaces) ? 1 : failed);
}

SYSTEM_FUNCTION(fnFileMove) {
    Arguments arguments(session, count);
    const char* source = arguments.text().data();
    const char* target = arguments.text().data();
    if (arguments.anyNull()) return giveInteger(session, failed, true);
    return giveInteger(session, MoveFileA(source, target) ? 1 : failed);
}
