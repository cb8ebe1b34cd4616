/*
 * Paints the lines of a laid-out paragraph on a device context. For each line a short-lived
 * LineDrawing has the Layouter walk the line again and hand over its pieces from left to right,
 * then fills their backgrounds, paints the selection over them and puts the content on top. The
 * Layouter's fonts measure and so decide the positions, while the canvas's fonts draw. Measures
 * become device pixels only at the end, in scaled(), so line breaks don't depend on the device.
 */
#include "layout/drawing.h"

#include <algorithm>

#include "toolkit/fonts/letter_order.h"
#include "toolkit/look.h"

using platform::fill;

namespace richtext {

using platform::drawing::LetterOrder;
using platform::drawing::Reading;
using platform::drawing::visitLetters;

namespace {

constexpr COLORREF mark_color = 0xA0A0A0;

class LineDrawing {
public:
    // Top and bottom are each scaled from the whole distance, not the height by itself, so a line
    // ends on the pixel where the next begins. From 1440 to 96 per inch, two lines of 275 end at
    // 18 and 37, not at 18 and 36.
    LineDrawing(const Canvas& canvas, Layouter& layouter, const Paragraph& paragraph, const Line& line, int32_t top,
                const Selected& selected)
        : canvas_(canvas),
          layouter_(layouter),
          paragraph_(paragraph),
          line_(line),
          selected_(selected),
          top_(canvas.place.y + scaled(top)),
          bottom_(canvas.place.y + scaled(top + line.height)),
          base_(canvas.place.y + scaled(top + line.ascent)) {}

    void draw(bool isLast) {
        // At another resolution the pieces are cut after each blank, so that each word is placed
        // anew and rounding can't add up along the line.
        const bool isScaled = layouter_.fonts.perInch() != canvas_.fonts.perInch();
        layouter_.walk(paragraph_, line_, isScaled, [&](const Piece& piece) { drawPiece(piece); });
        const bool endsHere = isLast && selected_.withEnd;
        if (!endsHere && !canvas_.ink.showsReturns) return;
        const int32_t x = scaledX(layouter_.xOf(paragraph_, line_, line_.to));
        constexpr int32_t end_width = 5;
        if (endsHere) fill(canvas_.context, {x, top_, x + end_width, bottom_}, canvas_.ink.selected);
        if (isLast && canvas_.ink.showsReturns) mark(x + 1, "\xC2\xB6");
    }

private:
    // Adds half the divisor to round to the nearest: 100 twips at 96 per inch give (9600 + 720) /
    // 1440 = 7. The product needs 64 bits, as a long text at a printer's resolution could pass 32.
    int32_t scaled(int32_t measure) const {
        const int32_t from = layouter_.fonts.perInch(), to = canvas_.fonts.perInch();
        return from == to ? measure : static_cast<int32_t>((int64_t{measure} * to + from / 2) / from);
    }
    int32_t scaledX(int32_t x) const { return canvas_.place.x + scaled(x); }

    void drawPiece(const Piece& piece) {
        const CharFormat& format = piece.run->format;
        const RECT box{scaledX(piece.x), top_, scaledX(piece.x + piece.width), bottom_};
        const COLORREF back = piece.run->isField() && canvas_.ink.field != automatic ? canvas_.ink.field : format.back;
        if (back != automatic) fill(canvas_.context, box, back);
        // Both ranges exclude their end. With 3 to 8 selected, a piece from 0 to 5 is cut, one
        // from 5 to 8 is whole.
        const bool isWhole = selected_.from <= piece.from && piece.to <= selected_.to;
        const bool isCut = !isWhole && selected_.from < piece.to && piece.from < selected_.to;
        if (isWhole && selected_.from < selected_.to) fill(canvas_.context, box, canvas_.ink.selected);
        const COLORREF color = format.color == automatic ? canvas_.ink.text : format.color;
        switch (piece.kind) {
        case Piece::picture: drawPicture(piece, box, isWhole && selected_.from < selected_.to); break;
        case Piece::tab:
            if (canvas_.ink.showsTabs) mark(box.left + 2, "\xE2\x86\x92");
            lines(format, box, color);
            break;
        case Piece::text:
            if (!isCut) {
                text(piece, box, isWhole && selected_.from < selected_.to ? canvas_.ink.selectedText : color);
                break;
            }
            text(piece, box, color);
            RECT part = box;   // drawn again within the selection
            // The offsets of a field's piece are those of its run, not of the shown text, so a
            // field that is cut gets the selection over its whole box.
            if (!piece.run->object) {
                const auto xAt = [&](uint32_t offset) {
                    const uint32_t bytes = std::clamp(offset, piece.from, piece.to) - piece.from;
                    const int32_t passed =
                        layouter_.fonts.widthOf(layouter_.fonts.of(format), piece.shown.substr(0, bytes));
                    return scaledX(piece.runsLeft ? piece.x + piece.width - passed : piece.x + passed);
                };
                // The first byte of a piece that runs left lies at its right edge.
                int32_t& begin = piece.runsLeft ? part.right : part.left;
                int32_t& end = piece.runsLeft ? part.left : part.right;
                begin = xAt(selected_.from);
                // If the selection goes on behind the piece, the edge of the box stays, which in a
                // justified line may lie further out than the letters.
                if (selected_.to < piece.to) end = xAt(selected_.to);
            }
            // Clipping can only be narrowed, so the saved state has to come back before the next
            // piece is drawn.
            const int32_t level = SaveDC(canvas_.context);
            IntersectClipRect(canvas_.context, part.left, part.top, part.right, part.bottom);
            fill(canvas_.context, part, canvas_.ink.selected);
            // Drawn from the whole box again, so the letters fall on the same pixels and only
            // their colour changes at the cut.
            text(piece, box, canvas_.ink.selectedText);
            RestoreDC(canvas_.context, level);
            break;
        }
    }

    void text(const Piece& piece, const RECT& box, COLORREF color) {
        std::string_view shown = piece.shown;
        while (!shown.empty() && (shown.back() == '\v' || shown.back() == '\n' || shown.back() == '\r'))
            shown.remove_suffix(1);
        const Font& font = canvas_.fonts.of(piece.run->format);
        const HGDIOBJ before = SelectObject(canvas_.context, font.handle);
        SetTextColor(canvas_.context, color);
        // TextOutA counts from the top of the letters by default, so the ascent is taken off the
        // base line; a positive shift lifts the text further.
        const int32_t top = base_ - font.shift - font.ascent;
        const auto length = static_cast<uint32_t>(shown.size());
        // The few pixels of a preview round the widths of letters so much that each needs its place; on paper a word does.
        const bool isPreview = layouter_.fonts.perInch() != canvas_.fonts.perInch() && canvas_.fonts.perInch() < 200;
        if (isPreview)
            ExtTextOutA(canvas_.context, box.left, top, 0, nullptr, shown.data(), length,
                        distances(piece, shown).data());
        else
            TextOutA(canvas_.context, box.left, top, shown.data(), static_cast<int32_t>(length));
        SelectObject(canvas_.context, before);
        lines(piece.run->format, box, color);
        if (!canvas_.ink.showsBlanks) return;
        int32_t x = piece.x;
        const Font& measured = layouter_.fonts.of(piece.run->format);
        visitLetters(shown, LetterOrder::seen, Reading::by_first_letter, [&](uint32_t code, size_t, size_t) {
            const int32_t width = layouter_.fonts.widthOf(measured, code);
            const int32_t dot = scaledX(x + width / 2), middle = base_ - font.ascent / 3;
            if (code == ' ') fill(canvas_.context, {dot, middle, dot + 1, middle + 1}, mark_color);
            x += width;
        });
    }

    // Takes the differences of scaled places instead of scaling each width, so rounding doesn't
    // add up: letters of 100 twips at 96 per inch, beginning at 0, get 7, 6 and 7 pixels. Bytes at
    // which no letter begins keep 0.
    std::vector<int32_t> distances(const Piece& piece, std::string_view shown) {   // from each byte to the next
        std::vector<int32_t> all(shown.size());
        const Font& measured = layouter_.fonts.of(piece.run->format);
        int32_t x = piece.x;
        visitLetters(shown, LetterOrder::seen, Reading::by_first_letter, [&](uint32_t code, size_t i, size_t) {
            const int32_t next = x + layouter_.fonts.widthOf(measured, code);
            all[i] = scaledX(next) - scaledX(x);
            x = next;
        });
        return all;
    }

    // Below and through the text; one line also over blanks and words that are drawn apart.
    void lines(const CharFormat& format, const RECT& box, COLORREF color) {
        if (!(format.styles & (underlined | struck_out))) return;
        const Font& font = canvas_.fonts.of(format);
        // At least one pixel, so that lines don't vanish in small fonts; the shift moves them
        // along with raised or lowered text.
        const int32_t thickness = std::max(1, font.ascent / 14), base = base_ - font.shift;
        const auto line = [&](int32_t y) { fill(canvas_.context, {box.left, y, box.right, y + thickness}, color); };
        if (format.is(underlined)) line(base + std::max(1, font.descent / 3));
        if (format.is(struck_out)) line(base - font.ascent * 3 / 10);
    }

    void drawPicture(const Piece& piece, const RECT& box, bool isSelected) {
        // The picture stands on the base line, just as lay() counts its height into the ascent.
        const RECT place{box.left, base_ - scaled(layouter_.fonts.ofTwips(piece.run->object->height)), box.right,
                         base_};
        piece.run->object->image->draw(canvas_.context, place);
        if (!isSelected && !canvas_.ink.framesPictures) return;
        const HBRUSH brush = CreateSolidBrush(isSelected ? canvas_.ink.selected : mark_color);
        FrameRect(canvas_.context, &place, brush);
        if (isSelected) {
            const RECT inner = place.grownBy(-1, -1);
            FrameRect(canvas_.context, &inner, brush);
        }
        DeleteObject(brush);
    }

    void mark(int32_t x, std::string_view sign) {
        // Needs a paragraph with at least one run. Without styles the sign is neither bold nor
        // raised.
        CharFormat format = paragraph_.runs.back().format;
        format.styles = 0;
        const Font& font = canvas_.fonts.of(format);
        const HGDIOBJ before = SelectObject(canvas_.context, font.handle);
        SetTextColor(canvas_.context, mark_color);
        TextOutA(canvas_.context, x, base_ - font.ascent, sign.data(), static_cast<int32_t>(sign.size()));
        SelectObject(canvas_.context, before);
    }

    const Canvas& canvas_;
    Layouter& layouter_;
    const Paragraph& paragraph_;
    const Line& line_;
    const Selected& selected_;
    // The constructor computes these with scaled(), which reads canvas_ and layouter_, so they
    // must stay declared behind both.
    int32_t top_, bottom_, base_;
};

}   // namespace

// The line at lastLine is drawn, too, and the number may lie past the end. `top` is in the
// layout's units, not in pixels.
void drawParagraph(const Canvas& canvas, Layouter& layouter, const Paragraph& paragraph, const Laid& laid,
                   size_t firstLine, size_t lastLine, int32_t top, const Selected& selected) {
    // Otherwise the text would paint its own ground over the fills beneath it.
    SetBkMode(canvas.context, TRANSPARENT);
    for (size_t i = firstLine; i <= lastLine && i < laid.lines.size(); ++i)
        LineDrawing(canvas, layouter, paragraph, laid.lines[i], top + laid.lines[i].top, selected)
            .draw(i + 1 == laid.lines.size());
}

}   // namespace richtext
