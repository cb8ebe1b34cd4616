// A picture in a text: the bytes of its file, which are decoded when it is first drawn.

#pragma once

#include <memory>
#include <string>

#include "toolkit/drawing.h"

struct STG_CONTEXT;
struct OS_PICTURE;

namespace richtext {

class Picture {
public:
    enum Kind : uint8_t { png, jpeg, metafile };   // the forms that other programs read in RTF

    // From the bytes of a file of any kind that the system shows; others than these three become PNG. Null when it is none of them.
    static std::shared_ptr<const Picture> ofFile(std::string bytes);
    // From the picture of a document, which has no file header.
    static std::shared_ptr<const Picture> ofDib(std::string_view dib);
    static std::shared_ptr<const Picture> ofMetafile(std::string_view records, SIZE units);

    Kind kind() const { return kind_; }
    const std::string& bytes() const { return bytes_; }   // of a metafile with the header that tells its size
    std::string_view records() const;                     // of a metafile, without it
    SIZE units() const;                                   // its size for them
    SIZE pixels() const;                                  // at 96 dots per inch; 0 when it is damaged

    void draw(HDC context, const RECT& place) const;

    ~Picture();
    Picture(Kind kind, std::string bytes) : kind_(kind), bytes_(std::move(bytes)) {}
    Picture& operator=(Picture&&) = delete;

private:
    OS_PICTURE* decoded() const;   // null when it is damaged

    Kind kind_;
    std::string bytes_;
    mutable bool isDecoded_ = false;
    mutable STG_CONTEXT* memory_ = nullptr;   // all that the decoded picture has
    mutable OS_PICTURE* image_ = nullptr;
    mutable HBITMAP sized_ = 0;   // as it was last drawn on a window
    mutable SIZE size_;
};

}   // namespace richtext
