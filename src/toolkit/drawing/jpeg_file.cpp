/*
 * Turns JPEG bytes into rows of three-byte pixels, blue first, and packed 32-bit pixels into JPEG
 * bytes, both through libjpeg. The outer functions own the library's struct, the buffers and the
 * `Problems`, while the inner ones set the point to jump back to and then work on the picture. An
 * error inside the library goes through `leave` to that point, the inner function returns, and the
 * outer one destroys the struct on either path.
 */
#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>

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

// The cast holds because `begin` gives the library the `jpeg_error_mgr` that is the base of a
// `Problems`. The text is formatted before the jump, so that `readJpeg` can hand it on.
[[noreturn]] void leave(jpeg_common_struct* coder) {
    auto* problems = static_cast<Problems*>(coder->err);
    problems->format_message(coder, problems->text);
    std::longjmp(problems->back, 1);
}
// Replaces the library's own handler, which prints to stderr. Damage that the library can get over
// thus passes without a word.
void keepQuiet(jpeg_common_struct*, int) {}

jpeg_error_mgr* begin(Problems& problems) {
    // This fills in all handlers, so the two of our own must be set after it.
    jpeg_std_error(&problems);
    problems.error_exit = leave;
    problems.emit_message = keepQuiet;
    return &problems;
}

// Four inks, which cameras' programs store inverted.
void fromInks(const uint8_t* inks, uint8_t* pixel) {
    // Inverted, 255 means no ink, so a product with the black value is the light that is left: 200
    // with black 128 gives 200 * 128 / 255 = 100. Cyan leaves red, which is last in the pixel.
    for (int i = 0; i < 3; ++i) pixel[2 - i] = static_cast<uint8_t>(inks[i] * inks[3] / 255);
}

// Until the rows or the bytes end. What lives here has no destructor, since the library may leave by a jump.
bool decode(jpeg_decompress_struct& decoder, Problems& problems, const void* bytes, size_t size, PictureRows& out,
            std::vector<uint8_t>& row) {
    // Errors jump back to here. Once the pixels are allocated the picture counts as read, with the
    // rows that were reached; before that it is a failure. This relies on `out.pixels` being empty
    // at the start.
    if (setjmp(problems.back)) return !out.pixels.empty();
    jpeg_create_decompress(&decoder);
    constexpr long most_memory = 1L << 29;
    decoder.mem->max_memory_to_use = most_memory;
    jpeg_mem_src(&decoder, static_cast<const unsigned char*>(bytes), size);
    jpeg_read_header(&decoder, TRUE);
    const bool hasInks = decoder.jpeg_color_space == JCS_CMYK || decoder.jpeg_color_space == JCS_YCCK;
    // The library converts YCCK to CMYK but not to RGB, so the last step for inks is done by
    // `fromInks`.
    decoder.out_color_space = hasInks ? JCS_CMYK : JCS_RGB;
    const uint64_t pixels = uint64_t{decoder.image_width} * decoder.image_height;
    // Checked between the header and the start, before room for the pixels is made. 20000 by 10000
    // passes the limit for the sides, but its 600,000,000 bytes exceed 536,870,912.
    if (decoder.image_width > INT16_MAX || decoder.image_height > INT16_MAX || pixels * 3 > most_memory) {
        std::snprintf(problems.text, sizeof problems.text, "The picture is too large");
        return false;
    }
    jpeg_start_decompress(&decoder);
    out.width = static_cast<int32_t>(decoder.output_width);
    out.height = static_cast<int32_t>(decoder.output_height);
    // Four bytes for a pixel suffice for inks and for RGB, which takes three.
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

bool encode(jpeg_compress_struct& encoder, Problems& problems, const uint32_t* pixels, SIZE size, uint8_t** out,
            unsigned long* length) {
    // Unlike in `decode`, a part of the picture is worth nothing here.
    if (setjmp(problems.back)) return false;
    constexpr int quality = 90;   // nobody sees a difference on paper
    jpeg_create_compress(&encoder);
    jpeg_mem_dest(&encoder, out, length);
    encoder.image_width = static_cast<JDIMENSION>(size.cx);
    encoder.image_height = static_cast<JDIMENSION>(size.cy);
    encoder.input_components = sizeof *pixels;
    // On a little-endian machine 0x00RRGGBB lies in memory as blue, green, red and an unused byte.
    // `jpeg_set_defaults` reads this field, so it is set first; the quality comes later, since the
    // defaults would overwrite it.
    encoder.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&encoder);
    jpeg_set_quality(&encoder, quality, TRUE);
    jpeg_start_compress(&encoder, TRUE);
    while (encoder.next_scanline < encoder.image_height) {
        // Rows follow each other without padding: at width 100, row 2 begins at pixel 200.
        const uint32_t* const from = pixels + static_cast<size_t>(encoder.next_scanline) * encoder.image_width;
        auto* row = reinterpret_cast<uint8_t*>(const_cast<uint32_t*>(from));   // which is only read
        jpeg_write_scanlines(&encoder, &row, 1);
    }
    jpeg_finish_compress(&encoder);
    return true;
}

}   // namespace

bool readJpeg(const void* bytes, size_t size, PictureRows& out, std::string& problem) {
    if (!libraryIsThere("libjpeg.so.62")) {
        problem = "The package libjpeg62-turbo is not installed";
        return false;
    }
    // Zeroed, so that destroying it does no harm even if creating it failed.
    jpeg_decompress_struct decoder{};
    Problems problems;
    decoder.err = begin(problems);
    // Kept here rather than in `decode`, where a jump would skip its destructor.
    std::vector<uint8_t> row;
    const bool done = decode(decoder, problems, bytes, size, out, row);
    jpeg_destroy_decompress(&decoder);
    if (!done) problem = problems.text;
    return done;
}

std::vector<uint8_t> writeJpeg(const uint32_t* pixels, SIZE size) {
    if (!libraryIsThere("libjpeg.so.62")) return {};
    jpeg_compress_struct encoder{};
    Problems problems;
    encoder.err = begin(problems);
    uint8_t* bytes = nullptr;
    unsigned long length = 0;
    const bool done = encode(encoder, problems, pixels, size, &bytes, &length);
    jpeg_destroy_compress(&encoder);
    // The library allocates with `malloc`, so the buffer goes back through `free` after its bytes
    // are copied.
    const std::unique_ptr<uint8_t, decltype(&std::free)> held(bytes, std::free);
    return done ? std::vector<uint8_t>(bytes, bytes + length) : std::vector<uint8_t>();
}

}   // namespace platform
