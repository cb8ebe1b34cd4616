// A mask that was read: what each place of the shown text is.
//
// Texts, dates and times stand exactly below their mask, place by place. Numbers don't, since they have as many digits as
// they need: their mask becomes a display format.

#pragma once

#include <vector>

#include "controls/masks/edit_mask.h"
#include "controls/masks/region.h"

namespace masks {

struct Place {
    Input input = Input::literal;
    char32_t literal = 0;
    size_t runStart = 0, runLength = 1;   // equal places beside each other, such as the four of a year
};

class Mask {
public:
    Mask() = default;
    // A mask that can't be read is replaced by the usual one of its type, and one that is missing too.
    Mask(const char* text, int32_t type);

    bool isOwn() const { return isOwn_; }   // false: it was replaced
    int32_t type() const { return type_; }
    bool isNumber() const { return type_ == mask_number || type_ == mask_decimal; }
    bool isTime() const { return type_ == mask_date || type_ == mask_time || type_ == mask_datetime; }
    bool isText() const { return !isNumber() && !isTime(); }   // also of a type that there is not
    bool isEmpty() const { return isNumber() ? text_.empty() : places_.empty(); }
    Letters text() const;
    bool hasLiterals() const { return hasLiterals_; }
    size_t length() const;   // in characters, as it is shown

    // Of texts, dates and times.
    const std::vector<Place>& places() const { return places_; }
    Input inputAt(size_t place) const { return place < places_.size() ? places_[place].input : Input::literal; }
    size_t nextInput(size_t place) const;   // the same one, or a later one that is no literal; behind all for none
    bool hasHalfDay() const { return has(Input::halfDay); }   // AM or PM
    size_t halfDayPlace() const { return placeOf(Input::halfDay); }
    size_t placeOf(Input input) const;   // the first one; behind all for none
    bool has(Input input) const { return placeOf(input) < places_.size(); }
    bool hasShortParts() const { return hasShortParts_; }   // it was given as d.m.yyyy, and so texts come

    // Of numbers.
    std::string displayFormat() const;   // without the currency of "[currency(n)]"
    size_t decimalPlaces() const { return decimalPlaces_; }
    bool isPercent() const { return isPercent_; }
    bool isCurrency() const { return isCurrency_; }
    Letters integerPart() const;   // its digits and what stands between them
    size_t integerRoom() const;    // for digits: under #,##0 there are five
    bool hasWithinDigits(char32_t letter) const;
    Letters literalsBefore() const;   // the digits
    Letters literalsAfter() const;

private:
    bool useKeyword(const char* text);
    bool isValidNumber();
    bool isValidTime() const;
    void findPlaces();
    void countDecimals();

    Letters text_;   // of a number with marks, see the .cpp
    std::vector<Place> places_;
    int32_t type_ = 0;
    size_t decimalPlaces_ = 0;
    bool isOwn_ = false, hasLiterals_ = false, isPercent_ = false, isCurrency_ = false;
    bool hasShortParts_ = false;
};

}   // namespace masks
