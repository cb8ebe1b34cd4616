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

struct ViewHead {   // behind the picture, where others don't look
    uint32_t mark;
    SIZE pixels;
    uint32_t dataSize;
};
constexpr uint32_t view_mark = 0x5745'4956;   // "VIEW"

// The next bytes, if there are so many.
std::vector<char> readBytes(IStream& stream, uint32_t size) {
    uint64_t place = 0, end = 0;
    if (stream.Seek(0, 1, &place) != S_OK || stream.GetSize(&end) != S_OK || end < place || size > end - place)
        return {};
    std::vector<char> bytes(size);
    uint32_t got = 0;
    return stream.Read(bytes.data(), size, &got) == S_OK && got == size ? std::move(bytes) : std::vector<char>();
}

// Up to the picture's own bytes.
bool readHead(IStream& stream, uint32_t* format, Head* head) {
    uint32_t mark, device;
    return read(stream, &mark) && mark == standard_format && read(stream, format) && read(stream, &device) &&
           device >= no_device && device <= most_bytes && stream.Seek(device - no_device, 1, nullptr) == S_OK &&
           read(stream, head);
}
SIZE extentOf(const Head& head) {
    return {std::abs(std::max(head.size.cx, -INT32_MAX)), std::abs(std::max(head.size.cy, -INT32_MAX))};
}

Picture readPicture(IStream& stream, uint32_t format, const Head& head) {
    const std::vector<char> bytes = readBytes(stream, head.dataSize);
    if (format == CF_METAFILEPICT) return {SetMetaFileBitsEx(head.dataSize, bytes.data()), extentOf(head)};
    Picture picture;
    if (const HBITMAP bitmap = format == format_of_dib ? readBitmap(bytes.data(), bytes.size()) : 0) {
        picture = pictureOfBitmap(bitmap);
        DeleteObject(bitmap);
    }
    return picture;
}

// Empty, with the stream anywhere, when there is none.
Picture readView(IStream& stream, const Head& head, SIZE* pixels) {
    ViewHead view;
    if (stream.Seek(head.dataSize, 1, nullptr) != S_OK || !read(stream, &view) || view.mark != view_mark) return {};
    const std::vector<char> bytes = readBytes(stream, view.dataSize);
    *pixels = view.pixels;
    return {SetMetaFileBitsEx(view.dataSize, bytes.data()), extentOf(head)};
}

HRESULT writePicture(IStream& stream, const PictureCache::Entry& entry) {
    const std::vector<char> picture = recordsOf(entry.picture.metafile()), view = recordsOf(entry.view.metafile());
    const auto size = static_cast<uint32_t>(picture.size());
    const uint32_t format[] = {standard_format, CF_METAFILEPICT, no_device};
    const Head head{entry.format.aspect, entry.format.index, entry.flags, 0, entry.picture.size(), size};
    HRESULT result = stream.Write(format, sizeof format, nullptr);
    if (result == S_OK) result = stream.Write(&head, sizeof head, nullptr);
    if (result == S_OK) result = stream.Write(picture.data(), size, nullptr);
    if (result != S_OK || view.empty()) return result;
    const ViewHead viewHead{view_mark, entry.viewPixels, static_cast<uint32_t>(view.size())};
    result = stream.Write(&viewHead, sizeof viewHead, nullptr);
    return result == S_OK ? stream.Write(view.data(), viewHead.dataSize, nullptr) : result;
}

Counted<IStream> openStream(IStorage* storage, uint32_t number) {
    Counted<IStream> stream;
    if (storage) storage->OpenStream(streamName(number).c_str(), STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out());
    return stream;
}

}   // namespace

uint32_t PictureCache::add(const FORMATETC& format, uint32_t flags) {
    const auto found =
        std::ranges::find(entries_, format.aspect, [](const Entry& entry) { return entry.format.aspect; });
    if (found != entries_.end()) {
        found->flags = flags;
        return found->connection;
    }
    Entry& entry = entries_.emplace_back();
    entry.format = format;
    entry.flags = flags;
    return entry.connection = ++lastConnection_;
}

bool PictureCache::remove(uint32_t connection) {
    return std::erase_if(entries_, [&](const Entry& entry) { return entry.connection == connection; }) != 0;
}

PictureCache::Entry* PictureCache::entryOf(uint32_t aspect) {
    const auto found = std::ranges::find(entries_, aspect, [](const Entry& entry) { return entry.format.aspect; });
    return found == entries_.end() ? nullptr : &*found;
}

const Picture& PictureCache::fetched(Entry& entry) {
    const uint32_t number = std::exchange(entry.stillInStream, not_stored);
    if (number == not_stored) return entry.picture;
    withinMemory(0, [&] {
        uint32_t format;
        Head head;
        const Counted<IStream> stream = openStream(storage_.get(), number);
        if (stream && readHead(*stream.get(), &format, &head)) entry.picture = readPicture(*stream.get(), format, head);
        return 1;
    });
    return entry.picture;
}

std::optional<SIZE> PictureCache::sizeOf(uint32_t aspect) const {
    for (const Entry& entry : entries_)
        if (entry.format.aspect == aspect && (entry.picture || entry.stillInStream != not_stored))
            return entry.picture ? entry.picture.size() : entry.view.size();
    return {};
}

const Picture* PictureCache::find(uint32_t aspect) {
    Entry* const entry = entryOf(aspect);
    return entry && fetched(*entry) ? &entry->picture : nullptr;
}

bool PictureCache::set(uint32_t aspect, Picture picture) {
    Entry* const entry = entryOf(aspect);
    if (!entry) return false;
    entry->picture = std::move(picture);
    entry->stillInStream = not_stored;
    if (entry->shownPixels == SIZE()) entry->shownPixels = entry->viewPixels;
    entry->view = {};
    return true;
}

void PictureCache::noteShown(uint32_t aspect, HDC context, const RECT& bounds) {
    const SIZE pixels = screenPixels(context, bounds);
    if (Entry* const entry = entryOf(aspect); entry && pixels.cx && pixels.cy) entry->shownPixels = pixels;
}

bool PictureCache::draw(uint32_t aspect, HDC context, const RECT& bounds) {
    Entry* const entry = entryOf(aspect);
    if (!entry) return false;
    const bool isAsWide = entry->view && screenPixels(context, bounds) == entry->viewPixels;
    const Picture& picture = isAsWide ? entry->view : fetched(*entry);
    picture.draw(context, bounds);
    return static_cast<bool>(picture);
}

void PictureCache::refresh(IUnknown* object) {
    std::vector<uint32_t> aspects;
    for (const Entry& entry : entries_)
        if (!(entry.flags & ADVF_NODATA)) aspects.push_back(entry.format.aspect);
    for (const uint32_t aspect : aspects)
        if (Picture picture = pictureOf(object, aspect)) set(aspect, std::move(picture));
}

HRESULT PictureCache::save(IStorage* storage) {
    leaveStorage();   // which may be the same
    for (Entry& entry : entries_) {
        const SIZE wanted = entry.shownPixels != SIZE() ? entry.shownPixels : pixelsOf(entry.picture.size());
        if (!entry.picture || (entry.view && wanted == entry.viewPixels)) continue;
        entry.view = viewOf(entry.picture, wanted);
        entry.viewPixels = wanted;
    }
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
    storage_ = Counted(storage);
    for (uint32_t number = 0; number < most_pictures; ++number) {
        const Counted<IStream> stream = openStream(storage, number);
        if (!stream) return;
        uint32_t format;
        Head head;
        uint64_t place = 0;
        if (!readHead(*stream.get(), &format, &head) || stream->Seek(0, 1, &place) != S_OK) continue;
        Entry stored;
        if (format == CF_METAFILEPICT) stored.view = readView(*stream.get(), head, &stored.viewPixels);
        if (stored.view)
            stored.stillInStream = number;
        else if (stream->Seek(static_cast<int64_t>(place), 0, nullptr) == S_OK)
            stored.picture = readPicture(*stream.get(), format, head);
        if (!stored.view && !stored.picture) continue;
        add({CF_METAFILEPICT, head.aspect, -1, TYMED_MFPICT}, head.flags);
        Entry& entry = *entryOf(head.aspect);
        entry.picture = std::move(stored.picture);
        entry.view = std::move(stored.view);
        entry.viewPixels = stored.viewPixels;
        entry.stillInStream = stored.stillInStream;
    }
}

void PictureCache::leaveStorage() {
    for (Entry& entry : entries_) fetched(entry);
    storage_ = {};
}

}   // namespace platform::embedding
