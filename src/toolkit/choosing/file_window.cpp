// One window for files to open, for a file to save and for a folder. The list shows one folder; the field below takes
// names, paths, patterns like "*.txt", and several names in quotes.
//
// What was done last decides what OK means: after a click on a folder that one is opened, after typing or choosing a file
// the name in the field counts.

#include "toolkit/choosing/file_window.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "platform/environment.h"
#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/path.h"
#include "platform/within_memory.h"
#include "toolkit/choosing/folder_list.h"
#include "toolkit/controls.h"
#include "toolkit/controls/control.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace platform::choosing {

namespace {

// Shows the dialog for opening, saving or choosing a folder and returns what was accepted as one
// string. The constructor takes the caller's record, begin sets up the controls from it, and show
// fills the list whenever the folder or the pattern changes. Commands go through command, and OK
// goes to accept, which either moves to another folder, filters the list, refuses with a message
// or ends the dialog through finish. The items of the boxes are known by their index alone, so the
// vectors beside them must be refilled together with them.
enum Control : int32_t {
    list = 1120,
    name_label = 1122,
    type_label = 1123,
    types = 1136,
    folders = 1137,
    up = 1138,
    name = 1152
};
constexpr uint16_t file_dialog = 60001, hook_dialog = 60002;

std::string unquoted(std::string text) {
    std::erase(text, '"');
    text.erase(0, text.find_first_not_of(' '));
    // For text of blanks alone the line above has erased everything; find_last_not_of then gives
    // npos, which plus 1 is 0, and the text stays empty.
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

// Gives at least one entry, perhaps an empty one, so callers may read names[0] without asking.
std::vector<std::string> namesIn(const std::string& text) {   // one, or several in quotes
    std::vector<std::string> names;
    if (text.starts_with('"'))
        for (size_t begin = 1, end; (end = text.find('"', begin)) != std::string::npos;) {
            names.push_back(text.substr(begin, end - begin));
            // Skips from one closing quote to the next opening one: in "a.txt" "b.txt" the first
            // name ends at 6, the next quote is at 8, and the second name begins at 9.
            begin = text.find('"', end + 1);
            if (begin == std::string::npos) break;
            ++begin;
        }
    // With fewer than two quoted names the whole text is one name, its quotes dropped, so a stray
    // quote does no harm.
    if (names.size() < 2) names = {unquoted(text)};
    return names;
}

// Holds the state of one open dialog. The record is only referred to and must outlive the window;
// of its fields, filterIndex is written here, and the path goes back through result.
class FileWindow {
public:
    FileWindow(Kind kind, OPENFILENAMEA& record) : kind_(kind), record_(record) {
        // Kept with its dot: "txt" becomes ".txt".
        if (record.defaultExtension && *record.defaultExtension) ending_ = std::string(".") + record.defaultExtension;
    }

    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
    const std::string& result() const { return result_; }

private:
    void begin(HWND dialog);
    void makeList();
    void fillTypes();
    void takeType(const std::string& pattern);
    void startHook();
    void tellHook(int32_t code);
    void show(const std::string& folder);
    void listFolders();
    void command(int32_t id, uint16_t what);
    void selectionChanged();
    void accept();
    bool acceptFile(const std::string& text);
    bool acceptSeveral(const std::vector<std::string>& names);
    void finish(std::string result);
    void refuse(const std::string& text);

    HWND item(int32_t id) const { return GetDlgItem(dialog_, id); }
    intptr_t ask(int32_t id, uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, word, value);
    }
    std::string textOf(int32_t id) const { return controls::textOf(item(id)); }
    // Decides the style of the list, which messages may be sent to it, and how much room the
    // result needs.
    bool takesSeveral() const { return kind_ == Kind::open && record_.flags & OFN_ALLOWMULTISELECT; }

    const Kind kind_;
    OPENFILENAMEA& record_;
    HWND dialog_ = 0, hook_ = 0;
    // The folder in the list, the pattern that filters it, the name of a folder clicked last
    // (empty once a file is chosen or something typed), and what OK has accepted.
    std::string folder_, pattern_ = "*", chosenFolder_, result_;
    std::string ending_;   // for names without one
    // Index for index the patterns of the type box and the paths of the folder box; entries_ does
    // the same for the list.
    std::vector<std::string> patterns_, parents_;
    std::vector<Entry> entries_;
};

void FileWindow::makeList() {   // in the place that the template keeps for it
    const HWND place = item(list);
    const RECT box = platform::mapped(platform::windowPlace(place), 0, dialog_);
    // There is no LBS_SORT here: the list must keep the order of entries_, as its indices are used
    // for both.
    const uint32_t style = WS_CHILD | WS_VISIBLE | WS_VSCROLL | WS_TABSTOP | LBS_NOTIFY | LBS_OWNERDRAWFIXED |
                           LBS_HASSTRINGS | LBS_NOINTEGRALHEIGHT | (takesSeveral() ? LBS_EXTENDEDSEL : 0);
    const HWND made = CreateWindowExA(WS_EX_CLIENTEDGE, "listbox", "", style, box.left, box.top, box.width(),
                                      box.height(), dialog_, list, nullptr, nullptr);
    // Puts the new list behind the placeholder in the order of the controls, so that Tab reaches
    // it there. The placeholder can go only after that.
    SetWindowPos(made, place, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    SendMessageA(made, WM_SETFONT, static_cast<uintptr_t>(SendMessageA(dialog_, WM_GETFONT, 0, 0)), 0);
    DestroyWindow(place);
}

void FileWindow::fillTypes() {
    const char* at = kind_ == Kind::folder ? nullptr : record_.filter;
    // The filter is a run of pairs, each a shown text and a pattern ended by a zero, with an empty
    // text after the last: "Text\0*.txt\0All\0*\0\0" gives two types.
    while (at && *at) {
        ask(types, CB_ADDSTRING, 0, reinterpret_cast<intptr_t>(at));
        at += std::string_view(at).size() + 1;
        patterns_.emplace_back(at);
        at += patterns_.back().size() + 1;
    }
    if (patterns_.empty()) {
        for (const int32_t each : {types, type_label}) ShowWindow(item(each), SW_HIDE);
        return;
    }
    // filterIndex counts from 1. Of three types, 0 leads to the first and 9 to the last.
    const size_t chosen = std::clamp<size_t>(record_.filterIndex, 1, patterns_.size()) - 1;
    ask(types, CB_SETCURSEL, chosen);
    pattern_ = patterns_[chosen];
}

// Names end as those of the type that a person chooses, also one that stands there already.
void FileWindow::takeType(const std::string& pattern) {
    pattern_ = pattern;
    // "*.txt" names a single ending; "*.*" and "*.txt;*.doc" do not, and they leave ending_ as it
    // was.
    const bool isEnding = pattern.starts_with("*.") && pattern.find_first_of("*?;", 2) == std::string::npos;
    if (!isEnding || ending_.empty()) return;
    const std::string before = std::exchange(ending_, pattern.substr(1));
    std::string text = textOf(name);
    // With ".txt" replaced by ".doc", a proposed "a.txt" becomes "a.doc". The match also ensures
    // that the text is long enough for the subtraction below.
    if (kind_ != Kind::save || !paths::matchesPattern(text, "*" + before)) return;
    text.replace(text.size() - before.size(), before.size(), ending_);
    SetDlgItemTextA(dialog_, name, text.c_str());
}

// A hook of the Explorer kind becomes the procedure of a child dialog and hears of events by
// WM_NOTIFY. The older kind gets the messages of the window itself, in handle.
void FileWindow::startHook() {
    if (!(record_.flags & OFN_ENABLEHOOK) || !record_.hook || !(record_.flags & OFN_EXPLORER)) return;
    hook_ = createDialog(record_.instance, dialogResource(atomName(hook_dialog)), dialog_, record_.hook,
                         reinterpret_cast<intptr_t>(&record_));
    tellHook(CDN_INITDONE);
}

void FileWindow::tellHook(int32_t code) {
    const NMHDR header{dialog_, 0, code};
    if (hook_) SendMessageA(hook_, WM_NOTIFY, 0, reinterpret_cast<intptr_t>(&header));
}

void FileWindow::begin(HWND dialog) {
    dialog_ = dialog;
    constexpr const char* titles[] = {"Open", "Save As", "Choose a Folder"};
    SetWindowTextA(dialog, record_.title && *record_.title ? record_.title : titles[static_cast<size_t>(kind_)]);
    if (kind_ == Kind::save) SetDlgItemTextA(dialog, IDOK, "&Save");
    if (kind_ == Kind::folder) {
        SetDlgItemTextA(dialog, IDOK, "OK");
        SetDlgItemTextA(dialog, name_label, "Na&me:");
    }
    if (!(record_.flags & OFN_SHOWHELP)) ShowWindow(item(help_button), SW_HIDE);
    makeList();
    // Must come before show, since it sets the pattern by which the list is filled.
    fillTypes();

    char current[long_path_size] = "";
    GetCurrentDirectoryA(sizeof current, current);
    const std::string start = record_.initialDirectory && *record_.initialDirectory
                                  ? insideOf(current, record_.initialDirectory)
                                  : std::string(current);
    const std::string proposed = record_.file && kind_ != Kind::folder ? record_.file : "";
    const std::string path = proposed.empty() ? start : insideOf(start, proposed);
    // A proposed path that is a folder is opened; otherwise its last part goes into the field and
    // the rest becomes the folder.
    const bool hasName = !proposed.empty() && !isFolder(path);
    if (hasName) SetDlgItemTextA(dialog, name, std::string(paths::lastName(path)).c_str());
    show(hasName ? std::string(paths::directoryOf(path)) : path);
    // A folder that does not exist gives way to the current one.
    if (!isFolder(folder_)) show(current);
    SetFocus(item(name));
    ask(name, EM_SETSEL, 0, -1);
    // Comes last, so that the hook finds the controls already filled.
    startHook();
}

// ---- the list ------------------------------------------------------------------------------------------------------------

void FileWindow::show(const std::string& folder) {
    folder_ = folder;
    chosenFolder_.clear();
    entries_ = entriesOf(folder, pattern_, kind_ == Kind::folder);
    ask(list, WM_SETREDRAW, 0);
    ask(list, LB_RESETCONTENT);
    for (const Entry& entry : entries_) ask(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(entry.name.c_str()));
    ask(list, WM_SETREDRAW, 1);
    InvalidateRect(item(list), nullptr, 1);
    listFolders();
}

void FileWindow::listFolders() {   // this one, and those that it lies in
    parents_ = {folder_};
    // Ends where directoryOf gives nothing more or the same path again; without the second test a
    // root that is its own parent would loop for ever.
    for (std::string above(paths::directoryOf(folder_)); !above.empty() && above != parents_.back();
         above = paths::directoryOf(above))
        parents_.push_back(above);
    // The call gives 0 on failure, and 0 - 1 wraps to a huge number; a value too long for the
    // buffer gives at least its size. One comparison thus rules out both.
    if (char home[long_path_size]; GetEnvironmentVariableA("HOME", home, sizeof home) - 1 < sizeof home - 1)
        parents_.push_back(systemPath(home));
    ask(folders, CB_RESETCONTENT);
    for (const std::string& each : parents_)
        ask(folders, CB_ADDSTRING, 0, reinterpret_cast<intptr_t>(shownPath(each).c_str()));
    ask(folders, CB_SETCURSEL, 0);
}

void FileWindow::selectionChanged() {
    std::string names;
    int32_t count = 0;
    const auto add = [&](const Entry& entry) {
        if (entry.isFolder) return;
        names += (count++ ? " \"" : "\"") + entry.name + "\"";
    };
    chosenFolder_.clear();
    // With nothing selected the answer is negative and becomes a huge index, which the comparisons
    // with entries_.size() turn away.
    const auto caret = static_cast<size_t>(ask(list, takesSeveral() ? LB_GETCARETINDEX : LB_GETCURSEL));
    if (takesSeveral()) {
        std::vector<int32_t> selected(static_cast<size_t>(std::max<intptr_t>(ask(list, LB_GETSELCOUNT), 0)));
        ask(list, LB_GETSELITEMS, selected.size(), reinterpret_cast<intptr_t>(selected.data()));
        for (const int32_t each : selected) add(entries_[static_cast<size_t>(each)]);
    } else if (caret < entries_.size()) {
        add(entries_[caret]);
    }
    // A single file stands in the field without quotes, several as "a.txt" "b.txt", the form that
    // namesIn reads. If no file is selected, the text stays, so a name typed for saving survives a
    // click on a folder.
    if (count > 0) SetDlgItemTextA(dialog_, name, count == 1 ? unquoted(names).c_str() : names.c_str());
    if (count == 0 && caret < entries_.size() && entries_[caret].isFolder) {
        if (kind_ == Kind::folder) SetDlgItemTextA(dialog_, name, entries_[caret].name.c_str());
        chosenFolder_ = entries_[caret].name;
    }
}

// ---- the end ---------------------------------------------------------------------------------------------------------------

void FileWindow::refuse(const std::string& text) {
    MessageBoxA(dialog_, text.c_str(), controls::textOf(dialog_).c_str(), MB_OK | MB_ICONEXCLAMATION);
    SetFocus(item(name));
    ask(name, EM_SETSEL, 0, -1);
}

void FileWindow::finish(std::string result) {
    const bool several = result.find('\0') != std::string::npos;
    // One zero must fit behind a single path, two behind a list of several. Ten characters thus
    // need 11 bytes, or 12 where several may be chosen. If it does not fit, the dialog stays open.
    if (result.size() + (takesSeveral() ? 2 : 1) > record_.fileSize)
        return refuse(several ? "These are too many files at once." : "This path is too long.");
    result_ = std::move(result);
    if (!patterns_.empty()) record_.filterIndex = static_cast<uint32_t>(ask(types, CB_GETCURSEL)) + 1;
    EndDialog(dialog_, IDOK);
}

// A folder is opened in the list rather than accepted. False means that a message was shown and
// the dialog goes on.
bool FileWindow::acceptFile(const std::string& text) {
    const std::string path = insideOf(folder_, text);
    if (isFolder(path)) {
        SetDlgItemTextA(dialog_, name, "");
        show(path);
        return true;
    }
    const std::string completed = paths::withExtension(path, ending_);
    const auto exists = [](const std::string& file) { return GetFileAttributesA(file.c_str()) != UINT32_MAX; };
    if (kind_ == Kind::open && record_.flags & OFN_FILEMUSTEXIST && !exists(path) && !exists(completed))
        return refuse(text + "\nThere is no such file."), false;
    // The folder must exist for saving as well, and also when OFN_FILEMUSTEXIST is not set.
    if (!isFolder(std::string(paths::directoryOf(path)))) return refuse(text + "\nThere is no such folder."), false;
    // When opening, a file that exists exactly as typed wins over the name with the ending added;
    // a file to save takes the completed name.
    finish(kind_ == Kind::open && exists(path) ? path : completed);
    return true;
}

// Each file must exist, whatever the flags say. The result is the folder and then the names, with
// a zero between them, which is how finish recognises several.
bool FileWindow::acceptSeveral(const std::vector<std::string>& names) {
    std::string all = folder_;
    for (const std::string& each : names) {
        if (GetFileAttributesA(insideOf(folder_, each).c_str()) == UINT32_MAX)
            return refuse(each + "\nThere is no such file."), false;
        all += '\0' + each;
    }
    finish(all);
    return true;
}

// The order of the cases matters: a clicked folder comes before the text in the field, and
// patterns come before file names. When choosing a folder, an empty field means the one that is
// shown. Otherwise an empty field does nothing.
void FileWindow::accept() {
    const std::string text = textOf(name);
    const std::vector<std::string> names = namesIn(text);
    if (kind_ == Kind::folder) {
        const std::string path = names[0].empty() ? folder_ : insideOf(folder_, names[0]);
        isFolder(path) ? finish(path) : refuse(names[0] + "\nThere is no such folder.");
    } else if (!chosenFolder_.empty()) {
        show(insideOf(folder_, chosenFolder_));
    } else if (names.size() > 1 && takesSeveral()) {
        acceptSeveral(names);
    } else if (names[0].find_first_of("*?") != std::string::npos) {
        // Stays in force while the person moves through folders, until a type is chosen or another
        // pattern typed.
        pattern_ = names[0];
        show(folder_);
        ask(name, EM_SETSEL, 0, -1);   // a name comes next
    } else if (!names[0].empty()) {
        acceptFile(names[0]);
    }
}

// ---- messages --------------------------------------------------------------------------------------------------------------

void FileWindow::command(int32_t id, uint16_t what) {
    switch (id) {
    case IDOK: accept(); break;
    case IDCANCEL: EndDialog(dialog_, IDCANCEL); break;
    case up:
        // At a root the second entry may be the home folder, which does not lie above; only a
        // shorter path is taken. A copy is passed because show builds parents_ anew.
        if (parents_.size() > 1 && parents_[1].size() < folder_.size()) show(std::string(parents_[1]));
        break;
    case help_button:
        tellHook(CDN_HELP);
        if (record_.owner)
            SendMessageA(record_.owner, RegisterWindowMessageA("commdlg_help"), dialog_,
                         reinterpret_cast<intptr_t>(&record_));
        break;
    case name:
        // Text set by the program sends EN_CHANGE too. Only with the focus in the field is it
        // taken as typing, which makes the name count again instead of the clicked folder.
        if (what == EN_CHANGE && GetFocus() == item(name)) chosenFolder_.clear();
        break;
    case folders:
        if (const auto chosen = static_cast<size_t>(ask(folders, CB_GETCURSEL));
            what == CBN_SELENDOK && chosen > 0 && chosen < parents_.size())
            show(std::string(parents_[chosen]));
        break;
    case types:
        if (const auto chosen = static_cast<size_t>(ask(types, CB_GETCURSEL));
            what == CBN_SELCHANGE && chosen < patterns_.size()) {
            takeType(patterns_[chosen]);
            show(folder_);
        }
        break;
    case list:
        if (what == LBN_SELCHANGE) selectionChanged();
        if (what != LBN_DBLCLK) break;
        selectionChanged();
        if (kind_ == Kind::folder && !chosenFolder_.empty()) {   // a look into it
            // An empty field makes OK mean the folder now shown; the old name would be looked for
            // inside it.
            SetDlgItemTextA(dialog_, name, "");
            show(insideOf(folder_, chosenFolder_));
        } else {
            accept();
        }
        break;
    default: break;
    }
}

intptr_t FileWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&]() -> intptr_t {
        // A hook of the older kind sees each message first, once the dialog has begun, and a
        // result other than 0 keeps the message from the code below. At WM_INITDIALOG it gets the
        // record as value, after begin has made the controls. The answer there is 0 either way, so
        // the focus that begin set remains.
        const bool hasHook = record_.flags & OFN_ENABLEHOOK && record_.hook && !(record_.flags & OFN_EXPLORER);
        if (message == WM_INITDIALOG) begin(dialog);
        if (hasHook && dialog_)
            if (const intptr_t answer = record_.hook(
                    dialog, message, word, message == WM_INITDIALOG ? reinterpret_cast<intptr_t>(&record_) : value))
                return message == WM_INITDIALOG ? 0 : answer;
        switch (message) {
        case WM_COMMAND: command(lowHalf(static_cast<intptr_t>(word)), highHalf(static_cast<intptr_t>(word))); return 1;
        case WM_MEASUREITEM: reinterpret_cast<MEASUREITEMSTRUCT*>(value)->height = entry_height; return 1;
        case WM_DRAWITEM: {
            const auto& drawn = *reinterpret_cast<const DRAWITEMSTRUCT*>(value);
            // An empty list may ask for an item that does not exist, to show the focus; its index
            // is beyond the entries.
            if (drawn.itemId < entries_.size()) drawEntry(drawn, entries_[drawn.itemId]);
            return 1;
        }
        default: return 0;
        }
    });
}

}   // namespace

// An empty string means that the dialog was cancelled or did not end with OK.
std::string showFileWindow(Kind kind, OPENFILENAMEA& record) {
    const auto window = std::make_unique<FileWindow>(kind, record);
    return dialogs::runDialog(file_dialog, record.owner, *window) == IDOK ? window->result() : std::string();
}

}   // namespace platform::choosing
