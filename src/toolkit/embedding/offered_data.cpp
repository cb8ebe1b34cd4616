// Objects made of data that somebody offers: the clipboard, or what is dropped.
//
// In the order of what keeps most: the object itself, its storage, the whole document as a file has it, the name of a file.

#include <cstring>
#include <string>

#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/file.h"
#include "platform/global.h"
#include "platform/path.h"
#include "toolkit/embedding/embedded_object.h"
#include "toolkit/embedding/outside_types.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/user.h"

using namespace platform;
using embedding::wideText;

namespace {

// LibreOffice's name for a document as bytes.
constexpr char open_document[] = "Star Embed Source (XML)";

// Registering a name again gives the same number, so it can be asked for at each use and needn't
// be kept.
FORMATETC formatOf(const char* name, uint32_t media) {
    return {RegisterClipboardFormatA(name), DVASPECT_CONTENT, -1, media};
}

// Only S_OK counts; S_FALSE and errors alike mean that the format isn't offered.
bool offers(IDataObject* data, const FORMATETC& format) {
    return callOutside(E_UNEXPECTED, [&] { return data->QueryGetData(&format); }) == S_OK;
}

// What is got is released at the end.
struct Got : STGMEDIUM {
    Got() = default;
    // Deleting this one also leaves the type without copying and moving. Two of them with the same
    // medium would release it twice.
    Got& operator=(Got&&) = delete;
    ~Got() { ReleaseStgMedium(this); }
    // Meant for one use of each Got, since a second fetch would overwrite a medium that was never
    // released. A source that reports success but leaves TYMED_NULL counts as having given
    // nothing.
    bool fetch(IDataObject* data, const FORMATETC& format) {
        return callOutside(E_UNEXPECTED, [&] { return data->GetData(&format, this); }) >= 0 && kind != TYMED_NULL;
    }
};

// Reads global memory or a stream; other kinds give an empty text, which the callers treat like
// missing data.
std::string bytesOf(const STGMEDIUM& data) {
    std::string bytes;
    if (data.kind == TYMED_HGLOBAL) {
        bytes = platform::bytesOf(data.memory);
    } else if (data.kind == TYMED_ISTREAM) {
        callOutside(E_UNEXPECTED, [&] {
            // A stream may be handed over with its position at the end, where it was written last.
            data.stream->Seek(0, 0, nullptr);
            char part[16384];
            // Goes on while parts come back full: 40000 bytes are read as 16384, 16384 and 7232,
            // and the short one ends the loop. After exactly 32768 bytes, a third read of 0 does.
            for (uint32_t size = sizeof part; size == sizeof part;) {
                // Set back each time, so that a Read() that doesn't report a size ends the loop
                // and adds nothing.
                size = 0;
                if (data.stream->Read(part, sizeof part, &size) < 0) break;
                bytes.append(part, std::min<size_t>(size, sizeof part));
            }
            return S_OK;
        });
    }
    return bytes;
}

// Takes a detour through a temporary file, because an object is made from a document by way of its
// file, and the ending found in the bytes tells what kind it is. The file is deleted straight
// afterwards, so the new object must not depend on it.
HRESULT fromDocument(const std::string& bytes, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    const std::string_view ending = embedding::endingOfDocument(bytes);
    if (ending.empty()) return DV_E_FORMATETC;
    char folder[path_size], name[path_size];
    // With 0 as the number, the call also creates an empty file under the new name, which is then
    // renamed to get the ending.
    if (!GetTempPathA(sizeof folder, folder) || !GetTempFileNameA(folder, "KZO", 0, name)) return E_FAIL;
    const std::string file = hostPath(name).append(ending);   // as modules of others open it
    HRESULT result = E_FAIL;
    if (MoveFileA(name, file.c_str()) && writeFile(file.c_str(), bytes))
        result = OleCreateFromFile(wideText(file).c_str(), site, storage, out);
    DeleteFileA(file.c_str());
    DeleteFileA(name);
    return result;
}

// The content is copied first and the object loaded from the copy, so it lives in the caller's
// storage and not in the one that was offered.
HRESULT fromStorage(IStorage* source, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    const HRESULT copied = source->CopyTo(storage);
    return copied < 0 ? copied : OleLoad(storage, site, out);
}

// An object that is offered itself, as one in a window offers its own.
HRESULT fromObject(IPersistStorage* source, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    HRESULT result = OleSave(source, storage, 0);
    // After saving, an object waits for this call before it may write to its storage again. Null
    // says that it keeps the storage it had.
    if (result >= 0) result = callOutside(E_UNEXPECTED, [&] { return source->SaveCompleted(nullptr); });
    return result < 0 ? result : OleLoad(storage, site, out);
}

// In order of preference. Asking and creating both go through this list, so that what
// OleQueryCreateFromData() promises is also tried.
const char* const storages[] = {"Embedded Object", "Embed Source"};
constexpr uint32_t block_or_stream = TYMED_HGLOBAL | TYMED_ISTREAM;

struct Source {
    std::u16string file, item;
};
// "C:\a.ods", a zero and "Sheet1" give that file and that item; without a zero, everything is the
// file and the item is empty. The first format that can be fetched decides: if its file is empty,
// the next one isn't tried.
bool linkIn(IDataObject* data, Source* out) {   // two texts in UTF-8, the second of which may be missing
    for (const char* format : {"Link Source", "FileName"}) {
        Got got;
        if (!got.fetch(data, formatOf(format, block_or_stream))) continue;
        const std::string bytes = bytesOf(got);
        const size_t end = std::min(bytes.find('\0'), bytes.size());
        *out = {wideText(bytes.substr(0, end)), end < bytes.size() ? wideText(&bytes[end + 1]) : u""};
        return !out->file.empty();
    }
    return false;
}

}   // namespace

// Asks for the same things as OleCreateFromData(), but fetches nothing, so creating can still fail
// after S_OK.
HRESULT OleQueryCreateFromData(IDataObject* data) {
    if (!data) return S_FALSE;
    if (query<IPersistStorage>(data)) return S_OK;
    for (const char* format : storages)
        if (offers(data, formatOf(format, TYMED_ISTORAGE))) return S_OK;
    // Each medium is asked about by itself, as a source may not recognise a combination of the
    // two.
    if (offers(data, formatOf(open_document, TYMED_HGLOBAL)) || offers(data, formatOf(open_document, TYMED_ISTREAM)))
        return S_OK;
    return offers(data, formatOf("FileName", TYMED_HGLOBAL)) ? S_OK : S_FALSE;
}

HRESULT OleQueryLinkFromData(IDataObject* data) {
    if (!data) return S_FALSE;
    for (const char* format : {"Link Source", "FileName"})
        if (offers(data, formatOf(format, TYMED_HGLOBAL)) || offers(data, formatOf(format, TYMED_ISTREAM))) return S_OK;
    return S_FALSE;
}

// Tries one source after another, each only while result is still negative. If none works, the
// caller gets the error of the last one tried, or DV_E_FORMATETC if nothing suitable was offered.
HRESULT OleCreateFromData(IDataObject* data, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    if (!data || !storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        HRESULT result = DV_E_FORMATETC;
        if (const auto object = query<IPersistStorage>(data)) result = fromObject(object.get(), site, storage, out);
        for (const char* format : storages) {
            Got got;
            // The test of result comes first, so nothing more is fetched once an object has been
            // made.
            if (result < 0 && got.fetch(data, formatOf(format, TYMED_ISTORAGE)) && got.kind == TYMED_ISTORAGE)
                result = fromStorage(got.storage, site, storage, out);
        }
        if (Got got; result < 0 && got.fetch(data, formatOf(open_document, block_or_stream)))
            result = fromDocument(bytesOf(got), site, storage, out);
        // Data that is itself an object is left out even if fromObject() failed: its file isn't
        // taken in its place.
        if (Source file; result < 0 && !query<IPersistStorage>(data) &&
                         offers(data, formatOf("FileName", TYMED_HGLOBAL)) && linkIn(data, &file))
            result = OleCreateFromFile(file.file.c_str(), site, storage, out);
        if (result < 0) return result;
        // Who offers an object without a picture of its own may offer one beside it.
        const auto cache = query<IOleCache>(*out);
        // Failing to give a size is taken as the sign that there is no picture. The result of
        // InitCache() isn't tested, since the object exists with or without one.
        if (SIZE size; cache && (*out)->GetExtent(DVASPECT_CONTENT, &size) < 0) cache->InitCache(data);
        return result;
    });
}

HRESULT OleCreateLinkFromData(IDataObject* data, IOleClientSite* site, IStorage* storage, IOleObject** out) {
    if (!data || !storage || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        Source source;
        if (!linkIn(data, &source)) return DV_E_FORMATETC;
        // An item that is missing or empty is passed as null, which links to the whole file.
        return OleCreateLink(source.file.c_str(), source.item.empty() ? nullptr : source.item.c_str(), site, storage,
                             out);
    });
}
