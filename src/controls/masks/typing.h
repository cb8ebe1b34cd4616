// What the keys make of a masked text. Nothing here knows a window: places are characters.
//
// People type and paste what is printed on paper, as it stands there, without the signs between its parts or with others. Two things work together:
//
// - The places of the mask show the keys while they are typed, one after the other, and correct an old value digit by digit. All keys are read anew
//   at each key, from the place on where the first one was pressed. So what is pasted is read like what is typed, also between other keys, and
//   Backspace takes back a key, whatever it had done.
// - Of a number, a date or a time that is typed as a whole, reading.h tells the value, whatever the places have made of the keys. So it does where
//   one of them has found no place in the middle of an old value, or behind it. A text has only its places, and is read in other ways when they
//   leave something out, such as 555-123-4567 without its signs for (###) ###-####.
//
// What is left out is heard. A value that would lose something isn't taken, whether it is typed or pasted: when the person goes on, all keys stand
// there as a text, and none of their parts is another value. A digit too many in a part of a number leaves the rest as it is seen, but a sign is
// one of the whole number: a minus behind 1.50 makes the text 1.50- of it.
//
// typing.cpp has what is pasted and erased; text_typing.cpp, time_typing.cpp and number_typing.cpp have the places.

#pragma once

#include "controls/masks/values.h"

namespace masks {

struct Edited {
    Letters text;
    size_t caret = 0;
    enum { done, refused, filled } outcome = done;   // by the last key; filled: the last place
    // What was erased before, and tells what the next keys mean:
    bool isZeroLeft = false;   // of 10: a digit typed before it makes 20, not 2 as in an empty field
    bool isReplaced = false;   // a selection has gone: of a date its parts are typed anew, and not digit by digit
    size_t closed = 0;         // places whose rest has moved up: they open again
    bool isEntered = false;    // it is a value, also where an empty field looks so, too: 0 and midnight
};

Edited emptyField(const Mask& mask);   // with the caret at its first place

struct Typed : Edited {
    bool isTaken = false;   // a letter or a digit has found its place, or a sign has changed a number
    size_t leftOut = 0;     // others have found none
    bool isWhole = false;   // the keys alone make the value, and no part of one
    bool isCut = false;     // the value isn't the one that was meant, or is none
};

inline constexpr size_t most_keys = 255;   // more than any value has: what follows does nothing
// What the keys make of it, from its caret on.
Typed type(const Mask& mask, const Edited& from, const Letters& keys);
bool beginsValue(const Mask& mask, const Edited& from);   // the keys make a whole one from there on, and no part

Letters asLeft(const Mask& mask, const Letters& text);   // as it is shown when somebody has finished

Letters withoutBlanks(Letters text);   // letters and web pages have them around a value
// What is pasted, as its mask shows it. Nothing for what is no value, or would be another one.
std::optional<std::string> pasted(const Mask& mask, Letters text);

Edited eraseSelected(const Mask& mask, const Letters& text, size_t from, size_t to);
// On: from the end to the first place, or from the beginning to the last one.
Edited eraseBefore(const Mask& mask, const Edited& now, bool goesOn);
Edited eraseAfter(const Mask& mask, const Edited& now, bool goesOn);

// ---- texts (text_typing.cpp)
Typed typeText(const Mask& mask, const Edited& from, const Letters& keys);

// ---- dates and times (time_typing.cpp)
Typed typeTime(const Mask& mask, const Edited& from, const Letters& keys);
// What was typed of a part, as if no more followed: 3 is 03, and 26 is 2026. Nothing for what it can't be.
Letters wholePart(const Place& part, const Letters& typed);

// ---- numbers (number_typing.cpp)
bool isPlusOrMinus(char32_t typed);   // also the longer minus of a page
Typed typeNumber(const Mask& mask, const Edited& from, const Letters& keys);
bool isBeforePoint(const Mask& mask, const Edited& now);   // or right there
// As it is written with a decimal sign that was forgotten: 12.50 of 1,250.00. Empty unless this sign is all that is typed, between the digits: in 12.5
// they are those behind it.
Letters withPoint(const Mask& mask, const Edited& from, const Letters& keys);
bool hasEachPlace(const Mask& mask);   // who types all of 000.00 means 123.45
Edited eraseNumber(const Mask& mask, const Edited& now, size_t from, size_t to);
Edited eraseNumberBefore(const Mask& mask, const Edited& now);
Edited eraseNumberAfter(const Mask& mask, const Edited& now, bool goesOn);
// As it is shown when somebody has finished: without the zeros that erasing has left of 1,000 or 10,050.
Letters withoutZerosLeft(const Mask& mask, const Letters& text);
bool isNumberLiteral(const Letters& text, size_t place);   // not a part of the number, such as a separator

}   // namespace masks
