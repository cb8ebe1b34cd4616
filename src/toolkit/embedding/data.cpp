// Data on its way between objects: media, lists of formats, object descriptors.

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/user.h"

using namespace platform;

namespace {

// Walks over its own copy of the formats. `place_` never exceeds their number, so the subtractions
// below can't wrap around.
class FormatEnumerator final : public CountedObject<FormatEnumerator, IEnumFORMATETC> {
public:
    explicit FormatEnumerator(std::vector<FORMATETC> formats, size_t place = 0)
        : formats_(std::move(formats)), place_(place) {}

    HRESULT Next(uint32_t count, FORMATETC* out, uint32_t* fetched) override {
        if (fetched) *fetched = 0;
        // Without `fetched` the caller could not learn how many came, so that is allowed only for
        // a single one.
        if (!out || (!fetched && count != 1)) return E_POINTER;
        // With 5 formats, place 3 and count 4, two are given, the place becomes 5 and the answer
        // is S_FALSE.
        const auto given = static_cast<uint32_t>(std::min<size_t>(count, formats_.size() - place_));
        std::copy_n(formats_.begin() + static_cast<ptrdiff_t>(place_), given, out);
        place_ += given;
        if (fetched) *fetched = given;
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(uint32_t count) override {
        const size_t left = formats_.size() - place_;
        // Skipping too far stops at the end: with 3 formats and place 1, `Skip(5)` moves to 3 and
        // answers S_FALSE.
        place_ += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        place_ = 0;
        return S_OK;
    }
    HRESULT Clone(IEnumFORMATETC** out) override {
        *out = nullptr;
        return withinMemory([&] {
            *out = new FormatEnumerator(formats_, place_);
            return S_OK;
        });
    }

private:
    std::vector<FORMATETC> formats_;
    size_t place_;
};

// Gives 0 for a block of size 0 as well as without memory; the caller can't tell the two apart.
HGLOBAL copyOfBlock(HGLOBAL block) {
    const uint32_t size = GlobalSize(block);
    const HGLOBAL copy = size ? platform::blockWith({static_cast<const char*>(GlobalLock(block)), size}) : 0;
    GlobalUnlock(block);
    return copy;
}

// Copies the whole stream, wherever its position is, and puts that position back afterwards. The
// copy stands at its beginning.
HRESULT copyOfStream(IStream* source, IStream** out) {
    Counted<IStream> copy;
    uint64_t before = 0;
    HRESULT result = CreateStreamOnMemory(copy.out());
    // Origin 1 is the current position, so moving by 0 only asks for it; origin 0 is the
    // beginning.
    if (result == S_OK) result = source->Seek(0, 1, &before);
    if (result == S_OK) result = source->Seek(0, 0, nullptr);
    char part[16384];
    // A part that isn't full is the last. 40000 bytes come as 16384, 16384 and 7232; for exactly
    // 32768 a third read brings 0 bytes and nothing is written.
    for (uint32_t size = sizeof part; result == S_OK && size == sizeof part;) {
        result = source->Read(part, sizeof part, &size);
        if (result == S_OK && size) result = copy->Write(part, size, nullptr);
    }
    // Done after a failure as well, as the stream is the owner's and may be in use.
    source->Seek(static_cast<int64_t>(before), 0, nullptr);
    if (result == S_OK) result = copy->Seek(0, 0, nullptr);
    if (result == S_OK) *out = copy.detach();
    return result;
}

// The bytes of a descriptor, in front of its texts.
struct DescriptorHead {
    // Of the whole descriptor with its texts, not of this head alone.
    uint32_t size;
    GUID classId;
    uint32_t aspect;
    SIZE extent;
    POINT point;
    uint32_t status;
    uint32_t typeOffset, sourceOffset;   // 0 for none
};
// The struct is copied to and from blocks byte by byte, and other programs read them, so there
// must be no padding: 4 + 16 + 4 + 8 + 8 + 4 + 8.
static_assert(sizeof(DescriptorHead) == 52);

std::u16string textAt(const char* bytes, uint32_t size, uint32_t offset) {   // ends with the bytes at the latest
    std::u16string text;
    // Covers 0, which means no text, and offsets that would point into the head.
    if (offset < sizeof(DescriptorHead)) return text;
    // `size` is tested first so that the subtraction can't wrap. With 60 bytes the last unit may
    // start at 58; an offset of 59 ends the text.
    for (char16_t unit; size >= sizeof unit && offset <= size - sizeof unit; offset += sizeof unit) {
        // The offset comes from the block and may be odd, so the unit is copied and not read
        // through a pointer.
        std::memcpy(&unit, bytes + offset, sizeof unit);
        if (!unit) break;
        text += unit;
    }
    return text;
}

}   // namespace

void ReleaseStgMedium(STGMEDIUM* data) {
    // The medium is emptied before anything is released, so releasing it a second time does
    // nothing.
    const STGMEDIUM left = std::exchange(*data, {});
    // With an owner, blocks, bitmaps and pictures are the owner's to free, and only its reference
    // is given up. Streams, storages and file names are released here in both cases.
    const bool isOwn = !left.owner;
    if (left.kind == TYMED_ISTREAM && left.stream) left.stream->Release();
    if (left.kind == TYMED_ISTORAGE && left.storage) left.storage->Release();
    if (left.kind == TYMED_FILE) SysFreeString(left.file);
    if (isOwn && left.kind == TYMED_HGLOBAL) GlobalFree(left.memory);
    if (isOwn && left.kind == TYMED_GDI) DeleteObject(left.bitmap);
    if (isOwn && left.kind == TYMED_MFPICT) OleFreeMetafilePict(left.memory);
    if (left.owner) left.owner->Release();
}

HRESULT OleDuplicateMedium(const STGMEDIUM* data, uint32_t format, STGMEDIUM* out) {
    *out = {};
    return withinMemory([&] {
        STGMEDIUM copy;
        HRESULT result = S_OK;
        switch (data->kind) {
        case TYMED_HGLOBAL:
            // A METAFILEPICT contains the handle of a metafile. Copying just its bytes would leave
            // two blocks with one metafile.
            copy.memory = format == CF_METAFILEPICT ? embedding::copyOfPicture(data->memory)   // some hand it over so
                                                    : copyOfBlock(data->memory);
            break;
        case TYMED_MFPICT: copy.memory = embedding::copyOfPicture(data->memory); break;
        case TYMED_GDI: copy.bitmap = CopyImage(data->bitmap); break;
        case TYMED_FILE: copy.file = SysAllocString(data->file); break;
        case TYMED_ISTREAM: result = copyOfStream(data->stream, &copy.stream); break;
        case TYMED_ISTORAGE:
            // Without a name this is a temporary storage that exists only for the copy.
            result = StgCreateDocfile(nullptr, STGM_READWRITE, &copy.storage);
            if (result == S_OK) result = data->storage->CopyTo(copy.storage);
            // A partly filled storage is given up here. The result then ends the function before
            // the pointer could be used.
            if (result != S_OK && copy.storage) copy.storage->Release();
            break;
        default: return DV_E_FORMATETC;
        }
        if (result != S_OK) return result;
        // Catches the copies that report failure only by a null handle or pointer, among them that
        // of an empty block.
        if (!copy.whole) return E_OUTOFMEMORY;
        // Set last: until everything has succeeded, `out` stays the empty medium from the
        // beginning, which can be released without effect.
        copy.kind = data->kind;
        *out = copy;
        return S_OK;
    });
}

IEnumFORMATETC* OleFormatEnumerator(const FORMATETC* formats, uint32_t count) {
    IEnumFORMATETC* made = nullptr;
    withinMemory([&] {
        made = new FormatEnumerator({formats, formats + count});
        return S_OK;
    });
    // Still null when memory ran out, which is all the caller learns.
    return made;
}

HGLOBAL platform::makeObjectDescriptor(const ObjectDescriptor& descriptor) {
    // Without a source the type is written in its place, so a reader gets a source whenever there
    // is a type.
    const std::u16string& source = descriptor.source.empty() ? descriptor.type : descriptor.source;
    // Two bytes for each unit and the final null. Type "Chart" without a source takes 12 bytes at
    // 52 and 12 more at 64, 76 in all.
    const size_t typeSize = 2 * (descriptor.type.size() + 1), sourceSize = 2 * (source.size() + 1);
    const uint32_t typeOffset = sizeof(DescriptorHead), sourceOffset = typeOffset + static_cast<uint32_t>(typeSize);
    const DescriptorHead head{sourceOffset + static_cast<uint32_t>(sourceSize),
                              descriptor.classId,
                              descriptor.aspect,
                              descriptor.size,
                              descriptor.point,
                              descriptor.status,
                              descriptor.type.empty() ? 0 : typeOffset,
                              source.empty() ? 0 : sourceOffset};
    return withinMemory(HGLOBAL{0}, [&] {
        std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
        // `typeSize` includes the null that `c_str` guarantees. An empty text still writes its
        // null, though its offset is 0.
        bytes.append(reinterpret_cast<const char*>(descriptor.type.c_str()), typeSize);
        bytes.append(reinterpret_cast<const char*>(source.c_str()), sourceSize);
        return blockWith(bytes, GMEM_MOVEABLE | GMEM_DDESHARE);
    });
}

bool platform::readObjectDescriptor(HGLOBAL block, ObjectDescriptor* out) {
    *out = {};
    return withinMemory(false, [&] {
        const std::string bytes = bytesOf(block);
        DescriptorHead head{};
        // A block shorter than the head leaves zeros, and the size of 0 is then refused in the
        // next line.
        if (bytes.size() >= sizeof head) std::memcpy(&head, bytes.data(), sizeof head);
        if (head.size < sizeof head) return false;
        // Neither number is enough alone: the block may be larger than its content, and the head
        // may claim more than there is. A claim of 500 in a block of 76 bytes counts as 76, and no
        // text is read beyond that.
        const auto size = static_cast<uint32_t>(std::min<size_t>(bytes.size(), head.size));
        *out = {head.classId,
                head.aspect,
                head.extent,
                head.point,
                head.status,
                textAt(bytes.data(), size, head.typeOffset),
                textAt(bytes.data(), size, head.sourceOffset)};
        return true;
    });
}
