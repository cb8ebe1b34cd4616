#include "ole/controls/copied_object.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "ole/controls/content.h"
#include "ole/controls/descriptors.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/wait_pointer.h"
#include "platform/global.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/user.h"

using platform::callOutside;
using platform::Counted;
using platform::query;
using platform::takeUtf8;
using platform::embedding::wideText;

namespace ole {

namespace {

struct Formats {
    uint32_t descriptor = RegisterClipboardFormatA("Object Descriptor"),
             object = RegisterClipboardFormatA("Embedded Object"), link = RegisterClipboardFormatA("Link Source"),
             linkDescriptor = RegisterClipboardFormatA("Link Source Descriptor");
};
const Formats& formats() {
    static const Formats all;
    return all;
}

class CopiedObject final : public platform::CountedObject<CopiedObject, IDataObject> {
public:
    CopiedObject(Counted<IOleObject> object, Counted<IStorage> storage, CopyFor purpose, std::u16string source,
                 uint32_t aspect)
        : object_(std::move(object)), storage_(std::move(storage)), source_(std::move(source)), aspect_(aspect) {
        const auto offer = [&](uint32_t format, uint32_t media, uint32_t shown = DVASPECT_CONTENT) {
            offered_.push_back({format, shown, -1, media});
        };
        const Formats& names = formats();
        if (purpose == CopyFor::clipboard) {
            offer(names.descriptor, TYMED_HGLOBAL);
            offer(names.object, TYMED_ISTORAGE);
            offer(CF_METAFILEPICT, TYMED_MFPICT);
            offer(CF_BITMAP, TYMED_GDI);
            offer(CF_TEXT, TYMED_HGLOBAL);
        } else {
            offer(names.object, TYMED_ISTORAGE);
            offer(names.descriptor, TYMED_HGLOBAL);
            offer(CF_METAFILEPICT, TYMED_MFPICT);
            offer(CF_METAFILEPICT, TYMED_MFPICT, DVASPECT_DOCPRINT);
        }
        if (!query<IOleLink>(object_.get())) return;
        offer(names.link, TYMED_HGLOBAL);
        offer(names.linkDescriptor, TYMED_HGLOBAL);
    }

    HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) override {
        *out = {};
        if (QueryGetData(format) != S_OK) return DV_E_FORMATETC;
        return withinMemory([&] {
            const Formats& names = formats();
            if (format->format == CF_METAFILEPICT || format->format == CF_BITMAP) return picture(*format, out);
            if (format->format == names.object) {
                Counted<IStorage> copy;
                if (newStorage(&copy)) return E_OUTOFMEMORY;
                const HRESULT result = storage_->CopyTo(copy.get());
                if (result < 0) return result;
                out->storage = copy.detach();
                out->kind = TYMED_ISTORAGE;
                return S_OK;
            }
            constexpr uint32_t shared = GMEM_MOVEABLE | GMEM_DDESHARE;
            out->memory = format->format == CF_TEXT      ? platform::blockWith(typeName() + '\0', shared)
                          : format->format == names.link ? platform::blockWith(linkSource(), shared)
                                                         : descriptor();
            out->kind = out->memory ? TYMED_HGLOBAL : TYMED_NULL;
            return out->memory ? S_OK : E_OUTOFMEMORY;
        });
    }
    HRESULT GetDataHere(const FORMATETC* format, STGMEDIUM* place) override {
        if (format->format != formats().object || QueryGetData(format) != S_OK || place->kind != TYMED_ISTORAGE)
            return DV_E_FORMATETC;
        return callOutside(E_UNEXPECTED, [&] { return storage_->CopyTo(place->storage); });
    }
    HRESULT QueryGetData(const FORMATETC* format) override {
        const bool isThere = std::ranges::any_of(offered_, [&](const FORMATETC& each) {
            return each.format == format->format && each.aspect == format->aspect && each.media & format->media;
        });
        return isThere ? S_OK : DV_E_FORMATETC;
    }
    HRESULT EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) override {
        *out = nullptr;
        if (direction != DATADIR_GET) return E_NOTIMPL;
        *out = OleFormatEnumerator(offered_.data(), static_cast<uint32_t>(offered_.size()));
        return *out ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT DUnadvise(uint32_t) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT EnumDAdvise(IUnknown** out) override { return *out = nullptr, OLE_E_ADVISENOTSUPPORTED; }

private:
    // The one that is kept is sharp enough for a page, too.
    HRESULT picture(FORMATETC format, STGMEDIUM* out) const {
        format.aspect = DVASPECT_CONTENT;
        const auto data = query<IDataObject>(object_.get());
        return data ? data->GetData(&format, out) : E_NOINTERFACE;
    }
    std::string typeName() const {
        BSTR name = nullptr;
        return object_->GetUserType(USERCLASSTYPE_FULL, &name) < 0 ? std::string() : takeUtf8(name);
    }
    std::string linkSource() const {
        BSTR file = nullptr, item = nullptr;
        query<IOleLink>(object_.get())->GetSource(&file, &item);
        return takeUtf8(file) + '\0' + takeUtf8(item) + '\0';
    }
    HGLOBAL descriptor() const {
        return KZOLE_ObjectDescriptorFromOleObject(object_.get(), source_.c_str(), aspect_, {}, nullptr);
    }

    const Counted<IOleObject> object_;
    const Counted<IStorage> storage_;
    const std::u16string source_;
    const uint32_t aspect_;
    std::vector<FORMATETC> offered_;
};

}   // namespace

int32_t copyObject(KZROICONTROL& control, CopyFor purpose, Counted<IDataObject>* out) {
    const Counted<IOleObject> original = control.object;
    if (!original) return no_object;
    const HeldControl held(control);
    const WaitPointer wait;
    const auto data = query<IDataObject>(original.get());
    Counted<IStorage> storage;
    Counted<IOleObject> copy;
    if (!data || newStorage(&storage)) return copy_not_made;
    const HRESULT result = OleCreateFromData(data.get(), nullptr, storage.get(), copy.out());
    control.becomeCurrent();
    if (result < 0) return copy_not_made;
    const bool isDragged = purpose == CopyFor::dragging;
    *out->out() = new CopiedObject(std::move(copy), std::move(storage), purpose,
                                   isDragged ? u"Velmorandine" : wideText(control.applicationName),
                                   isDragged ? DVASPECT_CONTENT : control.drawnFormat.aspect);
    return done;
}

}   // namespace ole
