// Pictures and data of an embedded object: its program gives them while it runs, else they are the cached ones.

#include "toolkit/embedding/embedded_object.h"
#include "toolkit/user.h"

namespace platform::embedding {

// Brings the cached pictures up to date from the running program and marks the object as changed,
// since they are part of what it keeps. Without a program the cache stays as it is.
HRESULT EmbeddedObject::refreshPictures() {
    if (!program_) return OLE_E_NOTRUNNING;
    // Held apart from the field, which calls into the program could clear while the pictures are
    // being fetched.
    const Program program = program_;
    return withinMemory([&] {
        // Cleared before fetching, so that a change reported meanwhile marks the pictures as old
        // again.
        arePicturesOld_ = false;
        pictures_.refresh(program.get());
        isChanged_ = true;
        return S_OK;
    });
}

// Only marks the pictures and passes the news on; nothing is fetched here, so many changes in a
// row cost little. The sink is told just of the aspect it asked for in SetAdvise().
void EmbeddedObject::viewChanged(uint32_t aspect) {
    arePicturesOld_ = true;
    // The copy keeps the sink alive even if it replaces itself through SetAdvise() while it is
    // being told.
    if (const Counted<IAdviseSink> sink = viewSink_; sink && aspect == viewAspect_)
        callOutside(E_UNEXPECTED, [&] { return sink->OnViewChange(aspect, -1), S_OK; });
}

void EmbeddedObject::dataChanged(const FORMATETC* format, const STGMEDIUM* data) {
    arePicturesOld_ = true;
    dataSinks_.forEach([&](IAdviseSink& sink) { sink.OnDataChange(format, data); });
}

// ---- drawing

HRESULT EmbeddedObject::Draw(uint32_t aspect, HDC context, const RECT* bounds) {
    // The program's drawing code may lead to the last release of this object, so it holds itself
    // until the end.
    const Counted<IOleObject> self(this);
    pictures_.noteShown(aspect, context, *bounds);
    // An icon comes from the cache even while the program runs. For other aspects the program
    // draws, and the cached picture steps in when it doesn't run or fails.
    if (aspect != DVASPECT_ICON) {
        const HRESULT drawn =
            ask<IViewObject>(OLE_E_BLANK, [&](IViewObject& program) { return program.Draw(aspect, context, bounds); });
        if (drawn >= 0) return drawn;
    }
    return pictures_.draw(aspect, context, *bounds) ? S_OK : OLE_E_BLANK;
}

HRESULT EmbeddedObject::SetAdvise(uint32_t aspect, uint32_t flags, IAdviseSink* sink) {
    // The old sink is released when this function ends, after the new one is in its place, so
    // whatever its release sets off finds the new state.
    const Counted<IAdviseSink> before = std::exchange(viewSink_, Counted(sink));
    viewAspect_ = aspect;
    const HRESULT watched = withinMemory([&] {
        // Must follow the exchange, as it decides by viewSink_ whether a link's file is watched: a
        // null sink ends the timer.
        watchSource();
        return S_OK;
    });
    if (sink && flags & ADVF_PRIMEFIRST)
        callOutside(E_UNEXPECTED, [&] { return sink->OnViewChange(aspect, -1), S_OK; });
    return watched;
}

// ---- data

HRESULT EmbeddedObject::GetData(const FORMATETC* format, STGMEDIUM* out) {
    *out = {};
    const Counted<IOleObject> self(this);
    // The program is asked first for aspects other than the icon, so that data is as new as it can
    // be; what follows serves pictures from the cache.
    if (format->aspect != DVASPECT_ICON) {
        const HRESULT asked =
            ask<IDataObject>(OLE_E_NOTRUNNING, [&](IDataObject& program) { return program.GetData(format, out); });
        if (asked >= 0) return asked;
    }
    // The error tells the two cases apart: a running program doesn't have this format, while
    // without one it may help to start it.
    if (QueryGetData(format) != S_OK) return program_ ? DV_E_FORMATETC : OLE_E_NOTRUNNING;
    const Picture* const picture = pictures_.find(format->aspect);
    if (!picture) return OLE_E_BLANK;
    if (format->format == CF_BITMAP) {
        out->bitmap = picture->bitmap();
        // The kind is named only if there is a handle, so a failed copy leaves TYMED_NULL, which
        // becomes E_OUTOFMEMORY below.
        out->kind = out->bitmap ? TYMED_GDI : TYMED_NULL;
    } else {
        out->memory = picture->block();
        out->kind = out->memory ? TYMED_MFPICT : TYMED_NULL;
    }
    return out->kind ? S_OK : E_OUTOFMEMORY;
}

HRESULT EmbeddedObject::GetDataHere(const FORMATETC* format, STGMEDIUM* place) {
    return ask<IDataObject>(OLE_E_NOTRUNNING, [&](IDataObject& program) { return program.GetDataHere(format, place); });
}

HRESULT EmbeddedObject::QueryGetData(const FORMATETC* format) {
    // Format and medium must fit together, and media may have several bits set. One cached picture
    // answers for both formats, because GetData() can give it as a metafile or as a bitmap.
    const bool isPicture = (format->format == CF_METAFILEPICT && format->media & TYMED_MFPICT) ||
                           (format->format == CF_BITMAP && format->media & TYMED_GDI);
    if (isPicture && pictures_.has(format->aspect)) return S_OK;
    return ask<IDataObject>(DV_E_FORMATETC, [&](IDataObject& program) { return program.QueryGetData(format); });
}

HRESULT EmbeddedObject::GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) {
    return E_NOTIMPL;
}

HRESULT EmbeddedObject::SetData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) {
    return ask<IDataObject>(OLE_E_NOTRUNNING,
                            [&](IDataObject& program) { return program.SetData(format, data, takeOver); });
}

HRESULT EmbeddedObject::EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) {
    *out = nullptr;
    const HRESULT asked =
        ask<IDataObject>(OLE_E_NOTRUNNING, [&](IDataObject& program) { return program.EnumFormatEtc(direction, out); });
    // The list below stands in only for reading. It names the formats that GetData() can make from
    // a cached content picture; whether there is one, QueryGetData() tells.
    if (asked >= 0 || direction != DATADIR_GET) return asked;
    constexpr FORMATETC pictures[] = {{CF_METAFILEPICT, DVASPECT_CONTENT, -1, TYMED_MFPICT},
                                      {CF_BITMAP, DVASPECT_CONTENT, -1, TYMED_GDI}};
    *out = OleFormatEnumerator(pictures, std::size(pictures));
    return *out ? S_OK : E_OUTOFMEMORY;
}

HRESULT EmbeddedObject::DAdvise(const FORMATETC*, uint32_t, IAdviseSink* sink, uint32_t* connection) {
    // The sinks are kept here and not in the program, so a connection outlasts it. The format
    // isn't kept, and dataChanged() tells each sink of every change.
    return dataSinks_.add(sink, connection);
}

HRESULT EmbeddedObject::DUnadvise(uint32_t connection) {
    return dataSinks_.remove(connection);
}

HRESULT EmbeddedObject::EnumDAdvise(IUnknown** out) {
    *out = nullptr;
    return OLE_E_ADVISENOTSUPPORTED;
}

// ---- the cache

HRESULT EmbeddedObject::Cache(const FORMATETC* format, uint32_t flags, uint32_t* connection) {
    return withinMemory([&] {
        // Whatever format was asked for, the entry is a metafile of that aspect; a bitmap is made
        // from it on demand.
        const uint32_t number = pictures_.add({CF_METAFILEPICT, format->aspect, -1, TYMED_MFPICT}, flags);
        if (connection) *connection = number;
        // Fills the new entry at once if the program runs, unless ADVF_NODATA forbids it. A
        // failure isn't passed on, as the entry exists either way.
        if (program_ && !(flags & ADVF_NODATA)) refreshPictures();
        return S_OK;
    });
}

HRESULT EmbeddedObject::Uncache(uint32_t connection) {
    return pictures_.remove(connection) ? S_OK : CONNECT_E_NOCONNECTION;
}

HRESULT EmbeddedObject::GetCached(uint32_t index, FORMATETC* out, uint32_t* connection) {
    const PictureCache::Entry* const entry = pictures_.at(index);
    // No entry is S_FALSE and not an error, so a caller can count up from 0 until it comes.
    if (!entry) return S_FALSE;
    if (out) *out = entry->format;
    if (connection) *connection = entry->connection;
    return S_OK;
}

// Fills the cache from data other than the program's own; OleCreateFromData() uses it for an
// object that came without a picture.
HRESULT EmbeddedObject::InitCache(IDataObject* source) {
    return withinMemory([&] {
        pictures_.refresh(source);
        isChanged_ = true;
        return S_OK;
    });
}

HRESULT EmbeddedObject::SetCachedData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) {
    Picture picture = data->kind == TYMED_MFPICT || data->kind == TYMED_HGLOBAL ? pictureInBlock(data->memory)
                      : data->kind == TYMED_GDI                                 ? pictureOfBitmap(data->bitmap)
                                                                                : Picture();
    if (!picture) return DV_E_FORMATETC;
    if (!pictures_.set(format->aspect, std::move(picture))) return OLE_E_BLANK;
    isChanged_ = true;
    // Released only after success: on each failure above, the data still belongs to the caller.
    if (takeOver) ReleaseStgMedium(data);
    return S_OK;
}

}   // namespace platform::embedding
