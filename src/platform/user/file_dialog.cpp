// File dialogs: without a display, the person at the terminal types a name.

#include <optional>
#include <string>
#include <utility>

#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/lock.h"
#include "platform/path.h"
#include "platform/testing.h"
#include "platform/user.h"
#include "platform/user/terminal.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

CRITICAL_SECTION answer_lock;              // guards `given_answer`
std::optional<std::string> given_answer;   // by a test, for the next dialog

// An answer serves one dialog, as taking it leaves nullopt behind. An empty answer is still an
// answer: it cancels the dialog and the person isn't asked.
std::optional<std::string> takeAnswer() {
    Locked guard(answer_lock);
    return std::exchange(given_answer, std::nullopt);
}

// The name in full, with the default extension when it has none.
std::string completed(std::string name, const OPENFILENAMEA& dialog) {
    // Only a name without a folder is put into the initial directory: "a.txt" is, "sub\a.txt" is
    // not.
    const bool isBare = paths::lastName(name).size() == name.size();
    if (isBare && dialog.initialDirectory && *dialog.initialDirectory)
        name = std::string(dialog.initialDirectory) + "\\" + name;
    if (dialog.defaultExtension) name = paths::withExtension(name, std::string(".") + dialog.defaultExtension);
    return systemPath(name);
}

// Empty means cancelled: no one is there, the input ended before a line end, or the line was
// empty.
std::string askPerson(const OPENFILENAMEA& dialog, const char* title) {
    if (!isSomeoneThere()) return {};
    char name[path_size];
    writeToPerson(dialog.title ? dialog.title : title);
    writeToPerson("\nFile name, or nothing to cancel: ");
    return readFromPerson(name, sizeof name) && *name ? completed(name, dialog) : std::string();
}

int32_t choose(OPENFILENAMEA* dialog, const char* title) {
    return withinMemory(0, [&] {
        std::optional<std::string> given = takeAnswer();
        // A test's answer is taken as it stands, without the directory or extension that
        // completed() adds to a typed name.
        std::string file = given ? *given : askPerson(*dialog, title);
        // This zero counts in the length of `file`, so a list needs one more place in the caller's
        // buffer.
        if (!file.empty() && (dialog->flags & OFN_ALLOWMULTISELECT)) file += '\0';   // an empty name ends the list
        return !file.empty() && handOut(file, dialog->file, dialog->fileSize) < dialog->fileSize;
    });
}

}   // namespace

int32_t GetOpenFileNameA(OPENFILENAMEA* dialog) {
    return choose(dialog, "Open");
}

int32_t GetSaveFileNameA(OPENFILENAMEA* dialog) {
    return choose(dialog, "Save As");
}

// The size of `folder` isn't passed, so it must have room for path_size characters. The fields
// left at zero mean no default extension and a single name.
int32_t platform::chooseFolder(const char* title, const char* initial, char* folder) {
    OPENFILENAMEA dialog = {};
    dialog.title = title;
    dialog.initialDirectory = initial;
    dialog.file = folder;
    dialog.fileSize = path_size;
    return choose(&dialog, "Folder");
}

void testing_platform::answerFileDialog(const std::string& file) {
    // A second answer before any dialog replaces the first.
    Locked guard(answer_lock);
    given_answer = file;
}
