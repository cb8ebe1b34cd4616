// The life of an embedded object: its program's object comes and goes. Pictures and data: object_data.cpp; links: link.cpp.

#include "toolkit/embedding/embedded_object.h"

#include <algorithm>
#include <utility>

#include "toolkit/embedding/classes.h"
#include "toolkit/user.h"

namespace platform::embedding {

// What the program's object tells goes here. It may outlive the one that it is for.
class ProgramSink final : public CountedObject<ProgramSink, IAdviseSink> {
public:
    // Not counted: the object holds its sink, so a count back would keep both alive for good.
    // endProgram calls leave before the pointer can go stale.
    explicit ProgramSink(EmbeddedObject* object) : object_(object) {}
    void leave() { object_ = nullptr; }

    void OnDataChange(const FORMATETC* format, const STGMEDIUM* data) override {
        tell([&](EmbeddedObject& object) { object.dataChanged(format, data); });
    }
    void OnViewChange(uint32_t aspect, int32_t) override {
        tell([&](EmbeddedObject& object) { object.viewChanged(aspect); });
    }
    void OnRename(const char16_t* name) override {
        tell([&](EmbeddedObject& object) { object.renamed(name); });
    }
    void OnSave() override {
        tell([](EmbeddedObject& object) { object.saved(); });
    }
    void OnClose() override {
        tell([](EmbeddedObject& object) { object.programClosed(); });
    }

private:
    // Does nothing once leave was called. The object is held during the call, since whoever it
    // tells may let go of the last other reference.
    template <class What>
    void tell(What what) {
        if (!object_) return;
        const Counted<IOleObject> held(object_);
        what(*object_);
    }

    EmbeddedObject* object_;
};

HRESULT Sinks::add(IAdviseSink* sink, uint32_t* connection) {
    if (!sink || !connection) return E_INVALIDARG;
    return withinMemory([&] {
        // The number goes up only after the sink is in the list, so running out of memory uses
        // none. The first connection is 1.
        sinks_.emplace_back(last_ + 1, Counted(sink));
        *connection = ++last_;
        return S_OK;
    });
}

HRESULT Sinks::remove(uint32_t connection) {
    const auto found = std::ranges::find(sinks_, connection, &std::pair<uint32_t, Counted<IAdviseSink>>::first);
    if (found == sinks_.end()) return CONNECT_E_NOCONNECTION;
    const Counted<IAdviseSink> sink = std::move(found->second);   // may end, and then the list is whole again
    sinks_.erase(found);
    return S_OK;
}

EmbeddedObject::EmbeddedObject(const GUID& classId) : classId_(classId) {}

// endProgram cuts the sink's pointer to this object, as the program's object may hold the sink for
// longer and go on calling it.
EmbeddedObject::~EmbeddedObject() {
    viewSink_ = {};
    watchSource();
    endProgram();
}

// IOleLink is refused outright for an embedded object, though the class implements it, and the
// program isn't asked either. Other interfaces that this object lacks come from the program's
// object while it runs.
HRESULT EmbeddedObject::QueryInterface(const GUID& id, void** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (id == IOleLink::id && !link_) return E_NOINTERFACE;
    const HRESULT own = CountedObject::QueryInterface(id, out);
    if (own == S_OK || !program_) return own;
    const Program program = program_;
    return callOutside(E_NOINTERFACE, [&] { return program->QueryInterface(id, out); });
}

// ---- the program

HRESULT EmbeddedObject::makeProgram(Program& made) {
    if (!storage_) return OLE_E_BLANK;
    GUID classId = classId_;
    OleGetAutoConvert(classId_, &classId);
    HRESULT result = CoCreateInstance(classId, IOleObject::id, reinterpret_cast<void**>(made.out()));
    if (result < 0) return result;
    const auto stored = query<IPersistStorage>(made.get());
    if (!stored) return E_NOINTERFACE;
    const Counted<IStorage> storage = storage_;
    const Counted<IOleClientSite> site = site_;
    return callOutside(E_UNEXPECTED, [&] {
        uint32_t status = 0;
        // Some programs need their site before they load and say so by OLEMISC_SETCLIENTSITEFIRST;
        // the others get it afterwards. If the status can't be had it stays 0, and the site comes
        // second.
        made->GetMiscStatus(DVASPECT_CONTENT, &status);
        if (status & OLEMISC_SETCLIENTSITEFIRST) made->SetClientSite(site.get());
        // isNew_ holds until a save is completed, so an object that was run and closed unsaved
        // gets InitNew again the next time, not Load.
        if ((result = isNew_ ? stored->InitNew(storage.get()) : stored->Load(storage.get())) < 0) return result;
        if (!(status & OLEMISC_SETCLIENTSITEFIRST)) made->SetClientSite(site.get());
        made->SetHostNames(applicationName_.c_str(), objectName_.c_str());
        return S_OK;
    });
}

// program_ and programSink_ are set before the program is told of the sink, so a notice that comes
// during these calls finds the object running. The local copies keep both alive if such a notice
// ends the program. A connection that is refused doesn't fail the start.
HRESULT EmbeddedObject::connect(Program made) {
    *programSink_.out() = new ProgramSink(this);
    program_ = std::move(made);
    const Program program = program_;
    const Counted<ProgramSink> sink = programSink_;
    const auto view = query<IViewObject>(program.get());
    const auto data = query<IDataObject>(program.get());
    dataConnection_ = 0;
    return callOutside(E_UNEXPECTED, [&] {
        program->Advise(sink.get(), &programConnection_);
        if (view) view->SetAdvise(viewAspect_, 0, sink.get());
        constexpr FORMATETC all{0, DVASPECT_CONTENT, -1, TYMED_NULL};
        if (data) data->DAdvise(&all, ADVF_NODATA, sink.get(), &dataConnection_);
        return S_OK;
    });
}

HRESULT EmbeddedObject::Run() {
    if (program_) return S_OK;
    // A program that calls back while it loads or closes must not start a second one.
    if (isStarting_ || isEnding_) return E_UNEXPECTED;
    const Counted<IOleObject> self(this);
    return withinMemory([&] {
        isStarting_ = true;
        Program made;
        const HRESULT result = link_ ? openSource(made) : makeProgram(made);
        isStarting_ = false;
        return result < 0 ? result : connect(std::move(made));
    });
}

// program_ is emptied first, so calls that come during the closing see an object that doesn't run.
// The sink is cut off next, so an OnClose caused by Close isn't taken for the program ending by
// itself. No count is held here, because the destructor calls this too: Close, Save and
// programClosed hold one themselves.
void EmbeddedObject::endProgram() {
    if (!program_ || isEnding_) return;
    isEnding_ = true;
    const Program program = std::move(program_);
    const Counted<ProgramSink> sink = std::move(programSink_);
    sink->leave();
    callOutside(E_UNEXPECTED, [&] {
        if (const auto view = query<IViewObject>(program.get())) view->SetAdvise(viewAspect_, 0, nullptr);
        if (const auto data = query<IDataObject>(program.get()); data && dataConnection_)
            data->DUnadvise(dataConnection_);
        program->Unadvise(programConnection_);
        program->Close(OLECLOSE_NOSAVE);
        program->SetClientSite(nullptr);
        return S_OK;
    });
    isEnding_ = false;
}

HRESULT EmbeddedObject::LockRunning(int32_t lock, int32_t lastUnlockCloses) {
    if (lock) {
        const HRESULT result = Run();
        if (result >= 0) ++runningLocks_;
        return result;
    }
    // With two locks the first unlock goes from 2 to 1 and returns; the second reaches 0 and
    // closes if asked to. An unlock without a lock does nothing.
    if (runningLocks_ == 0 || --runningLocks_ > 0 || !lastUnlockCloses) return S_OK;
    return Close(OLECLOSE_SAVEIFDIRTY);
}

// What was changed is saved here, so the program's object need not ask for it.
HRESULT EmbeddedObject::Close(uint32_t save) {
    if (!program_) return S_OK;
    const Counted<IOleObject> self(this);
    HRESULT result = S_OK;
    // A site saves the object in its own way. Without one it goes straight into its storage, and
    // SaveCompleted(nullptr) then clears the dirty flags. A link has its document in a file, which
    // isn't saved here.
    if (save != OLECLOSE_NOSAVE && !link_ && IsDirty() == S_OK) {
        const Counted<IOleClientSite> site = site_;
        const Counted<IStorage> storage = storage_;
        if (site) {
            result = callOutside(E_UNEXPECTED, [&] { return site->SaveObject(); });
        } else if (storage && (result = OleSave(this, storage.get(), 1)) >= 0) {
            SaveCompleted(nullptr);
        }
    }
    // Must come before endProgram, as new pictures are taken from the running program. That is
    // ended even if saving failed; the failure is returned.
    refreshStoredPictures();
    runningLocks_ = 0;
    endProgram();
    return result < 0 ? result : S_OK;
}

bool EmbeddedObject::isProgramDirty() {
    // Only S_OK counts as dirty: a program that doesn't run gives S_FALSE, and a call that fails
    // gives an error.
    return !link_ && ask<IPersistStorage>(S_FALSE, [](IPersistStorage& program) { return program.IsDirty(); }) == S_OK;
}

// While the program has something that isn't stored, the old pictures are right: it may be given up, or lost.
HRESULT EmbeddedObject::refreshStoredPictures() {
    return arePicturesOld_ && !isProgramDirty() ? refreshPictures() : S_OK;
}

// The program ended by itself, so nothing is saved here, unlike in Close. The sinks hear of it
// last, when the object no longer runs.
void EmbeddedObject::programClosed() {
    if (isEnding_) return;
    const Counted<IOleObject> self(this);
    refreshStoredPictures();
    endProgram();
    runningLocks_ = 0;
    objectSinks_.forEach([](IAdviseSink& sink) { sink.OnClose(); });
}

void EmbeddedObject::renamed(const char16_t* name) {
    objectSinks_.forEach([&](IAdviseSink& sink) { sink.OnRename(name); });
}

void EmbeddedObject::saved() {
    noteFileTime();
    objectSinks_.forEach([](IAdviseSink& sink) { sink.OnSave(); });
}

// ---- what a window asks and tells

HRESULT EmbeddedObject::SetClientSite(IOleClientSite* site) {
    const Counted<IOleClientSite> before = std::exchange(site_, Counted(site));
    if (link_) return S_OK;   // its program has a window of its own
    return ask<IOleObject>(S_OK, [&](IOleObject& program) { return program.SetClientSite(site); });
}

HRESULT EmbeddedObject::GetClientSite(IOleClientSite** out) {
    *out = Counted(site_).detach();
    return S_OK;
}

// Kept as well as passed on, since makeProgram gives the names to a program started later. Null
// becomes an empty name.
HRESULT EmbeddedObject::SetHostNames(const char16_t* application, const char16_t* object) {
    return withinMemory([&] {
        applicationName_ = application ? application : u"";
        objectName_ = object ? object : u"";
        return ask<IOleObject>(S_OK, [&](IOleObject& program) {
            return program.SetHostNames(applicationName_.c_str(), objectName_.c_str());
        });
    });
}

HRESULT EmbeddedObject::DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                               const RECT* rectangle) {
    // Without a program there is nothing to hide or forget, so none is started for these.
    if (!program_ && (verb == OLEIVERB_HIDE || verb == OLEIVERB_DISCARDUNDOSTATE)) return S_OK;
    const Counted<IOleObject> self(this);
    if (const HRESULT result = Run(); result < 0) return result;
    if (link_) {   // only the program's own window shows the file
        const bool shows = verb == OLEIVERB_PRIMARY || verb == OLEIVERB_SHOW || verb == OLEIVERB_UIACTIVATE ||
                           verb == OLEIVERB_INPLACEACTIVATE;
        if (shows) verb = OLEIVERB_OPEN;
        site = nullptr;
        window = 0;
    }
    return ask<IOleObject>(OLE_E_NOTRUNNING, [&](IOleObject& program) {
        return program.DoVerb(verb, message, site, index, window, rectangle);
    });
}

HRESULT EmbeddedObject::GetVerb(uint32_t index, OLEVERB* out) {
    const HRESULT registered = verbOfClass(link_ ? link_->classId : classId_, index, out);
    if (registered != OLEOBJ_E_NOVERBS) return registered;
    return ask<IOleObject>(registered, [&](IOleObject& program) { return program.GetVerb(index, out); });
}

HRESULT EmbeddedObject::Update() {
    const Counted<IOleObject> self(this);
    const bool wasRunning = IsRunning();
    HRESULT result = Run();
    if (result < 0) return result;
    ask<IOleObject>(S_OK, [](IOleObject& program) { return program.Update(); });
    // Marks the pictures as old to force a refresh; if the program has unsaved changes,
    // refreshStoredPictures still leaves them. A program started only for this is closed again
    // without saving.
    arePicturesOld_ = true;
    result = refreshStoredPictures();
    if (!wasRunning) Close(OLECLOSE_NOSAVE);
    const Counted<IAdviseSink> sink = viewSink_;
    if (sink && result >= 0) callOutside(E_UNEXPECTED, [&] { return sink->OnViewChange(viewAspect_, -1), S_OK; });
    return result;
}

HRESULT EmbeddedObject::GetUserClassID(GUID* out) {
    *out = link_ ? link_->classId : classId_;
    return S_OK;
}

HRESULT EmbeddedObject::GetUserType(uint32_t form, BSTR* out) {
    *out = nullptr;
    const HRESULT asked =
        ask<IOleObject>(OLE_E_NOTRUNNING, [&](IOleObject& program) { return program.GetUserType(form, out); });
    // Success without a string counts as no answer, and the registry is used.
    return asked >= 0 && *out ? asked : OleRegGetUserType(link_ ? link_->classId : classId_, form, out);
}

HRESULT EmbeddedObject::SetExtent(uint32_t aspect, const SIZE* size) {
    return ask<IOleObject>(OLE_E_NOTRUNNING, [&](IOleObject& program) { return program.SetExtent(aspect, size); });
}

HRESULT EmbeddedObject::GetExtent(uint32_t aspect, SIZE* out) {
    *out = {};
    const HRESULT asked =
        ask<IOleObject>(OLE_E_NOTRUNNING, [&](IOleObject& program) { return program.GetExtent(aspect, out); });
    if (asked >= 0) return asked;
    // Without an answer from the program the size is that of the stored picture. If there is none,
    // it is zero and the result OLE_E_BLANK.
    const std::optional<SIZE> size = pictures_.sizeOf(aspect);
    *out = size.value_or(SIZE());
    return size ? S_OK : OLE_E_BLANK;
}

HRESULT EmbeddedObject::Advise(IAdviseSink* sink, uint32_t* connection) {
    return objectSinks_.add(sink, connection);
}

HRESULT EmbeddedObject::Unadvise(uint32_t connection) {
    return objectSinks_.remove(connection);
}

HRESULT EmbeddedObject::GetMiscStatus(uint32_t aspect, uint32_t* out) {
    *out = 0;
    const HRESULT asked =
        ask<IOleObject>(OLE_E_NOTRUNNING, [&](IOleObject& program) { return program.GetMiscStatus(aspect, out); });
    return asked >= 0 ? asked : OleRegGetMiscStatus(link_ ? link_->classId : classId_, aspect, out);
}

// ---- its storage

HRESULT EmbeddedObject::GetClassID(GUID* out) {
    *out = classId_;
    return S_OK;
}

HRESULT EmbeddedObject::IsDirty() {
    // The flags come first, so the program is asked only when both are false. S_OK means dirty.
    return isNew_ || isChanged_ || isProgramDirty() ? S_OK : S_FALSE;
}

HRESULT EmbeddedObject::InitNew(IStorage* storage) {
    if (!storage) return E_INVALIDARG;
    if (storage_) return E_UNEXPECTED;
    storage_ = Counted(storage);
    isNew_ = true;
    return withinMemory([&] {
        pictures_.add({CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT}, 0);
        return S_OK;
    });
}

HRESULT EmbeddedObject::Load(IStorage* storage) {
    if (!storage) return E_INVALIDARG;
    // An object that has its storage takes no other from InitNew or Load; a new one comes through
    // SaveCompleted.
    if (storage_) return E_UNEXPECTED;
    return withinMemory([&] {
        storage_ = Counted(storage);
        loadLink(storage);
        pictures_.add({CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT}, 0);
        pictures_.load(storage);
        return S_OK;
    });
}

HRESULT EmbeddedObject::Save(IStorage* storage, int32_t) {
    const Counted<IOleObject> self(this);
    const Counted<IStorage> own = storage_;
    if (!storage || !own) return E_INVALIDARG;
    const bool isOwn = storage == own.get();
    // In a file of its own, the program may have to write more than what is stored here, for others that read it.
    const bool isAwakened = !isOwn && !link_ && !program_ && storage->IsFile() == S_OK && Run() >= 0;
    // A running embedded program writes itself. Otherwise the stored state is copied, and for the
    // object's own storage only the link and the pictures are left to write.
    HRESULT result = S_OK;
    if (program_ && !link_)
        result =
            ask<IPersistStorage>(E_NOINTERFACE, [&](IPersistStorage& program) { return program.Save(storage, isOwn); });
    else if (!isOwn)
        result = own->CopyTo(storage);
    if (isAwakened) endProgram();
    if (result < 0) return result;
    // Unlike refreshStoredPictures this doesn't ask whether the program is dirty: an embedded one
    // that runs has just written its state, which new pictures then match. A failure keeps the old
    // ones.
    if (arePicturesOld_) refreshPictures();
    return withinMemory([&] {
        result = saveLink(storage);
        if (result >= 0) result = pictures_.save(storage);
        if (result >= 0) hasSavedOwn_ = isOwn;
        return result;
    });
}

HRESULT EmbeddedObject::SaveCompleted(IStorage* storage) {
    // Null after a save into the object's own storage clears the flags; null after a copy to
    // another storage leaves them, as its own is still behind. A storage given here becomes its
    // own.
    if (storage || hasSavedOwn_) isNew_ = isChanged_ = false;
    hasSavedOwn_ = false;
    if (storage) storage_ = Counted(storage);
    if (link_) return S_OK;
    return ask<IPersistStorage>(S_OK, [&](IPersistStorage& program) { return program.SaveCompleted(storage); });
}

// From here until SaveCompleted brings a storage, Save gives E_INVALIDARG and makeProgram gives
// OLE_E_BLANK.
HRESULT EmbeddedObject::HandsOffStorage() {
    pictures_.leaveStorage();
    storage_ = {};
    if (link_) return S_OK;
    return ask<IPersistStorage>(S_OK, [](IPersistStorage& program) { return program.HandsOffStorage(); });
}

}   // namespace platform::embedding
