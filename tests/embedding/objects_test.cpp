// Embedded and linked documents, whose program comes and goes.

#include <chrono>
#include <thread>

#include "platform/global.h"
#include "sample_object.h"
#include "toolkit/menu.h"
#include "toolkit/metafile.h"
#include "toolkit/window.h"

using platform::Counted;
using platform::query;

namespace {

// Creates note objects in storages, saves and reloads them, and checks by the color they draw what
// survives when their program is closed, dies or is missing. `create`, `load` and `save` wrap the
// OLE calls, `Site` plays the container and counts what it is told, and `drawn` gives exact
// pixels. `Note::newest` and `Note::count` show the program's side, so a count of 0 means that a
// picture came from the cache. Colors have red in the lowest byte: 65280 in a note file is green
// and 16711680 is blue.
constexpr int32_t red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;

Counted<IOleObject> create(IStorage* storage) {
    Counted<IOleObject> object;
    EXPECT_EQ(OleCreate(note_class, nullptr, storage, object.out()), S_OK);
    return object;
}
Counted<IOleObject> load(IStorage* storage) {
    Counted<IOleObject> object;
    EXPECT_EQ(OleLoad(storage, nullptr, object.out()), S_OK);
    return object;
}
// OleSave leaves the object waiting, so SaveCompleted must follow before it may write again. Null
// there means that it keeps the storage it has; `isOwn` tells whether `storage` is that one.
void save(const Counted<IOleObject>& object, IStorage* storage, bool isOwn) {
    const auto stored = query<IPersistStorage>(object.get());
    EXPECT_EQ(OleSave(stored.get(), storage, isOwn), S_OK);
    EXPECT_EQ(stored->SaveCompleted(nullptr), S_OK);
}

// Saves into `storage` when the object asks for it and counts the notifications. `object` and
// `storage` are borrowed, so both must be set before a save can be asked for and must live as long
// as that can happen.
class Site final : public platform::CountedObject<Site, IOleClientSite, IAdviseSink> {
public:
    int32_t saves = 0, closes = 0, views = 0;
    IOleObject* object = nullptr;
    IStorage* storage = nullptr;

    HRESULT SaveObject() override {
        ++saves;
        const auto stored = query<IPersistStorage>(object);
        const HRESULT result = OleSave(stored.get(), storage, 1);
        // A failed save is passed on without SaveCompleted, since nothing was completed.
        return result < 0 ? result : stored->SaveCompleted(nullptr);
    }
    HRESULT GetMoniker(uint32_t, uint32_t, IUnknown**) override { return E_NOTIMPL; }
    HRESULT GetContainer(IOleContainer**) override { return E_NOTIMPL; }
    HRESULT ShowObject() override { return S_OK; }
    HRESULT OnShowWindow(int32_t) override { return S_OK; }
    HRESULT RequestNewObjectLayout() override { return S_OK; }
    void OnDataChange(const FORMATETC*, const STGMEDIUM*) override {}
    void OnViewChange(uint32_t, int32_t) override { ++views; }
    void OnRename(const char16_t*) override {}
    void OnSave() override {}
    void OnClose() override { ++closes; }
};

TEST_F(Notes, ShowTheirLastPictureWithoutTheirProgram) {
    const Counted<IStorage> place = storage();
    {
        const Counted<IOleObject> object = create(place.get());
        ASSERT_NE(Note::newest, nullptr);
        Note::newest->setColor(green);
        EXPECT_EQ(colorOf(object.get()), static_cast<COLORREF>(green));
        save(object, place.get(), true);
    }
    // The last reference went with the block, and the program with it.
    EXPECT_EQ(Note::count, 0);
    HGLOBAL bytes = 0;   // as a database keeps it
    ASSERT_EQ(StgWriteToGlobal(place.get(), &bytes), S_OK);
    Counted<IStorage> read;
    ASSERT_EQ(StgOpenStorageOnBytes(GlobalLock(bytes), GlobalSize(bytes), read.out()), S_OK);
    GlobalUnlock(bytes);
    // Freed before anything is loaded, so the storage can't depend on this block any more.
    GlobalFree(bytes);

    removeProgram();
    const Counted<IOleObject> stored = load(read.get());
    EXPECT_EQ(colorOf(stored.get()), static_cast<COLORREF>(green));
    SIZE size;
    EXPECT_EQ(stored->GetExtent(DVASPECT_CONTENT, &size), S_OK);
    // In hundredths of a millimeter: 2540 by 1270 is one inch by half an inch. Size and picture
    // are known without the program; only the verb below needs it.
    EXPECT_EQ(size, (SIZE{2540, 1270}));
    EXPECT_EQ(stored->DoVerb(OLEIVERB_SHOW, nullptr, nullptr, -1, 0, nullptr), REGDB_E_CLASSNOTREG);
    EXPECT_FALSE(OleIsRunning(stored.get()));

    makeProgramThere();
    EXPECT_EQ(Note::count, 0);   // until somebody activates it
    // Activation starts the program, loads the green note from the storage and hands verb 1 on to
    // it.
    EXPECT_EQ(stored->DoVerb(1, nullptr, nullptr, -1, 0, nullptr), S_OK);
    ASSERT_EQ(Note::count, 1);
    EXPECT_EQ(Note::newest->lastVerb, 1);
    EXPECT_EQ(Note::newest->color(), green);
    // The property is set through the object's handler, and the next drawing must already show it,
    // with no save between.
    automation::Object(query<IDispatch>(stored.get()).get()).set("Color", blue);
    EXPECT_EQ(colorOf(stored.get()), static_cast<COLORREF>(blue));
}

// What it draws in that size.
std::vector<uint32_t> drawn(IOleObject* object, SIZE size) {
    // Draws into a 32-bit bitmap, whose rows need no padding, so the pixels can be compared as
    // plain numbers. For 97 by 52 that is 5044 pixels or 20176 bytes.
    const HDC context = CreateCompatibleDC(0);
    const HBITMAP bitmap = CreateBitmap(size.cx, size.cy, 1, 32, nullptr);
    const HGDIOBJ before = SelectObject(context, bitmap);
    const RECT all{0, 0, size.cx, size.cy};
    EXPECT_EQ(OleDraw(object, DVASPECT_CONTENT, context, &all), S_OK);
    std::vector<uint32_t> pixels(static_cast<size_t>(size.cx) * static_cast<size_t>(size.cy));
    GetBitmapBits(bitmap, static_cast<int32_t>(pixels.size() * 4), pixels.data());
    // A bitmap has to leave its context before it can be deleted.
    SelectObject(context, before);
    DeleteDC(context);
    DeleteObject(bitmap);
    return pixels;
}

// A document that is sharp enough for paper is kept with a view in the pixels that a window has.
TEST_F(Notes, ShowTheSameInWindowsAndOnPaper) {
    // Neither side divides evenly (300 / 97 is about 3.09, 150 / 52 about 2.88), so the window's
    // picture can't be had by merely skipping pixels.
    constexpr SIZE paper{300, 150}, window{97, 52};
    std::vector<uint32_t> sharp;
    // Two of every nine rows are solid, the others have bars five pixels wide in four shades. For
    // i = 612 that is row 2, column 12, so bar 2 and 0x7E7E00.
    for (int32_t i = 0; i < paper.cx * paper.cy; ++i)
        sharp.push_back(i / paper.cx % 9 < 2 ? 0x203040 : static_cast<uint32_t>(i % paper.cx / 5 % 4 * 0x3F3F00));
    const auto give = [&](IOleObject* object) {
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof(METAFILEPICT));
        *static_cast<METAFILEPICT*>(GlobalLock(block)) = {MM_ANISOTROPIC, 2540, 1270,
                                                          platform::metafileOfPixels(sharp.data(), paper)};
        GlobalUnlock(block);
        STGMEDIUM medium;
        medium.kind = TYMED_MFPICT;
        medium.memory = block;
        const FORMATETC format{CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT};
        // The final 1 hands the block and its metafile over to the cache, so they aren't freed
        // here.
        EXPECT_EQ(query<IOleCache>(object)->SetCachedData(&format, &medium, 1), S_OK);
    };
    const Counted<IStorage> place = storage();
    save(create(place.get()), place.get(), true);
    removeProgram();
    std::vector<uint32_t> seen;
    {
        const Counted<IOleObject> object = load(place.get());
        give(object.get());
        seen = drawn(object.get(), window);
        // Saved after it was drawn in the window's size, so that the view made for that size is
        // stored too.
        save(object, place.get(), true);
    }
    uint64_t sizeWithView = 0;
    // The stream is opened exclusively. Each use lets go of it at the end of its statement, before
    // the object is loaded from the same storage.
    const auto stream = [&] {
        Counted<IStream> opened;
        EXPECT_EQ(place->OpenStream(u"\2OlePres000", STGM_READWRITE | STGM_SHARE_EXCLUSIVE, opened.out()), S_OK);
        return opened;
    };
    stream()->GetSize(&sizeWithView);
    for (const bool isOld : {false, true}) {
        if (isOld) {   // as earlier versions have stored it
            const HMETAFILE metafile = platform::metafileOfPixels(sharp.data(), paper);
            // Without a buffer it only tells how many bytes the metafile takes.
            const uint32_t size = GetMetaFileBitsEx(metafile, 0, nullptr);
            DeleteMetaFile(metafile);
            constexpr uint32_t head = 40;
            // Proves that something is stored behind the metafile. Cutting the stream there leaves
            // the metafile alone, from which the same view has to be made again.
            EXPECT_GT(sizeWithView, head + size);
            stream()->SetSize(head + size);
        }
        const Counted<IOleObject> object = load(place.get());
        EXPECT_EQ(drawn(object.get(), window), seen);
        EXPECT_EQ(drawn(object.get(), paper), sharp);
        // Drawing in the paper's size between must not replace or spoil the view for the window.
        EXPECT_EQ(drawn(object.get(), window), seen);
        // Turns the picture by 180 degrees, so a view kept from the old one would show up as equal
        // to `seen`. It is turned back for the next round, and as the object isn't saved, the
        // storage keeps the first picture.
        std::ranges::reverse(sharp);
        give(object.get());
        EXPECT_NE(drawn(object.get(), window), seen);   // nothing of the old one is left
        std::ranges::reverse(sharp);
    }
}

TEST_F(Notes, AreSavedWhenTheyCloseAndAreAsTheyWereSavedWhenTheirProgramDies) {
    const Counted<IStorage> place = storage();
    Counted<Site> site;
    *site.out() = new Site;
    const Counted<IOleObject> object = create(place.get());
    site->object = object.get(), site->storage = place.get();
    object->SetClientSite(site.get());
    object->SetHostNames(u"Größe", u"");
    // The name crosses from UTF-16 to the note's UTF-8 with its umlauts intact.
    EXPECT_EQ(Note::newest->host, "Größe");
    uint32_t connection = 0;
    EXPECT_EQ(object->Advise(site.get(), &connection), S_OK);
    query<IViewObject>(object.get())->SetAdvise(DVASPECT_CONTENT, 0, site.get());

    Note::newest->setColor(blue);
    EXPECT_EQ(site->views, 1);
    // The note is changed, so closing asks the site to save it first. Only then may the program
    // go.
    EXPECT_EQ(object->Close(OLECLOSE_SAVEIFDIRTY), S_OK);
    EXPECT_EQ(site->saves, 1);
    EXPECT_EQ(Note::count, 0);
    // A second object is loaded from the storage, so the blue comes from what was saved and not
    // from the first object's memory.
    EXPECT_EQ(colorOf(load(place.get()).get()), static_cast<COLORREF>(blue));

    EXPECT_EQ(OleRun(object.get()), S_OK);
    Note::newest->setColor(green);
    Note::newest->die();
    // Counted over the whole test: the orderly Close and the death together tell the site once.
    EXPECT_EQ(site->closes, 1);
    EXPECT_EQ(Note::count, 0);
    // Green was never saved and is lost with the program. The picture returns to the saved blue,
    // and so does the note when it runs again.
    EXPECT_EQ(colorOf(object.get()), static_cast<COLORREF>(blue));
    EXPECT_EQ(OleRun(object.get()), S_OK);
    EXPECT_EQ(Note::newest->color(), blue);
    object->SetClientSite(nullptr);
}

TEST_F(Notes, ComeFromFilesEmbeddedOrLinked) {
    // One color to a line, in decimal. The embedded note shows the first, while the link's item
    // "1" counts from 0 and so means the second.
    const std::u16string path = file("a.note", "255\n65280\n");
    const Counted<IStorage> place = storage(), other = storage();
    Counted<IOleObject> embedded, linked;
    ASSERT_EQ(OleCreateFromFile(path.c_str(), nullptr, place.get(), embedded.out()), S_OK);
    ASSERT_EQ(OleCreateLink(path.c_str(), u"1", nullptr, other.get(), linked.out()), S_OK);
    // The program was needed to make both pictures but mustn't stay afterwards.
    EXPECT_EQ(Note::count, 0);
    EXPECT_EQ(colorOf(embedded.get()), static_cast<COLORREF>(red));
    EXPECT_EQ(colorOf(linked.get()), static_cast<COLORREF>(green));
    EXPECT_FALSE(query<IOleLink>(embedded.get()));

    save(linked, other.get(), true);
    // Changes the second line to blue after the link was saved. The loaded link goes on showing
    // its stored green until Update reads the file.
    file("a.note", "255\n16711680\n");
    const Counted<IOleObject> stored = load(other.get());
    const auto link = query<IOleLink>(stored.get());
    ASSERT_TRUE(link);
    BSTR source = nullptr, item = nullptr;
    EXPECT_EQ(link->GetSource(&source, &item), S_OK);
    EXPECT_EQ(path, source);
    EXPECT_EQ(std::u16string(u"1"), item);
    // Both strings belong to the caller.
    SysFreeString(source);
    SysFreeString(item);
    EXPECT_EQ(colorOf(stored.get()), static_cast<COLORREF>(green));
    EXPECT_EQ(link->Update(), S_OK);
    EXPECT_EQ(colorOf(stored.get()), static_cast<COLORREF>(blue));
    EXPECT_EQ(Note::count, 0);

    // While it is shown, its file is looked at.
    Counted<Site> site;
    *site.out() = new Site;
    // From here the clock moves only by `advanceClock`, so the looks at the file come when the
    // loop below lets them.
    testing_platform::setTicks(0);
    query<IViewObject>(stored.get())->SetAdvise(DVASPECT_CONTENT, 0, site.get());
    file("a.note", "255\n65280\n");
    std::this_thread::sleep_for(std::chrono::milliseconds(50));   // a file's time is coarse
    for (int32_t seconds = 0; seconds < 3; ++seconds) {
        testing_platform::advanceClock(1000);
        testing_platform::serveMessages();
    }
    testing_platform::releaseClock();
    // Three seconds pass but the file changed once, so one notification is due, not one for each
    // look.
    EXPECT_EQ(site->views, 1);
    EXPECT_EQ(colorOf(stored.get()), static_cast<COLORREF>(green));
    EXPECT_EQ(stored->DoVerb(OLEIVERB_PRIMARY, nullptr, nullptr, -1, 0, nullptr), S_OK);
    EXPECT_EQ(Note::newest->lastVerb, OLEIVERB_OPEN);   // never within the window

    Counted<IOleObject> none;
    // The file has two lines, so there is no item 7. The source must be bound while the link is
    // made, not at its first use.
    EXPECT_EQ(OleCreateLink(path.c_str(), u"7", nullptr, storage().get(), none.out()), OLE_E_CANT_BINDTOSOURCE);
    EXPECT_EQ(OleCreateFromFile(u"/missing.note", nullptr, storage().get(), none.out()), STG_E_FILENOTFOUND);
    // This file exists but no class is known for its extension, which must be told apart from a
    // missing file.
    const std::u16string unknown = file("a.unknown", "");
    EXPECT_EQ(OleCreateFromFile(unknown.c_str(), nullptr, storage().get(), none.out()), REGDB_E_CLASSNOTREG);
    EXPECT_FALSE(none);
}

TEST_F(Notes, AreCopiedThroughTheirData) {
    const Counted<IStorage> place = storage(), copy = storage();
    const Counted<IOleObject> object = create(place.get());
    Note::newest->setColor(blue);
    const auto data = query<IDataObject>(object.get());
    EXPECT_EQ(OleQueryCreateFromData(data.get()), S_OK);
    // It can be embedded from this data but not linked to.
    EXPECT_EQ(OleQueryLinkFromData(data.get()), S_FALSE);
    Counted<IOleObject> made;
    ASSERT_EQ(OleCreateFromData(data.get(), nullptr, copy.get(), made.out()), S_OK);
    EXPECT_EQ(colorOf(made.get()), static_cast<COLORREF>(blue));
    EXPECT_EQ(query<IPersistStorage>(object.get())->IsDirty(), S_OK);   // a copy saves nothing

    STGMEDIUM picture, twice;
    const FORMATETC metafile{CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT};
    ASSERT_EQ(query<IDataObject>(made.get())->GetData(&metafile, &picture), S_OK);
    ASSERT_EQ(OleDuplicateMedium(&picture, CF_METAFILEPICT, &twice), S_OK);
    // Releasing the first medium shows that the duplicate has a metafile of its own, since that is
    // given to the cache below.
    ReleaseStgMedium(&picture);
    const auto cache = query<IOleCache>(object.get());
    // Drops the unsaved blue along with the program. The blue at the end can thus only come from
    // the picture put into the cache, which has to work while nothing runs.
    object->Close(OLECLOSE_NOSAVE);
    EXPECT_EQ(cache->SetCachedData(&metafile, &twice, 1), S_OK);
    EXPECT_EQ(colorOf(object.get()), static_cast<COLORREF>(blue));
}

TEST_F(Notes, AreDrawnAsIcons) {
    const Counted<IOleObject> object = create(storage().get());
    const FORMATETC asIcon{CF_METAFILEPICT, DVASPECT_ICON, -1, TYMED_MFPICT};
    const auto cache = query<IOleCache>(object.get());
    // ADVF_NODATA keeps the cache from asking the program for an icon; the container supplies it
    // below.
    EXPECT_EQ(cache->Cache(&asIcon, ADVF_NODATA, nullptr), S_OK);
    STGMEDIUM icon;
    // The 1 takes the class's name as the label where none is given, hence "Note" in the texts.
    icon.memory = OleGetIconOfClass(note_class, nullptr, 1);
    icon.kind = TYMED_MFPICT;
    ASSERT_NE(icon.memory, 0u);
    // Its label and its source can be read back.
    std::string texts;
    // Parameters are 16-bit words. One kind of record has its length in the second word and its
    // text from byte 4, the other has its length in the third and its text from byte 8. A bar ends
    // each piece, so empty ones can be seen too.
    const auto collect = [](HDC, HANDLETABLE*, const METARECORD* record, int32_t, intptr_t value) {
        const auto* bytes = reinterpret_cast<const char*>(record->parameters);
        if (record->function == 0x0626)
            *reinterpret_cast<std::string*>(value) += std::string(bytes + 4, record->parameters[1]) + "|";
        if (record->function == 0x0A32)
            *reinterpret_cast<std::string*>(value) += std::string(bytes + 8, record->parameters[2]) + "|";
        // Anything but 0 goes on to the next record.
        return 1;
    };
    EnumMetaFile(0, static_cast<METAFILEPICT*>(GlobalLock(icon.memory))->metafile, collect,
                 reinterpret_cast<intptr_t>(&texts));
    GlobalUnlock(icon.memory);
    EXPECT_EQ(texts, "IconOnly|Note||0|");
    // The cache takes the icon over, so it isn't released here.
    EXPECT_EQ(cache->SetCachedData(&asIcon, &icon, 1), S_OK);
    // 0xFFFFFFFF is GDI's answer for no color at all. The icon must be drawn, and must not be the
    // note's red content.
    EXPECT_NE(colorOf(object.get(), DVASPECT_ICON), 0xFFFFFFFF);
    EXPECT_NE(colorOf(object.get(), DVASPECT_ICON), static_cast<COLORREF>(red));
}

// What comes from a database may be damaged anywhere.
TEST_F(Notes, BearDamagedStorages) {
    const Counted<IStorage> place = storage();
    const Counted<IOleObject> object = create(place.get());
    save(object, place.get(), true);
    HGLOBAL block = 0;
    ASSERT_EQ(StgWriteToGlobal(place.get(), &block), S_OK);
    const std::string whole(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    GlobalUnlock(block);
    GlobalFree(block);
    // A fixed start makes every run damage the same bytes, so a failing round can be repeated.
    uint32_t random = 7;
    for (int32_t round = 0; round < 3000; ++round) {
        std::string damaged = whole;
        for (int32_t i = 0; i < 3; ++i) {
            // Wraps at 32 bits. The first step gives 1025555898, whose remainder chooses the
            // position and whose top byte, 0x3D, is written there.
            random = random * 1664525 + 1013904223;
            damaged[random % damaged.size()] = static_cast<char>(random >> 24);
        }
        Counted<IStorage> read;
        Counted<IOleObject> made;
        // Either call may refuse the damaged bytes, and any result is right as long as the process
        // survives. What does load is also drawn, so that its picture is read too.
        if (StgOpenStorageOnBytes(damaged.data(), static_cast<uint32_t>(damaged.size()), read.out()) == S_OK &&
            OleLoad(read.get(), nullptr, made.out()) == S_OK)
            colorOf(made.get());
    }
}

TEST_F(Notes, OfferTheirVerbsInAMenu) {
    const Counted<IOleObject> object = create(storage().get());
    const HMENU menu = CreatePopupMenu();
    AppendMenuA(menu, MF_STRING, 1, "old");
    HMENU verbs = 0;
    // Takes the place of the entry at position 0: "old" is gone and the menu still has one entry
    // at the end.
    EXPECT_TRUE(OleUIAddVerbMenu(object.get(), menu, 0, 100, 110, &verbs));
    char text[40] = "";
    GetMenuStringA(menu, 0, text, sizeof text, MF_BYPOSITION);
    EXPECT_STREQ(text, "Note &Object");
    EXPECT_EQ(GetMenuItemCount(verbs), 2);
    // Ids count up from 100 with the verbs, so the second one gets 101.
    EXPECT_EQ(GetMenuItemID(verbs, 1), 101u);
    // Without an object there are no verbs to offer, and the result says so.
    EXPECT_FALSE(OleUIAddVerbMenu(nullptr, menu, 0, 100, 110, nullptr));
    EXPECT_EQ(GetMenuItemCount(menu), 1);
    DestroyMenu(menu);
}

}   // namespace
