// The dialogs of objects as a person uses them, and menus that an object shares with its window.

#include "control_site.h"
#include "dialog_steps.h"
#include "ole/application.h"
#include "toolkit/list_controls.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"

using platform::Counted;
using platform::query;

namespace {

// Plays a document with at most one link. A test sets its state through the public members and
// sees there what the dialog did to it.
class Links final : public platform::CountedObject<Links, IOleUILinkContainer> {
public:
    uint32_t option = OLEUPDATE_ALWAYS;
    int32_t updates = 0;
    bool isThere = true, isReachable = false;

    // 0 asks for the first link and gets 1, the only one. Asking for the one after 1 gives 0,
    // which ends the list, as does 0 at once when `isThere` is false.
    uint32_t GetNextLink(uint32_t link) override { return link == 0 && isThere; }
    HRESULT SetLinkUpdateOptions(uint32_t, uint32_t given) override { return option = given, S_OK; }
    HRESULT GetLinkUpdateOptions(uint32_t, uint32_t* out) override { return *out = option, S_OK; }
    HRESULT SetLinkSource(uint32_t, const char16_t*, uint32_t, uint32_t*, int32_t) override { return S_FALSE; }
    // `*length` covers the file only: "/größe.note" has 11 characters, and "!1" behind it names
    // the part inside. The outputs without a name here aren't filled.
    HRESULT GetLinkSource(uint32_t, BSTR* name, uint32_t* length, BSTR*, BSTR* shortType, int32_t*, int32_t*) override {
        *name = SysAllocStringUtf8("/größe.note!1");
        *length = 11;
        if (shortType) *shortType = SysAllocStringUtf8("Note");
        return S_OK;
    }
    HRESULT OpenLinkSource(uint32_t) override { return S_OK; }
    // Failed attempts count as well.
    HRESULT UpdateLink(uint32_t, int32_t, int32_t) override { return ++updates, isReachable ? S_OK : E_FAIL; }
    // Makes the list empty from the next GetNextLink on.
    HRESULT CancelLink(uint32_t) override { return isThere = false, S_OK; }
};

TEST_F(EmbeddingDialogs, ChangeLinks) {
    // Counts up from 1100 to 1107 and has to follow the numbers of the dialog's controls.
    enum : int32_t { list = 1100, automatic, manual, message_line, update, open_source, change_source, cancel_link };
    Links links;
    steps = {[&] {
                 EXPECT_EQ(line(list), "/größe.note!1\tNote");
                 EXPECT_TRUE(IsDlgButtonChecked(dialog, automatic));
                 press(manual);
                 // The choice reaches the container at once, before OK is pressed.
                 EXPECT_EQ(links.option, OLEUPDATE_ONCALL);
                 // `isReachable` is false, so UpdateLink fails and the dialog has to say so. This
                 // is the first of the two updates counted at the end.
                 press(update);
                 EXPECT_EQ(textOf(message_line), "The source of this link can't be reached.");
                 press(cancel_link);
                 // The dialog must ask for the links again after cancelling; with none left, its
                 // buttons have nothing to act on.
                 EXPECT_EQ(SendDlgItemMessageA(dialog, list, LB_GETCOUNT, 0, 0), 0);
                 EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, update)));
             },
             [] { press(IDOK); }};
    EXPECT_EQ(OleUIEditLinks(owner_, &links, 0), OLEUI_OK);
    // Cancelling in the dialog had removed the link.
    links.isThere = true;
    // `option` is still OLEUPDATE_ONCALL from the dialog, so success here means that UpdateLink
    // wasn't called.
    EXPECT_TRUE(OleUIUpdateLinks(&links));   // a manual one isn't asked
    links.option = OLEUPDATE_ALWAYS;
    EXPECT_FALSE(OleUIUpdateLinks(&links));
    // One from the button and one from the automatic link just above.
    EXPECT_EQ(links.updates, 2);
}

// Whose file has gone keeps its last picture, and the person may say where it is now.
TEST_F(EmbeddingDialogs, TellOfFilesThatCantBeReached) {
    enum : int32_t { list = 1100, cancel_link = 1107, show_links = 2133 };
    file("here.note", "255\n");
    const std::string name = folder() + "/here.note";
    // The control lives in the block below, so it's gone before KZROI_Term runs.
    KZROI_Init();
    {
        const PlacedControl control;
        // The steps are run by the procedure of this window when a dialog it owns is idle.
        control.place->window = owner_;
        ROIINSERTINFO info;
        info.file = name.c_str();
        info.isLink = true;
        // `steps` is empty here, so there is nothing prepared for a dialog at this point.
        ASSERT_EQ(KZROI_ControlInsert(control.get(), &info), 0);   // up to date: nothing is said
        std::remove(name.c_str());
        // The first time the message is only closed, and the link stays as it is.
        steps = {[] { press(IDOK); }};
        EXPECT_EQ(control->updateLinksDialog(), 0);
        // This button leads from the message to the list of links. The second step then runs in
        // that new dialog, because `dialog` is set anew before each step.
        steps = {[] { press(show_links); },
                 [&] {
                     EXPECT_TRUE(line(list).starts_with(name));
                     EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, cancel_link)));
                     press(IDOK);
                 }};
        EXPECT_EQ(control->updateLinksDialog(), 0);
        // Shows that the second dialog really opened; otherwise its step would still be waiting.
        EXPECT_TRUE(steps.empty());
        // 255 from the file is 0x0000FF, still there although the file has gone.
        EXPECT_EQ(control.color(), 0x0000FFu);
    }
    KZROI_Term();
}

// The copy of an object in the clipboard: its storage and a description.
class Offer final : public platform::CountedObject<Offer, IDataObject> {
public:
    explicit Offer(IStorage* storage) : storage_(storage) {}

    HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) override {
        // Asking QueryGetData first keeps the two methods from disagreeing about what is offered.
        if (QueryGetData(format) != S_OK) return DV_E_FORMATETC;
        if (format->media == TYMED_ISTORAGE) {
            STGMEDIUM given;
            // `given` only lends the storage for this call and isn't released here; `storage_`
            // keeps its own reference.
            given.kind = TYMED_ISTORAGE;
            given.storage = storage_.get();
            return OleDuplicateMedium(&given, format->format, out);
        }
        platform::ObjectDescriptor descriptor;
        descriptor.classId = note_class;
        descriptor.type = u"Note";
        descriptor.source = u"größe.note";
        out->kind = TYMED_HGLOBAL;
        out->memory = platform::makeObjectDescriptor(descriptor);
        return S_OK;
    }
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT QueryGetData(const FORMATETC* format) override {
        // The object itself comes only as a storage, while the description is accepted for any
        // medium. "Link Source" is missing, which is why the test below finds linking disabled.
        const bool isThere =
            (format->format == RegisterClipboardFormatA("Embed Source") && format->media == TYMED_ISTORAGE) ||
            format->format == RegisterClipboardFormatA("Object Descriptor");
        return isThere ? S_OK : DV_E_FORMATETC;
    }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return E_NOTIMPL; }
    HRESULT EnumFormatEtc(uint32_t, IEnumFORMATETC**) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(uint32_t) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) override { return E_NOTIMPL; }

private:
    Counted<IStorage> storage_;
};

// Follows a colour through the clipboard: it's set on one object, saved, offered, chosen in the
// dialog and read from a second object in another storage.
TEST_F(EmbeddingDialogs, PasteAsTheObjectThatWasCopied) {
    const Counted<IStorage> place = storage(), copy = storage();
    Counted<IOleObject> object, pasted;
    ASSERT_EQ(OleCreate(note_class, nullptr, place.get(), object.out()), S_OK);
    // OleCreate made this Note, so `newest` is the object behind `object`.
    Note::newest->setColor(0x00FF00);
    // The offer hands out the storage and not the running object, so the colour has to be written
    // there first.
    ASSERT_EQ(OleSave(query<IPersistStorage>(object.get()).get(), place.get(), 1), S_OK);
    Offer offer(place.get());

    const OLEUIPASTEENTRY entries[] = {
        {{RegisterClipboardFormatA("Object Descriptor"), 1, -1, TYMED_HGLOBAL}, u"%s", u"%s", OLEUIPASTE_PASTE},
        {{RegisterClipboardFormatA("Embed Source"), 1, -1, TYMED_ISTORAGE}, u"%s", u"%s", OLEUIPASTE_PASTE},
        {{RegisterClipboardFormatA("Link Source"), 1, -1, TYMED_HGLOBAL}, u"%s", u"%s", OLEUIPASTE_LINKANYTYPE}};
    OLEUIPASTESPECIAL choice{owner_, &offer, entries, std::size(entries)};
    // Cancelling comes first, while `choice` is fresh, to see that no data is left to release.
    steps = {[] { press(IDCANCEL); }};
    EXPECT_EQ(OleUIPasteSpecial(&choice), OLEUI_CANCEL);
    EXPECT_EQ(choice.chosenData, nullptr);
    steps = {[] {
                 EXPECT_EQ(textOf(1200), "größe.note");
                 // Two of the three entries are on offer, but only the object itself makes a line;
                 // the descriptor just supplies its texts.
                 EXPECT_EQ(SendDlgItemMessageA(dialog, 1203, LB_GETCOUNT, 0, 0), 1);
                 EXPECT_EQ(line(1203), "Note");
                 EXPECT_FALSE(IsWindowEnabled(GetDlgItem(dialog, 1202)));   // nothing to link to
                 // Asks for display as an icon, which is why `choice.icon` is expected below.
                 press(1204);
             },
             [] { press(IDOK); }};
    ASSERT_EQ(OleUIPasteSpecial(&choice), OLEUI_OK);
    EXPECT_NE(choice.icon, 0u);
    // The picture belongs to the caller once the dialog has ended with OK.
    OleFreeMetafilePict(choice.icon);
    EXPECT_EQ(OleCreateFromData(choice.chosenData, nullptr, copy.get(), pasted.out()), S_OK);
    // Gives back the reference that came with the choice, after its last use.
    choice.chosenData->Release();
    EXPECT_EQ(colorOf(pasted.get()), 0x00FF00u);
}

// Both sides may have the same numbers for their commands.
TEST_F(EmbeddingDialogs, CommandsOfASharedMenuGoToWhoseTheyAre) {
    // Has the same window class as `owner_`, so only the window of a message tells the two sides
    // apart.
    const HWND object = CreateWindowExA(0, "owner", "", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100, 0, 0, nullptr, nullptr);
    const HMENU bar = CreateMenu(), file = CreatePopupMenu(), edit = CreatePopupMenu(), below = CreatePopupMenu();
    AppendMenuA(file, MF_STRING, 7, "Save");
    // The same number as "Save", on purpose: the number alone can't decide who gets the command.
    AppendMenuA(below, MF_STRING, 7, "Bold");
    AppendMenuA(edit, MF_POPUP, below, "Font");
    AppendMenuA(bar, MF_POPUP, file, "File");
    AppendMenuA(bar, MF_POPUP, edit, "Edit");
    // The groups belong in turn to the container and the object. The first popup, "File", is
    // therefore the container's and the second, "Edit", the object's.
    const OLEMENUGROUPWIDTHS widths{{1, 1, 0, 0, 0, 0}};
    const HOLEMENU descriptor = OleCreateMenuDescriptor(bar, &widths);
    // Compared at the end: after the descriptor is taken away, the window must have its old
    // procedure again.
    const auto before = GetWindowLongA(owner_, GWL_WNDPROC);
    ASSERT_EQ(OleSetMenuDescriptor(descriptor, owner_, object), S_OK);
    // Plays the choice of item 7 in `menu` and returns the window that got the command last.
    const auto choose = [&](HMENU menu) {
        std::vector<HWND> got;
        for (const auto& seen : testing_platform::messagesOf(0, [&] {
                 SendMessageA(owner_, WM_MENUSELECT, 7, static_cast<intptr_t>(menu));
                 // This is the message for a closed menu. It arrives before the command, so the
                 // menu selected before it must still be remembered.
                 SendMessageA(owner_, WM_MENUSELECT, 0xFFFF0000, 0);
                 // Carries the number 7 but no menu, so the side can only come from the earlier
                 // selection.
                 SendMessageA(owner_, WM_COMMAND, 7, 0);
             }))
            if (seen.message == WM_COMMAND) got.push_back(seen.window);
        // The command is sent to `owner_` first and may be passed on, so the last receiver is the
        // one that counts.
        return got.back();
    };
    // "Font" lies inside "Edit", and a menu further down belongs to the same side as the one in
    // the bar.
    EXPECT_EQ(choose(below), object);
    EXPECT_EQ(choose(file), owner_);
    EXPECT_EQ(OleSetMenuDescriptor(0, owner_, 0), S_OK);
    EXPECT_EQ(choose(below), owner_);
    EXPECT_EQ(GetWindowLongA(owner_, GWL_WNDPROC), before);
    EXPECT_EQ(OleDestroyMenuDescriptor(descriptor), S_OK);
    // Destroys the popups too, as they were attached to the bar.
    DestroyMenu(bar);
    DestroyWindow(object);
}

constexpr GUID page_class = {0x5A3D1F01, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 8}};

// A page that acts by itself: once shown, it queues a step that reports a change and presses OK,
// and the frame's call of Apply then writes the colour.
class ColorPage final : public automation::Automated<ColorPage, IPropertyPage> {
public:
    static std::span<const automation::Member> members() { return {}; }

    HRESULT SetPageSite(IPropertyPageSite* site) override { return site_ = Counted(site), S_OK; }
    HRESULT GetPageInfo(PROPPAGEINFO* out) override { return out->title = SysAllocStringUtf8("Colour"), S_OK; }
    // Keeps the first object only and needs at least one, as the count isn't looked at.
    HRESULT SetObjects(uint32_t, IUnknown* const* objects) override {
        return object_ = query<IDispatch>(*objects), S_OK;
    }
    // The step is queued and not run here, so that it finds the whole sheet ready. `parent` lies
    // inside the sheet, hence GetParent to reach its buttons.
    HRESULT Activate(HWND parent, const RECT*) override {
        // As if a person had typed another colour at once.
        steps.emplace_back([this, sheet = GetParent(parent)] {
            // Set before the site is told, because the frame may answer by asking IsPageDirty at
            // once.
            isDirty_ = true;
            site_->OnStatusChange();
            EXPECT_TRUE(IsWindowEnabled(GetDlgItem(sheet, 12321)));   // Apply
            SendMessageA(GetDlgItem(sheet, IDOK), BM_CLICK, 0, 0);
        });
        return S_OK;
    }
    HRESULT Deactivate() override { return S_OK; }
    HRESULT Show(int32_t) override { return S_OK; }
    HRESULT IsPageDirty() override { return isDirty_ ? S_OK : S_FALSE; }
    HRESULT Apply() override {
        // Sets the property by name through IDispatch, so the page needs to know nothing about the
        // class of the object.
        automation::Object(object_.get()).set("Color", 0x123456);
        isDirty_ = false;
        return S_OK;
    }
    HRESULT TranslateAccelerator(const MSG*) override { return S_FALSE; }

private:
    Counted<IPropertyPageSite> site_;
    Counted<IDispatch> object_;
    bool isDirty_ = false;
};

TEST_F(EmbeddingDialogs, ShowTheObjectsOwnPages) {
    Counted<IUnknown> factory;
    automation::giveFactory<ColorPage>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
    uint32_t registration = 0;
    // Lets the frame create the page from `page_class` alone, without an entry for it elsewhere.
    CoRegisterClassObject(page_class, factory.get(), &registration);
    Counted<Note> note;
    *note.out() = new Note;
    IUnknown* const objects[] = {static_cast<IOleObject*>(note.get())};
    // No step is set here: the page adds its own when the frame activates it.
    EXPECT_EQ(OleCreatePropertyFrame(owner_, u"Note", 1, objects, 1, &page_class, LOCALE_USER_DEFAULT), S_OK);
    EXPECT_EQ(note->color(), 0x123456);
    // Without this the page's factory would stay registered for later tests.
    CoRevokeClassObject(registration);
}

}   // namespace
