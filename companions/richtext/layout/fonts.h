// Fonts by character format, with the widths of their characters, at one resolution.
//
// A line on the screen is measured in pixels. A page is measured in twips, which are so fine that the same lines come out for every printer
// and for the preview. Text is as wide as its characters together: there is no kerning.

#pragma once

#include <array>
#include <memory>
#include <unordered_map>

#include "document/formats.h"
#include "toolkit/font.h"

namespace richtext {

struct Font {
    HFONT handle = 0;
    int32_t ascent = 0, descent = 0;
    int32_t shift = 0;   // how far it stands above the line; less than 0 below
    std::array<int32_t, 128> ascii{};
    mutable std::unordered_map<uint32_t, int32_t> others;
};

class Fonts {
public:
    explicit Fonts(int32_t perInch) : perInch_(perInch) {}
    ~Fonts();
    Fonts& operator=(Fonts&&) = delete;

    int32_t perInch() const { return perInch_; }
    int32_t ofTwips(int32_t twips) const {
        return perInch_ == twips_per_inch ? twips : static_cast<int32_t>(int64_t{twips} * perInch_ / twips_per_inch);
    }

    const Font& of(const CharFormat& format);
    int32_t widthOf(const Font& font, uint32_t code) {
        return code < font.ascii.size() ? font.ascii[code] : widthOfOther(font, code);
    }
    int32_t widthOf(const Font& font, std::string_view text);

private:
    int32_t widthOfOther(const Font& font, uint32_t code);

    int32_t perInch_;
    HDC context_ = 0;
    std::unordered_map<uint64_t, std::unique_ptr<Font>> all_;
    uint64_t lastKey_ = ~uint64_t{0};
    const Font* last_ = nullptr;
};

}   // namespace richtext
