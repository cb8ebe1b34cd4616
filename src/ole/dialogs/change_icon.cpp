// The list has the icons of the file in the field above it. Each item's value is its icon, which the list's end of the item frees.

#include "ole/dialogs/change_icon.h"

#include <memory>
#include <utility>

#include "ole/controls/wait_pointer.h"
#include "ole/dialogs/file_choice.h"
#include "ole/dialogs/icon_metafile.h"
#include "ole/dialogs/picture_windows.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/list_controls.h"
#include "toolkit/pictures.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

enum Control : int32_t {
    current_choice = 121,
    current_picture = 122,
    default_choice = 123,
    default_picture = 124,
    file_choice = 125,
    file_field = 126,
    icon_list = 127,
    label_field = 129,
    browse_button = 130,
    preview_picture = 132,
    preview_label = 133,
    help_button = 99,
};
constexpr uint32_t choices = CIF_SELECTCURRENT | CIF_SELECTDEFAULT | CIF_SELECTFROMFILE;
constexpr int32_t longest_label = 40, longest_file = 256;
constexpr int32_t beside_icon = 12, around_icon = 4;

struct OwnIcon {
    HICON icon = 0;
    ole::IconSource source;

    OwnIcon() = default;
    OwnIcon& operator=(OwnIcon&&) = delete;
    ~OwnIcon() {
        if (icon) DestroyIcon(icon);
    }
    void readFrom(HGLOBAL picture) {
        icon = KZOLE_MetafileExtractIcon(picture);
        KZOLE_MetafileExtractIconSource(picture, &source);
    }
};

HICON iconOf(const std::string& file, int32_t index) {
    HICON icon = 0;
    return ExtractIconExA(file.c_str(), index, &icon, nullptr) ? icon : 0;
}

class ChangeIconWindow {
public:
    explicit ChangeIconWindow(KZOLE_CHANGEICON& change) : change_(change), flags_(change.flags) {}
    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);

private:
    void begin();
    void findDefault();
    uint32_t list(const std::string& file);   // 0, or why there are no icons
    void fill(const std::string& file);
    void choose(uint32_t choice);
    void check(int32_t id) {
        for (const int32_t each : {current_choice, default_choice, file_choice})
            CheckDlgButton(dialog_, each, each == id);
    }
    void chooseOfFile() {
        check(file_choice);
        choose(CIF_SELECTFROMFILE);
    }
    void browse();
    void command(int32_t id, uint16_t what);
    void confirm();
    void draw(const DRAWITEMSTRUCT& item) const;

    intptr_t tell(int32_t id, uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, word, value);
    }
    std::string textOf(int32_t id) const {
        char text[longest_file * 4] = "";   // UTF-8
        GetDlgItemTextA(dialog_, id, text, sizeof text);
        return text;
    }
    bool hasOtherFile() const { return _stricmp(textOf(file_field).c_str(), file_.c_str()) != 0; }

    KZOLE_CHANGEICON& change_;
    uint32_t flags_;
    HWND dialog_ = 0;
    OwnIcon current_, default_;
    std::string file_;   // whose icons the list has
    HICON chosen_ = 0;
};

void ChangeIconWindow::begin() {
    current_.readFrom(change_.icon);
    if (!(flags_ & CIF_SHOWHELP)) {
        ShowWindow(GetDlgItem(dialog_, help_button), SW_HIDE);
        EnableWindow(GetDlgItem(dialog_, help_button), 0);
    }
    const std::string label = KZOLE_MetafileExtractLabel(change_.icon);
    tell(label_field, EM_LIMITTEXT, longest_label);
    tell(file_field, EM_LIMITTEXT, longest_file);
    SetDlgItemTextA(dialog_, label_field, label.c_str());
    SetDlgItemTextA(dialog_, preview_label, label.c_str());
    findDefault();
    tell(current_picture, STM_SETICON, current_.icon);
    tell(default_picture, STM_SETICON, default_.icon);
    tell(icon_list, LB_SETITEMHEIGHT, 0, GetSystemMetrics(SM_CYICON) + around_icon);
    list(current_.source.file);   // a module without icons is shown as the system's: nothing to complain of
    SetDlgItemTextA(dialog_, file_field, file_.c_str());
    tell(icon_list, LB_SETCURSEL, current_.source.index);
    if (flags_ & CIF_SELECTCURRENT) {
        check(current_choice);
        choose(CIF_SELECTCURRENT);
    } else if (flags_ & CIF_SELECTFROMFILE) {
        chooseOfFile();
    } else {
        check(default_choice);
        choose(CIF_SELECTDEFAULT);
    }
}

void ChangeIconWindow::findDefault() {
    if (flags_ & (CIF_SELECTCURRENT | CIF_SELECTFROMFILE) && !change_.file.empty()) {
        default_.icon = iconOf(change_.file, 0);
        default_.source = {change_.file, 0};
    }
    if (default_.icon) return;
    const ole::IconPicture picture(OleGetIconOfClass(change_.classId, nullptr, 1));
    default_.source = {};
    default_.readFrom(picture.get());
}

uint32_t ChangeIconWindow::list(const std::string& file) {
    tell(icon_list, LB_RESETCONTENT);
    file_ = file;
    if (file.empty()) return 0;
    if (const uint32_t error = ole::errorOfFile(file)) return error;
    const ole::WaitPointer wait;
    tell(icon_list, WM_SETREDRAW, 0);
    int32_t count = 0;
    while (const HICON icon = iconOf(file, count)) {
        tell(icon_list, LB_ADDSTRING, 0, icon);
        ++count;
    }
    tell(icon_list, WM_SETREDRAW, 1);
    InvalidateRect(GetDlgItem(dialog_, icon_list), nullptr, 1);
    tell(icon_list, LB_SETCURSEL, 0);
    return count ? 0 : ole::no_icons;
}

void ChangeIconWindow::fill(const std::string& file) {
    if (const uint32_t error = list(file)) KZOLE_ShowFileError(dialog_, error, file);
}

void ChangeIconWindow::choose(uint32_t choice) {
    flags_ = (flags_ & ~choices) | choice;
    const intptr_t selected = tell(icon_list, LB_GETCURSEL);
    chosen_ = choice == CIF_SELECTCURRENT ? current_.icon
              : choice == CIF_SELECTFROMFILE && selected >= 0
                  ? static_cast<HICON>(tell(icon_list, LB_GETITEMDATA, static_cast<uintptr_t>(selected)))
                  : default_.icon;
    tell(preview_picture, STM_SETICON, chosen_);
}

void ChangeIconWindow::browse() {
    std::string file = textOf(file_field), folder;
    if (!file.empty() && !ole::errorOfFile(file)) folder = file.substr(0, file.find_last_of("\\/"));
    constexpr uint32_t icon_files = 32321;
    if (!KZOLE_BrowseForFile(dialog_, folder, icon_files, &file) || _stricmp(file.c_str(), file_.c_str()) == 0) return;
    SetDlgItemTextA(dialog_, file_field, file.c_str());
    fill(file);
    chooseOfFile();
}

void ChangeIconWindow::confirm() {
    if (hasOtherFile()) {   // its icons are to be seen first
        fill(textOf(file_field));
        return chooseOfFile();
    }
    if (flags_ & CIF_SELECTFROMFILE) {
        if (const uint32_t error = ole::errorOfFile(file_)) {
            KZOLE_ShowFileError(dialog_, error, file_);
            SetFocus(GetDlgItem(dialog_, file_field));
            tell(file_field, EM_SETSEL, 0, -1);
            return;
        }
    }
    const intptr_t selected = tell(icon_list, LB_GETCURSEL);
    const ole::IconSource source = flags_ & CIF_SELECTCURRENT ? current_.source
                                   : flags_ & CIF_SELECTDEFAULT || selected < 0
                                       ? default_.source
                                       : ole::IconSource{file_, static_cast<uint32_t>(selected)};
    const HGLOBAL made = OleMetafilePictFromIconAndLabel(chosen_, embedding::wideText(textOf(label_field)).c_str(),
                                                         embedding::wideText(source.file).c_str(), source.index);
    if (made) {
        OleFreeMetafilePict(std::exchange(change_.icon, made));
        change_.flags = flags_;
    }
    EndDialog(dialog_, made ? IDOK : 0);
}

void ChangeIconWindow::command(int32_t id, uint16_t what) {
    switch (id) {
    case IDOK: return confirm();
    case IDCANCEL: EndDialog(dialog_, IDCANCEL); return;
    case current_choice: return choose(CIF_SELECTCURRENT);
    case default_choice: return choose(CIF_SELECTDEFAULT);
    case file_choice: return choose(CIF_SELECTFROMFILE);
    case browse_button: return browse();
    case help_button: PostMessageA(change_.owner, ole::helpMessage(), dialog_, ole::change_icon_dialog); return;
    case file_field:
        if (what == EN_CHANGE && hasOtherFile()) {
            tell(icon_list, LB_SETCURSEL, UINTPTR_MAX);
            check(file_choice);
        }
        return;
    case label_field:
        if (what == EN_KILLFOCUS) SetDlgItemTextA(dialog_, preview_label, textOf(label_field).c_str());
        return;
    case icon_list:
        if (what == LBN_SETFOCUS && hasOtherFile()) {
            fill(textOf(file_field));
            chooseOfFile();
        }
        if (what == LBN_SELCHANGE) chooseOfFile();
        if (what == LBN_DBLCLK) confirm();
        return;
    default: return;
    }
}

void ChangeIconWindow::draw(const DRAWITEMSTRUCT& item) const {
    if (static_cast<int32_t>(item.itemId) < 0) return;
    if (item.action & (ODA_DRAWENTIRE | ODA_SELECT)) {
        FillRect(item.context, &item.place,
                 GetSysColorBrush(item.state & ODS_SELECTED ? COLOR_HIGHLIGHT : COLOR_WINDOW));
        DrawIcon(item.context, item.place.left + beside_icon / 2, item.place.top + around_icon / 2,
                 static_cast<HICON>(item.itemData));
    }
    if (item.action & ODA_FOCUS) DrawFocusRect(item.context, &item.place);
}

intptr_t ChangeIconWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_INITDIALOG:
        dialog_ = dialog;
        begin();
        return 1;
    case WM_DRAWITEM: draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(value)); return 1;
    case WM_DELETEITEM: {
        const auto icon = static_cast<HICON>(reinterpret_cast<const DELETEITEMSTRUCT*>(value)->itemData);
        if (icon == chosen_) tell(preview_picture, STM_SETICON, chosen_ = default_.icon);   // it is still shown
        DestroyIcon(icon);
        return 1;
    }
    case WM_COMMAND: command(lowHalf(static_cast<intptr_t>(word)), static_cast<uint16_t>(word >> 16)); return 1;
    default: return 0;
    }
}

}   // namespace

int32_t ole::changeIcon(KZOLE_CHANGEICON* change) {
    constexpr int32_t no_memory = 114;
    if (!canShowBoxes()) return IDCANCEL;
    return withinMemory(no_memory, [&] {
        const auto window = std::make_unique<ChangeIconWindow>(*change);
        return static_cast<int32_t>(dialogs::runDialog(change_icon_dialog, change->owner, *window));
    });
}
