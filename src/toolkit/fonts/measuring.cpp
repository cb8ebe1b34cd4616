// Making fonts, and telling their measures and those of texts.

#include <cstring>

#include "platform/within_memory.h"
#include "toolkit/fonts/selected_font.h"
#include "toolkit/recordings/call.h"

using namespace platform::drawing;

namespace {

// No text, or a length of zero or less, is an empty text: a negative length doesn't mean "up to
// the ending zero".
std::string_view textOf(const char* text, int32_t length) {
    return text && length > 0 ? std::string_view(text, static_cast<size_t>(length)) : std::string_view();
}

// Turns the pixels of a sized font into the context's units. What the font's file doesn't tell,
// such as weight and slant, is repeated from the values that were asked for.
TEXTMETRICA metricsOf(const Context& context, const LOGFONTA& values, const SizedFont& font) {
    constexpr uint8_t scalable = 2, from_outlines = 4;   // beside bit 0
    TEXTMETRICA metrics{};
    metrics.height = heightInUnits(context, font.height());
    metrics.ascent = heightInUnits(context, font.ascent);
    // Taken as the difference, so that both parts add up to the height after rounding. With one
    // unit for two pixels, 16, 13 and 3 pixels would round to 8, 7 and 2; the descent becomes 1
    // instead.
    metrics.descent = metrics.height - metrics.ascent;
    metrics.internalLeading = heightInUnits(context, font.height() - font.em);
    metrics.externalLeading = heightInUnits(context, font.externalLeading);
    metrics.averageWidth = widthInUnits(context, font.averageWidth);
    metrics.maximumWidth = widthInUnits(context, font.largestWidth);
    metrics.weight = values.weight ? values.weight : FW_NORMAL;
    metrics.aspectX = metrics.aspectY = context.pixelsPerInch();
    metrics.firstChar = ' ';
    metrics.lastChar = 255;
    metrics.defaultChar = metrics.breakChar = ' ';
    metrics.italic = values.italic;
    metrics.underlined = values.underline;
    metrics.struckOut = values.strikeOut;
    // The high four bits are the family and the low ones the pitch. A family that was asked for
    // goes before the one guessed from the pitch.
    const uint8_t family = values.pitchAndFamily & 0xF0;
    // Bit 0 is set for fonts whose widths differ, the reverse of what its Windows name,
    // TMPF_FIXED_PITCH, suggests.
    metrics.pitchAndFamily = static_cast<uint8_t>((family            ? family
                                                   : font.fixedPitch ? FF_MODERN
                                                                     : FF_SWISS) |
                                                  scalable | from_outlines | (font.fixedPitch ? 0 : 1));
    metrics.charSet = ANSI_CHARSET;
    return metrics;
}

}   // namespace

HFONT CreateFontIndirectA(const LOGFONTA* font) {
    // A missing description is refused with an error code; when memory runs out, the handle is 0.
    if (!font) return static_cast<HFONT>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&] { return add<Font>(*font); });
}

HFONT CreateFontA(int32_t height, int32_t width, int32_t escapement, int32_t orientation, int32_t weight,
                  uint32_t italic, uint32_t underline, uint32_t strikeOut, uint32_t charSet, uint32_t outPrecision,
                  uint32_t clipPrecision, uint32_t quality, uint32_t pitchAndFamily, const char* face) {
    // The values stand in the order of the structure's fields. `face` is not among them and so
    // begins as zeros.
    LOGFONTA font{height,
                  width,
                  escapement,
                  orientation,
                  weight,
                  italic != 0,
                  underline != 0,
                  strikeOut != 0,
                  static_cast<uint8_t>(charSet),
                  static_cast<uint8_t>(outPrecision),
                  static_cast<uint8_t>(clipPrecision),
                  static_cast<uint8_t>(quality),
                  static_cast<uint8_t>(pitchAndFamily)};
    // At most `face_size - 1` bytes are copied, so the last one stays zero and longer names are
    // cut.
    if (face) std::strncpy(font.face, face, face_size - 1);
    return CreateFontIndirectA(&font);
}

HFONT platform::messageFont() {
    // Gives 0 rather than a handle with no object behind it.
    return findThing(stockObject(stock_message_font)) ? stockObject(stock_message_font) : 0;
}

int32_t GetTextMetricsA(HDC handle, TEXTMETRICA* metrics) {
    const Selected selected(handle);
    // `selected` is false when the context, its font or a usable size of it is lacking, so one
    // test covers all three.
    if (!selected || !metrics) return 0;
    *metrics = metricsOf(*selected.context, selected.object->values, *selected.font);
    return 1;
}

// Tells the name that was asked for, even if another typeface is drawn in its place. Results count
// the ending zero: "Arial" needs 6, and with room for 4 the caller gets "Ari" and the answer 4.
int32_t GetTextFaceA(HDC handle, int32_t size, char* face) {
    const Selected selected(handle);
    if (!selected) return 0;
    const char* name = selected.object->values.face;
    if (!*name) name = selected.font->fixedPitch ? "Courier New" : "Arial";
    // Bounded, since the name may fill its array without an ending zero.
    const auto length = static_cast<int32_t>(strnlen(name, face_size - 1));
    // Comes before the test of `size`, which doesn't matter to a caller who only asks for the
    // length.
    if (!face) return length + 1;
    if (size < 1) return 0;
    const int32_t copied = std::min(length, size - 1);
    std::memcpy(face, name, static_cast<size_t>(copied));
    face[copied] = 0;
    return copied + 1;
}

int32_t EnumFontsA(HDC handle, const char* face, FONTENUMPROCA procedure, intptr_t value) {
    Context* context = contextOf(handle);
    if (!context || !procedure) return 0;
    // When memory runs out the list is empty: the procedure isn't called and the answer is 1.
    const auto faces = withinMemory(std::vector<ListedFace>(), listFaces);
    int32_t answer = 1;
    for (const ListedFace& listed : faces) {
        if (face && _stricmp(listed.name.c_str(), face)) continue;
        // Without a name one of each; with it its four forms.
        for (int32_t form = 0; form < (face ? 4 : 1); ++form) {
            LOGFONTA values;
            values.height = 16;
            // The form's two bits: 0 is plain, 1 bold, 2 italic, 3 both.
            values.weight = form & 1 ? FW_BOLD : FW_NORMAL;
            values.italic = form >= 2;
            values.pitchAndFamily = listed.pitchAndFamily;
            // A list of all names is made when programs start: their files stay closed, and one of their kind is measured.
            if (face) std::strncpy(values.face, listed.name.c_str(), face_size - 1);
            // Lives for this one form. `sized` belongs to it and must not be used after the loop's
            // body.
            Font font(values);
            const SizedFont* sized = font.sizedFor(*context);
            if (!sized) continue;
            // Only now is the name certain to be there: without `face` the font was measured
            // before it was filled in, but the procedure has to be told it.
            std::strncpy(values.face, listed.name.c_str(), face_size - 1);
            const TEXTMETRICA metrics = metricsOf(*context, values, *sized);
            // The procedure gets the measured height and width in the context's units, no longer
            // the 16 that was asked for.
            values.height = metrics.height;
            values.width = metrics.averageWidth;
            values.charSet = metrics.charSet;
            // An answer of 0 ends the listing at once; otherwise the last answer is handed on.
            if (!(answer = procedure(&values, &metrics, TRUETYPE_FONTTYPE, value))) return 0;
        }
    }
    return answer;
}

int32_t GetTextExtentPoint32A(HDC handle, const char* text, int32_t length, SIZE* size) {
    const Selected selected(handle);
    if (!selected || !size) return 0;
    return withinMemory(0, [&] {
        // The width is summed in pixels and converted once, so rounding doesn't pile up over the
        // characters. An empty text succeeds with width 0 and the height of the font.
        const int32_t width = Line(*selected.context, *selected.font).width(textOf(text, length));
        *size = {widthInUnits(*selected.context, width), heightInUnits(*selected.context, selected.font->height())};
        return 1;
    });
}

int32_t GetTextExtentPointA(HDC context, const char* text, int32_t length, SIZE* size) {
    return GetTextExtentPoint32A(context, text, length, size);
}

// Walks the text as typed and notes where each byte's character ends. With letters 10 wide and a
// maximum of 25, `ends` gets 10 and 20, `fitting` 2, and `size` still tells the whole width.
int32_t GetTextExtentExPointA(HDC handle, const char* text, int32_t length, int32_t maximum, int32_t* fitting,
                              int32_t* ends, SIZE* size) {
    const Selected selected(handle);
    if (!selected) return 0;
    return withinMemory(0, [&] {
        int32_t count = 0, done = 0;
        bool fits = true;
        const int32_t width = Line(*selected.context, *selected.font)
                                  .walk(textOf(text, length), LetterOrder::typed,
                                        [&](uint32_t, std::string_view typed, int32_t, int32_t right) {
                                            // The maximum is in units, so the end is converted
                                            // before the two are compared.
                                            right = widthInUnits(*selected.context, right);
                                            // Once false it stays false, even if a negative extra
                                            // brings a later end back below the maximum. Without
                                            // `fitting` the maximum is ignored and all ends are
                                            // filled in.
                                            fits = fits && (!fitting || right <= maximum);
                                            // One entry for each byte, not for each character: all
                                            // bytes of a longer character get the same end. `done`
                                            // also counts what no longer fits.
                                            for (size_t bytes = typed.size(); bytes; --bytes, ++done)
                                                if (ends && fits) ends[done] = right;
                                            // Set after all bytes of the character, so a break
                                            // never falls inside one.
                                            if (fits) count = done;
                                        });
        if (fitting) *fitting = count;
        if (size)
            *size = {widthInUnits(*selected.context, width), heightInUnits(*selected.context, selected.font->height())};
        return 1;
    });
}

int32_t GetCharWidthA(HDC handle, uint32_t first, uint32_t last, int32_t* widths) {
    const Selected selected(handle);
    // The upper limit also lets the loop end: with the largest `uint32_t` as `last`, `code` would
    // wrap to 0 and go on. `widths` needs room for `last - first + 1` entries.
    if (!selected || !widths || first > last || last > 0x10FFFF) return 0;
    for (uint32_t code = first; code <= last; ++code)
        *widths++ = widthInUnits(*selected.context, selected.font->widthOf(code));
    return 1;
}

// ---- what a context adds between characters, and where it writes ---------------------------------------

int32_t SetTextJustification(HDC handle, int32_t extra, int32_t breaks) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    // Recorded with the breaks first, the reverse of the parameters. Values are kept as given;
    // `Line` converts them to pixels and ignores them unless `breaks` is above 0.
    context->records(Call::set_justification, {breaks, extra});
    context->extraPixels = extra;
    context->extraBreaks = breaks;
    return 1;
}

int32_t SetTextCharacterExtra(HDC handle, int32_t extra) {
    Context* context = contextOf(handle);
    // 0 is a possible former value, so failure needs a number of its own.
    if (!context) return INT32_MIN;
    context->records(Call::set_character_extra, {extra});
    return std::exchange(context->characterExtra, extra);
}

uint32_t SetTextAlign(HDC handle, uint32_t alignment) {
    Context* context = contextOf(handle);
    // Here too 0 is a valid former value. The alignment also holds TA_RTLREADING, which makes
    // `Line` read from the right.
    if (!context) return UINT32_MAX;
    context->records(Call::set_text_align, {static_cast<int32_t>(alignment)});
    return std::exchange(context->textAlign, alignment);
}
