// What a person does in the text: keys, mouse, the menu.
//
// A click on a picture or an input field selects it. While a field is selected, what is typed becomes its data.

#include <algorithm>
#include <utility>

#include "control/clipboard.h"
#include "control/control.h"
#include "control/words.h"
#include "platform/text.h"
#include "toolkit/controls.h"
#include "toolkit/editing_keys.h"
#include "toolkit/fonts/letter_order.h"
#include "toolkit/menu.h"
#include "toolkit/user.h"

using namespace platform::editing;
using platform::isDown;

namespace richtext {

// The new state is read once from the typing format, before the change. Each format handed to the
// callback gets that same value, so a selection with mixed styles ends up uniform instead of
// having each part flipped.
void Control::toggle(Style style) {
    if (!isChangeable()) return;
    const bool on = !editor_->typingFormat().is(style);
    editor_->style([&](CharFormat& format) { format.set(style, on); });
}

bool Control::pressKey(int32_t key) {
    const bool extends = isDown(VK_SHIFT), control = isDown(VK_CONTROL);
    const Story& story = editor_->story();
    const Selection& selection = editor_->selection();
    const Position caret = selection.caret;
    // In the preview keys do no more than scroll. Returning here for unknown keys as well keeps
    // them all from the editing below.
    if (preview_) {
        switch (key) {
        case VK_UP: scrollByBar(true, SB_LINEUP); break;
        case VK_DOWN: scrollByBar(true, SB_LINEDOWN); break;
        case VK_PRIOR: scrollPages(-1); break;
        case VK_NEXT: scrollPages(1); break;
        case VK_HOME: scrollTo(0, 0); break;
        case VK_END: scrollByBar(true, SB_BOTTOM); break;
        default: break;
        }
        return true;
    }
    // Start or end of the line as it is shown, not of the paragraph: a wrapped paragraph has
    // several lines, and the one with the caret counts.
    const auto lineEnds = [&](bool isEnd) {
        const Laid& laid = editor_->lines()[caret.paragraph];
        const Line& line = laid.lines[lineOf(laid, caret.offset)];
        const Paragraph& paragraph = story[caret.paragraph];
        return Position{caret.paragraph, isEnd ? editor_->layouter().endOf(paragraph, line) : line.from};
    };
    // An estimate of the lines in a page, from the ascent of the typing format: a text area 300
    // high with an ascent of 15 gives 20 - 2 = 18. The inner maximum prevents a division by zero,
    // the outer one makes a page key move at least one line in a tiny window.
    const auto page = [&] {
        const int32_t height = std::max(editor_->layouter().fonts.of(editor_->typingFormat()).ascent, 1);
        return std::max(parts_.text.height() / height - 2, 1);
    };
    // Swapped before the switch, so that moves by word and with Shift follow the reading direction
    // too: in such a paragraph Left leads to the next position.
    if ((key == VK_LEFT || key == VK_RIGHT) && platform::drawing::beginsAtRight(story[caret.paragraph].text))
        key = key == VK_LEFT ? VK_RIGHT : VK_LEFT;
    switch (key) {
    // With a selection and no Shift, the arrow leads to the near end of the selection and not one
    // character beyond the caret. With Ctrl the word is sought from the caret, whether or not
    // something is selected.
    case VK_LEFT:
        if (control)
            moveCaret(previousWord(story, caret), extends);
        else
            moveCaret(selection.isEmpty() || extends ? story.previous(caret) : selection.range().from, extends);
        return false;
    case VK_RIGHT:
        if (control)
            moveCaret(nextWord(story, caret), extends);
        else
            moveCaret(selection.isEmpty() || extends ? story.next(caret) : selection.range().to, extends);
        return false;
    case VK_UP: moveLines(-1, extends); return false;
    case VK_DOWN: moveLines(1, extends); return false;
    case VK_PRIOR: moveLines(-page(), extends); return false;
    case VK_NEXT: moveLines(page(), extends); return false;
    case VK_HOME: moveCaret(control ? Position{} : lineEnds(false), extends); return false;
    case VK_END: moveCaret(control ? story.end() : lineEnds(true), extends); return false;
    // Shift alone cuts. With Ctrl it erases up to the next word, with or without Shift. The
    // position passed on matters just when nothing is selected, since erase takes a selection
    // first.
    case VK_DELETE:
        if (extends && !control)
            SendMessageA(window_, WM_CUT, 0, 0);
        else
            erase(control ? nextWord(story, caret) : story.next(caret));
        return false;
    case VK_INSERT:
        // True when exactly one of the two keys is down: Ctrl copies, Shift pastes. Both together,
        // or neither, do nothing.
        if (control != extends) SendMessageA(window_, control ? WM_COPY : WM_PASTE, 0, 0);
        return false;
    case 'B':
    case 'I':
    case 'U':
        if (!control) return false;
        toggle(key == 'B' ? bold : key == 'I' ? italic : underlined);
        return true;
    default: return false;
    }
}

// Selecting and copying come before the test for changeability, so they work in a text that can't
// be changed. Cut, paste and undo are sent on from there as well, because command makes that test
// for them.
void Control::typeCharacter(uint32_t character) {
    switch (character) {
    case select_all: return editor_->selectAll();
    case copy_character: SendMessageA(window_, WM_COPY, 0, 0); return;
    case cut_character: SendMessageA(window_, WM_CUT, 0, 0); return;
    case paste_character: SendMessageA(window_, WM_PASTE, 0, 0); return;
    case undo_character: SendMessageA(window_, WM_UNDO, 0, 0); return;
    default: break;
    }
    if (!isChangeable()) return;
    // While a field is selected, typed text and Backspace go to its data by typeIntoField, and
    // Enter is dropped. The other ways to erase end in erase, which leaves an entered field alone.
    const bool isInField = editor_->selectedField() != nullptr;
    const Story& story = editor_->story();
    const Position caret = editor_->selection().caret;
    char typed[4];
    switch (character) {
    case redo_character: editor_->redo(); return;
    case erase_back:
        if (isInField)
            editor_->typeIntoField("", true);
        else
            erase(story.previous(caret));
        return;
    case erase_word_back: return erase(previousWord(story, caret));
    case enter:
    case line_feed:
        // Shift+Enter puts in a vertical tab instead of a newline.
        if (!isInField) editor_->type(isDown(VK_SHIFT) ? "\v" : "\n");
        return;
    default:
        // Control characters that no case above has taken are dropped, except the tab, which is
        // text.
        if (character < ' ' && character != '\t') return;
        // The buffer gets no terminating null. The length is the distance to the end that
        // putCharacter returns, and the view is valid just as long as the local buffer.
        const std::string_view text(typed, static_cast<size_t>(platform::putCharacter(typed, character) - typed));
        if (isInField)
            editor_->typeIntoField(text, false);
        else
            editor_->type(text);
    }
}

// Erases the selection if there is one, otherwise what lies between the caret and the given
// position, which may be on either side of it. If that position is the caret itself, nothing is
// edited.
void Control::erase(Position until) {
    if (!isChangeable()) return;
    const Selection selection = editor_->selection();
    if (selection.isInField()) return;   // which only Backspace shortens
    if (!selection.isEmpty()) return editor_->replaceSelection("");
    if (until != selection.caret) editor_->eraseTo(until);
}

// With `extends` the anchor stays and the caret alone moves; otherwise both go to the position,
// which ends a selection.
void Control::moveCaret(Position position, bool extends) {
    editor_->select(extends ? editor_->selection().anchor : position, position);
    // A negative value means that no column is remembered. moveLines has to set its column again
    // after calling this.
    wantedX_ = -1;
    scrollToCaret();
}

// Moves the caret by lines as they are shown, over paragraph borders too. The column of the first
// move is kept in wantedX_, so that passing a short line doesn't pull the caret to the left for
// good.
void Control::moveLines(int32_t count, bool extends) {
    StoryLayout& lines = editor_->lines();
    const Story& story = editor_->story();
    const Position caret = editor_->selection().caret;
    // Measured from the start of the text, not of the window: adding x_ makes up for sideways
    // scrolling.
    const int32_t wanted = wantedX_ >= 0 ? wantedX_ : caretPlace().left - parts_.text.left + x_;
    const auto number =
        static_cast<int64_t>(lines.start(caret.paragraph).line + lineOf(lines[caret.paragraph], caret.offset));
    const auto last = static_cast<int64_t>(lines.lineCount()) - 1;
    // Signed, because the sum can be below 0. A page too far ends at the first or last line; when
    // the caret is there already, nothing changes, not even the selection.
    const int64_t target = std::clamp<int64_t>(number + count, 0, last);
    if (target == number) return;
    // The first line from there on in which the caret can stand: in the middle of a field it can't.
    for (int64_t each = target; each >= 0 && each <= last; each += count < 0 ? -1 : 1) {
        const auto [index, line] = lines.lineNumbered(static_cast<size_t>(each));
        const Laid& laid = lines[index];
        Position place{static_cast<uint32_t>(index),
                       editor_->layouter().offsetAt(story[index], laid.lines[line], wanted)};
        // The place where one line ends can be where the next begins, and lineOf names one line
        // for it. If that is a later one, the place goes back by one position; if an earlier one,
        // forward. When this doesn't help, the loop tries the next line in the direction of the
        // move.
        const size_t seen = lineOf(laid, place.offset);   // an end of the line may be seen in another one
        if (seen != line) place = seen < line ? story.next(place) : story.previous(place);
        if (lineOf(laid, place.offset) != line) continue;
        // In this order, since moveCaret forgets the wanted column.
        moveCaret(place, extends);
        wantedX_ = wanted;
        return;
    }
}

// ---- mouse

void Control::pressMouse(POINT point, bool extends, bool isTwice) {
    if (preview_ || !parts_.text.grownBy(4, 4).contains(point)) return;
    SetCapture(window_);   // until the button is released, which is told
    // Keeps the editor for the calls of tell below, whose script may destroy the window.
    const Held held = editor_;
    const Story& story = editor_->story();
    const Position position = positionAt(point);
    // With Shift the click extends the selection even over a picture or field. Page numbers and
    // the like, for which isNumber holds, are treated as text.
    if (const auto object = extends ? nullptr : objectAt(point); object && !object->isNumber()) {
        const uint32_t size = static_cast<uint32_t>(object_character.size());
        const Paragraph& paragraph = story[position.paragraph];
        const auto [run, start] = runAt(paragraph, position.offset);
        // A click on an object can give the position before or behind it. If the object takes 3
        // bytes from offset 10, a click that gives 13 finds another run or another start there, so
        // the range begins at 13 - 3 = 10. The minimum keeps the unsigned offset from going below
        // 0.
        const bool isBehind = paragraph.runs[run].object != object || start != position.offset;
        const Position from{position.paragraph,
                            isBehind ? position.offset - std::min(position.offset, size) : position.offset};
        const Position to{from.paragraph, from.offset + size};
        const Selection& before = editor_->selection();
        // Worked out before select, because `before` refers to the selection that is about to
        // change. The first click marks a field, another single click on the marked field enters
        // it, and a double click leaves it marked.
        const bool wasMarked = before.range() == Range{from, to} && before.field != Selection::refilled;
        const bool entersField = wasMarked && !isTwice && object->kind == Object::field;
        editor_->select(from, to, entersField ? Selection::entered : Selection::marked);
        if (object->kind == Object::picture)
            tell(*held, Notice::picture_selected);
        else
            tell(*held, Notice::field_selected, object->name);
        return;
    }
    dragsWords_ = isTwice;
    if (isTwice) {
        draggedWord_ = wordAround(story, position);
        editor_->select(draggedWord_.from, draggedWord_.to);
    } else {
        moveCaret(position, extends);
    }
    isDragging_ = true;
    SetTimer(window_, drag_timer, drag_interval, nullptr);
}

void Control::dragMouse(POINT point) {
    if (!isDragging_) return;
    const Position position = positionAt(point);
    if (!dragsWords_) {
        // The test spares a new selection and scrolling while the mouse stays over the same
        // position.
        if (position != editor_->selection().caret) moveCaret(position, true);
        return;
    }
    const Range word = wordAround(editor_->story(), position);   // whole words, with the first one always among them
    // The anchor changes sides so that the first word stays selected. If that is 10 to 15,
    // dragging back to a word from 4 to 9 selects from 15 to 4, and dragging on to one from 16 to
    // 20 selects from 10 to 20.
    const bool goesBack = word.from < draggedWord_.from;
    editor_->select(goesBack ? draggedWord_.to : draggedWord_.from,
                    goesBack ? word.from : std::max(word.to, draggedWord_.to));
}

void Control::endDrag() {
    // The flag is cleared first: releasing the capture sends the window a message at once, and a
    // second call meanwhile returns here. Calls without a drag do nothing.
    if (!std::exchange(isDragging_, false)) return;
    KillTimer(window_, drag_timer);
    // The capture may belong to another window by now, which must keep it.
    if (GetCapture() == window_) ReleaseCapture();
}

// ---- commands

intptr_t Control::command(uint32_t message) {
    const bool isSelected = !editor_->selection().isEmpty();
    // Before the test for changeability, since copying alters nothing.
    if (message == WM_COPY) return copySelection(*editor_);
    if (!isChangeable()) return 0;
    switch (message) {
    case WM_CUT:
        // If nothing was copied, nothing is deleted either, so a failed copy can't lose the text.
        if (!copySelection(*editor_)) return 0;
        editor_->replaceSelection("");
        return 1;
    case WM_PASTE: return paste(*editor_);
    case WM_CLEAR:
        if (isSelected) editor_->replaceSelection("");
        return isSelected;
    case WM_UNDO: return editor_->undo();
    default: return 0;
    }
}

void Control::openMenu(POINT point) {
    const Held held = editor_;
    // These coordinates come when the menu is opened by the keyboard. It then appears under the
    // caret, whose place has to be turned from window into screen coordinates.
    if (point == POINT{-1, -1}) {
        const RECT caret = caretPlace();
        point = {caret.left, caret.bottom};
        ClientToScreen(window_, &point);
    }
    const bool changes = isChangeable(), selects = !editor_->selection().isEmpty();
    // The commands are message numbers, so the chosen one can be sent as it is. EM_SETSEL is the
    // exception: it stands for selectAll and is never sent, as it would need its range as
    // arguments.
    const struct {
        uint32_t message;   // that does it; also the item's command
        const char* name;   // null: a line
        bool isEnabled;
    } items[] = {{WM_UNDO, "&Undo", changes && editor_->canUndo()},
                 {0, nullptr, false},
                 {WM_CUT, "Cu&t", changes && selects},
                 {WM_COPY, "&Copy", selects},
                 {WM_PASTE, "&Paste", changes},
                 {WM_CLEAR, "&Delete", changes && selects},
                 {0, nullptr, false},
                 {EM_SETSEL, "Select &All", true}};
    constexpr std::pair<uint32_t, const char*> bands[] = {
        {request_header, "&Header"}, {request_footer, "&Footer"}, {request_body, "Te&xt"}};
    // Brings the bands into the order of the requests, where the body comes last. For the footer,
    // 3058 - 3057 + 1 gives 2, its own number; for the body the result is 3, while its band number
    // is 0.
    const auto bandNumber = [](Band band) { return band == Band::body ? 3u : static_cast<uint32_t>(band); };
    const HMENU menu = CreatePopupMenu();
    for (const auto& [message, name, isEnabled] : items)
        AppendMenuA(menu, name ? (isEnabled ? MF_ENABLED : MF_GRAYED) : MF_SEPARATOR, message, name);
    if (editor_->settings.hasHeaderAndFooter) {
        AppendMenuA(menu, MF_SEPARATOR, 0, nullptr);
        for (const auto& [request, name] : bands)
            AppendMenuA(menu, request - request_header + 1 == bandNumber(editor_->band()) ? MF_CHECKED : MF_ENABLED,
                        request, name);
    }
    const auto chosen = static_cast<uint32_t>(
        TrackPopupMenu(menu, TPM_RIGHTBUTTON | TPM_RETURNCMD | TPM_NONOTIFY, point.x, point.y, window_, nullptr));
    DestroyMenu(menu);
    // Messages are handled while the menu is open, so the window may be gone. This asks the held
    // editor, before any member is touched. No choice gives 0.
    if (!held->window || !chosen) return;
    if (chosen == EM_SETSEL)
        editor_->selectAll();
    else
        SendMessageA(window_, chosen, 0, 0);
}

}   // namespace richtext
