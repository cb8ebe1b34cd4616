// What outside code asks of a control by message.

#include <algorithm>
#include <cstring>

#include "control/control.h"
#include "control/places.h"
#include "platform/hand_out.h"
#include "platform/near.h"

namespace richtext {

namespace {

constexpr intptr_t not_there = -1;

// An address of 0 skips that value. Copying bytes makes no demand on the alignment of the address.
void store(uint32_t address, uint32_t value) {
    if (address) std::memcpy(nearPointer<void>(address), &value, sizeof value);
}

}   // namespace

intptr_t Control::answerRequest(uint32_t request, uintptr_t word, intptr_t value) {
    Editor& editor = *editor_;
    const auto position = static_cast<int32_t>(word), line = static_cast<int32_t>(value);
    switch (request) {
    case request_line_count: return static_cast<intptr_t>(editor.lines().lineCount());
    case request_line_length: return isLine(editor, line) ? lengthOfLine(editor, line) : not_there;
    case request_selection: {
        const auto* record = reinterpret_cast<const SelectionRecord*>(value);
        if (!record) return not_there;
        const LinePosition places[] = {firstSelected(editor), lastSelected(editor)};
        // Never more than the four variables the record has, whatever its count says. Even indexes
        // take a line, odd ones a position: 3 is the position of the last selected character.
        for (uint32_t i = 0; i < std::min<uint32_t>(record->count, 4); ++i)
            store(record->variables[i], static_cast<uint32_t>(i % 2 ? places[i / 2].position : places[i / 2].line));
        return 1;
    }
    case request_extend: {
        const LinePosition from = placeOf(editor, editor.selection().caret);
        if (position < 0 || line < 0) return not_there;
        // Without lines, the positions count from the caret: before position 5, extending by 3
        // ends behind 5 + 3 - 1 = 7, which takes in 5, 6 and 7. With lines, the position counts
        // from the start of the line that many further down.
        const auto to = behind(editor, line ? LinePosition{from.line + line, position}
                                            : LinePosition{from.line, from.position + position - 1});
        if (!to) return not_there;
        // The old caret becomes the anchor, so what was selected before it is let go.
        editor.select(editor.selection().caret, *to);
        return 1;
    }
    case request_current_line: {
        if (!value) return not_there;
        const std::string text = textOfLine(editor, placeOf(editor, editor.selection().caret).line);
        auto* buffer = reinterpret_cast<char*>(value);
        // Clears the whole buffer, so nothing old remains behind a shorter text. The answer is the
        // full length even if the text was cut, which tells the caller how much is missing.
        if (word) std::memset(buffer, 0, word);
        platform::handOutCut(text, buffer, static_cast<uint32_t>(word));
        return static_cast<intptr_t>(text.size());
    }
    case request_move: {
        // Position 0 is taken as 1, but a line of 0 isn't there and gives -1.
        const auto place = before(editor, {line, std::max(position, 1)});
        if (!place) return not_there;
        editor.select(*place, *place);
        return 1;
    }
    case request_header: editor.edit(Band::header); return 1;
    case request_footer: editor.edit(Band::footer); return 1;
    case request_body: editor.edit(Band::body); return 1;
    // Null unless an event is being told on this thread. The words are gone once that is over, so
    // they have to be read meanwhile.
    case request_notification: return reinterpret_cast<intptr_t>(currentNotification());
    case request_band: return static_cast<intptr_t>(editor.band());
    case request_char_format: {
        auto* out = reinterpret_cast<CharFormatRecord*>(value);
        // The caller fills in the size beforehand; a record that is too small is left untouched.
        if (!out || out->size < sizeof *out) return not_there;
        // The height is worked out from half points: 24 of them are 12 points, or 240 twips.
        const CharFormat format = editor.typingFormat();
        *out = {sizeof *out,
                format.styles,
                format.halfPoints * twips_per_point / 2,
                format.color,
                format.back,
                DEFAULT_CHARSET,
                DEFAULT_PITCH,
                ""};
        platform::handOutCut(faceName(format.face), out->face, sizeof out->face);
        return 1;
    }
    default: return DefWindowProcA(window_, request, word, value);
    }
}

}   // namespace richtext
