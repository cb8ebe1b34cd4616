/*
 * Offers the blocks of a BlockSource as an IDataObject, and converts between blocks and the media
 * in which such data travels. mediumOf decides the medium for each format, and the object's
 * answers as well as both conversions go by it. A request passes `fits`, gets a copy from the
 * source and becomes a medium through mediumOfBlock; blockOf goes the other way. Both conversions
 * take over what they are given. The data can only be read, so setting it and asking for notices
 * are refused.
 */
#include "toolkit/embedding/transferred_data.h"

#include <algorithm>
#include <cstring>

#include "platform/components.h"
#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "toolkit/user.h"

namespace platform::embedding {

namespace {

void copyBytes(HGLOBAL from, HGLOBAL to) {   // as many as both have
    const void* const source = GlobalLock(from);
    void* const target = GlobalLock(to);
    if (source && target) std::memcpy(target, source, std::min(GlobalSize(from), GlobalSize(to)));
    if (target) GlobalUnlock(to);
    if (source) GlobalUnlock(from);
}

class TransferredData final : public CountedObject<TransferredData, IDataObject> {
public:
    explicit TransferredData(std::unique_ptr<BlockSource> source) : source_(std::move(source)) {}

    HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) override {
        *out = {};
        if (!fits(*format)) return DV_E_FORMATETC;
        return withinMemory([&] {
            // The source's copy passes to mediumOfBlock and from there to the receiver, who
            // releases it. No block means that the source doesn't have the format.
            const HGLOBAL block = source_->copyOf(format->format);
            return block ? mediumOfBlock(format->format, block, out) : DV_E_FORMATETC;
        });
    }
    // Fetches a medium of its own first and then fills the caller's, which must be of the same
    // kind. A storage is copied into the given one; a memory block is first brought to the size of
    // the data, so one of 100 bytes shrinks for 60. Other kinds can't be filled in place.
    HRESULT GetDataHere(const FORMATETC* format, STGMEDIUM* place) override {
        STGMEDIUM data;
        HRESULT result = GetData(format, &data);
        if (result < 0) return result;
        if (data.kind != place->kind || !place->whole)
            result = DV_E_FORMATETC;
        else if (data.kind == TYMED_ISTORAGE)
            result = callOutside(E_UNEXPECTED, [&] { return data.storage->CopyTo(place->storage); });
        else if (data.kind == TYMED_HGLOBAL && GlobalReAlloc(place->memory, GlobalSize(data.memory), GMEM_MOVEABLE))
            copyBytes(data.memory, place->memory);
        else
            result = data.kind == TYMED_HGLOBAL ? E_OUTOFMEMORY : DV_E_FORMATETC;
        // The fetched medium is released whether or not the copying worked.
        ReleaseStgMedium(&data);
        return result;
    }
    HRESULT QueryGetData(const FORMATETC* format) override {
        if (!fits(*format)) return DV_E_FORMATETC;
        return withinMemory([&] {
            // Looks through the list, without having the source make a copy.
            const std::vector<uint32_t> formats = source_->formats();
            return std::ranges::find(formats, format->format) == formats.end() ? DV_E_FORMATETC : S_OK;
        });
    }
    HRESULT EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) override {
        *out = nullptr;
        if (direction != DATADIR_GET) return E_FAIL;
        return withinMemory([&] {
            std::vector<FORMATETC> formats;
            for (const uint32_t each : source_->formats())
                formats.push_back({each, DVASPECT_CONTENT, -1, mediumOf(each)});
            *out = OleFormatEnumerator(formats.data(), static_cast<uint32_t>(formats.size()));
            return *out ? S_OK : E_OUTOFMEMORY;
        });
    }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return DV_E_FORMATETC; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT DUnadvise(uint32_t) override { return OLE_E_ADVISENOTSUPPORTED; }
    HRESULT EnumDAdvise(IUnknown** out) override { return *out = nullptr, OLE_E_ADVISENOTSUPPORTED; }

private:
    static bool fits(const FORMATETC& format) {
        // The request may name several media as bits, and it's enough that the right one is among
        // them: TYMED_HGLOBAL | TYMED_MFPICT fits CF_METAFILEPICT.
        return format.aspect == DVASPECT_CONTENT && format.media & mediumOf(format.format);
    }

    const std::unique_ptr<BlockSource> source_;
};

}   // namespace

uint32_t mediumOf(uint32_t format) {
    // Registered once, at the first call, as the numbers of named formats are given out at run
    // time.
    static const uint32_t storages[] = {RegisterClipboardFormatA("Embedded Object"),
                                        RegisterClipboardFormatA("Embed Source")};
    if (format == CF_BITMAP) return TYMED_GDI;
    if (format == CF_METAFILEPICT) return TYMED_MFPICT;
    return format == storages[0] || format == storages[1] ? TYMED_ISTORAGE : TYMED_HGLOBAL;
}

// Uses up the medium in every case. The result is 0 when its kind doesn't suit the format or the
// copying fails; otherwise the block is the caller's.
HGLOBAL blockOf(const FORMATETC& format, STGMEDIUM* data) {
    HGLOBAL block = 0;
    if (data->kind == TYMED_ISTORAGE) {
        if (StgWriteToGlobal(data->storage, &block) < 0) block = 0;
    } else if (data->kind == mediumOf(format.format) && !data->owner) {
        // Without an owner the handle can simply be taken. The medium is left empty, so that the
        // release below doesn't free it.
        block = std::exchange(*data, {}).memory;   // bitmaps lie in the same place
    } else if (STGMEDIUM copy;
               data->kind == mediumOf(format.format) && OleDuplicateMedium(data, format.format, &copy) >= 0) {
        block = copy.memory;
    }
    ReleaseStgMedium(data);
    return block;
}

// Takes over the block, even on failure, so the caller must not use it afterwards. `out` is
// written only on success.
HRESULT mediumOfBlock(uint32_t format, HGLOBAL block, STGMEDIUM* out) {
    STGMEDIUM data;
    data.kind = mediumOf(format);
    data.memory = block;
    if (data.kind == TYMED_ISTORAGE) {
        // Storage and block share one place in the medium, so the handle must not be mistaken for
        // a storage if opening fails.
        data.storage = nullptr;
        const void* const bytes = GlobalLock(block);
        const HRESULT result = bytes ? StgOpenStorageOnBytes(bytes, GlobalSize(block), &data.storage) : E_FAIL;
        if (bytes) GlobalUnlock(block);
        // The storage has been opened from the bytes, and the medium holds that instead of the
        // block.
        GlobalFree(block);
        if (result < 0) return result;
    }
    *out = data;
    return S_OK;
}

// The source is taken over in any case, and `out` stays null when memory runs out.
HRESULT newTransferredData(std::unique_ptr<BlockSource> source, IDataObject** out) {
    *out = nullptr;
    return withinMemory([&] {
        *out = new TransferredData(std::move(source));
        return S_OK;
    });
}

}   // namespace platform::embedding
