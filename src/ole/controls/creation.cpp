// Making objects: of a class, from a file, from data, as a control.
//
// The new object is made first, in a storage of its own (content.h). Only then the old one goes.

#include "ole/application.h"
#include "ole/controls/content.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "ole/controls/wait_pointer.h"
#include "ole/dialogs/insert_object.h"
#include "ole/source_events.h"
#include "platform/compound.h"
#include "platform/resources.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/user.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;
using platform::embedding::wideText;

namespace {

// For what failed in the services of the toolkit.
int32_t codeOfFailure(HRESULT result) {
    switch (result) {
    case STG_E_FILENOTFOUND: return no_such_source;
    case OLE_E_CANT_BINDTOSOURCE: return no_such_item;
    default: return object_not_made;
    }
}

std::string_view textOf(const char* text) {
    return text ? text : "";
}

int32_t createFromFile(KZROICONTROL& control, std::string_view file, std::string_view item, bool isLink, Content* out) {
    if (file.empty()) return no_such_source;
    out->fileName = file;
    const std::u16string path = wideText(out->fileName);
    const std::u16string part = wideText(std::string(item));
    IOleClientSite* const site = control.objectSite.get();
    const HRESULT result = isLink ? OleCreateLink(path.c_str(), part.empty() ? nullptr : part.c_str(), site,
                                                  out->storage.get(), out->object.out())
                                  : OleCreateFromFile(path.c_str(), site, out->storage.get(), out->object.out());
    control.becomeCurrent();
    return result < 0 ? codeOfFailure(result) : int32_t{done};
}

int32_t createOfClass(KZROICONTROL& control, const GUID& classId, Content* out) {
    const HRESULT result = OleCreate(classId, control.objectSite.get(), out->storage.get(), out->object.out());
    control.becomeCurrent();
    return result < 0 ? int32_t{object_not_made} : done;
}

int32_t createFromResult(KZROICONTROL& control, const KZROI_OLEUIINSERTOBJECT& result, Content* out) {
    if (result.isControl) return makeControl(control, result.classId, out);
    if (result.isFile || (!result.isNew && !result.file.empty())) {
        const int32_t failed = createFromFile(control, result.file, "", result.isLink, out);
        return failed ? int32_t{object_not_made} : done;
    }
    return createOfClass(control, result.classId, out);
}

void tellMissing(uint32_t text) {
    constexpr uint32_t caption = 18010;
    MessageBoxA(0, platform::findString(text), platform::findString(caption), MB_OK | MB_ICONEXCLAMATION);
}

}   // namespace

int32_t ole::beginContent(KZROICONTROL& control, Content* out) {
    control.isDesigned = control.isDesignMode();   // the object may ask at once
    return newStorage(&out->storage);
}

int32_t ole::newStorage(Counted<IStorage>* out, const KZROISTORAGE* place, std::string_view member) {
    if (!place) return StgCreateDocfile(nullptr, create_mode, out->out()) < 0 ? int32_t{storage_not_made} : done;
    if (!place->content()) return target_closed;
    const std::u16string name = wideText(std::string(member));
    return place->content()->CreateStorage(name.c_str(), create_mode, out->out()) < 0 ? int32_t{member_not_made} : done;
}

int32_t ole::makeControl(KZROICONTROL& control, const GUID& classId, Content* out) {
    constexpr uint32_t no_storage_text = 8090, not_run_text = 8091;
    out->isControl = true;
    GUID used = classId;
    OleGetAutoConvert(classId, &used);
    const HRESULT made = CoCreateInstance(used, IOleObject::id, reinterpret_cast<void**>(out->object.out()));
    control.becomeCurrent();
    if (made < 0) return made == E_NOINTERFACE ? no_object_interface : control_not_made;
    const Counted<IOleObject> object = out->object;
    const auto stored = query<IPersistStorage>(object.get());
    if (!stored) {
        tellMissing(no_storage_text);
        return no_storage_of_control;
    }
    if (const int32_t failed = createControlStorage(out->storage.get(), &out->controlStorage)) return failed;
    const HRESULT result = callOutside(E_UNEXPECTED, [&] {
        uint32_t status = 0;
        object->GetMiscStatus(DVASPECT_CONTENT, &status);
        if (status & OLEMISC_SETCLIENTSITEFIRST) object->SetClientSite(control.objectSite.get());
        HRESULT failed = stored->InitNew(out->controlStorage.get());
        if (failed >= 0) failed = OleSave(stored.get(), out->controlStorage.get(), 0);
        if (failed >= 0) failed = stored->SaveCompleted(nullptr);
        if (!(status & OLEMISC_SETCLIENTSITEFIRST)) object->SetClientSite(control.objectSite.get());
        return failed;
    });
    control.becomeCurrent();
    if (result < 0) return control_not_made;
    if (OleRun(object.get()) < 0) {
        tellMissing(not_run_text);
        return control_not_run;
    }
    return done;
}

// ---- the old object goes, the new one comes

int32_t KZROICONTROL::adopt(Content& content, bool push, KZROISTORAGE* target, std::string_view member) {
    const HeldControl held(*this);
    if (query<IOleLink>(content.object.get()) && session && session->secured)
        return object_not_made;   // it shows what is in a file
    platform::Held<KZROISTORAGE> place(target);
    if (target) target->retain();
    if (target) {
        Counted<IStorage> inner;
        int32_t failed = newStorage(&inner, target, member);
        if (!failed) failed = moveContent(content, inner.get());
        if (failed) return failed;
    }
    const std::string name(member);   // may be our own
    clear();
    memberName = name;
    if (target) attachTo(target);
    isControl = content.isControl;
    if (isControl) displayType = display_content;
    fileName = std::move(content.fileName);
    objectStorage = std::move(content.storage);
    controlStorage = std::move(content.controlStorage);
    object = std::move(content.object);
    link = query<IOleLink>(object.get());
    setLinkUpdate();
    if (content.icon.get()) setIcon(content.icon.release());
    if (const int32_t failed = connectObject(push)) {
        clear();
        return failed;
    }
    objectReplaced();
    return done;
}

// ---- what callers ask for

int32_t KZROICONTROL::insert(ROIINSERTINFO& info) {
    if (!currentApplication()) return not_begun;
    const HeldControl held(*this);
    Content made;
    if (const int32_t failed = beginContent(*this, &made)) return failed;
    int32_t failed;
    if (textOf(info.file).empty()) {
        KZROI_OLEUIINSERTOBJECT dialog;
        dialog.owner = info.owner;
        dialog.pages = ~info.pagesLeftOut;
        dialog.help = info.help;
        dialog.showsIcon = displayType == display_icon;
        const int32_t answer = KZROI_UIInsertObject(&dialog);
        becomeCurrent();
        if (answer != insert_chosen) return answer == insert_cancelled ? 1 : int32_t{dialog_failed};
        const WaitPointer wait;
        made.icon = IconPicture(dialog.icon);
        failed = createFromResult(*this, dialog, &made);
        info.displayType = dialog.showsIcon ? display_icon : display_content;
        if (!failed) displayType = info.displayType;
    } else {
        const WaitPointer wait;
        failed = createFromFile(*this, info.file, textOf(info.item), info.isLink, &made);
    }
    if (!failed) failed = adopt(made, true, info.storage, textOf(info.member));
    return failed;
}

int32_t KZROICONTROL::insertClass(const ROIINSERTCLASSINFO& info) {
    if (!currentApplication()) return not_begun;
    const HeldControl held(*this);
    GUID classId;
    if (CLSIDFromProgID(wideText(std::string(textOf(info.className))).c_str(), &classId) < 0) return no_such_class;
    Content made;
    int32_t failed = beginContent(*this, &made);
    if (!failed) failed = createOfClass(*this, classId, &made);
    if (!failed) failed = adopt(made, true, info.storage, textOf(info.member));
    if (!failed) className = textOf(info.className);
    return failed;
}

int32_t KZROICONTROL::insertFromDialogResult(const KZROI_OLEUIINSERTOBJECT& result, uint32_t eventClass) {
    if (!currentApplication()) return not_begun;
    const HeldControl held(*this);
    const WaitPointer wait;
    Content made;
    int32_t failed = beginContent(*this, &made);
    if (!failed) failed = createFromResult(*this, result, &made);
    if (!failed && result.icon) {   // the result keeps its own
        STGMEDIUM own, copy;
        own.kind = TYMED_MFPICT;
        own.memory = result.icon;
        if (OleDuplicateMedium(&own, CF_METAFILEPICT, &copy) >= 0) made.icon = IconPicture(copy.memory);
    }
    if (!failed) failed = adopt(made, true);
    if (failed) return failed;
    std::string classId;
    if (eventClass && result.isControl && !classIdText(&classId))
        declareSourceEvents(session, eventClass, classId.c_str());
    return done;
}

int32_t KZROICONTROL::createFromData(IDataObject* data, bool wantsLink) {
    const HeldControl held(*this);
    Content made;
    if (const int32_t failed = beginContent(*this, &made)) return failed;
    const HRESULT result = wantsLink
                               ? OleCreateLinkFromData(data, objectSite.get(), made.storage.get(), made.object.out())
                               : OleCreateFromData(data, objectSite.get(), made.storage.get(), made.object.out());
    becomeCurrent();
    if (result < 0) return data_refused;
    if (wantsLink && !query<IOleLink>(made.object.get())) return not_a_link;
    return adopt(made, true);
}

int32_t KZROICONTROL::setIcon(HGLOBAL icon) {
    STGMEDIUM medium;
    medium.kind = TYMED_MFPICT;
    medium.memory = icon;
    const FORMATETC format{CF_METAFILEPICT, DVASPECT_ICON, -1, TYMED_MFPICT};
    const auto cache = query<IOleCache>(object.get());
    const HRESULT result = callOutside(E_UNEXPECTED, [&] {
        if (!cache) return E_INVALIDARG;
        const HRESULT failed = cache->Cache(&format, ADVF_NODATA, nullptr);
        return failed < 0 ? failed : cache->SetCachedData(&format, &medium, 1);
    });
    if (result < 0) ReleaseStgMedium(&medium);
    if (result < 0) return object_not_made;
    displayType = display_icon;
    drawnFormat = format;
    isPictureOld = true;
    invalidate();
    return done;
}
