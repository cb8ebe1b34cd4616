// "Paste Special": in which form the clipboard's data is taken, and whether it stays linked to where it came from.

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;
using embedding::utf8Text;

namespace {

constexpr uint16_t paste_dialog = 60031;
enum Control : int32_t { source_name = 1200, as_copy, as_link, list, as_icon, result_text };

bool isThere(IDataObject* data, FORMATETC format) {
    return callOutside(E_UNEXPECTED, [&] { return data->QueryGetData(&format); }) == S_OK;
}

ObjectDescriptor descriptorOf(IDataObject* data) {
    ObjectDescriptor descriptor;
    const FORMATETC format{RegisterClipboardFormatA("Object Descriptor"), DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    STGMEDIUM got;
    if (callOutside(E_UNEXPECTED, [&] { return data->GetData(&format, &got); }) >= 0 && got.kind == TYMED_HGLOBAL)
        readObjectDescriptor(got.memory, &descriptor);
    ReleaseStgMedium(&got);
    return descriptor;
}

class PasteWindow {
public:
    PasteWindow(OLEUIPASTESPECIAL& choice, IDataObject* data)
        : choice_(choice), data_(data), descriptor_(descriptorOf(data)), type_(utf8Text(descriptor_.type.c_str())) {
        canLink_ = OleQueryLinkFromData(data) == S_OK;
        isLink_ = canLink_ && (choice.wantsLink || entriesFor(false).empty());
    }

    bool offersAnything() const { return !entriesFor(isLink_).empty(); }
    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);

private:
    // Forms that would give the same object appear once.
    std::vector<uint32_t> entriesFor(bool isLink) const {
        std::vector<uint32_t> entries;
        std::vector<std::string> names;
        for (uint32_t i = 0; i < choice_.entryCount; ++i) {
            const OLEUIPASTEENTRY& entry = choice_.entries[i];
            const bool fits = isLink ? canLink_ && entry.flags & OLEUIPASTE_LINKANYTYPE : isThere(data_, entry.format);
            std::string name = textOf(entry.formatName);
            if (!fits || std::ranges::find(names, name) != names.end()) continue;
            entries.push_back(i);
            names.push_back(std::move(name));
        }
        return entries;
    }
    std::string textOf(const char16_t* pattern) const {
        std::string text = utf8Text(pattern);
        const size_t place = text.find("%s");
        if (place != text.npos) text.replace(place, 2, type_.empty() ? "Object" : type_);
        return text;
    }
    void fill();
    void explain() const;
    void finish();
    intptr_t tell(int32_t id, uint32_t message, intptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, static_cast<uintptr_t>(word), value);
    }

    OLEUIPASTESPECIAL& choice_;
    IDataObject* const data_;
    const ObjectDescriptor descriptor_;
    const std::string type_;
    bool canLink_, isLink_;
    HWND dialog_ = 0;
};

void PasteWindow::fill() {
    tell(list, LB_RESETCONTENT);
    for (const uint32_t entry : entriesFor(isLink_)) {
        const std::string name = textOf(choice_.entries[entry].formatName);
        tell(list, LB_SETITEMDATA, tell(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(name.c_str())), entry);
    }
    tell(list, LB_SETCURSEL, 0);
    explain();
}

void PasteWindow::explain() const {
    const std::string name = type_.empty() ? "the object" : type_;
    const bool isIcon = IsDlgButtonChecked(dialog_, as_icon);
    std::string text = isLink_ ? "Inserts a picture of " + name + ", which changes with the file that it comes from."
                               : "Inserts " + name + ", so that you may work with it where it is.";
    if (isIcon) text += " It is shown as an icon.";
    SetDlgItemTextA(dialog_, result_text, text.c_str());
}

void PasteWindow::finish() {
    const intptr_t place = tell(list, LB_GETCURSEL);
    choice_.chosenEntry = place < 0 ? 0 : static_cast<uint32_t>(tell(list, LB_GETITEMDATA, place));
    choice_.isLink = isLink_;
    if (IsDlgButtonChecked(dialog_, as_icon))
        choice_.icon = OleGetIconOfClass(descriptor_.classId, type_.empty() ? nullptr : descriptor_.type.c_str(), 1);
}

intptr_t PasteWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    if (message == WM_INITDIALOG) {
        dialog_ = dialog;
        const std::string source = utf8Text(descriptor_.source.c_str());
        SetDlgItemTextA(dialog, source_name, source.empty() ? "Unknown" : source.c_str());
        EnableWindow(GetDlgItem(dialog, as_copy), !entriesFor(false).empty());
        EnableWindow(GetDlgItem(dialog, as_link), !entriesFor(true).empty());
        CheckDlgButton(dialog, isLink_ ? as_link : as_copy, BST_CHECKED);
        fill();
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    const int32_t id = lowHalf(static_cast<intptr_t>(word)), code = highHalf(static_cast<intptr_t>(word));
    switch (id) {
    case as_copy:
    case as_link:
        isLink_ = id == as_link;
        fill();
        return 1;
    case as_icon: explain(); return 1;
    case list:
        if (code != LBN_DBLCLK) return 1;
        [[fallthrough]];
    case IDOK: finish(); return EndDialog(dialog, IDOK);
    case IDCANCEL: return EndDialog(dialog, IDCANCEL);
    default: return 0;
    }
}

}   // namespace

uint32_t OleUIPasteSpecial(OLEUIPASTESPECIAL* choice) {
    if (!choice || !choice->entries || !choice->entryCount) return OLEUI_ERR;
    Counted<IDataObject> data(choice->data);
    if (!data && OleGetClipboard(data.out()) < 0) return OLEUI_ERR;
    return withinMemory(OLEUI_ERR, [&] {
        const auto window = std::make_unique<PasteWindow>(*choice, data.get());
        if (!window->offersAnything()) return OLEUI_ERR;
        if (!canShowBoxes()) return OLEUI_CANCEL;
        const intptr_t answer = dialogs::runDialog(paste_dialog, choice->owner, *window);
        if (answer == IDCANCEL) return OLEUI_CANCEL;
        if (answer != IDOK) return OLEUI_ERR;
        choice->chosenData = data.detach();
        return OLEUI_OK;
    });
}
