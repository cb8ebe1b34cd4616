// What stands in a window for a document of another program (toolkit/embedding.h tells why).
//
// It has the storage and the last pictures. The program's own object is made by `Run`, or by what can't be done without it: a verb,
// data in other formats. From then on calls go there, also those for interfaces that this object doesn't have itself. It ends with
// `Close`, when it says so itself, or when its process has died: then its last picture stays.
//
// A linked one differs only in where the program's object comes from: a file in place of the storage.
//
// The program's object may call back at any time, and whoever is told of something may let go of this one. So each call to the outside
// holds what it needs, and looks afterwards whether the program still runs.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"
#include "toolkit/embedding/picture_cache.h"

namespace platform::embedding {

// Who wants to know, by number.
class Sinks {
public:
    HRESULT add(IAdviseSink* sink, uint32_t* connection);
    HRESULT remove(uint32_t connection);
    template <class Tell>
    void forEach(Tell tell) const {
        callOutside(E_UNEXPECTED, [&] {
            for (const auto& [connection, sink] : std::vector(sinks_)) tell(*sink.get());   // one may take itself out
            return S_OK;
        });
    }

private:
    std::vector<std::pair<uint32_t, Counted<IAdviseSink>>> sinks_;
    uint32_t last_ = 0;
};

struct LinkSource {
    std::u16string file, item;
    GUID classId = IID_NULL;   // of the file when it was last read
    uint32_t updateOption = OLEUPDATE_ALWAYS;
    uint64_t modified = 0;   // the file's time then
    uint64_t seen = 0;       // its time when it was last looked at, while it is shown
    int32_t timesSeen = 0;   // in a row with that time
};

class ProgramSink;

class EmbeddedObject final : public CountedObject<EmbeddedObject, IOleObject, IDataObject, IViewObject, IPersistStorage,
                                                  IRunnableObject, IOleCache, IOleLink> {
public:
    explicit EmbeddedObject(const GUID& classId);
    ~EmbeddedObject();

    void linkTo(const char16_t* file, const char16_t* item);   // before its storage comes
    HRESULT refreshPictures();   // from the program, which runs; a failure leaves the old ones
    PictureCache& pictures() { return pictures_; }

    // What the program's object tells.
    void viewChanged(uint32_t aspect);
    void dataChanged(const FORMATETC* format, const STGMEDIUM* data);
    void renamed(const char16_t* name);
    void saved();
    void programClosed();

    HRESULT QueryInterface(const GUID& id, void** out) override;

    HRESULT SetClientSite(IOleClientSite* site) override;
    HRESULT GetClientSite(IOleClientSite** out) override;
    HRESULT SetHostNames(const char16_t* application, const char16_t* object) override;
    HRESULT Close(uint32_t save) override;
    HRESULT DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                   const RECT* rectangle) override;
    HRESULT GetVerb(uint32_t index, OLEVERB* out) override;
    HRESULT Update() override;   // also that of the link
    HRESULT IsUpToDate() override;
    HRESULT GetUserClassID(GUID* out) override;
    HRESULT GetUserType(uint32_t form, BSTR* out) override;
    HRESULT SetExtent(uint32_t aspect, const SIZE* size) override;
    HRESULT GetExtent(uint32_t aspect, SIZE* out) override;   // also that of the view
    HRESULT Advise(IAdviseSink* sink, uint32_t* connection) override;
    HRESULT Unadvise(uint32_t connection) override;
    HRESULT GetMiscStatus(uint32_t aspect, uint32_t* out) override;

    HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) override;
    HRESULT GetDataHere(const FORMATETC* format, STGMEDIUM* place) override;
    HRESULT QueryGetData(const FORMATETC* format) override;
    HRESULT GetCanonicalFormatEtc(const FORMATETC* format, FORMATETC* out) override;
    HRESULT SetData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) override;
    HRESULT EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) override;
    HRESULT DAdvise(const FORMATETC* format, uint32_t flags, IAdviseSink* sink, uint32_t* connection) override;
    HRESULT DUnadvise(uint32_t connection) override;
    HRESULT EnumDAdvise(IUnknown** out) override;

    HRESULT Draw(uint32_t aspect, HDC context, const RECT* bounds) override;
    HRESULT SetAdvise(uint32_t aspect, uint32_t flags, IAdviseSink* sink) override;

    HRESULT GetClassID(GUID* out) override;
    HRESULT IsDirty() override;
    HRESULT InitNew(IStorage* storage) override;
    HRESULT Load(IStorage* storage) override;
    HRESULT Save(IStorage* storage, int32_t sameAsLoad) override;
    HRESULT SaveCompleted(IStorage* storage) override;
    HRESULT HandsOffStorage() override;

    HRESULT Run() override;
    int32_t IsRunning() override { return static_cast<bool>(program_); }
    HRESULT LockRunning(int32_t lock, int32_t lastUnlockCloses) override;

    HRESULT Cache(const FORMATETC* format, uint32_t flags, uint32_t* connection) override;
    HRESULT Uncache(uint32_t connection) override;
    HRESULT GetCached(uint32_t index, FORMATETC* out, uint32_t* connection) override;
    HRESULT InitCache(IDataObject* source) override;
    HRESULT SetCachedData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) override;

    HRESULT SetUpdateOptions(uint32_t option) override;
    HRESULT GetUpdateOptions(uint32_t* out) override;
    HRESULT SetSource(const char16_t* file, const char16_t* item, const GUID& classId) override;
    HRESULT GetSource(BSTR* file, BSTR* item) override;
    HRESULT BindToSource(uint32_t flags) override;
    HRESULT GetBoundSource(IUnknown** out) override;
    HRESULT UnbindSource() override;

private:
    using Program = Counted<IOleObject>;

    HRESULT makeProgram(Program& made);   // of what is stored
    HRESULT openSource(Program& made);    // of the link's file
    HRESULT connect(Program made);
    void noteFileTime();   // the picture is that of the link's file as it is now
    void watchSource();    // as long as the link is shown
    void lookAtSource();
    void endProgram();
    bool isProgramDirty();
    HRESULT refreshStoredPictures();
    // Calls the program's object by one of its interfaces. `otherwise` when it has none or doesn't run.
    template <class Interface, class Call>
    HRESULT ask(HRESULT otherwise, Call call);
    HRESULT saveLink(IStorage* storage) const;
    void loadLink(IStorage* storage);

    GUID classId_;
    Counted<IStorage> storage_;
    Counted<IOleClientSite> site_;
    std::u16string applicationName_, objectName_;
    PictureCache pictures_;
    std::unique_ptr<LinkSource> link_;   // null for one that is embedded
    bool isNew_ = false;                 // nothing was ever saved
    bool isChanged_ = false;             // a picture or the link's source
    bool hasSavedOwn_ = false;           // into its own storage, until `SaveCompleted`

    Program program_;
    Counted<ProgramSink> programSink_;
    uint32_t programConnection_ = 0, dataConnection_ = 0;
    bool isStarting_ = false, isEnding_ = false;
    bool arePicturesOld_ = false;
    int32_t runningLocks_ = 0;

    Sinks objectSinks_, dataSinks_;
    Counted<IAdviseSink> viewSink_;
    uint32_t viewAspect_ = DVASPECT_CONTENT;
    uint32_t watch_ = 0;   // a timer
};

template <class Interface, class Call>
HRESULT EmbeddedObject::ask(HRESULT otherwise, Call call) {
    if (!program_) return otherwise;
    const Program program = program_;
    return callOutside(E_UNEXPECTED, [&] {
        const auto face = query<Interface>(program.get());
        return face ? call(*face.get()) : otherwise;
    });
}

}   // namespace platform::embedding
