// Generated SQL in lines that a tool can show: 120 characters each, the further ones of a statement indented.

#include <algorithm>
#include <cstring>

#include "database/catalogue.h"
#include "database/memory.h"
#include "platform/within_memory.h"
#include "toolkit/font.h"
#include "toolkit/window.h"

namespace {

// Lays generated SQL out as lines of equal length in one buffer and keeps the pixel width of the
// widest. DBI_StartSyntax allocates the buffer and takes the window's device context, text is then
// written at `position`, DBI_FinishLine closes each line, and DBI_EndSyntax gives everything back.
// No line breaks are written: a line is known only by its place, a multiple of 120 from the start.
constexpr int32_t line_length = 120, indentation = 7;

int32_t widthOf(HDC context, const char* text, int32_t length) {
    return withinMemory(0, [&] {
        SIZE size = {};
        GetTextExtentPoint32A(context, text, length, &size);
        return size.cx;
    });
}

void measure(DBI_SYNTAX_LAYOUT* layout) {
    layout->width = std::max(layout->width, widthOf(layout->context, layout->line, line_length) + layout->margin);
}

// Writes blanks up to there, as far as the buffer goes.
void fillTo(DBI_SYNTAX_LAYOUT* layout, const char* place) {
    while (layout->position < std::min<const char*>(place, layout->end)) *layout->position++ = ' ';
}

}   // namespace

KZ_API int32_t DBI_FillBlanks(char* buffer, int32_t count) {
    std::memset(buffer, ' ', static_cast<size_t>(std::max(count, 0)));
    return 0;
}

KZ_API int32_t DBI_StartSyntax(DBI_TRANS_BLOCK* block, int32_t lines, HWND window, int32_t width,
                               DBI_SYNTAX_LAYOUT** out) {
    *out = nullptr;
    auto* layout = database::newPiece<DBI_SYNTAX_LAYOUT>(block->storage, nullptr);
    const auto length = static_cast<uint32_t>(std::max(lines, 1) * line_length);
    // One byte more than the lines need, so that the closing NUL has room at `end` even when all
    // of them are full.
    char* buffer = layout ? static_cast<char*>(kzstg_alc(block->storage, length + 1, nullptr)) : nullptr;
    if (!buffer) return kzstg_fee(block->storage, layout), 0;
    std::memset(buffer, 0, length + 1);
    *layout = {buffer, buffer, buffer + length, buffer, buffer + line_length, GetDC(window), window, 0, width};
    layout->margin = widthOf(layout->context, ";", 1);
    *out = layout;
    return 0;
}

KZ_API int32_t DBI_FinishLine(DBI_TRANS_BLOCK* block, int32_t last, DBI_SYNTAX_LAYOUT* layout) {
    if (!block->rawSyntax) {
        // With 130 characters since `line`, the first 120 are measured, `line` moves to 120 and
        // `lineEnd` to 240, and blanks then fill up to 240. Exactly 120 are not split.
        while (layout->position - layout->line > line_length) {
            measure(layout);
            layout->line += line_length;
            layout->lineEnd += line_length;
        }
        fillTo(layout, layout->lineEnd);
        measure(layout);
        if (!last) {
            // The next line starts with its 7 blanks already written, so after the 240 above new
            // text lands at 247.
            layout->line = layout->lineEnd;
            layout->lineEnd += line_length;
            fillTo(layout, layout->line + indentation);
        }
    }
    if (last) *std::min(layout->position, layout->end) = 0;
    return 0;
}

// The text goes with the layout, so it has to be copied before. Null is accepted because
// DBI_StartSyntax hands that out when memory is short.
KZ_API int32_t DBI_EndSyntax(DBI_TRANS_BLOCK* block, DBI_SYNTAX_LAYOUT* layout) {
    if (!layout) return 0;
    ReleaseDC(layout->window, layout->context);
    kzstg_fee(block->storage, layout->buffer);
    kzstg_fee(block->storage, layout);
    return 0;
}
