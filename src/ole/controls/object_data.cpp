// An object's data in formats of the clipboard, and what the clipboard has for the control.

#include "ole/controls/site_calls.h"
#include "ole/controls/wait_pointer.h"
#include "platform/global.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;

namespace {

// The object runs as long as this lives, and is afterwards as it was.
class Running {
public:
    explicit Running(KZROICONTROL& control)
        : control_(control), object_(control.object), wasRunning_(OleIsRunning(object_.get())) {
        if (wasRunning_) return;
        const WaitPointer wait;
        OleRun(object_.get());
    }
    ~Running() {
        if (!wasRunning_) callOutside(E_UNEXPECTED, [&] { return object_->Close(OLECLOSE_SAVEIFDIRTY); });
        control_.becomeCurrent();
    }
    Running& operator=(Running&&) = delete;

private:
    KZROICONTROL& control_;
    const Counted<IOleObject> object_;
    const bool wasRunning_;
};

bool takesClipboard(HRESULT (*ask)(IDataObject* data)) {
    Counted<IDataObject> data;
    return OleGetClipboard(data.out()) >= 0 && data && ask(data.get()) == S_OK;
}

}   // namespace

int32_t KZROICONTROL::dataObject(IDataObject** out) {
    *out = nullptr;
    if (!object) return no_control;
    *out = query<IDataObject>(object.get()).detach();
    return *out ? int32_t{done} : no_data_object;
}

int32_t KZROICONTROL::getData(uint32_t format, std::string* out) {
    const HeldControl held(*this);
    const auto data = query<IDataObject>(object.get());
    if (!data) return no_data_interface;
    const Running running(*this);
    const FORMATETC wanted{format, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    STGMEDIUM medium;
    if (callOutside(E_UNEXPECTED, [&] { return data->GetData(&wanted, &medium); }) < 0) return data_not_given;
    const bool isThere = medium.kind == TYMED_HGLOBAL && GlobalLock(medium.memory);
    if (isThere) *out = platform::bytesOf(medium.memory);
    ReleaseStgMedium(&medium);
    return isThere ? int32_t{done} : data_not_given;
}

int32_t KZROICONTROL::setData(uint32_t format, std::string_view bytes) {
    const HeldControl held(*this);
    if (!object) return no_interface_to_set;
    const Running running(*this);
    const auto data = query<IDataObject>(object.get());
    if (!data) return no_interface_to_set;
    STGMEDIUM medium;
    medium.memory = platform::blockWith(bytes, GMEM_MOVEABLE | GMEM_NOCOMPACT | GMEM_DDESHARE);
    if (!medium.memory) return no_block_for_data;
    medium.kind = TYMED_HGLOBAL;
    const FORMATETC given{format, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    const HRESULT result = callOutside(E_UNEXPECTED, [&] {
        const HRESULT failed = data->SetData(&given, &medium, 0);
        if (const Counted<IOleObject> own = object; own && failed >= 0) own->Update();
        return failed;
    });
    ReleaseStgMedium(&medium);
    return result < 0 ? int32_t{data_not_taken} : done;
}

// ---- the clipboard

int32_t KZROICONTROL::canPaste(int32_t* out) {
    *out = contentsAllowed != only_linked && takesClipboard(OleQueryCreateFromData);
    return done;
}

int32_t KZROICONTROL::canPasteLink(int32_t* out) {
    *out = contentsAllowed != only_embedded && takesClipboard(OleQueryLinkFromData);
    return done;
}

int32_t KZROICONTROL::canPasteSpecial(int32_t* out) {
    int32_t isLink = 0;
    canPaste(out);
    canPasteLink(&isLink);
    *out |= isLink;
    return done;
}
