// Text on a page stays text: it can be searched and copied, at any angle.

#include <cairo-ft.h>

#include <cmath>
#include <map>
#include <numbers>

#include "platform/lasting.h"
#include "platform/text.h"
#include "toolkit/fonts/sized_font.h"
#include "toolkit/printing/page.h"

namespace platform::printing {

using namespace drawing;

namespace {

// Cairo has files of its own open, which it guards by itself. They stay, as it reads them again when a document ends.
struct Faces {
    CRITICAL_SECTION lock;
    std::map<const Typeface*, cairo_font_face_t*> all;
};

cairo_font_face_t* faceOf(const Typeface& typeface) {
    Faces& faces = lasting<Faces>();
    Locked locked(faces.lock);
    cairo_font_face_t*& face = faces.all[&typeface];
    if (!face)
        if (FT_Face file = typeface.openAgain()) face = cairo_ft_font_face_create_for_ft_face(file, FT_LOAD_NO_HINTING);
    return face;
}

// From a square of the size 1, below whose base line y grows, to the page.
cairo_matrix_t formOf(const SizedFont& font, bool isSlanted) {
    const double angle = font.turn * std::numbers::pi / 1800, sine = std::sin(angle), cosine = std::cos(angle);
    const double lean = isSlanted ? -0.215 * font.em : 0;   // 12 degrees
    return {font.emWidth * cosine,
            -font.emWidth * sine,
            lean * cosine + font.em * sine,
            -lean * sine + font.em * cosine,
            0,
            0};
}

// Letters that one font has, as Cairo wants them.
struct Run {
    std::string text;
    std::vector<cairo_glyph_t> glyphs;
    std::vector<cairo_text_cluster_t> clusters;

    void add(const PlacedLetter& letter, uint32_t glyph) {
        const size_t before = text.size();
        for (size_t i = 0; i < letter.typed.size();) {
            const auto [code, size] = characterIn(letter.typed, i);
            const bool isControl = code < ' ' || (code >= 0x7F && code < 0xA0);
            char bytes[4];
            text.append(bytes, putCharacter(bytes, isControl ? ' ' : code));
            i += size;
        }
        glyphs.push_back({glyph, letter.x, letter.y});
        clusters.push_back({static_cast<int>(text.size() - before), 1});
    }
    void show(cairo_t* canvas) const {
        cairo_show_text_glyphs(canvas, text.data(), static_cast<int>(text.size()), glyphs.data(),
                               static_cast<int>(glyphs.size()), clusters.data(), static_cast<int>(clusters.size()),
                               cairo_text_cluster_flags_t{});
    }
};

}   // namespace

void Page::write(Context& context, const SizedFont& font, std::span<const PlacedLetter> letters, const RECT* clip,
                 uint32_t color) {
    if (!takesInk() || letters.empty()) return;
    if (clip) {
        Region both = context.paintable();
        both.keep(*clip);
        keepTo(both);
    } else {
        keepTo(context.paintable());
    }
    setColor(color);
    for (size_t i = 0; i < letters.size();) {
        SizedFont::Glyph glyph = font.glyphOf(letters[i].code);
        const Face face = glyph.face;
        Run run;
        do {
            run.add(letters[i], glyph.number);
            if (++i < letters.size()) glyph = font.glyphOf(letters[i].code);
        } while (i < letters.size() && glyph.face == face);
        cairo_font_face_t* file = faceOf(*face.typeface);
        if (!file) continue;
        const cairo_matrix_t form = formOf(font, face.makeItalic);
        cairo_set_font_face(canvas_, file);
        cairo_set_font_matrix(canvas_, &form);
        run.show(canvas_);
        if (!face.makeBold) continue;
        for (cairo_glyph_t& letter : run.glyphs) {   // once more beside itself
            letter.x += form.xx / 24;
            letter.y += form.yx / 24;
        }
        run.show(canvas_);
    }
}

}   // namespace platform::printing
