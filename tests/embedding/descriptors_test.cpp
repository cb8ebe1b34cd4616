// Descriptors of offered objects, also damaged ones.

#include "ole/controls/descriptors.h"

#include "platform/global.h"
#include "sample_object.h"

namespace {

// Offers one block in one format.
class Offer final : public platform::CountedObject<Offer, IDataObject> {
public:
    // GetData compares a request with this number alone; `read` sets it before the offer is used.
    uint32_t format = 0;
    std::string bytes;

    HRESULT GetData(const FORMATETC* wanted, STGMEDIUM* out) override {
        // Only the format is compared. Aspect, index and medium of the request are ignored, and
        // the answer is a global block whatever medium was asked for.
        if (wanted->format != format) return DV_E_FORMATETC;
        out->kind = TYMED_HGLOBAL;
        // The block is asked for at the exact length of `bytes`, with no ending zero added, so a
        // text cut short by a test also arrives short.
        out->memory = GlobalAlloc(GMEM_MOVEABLE, static_cast<uint32_t>(bytes.size()));
        std::memcpy(GlobalLock(out->memory), bytes.data(), bytes.size());
        GlobalUnlock(out->memory);
        return S_OK;
    }
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return E_NOTIMPL; }
    HRESULT QueryGetData(const FORMATETC*) override { return E_NOTIMPL; }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return E_NOTIMPL; }
    HRESULT EnumFormatEtc(uint32_t, IEnumFORMATETC**) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(uint32_t) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) override { return E_NOTIMPL; }
};

// Takes descriptors apart and reads them back: `bytesOf` turns a made block into a string that a
// test can alter, and `read` sends such a string through an Offer.
class Descriptors : public Notes {
protected:
    // What the block says about the object; false for one that says nothing.
    static bool read(const char* format, const std::string& bytes, platform::ObjectDescriptor* out) {
        platform::Counted<Offer> offer;
        *offer.out() = new Offer;
        // Registering the same name again gives the same number, so the offer matches whoever
        // looks for the format by that name.
        offer->format = RegisterClipboardFormatA(format);
        offer->bytes = bytes;
        STGMEDIUM medium;
        uint32_t found = 0;
        const HGLOBAL block = KZOLE_GetObjectDescriptorData(offer.get(), &medium, &found);
        const bool isRead = block && platform::readObjectDescriptor(block, out);
        // Bad bytes have to be refused by returning no block. A block that is returned but can't
        // be read afterwards fails here.
        EXPECT_EQ(isRead, block != 0);
        // Without a block `found` is compared with itself, so nothing is demanded of it.
        EXPECT_EQ(found, block ? offer->format : found);
        // Comes after the reading, since releasing a medium can free the memory behind `block`.
        ReleaseStgMedium(&medium);
        return isRead;
    }
    // Copies the full size of the block, zeros included, and frees it. The handle can't be used
    // afterwards.
    static std::string bytesOf(HGLOBAL block) {
        std::string bytes(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
        GlobalUnlock(block);
        GlobalFree(block);
        return bytes;
    }
};

TEST_F(Descriptors, ComeFromWhatIsOffered) {
    platform::ObjectDescriptor found;
    ASSERT_TRUE(
        read("Object Descriptor",
             bytesOf(KZOLE_MakeObjectDescriptor(note_class, DVASPECT_CONTENT, {3, 4}, {1, 2}, 5, u"Note", nullptr)),
             &found));
    EXPECT_EQ(found.type, u"Note");
    // No source was given above, so the type is expected in its place.
    EXPECT_EQ(found.source, u"Note");
    EXPECT_EQ(found.size, (SIZE{3, 4}));
    // The count keeps the inner zeros: 11 + 1 for the name, 7 + 1 for the path and 4 for the item
    // make 24 units, or 48 bytes, without a last zero.
    const std::u16string link(u"Sample.Note\0/a.note\0line", 24);   // the last text lacks its end
    enter("Sample.Note", "A note");
    ASSERT_TRUE(read("OwnerLink", {reinterpret_cast<const char*>(link.data()), 2 * link.size()}, &found));
    EXPECT_EQ(found.classId, note_class);
    EXPECT_EQ(found.source, u"A note /a.note line");
    const std::u16string path = file("b.note", "255");
    // Each UTF-16 unit becomes one char here, which keeps the path whole only while its characters
    // are plain ASCII.
    ASSERT_TRUE(read("FileName", {path.begin(), path.end()}, &found));
    EXPECT_EQ(found.type, u"Coloured Note");
    EXPECT_EQ(found.source, path);
    std::string type;
    // The answer is 0 for an unknown class, yet `type` still gets words that can be shown.
    EXPECT_EQ(KZOLE_GetUserTypeOfClass(IID_NULL, &type), 0u);
    EXPECT_EQ(type, "Unknown Type");
}

TEST_F(Descriptors, AreCheckedAgainstTheirBytes) {
    const std::string whole =
        bytesOf(KZOLE_MakeObjectDescriptor(note_class, DVASPECT_CONTENT, {}, {}, 0, u"Coloured Note", u"/a.note"));
    // A fixed start gives the same damage in every run, so a failing round can be repeated.
    uint32_t random = 4711;
    // Gives 0 to below - 1 from the upper 16 bits; `below` mustn't be 0. The first step turns 4711
    // into 265546906, which divided by 65536 is 4051, and 4051 % 3 is 1, so round 0 isn't cut.
    const auto next = [&](size_t below) { return (random = random * 1664525 + 1013904223) / 65536 % below; };
    int32_t refused = 0;
    for (int32_t round = 0; round < 20000; ++round) {
        // A 0 from `next(3)` cuts the text to between 1 byte and its full length. It never becomes
        // empty, as the next line needs a size above 0.
        std::string damaged = whole.substr(0, next(3) ? whole.size() : 1 + next(whole.size()));
        for (size_t changes = next(4); changes; --changes) damaged[next(damaged.size())] = static_cast<char>(next(256));
        platform::ObjectDescriptor found;
        refused += !read("Object Descriptor", damaged, &found);
    }
    // Some rounds change nothing or hit bytes that don't matter, so only a lower bound is asked:
    // 1000 of 20000.
    EXPECT_GT(refused, 1000);
}

}   // namespace
