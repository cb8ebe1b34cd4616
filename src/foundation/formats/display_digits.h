// The decimal digits of a number, as display formats show them.
//
// A binary number is shown by 16 significant digits (a short one by 8), which is one more than it surely
// has: endings such as ...99 and ...01 are noise of the binary form and are rounded away.

#pragma once

#include <cstdint>

#include "foundation/decimals/decimal.h"

namespace formats {

class Digits {
public:
    static constexpr int32_t every_place = -1;

    // The value rounded half away from zero to so many decimal places, or as it is.
    Digits(double value, int32_t places);
    Digits(float value, int32_t places);
    Digits(const SH_DEC& value, int32_t places);

    int32_t count() const { return end_ - first_; }   // without zeros at either end; 0 for a zero
    int32_t point() const { return point_; }          // digits before the decimal point; below 0.1 it is negative
    int32_t scale() const { return scale_; }          // places that a decimal has, zeros too; negative for others

    char at(int32_t index) const {   // zeros go on at both ends
        return index >= 0 && index < count() ? text_[first_ + index] : '0';
    }

    void shift(int32_t places) { point_ += count() ? places : 0; }   // multiplies by a power of ten
    void round(int32_t count);                                       // to so many digits

private:
    struct Precision;

    bool setCommon(double magnitude);
    void setRounded(double magnitude, int32_t places, const Precision& precision);
    void setSignificant(double magnitude, const Precision& precision);
    void setInteger(uint64_t value, int32_t places);
    void putBefore(uint32_t value, int32_t width);   // in front of the digits there are
    void dropZeros();

    static constexpr int32_t capacity = 32;   // 80 bits have 25 digits

    char text_[capacity];
    int32_t first_ = capacity, end_ = capacity;
    int32_t point_ = 0;
    int32_t scale_ = -1;
};

}   // namespace formats
