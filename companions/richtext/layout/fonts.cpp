/*
 * Makes a font when its format is first asked for and keeps it as long as the Fonts live, with the
 * widths of ASCII characters measured at once and others on first use. References from of() stay
 * valid all that time, because each Font has its own allocation. widthOfOther() relies on the
 * context that of() creates along with the first font.
 */
#include "layout/fonts.h"

#include <algorithm>
#include <cstring>

#include "controls/fonts/fonts.h"
#include "toolkit/contexts.h"
#include "toolkit/fonts/letter_order.h"

namespace richtext {

using namespace platform::drawing;

Fonts::~Fonts() {
    if (context_) DeleteDC(context_);
    for (const auto& [key, font] : all_) DeleteObject(font->handle);
}

const Font& Fonts::of(const CharFormat& format) {
    constexpr uint16_t styles_of_fonts = bold | italic | subscript | superscript;
    // Face, half points and styles each have their own bits. Underlining is left out, since such
    // lines are drawn apart from the font.
    const uint64_t key =
        uint64_t{format.face} << 32 | uint64_t{format.halfPoints} << 16 | (format.styles & styles_of_fonts);
    if (key == lastKey_) return *last_;
    std::unique_ptr<Font>& font = all_[key];
    if (!font) {
        if (!context_) context_ = CreateCompatibleDC(0);
        font = std::make_unique<Font>();
        constexpr int32_t half_points_per_inch = 144;
        // 24 half points at 96 per inch give (2304 + 72) / 144 = 16.
        int32_t height = std::max(1, (format.halfPoints * perInch_ + half_points_per_inch / 2) / half_points_per_inch);
        // Both shifts are taken from the full height, so before it is cut to two thirds.
        if (format.is(superscript)) font->shift = height / 3;
        if (format.is(subscript)) font->shift = -height / 6;
        if (font->shift) height = std::max(1, height * 2 / 3);
        LOGFONTA wish;
        wish.height = -height;
        wish.weight = format.is(bold) ? FW_BOLD : FW_NORMAL;
        wish.italic = format.is(italic);
        wish.charSet = DEFAULT_CHARSET;
        const std::string face = faceName(format.face);
        std::memcpy(wish.face, face.c_str(), std::min(face.size() + 1, sizeof wish.face - 1));
        font->handle = shCreateFontIndirect(&wish);
        const platform::WithObject selected(context_, font->handle);
        const TEXTMETRICA metrics = platform::metricsOf(context_);
        font->ascent = metrics.ascent;
        font->descent = metrics.descent;
        GetCharWidthA(context_, 0, static_cast<uint32_t>(font->ascii.size()) - 1, font->ascii.data());
    }
    lastKey_ = key;
    last_ = font.get();
    return *font;
}

int32_t Fonts::widthOfOther(const Font& font, uint32_t code) {
    // The 0 only holds the place until a new code is measured.
    const auto [place, isNew] = font.others.emplace(code, 0);
    if (isNew) {
        const platform::WithObject selected(context_, font.handle);
        GetCharWidthA(context_, code, code, &place->second);
    }
    return place->second;
}

int32_t Fonts::widthOf(const Font& font, std::string_view text) {
    int32_t width = 0;
    visitLetters(text, LetterOrder::typed, Reading::by_first_letter,
                 [&](uint32_t code, size_t, size_t) { width += widthOf(font, code); });
    return width;
}

}   // namespace richtext
