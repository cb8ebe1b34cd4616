// "Create From File": a file that becomes a part of the window, or that it is linked to.

#include "ole/dialogs/change_icon.h"
#include "ole/dialogs/file_choice.h"
#include "ole/dialogs/icon_metafile.h"
#include "ole/dialogs/insert_pages.h"
#include "ole/dialogs/picture_windows.h"
#include "platform/components.h"
#include "platform/path.h"
#include "platform/resources.h"
#include "toolkit/controls.h"
#include "toolkit/embedding/texts.h"

using namespace platform;

namespace ole {
namespace {

enum Control : int32_t {
    file_field = 1152,
    browse_button = 2118,
    link_check = 2102,
    icon_check = 2130,
    icon_box = 2127,
    change_button = 2105,
    result_image = 2122,
    result_text = 2125,
};

// The program that opens files of this kind, as people start it.
std::string programOf(const std::string& file) {
    const size_t dot = file.find_last_of('.');
    const std::string type = dot == file.npos ? "" : classesText(file.substr(dot));
    const std::string command = type.empty() ? "" : classesText(type + "\\Shell\\Open\\Command");
    return command.substr(0, command.find_first_of(" \t\r\n"));
}

class FromFilePage final : public InsertPage {
public:
    explicit FromFilePage(InsertChoice& choice) : InsertPage(choice, 32244, 8039, 310) {}

private:
    void begin() override {
        tell(file_field, EM_LIMITTEXT, path_size - 1);
        SetDlgItemTextA(window_, file_field, choice_.record.file.c_str());
    }

    std::string name() const {
        char text[path_size] = "";
        GetDlgItemTextA(window_, file_field, text, sizeof text);
        return text;
    }

    void show() override {
        const bool hasName = !name().empty();
        CheckDlgButton(window_, link_check, choice_.isLink);
        CheckDlgButton(window_, icon_check, choice_.showsIcon);
        EnableWindow(item(link_check), hasName);
        EnableWindow(item(icon_check), hasName);
        if (hasName && choice_.showsIcon) check(false);
        for (const int32_t id : {icon_box, change_button}) {
            ShowWindow(item(id), choice_.showsIcon ? SW_SHOW : SW_HIDE);
            EnableWindow(item(id), choice_.showsIcon && hasName);
        }
        tell(icon_box, show_picture, choice_.showsIcon && isChecked_ ? icon_.get() : 0);
        constexpr uint32_t texts[2][2][2] = {{{32402, 32403}, {32402, 32404}}, {{32405, 32406}, {32407, 32408}}};
        const auto& parts = texts[choice_.isLink][choice_.showsIcon];
        SetDlgItemTextA(window_, result_text, (std::string(findString(parts[0])) + findString(parts[1])).c_str());
        tell(result_image, show_picture,
             choice_.isLink      ? choice_.showsIcon ? image_link_icon : image_link
             : choice_.showsIcon ? image_icon
                                 : image_embedded);
    }

    // Whether the file can be opened. Then the field has its whole name, and there is an icon for it.
    bool check(bool tellsFailure) {
        const std::string given = name();
        if (isChecked_ || given.empty()) return isChecked_;
        if (const uint32_t error = errorOfFile(given)) {
            if (tellsFailure) KZOLE_ShowFileError(sheet(), error, given);
            return false;
        }
        char whole[path_size] = "";
        const bool isWhole = given.find_first_of("\\/") == 0 || given.find(':') == 1;
        const uint32_t length = isWhole ? 0 : GetFullPathNameA(given.c_str(), sizeof whole, whole, nullptr);
        if (length && length < sizeof whole) SetDlgItemTextA(window_, file_field, whole);
        const std::u16string file = embedding::wideText(name());
        hasClass_ = GetClassFile(file.c_str(), &classId_) >= 0;
        icon_ = IconPicture(hasClass_ ? OleGetIconOfClass(classId_, nullptr, 1) : OleGetIconOfFile(file.c_str(), 1));
        return isChecked_ = true;
    }

    void askAgain() const {
        SetFocus(item(file_field));
        tell(file_field, EM_SETSEL, 0, -1);
    }

    void command(int32_t id, uint16_t what) override {
        switch (id) {
        case file_field:
            if (what == EN_CHANGE) {
                isChecked_ = false;
                EnableWindow(item(link_check), !name().empty());
                EnableWindow(item(icon_check), !name().empty());
            }
            if (what == EN_KILLFOCUS) show();
            break;
        case link_check:
            choice_.isLink = IsDlgButtonChecked(window_, link_check) != 0;
            show();
            break;
        case icon_check:
            choice_.showsIcon = IsDlgButtonChecked(window_, icon_check) != 0;
            if (choice_.showsIcon && !check(true)) {
                choice_.showsIcon = false;
                askAgain();
            }
            show();
            break;
        case browse_button: {
            constexpr uint32_t all_files = 32320;
            std::string file;
            if (!KZOLE_BrowseForFile(sheet(), "", all_files, &file)) break;
            SetDlgItemTextA(window_, file_field, file.c_str());
            show();
            break;
        }
        case change_button: changeIconOfFile(); break;
        default: break;
        }
    }

    void changeIconOfFile() {
        if (!check(true)) return askAgain();
        KZOLE_CHANGEICON change{window_, CIF_SELECTCURRENT | (choice_.record.help ? CIF_SHOWHELP : 0), icon_.release(),
                                classId_, ""};
        if (!hasClass_) {
            change.file = programOf(name());
            change.flags |= CIF_SELECTFROMFILE;
        }
        changeIcon(&change);
        icon_ = IconPicture(change.icon);
        show();
    }

    bool apply() override {
        isChecked_ = isChecked_ && !errorOfFile(name());   // it may have gone meanwhile
        if (!check(true)) {
            askAgain();
            return false;
        }
        KZROI_OLEUIINSERTOBJECT& record = choice_.record;
        record.isFile = true;
        record.isNew = record.isControl = false;
        record.isLink = choice_.isLink;
        record.showsIcon = choice_.showsIcon;
        record.classId = hasClass_ ? classId_ : GUID{};
        record.icon = choice_.showsIcon ? icon_.release() : 0;
        record.file = name();
        return true;
    }

    bool isChecked_ = false, hasClass_ = false;   // the name in the field, and whether a program serves it
    GUID classId_ = {};
    IconPicture icon_;
};

}   // namespace

std::unique_ptr<InsertPage> fromFilePage(InsertChoice& choice) {
    return std::make_unique<FromFilePage>(choice);
}

}   // namespace ole
