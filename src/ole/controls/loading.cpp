// Objects that come from storage: a file, a member of a script's storage, or bytes of a database or a library entry.
//
// A control has a stream of its own name beside its storage, which tells it from a document. Damaged bytes leave the control empty.

#include <cstring>

#include "ole/application.h"
#include "ole/controls/content.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "platform/compound.h"
#include "toolkit/embedding/texts.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;
using platform::embedding::wideText;

namespace {

int32_t loadControl(KZROICONTROL& control, Content* out) {
    out->isControl = true;
    if (const int32_t failed = openControlStorage(out->storage.get(), &out->controlStorage)) return failed;
    GUID classId;
    if (OleDoAutoConvert(out->controlStorage.get(), &classId) < 0 &&
        (out->controlStorage->GetClass(&classId) < 0 || classId == IID_NULL))
        return no_control_class;
    if (classId == IID_NULL) return no_control_class;
    const HRESULT made = CoCreateInstance(classId, IOleObject::id, reinterpret_cast<void**>(out->object.out()));
    control.becomeCurrent();
    if (made < 0 && made != REGDB_E_CLASSNOTREG) return control_not_loaded;
    if (made < 0 && OleCreateDefaultHandler(classId, out->object.out()) < 0) return no_default_handler;

    const Counted<IOleObject> object = out->object;
    uint32_t status = 0;
    const auto giveSite = [&] {
        callOutside(E_UNEXPECTED, [&] { return object->SetClientSite(control.objectSite.get()); });
    };
    callOutside(E_UNEXPECTED, [&] { return object->GetMiscStatus(DVASPECT_CONTENT, &status); });
    if (status & OLEMISC_SETCLIENTSITEFIRST) giveSite();
    const int32_t failed = loadProperties(out->storage.get(), out->controlStorage.get(), object.get());
    if (!failed && !(status & OLEMISC_SETCLIENTSITEFIRST)) giveSite();
    control.becomeCurrent();
    return failed;
}

Counted<IDataObject> dataOf(IOleObject* object) {
    return query<IDataObject>(object);
}

}   // namespace

int32_t ole::openControlStorage(IStorage* storage, Counted<IStorage>* out) {
    if (!storage) return no_outer_storage;
    return storage->OpenStorage(control_storage_name, open_mode, out->out()) < 0 ? int32_t{inner_storage_failed} : done;
}

int32_t ole::loadContent(KZROICONTROL& control, Counted<IStorage> storage, Content* out) {
    control.isDesigned = control.isDesignMode();
    out->storage = std::move(storage);
    {
        Counted<IStream> mark;
        if (out->storage->OpenStream(control_stream_name, STGM_SHARE_EXCLUSIVE | STGM_READ, mark.out()) >= 0) {
            mark = {};
            return loadControl(control, out);
        }
    }
    const HRESULT result = OleLoad(out->storage.get(), control.objectSite.get(), out->object.out());
    control.becomeCurrent();
    if (result < 0) return object_not_loaded;
    return done;
}

// Most controls keep themselves in their storage, some only hand out a stream of properties.
int32_t ole::loadProperties(IStorage* storage, IStorage* controlStorage, IOleObject* object) {
    const bool isStored = callOutside(E_UNEXPECTED, [&] {
                              const auto stored = query<IPersistStorage>(object);
                              return stored ? stored->Load(controlStorage) : E_NOINTERFACE;
                          }) >= 0;
    Counted<IStream> stream;
    uint64_t size = 0;
    const auto data = dataOf(object);
    if (data && storage->OpenStream(control_stream_name, STGM_SHARE_EXCLUSIVE | STGM_READ, stream.out()) >= 0)
        stream->GetSize(&size);
    if (!size) return isStored ? done : int32_t{properties_not_loaded};
    STGMEDIUM medium;
    medium.kind = TYMED_ISTREAM;
    medium.stream = stream.get();
    const bool isSet = callOutside(E_UNEXPECTED, [&] {
                           const FORMATETC usual{propertyFormat(), DVASPECT_CONTENT, -1, TYMED_ISTREAM};
                           if (data->SetData(&usual, &medium, 0) >= 0) return S_OK;
                           stream->Seek(0, 0, nullptr);
                           const FORMATETC other = streamFormatOf(data.get(), DATADIR_SET);
                           return other.format ? data->SetData(&other, &medium, 0) : DV_E_FORMATETC;
                       }) >= 0;
    return isStored || isSet ? done : int32_t{properties_not_loaded};
}

// ---- from a file or a script's storage

int32_t KZROICONTROL::open(const ROIOPENINFO& info) {
    if (!currentApplication()) return not_begun;
    const HeldControl held(*this);
    const std::string name = info.name ? info.name : "";
    platform::Held<KZROISTORAGE> place(info.storage);
    if (place) place->retain();
    if (place && !place->content()) return storage_closed;
    // What the control has open itself, nobody else can open: it is read anew.
    const bool isOwn =
        object && (place ? storage.get() == place.get() && _stricmp(memberName.c_str(), name.c_str()) == 0
                         : !storage && !fileName.empty() && fileName == name);
    if (isOwn) clear();

    Counted<IStorage> opened;
    const std::u16string path = wideText(name);
    if (place) {
        if (place->content()->OpenStorage(path.c_str(), open_mode, opened.out()) < 0) return member_not_opened;
    } else {
        const HRESULT result = StgOpenStorage(path.c_str(), open_mode, opened.out());
        if (result == STG_E_FILENOTFOUND) return file_missing;
        // A file of another kind stays as it is: nothing here converts it.
        if (result == STG_E_INVALIDHEADER) return info.mayConvert ? not_converted : not_a_storage_file;
        if (result < 0) return file_not_read;
    }
    Content loaded;
    if (const int32_t failed = loadContent(*this, std::move(opened), &loaded)) return failed;
    if (!place) loaded.fileName = name;
    if (const int32_t failed = adopt(loaded, false)) return failed;
    memberName = name;
    if (place) attachTo(place.get());
    setUpLink();
    return done;
}

// ---- from bytes

int32_t KZROICONTROL::setBinary(const void* image) {
    const HeldControl held(*this);
    uint32_t size = 0;
    if (image) std::memcpy(&size, image, sizeof size);
    // The image may be what the control itself has given, and its end may be that of the image.
    Counted<IStorage> opened;
    HRESULT result = S_OK;
    if (size) result = StgOpenStorageOnBytes(static_cast<const char*>(image) + sizeof size, size, opened.out());
    clear();
    if (!size) return done;
    if (result < 0) return result == STG_E_INVALIDHEADER ? image_damaged : image_not_opened;
    Content loaded;
    int32_t failed = loadContent(*this, std::move(opened), &loaded);
    if (!failed) failed = adopt(loaded, false);
    if (!failed) setUpLink();
    return failed;
}
