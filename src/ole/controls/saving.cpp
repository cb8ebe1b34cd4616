// Saving objects where they are kept, into other storages, and as bytes.

#include <algorithm>

#include "ole/controls/content.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "platform/compound.h"
#include "platform/file.h"
#include "platform/meanwhile.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/user.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;
using platform::embedding::wideText;

namespace {

// Writes the state of a control, with its class, and tells it that this is done.
HRESULT storeControl(IPersistStorage* stored, IStorage* target, bool isOwn, bool keepsThere) {
    return callOutside(E_UNEXPECTED, [&] {
        const HRESULT result = OleSave(stored, target, isOwn);
        return result < 0 ? result : stored->SaveCompleted(keepsThere ? target : nullptr);
    });
}

int32_t innerStorage(IStorage* target, Counted<IStorage>* out) {
    return openControlStorage(target, out) ? createControlStorage(target, out) : int32_t{done};
}

}   // namespace

uint32_t ole::propertyFormat() {
    return RegisterClipboardFormatA(platform::idText(CLSID_PersistPropset).c_str());
}

FORMATETC ole::streamFormatOf(IDataObject* data, uint32_t direction) {
    Counted<IEnumFORMATETC> formats;
    FORMATETC format;
    if (data->EnumFormatEtc(direction, formats.out()) < 0 || !formats) return {};
    uint32_t count = 0;
    while (formats->Next(1, &format, &count) == S_OK && count == 1)
        if (format.media & TYMED_ISTREAM) return {format.format, format.aspect, format.index, TYMED_ISTREAM};
    return {};
}

int32_t ole::createControlStorage(IStorage* storage, Counted<IStorage>* out) {
    if (!storage) return no_outer_storage;
    return storage->CreateStorage(control_storage_name, create_mode, out->out()) < 0 ? int32_t{inner_storage_failed}
                                                                                     : done;
}

// The stream marks the storage as one of a control, also when the control has no properties to write. Only what was written as a whole
// takes the place of the old one.
int32_t ole::saveProperties(IStorage* storage, IOleObject* object) {
    Counted<IStream> written, stream;
    if (CreateStreamOnMemory(written.out()) < 0) return properties_not_saved;
    const auto data = query<IDataObject>(object);
    STGMEDIUM medium;
    medium.kind = TYMED_ISTREAM;
    medium.stream = written.get();
    const HRESULT given = !data ? E_NOINTERFACE : callOutside(E_UNEXPECTED, [&] {
        const FORMATETC usual{propertyFormat(), DVASPECT_CONTENT, -1, TYMED_ISTREAM};
        if (data->GetDataHere(&usual, &medium) >= 0) return S_OK;
        written->SetSize(0);
        written->Seek(0, 0, nullptr);
        const FORMATETC other = streamFormatOf(data.get(), DATADIR_GET);
        return other.format ? data->GetDataHere(&other, &medium) : DV_E_FORMATETC;
    });
    const bool isThere = storage->OpenStream(control_stream_name, STGM_SHARE_EXCLUSIVE | STGM_READ, stream.out()) >= 0;
    stream = {};
    if (given < 0 && isThere) return properties_not_saved;
    if (storage->CreateStream(control_stream_name, create_mode, stream.out()) < 0) return properties_not_saved;
    if (given < 0) return properties_not_saved;
    uint64_t left = 0;
    written->GetSize(&left);
    written->Seek(0, 0, nullptr);
    char part[4096];
    while (left) {
        uint32_t count = 0;
        if (written->Read(part, static_cast<uint32_t>(std::min<uint64_t>(left, sizeof part)), &count) < 0 || !count ||
            stream->Write(part, count, nullptr) < 0)
            return properties_not_saved;
        left -= count;
    }
    return done;
}

int32_t ole::moveContent(Content& content, IStorage* target) {
    const auto stored = query<IPersistStorage>(content.object.get());
    if (!stored) return object_without_storage;
    if (content.storage && content.storage->CopyTo(target) < 0) return target_not_copied;
    if (content.isControl) {
        saveProperties(target, content.object.get());
        Counted<IStorage> inner;
        if (const int32_t failed = innerStorage(target, &inner)) return failed;
        if (storeControl(stored.get(), inner.get(), false, true) < 0) return object_not_saved;
        content.controlStorage = std::move(inner);
    } else if (storeControl(stored.get(), target, false, true) < 0) {
        return object_not_saved;
    }
    content.storage = Counted(target);
    return done;
}

// ---- where it is kept

int32_t KZROICONTROL::save(bool sameAsLoad) {
    return saveInto(nullptr, sameAsLoad);
}

int32_t KZROICONTROL::saveInto(IStorage* given, bool sameAsLoad) {
    const Counted<IStorage> target = given ? Counted(given) : objectStorage;
    const Counted<IOleObject> saved = object;
    if (!saved || !target) return done;
    const auto stored = query<IPersistStorage>(saved.get());
    if (!stored) return object_without_storage;
    const HeldControl held(*this);
    const platform::Meanwhile busy(isBusy, true);

    const bool isOwn = target.get() == objectStorage.get();
    HRESULT result;
    if (isControl) {
        saveProperties(target.get(), saved.get());
        Counted<IStorage> inner = isOwn ? controlStorage : Counted<IStorage>();
        if (const int32_t failed = inner ? done : innerStorage(target.get(), &inner)) return failed;
        result = storeControl(stored.get(), inner.get(), isOwn && sameAsLoad, false);
        if (result >= 0) result = target->Commit();
    } else {
        if (const Counted<IOleDocumentView> shown = documentView;
            shown && displayType == display_document && !isDesigned) {
            Counted<IStream> stream;
            if (target->CreateStream(document_stream_name, create_mode, stream.out()) >= 0)
                callOutside(E_UNEXPECTED, [&] { return shown->SaveViewState(stream.get()); });
        }
        result = storeControl(stored.get(), target.get(), isOwn && sameAsLoad, false);
    }
    becomeCurrent();
    return result < 0 ? int32_t{object_not_saved} : done;
}

// ---- into another storage, where it stays

int32_t KZROICONTROL::saveAs(const ROISAVEASINFO& info) {
    const HeldControl held(*this);
    const std::string name = info.name ? info.name : "";
    if (!object || !objectStorage) return no_object;
    if (name.empty()) return info.storage ? target_without_name : file_without_name;
    platform::Held<KZROISTORAGE> place(info.storage);
    if (place) place->retain();
    if (place && !place->content()) return target_closed;
    const bool isSameMember = place && storage.get() == place.get() && _stricmp(memberName.c_str(), name.c_str()) == 0;
    if (isSameMember || (!place && !storage && !fileName.empty() && fileName == name)) return save(true);

    const std::u16string path = wideText(name);
    const bool isNewFile = !place && GetFileAttributesA(name.c_str()) == ~uint32_t{0};
    Counted<IStorage> target;
    const HRESULT made = place ? place->content()->CreateStorage(path.c_str(), create_mode, target.out())
                               : StgCreateDocfile(path.c_str(), create_mode, target.out());
    if (made < 0) return place ? target_not_made : target_file_not_made;

    const bool wasBusy = std::exchange(isBusy, true);
    Content content;
    content.object = object;
    content.storage = objectStorage;
    content.controlStorage = controlStorage;
    content.isControl = isControl;
    const Counted<IStorage> before = objectStorage, beforeInner = controlStorage;
    int32_t failed = moveContent(content, target.get());
    if (!failed && target->Commit() < 0) failed = target_file_not_committed;
    isBusy = wasBusy;
    becomeCurrent();
    if (failed) {   // all is as it was
        if (const auto stored = query<IPersistStorage>(content.object.get());
            stored && content.storage.get() != before.get())
            callOutside(E_UNEXPECTED,
                        [&] { return stored->SaveCompleted(isControl ? beforeInner.get() : before.get()); });
        content = {};
        target->Revert();
        target = {};
        if (isNewFile) DeleteFileA(name.c_str());
        if (place) place->content()->DestroyElement(path.c_str());
        return failed;
    }
    if (!isStillOf(content.object.get())) return done;
    objectStorage = std::move(content.storage);
    controlStorage = std::move(content.controlStorage);
    detach();
    memberName = name;
    fileName = place ? "" : name;
    if (place) attachTo(place.get());
    return done;
}

void KZROICONTROL::attachTo(KZROISTORAGE* given) {
    detach();
    given->retain();
    storage = platform::Held(given);
    given->enterControl(this);
}

void KZROICONTROL::detach() {
    const platform::Held<KZROISTORAGE> before = std::move(storage);
    storage = {};
    if (before) before->leaveControl(this);
}

int32_t KZROICONTROL::storageMoved() {
    if (!object || !storage || !storage->content()) return done;
    const HeldControl held(*this);
    Counted<IStorage> target;
    if (storage->content()->OpenStorage(wideText(memberName).c_str(), open_mode, target.out()) < 0)
        return member_not_opened;
    Content content;
    content.object = object;
    content.isControl = isControl;
    const int32_t failed = moveContent(content, target.get());
    becomeCurrent();
    if (failed || !isStillOf(content.object.get())) return failed;
    objectStorage = std::move(content.storage);
    controlStorage = std::move(content.controlStorage);
    return done;
}

int32_t KZROICONTROL::openDocumentStream(Counted<IStream>* out) {
    if (!objectStorage) return no_outer_storage;
    if (objectStorage->OpenStream(document_stream_name, open_mode, out->out()) >= 0) return done;
    const HRESULT made = objectStorage->CreateStream(document_stream_name, create_mode, out->out());
    return made < 0 ? int32_t{inner_storage_failed} : done;
}

// ---- as bytes

int32_t KZROICONTROL::getBinary(HGLOBAL* out) {
    *out = 0;
    if (!object) return done;
    Counted<IStorage> written;
    if (const int32_t failed = newStorage(&written)) return failed;
    if (const int32_t failed = saveInto(written.get(), false)) return failed;
    return StgWriteToGlobal(written.get(), out) < 0 ? int32_t{no_image_block} : done;
}
