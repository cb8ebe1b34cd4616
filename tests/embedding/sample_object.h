// A document of another program, as small as one can be: a colour, which fills its picture.
//
// `Notes` registers the class "Sample.Note", whose files end in .note and have the colour as a number, a line for each item. Its module
// is the test itself. `Note::newest` is the object that was made last, as its own program would see it.

#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "platform/components.h"
#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/registry.h"
#include "platform/testing.h"
#include "toolkit/embedding.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "velmorandine/automation_objects.h"

inline constexpr GUID note_class = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 8}};

class Note final : public automation::Automated<Note, IOleObject, IPersistStorage, IPersistFile, IDataObject,
                                                IViewObject, IOleItemContainer> {
public:
    static inline Note* newest = nullptr;
    static inline int32_t count = 0;

    Note() { newest = this, ++count; }
    ~Note() {
        if (newest == this) newest = nullptr;
        --count;
    }

    int32_t color() { return static_cast<int32_t>(color_); }
    void setColor(int32_t color) {   // as a person would change it
        color_ = static_cast<COLORREF>(color);
        isDirty_ = true;
        if (view_) view_->OnViewChange(DVASPECT_CONTENT, -1);
    }
    automation::Object part() {   // another one
        platform::Counted<IDispatch> made;
        *made.out() = new Note;
        return automation::Object(made.get());
    }
    void die() {   // its program ends
        if (const platform::Counted<IAdviseSink> sink = sink_) sink->OnClose();
    }
    int32_t lastVerb = 99;
    std::string host;
    platform::Counted<IOleClientSite> site;

    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {automation::property<&Note::color, &Note::setColor>("Color"),
                                                     automation::property<&Note::part>("Part")};
        return all;
    }

    HRESULT SetClientSite(IOleClientSite* given) override { return site = platform::Counted(given), S_OK; }
    HRESULT GetClientSite(IOleClientSite** out) override { return *out = platform::Counted(site).detach(), S_OK; }
    HRESULT SetHostNames(const char16_t* application, const char16_t*) override {
        return host = platform::takeUtf8(SysAllocString(application)), S_OK;
    }
    HRESULT Close(uint32_t) override { return S_OK; }
    HRESULT DoVerb(int32_t verb, const MSG*, IOleClientSite*, int32_t, HWND, const RECT*) override {
        return lastVerb = verb, S_OK;
    }
    HRESULT GetVerb(uint32_t, OLEVERB*) override { return OLEOBJ_E_NOVERBS; }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(GUID* out) override { return *out = note_class, S_OK; }
    HRESULT GetUserType(uint32_t, BSTR* out) override { return *out = nullptr, E_NOTIMPL; }
    HRESULT SetExtent(uint32_t, const SIZE* size) override { return size_ = *size, S_OK; }
    HRESULT GetExtent(uint32_t, SIZE* out) override { return *out = size_, S_OK; }
    HRESULT Advise(IAdviseSink* sink, uint32_t* connection) override {
        return sink_ = platform::Counted(sink), *connection = 1, S_OK;
    }
    HRESULT Unadvise(uint32_t) override { return sink_ = {}, S_OK; }
    HRESULT GetMiscStatus(uint32_t, uint32_t* out) override { return *out = 0, S_OK; }

    HRESULT GetClassID(GUID* out) override { return *out = note_class, S_OK; }
    HRESULT IsDirty() override { return isDirty_ ? S_OK : S_FALSE; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    HRESULT Load(IStorage* storage) override {
        platform::Counted<IStream> stream;
        const HRESULT result = storage->OpenStream(u"Note", STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out());
        return result < 0 ? result : stream->Read(&color_, sizeof color_, nullptr);
    }
    HRESULT Save(IStorage* storage, int32_t) override {
        platform::Counted<IStream> stream;
        const HRESULT result =
            storage->CreateStream(u"Note", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
        isDirty_ = false;
        return result < 0 ? result : stream->Write(&color_, sizeof color_, nullptr);
    }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }
    HRESULT Load(const char16_t* path, uint32_t) override {
        file_ = platform::takeUtf8(SysAllocString(path));
        return readLine(0);
    }
    HRESULT Save(const char16_t*, int32_t) override { return E_NOTIMPL; }

    HRESULT GetData(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }   // it only draws
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT QueryGetData(const FORMATETC*) override { return DV_E_FORMATETC; }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return DV_E_FORMATETC; }
    HRESULT EnumFormatEtc(uint32_t, IEnumFORMATETC**) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(uint32_t) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) override { return E_NOTIMPL; }

    HRESULT Draw(uint32_t, HDC context, const RECT* bounds) override {
        const HBRUSH brush = CreateSolidBrush(color_);
        FillRect(context, bounds, brush);
        DeleteObject(brush);
        return S_OK;
    }
    HRESULT SetAdvise(uint32_t, uint32_t, IAdviseSink* sink) override { return view_ = platform::Counted(sink), S_OK; }

    HRESULT ParseDisplayName(const char16_t*, uint32_t*, IUnknown**) override { return E_NOTIMPL; }
    HRESULT EnumObjects(uint32_t, IEnumUnknown**) override { return E_NOTIMPL; }
    HRESULT LockContainer(int32_t) override { return E_NOTIMPL; }
    HRESULT GetObject(const char16_t* item, const GUID& id, void** out) override {
        platform::Counted<Note> part;
        *part.out() = new Note;
        part->file_ = file_;
        const HRESULT result = part->readLine(static_cast<uint32_t>(item[0] - u'0'));
        return result < 0 ? result : part->QueryInterface(id, out);
    }
    HRESULT GetObjectStorage(const char16_t*, const GUID&, void**) override { return E_NOTIMPL; }
    HRESULT IsRunning(const char16_t*) override { return E_NOTIMPL; }

private:
    HRESULT readLine(uint32_t line) {
        std::FILE* file = std::fopen(file_.c_str(), "r");
        uint32_t read = 0;
        while (file && read <= line && std::fscanf(file, "%u", &color_) == 1) ++read;
        if (file) std::fclose(file);
        return read > line ? S_OK : E_FAIL;
    }

    COLORREF color_ = 0x0000FF;   // red
    SIZE size_{2540, 1270};       // an inch by half of one
    bool isDirty_ = false;
    std::string file_;
    platform::Counted<IAdviseSink> sink_, view_;
};

class Notes : public testing::Test {
protected:
    Notes() {
        testing_platform::setSettingsRoot(folder_.path());
        const std::string id = "CLSID\\" + platform::idText(note_class);
        enter("Sample.Note\\CLSID", platform::idText(note_class));
        enter(".note", "Sample.Note");
        enter(id, "Coloured Note");
        enter(id + "\\AuxUserType\\2", "Note");
        enter(id + "\\Insertable", "");
        enter(id + "\\verb\\0", "&Edit,0,2");
        enter(id + "\\verb\\1", "&Open,0,2");
        makeProgramThere();
    }
    ~Notes() override {
        removeProgram();
        EXPECT_EQ(Note::count, 0);
        EXPECT_TRUE(before_ == testing_platform::liveCounts());   // no picture, menu or context is left
        testing_platform::setSettingsRoot("");
    }

    void makeProgramThere() {
        platform::Counted<IUnknown> factory;
        automation::giveFactory<Note>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
        EXPECT_EQ(CoRegisterClassObject(note_class, factory.get(), &registration_), S_OK);
    }
    void removeProgram() {   // as on a machine that lacks it
        if (registration_) CoRevokeClassObject(std::exchange(registration_, 0));
    }
    static void enter(const std::string& path, const std::string& value) {
        HKEY key = nullptr;
        EXPECT_EQ(RegCreateKeyA(HKEY_CLASSES_ROOT, path.c_str(), &key), ERROR_SUCCESS);
        RegSetValueExA(key, nullptr, REG_SZ, value.c_str(), static_cast<uint32_t>(value.size()) + 1);
        RegCloseKey(key);
    }

    const std::string& folder() const { return folder_.path(); }
    std::u16string file(const std::string& name, const std::string& content) const {   // with the text in it
        const std::string path = folder_.path() + "/" + name;
        std::FILE* opened = std::fopen(path.c_str(), "w");
        std::fputs(content.c_str(), opened);
        std::fclose(opened);
        return {path.begin(), path.end()};
    }
    static platform::Counted<IStorage> storage() {
        platform::Counted<IStorage> made;
        EXPECT_EQ(StgCreateDocfile(nullptr, STGM_READWRITE, made.out()), S_OK);
        return made;
    }
    // The colour in the middle of what the object draws.
    static COLORREF colorOf(IUnknown* object, uint32_t aspect = DVASPECT_CONTENT) {
        const HDC context = CreateCompatibleDC(0);
        const HBITMAP bitmap = CreateBitmap(40, 20, 1, 32, nullptr);
        const HGDIOBJ before = SelectObject(context, bitmap);
        const RECT all{0, 0, 40, 20};
        const HRESULT drawn = OleDraw(object, aspect, context, &all);
        const COLORREF color = drawn < 0 ? 0xFFFFFFFF : GetPixel(context, 20, 10);
        SelectObject(context, before);
        DeleteDC(context);
        DeleteObject(bitmap);
        return color;
    }

private:
    testing_platform::TemporaryFolder folder_;
    const testing_platform::LiveCounts before_ = testing_platform::liveCounts();
    uint32_t registration_ = 0;
};
