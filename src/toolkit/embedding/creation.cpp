// Making, loading, saving and running embedded objects.

#include "platform/compound.h"
#include "toolkit/embedding/embedded_object.h"

using namespace platform;
using embedding::EmbeddedObject;

namespace {

// With a reference for the caller.
Counted<EmbeddedObject> newObject(const GUID& classId) {
    Counted<EmbeddedObject> made;
    *made.out() = new EmbeddedObject(classId);
    return made;
}

// The last step of making an object: `detach` gives the reference to the caller and leaves `made`
// empty. What the site's setting returns is not looked at here.
HRESULT handOut(Counted<EmbeddedObject>& made, IOleClientSite* site, IOleObject** out) {
    if (site) made->SetClientSite(site);
    *out = made.detach();
    return S_OK;
}

}   // namespace

HRESULT OleCreate(const GUID& classId, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    if (!storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        GUID used = classId;
        // `used` keeps the class asked for when no other has taken its place.
        OleGetAutoConvert(classId, &used);
        Counted<EmbeddedObject> made = newObject(used);
        // `OleLoad` finds the class through the storage later and refuses one without it.
        HRESULT result = storage->SetClass(used);
        if (result >= 0) result = made->InitNew(storage);
        // Set before `Run`, so the object has its site when it starts, and a failure ends the
        // creation. That is why `handOut` gets no site below.
        if (result >= 0 && site) result = made->SetClientSite(site);
        if (result >= 0) result = made->Run();
        if (result < 0) return result;
        made->refreshPictures();
        return handOut(made, nullptr, out);
    });
}

// The program reads the file and writes the object's storage. It need not run any longer.
HRESULT OleCreateFromFile(const char16_t* file, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    if (!file || !storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        GUID classId;
        HRESULT result = GetClassFile(file, &classId);
        if (result < 0) return result == MK_E_UNAVAILABLE ? REGDB_E_CLASSNOTREG : result;
        Counted<IPersistFile> document;
        result = CoCreateInstance(classId, IPersistFile::id, reinterpret_cast<void**>(document.out()));
        if (result < 0) return result;
        result = callOutside(E_UNEXPECTED, [&] {
            // This is the program's own object, which reads the file directly. The
            // `EmbeddedObject` is made only afterwards, from the storage that is written here.
            const HRESULT loaded = document->Load(file, STGM_READ);
            const auto stored = query<IPersistStorage>(document.get());
            // A failed load is reported before a missing interface, since it says more about the
            // cause.
            if (loaded < 0 || !stored) return loaded < 0 ? loaded : E_NOINTERFACE;
            // 0 because the document came from a file and not from this storage, so it has to
            // write everything.
            const HRESULT saved = OleSave(stored.get(), storage, 0);
            return saved < 0 ? saved : stored->SaveCompleted(nullptr);
        });
        if (result < 0) return result;
        Counted<EmbeddedObject> made = newObject(classId);
        if ((result = made->Load(storage)) < 0) return result;
        // The pictures come from the document while it is still open, so this has to precede
        // `Close`. Saved beside the content, they can be shown later without the program.
        made->pictures().refresh(document.get());
        made->pictures().save(storage);
        callOutside(E_UNEXPECTED, [&] {
            // Nothing is lost without saving, as the storage already has it all. Whether closing
            // succeeds doesn't matter for the result.
            if (const auto object = query<IOleObject>(document.get())) object->Close(OLECLOSE_NOSAVE);
            return S_OK;
        });
        return handOut(made, site, out);
    });
}

HRESULT OleCreateLink(const char16_t* file, const char16_t* item, IOleClientSite* site, IStorage* storage,
                      IOleObject** out) {
    if (!file || !storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        GUID classId;
        HRESULT result = GetClassFile(file, &classId);
        if (result < 0) return result == MK_E_UNAVAILABLE ? REGDB_E_CLASSNOTREG : result;
        Counted<EmbeddedObject> made = newObject(classId);
        // Has to come before `Run`, which needs the file and item to find what it is to show.
        made->linkTo(file, item);
        // The file's class is used as it is, without the conversion that `OleCreate` and `OleLoad`
        // make.
        result = storage->SetClass(classId);
        if (result >= 0) result = made->InitNew(storage);
        if (result >= 0) result = made->Run();   // tells whether the item is there, and what it looks like
        if (result < 0) return result;
        made->refreshPictures();
        // After the pictures, for they are taken from the running object. What is handed out is a
        // link at rest.
        made->Close(OLECLOSE_NOSAVE);
        return handOut(made, site, out);
    });
}

HRESULT OleCreateDefaultHandler(const GUID& classId, IOleObject** out) {
    *out = nullptr;
    return withinMemory([&] {
        *out = new EmbeddedObject(classId);
        return S_OK;
    });
}

HRESULT OleLoad(IStorage* storage, IOleClientSite* site, IOleObject** out) {
    if (!storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        GUID classId;
        // The object gets the class that has taken the stored one's place, if there is one.
        // Nothing in this function writes that class back to the storage.
        HRESULT result = OleDoAutoConvert(storage, &classId);
        if (result < 0) return result;
        Counted<EmbeddedObject> made = newObject(classId);
        result = made->Load(storage);
        return result < 0 ? result : handOut(made, site, out);
    });
}

// Writes the class, then the content, then commits; the first failure ends it, so a half-written
// storage isn't committed. The caller has to call `SaveCompleted` itself, as `OleCreateFromFile`
// does.
HRESULT OleSave(IPersistStorage* object, IStorage* storage, int32_t sameAsLoad) {
    if (!object || !storage) return E_INVALIDARG;
    return callOutside(E_UNEXPECTED, [&] {
        GUID classId;
        HRESULT result = object->GetClassID(&classId);
        if (result >= 0) result = storage->SetClass(classId);
        if (result >= 0) result = object->Save(storage, sameAsLoad);
        return result < 0 ? result : storage->Commit();
    });
}

// ---- running

HRESULT OleRun(IUnknown* object) {
    return callOutside(E_UNEXPECTED, [&] {
        const auto runnable = query<IRunnableObject>(object);
        // An object without `IRunnableObject` has no state at rest and counts as running, so there
        // is nothing to do. `OleIsRunning` and `OleLockRunning` go by the same rule.
        return runnable ? runnable->Run() : S_OK;
    });
}

int32_t OleIsRunning(IUnknown* object) {
    int32_t isRunning = 0;
    callOutside(E_UNEXPECTED, [&] {
        const auto runnable = query<IRunnableObject>(object);
        // Null is not running; an object without the interface is; others are asked. The answer
        // stays 0 if the question can't be finished.
        isRunning = object && (!runnable || runnable->IsRunning());
        return S_OK;
    });
    return isRunning;
}

HRESULT OleLockRunning(IUnknown* object, int32_t lock, int32_t lastUnlockCloses) {
    return callOutside(E_UNEXPECTED, [&] {
        const auto runnable = query<IRunnableObject>(object);
        return runnable ? runnable->LockRunning(lock, lastUnlockCloses) : S_OK;
    });
}

HRESULT OleDraw(IUnknown* object, uint32_t aspect, HDC context, const RECT* bounds) {
    return callOutside(E_UNEXPECTED, [&] {
        const auto view = query<IViewObject>(object);
        // Here a missing interface is an error, unlike with running, since nothing would be drawn.
        return view ? view->Draw(aspect, context, bounds) : E_NOINTERFACE;
    });
}
