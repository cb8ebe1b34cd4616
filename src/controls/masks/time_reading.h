// Which parts of a date or a time people read in digits that were typed.
//
// With a sign behind each part that is plain. Without them, as in 930 and 05042026, all parts have their zeros, and perhaps not the first one. One
// may write 7426 for 7/4/26, too, since the caret leads on by itself. But there may be two ways to read that, as with 1122026, or none, as with
// 45 for a time: then the digits are no value.

#pragma once

#include <algorithm>
#include <vector>

#include "controls/masks/mask.h"

namespace masks {

struct Reading {
    Letters keys = {};      // with a sign between all parts
    size_t place = 0;       // of the mask, behind them
    bool isFull = true;     // no part lacks a zero while others stand beside it
    bool isPlain = true;    // or only the first one does
    bool hasMore = false;   // than the mask has parts
};
// One when it is clear. What follows a word isn't read.
std::vector<Reading> readingsOf(const Mask& mask, const Letters& keys);

inline size_t digitsAt(const Letters& keys, size_t at) {
    return std::min(keys.find_first_not_of(U"0123456789", at), keys.size()) - std::min(at, keys.size());
}
int32_t numberIn(const Letters& digits);
bool isYear(const Letters& digits);                 // that people type: 1789 and 2026 are some, 2604 is none
int32_t highestOf(const Mask& mask, Input input);   // 0: all digits
bool isOfDate(const Mask& mask, size_t place);
bool isBehindColon(Input input);

}   // namespace masks
