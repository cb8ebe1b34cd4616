#include <algorithm>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

#include "platform/late/late.h"
#include "toolkit/picture_files.h"

namespace platform {

namespace {

// The library reports what it can't go on with by a call that must not come back.
struct Problems : jpeg_error_mgr {
    std::jmp_buf back;
    char text[JMSG_LENGTH_MAX] = "";
};

[[noreturn]] void leave(jpeg_common_struct* decoder) {
    auto* problems = static_cast<Problems*>(decoder->err);
    problems->format_message(decoder, problems->text);
    std::longjmp(problems->back, 1);
}
void keepQuiet(jpeg_common_struct*, int) {}

// Four inks, which cameras' programs store inverted.
void fromInks(const uint8_t* inks, uint8_t* pixel) {
    for (int i = 0; i < 3; ++i) pixel[2 - i] = static_cast<uint8_t>(inks[i] * inks[3] / 255);
}

// Until the rows or the bytes end. What lives here has no destructor, since the library may leave by a jump.
bool decode(jpeg_decompress_struct& decoder, Problems& problems, const void* bytes, size_t size, PictureRows& out,
            std::vector<uint8_t>& row) {
    if (setjmp(problems.back)) return !out.pixels.empty();
    jpeg_create_decompress(&decoder);
    constexpr long most_memory = 1L << 29;
    decoder.mem->max_memory_to_use = most_memory;
    jpeg_mem_src(&decoder, static_cast<const unsigned char*>(bytes), size);
    jpeg_read_header(&decoder, TRUE);
    const bool hasInks = decoder.jpeg_color_space == JCS_CMYK || decoder.jpeg_color_space == JCS_YCCK;
    decoder.out_color_space = hasInks ? JCS_CMYK : JCS_RGB;
    const uint64_t pixels = uint64_t{decoder.image_width} * decoder.image_height;
    if (decoder.image_width > INT16_MAX || decoder.image_height > INT16_MAX || pixels * 3 > most_memory) {
        std::snprintf(problems.text, sizeof problems.text, "The picture is too large");
        return false;
    }
    jpeg_start_decompress(&decoder);
    out.width = static_cast<int32_t>(decoder.output_width);
    out.height = static_cast<int32_t>(decoder.output_height);
    row.resize(decoder.output_width * 4);
    out.pixels.resize(static_cast<size_t>(out.rowBytes()) * static_cast<size_t>(out.height));
    while (decoder.output_scanline < decoder.output_height) {
        uint8_t* to = out.rowFromTop(static_cast<int32_t>(decoder.output_scanline));
        uint8_t* from = row.data();
        if (!jpeg_read_scanlines(&decoder, &from, 1)) break;
        for (int32_t x = 0; x < out.width; ++x, to += 3, from += hasInks ? 4 : 3) {
            if (hasInks)
                fromInks(from, to);
            else
                std::reverse_copy(from, from + 3, to);
        }
    }
    return true;
}

}   // namespace

bool readJpeg(const void* bytes, size_t size, PictureRows& out, std::string& problem) {
    if (!libraryIsThere("libjpeg.so.62")) {
        problem = "The package libjpeg62-turbo is not installed";
        return false;
    }
    jpeg_decompress_struct decoder{};
    Problems problems;
    decoder.err = jpeg_std_error(&problems);
    problems.error_exit = leave;
    problems.emit_message = keepQuiet;
    std::vector<uint8_t> row;
    const bool done = decode(decoder, problems, bytes, size, out, row);
    jpeg_destroy_decompress(&decoder);
    if (!done) problem = problems.text;
    return done;
}

}   // namespace platform
