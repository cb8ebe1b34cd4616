// What tests read of the pictures of windows.

#include <cairo.h>

#include <stdexcept>

#include "toolkit/testing_screen.h"
#include "toolkit/windows/window_contexts.h"

using namespace platform::windows;

testing_platform::Shot testing_platform::shotOf(HWND handle) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    const auto picture = window && isShown(*window) ? pictureOf(*window) : nullptr;
    if (!picture) return {};
    const RECT all{0, 0, picture->width, picture->height};
    const RECT part = placeInPicture(*window).within(all);
    const int32_t scale = picture->scale;
    Shot shot{part.width() * scale, part.height() * scale, {}};
    for (int32_t y = part.top * scale; y < part.bottom * scale; ++y)
        for (int32_t x = part.left * scale; x < part.right * scale; ++x)
            shot.pixels.push_back(picture->row(y)[x] & 0xFFFFFF);
    return shot;
}

void testing_platform::writePng(const Shot& shot, const std::string& file) {
    auto* pixels = reinterpret_cast<unsigned char*>(const_cast<uint32_t*>(shot.pixels.data()));
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_RGB24, shot.width, shot.height, shot.width * 4);
    const cairo_status_t status = cairo_surface_write_to_png(surface, file.c_str());
    cairo_surface_destroy(surface);
    if (status != CAIRO_STATUS_SUCCESS) throw std::runtime_error("can't write " + file);
}
