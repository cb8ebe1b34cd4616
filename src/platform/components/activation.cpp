// Making objects by their class: factories that the thread has registered, else those of the module that the registry names.

#include <unistd.h>

#include <memory>

#include "platform/components/thread_state.h"
#include "platform/file.h"
#include "platform/module.h"
#include "platform/text.h"

using namespace platform;

namespace {

// One word for each thread: a library that is loaded later finds little room for the variables of threads.
thread_local std::unique_ptr<ThreadState> state;

// The module named under the class's InProcServer32 key is loaded and asked through its
// DllGetClassObject. A class without that value isn't registered; a module that can't be loaded
// and one that lacks the function give the same error.
HRESULT factoryFromModule(const GUID& classId, const GUID& id, void** out) {
    const std::string module = classesText("CLSID\\" + idText(classId) + "\\InProcServer32");
    if (module.empty()) return REGDB_E_CLASSNOTREG;
    const HMODULE loaded = LoadLibraryA(module.c_str());
    auto* give =
        reinterpret_cast<DllGetClassObjectFunction*>(loaded ? GetProcAddress(loaded, "DllGetClassObject") : nullptr);
    if (!give) return CO_E_DLLNOTFOUND;
    expectExceptions();
    return callOutside(E_UNEXPECTED, [&] { return give(classId, id, out); });
}

// The class of the file's ending: .xls is that of a name, which has a class id.
HRESULT classOfFile(const std::string& path, GUID* out) {
    // The last dot or separator decides: in "a.b/file" that is the slash, so there is no ending.
    // Otherwise the ending is looked up with its dot, and without a name CLSIDFromProgID refuses
    // the empty text.
    const size_t dot = path.find_last_of(".\\/");
    const std::string name = dot != path.npos && path[dot] == '.' ? classesText(path.substr(dot)) : "";
    const BSTR text = SysAllocStringUtf8(name.c_str());
    const HRESULT result = CLSIDFromProgID(text, out);
    SysFreeString(text);
    return result;
}

}   // namespace

// Made at the first registration on a thread. Null when there is no memory, so callers have to
// check it.
ThreadState* platform::threadState() {
    if (!state) state.reset(new (std::nothrow) ThreadState);
    return state.get();
}

HRESULT Offers::add(IUnknown* object, const GUID& classId, uint32_t* out) {
    if (!object || !out) return E_INVALIDARG;
    return withinMemory([&] {
        // Numbers count up and aren't given again after a removal, so an old number can't remove a
        // later offer.
        offers_.push_back({classId, Counted(object), ++lastNumber_});
        *out = lastNumber_;
        return S_OK;
    });
}

HRESULT Offers::remove(uint32_t number) {
    const auto found = std::ranges::find(offers_, number, &Offer::number);
    if (found == offers_.end()) return E_INVALIDARG;
    const Counted<IUnknown> object = std::move(found->object);   // may end, and then the list is whole again
    offers_.erase(found);
    return S_OK;
}

Counted<IUnknown> Offers::find(const GUID& classId) const {
    // Searched from the newest: of two offers for one class the later one wins, and the earlier
    // one shows again when that is removed.
    const auto found =
        std::find_if(offers_.rbegin(), offers_.rend(), [&](const Offer& offer) { return offer.classId == classId; });
    return found == offers_.rend() ? Counted<IUnknown>() : found->object;
}

bool platform::isThisMachine(const std::string& name) {
    const std::string plain = name.starts_with("\\\\") ? name.substr(2) : name;
    char own[256] = "";
    // One byte less than the buffer, which starts as zeros, so that a name cut short still ends.
    gethostname(own, sizeof own - 1);
    for (const char* known : {static_cast<const char*>(own), "localhost", "127.0.0.1", "::1", "."})
        if (_stricmp(plain.c_str(), known) == 0) return true;
    return false;
}

HRESULT CoGetClassObject(const GUID& classId, const GUID& id, void** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // Looks at `state` itself, since a mere search needn't make one. What the thread registered
    // goes before the registry.
    if (state)
        if (const Counted<IUnknown> factory = state->factories.find(classId)) return factory->QueryInterface(id, out);
    return withinMemory([&] { return factoryFromModule(classId, id, out); });
}

HRESULT CoCreateInstance(const GUID& classId, const GUID& id, void** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    void* found = nullptr;
    if (const HRESULT result = CoGetClassObject(classId, IClassFactory::id, &found); result < 0) return result;
    // A module may report success and yet give nothing.
    if (!found) return E_UNEXPECTED;
    // Takes over the reference that came with `found`, so the factory is released on every way
    // out.
    Counted<IClassFactory> factory;
    *factory.out() = static_cast<IClassFactory*>(found);
    const HRESULT result = callOutside(E_UNEXPECTED, [&] { return factory->CreateInstance(nullptr, id, out); });
    // Success without an object becomes an error, so callers may use *out after any result that
    // isn't negative.
    return result >= 0 && !*out ? E_UNEXPECTED : result;
}

HRESULT CoGetObject(const char16_t* path, const GUID& id, void** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        const std::string file = takeUtf8(SysAllocString(path));
        if (file.empty() || GetFileAttributesA(file.c_str()) == 0xFFFFFFFF) return MK_E_SYNTAX;
        GUID classId;
        // Whatever keeps the ending from leading to a class id, the caller sees one error: the
        // file is there, but nothing opens it.
        if (classOfFile(file, &classId) < 0) return MK_E_CANTOPENFILE;
        Counted<IPersistFile> document;
        void* made = nullptr;
        if (const HRESULT result = CoCreateInstance(classId, IPersistFile::id, &made); result < 0) return result;
        *document.out() = static_cast<IPersistFile*>(made);
        // The object loads the file before it is asked for the wanted interface. `document` drops
        // its own reference at the end; the caller's is the one from QueryInterface.
        return callOutside(E_UNEXPECTED, [&] {
            const HRESULT result = document->Load(path, 0);
            return result < 0 ? result : document->QueryInterface(id, out);
        });
    });
}

HRESULT CoRegisterClassObject(const GUID& classId, IUnknown* factory, uint32_t* out) {
    ThreadState* own = threadState();
    return own ? own->factories.add(factory, classId, out) : E_OUTOFMEMORY;
}

HRESULT CoRevokeClassObject(uint32_t number) {
    // Without a state this thread has registered nothing, so no number can be right.
    return state ? state->factories.remove(number) : E_INVALIDARG;
}

HRESULT RegisterActiveObject(IUnknown* object, const GUID& classId, uint32_t* out) {
    ThreadState* own = threadState();
    return own ? own->running.add(object, classId, out) : E_OUTOFMEMORY;
}

HRESULT RevokeActiveObject(uint32_t number) {
    return state ? state->running.remove(number) : E_INVALIDARG;
}

// The reference that `find` returns is detached, not released: it belongs to the caller.
HRESULT GetActiveObject(const GUID& classId, IUnknown** out) {
    if (!out) return E_INVALIDARG;
    *out = state ? state->running.find(classId).detach() : nullptr;
    return *out ? S_OK : MK_E_UNAVAILABLE;
}
