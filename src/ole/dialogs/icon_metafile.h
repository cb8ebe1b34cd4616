// Reads back what `OleMetafilePictFromIconAndLabel` has put into the picture of an object that is shown as an icon.

#pragma once

#include <string>
#include <utility>

#include "toolkit/embedding.h"

namespace ole {

struct IconSource {
    std::string file;
    uint32_t index = 0;
};

// Owns such a picture.
class IconPicture {
public:
    IconPicture() = default;
    explicit IconPicture(HGLOBAL picture) : picture_(picture) {}
    IconPicture(IconPicture&& other) noexcept : picture_(other.release()) {}
    IconPicture& operator=(IconPicture&& other) noexcept {
        std::swap(picture_, other.picture_);
        return *this;
    }
    ~IconPicture() { OleFreeMetafilePict(picture_); }

    HGLOBAL get() const { return picture_; }
    HGLOBAL release() { return std::exchange(picture_, 0); }

private:
    HGLOBAL picture_ = 0;
};

}   // namespace ole

HICON KZOLE_MetafileExtractIcon(HGLOBAL picture);                              // the caller destroys it. 0 for none
std::string KZOLE_MetafileExtractLabel(HGLOBAL picture);                       // of a longer one the first line
bool KZOLE_MetafileExtractIconSource(HGLOBAL picture, ole::IconSource* out);   // false when it doesn't tell
