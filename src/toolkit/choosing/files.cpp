// Choosing files and folders: who answers, and how the answer is handed over.

#include <optional>
#include <string>
#include <utility>

#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/lock.h"
#include "platform/path.h"
#include "platform/testing.h"
#include "platform/user/terminal.h"
#include "platform/within_memory.h"
#include "toolkit/choosing/file_window.h"
#include "toolkit/user/box_window.h"

using namespace platform;
using namespace platform::choosing;

namespace {

CRITICAL_SECTION answer_lock;              // guards `given_answer`
std::optional<std::string> given_answer;   // by a test, for the next dialog

// The answer is moved out under the lock and leaves nothing behind, so it serves a single dialog.
std::optional<std::string> takeAnswer() {
    Locked guard(answer_lock);
    return std::exchange(given_answer, std::nullopt);
}

// The name in full, with the default extension when it has none.
std::string completed(std::string name, const OPENFILENAMEA& dialog) {
    // A name with no folder part goes under the initial directory: "a" with "C:\data" and "txt"
    // becomes "C:\data\a.txt" before systemPath gets it. A name with its own folder ignores that
    // directory.
    const bool isBare = paths::lastName(name).size() == name.size();
    if (isBare && dialog.initialDirectory && *dialog.initialDirectory)
        name = std::string(dialog.initialDirectory) + "\\" + name;
    if (dialog.defaultExtension) name = paths::withExtension(name, std::string(".") + dialog.defaultExtension);
    return systemPath(name);
}

std::string askAtTerminal(Kind kind, const OPENFILENAMEA& dialog) {
    // Indexed by Kind, so the order has to follow that enum.
    constexpr const char* titles[] = {"Open", "Save As", "Folder"};
    // With nobody at the terminal the result is empty, which choose() takes as cancelled, just
    // like an empty line.
    if (!isSomeoneThere()) return {};
    char name[long_path_size];
    writeToPerson(dialog.title ? dialog.title : titles[static_cast<size_t>(kind)]);
    writeToPerson("\nFile name, or nothing to cancel: ");
    return readFromPerson(name, sizeof name) && *name ? completed(name, dialog) : std::string();
}

void tellNames(OPENFILENAMEA& dialog, const std::string& chosen) {
    const size_t folder = chosen.find('\0');   // the first name stands behind it, or at the end of a single path
    const std::string_view first(chosen.c_str() + (folder == std::string::npos ? 0 : folder + 1));
    const std::string_view name = paths::lastName(first);
    // The offset counts from the start of the chosen text, so lastName has to return a view into
    // that text and not a copy. Both "C:\data\a.txt" and the folder "C:\data" with "a.txt" behind
    // its NUL give 8.
    dialog.fileOffset = static_cast<uint16_t>(name.data() - chosen.data());
    if (dialog.fileTitle) handOutCut(name, dialog.fileTitle, dialog.fileTitleSize);
    const std::string wanted = std::string(".") + (dialog.defaultExtension ? dialog.defaultExtension : "");
    // With "txt" as the default, "a.doc" sets the flag. Without a default, wanted is just "." and
    // the flag is cleared, so a value left from an earlier call doesn't survive.
    const bool isOther = wanted.size() > 1 && !paths::matchesPattern(name, "*" + wanted);
    dialog.flags = isOther ? dialog.flags | OFN_EXTENSIONDIFFERENT : dialog.flags & ~OFN_EXTENSIONDIFFERENT;
}

int32_t choose(Kind kind, OPENFILENAMEA& dialog) {
    return withinMemory(0, [&] {
        const std::optional<std::string> given = takeAnswer();
        // A test's answer goes first, even an empty one, which then counts as cancelled.
        std::string chosen = given            ? *given
                             : canShowBoxes() ? showFileWindow(kind, dialog)
                                              : askAtTerminal(kind, dialog);
        if (chosen.empty()) return 0;
        if (dialog.flags & OFN_ALLOWMULTISELECT) chosen += '\0';   // an empty name ends the list
        // When the answer doesn't fit the caller's buffer the call fails here, before tellNames
        // describes a text that isn't there.
        if (handOut(chosen, dialog.file, dialog.fileSize) >= dialog.fileSize) return 0;
        tellNames(dialog, chosen);
        return 1;
    });
}

}   // namespace

int32_t GetOpenFileNameA(OPENFILENAMEA* dialog) {
    return choose(Kind::open, *dialog);
}

int32_t GetSaveFileNameA(OPENFILENAMEA* dialog) {
    return choose(Kind::save, *dialog);
}

// The folder buffer needs room for long_path_size characters, since the caller passes no size. The
// record starts zeroed, so no default extension is added to a folder.
int32_t platform::chooseFolder(HWND owner, const char* title, const char* initial, char* folder) {
    OPENFILENAMEA dialog{};
    dialog.owner = owner;
    dialog.title = title;
    dialog.initialDirectory = initial;
    dialog.file = folder;
    dialog.fileSize = long_path_size;
    return choose(Kind::folder, dialog);
}

// A second answer given before a dialog opens replaces the first.
void testing_platform::answerFileDialog(const std::string& file) {
    Locked guard(answer_lock);
    given_answer = file;
}
