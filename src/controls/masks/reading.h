// What people read in an entry: the one judge of numbers, dates and times that are typed or pasted, into fields with a mask and into columns
// without one, which come by `KZE_FmtUnformatData_NoWinHandle`.
//
//     number   12.50   1,234.5   -12.50   (12.50)   Fr. 12.50   6.5 kg
//     date     5.4.2026   5/4/26   05042026   5 April 2026   Mo. 5.4.2026   2026-04-05
//     time     9:30   9.30   930   9h30   9 Uhr   9:30 pm
//     both     a date, and perhaps a time behind it
//
// The parts of a date stand in the order of the mask; a month's name, and a year of four digits before the others, tell it themselves. Where the
// mask has the year first, so do the signs of a country: there 31.12.26 isn't a day of 2031. Between parts stands a sign, or none: then all have
// their zeros. So neither 1122026 nor 2412 is a date: the latter may be 24 December. Beside the parts stand the words above, what the mask itself
// shows there, and nothing else: 8 or 9, 1½ and ca. 8 are no values.
//
// number_reading.cpp and time_reading.cpp each follow this from top to bottom.

#pragma once

#include "controls/masks/values.h"

namespace masks {

struct Entry {
    Letters text;           // as the mask shows it
    size_t caret = 0;       // behind what was written
    bool isFull = false;    // with each part of the mask: nothing of an old value can stay
    bool hasMore = false;   // than the mask shows, such as a time behind a date
};
std::optional<Entry> readNumber(const Mask& mask, const Letters& written);
// The same for a field that has room for any number, as `numberIn` gives it.
std::optional<std::string> readLongNumber(const Mask& mask, const Letters& written);
// A minus behind the digits is beside the 0 on the keyboard. It counts when it is pasted, from a ledger.
bool hasSignBehind(const Letters& keys);
// As the user writes it, with a minus and the decimal point, whatever stands around it and however large it is: a program's texts may have more.
std::optional<std::string> numberIn(const Mask& mask, const Letters& written);
// Or a date, or both. Of an old value, as the mask shows it, the parts stay that aren't written.
std::optional<Entry> readTime(const Mask& mask, const Letters& written, const Letters& old = {});
// A mask for somebody who sees dates and times so, and may type more than is shown.
Mask withAllParts(const Mask& shown);

}   // namespace masks
