// Lines, the selection, bands and scrolling.

#include "control/places.h"
#include "class_fields.h"
#include "control/control.h"
#include "control/words.h"
#include "entries/entries.h"
#include "objmgr/values/references.h"
#include "printing/printing.h"
#include "printing/shared_rows.h"

using namespace richtext;
using namespace sysfunc;

namespace {

constexpr uint16_t type_text_band = system_enumerations::TextBand;

// The band that a call names, if it does. False for none of them.
bool goToBand(Editor& editor, Arguments& call) {
    if (!call.hasMore()) return true;
    const int32_t band = call.item();
    if (call.lastWasNull() || band < 0 || band >= static_cast<int32_t>(band_count)) return false;
    editor.edit(static_cast<Band>(band));
    return true;
}

}   // namespace

// ---- lines

EDITOR_FUNCTION(rtcLineCount, type_long) {
    return giveLong(session, static_cast<int64_t>(editor->lines().lineCount()));
}
EDITOR_FUNCTION(rtcLineLength, type_long) {
    return giveLong(session, lengthOfLine(*editor, placeOf(*editor, editor->selection().caret).line));
}
EDITOR_FUNCTION(rtcTextLine, type_string) {
    return giveText(session, textOfLine(*editor, placeOf(*editor, editor->selection().caret).line));
}
EDITOR_FUNCTION(rtcGetText, type_string) {
    const Story& story = editor->story();
    return giveText(session, story.text({{}, story.end()}));
}

// ---- the selection

EDITOR_FUNCTION(rtcSelectedText, type_string) {
    return giveText(session, editor->selectedText());
}
EDITOR_FUNCTION(rtcSelectedLength, type_long) {
    return giveLong(session, selectedLength(*editor));
}
EDITOR_FUNCTION(rtcSelectedLine, type_long) {
    return giveLong(session, firstSelected(*editor).line);
}
EDITOR_FUNCTION(rtcSelectedColumn, type_long) {
    return giveLong(session, firstSelected(*editor).position);
}
EDITOR_FUNCTION(rtcSelectedStart, type_long) {   // in the whole text
    return giveLong(session, lengthOf(*editor, {{}, editor->selection().range().from}) + 1);
}
EDITOR_FUNCTION(rtcSelectedPage, type_long) {
    if (editor->band() != Band::body) return giveLong(session, 1);
    const Pages pages(editor->document(), printedPage(*editor));
    return giveLong(session, static_cast<int64_t>(pages.pageOf(editor->selection().range().from)) + 1);
}

EDITOR_FUNCTION(rtcPosition, type_text_band) {
    OT_REFPAK* variables[4] = {};
    for (OT_REFPAK*& variable : variables)
        if (call.hasMore()) variable = call.variable();
    const LinePosition first = firstSelected(*editor), last = lastSelected(*editor);
    const int32_t values[] = {first.line, first.position, last.line, last.position};
    for (int32_t i = 0; i < 4; ++i)
        if (variables[i]) ot_assign_ref_long(session, variables[i], values[i], 0);
    return giveItem(session, static_cast<int32_t>(editor->band()), type_text_band);
}

// From one character to another, both selected. With 0 and 0 as the end it moves the caret.
EDITOR_FUNCTION(rtcSelectText, type_long) {
    LinePosition first, last;
    first.line = call.number();
    first.position = call.number();
    last.line = call.number();
    last.position = call.number();
    if (call.anyNull()) return giveNull(session, type_long);
    if (!goToBand(*editor, call)) return giveLong(session, failed);
    const bool movesCaret = !last.line && !last.position;
    if (!movesCaret && last < first) std::swap(first, last);
    const auto from = before(*editor, first);
    const auto to = movesCaret ? from : last.position > 0 ? behind(*editor, last) : std::nullopt;
    if (!from || !to) return giveLong(session, failed);
    editor->select(*from, *to);
    return giveLong(session, selectedLength(*editor));
}
EDITOR_FUNCTION(rtcSelectTextAll, type_long) {
    if (!goToBand(*editor, call)) return giveLong(session, failed);
    editor->selectAll();
    return giveLong(session, selectedLength(*editor));
}
EDITOR_FUNCTION(rtcSelectTextLine, type_long) {
    const Position caret = editor->selection().caret;
    const Laid& laid = editor->lines()[caret.paragraph];
    const Line& line = laid.lines[lineOf(laid, caret.offset)];
    editor->select({caret.paragraph, line.from}, {caret.paragraph, line.to});
    return giveLong(session, selectedLength(*editor));
}
EDITOR_FUNCTION(rtcSelectTextWord, type_long) {
    const Range word = wordAround(editor->story(), editor->selection().caret);
    editor->select(word.from, word.to);
    return giveLong(session, selectedLength(*editor));
}

// ---- header, footer and preview

EDITOR_FUNCTION(rtcShowHeadFoot, type_integer) {
    const int32_t isShown = call.item();
    if (call.anyNull()) return giveNull(session, type_integer);
    editor->edit(isShown ? Band::header : Band::body);
    return giveInteger(session, done);
}
EDITOR_FUNCTION(rtcPreview, type_integer) {
    const int32_t isShown = call.item();
    if (call.anyNull()) return giveNull(session, type_integer);
    Control* control = controlOf(*editor);
    if (control) control->setPreview(isShown != 0);
    return giveInteger(session, control ? done : failed);
}
EDITOR_FUNCTION(rtcIsPreview, type_boolean) {
    const Control* control = controlOf(*editor);
    return giveBoolean(session, control && control->isPreview());
}
EDITOR_FUNCTION(rtcPageCount, type_long) {
    return giveLong(session, static_cast<int64_t>(Pages(editor->document(), printedPage(*editor)).count()));
}

// ---- scrolling, and the rows that fill the fields

EDITOR_FUNCTION(rtcScroll, type_long) {
    const int32_t lines = call.number();
    if (call.anyNull()) return giveNull(session, type_long);
    Control* control = controlOf(*editor);
    return giveLong(session, control ? control->scrollLines(lines) : failed);
}
EDITOR_FUNCTION(rtcScrollNextPage, type_long) {
    Control* control = controlOf(*editor);
    return giveLong(session, control ? control->scrollPages(1) : failed);
}
EDITOR_FUNCTION(rtcScrollPriorPage, type_long) {
    Control* control = controlOf(*editor);
    return giveLong(session, control ? control->scrollPages(-1) : failed);
}
EDITOR_FUNCTION(rtcScrollNextRow, type_long) {
    return giveLong(session, showRow(*editor, rowAfter(*editor, 1)));
}
EDITOR_FUNCTION(rtcScrollPriorRow, type_long) {
    return giveLong(session, showRow(*editor, rowAfter(*editor, -1)));
}
EDITOR_FUNCTION(rtcScrollToRow, type_long) {
    const int32_t row = call.number();
    if (call.anyNull()) return giveNull(session, type_long);
    return giveLong(session, row < 1 || row > sharedRowCount(*editor) ? failed : showRow(*editor, row));
}
