// Editing, the clipboard, searching, and formats.

#include <algorithm>
#include <cmath>
#include <mutex>

#include "class_fields.h"
#include "control/clipboard.h"
#include "control/control.h"
#include "control/places.h"
#include "control/words.h"
#include "controls/choices/colors.h"
#include "document/styles.h"
#include "entries/entries.h"
#include "toolkit/screen.h"

using namespace richtext;
using namespace sysfunc;

namespace {

constexpr uint16_t type_alignment = system_enumerations::Alignment,
                   type_line_spacing = system_enumerations::LineSpacing;

// Then what a menu does for a person, Undo, Cut, Paste and Clear, leaves the text alone, as in other fields. Scripts change it by the others.
bool isOnlyShown(const Editor& editor) {
    const Control* control = controlOf(editor);
    return editor.settings.isDisplayOnly || (control && control->isPreview());
}

}   // namespace

// ---- changes; each answers how many bytes of text it has copied, taken away or put there

EDITOR_FUNCTION(rtcCanUndo, type_boolean) {
    return giveBoolean(session, !isOnlyShown(*editor) && editor->canUndo());
}
EDITOR_FUNCTION(rtcUndo, type_integer) {
    return giveInteger(session, !isOnlyShown(*editor) && editor->undo() ? done : failed);
}
EDITOR_FUNCTION(rtcCopy, type_long) {
    const int64_t length = selectedLength(*editor);
    return giveLong(session, copySelection(*editor) ? length : 0);
}
EDITOR_FUNCTION(rtcCut, type_long) {
    const int64_t length = selectedLength(*editor);
    if (isOnlyShown(*editor) || !copySelection(*editor)) return giveLong(session, 0);
    editor->replaceSelection("");
    return giveLong(session, length);
}
EDITOR_FUNCTION(rtcClear, type_long) {
    const int64_t length = selectedLength(*editor);
    if (isOnlyShown(*editor)) return giveLong(session, 0);
    if (!editor->selection().isEmpty()) editor->replaceSelection("");
    return giveLong(session, length);
}
EDITOR_FUNCTION(rtcPaste, type_long) {
    const Position from = editor->selection().range().from;
    if (isOnlyShown(*editor) || !paste(*editor)) return giveLong(session, 0);
    return giveLong(session, lengthOf(*editor, {from, editor->selection().caret}));
}
EDITOR_FUNCTION(rtcReplaceText, type_long) {
    const std::string_view text = call.text();
    if (call.anyNull()) return giveNull(session, type_long);
    editor->replaceSelection(text);
    return giveLong(session, static_cast<int64_t>(text.size()));
}

// ---- searching: (text [, forward [, match case [, whole words]]])

namespace {

Search lastSearch;   // for FindNext, of all texts
std::mutex lastSearchLock;

int32_t findText(Editor& editor, const Search& search) {
    const Range selected = editor.selection().range();
    const Range found = find(editor.story(), search, search.isBackward ? selected.from : selected.to);
    if (found.isEmpty()) return 0;
    editor.select(found.from, found.to);
    return done;
}

}   // namespace

EDITOR_FUNCTION(rtcFind, type_integer) {
    Search search;
    search.text = call.text();
    if (call.hasMore()) search.isBackward = !call.item();
    if (call.hasMore()) search.matchesCase = call.item();
    if (call.hasMore()) search.wholeWords = call.item();
    if (call.anyNull()) return giveNull(session, type_integer);
    {
        const std::lock_guard guard(lastSearchLock);
        lastSearch = search;
    }
    return giveInteger(session, findText(*editor, search));
}
EDITOR_FUNCTION(rtcFindNext, type_integer) {
    Search search;
    {
        const std::lock_guard guard(lastSearchLock);
        search = lastSearch;
    }
    return giveInteger(session, findText(*editor, search));
}

// ---- formats

EDITOR_FUNCTION(rtcSetTextStyle, type_integer) {
    const std::string_view text = call.text();
    if (call.anyNull()) return giveNull(session, type_integer);
    const std::optional<StyleChange> change = readStyle(text);
    if (!change) return giveInteger(session, failed);
    editor->style([&](CharFormat& format) { change->apply(format); });
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcGetTextColor, type_long) {
    const COLORREF color = editor->typingFormat().color;
    return giveLong(session, color == automatic ? GetSysColor(COLOR_WINDOWTEXT) : color);
}
EDITOR_FUNCTION(rtcSetTextColor, type_integer) {
    const auto color = static_cast<uint32_t>(call.number());
    if (call.anyNull()) return giveNull(session, type_integer);
    const COLORREF wanted = color == color_window_text ? automatic : FN_ResGetColor(color);
    editor->style([&](CharFormat& format) { format.color = wanted; });
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcGetAlignment, type_alignment) {
    return giveItem(session, static_cast<int32_t>(editor->paragraphFormat().aligned), type_alignment);
}
EDITOR_FUNCTION(rtcSetAlignment, type_integer) {
    const int32_t value = call.item();
    if (call.anyNull()) return giveNull(session, type_integer);
    if (value < 0 || value > static_cast<int32_t>(Aligned::justified)) return giveInteger(session, failed);
    editor->formatParagraphs([&](ParagraphFormat& format) { format.aligned = static_cast<Aligned>(value); });
    return giveInteger(session, done);
}

EDITOR_FUNCTION(rtcGetSpacing, type_line_spacing) {
    const ParagraphFormat& format = editor->paragraphFormat();
    const int32_t halves =
        format.isExact ? 2 : static_cast<int32_t>(std::lround(format.spacing * 2.0 / single_spacing));
    return giveItem(session, std::clamp(halves - 2, 0, 2), type_line_spacing);
}
EDITOR_FUNCTION(rtcSetSpacing, type_integer) {
    const int32_t value = call.item();
    if (call.anyNull()) return giveNull(session, type_integer);
    if (value < 0 || value > 2) return giveInteger(session, failed);
    editor->formatParagraphs([&](ParagraphFormat& format) {
        format.isExact = false;
        format.spacing = single_spacing * (value + 2) / 2;
    });
    return giveInteger(session, done);
}

// Indents, in thousandths of an inch.
namespace {

int32_t* indentOf(ParagraphFormat& format, int32_t indent) {
    switch (indent) {
    case 0: return &format.first;
    case 1: return &format.left;
    case 2: return &format.right;
    default: return nullptr;
    }
}
constexpr int32_t thousandths = 1000;

}   // namespace

EDITOR_FUNCTION(rtcGetParagraphSetting, type_long) {
    ParagraphFormat format = editor->paragraphFormat();
    const int32_t* indent = indentOf(format, call.item());
    if (call.anyNull()) return giveNull(session, type_long);
    return giveLong(session, indent ? MulDiv(*indent, thousandths, twips_per_inch) : failed);
}
EDITOR_FUNCTION(rtcSetParagraphSetting, type_integer) {
    const int32_t which = call.item(), value = call.number();
    if (call.anyNull()) return giveNull(session, type_integer);
    constexpr int32_t largest = 22 * thousandths;
    ParagraphFormat tried;
    if (!indentOf(tried, which) || value < (which ? 0 : -largest) || value > largest)
        return giveInteger(session, failed);
    editor->formatParagraphs(
        [&](ParagraphFormat& format) { *indentOf(format, which) = MulDiv(value, twips_per_inch, thousandths); });
    return giveInteger(session, done);
}
