// Controls and the clipboard.
//
// What is pasted is made first, and only then takes the old object's place: a clipboard that has nothing but text destroys no document.

#include "ole/controls/copied_object.h"
#include "ole/controls/site_calls.h"
#include "ole/dialogs/icon_metafile.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace ole;
using platform::Counted;

namespace {

int32_t create(KZROICONTROL& control, bool isLink) {
    Counted<IDataObject> data;
    if (OleGetClipboard(data.out()) < 0) return no_clipboard;
    // Compared with S_OK and not just tested for success: OLE_S_STATIC is a success code as well,
    // but means that there is only a static picture to make.
    const HRESULT isThere = isLink ? OleQueryLinkFromData(data.get()) : OleQueryCreateFromData(data.get());
    return isThere == S_OK ? control.createFromData(data.get(), isLink) : int32_t{nothing_to_paste};
}

}   // namespace

int32_t KZROICONTROL::clipboardCut() {
    const HeldControl held(*this);
    // The object is cleared only after the copy has reached the clipboard, so a refused copy loses
    // nothing.
    const int32_t failed = clipboardCopy();
    if (!failed) clear();
    return failed;
}

int32_t KZROICONTROL::clipboardCopy() {
    Counted<IDataObject> copy;
    if (const int32_t failed = copyObject(*this, CopyFor::clipboard, &copy)) return failed;
    // The clipboard takes a reference of its own, so the copy lives on after this one is let go.
    return OleSetClipboard(copy.get()) < 0 ? int32_t{clipboard_refused} : done;
}

int32_t KZROICONTROL::clipboardPaste() {
    return create(*this, false);
}

int32_t KZROICONTROL::clipboardPasteLink() {
    return create(*this, true);
}

// Lets the user choose between embedding and linking, and answers 1 if the user cancels. Held from
// the start, because the dialog handles messages while it is open and other code can run
// meanwhile.
int32_t KZROICONTROL::clipboardPasteSpecial(const ROIPASTEINFO& info) {
    const HeldControl held(*this);
    OLEUIPASTESPECIAL dialog;
    Counted<IDataObject> data;
    if (OleGetClipboard(data.out()) < 0) return nothing_to_paste;
    const auto entry = [](const char* format, uint32_t media, uint32_t flags) {
        return OLEUIPASTEENTRY{
            {RegisterClipboardFormatA(format), DVASPECT_CONTENT, -1, media}, u"%s", u"%s", OLEUIPASTE_PASTE | flags};
    };
    const OLEUIPASTEENTRY entries[] = {entry("Object Descriptor", TYMED_HGLOBAL, 0),
                                       entry("Embedded Object", TYMED_ISTORAGE, 0),
                                       entry("Link Source", TYMED_HGLOBAL, OLEUIPASTE_LINKANYTYPE),
                                       entry("Link Source Descriptor", TYMED_HGLOBAL, OLEUIPASTE_LINKANYTYPE)};
    dialog.owner = info.owner;
    dialog.data = data.get();
    dialog.entries = entries;
    dialog.entryCount = std::size(entries);
    const uint32_t answer = OleUIPasteSpecial(&dialog);
    becomeCurrent();
    // Paints at once what the dialog had covered, before the object is made, which can take a
    // while.
    UpdateWindow(info.owner);
    // The chosen data and the icon are taken over before the answer is looked at, so that they are
    // let go on the early returns too.
    Counted<IDataObject> chosen;
    *chosen.out() = dialog.chosenData;
    IconPicture icon(dialog.icon);
    if (answer != OLEUI_OK) return answer == OLEUI_CANCEL ? 1 : int32_t{paste_dialog_failed};
    const int32_t failed = createFromData(chosen.get(), dialog.isLink);
    // The icon is handed over only when there is an object to show it for; otherwise it stays with
    // the local and ends with it.
    return failed || !object || !icon.get() ? failed : setIcon(icon.release());
}
