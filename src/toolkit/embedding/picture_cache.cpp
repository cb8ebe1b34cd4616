#include "toolkit/embedding/picture_cache.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/counted.h"
#include "toolkit/user.h"

namespace platform::embedding {

namespace {

// A stream begins with its format: a mark, and a number. Others have a name there, whose length comes first.
constexpr uint32_t standard_format = 0xFFFFFFFF;
constexpr uint32_t no_device = 4;   // the size of a description of the device, which counts itself
constexpr uint32_t format_of_dib = 8;
constexpr uint32_t most_pictures = 100;   // that are looked for
constexpr uint32_t most_bytes = 1u << 30;

struct Head {   // behind the format and the device
    uint32_t aspect;
    int32_t index;
    uint32_t flags, reserved;
    SIZE size;
    uint32_t dataSize;
};
static_assert(sizeof(Head) == 28);

std::u16string streamName(uint32_t number) {
    std::u16string name = u"\2OlePres000";
    for (size_t digit = name.size(); number; number /= 10) name[--digit] = static_cast<char16_t>(u'0' + number % 10);
    return name;
}

template <class Value>
bool read(IStream& stream, Value* out) {
    uint32_t got = 0;
    return stream.Read(out, sizeof *out, &got) == S_OK && got == sizeof *out;
}

struct Stored {
    Head head;
    Picture picture;
};
Stored readPicture(IStream& stream) {
    uint32_t mark, format, device;
    Stored stored{};
    if (!read(stream, &mark) || mark != standard_format || !read(stream, &format) || !read(stream, &device) ||
        device < no_device || device > most_bytes || stream.Seek(device - no_device, 1, nullptr) != S_OK ||
        !read(stream, &stored.head))
        return {};
    uint64_t place = 0, end = 0;
    const uint32_t size = stored.head.dataSize;
    if (stream.Seek(0, 1, &place) != S_OK || stream.GetSize(&end) != S_OK || end < place || size > end - place)
        return {};
    std::vector<char> bytes(size);
    uint32_t got = 0;
    if (stream.Read(bytes.data(), size, &got) != S_OK || got != size) return {};
    const SIZE extent{std::abs(std::max(stored.head.size.cx, -INT32_MAX)),
                      std::abs(std::max(stored.head.size.cy, -INT32_MAX))};
    if (format == CF_METAFILEPICT) {
        stored.picture = Picture(SetMetaFileBitsEx(size, bytes.data()), extent);
    } else if (format == format_of_dib) {
        if (const HBITMAP bitmap = readBitmap(bytes.data(), bytes.size())) {
            stored.picture = pictureOfBitmap(bitmap);
            DeleteObject(bitmap);
        }
    }
    return stored;
}

HRESULT writePicture(IStream& stream, const PictureCache::Entry& entry) {
    const uint32_t size = GetMetaFileBitsEx(entry.picture.metafile(), 0, nullptr);
    std::vector<char> bytes(size);
    if (size) GetMetaFileBitsEx(entry.picture.metafile(), size, bytes.data());
    const uint32_t format[] = {standard_format, CF_METAFILEPICT, no_device};
    const Head head{entry.format.aspect, entry.format.index, entry.flags, 0, entry.picture.size(), size};
    HRESULT result = stream.Write(format, sizeof format, nullptr);
    if (result == S_OK) result = stream.Write(&head, sizeof head, nullptr);
    if (result == S_OK) result = stream.Write(bytes.data(), size, nullptr);
    return result;
}

}   // namespace

uint32_t PictureCache::add(const FORMATETC& format, uint32_t flags) {
    const auto found =
        std::ranges::find(entries_, format.aspect, [](const Entry& entry) { return entry.format.aspect; });
    if (found != entries_.end()) {
        found->flags = flags;
        return found->connection;
    }
    entries_.push_back({format, flags, ++lastConnection_, {}});
    return lastConnection_;
}

bool PictureCache::remove(uint32_t connection) {
    return std::erase_if(entries_, [&](const Entry& entry) { return entry.connection == connection; }) != 0;
}

const Picture* PictureCache::find(uint32_t aspect) const {
    for (const Entry& entry : entries_)
        if (entry.format.aspect == aspect && entry.picture) return &entry.picture;
    return nullptr;
}

bool PictureCache::set(uint32_t aspect, Picture picture) {
    const auto found = std::ranges::find(entries_, aspect, [](const Entry& entry) { return entry.format.aspect; });
    if (found == entries_.end()) return false;
    found->picture = std::move(picture);
    return true;
}

void PictureCache::refresh(IUnknown* object) {
    std::vector<uint32_t> aspects;
    for (const Entry& entry : entries_)
        if (!(entry.flags & ADVF_NODATA)) aspects.push_back(entry.format.aspect);
    for (const uint32_t aspect : aspects)
        if (Picture picture = pictureOf(object, aspect)) set(aspect, std::move(picture));
}

HRESULT PictureCache::save(IStorage* storage) const {
    uint32_t number = 0;
    for (const Entry& entry : entries_) {
        if (!entry.picture || number == most_pictures) continue;
        Counted<IStream> stream;
        HRESULT result = storage->CreateStream(streamName(number++).c_str(),
                                               STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
        if (result == S_OK) result = writePicture(*stream.get(), entry);
        if (result != S_OK) return result;
    }
    while (number < most_pictures && storage->DestroyElement(streamName(number).c_str()) == S_OK) ++number;
    return S_OK;
}

void PictureCache::load(IStorage* storage) {
    for (uint32_t number = 0; number < most_pictures; ++number) {
        Counted<IStream> stream;
        if (storage->OpenStream(streamName(number).c_str(), STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out()) != S_OK)
            return;
        Stored stored = readPicture(*stream.get());
        if (!stored.picture) continue;
        add({CF_METAFILEPICT, stored.head.aspect, -1, TYMED_MFPICT}, stored.head.flags);
        set(stored.head.aspect, std::move(stored.picture));
    }
}

}   // namespace platform::embedding
