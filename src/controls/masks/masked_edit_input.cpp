// What a person does in a masked field: keys, mouse, clipboard.

#include <algorithm>
#include <optional>
#include <utility>

#include "controls/masks/masked_edit.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/editing_keys.h"
#include "toolkit/input.h"
#include "toolkit/user.h"

using namespace platform::editing;
using platform::isDown;

namespace masks {

bool MaskedEdit::pressKey(int32_t key) {
    const bool hasShift = isDown(VK_SHIFT);
    if (key >= VK_END && key <= VK_RIGHT) {
        typing_.isLeft = true;
        if (showRefused()) return false;
    }
    switch (key) {
    case VK_BACK:
        erase(true);
        ignored_ = erase_back;
        return true;
    case VK_DELETE:
        if (hasShift)
            SendMessageA(window_, WM_CUT, 0, 0);
        else
            erase(false);
        return true;
    case VK_HOME: select(hasShift ? content().to : firstInput_, firstInput_); return true;
    case VK_LEFT:
    case VK_RIGHT:
        if (hasShift) return false;
        step(key == VK_RIGHT);
        return true;
    case VK_UP:
    case VK_DOWN:
        if (!spin_) return false;
        spin(key == VK_UP);
        return true;
    case VK_INSERT:
        if (!hasShift) return false;
        SendMessageA(window_, WM_PASTE, 0, 0);
        return true;
    case VK_DECIMAL:   // writes a point or a comma, as the keyboard has it
        if (region().decimal == '.') return false;
        SendMessageA(window_, WM_CHAR, region().decimal, 0);
        ignored_ = '.';
        return false;
    default: return false;
    }
}

// What typing replaces as a whole was edited without the mask, but the new text may fit.
void MaskedEdit::useMaskAgain(char32_t character) {
    const Content now = content();
    if (now.to - now.from != now.text.size()) return;
    if (!accepted(asked_, asked_.nextInput(0), character) && asked_.places()[0].literal != character) return;
    mask_ = asked_;
    firstInput_ = masks::show(mask_, nullptr).caret;
}

// False: the edit control takes it.
bool MaskedEdit::typeCharacter(char32_t character) {
    const char32_t ignored = std::exchange(ignored_, 0);
    const bool erases = character == erase_back || character == erase_word_back;
    if (mask_.isEmpty() && !asked_.isEmpty() && !isReadOnly()) useMaskAgain(character);
    if (isFree()) {   // with or without codes; the text of one is replaced as a whole, as with a mask
        if (std::exchange(showsCode_, false) && character >= ' ' && !isReadOnly()) select(0, content().text.size());
        return false;
    }
    if (ignored && (ignored == erase_back ? erases : isPoint(character))) return true;
    if (character == VK_TAB || character == line_feed || character == VK_ESCAPE) return true;
    if ((character < ' ' && !erases) || isReadOnly()) return false;   // the clipboard's, and taking back
    if (erases) return erase(true), true;
    if (takesOnlyCodes()) return chooseCode(character), true;
    if (showsCode_) {
        if (type(mask_, emptyField(mask_), {character}).outcome == Edited::refused) return MessageBeep(MB_OK), true;
    }
    showMaskInstead();
    if (!isGone_) typeIntoMask(character);
    return true;
}

void MaskedEdit::chooseCode(char32_t character) {
    using platform::TypedName;
    const auto& codes = codes_.codes();
    constexpr uint32_t typing_pause = 1000;
    const auto now = static_cast<uint32_t>(GetMessageTime());
    if (now - std::exchange(codeTypedAt_, now) > typing_pause) typedCode_.clear();
    const intptr_t found =
        typedCode_.type(character, [&](const std::string& text, TypedName::Search search) -> intptr_t {
            const bool isWhole = search == TypedName::Search::whole;
            for (size_t i = 0, start = showsCode_ && !isWhole ? code_ : 0; i < codes.size(); ++i) {
                const size_t at = (start + i) % codes.size();
                if (isWhole ? codes[at].display == text : codes[at].display.starts_with(text))
                    return static_cast<intptr_t>(at);
            }
            return -1;
        });
    if (found < 0) return;
    showCode(codes[static_cast<size_t>(found)]);
    pass(EM_SETMODIFY, 1);
    tellNewText();
}

void MaskedEdit::askForNext() const {
    if (skips_ && !isGone_)
        PostMessageA(GetParent(window_), WM_COMMAND, platform::halves(GetDlgCtrlID(window_), mask_wants_next),
                     static_cast<intptr_t>(window_));
}

// ---- typing ---------------------------------------------------------------------------------------------------------

// Where the next key types: without what is selected.
Typed MaskedEdit::leftOf(const Content& found) const {
    if (found.isSelected()) {
        Typed left{eraseSelected(mask_, found.text, found.from, found.to)};
        left.isEntered = isValueLeft(left);
        return left;
    }
    const Typed& last = typing_.made;
    Typed left{{.text = found.text, .caret = found.from, .isEntered = found.isEntered}};
    left.isZeroLeft = found.text == last.text && last.isZeroLeft;
    if (found.text == last.text && found.from == last.caret) left.closed = last.closed;
    return left;
}

void MaskedEdit::beginTyping(const Content& found) {
    const Typed from = leftOf(found);
    typing_ = {.found = found, .from = from, .made = from, .now = found, .isLeft = false, .isEntered = found.isEntered};
}

// Where no key has found a place yet, what was selected stays, too: a minus over an amount counts with the digit behind it.
void MaskedEdit::stand(const Content& before, Typed made, const Letters* asText) {
    made.text = inItsCase(std::move(made.text));
    made.isEntered = (made.isTaken || typing_.from.isEntered) && canBeValue(made.text);
    const bool staysSelected = before.isSelected() && !made.isTaken && !typing_.keys.empty() && !asText;
    const Content now =
        staysSelected ? before : Content{asText ? *asText : made.text, made.caret, made.caret, made.isEntered};
    typing_.made = made;
    typing_.now = now;
    typing_.all = asTyped(made);
    if (!staysSelected) change(before, now.text, now.from, now.isEntered);
}

// The whole value that is meant. Nothing where a part of one was changed, unless by a sign that has found no place there.
std::string MaskedEdit::asTyped(const Typed& made) const {
    if (made.isWhole) return bytesOf(typing_.keys);
    if (mask_.isNumber() && made.isCut)
        if (const Letters number = withPoint(mask_, typing_.from, typing_.keys); !number.empty())
            return bytesOf(number);
    const bool lacksSign = mask_.isNumber() && made.isCut && std::ranges::any_of(typing_.keys, isPlusOrMinus);
    Letters all = typing_.from.text;
    return lacksSign ? bytesOf(all.insert(typing_.from.caret, typing_.keys)) : "";
}

Typed MaskedEdit::typeKeys(const Content& before, const Letters& keys) {
    if (!goesOn(before)) beginTyping(before);
    const Shown empty = masks::show(mask_, nullptr);
    Edited& from = typing_.from;
    if (from.text.size() < empty.text.size())   // a program has set one that is too short
        from.text += empty.text.substr(from.text.size());
    // Who goes behind all places types where the value ends, or from its beginning on into an empty field.
    const bool isEmpty = from.text == empty.text && !from.isZeroLeft;
    if (from.caret == empty.text.size() && (isEmpty || mask_.isText())) {
        while (from.caret > empty.caret && from.text[from.caret - 1] == empty.text[from.caret - 1]) --from.caret;
        from.caret = mask_.nextInput(from.caret);
    }
    typing_.keys = (typing_.keys + keys).substr(0, most_keys);
    return type(mask_, typing_.from, typing_.keys);
}

void MaskedEdit::typeIntoMask(char32_t character) {
    if (isText()) return correctText({character});
    const Content before = content();
    const Typed made = typeKeys(before, {character});
    if (made.outcome == Edited::refused || made.leftOut > typing_.made.leftOut) MessageBeep(MB_OK);
    stand(before, made);
    if (made.outcome == Edited::filled) askForNext();
}

// What was done since the caret was moved is taken back as a whole, and made again: half of a year would be another date. What is typed next
// begins where it began, not where it first changed something: after 01.05. it would come a place too late.
intptr_t MaskedEdit::takeBack(uint32_t message, uintptr_t word, intptr_t value) {
    const bool isAgain = message == WM_CHAR;
    const Content from = isAgain ? typing_.found : typing_.now, goal = isAgain ? typing_.now : typing_.found;
    const auto isAlike = [](const Content& a, const Content& b) {
        return a.text == b.text && a.isEntered == b.isEntered;
    };
    const Content found = content();
    const bool isWhole = isAlike(found, from) && !isAlike(from, goal);
    Letters before, now = found.text;
    intptr_t answer = 1;
    if (isWhole && now == goal.text) {   // a 0, where nothing was entered
        change(found, now, goal.from, goal.isEntered);
    } else {
        typing_.isEntered = isWhole && goal.isEntered;
        do {
            before = now;
            answer = pass(message, word, value);
            if (isGone_) return answer;
            now = content().text;
        } while (isWhole && now != goal.text && now != before);
        if (now == found.text) typing_.isEntered = found.isEntered;
    }
    if (isWhole && !isGone_ && !isAgain && now == goal.text) select(goal.from, goal.to);
    return answer;
}

KZE_TYPED MaskedEdit::typed() const {
    const Content now = content();
    const Typed& made = typing_.made;
    const bool wasMeant = typing_.found.isEntered || std::ranges::any_of(typing_.keys, isDigit);   // by a minus alone
    const bool changesValue = made.isTaken || (made.isCut && wasMeant);
    if (!changesValue || typing_.now.text != now.text) return {};
    const bool isWhole = made.isWhole && mask_.isTime() && made.outcome == Edited::filled && goesOn(now);
    return {typing_.all.empty() ? nullptr : typing_.all.c_str(), made.isCut ? typed_too_much
                                                                 : isWhole  ? typed_whole
                                                                            : typed_in_part};
}

// A field that is left never holds another value than the one that was typed: 1,234 of 12345678, or 12 of 1,2.
bool MaskedEdit::showRefused() {
    if (isText()) return true;
    if (!lacksPlace()) return false;
    const size_t caret = typing_.made.isWhole ? 0 : typing_.from.caret;
    const size_t end = caret + typing_.keys.size();
    typing_.keys = inItsCase(lettersOf(typing_.all));
    stand(content(), asRefused(typing_.keys, end));
    return true;
}

// A minus waits for its number, and is none by itself.
bool MaskedEdit::isOnlySign(const Content& now) const {
    return mask_.isNumber() && goesOn(now) && !typing_.made.isTaken && !lacksPlace() &&
           std::ranges::any_of(typing_.keys, isPlusOrMinus);
}

bool MaskedEdit::lacksPlace() const {
    const KZE_TYPED keys = typed();
    return keys.alone && keys.extent == typed_too_much;
}

bool MaskedEdit::isText() const {
    const Letters& text = typing_.now.text;
    return text == typing_.keys && (text != typing_.made.text || lacksPlace()) && text == content().text;
}

Letters MaskedEdit::textAsRead() const {
    return isText() ? typing_.made.text : content().text;
}

Typed MaskedEdit::asRefused(const Letters& keys, size_t caret) {
    Typed made{{.text = keys, .caret = caret}};
    made.isTaken = made.isCut = made.isWhole = true;
    return made;
}

void MaskedEdit::correctText(const Letters& with) {
    const Content before = content();
    Letters keys = before.text;
    keys = inItsCase(keys.replace(before.from, before.to - before.from, with));
    typing_.from = emptyField(mask_);
    typing_.keys = keys;
    if (keys.empty()) return stand(before, {typing_.from});
    const size_t caret = before.from + with.size();
    typing_.isLeft = caret < keys.size();
    Typed made = type(mask_, typing_.from, keys);
    if (made.isCut || made.leftOut)
        made = asRefused(keys, caret);
    else if (keys == with && made.isTaken)   // another value begins
        return stand(before, made);
    made.caret = caret;
    stand(before, made, &keys);
}

// ---- erasing --------------------------------------------------------------------------------------------------------

// A 0 is left of 10, and midnight of 07:00 when only the 7 is erased.
bool MaskedEdit::isValueLeft(const Edited& erased) const {
    const Shown empty = masks::show(mask_, nullptr);
    const bool isPart = mask_.isTime() && erased.caret > empty.caret && erased.caret < empty.text.size();
    return erased.text != empty.text || erased.isZeroLeft || (isPart && typing_.isEntered);
}

void MaskedEdit::eraseSelection() {
    const Content before = content();
    if (!before.isSelected()) return;
    if (isText()) return correctText({});
    beginTyping(before);
    stand(before, typing_.made);
}

void MaskedEdit::erase(bool back) {
    if (isReadOnly() || takesOnlyCodes()) return;
    showMaskInstead();
    if (isGone_) return;
    const Content before = content();
    if (isText()) {
        if (!before.isSelected()) select(before.from - (back && before.from), before.from + !back);
        return eraseSelection();
    }
    const bool takesBack = back && goesOn(before) && !typing_.keys.empty();
    if (before.isSelected() && !takesBack) return eraseSelection();
    if (!goesOn(before)) beginTyping(before);
    if (takesBack) {
        typing_.keys.pop_back();
        if (before.isSelected() && typing_.keys.empty()) return beginTyping(before);
        return stand(before, type(mask_, typing_.from, typing_.keys));
    }
    // Who holds the Delete key from the beginning on takes away the whole value, and types the next one as into an empty field. So does who holds
    // Backspace from the end on.
    const size_t first = typing_.found.from;
    const bool isFromEdge = back ? first == typing_.found.text.size() : first <= masks::show(mask_, nullptr).caret;
    const bool goesOn = typing_.keys.empty() && isFromEdge;
    typing_.from = back ? eraseBefore(mask_, typing_.made, goesOn) : eraseAfter(mask_, typing_.made, goesOn);
    typing_.from.isEntered = isValueLeft(typing_.from);
    typing_.keys.clear();
    stand(before, {typing_.from});
}

// ---- the caret ------------------------------------------------------------------------------------------------------

bool MaskedEdit::isLiteral(const Letters& text, size_t place) const {
    if (isText()) return false;   // the mask has no part in it
    return mask_.isNumber() ? place < text.size() && isNumberLiteral(text, place)
                            : mask_.inputAt(place) == Input::literal;
}

void MaskedEdit::step(bool right) {
    const Content now = content();
    size_t caret = now.from;
    if (right) {
        if (caret < now.text.size()) ++caret;
        while (caret < now.text.size() && isLiteral(now.text, caret)) ++caret;
        const size_t point = mask_.decimalPlaces() ? now.text.find(region().decimal) : now.text.npos;
        if (caret == now.text.size() && (point == now.text.npos || now.from <= point)) askForNext();
    } else {
        if (caret > 0) --caret;
        while (caret > 0 && isLiteral(now.text, caret)) --caret;
    }
    select(caret, caret);
}

// After a click into an empty field the whole value is typed, wherever the pointer was: 28.02.2026 from the month on would be another date.
// So it is after a double click, which has selected a part. After a click on a literal the caret goes to the nearer place for input.
void MaskedEdit::snapCaret() const {
    const Content now = content();
    const size_t caret = now.from, end = now.text.size();
    if (now.text == masks::show(mask_, nullptr).text) return select(firstInput_, firstInput_);
    if (now.isSelected()) return;
    if (caret >= end || !isLiteral(now.text, caret)) return;
    if (mask_.isNumber() && (!mask_.hasLiterals() || now.text.find(region().decimal) < caret)) return;
    size_t left = caret, right = caret;
    while (left > 0 && isLiteral(now.text, left)) --left;
    while (right < end && isLiteral(now.text, right)) ++right;
    if (isLiteral(now.text, left)) return;   // nothing stands before it
    const bool goesLeft = right == end || right - caret > caret - left;
    select(goesLeft ? left : right, goesLeft ? left : right);
}

// ---- clipboard ------------------------------------------------------------------------------------------------------

// Without a selection it is what stands behind the caret.
void MaskedEdit::copy() const {
    const Content now = content();
    if (!now.isSelected()) select(now.from, now.text.size());
    pass(WM_COPY);
    if (!now.isSelected()) select(now.from, now.from);
}

// Nothing stays beside what is pasted.
bool MaskedEdit::isReplaced() const {
    const Content now = content();
    if (goesOn(now) && !typing_.keys.empty()) return false;
    const Edited left = leftOf(now);
    return !left.isEntered && left.text == masks::show(mask_, nullptr).text && beginsValue(mask_, left);
}

// As if it were typed, but only when nothing is lost. What can't go on from the last keys may still be a whole value.
void MaskedEdit::pasteAtCaret(const Letters& keys) {
    if (isText()) return correctText(keys);
    const Typing last = typing_;
    const Content before = content();
    for (const bool goesOn : {true, false}) {
        typing_.isLeft |= !goesOn;
        const Typed made = typeKeys(before, keys);
        const bool isNoDate = mask_.isTime() && made.outcome == Edited::filled && !timeOf(mask_, made.text);
        if (made.isTaken && !made.leftOut && !made.isCut && !isNoDate) return stand(before, made);
        typing_ = last;
    }
    MessageBeep(MB_OK);
}

void MaskedEdit::paste() {
    const std::string copied = platform::readClipboardText(window_);
    if (copied.empty()) return;
    const CodeTable::Code* const code = usesCodes_ ? codes_.withDisplay(copied) : nullptr;
    const auto value = code ? std::optional(code->data) : pasted(mask_, lettersOf(copied));
    const Letters keys = withoutBlanks(lettersOf(copied)).substr(0, most_keys);
    if (!usesCodes_ && !isReplaced()) return pasteAtCaret(keys);
    const bool isNoCode = takesOnlyCodes() && !code && value && !codes_.withData(*value);
    if (!value || isNoCode) return MessageBeep(MB_OK);   // the one that stands here isn't lost
    if (code && code->data == CodeTable::null_data)
        setData(nullptr, By::person);
    else
        setText(value->c_str(), By::person);
    if (isGone_) return;
    if (!showsCode_) {   // the next key goes on behind it
        const size_t end = type(mask_, emptyField(mask_), keys).caret;
        select(end, end);
    }
    pass(EM_SETMODIFY, 1);
    if (usesCodes_) tellNewText();
}

}   // namespace masks
