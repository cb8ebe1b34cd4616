// The font that is selected into a context, in the size that the context's units give it, and how its text is spaced.
//
// All measures of `SizedFont` are pixels. `Line` walks over the characters of a line, with what the context adds between
// them: the one rule for measuring and for drawing.

#pragma once

#include <string_view>
#include <vector>

#include "platform/text.h"
#include "toolkit/drawing/context.h"
#include "toolkit/drawing/objects.h"
#include "toolkit/font.h"
#include "toolkit/fonts/letter_order.h"
#include "toolkit/fonts/sized_font.h"

namespace platform::drawing {

struct Font : Described<LOGFONTA, OBJ_FONT> {
    using Described::Described;

    // Stays as long as the font. Null when the machine has no font at all.
    const SizedFont* sizedFor(const Context& context);

private:
    struct Size {
        int32_t height, width;
        bool onPaper;
        std::shared_ptr<const SizedFont> font;
    };
    std::atomic<const SizedFont*> plain_{nullptr};   // where a unit is a pixel
    std::vector<Size> sizes_;
    CRITICAL_SECTION lock_;
};

// What a function on text begins with: its context and the font there.
struct Selected {
    Context* context = nullptr;
    const Font* object = nullptr;
    const SizedFont* font = nullptr;
    explicit Selected(HDC handle);
    explicit operator bool() const { return font; }
};

// Lengths along a line and across it, in the context's units.
int32_t widthInUnits(const Context& context, int32_t pixels);
int32_t heightInUnits(const Context& context, int32_t pixels);

Paint paintOf(const Context& context, COLORREF color);

class Line {
public:
    Line(const Context& context, const SizedFont& font);

    int32_t width(std::string_view text) const;   // in pixels

    // Calls `visit(code, typed, left, right)` for each character: the part of the text that it stands for, and where it begins
    // and ends. Returns the width. What is drawn is visited in the order seen; what is measured, to be broken, as typed.
    template <class Visit>
    int32_t walk(std::string_view text, LetterOrder order, Visit visit) const {
        int64_t right = 0;
        int32_t breaks = 0;
        visitLetters(text, order, reading_, [&](uint32_t code, size_t at, size_t size) {
            const int64_t left = right;
            right += font_.widthOf(code) + each_;
            if (code == ' ' && breaks < breaks_) {   // the rest of the division is spread evenly
                right += int64_t{extra_} * (breaks + 1) / breaks_ - int64_t{extra_} * breaks / breaks_;
                ++breaks;
            }
            right = std::clamp<int64_t>(right, -farthest, farthest);
            visit(code, text.substr(at, size), static_cast<int32_t>(left), static_cast<int32_t>(right));
        });
        return static_cast<int32_t>(right);
    }

private:
    static constexpr int64_t farthest = 1 << 26;
    const SizedFont& font_;
    const Reading reading_;
    int32_t each_ = 0, extra_ = 0,
            breaks_ = 0;   // in pixels: after each character, and in all spread over so many spaces
};

}   // namespace platform::drawing
