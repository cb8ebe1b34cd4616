// "Links": what the links of a window lead to, and when they are brought up to date.
//
// The list has the number of each link as its item's value, and asks the container anew after each change.

#include <algorithm>
#include <memory>
#include <string>

#include "platform/components.h"
#include "platform/counted.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;
using embedding::wideText;

namespace {

constexpr uint16_t links_dialog = 60030;
// Numbered on from 1100, so cancel_link is 1107. These are the ids by which the dialog's controls
// are addressed; a name put in between moves those behind it.
enum Control : int32_t {
    list = 1100,
    automatic,
    manual,
    message_line,
    update,
    open_source,
    change_source,
    cancel_link
};

template <class Call>
HRESULT ask(Call call) {
    return callOutside(E_UNEXPECTED, call);
}

// Lives as long as the dialog is shown and holds the container for that time. It keeps no copy of
// the links: the list's items have their numbers, and texts and options are asked for when needed.
// dialog_ is 0 until WM_INITDIALOG, so nothing that uses tell() may run earlier.
class LinksWindow {
public:
    LinksWindow(IOleUILinkContainer* links, uint32_t flags) : links_(links), flags_(flags) {}
    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);

private:
    void fill();
    void showChosen() const;
    void command(int32_t id);
    void changeSource(uint32_t link);
    // 0 means that nothing is chosen. It can't be mistaken for a link, because 0 is also what
    // GetNextLink() gives at the end.
    uint32_t chosen() const {
        const intptr_t place = tell(list, LB_GETCURSEL);
        return place < 0 ? 0 : static_cast<uint32_t>(tell(list, LB_GETITEMDATA, place));
    }
    intptr_t tell(int32_t id, uint32_t message, intptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, static_cast<uintptr_t>(word), value);
    }

    const Counted<IOleUILinkContainer> links_;
    const uint32_t flags_;
    HWND dialog_ = 0;
};

struct LinkTexts {
    std::string name, type;
    uint32_t fileLength = 0;
};
LinkTexts textsOf(IOleUILinkContainer& links, uint32_t link) {
    BSTR name = nullptr, type = nullptr;
    LinkTexts texts;
    ask([&] { return links.GetLinkSource(link, &name, &texts.fileLength, nullptr, &type, nullptr, nullptr); });
    texts.name = takeUtf8(name);
    texts.type = takeUtf8(type);
    return texts;
}

uint32_t optionOf(IOleUILinkContainer& links, uint32_t link) {
    // Stays 0 if the container fails to answer, which is neither of the two options, so
    // showChosen() then checks neither button.
    uint32_t option = 0;
    ask([&] { return links.GetLinkUpdateOptions(link, &option); });
    return option;
}

void LinksWindow::fill() {
    // The choice is kept by its place, not by its link: when the second of three links is
    // cancelled, the former third is chosen next. At first nothing is chosen, and the -1 becomes
    // the first place.
    const intptr_t before = tell(list, LB_GETCURSEL);
    tell(list, LB_RESETCONTENT);
    // 0 asks for the first link, and 0 as the answer ends the loop.
    for (uint32_t link = 0; (link = links_->GetNextLink(link));) {
        const LinkTexts texts = textsOf(*links_.get(), link);
        const std::string line = texts.name + '\t' + texts.type;
        // A list that sorts may put the line elsewhere than at the end, so the number is stored at
        // the place that is returned.
        const intptr_t place = tell(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(line.c_str()));
        tell(list, LB_SETITEMDATA, place, link);
    }
    tell(list, LB_SETCURSEL, std::max<intptr_t>(before, 0));
    showChosen();
}

// Reads the option back from the container instead of trusting the click, so a change that was
// refused shows the old setting again. Without a chosen link both marks are cleared and the
// buttons disabled.
void LinksWindow::showChosen() const {
    const uint32_t link = chosen(), option = link ? optionOf(*links_.get(), link) : 0;
    CheckDlgButton(dialog_, automatic, option == OLEUPDATE_ALWAYS);
    CheckDlgButton(dialog_, manual, option == OLEUPDATE_ONCALL);
    for (const int32_t id : {automatic, manual, update, open_source, change_source, cancel_link})
        EnableWindow(GetDlgItem(dialog_, id), link && (id != cancel_link || !(flags_ & ELF_DISABLECANCELLINK)));
}

void LinksWindow::changeSource(uint32_t link) {
    const LinkTexts texts = textsOf(*links_.get(), link);
    const std::string item = texts.name.substr(std::min<size_t>(texts.fileLength, texts.name.size()));
    char file[path_size] = "";
    OPENFILENAMEA choice{};
    choice.owner = dialog_;
    // Pairs of a name and a pattern, each ended by a zero; the literal's own terminator is the
    // second zero that closes the list.
    choice.filter = "All Files (*.*)\0*.*\0";
    choice.filterIndex = 1;
    choice.file = file;
    choice.fileSize = sizeof file;
    choice.title = "Change Source";
    choice.flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY;
    if (!GetOpenFileNameA(&choice)) return;
    const std::u16string name = wideText(file + item);
    // Tells the container where the file ends in the joined name: "D:\b.ods" with the item
    // "!Sheet1" makes 15 units, of which 8 are the file. Counted after widening, since one
    // character can take several bytes in UTF-8.
    const auto length = static_cast<uint32_t>(wideText(file).size());
    uint32_t eaten = 0;
    const HRESULT result = ask([&] { return links_->SetLinkSource(link, name.c_str(), length, &eaten, 1); });
    // Here S_FALSE counts as a refusal as well, unlike in command(), where only negative results
    // do.
    if (result != S_OK) SetDlgItemTextA(dialog_, message_line, "No program offers this file, or that part of it.");
    fill();
}

void LinksWindow::command(int32_t id) {
    const uint32_t link = chosen();
    if (!link) return;
    // Cleared before each command, so that the message of an earlier failure doesn't seem to
    // belong to this one.
    SetDlgItemTextA(dialog_, message_line, "");
    HRESULT result = S_OK;
    switch (id) {
    case automatic:
    case manual:
        result = ask(
            [&] { return links_->SetLinkUpdateOptions(link, id == automatic ? OLEUPDATE_ALWAYS : OLEUPDATE_ONCALL); });
        break;
    case update: result = ask([&] { return links_->UpdateLink(link, 1, 0); }); break;
    case open_source: result = ask([&] { return links_->OpenLinkSource(link); }); break;
    // Returns at once, because changeSource() writes its own message and fills the list itself.
    case change_source: return changeSource(link);
    case cancel_link: result = ask([&] { return links_->CancelLink(link); }); break;
    default: return;
    }
    if (result < 0) SetDlgItemTextA(dialog_, message_line, "The source of this link can't be reached.");
    // Cancelling can take a link out of the container's sequence, so the list is built anew; after
    // the others the buttons are enough.
    if (id == cancel_link)
        fill();
    else
        showChosen();
}

intptr_t LinksWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    if (message == WM_INITDIALOG) {
        // Must come before anything else here, as tell() sends to this window.
        dialog_ = dialog;
        const int32_t stop = 170;   // dialog units
        // Lines up the types, which fill() puts behind a tab. The list reads the number during the
        // call, so a local one will do.
        tell(list, LB_SETTABSTOPS, 1, reinterpret_cast<intptr_t>(&stop));
        fill();
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    const int32_t id = lowHalf(static_cast<intptr_t>(word));
    // Changes are made as soon as they are chosen, so there is nothing to take back and both
    // buttons end alike. OleUIEditLinks() takes any other result as an error.
    if (id == IDOK || id == IDCANCEL) return EndDialog(dialog, IDOK);
    if (id != list)
        command(id);
    else if (highHalf(static_cast<intptr_t>(word)) == LBN_SELCHANGE)
        showChosen();
    return 1;
}

}   // namespace

uint32_t OleUIEditLinks(HWND owner, IOleUILinkContainer* links, uint32_t flags) {
    if (!links) return OLEUI_ERR;
    if (!canShowBoxes()) return OLEUI_CANCEL;
    return withinMemory(OLEUI_ERR, [&] {
        const auto window = std::make_unique<LinksWindow>(links, flags);
        return dialogs::runDialog(links_dialog, owner, *window) == IDOK ? OLEUI_OK : OLEUI_ERR;
    });
}

bool OleUIUpdateLinks(IOleUILinkContainer* links) {
    if (!links) return false;
    // Updating runs code from outside that may release the container, so it is held until the end.
    const Counted<IOleUILinkContainer> held(links);
    const HCURSOR before = SetCursor(systemCursor(IDC_WAIT));
    bool areAllDone = true;
    ask([&] {
        // One failure doesn't stop the rest: if the second of three links can't be updated, the
        // third still is, and the result is false. Links that are updated by hand are passed over
        // and don't count, so a container without automatic ones gives true.
        for (uint32_t link = 0; (link = links->GetNextLink(link));)
            if (optionOf(*links, link) == OLEUPDATE_ALWAYS)
                areAllDone &= ask([&] { return links->UpdateLink(link, 0, 0); }) >= 0;
        return S_OK;
    });
    SetCursor(before);
    return areAllDone;
}
