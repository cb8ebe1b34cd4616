// What a person does in an edit control: keys, mouse, clipboard.
//
// Moves keep the selection's other end while Shift is held. On the way up and down the caret remembers where it would like
// to be, so that it comes back there after a short line.

#include <cstring>
#include <utility>

#include "platform/text.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/controls/edit.h"
#include "toolkit/editing_keys.h"
#include "toolkit/menu.h"
#include "toolkit/user.h"

using namespace platform::editing;

namespace platform::controls {

void Edit::pressKey(int32_t key) {
    const bool extend = isDown(VK_SHIFT), control = isDown(VK_CONTROL);
    const size_t line = caretLine();
    // Left and right are meant as seen. In a paragraph that is read from the right they are
    // exchanged here, so that below VK_LEFT goes towards the text's beginning.
    if ((key == VK_LEFT || key == VK_RIGHT) && text_.isReadFromRight(caret_)) key = key == VK_LEFT ? VK_RIGHT : VK_LEFT;
    switch (key) {
    case VK_LEFT:
        // Without Shift and Control an existing selection is given up and the caret goes to its
        // near end, not one character on.
        if (control)
            moveCaret(text_.previousWord(caret_), extend);
        else
            moveCaret(anchor_ == caret_ || extend ? text_.previous(caret_) : from(), extend);
        break;
    case VK_RIGHT:
        if (control)
            moveCaret(text_.nextWord(caret_), extend);
        else
            moveCaret(anchor_ == caret_ || extend ? text_.next(caret_) : to(), extend);
        break;
    case VK_UP:
    case VK_DOWN:
        // Up means back here in either direction of reading: where the text is read from the
        // right, VK_RIGHT is passed on because the call exchanges it again.
        if (!hasLines()) return pressKey((key == VK_UP) != text_.isReadFromRight(caret_) ? VK_LEFT : VK_RIGHT);
        moveLines(key == VK_UP ? -1 : 1, extend);
        break;
    case VK_PRIOR:
    case VK_NEXT: {
        if (!hasLines()) return;
        // One line less than is seen, so that a line of the old page stays in view: with 10 lines
        // it moves by 9.
        const auto page = std::max<ptrdiff_t>(1, static_cast<ptrdiff_t>(visibleLines()) - 1);
        const ptrdiff_t lines = key == VK_PRIOR ? -page : page;
        // The view goes first, by as many lines as the caret will, so a caret in view keeps its
        // height as long as there is text to scroll.
        scrollTo(static_cast<ptrdiff_t>(firstLine_) + lines, scrolledX_);
        moveLines(lines, extend);
        break;
    }
    case VK_HOME: moveCaret(control ? 0 : text_.lineStart(line), extend); break;
    // The last argument asks for the end of the caret's own line: where it is wrapped, the same
    // position would else be shown at the beginning of the next.
    case VK_END: moveCaret(control ? text_.size() : text_.lineEnd(line), extend, !control); break;
    case VK_DELETE:
        if (extend && !control)
            SendMessageA(window_, WM_CUT, 0, 0);
        else
            erase(control ? text_.nextWord(caret_) : text_.next(caret_));
        break;
    case VK_INSERT:
        // Exactly one of the two: Control copies, Shift pastes, both together do nothing.
        if (control != extend) SendMessageA(window_, control ? WM_COPY : WM_PASTE, 0, 0);
        break;
    default: break;
    }
}

// A control that stands on this one gets these messages first, so they are sent rather than called.
void Edit::typeCharacter(uint32_t character) {
    switch (character) {
    case select_all: SendMessageA(window_, EM_SETSEL, 0, -1); return;
    case copy_character: SendMessageA(window_, WM_COPY, 0, 0); return;
    case cut_character: SendMessageA(window_, WM_CUT, 0, 0); return;
    case paste_character: SendMessageA(window_, WM_PASTE, 0, 0); return;
    case undo_character: SendMessageA(window_, WM_UNDO, 0, 0); return;
    case redo_character:
        if (!is(ES_READONLY)) undo(true);
        return;
    case erase_back: return erase(text_.previous(caret_));
    case erase_word_back: return erase(text_.previousWord(caret_));
    default: break;
    }
    if (is(ES_READONLY)) return;
    if (character == enter || character == line_feed) {
        if (hasLines()) replaceSelection("\r\n", Source::typed);
        return;
    }
    if (character < ' ' && (character != '\t' || !hasLines())) return;
    if (is(ES_NUMBER) && (character < '0' || character > '9')) return MessageBeep(MB_OK);
    char typed[4];
    replaceSelection({typed, putCharacter(typed, character)}, Source::typed);
}

// The other end may lie on either side of the caret: with the caret at 5, 3 removes the bytes 3
// and 4. A selection is removed in its place. At the text's beginning previous gives 0, which
// leaves nothing to remove.
void Edit::erase(size_t until) {
    if (is(ES_READONLY)) return;
    if (anchor_ != caret_) return replaceSelection("", Source::pasted);
    replace(std::min(caret_, until), std::max(caret_, until), "", Source::typed);
}

void Edit::moveCaret(size_t position, bool extend, bool atLineEnd) {
    const size_t anchor = extend ? anchor_ : position;
    // Both calls need the old ends, so they come before the assignments. The lines between the old
    // and the new place of an end are those whose selection changes.
    repaintBetween(anchor_, anchor);
    repaintBetween(caret_, position);
    anchor_ = anchor;
    caret_ = position;
    // Behind the last character of a wrapped line is also before the next one.
    caretAtLineEnd_ = atLineEnd && position && text_.lineStart(text_.lineOf(position)) == position &&
                      text_.isWrapped(text_.lineOf(position) - 1);
    wantedX_ = -1;
    history_.endTyping();
    scrollToCaret();
}

void Edit::moveLines(ptrdiff_t lines, bool extend) {
    const size_t line = caretLine();
    // Counted on the whole text, without the scrolling, so that it still holds after the view has
    // moved sideways; the scrolling is taken off again below.
    const int32_t wanted = wantedX_ >= 0 ? wantedX_ : pointOf(line, caret_).x + scrolledX_;
    const auto last = static_cast<ptrdiff_t>(text_.lineCount()) - 1;
    const auto target = static_cast<size_t>(std::clamp<ptrdiff_t>(static_cast<ptrdiff_t>(line) + lines, 0, last));
    // No line to go to: the caret stays, yet without Shift the selection is still given up.
    if (target == line) return moveCaret(caret_, extend, caretAtLineEnd_);
    const size_t position = text_.positionAt(target, wanted - scrolledX_ - lineX(target));
    moveCaret(position, extend, position == text_.lineEnd(target));
    // Set last, because moveCaret has just made it -1.
    wantedX_ = wanted;
}

// ---- mouse ------------------------------------------------------------------------------------------------------------

void Edit::pressMouse(POINT point, bool extend, bool twice) {
    if (!takeFocus(window_)) return;
    bool atLineEnd;
    const size_t position = positionAt(point, &atLineEnd);
    dragsWords_ = twice;
    if (twice) {
        text_.wordAround(position, dragFrom_, dragTo_);
        select(dragFrom_, dragTo_);
    } else {
        moveCaret(position, extend, atLineEnd);
    }
    // With the capture, moves and the release of the button arrive from outside the window too.
    SetCapture(window_);
    isDragging_ = true;
    SetTimer(window_, drag_timer, drag_interval, nullptr);
}

void Edit::dragMouse(POINT point) {
    if (!isDragging_) return;
    bool atLineEnd;
    const size_t position = positionAt(point, &atLineEnd);
    if (!dragsWords_) {
        if (position != caret_)
            moveCaret(position, true, atLineEnd);
        else
            scrollToCaret();
        return;
    }
    size_t from, to;   // whole words, with the first one always among them
    text_.wordAround(position, from, to);
    // With the first word at 4 to 7, a word at 0 to 3 gives select(7, 0) and one at 8 to 12 gives
    // select(4, 12): the selection turns over at the first word.
    const bool goesBack = from < dragFrom_;
    select(goesBack ? dragTo_ : dragFrom_, goesBack ? from : std::max(to, dragTo_));
    scrollToCaret();
}

void Edit::endDrag() {
    // Cleared first: ReleaseCapture sends WM_CAPTURECHANGED, and a call that comes from there
    // finds nothing left to end.
    if (!std::exchange(isDragging_, false)) return;
    KillTimer(window_, drag_timer);
    // The capture may have gone to another window by now, which keeps it.
    if (GetCapture() == window_) ReleaseCapture();
}

// ---- clipboard --------------------------------------------------------------------------------------------------------

void Edit::copy() const {
    const std::string_view part = selected();
    if (part.empty() || is(ES_PASSWORD)) return;
    if (!OpenClipboard(window_)) return;
    // Makes this window the clipboard's owner, and has to come before the text is put there.
    EmptyClipboard();
    putClipboardText(part);
    CloseClipboard();
}

void Edit::paste() {
    if (is(ES_READONLY)) return;
    const std::string pasted = readClipboardText(window_);
    if (!pasted.empty()) replaceSelection(pasted, Source::pasted);
}

void Edit::openMenu(POINT point) {
    SetFocus(window_);
    // WM_CONTEXTMENU has this point when the menu is asked for by a key; the menu then opens below
    // the caret.
    if (point == POINT{-1, -1}) {
        point = pointOf(caretLine(), caret_);
        point.y += lineHeight_;
        ClientToScreen(window_, &point);
    }
    const bool changes = !is(ES_READONLY), selects = anchor_ != caret_, copies = selects && !is(ES_PASSWORD);
    OpenClipboard(window_);
    // The clipboard has to be open for this question. If it could not be opened the answer is
    // null, and Paste is grayed.
    const bool pastes = changes && GetClipboardData(CF_TEXT);
    CloseClipboard();
    const struct {
        uint32_t message;   // that does it; also the item's command
        const char* name;   // null: a line
        bool isEnabled;
    } items[] = {{WM_UNDO, "&Undo", canUndo()},
                 {0, nullptr, false},
                 {WM_CUT, "Cu&t", changes && copies},
                 {WM_COPY, "&Copy", copies},
                 {WM_PASTE, "&Paste", pastes},
                 {WM_CLEAR, "&Delete", changes && selects},
                 {0, nullptr, false},
                 {EM_SETSEL, "Select &All", text_.size() != 0}};
    const HMENU menu = CreatePopupMenu();
    for (const auto& [message, name, isEnabled] : items)
        AppendMenuA(menu, name ? (isEnabled ? MF_ENABLED : MF_GRAYED) : MF_SEPARATOR, message, name);
    // TPM_RETURNCMD gives back the item's command, which is the message to send, or 0 when nothing
    // was chosen.
    const auto chosen = static_cast<uint32_t>(
        TrackPopupMenu(menu, TPM_RIGHTBUTTON | TPM_RETURNCMD | TPM_NONOTIFY, point.x, point.y, window_, nullptr));
    DestroyMenu(menu);
    if (chosen) SendMessageA(window_, chosen, 0, chosen == EM_SETSEL ? -1 : 0);
}

}   // namespace platform::controls
