/*
 * Reads a GIF from memory with giflib, either its first image only or all of them. The library
 * fetches its input through `take`, which moves on in a `Bytes` that the reader shares, so the
 * reader can also tell how much input is left. Records are handled in file order: extensions leave
 * their settings in `next_`, from which the following image starts, and finished images are
 * appended to the result. After a failure, the images read so far remain there.
 */
#include <gif_lib.h>

#include <algorithm>
#include <cstring>
#include <span>

#include "platform/late/late.h"
#include "toolkit/picture_files.h"

namespace platform {

namespace {

struct Bytes {
    const uint8_t* at;
    size_t left;
};

// Hands out at most what is left, so at the end giflib gets fewer bytes than it asked for and
// reports an error.
int take(GifFileType* file, GifByteType* out, int count) {
    auto* bytes = static_cast<Bytes*>(file->UserData);
    const size_t taken = std::min(bytes->left, static_cast<size_t>(std::max(count, 0)));
    std::memcpy(out, bytes->at, taken);
    bytes->at += taken;
    bytes->left -= taken;
    return static_cast<int>(taken);
}

class GifReader {
public:
    // giflib keeps the pointer to `bytes` and reads the file's head at once; on failure `file_` is
    // null, which `read` checks.
    GifReader(Bytes& bytes, Gif& out) : bytes_(bytes), out_(out), file_(DGifOpen(&bytes, take, nullptr)) {}
    ~GifReader() {
        if (file_) DGifCloseFile(file_, nullptr);
    }
    // Declaring this also rules out copies, so no second reader can close the same file.
    GifReader& operator=(GifReader&&) = delete;

    bool read(bool all) {
        if (!file_) return false;
        GifRecordType kind;
        while (all || out_.images.empty()) {
            if (DGifGetRecordType(file_, &kind) == GIF_ERROR) return false;
            // A file that ends properly but has no image counts as a failure.
            if (kind == TERMINATE_RECORD_TYPE) return !out_.images.empty();
            if (kind == EXTENSION_RECORD_TYPE ? !readExtension() : kind != IMAGE_DESC_RECORD_TYPE || !readImage())
                return false;
        }
        return true;
    }

private:
    // Of those that there are, two count: how the next image is shown, and how often all of them are.
    bool readExtension() {
        int label = 0;
        GifByteType* block = nullptr;
        if (DGifGetExtension(file_, &label, &block) == GIF_ERROR) return false;
        bool isLoop = false;
        while (block) {
            const uint8_t* data = block + 1;   // after its length
            if (label == GRAPHICS_EXT_FUNC_CODE && block[0] >= 4) {
                next_.disposal = data[0] >> 2 & 7;
                next_.delay = data[1] | data[2] << 8;
                if (data[0] & 1) next_.transparent = data[3];
            }
            // Comes before `isLoop` is set anew, because the count stands in the block right after
            // the name. The bytes 1, 5, 0 give 5 loops.
            if (isLoop && block[0] == 3 && data[0] == 1) out_.loops = data[1] | data[2] << 8;
            isLoop = label == APPLICATION_EXT_FUNC_CODE && block[0] == 11 && !std::memcmp(data, "NETSCAPE2.0", 11);
            if (DGifGetExtensionNext(file_, &block) == GIF_ERROR) return false;
        }
        return true;
    }

    bool readImage() {
        if (DGifGetImageDesc(file_) == GIF_ERROR) return false;
        const GifImageDesc& head = file_->Image;
        // No byte gives more pixels than that.
        constexpr uint64_t most_pixels_per_byte = 4096;
        // Stops a tiny file from claiming a huge image before its memory is taken. With 9 bytes
        // left, 200 * 200 = 40000 pixels pass the limit of 40960, while 300 * 200 do not.
        const uint64_t pixels = static_cast<uint64_t>(head.Width) * static_cast<uint64_t>(head.Height);
        if (head.Width <= 0 || head.Height <= 0 || head.Width > INT16_MAX || head.Height > INT16_MAX ||
            pixels > (bytes_.left + 1) * most_pixels_per_byte)
            return false;
        GifImage image = next_;
        image.left = head.Left;
        image.top = head.Top;
        image.width = head.Width;
        image.height = head.Height;
        image.bitsPerPixel = 8;
        image.colors.resize(256);
        // An image's own colours go before those of the whole file. With neither, the table keeps
        // its initial values.
        const ColorMapObject* map = head.ColorMap ? head.ColorMap : file_->SColorMap;
        for (int i = 0; map && i < std::min(map->ColorCount, 256); ++i)
            image.colors[static_cast<size_t>(i)] = {map->Colors[i].Red, map->Colors[i].Green, map->Colors[i].Blue, 0};
        // A transparent index beyond the table gets a colour too.
        if (map) image.colorsUsed = static_cast<uint32_t>(std::clamp(map->ColorCount, image.transparent + 1, 256));
        // Rows that never arrive keep this value, so they stay transparent if the image has such
        // an index.
        image.pixels.assign(static_cast<size_t>(image.rowBytes()) * static_cast<size_t>(image.height),
                            static_cast<uint8_t>(std::max(image.transparent, 0)));
        const bool isWhole = readRows(image, head.Interlace);
        out_.images.push_back(std::move(image));
        // A cut-off image is kept in any case, but only as the first one does it let reading go
        // on.
        return isWhole || out_.images.size() == 1;
    }

    bool readRows(GifImage& image, bool isInterlaced) {
        struct Pass {
            int32_t first, step;
        };
        // Of eight interlaced rows, the passes bring 0, then 4, then 2 and 6, then 1, 3, 5 and 7.
        constexpr Pass passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, straight[] = {{0, 1}};
        std::vector<GifPixelType> row(static_cast<size_t>(image.width));
        for (const auto& [first, step] : isInterlaced ? std::span<const Pass>(passes) : std::span<const Pass>(straight))
            for (int32_t y = first; y < image.height; y += step) {
                if (DGifGetLine(file_, row.data(), image.width) == GIF_ERROR) return false;
                std::copy(row.begin(), row.end(), image.rowFromTop(y));
            }
        return true;
    }

    Bytes& bytes_;
    Gif& out_;
    GifFileType* file_;
    GifImage next_;
};

}   // namespace

bool readGif(const void* bytes, size_t size, bool all, Gif& out) {
    // Asked before a reader exists, as its constructor already calls giflib.
    if (!libraryIsThere("libgif.so.7")) return false;
    Bytes input{static_cast<const uint8_t*>(bytes), size};
    return GifReader(input, out).read(all);
}

}   // namespace platform
