// A document on its way into a PDF file. The file gets its name when it is complete.

#pragma once

#include <memory>
#include <optional>
#include <string>

#include "platform/files/successor.h"
#include "toolkit/rectangle.h"

struct _cairo;
struct _cairo_surface;

namespace platform::printing {

struct Sheet {   // in pixels
    SIZE size;
    int32_t margin, pixelsPerInch;
    int32_t percent = 100;   // how large it all is on the paper
};

class Document {
public:
    // Null, with the last error set, when the file can't be made. Without a name the title gives one.
    static std::unique_ptr<Document> begin(std::string title, const char* file, const Sheet& sheet);
    ~Document();   // what was not finished is gone

    bool hasPages() const { return pages_ > 0; }
    _cairo* canvas() const { return canvas_; }   // its pixel (0, 0) lies within the margin
    bool endPage();   // false, with the last error set, when anything has failed since the start
    bool finish();    // the same; nothing may follow. Without a page there is no file

private:
    Document() = default;
    bool write(const unsigned char* data, size_t size);
    bool flush();
    bool isWell();
    bool takeFreeName();

    std::optional<Successor> file_;
    std::string
        start_;   // the name in the end; one that comes from the title gets its extension then, and a number if it is taken
    bool isNamed_ = false;
    int32_t pages_ = 0, hostError_ = 0;
    _cairo_surface* surface_ = nullptr;
    _cairo* canvas_ = nullptr;
    size_t waiting_ = 0;
    char buffer_[1 << 16];
};

}   // namespace platform::printing
