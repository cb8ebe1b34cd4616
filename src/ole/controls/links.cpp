// A linked object's file: which it is, when it is read anew, and what is said when it isn't there.

#include "ole/controls/control.h"
#include "ole/controls/sites.h"
#include "platform/components.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;

namespace {

constexpr uint16_t broken_link_dialog = 32241;
constexpr int32_t show_links = 2133;   // its second button

struct BrokenLink {   // ends with the button that was pressed
    // The low half of `word` is the button's number, which becomes the result of the dialog:
    // pressing the second button makes `runDialog` return 2133. Other messages get 0 and are left
    // to the usual handling.
    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t) const {
        return message == WM_COMMAND && EndDialog(dialog, platform::lowHalf(static_cast<intptr_t>(word)));
    }
};

}   // namespace

// A nonzero option means that the link is updated only on request, zero that it follows its file.
void KZROICONTROL::setLinkUpdate() {
    if (const Counted<IOleLink> own = link)
        own->SetUpdateOptions(linkUpdateOption ? OLEUPDATE_ONCALL : OLEUPDATE_ALWAYS);
}

// Only a link that follows its file is brought up to date at once. One that waits for a request is
// left as it is and can't raise a dialog here.
int32_t KZROICONTROL::setUpLink() {
    return linkUpdateOption ? int32_t{done} : updateLinksDialog();
}

// Updates the links and, if that fails and boxes may be shown, offers the dialog in which they can
// be edited. A failed update still returns `done`; an error comes back only if the control has no
// window to give.
int32_t KZROICONTROL::updateLinksDialog() {
    if (!link) return done;
    const HeldControl held(*this);
    HWND window = 0;
    if (const int32_t failed = controlWindow(&window)) return failed;
    IOleUILinkContainer* const links = objectSite->links();
    const bool areUpdated = OleUIUpdateLinks(links);
    becomeCurrent();
    if (areUpdated || !platform::canShowBoxes()) return done;
    const auto box = std::make_unique<BrokenLink>();
    // Any other button just closes the box. The editing dialog opens without the means to cancel a
    // link.
    if (platform::dialogs::runDialog(broken_link_dialog, window, *box) == show_links)
        OleUIEditLinks(window, links, ELF_DISABLECANCELLINK);
    becomeCurrent();
    return done;
}

// ---- for the dialogs

HRESULT KZROICONTROL::setLinkUpdateOptions(uint32_t option) {
    const Counted<IOleLink> own = link;
    return own ? own->SetUpdateOptions(option) : E_FAIL;
}

HRESULT KZROICONTROL::getLinkUpdateOptions(uint32_t* out) {
    const Counted<IOleLink> own = link;
    return own ? own->GetUpdateOptions(out) : E_FAIL;
}

// The name has the file, then, behind a character between them, the item.
HRESULT KZROICONTROL::setLinkSource(const char16_t* name, uint32_t fileLength, uint32_t* eaten, bool validate) {
    const Counted<IOleLink> own = link;
    if (!own || !name) return E_FAIL;
    const std::u16string_view whole(name);
    // For `C:\a.doc!Part` with a `fileLength` of 8, the file is the first 8 characters, the ninth
    // is skipped whatever it is, and the item is `Part`. A length at or beyond the end takes the
    // whole name as the file and leaves the item empty.
    const std::u16string file(whole.substr(0, fileLength)),
        item(whole.size() > file.size() ? whole.substr(file.size() + 1) : whole.substr(0, 0));
    if (eaten) *eaten = static_cast<uint32_t>(whole.size());
    GUID classId = IID_NULL;
    // Without `validate` the earlier finding stays, and the result at the end rests on it. If no
    // class is found, the link is still set, with the null class.
    if (validate) inPlace.isSourceAvailable = GetClassFile(file.c_str(), &classId) >= 0;
    const HRESULT result =
        callOutside(E_UNEXPECTED, [&] { return own->SetSource(file.c_str(), item.c_str(), classId); });
    if (result < 0) return result;
    if (validate && inPlace.isSourceAvailable && !item.empty())   // only its program knows the item
        inPlace.isSourceAvailable = callOutside(E_UNEXPECTED, [&] { return own->Update(); }) >= 0;
    becomeCurrent();
    // S_FALSE means that the link was set but its source wasn't found.
    return inPlace.isSourceAvailable ? S_OK : S_FALSE;
}

HRESULT KZROICONTROL::getLinkSource(BSTR* name, uint32_t* fileLength, BSTR* fullType, BSTR* shortType,
                                    int32_t* isAvailable, int32_t* isSelected) {
    const Counted<IOleLink> own = link;
    const Counted<IOleObject> linked = object;
    if (!own || !linked) return E_FAIL;
    if (isAvailable) *isAvailable = inPlace.isSourceAvailable;
    if (isSelected) *isSelected = inPlace.selection.has_value();
    BSTR fileText = nullptr, itemText = nullptr;
    const HRESULT result = own->GetSource(&fileText, &itemText);
    std::u16string whole(fileText ? fileText : u"");
    const std::u16string item(itemText ? itemText : u"");
    // Freed before the result is tested, so that a failure leaks nothing; SysFreeString accepts
    // null.
    SysFreeString(fileText);
    SysFreeString(itemText);
    if (result < 0) return result;
    // Taken before the item is added, so that `setLinkSource` can split the name again: `C:\a.doc`
    // and `Part` give `C:\a.doc!Part` with a length of 8.
    if (fileLength) *fileLength = static_cast<uint32_t>(whole.size());
    if (!item.empty()) whole += u'!' + item;
    if (fullType) callOutside(E_UNEXPECTED, [&] { return linked->GetUserType(USERCLASSTYPE_FULL, fullType); });
    if (shortType) callOutside(E_UNEXPECTED, [&] { return linked->GetUserType(USERCLASSTYPE_SHORT, shortType); });
    if (name) *name = SysAllocString(whole.c_str());
    return name && !*name ? E_OUTOFMEMORY : S_OK;
}

HRESULT KZROICONTROL::updateLink() {
    const Counted<IOleLink> own = link;
    const Counted<IOleObject> linked = object;
    if (!own || !linked) return E_FAIL;
    const HRESULT result =
        callOutside(E_UNEXPECTED, [&] { return linked->IsUpToDate() == S_OK ? S_OK : linked->Update(); });
    // A link found current counts as available too, without its file being read.
    inPlace.isSourceAvailable = result >= 0;
    becomeCurrent();
    return result;
}

HRESULT KZROICONTROL::cancelLink() {
    const Counted<IOleLink> own = link;
    return own ? callOutside(E_UNEXPECTED, [&] { return own->SetSource(nullptr, nullptr, IID_NULL); }) : E_FAIL;
}
