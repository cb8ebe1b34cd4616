// Dialogs in which the user chooses files or a folder.

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "objmgr/handlers/call.h"
#include "objmgr/values/references.h"
#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/path.h"
#include "sysfunc/dialogs.h"
#include "toolkit/common_dialogs.h"

using namespace sysfunc;

namespace {

constexpr size_t several_files_size = 4 * 3052;
constexpr int32_t cancelled = 0, chosen = 1, no_path = -1;

// "Texts,*.txt,All,*.*" as the dialog wants it: with a NUL after each part, and one more at the end. A text without
// pairs is no filter.
std::string filterList(std::string text) {
    if (text.find(',') == std::string::npos) return "";
    std::ranges::replace(text, ',', '\0');
    return text + std::string(2, '\0');
}

// What the dialog left: one full path, or a folder and the names in it.
struct Choice {
    std::string path;
    std::vector<std::string> names;
};

Choice readChoice(const std::vector<char>& buffer, bool severalFiles) {
    Choice choice;
    const char* at = buffer.data();
    choice.path = at;
    at += choice.path.size() + 1;   // behind a single path may be the rest of a longer one that was proposed
    for (; severalFiles && at < buffer.data() + buffer.size() && *at; at += choice.names.back().size() + 1)
        choice.names.emplace_back(at);
    if (choice.names.empty()) choice.names.emplace_back(paths::lastName(choice.path));
    return choice;
}

std::string currentText(obThis* session, OT_REFPAK* variable) {
    return std::string(bytesOf(session, references::target(session, variable)));
}

int32_t FN_FileDialog(obThis* session, int32_t count, bool opens) {
    Arguments arguments(session, count);
    const std::string title(arguments.text());
    OT_REFPAK* path = arguments.variable();
    OT_REFPAK* file = arguments.variable();
    const std::string extension(arguments.hasMore() ? arguments.text() : "");
    const bool hasFilter = arguments.hasMore();
    const std::string filter(hasFilter ? arguments.text() : "");
    if (arguments.anyNull()) return giveInteger(session, cancelled, true);
    if (!path || !file) return giveInteger(session, cancelled);

    const OB_DATA_NODE* names = references::target(session, file);
    const bool severalFiles = names && names->isArray();
    std::vector<char> buffer(severalFiles ? several_files_size : long_path_size);
    if (!opens) platform::handOutCut(currentText(session, path), buffer.data(), long_path_size);
    char folder[long_path_size] = "";
    if (!buffer[0]) GetCurrentDirectoryA(sizeof folder, folder);
    const std::string filters = hasFilter ? filterList(filter) : filterList("All Files (*.*),*.*");

    OPENFILENAMEA dialog = {};
    dialog.owner = ownerOfDialogs(session);
    dialog.filter = filters.empty() ? nullptr : filters.data();
    dialog.file = buffer.data();
    dialog.fileSize = static_cast<uint32_t>(buffer.size());
    dialog.initialDirectory = folder[0] ? folder : nullptr;
    dialog.title = title.c_str();
    dialog.defaultExtension = extension.c_str();
    dialog.flags = OFN_HIDEREADONLY | OFN_EXTENSIONDIFFERENT | OFN_FILEMUSTEXIST | OFN_EXPLORER |
                   (severalFiles ? OFN_ALLOWMULTISELECT : 0);
    if (!(opens ? GetOpenFileNameA(&dialog) : GetSaveFileNameA(&dialog))) return giveInteger(session, cancelled);

    const Choice choice = readChoice(buffer, severalFiles);
    assignText(session, path, choice.path);
    if (severalFiles)
        assignTexts(session, file, choice.names);
    else
        assignText(session, file, choice.names[0]);
    return giveInteger(session, chosen);
}

}   // namespace

SYSTEM_FUNCTION(fnGetFileOpenName) {
    return FN_FileDialog(session, count, true);
}

SYSTEM_FUNCTION(fnGetFileSaveName) {
    return FN_FileDialog(session, count, false);
}

SYSTEM_FUNCTION(fnGetFolder) {
    Arguments arguments(session, count);
    const char* title = arguments.text().data();
    OT_REFPAK* variable = arguments.variable();
    if (arguments.anyNull()) return giveInteger(session, cancelled, true);
    if (!variable) return giveInteger(session, no_path);
    std::string initial = currentText(session, variable);
    initial.erase(0, initial.find_first_not_of(' '));
    char folder[long_path_size] = "";
    if (!platform::chooseFolder(ownerOfDialogs(session), title, initial.c_str(), folder))
        return giveInteger(session, cancelled);
    assignText(session, variable, folder);
    return giveInteger(session, folder[0] ? chosen : no_path);
}
