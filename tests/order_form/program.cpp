// The order form as a program of its own, for a display: `order_form form|file|folder|colour|font|printer` writes what a person
// chose.

#include <cstdio>
#include <cstring>

#include "../known_leaks.h"
#include "order_form.h"
#include "platform/global.h"
#include "platform/path.h"
#include "toolkit/common_dialogs.h"

namespace {

// Shows the dialog named by `what` and returns the choice as text. A cancelled dialog gives an
// empty text, except for the colour.
std::string choose(const char* what) {
    char path[path_size] = "";
    if (!std::strcmp(what, "file")) {
        // The filter is a row of pairs, each part ended by a zero, with one more zero at the end,
        // which the literal supplies. `filterIndex` counts from 1.
        OPENFILENAMEA dialog{.owner = 0,
                             .filter = "Texts (*.txt)\0*.txt\0",
                             .filterIndex = 1,
                             .file = path,
                             .fileSize = sizeof path,
                             .initialDirectory = nullptr,
                             .title = nullptr,
                             .flags = OFN_EXPLORER | OFN_FILEMUSTEXIST,
                             .defaultExtension = "txt"};
        // `fileOffset` is where the name starts in the path, so "/tmp/a.txt" with an offset of 5
        // gives "a.txt".
        return GetOpenFileNameA(&dialog) ? path + dialog.fileOffset : "";
    }
    if (!std::strcmp(what, "folder")) return platform::chooseFolder(0, "Folder", "", path) ? path : "";
    if (!std::strcmp(what, "colour")) {
        CHOOSECOLORA dialog{0, 0, nullptr, CC_RGBINIT | CC_FULLOPEN};
        // A cancelled choice prints as "ffffffff", whose eight digits can't be mistaken for a
        // colour of six. `path` merely serves as a buffer here.
        std::snprintf(path, sizeof path, "%06x", ChooseColorA(&dialog) ? dialog.result : ~0u);
        return path;
    }
    if (!std::strcmp(what, "font")) {
        LOGFONTA font;
        CHOOSEFONTA dialog{0, &font, 0, 0, 0};
        // The size comes in tenths of a point: 120 is printed as 12.
        return ChooseFontA(&dialog) ? font.face + std::string(" ") + std::to_string(dialog.pointSize / 10) : "";
    }
    if (!std::strcmp(what, "printer")) {
        PRINTDLGA dialog{.size = sizeof dialog};
        if (!PrintDlgA(&dialog)) return "";
        const auto* mode = static_cast<const DEVMODEA*>(GlobalLock(dialog.mode));
        return mode->deviceName + std::string(" ") + std::to_string(mode->copies);
    }
    // "form" ends up here, and so does a word that matches none of the names above.
    return order_form::run(0);
}

}   // namespace

int main(int count, char** arguments) {
    std::puts(choose(count > 1 ? arguments[1] : "form").c_str());
    return 0;
}
