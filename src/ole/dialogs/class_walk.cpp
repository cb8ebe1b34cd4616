/*
 * Goes through the registered classes and hands each one that fits to a receiver. One walk reads
 * the keys below CLSID and tests kind, name, server file and id. The other reads the names at the
 * top and takes those with the key of an old server. Both end their tests in isWanted, which drops
 * excluded ids and notes the others, so the list that one walk fills can be what the next leaves
 * out.
 */
#include "ole/dialogs/class_walk.h"

#include <algorithm>

#include "foundation/files/osfile.h"
#include "ole/controls/wait_pointer.h"
#include "platform/components.h"
#include "platform/file.h"
#include "toolkit/embedding/texts.h"

using platform::classesKeys;
using platform::classesText;
using platform::isClassesKey;
using platform::embedding::wideText;

namespace {

// A bare name is looked for as a library, a path directly. A directory doesn't count.
bool isFile(const std::string& path) {
    if (path.find_first_of("\\/") == path.npos) return osLibraryExists(path.c_str()) != 0;
    return !(GetFileAttributesA(path.c_str()) & FILE_ATTRIBUTE_DIRECTORY);   // all bits are set when there is none
}

// Names may have blanks, and arguments may follow.
bool isThere(std::string command) {
    // Without a closing quote the rest of the text is taken.
    if (command.starts_with('"')) return isFile(command.substr(1, command.find('"', 1) - 1));
    // Cuts off one word at a time from the end until a file is left: "C:\My App\x.exe /automation"
    // fails whole and is found without its last word. Blanks alone end up empty, which counts as
    // not there.
    while (!command.empty() && !isFile(command)) {
        const size_t blank = command.find_last_of(' ');
        if (blank == command.npos) return false;
        command.erase(command.find_last_not_of(' ', blank) + 1);
    }
    return !command.empty();
}

bool isOf(ole::ClassKind kind, const std::string& key) {
    switch (kind) {
    case ole::control_classes: return isClassesKey(key + "\\Control");
    case ole::insertable_classes: return isClassesKey(key + "\\Insertable");
    case ole::programmable_classes: {
        if (isClassesKey(key + "\\Programmable")) return true;
        const std::string server = classesText(key + "\\LocalServer32");
        // Without the key "Programmable", a class counts if it isn't insertable and its server is
        // started for automation.
        return !isClassesKey(key + "\\Insertable") &&
               (server.find("/automation") != server.npos || server.find("/Automation") != server.npos);
    }
    }
    return false;
}

bool isWanted(const GUID& id, std::span<const GUID> excluded, std::vector<GUID>* found) {
    if (std::ranges::find(excluded, id) != excluded.end()) return false;
    if (found) found->push_back(id);
    return true;
}

}   // namespace

int32_t KZOLE_WalkClsidKeys(ole::ClassKind kind, std::span<const GUID> excluded, std::vector<GUID>* found,
                            const KZOLE_CLASSTAKER& take) {
    const ole::WaitPointer wait;
    int32_t largest = 0;
    for (const std::string& id : classesKeys("CLSID")) {
        const std::string key = "CLSID\\" + id;
        if (!isOf(kind, key)) continue;
        KZOLE_CLASSRECORD record{0, id, classesText(key), classesText(key + "\\LocalServer32")};
        if (record.server.empty()) record.server = classesText(key + "\\InProcServer32");
        GUID classId;
        // isWanted stands last because it enters the id in `found`, where a class that failed
        // another test must not be.
        if (record.name.empty() || !isThere(record.server) || CLSIDFromString(wideText(id).c_str(), &classId) < 0 ||
            !isWanted(classId, excluded, found))
            continue;
        const int32_t answer = take(record);
        largest = std::max(largest, answer);
        if (answer < 0) break;
    }
    // Starts from 0, so a negative answer ends the walk but isn't returned.
    return largest;
}

void KZOLE_WalkOle1Classes(std::span<const GUID> excluded, std::vector<GUID>* found, const KZOLE_CLASSTAKER& take) {
    for (const std::string& name : classesKeys("")) {
        GUID id;
        if (isClassesKey(name + "\\NotInsertable") || !isClassesKey(name + "\\protocol\\StdFileEditing\\server"))
            continue;
        // `server` stays empty, and its file isn't looked for.
        KZOLE_CLASSRECORD record{0, "", classesText(name), ""};
        if (record.name.empty() || CLSIDFromProgID(wideText(name).c_str(), &id) < 0 || id == GUID{} ||
            !isWanted(id, excluded, found))
            continue;
        record.classId = platform::idText(id);
        take(record);
    }
}
