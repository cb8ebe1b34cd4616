/*
 * Holds a document as the bytes of a file and moves them between files, an object's storage and
 * memory blocks. load() and loadFile() set the bytes together with their format, and the other
 * functions go by that: save() writes one stream for the open format but merges a whole compound
 * file for the old ones. Since the names of streams tell what a storage holds, save() also removes
 * those that no longer fit the bytes.
 */
#include "content.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>

#include "platform/compound.h"
#include "platform/global.h"
#include "velmorandine/counted.h"

using namespace documents;
using automation::Counted;

namespace {

constexpr char16_t open_stream[] = u"EmbeddedOdf", shown_stream[] = u"ShownPart";
constexpr char16_t excel_5_stream[] = u"Book";
constexpr const char16_t* old_streams[] = {u"Workbook", excel_5_stream, u"WordDocument"};   // one of them is there
constexpr const char16_t* streams_beside[] = {u"0Table", u"1Table", u"Data"};
constexpr uint32_t to_read = STGM_READ | STGM_SHARE_EXCLUSIVE;

HRESULT readStream(IStorage* storage, const char16_t* name, std::vector<char>* out) {
    Counted<IStream> stream;
    uint64_t size = 0;
    HRESULT result = storage->OpenStream(name, to_read, stream.out());
    if (result >= 0) result = stream->GetSize(&size);
    if (result < 0) return result;
    // Sizes are handed on as 32-bit numbers, here and when the bytes are opened as a storage.
    if (size > INT32_MAX) return STG_E_DOCFILECORRUPT;
    out->resize(size);
    uint32_t got = 0;
    result = stream->Read(out->data(), static_cast<uint32_t>(size), &got);
    // Fewer bytes than the stream's size count as a failure, so half a document isn't taken for a
    // whole one.
    return result >= 0 && got != size ? STG_E_READFAULT : result;
}

HRESULT writeStream(IStorage* storage, const char16_t* name, const void* bytes, size_t size) {
    Counted<IStream> stream;
    const HRESULT result =
        storage->CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
    return result < 0 ? result : stream->Write(bytes, static_cast<uint32_t>(size), nullptr);
}

bool isOldFormat(const std::vector<char>& bytes) {
    Counted<IStorage> storage;
    return StgOpenStorageOnBytes(bytes.data(), static_cast<uint32_t>(bytes.size()), storage.out()) >= 0 &&
           Content::hasOldFormat(storage.get());
}

// An archive whose first member, stored as it is, names the type.
bool isOpenFormat(const std::vector<char>& bytes) {
    constexpr std::string_view type = "mimetypeapplication/vnd.oasis.opendocument.";
    // A local header of a ZIP archive has 30 bytes. Then come the member's name, `mimetype`, and
    // its content, which is why both stand together in `type`. The test of the size keeps substr()
    // from throwing for shorter files.
    constexpr size_t place = 30;
    const std::string_view all(bytes.data(), bytes.size());
    return all.starts_with("PK\3\4") && all.size() > place && all.substr(place).starts_with(type);
}

}   // namespace

HRESULT Content::load(IStorage* storage) {
    shown = {};
    std::vector<char> part;
    // A stream that is missing or has another size leaves `shown` empty, and the object still
    // loads.
    if (readStream(storage, shown_stream, &part) >= 0 && part.size() == sizeof shown)
        std::copy(part.begin(), part.end(), reinterpret_cast<char*>(&shown));
    // The open stream comes first, because a file of its own can have the old streams beside it.
    HRESULT result = readStream(storage, open_stream, &bytes_);
    if (result >= 0) {
        format_ = Format::open;
        return result;
    }
    // With neither form there, the caller gets the error from the open stream, and the format
    // stays as it was.
    if (!hasOldFormat(storage)) return result;
    HGLOBAL block = 0;
    if ((result = StgWriteToGlobal(storage, &block)) < 0) return result;
    const char* const there = static_cast<const char*>(GlobalLock(block));
    if (there) bytes_.assign(there, there + GlobalSize(block));
    GlobalUnlock(block);
    GlobalFree(block);
    format_ = Format::old;
    return there ? S_OK : E_OUTOFMEMORY;
}

HRESULT Content::loadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return STG_E_FILENOTFOUND;
    std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    if (file.bad() || bytes.size() > INT32_MAX) return STG_E_READFAULT;
    // The content decides, not the name's ending. The members are set after the reading has
    // succeeded, so a failure leaves the earlier document in place.
    format_ = isOpenFormat(bytes) ? Format::open : isOldFormat(bytes) ? Format::old : Format::other;
    ending_ = std::filesystem::path(path).extension();
    bytes_ = std::move(bytes);
    return S_OK;
}

HRESULT Content::save(IStorage* storage) const {
    HRESULT result = E_UNEXPECTED;
    if (format_ == Format::open) {
        std::vector<char> before;
        result = S_OK;
        // The same bytes needn't be written again, and the old streams beside them still fit. For
        // other bytes those streams go first, or a program that reads them would find an earlier
        // document.
        if (readStream(storage, open_stream, &before) < 0 || before != bytes_) {
            for (const auto& names : {std::span(old_streams), std::span(streams_beside)})
                for (const char16_t* const name : names) storage->DestroyElement(name);
            result = writeStream(storage, open_stream, bytes_.data(), bytes_.size());
        }
    } else if (format_ == Format::old) {
        Counted<IStorage> file;
        result = StgOpenStorageOnBytes(bytes_.data(), static_cast<uint32_t>(bytes_.size()), file.out());
        storage->DestroyElement(excel_5_stream);   // it may have become a workbook of Excel 97
        GUID classId{};                            // files may tell none, or that of an earlier program
        storage->GetClass(&classId);
        if (result >= 0) result = file->CopyTo(storage);
        // Copying a storage can bring its class along, so the one read before is set again.
        if (result >= 0) result = storage->SetClass(classId);
    }
    // This comes last, since a copied compound file may contain an earlier stream of this name.
    return result < 0 ? result : writeStream(storage, shown_stream, &shown, sizeof shown);
}

bool Content::hasOldFormat(IStorage* storage) {
    for (const char16_t* const name : old_streams) {
        Counted<IStream> stream;
        if (storage->OpenStream(name, to_read, stream.out()) >= 0) return true;
    }
    return false;
}

bool Content::isOnlyRead() const {
    Counted<IStorage> storage;
    Counted<IStream> stream;
    return format_ == Format::old &&
           StgOpenStorageOnBytes(bytes_.data(), static_cast<uint32_t>(bytes_.size()), storage.out()) >= 0 &&
           storage->OpenStream(old_streams[0], to_read, stream.out()) < 0 &&
           storage->OpenStream(excel_5_stream, to_read, stream.out()) >= 0;
}

HRESULT Content::write(const std::string& path) const {
    std::ofstream file(path, std::ios::binary);
    file.write(bytes_.data(), static_cast<std::streamsize>(bytes_.size()));
    // Closing writes what is still buffered, so a full disk shows in the state tested next.
    file.close();
    return file ? S_OK : STG_E_MEDIUMFULL;
}

HGLOBAL Content::block() const {
    return platform::blockWith({bytes_.data(), bytes_.size()});
}

std::string Content::ending(bool isSheet) const {
    switch (format_) {
    case Format::old: return isSheet ? ".xls" : ".doc";
    case Format::other: return ending_;
    case Format::none:
    case Format::open: break;
    }
    // A new document has no bytes yet and gets the open format's ending, as that is what it will
    // be saved in.
    return isSheet ? ".ods" : ".odt";
}
